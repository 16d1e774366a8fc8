/*
 * Moves the view over the canvas of one page and turns the page when scrolling leaves it.
 * UpdateScrollBars makes a wanted top left corner, in twips of the canvas, out of each message.
 * That corner goes through moveTo, as do those of ScrollToRect and SetScrollPosition: it is
 * limited, stored, shown in the bars and turned into the paint offset. The vertical bar counts
 * through the canvases of all pages, so its value is the page index times the canvas height plus
 * the place inside of the page.
 */
#include "core/layer/input.h"
#include "core/layer/view.h"
#include "core/runtime/typing.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/normal_pane.h"
#include "vyn/view/panes/scroll_handler.h"

#include <cmath>

HRESULT KNormalpaneBase::UpdateScrollBars(
    const QSize &client, KCoordService *coord, int message, int request, int position)
{
    if (m_canvas.isEmpty())
        return E_FAIL;
    IKView *view = m_host->view();
    // m_position counts from m_home, so the sum is the place on the canvas. Messages without a
    // case of their own keep it and only have it limited again.
    QPointF at = m_home + m_position;
    switch (message) {
    case ScrolledHorizontally: at.rx() = view->GetFirstScrollBar()->value(); break;
    case ScrolledVertically: {
        const double y = scrolledVertically(view->GetSecondScrollBar()->value(), request, client, coord);
        // Put together anew, since a change of page runs Layout in between and the sum from above
        // may be out of date.
        at = { m_home.x() + m_position.x(), y };
        break;
    }
    // Here request and position carry the x and y of the pointer, in device pixels.
    case ScrollRepeat: at = scrolledByDragging(QPointF(request, position), coord); break;
    case ZoomChanged: at = zoomed(coord->twipsOfView(client), coord); break;
    case ShowWholePage: at = m_home; break;
    default: break;
    }
    moveTo(at, client, coord);
    return S_OK;
}

void KNormalpaneBase::showPage(int index, const QSize &client, KCoordService *coord)
{
    endTyping(); // the wheel leaves the keys in a field whose value is for the page that people leave
    // The pane may hear of it at once and lay itself out, but not yet for the new position.
    if (ISlideBase *slide = m_slides->slideAt(index)) {
        m_slides->show(slide);
        openSectionOf(index);
    }
    // Without a search for a fitting zoom, so the scale stays as it was. The scroll position is
    // left to the caller, who goes on to moveTo.
    Layout(false, coord, QRectF(QPointF(), QSizeF(client)));
}

/// So that people see in the list of slides where they have come.
void KNormalpaneBase::openSectionOf(int index) const
{
    ISections *sections = m_slides->sections();
    // A notes page has a number of its own.
    ISlide *slide = sections ? m_presentation->slides()->item(index) : nullptr;
    IKSectionsStateInfo *state = m_host->sections();
    // The section found is raised by one for the call: 0 is passed on as 1.
    if (slide && state)
        state->SetSectionExpanded(sections->findSectionOfSlide(numberOf(slide)) + 1, true);
}

/// Answers the position inside of the page that is shown then.
double KNormalpaneBase::scrolledVertically(double value, int request, const QSize &client, KCoordService *coord)
{
    const double visible = coord->twipsOfView(client).height();
    // Worked out at each call, because showPage lays the pane out and the canvas may then have
    // another height.
    const auto end = [&] { return qMax(0., m_canvas.height() - visible); };
    if (request >= LineUp && request <= PageDown) {
        constexpr double Millimetre = 57;
        // With canvases 10000 high and page 2 shown, a bar value of 19900 gives y = -100, which is
        // above the page.
        const double before = m_home.y() + m_position.y(), y = value - m_index * m_canvas.height();
        if (y < 0) {
            // A step from further inside stops at the edge first, and only the next one turns the
            // page. So nobody skips the last lines by a large step.
            if (before > Millimetre || m_index <= 0)
                return 0;
            showPage(m_index - 1, client, coord);
            // Going back enters the previous page at its bottom, where reading upwards goes on.
            return end();
        }
        if (y > end()) {
            if (before < end() - Millimetre || m_index + 1 >= m_pageCount)
                return end();
            showPage(m_index + 1, client, coord);
            return 0;
        }
        return y;
    }
    // A dragged bar shows the page that takes up most of the view.
    int page = int(value / m_canvas.height());
    double y = value - page * m_canvas.height();
    // With a canvas of 10000 and 4000 visible, end() is 6000. A value of 8500 lies 2500 beyond it,
    // more than half the view, so the next page is taken; 7500 stays on this page, at 6000.
    if (y - end() > visible / 2)
        ++page;
    page = qMax(0, qMin(page, m_pageCount - 1));
    if (page == m_index)
        return qMin(y, end());
    showPage(page, client, coord);
    return 0;
}

constexpr double AutoScrollBand = 100;

// Takes twips of the canvas. A point outside of the view counts too, as long as it is on the
// canvas, and one axis is enough.
bool KNormalpaneBase::IsInAutoScrollZone(int x, int y)
{
    const QRectF visible = visibleArea();
    const auto near = [](double at, double begin, double end, double canvas) {
        return (at < begin + AutoScrollBand && at >= 0) || (at > end - AutoScrollBand && at <= canvas);
    };
    return near(x, visible.left(), visible.right(), m_canvas.width())
        || near(y, visible.top(), visible.bottom(), m_canvas.height());
}

// Moves by one line step on each axis whose band holds the pointer, so a corner scrolls both ways.
// The canvas is not looked at here; moveTo limits the result.
QPointF KNormalpaneBase::scrolledByDragging(const QPointF &device, const KCoordService *coord) const
{
    const QRectF visible = visibleArea();
    const QPointF point = coord->toTwips(device);
    const auto step = [](double at, double begin, double end, const IKScrollBar *bar) {
        return at < begin + AutoScrollBand ? -bar->lineStep() : at > end - AutoScrollBand ? bar->lineStep() : 0;
    };
    IKView *view = m_host->view();
    return visible.topLeft()
        + QPointF(step(point.x(), visible.left(), visible.right(), view->GetFirstScrollBar()),
            step(point.y(), visible.top(), visible.bottom(), view->GetSecondScrollBar()));
}

QPointF KNormalpaneBase::zoomed(const QSizeF &visible, const KCoordService *coord) const
{
    double x = 0, y = 0;
    // m_zoom is 0 until the first moveTo, so the first update does not count as a change and
    // centres the page.
    const bool changed = m_zoom > 0 && !qFuzzyCompare(m_zoom, coord->scaleX);
    if (changed && m_host->zoomPoint(&x, &y)) {
        // What lies under the pointer stays there.
        const double before = 1440 / m_zoom, now = 1440 / coord->scaleX;
        // Pixel 480 at 96 dpi lies 7200 twips into the view at zoom 1 and 3600 at zoom 2, so the
        // view moves right by 3600. m_seen counts from the page, so it holds even if the page now
        // lies elsewhere on the canvas.
        return m_page.topLeft() + m_seen.topLeft()
            + QPointF(x * (before - now) / coord->dpiX, y * (before - now) / coord->dpiY);
    }
    const bool isWhole = visible.width() >= m_page.width() && visible.height() >= m_page.height();
    // Selected shapes are worth centring only if the new zoom cuts the page off.
    const QRectF shapes = changed && !isWhole ? selectedShapes() : QRectF();
    const QPointF centre = shapes.isNull() ? m_page.center() : m_page.topLeft() + shapes.center();
    return centre - QPointF(visible.width(), visible.height()) / 2;
}

void KNormalpaneBase::moveTo(QPointF position, const QSize &client, KCoordService *coord)
{
    const QSizeF visible = coord->twipsOfView(client);
    // The inner qMax keeps the upper bound from falling below 0 when the view is larger than the
    // canvas.
    position.rx() = qBound(0., position.x(), qMax(0., m_canvas.width() - visible.width()));
    position.ry() = qBound(0., position.y(), qMax(0., m_canvas.height() - visible.height()));
    m_position = position - m_home;
    m_seen = { position - m_page.topLeft(), visible };
    // Replaced only now, since zoomed needs the scale of the update before.
    m_zoom = coord->scaleX;

    const auto show = [](IKScrollBar *bar, double extent, double seen, double at, int linesInView) {
        constexpr double Rounding = 2;
        const bool needed = extent > seen + Rounding;
        ConfigureScrollBar(bar, needed ? extent : 0, seen, at, int(seen / linesInView), int(seen));
        bar->setEnabled(needed);
        bar->setVisible(needed);
    };
    IKView *view = m_host->view();
    show(view->GetFirstScrollBar(), m_canvas.width(), visible.width(), position.x(), 4);
    // Page 1 of three, each 10000 high, at position 500 gives 10500 of 30000. With several pages
    // the bar can thus be needed although one page fits.
    show(view->GetSecondScrollBar(), m_pageCount * m_canvas.height(), visible.height(),
        qMax(0, m_index) * m_canvas.height() + position.y(), 30);

    // The page begins at a whole pixel, else its text would look different after every step.
    const auto offset = [](double page, double at, double pixels) {
        // A page at 1003 seen from 500, at 0.1 pixels a twip, begins at 50.3 and is rounded to 50.
        // The offset becomes 50 - 100.3 = -50.3, as painting adds the page's own 100.3 again.
        return wholePixels((page - at) * pixels) - page * pixels;
    };
    const QPointF moved(
        offset(m_page.x(), position.x(), coord->pixelsX()), offset(m_page.y(), position.y(), coord->pixelsY()));
    if (moved == QPointF(coord->offsetX, coord->offsetY))
        return;
    coord->offsetX = moved.x();
    coord->offsetY = moved.y();
    invalidate();
}

HRESULT KNormalpaneBase::ScrollToRect(const QSize &client, KCoordService *coord, const QRect &twips)
{
    const QRectF visible = visibleArea();
    moveTo({ scrolledToRange(visible.x(), visible.width(), twips.x(), twips.x() + twips.width()),
               scrolledToRange(visible.y(), visible.height(), twips.y(), twips.y() + twips.height()) },
        client, coord);
    return S_OK;
}

HRESULT KNormalpaneBase::SetScrollPosition(const QSize &client, KCoordService *coord, const QPoint &twips)
{
    // The point counts from the corner of the canvas, not from m_home.
    moveTo(twips, client, coord);
    return S_OK;
}
