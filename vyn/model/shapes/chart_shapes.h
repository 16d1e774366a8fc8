#pragma once
// Shapes that people draw on a chart.
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/text/text_frame.h"

/// Lies below its chart, in EMU from the chart's corner. Its shapes have ids of their own, which no animation knows.
class VynChartUserShapeTree final : public VynShapeTree {
public:
    int getModelType() const override { return ModelType::ChartUserShapeTree; }
    int getLayerType() const override { return LayerType::ChartUserShapeTree; }
    /// That of the page: a copied chart may have come from elsewhere.
    IKDrawingDataMgr *drawingDataMgr() const override;
    drawing::AbstractShape *_createIndividualShape(int type, int index) override;
    /// The page looks different, too.
    void fireDrawingChange(drawing::AbstractShape *shape) override;

private:
    drawing::ShapeTree *page() const;
};

class VynCTUserShape final : public VynIndividualShape {
public:
    AbstractModel *createTextFrame() override;
};

class VynCTUserShapeTextFrame final : public VynTextFrame {
public:
    /// Animations of the slide don't hear of it.
    AbstractTextStream *ensureTextStream() override { return AbstractTextFrame::ensureTextStream(); }
};
