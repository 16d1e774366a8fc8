#pragma once
#include "core/drawing/shape_visual.h"

/// Stands between a pane and the slides of one kind. Shows nothing itself.
class SlideContainerVisual : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;

    bool visible() const override { return false; }
    bool isNeedHitTest(const QPointF &) const override { return false; }
    HRESULT paint(zpt::PainterExt *, const KDrawingEnvParam &) override { return S_OK; }
    ZavHitTest hitTest(double x, double y) override;
    ZavHitTest dragHitTest(double x, double y) override;
    /// Forgets what changed on slides that nobody sees.
    QRectF calcDirtyRegion() override;
    // A new slide is no part of what the pane shows: making its visual would lay it out.
    void afterChildModelInserted(AbstractModel *, int) override { }
    void afterRemoveChildModel(AbstractModel *, int) override { }
};

/// The shapes of one slide.
class VynShapeTreeVisual : public drawing::ShapeTreeVisual {
public:
    using ShapeTreeVisual::ShapeTreeVisual;

    QRectF rect() const override;
    QRectF geometry() const override { return rect(); }
    /// What slides have from their master is the same on all of them.
    zpt::PartInfo documentPart() const override;
    /// The slide beside its shapes.
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    /// Panes that show many slides never look for shapes.
    bool isNeedHitTest(const QPointF &point) const override;
};
