/*
 * Drags the selected slides inside their own list. Pointer moves update the gap and the Ctrl key
 * switches between moving and copying; the mark and the cursor show both, and the release hands
 * them to the selection tool. Once the pointer is beyond the margins of isOutside(), the local
 * drag ends and dragSlidesOut() takes over.
 */
#include "vyn/interaction/drag/slide_drag.h"

#include "core/layer/layer_control.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/control/preview_and_wheel.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/view/panes/pane.h"

HRESULT KVynSlideDrag::StartFromHit(const ZAV_HitTest &, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    IVynSelectTool *tool = m_control->selectTool();
    if (event != MouseDragStart || !tool || !tool->GetSelectedCount())
        return NotHandled;
    m_active = true;
    m_gap = {};
    m_copies = shift & CtrlKey;
    layerControl()->setScrollRepeat(true);
    const HRESULT result = m_control->EnterLocalUil(this);
    follow(x, y);
    return result;
}

void KVynSlideDrag::follow(int x, int y)
{
    // Slides that can't move here may still be copied to another window. Nothing lands where nobody sees it.
    const bool canLand = layerControl()->canEdit() && !isOutside(x, y, 0, 0, 0);
    // The margins are zero here but wider in OnMouse(). With the pointer 10 pixels above the pane
    // the drag goes on and can scroll, yet it has no gap, so a release there changes nothing.
    m_gap = canLand ? gapAt(m_control->host(), x, y) : PageGap {};
    showCursor();
    m_control->host().view->InvalidateRect(nullptr);
}

void KVynSlideDrag::showCursor()
{
    if (ICursor *cursor = layerControl()->getCursor())
        cursor->setCursor(m_gap.before < 0 ? CursorRefused : m_copies ? CursorSlidesCopy : CursorSlidesMove);
}

HRESULT KVynSlideDrag::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    m_copies = shift & CtrlKey;
    if (event == MouseMove && isOutside(x, y)) {
        const zbase::tv_stdptr<IKMsgHandler> alive(this);
        end(0);
        dragSlidesOut(m_control);
    } else if (event == MouseMove) {
        follow(x, y);
    } else if (event == MouseRelease) {
        // Needed because m_copies and m_control are still read after end(), which may drop the
        // last other reference.
        const zbase::tv_stdptr<IKMsgHandler> alive(this);
        const auto [before, section] = m_gap;
        end(1);
        const bool copies = m_copies;
        if (before >= 0)
            copies ? m_control->selectTool()->CopySelection(before, section)
                   : m_control->selectTool()->MoveSelection(before, section);
    } else if (event == MouseRightPress) {
        end(0);
    }
    return S_OK;
}

HRESULT KVynSlideDrag::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // Ctrl may change while the pointer rests, and then no mouse event would bring the cursor up
    // to date.
    if (key == KeyCtrl) {
        m_copies = event == KeyDown;
        showCursor();
    }
    return KVynPaneDrag::OnKeyboard(event, key, shift);
}

HRESULT KVynSlideDrag::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    if (m_active)
        paintGap(m_control->host(), m_gap, painter);
    return NotHandled;
}

void KVynSlideDrag::OnLeaveUIL()
{
    // The flag lets settle() run once for each drag, however often this is called.
    if (std::exchange(m_active, false))
        settle();
}
