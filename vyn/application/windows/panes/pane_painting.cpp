// Painting, tips, and text boxes that were left empty.
#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/popup/tool_tip.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/layer_types.h"
#include "core/layer/selection.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_stream.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

// Paints the pane, shows the tip under the pointer and takes away text boxes that were left empty.
// Painting and tips are passed on to the document control, and a tip starts from the position that
// OnMouse kept in m_mouse. OnEvent starts the sweep of empty boxes when the view idles and
// SetClearEmptyTextBoxes has asked for it; one request lasts for one sweep.
HRESULT KVPane::OnPaint(zpt::PainterExt *painter)
{
    if (!m_control)
        return E_FAIL;
    // What changed the small pictures may have changed what buttons say, too.
    if (KAppIdleService *idle = m_agent->IsItemPane() ? KApplication::idleService() : nullptr)
        idle->markDirty();
    return m_control->onPaint(painter);
}

HRESULT KVPane::showToolTip()
{
    POINT point { m_mouse.x(), m_mouse.y() };
    QString text;
    // The control is asked in twips, while m_mouse stays in device pixels, because the tip is
    // placed from it further down.
    HRESULT result = DPtoLP(&point, 1);
    if (FAILED(result))
        return result;
    result = m_control->queryHint(QPointF(point.x, point.y), &text);
    if (result != S_OK || text.isEmpty())
        return S_OK;
    int x = m_mouse.x(), y = m_mouse.y();
    // Small buttons lie on the slide under the pointer, so its name stands below it.
    PaneHit slide;
    if (m_control->findPaneHit(QPointF(point.x, point.y), &slide) && slide.part == PaneHit::OnSlide)
        y = int(slide.itemRect.bottom());
    MapToGlobal(&x, &y);
    KToolTip::showPlainText(QPoint(x, y), text);
    return S_OK;
}

/// One undo step for each box.
void KVPane::clearEmptyTextBoxes()
{
    drawing::ShapeTreeControl *control = GetShownShapeTreeControl();
    // It would take away what can be redone.
    if (!control || (control->getTransactionTool() && control->getTransactionTool()->GetRedoCount()))
        return;
    // Dropped only after the checks above: a sweep put off because something can be redone is
    // tried again at a later idle.
    m_clearEmptyTextBoxes = false;
    AbstractModel *tree = control->getLayer()->getModel();
    const auto isLeftEmpty = [&](AbstractModel *model) {
        if (model->getModelType() != ModelType::IndividualShape || control->getSelection()->isSelected(model))
            return false;
        auto *shape = static_cast<VynIndividualShape *>(model);
        auto *frame = dynamic_cast<VynTextFrame *>(shape->textFrame());
        // A stream of length 1 still counts as empty, one of length 2 does not. The stream is
        // asked for last, so only for boxes that passed all the other tests.
        if (shape->isPlaceholder() || !frame || !frame->isTextDeleted() || frame->autoFit() != drawing::TextAutoFit::ShapeToText || frame->ensureTextStream()->GetLength() > 1)
            return false;
        const auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(control->getContext()));
        // A visible fill or outline is something to look at, so that box stays. So does a shape
        // without a visual in this context.
        return visual && !visual->fill().isVisible() && !visual->outline().isVisible();
    };
    // Backwards, since a removal moves up what follows: when child 3 of 0 to 4 goes, the old 4
    // becomes 3 and has been looked at already.
    for (int i = tree->getChildCount() - 1; i >= 0; --i) {
        AbstractModel *shape = tree->getChild(i);
        if (!isLeftEmpty(shape))
            continue;
        KTransToolGuard step(control->getTransactionTool(), "Clear");
        // Whoever brings it back wants it.
        static_cast<VynTextFrame *>(static_cast<VynIndividualShape *>(shape)->textFrame())->setTextDeleted(false);
        tree->removeChild(shape);
        step.done = 1;
    }
}
