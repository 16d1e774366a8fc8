#pragma once
// Formats of a shape as scripts and commands read and write them.
//
// Getters are HRESULT f(AbstractShape *, QVariant &), setters HRESULT f(AbstractShape *, const QVariant &), so that
// _GetCommonProperty and _SetCommonProperty (shape_range.h) can run them over many shapes. Lengths are EMU as double,
// opacities 0 to 100 as int, angles degrees as double, enumerations ints, yes and no -1 and 0, colours a Color, pictures
// an IKBlipAtom * as a 64-bit integer without a reference. Setters announce what they change.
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

    Fill _fillSelf(Shape *shape);
    /// What the theme gives through the shape's style; null when the style doesn't say.
    virtual Fill _fillStyle(Shape *shape);
    /// The shape's own fill, else that of its style.
    Fill _getFill(Shape *shape);
    /// The shape's own fill for writing. When it has none of that type, it starts from what shows, made that type.
    Fill &_mutableFill(Shape *shape, drawing::FillType type);
    /// Null takes the shape's own fill away.
    HRESULT _setFill(Shape *shape, const Fill &fill);
    Fill &_mutableBlipFill(Shape *shape) { return _mutableFill(shape, drawing::FillPicture); }
    Fill &_mutableGradientFill(Shape *shape) { return _mutableFill(shape, drawing::FillGradient); }

#define M(name)                                                                                                        \
    HRESULT _get##name(Shape *shape, QVariant &value);                                                                 \
    HRESULT _set##name(Shape *shape, const QVariant &value);
    M(FillType)
    M(FillVisible)
    M(FillTransparecy) ///< opacity
    M(FillTransparecy2) ///< opacity of the second colour
    M(Pattern)
    M(LockPictAspectRatio)
#undef M
    HRESULT _getFillForeColor(Shape *shape, QVariant &value);
    HRESULT _setFillForeColor(Shape *shape, const drawing::Color &color);
    HRESULT _getFillBackColor(Shape *shape, QVariant &value);
    HRESULT _setFillBackColor(Shape *shape, const drawing::Color &color);
    HRESULT _getBlipAtom(Shape *shape, QVariant &value);
    /// Makes it a stretched picture fill.
    HRESULT _setBlipAtom(Shape *shape, IKBlipAtom *atom);
    HRESULT _isRotateWithShape(Shape *shape, QVariant &value);
    HRESULT _setRotateWithShape(Shape *shape, const QVariant &value);

    // Styles 1 to 7: horizontal, vertical, diagonal up, diagonal down, from corner, from title, from centre.
    // Variants 1 to 4. Degree from 0 (the colour towards black) to 1 (towards white).
    HRESULT _oneColorGradientFill(Shape *shape, int style, int variant, double degree);
    HRESULT _twoColorGradientFill(Shape *shape, int style, int variant);
    HRESULT _presetGradientFill(Shape *shape, int style, int variant, int preset);
    HRESULT _getGradientAngle(Shape *shape, QVariant &value);
    /// -1 one colour, -2 two colours, else the number of the preset.
    HRESULT _getGradientColorType(Shape *shape, QVariant &value);
    HRESULT _getGradientDegree(Shape *shape, QVariant &value);
    HRESULT _getPresetGradientType(Shape *shape, QVariant &value);

private:
    HRESULT changed(Shape *shape);
    HRESULT setGradient(Shape *shape, int style, int variant, const drawing::GradientStops &stops);
};

/// Outlines. A line that is switched off comes back as it was.
class KLineFormat_Imp {
public:
    using Shape = drawing::AbstractShape;
    using Fill = drawing::Fill;
    using Outline = drawing::Outline;
    virtual ~KLineFormat_Imp() = default;

    Outline _lineSelf(Shape *shape);
    /// Null when the style doesn't say.
    virtual Outline _lineStyle(Shape *shape);
    /// The members of the shape's own line over those of its style.
    Outline _getLine(Shape *shape);
    Outline &_mutableLineSelf(Shape *shape);
    HRESULT _setLine(Shape *shape, const Outline &line);

    Fill _lineFillSelf(Shape *shape);
    Fill _lineFillStyle(Shape *shape);
    Fill _getLineFill(Shape *shape);
    Fill &_mutableLineFillSelf(Shape *shape, drawing::FillType type);
    Fill &_mutableLineGradientFillSelf(Shape *shape) { return _mutableLineFillSelf(shape, drawing::FillGradient); }

#define M(name)                                                                                                        \
    HRESULT _get_##name(Shape *shape, QVariant &value);                                                                \
    HRESULT _put_##name(Shape *shape, const QVariant &value);
    M(Visible)
    M(DashType) ///< the automation's number, 1 to 12
    M(FillType)
    M(StrokeStyle) ///< 0x100 single, 0x200 double, 0x400 thick-thin, 0x500 thin-thick, 0x600 triple
    M(StrokeWidth)
    M(EndingCap)
    M(JoinType)
    M(HeadEndType)
    M(HeadEndLength)
    M(HeadEndWidth)
    M(TailEndType)
    M(TailEndLength)
    M(TailEndWidth)
    M(Transparency) ///< opacity
#undef M
    HRESULT _get_FillForeColor(Shape *shape, QVariant &value);
    HRESULT _put_FillForeColor(Shape *shape, const drawing::Color &color);
    HRESULT _get_FillBackColor(Shape *shape, QVariant &value);
    HRESULT _put_FillBackColor(Shape *shape, const drawing::Color &color);
    HRESULT _get_Pattern(Shape *shape, QVariant &value);
    HRESULT _set_Pattern(Shape *shape, const QVariant &value);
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
    M(RelativeReSize)
#undef M
    static HRESULT _put_ShapeType(Shape *shape, const QVariant &type);
    static HRESULT _GetVmlFlag(Shape *shape, QVariant &value);

    // What the shape's form allows.
    static bool _isGeoFillOK(Shape *shape);
    static bool _isGeoFillShadeShapeOK(Shape *shape);
    static bool _isGeoShadowOK(Shape *shape);
    static bool _isGeo3DOK(Shape *shape);
    static bool _isGeoGtextOK(Shape *shape);
};

class Imp_Helper {
public:
    /// The first shape, borrowed; null for an empty range.
    static drawing::AbstractShape *GetFirstShape(IKShapeRange *range);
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

bool _IsPictureOrOleobject(drawing::AbstractShape *shape);

// Between the automation's numbers and those of the model.
int _DgDash2ZavDash(drawing::LineDashType dash, drawing::LineCap cap);
drawing::LineDashType _ZavDash2DgDash(int dash);
int _DgCompound2ZavLineStyle(drawing::CompoundLine line);
drawing::CompoundLine _ZavLineStyle2DgCompound(int style);
