#pragma once
#include "core/api/shapes.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/format_faces.h"

#include <QPainterPath>

/// The points of a shape's outline, with the control points of its curves, counted from 1. Places are points on the page
/// as if the shape weren't turned.
class KVynShapeNodes : public KCoreObject<oldapi::ZavShapeNodes>, public IZavShapeNodesEx {
    Z_MAP_BEGIN(KVynShapeNodes)
    Z_ITEM(oldapi::ZavShapeNodes)
    Z_ITEM(IZavShapeNodesEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::AbstractShape *shape);
    uint32_t GetCount() override;
    /// They are no objects.
    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    MEMBERS_OF_ZavShapeNodes

    HRESULT GetNodeCount(int32_t *count) override;
    HRESULT GetNodes(QPoint *points, uint8_t *types, uint8_t *flags, int32_t capacity) override;
    HRESULT ClosePath() override;
    HRESULT OpenPathAt(const QPointF &offset, int32_t node) override;
    HRESULT IsPathClosed(int32_t *closed) override;

    /// All of the outline as curves, as AddCurve takes them; empty when there is more than one.
    QVector<QPointF> curve() const;

private:
    struct Segment {
        bool isCurve = false;
        QPointF control1, control2, end;
    };
    struct Outline {
        QPointF start;
        QVector<Segment> segments;
        bool isClosed = false;

        int count() const;
        /// Null when there is no such point. segment: which one it belongs to, -1 for the start.
        QPointF *point(int index, int *segment = nullptr);
        QPainterPath path() const;
    };
    /// The first one. S_FALSE when there are more, such as folds and the sides of cubes: then no point can be changed.
    HRESULT read(Outline *outline) const;
    drawing::VertexInfo vertices() const;
    /// change: HRESULT (Outline &)
    template <class Change>
    HRESULT change(const char *method, Change &&change);

    ObjectRef<drawing::AbstractShape> m_shape;
};

HRESULT createShapeNodes(IKCoreObject *parent, drawing::AbstractShape *shape, oldapi::ZavShapeNodes **out);
/// See KVynShapeNodes::curve().
QVector<QPointF> curveOf(drawing::AbstractShape *shape);
