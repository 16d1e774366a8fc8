#pragma once
// Shapes that people draw on a chart, in one pane: selected, moved, formatted and written in as on a slide.
#include "core/drawing/shape_visual.h"
#include "vyn/view/controls/shape_tree_control.h"

class VynChartUserShapeTreeControl final : public VynShapeTreeControl {
public:
    using VynShapeTreeControl::VynShapeTreeControl;
    AbstractVisualFactory *getVisualFactory() override;
};

class VynChartUserShapeTreeFactory final : public drawing::ShapeTreeFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
};

class VynChartUserShapeTreeVisual final : public drawing::ShapeTreeVisual {
public:
    using ShapeTreeVisual::ShapeTreeVisual;
    /// The size that the shapes lie in; a chart that is stretched with its group stretches them.
    QRectF rect() const override;
};
