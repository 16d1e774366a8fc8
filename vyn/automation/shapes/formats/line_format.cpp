/*
 * Reads and writes the outlines of shapes and letters for scripts, panes and galleries. Plain
 * outline properties go through read<Outline> and change<Outline>; those that belong to the line's
 * fill, such as pattern or gradient, go through changeFill, which takes the fill out of the shown
 * line, changes it and puts it back. Setters check their numbers before a change is opened, so a
 * refused value leaves no trace. Script numbers are translated to those of the drawing on the way
 * in and back on the way out. Colours and gradient stops are answered by separate objects that
 * work on the same m_target.
 */
#include "vyn/automation/shapes/formats/line_format.h"

#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/shape.h"
#include "core/drawing/svg.h"
#include "core/layer/change_hints.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/formats/gradient_stops.h"
#include "vyn/automation/shapes/formats/patterns.h"

using namespace drawing;
using namespace oldapi;

namespace {

/// Arrow heads in the order of scripts, from 1.
constexpr LineEndType kArrowHeads[] = { EndNone, EndTriangle, EndArrow, EndStealth, EndDiamond, EndOval };

// The script's number is the place in kArrowHeads plus 1, so EndTriangle at index 1 gives 2. A
// type that isn't in the table gives 7, which the arrowhead setters refuse with S_FALSE.
int lineEndTypeToArrowheadStyle(LineEndType type)
{
    return int(std::find(std::begin(kArrowHeads), std::end(kArrowHeads), type) - kArrowHeads) + 1;
}

}

// Two outlines take part: the fill comes from line(), but it is written into ownLine(). That way
// just the fill of the shown line is carried over, not its width, dashes or heads.
template <class Change, class T>
HRESULT KVynLineFormat::changeFill(const char *method, Change &&change, const T &argument)
{
    return changeItems(
        FormatReach::Members, method,
        [&](FormatItem &item) {
            Fill fill = item.line().fill();
            change(fill);
            Outline line = item.ownLine();
            line.setFill(fill);
            return item.setLine(line);
        },
        argument);
}

// A read that ends in S_FALSE isn't a failure here, so whatever read stored in that case is what
// the caller gets.
template <class Get>
int KVynLineFormat::readNumber(Get &&get)
{
    int number = 0;
    return FAILED(read<Outline>(&number, get)) ? 0 : number;
}

// Each line: property, its type, what a setter accepts and what it answers to the rest, how it is read from the outline
// `l`, how it is written.
#define READ(Name, Type, read_)                                                                                        \
    HRESULT KVynLineFormat::get_##Name(Type *result)                                                                   \
    {                                                                                                                  \
        return read<Outline>(result, [](const Outline &l) { return Type(read_); });                                    \
    }
// The check stands before change<Outline>, and the lambda copies the value. Lengths and widths of
// heads count from 1 for scripts and from 0 in the outline: 3 is stored as LineEndLength(2) and
// reads back as 2 + 1 = 3. A head style of 2 is kArrowHeads[1], so the range check also keeps the
// index inside the table. InsetPen takes any number: nonzero puts the pen inside and reads back as
// -1.
#define PROPERTY(Name, Type, accepted, refusal, read_, write_)                                                                  \
    READ(Name, Type, read_)                                                                                            \
    HRESULT KVynLineFormat::put_##Name(Type value)                                                                     \
    {                                                                                                                  \
        if (!(accepted))                                                                                               \
            return refusal;                                                                                            \
        return change<Outline>("put_" #Name, [=](Outline &l) { write_; }, value);                                      \
    }

// What heads of lines can't be changes nothing: scripts hand on what lines that differ answered.
PROPERTY(BeginArrowheadLength, ZavArrowheadLength, value >= 1 && value <= 3, S_FALSE, l.headEndLength() + 1,
    l.setHeadEndLength(LineEndLength(value - 1)))
PROPERTY(BeginArrowheadStyle, ZavArrowheadStyle, value >= 1 && value <= 6, S_FALSE, lineEndTypeToArrowheadStyle(l.headEndType()),
    l.setHeadEnd(kArrowHeads[value - 1]))
PROPERTY(BeginArrowheadWidth, ZavArrowheadWidth, value >= 1 && value <= 3, S_FALSE, l.headEndWidth() + 1,
    l.setHeadEndWidth(LineEndWidth(value - 1)))
PROPERTY(EndArrowheadLength, ZavArrowheadLength, value >= 1 && value <= 3, S_FALSE, l.tailEndLength() + 1,
    l.setTailEndLength(LineEndLength(value - 1)))
PROPERTY(EndArrowheadStyle, ZavArrowheadStyle, value >= 1 && value <= 6, S_FALSE, lineEndTypeToArrowheadStyle(l.tailEndType()),
    l.setTailEnd(kArrowHeads[value - 1]))
PROPERTY(EndArrowheadWidth, ZavArrowheadWidth, value >= 1 && value <= 3, S_FALSE, l.tailEndWidth() + 1,
    l.setTailEndWidth(LineEndWidth(value - 1)))
PROPERTY(Style, ZavLineStyle, value >= 1 && value <= 5, E_INVALIDARG, _DgCompound2ZavLineStyle(l.compoundLine()),
    l.setCompoundLine(_ZavLineStyle2DgCompound(value)))
PROPERTY(InsetPen, int32_t, true, S_OK, l.alignment() == PenInside ? -1 : 0,
    l.setAlignment(value ? PenInside : PenCentered))

READ(DashStyle, ZavLineDashStyle, _DgDash2ZavDash(l.dashType(), l.endingCap()))
READ(Pattern, ZavPatternType, l.fill().type() == FillPattern ? lookupPatternType(l.fill().pattern()) : -2)
READ(Visible, ZavTriState, triState(l.fill().type() != FillNone))

HRESULT KVynLineFormat::put_DashStyle(ZavLineDashStyle value)
{
    // An unknown style answers S_FALSE and changes nothing, as with the heads of lines.
    if (value < zavLineSolid || value > zavLineSystemDashDot)
        return S_FALSE;
    return change<Outline>(
        "put_DashStyle",
        [=](Outline &l) {
            // The line must not keep a custom dash beside the preset one that is set next.
            l.removeCustomDash();
            // The cap is set for the two dotted styles only. A line that goes from round dots to
            // another style isn't given a new cap here, and get_DashStyle looks at the cap as well
            // as at the dash.
            l.setDashType(_ZavDash2DgDash(value));
            // Round and square dots differ by their ends only.
            if (value == zavLineSquareDot || value == zavLineRoundDot)
                l.setEndingCap(value == zavLineSquareDot ? CapSquare : CapRound);
        },
        value);
}

HRESULT KVynLineFormat::put_Pattern(ZavPatternType value)
{
    constexpr int Mixed = -2;
    // -2 is what get_Pattern answers for a line without a pattern, so a script may write back what
    // it has read without turning the line into a patterned one.
    if (value == Mixed)
        return S_OK;
    return changeFill(
        "put_Pattern",
        [=](Fill &fill) {
            // The fill has to be a pattern before it can take one, so a solid or gradient line is
            // converted first. Numbers outside the table, such as 0 or 49, end up as the 5 per
            // cent pattern.
            fill = converted(fill, FillPattern);
            fill.setPattern(patternOfType(value));
        },
        value);
}

HRESULT KVynLineFormat::put_Visible(ZavTriState value)
{
    // One switch for all: the cells of a table share their lines, and each would turn them again.
    ZavTriState now = zavFalse;
    // The toggle becomes one fixed state here. Lines are hidden only if the read says that they
    // are visible throughout; a mixed or failed read turns them on.
    if (value == zavTriStateToggle)
        value = triState(FAILED(get_Visible(&now)) || now != zavTrue);
    // A line counts as visible when its fill isn't FillNone, the same test that get_Visible uses.
    return changeItems(
        FormatReach::Members, "put_Visible",
        [=](FormatItem &item) { return item.showLine(wantedState(value, item.line().fill().type() != FillNone)); },
        value);
}

// ---- Weight and transparency ----

HRESULT KVynLineFormat::get_Weight(float *result)
{
    return common(FormatReach::Members, result, [](FormatItem &item) {
        // Strokes of a vector picture are as wide as they were drawn, until somebody says a width for all.
        const bool differs = item.shape() && item.shape()->hasSvg() && !item.line().hasWidth();
        // The outline holds EMU and scripts count in points: 19050 EMU / 12700 is 1.5. The -2
        // stands for strokes that have no common width.
        return differs ? -2.f : float(item.line().width() / EmuPerPoint);
    }, -2.f);
}

HRESULT KVynLineFormat::put_Weight(float value)
{
    constexpr float Widest = 1584;
    // Written as "not in range" because NaN fails both comparisons and is refused this way too. A
    // weight of 0 is allowed.
    if (!(value >= 0 && value <= Widest))
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Members, "put_Weight",
        [=](FormatItem &item) {
            // Just the width is set on the item's own line, so nothing else of the shown line is
            // written into it.
            Outline line = item.ownLine();
            line.setWidth(value * EmuPerPoint);
            return item.setLine(line);
        },
        value);
}

HRESULT KVynLineFormat::get_Transparency(float *result)
{
    return common(FormatReach::Members, result, [](FormatItem &item) {
        // The two sources count differently: the stroke opacity of a vector picture runs from 0 to
        // 1, the helper's figure from 0 to 100. Both are opacities at this point, so a figure of
        // 75 gives a transparency of 0.25.
        if (item.shape() && item.shape()->hasSvg())
            return float(1 - item.shape()->svg().getStrokeOpacity());
        return float(1 - Imp_Helper::_getTransparency(item.line().fill()) / 100.0);
    }, -1.f);
}

HRESULT KVynLineFormat::put_Transparency(float value)
{
    // NaN is refused here as well, before it could reach qRound.
    if (!(value >= 0 && value <= 1))
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Members, "put_Transparency",
        [=](FormatItem &item) {
            // Strokes of a vector picture keep their colours.
            if (AbstractShape *shape = item.shape(); shape && shape->hasSvg()) {
                shape->mutableSvg().setStrokeOpacity(1 - value);
                // The opacity was changed inside the shape, past setLine, so the shape has to be
                // told of it here.
                shape->notifyModelChanged(ChangeHint::Outline);
                return true;
            }
            Fill fill = item.line().fill();
            // A line that isn't drawn has no colour to make transparent. It counts as done, so
            // that it doesn't make the call fail for the other items.
            if (fill.type() == FillNone)
                return true;
            // Stored as whole per cents of opacity: 0.25 becomes 100 - 25 = 75. Finer steps are
            // lost, so 0.333 is stored as 67 and reads back as 0.33.
            Imp_Helper::_setTransparency(fill, 100 - qRound(value * 100));
            Outline line = item.ownLine();
            line.setFill(fill);
            return item.setLine(line);
        },
        value);
}

// ---- Colours ----

HRESULT KVynLineFormat::get__BackColor(ZavColorFormat **result)
{
    // The answered object gets the same target, and ColorOfLineBack tells it which of the line's
    // colours it stands for.
    return createColorFormat(this, m_target, ColorOfLineBack, u"BackColor", result);
}

// Same object as from get__BackColor, handed out through the other interface.
HRESULT KVynLineFormat::get_BackColor(vynoldapi::ColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfLineBack, u"BackColor", result);
}

HRESULT KVynLineFormat::put__BackColor(ZavColorFormat *value)
{
    return takeColor(this, m_target, ColorOfLineBack, value);
}

HRESULT KVynLineFormat::get__ForeColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfLine, u"ForeColor", result);
}

HRESULT KVynLineFormat::get_ForeColor(vynoldapi::ColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfLine, u"ForeColor", result);
}

HRESULT KVynLineFormat::put__ForeColor(ZavColorFormat *value)
{
    return takeColor(this, m_target, ColorOfLine, value);
}

HRESULT KVynLineFormat::GetGradientStops(ZavGradientStops **stops)
{
    return createGradientStops(this, m_target, true, stops);
}

// ---- Whole outlines, for panes and galleries ----

HRESULT KVynLineFormat::SetOutline(const Outline &outline)
{
    // Overwrites the whole outline, fill and heads included, where the other setters touch single
    // properties.
    return change<Outline>("SetOutline", [&](Outline &l) { l = outline; });
}

HRESULT KVynLineFormat::SetLineStyleWeight(int style, float weight)
{
    // The weight has just a lower bound here, and NaN fails the test as well. Style and weight are
    // checked together, so neither is set if one of them is refused.
    if (style < 1 || style > 5 || !(weight >= 0))
        return E_INVALIDARG;
    // Both values go into one change, so callers get a single step instead of two.
    return change<Outline>(
        "SetLineStyleWeight",
        [=](Outline &l) {
            l.setCompoundLine(_ZavLineStyle2DgCompound(style));
            l.setWidth(weight * EmuPerPoint);
        },
        style, weight);
}

HRESULT KVynLineFormat::SetCapType(int cap)
{
    // Panes use the drawing's own numbers, with no shift as for arrow heads. The check relies on
    // CapFlat being the lowest and CapSquare the highest of them.
    if (cap < CapFlat || cap > CapSquare)
        return E_INVALIDARG;
    return change<Outline>("SetCapType", [=](Outline &l) { l.setEndingCap(LineCap(cap)); }, cap);
}

int KVynLineFormat::GetCapType()
{
    return readNumber([](const Outline &l) { return l.endingCap(); });
}

HRESULT KVynLineFormat::SetJoinType(int join)
{
    constexpr double SharpestMiter = 8;
    // Relies on JoinMiter and JoinBevel being the ends of the range of joins.
    if (join < JoinMiter || join > JoinBevel)
        return E_INVALIDARG;
    return change<Outline>(
        "SetJoinType",
        [=](Outline &l) {
            l.setJoinType(LineJoinType(join));
            // The limit is stored with every accepted join, not just with the mitred one.
            l.setMiterLimit(SharpestMiter);
        },
        join);
}

int KVynLineFormat::GetJoinType()
{
    return readNumber([](const Outline &l) { return l.joinType(); });
}

HRESULT KVynLineFormat::SetFillType(int type)
{
    // Listed one by one because not every kind of fill suits a line: FillPicture, for one, is
    // refused.
    if (type != FillNone && type != FillSolid && type != FillPattern && type != FillGradient)
        return E_INVALIDARG;
    return changeFill("SetFillType", [=](Fill &fill) { fill = converted(fill, FillType(type)); }, type);
}

int KVynLineFormat::GetFillType()
{
    return readNumber([](const Outline &l) { return l.fill().type(); });
}

HRESULT KVynLineFormat::SetGradientType(int type)
{
    if (type < ShadeLinear || type > ShadeRect)
        return E_INVALIDARG;
    return changeFill(
        "SetGradientType",
        [=](Fill &fill) {
            // A line of another kind is turned into a gradient first, so choosing a type on a
            // solid line makes it a gradient line.
            fill = converted(fill, FillGradient);
            fill.setShadeType(FillShadeType(type));
        },
        type);
}

int KVynLineFormat::GetGradientType()
{
    return readNumber([](const Outline &l) { return l.fill().shadeType(); });
}

HRESULT KVynLineFormat::SetGradientDirection(int direction)
{
    // The direction is tried on a scratch gradient, so that one which can't be set is refused
    // before any line is touched.
    Fill probe(FillGradient);
    if (!setGradientDirection(probe, direction))
        return E_INVALIDARG;
    return changeFill(
        "SetGradientDirection",
        [=](Fill &fill) {
            fill = converted(fill, FillGradient);
            setGradientDirection(fill, direction);
        },
        direction);
}

int KVynLineFormat::GetGradientDirection()
{
    return readNumber([](const Outline &l) { return gradientAngleToDirection(l.fill()); });
}

HRESULT KVynLineFormat::SetGradientAngle(double degrees)
{
    // A full turn has to be given as 0, since 360 is already refused; NaN is refused as well.
    if (!(degrees >= 0 && degrees < 360))
        return E_INVALIDARG;
    return changeFill(
        "SetGradientAngle",
        [=](Fill &fill) {
            fill = converted(fill, FillGradient);
            fill.setLinearAngle(PositiveFixedAngle::fromDegree(degrees));
        },
        degrees);
}

double KVynLineFormat::GetGradientAngle()
{
    double angle = 0;
    // Only S_OK counts here, unlike in readNumber: a read that ends in S_FALSE gives 0, not the
    // value it stored.
    return read<Outline>(&angle, [](const Outline &l) { return l.fill().linearAngle().degree(); }) == S_OK ? angle : 0;
}

HRESULT KVynLineFormat::SetAngleScaled(bool scaled)
{
    return changeFill(
        "SetAngleScaled",
        [=](Fill &fill) {
            // Unlike the gradient setters above, this one converts nothing: lines with another
            // fill keep the fill they show.
            if (fill.type() == FillGradient)
                fill.setAngleScaled(scaled);
        },
        scaled);
}

HRESULT KVynLineFormat::put_BackColor(vynoldapi::ColorFormat *value)
{
    // Hands over to the other interface's setter, so both share one way to take a colour.
    return put__BackColor(value);
}

HRESULT KVynLineFormat::put_ForeColor(vynoldapi::ColorFormat *value)
{
    return put__ForeColor(value);
}
