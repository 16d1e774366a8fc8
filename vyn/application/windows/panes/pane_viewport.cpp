// Coordinates and zoom of a pane.
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/thumbnails/thumbnails_column.h"
#include "vyn/view/visuals/document_visual.h"

#include <QGuiApplication>
#include <QScreen>

// Converts between device pixels and twips and keeps the zoom of a pane. Coordinates go through
// m_coord and zooming goes through m_agent, while m_window stores the percent and the fit flag for
// each kind of pane. A new zoom runs through applyZoom(), which stores it in the window, sizes the
// thumbnail column where the pane zooms by width, sets the agent and then repaints. GetZoom() goes
// the other way and copies a zoom the agent arrived at back into the window.
static_assert(sizeof(POINT) == sizeof(QPoint));

// Converts in place. Without m_coord the points stay as they were and the result is E_FAIL. The
// cast reads each POINT as a QPoint, hence the size check above.
HRESULT KVPane::DPtoLP(POINT *points, int count)
{
    return m_coord ? m_coord->DeviceToTwips(reinterpret_cast<QPoint *>(points), unsigned(count)) : E_FAIL;
}

HRESULT KVPane::LPtoDP(POINT *points, int count)
{
    return m_coord ? m_coord->TwipsToDevice(reinterpret_cast<QPoint *>(points), unsigned(count)) : E_FAIL;
}

// The rectangle is written even when the conversion fails, and without m_coord it still holds
// device pixels, so the result must be checked before it is used as twips.
HRESULT KVPane::GetViewRect(QRect *out)
{
    POINT corners[] = { { 0, 0 }, { m_size.width(), m_size.height() } };
    const HRESULT result = DPtoLP(corners, 2);
    *out = QRect(corners[0].x, corners[0].y, corners[1].x - corners[0].x, corners[1].y - corners[0].y);
    return result;
}

HRESULT KVPane::PreparePainter(zpt::PainterExt *painter, int mode)
{
    if (!painter || !m_coord)
        return E_FAIL;
    return mode ? m_coord->ResetPainter(painter) : m_coord->PreparePainter(painter);
}

HRESULT KVPane::Invalidate(const QRect *rect, int flags)
{
    if (!m_visual || m_visual->isPaintLocked())
        return E_INVALIDARG;
    // Here the rectangle is ignored: the dirty parts are collected by whoever hears the
    // notification.
    if (flags == InvalidateDirtyRegions) {
        announce(NotifyCollectDirty);
        return S_OK;
    }
    if (rect) {
        // Left plus width, because QRect::right() is one less than that and the last column would
        // be lost.
        POINT corners[] = { { rect->left(), rect->top() },
            { rect->left() + rect->width(), rect->top() + rect->height() } };
        if (SUCCEEDED(LPtoDP(corners, 2))) {
            const QRect device(corners[0].x, corners[0].y, corners[1].x - corners[0].x, corners[1].y - corners[0].y);
            return InvalidateRect(&device);
        }
    }
    // Reached without a rectangle or when its conversion failed: the whole pane is painted then.
    // InvalidateAtOnce counts only here.
    return flags == InvalidateAtOnce ? UpdateNow() : InvalidateRect(nullptr);
}

HRESULT KVPane::TestPoint(int x, int y, VARIANT_BOOL *inAutoScrollZone)
{
    *inAutoScrollZone = m_agent && m_agent->IsInAutoScrollZone(x, y) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT KVPane::ScrollToRect(const QRect &twips)
{
    return m_agent ? m_agent->ScrollToRect(twips) : E_FAIL;
}

// ---- Zoom ----

HRESULT KVPane::GetFitFlag(int *out)
{
    // Without a window out stays untouched, so callers set it to 0 beforehand.
    return m_window ? (*out = m_window->paneFit(m_kind), S_OK) : E_FAIL;
}

// Not a plain getter: when the agent determines the zoom, its value is also stored in the window.
// Panes with their own zoom, or that could fit but don't, report the stored percent, or 100
// without a window.
HRESULT KVPane::GetZoom(float *percent)
{
    int fit = 0;
    GetFitFlag(&fit);
    if (!m_agent || GetZoomMode() == OwnZoom || (GetZoomMode() == OwnOrFittingZoom && !fit)) {
        *percent = m_window ? m_window->paneZoom(m_kind) : 100;
        return S_OK;
    }
    *percent = float(traits().zoomFactor * m_agent->GetZoom() * 100);
    m_window->setPaneZoom(m_kind, *percent);
    return S_OK;
}

HRESULT KVPane::SetZoom(float percent)
{
    applyZoom(percent, FitColumn);
    return S_OK;
}

// The column argument matters only with ZoomByWidth: FitColumn makes the thumbnail column follow
// the zoom, LeaveColumn keeps the column and has the agent fit the slides to it.
void KVPane::applyZoom(float percent, ThumbnailColumn column)
{
    if (!m_window || !m_agent)
        return;
    int fit = 0;
    if (GetZoomMode() == OwnOrFittingZoom)
        GetFitFlag(&fit);
    m_window->setPaneZoom(m_kind, percent);
    // Read back, so that the column and the agent work with the value the window holds.
    const float stored = m_window->paneZoom(m_kind);
    if (GetZoomMode() == ZoomByWidth) {
        fit = column == LeaveColumn;
        if (column == FitColumn)
            fitThumbnailColumn(stored);
    }
    // The agent's zoom is a fraction without zoomFactor: with a factor of 2, 50 percent becomes 50
    // / 2 / 100 = 0.25. Reading it back gives 2 * 0.25 * 100 = 50.
    m_agent->SetZoom(stored / traits().zoomFactor / 100, fit != 0);
    m_lastZoom = fit ? float(traits().zoomFactor * m_agent->GetZoom() * 100) : stored;
    if (m_visual)
        m_visual->updateChildGeometry(nullptr);
    if (m_control && (m_kind == SlideView || m_kind == MasterView))
        m_control->onNotify(ZoomChanged, 0, 0);
    Invalidate(nullptr, InvalidatePlain);
}

// In panes that can't switch between fitting and their own zoom this only stores the flag.
// Otherwise the agent keeps its current zoom as the starting point and is told whether to fit.
HRESULT KVPane::SetFit(int fit)
{
    if (!m_window || !m_agent)
        return E_FAIL;
    int before = 0;
    GetFitFlag(&before);
    if (GetZoomMode() != OwnOrFittingZoom)
        return m_window->setPaneFit(m_kind, fit);
    if (!before && !fit)
        return S_OK; // fitting again brings back what was scrolled away
    const HRESULT result = m_window->setPaneFit(m_kind, fit);
    m_agent->SetZoom(m_agent->GetZoom(), fit != 0);
    // Must follow the agent's SetZoom(): while the pane fits, GetZoom() reads the result from the
    // agent and stores it in the window.
    GetZoom(&m_lastZoom);
    Invalidate(nullptr, InvalidatePlain);
    return result;
}

HRESULT KVPane::SetZoomPercent(int percent)
{
    // fitThumbnailColumn() leaves a hidden column alone, so it has to be shown before the zoom is
    // set.
    if (IKThumbnailWindow *column = thumbnailWindow())
        column->SetVisible(1);
    // applyZoom() passes the fit flag on to the agent, so fitting must end before a chosen percent
    // can hold.
    if (GetZoomMode() == OwnOrFittingZoom)
        SetFit(0);
    return SetZoom(float(percent));
}

HRESULT KVPane::SetZoomValue(int zoom, int percentFlag)
{
    return percentFlag ? SetZoomPercent(zoom) : SetZoom(float(zoom));
}

// The column belongs to the pane only while the window shows the matching view; in other views
// null keeps this pane from resizing it.
IKThumbnailWindow *KVPane::thumbnailWindow() const
{
    if (!m_window)
        return nullptr;
    int32_t type = 0;
    m_window->get_ViewType(&type);
    const bool shown = (m_kind == ThumbnailsView && type == ViewType::Normal)
        || (m_kind == MasterThumbnailsView && type == ViewType::SlideMaster);
    return shown ? m_window->GetThumbnailWindow() : nullptr;
}

// Slides count from the first number in the page setup, masters from 1: 10 slides starting at 5
// end at 5 - 1 + 10 = 14.
int KVPane::lastThumbnailNumber() const
{
    IPresentation *presentation = documentLayer()->getPresentation();
    int count = 0, first = 1;
    if (m_kind == MasterThumbnailsView) {
        presentation->designs()->getCount(&count);
    } else {
        presentation->slides()->getCount(&count);
        presentation->pageSetup()->getFirstSlideNumber(&first);
    }
    return first - 1 + count;
}

void KVPane::fitThumbnailColumn(float percent)
{
    IKThumbnailWindow *column = thumbnailWindow();
    if (!column || !column->IsVisible() || !m_agent)
        return;
    const double dpi = QGuiApplication::primaryScreen() ? QGuiApplication::primaryScreen()->logicalDotsPerInchX() : 96;
    // 1440 twips are an inch: a slide 14400 twips wide takes 960 pixels at 96 dpi. At 20 percent
    // and a zoomFactor of 1 that leaves 192 pixels, plus those beside the thumbnail.
    const double slide = dpi * getSlideSizeF(documentLayer()->getPresentation()).width() / 1440;
    const int beside = pixelsBesideThumbnails(lastThumbnailNumber());
    const double wanted = slide * percent / traits().zoomFactor / 100 + beside;
    int width = column->GetWidth();
    // A column within half a pixel keeps its width: 222 stays for 222.4, but 222.6 makes it 223.
    if (qAbs(wanted - width) > 0.5)
        width = int(wanted + 0.5);
    // The same for all presentations, whatever the size of their slides: the column would jump from tab to tab.
    column->SetWidthRange(int(beside + 0.5 + SmallestThumbnail * UsualSlideInches * dpi), int(beside + 0.5 + LargestThumbnail * UsualSlideInches * dpi));
    column->SetWidth(width);
    m_agent->SetClientSize(width, m_size.height(), true);
}

// The coordinates are written in either case; they count only when the result is true.
bool KVPane::zoomPoint(double *x, double *y)
{
    // The widget knows where a pinch began.
    zavGetViewZoomPointNotify notify(this);
    FireCoreNotify(&notify);
    *x = notify.point.x;
    *y = notify.point.y;
    return notify.answered;
}

QRectF KVPane::pageRect() const
{
    // The bare slide at the origin serves until the agent offers an IRenderInfo to ask for item 0.
    QRectF page(QPointF(0, 0), getSlideSizeF(documentLayer()->getPresentation()));
    zbase::tv_stdptr<IRenderInfo> info;
    if (m_agent && SUCCEEDED(m_agent->QueryService(iidOf<IRenderInfo>(), info.putVoid())) && info)
        info->GetItemRect(0, &page);
    return page;
}
