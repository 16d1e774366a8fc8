#pragma once
// Rectangles change between Qt's and the system's kind by one rule everywhere: RECT.right = x + width.
#include "core/base/types.h"

#include <QRect>
#include <QRectF>

namespace zpt {

/// Insets from each edge as fractions of the whole; negative ones lie outside.
struct RelativeRect {
    double left = 0, top = 0, right = 0, bottom = 0;

    RelativeRect() = default;
    RelativeRect(double l, double t, double r, double b)
        : left(l)
        , top(t)
        , right(r)
        , bottom(b)
    {
    }

    bool isNull() const { return left == 0 && top == 0 && right == 0 && bottom == 0; }
    /// The part of box that remains.
    QRectF of(const QRectF &box) const
    {
        return box.adjusted(left * box.width(), top * box.height(), -right * box.width(), -bottom * box.height());
    }
    friend bool operator==(const RelativeRect &a, const RelativeRect &b)
    {
        return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
    }
    friend bool operator!=(const RelativeRect &a, const RelativeRect &b) { return !(a == b); }
};

}

namespace drawing {

using RelativeRectangle = zpt::RelativeRect;

/// To the nearest whole numbers.
inline RECT QRect2RECT(const QRect &r)
{
    return { r.x(), r.y(), r.x() + r.width(), r.y() + r.height() };
}
inline RECT QRectF2RECT(const QRectF &r)
{
    return QRect2RECT(r.toRect());
}
inline QRect RECT2QRect(const RECT &r)
{
    return { r.left, r.top, r.width(), r.height() };
}

}
