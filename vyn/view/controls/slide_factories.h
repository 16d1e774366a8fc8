#pragma once
// Which visual and which control a part of a slide gets in each kind of view.
#include "core/drawing/shape_visual.h"

struct ISlideBase;

/// For slides, masters, layouts and notes pages, and for what lies right on them.
class VynSlideFactory : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override;
};

/// For the shapes of a slide, and for what they contain. One for the process: whoever asks it says first which slide is
/// meant.
class VynShapeTreeFactory : public drawing::ShapeTreeFactory {
public:
    static VynShapeTreeFactory *forSlide(ISlideBase *slide);

    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;

private:
    ISlideBase *m_slide = nullptr;
};
