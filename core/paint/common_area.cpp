/*
 * Works out the overlap of two outlines in the cheapest way that fits them. An upright rectangle
 * cuts the other outline edge by edge, and a turned or slanted one does so after both were mapped
 * to where it is upright. Other pairs are intersected exactly, unless a count of their meeting
 * lines gets too high. Then one is merely cut to the bounds of the other, and the result may cover
 * more than the true overlap.
 */
#include "core/paint/common_area.h"

#include <QLineF>
#include <QTransform>

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

namespace zpt {

/// Of five points, as the last one is the first.
static bool isRectangle(const QPainterPath &path)
{
    constexpr int Points = 5;
    bool isIt = path.elementCount() == Points;
    for (int i = 1; isIt && i < Points; ++i) {
        const QPainterPath::Element from = path.elementAt(i - 1), to = path.elementAt(i);
        isIt = to.isLineTo() && (from.x == to.x || from.y == to.y);
    }
    return isIt;
}

/// One edge at a time: the toolkit looks after each whether anything is left.
static QPainterPath cutTo(QPainterPath path, const QRectF &rect)
{
    for (const Qt::Edge edge : { Qt::LeftEdge, Qt::RightEdge, Qt::TopEdge, Qt::BottomEdge }) {
        // Asked anew for each edge, as the cut before may have made the path smaller.
        const QRectF bounds = path.boundingRect();
        // Reaches 1 beyond both on three sides, so that only the edge set below can cut. A
        // triangle (0,0), (100,0), (0,100) and a rectangle from (20,30) to (120,130): left cuts at
        // 20, right has nothing to do, top cuts at 30, bottom has nothing to do, and 50 by 50 are
        // left.
        QRectF side = bounds.united(rect).adjusted(-1, -1, 1, 1);
        switch (edge) {
        case Qt::LeftEdge: side.setLeft(rect.left()); break;
        case Qt::RightEdge: side.setRight(rect.right()); break;
        case Qt::TopEdge: side.setTop(rect.top()); break;
        case Qt::BottomEdge: side.setBottom(rect.bottom()); break;
        }
        if (side.contains(bounds))
            continue;
        QPainterPath limit;
        limit.addRect(side);
        path = path.intersected(limit);
    }
    return path;
}

/// Another rectangle, turned or slanted: there the way to places in which it is none. Nothing for all others.
static std::optional<QTransform> wayToTurned(const QPainterPath &path, QRectF *straight)
{
    constexpr int Points = 5;
    if (path.elementCount() != Points)
        return std::nullopt;
    for (int i = 1; i < Points; ++i) {
        if (!path.elementAt(i).isLineTo())
            return std::nullopt;
    }
    const QPointF corner = path.elementAt(0), across = QPointF(path.elementAt(1)) - corner, down = QPointF(path.elementAt(3)) - corner;
    const double width = std::hypot(across.x(), across.y()), height = std::hypot(down.x(), down.y()), close = (width + height) * 1e-6;
    // Both are zero for a closed parallelogram: the third point lies opposite the first, and the
    // fifth on it. The tolerance grows with the size, 0.0005 for sides of 300 and 200.
    const QPointF other = corner + across + down - path.elementAt(2), end = QPointF(path.elementAt(4)) - corner;
    // Leads from the upright rectangle to the outline: (width, 0) lands on the second point and
    // (0, height) on the fourth. Sides without length give useless numbers here, which the check
    // below turns away.
    const QTransform way(across.x() / width, across.y() / width, down.x() / height, down.y() / height, corner.x(), corner.y());
    *straight = QRectF(0, 0, width, height);
    const bool isIt = width > 0 && height > 0 && std::abs(other.x()) + std::abs(other.y()) + std::abs(end.x()) + std::abs(end.y()) < close;
    return isIt && way.isInvertible() ? std::optional(way) : std::nullopt;
}

/// Whether the ends of each lie on both sides of the other: hatchings are full of slanted lines that pass by each other.
static bool doCross(const QLineF &a, const QLineF &b)
{
    // The sign tells the side, and 0 is on the line. For (0,0)-(10,10) and (0,1)-(10,11) both ends
    // of the second give 10, so the product is positive and they don't cross, though their boxes
    // overlap.
    const auto side = [](const QLineF &line, const QPointF &point) { return line.dx() * (point.y() - line.y1()) - line.dy() * (point.x() - line.x1()); };
    return side(a, b.p1()) * side(a, b.p2()) <= 0 && side(b, a.p1()) * side(b, a.p2()) <= 0;
}

bool crossWithoutEnd(const QPainterPath &a, const QPainterPath &b)
{
    constexpr int Few = 200, UsualOfLine = 2; // words have half a meeting for each
    constexpr int64_t MostLooks = 300000000;
    if (a.elementCount() + b.elementCount() <= Few)
        return false;
    struct Box {
        double left, right, top, bottom;
        int number;
        QLineF straight; ///< null for curves
    };
    std::vector<Box> lines;
    for (const QPainterPath *path : { &a, &b }) {
        for (int i = 1; i < path->elementCount(); ++i) {
            const int points = path->elementAt(i).isCurveTo() ? 3 : 1; // with its handles
            // Numbers follow the path, so that neighbours, which share an end, can be told apart
            // from real meetings. A move gets a box too, but it isn't kept and uses up no number.
            Box box { path->elementAt(i - 1).x, path->elementAt(i - 1).x, path->elementAt(i - 1).y, path->elementAt(i - 1).y, int(lines.size()), {} };
            if (points == 1)
                box.straight = QLineF(path->elementAt(i - 1), path->elementAt(i));
            for (int end = i + points; i < end && i < path->elementCount(); ++i) {
                const QPainterPath::Element point = path->elementAt(i);
                box = { std::min(box.left, point.x), std::max(box.right, point.x), std::min(box.top, point.y), std::max(box.bottom, point.y), box.number, box.straight };
            }
            if (!path->elementAt(--i).isMoveTo())
                lines.push_back(box);
        }
    }
    // Sorted by their left ends, the search for partners of a line can stop at the first that
    // begins right of it.
    std::sort(lines.begin(), lines.end(), [](const Box &one, const Box &other) { return one.left < other.left; });
    const int64_t most = std::clamp<int64_t>(UsualOfLine * int64_t(lines.size()), 50000, 200000);
    int64_t meetings = 0, looks = 0;
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        for (auto other = line + 1; other != lines.end() && other->left <= line->right; ++other) {
            const bool isNext = std::abs(other->number - line->number) == 1;
            // Cells that touch cost nothing, but edges along each other do.
            const bool isAlong = other->left < line->right && other->top == line->top && other->bottom == line->top && line->bottom == line->top;
            // Level edges at one height have no height to share and fail here, hence `isAlong`.
            // Upright ones along each other pass, as doCross() gets zeros for them.
            const bool isBeside = !isNext && other->top < line->bottom && line->top < other->bottom;
            // Curves count as soon as the boxes overlap, which may be too often but never too
            // seldom.
            meetings += (!isNext && isAlong) || (isBeside && (line->straight.isNull() || other->straight.isNull() || doCross(line->straight, other->straight)));
            if (meetings > most || ++looks > MostLooks)
                return true;
        }
    }
    return false;
}

QPainterPath commonArea(const QPainterPath &a, const QPainterPath &b)
{
    if (isRectangle(b))
        return cutTo(a, b.boundingRect());
    if (isRectangle(a))
        return cutTo(b, a.boundingRect());
    // The outline is brought to where the limit is upright, cut there and taken back. Either of
    // the two may be the limit.
    for (const auto &[cut, limit] : { std::pair(&a, &b), std::pair(&b, &a) }) {
        QRectF straight;
        if (const std::optional<QTransform> way = wayToTurned(*limit, &straight))
            return way->map(cutTo(way->inverted().map(*cut), straight));
    }
    if (!crossWithoutEnd(a, b))
        return a.intersected(b);
    // The one with more elements is cut, to the bounds of the simpler one.
    return a.elementCount() < b.elementCount() ? cutTo(b, a.boundingRect()) : cutTo(a, b.boundingRect());
}

}
