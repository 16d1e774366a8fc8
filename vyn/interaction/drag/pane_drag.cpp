/*
 * Gives the drags in page lists their common course: a scroll repeat becomes a further follow()
 * call, so a drag learns what now lies below a pointer that hasn't moved. Escape and a deactivated
 * view cancel through end(0). The derived drags clear their state in OnLeaveUIL() and finish there
 * with settle().
 */
#include "vyn/interaction/drag/pane_drag.h"

#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "core/layer/view_objects.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/control/preview_and_wheel.h"
#include "vyn/view/panes/pane.h"

KVynPaneDrag::KVynPaneDrag(KVynUilControl *control)
    : m_control(control)
{
    setLayerControl(control->getLayerControl());
}

HRESULT KVynPaneDrag::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    if (event == KeyDown && key == KeyEscape)
        end(0);
    return S_OK;
}

HRESULT KVynPaneDrag::OnNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    if (code == ViewDeactivated) {
        end(0);
    } else if (code == ScrollRepeat) {
        const POINT point = scrollNearEdge(m_control->host(), { int(w), int(l) });
        follow(point.x, point.y);
    }
    return NotHandled;
}

// The margins are device pixels, so the logical point is converted first. In a pane 200 wide, x =
// 224 is still inside with the default margin and 225 is outside. A failed conversion counts as
// inside.
bool KVynPaneDrag::isOutside(int x, int y, int beside, int above, int below) const
{
    const UilHostBinding &host = m_control->host();
    int width = 0, height = 0;
    POINT point { x, y };
    host.view->GetClientSize(&width, &height);
    return SUCCEEDED(host.view->GetViewportService()->LPtoDP(&point, 1))
        && (point.x < -beside || point.x > width + beside || point.y < -above || point.y > height + below);
}

void KVynPaneDrag::end(int flag)
{
    OnLeaveUIL();
    m_control->LeaveLocalUil(flag);
}

void KVynPaneDrag::settle()
{
    layerControl()->setScrollRepeat(false);
    if (ICursor *cursor = layerControl()->getCursor())
        cursor->setCursor(CursorArrow);
    m_control->host().view->InvalidateRect(nullptr);
}
