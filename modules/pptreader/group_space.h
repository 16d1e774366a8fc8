#pragma once
// Members of a group have their places in a space of its own, which is stretched to the group. The space is what the places of its
// members cover as they are written: some programs work it out from them.
#include <QRectF>
#include <QTransform>

#include <cmath>

namespace ppt {

/// Shapes that lie on their side have the place that they cover, and back.
inline QRectF onItsSide(QRectF place, double degrees)
{
    const double angle = std::fmod(std::abs(degrees), 180);
    if (angle >= 45 && angle < 135) {
        const QPointF center = place.center();
        place.setSize(place.size().transposed());
        place.moveCenter(center);
    }
    return place;
}

/// unit: how long one of the space is outside where the group tells no size of its own.
inline QRectF stretched(const QRectF &box, const QRectF &from, const QRectF &to, double unit = 1)
{
    const double across = from.width() ? to.width() / from.width() : unit, down = from.height() ? to.height() / from.height() : unit;
    return { to.x() + (box.x() - from.x()) * across, to.y() + (box.y() - from.y()) * down, box.width() * across, box.height() * down };
}

/// How a group stands around its members.
struct GroupTurn {
    double degrees = 0;
    bool flipsAcross = false, flipsDown = false;

    /// The place of the group when it reaches from here to there around the same members, `box`, and not `before`: it turns about
    /// its middle, which is another one then.
    QRectF placeOf(const QRectF &box, const QRectF &before) const
    {
        const QPointF way = box.center() - before.center();
        QTransform seen;
        seen.rotate(degrees);
        seen.scale(flipsAcross ? -1 : 1, flipsDown ? -1 : 1);
        return box.translated(seen.map(way) - way);
    }
};

}
