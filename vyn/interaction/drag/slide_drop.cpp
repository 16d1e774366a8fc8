/*
 * Finds the gap between slides that belongs to a point of the pane, and handles slides that are
 * dragged from one window to another. SlideDrop registers a target with its view; the target asks
 * gapAt() for the place, the handler keeps it and paints the mark, and a drop becomes a paste, a
 * copy or a move. While dragSlidesOut() runs, g_dragging names the source, which is how a target
 * tells slides of its own presentation from others.
 */
#include "vyn/interaction/drag/slide_drop.h"

#include "core/layer/drag_out.h"
#include "core/layer/drop_target.h"
#include "core/layer/layer_control.h"
#include "core/layer/view_objects.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

#include <QDrag>
#include <QMimeData>

// A positive target is a slide counted from 1: target 5 has 4 slides before it, and its farther
// half makes that 5. Zero or less is already a count, negated, so -3 stands for a place with 3
// slides before it. A point that hits nothing gives the empty gap, -1.
PageGap gapAt(const UilHostBinding &host, int x, int y)
{
    PaneHit place;
    if (!host.document->findPaneHit({ double(x), double(y) }, &place))
        return {};
    // On a slide: before it or behind it, whichever is nearer.
    PageGap gap { place.target <= 0 ? -place.target : place.target - 1, place.section };
    const bool onHeader = place.part == PaneHit::SectionHeader || place.part == PaneHit::SectionArrow;
    POINT device { x, y };
    host.view->GetViewportService()->LPtoDP(&device, 1);
    if (place.target > 0) {
        // With several columns the slide's left and right halves decide, otherwise its upper and
        // lower ones. The comparison adds 0 or 1.
        const bool across = place.columns > 1;
        gap.before += across ? device.x > place.itemRect.center().x() : device.y > place.itemRect.center().y();
    } else if (onHeader && place.section > 1 && device.y <= place.headerRect.center().y()) {
        // The number of slides before is the same on both sides of a header, so only the section
        // changes.
        --gap.section; // to the end of the section before
    } else if (onHeader && host.sections && !host.sections->IsSectionExpanded(place.section)) {
        // With 6 slides before a closed section of 4, the gap becomes 10.
        gap.before += KSectionRanges(host.presentation).size(place.section); // nobody sees what lies in it, so it joins the end
    }
    return gap;
}

void paintGap(const UilHostBinding &host, const PageGap &gap, zpt::PainterExt *painter)
{
    zbase::tv_stdptr<IVynHitTestInfo> info;
    if (gap.before >= 0 && SUCCEEDED(host.pane->QueryService(iidOf<IVynHitTestInfo>(), info.putVoid())) && info)
        info->PaintInsertionMark(painter, gap.before, gap.section);
}

namespace {

/// Whose pages are on their way through other windows.
KVynUilControl *g_dragging = nullptr;

// The handler holds a reference to the target, while the target has only a bare pointer back. The
// destructor clears that pointer, so enter(), over(), leave() and drop() must check it before they
// use it.
class SlideDrop : public KFilterUil {
    /// What the pane holds; it may outlive the handler.
    class KVynSlideDropTarget : public IKDropTarget {
        Z_MAP_BEGIN(KVynSlideDropTarget)
        Z_ITEM(IKDropTarget)
        Z_MAP_END
    public:
        HRESULT enter(const QMimeData *data, ZavDropParam *param) override
        {
            return owner && owner->m_control->selectTool()->CanPaste(data) && owner->m_control->getLayerControl()->canEdit()
                ? over(param)
                : HRESULT(NotHandled);
        }
        HRESULT over(ZavDropParam *param) override
        {
            if (!owner)
                return NotHandled;
            // This must come first, as the effect below is taken from the stored gap: none without
            // a gap, otherwise a move or a copy. A move needs a source in the same presentation
            // that may be edited, an offer to move, and no Ctrl key.
            owner->showGap(gapOf(param));
            // Nothing is taken away from other presentations.
            const bool moves = owner->isFromHere() && g_dragging->getLayerControl()->canEdit() && *param->effect & ZavDropParam::Move && !(param->keyState & ZavDropParam::WithCtrl);
            *param->effect = owner->m_gap.before < 0 ? ZavDropParam::None : moves ? ZavDropParam::Move : ZavDropParam::Copy;
            return S_OK;
        }
        HRESULT leave() override
        {
            if (owner)
                owner->showGap({});
            return S_OK;
        }
        HRESULT drop(const QMimeData *data, ZavDropParam *param) override
        {
            if (!owner)
                return NotHandled;
            // The place is worked out afresh from the point of the drop, so it doesn't depend on
            // the stored gap, which is cleared next to take the mark away.
            const PageGap gap = gapOf(param);
            owner->showGap({});
            return gap.before < 0 ? E_FAIL : owner->drop(data, gap, param->keyState & ZavDropParam::WithCtrl);
        }

        SlideDrop *owner = nullptr;

    private:
        PageGap gapOf(const ZavDropParam *param) const
        {
            POINT point = param->point;
            const UilHostBinding &host = owner->m_control->host();
            host.view->GetViewportService()->DPtoLP(&point, 1);
            return gapAt(host, point.x, point.y);
        }
    };

public:
    explicit SlideDrop(KVynUilControl *control)
        : m_control(control)
        , m_target(zbase::adoptPtr<KVynSlideDropTarget>(zbase::KComObject<KVynSlideDropTarget>::create()))
    {
        setLayerControl(control->getLayerControl());
        m_target->owner = this;
        if (IZAVDropTargetManager *targets = control->host().view->GetDropTargetManager())
            targets->registerTarget(0, m_target.get());
    }
    ~SlideDrop() override { m_target->owner = nullptr; }

    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *) override
    {
        paintGap(m_control->host(), m_gap, painter);
        return NotHandled;
    }

private:
    void showGap(const PageGap &gap)
    {
        if (gap.before == m_gap.before && gap.section == m_gap.section)
            return;
        m_gap = gap;
        m_control->host().view->InvalidateRect(nullptr);
    }
    // True also means that g_dragging isn't null; over() and drop() use it on the strength of
    // that.
    bool isFromHere() const { return g_dragging && g_dragging->host().presentation == m_control->host().presentation; }
    HRESULT drop(const QMimeData *data, const PageGap &gap, bool copies)
    {
        IVynSelectTool *tool = m_control->selectTool();
        m_control->host().view->ActivatePane(); // keys go on with what came
        if (!isFromHere())
            return tool->Paste(data, gap.before, gap.section);
        // Another window of the same presentation has its own selection.
        if (g_dragging != m_control) {
            // The first slide replaces what was selected in this window, and the others join it.
            // The copy or move below then works on the same slides as in the source.
            bool isFirst = true;
            for (const int index : g_dragging->selectTool()->GetSelected())
                tool->AddToSelection(index, std::exchange(isFirst, false));
        }
        return copies ? tool->CopySelection(gap.before, gap.section) : tool->MoveSelection(gap.before, gap.section);
    }

    KVynUilControl *m_control;
    const zbase::tv_stdptr<KVynSlideDropTarget> m_target;
    PageGap m_gap;
};

}

IKMsgHandler *createSlideDrop(KVynUilControl *control)
{
    return zbase::KComObject<SlideDrop>::create(control);
}

void dragSlidesOut(KVynUilControl *control)
{
    const std::vector<ISlideBase *> pages = control->selectTool()->GetSelectedPages();
    std::unique_ptr<QMimeData> data = pages.empty() ? nullptr : ViewTools::get().copyPages(pages);
    IKDataTransfer *transfer = control->getLayerControl()->getDataTransfer();
    QDrag *drag = data && transfer ? transfer->drag() : nullptr;
    if (!drag)
        return;
    // The drag object takes ownership of the data, hence the release().
    drag->setMimeData(data.release());
    // Set just around dragOut(), as targets read it meanwhile. If it stayed set, a later drag from
    // elsewhere would be taken for slides of this presentation.
    g_dragging = control;
    dragOut(drag);
    g_dragging = nullptr;
}
