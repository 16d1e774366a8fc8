/*
 * Scrolls and zooms a pane by the wheel, and scrolls it while something is dragged near its upper
 * or lower edge. With Ctrl the wheel goes through zoom, which takes the next step from a table for
 * the kind of pane but may stop at the fitting zoom on the way. Both kinds of scrolling end in
 * scrollPane, which keeps the bar in range and tells the document only about real changes.
 */
#include "vyn/interaction/control/preview_and_wheel.h"

#include "core/layer/uil_global.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>

#include <algorithm>

KVynMousewheelHandler::KVynMousewheelHandler(KVynUilControl *control)
    : m_host(control->host())
{
    setLayerControl(control->getLayerControl());
}

HRESULT KVynMousewheelHandler::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int, int)
{
    if ((event != MouseWheelForward && event != MouseWheelBack) || !m_host.view)
        return NotHandled;
    // During a drag or capture the wheel is swallowed, so the page doesn't move beneath it.
    if (hasLocalOrCaptureUilState(m_host.view))
        return S_OK;
    if (shift & CtrlKey) {
        zoom(event == MouseWheelForward);
        return S_OK;
    }
    // Lists turn by rows and texts by large steps, but the lines of a page are small.
    const int kind = m_host.pane->GetPaneKind();
    // The range test relies on the master kinds from HandoutMasterView to NotesMasterView having
    // consecutive values.
    const bool isPage = kind == SlideView || kind == MasterView || (kind >= HandoutMasterView && kind <= NotesMasterView) || kind == NotesPageView;
    const bool sideways = shift & ShiftKey;
    scrollPane(m_host, sideways, event == MouseWheelBack, isPage && !sideways ? QApplication::wheelScrollLines() : 1);
    return S_OK;
}

// On a page at 100 percent this gives 125 inwards and 75 outwards. At 66.3 it gives 75 and 50, as
// 66 is too close to count. Past the end of a table the last step there is returned.
int KVynMousewheelHandler::zoomStep(int paneKind, double percent, bool in)
{
    static const std::vector<int> thumbnails { 15, 20, 28, 36, 44, 52, 60, 68, 76, 84, 92, 100 };
    static const std::vector<int> pages { 10, 25, 33, 50, 66, 75, 100, 125, 150, 200, 300, 400 };
    static const std::vector<int> overview { 20, 25, 33, 50, 66, 75, 100, 125, 150, 200, 300, 400 };
    static const std::vector<int> paper { 10, 16, 25, 33, 50, 66, 75, 100, 125, 150, 200, 300, 400 };
    const std::vector<int> &steps = paneKind == ThumbnailsView || paneKind == MasterThumbnailsView ? thumbnails
        : paneKind == SorterView                                                              ? overview
        : paneKind == PrintPreviewView                                                        ? paper
                                                                                              : pages;
    // Half a percent is the same to people.
    const auto next = std::find_if(steps.begin(), steps.end(), [=](int step) { return step > percent + 0.5; });
    if (in)
        return next == steps.end() ? steps.back() : *next;
    const auto from = std::find_if(steps.rbegin(), steps.rend(), [=](int step) { return step < percent - 0.5; });
    return from == steps.rend() ? steps.front() : *from;
}

void KVynMousewheelHandler::zoom(bool in)
{
    float now = 100;
    m_host.pane->GetZoom(&now);
    const int next = zoomStep(m_host.pane->GetPaneKind(), now, in);
    // Above the largest step, say at 450 percent, the next one is 400, and zooming in would shrink
    // the page.
    if (in && next < now)
        return;
    double fitting = 0;
    IPaneService *agent = m_host.pane->GetPaneAgent();
    const bool canFit =
        m_host.pane->GetZoomMode() == OwnOrFittingZoom && agent && SUCCEEDED(agent->ComputeFitZoom(&fitting));
    fitting *= 100;
    // On the way it stops where the whole page fits.
    if (canFit && qMin(now, float(next)) + 0.5 < fitting && fitting < qMax(now, float(next)) - 0.5)
        m_host.pane->SetFit(1);
    else
        m_host.pane->SetZoomPercent(next);
}

void scrollPane(const UilHostBinding &host, bool sideways, bool forward, int lines)
{
    IKScrollBar *bar = sideways ? host.view->GetFirstScrollBar() : host.view->GetSecondScrollBar();
    if (!bar || !bar->isVisible() || !bar->isEnabled())
        return;
    // A bar from 0 to 1000 with a page of 300 ends at 700; if everything fits, it stays at the
    // minimum.
    const int before = bar->value(), last = qMax(bar->minimum(), bar->maximum() - bar->pageSize());
    bar->setValue(qBound(bar->minimum(), before + (forward ? lines : -lines) * bar->lineStep(), last));
    if (bar->value() != before)
        host.document->onNotify(
            sideways ? ScrolledHorizontally : ScrolledVertically, forward ? LineDown : LineUp, bar->value());
}

POINT scrollNearEdge(const UilHostBinding &host, POINT point)
{
    constexpr int Edge = 24;
    int height = 0;
    host.view->GetClientSize(nullptr, &height);
    if (point.y < Edge || point.y > height - Edge)
        scrollPane(host, false, point.y > Edge);
    // Converted after scrolling, so the point belongs to the page as it now lies.
    host.view->GetViewportService()->DPtoLP(&point, 1);
    return point;
}
