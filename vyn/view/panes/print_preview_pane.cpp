/*
 * Lays printed pages out in one column of equal cells, so that scrolling, painting and hit tests
 * can find a page by multiplying or dividing by the cell height. The print service is created on
 * demand and dropped when the document changes. Layout measures it into the first page, the pitch
 * and the count; SetViewRect then derives the visible part and the current page. Painting and the
 * questions of tools rest on these values, so they hold for the last layout only.
 */
#include "vyn/view/panes/print_preview_pane.h"

#include "core/layer/paint_turn.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/painting/slide_frame.h"
#include "vyn/view/panes/drawing_tool.h"

#include <cmath>

constexpr int MarginPixels = 24;

KPrintPreviewPane::~KPrintPreviewPane() = default;

std::unique_ptr<KDrawingTool> KPrintPreviewPane::CreateDrawingTool()
{
    return std::make_unique<KSlideDrawingTool>(m_presentation);
}

// The selected and the shown slide are read at the moment of creation and stay fixed until m_pages
// is reset. The printer's own service is tried first, then the general one. Null if neither comes
// about, so callers have to check.
IPrintService *KPrintPreviewPane::pages()
{
    if (!m_pages) {
        PrintJob job;
        job.choice.selected = m_slides->selectedIndexes();
        job.choice.current = qMax(0, m_slides->shownIndex());
        if (const auto onPrinter = ViewTools::get().printedPages)
            m_pages.attach(onPrinter(m_presentation, job));
        if (!m_pages)
            _vyCreatePrintService(m_presentation, job, m_pages.put());
    }
    return m_pages.get();
}

bool KPrintPreviewPane::WantsNotification(PaneChange kind, unsigned flags)
{
    constexpr unsigned Seen = PrintedPagesChanged | SlideListChanged | SlideContentChanged | EverythingChanged | LayoutChanged
        | MasterContentChanged;
    return kind == DocumentChanged && flags & Seen;
}

HRESULT KPrintPreviewPane::OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *)
{
    if (kind == SelectionChanged)
        m_readSlide = 0;
    if (kind == DocumentChanged && WantsNotification(kind, flags)) {
        if (flags & PrintedPagesChanged) {
            // Has to happen before the reset below, as both calls look into the old pages. A
            // remembered slide is kept while it is still on the current page; otherwise the first
            // slide of that page is taken, and the view finds it again among the new pages.
            if (!m_readSlide || pageOf(m_readSlide) != m_page)
                m_readSlide = GetCurrentSlideId();
            RequestEnsureVisible();
        }
        m_pages.reset();
        invalidate();
    }
    return S_OK;
}

// ---- Layout ----

HRESULT KPrintPreviewPane::ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom)
{
    const QSizeF paper = pages() ? pages()->GetPageSize() : QSizeF();
    // Also keeps the divisions below from a zero.
    if (paper.isEmpty())
        return E_FAIL;
    // At 96 dpi a client 960 pixels wide leaves (960 - 48) * 1440 / 96 = 13680 twips. Paper of
    // 12240 gives 1.117, cut to 1.11 so that rounding can't push the page over the margin.
    const double x = (client.width() - 2 * MarginPixels) * 1440 / dpiX / paper.width();
    const double y = (client.height() - 2 * MarginPixels) * 1440 / dpiY / paper.height();
    *zoom = std::floor(qBound(0.1, qMin(x, y), 4.) * 100) / 100;
    return S_OK;
}

HRESULT KPrintPreviewPane::Layout(bool fitZoom, KCoordService *coord, const QRectF &client)
{
    if (!pages())
        return E_FAIL;
    double zoom = 1;
    if (fitZoom && SUCCEEDED(ComputeFitZoom(coord->dpiX, coord->dpiY, client, &zoom)))
        coord->scaleX = coord->scaleY = zoom;
    // Only after the scale is set, since the same pixels are more twips at a smaller zoom.
    const QSizeF paper = m_pages->GetPageSize(), view = coord->twipsOfView(client.size().toSize());
    m_margin = coord->twipsOfPixels(MarginPixels);
    // Centres a page that fits, else leaves just the margin. With a room of 20000, a margin of 360
    // and a page of 15840, it begins at 2080 and the pitch becomes 2080 + 15840 + 2080 = 20000,
    // exactly the view.
    const auto place = [&](double page, double room) { return page < room - 2 * m_margin ? (room - page) / 2 : m_margin; };
    m_first = { { place(paper.width(), view.width()), place(paper.height(), view.height()) }, paper };
    m_pitch = m_first.top() + paper.height() + m_first.top();
    m_count = m_pages->GetPageCount();
    return S_OK;
}

QRectF KPrintPreviewPane::pageRect(int page) const
{
    return m_first.translated(0, page * m_pitch);
}

QSizeF KPrintPreviewPane::GetContentExtent() const
{
    // Without a page there is nothing to scroll.
    return m_count ? QSizeF(m_first.width() + 2 * m_margin, m_count * m_pitch) : QSizeF();
}

// Sets the vertical position only. Fails if the slide isn't printed, and then the position is
// untouched.
HRESULT KPrintPreviewPane::GetEnsurePosition(const QRectF &, QPointF *position) const
{
    int id = m_readSlide;
    if (ISlideBase *shown = id ? nullptr : m_slides->shownSlide())
        shown->getSlideId(&id);
    const int page = pageOf(id);
    if (page < 0)
        return E_FAIL;
    position->ry() = page * m_pitch;
    return S_OK;
}

int KPrintPreviewPane::pageOf(int slideId) const
{
    for (int i = 0; m_pages && i < m_pages->GetSlideCount(); ++i) {
        int id = 0;
        m_pages->GetSlide(i)->getSlideId(&id);
        if (id == slideId)
            return m_pages->GetPageOfSlide(i);
    }
    return -1;
}

/// A page that is seen whole stops where it is seen alone.
double KPrintPreviewPane::SnapVertical(double position) const
{
    // The 1 forgives rounding between pixels and twips. With a pitch of 20000, 29000 snaps back to
    // 20000 and 31000 on to 40000.
    return m_pitch > 0 && m_visible.height() + 1 >= m_pitch ? std::round(position / m_pitch) * m_pitch : position;
}

void KPrintPreviewPane::GetVerticalSteps(const QRectF &visible, int *line, int *page) const
{
    const bool whole = visible.height() + 1 >= m_pitch;
    *line = int(whole ? m_pitch : visible.height() / 10);
    *page = int(whole ? m_pitch : visible.height() * 0.9);
}

HRESULT KPrintPreviewPane::SetViewRect(KCoordService *coord, const QRectF &client)
{
    const QPointF corner(-coord->offsetX / coord->pixelsX(), -coord->offsetY / coord->pixelsY());
    m_visible = { corner, coord->twipsOfView(client.size().toSize()) };
    // Where the upper part of the view is, people read.
    const double read = m_visible.top() + m_visible.height() / 3;
    // With a pitch of 20000 and a view of the same height at 15000, the reading point is 21666, so
    // page 1 is current although page 0 is still partly seen.
    m_page = m_pitch > 0 ? qBound(0, int(read / m_pitch), qMax(0, m_count - 1)) : 0;
    return S_OK;
}

// ---- Painting ----

HRESULT KPrintPreviewPane::Paint(zpt::PainterExt *painter, const QSize &)
{
    PaintTurn(PaintTurn::Endless, PaintTurn::TimeAtOnce).run([&] {
        for (int page = 0; page < m_count && pages(); ++page) {
            const QRectF sheet = pageRect(page);
            if (!sheet.intersects(m_visible))
                continue;
            painter->save();
            // The frame is drawn before the clip, which would cut it at the sheet's edge. The clip
            // in turn comes before the translation, because the sheet is given in the pane's
            // coordinates.
            drawSlideFrame(painter, sheet, Qt::white);
            (*painter)->setClipRect(sheet, Qt::IntersectClip);
            painter->translate(sheet.topLeft());
            m_pages->DrawPage(page, painter);
            painter->restore();
        }
    });
    return S_OK;
}

// ---- For tools and commands ----

int KPrintPreviewPane::GetPageCount()
{
    return pages() ? m_pages->GetPageCount() : 0;
}

// Relies on slides coming in the order of their pages. If they begin on pages 0, 2 and 5 and page
// 3 is current, the second slide is the answer; of several on one page, the first.
int KPrintPreviewPane::GetCurrentSlideId()
{
    int id = 0;
    for (int i = 0; pages() && i < m_pages->GetSlideCount(); ++i) {
        const int page = m_pages->GetPageOfSlide(i);
        if (page > m_page)
            break; // the one before goes on here
        m_pages->GetSlide(i)->getSlideId(&id);
        if (page == m_page)
            break;
    }
    return id;
}

HRESULT KPrintPreviewPane::GetCurrentIndex(int *out)
{
    *out = m_page;
    return S_OK;
}

// The point is changed only on a hit, and keeps its values where -1 is returned.
int KPrintPreviewPane::HitTestPage(int *x, int *y)
{
    for (int page = 0; page < m_count; ++page) {
        const QRectF sheet = pageRect(page);
        if (!sheet.contains(*x, *y))
            continue;
        *x -= int(sheet.x());
        *y -= int(sheet.y());
        return page;
    }
    return -1;
}

QPoint KPrintPreviewPane::PositionOf(int page, const QPoint &point)
{
    const QSizeF visible = m_visible.size();
    // The view stays within the page's cell. With a pitch of 20000 and a view 8000 high, page 1
    // allows 20000 to 32000; a view higher than the cell allows only its top.
    const double top = page * m_pitch, last = qMax(top, top + m_pitch - visible.height());
    const QPointF middle = pageRect(page).topLeft() + point;
    return QPointF(qMax(0., middle.x() - visible.width() / 2), qBound(top, middle.y() - visible.height() / 2, last)).toPoint();
}
