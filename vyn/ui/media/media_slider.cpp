/*
 * Turns a QSlider into one that jumps to the pressed point, reports the value under the pointer
 * and marks that spot with a thin line. The mark lives in m_hover, set by moving and cleared by
 * leaving.
 */
#include "vyn/ui/media/media_slider.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyle>
#include <QWheelEvent>

KxVynMediaSlider::KxVynMediaSlider(Qt::Orientation orientation, QWidget *parent, int length)
    : QSlider(orientation, parent)
{
    setFocusPolicy(Qt::NoFocus);
    setMouseTracking(true);
    if (orientation == Qt::Horizontal)
        setMinimumWidth(length);
    else
        setFixedHeight(length);
}

// A vertical slider counts from below, so its top edge gives the maximum.
int KxVynMediaSlider::valueAt(const QPoint &point) const
{
    const bool isTall = orientation() == Qt::Vertical;
    return QStyle::sliderValueFromPosition(minimum(), maximum(), isTall ? point.y() : point.x(), isTall ? height() : width(), isTall);
}

// Going down first emits sliderPressed before valueChanged, so MediaControls has paused before it
// seeks.
void KxVynMediaSlider::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton) {
        setSliderDown(true); // whoever follows the value leaves it where the mouse is
        setValue(valueAt(event->pos()));
    }
    QSlider::mousePressEvent(event);
}

void KxVynMediaSlider::mouseMoveEvent(QMouseEvent *event)
{
    QSlider::mouseMoveEvent(event);
    // Vertical sliders keep -1 and thus get no mark.
    m_hover = orientation() == Qt::Horizontal ? event->pos().x() : -1;
    update();
    // During a drag the value itself is reported, after the base class has moved it.
    Q_EMIT mouseHover(isSliderDown() ? value() : valueAt(event->pos()));
}

void KxVynMediaSlider::leaveEvent(QEvent *event)
{
    m_hover = -1;
    update();
    QSlider::leaveEvent(event);
}

/// What lies below scrolls.
void KxVynMediaSlider::wheelEvent(QWheelEvent *event)
{
    event->ignore();
}

void KxVynMediaSlider::paintEvent(QPaintEvent *event)
{
    QSlider::paintEvent(event);
    if (m_hover <= 0 || isSliderDown() || !isEnabled())
        return;
    constexpr int Tall = 6;
    QPainter(this).fillRect(QRect(m_hover, (height() - Tall) / 2, 1, Tall), palette().color(QPalette::WindowText));
}
