/*
 * Gathers the nodes of a freeform outline one after the other and joins them into a single painter
 * path once the script asks for the shape. init sets the first node, AddNodes appends more, and
 * _ConvertToShape builds the path and hands it to addOutline of the parent collection. Nothing
 * reaches the page before that last call.
 */
#include "vyn/automation/shapes/collection/freeform_builder.h"

#include "core/api/enums.h"
#include "core/base/answer.h"
#include "core/paint/painter_ext.h"

#include <cmath>

using namespace oldapi;

void KAPIFreeFormBuilder::init(KVynShapes *shapes, const QPointF &start, ZavEditingType editing)
{
    m_editing = editing;
    m_shapes = shapes;
    m_nodes = { { start, zavSegmentLine } };
    _Create(shapes->GetApplication(), shapes);
}

HRESULT KAPIFreeFormBuilder::get_EditingType(ZavEditingType *result)
{
    return answer(result, m_editing);
}

HRESULT KAPIFreeFormBuilder::get_X(float *result)
{
    return answer(result, m_nodes.first().at.x());
}

HRESULT KAPIFreeFormBuilder::get_Y(float *result)
{
    return answer(result, m_nodes.first().at.y());
}

HRESULT KAPIFreeFormBuilder::AddNodes(ZavSegmentType segmentType, ZavEditingType editingType, float x1, float y1,
    float x2, float y2, float x3, float y3)
{
    const float values[] = { x1, y1, x2, y2, x3, y3 };
    // All six numbers must be finite, even when the editing type isn't zavEditingCorner and just
    // x1 and y1 become a node.
    if (!std::all_of(std::begin(values), std::end(values), [](float value) { return std::isfinite(value); }))
        return E_INVALIDARG;
    m_nodes.append({ { x1, y1 }, segmentType });
    if (editingType == zavEditingCorner)
        m_nodes << Node { { x2, y2 }, segmentType } << Node { { x3, y3 }, segmentType };
    return S_OK;
}

QPainterPath KAPIFreeFormBuilder::buildFreeformPainterPath()
{
    // Repeated nodes at the end are dropped from m_nodes itself. If a single node is left, the
    // path has only its start and addOutline refuses it.
    while (m_nodes.size() > 1 && m_nodes.last().at == m_nodes[m_nodes.size() - 2].at)
        m_nodes.removeLast();
    QVector<QPointF> points;
    for (const Node &node : qAsConst(m_nodes))
        points.append(node.at);
    // Piece i has its control points at 3i - 2 and 3i - 1: the last of 4 pieces uses curve[10] and
    // curve[11].
    QVector<QPointF> curve = zpt::convert2Beziers(points);
    const int last = points.size() - 1;
    if (last > 1 && points.first() == points.last()) {
        // Both ends of a closed curve go on into each other.
        const QPointF slope = (points[1] - points[last - 1]) / 5;
        curve[1] = points.first() + slope;
        curve[3 * last - 1] = points.first() - slope;
    }
    QPainterPath path(points.first());
    for (int i = 1; i <= last; ++i) {
        if (m_nodes[i].segment == zavSegmentLine)
            path.lineTo(points[i]);
        else
            path.cubicTo(curve[3 * i - 2], curve[3 * i - 1], points[i]);
    }
    return path;
}

HRESULT KAPIFreeFormBuilder::_ConvertToShape(ZavShape **result)
{
    vynoldapi::Shape *shape = nullptr;
    const HRESULT hr = result ? m_shapes->addOutline("ConvertToShape", buildFreeformPainterPath(), &shape) : E_INVALIDARG;
    if (result)
        *result = shape;
    return hr;
}
