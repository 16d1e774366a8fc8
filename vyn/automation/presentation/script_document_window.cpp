/*
 * Lets scripts scroll a document window, turn slide points into screen pixels, find the shape
 * under a pixel and open another window on the same presentation. Calls for lines and pages share
 * one private helper, those for x and y another, and the helpers keep the limits. View, pane and
 * page are looked up anew at each call, so nothing is remembered between calls.
 */
#include "vyn/automation/presentation/script_document_window.h"

#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/automation/shapes/shape_objects.h"

HRESULT ScriptDocumentWindow::get_Active(oldapi::ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    IKApplication *application = GetApplication();
    const bool active = application && application->activeWindow() == static_cast<IKWindow *>(this);
    *result = oldapi::ZavTriState(active ? VARIANT_TRUE : VARIANT_FALSE);
    return S_OK;
}

HRESULT ScriptDocumentWindow::scroll(int count, int (IKScrollBar::*step)() const)
{
    IKView *view = GetActiveView();
    IKScrollBar *bar = view ? view->GetSecondScrollBar() : nullptr;
    if (!bar)
        return E_FAIL;
    // The last position is one page short of the maximum: with range 0 to 1000 and page 200 it is
    // 800. When the page is larger than the range, qMax lifts the limit back to the minimum, as
    // qBound needs its bounds in order.
    const int highest = qMax(bar->minimum(), bar->maximum() - bar->pageSize());
    // Counted in 64 bits, so a huge count cannot overflow before it is clamped. Value 700, step 50
    // and count 10 give 1200, which becomes 800; a negative count scrolls back.
    const int position = int(qBound<int64_t>(bar->minimum(), bar->value() + int64_t((bar->*step)()) * count, highest));
    bar->setValue(position);
    view->GetViewEvent()->OnEvent(ScrolledVertically, ThumbPosition, position);
    return S_OK;
}

HRESULT ScriptDocumentWindow::ScrollLines(int32_t count)
{
    return scroll(count, &IKScrollBar::lineStep);
}

HRESULT ScriptDocumentWindow::ScrollPages(int32_t count)
{
    return scroll(count, &IKScrollBar::pageStep);
}

HRESULT ScriptDocumentWindow::slideToScreen(QPointF points, QPoint *out)
{
    KVPane *pane = shownPane(this);
    if (!pane)
        return E_FAIL;
    constexpr double Farthest = 1e7;
    // The page corner is in twips already, so it is added after scaling: 72 points become 1440
    // twips plus the corner. Clamping comes before the cast, since a double outside the range of
    // int has no defined conversion.
    const QPointF twips = points * TwipsPerPoint + pane->pageRect().topLeft();
    POINT point { int(qBound(-Farthest, twips.x(), Farthest)), int(qBound(-Farthest, twips.y(), Farthest)) };
    // LPtoDP gives pixels inside the pane; only then can MapToGlobal move them to the screen.
    const HRESULT result = pane->LPtoDP(&point, 1);
    pane->MapToGlobal(&point.x, &point.y);
    *out = QPoint(point.x, point.y);
    return result;
}

HRESULT ScriptDocumentWindow::SlideToScreenPixelsX(float x, int32_t *result)
{
    QPoint point;
    const HRESULT hr = result ? slideToScreen(QPointF(x, 0), &point) : E_FAIL;
    if (SUCCEEDED(hr))
        *result = point.x();
    return hr;
}

HRESULT ScriptDocumentWindow::SlideToScreenPixelsY(float y, int32_t *result)
{
    QPoint point;
    const HRESULT hr = result ? slideToScreen(QPointF(0, y), &point) : E_FAIL;
    if (SUCCEEDED(hr))
        *result = point.y();
    return hr;
}

HRESULT ScriptDocumentWindow::ShapeFromPoint(int32_t x, int32_t y, IKCoreObject **result)
{
    IKVynViewPage *page = GetActiveViewPage();
    // The first view whose client area holds the point decides; views after it are not asked.
    for (uint32_t i = 0; page && i < page->GetViews()->GetCount(); ++i) {
        auto *view = static_cast<IKVynView *>(page->GetViews()->GetItem(i));
        // A fresh copy for each view, because mapping changes the point in place.
        POINT point { x, y };
        view->MapFromGlobal(&point.x, &point.y);
        int width = 0, height = 0;
        view->GetClientSize(&width, &height);
        if (!QRect(0, 0, width, height).contains(point.x, point.y))
            continue;
        ZavHitTest hit;
        // The client area is tested in pixels, HitTest takes logical units, so the conversion
        // stands between them.
        view->GetViewportService()->DPtoLP(&point, 1);
        view->HitTest(point.x, point.y, &hit);
        if ((hit.kind != HitShape && hit.kind != HitText) || !hit.object)
            return S_OK;
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        const HRESULT made = createZavShape(static_cast<IKPresentation *>(GetPresentation()), drawing::shapeOf(static_cast<IKShape *>(hit.object)), shape.put());
        *result = shape.detach();
        return made;
    }
    return S_OK;
}

HRESULT ScriptDocumentWindow::NewWindow(vynoldapi::DocumentWindow **result)
{
    const auto presentation = zbase::queryInterface<vynoldapi::PresentationBase>(GetPresentation());
    zbase::tv_stdptr<vynoldapi::DocumentWindow> made;
    if (!presentation || FAILED(presentation->NewWindow(made.put())) || !made)
        return E_FAIL;
    // The cast relies on the presentation making its windows as KVDocumentWindow.
    static_cast<KVDocumentWindow *>(made.get())->showSameAs(this);
    if (result)
        *result = made.detach();
    return S_OK;
}
