// Colours, fills and outlines.
#include "core/base/link_address.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/outline.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/svg.h"
#include "core/markup/dml_names.h"
#include "core/markup/dml_picture_effects.h"
#include "core/markup/seen_links.h"
#include "core/paint/picture_formats.h"
#include "core/paint/unseen_parts.h"

#include <cmath>
#include <unordered_map>

namespace dml {

using namespace drawing;

namespace {

/// Of a gradient, a colour or a dashed line. All shapes that follow a theme go through those of its looks, and nobody sees more.
constexpr int MostParts = 500;

using Codes = std::unordered_map<uint64_t, int>;

// Gives -1 for a code that isn't there. Zero can't say so, as it is the first position in the
// table of transformCodes(); callers compare with zero for that reason.
int find(const Codes &codes, uint64_t code)
{
    const auto at = codes.find(code);
    return at == codes.end() ? -1 : at->second;
}

// The number of a transform is its position in transformNames(). readColor casts it to
// Color::TransformOperation and writeColor looks up the name by the operation, so the order of
// that table and the values of the enumeration have to agree.
const Codes &transformCodes()
{
    // Built at the first call and kept for the run of the program. The table ends with a null
    // entry.
    static const Codes codes = [] {
        Codes map;
        for (int i = 0; transformNames()[i]; ++i)
            map[xml::nameCode(transformNames()[i])] = i;
        return map;
    }();
    return codes;
}

// Where two names stand for one colour, both are found here, but schemeName() gives the first of
// them: a file read with the second name is written with the first.
const Codes &schemeCodes()
{
    static const Codes codes = [] {
        Codes map;
        for (const SchemeColorName *entry = shmClrMap; entry->name; ++entry)
            map[xml::nameCode(entry->name)] = entry->color;
        return map;
    }();
    return codes;
}

// The way back from schemeCodes(), by a walk along the table. A colour that isn't in it becomes
// the placeholder colour, so that the attribute has a valid word.
const char *schemeName(Color::SchemeColor color)
{
    for (const SchemeColorName *entry = shmClrMap; entry->name; ++entry) {
        if (entry->color == color)
            return entry->name;
    }
    return "phClr";
}

/// These carry an angle, the others a fraction or nothing.
bool isAngleTransform(int operation) { return operation == Color::Hue || operation == Color::HueOff; }
// These are written without "val". Reading doesn't ask here: readColor takes a value for them too,
// and it is dropped again at writing.
bool hasNoValue(int operation)
{
    return operation == Color::Comp || operation == Color::Gamma || operation == Color::Gray || operation == Color::Inv
        || operation == Color::InvGamma;
}

// Takes up to six digits in either case and checks none of them. "1a" gives 1, then 1 * 16 + 10 =
// 26. Shorter text gives a smaller number, empty text gives 0, and the mask keeps a wrong
// character within its own four bits: "G" counts as 0.
unsigned hexColor(std::string_view text)
{
    unsigned value = 0;
    for (const char c : text.substr(0, 6))
        value = value << 4 | (unsigned(c >= 'a' ? c - 'a' + 10 : c >= 'A' ? c - 'A' + 10 : c - '0') & 15);
    return value;
}

// Only the lower 24 bits count, so bits above the colour don't lengthen the text. Zeros fill it up
// to six digits: 0xFF gives "0000FF".
QString hexText(unsigned rgb) { return QStringLiteral("%1").arg(rgb & 0xFFFFFF, 6, 16, QLatin1Char('0')).toUpper(); }

// The values stand in the order of the members: left, top, right, bottom. Each is a fraction of
// the whole width or height, measured inwards from its side.
RelativeRectangle readRectangle(const xml::Reader &xml)
{
    return { fraction(xml, "l"_x), fraction(xml, "t"_x), fraction(xml, "r"_x), fraction(xml, "b"_x) };
}

// The element is written even where the four sides are zero, then without attributes. Sides of
// zero are left out. The attributes belong to the element that empty() has just written, so no
// other may be written in between.
void writeRectangle(xml::Writer &out, const char *name, const RelativeRectangle &rectangle)
{
    out.empty(name);
    const std::pair<const char *, double> sides[]
        = { { "l", rectangle.left }, { "t", rectangle.top }, { "r", rectangle.right }, { "b", rectangle.bottom } };
    for (const auto &[side, value] : sides) {
        if (value != 0)
            out.attribute(side, fractionOut(value));
    }
}

// Starts on the element of the gradient. Its own attributes are read before the loop, since within
// it the reader stands on the children. What isn't in the file stays unset, and writeGradient
// leaves it out again.
Fill readGradient(ReadContext &c)
{
    Fill fill(FillGradient);
    if (c.xml.has("rotWithShape"_x))
        fill.setRotateWithShape(c.xml.boolean("rotWithShape"_x));
    if (c.xml.has("flip"_x))
        fill.setTileFlip(named(c.xml, "flip"_x, kFlips, TileFlipNone));
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "gsLst"_x: {
            GradientStops stops;
            for (xml::Children stop(c.xml); stop.next();) {
                // The position has to be read before the colour, because readColorOrClear moves
                // the reader on into the stop. Positions outside of 0 to 1 are pulled to the
                // nearer end.
                const double pos = std::clamp(fraction(c.xml, "pos"_x), 0.0, 1.0);
                // The limit counts in the order of the file, before sorting: of 600 stops, the
                // first 500 stay, wherever they lie. The loop still walks over the others.
                if (stops.size() < MostParts)
                    stops.append({ readColorOrClear(c), pos });
            }
            // Two stops at one place make a hard edge, and their order tells which colour lies on
            // which side. With red at 0.5 and then blue at 0.5, a sort that isn't stable could
            // swap them.
            std::stable_sort(stops.begin(), stops.end(), [](const auto &a, const auto &b) { return a.pos < b.pos; });
            fill.setStops(stops);
            break;
        }
        case "lin"_x:
            fill.setShadeType(ShadeLinear);
            fill.setLinearAngle(angle(c.xml, "ang"_x));
            if (c.xml.has("scaled"_x))
                fill.setAngleScaled(c.xml.boolean("scaled"_x));
            break;
        case "path"_x: {
            const uint64_t kind = c.xml.code("path"_x);
            // A missing or unknown kind counts as the one that follows the shape.
            fill.setShadeType(kind == "circle"_x ? ShadeCircle : kind == "rect"_x ? ShadeRect : ShadeShape);
            for (xml::Children part(c.xml); part.next();) {
                if (c.xml.name() == "fillToRect"_x)
                    fill.setFocusRectangle(readRectangle(c.xml));
            }
            break;
        }
        case "tileRect"_x: fill.setTileRectangle(readRectangle(c.xml)); break;
        }
    }
    return fill;
}

/// What a picture that fills a shape loses at its sides, told as far as it reaches beyond the shape: some programs know no cuts there.
static Fill reachingOut(Fill fill)
{
    // With 0.2 cut at the left and 0.3 at the right, 0.5 of the width is left to fill the shape.
    // So the whole picture is 1 / 0.5 = 2 shapes wide, and it reaches 0.2 / 0.5 = 0.4 beyond the
    // left side and 0.6 beyond the right one. Sides that reach out are negative in a stretch
    // rectangle.
    const RelativeRectangle cut = fill.sourceRectangle();
    const double width = 1 - cut.left - cut.right, height = 1 - cut.top - cut.bottom;
    // A negative cut means an empty margin and stays as it is. So does a cut that leaves nothing
    // of the picture, which would divide by zero or turn the signs around.
    const bool isCut = !cut.isNull() && std::min({ cut.left, cut.top, cut.right, cut.bottom }) >= 0 && width > 0 && height > 0;
    // With a stretch rectangle already there, both would have to be worked into one, so such fills
    // keep their two rectangles.
    if (isCut && fill.isStretched() && fill.stretchRectangle().isNull()) {
        fill.removeSourceRectangle();
        fill.setStretchRectangle({ -cut.left / width, -cut.top / height, -cut.right / width, -cut.bottom / height });
    }
    return fill;
}

// Undoes reachingOut. Sides of -0.4 and -0.6 make the picture 1 + 0.4 + 0.6 = 2 shapes wide, so
// 0.4 / 2 = 0.2 and 0.6 / 2 = 0.3 of it are cut.
static Fill cutBack(Fill fill)
{
    const RelativeRectangle beyond = fill.stretchRectangle();
    // A single side that stays inside of the shape leaves the fill as it was. Past this test no
    // side is above zero, so the width and height below are at least 1.
    const bool reachesOut = !beyond.isNull() && std::max({ beyond.left, beyond.top, beyond.right, beyond.bottom }) <= 0;
    if (reachesOut && fill.isStretched() && fill.sourceRectangle().isNull()) {
        const double width = 1 - beyond.left - beyond.right, height = 1 - beyond.top - beyond.bottom;
        fill.setSourceRectangle({ -beyond.left / width, -beyond.top / height, -beyond.right / width, -beyond.bottom / height });
        fill.setStretchRectangle({});
    }
    return fill;
}

// Gives the rectangles as they stand in the file. readFill turns them with cutBack afterwards.
Fill readPictureFill(ReadContext &c)
{
    Fill fill(FillPicture);
    if (c.xml.has("dpi"_x))
        fill.setBlipDpi(unsigned(c.xml.integer("dpi"_x)));
    if (c.xml.has("rotWithShape"_x))
        fill.setRotateWithShape(c.xml.boolean("rotWithShape"_x));
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "blip"_x: fill.setBlip(readBlip(c)); break;
        case "srcRect"_x: fill.setSourceRectangle(readRectangle(c.xml)); break;
        case "tile"_x:
            // Being tiled is said as not stretched, which writePictureFill tells apart from a fill
            // that says neither. Without scales, the tiles have the full size of the picture.
            fill.setStretched(false);
            fill.setTileHorizontalOffset(length(c.xml, "tx"_x));
            fill.setTileVerticalOffset(length(c.xml, "ty"_x));
            fill.setTileHorizontalRatio(fraction(c.xml, "sx"_x, 1));
            fill.setTileVerticalRatio(fraction(c.xml, "sy"_x, 1));
            fill.setTileFlip(named(c.xml, "flip"_x, kFlips, TileFlipNone));
            fill.setTileAlignment(named(c.xml, "algn"_x, kAlignments, AlignTopLeft));
            break;
        case "stretch"_x:
            fill.setStretched(true);
            for (xml::Children part(c.xml); part.next();) {
                if (c.xml.name() == "fillRect"_x)
                    fill.setStretchRectangle(readRectangle(c.xml));
            }
            break;
        }
    }
    return fill;
}

// Goes by the ending of the name, not by the bytes: "media/image1.png" is looked up as "png".
// Without a dot, lastIndexOf gives -1 and the whole name is looked up. The number in the table of
// formats is taken as the BlipType.
BlipType typeOf(const QString &part)
{
    const zpt::PictureFormat *format = zpt::pictureFormat(part.mid(part.lastIndexOf(QLatin1Char('.')) + 1).toLatin1());
    return format ? BlipType(format->blip) : BlipUnknown;
}

// Null stands for no picture: an unknown id, no package or store to work with, an outer target
// that isn't an image, or a part that has no bytes. readBlip tests for it after each call.
BlipAtomPtr readPicture(ReadContext &c, const QString &id)
{
    BlipAtomPtr atom;
    // An id counts only within the part that is being read, so it is looked up in the
    // relationships of that part.
    const opc::Relationship *relationship = c.package ? c.package->relationships(c.part).find(id) : nullptr;
    if (!relationship || !c.pictures)
        return atom;
    if (relationship->external) {
        // Under another type, nobody would find it when the document moves, and it would show a file of that name there.
        if (opc::Relationships::isType(*relationship, "image"))
            c.pictures->pictureStore()->createLink(linkOfTarget(relationship->target), atom.put());
    } else if (const auto bytes = c.package->source(relationship->target)) {
        c.pictures->pictureStore()->create(typeOf(relationship->target), bytes, atom.put());
    } else if (c.cache) {
        c.cache->lacksPictures = true; // people wonder about an empty place
    }
    return atom;
}

// Gives a new object that nobody holds yet; readBlip hands it to the list of effects of the
// picture. Null means that the element is no effect known here, and readBlip passes over it.
AbstractEffect *readPictureEffect(ReadContext &c)
{
    // This is the reader of the context itself, not a copy, so it moves along with the loops over
    // children below. Attributes of an effect have to be read before its loop.
    const xml::Reader &xml = c.xml;
    switch (xml.name()) {
    case "alphaBiLevel"_x: return new AlphaEffect(EffectAlphaBiLevel, fraction(xml, "thresh"_x));
    case "alphaCeiling"_x: return new AlphaEffect(EffectAlphaCeiling);
    case "alphaFloor"_x: return new AlphaEffect(EffectAlphaFloor);
    case "alphaInv"_x: return new AlphaEffect(EffectAlphaInverse);
    case "alphaRepl"_x: return new AlphaEffect(EffectAlphaReplace, fraction(xml, "a"_x));
    case "alphaModFix"_x: return new AlphaModulateFixedEffect(fraction(xml, "amt"_x, 1));
    case "biLevel"_x: return new BiLevelEffect(fraction(xml, "thresh"_x, 0.5));
    case "grayscl"_x: return new GrayscaleEffect;
    case "lum"_x: return new LuminanceEffect(fraction(xml, "bright"_x), fraction(xml, "contrast"_x));
    case "blur"_x: {
        auto *effect = new BlurEffect;
        effect->radius = length(xml, "rad"_x);
        effect->grow = xml.boolean("grow"_x, true);
        return effect;
    }
    case "hsl"_x: {
        auto *effect = new HslEffect;
        effect->hue = angle(xml, "hue"_x);
        effect->saturation = fraction(xml, "sat"_x);
        effect->luminance = fraction(xml, "lum"_x);
        return effect;
    }
    case "tint"_x: {
        auto *effect = new TintEffect;
        effect->hue = angle(xml, "hue"_x);
        effect->amount = fraction(xml, "amt"_x);
        return effect;
    }
    case "clrRepl"_x: {
        auto *effect = new ColorReplaceEffect;
        effect->color = readColorInside(c);
        return effect;
    }
    case "clrChange"_x: {
        auto *effect = new ColorChangeEffect;
        // Left out, it counts as true, and the writing side leaves it out just then.
        effect->useAlpha = xml.boolean("useA"_x, true);
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "clrFrom"_x)
                effect->from = readColorInside(c);
            else if (c.xml.name() == "clrTo"_x)
                effect->to = readColorInside(c);
        }
        return effect;
    }
    case "duotone"_x: {
        auto *effect = new DuotoneEffect;
        // The two colours have no names, only an order: the first is the dark one. Those after it
        // go to the light one, so of three the last stays there.
        int n = 0;
        for (xml::Children child(c.xml); child.next();) {
            if (isColor(c.xml))
                (n++ ? effect->light : effect->dark) = readColor(c);
        }
        return effect;
    }
    }
    return nullptr;
}

// The counterpart of readPictureEffect. The casts rely on type() to tell the class, so a new kind
// of effect needs its case here and there with the same attributes.
void writePictureEffect(WriteContext &c, const AbstractEffect &effect)
{
    xml::Writer &out = c.xml;
    switch (effect.type()) {
    case EffectAlphaBiLevel:
        out.empty("a:alphaBiLevel").attribute("thresh", fractionOut(static_cast<const AlphaEffect &>(effect).amount));
        break;
    case EffectAlphaCeiling: out.empty("a:alphaCeiling"); break;
    case EffectAlphaFloor: out.empty("a:alphaFloor"); break;
    case EffectAlphaInverse: out.empty("a:alphaInv"); break;
    case EffectAlphaReplace:
        out.empty("a:alphaRepl").attribute("a", fractionOut(static_cast<const AlphaEffect &>(effect).amount));
        break;
    case EffectAlphaModFix:
        out.empty("a:alphaModFix")
            .attribute("amt", fractionOut(static_cast<const AlphaModulateFixedEffect &>(effect).amount));
        break;
    case EffectBiLevel:
        out.empty("a:biLevel").attribute("thresh", fractionOut(static_cast<const BiLevelEffect &>(effect).threshold));
        break;
    case EffectGrayscale: out.empty("a:grayscl"); break;
    case EffectLuminance: {
        const auto &lum = static_cast<const LuminanceEffect &>(effect);
        out.empty("a:lum")
            .attribute("bright", fractionOut(lum.brightness))
            .attribute("contrast", fractionOut(lum.contrast));
        break;
    }
    case EffectBlur: {
        const auto &blur = static_cast<const BlurEffect &>(effect);
        out.empty("a:blur").attribute("rad", lengthOut(blur.radius)).attribute("grow", blur.grow);
        break;
    }
    case EffectHsl: {
        const auto &hsl = static_cast<const HslEffect &>(effect);
        out.empty("a:hsl").attribute("hue", hsl.hue.value()).attribute("sat", fractionOut(hsl.saturation))
            .attribute("lum", fractionOut(hsl.luminance));
        break;
    }
    case EffectTint: {
        const auto &tint = static_cast<const TintEffect &>(effect);
        out.empty("a:tint").attribute("hue", tint.hue.value()).attribute("amt", fractionOut(tint.amount));
        break;
    }
    case EffectColorReplace:
        out.start("a:clrRepl");
        writeColor(c, static_cast<const ColorReplaceEffect &>(effect).color);
        out.end();
        break;
    case EffectColorChange: {
        const auto &change = static_cast<const ColorChangeEffect &>(effect);
        out.start("a:clrChange");
        if (!change.useAlpha)
            out.attribute("useA", false);
        out.start("a:clrFrom");
        writeColor(c, change.from);
        out.end();
        out.start("a:clrTo");
        writeColor(c, change.to);
        out.end();
        out.end();
        break;
    }
    case EffectDuotone:
        out.start("a:duotone");
        // Dark comes first, because reading tells the two apart by their order alone.
        writeColor(c, static_cast<const DuotoneEffect &>(effect).dark);
        writeColor(c, static_cast<const DuotoneEffect &>(effect).light);
        out.end();
        break;
    default: break; // those of shapes
    }
}

/// Colours of the theme in a vector picture, which has them as they look now. They count for that very picture: another
/// program may have put a new one in its place.
const QLatin1String kSvgColors("{3B0D4F52-8C1E-4E0A-9E57-61C2B7A9D804}");

// The bytes are read and worked through at each call, unlike the checksum that the source itself
// gives.
int64_t markOf(const zbase::ByteSourcePtr &svg) { return zbase::checksumOf(zpt::withoutUnseenParts(svg->read())); } // in other documents, the rest is gone

// Writes an extension of its own beside the picture. The mark ties it to the bytes that go with
// it, so the Svg must have the picture that is really written by now.
void writeSvgColors(WriteContext &c, const Svg &svg)
{
    if (!svg.isRecolored() || !svg.getSvgBilpAtom()->source())
        return;
    c.xml.start("a:ext").attribute("uri", kSvgColors);
    c.xml.start("colors").attribute("of", markOf(svg.getSvgBilpAtom()->source()));
    // Only colours of the theme need this. Others don't change with the theme, and the picture
    // shows them already.
    const auto write = [&c](const char *name, const Color &color) {
        if (color.type() != Color::TypeScheme)
            return;
        c.xml.start(name);
        writeColor(c, color);
        c.xml.end();
    };
    write("fill", svg.getFillColor());
    write("line", svg.getStrokeColor());
    c.xml.end();
    c.xml.end();
}

/// On the extension.
void readSvgColors(ReadContext &c, Svg &svg)
{
    const zbase::ByteSourcePtr source = svg.getSvgBilpAtom()->source();
    for (xml::Children colors(c.xml); colors.next();) {
        // Either mark will do: that of the bytes as they are, or that of the bytes without their
        // unseen parts. The second takes reading the picture, so it is tried only when the first
        // doesn't fit. Without the bytes there is nothing to compare, and the colours are passed
        // over.
        const double mark = c.xml.number("of"_x, -1);
        if (!source || (mark != source->checksum() && mark != markOf(source)))
            continue;
        for (xml::Children child(c.xml); child.next();) {
            // writeSvgColors knows just two names, so what isn't the fill is taken for the line.
            const bool isFill = c.xml.name() == "fill"_x;
            const Color color = readColorInside(c);
            isFill ? svg.setFillColor(color) : svg.setStrokeColor(color);
        }
    }
}

/// What is kept of a picture is about that very one, and may be another program's second form of it: people exchange pictures.
QByteArray placeOfKept(const BlipAtomPtr &picture)
{
    // The key has to come out the same at reading and at writing, so both build it here. Without
    // bytes, it is the bare prefix that such pictures share.
    return "blip/extLst" + (picture && picture->source() ? zbase::tokenOf(picture->source()).toLatin1() : QByteArray());
}

// Attributes come first, then the effects, then the extensions, in the order that the format
// wants. Without a picture, the element is still written, just without a relationship.
void writeBlip(WriteContext &c, const Blip &blip)
{
    // The picture to write may be another than that of the blip, or none, so what follows asks
    // this one for its bytes.
    const BlipAtomPtr atom = pictureFor(c.pictures, blip.blipAtom());
    const QString id = atom ? c.relate(atom.get()) : QString();
    c.xml.start("a:blip");
    // A picture with bytes is embedded; one without them can only be pointed to.
    if (!id.isEmpty())
        c.xml.attribute(atom->source() ? "r:embed" : "r:link", id);
    // A linked picture whose bytes are known gets both, so it shows even where the link leads
    // nowhere. readBlip joins the two into one again.
    if (!id.isEmpty() && atom->source() && isLinkedBlip(atom.get()))
        c.xml.attribute("r:link", c.relateLink(atom.get()));
    const Effects effects = blip.effects();
    for (int i = 0; i < effects.count(); ++i)
        writePictureEffect(c, *effects.item(i));
    // A copy, since the picture in it is exchanged below for the one that is written.
    Svg drawn = blip.blipSvg();
    const BlipAtomPtr svg = pictureFor(c.pictures, drawn.getSvgBilpAtom());
    // Asked for with the picture of the blip, not with the one chosen above for writing, as the
    // key comes from the bytes it was read with.
    const QByteArray kept = keptMarkup(c, placeOfKept(blip.blipAtom()).constData());
    // An empty list of extensions is avoided by asking for all three reasons first.
    if (svg || !kept.isEmpty() || blip.hasImageProperties()) {
        c.xml.start("a:extLst");
        c.xml.raw(kept);
        if (blip.hasImageProperties())
            writeImageLayer(c, blip.imageLayer());
        if (svg) {
            c.xml.start("a:ext").attribute("uri", "{96DAC541-7B7A-43D3-8B79-37D633B846F1}");
            c.xml.empty("asvg:svgBlip")
                .attribute("xmlns:asvg", "http://schemas.microsoft.com/office/drawing/2016/SVG/main")
                .attribute("r:embed", c.relate(svg.get()));
            c.xml.end();
            // The mark of the colours has to fit the bytes that go into the file, so the written
            // picture is put in before it is reckoned.
            drawn.setSvgBilpAtom(svg.get());
            // Comes after the extension with the picture, because readBlip takes these colours
            // only when it has the vector picture already.
            writeSvgColors(c, drawn);
        }
        c.xml.end();
    }
    c.xml.end();
}

// The parts follow in the order of the format: stops, then either the path or the line, then the
// tile rectangle.
void writeGradient(WriteContext &c, const Fill &fill)
{
    c.xml.start("a:gradFill");
    if (fill.hasTileFlip())
        c.xml.attribute("flip", word(kFlips, fill.tileFlip()));
    if (fill.hasRotateWithShape())
        c.xml.attribute("rotWithShape", fill.rotateWithShape());
    GradientStops stops = fill.stops();
    if (stops.size() == 1)
        stops.append(stops.first()); // files want two
    if (!stops.isEmpty()) {
        c.xml.start("a:gsLst");
        for (const GradientStop &stop : stops) {
            c.xml.start("a:gs").attribute("pos", fractionOut(stop.pos));
            writeColor(c, stop.color);
            c.xml.end();
        }
        c.xml.end();
    }
    // A path and an angle exclude each other in the file. When the shade isn't linear, a linear
    // angle that the fill still has is left out. A linear shade without an angle writes neither.
    if (fill.hasShadeType() && fill.shadeType() != ShadeLinear) {
        c.xml.start("a:path").attribute("path",
            fill.shadeType() == ShadeCircle ? "circle" : fill.shadeType() == ShadeRect ? "rect" : "shape");
        if (fill.hasFocusRectangle())
            writeRectangle(c.xml, "a:fillToRect", fill.focusRectangle());
        c.xml.end();
    } else if (fill.hasLinearAngle()) {
        c.xml.empty("a:lin").attribute("ang", fill.linearAngle().value());
        if (fill.hasAngleScaled())
            c.xml.attribute("scaled", fill.isAngleScaled());
    }
    if (fill.hasTileRectangle())
        writeRectangle(c.xml, "a:tileRect", fill.tileRectangle());
    c.xml.end();
}

}

// Must name what readColor has a case for: readColorInside asks here first, and a colour missing
// from this list would be passed over.
bool isColor(const xml::Reader &xml)
{
    switch (xml.name()) {
    case "srgbClr"_x:
    case "schemeClr"_x:
    case "prstClr"_x:
    case "sysClr"_x:
    case "scrgbClr"_x:
    case "hslClr"_x: return true;
    }
    return false;
}

// Starts on the element of the colour itself, while readColorInside starts on the one around it.
// The attributes are read first, then the children, which are its transforms.
Color readColor(ReadContext &c)
{
    Color color;
    switch (c.xml.name()) {
    case "srgbClr"_x: color = Color::fromRgb(hexColor(c.xml.raw("val"_x))); break;
    case "schemeClr"_x: {
        const int scheme = find(schemeCodes(), c.xml.code("val"_x));
        // An unknown name gives the text colour of the theme, so the shape keeps some colour that
        // follows it.
        color = Color(scheme < 0 ? Color::Text1 : Color::SchemeColor(scheme));
        break;
    }
    case "prstClr"_x: {
        const int preset = presetColorFromName(c.xml.string("val"_x).toLatin1().constData());
        color = Color(preset < 0 ? Color::PresetBlack : Color::PresetColor(preset));
        break;
    }
    case "sysClr"_x: {
        const int system = systemColorFromName(c.xml.string("val"_x).toLatin1().constData());
        // Other programs know the colours of windows, and don't look for the last one. Of other colours they have their own idea.
        const unsigned last = system == Color::SystemWindow                             ? 0xFFFFFF
            : system == Color::SystemWindowText || !c.xml.has("lastClr"_x) ? 0
                                                                           : hexColor(c.xml.raw("lastClr"_x));
        const bool isOfWindow = system == Color::SystemWindow || system == Color::SystemWindowText;
        // The two colours of windows stay system colours. Another one becomes the plain colour the
        // file remembers: a button face with a last colour of F0F0F0 is F0F0F0 from then on, and
        // black if none is given. It is written as such, too.
        color = isOfWindow ? Color(Color::SystemColor(system), last) : Color::fromRgb(last);
        break;
    }
    case "scrgbClr"_x: color = Color(fraction(c.xml, "r"_x), fraction(c.xml, "g"_x), fraction(c.xml, "b"_x)); break;
    case "hslClr"_x:
        color.setHsl(angle(c.xml, "hue"_x), fraction(c.xml, "sat"_x), fraction(c.xml, "lum"_x));
        break;
    }
    // Transforms are applied one after another, so they are added in the order of the file:
    // halving the brightness and then adding to it differs from the reverse.
    for (xml::Children child(c.xml); child.next();) {
        const int operation = find(transformCodes(), c.xml.name());
        // Children that aren't transforms are passed over, and so is what goes beyond the limit.
        if (operation >= 0 && color.transforms().size() < MostParts) {
            // An angle keeps the whole number of the file, while the others become fractions.
            // writeColor makes the same choice, so both must agree on which are angles.
            color.addTransform(Color::TransformOperation(operation),
                isAngleTransform(operation) ? double(c.xml.integer("val"_x)) : fraction(c.xml, "val"_x));
        }
    }
    return color;
}

// Starts on the element around the colour. The first colour that isn't empty wins. If there is
// none, the result is empty, which callers can tell from black.
Color readColorInside(ReadContext &c)
{
    Color color;
    for (xml::Children child(c.xml); child.next();) {
        if (isColor(c.xml) && color.isEmpty())
            color = readColor(c);
    }
    return color;
}

// For a stop of a gradient, which needs some colour. An empty one would later be written as the
// placeholder of the theme and show up as a colour of its own.
Color readColorOrClear(ReadContext &c)
{
    const Color color = readColorInside(c);
    return color.isEmpty() ? Color::fromQColor(Qt::transparent) : color;
}

// Writes exactly one element. The switch leaves it open, the transforms become its children, and
// the last line closes it. So a new type of colour needs a case that starts an element, or the end
// would close the element around it.
void writeColor(WriteContext &c, const Color &color)
{
    xml::Writer &out = c.xml;
    if (color.isEmpty()) { // a colour must stand here
        out.empty("a:schemeClr").attribute("val", "phClr");
        return;
    }
    switch (color.type()) {
    case Color::TypeRgb: out.start("a:srgbClr").attribute("val", hexText(color.getRgb())); break;
    case Color::TypeScheme: out.start("a:schemeClr").attribute("val", schemeName(color.getScheme())); break;
    // The value of the colour is its position in the table; the system colours below work alike.
    case Color::TypePreset: out.start("a:prstClr").attribute("val", presetColors()[color.getPreset()].name); break;
    case Color::TypeSystem:
        out.start("a:sysClr").attribute("val", systemColors()[color.getSystem()].name)
            .attribute("lastClr", hexText(color.systemLastRgb()));
        break;
    case Color::TypeScRgb: {
        double red, green, blue;
        color.getCrgb(red, green, blue);
        out.start("a:scrgbClr").attribute("r", fractionOut(red)).attribute("g", fractionOut(green))
            .attribute("b", fractionOut(blue));
        break;
    }
    case Color::TypeHsl: {
        int hue;
        double saturation, luminance;
        color.getHsl(hue, saturation, luminance);
        out.start("a:hslClr").attribute("hue", hue).attribute("sat", fractionOut(saturation))
            .attribute("lum", fractionOut(luminance));
        break;
    }
    }
    // The names with their prefix, put together once. Their positions are those of
    // transformNames(), and with that the values of the operations, as in transformCodes().
    static const std::vector<QByteArray> names = [] {
        std::vector<QByteArray> list;
        for (int i = 0; transformNames()[i]; ++i)
            list.push_back(QByteArray("a:") + transformNames()[i]);
        return list;
    }();
    for (const Color::Transform &transform : color.transforms()) {
        out.empty(names[size_t(transform.operation)].constData());
        if (!hasNoValue(transform.operation)) {
            out.attribute("val", isAngleTransform(transform.operation) ? lengthOut(transform.value)
                                                                       : fractionOut(transform.value));
        }
    }
    out.end();
}

// Tells readOutline which of its children is a fill. A new kind of fill has to be added both here
// and in readFill.
bool isFill(const xml::Reader &xml)
{
    switch (xml.name()) {
    case "solidFill"_x:
    case "noFill"_x:
    case "gradFill"_x:
    case "blipFill"_x:
    case "pattFill"_x:
    case "grpFill"_x: return true;
    }
    return false;
}

// Starts on the element of the fill. What has no case below, such as noFill, ends as a fill that
// says there is none.
Fill readFill(ReadContext &c)
{
    switch (c.xml.name()) {
    case "solidFill"_x: return Fill(readColorInside(c));
    case "gradFill"_x: return readGradient(c);
    // Turns what writeFill has told as reaching out back into a cut, so that a fill comes out of
    // the file the way it went in.
    case "blipFill"_x: return cutBack(readPictureFill(c));
    case "grpFill"_x: return Fill(FillGroup);
    case "pattFill"_x: {
        Fill fill(FillPattern);
        fill.setPattern(named(c.xml, "prst"_x, kHatches, Pattern5Percent));
        for (xml::Children child(c.xml); child.next();) {
            // The name is taken before the colour is read, because that moves the reader on to the
            // children.
            const uint64_t part = c.xml.name();
            const Color color = readColorInside(c);
            // An empty colour isn't set, so the fill still counts as having none and writeFill
            // leaves the element out.
            if (part == "fgClr"_x && !color.isEmpty())
                fill.setColor(color);
            else if (part == "bgClr"_x && !color.isEmpty())
                fill.setBackgroundColor(color);
        }
        return fill;
    }
    }
    return Fill::No;
}

// First settles which picture it is, from the embedded one and the link, then reads effects and
// extensions. An extension with a vector picture may still exchange the picture at the end.
Blip readBlip(ReadContext &c)
{
    Blip blip;
    BlipAtomPtr atom = readPicture(c, c.xml.relation("embed"_x));
    // Other programs would ask a stranger's server for what people's own presentation holds by then, or can never load, and show what it answers.
    const auto isNeedless = [&](const IKBlipAtom *link) {
        const QString address = link->fileName();
        // Asked only for links, while documents of strangers are taken in. With an embedded
        // picture, a link to an outer address is dropped; without one, it stays if it can be
        // loaded at all.
        return leadsOut(address) && (atom || !isLoadable(address)) && linkFolderOf(c.pictures->pictureStore()).isTakingInStrangers();
    };
    // A link that is kept goes before the embedded picture, which then only lends it its bytes.
    if (BlipAtomPtr link = readPicture(c, c.xml.relation("link"_x)); isLinkedBlip(link.get()) && !isNeedless(link.get())) {
        if (atom) {
            // The address is copied first, as the new link takes the place of the very object it
            // comes from.
            const QString path = link->fileName();
            c.pictures->pictureStore()->createLink(path, link.put(), atom->source());
        }
        atom = link;
    }
    // Comes before the extensions, so that a picture drawn from an SVG can replace it.
    if (atom)
        blip.setBlipAtom(atom.get());
    for (xml::Children child(c.xml); child.next();) {
        // Outside the list of extensions, children are tried as effects.
        if (c.xml.name() != "extLst"_x) {
            if (AbstractEffect *effect = readPictureEffect(c))
                blip.mutableEffects().append(effect);
            continue;
        }
        for (xml::Children extension(c.xml); extension.next();) {
            // The extension is taken as text, since more than one reader may try it, and since an
            // unknown one is kept as it is.
            const QByteArray markup = c.xml.fragment();
            xml::Reader reader(markup), layerReader(markup);
            PictureLayer layer;
            QString original;
            // Tried in turn: a layer with picture effects, a vector picture, the colours of one,
            // and last anything unknown. The layer has a reader of its own, because a failed try
            // may have moved it.
            if (layerReader.readRoot() && readImageLayer(layerReader, layer, &original)) {
                // The id comes from the extension, but it counts among the relationships of the
                // part, so it is looked up with the outer context.
                layer.setBlipAtom(readPicture(c, original).get());
                // A layer without the bytes of its original has nothing to work on and is dropped.
                if (layer.blipAtom() && layer.blipAtom()->source())
                    mutableImageLayer(blip) = layer;
            } else if (reader.readRoot()
                && reader.string("uri"_x) == QLatin1String("{96DAC541-7B7A-43D3-8B79-37D633B846F1}")) {
                for (xml::Children picture(reader); picture.next();) {
                    // A vector picture counts only with its bytes; a mere link to one is passed
                    // over.
                    if (const BlipAtomPtr svg = readPicture(c, reader.relation("embed"_x)); svg && svg->source()) {
                        blip.setBlipSvg(Svg(svg.get()));
                        // Programs that know no SVG show the other one, which may be any picture of a stranger's.
                        IKPictureStore *store = c.pictures->pictureStore();
                        // Only for documents of strangers, the picture is drawn anew from the SVG,
                        // so that both show the same. If that fails, the one from the file stays.
                        if (BlipAtomPtr pixels; linkFolderOf(store).isTakingInStrangers() && SUCCEEDED(store->createFromImage(BlipPng, standInOf(svg->image()), pixels.put())))
                            blip.setBlipAtom(pixels.get());
                    }
                }
            } else if (reader.string("uri"_x) == kSvgColors) {
                // The reader already stands on the root, as the test before this one has moved it
                // there. The new context has nothing but that reader, which is enough for colours.
                ReadContext colors { reader };
                // Without a vector picture read before, there is nothing to colour, and the
                // extension is dropped.
                if (blip.blipSvg().isValid())
                    readSvgColors(colors, blip.mutableSvg());
            } else {
                // What isn't understood here goes back into the file through writeBlip, as long as
                // the blip has the same picture.
                keepMarkup(c, placeOfKept(atom).constData(), markup, QStringLiteral("ext"));
            }
        }
    }
    return blip;
}

// A null fill says nothing and writes nothing, so the shape can take the fill of its theme or
// layout. That differs from FillNone, which is written and says that there is none.
void writeFill(WriteContext &c, const Fill &fill)
{
    if (fill.isNull())
        return;
    xml::Writer &out = c.xml;
    switch (fill.type()) {
    case FillBackground: // stands as an attribute of the shape
    case FillNone: out.empty("a:noFill"); break;
    case FillGroup: out.empty("a:grpFill"); break;
    case FillSolid:
        out.start("a:solidFill");
        // Without a colour, the element stays empty. writeColor would put a placeholder there, and
        // the fill would come back with a colour it never had.
        if (!fill.color().isEmpty())
            writeColor(c, fill.color());
        out.end();
        break;
    case FillGradient: writeGradient(c, fill); break;
    case FillPattern:
        out.start("a:pattFill").attribute("prst", word(kHatches, fill.pattern()));
        // The foreground has to stand before the background.
        if (fill.hasColor()) {
            out.start("a:fgClr");
            writeColor(c, fill.color());
            out.end();
        }
        if (fill.hasBackgroundColor()) {
            out.start("a:bgClr");
            writeColor(c, fill.backgroundColor());
            out.end();
        }
        out.end();
        break;
    // Only fills of shapes are told as reaching out. Others that call writePictureFill themselves
    // keep their cuts.
    case FillPicture: writePictureFill(c, "a:blipFill", reachingOut(fill)); break;
    }
}

// The caller names the element, as pictures stand under other names elsewhere. The order is fixed:
// the picture, its cut, then how it fills.
void writePictureFill(WriteContext &c, const char *name, const Fill &fill)
{
    xml::Writer &out = c.xml;
    out.start(name);
    if (fill.hasBlipDpi())
        out.attribute("dpi", int64_t(fill.blipDpi()));
    if (fill.hasRotateWithShape())
        out.attribute("rotWithShape", fill.rotateWithShape());
    writeBlip(c, fill.blip());
    if (fill.hasSourceRectangle())
        writeRectangle(out, "a:srcRect", fill.sourceRectangle());
    // Tiles are written only if the fill says that it isn't stretched; if it says neither, both
    // are left out.
    if (fill.isStretched()) {
        out.start("a:stretch");
        writeRectangle(out, "a:fillRect", fill.stretchRectangle());
        out.end();
    } else if (fill.hasStretched()) {
        out.empty("a:tile")
            .attribute("tx", lengthOut(fill.tileHorizontalOffset()))
            .attribute("ty", lengthOut(fill.tileVerticalOffset()))
            .attribute("sx", fractionOut(fill.tileHorizontalRatio()))
            .attribute("sy", fractionOut(fill.tileVerticalRatio()))
            .attribute("flip", word(kFlips, fill.tileFlip()))
            .attribute("algn", word(kAlignments, fill.tileAlignment()));
    }
    out.end();
}

Outline readOutline(ReadContext &c)
{
    Outline line;
    const xml::Reader &xml = c.xml;
    // Said to be there, though maybe without a single property.
    line.setWidth(std::clamp(length(xml, "w"_x, 9525), 0.0, WidestLine));
    // The width was set only to make the outline count as there, since writeOutline writes nothing
    // for a null one. Taking it away again has to come second.
    if (!xml.has("w"_x))
        line.removeWidth();
    if (xml.has("cap"_x))
        line.setEndingCap(named(xml, "cap"_x, kCaps, CapFlat));
    if (xml.has("cmpd"_x))
        line.setCompoundLine(named(xml, "cmpd"_x, kCompounds, CompoundSingle));
    // Any word but "in" counts as centred.
    if (xml.has("algn"_x))
        line.setAlignment(xml.raw("algn"_x) == "in" ? PenInside : PenCentered);
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "prstDash"_x: line.setDashType(named(xml, "val"_x, kDashes, DashSolid)); break;
        case "custDash"_x: {
            DashLengths dashes;
            for (xml::Children dash(c.xml); dash.next();) {
                // Each dash adds two numbers, its length and the space behind it, and the limit
                // counts numbers: 500 of them make 250 dashes.
                if (dashes.size() < MostParts)
                    dashes << fraction(xml, "d"_x, 1) << fraction(xml, "sp"_x, 1);
            }
            line.setCustomDash(dashes);
            break;
        }
        case "round"_x: line.setJoinType(JoinRound); break;
        case "bevel"_x: line.setJoinType(JoinBevel); break;
        case "miter"_x:
            line.setJoinType(JoinMiter);
            // Without a limit in the file none is set, and writeOutline doesn't invent one.
            if (xml.has("lim"_x))
                line.setMiterLimit(fraction(xml, "lim"_x, 8));
            break;
        case "headEnd"_x:
            // Missing words stand for the middle size, which writeOutline relies on when it leaves
            // them out.
            line.setHeadEnd(named(xml, "type"_x, kLineEnds, EndNone));
            line.setHeadEndLength(named(xml, "len"_x, kSizes, EndMediumLength));
            line.setHeadEndWidth(named(xml, "w"_x, kSizes, EndMediumWidth));
            break;
        case "tailEnd"_x:
            line.setTailEnd(named(xml, "type"_x, kLineEnds, EndNone));
            line.setTailEndLength(named(xml, "len"_x, kSizes, EndMediumLength));
            line.setTailEndWidth(named(xml, "w"_x, kSizes, EndMediumWidth));
            break;
        // Kept under this name as it is, until writeOutline asks for the same name.
        case "extLst"_x: keepElement(c, "ln"); break;
        default:
            if (isFill(xml))
                line.setFill(readFill(c));
        }
    }
    return line;
}

// The children follow in the order of the format: fill, dashes, joins, head, tail, extensions.
// Programs that check it refuse another order.
void writeOutline(WriteContext &c, const char *name, const Outline &line)
{
    if (line.isNull())
        return;
    xml::Writer &out = c.xml;
    out.start(name);
    // A width that was never set is left out, so the one of the theme can apply. Others are held
    // to the range that reading has, too.
    if (line.hasWidth())
        out.attribute("w", lengthOut(std::clamp(line.width(), 0.0, WidestLine)));
    if (line.hasEndingCap())
        out.attribute("cap", word(kCaps, line.endingCap()));
    if (line.hasCompoundLine())
        out.attribute("cmpd", word(kCompounds, line.compoundLine()));
    if (line.hasAlignment())
        out.attribute("algn", line.alignment() == PenInside ? "in" : "ctr");
    if (line.hasFill())
        writeFill(c, line.fill());
    // Dashes with lengths of their own go before a named pattern, as the file has room for one of
    // them.
    if (line.hasCustomDash()) {
        out.start("a:custDash");
        const DashLengths dashes = line.customDash();
        // Goes by pairs, so a last length without its space is left out: of three numbers, only
        // the first two are written.
        for (int i = 0; i + 1 < dashes.size(); i += 2)
            out.empty("a:ds").attribute("d", fractionOut(dashes[i])).attribute("sp", fractionOut(dashes[i + 1]));
        out.end();
    } else if (line.hasDashType()) {
        out.empty("a:prstDash").attribute("val", word(kDashes, line.dashType()));
    }
    if (line.hasJoinType()) {
        // What is neither round nor bevelled is written as a mitre, and only that one has a limit.
        out.empty(line.joinType() == JoinRound ? "a:round" : line.joinType() == JoinBevel ? "a:bevel" : "a:miter");
        if (line.joinType() == JoinMiter && line.hasMiterLimit())
            out.attribute("lim", fractionOut(line.miterLimit()));
    }
    // Takes the width before the length. An end without an arrow and of middle size gets its type
    // alone; an arrow gets both sizes, even if they are the middle ones.
    const auto writeEnd = [&](const char *end, LineEndType type, int width, int size) {
        out.empty(end).attribute("type", word(kLineEnds, type));
        if (type != EndNone || width != EndMediumWidth || size != EndMediumLength)
            out.attribute("w", word(kSizes, width)).attribute("len", word(kSizes, size));
    };
    if (line.hasHeadEnd())
        writeEnd("a:headEnd", line.headEndType(), line.headEndWidth(), line.headEndLength());
    if (line.hasTailEnd())
        writeEnd("a:tailEnd", line.tailEndType(), line.tailEndWidth(), line.tailEndLength());
    // Has to come last, after the ends of the line, where the format has its extensions.
    writeKept(c, "ln");
    out.end();
}

}
