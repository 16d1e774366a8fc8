/*
 * Turns the mouse events that Qt makes from touches into scrolling, dragging, a click or a menu. A
 * press that may mean several of these is kept back as a copy; moving, waiting or lifting then
 * decides, and tell() delivers it late if the widget is to have it after all. m_state carries that
 * decision from press() over move() and timerEvent() to release(). Events sent from here come past
 * takes() again and get through because m_isTelling is set or because they carry no touch source.
 */
#include "core/app/application/finger.h"

#include "core/app/gallery/gradient_stops.h"

#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QScrollBar>
#include <QTapAndHoldGesture>
#include <QTouchEvent>
#include <QWheelEvent>

#include <private/qcoreapplication_p.h>

static bool canScroll(const QAbstractScrollArea *area)
{
    const auto hasWay = [](const QScrollBar *bar) { return bar->minimum() < bar->maximum(); };
    return hasWay(area->verticalScrollBar()) || hasWay(area->horizontalScrollBar());
}

/// What a finger that moves on this widget scrolls. Sliders and the like inside of it are moved themselves.
static QWidget *scrolledBy(QWidget *widget)
{
    // The walk ends at a window, so a finger in a dialog doesn't scroll the window that the dialog
    // belongs to.
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        if (qobject_cast<QMenu *>(widget)) // who pushes it chooses nothing, whether or not it can scroll
            return widget;
        if (dynamic_cast<FingerGround *>(widget) || qobject_cast<QAbstractSlider *>(widget) || qobject_cast<QAbstractSpinBox *>(widget)
            || qobject_cast<QLineEdit *>(widget) || qobject_cast<KGradientBar *>(widget))
            return nullptr;
        const auto *area = qobject_cast<QAbstractScrollArea *>(widget);
        // An area whose content fits is passed over, and the finger scrolls the next one around
        // it.
        if (area && canScroll(area))
            return widget;
    }
    return nullptr;
}

/// Only presses of the display bring the keys along.
static void sendAsDisplay(QWidget *receiver, QMouseEvent *event)
{
    // sendEvent() would clear the flag again, so the event goes to notify() directly.
    QCoreApplicationPrivate::setEventSpontaneous(event, true);
    qApp->notify(receiver, event);
}

bool Finger::takes(QWidget *receiver, const QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::TouchBegin || type == QEvent::TouchUpdate) {
        const bool isAlone = static_cast<const QTouchEvent *>(event)->touchPoints().size() == 1;
        // Over swallows the moves and the release too, as the widget never got the press. In Held
        // and Told it has got it, so the state stays and the release still reaches it.
        if (!isAlone && (m_state == Waits || m_state == Scrolls)) {
            m_hold.stop();
            m_state = Over;
        }
        return false;
    }
    if (type == QEvent::TouchCancel)
        m_isCancelled = true;
    if (m_isTelling || (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease))
        return false;
    const auto &mouse = *static_cast<const QMouseEvent *>(event);
    if (mouse.source() == Qt::MouseEventNotSynthesized)
        return false;
    return type == QEvent::MouseMove ? move(mouse) : type == QEvent::MouseButtonRelease ? release(receiver, mouse) : press(receiver, mouse);
}

bool Finger::press(QWidget *receiver, const QMouseEvent &event)
{
    m_glide.stop();
    m_isCancelled = false;
    m_last = event.globalPos();
    m_ground = dynamic_cast<FingerGround *>(receiver);
    const FingerGround::Use use = m_ground ? m_ground->fingerUse() : FingerGround::AsMouse;
    m_scrolled = m_ground ? nullptr : receiver->rect().contains(event.pos()) ? scrolledBy(receiver) : nullptr;
    if (use == FingerGround::Scrolls)
        m_scrolled = receiver;
    const bool isField = qobject_cast<QLineEdit *>(receiver); // without keys, only the menu pastes
    // Away lets the whole touch through as a mouse, since move() and release() then return false
    // as well, unless the touch is cancelled.
    m_state = m_scrolled || isField || use == FingerGround::MovesObjects ? Waits : Away;
    if (m_state == Away)
        return false;
    m_receiver = receiver;
    m_press = std::make_unique<QMouseEvent>(event);
    m_lastTime = event.timestamp();
    m_speed = m_rest = {};
    m_hold.start(QTapAndHoldGesture::timeout(), this);
    return true;
}

bool Finger::move(const QMouseEvent &event)
{
    if (m_state == Waits) {
        // With a drag distance of 10, a move by (4, 5) makes 9 and still waits, one by (6, 4) ends
        // the waiting.
        if ((event.globalPos() - m_press->globalPos()).manhattanLength() < QApplication::startDragDistance())
            return true;
        m_hold.stop();
        m_state = m_scrolled ? Scrolls : Told;
        if (m_state == Told && !tell())
            return true;
    }
    if (m_state == Held)
        m_state = Told;
    if (m_state == Scrolls) {
        const QPointF way = event.globalPos() - m_last;
        // Half of the old speed stays in: 8 pixels in 16 ms give 0.25 after the first move and
        // 0.375 after the second. At least 1 ms is counted, as two moves may have the same time.
        m_speed = (m_speed + way / qMax(1.0, double(event.timestamp() - m_lastTime))) / 2;
        m_last = event.globalPos();
        m_lastTime = event.timestamp();
        scroll(way);
    }
    return m_state == Scrolls || m_state == Over;
}

bool Finger::release(QWidget *receiver, const QMouseEvent &event)
{
    m_hold.stop();
    const State was = std::exchange(m_state, Away);
    if (m_isCancelled && (event.globalPos() - m_last).manhattanLength() < QApplication::startDragDistance()) {
        // Whoever has the press takes a release elsewhere for no click.
        QMouseEvent lost(event.type(), { -1, -1 }, receiver->mapToGlobal(QPoint(-1, -1)), event.button(), event.buttons(), event.modifiers());
        // In the other states the widget had no press, so it gets no release either.
        if (was == Away || was == Held || was == Told)
            QCoreApplication::sendEvent(receiver, &lost);
        return true;
    }
    constexpr int Frame = 16, Pause = 100; // milliseconds
    if (was == Scrolls && event.timestamp() - m_lastTime < Pause)
        m_glide.start(Frame, this);
    // A tap: the late press goes out first, then false lets this release follow it.
    if (was == Waits && !tell())
        return true;
    if (was == Held && m_receiver) {
        m_isTelling = true;
        // The copy is still marked as a touch, so only m_isTelling gets it past takes(). The
        // release has to arrive before the menu opens, and true keeps it from arriving twice.
        QMouseEvent lifted(event);
        QCoreApplication::sendEvent(m_receiver, &lifted);
        m_isTelling = false;
        openMenu();
        return true;
    }
    return was == Scrolls || was == Over;
}

bool Finger::tell()
{
    m_isTelling = true;
    if (m_receiver)
        sendAsDisplay(m_receiver, m_press.get());
    m_isTelling = false;
    // The press may have deleted the widget, which clears the pointer.
    return m_receiver;
}

void Finger::openMenu()
{
    if (!m_receiver)
        return;
    if (m_ground) { // only a click finds what lies there
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent click(type, m_press->localPos(), m_press->windowPos(), m_press->screenPos(), Qt::RightButton,
                type == QEvent::MouseButtonPress ? Qt::RightButton : Qt::NoButton, m_press->modifiers());
            if (m_receiver)
                sendAsDisplay(m_receiver, &click);
        }
        return;
    }
    if (m_receiver->focusPolicy() & Qt::ClickFocus)
        m_receiver->setFocus(Qt::MouseFocusReason);
    QContextMenuEvent wish(QContextMenuEvent::Mouse, m_press->pos(), m_press->globalPos());
    QCoreApplication::sendEvent(m_receiver, &wish);
}

void Finger::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == m_glide.timerId()) {
        constexpr double Frame = 16, Friction = 0.95, Slow = 0.03;
        // A speed of 0.5 moves 8 pixels in the first frame and falls below 0.03 after 55 frames,
        // in about 0.9 s.
        scroll(m_speed * Frame);
        m_speed *= Friction;
        if (m_speed.manhattanLength() < Slow)
            m_glide.stop();
        return;
    }
    m_hold.stop();
    // Where objects move with the finger, nobody has to hold them first.
    m_state = m_scrolled ? Held : Over;
    if (m_state == Held)
        tell();
    else
        openMenu();
}

void Finger::scroll(const QPointF &way)
{
    if (!m_scrolled)
        return m_glide.stop();
    // Two moves of 0.4 make 0.8, which rounds to 1 pixel and leaves -0.2 for the next.
    m_rest += way;
    const QPoint pixels = m_rest.toPoint();
    if (auto *menu = qobject_cast<QMenu *>(m_scrolled)) {
        const int entry = menu->actionGeometry(menu->actions().value(0)).height();
        // With entries of 24 pixels, three moves by 10 make 30 and turn the wheel once; the other
        // 6 are dropped.
        if (qAbs(pixels.y()) < qMax(1, entry))
            return;
        const QPoint step(0, pixels.y() < 0 ? -QWheelEvent::DefaultDeltasPerStep : int(QWheelEvent::DefaultDeltasPerStep));
        m_rest = {};
        QWheelEvent turn(menu->rect().center(), menu->mapToGlobal(menu->rect().center()), {}, step, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(menu, &turn);
        return;
    }
    m_rest -= pixels;
    if (m_ground)
        return m_ground->scrollBy(pixels);
    // Per item, the bar would count rows, and 30 pixels would skip 30 of them.
    if (auto *list = qobject_cast<QAbstractItemView *>(m_scrolled)) {
        list->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
        list->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    }
    auto *area = static_cast<QAbstractScrollArea *>(m_scrolled.data());
    area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() - pixels.y());
    area->horizontalScrollBar()->setValue(area->horizontalScrollBar()->value() - pixels.x());
}
