#pragma once
#include <QBasicTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

#include <memory>

/// A view whose content fingers touch themselves.
struct FingerGround {
    enum Use {
        AsMouse,
        MovesObjects, ///< what lies under the finger goes with it
        Scrolls, ///< so do things that were held first
    };
    virtual Use fingerUse() const = 0;
    virtual void scrollBy(const QPointF &way) = 0;

protected:
    ~FingerGround() = default;
};

/// Fingers come to widgets as a mouse. In lists, menus and views one that moves scrolls, though; one that was held first
/// drags, and one that stays opens the menu. Nobody hears of its press until that is known: a second finger, which zooms,
/// leaves no caret and no line.
class Finger : public QObject {
public:
    using QObject::QObject;
    /// Hears of everything that widgets get, and that the system took a touch for itself. True: this one gets nothing.
    bool takes(QWidget *receiver, const QEvent *event);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    enum State {
        Away,
        Waits, ///< for what it will do
        Scrolls,
        Held,
        Told, ///< the widget has the press, and gets the rest
        Over, ///< until it is lifted
    };
    bool press(QWidget *receiver, const QMouseEvent &event);
    bool move(const QMouseEvent &event);
    bool release(QWidget *receiver, const QMouseEvent &event);
    /// The widget gets the press after all. False: it has gone since.
    bool tell();
    void openMenu();
    void scroll(const QPointF &way);

    State m_state = Away;
    bool m_isTelling = false, m_isCancelled = false;
    QPointer<QWidget> m_receiver, m_scrolled; ///< scrolled: a view, an area or a menu; null where a finger only moves objects
    FingerGround *m_ground = nullptr; ///< the receiver, if it is one
    std::unique_ptr<QMouseEvent> m_press;
    QPoint m_last; ///< until it scrolls, that of the press
    ulong m_lastTime = 0;
    QPointF m_speed; ///< pixels in a millisecond
    QPointF m_rest; ///< less than a pixel, or than a step of a menu
    QBasicTimer m_hold, m_glide;
};
