#pragma once
#include "core/api/shapes.h"
#include "core/base/core_object.h"
#include "vyn/automation/shapes/collection/shapes.h"

#include <QPainterPath>

/// Gathers the points of an outline and makes a shape of them.
class KAPIFreeFormBuilder : public KCoreObject<oldapi::ZavFreeformBuilder> {
    Z_MAP_BEGIN(KAPIFreeFormBuilder)
    Z_ITEM(oldapi::ZavFreeformBuilder)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVynShapes *shapes, const QPointF &start);
    /// Corners give three points at once; curves run smoothly through all their points.
    HRESULT AddNodes(oldapi::ZavSegmentType segmentType, oldapi::ZavEditingType editingType, float x1, float y1, float x2,
        float y2, float x3, float y3) override;
    HRESULT _ConvertToShape(oldapi::ZavShape **result) override;

private:
    struct Node {
        QPointF at;
        oldapi::ZavSegmentType segment;
    };
    QPainterPath buildFreeformPainterPath();

    KVynShapes *m_shapes = nullptr; ///< the parent, which this keeps alive
    QVector<Node> m_nodes;
};
