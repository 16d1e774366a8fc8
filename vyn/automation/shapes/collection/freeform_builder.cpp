#include "vyn/automation/shapes/collection/freeform_builder.h"

#include "core/api/enums.h"

#include <cmath>

using namespace oldapi;

void KAPIFreeFormBuilder::init(KVynShapes *shapes, const QPointF &start)
{
    m_shapes = shapes;
    m_path.moveTo(start);
    _Create(shapes->GetApplication(), shapes);
}

HRESULT KAPIFreeFormBuilder::AddNodes(ZavSegmentType segmentType, ZavEditingType editingType, float x1, float y1,
    float x2, float y2, float x3, float y3)
{
    const bool isCurve = segmentType == zavSegmentCurve, hasControls = isCurve && editingType == zavEditingCorner;
    const float values[] = { x1, y1, x2, y2, x3, y3 };
    if (!std::all_of(std::begin(values), std::end(values), [](float value) { return std::isfinite(value); }))
        return E_INVALIDARG;
    if (hasControls) {
        m_path.cubicTo(x1, y1, x2, y2, x3, y3);
    } else if (!isCurve) {
        m_path.lineTo(x1, y1);
    } else {
        // On from where the last piece was going.
        const QPointF from = m_path.currentPosition(), to(x1, y1);
        const int last = m_path.elementCount() - 1;
        const QPointF before = last > 0 ? QPointF(m_path.elementAt(last - 1)) : from;
        m_path.cubicTo(from + (from - before) / 3, to - (to - from) / 3, to);
    }
    return S_OK;
}

HRESULT KAPIFreeFormBuilder::_ConvertToShape(ZavShape **result)
{
    vynoldapi::Shape *shape = nullptr;
    const HRESULT hr = result ? m_shapes->addOutline("ConvertToShape", m_path, &shape) : E_INVALIDARG;
    if (result)
        *result = shape;
    return hr;
}
