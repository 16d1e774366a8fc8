/*
 * Paints a rounded panel over a show and lets the left button drag it within its parent. A press
 * on the handle makes it Held, a move beyond the platform's drag distance makes it Dragged, and a
 * release makes it Free again. Dragging and resizing both place the panel through moveInside.
 */
#include "vyn/ui/show/show_panel.h"

#include "core/app/style/skin.h"
#include "core/app/style/style.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

ShowPanel::ShowPanel(QWidget *show)
    : QWidget(show)
{
    setCursor(Qt::ArrowCursor);
}

void ShowPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KAppSkin::instance()->colors().fieldBorder);
    painter.setBrush(KAppSkin::instance()->colors().surface);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), px(6), px(6));
}

void ShowPanel::mousePressEvent(QMouseEvent *event)
{
    m_state = event->button() == Qt::LeftButton && isHandle(event->pos()) ? Held : Free;
    m_pressed = event->pos();
}

void ShowPanel::mouseMoveEvent(QMouseEvent *event)
{
    if (m_state == Held && (event->pos() - m_pressed).manhattanLength() > QApplication::startDragDistance())
        m_state = Dragged;
    // The pressed point is in the panel and moves along with it, so the difference is what is
    // still to go. With the panel at (100, 50), pressed at (10, 10) and the mouse now at (14, 10),
    // it goes to (104, 50).
    if (m_state == Dragged)
        moveInside(mapToParent(event->pos() - m_pressed));
}

void ShowPanel::resizeEvent(QResizeEvent *)
{
    moveInside(pos()); // longer words must not leave the show
}

void ShowPanel::moveInside(const QPoint &place)
{
    const QSize room = parentWidget()->size() - size();
    // A panel larger than the show gives negative room. qMax makes that 0, since qBound needs an
    // upper bound not below the lower one, and the panel then sits at the left or top edge.
    move(qBound(0, place.x(), qMax(0, room.width())), qBound(0, place.y(), qMax(0, room.height())));
}

void ShowPanel::mouseReleaseEvent(QMouseEvent *)
{
    m_state = Free;
}
