/*
 * Describes how an area is filled: a record of optional members, plus a type that says which of
 * them count. The member list is written once as a macro and handed both to the record, which
 * stores the members, and to the value class, which gives access to them. The type stands outside
 * that list, so the record holds and compares it by itself.
 */
#pragma once
#include "core/drawing/blip.h"
#include "core/drawing/color.h"
#include "core/drawing/value.h"
#include "core/paint/rect_helpers.h"

namespace drawing {

// FillGroup brings no colours of its own. Whoever wants to show it has to climb to the enclosing
// group first, and outside of any group it comes to nothing.
enum FillType : int {
    FillNone,
    FillBackground, ///< the slide's background shows through
    FillSolid, FillPattern, FillPicture, FillGradient,
    FillGroup ///< the fill of the enclosing group, laid over the whole group
};
enum FillShadeType : int { ShadeLinear, ShadeShape, ShadeCircle, ShadeRect };
// Pictures mirror their tiles along the named axes. Linear gradients have one direction only and
// just tell TileFlipNone from the rest.
enum TileFlipMode : int { TileFlipNone, TileFlipX, TileFlipY, TileFlipXY };
// The order is part of the meaning: row by row from the top left, three to a row. The painter
// takes the value modulo 3 as the column and divided by 3 as the row, so AlignRight, which is 5,
// means column 2 of row 1.
enum RectangleAlignment : int {
    AlignTopLeft, AlignTop, AlignTopRight, AlignLeft, AlignCenter, AlignRight, AlignBottomLeft, AlignBottom,
    AlignBottomRight
};
/// Numbers of zpt::HatchStyle.
enum PresetPattern : int { Pattern5Percent = 6 };

// Positions are compared exactly, so stops that differ by mere rounding count as different.
struct GradientStop {
    Color color;
    double pos = 0; ///< 0 to 1

    friend bool operator==(const GradientStop &a, const GradientStop &b) { return a.color == b.color && a.pos == b.pos; }
    friend bool operator!=(const GradientStop &a, const GradientStop &b) { return !(a == b); }
};
using GradientStops = QVector<GradientStop>;

// Each entry gives the type, the name of the getter, the stem of the setter, as in setColor(), and
// in some cases a default. A member added here reaches both FillData and Fill. Remarks inside the
// list have to be block comments, since the lines are joined into one.
#define DRAWING_FILL_MEMBERS(M)                                                                                        \
    M(bool, rotateWithShape, RotateWithShape, true)                                                                    \
    /* solid, and the lines of a pattern */                                                                            \
    M(Color, color, Color)                                                                                             \
    M(Color, backgroundColor, BackgroundColor)                                                                         \
    M(PresetPattern, pattern, Pattern, Pattern5Percent)                                                                \
    /* gradient */                                                                                                     \
    M(FillShadeType, shadeType, ShadeType, ShadeLinear)                                                                \
    M(GradientStops, stops, Stops)                                                                                     \
    M(PositiveFixedAngle, linearAngle, LinearAngle)                                                                    \
    M(bool, isAngleScaled, AngleScaled, false)                                                                         \
    M(RelativeRectangle, focusRectangle, FocusRectangle) /* where the last stop ends, as insets */                     \
    M(RelativeRectangle, tileRectangle, TileRectangle)                                                                 \
    M(int, legacyGradientFocus, LegacyGradientFocus, 0) /* 16.16 */                                                    \
    /* picture */                                                                                                      \
    M(Blip, blip, Blip)                                                                                                \
    M(bool, isStretched, Stretched, false) /* else tiled */                                                            \
    M(RelativeRectangle, sourceRectangle, SourceRectangle) /* the crop */                                              \
    M(RelativeRectangle, stretchRectangle, StretchRectangle)                                                           \
    M(unsigned, blipDpi, BlipDpi, 0)                                                                                   \
    M(double, tileHorizontalOffset, TileHorizontalOffset, 0.0) /* EMU */                                               \
    M(double, tileVerticalOffset, TileVerticalOffset, 0.0)                                                             \
    M(double, tileHorizontalRatio, TileHorizontalRatio, 1.0)                                                           \
    M(double, tileVerticalRatio, TileVerticalRatio, 1.0)                                                               \
    M(RectangleAlignment, tileAlignment, TileAlignment, AlignTopLeft)                                                  \
    M(bool, lockPictAspectRatio, LockPictAspectRatio, false)                                                           \
    /* gradient and picture */                                                                                         \
    M(TileFlipMode, tileFlip, TileFlip, TileFlipNone)

struct FillData : OptionalRecord<FillData> {
    DRAWING_RECORD(DRAWING_FILL_MEMBERS)
    bool isEqual(const ZavAtomData *other) const override
    {
        // The type is no entry of the member list, so without this a solid fill and a gradient
        // with equal members would pass for the same. The cast is only reached once the base has
        // found no difference.
        return OptionalRecord::isEqual(other) && type == static_cast<const FillData *>(other)->type;
    }

    // A plain field, not an optional one: a fresh record already answers FillNone.
    FillType type = FillNone;
};

/// How an area is filled. Null says nothing; Fill::No says "not at all".
class Fill : public OptionalValue<FillData> {
public:
    static const Fill No;

    // Leaves the fill null. As type() gives FillNone here too, code that must tell "not said" from
    // "no fill" has to ask isNull().
    Fill() = default;
    explicit Fill(FillType type) { setType(type); }
    /// Solid.
    explicit Fill(const Color &color)
        : Fill(FillSolid)
    {
        // The type is set before the colour, because setType() keeps only what the new type knows.
        setColor(color);
    }

    /// FillNone for a null fill.
    FillType type() const { return record().type; }
    /// Keeps the members that the new type knows too.
    void setType(FillType type);

    // The same list as in FillData, so that storage and access can't drift apart.
    DRAWING_MEMBERS(DRAWING_FILL_MEMBERS)

    Blip &mutableBlip();
};

/// Older name of Fill::No.
extern const Fill &No_Fill;

}
