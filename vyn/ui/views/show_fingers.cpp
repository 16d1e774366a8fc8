/*
 * Turns what fingers do during a slide show into slide turns, clicks and messages for the core
 * view. A left press that was synthesized, as from a touch, is remembered, and its release is
 * measured against it: a long way turns a slide while the pointer is the arrow. Gestures come
 * through follow(), which adds up their movement and turns at most one slide for each. When a show
 * is left soon after mouse input, a filter on the whole application swallows clicks until a pause
 * has passed, and entering a show removes that filter.
 */
#include "vyn/ui/views/show_fingers.h"

#include "core/app/style/style.h"
#include "core/layer/command.h"
#include "vyn/api/interfaces/player.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointer>

#include <algorithm>
#include <cmath>

namespace {
/// A slide may end its show under the mouse, where a button lies below. No click counts until people have made a pause.
class PauseAfterShow final : public QObject {
public:
    PauseAfterShow()
        : QObject(qApp)
    {
        startTimer(Tick);
        qApp->installEventFilter(this);
    }

private:
    // Clicks wait while the window stands still, and must not find the pause over by then: so no clock tells it.
    void timerEvent(QTimerEvent *) override
    {
        constexpr int Pause = 500;
        // Ten ticks of 50 make up the 500. A swallowed click starts the count anew, so quick
        // clicking prolongs the pause.
        m_rested += Tick;
        if (m_rested >= Pause)
            deleteLater();
    }
    bool eventFilter(QObject *target, QEvent *event) override
    {
        const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick || event->type() == QEvent::TouchBegin;
        // Qt brings input to the QWindow before any widget, so stopping it there is enough.
        if (!isClick || !target->isWindowType())
            return false;
        m_rested = 0;
        return true;
    }

    static constexpr int Tick = 50;
    int m_rested = 0;
};

// Becomes null when the pause deletes itself, which is how leave() knows that none is running.
QPointer<PauseAfterShow> s_pause;
}

void ShowFingers::enter()
{
    delete s_pause;
}

void ShowFingers::leave() const
{
    constexpr int Moment = 2000;
    // A mouse used 1.5 seconds ago starts the pause, one used 3 seconds ago doesn't. A key makes
    // the timer invalid, and so does away with the pause too.
    if (!s_pause && m_sinceMouse.isValid() && !m_sinceMouse.hasExpired(Moment))
        s_pause = new PauseAfterShow;
}

void ShowFingers::tell(unsigned message, bool on) const
{
    if (m_view->viewEvent())
        m_view->viewEvent()->OnEvent(message, on, 0);
}

/// Only the arrow leaves a finger free to turn slides.
bool ShowFingers::hasArrow() const
{
    ZVALUE isArrow = 1;
    if (IActionTarget *target = m_view->actionTarget())
        target->Get(nullptr, stateCode(StateChecked, ShowCommand::Arrowhead), nullptr, &isArrow);
    return isArrow;
}

/// Towards the left or upwards brings the next slide, as turning a page does.
void ShowFingers::turn(const QPointF &from, const QPointF &way) const
{
    // A way of (-120, 30) is sideways and negative, so it goes forwards.
    const bool sideways = qAbs(way.x()) > qAbs(way.y());
    const bool forwards = (sideways ? way.x() : way.y()) < 0;
    if (m_view->viewEvent())
        m_view->viewEvent()->OnMouse(mouseAction(forwards ? MouseWheelBack : MouseWheelForward), -1, 0, int(from.x()), int(from.y()));
}

void ShowFingers::press(const QMouseEvent &event)
{
    m_isTouched = event.source() != Qt::MouseEventNotSynthesized && event.button() == Qt::LeftButton;
    m_touch = event.pos();
}

void ShowFingers::release(const QMouseEvent &event, const std::function<void()> &pass)
{
    const QPointF from = m_touch, way = event.pos() - m_touch;
    // The touch ends here whatever the other conditions say. The longer axis counts, not the
    // diagonal: against a threshold of 50, (40, 40) is no swipe.
    const bool isSwipe = std::exchange(m_isTouched, false) && qMax(qAbs(way.x()), qAbs(way.y())) > KQIVStyle::dpiScaled(50) && hasArrow();
    // What goes that far is no click.
    if (isSwipe)
        tell(IgnoreLeftRelease);
    // The view's handler may delete the view, and this object with it. No member may be used after
    // that.
    const QPointer<KxView> alive(m_view);
    pass();
    if (!isSwipe || !alive)
        return;
    tell(IgnoreLeftRelease, false);
    turn(from, way);
}

void ShowFingers::beginGesture(const QGestureEvent *event)
{
    const QList<QGesture *> gestures = event->gestures();
    const bool begins = std::any_of(gestures.begin(), gestures.end(), [this](const QGesture *gesture) {
        // A long press counts only once it is finished, other gestures as soon as they start.
        return gesture->gestureType() == Qt::TapAndHoldGesture ? m_isTouched && gesture->state() == Qt::GestureFinished : gesture->state() == Qt::GestureStarted;
    });
    if (begins)
        forgetTouch();
}

void ShowFingers::forgetTouch()
{
    m_isTouched = false;
    tell(PressBecameGesture);
}

bool ShowFingers::follow(const KxGesture &gesture)
{
    if (gesture.type == KxGesture::TapAndHold) {
        if (gesture.state != KxGesture::Finished)
            return true;
        if (m_view->viewEvent())
            m_view->viewEvent()->OnMouse(MouseClick, 1, 0, int(gesture.centre.x()), int(gesture.centre.y()));
        return true;
    }
    if (!hasArrow())
        return false;
    if (gesture.state == KxGesture::Started) {
        m_hasTurned = false;
        m_way = {};
    }
    if (gesture.type == KxGesture::Pinch && gesture.trigger != KxGesture::ByPan)
        return false;
    m_way += gesture.delta;
    // With a threshold of 90, updates of 40 to the left turn at the third, and further ones do
    // nothing until a new gesture starts.
    if (gesture.state == KxGesture::Updated && !m_hasTurned && std::hypot(m_way.x(), m_way.y()) > KQIVStyle::dpiScaled(90)) {
        m_hasTurned = true;
        turn(gesture.centre, m_way);
    }
    return true;
}
