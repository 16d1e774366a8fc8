/*
 * Answers mouse, touch and keys in the print preview. A press or a long touch on a page switches
 * between the fitting zoom and the last zoom of the user's own, keys move through the pages, and
 * Escape returns to the last editing view with the slide of the current page selected. showCursor
 * also notes the own zoom in m_lastZoom, from which toggleZoom restores it.
 */
#include "vyn/interaction/control/print_preview.h"

#include "core/app/view/cursors.h"
#include "core/edit/drawing_session.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/print_preview_pane.h"

// Null without a pane, an agent or the service, so callers test it.
static zbase::tv_stdptr<IPrintPreviewInfo> pagesOf(const UilHostBinding &host)
{
    zbase::tv_stdptr<IPrintPreviewInfo> info;
    if (IPaneService *agent = host.pane ? host.pane->GetPaneAgent() : nullptr)
        agent->QueryService(iidOf<IPrintPreviewInfo>(), info.putVoid());
    return info;
}

HRESULT KVyPrintpreviewSelectionUil::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    if (event == MouseWheelForward || event == MouseWheelBack)
        return NotHandled;
    if (event == MousePress)
        toggleZoom(x, y);
    // After toggleZoom, so that the cursor already shows what the next press would do.
    if (event == MousePress || event == MouseMove)
        showCursor(x, y);
    return S_OK;
}

HRESULT KVyPrintpreviewSelectionUil::OnTouchGesture(tagZAV_TouchGesture *gesture)
{
    if (gesture->kind != tagZAV_TouchGesture::TapAndHold)
        return NotHandled;
    toggleZoom(gesture->point.x, gesture->point.y);
    return S_OK;
}

void KVyPrintpreviewSelectionUil::toggleZoom(int x, int y)
{
    const auto pages = pagesOf(host());
    // x and y go in by address, and what the call leaves in them is used for PositionOf below.
    const int page = pages ? pages->HitTestPage(&x, &y) : -1;
    if (page < 0)
        return;
    int fits = 0;
    host().pane->GetFitFlag(&fits);
    if (fits)
        host().pane->SetZoomPercent(m_lastZoom);
    else
        host().pane->SetFit(1);
    // Asked only after the zoom has changed, since the place of the point depends on it.
    host().pane->GetPaneAgent()->ScrollTo(pages->PositionOf(page, { x, y }));
    host().view->InvalidateRect(nullptr);
}

void KVyPrintpreviewSelectionUil::showCursor(int x, int y)
{
    const auto pages = pagesOf(host());
    ICursor *cursor = host().document->getCursor();
    if (!pages || !cursor)
        return;
    int fits = 0;
    float zoom = 100;
    host().pane->GetFitFlag(&fits);
    host().pane->GetZoom(&zoom);
    // Noted only while the page doesn't fit, or the fitting zoom would replace the own one. After
    // a move at 150 percent, one press fits the page and the next brings back 150.
    if (!fits)
        m_lastZoom = qRound(zoom);
    const bool onPage = pages->HitTestPage(&x, &y) >= 0;
    cursor->setCursor(!onPage ? int(CursorArrow) : int(fits ? CursorZoomIn : CursorZoomOut));
}

HRESULT KVyPrintpreviewSelectionUil::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    // Other key events are swallowed here and don't reach further handlers.
    if (event != KeyDown)
        return S_OK;
    switch (key) {
    case KeyEscape: leave(); break;
    case KeyPageUp:
    case KeyLeft: turnPage(PageUp); break;
    case KeyPageDown:
    case KeyRight: turnPage(PageDown); break;
    case KeyUpArrow: turnPage(LineUp); break;
    case KeyDownArrow: turnPage(LineDown); break;
    case KeyHome: host().pane->GetPaneAgent()->ScrollTo({ 0, 0 }); break;
    // Far past the end, so ScrollTo has to limit it; half of INT_MAX leaves room for adding an
    // offset.
    case KeyEnd: host().pane->GetPaneAgent()->ScrollTo({ 0, INT_MAX / 2 }); break;
    default: return NotHandled;
    }
    return S_OK;
}

void KVyPrintpreviewSelectionUil::turnPage(int request)
{
    IKScrollBar *bar = host().view->GetSecondScrollBar();
    const bool byPage = request == PageUp || request == PageDown;
    const int step = byPage ? bar->pageStep() : bar->lineStep(), last = qMax(bar->minimum(), bar->maximum() - bar->pageSize());
    // Limited as in scrollPane, but the document is notified even if the bar stays where it was.
    bar->setValue(qBound(bar->minimum(), bar->value() + (request == PageDown || request == LineDown ? step : -step), last));
    host().document->onNotify(ScrolledVertically, request, bar->value());
}

void KVyPrintpreviewSelectionUil::leave()
{
    const auto pages = pagesOf(host());
    // Page, window and presentation are fetched before put_ViewType, because changing the view may
    // take this pane away. After that call only local variables are used.
    const int id = pages ? pages->GetCurrentSlideId() : 0;
    const zbase::tv_stdptr<IKVynWindow> held(host().window);
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(held.get());
    const int type = host().windowInfo ? host().windowInfo->GetLastEditViewType() : int(ViewType::Normal);
    IPresentation *presentation = host().presentation;
    if (!window || FAILED(window->put_ViewType(type)))
        return;
    zbase::tv_stdptr<ISlide> slide;
    if (id && SUCCEEDED(presentation->slides()->getById(id, slide.put())) && slide) {
        // The active view is now that of the new view type, and it may be null.
        const auto selection = zbase::queryInterface<IKSelectionInfo>(held->GetActiveView() ? held->GetActiveView()->GetSelection() : nullptr);
        if (selection)
            selection->SelectSlide(slide.get(), 0);
    }
}
