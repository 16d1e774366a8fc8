#pragma once
#include "vyn/view/controls/document_control.h"

class VynOutlineTextFrame;
class VynOutlineTextFrameControl;
class VynOutlineVisual;

/// The root of an outline pane. It owns the text, beside which there are only the signs of the slides.
class VynOutlineDocumentControl : public VynAbstractDocumentControl {
public:
    VynOutlineDocumentControl(IPaneHost *pane, VynDocumentLayer *document, AbstractContext *context);
    ~VynOutlineDocumentControl() override;
    /// Once the document knows this control.
    void makeText();

    VynOutlineTextFrame *textFrame() const { return m_frame; }
    VynOutlineVisual *textVisual() const { return m_text; }
    VynOutlineTextFrameControl *textControl() const { return m_textControl; }

    AbstractLayerControl *getActiveSubLayerCtrl() override;
    QList<AbstractLayerControl *> getSubLayerControls() override;
    AbstractLayerControl *layerHitTest(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point) override;
    VynSlideControl *getActiveSlideControl() override { return nullptr; }

private:
    VynOutlineTextFrame *m_frame = nullptr;
    VynOutlineVisual *m_text = nullptr; ///< the frame's, as its control
    VynOutlineTextFrameControl *m_textControl = nullptr;
};
