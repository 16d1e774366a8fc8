#include "core/drawing/callout.h"

#include "core/drawing/shape.h"

using namespace drawing;

namespace {

constexpr double EmuPerTwip = 635;
/// Adjust values count in parts of the box's width and height.
constexpr double Whole = 100000;

QRect boxOf(const AbstractShape *shape)
{
    return { (shape->offset() / EmuPerTwip).toPoint(), (shape->extents() / EmuPerTwip).toSize() };
}

}

int _GetCalloutType(IKShape *shape)
{
    const int type = shape ? int(shape->coreShape()->geometryType()) : -1;
    // Four kinds of frame, each with lines of one, two and three pieces.
    return isLineCallout(type) ? (type - ShapeCallout1) % 3 + 2 : 0;
}

HRESULT _ExtractCalloutProps(IKShape *shape, CalloutArgument *out)
{
    out->type = _GetCalloutType(shape);
    return out->type ? S_OK : E_FAIL;
}

HRESULT _ExtractCalloutArgument(IKShape *shape, CalloutArgument *out)
{
    if (FAILED(_ExtractCalloutProps(shape, out)))
        return E_FAIL;
    const AbstractShape *core = shape->coreShape();
    out->rect = boxOf(core);
    const QVector<QPointF> handles
        = core->geometry2D().interpretControlPoints(core->extents(), {}, 1 / EmuPerTwip);
    for (int i = 0; i < 4; ++i)
        out->points[i] = out->rect.topLeft() + handles.value(qMin(i, handles.size() - 1)).toPoint();
    return S_OK;
}

void CalloutArranger::SetArguments(const CalloutArgument &argument)
{
    CalloutResult &result = m_impl.m_result;
    result.rect = argument.rect;
    result.count = qBound(2, argument.type, 4);
    std::copy(argument.points, argument.points + 4, result.points);
}

void CalloutArrangerImplBase::Arrange(const QRect &rect)
{
    const QPoint moved = rect.topLeft() - m_result.rect.topLeft();
    for (int i = 0; i + 1 < m_result.count; ++i)
        m_result.points[i] += moved;
    m_result.rect = rect;
}

void CalloutArrangerImplBase::Arrange(int index, const QPoint &point)
{
    if (index < 0 || index >= m_result.count)
        return;
    m_result.points[index] = point;
    if (m_result.rect.isNull() || index == 0)
        placeBox();
}

void CalloutArrangerImplBase::placeBox()
{
    // The box lies on the far side of the line's start, at half its height.
    const QPoint start = m_result.points[0], tip = m_result.points[m_result.count - 1];
    const QSize size = m_result.rect.size();
    m_result.rect.moveTo(start.x() < tip.x() ? start.x() - size.width() : start.x(), start.y() - size.height() / 2);
}

HRESULT _FillRubberStruct(IKShape *shape, const CalloutResult &result, ZavRubberStruct *out)
{
    if (!_GetCalloutType(shape) || result.rect.isEmpty())
        return E_FAIL;
    out->kind = ZavRubberStruct::Callout;
    out->rect = result.rect;
    for (int i = 0; i < result.count; ++i) {
        const QPointF part = result.points[i] - result.rect.topLeft();
        out->adjustments[2 * i] = { 1, qRound(part.y() / result.rect.height() * Whole) };
        out->adjustments[2 * i + 1] = { 1, qRound(part.x() / result.rect.width() * Whole) };
    }
    return S_OK;
}
