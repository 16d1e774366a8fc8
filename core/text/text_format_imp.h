/*
 * Declares groups of static functions through which callers get and set parts of a text's look;
 * the classes hold no state. Character looks are reached through an IKTextFont, 3-D looks through
 * the property object of a text frame. The functions declared by macro share one signature for
 * getters and one for setters, with the value in a QVariant and success in the HRESULT. Those that
 * return an object, pointer or reference cannot report an error, so a default or null stands for
 * what is missing, where that is handled at all.
 */
#pragma once
// Accessors of text formats with the same names and values as those of shapes, for functions that take either.
// Fill opacities 0 to 100, those of shadows and glows 0 to 1; lengths of 3-D looks points, angles degrees.
#include "core/base/types.h"

// Forward declarations are enough because the types appear here only in function declarations,
// even where they are returned by value. Code that uses a returned Fill or Outline has to include
// its header itself.
class QVariant;
struct IKBlipAtom;
struct IKTextFont;
struct IKTextFrame;
struct IKTextRange;
namespace drawing {
class AbstractShape;
class AbstractTextFrameProperty;
class Color;
class Fill;
class GlowEffect;
class InnerShadowEffect;
class OuterShadowEffect;
class Outline;
class PresetShadowEffect;
class ReflectionEffect;
class Scene3D;
class Shape3D;
}

// The semicolon is part of the macro, so uses go without one. Both macros are undefined after the
// last class that needs them, which keeps them out of the files that include this one.
#define TX_GET(name) static HRESULT name(IKTextFont *font, QVariant &value);
#define TX_SET(name) static HRESULT name(IKTextFont *font, const QVariant &value);

class Text_FillFormat_Imp {
public:
    static drawing::Fill _txt_fill(IKTextFont *font);
    // Gives a fill to edit, which takes effect only once it is passed to _txt_setFill.
    static drawing::Fill _txt_gradientFill(IKTextFont *font);
    static HRESULT _txt_setFill(IKTextFont *font, const drawing::Fill &fill);
    TX_GET(_txt_getFillType)
    TX_GET(_txt_getFillVisible)
    TX_SET(_txt_setFillVisible)
    TX_GET(_txt_getPattern)
    TX_SET(_txt_setPattern)
    TX_GET(_txt_getTransparency)
    TX_GET(_txt_getBlipAtom)
    TX_SET(_txt_setBlipAtom)
    TX_GET(_txt_getBlipName)
};

class Text_LineFormat_Imp {
public:
    static drawing::Outline _txt_line(IKTextFont *font);
    // Uses the font's GetPropSelf, so it can differ from what _txt_line gives.
    static drawing::Outline _txt_line_self(IKTextFont *font);
    static HRESULT _txt_setLine(IKTextFont *font, const drawing::Outline &line);
    static drawing::Fill _txt_lineGradient(IKTextFont *font);
    static HRESULT _txt_setLineGradient(IKTextFont *font, const drawing::Fill &fill);
    TX_GET(_txt_get_FillType)
    TX_SET(_txt_set_FillType)
    TX_GET(_txt_get_Pattern)
    TX_SET(_txt_set_Pattern)
};

class Text_ShadowFormat_Imp {
public:
    // These three point into the font's effects and are null where there is no such shadow.
    // Setting an effect may replace what they point to, so ask again afterwards.
    static const drawing::OuterShadowEffect *textOuterShadowEffect(IKTextFont *font);
    static const drawing::InnerShadowEffect *textInnerShadowEffect(IKTextFont *font);
    static const drawing::PresetShadowEffect *textPresetShadowEffect(IKTextFont *font);
    static HRESULT setTextOuterShadowEffect(IKTextFont *font, const drawing::OuterShadowEffect &effect);
    static HRESULT setTextInnerShadowEffect(IKTextFont *font, const drawing::InnerShadowEffect &effect);
    static HRESULT setTextPresetShadowEffect(IKTextFont *font, const drawing::PresetShadowEffect &effect);
    TX_GET(_get_TextShadowAngle)
    TX_SET(_put_TextShadowAngle)
    TX_GET(_get_TextShadowDistance)
    TX_SET(_put_TextShadowDistance)
    TX_GET(_get_TextShadowBlurRadius)
    TX_SET(_put_TextShadowBlurRadius)
    TX_GET(_get_TextShadowTransparency)
    TX_SET(_put_TextShadowTransparency)
    TX_GET(_get_TextShadowAlignment)
    TX_SET(_put_TextShadowAlignment)
    TX_GET(_get_TextShadowDefaultSize)
    TX_SET(_put_TextShadowDefaultSize)
};

class Text_GlowFormat_Imp {
public:
    static const drawing::GlowEffect *textGlowEffect(IKTextFont *font);
    // Changes the font right away, unlike textGlowEffect, and needs one that is not null.
    static drawing::GlowEffect &mutableTextGlowEffect(IKTextFont *font);
    static HRESULT setTextGlowEffect(IKTextFont *font, const drawing::GlowEffect &effect);
    static HRESULT _removeTextGlow(IKTextFont *font);
    TX_GET(_get_TextGlowTransparency)
    TX_SET(_put_TextGlowTransparency)
};

class Text_ReflectionFormat_Imp {
public:
    static const drawing::ReflectionEffect *textReflectionEffect(IKTextFont *font);
    static drawing::ReflectionEffect &mutableTextReflectionEffect(IKTextFont *font);
    TX_GET(_get_TextReflectionType)
    TX_SET(_put_TextReflectionType)
};

class Text_ColorFormat_imp {
public:
    // `index` counts gradient stops from 0 and is ignored for other kinds. The kinds are numbered
    // by the enum inside the function.
    static HRESULT setColor(IKTextFont *font, int kind, int index, const drawing::Color &color);
    // Takes only the kinds 8 for the extrusion and 9 for the contour, which setColor refuses.
    static HRESULT setColorByFrm(drawing::AbstractShape *shape, int kind, const drawing::Color &color);
};

#undef TX_GET
#undef TX_SET
#define TX_3D(name)                                                                                                    \
    static HRESULT _txt_get_##name(drawing::AbstractTextFrameProperty *frame, QVariant &value);                        \
    static HRESULT _txt_put_##name(drawing::AbstractTextFrameProperty *frame, const QVariant &value);

class Text_ThreeDFormat_Imp {
public:
    static drawing::Scene3D _txtScene3D(drawing::AbstractTextFrameProperty *frame);
    static drawing::Shape3D _txt3DProperties(drawing::AbstractTextFrameProperty *frame);
    // Leads to the frame's own object, so changes need no _txt_set3DProperties afterwards.
    static drawing::Shape3D &_txtMutable3DProperties(drawing::AbstractTextFrameProperty *frame);
    static HRESULT _txt_setScene3D(drawing::AbstractTextFrameProperty *frame, const drawing::Scene3D &scene);
    static HRESULT _txt_set3DProperties(drawing::AbstractTextFrameProperty *frame, const drawing::Shape3D &shape);
    static HRESULT _txt_has3dProp(drawing::AbstractTextFrameProperty *frame, QVariant &value);
    // The value is not looked at.
    static HRESULT _txt_reset(drawing::AbstractTextFrameProperty *frame, const QVariant &value);
    static HRESULT _txt_removeBevelTop(drawing::AbstractTextFrameProperty *frame, const QVariant &value);
    static HRESULT _txt_removeBevelBottom(drawing::AbstractTextFrameProperty *frame, const QVariant &value);
    // The unused value gives the removing functions the same signature as the setters, so they can
    // be called in the same way.
    static HRESULT _txt_removeScene3D(drawing::AbstractTextFrameProperty *frame, const QVariant &value);
    TX_3D(Depth)
    TX_3D(ContourWidth)
    TX_3D(DistanceFromGround)
    TX_3D(BevelTopType)
    TX_3D(BevelTopInset)
    TX_3D(BevelTopDepth)
    TX_3D(BevelBottomType)
    TX_3D(BevelBottomInset)
    TX_3D(BevelBottomDepth)
    TX_3D(PresetMaterial)
    TX_3D(CameraType)
    TX_3D(FieldOfViewAngle)
    TX_3D(RotationX)
    TX_3D(RotationY)
    TX_3D(RotationZ)
    TX_3D(LightAngle)
    TX_3D(LightRigDir)
    TX_3D(PresetLighting)
};
#undef TX_3D
