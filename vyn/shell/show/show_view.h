#pragma once
#include "core/app/view/view.h"

#include <QElapsedTimer>

/// The slides of a running show. The player paints whole frames, so nothing is kept between two of them.
class KxVynSlideView : public KxView {
    Q_OBJECT
public:
    KxVynSlideView(QWidget *parent, IKView *view);

    /// The window is about to be activated by the program: the next click is meant for the show.
    void SpecialWindowActivateComing() { m_activatedByProgram = true; }
    /// A swipe turns one slide; a long press opens the menu.
    bool onViewTouchGesture(KxGesture *gesture) override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    void ignoreNextRelease(bool on);
    bool hasArrow() const;
    void turn(const QPointF &from, const QPointF &way);
    int m_wheel = 0;
    QPointF m_swipe; ///< the way of the gesture so far
    QElapsedTimer m_programActivated; ///< when people came back from another program
    QPoint m_touch; ///< where a single finger went down
    bool m_activatedByProgram = false, m_swiped = false, m_isTouched = false;
};
