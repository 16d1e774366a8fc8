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
    void init(KVynShapes *shapes, const QPointF &start, oldapi::ZavEditingType editing);
    MEMBERS_OF_ZavFreeformBuilder

private:
    struct Node {
        QPointF at;
        oldapi::ZavSegmentType segment;
    };
    QPainterPath buildFreeformPainterPath();

    KVynShapes *m_shapes = nullptr; ///< the parent, which this keeps alive
    QVector<Node> m_nodes;
    oldapi::ZavEditingType m_editing {};
};
