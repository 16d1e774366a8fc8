/*
 * Holds two drags that begin in a list of slides: one moves a whole section, the other selects
 * slides as the pointer passes them. The section drag notes which sections are open and closes
 * them, keeps the place of its line in m_before while the pointer moves, and on release turns that
 * into a target number for moveSection. Its clean-up in OnLeaveUIL() clears m_section, so the
 * release reads what it needs before it calls end().
 */
#include "vyn/interaction/drag/section_drag.h"

#include "core/layer/layer_control.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/control/preview_and_wheel.h"
#include "vyn/interaction/drag/slide_drop.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

// ---- Sections ----

HRESULT KVynSectionDrag::StartFromHit(const ZAV_HitTest &, ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    IKSectionsStateInfo *state = m_control->host().sections;
    PaneHit hit;
    if (event != MouseDragStart || !state || !ViewTools::get().moveSection || !m_control->host().document->findPaneHit({ double(x), double(y) }, &hit)
        || hit.section < 1)
        return NotHandled;
    m_started.start();
    m_section = hit.section;
    m_before = -1;
    m_wereExpanded.clear();
    // Sections are counted from 1 but the vector from 0, so the state of section i lies at i - 1.
    // OnLeaveUIL() relies on that shift.
    for (int i = 1; i <= KSectionRanges(m_control->host().presentation).count(); ++i) {
        m_wereExpanded.push_back(state->IsSectionExpanded(i));
        state->SetSectionExpanded(i, false);
    }
    layerControl()->setScrollRepeat(true);
    if (ICursor *cursor = layerControl()->getCursor())
        cursor->setCursor(CursorSlidesMove);
    return m_control->EnterLocalUil(this);
}

void KVynSectionDrag::follow(int x, int y)
{
    const UilHostBinding &host = m_control->host();
    PaneHit hit;
    POINT device { x, y };
    int before = -1;
    // Where nothing may be changed, a section still leaves for other windows.
    if (layerControl()->canEdit() && host.document->findPaneHit({ double(x), double(y) }, &hit) && SUCCEEDED(host.view->GetViewportService()->LPtoDP(&device, 1))) {
        before = hit.section;
        // The upper half of a header means the place before its section: on header 3 the lower
        // half gives 3 and the upper half 2.
        if (hit.part == PaneHit::SectionHeader || hit.part == PaneHit::SectionArrow)
            before = device.y > hit.headerRect.center().y() ? hit.section : hit.section - 1;
    }
    if (std::exchange(m_before, before) != before)
        host.view->InvalidateRect(nullptr);
}

HRESULT KVynSectionDrag::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    if (event == MouseMove && isOutside(x, y)) {
        // This reference keeps the object alive until the method is done, even if leaving the
        // local handler drops the last other one.
        const zbase::tv_stdptr<IKMsgHandler> alive(this);
        end(0);
        dragSlidesOut(m_control); // its header selected them
    } else if (event == MouseMove) {
        follow(x, y);
    } else if (event == MouseRelease) {
        const zbase::tv_stdptr<IKMsgHandler> alive(this);
        follow(x, y);
        // m_before still counts the moving section itself. For section 2, a line behind 4 gives
        // target 4, as the section leaves its old place, and a line behind 0 gives 1. Lines behind
        // 1 and behind 2 both give 2, its own place, so nothing moves.
        const int from = m_section, to = m_before >= m_section ? m_before : m_before + 1;
        // Another header lies below the pointer as soon as all are closed, so a click that slipped must move nothing.
        constexpr int SlipMilliseconds = 100;
        const bool moves = m_before >= 0 && to != from && m_started.elapsed() > SlipMilliseconds;
        end(1);
        if (moves)
            ViewTools::get().moveSection(m_control->host().window, from, to);
    } else if (event == MouseRightPress) {
        end(0);
    }
    return S_OK;
}

HRESULT KVynSectionDrag::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    if (m_section)
        paintGap(m_control->host(), { m_before < 0 ? -1 : 0, m_before }, painter);
    return NotHandled;
}

/// However it ends, the sections are as open as before.
void KVynSectionDrag::OnLeaveUIL()
{
    // Clearing m_section makes a second call do nothing, and OnPaint() stops drawing the line.
    if (!std::exchange(m_section, 0))
        return;
    IKSectionsStateInfo *state = m_control->host().sections;
    for (size_t i = 0; i < m_wereExpanded.size(); ++i)
        state->SetSectionExpanded(int(i) + 1, m_wereExpanded[i]);
    settle();
}

// ---- Slides in passing ----

KVynSlideSelect::KVynSlideSelect(KVynUilControl *control)
    : m_control(control)
{
    setLayerControl(control->getLayerControl());
}

HRESULT KVynSlideSelect::StartFromHit(const ZAV_HitTest &, ZAV_MouseEvent event, ZAV_ShiftState, int, int)
{
    if (event != MouseDragStart)
        return NotHandled;
    m_last = -1;
    return m_control->EnterLocalUil(this);
}

HRESULT KVynSlideSelect::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    PaneHit hit;
    if (event == MouseRelease) {
        m_control->LeaveLocalUil(1);
    } else if (event == MouseMove && m_control->host().document->findPaneHit({ double(x), double(y) }, &hit) && hit.part == PaneHit::OnSlide && hit.target != m_last) {
        IVynSelectTool *tool = m_control->selectTool();
        // Without Shift or Ctrl the slide starts a new selection. With one of them it joins, and a
        // slide that is already selected is left alone.
        const bool joins = shift & (ShiftKey | CtrlKey);
        if (!joins || !tool->IsSelected(hit.target))
            tool->AddToSelection(hit.target, !joins);
        m_last = hit.target;
    }
    return S_OK;
}
