/*
 * Keeps the joining of areas within limits of time and size. The operations ask may() first, which
 * holds the time since construction and the number of crossing lines against fixed bounds. Once
 * one is exceeded, a flag is set that nothing clears, so later operations on the same object are
 * refused at once.
 */
#include "core/edit/area_work.h"

#include <QPolygonF>

#include <algorithm>
#include <cmath>
#include <vector>

namespace drawing {

namespace {

struct Line {
    QPointF from, to; ///< from left to right
    double top() const { return std::min(from.y(), to.y()); }
    double bottom() const { return std::max(from.y(), to.y()); }
};

void addLines(const QPainterPath &path, std::vector<Line> &lines)
{
    for (const QPolygonF &outline : path.toSubpathPolygons()) {
        for (int i = 0; i + 1 < outline.size(); ++i) {
            const bool isForward = outline[i].x() <= outline[i + 1].x();
            lines.push_back({ outline[isForward ? i : i + 1], outline[isForward ? i + 1 : i] });
        }
    }
}

bool doCross(const Line &a, const Line &b)
{
    const auto side = [](const Line &line, const QPointF &point) {
        const QPointF way = line.to - line.from, there = point - line.from;
        return way.x() * there.y() - way.y() * there.x();
    };
    // Each line must have the other's ends on both sides. For (0,0)-(2,2) and (0,2)-(2,0) the
    // first product is 4 * -4, so they can cross.
    return side(a, b.from) * side(a, b.to) < 0 && side(b, a.from) * side(b, a.to) < 0; // neighbours only touch
}

/// The work grows with the square of the places where lines cross: these many take about a second.
bool isCrossedTooOften(const QPainterPath &a, const QPainterPath &b)
{
    constexpr int MostCrossings = 30000, MostLooks = 200000000;
    std::vector<Line> lines;
    addLines(a, lines);
    addLines(b, lines);
    std::sort(lines.begin(), lines.end(), [](const Line &one, const Line &other) { return one.from.x() < other.from.x(); });
    int crossings = 0, looks = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        const double top = lines[i].top(), bottom = lines[i].bottom();
        // The lines are sorted by their left ends, so the first one that starts right of line i
        // ends the search for it.
        for (size_t k = i + 1; k < lines.size() && lines[k].from.x() <= lines[i].to.x(); ++k) {
            crossings += lines[k].top() <= bottom && lines[k].bottom() >= top && doCross(lines[i], lines[k]);
            if (++looks > MostLooks || crossings > MostCrossings)
                return true;
        }
    }
    return false;
}

}

bool AreaWork::may(const QPainterPath &a, const QPainterPath &b)
{
    constexpr int Patience = 5000; // ms
    if (!m_isGivenUp && (m_time.elapsed() > Patience || isCrossedTooOften(a, b)))
        m_isGivenUp = true;
    return !m_isGivenUp;
}

QPainterPath AreaWork::onGrid(QPainterPath path)
{
    constexpr double PerTwip = 16;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element point = path.elementAt(i);
        // Control points of curves are moved as well. A coordinate of 10.04 becomes round(160.64)
        // / 16 = 10.0625.
        path.setElementPositionAt(i, std::round(point.x * PerTwip) / PerTwip, std::round(point.y * PerTwip) / PerTwip);
    }
    return path;
}

bool AreaWork::doMeet(const QPainterPath &a, const QPainterPath &b)
{
    // The cheap test of rectangles comes first, so areas far apart cost no counting of crossings.
    return a.controlPointRect().intersects(b.controlPointRect()) && may(a, b) && a.intersects(b);
}

}
