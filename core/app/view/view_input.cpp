#include "core/app/view/caret.h"
#include "core/app/view/cursors.h"
#include "core/app/view/ime.h"
#include "core/app/view/keys.h"
#include "core/app/view/pull.h"
#include "core/app/view/view.h"
#include "core/app/view/view_pointer.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/layer/reach.h"

#include <QApplication>
#include <QDrag>
#include <QGestureEvent>
#include <QInputMethod>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QToolTip>

namespace {

constexpr int RestTime = 500; // milliseconds until a resting pointer asks for a tip

int buttonNumber(Qt::MouseButton button)
{
    return button == Qt::LeftButton ? 0 : button == Qt::RightButton ? 1 : button == Qt::MiddleButton ? 2 : -1;
}

bool isUnhandled(HRESULT result)
{
    return result == NotHandled || result == NotRouted;
}

}

ZAV_ShiftState KxView::_QtButtons_to_ZavShiftState(Qt::MouseButtons buttons)
{
    return shiftState(buttons, QApplication::keyboardModifiers());
}

HRESULT KxView::sendMouse(int action, Qt::MouseButton button, ZAV_ShiftState shift, const QPoint &point)
{
    constexpr double Finger = 2.5, Mouse = 1;
    reachOfPointer() = m_pointer->isFinger && m_pointer->button != Qt::NoButton ? Finger : Mouse;
    if (ICursor *cursor = coreCursor())
        cursor->setLastPosition({ point.x(), point.y() });
    return m_event ? m_event->OnMouse(action, buttonNumber(button), shift, point.x(), point.y()) : NotHandled;
}

// ---- Mouse ----

void KxView::press(QMouseEvent *event, bool second)
{
    m_rest.stop();
    if (m_pointer->button == event->button())
        loseRelease();
    // A second button doesn't disturb what the first one does.
    if (m_pointer->button != Qt::NoButton)
        return;
    *m_pointer = { event->button(), event->pos(), false, false, second, true, true, false, event->source() != Qt::MouseEventNotSynthesized };
    m_pointer->now = event->pos();
    m_pointer->since = event->timestamp();
    m_pointer->grip = coreCursor() && isGrip(coreCursor()->cursor());
    const ZAV_ShiftState shift = shiftState(event->buttons(), event->modifiers()) | (second ? SecondPress : 0u);
    const QPointer<KxView> alive(this);
    sendMouse(MousePress, event->button(), shift, event->pos());
    if (second && alive)
        sendMouse(MouseDoubleClick, event->button(), shift, event->pos());
    if (!alive)
        return;
    m_pointer->telling = false;
    if (m_pointer->lost)
        loseRelease();
}

/// Handlers that wait for the release of a button get one when a dialog comes between.
void KxView::loseRelease()
{
    m_pointer->lost = true;
    if (m_pointer->button == Qt::NoButton || m_pointer->telling)
        return;
    const Pointer was = *m_pointer;
    m_pointer->button = Qt::NoButton;
    const ZAV_ShiftState shift = shiftState(Qt::NoButton, Qt::NoModifier) | (was.second ? SecondPress : 0u);
    if (was.dragging)
        sendMouse(MouseDragEnd, was.button, shift, was.now);
    sendMouse(MouseRelease, was.button, shift, was.dragging ? was.now : was.press);
}

void KxView::mousePressEvent(QMouseEvent *event)
{
    press(event, false);
}

void KxView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // The first click of the two may have closed a dialog that lay here.
    if ((event->pos() - m_pointer->press).manhattanLength() <= QApplication::startDragDistance())
        press(event, true);
}

void KxView::startDrag(QMouseEvent *event)
{
    m_pointer->asked = true;
    // Handlers look for what was pressed, which may be smaller than the way the pointer has gone.
    const ZAV_ShiftState shift = shiftState(event->buttons(), event->modifiers());
    const QPoint from = m_pointer->press;
    const Qt::MouseButton button = m_pointer->button;
    const HRESULT answer = sendMouse(MouseDragQuery, button, shift, from);
    if (answer == OwnDragDone) {
        // The release went to the system drag.
        m_pointer->button = Qt::NoButton;
    } else if (answer != NoDrag) {
        m_pointer->dragging = true;
        sendMouse(MouseDragStart, button, shift, from);
        // A drag of the system has had the release, too.
        if (findChild<QDrag *>({}, Qt::FindDirectChildrenOnly))
            m_pointer->button = Qt::NoButton;
    }
}

QPoint KxView::pointer() const
{
    return m_pointer->now;
}

void KxView::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint point = m_pointer->now = event->pos();
    // Buttons that appear beside the pointer must not stay covered.
    if (std::exchange(m_pointer->tip, false))
        QToolTip::hideText();
    // It came up over something that lay on the view and has gone since.
    if (m_pointer->button != Qt::NoButton && !(event->buttons() & m_pointer->button))
        loseRelease();
    if (m_pointer->button == Qt::NoButton) {
        m_rest.start(RestTime, this);
    } else {
        const bool inside = rect().contains(point);
        if (inside != m_pointer->inside) {
            m_pointer->inside = inside;
            if (m_event)
                m_event->OnEvent(inside ? PointerCameBack : PointerLeft, 0, 0);
        }
        if (!m_pointer->asked && (m_pointer->grip ? isPull(m_pointer->press, m_pointer->since, *event) : isDrag(m_pointer->press, *event)))
            startDrag(event);
    }
    sendMouse(MouseMove & 0xFFFF, Qt::NoButton, shiftState(event->buttons(), event->modifiers()), point);
}

void KxView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != m_pointer->button)
        return;
    const Pointer was = *m_pointer;
    m_pointer->button = Qt::NoButton;
    const ZAV_ShiftState shift = shiftState(event->buttons(), event->modifiers()) | (was.second ? SecondPress : 0u);
    if (was.dragging)
        sendMouse(MouseDragEnd, was.button, shift, event->pos());
    const QPointer<KxView> alive(this);
    sendMouse(MouseRelease, was.button, shift, event->pos());
    if (!was.dragging)
        sendMouse(MouseClick, was.button, shift, event->pos());
    // Keys on the screen, for whoever has no others at hand.
    if (alive && was.isFinger)
        QGuiApplication::inputMethod()->setVisible(m_caret && !m_caret->rect().isEmpty());
}

void KxView::leaveEvent(QEvent *event)
{
    m_rest.stop();
    if (m_event)
        m_event->OnEvent(ClearHover, 0, 0);
    QWidget::leaveEvent(event);
}

void KxView::contextMenuEvent(QContextMenuEvent *event)
{
    // The right release opens the menu; the menu key reaches handlers as a key.
    event->accept();
}

// ---- Keys ----

bool KxView::keepsKey(const QKeyEvent &event) const
{
    if (m_pointer->button != Qt::NoButton && event.key() == Qt::Key_Escape)
        return true;
    const bool editsText = m_caret && !m_caret->rect().isEmpty();
    if (editsText && event.key() == Qt::Key_Tab && event.modifiers() == Qt::ControlModifier)
        return true;
    if (!editsText || event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return false;
    return !event.text().isEmpty() || (event.key() >= Qt::Key_Home && event.key() <= Qt::Key_PageDown);
}

bool KxView::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        // What ends a drag or edits text is no shortcut, whatever else it is bound to.
        if (keepsKey(*static_cast<QKeyEvent *>(event))) {
            event->accept();
            return true;
        }
        break;
    case QEvent::WindowBlocked:
    case QEvent::TouchCancel:
        loseRelease();
        break;
    case QEvent::Gesture:
        return handleGesture(static_cast<QGestureEvent *>(event));
    default:
        break;
    }
    return QWidget::event(event);
}

void KxView::keyPressEvent(QKeyEvent *event)
{
    const ZAV_ShiftState shift = shiftState(QApplication::mouseButtons(), event->modifiers());
    const uint32_t key = virtualKey(*event);
    if (!m_event || (key && !isUnhandled(m_event->OnKeyboard(KeyDown, key, shift))))
        return;
    bool taken = false;
    // Keys with Ctrl or Alt are commands, also those that nobody knows; AltGr, which may come as both, writes.
    const Qt::KeyboardModifiers held = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier);
    const QString text = held == Qt::ControlModifier || held == Qt::AltModifier ? QString() : event->text();
    for (const QChar c : text) {
        if (m_event && !isUnhandled(m_event->OnWideChar(c.unicode())))
            taken = true;
    }
    // Shows don't write: their letters are keys, whatever the keyboard writes.
    if (const uint32_t known = taken || !m_event ? 0 : keyOfShow(*event))
        taken = !isUnhandled(m_event->OnKeyboard(KeyDown, known, shift));
    if (!taken)
        event->ignore();
}

void KxView::keyReleaseEvent(QKeyEvent *event)
{
    const uint32_t key = virtualKey(*event);
    const ZAV_ShiftState shift = shiftState(QApplication::mouseButtons(), event->modifiers());
    if (!m_event || !key || event->isAutoRepeat() || isUnhandled(m_event->OnKeyboard(KeyUp, key, shift)))
        event->ignore();
}

void KxView::focusInEvent(QFocusEvent *event)
{
    if (m_caret)
        m_caret->setFocus(KxCaret::Here);
    // People choose a pane by a press or F6. In all other cases the keys belong to the one that is in front, whatever the
    // toolkit remembers of a window that comes back, or takes for the next one when another hides.
    if (event->reason() == Qt::MouseFocusReason || event->reason() == Qt::ShortcutFocusReason)
        viewActivated();
    else if (auto *main = qobject_cast<KxMainWindow *>(window()); main && main->getActiveCoreView() != m_view.get())
        return returnKeys(main);
    QWidget::focusInEvent(event);
}

void KxView::focusOutEvent(QFocusEvent *event)
{
    if (m_caret)
        m_caret->setFocus(event->reason() == Qt::PopupFocusReason || event->reason() == Qt::MenuBarFocusReason ? KxCaret::BelowMenu : KxCaret::Elsewhere);
    QWidget::focusOutEvent(event);
}

// ---- Input method ----

void KxView::inputMethodEvent(QInputMethodEvent *event)
{
    if (ZxIme *ime = zxime()) {
        ime->handle(*event, m_event.get());
    } else if (m_event) {
        const QString text = event->commitString();
        for (const QChar c : text)
            m_event->OnWideChar(c.unicode());
    }
    event->accept();
}

QVariant KxView::inputMethodQuery(Qt::InputMethodQuery query) const
{
    switch (query) {
    case Qt::ImEnabled:
        return true;
    case Qt::ImCursorRectangle:
        // The candidates open beside the caret.
        return m_caret ? m_caret->rect() : QRect(0, 0, 1, height() / 2);
    default:
        return QWidget::inputMethodQuery(query);
    }
}

// ---- Touch ----

void KxView::enableGesture(int flags)
{
    const struct {
        int flag;
        Qt::GestureType type;
    } gestures[] = { { KxGesture::TapAndHold, Qt::TapAndHoldGesture }, { KxGesture::Pan, Qt::PanGesture },
        { KxGesture::Pinch, Qt::PinchGesture } };
    for (const auto &g : gestures) {
        if (flags & g.flag)
            grabGesture(g.type);
        else
            ungrabGesture(g.type);
    }
}

static int stateOf(const QGesture *gesture)
{
    return gesture->state() == Qt::GestureStarted ? KxGesture::Started
        : gesture->state() == Qt::GestureUpdated  ? KxGesture::Updated
                                                  : KxGesture::Finished;
}

bool KxView::handleGesture(QGestureEvent *event)
{
    if (!canHandleGesture())
        return false;
    KxGesture gesture;
    if (auto *pinch = static_cast<QPinchGesture *>(event->gesture(Qt::PinchGesture))) {
        gesture.type = KxGesture::Pinch;
        gesture.state = stateOf(pinch);
        // Two fingers that push never keep quite the same distance.
        constexpr double Unsteady = 0.1;
        m_pointer->isZooming = gesture.state != KxGesture::Started && (m_pointer->isZooming || qAbs(pinch->totalScaleFactor() - 1) > Unsteady);
        gesture.trigger = m_pointer->isZooming ? KxGesture::ByZoom : KxGesture::ByPan;
        gesture.centre = mapFromGlobal(pinch->centerPoint().toPoint());
        gesture.delta = pinch->centerPoint() - pinch->lastCenterPoint();
        gesture.scale = pinch->totalScaleFactor();
    } else if (auto *pan = static_cast<QPanGesture *>(event->gesture(Qt::PanGesture))) {
        gesture.type = KxGesture::Pan;
        gesture.state = stateOf(pan);
        gesture.trigger = KxGesture::ByPan;
        gesture.delta = pan->delta();
    } else if (auto *hold = static_cast<QTapAndHoldGesture *>(event->gesture(Qt::TapAndHoldGesture))) {
        gesture.type = KxGesture::TapAndHold;
        gesture.state = stateOf(hold);
        gesture.centre = mapFromGlobal(hold->position().toPoint());
    } else {
        return false;
    }
    // Who holds a mouse has a right button. What its press opened may have taken its release.
    const bool isHold = gesture.type == KxGesture::TapAndHold;
    if (isHold && !m_pointer->isFinger)
        return true;
    // Until now a finger came as a mouse. What that began ends here.
    if (gesture.state == (isHold ? KxGesture::Finished : KxGesture::Started))
        loseRelease();
    return onViewTouchGesture(&gesture);
}
