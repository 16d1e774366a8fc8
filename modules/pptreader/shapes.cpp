/*
 * Reads the drawn shapes of a page from their records and writes them as the p:spTree of a slide,
 * layout or master. The Shape constructor gathers number, flags, options, placeholder mark and
 * place; writeShapeTree then walks the members of the page and hands them to writeShape or
 * writeGroup, or holds controls back until the tree is closed. Both writers first try to put back
 * a piece kept from a newer program and build XML from the options if that fails. Part carries
 * what the steps share: the writer, shape ids, docks and the ground colours of texts. So docks and
 * ids are registered before the first shape, and standOn has to set the page's ground before texts
 * are written.
 */
#include "modules/pptreader/shapes.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/old_adjustments.h"
#include "core/drawing/shape_types.h"
#include "modules/pptreader/frames.h"
#include "modules/pptreader/geometry.h"
#include "modules/pptreader/group_space.h"
#include "modules/pptreader/kept_packages.h"
#include "modules/pptreader/own_tags.h"
#include "modules/pptreader/recoloring.h"

#include <QtMath>

#include <algorithm>
#include <optional>

namespace ppt {

// Guards the recursion of writeGroup and collectNumbers. The first counts an outermost group as 1,
// the second counts the page as 0, so both go down the same 60 levels; what is nested deeper gets
// neither number nor XML.
constexpr int kDeepest = 60; ///< groups in groups

// ---- Reading ----

static PlaceholderMark readPlaceholder(const Record &client)
{
    // The kind byte of the record is the position in this table, so the order must stay: 7 gives
    // "dt" with index 10, 14 gives "body" with the index of the shape. A null type means no
    // placeholder, while an empty one is a placeholder for any content.
    static constexpr struct {
        const char *type;
        int index; ///< 0: that of the shape
        bool isVertical = false;
    } kinds[] = {
        { nullptr, 0 },
        { "title", 0 },
        { "body", 1 },
        { "ctrTitle", 0 },
        { "subTitle", 1 },
        { "sldImg", 2 },
        { "body", 3 },
        { "dt", 10 },
        { "sldNum", 12 },
        { "ftr", 11 },
        { "hdr", 9 },
        { "sldImg", 2 },
        { "body", 3 },
        { "title", 0 },
        { "body", 0 },
        { "ctrTitle", 0 },
        { "subTitle", 0 },
        { "title", 0, true },
        { "body", 0, true },
        { "", 0 },
        { "chart", 0 },
        { "tbl", 0 },
        { "clipArt", 0 },
        { "dgm", 0 },
        { "media", 0 },
        { "", 0, true },
        { "pic", 0 },
    };
    static constexpr const char *sizes[] = { "", "half", "quarter" };
    // Index 0 belongs to titles, so another placeholder without a position gets 14. Those with a
    // negative position are counted from 20, by the low 16 bits of their later id: id 3 gives 23.
    constexpr int FirstWithoutTitle = 14, FirstOfLater = 20;
    const Record atom = client.find(RtPlaceholder), footer = client.find(RtLaterFooter);
    // A later footer record is enough by itself, without the older atom.
    if (!atom && !footer)
        return {};
    Cursor c = atom.cursor();
    int position = c.i32();
    const Record later = client.find(RtLaterPlaceholder);
    // Has to be read even when a later kind replaces it, because the size byte comes right after
    // it.
    const int old = c.u8();
    // The later record wins over the atom, and the footer record counts just when there is no
    // atom.
    const size_t kind = size_t(later ? later.cursor().u8() : atom ? old : footer.cursor().u8());
    const int size = c.u8();
    // Kinds past the end of the table give an empty mark, as kind 0 does, and the shape is then
    // treated as an ordinary one.
    if (kind >= std::size(kinds) || !kinds[kind].type)
        return {};
    // Later versions have layouts, whose shapes they name here.
    if (position < 0)
        position = FirstOfLater + int(client.find(RtLaterShapeId).cursor().u32() & 0xFFFF);
    PlaceholderMark mark;
    mark.type = kinds[kind].type;
    mark.isVertical = kinds[kind].isVertical;
    // A size of 3 or more is dropped, which leaves the attribute out.
    mark.size = size < 3 ? sizes[size] : "";
    const bool isTitle = strcmp(mark.type, "title") == 0 || strcmp(mark.type, "ctrTitle") == 0;
    // Titles have index 0 whatever the record says. Others take the fixed index of their kind,
    // then their position, then 14: a "body" of kind 2 gets 1, one of kind 14 at position 3 gets
    // 3, and at position 0 gets 14.
    mark.index = isTitle ? 0 : kinds[kind].index ? kinds[kind].index : position ? position : FirstWithoutTitle;
    return mark;
}

// The type is null in an empty mark, so it is tested before strcmp may see it.
bool PlaceholderMark::isFooter() const
{
    constexpr const char *types[] = { "dt", "ftr", "sldNum", "hdr" };
    return type && std::any_of(std::begin(types), std::end(types), [this](const char *known) { return !strcmp(type, known); });
}

// Footers count as text as well. Kinds such as "pic", "chart" or the empty type don't.
bool PlaceholderMark::isOfText() const
{
    constexpr const char *types[] = { "title", "ctrTitle", "subTitle", "body" };
    return type && (isFooter() || std::any_of(std::begin(types), std::end(types), [this](const char *known) { return !strcmp(type, known); }));
}

// The order matters: degrees() needs flags and options, so the place comes last. Of the three
// option records the first wins where they disagree, since add() keeps what is known already.
Shape::Shape(const Record &record)
    : record(record)
{
    const Record atom = record.find(RtShapeAtom);
    type = atom.instance;
    Cursor c = atom.cursor();
    number = c.u32();
    flags = c.u32();
    for (const int kind : { RtOptions, RtOptions2, RtOptions3 })
        options.add(record.find(kind));
    placeholder = readPlaceholder(client());

    // A member of a group has a child anchor, in the group's own space, and that one is preferred.
    // It lists left, top, right, bottom, while the other anchor begins with top. Three numbers are
    // read into variables first because C++ doesn't fix the order in which arguments are
    // evaluated; a single read is left for the call.
    if (const Record child = record.find(RtChildAnchor)) {
        Cursor a = child.cursor();
        const int left = a.i32(), top = a.i32(), right = a.i32();
        place = QRectF(QPointF(left, top), QPointF(right, a.i32()));
    } else if (const Record anchor = record.find(RtAnchor)) {
        Cursor a = anchor.cursor();
        // Four numbers of 32 bits take 16 bytes, so a shorter anchor holds numbers of 16 bits.
        const bool isSmall = anchor.size < 16;
        const auto next = [&] { return isSmall ? a.i16() : a.i32(); };
        const int top = next(), left = next(), right = next();
        place = QRectF(QPointF(left, top), QPointF(right, next()));
    }
    // Both start out alike. moveInto changes place later and leaves drawn as it was read.
    place = drawn = onItsSide(place.normalized(), degrees());
}

// One mirroring reverses the sense of the turn and two cancel out: 30 degrees with FlipsAcross
// gives -30, with both flips 30 again.
double Shape::degrees() const
{
    // The old format turns first and mirrors then.
    return (has(FlipsAcross) != has(FlipsDown) ? -1 : 1) * options.fraction(Rotation, 0);
}

// The coordinates in which the anchors of a group's members are given. Mirrored corners are put in
// order, so width and height aren't negative.
QRectF Shape::space() const
{
    Cursor c = record.find(RtGroupSpace).cursor();
    const int left = c.i32(), top = c.i32(), right = c.i32();
    return QRectF(QPointF(left, top), QPointF(right, c.i32())).normalized();
}

// Anchors of shapes on their side are stretched as the file holds them, so the swap is undone
// before stretching and made again after it. The group must have been moved into its own parent
// already, or the result isn't in lengths of the page.
void Shape::moveInto(const Shape &group)
{
    place = onItsSide(stretched(onItsSide(place, degrees()), group.space(), group.place), degrees());
}

// A text box may hold its text itself or just point to one of the page's outline texts by number.
// The records of the outline text are added behind those of the box, and its later formats, if
// there are some, replace those of the shape.
Text Shape::text(const Page &page) const
{
    const Record box = record.find(RtTextBox);
    std::vector<Record> records = box.children();
    Record later = taggedRecord(client(), "___PPT9").find(RtTextStyle9);
    if (const Record outside = box.find(RtOutlineTextRef)) {
        const uint32_t number = outside.cursor().u32();
        // A number beyond the texts of the page is ignored, and the shape keeps what its own box
        // says.
        if (number < page.texts.size()) {
            const OutlineText &text = page.texts[number];
            records.insert(records.end(), text.records.begin(), text.records.end());
            if (text.later)
                later = text.later;
        }
    }
    return Text(records, later);
}

static Record drawingOf(const Page &page)
{
    return page.record.find(RtDrawing).find(RtPage);
}

// Looks at the direct members of the page and not into groups, and leaves out deleted shapes. When
// the budget is used up the list ends early, so callers can't count on its being complete.
std::vector<Shape> placeholdersOf(const Page &page)
{
    std::vector<Shape> shapes;
    for (const Record &record : drawingOf(page).find(RtShapeGroup).children()) {
        if (record.type != RtShape)
            continue;
        if (!Budget::take(1)) // each page may ask those of its master
            break;
        Shape shape(record);
        if (shape.placeholder && !shape.has(Shape::Deleted))
            shapes.push_back(std::move(shape));
    }
    return shapes;
}

// ---- Writing ----

static int emu(double units)
{
    // The bounds lie just inside the range of a 32-bit int, about 2.147e9. Converting a larger
    // double would be undefined, and places in damaged files can be that large.
    return int(qBound(-2e9, units * kEmuPerUnit, 2e9));
}

static void writeRect(xml::Writer &w, const char *offset, const char *size, const QRectF &place)
{
    w.empty(offset).attribute("x", emu(place.x())).attribute("y", emu(place.y()));
    w.empty(size).attribute("cx", emu(place.width())).attribute("cy", emu(place.height()));
}

void writePlace(xml::Writer &w, const char *name, const QRectF &place)
{
    w.start(name);
    writeRect(w, "a:off", "a:ext", place);
    w.end();
}

/// Old trapezia have their long side above.
static bool isUpsideDown(const Shape &shape)
{
    return shape.type == drawing::OldTrapezoid;
}

// Leaves the element open: the caller adds the offsets and sizes, four of them for a group, and
// then ends it.
static void startTransform(xml::Writer &w, const char *name, const Shape &shape)
{
    w.start(name);
    // Angles are in 60000ths of a degree, so 30 degrees become 1800000. A turn that rounds to 0
    // isn't written.
    if (const int rotation = qRound(shape.degrees() * 60000))
        w.attribute("rot", rotation);
    if (shape.has(Shape::FlipsAcross))
        w.attribute("flipH", true);
    // An old trapezoid needs a flip to look as it did, and one that is flipped already needs none.
    // writeBodyProperties makes up for this flip in the text.
    if (shape.has(Shape::FlipsDown) != isUpsideDown(shape))
        w.attribute("flipV", true);
}

void writeTransform(xml::Writer &w, const char *name, const Shape &shape)
{
    startTransform(w, name, shape);
    writeRect(w, "a:off", "a:ext", shape.place);
    w.end();
}

/// What people call a shape that has no name; empty where its form tells it.
/// Others are called by what they are, which the presentation knows itself.
static QString usualName(const PlaceholderMark &mark, int id)
{
    static constexpr struct {
        const char *type, *name;
    } names[] = { { "title", "Title" }, { "ctrTitle", "Title" }, { "subTitle", "Subtitle" }, { "body", "Text Placeholder" }, { "", "Content Placeholder" },
        { "dt", "Date Placeholder" }, { "ftr", "Footer Placeholder" }, { "hdr", "Header Placeholder" }, { "sldNum", "Slide Number Placeholder" },
        { "sldImg", "Slide Image Placeholder" }, { "pic", "Picture Placeholder" }, { "chart", "Chart Placeholder" }, { "tbl", "Table Placeholder" },
        { "clipArt", "ClipArt Placeholder" }, { "dgm", "SmartArt Placeholder" }, { "media", "Media Placeholder" } };
    for (const auto &known : names) {
        // The mark is tested first because strcmp can't take the null type of an empty one. The
        // tree itself has id 1, so the first shape, with id 2, is called "Title 1" and not "Title
        // 2".
        if (mark && !strcmp(mark.type, known.type))
            return QStringLiteral("%1 %2").arg(QLatin1String(known.name)).arg(id - 1);
    }
    return {};
}

// Gets the id of the shape from part and writes the whole p:cNvPr. The order inside is that of
// XML: attributes first, then the actions and the extensions as children.
void writeProperties(Part &part, const Shape &shape, const QString &title, const QByteArray &extensions)
{
    constexpr int Hidden = 0x2;
    xml::Writer &w = part.w;
    const int id = part.startShape(shape.number);
    const Record animation = shape.client().find(RtAnimationInfo).find(RtAnimationInfoAtom);
    const Medium medium = part.deck.medium(shape.client().find(RtExObjRef).cursor().u32());
    // Timing is written elsewhere, so the id is noted here together with what it needs. A sound or
    // film is noted even without an animation.
    if (animation || medium.kind)
        part.animated.push_back({ id, animation, medium });
    const QString name = shape.options.text(ShapeName), description = shape.options.text(ShapeDescription);
    w.start("p:cNvPr").attribute("id", id);
    w.attribute("name", name.isEmpty() ? usualName(shape.placeholder, id) : name);
    if (!description.isEmpty())
        w.attribute("descr", description);
    if (!title.isEmpty())
        w.attribute("title", title);
    if (shape.options.isOn(ShapeSwitches, Hidden, false))
        w.attribute("hidden", true);
    for (const Record &record : shape.client().children()) {
        if (record.type == RtInteractiveInfo)
            writeAction(part, { record, record.instance == 1, true });
    }
    w.raw(extensions);
    w.end();
}

// Writes what differs from the defaults of p:ph: an empty type, an empty size and index 0 are left
// out. The early return also keeps the null type of an empty mark from being read.
static void writePlaceholderElement(xml::Writer &w, const PlaceholderMark &mark)
{
    if (!mark)
        return;
    w.empty("p:ph");
    if (*mark.type)
        w.attribute("type", mark.type);
    if (mark.isVertical)
        w.attribute("orient", "vert");
    if (*mark.size)
        w.attribute("sz", mark.size);
    if (mark.index)
        w.attribute("idx", mark.index);
}

// Writes p:nvPr even for an empty mark, since the element is required.
void writePlaceholderMark(xml::Writer &w, const PlaceholderMark &mark)
{
    w.start("p:nvPr");
    writePlaceholderElement(w, mark);
    w.end();
}

/// Where on a disc a piece begins or ends.
static void writeTrack(xml::Writer &w, const char *name, Cursor &c)
{
    // A place on the disc takes four bytes, of which the last is skipped, so the next call with
    // the same cursor finds the end after the start. 2 minutes and 5 seconds become 125.
    const int track = c.u8(), minutes = c.u8(), seconds = c.u8();
    c.skip(1);
    w.empty(name).attribute("track", track).attribute("time", minutes * 60 + seconds);
}

// The choice goes from disc to embedded sound to linked file, and a medium with none of them
// writes nothing. The sound is related to the part as soon as it is asked for, so that question
// comes after the disc.
static void writeMedium(Part &part, const Medium &medium)
{
    xml::Writer &w = part.w;
    QString name;
    if (medium.kind == Medium::CdAudio) {
        Cursor tracks = medium.tracks.cursor();
        w.start("a:audioCd");
        writeTrack(w, "a:st", tracks);
        writeTrack(w, "a:end", tracks);
        w.end();
    } else if (const QString sound = part.relateSound(medium.sound, &name); !sound.isEmpty()) {
        w.empty("a:wavAudioFile").attribute("r:embed", sound).attribute("name", name);
    } else if (!medium.file.isEmpty()) {
        // Element and relationship must be of the same kind, so both follow this one flag.
        const bool isVideo = medium.kind == Medium::Video;
        w.empty(isVideo ? "a:videoFile" : "a:audioFile");
        w.attribute("r:link", part.relate(isVideo ? "video" : "audio", addressOf(medium.file), true));
    }
}

// Kept pieces take the place of what the records say: a kept placeholder replaces p:ph and a kept
// medium stops writeMedium, so neither appears twice. The order of placeholder, medium, tags and
// extensions is what the schema of p:nvPr asks for.
void writeRole(Part &part, const Shape &shape, const KeptRole &kept)
{
    part.w.start("p:nvPr");
    if (kept.placeholder.isEmpty())
        writePlaceholderElement(part.w, shape.placeholder);
    part.w.raw(kept.placeholder + kept.medium);
    if (const Record reference = shape.client().find(RtExObjRef); reference && kept.medium.isEmpty())
        writeMedium(part, part.deck.medium(reference.cursor().u32()));
    writeTags(part, shape.client());
    part.w.raw(kept.extensions);
    part.w.end();
}

/// Of an old chevron, whose text has the whole shape; today it begins behind the notch and ends before the tip. EMU.
static int notchOf(const Shape &shape)
{
    constexpr double Usual = 16200;
    // The adjustment goes through int32_t so that negative ones stay negative. Tips outside 0 to
    // 0.5 count as none, since notch and tip together would leave no width for the text. A tip of
    // 0.25 in a shape 400 units wide gives 100 units, in EMU.
    const double tip = 1 - int32_t(shape.options.value(FirstAdjustment, uint32_t(Usual))) / drawing::kSpace;
    return shape.type == drawing::OldChevron && tip > 0 && tip < 0.5 ? qRound(tip * shape.place.width() * kEmuPerUnit) : 0;
}

static void writeBodyProperties(xml::Writer &w, const Shape &shape, const char *warp)
{
    constexpr int FitsShape = 0x2;
    static constexpr const char *anchors[] = { "t", "ctr", "b" };
    const VynShapePropDataImpl &o = shape.options;
    w.start("a:bodyPr");
    constexpr int HalfTurn = 180 * 60000;
    // The trapezoid that startTransform flips would show its text upside down, so it gets a half
    // turn here. If the text was turned by two quarters anyway, the two cancel out.
    if ((o.value(TextTurns) == 2) != isUpsideDown(shape)) // mirrored shapes turn their text
        w.attribute("rot", HalfTurn);
    if (const char *direction = textDirection(o); *direction)
        w.attribute("vert", direction);
    // Wrapping, insets and anchor are written when the file states them; otherwise the text
    // follows what the shape inherits.
    if (o.has(TextWrap))
        w.attribute("wrap", o.value(TextWrap) == 2 ? "none" : "square");
    const struct {
        Option option;
        const char *name;
        int notch;
    } insets[] = { { TextLeft, "lIns", notchOf(shape) }, { TextTop, "tIns", 0 }, { TextRight, "rIns", notchOf(shape) }, { TextBottom, "bIns", 0 } };
    constexpr int UsualInset = 91440;
    for (const auto &inset : insets) {
        // The inset is measured from the notch now, so the notch is taken off: 91440 with a notch
        // of 50000 gives 41440, and with one of 100000 gives 0 instead of a negative inset. It is
        // written even if the file states none, as the usual inset would be too wide.
        if (inset.notch)
            w.attribute(inset.name, qMax(0, int32_t(o.value(inset.option, UsualInset)) - inset.notch));
        else if (o.has(inset.option))
            w.attribute(inset.name, int32_t(o.value(inset.option)));
    }
    // Values from 3 on are the same three anchors with the text centred across: 4 gives "ctr" with
    // anchorCtr. Others than 0 to 5 are left out.
    if (const uint32_t anchor = o.value(TextAnchor); o.has(TextAnchor) && anchor < 6) {
        w.attribute("anchor", anchors[anchor % 3]);
        w.attribute("anchorCtr", anchor >= 3);
    }
    // The comma makes w.end(), which closes a:prstTxWarp, part of the same condition. Split into
    // two statements without braces it would close a:bodyPr for shapes without a warp.
    if (warp)
        w.attribute("fromWordArt", true).start("a:prstTxWarp").attribute("prst", warp).empty("a:avLst"), w.end();
    if (o.isOn(TextSwitches, FitsShape, false))
        w.empty("a:spAutoFit");
    w.end();
}

/// Letters that are stretched to a form take the fill and line of the shape.
static void writeArtText(Part &part, const Shape &shape)
{
    enum Switch { Bold = 0x20, Italic = 0x10 };
    static constexpr const char *aligns[] = { "just", "ctr", "l", "r", "just", "just" };
    constexpr double UsualSize = 36;
    xml::Writer &w = part.w;
    const VynShapePropDataImpl &o = shape.options;
    const uint32_t align = o.value(ArtTextAlign, 1);
    // The pattern takes "\r\n" as one break, so "a\r\nb" gives two paragraphs and not three. Empty
    // lines are kept as empty paragraphs.
    for (const QString &line : o.text(ArtText).split(QRegExp(QStringLiteral("\r\n?|\n|\v")))) {
        w.start("a:p");
        w.empty("a:pPr").attribute("algn", align < std::size(aligns) ? aligns[align] : "ctr");
        w.start("a:r");
        // Sizes are in hundredths of a point: 36 becomes 3600. The bounds are those of the file
        // format, from 1 to 4000 points.
        w.start("a:rPr").attribute("sz", qBound(100, qRound(o.fraction(ArtTextSize, UsualSize) * 100), 400000));
        w.attribute("b", o.isOn(ArtTextSwitches, Bold, false)).attribute("i", o.isOn(ArtTextSwitches, Italic, false));
        // The schema wants line, fill, effects and font in just this order inside a:rPr.
        writeLine(part, o, Unstated::Usual);
        writeFill(part, o, Unstated::Usual);
        writeShadow(part, o);
        if (const QString font = o.text(ArtTextFont); !font.isEmpty())
            w.empty("a:latin").attribute("typeface", font);
        w.end();
        w.start("a:t");
        w.text(line);
        w.end();
        w.end();
        w.end();
    }
}

// Writes the p:txBody of a shape and sets in part what the text writers need to know about its
// ground. A placeholder gets a body even without text, and is noted as empty; other shapes without
// a text box get none, unless they are art.
static void writeText(Part &part, const PageShapes &page, const Shape &shape, const QByteArray &warp)
{
    Text text = shape.text(page.page);
    if (shape.placeholder.isFooter())
        text.leaveOut(page.footerFormats.value(shape.placeholder.index));
    const bool isArt = !warp.isEmpty();
    if (shape.placeholder && text.isEmpty())
        part.emptyPlaceholders.insert(part.shapeIds.value(shape.number));
    if (!shape.record.find(RtTextBox) && !isArt && !shape.placeholder)
        return;
    xml::Writer &w = part.w;
    w.start("p:txBody");
    writeBodyProperties(w, shape, isArt ? warp.constData() : nullptr);
    w.start("a:lstStyle");
    // What is no placeholder follows the style of its kind of text all the same.
    const bool isFree = !shape.placeholder && !isArt && text.kind() != OtherText;
    // These two describe the shape at hand, so they have to be set again for each text before it
    // is written. Without a fill of its own a shape shows the page, whose colour standOn has
    // stored.
    part.isTextOnFill = hasContrastFill(part, shape.options);
    constexpr int Filled = 0x10;
    part.textGround = shape.options.isOn(FillSwitches, Filled, false) ? shapeFillColour(shape.options) : part.pageGround;
    // Decides what a:lstStyle holds. Footers of layouts state their whole format there, because
    // slides take it from them; free texts state the levels of their kind; layout texts from
    // CenteredBody on state their own levels. For the rest the list stays empty and they inherit.
    if (page.isLayout && shape.placeholder && shape.placeholder.isFooter()) {
        writeTextLevels(part, { text.wholeFormat(part.all.otherText) }); // slides follow this one, and not its text
    } else if (isFree) {
        writeTextLevels(part, page.styles[size_t(text.kind())]);
    } else if (page.isLayout && text.kind() >= CenteredBody) {
        writeOwnTextLevels(part, page.styles, text.kind());
    }
    w.end();
    if (isArt)
        writeArtText(part, shape);
    else {
        // Holds for this one text and is cleared right after it, or later shapes would state their
        // colours too.
        part.statesColor = shape.placeholder && page.coloured.contains(shape.placeholder.index);
        text.write(part, page.styles);
        part.statesColor = false;
    }
    w.end();
}

/// The file that a picture comes from each time; empty for those that are only here.
static QString linkedFile(const VynShapePropDataImpl &options)
{
    // The link property is a set of bits, and without this one the text in PictureFile isn't taken
    // as a file to load.
    constexpr uint32_t ToFile = 8;
    return options.value(PictureLink) & ToFile ? options.text(PictureFile) : QString();
}

// Also serves empty frames and pictures that are merely linked, so the embedded picture may be
// missing. The fill element is written in any case, since p:pic requires it.
void writePicture(Part &part, const Shape &shape, const QString &picture)
{
    xml::Writer &w = part.w;
    const VynShapePropDataImpl &o = shape.options;
    w.start("p:pic");
    w.start("p:nvPicPr");
    writeProperties(part, shape);
    w.start("p:cNvPicPr");
    w.empty("a:picLocks").attribute("noChangeAspect", true);
    w.end();
    writeRole(part, shape);
    w.end();
    w.start("p:blipFill");
    // A picture can be embedded and linked at once: then both attributes stand on one a:blip. With
    // neither, a:blip is left out.
    if (const QString file = linkedFile(o); !picture.isEmpty() || !file.isEmpty()) {
        w.start("a:blip");
        if (!picture.isEmpty())
            w.attribute("r:embed", picture);
        if (!file.isEmpty())
            w.attribute("r:link", part.relate("image", addressOf(file), true));
        importPictureEffects(part, o);
        w.end();
    }
    // A quarter cut off, 0.25, becomes 25000. The fraction is bounded before it is multiplied, so
    // rounding can't leave the range of int; negative values, which add a margin, are allowed.
    const auto crop = [&](Option side) { return qRound(qBound(-20.0, o.fraction(side, 0), 20.0) * 100000); };
    if (crop(CropLeft) || crop(CropTop) || crop(CropRight) || crop(CropBottom)) {
        w.empty("a:srcRect").attribute("l", crop(CropLeft)).attribute("t", crop(CropTop));
        w.attribute("r", crop(CropRight)).attribute("b", crop(CropBottom));
    }
    w.start("a:stretch").empty("a:fillRect");
    w.end();
    w.end();
    w.start("p:spPr");
    writeTransform(w, "a:xfrm", shape);
    writeGeometry(part, shape.type, o, shape.place.size());
    // Only what is said: pictures have no frame of themselves.
    constexpr int Filled = 0x10, Drawn = 0x8;
    if (o.isOn(FillSwitches, Filled, false))
        writeFill(part, o, Unstated::Usual);
    if (o.isOn(LineSwitches, Drawn, false))
        writeLine(part, o, Unstated::Usual);
    writeShadow(part, o);
    writeDepth(part, o);
    w.end();
    w.end();
}

/// What people read in a shape, or in all of a group, for comparing. Null when something in it can be clicked: only the records
/// know where that leads.
static std::optional<QStringList> textsOf(const PageShapes &page, const std::vector<Record> &shapes)
{
    // Null and an empty list differ: an empty one says that there is nothing to read, which can
    // still be compared, while null makes writeKept give up. Groups within a group are passed
    // over.
    QStringList texts;
    for (const Record &record : shapes) {
        if (record.type != RtShape)
            continue;
        const Text text = Shape(record).text(page.page);
        if (text.hasLinks())
            return {};
        if (!text.isEmpty())
            texts.append(text.plainText());
    }
    return texts;
}

// Says how far a kept piece can be used: Changed means writing from the records, Moved means using
// it at a new place, and Unknown leaves the decision to a comparison of texts.
enum class SinceKept { Unknown, Same, Moved, Changed };

/// Our own files tell it. `rest`: what follows in the record of a group.
static SinceKept sinceKept(const Part &part, const Shape &shape, const QByteArray &rest)
{
    // Compares digests stored with the kept piece with digests of the records as they are now. For
    // a shape its type, options and text box count, for a group what follows its own record. The
    // place has a digest of its own, so a shape that was merely moved can keep its piece.
    const KeptPiece kept = keptOf(part, shape);
    const auto contents = [&shape](int type) {
        const Record record = shape.record.find(type);
        return QByteArray(record.data, record.size);
    };
    const bool isGroup = shape.has(Shape::Group);
    if (kept.bytes.isEmpty())
        return SinceKept::Changed;
    // Must come before the comparison: each byte array starts with an empty one, so a missing
    // digest would pass as equal.
    if (kept.digest.isEmpty())
        return kept.isBesideData ? SinceKept::Moved : SinceKept::Unknown;
    // The kept digest may be shorter than the new one, hence startsWith instead of ==.
    const auto isAsKept = [&](const QByteArray &inside) {
        return (isGroup ? shapeDigest(0, {}, inside) : shapeDigest(shape.type, contents(RtOptions), inside)).startsWith(kept.digest);
    };
    const QByteArray inside = isGroup ? rest : contents(RtTextBox);
    const auto aboutNumber = [&part](uint32_t number) {
        const Link link = part.deck.hyperlinkById(number);
        return aboutLink(link.target, link.place, link.tip);
    };
    const QByteArray place = placeDigest(shape.flags, contents(RtAnchor) + contents(RtChildAnchor));
    if (!kept.isBesideData && !isAsKept(withLinks(inside, aboutNumber)) && !isAsKept(inside)) // older files of ours say nothing of links
        return SinceKept::Changed;
    // If no digest of the place was kept, the shape counts as unmoved, because startsWith is true
    // for an empty array.
    return place.startsWith(kept.place) ? SinceKept::Same : SinceKept::Moved;
}

/// As newer programs left it.
static bool writeKept(Part &part, const PageShapes &page, const Shape &shape, const std::vector<Record> &records, bool isInGroup)
{
    // Takes the bytes from the end of the shape's own record to the end of the last member, so the
    // records must lie one after another in the same memory. For a single shape both ends meet and
    // nothing is left, and sinceKept looks at its text box instead.
    const char *const start = shape.record.data + shape.record.size, *const end = records.back().data + records.back().size;
    const SinceKept state = sinceKept(part, shape, QByteArray(start, int(end - start)));
    if (state == SinceKept::Changed)
        return false;
    if (state != SinceKept::Unknown)
        return writeKeptShape(part, shape, nullptr, isInGroup, state == SinceKept::Moved);
    // Without a digest the texts must tell whether the piece still fits. False makes the caller
    // write the shape from its records.
    const std::optional<QStringList> texts = textsOf(page, records);
    return texts && writeKeptShape(part, shape, &*texts, isInGroup, false);
}

// Locks are written if the property is there at all, even when none of its switches is on; then
// the element stays without attributes.
static void writeProtection(xml::Writer &w, const VynShapePropDataImpl &options, bool isGroup)
{
    if (!options.has(Protection))
        return;
    w.empty(isGroup ? "a:grpSpLocks" : "a:spLocks");
    for (const auto &[bit, lock] : { std::pair { NoGrouping, "noGrp" }, { NoSelecting, "noSelect" }, { NoTurning, "noRot" }, { NoOtherAspect, "noChangeAspect" },
             { NoMoving, "noMove" }, { NoEditingOfPoints, "noEditPoints" }, { NoAdjusting, "noAdjustHandles" } }) {
        const bool isOfForm = bit == NoEditingOfPoints || bit == NoAdjusting; // which groups don't have
        if (options.isOn(Protection, bit, false) && !(isGroup && isOfForm))
            w.attribute(lock, true);
    }
}

/// But for rounding.
static bool isSamePlace(const QRectF &a, const QRectF &b)
{
    const QPointF first = a.topLeft() - b.topLeft(), last = a.bottomRight() - b.bottomRight();
    // Distances are across plus down, in units of the page: a corner off by 1 and 0.5 still counts
    // as the same, one off by 1 and 1 doesn't.
    return qMax(first.manhattanLength(), last.manhattanLength()) < 2;
}

// An end whose shape number is 0 hangs free and gets no element. Locks come before the two ends,
// as the schema wants.
void writeConnectorRole(Part &part, const Shape &shape, const QByteArray &locks)
{
    const Part::Docks docks = part.docks.value(shape.number);
    const auto write = [&part](const char *end, uint32_t other, int site) {
        if (other)
            part.w.empty(end).attribute("id", part.shapeId(other)).attribute("idx", site);
    };
    part.w.start("p:cNvCxnSpPr");
    if (!locks.isEmpty())
        part.w.raw(locks);
    write("a:stCxn", docks.start, docks.startSite);
    write("a:endCxn", docks.end, docks.endSite);
    part.w.end();
}

/// Places on shapes to which connectors hold on.
static void readDocks(Part &part, const Record &page)
{
    // Has to run before shapes are written, as writeConnectorRole looks up the docks by the number
    // of the connector.
    for (const Record &record : page.find(RtDocks).children()) {
        if (record.type != RtConnectorDocks)
            continue;
        Cursor c = record.cursor();
        // The first number isn't used, but must be read to get to the next. A negative site is
        // stored as 0.
        c.u32();
        Part::Docks docks;
        docks.start = c.u32();
        docks.end = c.u32();
        const uint32_t connector = c.u32();
        docks.startSite = qMax(0, c.i32());
        docks.endSite = qMax(0, c.i32());
        part.docks.insert(connector, docks);
    }
}

/// The id of the relationship to it; empty when there is none.
static QString pictureOf(Part &part, const Shape &shape)
{
    // Number 0 means no picture. The bytes are loaded here just for shapes with a recoloring
    // record.
    const int number = int(shape.options.value(PictureNumber));
    const Record recoloring = shape.client().find(RtRecoloring);
    const Picture picture = number && recoloring ? part.deck.pictureById(number) : Picture();
    // Only a WMF is recolored. If that fails or changes nothing, the picture is related by its
    // number as usual, so no second copy of the same bytes is stored.
    if (const QByteArray shown = qstrcmp(picture.extension, "wmf") ? QByteArray() : recolored(picture.bytes, recoloring, part.colors); shown != picture.bytes && !shown.isEmpty())
        return part.relatePicture(shown, picture.extension, picture.contentType);
    return number ? part.relatePicture(number) : QString();
}

static void writeShape(Part &part, const PageShapes &page, const Shape &shape, bool isInGroup = false)
{
    // A kept piece is complete when writeKept returns true, so nothing may be added to it.
    if (shape.has(Shape::Deleted) || writeKept(part, page, shape, { shape.record }, isInGroup))
        return;
    const QString picture = pictureOf(part, shape);
    // A frame of the picture type without picture, text or placeholder is written as p:pic all the
    // same.
    const bool isEmptyFrame = shape.type == drawing::OldPicture && !shape.placeholder && !shape.record.find(RtTextBox);
    if (!picture.isEmpty() || !linkedFile(shape.options).isEmpty() || isEmptyFrame) {
        // The picture may be the face of an embedded object, so writeObject is asked first; when
        // it declines, a plain picture is written.
        if (!writeObject(part, shape, picture))
            writePicture(part, shape, picture);
        return;
    }
    xml::Writer &w = part.w;
    const bool isArt = shape.type >= drawing::OldWordArtFirst && shape.type <= drawing::OldWordArtLast;
    const QByteArray warp = isArt ? drawing::presetShapeName(drawing::presetOfOldType(shape.type)) : QByteArray();
    // p:cxnSp can't hold text, so a connector with a text box becomes a p:sp and loses its docks.
    const bool isConnector = shape.has(Shape::Connector) && !shape.record.find(RtTextBox);
    // A stated 0 says that the placeholder follows nothing, which is not the same as the property
    // being absent. Such a placeholder gets the usual looks spelled out, because otherwise it
    // would inherit them.
    const bool followsNone = shape.options.has(MasterShape) && !shape.options.value(MasterShape);
    const Unstated unstated = shape.placeholder && !followsNone ? Unstated::Inherited : Unstated::Usual;
    w.start(isConnector ? "p:cxnSp" : "p:sp");
    if (!isConnector && isLikeBackground(shape.options))
        w.attribute("useBgFill", true);
    w.start(isConnector ? "p:nvCxnSpPr" : "p:nvSpPr");
    writeProperties(part, shape);
    // writeConnectorRole opens and closes its element by itself, while p:cNvSpPr stays open for
    // txBox and the locks below.
    if (isConnector)
        writeConnectorRole(part, shape);
    else
        w.start("p:cNvSpPr");
    if (shape.type == drawing::OldTextBox && !shape.placeholder && !isConnector)
        w.attribute("txBox", true);
    if (!isConnector) {
        writeProtection(w, shape.options, false);
        w.end();
    }
    writeRole(part, shape);
    w.end();
    w.start("p:spPr");
    // A placeholder at the place it inherits doesn't state one, so it goes on following its
    // layout. For an index without an inherited place the comparison is with an empty rectangle,
    // and the place is written.
    if (!shape.placeholder || !isSamePlace(page.inheritedPlaces.value(shape.placeholder.index), shape.place)) {
        writeTransform(w, "a:xfrm", shape);
    }
    writeGeometry(part, isArt ? 1 : shape.type, shape.options, shape.place.size());
    constexpr int Filled = 0x10, Drawn = 0x8;
    const bool isPlainFrame = shape.type == drawing::OldPicture && !shape.options.isSet(FillSwitches, Filled) && !shape.options.isSet(LineSwitches, Drawn);
    // The form of art text lies in the warp, and writeArtText gives fill and line to its letters;
    // on the shape they would paint a box behind them. A picture frame that states neither gets
    // none instead of the usual ones.
    if (isArt || isPlainFrame) {
        w.empty("a:noFill");
        w.start("a:ln").empty("a:noFill");
        w.end();
    } else {
        // Lines and connectors have no inside, so no fill is written for them.
        const bool isLine = shape.type == drawing::OldLine || isConnector;
        if (!isLine)
            writeFill(part, shape.options, unstated);
        writeLine(part, shape.options, unstated);
        writeShadow(part, shape.options);
        writeDepth(part, shape.options);
    }
    w.end();
    if (!isConnector)
        writeText(part, page, shape, warp);
    w.end();
}

/// How far it reaches around its members, in lengths of the page. Our own files tell it when that isn't what they cover.
static QRectF ownSpace(const Shape &group)
{
    // The cast keeps sides left of or above the origin negative. SpaceRight stands for all four:
    // if it is there, the sides are converted from the group's space to the page, otherwise the
    // anchor is the space.
    const auto side = [&group](Option option) { return int32_t(group.options.value(option)); };
    const QRectF own(QPointF(side(SpaceLeft), side(SpaceTop)), QPointF(side(SpaceRight), side(SpaceBottom)));
    return group.options.has(SpaceRight) ? stretched(own, group.space(), group.place) : group.place;
}

// Keeps two versions of the group: `told` is as the file has it, and the members are moved by it,
// while `own` has the place that is written. Deleted groups, kept pieces and tables are dealt with
// before p:grpSp is opened.
static void writeGroup(Part &part, const PageShapes &page, const Shape &told, const std::vector<Record> &members, int depth)
{
    const QRectF space = ownSpace(told);
    Shape own = told;
    own.place = GroupTurn { told.degrees(), told.has(Shape::FlipsAcross), told.has(Shape::FlipsDown) }.placeOf(space, told.place);
    if (own.has(Shape::Deleted) || writeKept(part, page, own, members, depth > 1) || writeTable(part, page, own, members))
        return;
    xml::Writer &w = part.w;
    w.start("p:grpSp");
    w.start("p:nvGrpSpPr");
    writeProperties(part, own, keptGroupTitle(part, own));
    w.start("p:cNvGrpSpPr");
    writeProtection(w, own.options, true);
    w.end();
    writeRole(part, own);
    w.end();
    w.start("p:grpSpPr");
    startTransform(w, "a:xfrm", own);
    // The outer place and the space of the members are both in lengths of the page, so a reader
    // that maps one to the other leaves unturned members at the size they have.
    writeRect(w, "a:off", "a:ext", own.place);
    writeRect(w, "a:chOff", "a:chExt", space);
    w.end();
    writeKeptGroupLook(part, own);
    w.end();
    // Texts keep their size however a group was stretched, so its members are told in lengths of the page.
    for (size_t i = 1; i < members.size() && part.goesOn(); ++i) {
        // A nested group begins with a record that describes the group itself, and one without it
        // is passed over. A single shape is put in a list of one, so that both kinds can be read
        // by inner.front().
        const std::vector<Record> inner = members[i].type == RtShapeGroup ? members[i].children() : std::vector<Record> { members[i] };
        if (inner.empty() || inner.front().type != RtShape)
            continue;
        Shape shape(inner.front());
        // Done before going deeper, so that a nested group has its place in lengths of the page
        // when its own members are moved by it.
        shape.moveInto(told);
        if (members[i].type == RtShape)
            writeShape(part, page, shape, true);
        else if (depth < kDeepest)
            writeGroup(part, page, shape, inner, depth + 1);
    }
    if (own.options.value(OldDiagram) == 1)
        w.raw(drawing::GroupShape::OldDiagramMark);
    w.end();
}

// Leaves p:spTree open for the shapes; the caller ends it. Id 1 is taken by the tree itself, and
// its zero sizes say that members aren't scaled.
void startTree(xml::Writer &w)
{
    w.start("p:spTree");
    w.start("p:nvGrpSpPr");
    w.empty("p:cNvPr").attribute("id", 1).attribute("name", "");
    w.empty("p:cNvGrpSpPr");
    w.empty("p:nvPr");
    w.end();
    w.start("p:grpSpPr");
    w.start("a:xfrm");
    for (const auto &pair : { "a:off", "a:ext", "a:chOff", "a:chExt" }) {
        // "xt" occurs in a:ext and a:chExt but not in the two offsets, which have x and y instead
        // of cx and cy.
        const bool isSize = strstr(pair, "xt");
        w.empty(pair).attribute(isSize ? "cx" : "x", 0).attribute(isSize ? "cy" : "y", 0);
    }
    w.end();
    w.end();
}

/// One follows the other.
static bool isSameKind(const PlaceholderMark &a, const PlaceholderMark &b)
{
    // Both marks must have a type, since strcmp can't take null. Footers match by their exact
    // type; all others are just titles or not, so "ctrTitle" follows "title" and "chart" follows
    // "body".
    const auto isTitle = [](const PlaceholderMark &mark) { return !strcmp(mark.type, "title") || !strcmp(mark.type, "ctrTitle"); };
    return a.isFooter() || b.isFooter() ? !strcmp(a.type, b.type) : isTitle(a) == isTitle(b);
}

// Includes the shapes that stand for the groups themselves, as these get ids too.
static void collectNumbers(const std::vector<Record> &shapes, std::vector<uint32_t> *numbers, int depth = 0)
{
    for (const Record &record : shapes) {
        if (record.type == RtShape)
            numbers->push_back(Shape(record).number);
        else if (record.type == RtShapeGroup && depth < kDeepest)
            collectNumbers(record.children(), numbers, depth + 1);
    }
}

void writeShapeTree(Part &part, const PageShapes &page, const std::function<void()> &writeAbove, const std::function<void()> &writeBelow)
{
    startTree(part.w);
    readDocks(part, drawingOf(page.page));
    const std::vector<Record> members = drawingOf(page.page).find(RtShapeGroup).children();
    std::vector<uint32_t> numbers;
    collectNumbers(members, &numbers);
    // All numbers are given to part before writeBelow or a shape can ask for an id, and also those
    // of shapes that come later in the tree, to which connectors may point.
    part.keepShapeIds(numbers);
    if (writeBelow)
        writeBelow();
    std::vector<Shape> controls;
    for (size_t i = 1; i < members.size() && part.goesOn(); ++i) { // the first one stands for the page
        const std::vector<Record> inner = members[i].type == RtShapeGroup ? members[i].children() : std::vector<Record>();
        if (!inner.empty())
            writeGroup(part, page, Shape(inner.front()), inner, 1);
        if (members[i].type != RtShape)
            continue;
        Shape shape(members[i]);
        // The mark from the layout replaces the one read from the record, which stays if the id
        // isn't known. This has to happen before the loop below compares kinds.
        if (const Record number = shape.client().find(RtLaterShapeId); number && shape.placeholder)
            shape.placeholder = page.marks.value(number.cursor().i32(), shape.placeholder);
        for (const Shape &above : page.above) {
            if (shape.placeholder && isSameKind(shape.placeholder, above.placeholder))
                shape.options.prunePlaceholderProperties(above.options);
        }
        // Placeholders of masters only lend their looks: nobody saw such a picture, and each slide would inherit it.
        const bool isHiddenPicture = page.isLayout && shape.placeholder.isOfText() && (shape.options.value(PictureNumber) || !linkedFile(shape.options).isEmpty());
        // Controls have their place behind the tree, so they wait in a list. The shape is moved
        // away here and must not be used afterwards in this round.
        if (isControl(part, shape))
            controls.push_back(std::move(shape));
        else if (!isHiddenPicture && (!shape.placeholder || !page.isWithoutPlaceholders))
            writeShape(part, page, shape);
    }
    // Still inside the tree and after all members, so what is written here lies in front of them,
    // as writeBelow's shapes lie behind.
    if (writeAbove)
        writeAbove();
    part.w.end();
    // Tags come between the tree and the controls, in the order of the schema. An empty p:controls
    // is avoided by the return below.
    writeTags(part, page.page.record);
    if (controls.empty())
        return;
    part.w.start("p:controls");
    for (const Shape &control : controls)
        writeControl(part, control, pictureOf(part, control));
    part.w.end();
}

// The background is the shape that lies directly in the drawing, beside the group with the
// members. Without one the options are empty.
static VynShapePropDataImpl backgroundOf(const Page &page)
{
    VynShapePropDataImpl options;
    options.add(drawingOf(page).find(RtShape).find(RtOptions));
    return options;
}

// Can also be called alone, for pages whose background isn't written. Without a background shape
// the ground colour is 0 and counts as no colour.
void standOn(Part &part, const Page &page)
{
    const bool isThere = bool(drawingOf(page).find(RtShape));
    const VynShapePropDataImpl options = backgroundOf(page);
    part.isOnColor = isThere && hasContrastFill(part, options);
    part.pageGround = part.textGround = isThere ? shapeFillColour(options) : 0;
    part.isTextOnFill = false;
}

void writeBackground(Part &part, const Page &page)
{
    // Comes before the early returns, because the texts of the page need the ground even if no
    // p:bg is written.
    standOn(part, page);
    const Record record = drawingOf(page).find(RtShape);
    if (!record)
        return;
    const Shape own(record);
    // Just an unchanged background is put back; one that counts as Moved or Unknown is written
    // from its options.
    if (sinceKept(part, own, {}) == SinceKept::Same && writeKeptBackground(part, own))
        return;
    const VynShapePropDataImpl options = backgroundOf(page);
    part.w.start("p:bg");
    part.w.start("p:bgPr");
    writeFill(part, options, Unstated::Usual);
    part.w.empty("a:effectLst");
    part.w.end();
    part.w.end();
}

// Makes a placeholder that has no record, with a fresh id. Its empty p:spPr states no place, so it
// takes the one of its layout. writeText must be set, as it is called without a test, and should
// write at least one paragraph, which p:txBody requires.
void writePlaceholder(Part &part, const PlaceholderMark &mark, const std::function<void()> &writeText)
{
    xml::Writer &w = part.w;
    const int id = part.nextShapeId();
    w.start("p:sp");
    w.start("p:nvSpPr");
    w.empty("p:cNvPr").attribute("id", id).attribute("name", usualName(mark, id));
    w.empty("p:cNvSpPr");
    writePlaceholderMark(w, mark);
    w.end();
    w.empty("p:spPr");
    w.start("p:txBody");
    w.empty("a:bodyPr");
    w.empty("a:lstStyle");
    writeText();
    w.end();
    w.end();
}

}
