/*
 * Turns a new size or zoom, a scroll, or a change of document or selection into a layout of one
 * pane, and hands painting and hit tests on to it. The routes meet in relayout(), which calls
 * Layout(), UpdateScrollBars() and SetViewRect() in that order on the agent's coordinate service.
 * Panes that are not item panes may have a layout postponed to the end of the event loop's turn,
 * so Paint(), HitTest() and QueryService() call settle() first to catch up.
 */
#include "vyn/view/panes/pane_agent.h"

#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/paint/painter_ext.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/painting/slide_frame.h"
#include "vyn/view/painting/slide_painting.h"

using zbase::KComObject;

namespace {

/// The same behind the slides of all panes.
struct PaneBackground {
    // Both zero means that no colours are chosen, and GetBackgroundColors() then asks the theme.
    QRgb top = 0, bottom = 0;
} background;

// Stores no answers, so two calls may differ if the pane was laid out in between. The calls do not
// run settle() themselves; QueryService() does so before it hands this object out.
class KRenderInfo : public IRenderInfo {
    Z_MAP_BEGIN(KRenderInfo)
    Z_ITEM(IRenderInfo)
    Z_MAP_END
public:
    /// The pane lives as long as its agent, and whoever asks that one.
    explicit KRenderInfo(ICoordCore *pane)
        : m_pane(pane)
    {
    }
    virtual ~KRenderInfo() = default;
    HRESULT GetItemRect(int index, QRectF *out) override { return m_pane->GetItemRect(index, out); }
    HRESULT GetCellRect(int index, QRectF *out) override { return m_pane->GetCellRect(index, out); }
    HRESULT GetSectionRect(int index, QRectF *out) override { return m_pane->GetSectionRect(index, out); }
    HRESULT GetCurrentIndex(int *out) override { return m_pane->GetCurrentIndex(out); }
    HRESULT GetVisibleRange(int *first, int *last) override { return m_pane->GetVisibleRange(first, last); }

private:
    ICoordCore *m_pane;
};

}

KPaneAgent::KPaneAgent(KPaneBase *pane)
    : m_pane(pane)
    , m_coord(zbase::adoptPtr<KCoordService>(KComObject<KCoordService>::create()))
{
}

HRESULT KPaneAgent::relayout(bool fit, int message, int request, int position)
{
    // An empty size succeeds without touching the pane and leaves m_isStale set; the next real
    // size from SetClientSize() brings the layout.
    if (m_size.isEmpty())
        return S_OK;
    if (message != ShowWholePage) {
        m_isStale = false;
        m_pane->Layout(fit, m_coord.get(), client());
    }
    // Whoever opens a list sees first what is selected, whatever sizes and zooms it goes through until then.
    if (!m_isSeen && m_pane->IsItemPane() && (message == ScrollUpdate || message == ZoomChanged)) {
        // Has to precede UpdateScrollBars(), which is to start from this position. After the first
        // Paint() the position is left alone.
        m_pane->SetScrollPosition(m_size, m_coord.get(), {});
        m_pane->RequestEnsureVisible();
    }
    m_pane->UpdateScrollBars(m_size, m_coord.get(), message, request, position);
    return m_pane->SetViewRect(m_coord.get(), client());
}

// The first change of a turn is laid out at once, and later ones just set m_isStale. A thousand
// calls in a row cost two layouts, unless a settle() in between adds one.
void KPaneAgent::relayoutInTurn()
{
    if (m_isTurnBegun) {
        m_isStale = true;
        return;
    }
    // Set before relayout(), so a change reported from inside that layout is postponed instead of
    // nesting another one.
    m_isTurnBegun = true;
    // With m_turn as context object, Qt drops the queued call if the agent is destroyed first.
    QMetaObject::invokeMethod(&m_turn, [this] {
        // Cleared first, so a change raised during settle() opens a turn of its own.
        m_isTurnBegun = false;
        settle();
    }, Qt::QueuedConnection);
    relayout(false, ScrollUpdate, 0, 0);
}

void KPaneAgent::settle()
{
    if (m_isStale)
        relayout(false, ScrollUpdate, 0, 0);
}

HRESULT KPaneAgent::Paint(zpt::PainterExt *painter)
{
    settle();
    if (m_size.isEmpty())
        return S_OK;
    m_isSeen = true;
    QRgb top = 0, bottom = 0;
    GetBackgroundColors(&top, &bottom);
    // The background is measured in client pixels and needs no transform; PreparePainter() then
    // sets the coordinates for the pane.
    painter->resetTransform();
    drawPaneBackground(painter, QRect({}, m_size), top, bottom);
    m_coord->PreparePainter(painter);
    return m_pane->Paint(painter, m_size);
}

HRESULT KPaneAgent::LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more)
{
    return m_pane->LoadPendingPreviews(dirty, loaded, more);
}

HRESULT KPaneAgent::HitTest(int x, int y, ZavHitTest *out)
{
    settle();
    return m_pane->HitTest(x, y, m_coord.get(), out);
}

// With fit the given zoom is ignored, Layout() is told to fit, and the call counts as a change in
// any case.
HRESULT KPaneAgent::SetZoom(double zoom, bool fit)
{
    const double before = m_coord->scaleX;
    if (!fit) {
        m_coord->scaleX = m_coord->scaleY = zoom;
        // The pane rounds it, as it did with the one before.
        if (!m_size.isEmpty())
            m_pane->Layout(false, m_coord.get(), client());
    }
    // Compared after the pane's rounding: if 0.503 is asked for and comes out as the 0.5 of
    // before, this is a plain ScrollUpdate and PaneZoomChanged is not sent.
    const bool changed = fit || !qFuzzyCompare(before, m_coord->scaleX);
    relayout(fit, changed ? int(ZoomChanged) : int(ScrollUpdate), 0, 0);
    if (changed)
        m_pane->OnPaneUpdate(PaneZoomChanged, 0, nullptr);
    return S_OK;
}

HRESULT KPaneAgent::ComputeFitZoom(double *zoom)
{
    return m_pane->ComputeFitZoom(m_coord->dpiX, m_coord->dpiY, client(), zoom);
}

HRESULT KPaneAgent::Refresh(int message, int request, int position)
{
    return relayout(false, message, request, position);
}

HRESULT KPaneAgent::SetClientSize(int width, int height, bool fit)
{
    // An unchanged size returns here even with fit set, so a repeated fit has to go through
    // SetZoom().
    if (m_size == QSize(width, height))
        return S_OK;
    if (m_size.isEmpty())
        m_pane->RequestEnsureVisible();
    m_size = { width, height };
    m_pane->OnPaneUpdate(PaneSizeChanged, 0, nullptr);
    return relayout(fit, ScrollUpdate, 0, 0);
}

HRESULT KPaneAgent::Notify(unsigned flags, const SlideChange *change)
{
    constexpr unsigned WithFollowers = LayoutChanged | MasterContentChanged;
    constexpr unsigned All = SlideListChanged | EverythingChanged; // slides show their number
    KPresCache *pictures = KPresCache::GetInstance(m_pane->presentation());
    // With content changed and slide id 7, slide 7 alone is marked; if SlideListChanged is set
    // too, all pictures become stale.
    const bool one = change && change->slideId && !(flags & All);
    if (one && flags & (SlideContentChanged | WithFollowers))
        pictures->markStale(change->slideId, flags & WithFollowers);
    else if (flags & (SlideContentChanged | WithFollowers | All))
        pictures->markAllStale();
    m_pane->OnPaneUpdate(DocumentChanged, flags, change);
    if (flags && m_pane->WantsNotification(DocumentChanged, flags))
        m_pane->IsItemPane() ? void(relayout(false, ScrollUpdate, 0, 0)) : relayoutInTurn();
    return S_OK;
}

HRESULT KPaneAgent::NotifySelection(unsigned flags)
{
    constexpr unsigned TextAlone = 1, PageMay = 2;
    m_pane->OnPaneUpdate(SelectionChanged, flags, nullptr);
    // An exact comparison: with PageMay set as well, flags are 3 and the view still follows the
    // selection.
    if (flags == TextAlone && m_pane->IsFocused())
        return S_OK;
    m_pane->RequestEnsureVisible();
    if (m_pane->WantsNotification(SelectionChanged, flags))
        return relayout(false, flags & PageMay ? int(PageMoved) : int(ScrollUpdate), 0, 0);
    m_pane->UpdateScrollBars(m_size, m_coord.get(), ScrollUpdate, 0, 0);
    return m_pane->SetViewRect(m_coord.get(), client());
}

HRESULT KPaneAgent::SetDocumentControl(VynAbstractDocumentControl *control)
{
    m_pane->SetDocumentControl(control);
    return S_OK;
}

HRESULT KPaneAgent::QueryService(const GUID &id, void **out)
{
    *out = nullptr;
    settle();
    if (id == iidOf<ICoordService>())
        return m_coord->QueryInterface(id, out);
    if (id == iidOf<IThumbnailTool>())
        return QueryInterface(id, out);
    if (id == iidOf<IRenderInfo>()) {
        *out = static_cast<IRenderInfo *>(KComObject<KRenderInfo>::create(m_pane.get()));
        // Each request makes a new object, and the reference from create() passes to the caller,
        // who has to release it.
        return S_OK;
    }
    return m_pane->QueryInterface(id, out);
}

HRESULT KPaneAgent::SetPaneVisible(bool visible)
{
    m_pane->SetShown(visible);
    // Showing lays out with fit, so a zoom set earlier may be replaced.
    return visible ? relayout(true, ScrollUpdate, 0, 0) : S_OK;
}

HRESULT KPaneAgent::ScrollToRect(const QRect &twips)
{
    // The layout comes first so that the target is found at the current size and zoom, and
    // SetViewRect() last so that it takes the new position.
    m_pane->Layout(false, m_coord.get(), client());
    m_pane->ScrollToRect(m_size, m_coord.get(), twips);
    return m_pane->SetViewRect(m_coord.get(), client());
}

HRESULT KPaneAgent::ScrollTo(const QPoint &twips)
{
    m_pane->Layout(false, m_coord.get(), client());
    m_pane->SetScrollPosition(m_size, m_coord.get(), twips);
    return m_pane->SetViewRect(m_coord.get(), client());
}

HRESULT KPaneAgent::ScrollToSlide(int index)
{
    QRectF cell;
    const HRESULT result = m_pane->GetCellRect(index, &cell);
    return SUCCEEDED(result) ? ScrollTo(cell.topLeft().toPoint()) : result;
}

HRESULT KPaneAgent::SetResolution(double dpiX, double dpiY)
{
    // Stored without a layout; ComputeFitZoom() and the next layout pick the values up.
    m_coord->dpiX = dpiX;
    m_coord->dpiY = dpiY;
    return S_OK;
}

HRESULT KPaneAgent::GetResolution(double *dpiX, double *dpiY)
{
    *dpiX = m_coord->dpiX;
    *dpiY = m_coord->dpiY;
    return S_OK;
}

void KPaneAgent::SetBackgroundColors(QRgb top, QRgb bottom)
{
    background.top = top;
    background.bottom = bottom;
}

void KPaneAgent::GetBackgroundColors(QRgb *top, QRgb *bottom)
{
    // One non-zero colour is enough for both to be used as given. Opaque black is 0xff000000 and
    // counts as chosen, while a pair of zeros does not.
    const bool chosen = background.top || background.bottom;
    const QRgb usual = chosen ? 0 : getThemeColor("Control", "window", Qt::lightGray).rgba();
    *top = chosen ? background.top : usual;
    *bottom = chosen ? background.bottom : usual;
}
