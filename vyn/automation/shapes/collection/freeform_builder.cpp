#include "vyn/automation/shapes/collection/freeform_builder.h"

#include "core/api/enums.h"
#include "core/paint/painter_ext.h"

#include <cmath>

using namespace oldapi;

void KAPIFreeFormBuilder::init(KVynShapes *shapes, const QPointF &start)
{
    m_shapes = shapes;
    m_nodes = { { start, zavSegmentLine, false, {}, {} } };
    _Create(shapes->GetApplication(), shapes);
}

HRESULT KAPIFreeFormBuilder::AddNodes(ZavSegmentType segmentType, ZavEditingType editingType, float x1, float y1,
    float x2, float y2, float x3, float y3)
{
    const float values[] = { x1, y1, x2, y2, x3, y3 };
    if (!std::all_of(std::begin(values), std::end(values), [](float value) { return std::isfinite(value); }))
        return E_INVALIDARG;
    Node node { { x1, y1 }, segmentType, false, {}, {} };
    if (segmentType == zavSegmentCurve && editingType == zavEditingCorner)
        node = { { x3, y3 }, segmentType, true, { x1, y1 }, { x2, y2 } };
    if (node.at != m_nodes.last().at || node.hasControls)
        m_nodes.append(node);
    return S_OK;
}

QPainterPath KAPIFreeFormBuilder::buildFreeformPainterPath() const
{
    QVector<QPointF> points;
    for (const Node &node : m_nodes)
        points.append(node.at);
    QVector<QPointF> curve = zpt::convert2Beziers(points);
    const int last = points.size() - 1;
    if (last > 1 && points.first() == points.last()) {
        // Both ends of a closed curve go on into each other.
        const QPointF slope = (points[1] - points[last - 1]) / 6;
        curve[1] = points.first() + slope;
        curve[3 * last - 1] = points.first() - slope;
    }
    QPainterPath path(points.first());
    for (int i = 1; i <= last; ++i) {
        const Node &node = m_nodes[i];
        if (node.segment == zavSegmentLine)
            path.lineTo(node.at);
        else if (node.hasControls)
            path.cubicTo(node.control1, node.control2, node.at);
        else
            path.cubicTo(curve[3 * i - 2], curve[3 * i - 1], node.at);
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
