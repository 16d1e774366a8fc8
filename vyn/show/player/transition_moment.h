/*
 * Holds what a transition needs to draw one instant, with helpers that turn directions and
 * fractions of the area into whole units of the painter. A null image is painted black, so its
 * place is still covered.
 */
#pragma once
#include "vyn/show/player/transition_painter.h"

#include <QPainter>

namespace transition {

enum Direction { Left, Up, Right, Down, LeftUp, RightUp, LeftDown, RightDown };
enum Orientation { Horizontal, Vertical };
enum Depth { In, Out };

// Indexed by Direction, so both tables must keep its order; y grows downwards, and LeftUp gives
// (-1, -1).
constexpr QPoint stepOf(int direction)
{
    constexpr int x[] = { -1, 0, 1, 0, -1, 1, -1, 1 }, y[] = { 0, -1, 0, 1, -1, -1, 1, 1 };
    return { x[direction], y[direction] };
}

/// One transition at one time, with what all of them need to draw it.
struct Moment {
    QPainter *painter;
    const TransitionFrame &frame;
    QRect area;
    double t;

    void draw(const QImage &image, const QPoint &offset = {}) const
    {
        const QRect place = area.translated(offset);
        if (image.isNull())
            painter->fillRect(place, Qt::black);
        else
            painter->drawImage(place.topLeft(), image);
    }
    /// Only what lies in the rectangle, which moves with the image.
    void drawPart(const QImage &image, const QRect &part, const QPoint &offset = {}) const
    {
        const QRect place = part & area;
        if (place.isEmpty())
            return;
        if (image.isNull()) {
            painter->fillRect(place.translated(offset), Qt::black);
            return;
        }
        const double ratio = image.devicePixelRatioF();
        // The source counts in the image's own pixels: at a ratio of 2, a part 100 right of the
        // area's corner begins at 200.
        const QRectF source(QPointF(place.topLeft() - area.topLeft()) * ratio, QSizeF(place.size()) * ratio);
        painter->drawImage(QRectF(place.translated(offset)), image, source);
    }
    QPoint shift(int direction, double part) const
    {
        const QPoint step = stepOf(direction);
        return { qRound(step.x() * part * area.width()), qRound(step.y() * part * area.height()) };
    }
    QRect across(int orientation, double begin, double end) const
    {
        const int size = orientation == Horizontal ? area.height() : area.width();
        // Both edges are rounded rather than the length, so strips that share a fraction meet:
        // with size 101, the halves are 0 to 51 and 51 to 101.
        const int from = qRound(begin * size), to = qRound(end * size);
        return orientation == Horizontal ? QRect(area.left(), area.top() + from, area.width(), to - from)
                                         : QRect(area.left() + from, area.top(), to - from, area.height());
    }
};

}
