/*
 * Reads the flat numeric properties of old files out of a fill, an outline, effects and 3D
 * settings. A table pairs property ids with small functions that compute a value from a
 * FlatSource, or give nothing when the source doesn't say. FlatSource::read looks up one id in
 * that table, while FlatSource::write walks it and puts a range of properties into a bag. The
 * functions share helpers for rounding, colours, opacity, gradient focus and shadows. The
 * predicates at the end look at lines, text directions and 3D settings directly, without the
 * table.
 */
#include "core/drawing/flushers.h"

#include <cmath>

namespace drawing {

namespace {

constexpr double Fixed = 65536; // 1.0 in 16.16

using Value = std::optional<ZVALUE>;
using S = const FlatSource &;

// Rounds to the nearest whole number, halves away from zero, then narrows to 32 bits, so callers
// must stay within that range.
Value number(double value)
{
    return ZVALUE(int32_t(std::lround(value)));
}

// The value is an argument and so is computed before isSet is looked at: the getters in the rows
// below run even for members that aren't set. Booleans become 1 or 0.
template <class Member>
Value ifSet(bool isSet, Member value)
{
    return isSet ? Value(ZVALUE(int32_t(value))) : std::nullopt;
}

// The result depends on the colours of the source as well as on the colour itself; an empty colour
// leaves the property out.
Value packed(S s, const Color &color)
{
    return color.isEmpty() ? Value() : ZVALUE(int32_t(ColorConverter::convert(color, s.colors)));
}

// Tied to the fill, not to the colour: a fill that isn't null states an opacity. Half opaque is
// 0.5 * 65536 = 32768.
Value opacity(const Fill &fill, const Color &color)
{
    return fill.isNull() ? Value() : number(color.opacity() * Fixed);
}

// A gradient is represented by its end stops, as the rows carry just two colours. Without stops it
// falls back to the plain colour, which keeps first() off an empty list.
Color firstColor(const Fill &fill)
{
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().first().color : fill.color();
}

Color lastColor(const Fill &fill)
{
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().last().color : fill.backgroundColor();
}

Value fillKind(const Fill &fill)
{
    switch (fill.type()) {
    case FillBackground:
        return OldFillBackground;
    case FillSolid:
        return OldFillSolid;
    case FillPattern:
        return OldFillPattern;
    case FillPicture:
        return OldFillTexture;
    case FillGradient:
        // Shades that aren't linear, circles included, share the path kind; focus() then tells
        // where they end.
        return fill.shadeType() == ShadeLinear ? FillKindLinear : FillKindPath;
    default:
        return FillKindNone;
    }
}

/// Where the colours of a gradient from a corner or the middle run together.
Value focus(const Fill &fill, double RelativeRectangle::*from, double RelativeRectangle::*to)
{
    // Linear gradients have no such point. fillKind() splits on the same condition, so the two
    // have to change together.
    if (fill.type() != FillGradient || fill.shadeType() == ShadeLinear)
        return {};
    const RelativeRectangle &inner = fill.focusRectangle();
    // The second side is measured from the far edge, so this is the middle between from and 1 -
    // to. Sides of 0.5 and 0.5 give 0.5, stored as 32768; sides of 1 and 0 give 1, stored as
    // 65536.
    return number((inner.*from + 1 - inner.*to) / 2 * Fixed);
}

// What outer and preset shadows have in common, so that the shadow rows needn't tell them apart.
struct PlainShadow {
    Color color;
    double distance;
    PositiveFixedAngle direction;
};

/// A ready-made one keeps its place, but not its form.
std::optional<PlainShadow> shadow(S s)
{
    // The outer shadow wins when both are there.
    if (const OuterShadowEffect *own = s.effects.getOuterShadow())
        return PlainShadow { own->color, own->distance, own->direction };
    if (const PresetShadowEffect *ready = s.effects.getPresetShadow())
        return PlainShadow { ready->color, ready->distance, ready->direction };
    return {};
}

// The function passed in gets the direction in radians: cosine for x, sine for y. A distance of
// 38100 at 45 degrees gives 38100 * 0.7071, rounded to 26941, for both.
Value shadowOffset(S s, double (*part)(double))
{
    constexpr double Radian = 3.14159265358979323846 / 180;
    return shadow(s) ? number(shadow(s)->distance * part(shadow(s)->direction.degree() * Radian)) : Value();
}

// The readers capture nothing, so they turn into plain function pointers and the table can be
// constexpr. A new property needs only a row here to be known to both read() and write().
constexpr struct Row {
    uint32_t id;
    Value (*read)(S);
} kRows[] = {
    { PropFilled, [](S s) { return ifSet(!s.fill.isNull(), s.fill.type() != FillNone); } },
    { PropFillKind, [](S s) { return fillKind(s.fill); } },
    { PropFillColor, [](S s) { return packed(s, firstColor(s.fill)); } },
    { PropFillOpacity, [](S s) { return opacity(s.fill, firstColor(s.fill)); } },
    { PropFillBackColor, [](S s) { return packed(s, lastColor(s.fill)); } },
    { PropFillBackOpacity, [](S s) { return opacity(s.fill, lastColor(s.fill)); } },
    { PropFillAngle,
        [](S s) { return s.fill.hasLinearAngle() ? number(s.fill.linearAngle().degree() * Fixed) : Value(); } },
    { PropFillToLeft, [](S s) { return focus(s.fill, &RelativeRectangle::left, &RelativeRectangle::right); } },
    { PropFillToTop, [](S s) { return focus(s.fill, &RelativeRectangle::top, &RelativeRectangle::bottom); } },
    { PropFillFocus, [](S s) { return ifSet(s.fill.type() == FillGradient, 100); } },
    { PropFillPicture,
        [](S s) {
            const IKBlipAtom *atom = s.fill.blip().blipAtom();
            // The value is the atom's address itself, unlike the numbers, which go through
            // int32_t. A fill without an atom leaves the property out.
            return atom ? Value(reinterpret_cast<ZVALUE>(atom)) : std::nullopt;
        } },
    { PropRotateFill, [](S s) { return ifSet(s.fill.hasRotateWithShape(), s.fill.rotateWithShape()); } },
    { PropFillLockRatio, [](S s) { return ifSet(s.fill.hasLockPictAspectRatio(), s.fill.lockPictAspectRatio()); } },

    { PropLine, [](S s) { return ifSet(s.line.hasFill(), s.line.fill().type() != FillNone); } },
    { PropLineColor, [](S s) { return packed(s, firstColor(s.line.fill())); } },
    { PropLineOpacity, [](S s) { return opacity(s.line.fill(), firstColor(s.line.fill())); } },
    { PropLineBackColor, [](S s) { return packed(s, lastColor(s.line.fill())); } },
    { PropLineWidth, [](S s) { return s.line.hasWidth() ? number(s.line.width()) : Value(); } },
    { PropLineCompound, [](S s) { return ifSet(s.line.hasCompoundLine(), oldCompound(s.line.compoundLine())); } },
    { PropLineDash, [](S s) { return ifSet(s.line.hasDashType(), oldDash(s.line.dashType())); } },
    { PropHeadEnd, [](S s) { return ifSet(s.line.hasHeadEnd(), s.line.headEndType()); } },
    { PropHeadWidth, [](S s) { return ifSet(s.line.hasHeadEndWidth(), s.line.headEndWidth()); } },
    { PropHeadLength, [](S s) { return ifSet(s.line.hasHeadEndLength(), s.line.headEndLength()); } },
    { PropTailEnd, [](S s) { return ifSet(s.line.hasTailEnd(), s.line.tailEndType()); } },
    { PropTailWidth, [](S s) { return ifSet(s.line.hasTailEndWidth(), s.line.tailEndWidth()); } },
    { PropTailLength, [](S s) { return ifSet(s.line.hasTailEndLength(), s.line.tailEndLength()); } },
    { PropLineJoin, [](S s) { return ifSet(s.line.hasJoinType(), oldJoin(s.line.joinType())); } },
    { PropLineCap, [](S s) { return ifSet(s.line.hasEndingCap(), oldCap(s.line.endingCap())); } },

    { PropShadow, [](S s) { return ifSet(!s.effects.isNull(), shadow(s).has_value()); } },
    { PropShadowColor, [](S s) { return shadow(s) ? packed(s, shadow(s)->color) : Value(); } },
    { PropShadowOpacity, [](S s) { return shadow(s) ? number(shadow(s)->color.opacity() * Fixed) : Value(); } },
    { PropShadowX, [](S s) { return shadowOffset(s, [](double angle) { return std::cos(angle); }); } },
    { PropShadowY, [](S s) { return shadowOffset(s, [](double angle) { return std::sin(angle); }); } },

    { PropExtrusionColor,
        [](S s) { return s.shape3D.hasExtrusionColor() ? packed(s, s.shape3D.extrusionColor()) : Value(); } },
    { PropExtruded, [](S s) { return ifSet(!s.shape3D.isNull(), s.shape3D.extrusionHeight() > 0); } },
    { PropMaterial, [](S s) { return ifSet(s.shape3D.hasPresetMaterialType(), s.shape3D.presetMaterialType()); } },
};

}

// The first row with the id answers. An unknown id and a known one that the source doesn't state
// both come back empty, so callers can't tell them apart.
std::optional<ZVALUE> FlatSource::read(uint32_t id) const
{
    for (const Row &row : kRows) {
        if (row.id == id)
            return row.read(*this);
    }
    return std::nullopt;
}

// Sets properties in the order of the rows, not of their ids. Those that the source doesn't state
// are skipped, without a call to the bag.
void FlatSource::write(uint32_t first, uint32_t last, zav::KPropertyBagRef &bag) const
{
    for (const Row &row : kRows) {
        // Ids are compared by propertyKey(), not by their raw numbers, so first and last must be
        // in order by that key; otherwise no row is wanted.
        const bool isWanted = propertyKey(row.id) >= propertyKey(first) && propertyKey(row.id) <= propertyKey(last);
        // The reader runs only for wanted rows. The test is for presence, so a value of 0 is
        // stored like any other.
        if (const Value value = isWanted ? row.read(*this) : std::nullopt)
            bag.set(row.id, *value);
    }
}

// The rows above keep just the end colours of a gradient and have nothing for custom dashes.
// Pattern fills and preset dashes don't count here.
bool hasUnSupportLine(const Outline &line)
{
    return line.fill().type() == FillGradient || line.fill().type() == FillPicture || !line.customDash().isEmpty();
}

// A list of what is accepted: a direction not named here gives false.
bool isVerticalTypeSupport(TextVerticalType direction)
{
    return direction == TextVerticalType::Horizontal || direction == TextVerticalType::Turned90 || direction == TextVerticalType::EastAsian;
}

bool hasUnSupportScene3D(const Scene3D &scene)
{
    return has3DRotFlip(scene);
}

// A bevel counts only when both measures are above zero, so one of 6 by 0 is none. Extrusion isn't
// asked about, as it has rows of its own in the table.
bool hasUnSupportShape3D(const Shape3D &shape)
{
    const auto isBevel = [](const Bevel &bevel) { return bevel.width > 0 && bevel.height > 0; };
    return isBevel(shape.topBevel()) || isBevel(shape.bottomBevel()) || shape.contourWidth() > 0;
}

}
