#pragma once
#include "core/drawing/fill.h"

class QImage;
namespace zpt {
class VariantImage;
}

namespace drawing {

// Stroke width in points; -1 when the strokes keep theirs.
#define DRAWING_SVG_MEMBERS(M)                                                                                         \
    M(double, strokeWidth, StrokeWidth, -1.0)                                                                          \
    M(double, strokeOpacity, StrokeOpacity, 1.0)                                                                       \
    M(Color, strokeColor, StrokeColor)                                                                                 \
    M(FillType, fillType, FillType, FillSolid)                                                                         \
    M(Color, fillColor, FillColor)                                                                                     \
    M(double, fillOpacity, FillOpacity, 1.0)                                                                           \
    M(FillShadeType, shadeType, GradientShadeType, ShadeLinear)                                                        \
    M(PositiveFixedAngle, angle, LinearAngle)                                                                          \
    M(RelativeRectangle, tile, TileRectangle)                                                                          \
    M(RelativeRectangle, focus, FocusRectangle)                                                                        \
    M(GradientStops, stops, GradientStopList)

#define DRAWING_SVG_ACCESS(Type, name, Name, ...)                                                                      \
    bool has##Name() const { return record().has(SvgData::Has##Name); }                                                \
    Type get##Name() const { return record().name; }                                                                   \
    void set##Name(const Type &value)                                                                                  \
    {                                                                                                                  \
        SvgData *data = edit();                                                                                        \
        data->name = value;                                                                                            \
        data->mark(SvgData::Has##Name);                                                                                \
    }

struct SvgData : OptionalRecord<SvgData> {
    DRAWING_RECORD(DRAWING_SVG_MEMBERS)
    bool isEqual(const ZavAtomData *other) const override;

    BlipAtomPtr atom;
};

/// A vector picture that can be recoloured as a whole. What is not set stays as it was drawn.
/// Has getStrokeWidth(), setStrokeWidth(), hasStrokeWidth() and so on for each member of the list above.
class Svg : public OptionalValue<SvgData> {
public:
    Svg() = default;
    explicit Svg(IKBlipAtom *atom);

    bool isValid() const { return getSvgBilpAtom(); }
    /// The picture as stored. No reference.
    IKBlipAtom *getSvgBilpAtom() const;
    void setSvgBilpAtom(IKBlipAtom *atom);

    DRAWING_SVG_MEMBERS(DRAWING_SVG_ACCESS)

    /// The picture as it shows now: the stored one, or a recoloured copy. Null when there is none.
    BlipAtomPtr getLatestBilpAtom(const Color::InterpretingDelegation &scheme) const;
    /// Something was recoloured.
    bool isRecolored() const { return record().present; }
};

/// For programs that don't show vector pictures: of the same natural size, and fine enough to print.
QImage standInOf(const zpt::VariantImage &drawing);

/// The fill with a recoloured vector picture as it shows, for files that know the drawn colours only. It still tells which
/// of them are the theme's.
Fill withDrawnColors(const Fill &picture, const Color::InterpretingDelegation &scheme);

}
