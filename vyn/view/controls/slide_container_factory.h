#pragma once
#include "core/layer/layer_control.h"
#include "core/layer/visual.h"

/// Stands between a pane and the slides of one kind.
class SlideContainerControl : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;
    AbstractVisualFactory *getVisualFactory() override;
};

/// Makes the visual of a list of slides and the controls of the slides in it.
class SlideContainerFactory : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override;
};
