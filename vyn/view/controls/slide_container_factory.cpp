/*
 * Ties a list of slides to its visual and to one control per slide layer. The factory holds no
 * state and is one static object, so whatever differs between panes comes in through the model,
 * the layer and the context.
 */
#include "vyn/view/controls/slide_container_factory.h"

#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/visuals/container_visuals.h"

AbstractVisualFactory *SlideContainerControl::getVisualFactory()
{
    static SlideContainerFactory factory;
    return &factory;
}

AbstractVisual *SlideContainerFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    return model->getModelType() == ModelType::SlideContainer ? new SlideContainerVisual(context) : nullptr;
}

AbstractLayerControl *SlideContainerFactory::createLayerControl(AbstractLayer *layer, AbstractContext *context)
{
    // Any other kind of layer gets null here, so callers must reckon with having no control.
    auto *slide = dynamic_cast<SlideLayer *>(layer);
    if (!slide)
        return nullptr;
    auto *control = new VynSlideControl(slide, context);
    // Pictures of slides come by the hundred, and nobody acts in them.
    if (VynSlideControl::isEditedIn(context->getLayoutType()))
        control->initWhenUsed();
    return control;
}
