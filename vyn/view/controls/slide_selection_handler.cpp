/*
 * Handles the pointer for the slide itself, as the selection tool that VynSlideControl installs in
 * edited views. A plain press replaces the selection with the slide, and a double click creates a
 * text box there, selects it and starts text editing. Painting is lent to the tools of the shape
 * tree as long as no sub-layer is active. The layer control is cast to VynSlideControl throughout,
 * so the handler can serve no other kind of control.
 */
#include "vyn/view/controls/slide_selection_handler.h"

#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/layer_control.h"
#include "core/layer/selection.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"

HRESULT KVynSlideSelectionUIL::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    switch (event) {
    case MousePress:
        if (shift & (ShiftKey | CtrlKey)) // a frame follows that adds to what is selected
            return S_OK;
        [[fallthrough]];
    // A right press selects the slide even with Shift or Ctrl held, since the test for those keys
    // covers only the other button.
    case MouseRightPress: selectSlide(); return S_OK;
    case MouseDoubleClick: return m_layerControl->canEdit() ? addTextBox(x, y) : NotHandled;
    default: return NotHandled;
    }
}

HRESULT KVynSlideSelectionUIL::OnPaint(zpt::PainterExt *painter, paintRecord *record)
{
    auto *control = static_cast<VynSlideControl *>(m_layerControl);
    // With an active sub-layer there is nothing to lend, so the tools are painted from here only
    // while there is none.
    VynShapeTreeControl *shapes = control->getActiveSubLayerCtrl() ? nullptr : control->getShapeTreeControl();
    if (!shapes)
        return NotHandled;
    for (IKMsgHandler *tool : shapes->getUilControl()->GetHookFilterUils())
        tool->OnPaint(painter, record);
    // Painting is never claimed as handled, even after the tools have drawn.
    return NotHandled;
}

void KVynSlideSelectionUIL::selectSlide()
{
    SlideLayer *slide = static_cast<VynSlideControl *>(m_layerControl)->slideLayer();
    if (AbstractSelection *selection = m_layerControl->getSelection())
        selection->selectModel(slide, ReplaceSelection);
}

HRESULT KVynSlideSelectionUIL::addTextBox(int x, int y)
{
    auto *control = static_cast<VynSlideControl *>(m_layerControl);
    VynShapeTreeControl *shapes = control->getShapeTreeControl();
    if (!shapes)
        return E_FAIL;
    drawing::AbstractShape *box = nullptr;
    {
        // The guard lives only in this block, so the change is closed before the box is selected
        // and its text is opened. If no box can be made, the early return leaves done unset.
        KTransToolGuard step(control->getTransactionTool(), "Insert Text Box");
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
            shapes->getShapeTree()->createDynamicShapeFactory());
        box = factory->createTextBox(drawing::ShapeRect, true, false);
        if (!box)
            return E_FAIL;
        const double width = defaultTextBoxExtent(control->slideLayer()->getSlide(), true);
        drawing::ShapeVisual *visual = shapes->visualOf(box);
        // The clicked point becomes the top left corner. The height of 400 is a start value, set
        // before the text is fitted.
        visual->setAnchorRect(QRectF(x, y, width, 400));
        box->textFrame()->ensureTextStream(); // only a text has lines, even an empty one
        visual->autoFitText();
        step.done = 1;
    }
    shapes->shapeSelection()->selectModel(box, ReplaceSelection);
    if (drawing::AbstractTextframeVisual *text = shapes->visualOf(box)->textFrameVisual())
        text->enterTextEditState();
    return S_OK;
}
