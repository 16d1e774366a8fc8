#include "core/drawing/format_imp.h"

#include "core/drawing/blip.h"
#include "core/drawing/gradients.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

#include <cmath>

using namespace drawing;

namespace {

constexpr int Yes = -1, No = 0;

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
    if (own.type() == FillGroup && !own.isNull())
        return shape->isChildShape() ? _getFill(shape->parentGroup()) : Fill::No;
    return own.isNull() ? _fillStyle(shape) : own;
}

Fill &KFillFormat_Imp::_mutableFill(Shape *shape, FillType type)
{
    const Fill own = _fillSelf(shape);
    if (own.isNull() || own.type() != type)
        shape->setFill(converted(_getFill(shape), type));
    return shape->mutableFill();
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
    value = QVariant::fromValue(backColor(_getFill(shape)));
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

HRESULT KFillFormat_Imp::_setFill(Shape *shape, const Fill &fill)
{
    fill.isNull() ? shape->removeFill() : shape->setFill(fill);
    return changed(shape);
}

HRESULT KFillFormat_Imp::setGradient(Shape *shape, int style, int variant, const GradientStops &colors)
{
    const Fill fill = readyGradient(style, variant, colors);
    return fill.isNull() ? E_INVALIDARG : _setFill(shape, fill);
}

HRESULT KFillFormat_Imp::_oneColorGradientFill(Shape *shape, int style, int variant, double degree)
{
    return setGradient(shape, style, variant, oneColorStops(_getFill(shape), degree));
}

HRESULT KFillFormat_Imp::_twoColorGradientFill(Shape *shape, int style, int variant)
{
    return setGradient(shape, style, variant, twoColorStops(_getFill(shape)));
}

HRESULT KFillFormat_Imp::_presetGradientFill(Shape *shape, int style, int variant, int preset)
{
    const GradientStops stops = presetStops(preset);
    return stops.isEmpty() ? E_INVALIDARG : setGradient(shape, style, variant, stops);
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
    const Fill fill = _getFill(shape);
    constexpr int OneColor = -1, TwoColors = -2;
    double degree = 0;
    const int preset = presetOfStops(fill.stops());
    value = preset >= 0 ? preset : degreeOfStops(fill.stops(), &degree) ? OneColor : TwoColors;
    return fill.type() == FillGradient ? S_OK : E_FAIL;
}

/// Only gradients between a colour and its own shade or tint have one.
HRESULT KFillFormat_Imp::_getGradientDegree(Shape *shape, QVariant &value)
{
    double degree = 0;
    if (!degreeOfStops(_getFill(shape).stops(), &degree))
        return E_FAIL;
    value = degree;
    return S_OK;
}

HRESULT KFillFormat_Imp::_getPresetGradientType(Shape *shape, QVariant &value)
{
    const int preset = presetOfStops(_getFill(shape).stops());
    if (preset < 0)
        return E_FAIL;
    value = preset;
    return S_OK;
}
