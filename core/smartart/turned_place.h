#pragma once
#include <QRectF>

#include <cmath>

namespace drawing::smartart {

/// Turned by so many degrees, a shape shows its height as its width.
inline bool liesOnSide(double degrees)
{
    return std::abs(std::fmod(std::abs(degrees), 180) - 90) < 45;
}

/// The other way up, about the same centre.
inline QRectF transposed(const QRectF &place)
{
    const QSizeF size = place.size().transposed();
    return { place.center() - QPointF(size.width(), size.height()) / 2, size };
}

}
