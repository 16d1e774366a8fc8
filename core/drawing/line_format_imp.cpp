#include "core/drawing/format_imp.h"

#include "core/drawing/shape_prop_table.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

#include <cmath>

using namespace drawing;

namespace {

constexpr int Yes = -1, No = 0;

HRESULT changed(AbstractShape *shape)
{
    shape->notifyModelChanged(ChangeHint::Outline);
    return S_OK;
}

/// The automation's dash numbers. The second row of a dash type differs by its caps: round and square dots.
constexpr struct {
    int zav;
    LineDashType dash;
    int cap; ///< -1 = any
} kDashes[] = {
    { 1, DashSolid, -1 },
    { 2, DashDot, CapSquare },
    { 3, DashDot, CapRound },
    { 4, DashDash, -1 },
    { 5, DashDashDot, -1 },
    { 6, DashSysDashDotDot, -1 },
    { 7, DashLgDash, -1 },
    { 8, DashLgDashDot, -1 },
    { 9, DashLgDashDotDot, -1 },
    { 10, DashSysDash, -1 },
    { 11, DashSysDot, -1 },
    { 12, DashSysDashDot, -1 },
};

}

int _DgDash2ZavDash(LineDashType dash, LineCap cap)
{
    for (const auto &d : kDashes) {
        if (d.dash == dash && (d.cap < 0 || d.cap == cap))
            return d.zav;
    }
    return dash == DashDot ? 2 : 1;
}

LineDashType _ZavDash2DgDash(int zav)
{
    for (const auto &d : kDashes) {
        if (d.zav == zav)
            return d.dash;
    }
    return DashSolid;
}

int _DgCompound2ZavLineStyle(CompoundLine line)
{
    constexpr int styles[] = { 1, 2, 4, 3, 5 };
    return line >= CompoundSingle && line <= CompoundTriple ? styles[line] : 1;
}

CompoundLine _ZavLineStyle2DgCompound(int style)
{
    constexpr CompoundLine lines[] = { CompoundSingle, CompoundSingle, CompoundDouble, CompoundThinThick,
        CompoundThickThin, CompoundTriple };
    return style >= 1 && style <= 5 ? lines[style] : CompoundSingle;
}

Outline KLineFormat_Imp::_lineSelf(Shape *shape)
{
    return shape ? shape->outline() : Outline();
}

Outline KLineFormat_Imp::_lineStyle(Shape *shape)
{
    const auto index = shape ? shape->style().lineIndex() : std::nullopt;
    if (!index)
        return {};
    IThemeAgent *theme = shape->themeAgent();
    Outline line = *index && theme ? theme->lineAt(int(*index)) : Outline();
    if (line.isNull()) {
        line.setFill(Fill::No);
    } else if (line.hasFill()) {
        Fill fill = line.fill();
        Imp_Helper::_replaceFillPhColor(fill, shape->style().lineRefColor());
        line.setFill(fill);
    }
    return line;
}

Outline KLineFormat_Imp::_getLine(Shape *shape)
{
    return mergeOutLine(_lineSelf(shape), _lineStyle(shape));
}

Outline &KLineFormat_Imp::_mutableLineSelf(Shape *shape)
{
    return shape->mutableOutline();
}

HRESULT KLineFormat_Imp::_setLine(Shape *shape, const Outline &line)
{
    shape->setOutline(line);
    return changed(shape);
}

Fill KLineFormat_Imp::_lineFillSelf(Shape *shape)
{
    return _lineSelf(shape).fill();
}

Fill KLineFormat_Imp::_lineFillStyle(Shape *shape)
{
    return _lineStyle(shape).fill();
}

Fill KLineFormat_Imp::_getLineFill(Shape *shape)
{
    const Fill own = _lineFillSelf(shape);
    return own.isNull() ? _lineFillStyle(shape) : own;
}

Fill &KLineFormat_Imp::_mutableLineFillSelf(Shape *shape, FillType type)
{
    const Fill seen = _getLineFill(shape);
    Fill &fill = shape->mutableOutline().mutableFill();
    if (fill.isNull())
        fill = seen;
    if (fill.isNull() || fill.type() != type) {
        const Color color = fill.color();
        fill.setType(type);
        if (type == FillSolid && !fill.hasColor())
            fill.setColor(color.isEmpty() ? Color(Color::Text1) : color);
    }
    return fill;
}

HRESULT KLineFormat_Imp::_get_Visible(Shape *shape, QVariant &value)
{
    value = _getLineFill(shape).type() != FillNone;
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_Visible(Shape *shape, const QVariant &value)
{
    const bool isVisible = _getLineFill(shape).type() != FillNone;
    if (isVisible == value.toBool())
        return S_OK;
    if (isVisible) {
        shape->setHiddenOutline(_getLine(shape));
        shape->mutableOutline().setFill(Fill::No);
        return changed(shape);
    }
    if (shape->hasHiddenOutline()) {
        const Outline hidden = shape->hiddenOutline();
        shape->setOutline(hidden);
        shape->setHiddenOutline({});
        return changed(shape);
    }
    const Fill styled = _lineFillStyle(shape);
    shape->mutableOutline().setFill(styled.type() != FillNone ? styled : Fill(Color(Color::Text1)));
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_DashType(Shape *shape, QVariant &value)
{
    const Outline line = _getLine(shape);
    value = _DgDash2ZavDash(line.dashType(), line.endingCap());
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_DashType(Shape *shape, const QVariant &value)
{
    constexpr int SquareDots = 2, RoundDots = 3;
    const int dash = value.toInt();
    if (dash < 1 || dash > 12)
        return E_INVALIDARG;
    Outline &line = shape->mutableOutline();
    line.removeCustomDash();
    line.setDashType(_ZavDash2DgDash(dash));
    if (dash == SquareDots || dash == RoundDots)
        line.setEndingCap(dash == SquareDots ? CapSquare : CapRound);
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_FillType(Shape *shape, QVariant &value)
{
    value = int(_getLineFill(shape).type());
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_FillType(Shape *shape, const QVariant &value)
{
    const int type = value.toInt();
    if (type != FillNone && type != FillSolid && type != FillPattern && type != FillGradient)
        return E_INVALIDARG;
    _mutableLineFillSelf(shape, FillType(type));
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_FillForeColor(Shape *shape, QVariant &value)
{
    const Fill fill = _getLineFill(shape);
    value = QVariant::fromValue(
        fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().first().color : fill.color());
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_FillForeColor(Shape *shape, const Color &color)
{
    const FillType type = _getLineFill(shape).type() == FillPattern ? FillPattern : FillSolid;
    _mutableLineFillSelf(shape, type).setColor(color);
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_FillBackColor(Shape *shape, QVariant &value)
{
    value = QVariant::fromValue(_getLineFill(shape).backgroundColor());
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_FillBackColor(Shape *shape, const Color &color)
{
    if (_getLineFill(shape).type() != FillPattern)
        return S_OK; // no other line has a second colour
    _mutableLineFillSelf(shape, FillPattern).setBackgroundColor(color);
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_StrokeStyle(Shape *shape, QVariant &value)
{
    value = oldCompound(_getLine(shape).compoundLine());
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_StrokeStyle(Shape *shape, const QVariant &value)
{
    shape->mutableOutline().setCompoundLine(CompoundLine(compoundOfOld(value.toInt())));
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_Transparency(Shape *shape, QVariant &value)
{
    value = Imp_Helper::_getTransparency(_getLineFill(shape));
    return S_OK;
}

HRESULT KLineFormat_Imp::_put_Transparency(Shape *shape, const QVariant &value)
{
    const FillType type = _getLineFill(shape).type();
    if (type == FillNone)
        return S_OK;
    Imp_Helper::_setTransparency(_mutableLineFillSelf(shape, type), value.toInt());
    return changed(shape);
}

HRESULT KLineFormat_Imp::_get_Pattern(Shape *shape, QVariant &value)
{
    const Fill fill = _getLineFill(shape);
    if (fill.type() != FillPattern)
        return E_FAIL;
    value = int(fill.pattern());
    return S_OK;
}

HRESULT KLineFormat_Imp::_set_Pattern(Shape *shape, const QVariant &value)
{
    _mutableLineFillSelf(shape, FillPattern).setPattern(PresetPattern(value.toInt()));
    return changed(shape);
}

// Members of the line that are read from what shows and written to the shape's own line.
#define MEMBER(Name, get, set, Type, convert)                                                                          \
    HRESULT KLineFormat_Imp::_get_##Name(Shape *shape, QVariant &value)                                                \
    {                                                                                                                  \
        value = _getLine(shape).get();                                                                                 \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT KLineFormat_Imp::_put_##Name(Shape *shape, const QVariant &value)                                          \
    {                                                                                                                  \
        shape->mutableOutline().set(Type(value.convert()));                                                            \
        return changed(shape);                                                                                         \
    }
MEMBER(StrokeWidth, width, setWidth, double, toDouble)
MEMBER(EndingCap, endingCap, setEndingCap, LineCap, toInt)
MEMBER(JoinType, joinType, setJoinType, LineJoinType, toInt)
MEMBER(HeadEndType, headEndType, setHeadEnd, LineEndType, toInt)
MEMBER(HeadEndLength, headEndLength, setHeadEndLength, LineEndLength, toInt)
MEMBER(HeadEndWidth, headEndWidth, setHeadEndWidth, LineEndWidth, toInt)
MEMBER(TailEndType, tailEndType, setTailEnd, LineEndType, toInt)
MEMBER(TailEndLength, tailEndLength, setTailEndLength, LineEndLength, toInt)
MEMBER(TailEndWidth, tailEndWidth, setTailEndWidth, LineEndWidth, toInt)
#undef MEMBER
