#pragma once
#include "core/app/view/view.h"

#include <QElapsedTimer>
#include <QGestureEvent>
#include <QKeyEvent>
#include <QPointF>

#include <functional>
#include <utility>

class QMouseEvent;

/// What fingers do in a running show, wherever it is seen: a swipe turns a slide, a long press opens the menu. Pens, erasers
/// and lights follow a single finger, which comes as a mouse.
class ShowFingers {
public:
    explicit ShowFingers(KxView *view)
        : m_view(view)
    {
    }
    void press(const QMouseEvent &event);
    /// pass: hands the event on to the view.
    void release(const QMouseEvent &event, const std::function<void()> &pass);
    /// Before the view hears of it.
    void beginGesture(const QGestureEvent *event);
    /// The first finger alone means nothing any more.
    void forgetTouch();
    bool follow(const KxGesture &gesture);

    void noteMouse() { m_sinceMouse.start(); }
    /// Whoever ends the show by one knows that it is over.
    void noteKey() { m_sinceMouse.invalidate(); }
    /// The show begins here, or is over. What comes in its place gets no click that was meant for a slide, but for the next show.
    static void enter();
    void leave() const;

private:
    bool hasArrow() const;
    void tell(unsigned message, bool on = true) const;
    void turn(const QPointF &from, const QPointF &way) const;

    KxView *const m_view;
    QPointF m_way; ///< of the gesture so far
    QPointF m_touch; ///< where a single finger went down
    bool m_hasTurned = false, m_isTouched = false;
    QElapsedTimer m_sinceMouse; ///< moved or was pressed
};

/// A view of a running show.
template <class View> class ShowFingersView : public View {
public:
    using View::View;
    bool onViewTouchGesture(KxGesture *gesture) override { return m_fingers.follow(*gesture); }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::Gesture)
            m_fingers.beginGesture(static_cast<QGestureEvent *>(event));
        else if (event->type() == QEvent::TouchCancel)
            m_fingers.forgetTouch();
        else if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress)
            m_fingers.noteMouse();
        else if (event->type() == QEvent::KeyPress)
            m_fingers.noteKey();
        else if (event->type() == QEvent::Hide && !event->spontaneous())
            m_fingers.leave();
        else if (event->type() == QEvent::Show)
            m_fingers.enter();
        m_wasSeen |= event->type() == QEvent::Paint;
        return View::event(event);
    }
    /// A key that is held turns the next slide when this one has been seen, however long that took: the keys would pile up.
    void keyPressEvent(QKeyEvent *event) override
    {
        if (std::exchange(m_wasSeen, false) || !event->isAutoRepeat())
            View::keyPressEvent(event);
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        m_fingers.press(*event);
        View::mousePressEvent(event);
    }
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        m_fingers.release(*event, [this, event] { View::mouseReleaseEvent(event); });
    }

private:
    ShowFingers m_fingers { this };
    bool m_wasSeen = true; ///< what the last key brought
};
