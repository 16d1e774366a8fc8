/*
 * Ties shapes drawn on a chart to the page that shows the chart. page() goes from the tree to the
 * chart layer above it, to that layer's frame and on to the tree holding the frame. Media lookups
 * and change notices take this way; without a page they stay with the chart's own tree.
 */
#include "vyn/model/shapes/chart_shapes.h"

#include "core/chart/chart_layer.h"
#include "core/drawing/data_mgr.h"

using drawing::ShapeTree;

ShapeTree *VynChartUserShapeTree::page() const
{
    const auto *chart = dynamic_cast<const chart::KCTChartLayer *>(getParent());
    const drawing::AbstractShape *frame = chart ? chart->frame() : nullptr;
    return frame ? frame->shapeTree() : nullptr;
}

IKDrawingDataMgr *VynChartUserShapeTree::drawingDataMgr() const
{
    const ShapeTree *page = this->page();
    return page ? page->drawingDataMgr() : VynShapeTree::drawingDataMgr();
}

drawing::AbstractShape *VynChartUserShapeTree::_createIndividualShape(int, int index)
{
    return place(new VynCTUserShape, index);
}

void VynChartUserShapeTree::fireDrawingChange(drawing::AbstractShape *shape)
{
    VynShapeTree::fireDrawingChange(shape);
    // The page's tree gets null, as the shape isn't one of its own.
    if (ShapeTree *page = this->page())
        page->fireDrawingChange(nullptr);
}

AbstractModel *VynCTUserShape::createTextFrame()
{
    constexpr int Inset = 45720;
    auto *frame = new VynCTUserShapeTextFrame;
    frame->setTextInset({ Inset, Inset, Inset, Inset });
    frame->setAutoFit(drawing::TextAutoFit::ShrinkText);
    frame->setTextWrap(drawing::TextWrapEnum::None);
    return frame;
}
