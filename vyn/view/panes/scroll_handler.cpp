/*
 * Decides which part of a pane's contents is seen, and writes that place to both scroll bars and
 * to the pixel offset of the coordinate service. Updates, explicit positions and rectangles to
 * show take one path: a wanted position in twips goes to moveTo, which clamps it, stores it in
 * m_place, sets up the bars and repaints if the offset changed. m_left keeps an earlier place
 * while several window sizes are tried, and a real scroll drops it.
 */
#include "vyn/view/panes/scroll_handler.h"

#include "core/layer/input.h"
#include "core/layer/view.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"

#include <cmath>

double scrolledToRange(double position, double visible, double a, double b)
{
    if (a < position)
        return a;
    // A range larger than the view is shown from its start. With position 0 and visible 100, the
    // range 150 to 180 gives min(150, 80) = 80, and 150 to 400 gives min(150, 300) = 150.
    return b > position + visible ? qMin(a, b - visible) : position;
}

void ConfigureScrollBar(IKScrollBar *bar, double extent, double visible, double position, int line, int page)
{
    constexpr double Most = 1e9; // what lies farther away was put there by no hand
    bar->setMinimum(0);
    bar->setPageSize(int(qMin(visible, Most)));
    bar->setMaximum(int(qMin(extent, Most)));
    bar->setLineStep(qMax(1, line));
    bar->setPageStep(qMax(1, page));
    bar->setValue(int(qBound(-Most, position, Most)));
}

HRESULT KScrollHandler::RequestEnsureVisible()
{
    m_ensureVisible = true;
    return S_OK;
}

void KScrollHandler::GetVerticalSteps(const QRectF &visible, int *line, int *page) const
{
    *line = int(visible.height() / 10);
    *page = int(visible.height() * 0.9);
}

HRESULT KScrollHandler::UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int)
{
    IKView *view = m_host->view();
    const bool isAsked = std::exchange(m_ensureVisible, false);
    if (message == ScrolledHorizontally || message == ScrolledVertically)
        m_left.reset();
    // moveTo clamps m_place at each size that is tried. Starting from the left place keeps those
    // clamps from adding up.
    const Place before = m_left ? m_left->place : m_place;
    QPointF position = before.position;
    // What was seen stays seen at another zoom.
    const double height = GetContentExtent().height();
    // Contents that grew from 1000 to 1500 twips move position 200 to 300. A height of 0, as
    // before the first update, can't be divided by.
    if (before.zoom != coord->scaleX && before.contentHeight > 0)
        position.ry() *= height / before.contentHeight;
    m_place.zoom = coord->scaleX;
    m_place.contentHeight = height;

    if (message == ScrolledHorizontally)
        position.rx() = view->GetFirstScrollBar()->value();
    if (message == ScrolledVertically) {
        position.ry() = view->GetSecondScrollBar()->value();
        // A dragged bar would jerk, and nothing may keep people from the end.
        const double behind = position.y() + coord->twipsOfView(client).height();
        if (request >= LineUp && request <= PageDown && behind + 1 < height)
            position.ry() = SnapVertical(position.y());
    }
    // At the size that was left, the old place is kept as it was; only other sizes look for the
    // current item. The result isn't tested, so an override that fails must leave position alone.
    if (isAsked || (m_left && m_left->showsCurrent && m_left->client != client))
        GetEnsurePosition(QRectF(position, coord->twipsOfView(client)), &position);
    if (isAsked)
        m_left.reset();
    moveTo(position, client, coord);
    return S_OK;
}

void KScrollHandler::leavePlace(const QSize &client, bool showsCurrent)
{
    if (!m_left)
        m_left = { m_place, client, showsCurrent };
}

void KScrollHandler::moveTo(QPointF position, const QSize &client, KCoordService *coord)
{
    IKView *view = m_host->view();
    IKScrollBar *horizontal = view->GetFirstScrollBar(), *vertical = view->GetSecondScrollBar();
    const QSizeF visible = coord->twipsOfView(client), extent = GetContentExtent();
    // One twip of slack keeps rounding from calling up a bar. It also keeps the upper bounds given
    // to qBound below from being negative.
    const bool wide = extent.width() >= visible.width() + 1, high = extent.height() >= visible.height() + 1;
    position.rx() = wide ? qBound(0., position.x(), extent.width() - visible.width()) : 0;
    position.ry() = high ? qBound(0., position.y(), extent.height() - visible.height()) : 0;
    m_place.position = position;

    ConfigureScrollBar(horizontal, wide ? extent.width() : 0, visible.width(), position.x(), int(visible.width() / 10),
        int(visible.width() * 0.9));
    int line = 0, page = 0;
    GetVerticalSteps(QRectF(position, visible), &line, &page);
    ConfigureScrollBar(vertical, high ? extent.height() : 0, visible.height(), position.y(), line, page);

    const auto show = [](IKScrollBar *bar, BarPolicy policy, bool needed) {
        bar->setVisible(policy == AlwaysShown || (policy == ShownWhenNeeded && needed));
    };
    show(horizontal, GetHorizontalBarPolicy(), wide);
    show(vertical, GetVerticalBarPolicy(),
        high || (vertical->isVisible() && !FitsWithoutVerticalBar(client, coord, vertical->thickness(19))));

    // Whole pixels: what is drawn once may be moved.
    const QPointF offset(-std::round(position.x() * coord->pixelsX()), -std::round(position.y() * coord->pixelsY()));
    // m_place keeps the fraction, so moves of less than a pixel add up although they repaint
    // nothing yet.
    if (offset == QPointF(coord->offsetX, coord->offsetY))
        return;
    coord->offsetX = offset.x();
    coord->offsetY = offset.y();
    invalidate();
}

HRESULT KScrollHandler::ScrollToRect(const QSize &client, KCoordService *coord, const QRect &twips)
{
    const QSizeF visible = coord->twipsOfView(client);
    m_left.reset();
    // QRect::right() is one less than left plus width, hence the sums.
    moveTo({ scrolledToRange(m_place.position.x(), visible.width(), twips.left(), twips.left() + twips.width()),
               scrolledToRange(m_place.position.y(), visible.height(), twips.top(), twips.top() + twips.height()) },
        client, coord);
    return S_OK;
}

HRESULT KScrollHandler::SetScrollPosition(const QSize &client, KCoordService *coord, const QPoint &twips)
{
    m_left.reset();
    moveTo(twips, client, coord);
    return S_OK;
}
