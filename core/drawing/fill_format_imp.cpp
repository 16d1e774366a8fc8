#include "core/drawing/format_imp.h"

#include "core/drawing/blip.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace drawing;

namespace {

constexpr int Yes = -1, No = 0;

/// Colours of the ready-made gradients, in the order of their numbers.
struct PresetStop {
    double pos;
    unsigned rgb;
};
constexpr std::array<std::array<PresetStop, 5>, 30> kPresets { {
    { { { 0, 0x0F1B3D }, { 0.4, 0x3B2A63 }, { 0.7, 0x8C3B5A }, { 0.9, 0xE36A45 }, { 1, 0xF7B267 } } }, // early sunset
    { { { 0, 0x1B1033 }, { 0.3, 0x6A1E55 }, { 0.6, 0xC8413B }, { 0.85, 0xF28C38 }, { 1, 0xFFD166 } } }, // late sunset
    { { { 0, 0x000428 }, { 0.4, 0x0B1B4F }, { 0.8, 0x22346F }, { 0.95, 0x4B5D96 }, { 1, 0x7A8BC0 } } }, // nightfall
    { { { 0, 0x4AA3DF }, { 0.35, 0x9AD0F0 }, { 0.65, 0xE9F3F8 }, { 0.8, 0xFBE7C2 }, { 1, 0xF6C177 } } }, // daybreak
    { { { 0, 0x3A7BD5 }, { 0.45, 0xA9CDF2 }, { 0.55, 0xF1E3C6 }, { 0.75, 0xC49A6C }, { 1, 0x8A5A33 } } }, // horizon
    { { { 0, 0xD6B27C }, { 0.3, 0xE8CFA0 }, { 0.5, 0xF6EAD2 }, { 0.7, 0xE8CFA0 }, { 1, 0xC79A5B } } }, // desert
    { { { 0, 0x02607A }, { 0.3, 0x0895A8 }, { 0.5, 0x6FD1D8 }, { 0.7, 0x0895A8 }, { 1, 0x02455C } } }, // ocean
    { { { 0, 0xCFE8FF }, { 0.4, 0x9CC9F2 }, { 0.6, 0xDDEFFF }, { 0.8, 0x9CC9F2 }, { 1, 0xCFE8FF } } }, // calm water
    { { { 0, 0xFF4E50 }, { 0.35, 0xFC913A }, { 0.6, 0xF9D423 }, { 0.8, 0xFC913A }, { 1, 0xE1306C } } }, // fire
    { { { 0, 0xE6DCEB }, { 0.3, 0xCBB8DB }, { 0.5, 0xF0EAF5 }, { 0.7, 0xB6CCE6 }, { 1, 0xDCE8F4 } } }, // fog
    { { { 0, 0x1D4D2B }, { 0.35, 0x3E7C3A }, { 0.6, 0x8DB255 }, { 0.8, 0x3E7C3A }, { 1, 0x163A21 } } }, // moss
    { { { 0, 0x2F7FC1 }, { 0.3, 0x68A9DC }, { 0.5, 0xB7DAF3 }, { 0.7, 0x68A9DC }, { 1, 0x1D5F97 } } }, // peacock
    { { { 0, 0xF4EBD0 }, { 0.3, 0xE6D3A3 }, { 0.6, 0xF9F3E2 }, { 0.8, 0xE6D3A3 }, { 1, 0xF4EBD0 } } }, // wheat
    { { { 0, 0xF5EFE0 }, { 0.3, 0xEADFC4 }, { 0.5, 0xFBF8F0 }, { 0.7, 0xEADFC4 }, { 1, 0xD9C9A3 } } }, // parchment
    { { { 0, 0x4E1A12 }, { 0.35, 0x7C3A22 }, { 0.5, 0xA6633E }, { 0.7, 0x7C3A22 }, { 1, 0x3A120C } } }, // mahogany
    { { { 0, 0xFF3B30 }, { 0.25, 0xFFCC00 }, { 0.5, 0x34C759 }, { 0.75, 0x007AFF }, { 1, 0xAF52DE } } }, // rainbow
    { { { 0, 0xAF52DE }, { 0.25, 0x007AFF }, { 0.5, 0x34C759 }, { 0.75, 0xFFCC00 }, { 1, 0xFF3B30 } } }, // rainbow, back
    { { { 0, 0xE0B13A }, { 0.3, 0xF7DF8B }, { 0.5, 0xFFF6CF }, { 0.7, 0xF7DF8B }, { 1, 0xB9861B } } }, // gold
    { { { 0, 0xB98320 }, { 0.2, 0xF1D27A }, { 0.45, 0x9A6A12 }, { 0.7, 0xF6E3A1 }, { 1, 0x8A5C0C } } }, // gold, polished
    { { { 0, 0xB87333 }, { 0.25, 0xE8B88A }, { 0.5, 0x8C4F1D }, { 0.75, 0xE8B88A }, { 1, 0xA05A2C } } }, // brass
    { { { 0, 0xD9DDE2 }, { 0.25, 0x8E97A3 }, { 0.5, 0xF4F6F8 }, { 0.75, 0x8E97A3 }, { 1, 0xC5CBD3 } } }, // chrome
    { { { 0, 0x4C5A6B }, { 0.25, 0xC9D3DF }, { 0.5, 0x2F3A47 }, { 0.75, 0xAFC0D3 }, { 1, 0x5F7186 } } }, // chrome, dark
    { { { 0, 0xFFFFFF }, { 0.3, 0xDFE5EB }, { 0.5, 0xB9C4CF }, { 0.7, 0xDFE5EB }, { 1, 0xFFFFFF } } }, // silver
    { { { 0, 0x1E3C72 }, { 0.3, 0x2A5298 }, { 0.5, 0x7FA6E0 }, { 0.7, 0x2A5298 }, { 1, 0x16305F } } }, // sapphire
    { { { 0, 0x0B5D3B }, { 0.3, 0x17905F }, { 0.5, 0x74D3A5 }, { 0.7, 0x17905F }, { 1, 0x07452B } } }, // emerald
    { { { 0, 0x6B0F1A }, { 0.3, 0xA4161A }, { 0.5, 0xE5576B }, { 0.7, 0xA4161A }, { 1, 0x4D0A12 } } }, // ruby
    { { { 0, 0x3C1361 }, { 0.3, 0x663A82 }, { 0.5, 0xB491C8 }, { 0.7, 0x663A82 }, { 1, 0x2A0B47 } } }, // amethyst
    { { { 0, 0xF8F9FA }, { 0.3, 0xDEE2E6 }, { 0.5, 0xADB5BD }, { 0.7, 0x6C757D }, { 1, 0x343A40 } } }, // graphite
    { { { 0, 0xFFE5EC }, { 0.3, 0xFFC2D1 }, { 0.5, 0xFFB3C6 }, { 0.7, 0xFF8FAB }, { 1, 0xFB6F92 } } }, // blossom
    { { { 0, 0xD8F3DC }, { 0.3, 0xB7E4C7 }, { 0.5, 0x95D5B2 }, { 0.7, 0x74C69D }, { 1, 0x52B788 } } }, // spring
} };

GradientStops presetStops(int preset)
{
    GradientStops stops;
    for (const PresetStop &stop : kPresets[size_t(preset)])
        stops.append({ Color::fromRgb(stop.rgb), stop.pos });
    return stops;
}

Color foreColor(const Fill &fill)
{
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().first().color : fill.color();
}

/// A new kind of fill goes on with the colour that was there.
void convert(Fill &fill, FillType type)
{
    const Color color = foreColor(fill);
    fill.setType(type);
    if (color.isEmpty())
        return;
    if ((type == FillSolid || type == FillPattern) && !fill.hasColor())
        fill.setColor(color);
    if (type == FillPattern && !fill.hasBackgroundColor())
        fill.setBackgroundColor(Color(Color::Background1));
    if (type == FillGradient && !fill.hasStops()) {
        Color light = color;
        light.addTransform(Color::Tint, 0.25);
        fill.setStops({ { color, 0 }, { light, 1 } });
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(90 * Angle::PerDegree);
    }
}

/// One colour towards black (degree 0) or white (degree 1).
Color shaded(Color color, double degree)
{
    if (degree < 0.5)
        color.addTransform(Color::Shade, degree * 2);
    else if (degree > 0.5)
        color.addTransform(Color::Tint, 2 - degree * 2);
    return color;
}

}

Fill KFillFormat_Imp::_fillSelf(Shape *shape)
{
    return shape ? shape->fill() : Fill();
}

Fill KFillFormat_Imp::_fillStyle(Shape *shape)
{
    const auto index = shape ? shape->style().fillIndex() : std::nullopt;
    if (!index)
        return {};
    IThemeAgent *theme = shape->themeAgent();
    if (!*index || !theme)
        return Fill::No;
    Fill fill = theme->fillAt(int(*index));
    Imp_Helper::_replaceFillPhColor(fill, shape->style().fillRefColor());
    return fill;
}

Fill KFillFormat_Imp::_getFill(Shape *shape)
{
    const Fill own = _fillSelf(shape);
    return own.isNull() ? _fillStyle(shape) : own;
}

Fill &KFillFormat_Imp::_mutableFill(Shape *shape, FillType type)
{
    const Fill seen = _getFill(shape);
    Fill &fill = shape->mutableFill(seen);
    if (fill.isNull() || fill.type() != type)
        convert(fill, type);
    return fill;
}

/// Announces the change, and lays the fill of a group over its members.
HRESULT KFillFormat_Imp::changed(Shape *shape)
{
    if (const auto *group = dynamic_cast<const GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i) {
            Shape *member = group->childAt(i);
            if (!member || member->fill().type() == FillGroup)
                continue;
            member->setFill(Fill(FillGroup));
            changed(member);
        }
    }
    shape->notifyModelChanged(ChangeHint::Fill);
    return S_OK;
}

HRESULT KFillFormat_Imp::_getFillType(Shape *shape, QVariant &value)
{
    value = shape->isBackgroundFillUsed() ? int(FillBackground) : int(_getFill(shape).type());
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillType(Shape *shape, const QVariant &value)
{
    const int type = value.toInt();
    if (type < FillNone || type > FillGroup)
        return E_INVALIDARG;
    _mutableFill(shape, FillType(type));
    if (shape->isBackgroundFillUsed())
        shape->setBackgroundFillUsed(type == FillBackground);
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getFillVisible(Shape *shape, QVariant &value)
{
    value = shape->isBackgroundFillUsed() || _getFill(shape).type() != FillNone ? Yes : No;
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillVisible(Shape *shape, const QVariant &value)
{
    if (!value.toInt()) {
        shape->setFill(Fill::No);
        return changed(shape);
    }
    if (_getFill(shape).type() != FillNone)
        return S_OK;
    // The style's fill comes back, or where it has none the theme's first accent.
    const Fill styled = _fillStyle(shape);
    shape->setFill(styled.type() != FillNone ? styled : Fill(Color(Color::Accent1)));
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getFillForeColor(Shape *shape, QVariant &value)
{
    value = QVariant::fromValue(foreColor(_getFill(shape)));
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillForeColor(Shape *shape, const Color &color)
{
    const FillType type = _getFill(shape).type();
    if (type == FillGradient) {
        Fill &fill = _mutableFill(shape, type);
        GradientStops stops = fill.stops();
        if (!stops.isEmpty())
            stops.first().color = color;
        fill.setStops(stops);
    } else {
        _mutableFill(shape, type == FillPattern ? FillPattern : FillSolid).setColor(color);
    }
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getFillBackColor(Shape *shape, QVariant &value)
{
    const Fill fill = _getFill(shape);
    value = QVariant::fromValue(
        fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().last().color : fill.backgroundColor());
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillBackColor(Shape *shape, const Color &color)
{
    const FillType type = _getFill(shape).type();
    if (type != FillGradient && type != FillPattern)
        return S_OK; // a solid fill has no second colour
    Fill &fill = _mutableFill(shape, type);
    if (type == FillPattern) {
        fill.setBackgroundColor(color);
    } else {
        GradientStops stops = fill.stops();
        if (!stops.isEmpty())
            stops.last().color = color;
        fill.setStops(stops);
    }
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getFillTransparecy(Shape *shape, QVariant &value)
{
    value = Imp_Helper::_getTransparency(_getFill(shape));
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillTransparecy(Shape *shape, const QVariant &value)
{
    const FillType type = _getFill(shape).type();
    if (type == FillNone || type == FillBackground || type == FillGroup)
        return S_OK;
    Imp_Helper::_setTransparency(_mutableFill(shape, type), value.toInt());
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getFillTransparecy2(Shape *shape, QVariant &value)
{
    QVariant color;
    _getFillBackColor(shape, color);
    value = int(std::lround(color.value<Color>().opacity() * 100));
    return S_OK;
}

HRESULT KFillFormat_Imp::_setFillTransparecy2(Shape *shape, const QVariant &value)
{
    QVariant old;
    _getFillBackColor(shape, old);
    Color color = old.value<Color>();
    if (color.isEmpty())
        return S_OK;
    color.setOpacity(value.toInt() / 100.0);
    return _setFillBackColor(shape, color);
}

HRESULT KFillFormat_Imp::_getPattern(Shape *shape, QVariant &value)
{
    const Fill fill = _getFill(shape);
    if (fill.type() != FillPattern)
        return E_FAIL;
    value = int(fill.pattern());
    return S_OK;
}

HRESULT KFillFormat_Imp::_setPattern(Shape *shape, const QVariant &value)
{
    _mutableFill(shape, FillPattern).setPattern(PresetPattern(value.toInt()));
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getBlipAtom(Shape *shape, QVariant &value)
{
    IKBlipAtom *atom = _getFill(shape).blip().blipAtom();
    value = qlonglong(reinterpret_cast<intptr_t>(atom));
    return atom ? S_OK : E_FAIL;
}

HRESULT KFillFormat_Imp::_setBlipAtom(Shape *shape, IKBlipAtom *atom)
{
    if (!atom)
        return E_INVALIDARG;
    Fill fill(FillPicture);
    fill.setBlip(Blip(atom));
    fill.setStretched(true);
    fill.setRotateWithShape(true);
    shape->setFill(fill);
    return changed(shape);
}

HRESULT KFillFormat_Imp::_getLockPictAspectRatio(Shape *shape, QVariant &value)
{
    value = _getFill(shape).lockPictAspectRatio() ? Yes : No;
    return S_OK;
}

HRESULT KFillFormat_Imp::_setLockPictAspectRatio(Shape *shape, const QVariant &value)
{
    _mutableBlipFill(shape).setLockPictAspectRatio(value.toInt());
    return changed(shape);
}

HRESULT KFillFormat_Imp::_isRotateWithShape(Shape *shape, QVariant &value)
{
    value = _getFill(shape).rotateWithShape() ? Yes : No;
    return S_OK;
}

HRESULT KFillFormat_Imp::_setRotateWithShape(Shape *shape, const QVariant &value)
{
    const FillType type = _getFill(shape).type();
    if (type != FillPicture && type != FillGradient)
        return S_OK;
    _mutableFill(shape, type).setRotateWithShape(value.toInt());
    return changed(shape);
}

HRESULT KFillFormat_Imp::setGradient(Shape *shape, int style, int variant, const GradientStops &colors)
{
    if (style < 1 || style > 7 || variant < 1 || variant > 4)
        return E_INVALIDARG;
    GradientStops stops = colors;
    // Variants 2 and 4 run the other way, 3 and 4 there and back.
    const bool isBack = variant == 2 || variant == 4, isMirrored = variant > 2;
    const auto reversed = [](GradientStops &list) {
        for (GradientStop &stop : list)
            stop.pos = 1 - stop.pos;
        std::reverse(list.begin(), list.end());
    };
    if (isBack)
        reversed(stops);
    Fill fill(FillGradient);
    fill.setRotateWithShape(true);
    constexpr int LinearStyles = 4;
    if (style <= LinearStyles) {
        if (isMirrored) {
            GradientStops back = stops;
            reversed(back);
            for (GradientStop &stop : stops)
                stop.pos /= 2;
            for (GradientStop &stop : back)
                stop.pos = 0.5 + stop.pos / 2;
            stops += back.mid(1);
        }
        constexpr int degrees[LinearStyles] = { 90, 0, 315, 45 };
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(degrees[style - 1] * Angle::PerDegree);
        fill.setAngleScaled(false);
    } else {
        // From a corner by variant, from the title at the top, or from the centre.
        constexpr double corners[4][2] = { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } };
        const double x = style == 5 ? corners[variant - 1][0] : 0.5;
        const double y = style == 5 ? corners[variant - 1][1] : style == 6 ? 0.25 : 0.5;
        fill.setShadeType(style == 6 ? ShadeCircle : ShadeRect);
        fill.setFocusRectangle({ x, y, 1 - x, 1 - y });
    }
    fill.setStops(stops);
    shape->setFill(fill);
    return changed(shape);
}

HRESULT KFillFormat_Imp::_oneColorGradientFill(Shape *shape, int style, int variant, double degree)
{
    Color color = foreColor(_getFill(shape));
    if (color.isEmpty())
        color = Color(Color::Accent1);
    return setGradient(shape, style, variant, { { color, 0 }, { shaded(color, std::clamp(degree, 0.0, 1.0)), 1 } });
}

HRESULT KFillFormat_Imp::_twoColorGradientFill(Shape *shape, int style, int variant)
{
    QVariant back;
    _getFillBackColor(shape, back);
    Color first = foreColor(_getFill(shape)), second = back.value<Color>();
    if (first.isEmpty())
        first = Color(Color::Accent1);
    if (second.isEmpty())
        second = Color(Color::Background1);
    return setGradient(shape, style, variant, { { first, 0 }, { second, 1 } });
}

HRESULT KFillFormat_Imp::_presetGradientFill(Shape *shape, int style, int variant, int preset)
{
    if (preset < 0 || preset >= int(kPresets.size()))
        return E_INVALIDARG;
    return setGradient(shape, style, variant, presetStops(preset));
}

HRESULT KFillFormat_Imp::_getGradientAngle(Shape *shape, QVariant &value)
{
    const Fill fill = _getFill(shape);
    if (fill.type() != FillGradient || fill.shadeType() != ShadeLinear)
        return E_FAIL;
    value = fill.linearAngle().degree();
    return S_OK;
}

HRESULT KFillFormat_Imp::_getGradientColorType(Shape *shape, QVariant &value)
{
    if (SUCCEEDED(_getPresetGradientType(shape, value)))
        return S_OK;
    QVariant degree;
    constexpr int OneColor = -1, TwoColors = -2;
    value = SUCCEEDED(_getGradientDegree(shape, degree)) ? OneColor : TwoColors;
    return _getFill(shape).type() == FillGradient ? S_OK : E_FAIL;
}

/// Only gradients between a colour and its own shade or tint have one.
HRESULT KFillFormat_Imp::_getGradientDegree(Shape *shape, QVariant &value)
{
    const GradientStops stops = _getFill(shape).stops();
    if (stops.size() < 2)
        return E_FAIL;
    for (const GradientStop &one : stops) {
        for (const GradientStop &other : stops) {
            const int last = one.color.transformCount() - 1;
            if (last != other.color.transformCount())
                continue;
            Color plain = one.color;
            Color::TransformOperation operation {};
            double amount = 0;
            plain.getTransform(last, operation, amount);
            if (operation != Color::Shade && operation != Color::Tint)
                continue;
            plain.removeTransform(operation);
            if (plain != other.color)
                continue;
            value = operation == Color::Shade ? amount / 2 : 1 - amount / 2;
            return S_OK;
        }
    }
    return E_FAIL;
}

HRESULT KFillFormat_Imp::_getPresetGradientType(Shape *shape, QVariant &value)
{
    const GradientStops stops = _getFill(shape).stops();
    for (int preset = 0; preset < int(kPresets.size()) && !stops.isEmpty(); ++preset) {
        const GradientStops wanted = presetStops(preset);
        const bool isSame = std::all_of(wanted.begin(), wanted.end(), [&](const GradientStop &stop) {
            return std::any_of(
                stops.begin(), stops.end(), [&](const GradientStop &own) { return own.color == stop.color; });
        });
        if (isSame) {
            value = preset;
            return S_OK;
        }
    }
    return E_FAIL;
}
