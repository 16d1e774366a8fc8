/*
 * Builds the least surroundings in which drawing models get visuals: a root document with a theme,
 * one context and one root control. The control's factory makes layer controls, and these hand out
 * the factory that makes the visuals of shapes, so that a shape tree below the document can be
 * painted straight into an image.
 */
#pragma once
// A document that is shown in one pane, for tests of how drawings look.
#include "core/drawing/document_for_tests.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/scene_for_tests.h"

namespace drawing {

class ShownDocument : public AbstractRootModel {
public:
    ShownDocument()
    {
        struct Data : AbstractGlobalData {
            using AbstractGlobalData::AbstractGlobalData;
            IThemeAgent *getThemeAgent() override { return &theme; }
            TestTheme theme;
        };
        m_globalData = std::make_shared<Data>(this);
        AbstractContext *context = allotContext(allotSelDescriptor(), SlideView);
        pane = new scene::RootControl(this, context);
        // Set before the pane joins the document, so that it is ready when a layer asks for its
        // control.
        pane->factory = &m_controls;
        addVisual(context, new scene::RootVisual(context));
        addControl(context, pane);
    }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }
    AbstractContext *getActiveContext() override { return pane->getContext(); }

    // Paints off screen. The image has 400 by 300 pixels, so what a test examines must lie within
    // them.
    QImage paint(ShapeTree *tree)
    {
        zpt::ImagePainter painter(400, 300);
        painter.setupPageCoordinate();
        tree->getVisual(pane->getContext())->renderSelf(&painter, nullptr);
        painter.end();
        return painter.image();
    }

    scene::RootControl *pane;

private:
    struct TreeControl : DefaultLayerControl {
        using DefaultLayerControl::DefaultLayerControl;
        AbstractVisualFactory *getVisualFactory() override
        {
            static ShapeTreeFactory factory;
            return &factory;
        }
    };
    struct TreeControls : AbstractVisualFactory {
        AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
        {
            return new TreeControl(layer, context);
        }
    };
    TreeControls m_controls;
};

}
