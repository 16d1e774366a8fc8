/*
 * Computes rectangles for a dragged frame and for what lies in it, without any state. sidesOf
 * turns a handle into the edges that follow the pointer, and the three drag functions share it; a
 * handle without edges means that all of it moves. A caller first gets the new frame from one of
 * the dragRect functions, then fits the content with followContent, and can carry over single
 * parts with mapRect.
 */
#include "vyn/interaction/units/frame_geometry.h"

#include "core/layer/hit_test.h"

#include <algorithm>
#include <cmath>

namespace beautify {

/// Which edges follow the pointer: -1 left or top, 1 right or bottom.
struct Sides {
    int x, y;
};

static Sides sidesOf(FrameHandle handle)
{
    // Clockwise from the top left corner, so the hit codes from HitTopLeft to HitLeft have to
    // follow one another in the same order.
    constexpr Sides sides[] = { { -1, -1 }, { 0, -1 }, { 1, -1 }, { 1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 }, { -1, 0 } };
    return handle >= HitTopLeft && handle <= HitLeft ? sides[handle - HitTopLeft] : Sides { 0, 0 };
}

QRectF dragRect(const QRectF &frame, FrameHandle handle, const QPointF &way)
{
    constexpr double LeastWidth = 2000, LeastHeight = 1000;
    const auto [x, y] = sidesOf(handle);
    if (!x && !y)
        return frame.translated(way);
    QRectF moved = frame;
    // The limit is measured from the edge that stays. A frame that is already narrower than the
    // least width is widened to it as soon as a side handle is used, even if the pointer hasn't
    // moved.
    if (x < 0)
        moved.setLeft(std::min(frame.left() + way.x(), frame.right() - LeastWidth));
    if (x > 0)
        moved.setRight(std::max(frame.right() + way.x(), frame.left() + LeastWidth));
    if (y < 0)
        moved.setTop(std::min(frame.top() + way.y(), frame.bottom() - LeastHeight));
    if (y > 0)
        moved.setBottom(std::max(frame.bottom() + way.y(), frame.top() + LeastHeight));
    return moved;
}

QRectF dragRectKeepRatio(const QRectF &frame, FrameHandle handle, const QPointF &way)
{
    const auto [x, y] = sidesOf(handle);
    if (!x && !y)
        return frame.translated(way);
    // Pictures that were turned over or vanished could not be grabbed again.
    constexpr double Least = 200;
    double width = std::max(Least, frame.width() + x * way.x()), height = std::max(Least, frame.height() + y * way.y());
    if (x && y) {
        // The larger factor wins. A frame of 1000 by 500 pulled by 200 and 300 at the bottom right
        // gives 1.2 and 1.6, so it becomes 1600 by 800. The frame must not be empty, as it is the
        // divisor.
        const double factor = std::max(width / frame.width(), height / frame.height());
        width = frame.width() * factor;
        height = frame.height() * factor;
    }
    return { x < 0 ? frame.right() - width : frame.left(), y < 0 ? frame.bottom() - height : frame.top(), width, height };
}

QRectF followContent(const QRectF &content, const QRectF &before, const QRectF &frame, FrameHandle handle)
{
    const auto [x, y] = sidesOf(handle);
    if (!x && !y)
        return content.translated(frame.topLeft() - before.topLeft());
    const QSizeF growth = frame.size() - before.size();
    // The side that changed more decides, with its sign: +100 and -300 count as shrinking.
    const double most = std::abs(growth.width()) > std::abs(growth.height()) ? growth.width() : growth.height();
    double scale;
    if (most > 0) {
        scale = 1 + most / std::max(content.width(), content.height());
    } else {
        if (frame.contains(content))
            return content;
        scale = 1;
    }
    scale = std::min({ scale, frame.width() / content.width(), frame.height() / content.height() });
    const QSizeF size = content.size() * scale;
    // The edges on the other side stay, as far as the frame lets them; without such an edge it stays in the middle.
    const auto place = [](double from, double to, double length, int side, double least, double highest) {
        const double start = side < 0 ? to - length : side > 0 ? from : (from + to - length) / 2;
        // The inner max keeps the upper bound from falling below the lower one, which std::clamp
        // doesn't allow.
        return std::clamp(start, least, std::max(least, highest - length));
    };
    return { QPointF(place(content.left(), content.right(), size.width(), x, frame.left(), frame.right()),
                 place(content.top(), content.bottom(), size.height(), y, frame.top(), frame.bottom())),
        size };
}

QRectF mapRect(const QRectF &part, const QRectF &from, const QRectF &to)
{
    // A side without length can't be stretched, so its factor is 1 and nothing is divided by zero.
    const double x = from.width() > 0 ? to.width() / from.width() : 1, y = from.height() > 0 ? to.height() / from.height() : 1;
    return { to.x() + (part.x() - from.x()) * x, to.y() + (part.y() - from.y()) * y, part.width() * x, part.height() * y };
}

}
