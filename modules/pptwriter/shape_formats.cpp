/*
 * Translates a shape from the content tree into numbered options and writes these as records.
 * addFormats, addArtText and addForm fill a ShapeFormats, which keeps one value per option, so a
 * later set() replaces an earlier one. addFormats relies on this: it sets the plain colours first,
 * and a gradient may then put others in their place. Switches are gathered instead, as turn()
 * joins several bits in one number. write() comes last and splits everything into at most two
 * records.
 */
#include "modules/pptwriter/shape_formats.h"

#include "core/base/units.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_types.h"
#include "modules/pptwriter/text_records.h"
#include "vyn/io/content/content_tags.h"

#include <algorithm>

using namespace drawing;

namespace ppt {

void ShapeFormats::setText(int option, const QString &text)
{
    setData(option, Bytes().text(text).u16(0));
}

// A switch is two bits: the low one is its state, the one 16 places higher says that the state
// counts. Bits of earlier calls stay, so with 0x10 on and then 0x20 off the number is 0x00300010.
void ShapeFormats::turn(int option, int bit, bool isOn)
{
    const uint32_t known = m_values[option].number;
    set(option, (known & ~uint32_t(bit)) | uint32_t(bit) << 16 | (isOn ? uint32_t(bit) : 0));
}

void ShapeFormats::write(RecordWriter &out) const
{
    constexpr int IsPicture = 0x4000, HasData = 0x8000, Version = 3;
    const auto isLater = [](int option) { return (option >= TableSwitches && option <= KeptPackage) || option == OldDiagram; };
    for (const bool later : { false, true }) {
        Bytes entries, data;
        int count = 0;
        for (const auto &[option, value] : m_values) {
            if (isLater(option) != later)
                continue;
            const bool isPicture = option == PictureNumber || option == FillPicture;
            const bool hasData = !value.data.isEmpty();
            entries.u16(option | (isPicture ? IsPicture : 0) | (hasData ? HasData : 0));
            // An entry has 6 bytes. Longer contents leave only their size here and follow behind
            // the last entry, in the same order, since nothing but order and size tells whose they
            // are. Empty data counts as the plain number 0.
            entries.u32(hasData ? uint32_t(value.data.size()) : value.number);
            data.bytes(value.data);
            ++count;
        }
        if (count)
            out.add(later ? RtOptions3 : RtOptions, entries.bytes(data), count, Version);
    }
}

QByteArray arrayOf(int count, int elementSize, const QByteArray &elements)
{
    return Bytes().u16(count).u16(count).u16(elementSize).bytes(elements);
}

constexpr uint32_t kFromScheme = 0x08000000;

/// One of the eight colours of the page, or a colour itself.
static uint32_t colorOf(int value)
{
    // Slot 0 is a real one and -1 means none, hence the check with >=. Slot 2 becomes 0x08000002.
    const int slot = schemeSlot(value);
    return slot >= 0 ? kFromScheme | uint32_t(slot) : uint32_t(value) & 0xFFFFFF;
}

struct Stop {
    uint32_t color;
    int place; ///< up to kWhole
};
constexpr int kWhole = 0x10000;

/// Around one in the middle. Old programs see only two colours, and the first and last of these are the same.
static bool isMirrored(const std::vector<Stop> &stops)
{
    constexpr int Rounding = 2;
    for (size_t i = 0; i < stops.size(); ++i) {
        const Stop &first = stops[i], &last = stops[stops.size() - 1 - i];
        if (first.color != last.color || std::abs(first.place + last.place - kWhole) > Rounding)
            return false;
    }
    // The middle stop was compared with itself, which holds it near half of kWhole. An even number
    // has no such stop, and an empty list gets here without a single comparison.
    return stops.size() > 2 && stops.size() % 2;
}

/// Many programs draw only two colours, from one end to the other. Where others stand there, these two come nearest to all together.
static std::pair<uint32_t, uint32_t> nearestColors(const std::vector<Stop> &stops)
{
    constexpr int Samples = 64;
    uint32_t first = 0, last = 0;
    for (const int shift : { 0, 8, 16 }) {
        // A straight line is fitted to each colour channel by least squares. `sum` becomes its
        // mean, and the 12 is one over the variance of places spread evenly from 0 to 1. A jump
        // from 0 to 255 halfway gives a mean of 127.5 and a slope of 382.5, so the ends would be
        // -63.75 and 318.75: hence the limits of 0 and 255 below.
        double sum = 0, slope = 0;
        for (int i = 0; i < Samples; ++i) {
            const double place = (i + 0.5) / Samples;
            const auto next = std::find_if(stops.begin(), stops.end(), [&](const Stop &stop) { return stop.place >= place * kWhole; });
            // Ahead of the first stop and behind the last one the colour stays the same: both
            // neighbours are then one stop, and `part` is 0 without a division by zero. The list
            // must not be empty and must be in order of places.
            const Stop &after = next == stops.end() ? stops.back() : *next, &before = next == stops.begin() ? after : *std::prev(next);
            const double part = after.place == before.place ? 0 : (place * kWhole - before.place) / (after.place - before.place);
            const int from = int(before.color >> shift & 0xFF), to = int(after.color >> shift & 0xFF);
            const double value = from + (to - from) * std::min(part, 1.0);
            sum += value / Samples;
            slope += 12 * (place - 0.5) * value / Samples; // of the line through all
        }
        first |= uint32_t(qBound(0, qRound(sum - slope / 2), 255)) << shift;
        last |= uint32_t(qBound(0, qRound(sum + slope / 2), 255)) << shift;
    }
    return { first, last };
}

static bool isAlike(uint32_t a, uint32_t b)
{
    // A limit for the three differences together: 0x101010 and 0x181818 differ by 24 and are
    // alike, 0x101010 and 0x1B1B1B differ by 33 and are not.
    constexpr int Near = 32;
    const auto way = [&](int shift) { return std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)); };
    return way(0) + way(8) + way(16) < Near;
}

static void addGradient(ShapeFormats &formats, const ContentNode &shape)
{
    enum { FromShape = 6, Along = 7 };
    enum Focus { Middle = 50, End = 100 };
    constexpr int Turn = 360 * 65536, QuarterTurn = Turn / 4, Half = 0x8000;
    // Left and right take the same value, as do top and bottom, so the colours run around a point
    // and not a rectangle. Where the shape names none, it is the middle.
    constexpr std::pair<int, uint32_t> sides[] = { { FillToLeft, PropFillToLeft }, { FillToTop, PropFillToTop }, { FillToRight, PropFillToLeft },
        { FillToBottom, PropFillToTop } };
    const bool isStraight = shape.number(PropFillKind) == FillKindLinear;
    formats.set(FillType, isStraight ? Along : FromShape);
    // An angle of 0 becomes 90 degrees, 90 becomes 0 and 270 becomes 180. The whole turn that is
    // added keeps the result from falling below 0.
    if (isStraight) // from downwards on, against the clock; below 0 the colours would change places
        formats.set(FillAngle, (Turn + QuarterTurn - shape.number(PropFillAngle) % Turn) % Turn);
    for (const auto &[side, focus] : sides) {
        if (!isStraight)
            formats.set(side, shape.number(focus, Half));
    }
    std::vector<Stop> stops;
    shape.forEachList(content::GradientStop, [&stops](const ContentNode &stop) {
        stops.push_back({ colorOf(stop.number(PropFillColor)), stop.number(content::GradientPlace) });
    });
    const bool isThereAndBack = isMirrored(stops);
    formats.set(FillFocus, isThereAndBack ? Middle : End);
    if (isThereAndBack) {
        // Keeps the stops up to the middle one: of five at 0, 16384, 32768, 49152 and 65536 three
        // remain, and doubling spreads them to 0, 32768 and 65536. The focus in the middle stands
        // for the way back.
        stops.resize(stops.size() / 2 + 1);
        for (Stop &stop : stops)
            stop.place *= 2;
        formats.set(FillBackColor, stops.back().color);
    }
    const bool reachesEnds = !stops.empty() && !stops.front().place && stops.back().place == kWhole;
    const bool endsAsItBegan = !isThereAndBack && stops.size() > 1 && isAlike(stops.front().color, stops.back().color); // would be a single colour
    // Slots can't be mixed like colours, since their low bits are a number. One such stop is
    // enough to leave FillColor and FillBackColor as they are.
    if ((!reachesEnds || endsAsItBegan) && stops.size() > 1 && std::none_of(stops.begin(), stops.end(), [](const Stop &stop) { return stop.color & kFromScheme; })) {
        const auto [first, last] = nearestColors(stops);
        formats.set(FillColor, first);
        formats.set(FillBackColor, last);
    }
    Bytes list;
    for (const Stop &stop : stops)
        list.u32(stop.color).i32(stop.place);
    // Each stop takes 8 bytes, for colour and place. A list of fewer than two is left out, and the
    // plain colours stand alone.
    if (stops.size() > 1)
        formats.setData(FillStops, arrayOf(int(stops.size()), 8, list));
}

static void addFill(ShapeFormats &formats, const ContentNode &shape, const PictureNumbers &pictureOf)
{
    enum { Filled = 0x10, TurnsWithShape = 0x20 };
    if (!shape.has(PropFilled))
        return;
    const int kind = shape.number(PropFillKind);
    formats.turn(FillSwitches, Filled, shape.number(PropFilled));
    if (shape.has(PropRotateFill))
        formats.turn(FillSwitches, TurnsWithShape, shape.number(PropRotateFill));
    if (!shape.number(PropFilled))
        return;
    // A picture goes before a gradient. When it has no number in the file, a picture fill gets no
    // FillType and keeps the colours that addFormats set.
    const int picture = shape.has(content::FillPictureNumber) ? pictureOf(shape.number(content::FillPictureNumber)) : 0;
    if (picture) {
        formats.set(FillType, kind);
        formats.set(FillPicture, picture);
    } else if (kind == FillKindLinear || kind == FillKindPath) {
        addGradient(formats, shape);
    }
}

/// Single, double, thick and thin, thin and thick, triple.
static int lineStyleOf(int compound)
{
    // The position is the number in the file, so 0x400 gives 2. Anything unknown becomes 0, a
    // single line.
    constexpr int styles[] = { 0x100, 0x200, 0x400, 0x500, 0x600 };
    const auto found = std::find(std::begin(styles), std::end(styles), compound);
    return found == std::end(styles) ? 0 : int(found - std::begin(styles));
}

void addFormats(ShapeFormats &formats, const ContentNode &shape, const PictureNumbers &pictureOf)
{
    enum { Drawn = 0x8, Shadowed = 0x2, FitsText = 0x2 };
    constexpr std::pair<uint32_t, int> numbers[] = { { PropFillOpacity, FillOpacity }, { PropFillBackOpacity, FillBackOpacity },
        { PropLineOpacity, LineOpacity }, { PropLineWidth, LineWidth }, { PropLineDash, LineDashes },
        { PropHeadEnd, LineStart }, { PropTailEnd, LineEnd }, { PropHeadWidth, LineStartWidth }, { PropHeadLength, LineStartLength },
        { PropTailWidth, LineEndWidth }, { PropTailLength, LineEndLength }, { PropLineJoin, LineJoin }, { PropLineCap, LineCap },
        { PropShadowOpacity, ShadowOpacity }, { PropShadowX, ShadowX }, { PropShadowY, ShadowY }, { PropInsetLeft, TextLeft },
        { PropInsetTop, TextTop }, { PropInsetRight, TextRight }, { PropInsetBottom, TextBottom }, { PropTextWrap, TextWrap },
        { PropTextAnchor, TextAnchor }, { PropTextFlow, TextFlow }, { PropTextRotation, TextTurns }, { PropCropLeft, CropLeft }, { PropCropTop, CropTop },
        { PropCropRight, CropRight }, { PropCropBottom, CropBottom } };
    constexpr std::pair<uint32_t, int> colors[] = { { PropFillColor, FillColor }, { PropFillBackColor, FillBackColor },
        { PropLineColor, LineColor }, { PropShadowColor, ShadowColor } };
    for (const auto &[id, option] : numbers) {
        if (shape.has(id))
            formats.set(option, shape.number(id));
    }
    for (const auto &[id, option] : colors) {
        if (shape.has(id))
            formats.set(option, colorOf(shape.number(id)));
    }
    addFill(formats, shape, pictureOf);
    if (shape.has(PropLineCompound))
        formats.set(LineStyle, lineStyleOf(shape.number(PropLineCompound)));
    if (shape.has(PropLine))
        formats.turn(LineSwitches, Drawn, shape.number(PropLine));
    if (shape.has(PropShadow))
        formats.turn(ShadowSwitches, Shadowed, shape.number(PropShadow));
    if (shape.has(PropFitShape))
        formats.turn(TextSwitches, FitsText, shape.number(PropFitShape));
}

void addArtText(ShapeFormats &formats, const ContentNode &text)
{
    enum Switch { Bold = 0x20, Italic = 0x10, Stretched = 0x400, IsArt = 0x4000 };
    constexpr int Centered = 1;
    formats.setText(ArtText, text.string(content::Name));
    formats.setText(ArtTextFont, text.string(content::ArtFont));
    // In 65536ths of a point: 720 twips are 36 points and give 2359296.
    formats.set(ArtTextSize, uint32_t(text.number(content::FontSize) / TwipsPerPoint * 65536));
    formats.set(ArtTextAlign, Centered);
    // Bold and Italic are turned even when they are off, so that the file states it. For letters
    // that are only bold the number ends up as 0x44304420.
    for (const auto &[bit, isOn] : { std::pair { IsArt, true }, { Stretched, true }, { Bold, text.number(content::IsBold) != 0 },
             { Italic, text.number(content::IsItalic) != 0 } })
        formats.turn(ArtTextSwitches, bit, isOn);
}

int addForm(ShapeFormats &formats, const ContentNode &shape)
{
    const int type = shape.number(content::ShapeType);
    int adjustment = FirstAdjustment;
    shape.forEachNumber(content::AdjustValue, [&](int value) { formats.set(adjustment++, value); });
    constexpr int PointSize = 8, CommandSize = 2, Complex = 4, OwnSites = 2;
    if (const QByteArray sites = shape.bytes(content::PathSites); !sites.isEmpty()) {
        formats.setData(Sites, arrayOf(sites.size() / PointSize, PointSize, sites));
        formats.set(SitesKind, OwnSites);
    }
    if (type)
        return type;
    // Type 0 means that the shape brings its own outline. Without points or commands there is none
    // to write, and the type is answered alone.
    const QByteArray points = shape.bytes(content::PathPoints), commands = shape.bytes(content::PathCommands);
    if (points.isEmpty() || commands.isEmpty())
        return OldFreeform;
    formats.set(SpaceLeft, 0);
    formats.set(SpaceTop, 0);
    formats.set(SpaceRight, shape.number(content::PathWidth));
    formats.set(SpaceBottom, shape.number(content::PathHeight));
    formats.set(PathKind, Complex);
    formats.setData(Vertices, arrayOf(points.size() / PointSize, PointSize, points));
    formats.setData(Segments, arrayOf(commands.size() / CommandSize, CommandSize, commands));
    return OldFreeform;
}

}
