// Lines and arrows between the shapes of a diagram.
#include "core/smartart/box.h"

#include <QLineF>
#include <QtMath>

#include <algorithm>

namespace drawing::smartart {

namespace {

/// Boxes that are seen, by their points.
class Ends {
public:
    explicit Ends(Box &root)
    {
        // A box is visited before those inside it, so the list of a point runs from the outer
        // boxes to the inner ones. Connectors are left out, so that no line ends at another line.
        root.visit([this](Box &box) {
            if (!box.isConnector())
                m_boxes[box.point].push_back(&box);
        });
    }

    // A box with the wanted name wins wherever it stands in the list. Failing that it is the first
    // one with a form, then the outermost of the point, and null if the point has no box. An
    // unknown name therefore still finds an end.
    const Box *find(int point, const QString &name) const
    {
        const std::vector<Box *> all = m_boxes.value(point);
        const Box *seen = nullptr;
        for (const Box *box : all) {
            if (!name.isEmpty() && box->name == name)
                return box;
            if (!seen && box->hasForm())
                seen = box;
        }
        return seen || all.empty() ? seen : all.front();
    }

private:
    QHash<int, std::vector<Box *>> m_boxes;
};

bool isRound(const Box &box)
{
    return box.shape && box.shape->attribute("type") == QLatin1String("ellipse");
}

/// Where the way from the middle to another point leaves the box.
QPointF leaving(const Box &box, const QPointF &target)
{
    const QPointF middle = box.place.center(), way = target - middle;
    const double width = box.place.width() / 2, height = box.place.height() / 2;
    if (way.isNull() || width <= 0 || height <= 0)
        return middle;
    // Both factors say how much of the way lies inside the box. With half sizes 20 and 10 and a
    // way of (30, 40), the ellipse gives 1 / hypot(1.5, 4), about 0.23.
    const double round = 1 / std::hypot(way.x() / width, way.y() / height);
    // The side that is reached first counts: for the same way min(20/30, 10/40) = 0.25, which is
    // the point (7.5, 10) on the lower edge. A way without any x or y never meets that pair of
    // sides, hence the huge number in place of a division by zero.
    const double square = std::min(way.x() ? std::abs(width / way.x()) : 1e9, way.y() ? std::abs(height / way.y()) : 1e9);
    // The limit of 1 stops at the target when that lies inside the box.
    return middle + way * std::min(1.0, isRound(box) ? round : square);
}

/// Of several names the one that is nearest to where the line leads.
bool namedPoint(const Box &box, const QString &names, const QPointF &other, QPointF *point)
{
    const QRectF &place = box.place;
    const struct {
        const char *name;
        QPointF point;
    } points[] = {
        { "bCtr", { place.center().x(), place.bottom() } },
        { "tCtr", { place.center().x(), place.top() } },
        { "midL", { place.left(), place.center().y() } },
        { "midR", { place.right(), place.center().y() } },
        { "ctr", place.center() },
        { "bL", place.bottomLeft() },
        { "bR", place.bottomRight() },
        { "tL", place.topLeft() },
        { "tR", place.topRight() },
    };
    // Stays negative until a name is known. Names such as "auto" match nothing: the result is then
    // false and the caller's point is left as it was.
    double nearest = -1;
    for (const QString &name : names.split(QLatin1Char(' '))) {
        for (const auto &own : points) {
            const double way = QLineF(own.point, other).length();
            if (name == QLatin1String(own.name) && (nearest < 0 || way < nearest)) {
                *point = own.point;
                nearest = way;
            }
        }
    }
    return nearest >= 0;
}

// Corners count as aside too, since they share their x with a side.
bool leavesAside(const Box &box, const QPointF &point)
{
    return std::abs(point.x() - box.place.left()) < 0.01 || std::abs(point.x() - box.place.right()) < 0.01;
}

/// Level and upright pieces only.
QVector<QPointF> bent(const Box &from, const QPointF &start, const Box &to, const QPointF &end)
{
    const bool startsAside = leavesAside(from, start), endsAside = leavesAside(to, end);
    // It bends shortly before its end, so that whatever stands beside a long way stays free.
    constexpr double Near = 0.25;
    // With 100 to go and a box 40 wide, near is 10 and the bend comes at 90. With only 12 to go it
    // comes halfway, at 6, so that it never lies before the start. Backwards the same holds with
    // the sign turned.
    const auto bend = [](double start, double end, double near) {
        const double way = end - start, last = std::min(std::abs(way) / 2, near);
        return end - (way < 0 ? -last : last);
    };
    if (startsAside && endsAside) {
        const double x = bend(start.x(), end.x(), to.place.width() * Near);
        return { start, { x, start.y() }, { x, end.y() }, end };
    }
    if (!startsAside && !endsAside) {
        const double y = bend(start.y(), end.y(), to.place.height() * Near);
        return { start, { start.x(), y }, { end.x(), y }, end };
    }
    // One end leaves aside and the other upright, so a single corner is enough: level first if the
    // start is aside, otherwise upright first.
    return { start, startsAside ? QPointF(end.x(), start.y()) : QPointF(start.x(), end.y()), end };
}

void place(Box &box, const Box &from, const Box &to, const PointAxes &axes)
{
    QPointF start, end;
    const bool isBent = box.parameter("connRout", "stra") == QLatin1String("bend");
    const QPointF way = to.place.center() - from.place.center();
    QString begin = box.parameter("begPts", "auto"), finish = box.parameter("endPts", "auto");
    if (isBent && begin == QLatin1String("auto"))
        begin = std::abs(way.y()) >= std::abs(way.x()) ? QStringLiteral("bCtr") : QStringLiteral("midR");
    if (isBent && finish == QLatin1String("auto"))
        finish = std::abs(way.y()) >= std::abs(way.x()) ? QStringLiteral("tCtr") : QStringLiteral("midL");
    if (!namedPoint(from, begin, to.place.center(), &start))
        start = leaving(from, to.place.center());
    // The end is chosen after the start, because the nearest of several named points depends on
    // where the line really begins.
    if (!namedPoint(to, finish, start, &end))
        end = leaving(to, from.place.center());

    const QLineF line(start, end);
    // Constraints may refer to this distance, so it has to be known before they are applied; the
    // paddings and sizes read below come after that.
    box.values.insert(QStringLiteral("connDist"), line.length());
    applyConstraints(box, axes);
    if (box.parameter("dim", "2D") != QLatin1String("1D")) {
        const double before = box.value("begPad"), after = box.value("endPad");
        const double length = std::max(0.0, line.length() - before - after);
        // Its thickness crosses the way that it points.
        const bool isLevel = std::abs(line.dx()) >= std::abs(line.dy());
        // A short arrow is kept from growing thicker than twice its length.
        const double thickness = std::min(isLevel ? box.value("h") : box.value("w"), 2 * std::max(length, 1.0));
        // Unequal paddings shift the middle: of a line of 30 with 10 before and 0 after, 20
        // remain, and the middle lies at (10 + 10) / 30, two thirds of the way.
        const QPointF middle = line.length() > 0 ? line.pointAt((before + length / 2) / line.length()) : start;
        // The place is that of the arrow lying level, with its length as width; the rotation then
        // turns it about its middle. QLineF counts angles against the clock, hence the minus.
        box.place = QRectF(middle - QPointF(length, thickness) / 2, QSizeF(length, thickness));
        box.rotation = -line.angle();
        return;
    }
    const QVector<QPointF> route = isBent ? bent(from, start, to, end) : QVector<QPointF> { start, end };
    // A default QSizeF is -1 by -1, and the first point of the route, the start itself, brings
    // that to zero. The edges are moved one by one because QRectF::united() would pass over
    // rectangles of no size.
    QRectF all(start, QSizeF());
    for (const QPointF &point : route) {
        all.setLeft(std::min(all.left(), point.x()));
        all.setRight(std::max(all.right(), point.x()));
        all.setTop(std::min(all.top(), point.y()));
        all.setBottom(std::max(all.bottom(), point.y()));
    }
    box.place = all;
    for (const QPointF &point : route)
        box.route.append(point - all.topLeft());
}

}

void placeConnectors(Box &root, const PointAxes &axes)
{
    const Ends ends(root);
    root.visit([&](Box &box) {
        if (!box.isConnector())
            return;
        const PointAxes::Point &own = axes.at(box.point);
        int source = -1, target = -1;
        if (own.kind == PointAxes::Before) {
            source = own.parent;
            // A parent's sequence holds three entries for each child: the transition before it,
            // the child, the transition after it. A transition before therefore has its child one
            // place on.
            target = axes.at(own.parent).sequence[size_t(own.place) + 1];
        } else if (own.kind == PointAxes::After) {
            const std::vector<int> &all = axes.at(own.parent).sequence;
            source = all[size_t(own.place) - 1];
            const size_t next = size_t(own.place) + 2; // behind the next one's transition
            // Behind the last child the line leads back to the first, at index 1, which closes a
            // circle. With one child only, source and target are the same and the connector gets
            // no place below.
            target = next < all.size() ? all[next] : all[1];
        } else {
            source = own.parent;
            target = box.point;
        }
        const Box *from = source < 0 ? nullptr : ends.find(source, box.parameter("srcNode", ""));
        const Box *to = target < 0 ? nullptr : ends.find(target, box.parameter("dstNode", ""));
        if (from && to && from != to)
            place(box, *from, *to, axes);
        else
            box.place = QRectF();
    });
}

}
