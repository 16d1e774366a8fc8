/*
 * Selects the current slide on a press or a right release that reaches the editing pane, and opens
 * the background menu on that release.
 */
#include "vyn/interaction/selection/editing_pane_mouse.h"

#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"

HRESULT KVynSlideMouseSelectHandle::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    if (mouseAction(event) != MousePress && event != MouseRightRelease)
        return NotHandled;
    if (IVynSelectTool *tool = m_control->selectTool()) {
        const int current = tool->GetCurrentIndex();
        // Index 0 means that there is no current page to select.
        if (current && !tool->IsSelected(current))
            tool->AddToSelection(current, true);
    }
    if (event != MouseRightRelease)
        return S_OK;
    return SUCCEEDED(showPopupMenu(host(), QStringLiteral("Slide Background Popup Menu"), x, y)) ? S_OK : NotHandled;
}
