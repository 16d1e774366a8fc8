/*
 * Gives an outline pane one long text in place of slide controls: makeText() builds the frame with
 * its control and visual, and from then on that control is the only one below the root.
 */
#include "vyn/view/controls/outline_document_control.h"

#include "vyn/model/document/document_layer.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"

VynOutlineDocumentControl::VynOutlineDocumentControl(
    IPaneHost *pane, VynDocumentLayer *document, AbstractContext *context)
    : VynAbstractDocumentControl(pane, document, context)
{
}

VynOutlineDocumentControl::~VynOutlineDocumentControl()
{
    // Its visual and control use the pane's context, which goes with the base.
    if (m_frame)
        m_frame->decRef();
}

void VynOutlineDocumentControl::makeText()
{
    // The reference from create() is given back in the destructor, so this may run only once. The
    // control's own setup comes last, when the frame already has both control and visual for this
    // context.
    m_frame = VynOutlineTextFrame::create(document()->getPresentation());
    m_textControl = new VynOutlineTextFrameControl(m_frame, this);
    m_frame->addControl(getContext(), m_textControl);
    m_text = new VynOutlineVisual(getContext());
    m_frame->addVisual(getContext(), m_text);
    m_textControl->initUilControl();
}

AbstractLayerControl *VynOutlineDocumentControl::getActiveSubLayerCtrl()
{
    return m_textControl;
}

QList<AbstractLayerControl *> VynOutlineDocumentControl::getSubLayerControls()
{
    return { m_textControl };
}

AbstractLayerControl *VynOutlineDocumentControl::layerHitTest(ZAV_MouseEvent, ZAV_ShiftState, const QPointF &point)
{
    // The margin beside the text is the pane's own.
    return m_text && point.x() >= m_text->geometry().left() ? static_cast<AbstractLayerControl *>(m_textControl) : this;
}
