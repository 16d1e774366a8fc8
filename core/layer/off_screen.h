#pragma once
// Control and visual of a document that is painted without a view, for pictures of slides.
#include "core/layer/layer_control.h"
#include "core/layer/visual.h"

/// Has no pane: every service is null, every question answered with no.
class ImgGeneratorControl : public AbstractLayerControl {
public:
    ImgGeneratorControl(AbstractLayer *layer, AbstractContext *context)
        : AbstractLayerControl(layer, context)
    {
    }
    ~ImgGeneratorControl() override;

    IKApplication *getApplication() override { return nullptr; }
    IKDocument *getDocument() override { return nullptr; }
    QTransform getLayerTransform() override { return {}; }
    bool canEdit() override { return false; }
};

class ImgGeneratorDocumentVisual : public AbstractVisual {
public:
    using AbstractVisual::AbstractVisual;

    HRESULT paint(zpt::PainterExt *, const KDrawingEnvParam &) override { return S_OK; }
    ZavHitTest hitTest(double, double) override { return {}; }
    void reportSubDirty(AbstractVisual *) override { }
};
