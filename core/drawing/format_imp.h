#pragma once
// What a shape has of its own and what it inherits: the ground under FormatItem (format_item.h), and the way for places,
// whose getters are HRESULT f(AbstractShape *, QVariant &), setters HRESULT f(AbstractShape *, const QVariant &). Lengths
// are EMU as double, angles degrees as double, yes and no -1 and 0. Setters announce what they change.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape_range.h"

Q_DECLARE_METATYPE(drawing::Color)

/// Fills. Trees of the program have their own, whose placeholders fall back to what they follow.
/// A setter on a group gives its members the group fill, so that one fill covers the whole.
class KFillFormat_Imp {
public:
    using Shape = drawing::AbstractShape;
    using Fill = drawing::Fill;
    virtual ~KFillFormat_Imp() = default;

    /// What the theme gives through the shape's style; null when the style doesn't say.
    virtual Fill _fillStyle(Shape *shape);
    /// The shape's own fill, else that of its style.
    Fill _getFill(Shape *shape);
    /// Null takes the shape's own fill away.
    HRESULT _setFill(Shape *shape, const Fill &fill);
    HRESULT _setFillVisible(Shape *shape, bool visible);

private:
    HRESULT changed(Shape *shape);
};

/// Outlines. A line that is switched off comes back as it was.
class KLineFormat_Imp {
public:
    using Shape = drawing::AbstractShape;
    using Outline = drawing::Outline;
    virtual ~KLineFormat_Imp() = default;

    Outline _lineSelf(Shape *shape);
    /// Null when the style doesn't say.
    virtual Outline _lineStyle(Shape *shape);
    /// The members of the shape's own line over those of its style.
    Outline _getLine(Shape *shape);
    HRESULT _setLine(Shape *shape, const Outline &line);
    HRESULT _put_Visible(Shape *shape, bool visible);
};

/// Place, size and turn. Lengths in EMU, of the page for shapes at the top, else of the group's child space.
class Shape_Imp {
public:
    using Shape = drawing::AbstractShape;

#define M(name)                                                                                                        \
    static HRESULT _get_##name(Shape *shape, QVariant &value);                                                         \
    static HRESULT _put_##name(Shape *shape, const QVariant &value);
    M(ShapeLeft)
    M(ShapeTop)
    M(ShapeWidth)
    M(ShapeHeight)
    M(ShapeRotation) ///< degrees
    M(LockAspectRatio) ///< -1 or 0
#undef M
    static HRESULT _put_ShapeType(Shape *shape, const QVariant &type);

    // What the shape's form allows.
    static bool _isGeoFillOK(Shape *shape);
    static bool _isGeoShadowOK(Shape *shape);
    static bool _isGeo3DOK(Shape *shape);
};

class Imp_Helper {
public:
    /// The accessors of the shape's tree, else the plain ones.
    static KFillFormat_Imp *GetFillFormatImp(drawing::AbstractShape *shape);
    static KLineFormat_Imp *GetLineFormatImp(drawing::AbstractShape *shape);

    /// Opacity in per cent of the first colour.
    static int _getTransparency(const drawing::Fill &fill);
    static void _setTransparency(drawing::Fill &fill, int percent);
    /// The new colour with the opacity of the old one.
    static drawing::Color _getColorWithAlpha(const drawing::Color &fresh, const drawing::Color &old);
    /// Puts the colour in the place of the placeholder colour, whose transforms follow its own.
    static void _replaceFillPhColor(drawing::Fill &fill, const drawing::Color &color);
    static void _replaceEffectPhColor(drawing::EffectList &effects, const drawing::Color &color);
};

// Between the automation's numbers and those of the model.
int _DgDash2ZavDash(drawing::LineDashType dash, drawing::LineCap cap);
drawing::LineDashType _ZavDash2DgDash(int dash);
int _DgCompound2ZavLineStyle(drawing::CompoundLine line);
drawing::CompoundLine _ZavLineStyle2DgCompound(int style);
