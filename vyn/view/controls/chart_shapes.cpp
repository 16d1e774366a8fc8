/*
 * Connects the shapes drawn on a chart to their control, visual and factory, and registers the
 * maker of the control.
 */
#include "vyn/view/controls/chart_shapes.h"

#include "core/base/units.h"
#include "core/layer/context.h"
#include "vyn/model/shapes/chart_shapes.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/controls/slide_factories.h"
#include "vyn/view/registration.h"

// One factory serves all these controls until the program ends; callers must not delete it.
AbstractVisualFactory *VynChartUserShapeTreeControl::getVisualFactory()
{
    static VynChartUserShapeTreeFactory factory;
    return &factory;
}

AbstractVisual *VynChartUserShapeTreeFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    if (model->getModelType() == ModelType::ChartUserShapeTree)
        return new VynChartUserShapeTreeVisual(context);
    // Whatever lies inside the tree gets its visual from the slide's own factory.
    return VynShapeTreeFactory::forSlide(getSlideBase(model))->createNormalVisual(model, context);
}

QRectF VynChartUserShapeTreeVisual::rect() const
{
    return { QPointF(), static_cast<const VynChartUserShapeTree *>(getModel())->extents() / EmuPerTwip };
}

void registerChartShapes()
{
    drawing::ShapeTreeFactory::setControlMaker(LayerType::ChartUserShapeTree, [](AbstractLayer *layer, AbstractContext *context) {
        auto *control = new VynChartUserShapeTreeControl(static_cast<VynChartUserShapeTree *>(layer), context);
        // Only layouts in which slides are edited get an interaction control, so elsewhere the
        // shapes are just shown.
        if (VynSlideControl::isEditedIn(context->getLayoutType()))
            control->initUilControl();
        return static_cast<AbstractLayerControl *>(control);
    });
}
