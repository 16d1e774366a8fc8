/*
 * Lets one text fill a pane and scroll within its own frame. The scroll position lives in the
 * text's visual as a render offset, which is 0 at the top and negative further down, and not in
 * the coordinate service. UpdateScrollBars records the height that can be seen, passes scrolling
 * on to the text's layout and ends in updateBar, which limits the offset and copies it to the
 * vertical bar. Changes during editing reach the same updateBar through showCaret.
 */
#include "vyn/view/panes/text_pane.h"

#include "core/layer/view.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "vyn/model/textview/text_view_hit.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/scroll_handler.h"

static KVynTextViewHit *layoutOf(drawing::AbstractTextframeVisual *visual)
{
    return visual ? dynamic_cast<KVynTextViewHit *>(visual->viewHit()) : nullptr;
}

HRESULT KTextPane::Layout(bool, KCoordService *coord, const QRectF &client)
{
    if (drawing::AbstractTextframeVisual *visual = text())
        visual->setGeometry({ QPointF(), coord->twipsOfView(client.size().toSize()) });
    return S_OK;
}

HRESULT KTextPane::OnPaneUpdate(PaneChange kind, unsigned, const SlideChange *)
{
    if ((kind == SelectionChanged || kind == DocumentChanged) && text() && text()->isTextEditState())
        showCaret();
    if (kind == SelectionChanged)
        invalidate();
    return S_OK;
}

HRESULT KTextPane::SetFocused(bool focused)
{
    // Only the step from focused to unfocused ends the editing, so m_focused has to be read before
    // the base class is told.
    drawing::AbstractTextframeVisual *visual = m_focused && !focused ? text() : nullptr;
    if (visual && visual->isTextEditState())
        visual->setTextEditState(false);
    return KPaneBase::SetFocused(focused);
}

void KTextPane::showCaret()
{
    drawing::AbstractTextframeVisual *visual = text();
    KVynTextViewHit *hit = layoutOf(visual);
    // m_visible is 0 until the first UpdateScrollBars.
    if (!hit || m_visible <= 0)
        return;
    const ZavRenderCache *lines = hit->upToDateCache();
    const drawing::TextSelection *selection = visual->getRenderTextSelection();
    if (!lines || !selection)
        return;
    // Twips by which the caret is out of sight, negative above and positive below: with 1000
    // visible, a caret that ends at 1040 gives 40. It is a lambda because the offset has changed
    // by the second call.
    const auto missing = [&] {
        const QRectF caret = lines->caret(selection->getInsertion()).translated(0, visual->getTextRenderOffset().y());
        return caret.top() < -1 ? caret.top() : caret.bottom() > m_visible + 1 ? caret.bottom() - m_visible : 0;
    };
    if (missing() != 0) {
        hit->ScrollSelRangeToCenter(int(m_visible), nullptr);
        // More may be selected than there is room for: then people look at its moving end.
        if (const int more = int(missing()))
            hit->OnTxScroll(TxScrollLineDown, more, nullptr, nullptr);
        invalidate();
    }
    updateBar(); // the text may be shorter or longer now
}

/// The text is laid out first: right after a change nobody knows how high it is.
void KTextPane::updateBar()
{
    IKScrollBar *bar = m_host->view()->GetSecondScrollBar();
    drawing::AbstractTextframeVisual *visual = text();
    KVynTextViewHit *hit = layoutOf(visual);
    const ZavRenderCache *lines = hit ? hit->upToDateCache() : nullptr;
    const double height = lines ? lines->height() : 0;
    const bool needed = lines && lines->lines().size() > 1 && height > m_visible;
    // This is the lowest offset at which the text still fills the view. With a height of 1000 and
    // 600 visible it is -400, so an offset of -500 left over from a longer text is raised to that.
    if (visual && visual->getTextRenderOffset().y() < (needed ? m_visible - height : 0)) {
        visual->setTextRenderOffsetY(needed ? m_visible - height : 0);
        invalidate();
    }
    ConfigureScrollBar(bar, needed ? height : 0, m_visible, needed ? -visual->getTextRenderOffset().y() : 0,
        needed ? int(height / double(lines->lines().size())) : 1, int(m_visible));
    bar->setEnabled(needed);
    bar->setVisible(needed);
}

HRESULT KTextPane::UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int)
{
    m_visible = coord->twipsOfView(client).height() - topGap();
    KVynTextViewHit *hit = message == ScrolledVertically ? layoutOf(text()) : nullptr;
    if (hit && hit->upToDateCache()) {
        // request is the index, so these codes must stay in the order of the requests from 0 to
        // PageDown.
        constexpr int Codes[] = { TxScrollLineUp, TxScrollLineDown, TxScrollPageUp, TxScrollPageDown };
        const bool byStep = request >= 0 && request <= PageDown;
        hit->OnTxScroll(byStep ? Codes[request] : int(TxScrollThumb),
            byStep ? 0 : m_host->view()->GetSecondScrollBar()->value(), nullptr, nullptr);
    }
    // Comes after the scrolling, because the bar takes its value from the new offset.
    updateBar();
    if (message == ScrolledVertically)
        invalidate();
    return S_OK;
}
