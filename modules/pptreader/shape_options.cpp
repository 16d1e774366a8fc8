/*
 * Turns the numbered properties of a shape into DrawingML for fills, lines, shadows, depth and
 * picture effects. Property tables are merged first, the most specific one first, since a later
 * table only fills gaps. The writers then ask for single values, each with its own usual one for a
 * property that is absent. Colours all go through one resolver, which follows references to other
 * colours of the shape before they are written as scheme names or RGB.
 */
#include "modules/pptreader/shape_options.h"

#include "core/markup/dml_names.h"
#include "core/paint/hatch.h"
#include "core/paint/image_header.h"

#include <QBuffer>
#include <QImage>
#include <QtMath>

namespace ppt {

// Fractions are signed numbers with 16 bits behind the point: 0x8000 is 0.5, 0xFFFF0000 is -1.
constexpr double kOne = 65536;
/// What shapes have that name no colours: the file's own usual ones only serve shapes that are still to be drawn.
constexpr uint32_t kWhite = 0xFFFFFF, kBlack = 0;

/// Some writers leave the header of an array out of its size.
static uint32_t missingHeader(Cursor array, uint32_t size)
{
    constexpr uint32_t HeaderSize = 6, Shortened = 0xFFF0;
    const uint32_t count = uint32_t(array.u16()), room = uint32_t(array.u16()), element = uint32_t(array.u16());
    // Three elements marked 0xFFF0 take 4 bytes each. A stated size of 12 is then that of the
    // elements alone, and 6 are added; a stated 18 already has the header and gets nothing. The
    // cursor comes as a copy, so the caller's stays where it was.
    return count && room >= count && size == count * (element == Shortened ? 4 : element) ? HeaderSize : 0;
}

// The size becomes the value, as with properties from a table, where the number of one that has
// data is the length of these.
void VynShapePropDataImpl::add(int option, const QByteArray &data)
{
    m_values.insert(option, uint32_t(data.size()));
    m_data.insert(option, data);
}

// The table has 6 bytes for each property, and the data of those that have some follow it in the
// same order. Two cursors therefore run side by side, one over the table and one over the data.
// What is already known wins, so tables have to be added from the most specific to the most
// general.
void VynShapePropDataImpl::add(const Record &options)
{
    constexpr uint16_t IsPicture = 0x4000, HasData = 0x8000;
    constexpr int EntrySize = 6;
    Cursor entries = options.cursor();
    Cursor data = options.cursor();
    data.skip(options.instance * EntrySize);
    for (int i = 0; i < options.instance && entries.left() >= EntrySize; ++i) {
        const int head = entries.u16();
        const uint32_t value = entries.u32();
        const int id = head & ~(IsPicture | HasData);
        const bool isKnown = has(id);
        if (head & HasData) {
            const int size = int(qMin(value + missingHeader(data, value), uint32_t(data.left())));
            if (!isKnown)
                m_data.insert(id, QByteArray(data.data(), size));
            // Also for data that were not kept: otherwise the next property would get the bytes of
            // this one.
            data.skip(size);
        }
        // Switches are known one by one.
        constexpr int LastOfGroup = 63;
        // The upper 16 bits say which switches are stated, the lower 16 how they stand. With
        // 0x00100010 known and 0x00180008 coming, only bit 8 is new, and the result is 0x00180018:
        // the older table keeps its bit 0x10 although the newer one states it as off.
        const uint32_t old = m_values.value(id);
        if (isKnown && (id & LastOfGroup) == LastOfGroup) {
            const uint32_t news = value >> 16 & ~(old >> 16);
            m_values[id] = old | news << 16 | (value & news);
        } else if (!isKnown) {
            m_values.insert(id, value);
        }
    }
}

// Drops what merely repeats the properties above. A group of 64 numbers, such as 384 to 447, goes
// or stays as a whole: one value or one byte of data that differs keeps all of it.
void VynShapePropDataImpl::prunePlaceholderProperties(const VynShapePropDataImpl &above)
{
    constexpr int GroupSize = 64;
    for (const int first : { int(TextSwitches), int(FillSwitches), int(LineSwitches), int(ShadowSwitches) }) {
        const int group = first / GroupSize;
        std::vector<int> own;
        bool isSame = true;
        for (auto value = m_values.constBegin(); value != m_values.constEnd(); ++value) {
            if (value.key() / GroupSize != group)
                continue;
            own.push_back(value.key());
            isSame = isSame && above.has(value.key()) && above.value(value.key()) == *value && above.data(value.key()) == data(value.key());
        }
        // Removing had to wait until here, as it would upset the iteration above.
        for (const int id : own) {
            if (isSame)
                m_values.remove(id);
        }
    }
}

double VynShapePropDataImpl::fraction(int option, double usual) const
{
    return has(option) ? int32_t(value(option)) / kOne : usual;
}

// Borrows the UTF-16 reading of records. The bytes must stay in a variable of their own, since the
// record only points to them. The text ends at the first null character, if there is one.
QString VynShapePropDataImpl::text(int option) const
{
    Record record;
    const QByteArray bytes = data(option);
    record.data = bytes.constData();
    record.size = bytes.size();
    const QString text = record.string();
    const int end = text.indexOf(QChar(0));
    return end < 0 ? text : text.left(end);
}

bool VynShapePropDataImpl::isOn(int option, int bit, bool usual) const
{
    return isSet(option, bit) ? value(option) & uint32_t(bit) : usual;
}

// ---- Colours ----

constexpr uint32_t kFromScheme = 0x08000000, kComputed = 0x10000000;
// Bits within the switches of fill and line.
constexpr int kFilled = 0x10, kLined = 8;

/// What computers showed for the parts of windows, by their numbers in files.
constexpr uint32_t kWindowColors[] = { 0xF0F0F0, 0x000000, 0xF0F0F0, 0xFF9933, 0xFFFFFF, 0x000000, 0xD1B499, 0xFFFFFF, 0xA0A0A0,
    0x000000, 0x6D6D6D, 0xDBCDBF, 0x000000, 0xE1FFFF, 0x000000, 0x000000, 0xC8C8C8, 0xFFFFFF, 0x646464, 0xE3E3E3 };

/// A colour that refers to another one of the shape leads there.
static uint32_t decodeSystemColor(const VynShapePropDataImpl &options, uint32_t color)
{
    // Colours can refer to each other in a circle, fill to line and line to fill. Four steps are
    // the limit, so that such a shape can't hang the reader.
    for (int i = 0; i < 4 && color & kComputed; ++i) {
        const bool hasLine = options.isOn(LineSwitches, kLined, true), hasFill = options.isOn(FillSwitches, kFilled, true);
        const uint32_t kind = color & 0xFF, line = options.value(LineColor, kBlack), fill = options.value(FillColor, kWhite);
        switch (kind) {
        case 0xF0: color = fill; break;
        case 0xF1: color = hasLine ? line : fill; break;
        case 0xF2: color = line; break;
        case 0xF3: color = options.value(ShadowColor, 0x808080); break;
        case 0xF4: color = kBlack; break;
        case 0xF5: color = options.value(FillBackColor, kWhite); break;
        case 0xF6: color = options.value(LineBackColor, kWhite); break;
        case 0xF7: color = hasFill ? fill : line; break;
        // Smaller numbers are parts of windows: 3 gives 0xFF9933, which has red in its lowest byte
        // and so is the blue 51, 153, 255. Numbers beyond the table become the fill colour.
        default: color = kind < std::size(kWindowColors) ? kWindowColors[kind] : fill;
        }
    }
    return color;
}

static QRgb rgbOf(const Part &part, const VynShapePropDataImpl &options, uint32_t color)
{
    const uint32_t plain = decodeSystemColor(options, color);
    // Files keep red in the lowest byte, so 0x0000FF is red here, while qRgb wants it first.
    return plain & kFromScheme ? part.colors[plain & 7] : qRgb(plain & 0xFF, plain >> 8 & 0xFF, plain >> 16 & 0xFF);
}

// Writes one colour element, with its change and its opacity inside. A scheme name is kept where
// possible, so that the shape follows a later change of the scheme; otherwise the change is worked
// out here and plain RGB is written.
static void writeColor(Part &part, const VynShapePropDataImpl &options, uint32_t color, double opacity = 1)
{
    enum Change { None, Darker, Lighter, Add, Subtract, SubtractFrom, Black };
    xml::Writer &w = part.w;
    const uint32_t plain = decodeSystemColor(options, color);
    // Taken from the colour as it came, since resolving replaces these bits. In 0x108001F0 the F0
    // means the fill colour, the 1 before it Darker, and 0x80 is the amount: half as bright.
    const int change = color & kComputed ? color >> 8 & 0xF : int(None), amount = color >> 16 & 0xFF;
    // Only Darker and Lighter have a counterpart that can stand beside a scheme name here. Add to
    // Black need the real channels; change numbers above Black leave the colour as it is.
    if (plain & kFromScheme && (change < Add || change > Black)) {
        w.start("a:schemeClr").attribute("val", kSchemeNames[plain & 7]);
        if (change == Darker || change == Lighter) {
            // Of the channels as they are stored, not of the light that they stand for.
            w.empty("a:gamma");
            w.empty(change == Darker ? "a:shade" : "a:tint").attribute("val", qRound(amount / 256.0 * 100000));
            w.empty("a:invGamma");
        }
    } else {
        const QRgb rgb = rgbOf(part, options, plain);
        const auto shifted = [=](int channel) {
            // For channel 200 and amount 128 these are 200, 100, 227, 328, 72, -72 and 0. The
            // bounds below then make 255 of 328 and 0 of -72.
            const int values[] = { channel, channel * amount / 256, 255 - ((255 - channel) * amount + 255) / 256, channel + amount,
                channel - amount, amount - channel, 0 };
            return size_t(change) < std::size(values) ? qBound(0, values[change], 255) : channel;
        };
        // Without the mask the alpha that qRgb sets would add two digits in front.
        const QRgb shown = qRgb(shifted(qRed(rgb)), shifted(qGreen(rgb)), shifted(qBlue(rgb))) & 0xFFFFFF;
        // Leading zeros have to be put back: blue would otherwise be just FF.
        w.start("a:srgbClr").attribute("val", QByteArray::number(shown, 16).rightJustified(6, '0').toUpper());
    }
    if (opacity < 1)
        w.empty("a:alpha").attribute("val", qRound(qBound(0.0, opacity, 1.0) * 100000));
    w.end();
}

// ---- Fills ----

static bool turnsFill(const VynShapePropDataImpl &options)
{
    constexpr int TurnsWithShape = 0x20;
    return options.isOn(FillSwitches, TurnsWithShape, false);
}

// Builds a list of stops, turns and mirrors it as angle and focus ask, and writes it as a path or
// a linear gradient. Each step expects the places to rise from 0 to 1 and leaves them so for the
// next.
static void writeGradient(Part &part, const VynShapePropDataImpl &options, int type)
{
    enum { FromCorner = 5, FromShape = 6 };
    struct Stop {
        uint32_t color;
        double place, opacity;
    };
    std::vector<Stop> stops;
    const double front = options.fraction(FillOpacity, 1), back = options.fraction(FillBackOpacity, 1);
    const QByteArray list = options.data(FillStops);
    Cursor c(list.constData(), list.size());
    const int count = c.u16();
    // Room and element size, which aren't needed: a stop is read as 8 bytes, colour and place.
    c.skip(4);
    for (int i = 0; i < count && c.left() >= 8; ++i) {
        const uint32_t color = c.u32();
        // The list has no opacities, so they go evenly from front to back by index, not by place.
        // Three stops between 1 and 0.5 get 1, 0.75 and 0.5.
        stops.push_back({ color, c.i32() / kOne, front + (back - front) * (count > 1 ? double(i) / (count - 1) : 0) });
    }
    const Stop first { options.value(FillColor, kWhite), 0, front };
    const Stop last { options.value(FillBackColor, kWhite), 1, back };
    // One stop alone makes no gradient; the two plain colours of the fill take over.
    if (stops.size() < 2)
        stops = { first, last };

    // The focus is where the second colour lies: at the end, in the middle, or at the start.
    const int focus = qBound(-100, int32_t(options.value(FillFocus)), 100);
    const double turn = type == FromCorner || type == FromShape ? 0 : options.fraction(FillAngle, 0);
    // Focus 0 turns the stops round and focus 100 doesn't. A negative angle swaps the two cases.
    const bool isReversed = (std::abs(focus) < 50 ? focus >= 0 : focus < 0) != (turn < 0);
    if (isReversed) {
        // Order and places must both be turned: 0, 0.3, 1 becomes 0, 0.7, 1, rising again.
        std::reverse(stops.begin(), stops.end());
        for (Stop &stop : stops)
            stop.place = 1 - stop.place;
    }
    // A focus inside the shape makes the gradient run there and back. At 50, stops A at 0 and B at
    // 1 become A at 0, B at 0.5 and A at 1.
    if (const double middle = std::abs(focus) / 100.0; middle > 0.01 && middle < 0.99) {
        std::vector<Stop> both;
        for (const Stop &stop : stops)
            both.push_back({ stop.color, stop.place * middle, stop.opacity });
        // Begins behind the last stop, as the turning point is in the list already.
        for (auto stop = stops.rbegin() + 1; stop != stops.rend(); ++stop)
            both.push_back({ stop->color, 1 - stop->place * (1 - middle), stop->opacity });
        stops = both;
    }

    xml::Writer &w = part.w;
    w.start("a:gradFill").attribute("rotWithShape", turnsFill(options));
    w.start("a:gsLst");
    for (const Stop &stop : stops) {
        w.start("a:gs").attribute("pos", qRound(qBound(0.0, stop.place, 1.0) * 100000));
        writeColor(part, options, stop.color, stop.opacity);
        w.end();
    }
    w.end();
    if (type == FromCorner || type == FromShape) {
        // Each value is the distance from the left or top edge, but the right and bottom insets
        // count from the opposite edge and are therefore subtracted from the whole.
        const auto side = [&](int option) { return qRound(qBound(0.0, options.fraction(option, 0), 1.0) * 100000); };
        w.start("a:path").attribute("path", "rect");
        w.empty("a:fillToRect").attribute("l", side(FillToLeft)).attribute("t", side(FillToTop));
        w.attribute("r", 100000 - side(FillToRight)).attribute("b", 100000 - side(FillToBottom));
        w.end();
    } else {
        // Files turn the other way and start elsewhere: 0 becomes 90, 45 stays 45, and -90 becomes
        // 180. Adding 360 before the outer remainder keeps the result from being negative.
        const double angle = std::fmod(90 - std::fmod(turn, 360) + 360, 360);
        w.empty("a:lin").attribute("ang", qRound(angle * 60000)).attribute("scaled", true);
    }
    w.end();
}

/// Patterns are pictures of two colours, which fill or line replace by their own.
static QImage patternOf(const Part &part, const VynShapePropDataImpl &options, int picture)
{
    constexpr qint64 Largest = 1024 * 1024;
    // RGB32, because in an image with a palette setPixel would take the new colour for an index.
    return zpt::readKnownPicture(part.deck.pictureById(int(options.value(picture))).bytes, Largest).convertToFormat(QImage::Format_RGB32);
}

/// What a picture of a common pattern is called; null for others. It may begin anywhere in the pattern.
static const char *hatchOf(const QImage &pattern)
{
    constexpr int Side = 8;
    // Dark pixels are the front. The remainders let the pattern repeat beyond its edges.
    const auto isFront = [](const QImage &image, int x, int y) { return qGray(image.pixel(x % Side, y % Side)) < 128; };
    if (pattern.size() != QSize(Side, Side))
        return nullptr;
    for (int style = 0; style < zpt::HatchStyleEnd; ++style) {
        const QImage tile = zpt::createPatternImage(style, Qt::black, Qt::white);
        // Tries all 64 places where the tile may begin; 10 means 2 to the right and 1 down. The
        // comparison stops at the first pixel that differs, so most attempts are short. The first
        // style that matches wholly wins.
        for (int start = 0; start < Side * Side && !tile.isNull(); ++start) {
            int at = 0;
            while (at < Side * Side && isFront(pattern, at % Side, at / Side) == isFront(tile, at % Side + start % Side, at / Side + start / Side))
                ++at;
            if (at == Side * Side)
                return dml::word(dml::kHatches, style);
        }
    }
    return nullptr;
}

// Front and back are numbers of properties, not colours, so that fill and line can share this.
// Only the front of a line is black when nothing is stated; all else is white.
static void writeHatch(Part &part, const VynShapePropDataImpl &options, const char *hatch, int front, int back, double opacity)
{
    part.w.start("a:pattFill").attribute("prst", hatch);
    for (const bool isFront : { true, false }) {
        part.w.start(isFront ? "a:fgClr" : "a:bgClr");
        writeColor(part, options, options.value(isFront ? front : back, isFront && front == LineColor ? kBlack : kWhite), opacity);
        part.w.end();
    }
    part.w.end();
}

// The way out for patterns without a name: dark pixels get the fill colour, light ones the back
// colour, and the result is stored as a picture of its own. Empty when the pattern couldn't be
// read.
static QString relatePattern(Part &part, const VynShapePropDataImpl &options, QImage pattern)
{
    if (pattern.isNull())
        return {};
    const QRgb front = rgbOf(part, options, options.value(FillColor, kWhite));
    const QRgb back = rgbOf(part, options, options.value(FillBackColor, kWhite));
    for (int y = 0; y < pattern.height(); ++y) {
        for (int x = 0; x < pattern.width(); ++x)
            pattern.setPixel(x, y, qGray(pattern.pixel(x, y)) < 128 ? front : back);
    }
    QByteArray bytes;
    QBuffer buffer(&bytes);
    pattern.save(&buffer, "PNG");
    return part.relatePicture(bytes, "png", "image/png");
}

// The values are those in files, so the order matters: gradients run from 4 to 8, and
// LikeBackground is 9.
enum FillKind { Solid, Pattern, Texture, Stretched, FirstGradient, LastGradient = 8, LikeBackground };

// The type alone isn't enough: a shape whose fill is switched off has none, whatever its type.
bool isLikeBackground(const VynShapePropDataImpl &options)
{
    return options.value(FillType) == LikeBackground && options.isOn(FillSwitches, kFilled, true);
}

// Packs the colour into one number. A scheme colour has its index in the top byte, so 4 gives
// 0x04000000; any other has 0xFE there and its channels below, red lowest, so red gives
// 0xFE0000FF. For patterns the back colour counts.
uint32_t shapeFillColour(const VynShapePropDataImpl &options)
{
    constexpr int Patterned = 1;
    const bool isPattern = int(options.value(FillType)) == Patterned;
    const uint32_t plain = decodeSystemColor(options, options.value(isPattern ? FillBackColor : FillColor, kWhite));
    constexpr uint32_t OfItsOwn = 0xFE000000;
    return plain & kFromScheme ? (plain & 7) << 24 : OfItsOwn | (plain & 0xFFFFFF);
}

// Whether the fill stands out from white. A solid 240, 240, 240 doesn't, 239, 255, 255 does, as
// one darker channel is enough. Patterns, pictures and gradients count whatever their colours are.
bool hasContrastFill(const Part &part, const VynShapePropDataImpl &options)
{
    constexpr int NearlyWhite = 240;
    const int type = int(options.value(FillType));
    const QRgb rgb = rgbOf(part, options, options.value(FillColor, kWhite));
    const bool isWhite = qRed(rgb) >= NearlyWhite && qGreen(rgb) >= NearlyWhite && qBlue(rgb) >= NearlyWhite;
    return options.isOn(FillSwitches, kFilled, true) && type != LikeBackground && (type != Solid || !isWhite);
}

// Tries the kinds from the most to the least specific: nothing, a named hatch, a picture, a
// gradient, a solid colour. Whatever can't be written as its own kind, such as a picture that
// isn't found, ends as the solid fill colour.
void writeFill(Part &part, const VynShapePropDataImpl &options, Unstated unstated)
{
    xml::Writer &w = part.w;
    // Writes nothing at all, as an element here would hide what is inherited.
    if (unstated == Unstated::Inherited && !options.isSet(FillSwitches, kFilled))
        return;
    if (!options.isOn(FillSwitches, kFilled, true) || isLikeBackground(options)) {
        w.empty("a:noFill");
        return;
    }
    const int type = int(options.value(FillType));
    // Other kinds get a null image, which has no name as a hatch and so passes the next test by.
    const QImage pattern = type == Pattern ? patternOf(part, options, FillPicture) : QImage();
    if (const char *hatch = hatchOf(pattern)) {
        writeHatch(part, options, hatch, FillColor, FillBackColor, options.fraction(FillOpacity, 1));
        return;
    }
    const QString picture = type == Pattern    ? relatePattern(part, options, pattern)
        : type == Texture || type == Stretched ? part.relatePicture(int(options.value(FillPicture)))
                                               : QString();
    if (!picture.isEmpty()) {
        w.start("a:blipFill").attribute("rotWithShape", turnsFill(options));
        w.empty("a:blip").attribute("r:embed", picture);
        if (type == Stretched) {
            w.start("a:stretch").empty("a:fillRect");
            w.end();
        } else {
            // Tiles keep their size and start at the top left corner.
            w.empty("a:tile").attribute("tx", 0).attribute("ty", 0).attribute("sx", 100000).attribute("sy", 100000);
            w.attribute("flip", "none").attribute("algn", "tl");
        }
        w.end();
    } else if (type >= FirstGradient && type <= LastGradient) {
        writeGradient(part, options, type);
    } else {
        w.start("a:solidFill");
        writeColor(part, options, options.value(FillColor, kWhite), options.fraction(FillOpacity, 1));
        w.end();
    }
}

// ---- Lines ----

static void writeEnd(xml::Writer &w, const char *name, const VynShapePropDataImpl &options, int kind, int width, int length)
{
    static constexpr const char *kinds[] = { "none", "triangle", "stealth", "diamond", "oval", "arrow" };
    static constexpr const char *sizes[] = { "sm", "med", "lg" };
    const uint32_t type = options.value(kind);
    // Kind 0 is written as none when it is stated; an absent or unknown kind leaves the element
    // out.
    if (!options.has(kind) || type >= std::size(kinds))
        return;
    w.empty(name).attribute("type", kinds[type]);
    // Sizes above 2 count as the largest, absent ones as the middle one.
    w.attribute("w", sizes[qMin(2u, options.value(width, 1))]);
    w.attribute("len", sizes[qMin(2u, options.value(length, 1))]);
}

// The order is that of DrawingML: attributes before any child, then fill, dashes, join, and the
// two ends. Readers may refuse a line whose children come in another order.
void writeLine(Part &part, const VynShapePropDataImpl &options, Unstated unstated, const char *name)
{
    constexpr int Drawn = 0x8;
    constexpr uint32_t UsualWidth = 9525;
    static constexpr const char *dashes[] = { "solid", "sysDash", "sysDot", "sysDashDot", "sysDashDotDot", "dot",
        "dash", "lgDash", "dashDot", "lgDashDot", "lgDashDotDot" };
    static constexpr const char *styles[] = { "sng", "dbl", "thickThin", "thinThick", "tri" };
    static constexpr const char *caps[] = { "rnd", "sq", "flat" };
    static constexpr const char *joins[] = { "a:bevel", "a:miter", "a:round" };
    xml::Writer &w = part.w;
    if (unstated == Unstated::Inherited && !options.isSet(LineSwitches, Drawn))
        return;
    // The upper limit is the widest line that DrawingML allows, and it also keeps the conversion
    // to int in range.
    w.start(name).attribute("w", int(qMin(options.value(LineWidth, UsualWidth), 20116800u)));
    if (const uint32_t style = options.value(LineStyle); style && style < std::size(styles))
        w.attribute("cmpd", styles[style]);
    // The 2 never shows by itself, since a cap is written only where the file states one.
    if (const uint32_t cap = options.value(LineCap, 2); options.has(LineCap) && cap < std::size(caps))
        w.attribute("cap", caps[cap]);
    // A line that isn't drawn still keeps its width and style, but needs no dashes or ends.
    if (!options.isOn(LineSwitches, Drawn, true)) {
        w.empty("a:noFill");
        w.end();
        return;
    }
    // Only patterns with a name survive on lines. Others become the plain line colour, because
    // there is no picture fill here as there is for shapes.
    if (const char *hatch = options.value(LineType) ? hatchOf(patternOf(part, options, LinePicture)) : nullptr) {
        writeHatch(part, options, hatch, LineColor, LineBackColor, options.fraction(LineOpacity, 1));
    } else {
        w.start("a:solidFill");
        writeColor(part, options, options.value(LineColor, kBlack), options.fraction(LineOpacity, 1));
        w.end();
    }
    // 0 is solid and is left out, as are numbers beyond the table.
    if (const uint32_t dash = options.value(LineDashes); dash && dash < std::size(dashes))
        w.empty("a:prstDash").attribute("val", dashes[dash]);
    if (const uint32_t join = options.value(LineJoin, 2); options.has(LineJoin) && join < std::size(joins))
        w.empty(joins[join]);
    writeEnd(w, "a:headEnd", options, LineStart, LineStartWidth, LineStartLength);
    writeEnd(w, "a:tailEnd", options, LineEnd, LineEndWidth, LineEndLength);
    w.end();
}

// Turns only count while the flow is 0: 1 gives vert and 3 gives vert270, even if the file states
// the flow. 0 and 2 have no word of their own and leave the choice to the flow. An empty result
// means that nothing was stated or the flow is unknown.
const char *textDirection(const VynShapePropDataImpl &options)
{
    static constexpr const char *flows[] = { "horz", "eaVert", "vert270", "vert", "horz", "vert" };
    static constexpr const char *turned[] = { "", "vert", "", "vert270" };
    const uint32_t flow = options.value(TextFlow), turns = options.value(TextTurns);
    if (flow == 0 && turns < std::size(turned) && *turned[turns])
        return turned[turns];
    return options.has(TextFlow) && flow < std::size(flows) ? flows[flow] : "";
}

// Maps a factor that has 0x10000 for "unchanged" to the range from -1 to 1. 0 gives -1, 0x8000
// gives -0.5, 0x10000 gives 0 and 0x20000 gives 0.5. Below the middle the scale is linear, above
// it the reciprocal approaches 1.
static double contrastOf(uint32_t stored)
{
    constexpr uint32_t Most = 0x7FFFFFFF, None = 0x10000;
    return stored == Most ? 1 : stored < None ? 2 * (stored / 131072.0) - 1 : 2 * (1 - 32768.0 / stored) - 1;
}

void importPictureEffects(Part &part, const VynShapePropDataImpl &options)
{
    enum Switch { TwoColors = 0x2, Gray = 0x4 };
    xml::Writer &w = part.w;
    // All bits set means that no colour is to be transparent.
    if (options.has(PictureClearColor) && options.value(PictureClearColor) != 0xFFFFFFFF) {
        w.start("a:clrChange");
        for (const bool isSeen : { true, false }) {
            w.start(isSeen ? "a:clrFrom" : "a:clrTo");
            // The bool serves as the opacity: 1 for the colour looked for, 0 for the same colour
            // as its replacement, which makes it vanish.
            writeColor(part, options, options.value(PictureClearColor), isSeen);
            w.end();
        }
        w.end();
    }
    if (options.isOn(PictureSwitches, Gray, false))
        w.empty("a:grayscl");
    if (options.isOn(PictureSwitches, TwoColors, false))
        w.empty("a:biLevel").attribute("thresh", 50000);
    // 0x4000 is half of the way and gives 50000. Values are signed, so darker pictures have
    // negative ones.
    const int brightness = qRound(qBound(-1.0, int32_t(options.value(PictureBrightness)) / 32768.0, 1.0) * 100000);
    const int contrast = qRound(contrastOf(options.value(PictureContrast, 0x10000)) * 100000);
    if (brightness || contrast)
        w.empty("a:lum").attribute("bright", brightness).attribute("contrast", contrast);
}

// Shadows have to be switched on, unlike fills and lines, which are there unless switched off.
void writeShadow(Part &part, const VynShapePropDataImpl &options)
{
    constexpr int Shown = 0x2, UsualOffset = 25400;
    if (!options.isOn(ShadowSwitches, Shown, false))
        return;
    const double x = int32_t(options.value(ShadowX, UsualOffset)), y = int32_t(options.value(ShadowY, UsualOffset));
    // Offsets of 25400 both ways give a distance of 35921 and an angle of 45 degrees, written as
    // 2700000. Upward shadows have a negative y; adding 360 turns -45 into 315.
    const double angle = std::fmod(qRadiansToDegrees(std::atan2(y, x)) + 360, 360);
    xml::Writer &w = part.w;
    w.start("a:effectLst");
    w.start("a:outerShdw").attribute("dist", qRound(std::hypot(x, y))).attribute("dir", qRound(angle * 60000));
    w.attribute("algn", "ctr").attribute("rotWithShape", false);
    writeColor(part, options, options.value(ShadowColor, 0x08000002), options.fraction(ShadowOpacity, 1));
    w.end();
    w.end();
}

// Maps depth to the legacy cameras of DrawingML, which know only eight directions and the front.
// Scene comes first, then the shape's own depth, as the format orders them.
void writeDepth(Part &part, const VynShapePropDataImpl &options)
{
    enum Switch { HasOwnColor = 0x2, Metallic = 0x4, Deep = 0x8 };
    constexpr int Parallel = 0x4, UsualDepth = 457200, UsualView = 1250000;
    static constexpr const char *sides[] = { "Left", "BottomLeft", "Bottom", "BottomRight", "Right", "TopRight", "Top", "TopLeft" };
    if (!options.isOn(DepthSwitches, Deep, false))
        return;
    const bool isParallel = options.isOn(ViewSwitches, Parallel, true);
    // The usual y is negative; it passes through the unsigned property value and comes back
    // signed.
    const double x = int32_t(options.value(ViewX, UsualView)), y = int32_t(options.value(ViewY, uint32_t(-UsualView)));
    // Seen from straight ahead there is no side to name: in parallel view when the slant is 0, in
    // perspective when the viewer is offset in neither direction.
    const bool isSeenAside = isParallel ? options.value(SlantAmount, 50) != 0 : x != 0 || y != 0;
    const double angle = isParallel ? options.fraction(SlantAngle, -135) : qRadiansToDegrees(std::atan2(y, -x));
    // -135 degrees gives -3, and 5 after adding 8: TopRight. The 8 keeps the index from being
    // negative, and the remainder below folds 8 to 16 back onto the table.
    const int side = qRound(std::fmod(angle, 360) / 45) + 8;
    xml::Writer &w = part.w;
    w.start("a:scene3d");
    w.empty("a:camera").attribute("prst", QByteArray(isParallel ? "legacyOblique" : "legacyPerspective") + (isSeenAside ? sides[side % 8] : "Front"));
    w.empty("a:lightRig").attribute("rig", "legacyFlat3").attribute("dir", "b");
    w.end();
    // Added as doubles, since two large 32-bit numbers could overflow an int; the bounds then make
    // the sum fit one again.
    const double depth = double(int32_t(options.value(DepthInFront))) + int32_t(options.value(DepthBehind, UsualDepth));
    w.start("a:sp3d").attribute("extrusionH", int(qBound(0.0, depth, 1e9)));
    w.attribute("prstMaterial", options.isOn(DepthSwitches, Metallic, false) ? "legacyMetal" : "legacyMatte");
    // Both are needed, the switch and a colour. Otherwise no colour is written for the sides.
    if (options.isOn(DepthSwitches, HasOwnColor, false) && options.has(DepthColor)) {
        w.start("a:extrusionClr");
        writeColor(part, options, options.value(DepthColor));
        w.end();
    }
    w.end();
}

}
