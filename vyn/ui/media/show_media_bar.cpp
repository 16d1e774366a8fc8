/*
 * Shows a media bar over a running show. A notification brings the medium's rectangle and graph to
 * attachToMedium(), which finds the widget of the view, places the bar in its window and starts
 * the clock. Each tick then refreshes the bar or, once the pointer is elsewhere, hides it and lets
 * go of the graph.
 */
#include "vyn/ui/media/show_media_bar.h"

#include "core/app/view/view.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/faces.h"

#include <QApplication>

KxVynPlayerMediaBar::KxVynPlayerMediaBar(IKSlideShowWindow *show)
    : MediaControls(nullptr)
    , KxWindowCoreNotify(show, this)
    , m_show(show)
{
    constexpr int Often = 150;
    m_clock.setInterval(Often);
    connect(&m_clock, &QTimer::timeout, this, [this] {
        const QRect bar(mapToGlobal(QPoint()), size());
        // The popup lies outside the bar, and a drag may leave it, so both count as use wherever
        // the pointer is.
        const bool isUsed = isVolumePopupVisible() || QApplication::mouseButtons();
        if (isUsed || m_medium.contains(QCursor::pos()) || bar.contains(QCursor::pos()))
            refresh();
        else
            invisibleBar();
    });
}

bool KxVynPlayerMediaBar::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    if (notify->code == NotifyPlayerMediaBarFirst)
        attachToMedium(*static_cast<zavPlayerMediaBarNotify *>(notify));
    else if (notify->code == NotifyPlayerMediaBarFirst + 1)
        invisibleBar();
    return true;
}

bool KxVynPlayerMediaBar::destroyNotify(zavNotify *notify)
{
    // Deletion waits for the event loop, because this object is still handling the notification.
    if (notify->sender == m_show) {
        invisibleBar();
        deleteLater();
    }
    return true;
}

static QWidget *widgetOf(const IKView *view)
{
    for (QWidget *widget : QApplication::allWidgets()) {
        const auto *found = qobject_cast<KxView *>(widget);
        if (found && found->coreView() == view && found->isVisible())
            return widget;
    }
    return nullptr;
}

void KxVynPlayerMediaBar::attachToMedium(const zavPlayerMediaBarNotify &request)
{
    QWidget *view = widgetOf(request.view);
    if (!view)
        return;
    m_medium = request.rect.toRect();
    auto *graph = static_cast<IKMediaGraph *>(request.control);
    const QRect place = placeBar(m_medium, { view->mapToGlobal(QPoint()), view->size() }, sizeHint());
    QWidget *window = view->window(); // the desk has a style of its own
    const QRect here(window->mapFromGlobal(place.topLeft()), place.size());
    // A repeated request that would change nothing ends here, without hiding and showing the bar
    // again.
    if (isVisible() && window == parentWidget() && here == geometry() && graph == this->graph())
        return;
    // Changing the parent hides a widget and makes its geometry relative to the new one, so
    // setGeometry() and show() follow later.
    setParent(window);
    setGraph(nullptr); // which keeps the volume of the former one
    // The bar takes over the new graph's volume before it gets the graph; the other way round,
    // setGraph() would force the bar's old volume on it.
    const MediaSettings settings = graph->GetSettings();
    setVolume(settings.volume, settings.isMuted);
    setGraph(graph);
    setGeometry(here);
    show();
    raise();
    m_clock.start();
}

QRect KxVynPlayerMediaBar::placeBar(const QRect &medium, const QRect &view, QSize size)
{
    const QRect seen = medium & view;
    constexpr int Margin = 10;
    if (seen.width() > size.width()) {
        // In a view 1920 wide, the usual width is 1280. A medium showing 1200 is too narrow for
        // that and gets 1190.
        const int usual = view.width() * 2 / 3;
        size.setWidth(usual <= seen.width() ? usual : qMax(size.width(), seen.width() - Margin));
    }
    // The icon of a sound is hardly higher than the bar, and is there to be clicked.
    constexpr int HighEnough = 3;
    const bool isIcon = seen.height() < HighEnough * size.height();
    // QRect::bottom() is the last row inside, hence the + 1 for the first row below.
    const int above = seen.top() - size.height(), below = seen.bottom() + 1;
    const int top = !isIcon ? seen.bottom() - size.height() : below + size.height() <= view.bottom() + 1 ? below : above;
    const QPoint corner(seen.center().x() - size.width() / 2, top);
    // If the bar is larger than the view, the room is negative; qMax() makes it 0, and the bar
    // starts at the view's edge.
    const QSize room = view.size() - size;
    return { view.left() + qBound(0, corner.x() - view.left(), qMax(0, room.width())),
        view.top() + qBound(0, corner.y() - view.top(), qMax(0, room.height())), size.width(), size.height() };
}

void KxVynPlayerMediaBar::invisibleBar()
{
    hide();
    m_clock.stop();
    setGraph(nullptr);
}
