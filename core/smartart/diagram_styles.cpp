/*
 * Builds the tables of looks that the older kinds of diagram can have, and turns one format of a
 * look into the fill, outline, effects and geometry of a shape. Formats are short lists of
 * property ids and values, joined with + from the small builders at the top. The tables are made
 * on the first call of stylesFor; diagramStyleAt and diagramStyleCount read them by kind and
 * index, and lookOf translates a format taken from there. The functions at the end map kinds to
 * layout ids and look indexes to names and back. The order of the kinds, of kLayouts and of the
 * tables must agree, since positions are computed from the distance to OrganisationChart.
 */
#include "core/smartart/diagram_styles.h"

#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/drawing/shape_prop_data.h"
#include "core/drawing/shape_types.h"

#include <algorithm>
#include <array>

namespace drawing::smartart {

namespace {

// Properties that only nodes of diagrams have.
constexpr uint32_t PropAdjustment = 0xE0000038, PropNodeForm = 0xE0000142, PropNodeFormMark = 0xE0000143;
/// Places of the palette.
enum : uint32_t { Ground = 0x80000, Ink, ShadowColor, TitleColor, FillColor, AccentColor };
constexpr uint32_t Fixed = 0x10000; ///< 1.0

// Appends without looking for ids that are in both lists. valueOf takes the first entry of an id,
// so an addition can't override there what the left side already has.
FormatList operator+(FormatList a, const FormatList &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// ---- Parts of formats ----

enum NodeForm : uint32_t { Square = 1, Round = 2, Bevelled = 84, Braced = 186 };
// Both ids lie outside what lookOf puts into the property bag; it reads the form on its own to
// choose the geometry.
FormatList form(NodeForm form) { return { { PropNodeForm, form }, { PropNodeFormMark, uint32_t(-1) } }; }
// The adjustment counts in parts of 21600: 3600 is a sixth, 10800 a half.
FormatList form(NodeForm kind, uint32_t adjustment) { return form(kind) + FormatList { { PropAdjustment, adjustment } }; }

FormatList filled(uint32_t color) { return { { PropFilled, 1 }, { PropFillColor, color } }; }
// Half opacity also makes isDark answer false, whatever the colour.
FormatList glassy(uint32_t color) { return filled(color) + FormatList { { PropFillOpacity, Fixed / 2 } }; }
// The angle is a 16.16 fixed-point number, so 90 degrees become 0x5A0000.
FormatList shaded(uint32_t color, uint32_t other, uint32_t degrees = 90)
{
    return { { PropFilled, 1 }, { PropFillKind, OldFillLinear }, { PropFillColor, color }, { PropFillBackColor, other },
        { PropFillAngle, degrees * Fixed } };
}
/// The other colour lies in the middle.
FormatList banded(uint32_t color, uint32_t other, uint32_t degrees = 90)
{
    return shaded(color, other, degrees) + FormatList { { PropFillFocus, 50 } };
}
/// Light falls on it from the upper left.
FormatList lit(uint32_t color, uint32_t light)
{
    // The negative focus is stored as its two's complement in the unsigned value. Fixed * 3 / 10
    // is 19660, about 0.3 of the way from the left and from the top.
    return { { PropFilled, 1 }, { PropFillKind, OldFillShapePath }, { PropFillColor, color }, { PropFillBackColor, light },
        { PropFillFocus, uint32_t(-100) }, { PropFillToLeft, Fixed * 3 / 10 }, { PropFillToTop, Fixed * 3 / 10 } };
}

FormatList lined(uint32_t color) { return { { PropLine, 1 }, { PropLineColor, color } }; }
FormatList lined(uint32_t color, uint32_t width) { return lined(color) + FormatList { { PropLineWidth, width } }; }
// These carry no colour, and kBlackLine no width either: the colour comes from the default
// property table, the width from the fallback in lookOf.
const FormatList kBlackLine { { PropLine, 1 } }, kThreeLines { { PropLineCompound, 0x300 } }, kDashed { { PropLineDash, 2 } };

FormatList shadow(uint32_t color, uint32_t distance)
{
    return { { PropShadow, 1 }, { PropShadowColor, color }, { PropShadowX, distance }, { PropShadowY, distance } };
}

// Makes one format per colour, in the order given; that order is the order of the shapes' formats
// in the look.
template <class Make> std::vector<FormatList> each(std::initializer_list<uint32_t> colors, Make &&make)
{
    std::vector<FormatList> lists;
    for (const uint32_t color : colors)
        lists.push_back(make(color));
    return lists;
}

// Moves each channel that percentage of its distance to 255, rounded down. 0xFFC00000 at 45 gives
// red 192 + 28 = 220 and green and blue 0 + 114, so 0xFFDC7272. Up to 100 percent a channel stays
// within its byte and can't spill into the next.
uint32_t lighter(uint32_t color, int percent = 45)
{
    const auto part = [=](int shift) {
        const uint32_t value = color >> shift & 0xFF;
        return (value + (255 - value) * uint32_t(percent) / 100) << shift;
    };
    // Literal colours have 0xFF in the top byte. Places of the palette have zero there and come
    // back unchanged, because they are indexes and mixing their bytes would point elsewhere.
    return color >> 24 ? 0xFF000000 | part(16) | part(8) | part(0) : color;
}

// ---- The looks ----

constexpr uint32_t White = 0xFFFFFFFF, Grey = 0xFF808080, Hair = 9525, Strong = 28575, Thick = 4 * EmuPerPoint;
// Nine entries are needed in each of these sets: the helpers below take references to arrays of
// exactly nine, and the largest count in stylesOf is nine.
constexpr uint32_t kPrimary[] = { 0xFFC00000, 0xFF0070C0, 0xFFB07D00, 0xFF2E7D32, 0xFF7030A0, 0xFFC8500A, 0xFF00838F, 0xFF6D4C41, 0xFF37474F };
constexpr uint32_t kBlue[] = { 0xFF1F3864, 0xFF1F4E9E, 0xFF2464B4, 0xFF2E75B6, 0xFF3C85C6, 0xFF4A8FCE, 0xFF3F7FB5, 0xFF2F6CA3, 0xFF265A8C };
constexpr uint32_t kFire[] = { 0xFF7A0000, 0xFF9C0006, 0xFFB71C1C, 0xFFC7330A, 0xFFD9480F, 0xFFDE5F0C, 0xFFE0700A, 0xFFD98200, 0xFFC98A00 };

std::vector<DiagramStyle> organisationStyles()
{
    // Takes the first four colours of a set; single later ones, such as kPrimary[4], serve for the
    // format that follows the list.
    const auto four = [](const uint32_t (&colors)[9], auto &&make) { return each({ colors[0], colors[1], colors[2], colors[3] }, make); };
    // Uses places of the palette instead of literal colours, so these looks follow the diagram's
    // palette. The second and the fourth format are alike.
    const auto levels = [](auto &&make) { return each({ TitleColor, FillColor, AccentColor, FillColor }, make); };
    constexpr uint32_t Blue = 0xFF6B8BDB, Black = 0xFF262626;

    const FormatList usual = form(Round) + filled(Blue) + lined(Blue);
    const auto primary = [](uint32_t c) { return form(Round) + filled(c) + lined(White, Hair); };
    const auto blue = [](uint32_t c) { return form(Round) + banded(c, lighter(c, 30)) + lined(c, Hair); };
    const auto fire = [](uint32_t c) { return form(Round) + filled(c) + lined(c); };
    const auto square = [](uint32_t c) { return form(Square) + filled(c) + lined(Ground) + shadow(Grey, 4 * EmuPerPoint); };
    const FormatList black = form(Square) + shaded(Black, Grey);
    const auto stripes = [](uint32_t c) { return form(Square) + shaded(c, lighter(c), 0) + lined(c); };
    // The explicit zero for PropFilled makes lookOf choose no fill, so just the braces are seen.
    const auto braces = [](uint32_t c) { return form(Braced, 3600) + FormatList { { PropFilled, 0 } } + lined(c, Strong); };
    const auto thick = [](uint32_t c) { return form(Round, 3600) + filled(Ground) + lined(c, Thick); };
    const auto outline = [](uint32_t c) { return form(Square) + filled(Ground) + lined(c, Hair) + shadow(c, 3 * EmuPerPoint); };
    const auto solid = [](uint32_t c) { return form(Bevelled, 2700) + filled(c) + lined(c) + shadow(Grey, 2 * EmuPerPoint); };
    const auto bookend = [](uint32_t c) { return form(Round, 10800) + banded(c, lighter(c, 40), 0) + lined(c, Hair); };
    const auto classic = [](uint32_t c) { return form(Square) + filled(c) + kBlackLine; };
    const auto doubled = [](uint32_t c) { return form(Square) + filled(Ground) + lined(c, Thick) + kThreeLines; };
    return {
        { "Default", { usual }, usual, lined(0xFF8FACE8, Strong) },
        { "Primary Colors", four(kPrimary, primary), primary(kPrimary[4]), lined(Ink, Strong) },
        { "Blue Gradient", four(kBlue, blue), blue(kBlue[6]), lined(kBlue[3], Strong) },
        { "Fire", four(kFire, fire), fire(kFire[7]), lined(kFire[4], Strong) },
        { "Square Shadows", levels(square), square(AccentColor), lined(Grey, Hair) },
        { "Black Gradient", { black }, black, lined(Black, Strong) },
        { "Style Stripes", four(kPrimary, stripes), stripes(kPrimary[5]), lined(Grey, Strong) },
        { "Braces", levels(braces), braces(Ink), lined(Ink) },
        { "Thick Outline", levels(thick), thick(Grey), lined(Ink, Strong) },
        { "Outline", levels(outline), outline(Grey), lined(Ink) },
        { "3-D Color", four(kPrimary, solid), solid(kPrimary[6]), lined(Grey, Strong) },
        { "Bookend Fills", four(kBlue, bookend), bookend(kBlue[7]), lined(kBlue[1]) },
        { "Classics", each({ 0xFF1F3864, 0xFF3B3B8F, 0xFF5A4A8A, 0xFF6E5773 }, classic), classic(0xFF2F6B57), lined(Ink, Hair) },
        { "Double Outline", levels(doubled), doubled(Grey), lined(Ink, Hair) },
    };
}

/// The other five kinds share ten looks. They differ in how many shapes are unlike each other.
std::vector<DiagramStyle> stylesOf(DiagramKind kind)
{
    constexpr int Looks = 10;
    // One row per kind from HubAndSpokes on, one column per look in the order of the styles below.
    // The fourth row is for OverlappingCircles, and its seventh number says that Bookend Fills has
    // 7 different formats there. A new look needs a column in each row and a larger Looks.
    constexpr std::array<int, Looks> Counts[] = { { 1, 5, 9, 9, 9, 1, 9, 9, 1, 2 }, { 1, 8, 8, 8, 8, 1, 8, 8, 1, 1 },
        { 1, 8, 8, 8, 8, 1, 8, 8, 1, 8 }, { 5, 5, 5, 5, 8, 5, 7, 5, 1, 5 }, { 1, 8, 8, 8, 8, 1, 8, 5, 1, 8 } };
    // The kind must be one of those from HubAndSpokes to Target; an organisation chart would index
    // before the first row.
    const std::array<int, Looks> &counts = Counts[kind - HubAndSpokes];
    const bool areGlassy = kind == OverlappingCircles; // what they share is seen through them
    const auto fill = [=](uint32_t color) { return areGlassy ? glassy(color) : filled(color); };
    // Two-coloured fills need the opacity for both colours, here 0.6; with one of them missing,
    // that end of the gradient would stay opaque.
    const auto half = [=](FormatList list) {
        return areGlassy ? list + FormatList { { PropFillOpacity, Fixed * 6 / 10 }, { PropFillBackOpacity, Fixed * 6 / 10 } } : list;
    };
    const auto nodes = [&](int look, const uint32_t (&colors)[9], auto &&make) {
        std::vector<FormatList> lists;
        for (int i = 0; i < counts[size_t(look)]; ++i)
            lists.push_back(make(colors[i]));
        return lists;
    };
    // Five places of the palette, then the first four again. Outline has 8 formats for a pyramid,
    // so its sixth shape has the same colour as its first.
    constexpr uint32_t Themed[9] = { FillColor, AccentColor, TitleColor, Grey, Ink, FillColor, AccentColor, TitleColor, Grey };
    std::vector<DiagramStyle> styles {
        { "Default", nodes(0, Themed, [&](uint32_t c) { return fill(c) + lined(Ink); }), {}, lined(Ink, Strong) },
        { "Primary Colors", nodes(1, kPrimary, [&](uint32_t c) { return fill(c) + lined(Ground, Strong); }), {}, lined(Ink) },
        { "Blue Gradient", nodes(2, kBlue, [&](uint32_t c) { return half(shaded(c, lighter(c, 35))) + lined(c); }), {}, lined(kBlue[2], Strong) },
        { "Fire", nodes(3, kFire, [&](uint32_t c) { return fill(c) + lined(c); }), {}, lined(kFire[4], Strong) },
        { "3-D Color", nodes(4, kPrimary, [&](uint32_t c) { return half(lit(c, lighter(c, 55))) + shadow(Grey, 3 * EmuPerPoint); }), {}, lined(Grey, Strong) },
        { "Thick Outline", nodes(5, Themed, [&](uint32_t c) { return (areGlassy ? FormatList() : filled(Ground)) + lined(c, Thick); }), {}, lined(FillColor, Strong) },
        { "Bookend Fills", nodes(6, kBlue, [&](uint32_t c) { return half(banded(c, lighter(c, 45), 0)) + lined(c, Hair); }), {}, lined(kBlue[1], Strong) },
        { "Style Stripes", nodes(7, kPrimary, [&](uint32_t c) { return half(shaded(c, lighter(c), 45)) + lined(Ground, Strong); }), {}, lined(Grey, Strong) },
        { "Double Outline", nodes(8, Themed, [&](uint32_t) { return (areGlassy ? FormatList() : filled(Ground)) + lined(Ink, Thick) + kThreeLines; }), {}, lined(Ink, Hair) },
        { "Outline", nodes(9, Themed, [&](uint32_t c) { return (areGlassy ? FormatList() : filled(Ground)) + lined(c, Strong) + kDashed; }), {}, lined(Ink, Hair) },
    };
    const FormatList label = shaded(Ground, ShadowColor);
    for (DiagramStyle &style : styles) {
        // Of these five kinds, hub and spokes alone keeps the line formats given in the table.
        if (kind != HubAndSpokes)
            style.lines.clear();
        if (kind == Target)
            style.besides = lined(Ink);
    }
    // Has to come after the loop, which gives this last look, Outline, the plain ink line like the
    // others.
    if (kind == Target)
        styles.back().besides = label + shadow(Grey, EmuPerPoint);
    // Only the Outline look gets a format for what stands besides the shapes in these two kinds;
    // their other looks leave it empty.
    if (kind == ArrowCycle || kind == OverlappingCircles)
        styles.back().besides = label + lined(Ink);
    return styles;
}

// The position is the kind's distance from OrganisationChart. The words become part of layout ids
// and style names, so changing one means that ids made with the old word are no longer recognised.
constexpr const char *kLayouts[] = { "organisation", "hub", "cycle", "pyramid", "overlap", "target" };

const std::vector<DiagramStyle> &stylesFor(int kind)
{
    // Built once and kept until the program ends, so pointers from diagramStyleAt stay valid.
    // Kinds out of range get the empty list, which makes their count 0.
    static const std::vector<DiagramStyle> none,
        all[] = { organisationStyles(), stylesOf(HubAndSpokes), stylesOf(ArrowCycle), stylesOf(Pyramid), stylesOf(OverlappingCircles), stylesOf(Target) };
    return kind < OrganisationChart || kind > LastOldKind ? none : all[kind - OrganisationChart];
}

uint32_t valueOf(const FormatList &list, uint32_t id, uint32_t missing = 0)
{
    const auto found = std::find_if(list.begin(), list.end(), [id](const FormatValue &value) { return value.id == id; });
    return found == list.end() ? missing : found->value;
}

}

const DiagramStyle *diagramStyleAt(int kind, int index)
{
    // The count is 0 for unknown kinds, so this check covers a wrong kind as well as a wrong
    // index.
    return index >= 0 && index < diagramStyleCount(kind) ? &stylesFor(kind)[size_t(index)] : nullptr;
}

int diagramStyleCount(int kind)
{
    return int(stylesFor(kind).size());
}

dml::ShapeLook lookOf(const FormatList &list)
{
    // Starts from the default properties of shapes, so that the list needs to name just what
    // differs.
    zav::KPropertyBagRef bag(getDefaultShapePropTable());
    for (const auto &[id, value] : list) {
        const bool isColor = id == PropFillColor || id == PropFillBackColor || id == PropLineColor || id == PropShadowColor;
        // The bag takes literal colours with red in the lowest byte and without the top byte:
        // 0xFF0070C0 becomes 0x00C07000. Places of the palette go in as they are.
        const uint32_t swapped = (value & 0xFF) << 16 | (value & 0xFF00) | (value >> 16 & 0xFF);
        // Lets the adjustment through, whose id is smaller, but keeps the form and its mark out.
        if (id < PropNodeForm)
            bag.set(id, ZVALUE(isColor && value >> 24 ? swapped : value));
    }
    KShapePropDataImpl source(bag, true, false, false);
    dml::ShapeLook look;
    look.fill = valueOf(list, PropFilled) ? source.createFillFromProp() : Fill(Fill::No);
    look.outline = source.createOutlineFromProp(false, true);
    // A format without PropLine gets no outline, whatever the defaults say. One with a line but no
    // width, such as those of Fire, gets a hairline.
    if (!valueOf(list, PropLine))
        look.outline.setFill(Fill::No);
    else if (!valueOf(list, PropLineWidth))
        look.outline.setWidth(Hair);
    source.refreshPropToShadow(look.effects);
    // Formats from stylesOf name no form, so their look keeps the geometry it was created with.
    if (const uint32_t form = valueOf(list, PropNodeForm)) {
        look.geometry = Geometry2D(presetOfOldType(int(form)));
        constexpr double OldWhole = 21600;
        // Rescales from 21600 to the parts of newer geometry: 3600 becomes a sixth of
        // PartsPerWhole. A missing adjustment leaves the preset's own value.
        if (const uint32_t adjustment = valueOf(list, PropAdjustment))
            look.geometry.setAdjustValue("adj", adjustment * PartsPerWhole / OldWhole);
    }
    return look;
}

// Dark means filled, fully opaque and not in the colour of the ground; brightness isn't measured.
// A missing opacity counts as opaque, a missing colour as Ground.
bool isDark(const FormatList &list)
{
    const uint32_t color = valueOf(list, PropFillColor, Ground);
    return valueOf(list, PropFilled) && color != Ground && valueOf(list, PropFillOpacity, Fixed) == Fixed;
}

static const QLatin1String kPrefix("urn:vyn:diagram:");

// The id must match as a whole: urn:vyn:diagram:pyramid is at position 3 and gives
// OrganisationChart + 3. Other layouts give NoOldKind.
DiagramKind kindOfLayout(const QString &layoutId)
{
    const auto found = std::find_if(
        std::begin(kLayouts), std::end(kLayouts), [&](const char *name) { return layoutId == kPrefix + QLatin1String(name); });
    return found == std::end(kLayouts) ? NoOldKind : DiagramKind(found - kLayouts + OrganisationChart);
}

// Needs one of the old kinds, since the position isn't checked; ask kindOfLayout's result for
// NoOldKind first.
QString layoutOfKind(DiagramKind kind)
{
    return kPrefix + QLatin1String(kLayouts[kind - OrganisationChart]);
}

// The kind's word and the index, such as cycle2. The same precondition holds for the kind; the
// index isn't compared with the count.
QString diagramStyleName(DiagramKind kind, int index)
{
    return QLatin1String(kLayouts[kind - OrganisationChart]) + QString::number(index);
}

// Both ids must end in the same name, so colours of one look with the style of another give -1.
// For kinds out of range the count is 0, and the loop doesn't reach diagramStyleName, which needs
// a proper kind.
int diagramStyleIndex(DiagramKind kind, const QString &colorsId, const QString &styleId)
{
    for (int i = 0; i < diagramStyleCount(kind); ++i) {
        // The colon makes the name match as a whole last part of the id, not as the tail of a
        // longer word.
        const QString name = QLatin1Char(':') + diagramStyleName(kind, i);
        if (colorsId.endsWith(name) && styleId.endsWith(name))
            return i;
    }
    return -1;
}

}
