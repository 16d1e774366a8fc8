/*
 * Turns a box, cylinder or tapered solid into flat outlines and keeps those that face the viewer.
 * Two end sections with matching corners are joined into sides, and each outline counts as seen
 * when it turns in the same sense as the front. Sides precede the end in the list.
 */
#include "core/chart/solid.h"

#include <algorithm>

namespace chart {

static double cross(const QPointF &a, const QPointF &b)
{
    return a.x() * b.y() - a.y() * b.x();
}

/// Twice the area, by its sign clockwise or not.
static double turn(const QPolygonF &face)
{
    double sum = 0;
    for (int i = 0; i < face.size(); ++i)
        sum += cross(face[i], face[(i + 1) % face.size()]);
    return sum;
}

std::vector<SolidFace> Solid::faces() const
{
    const int corners = round ? 36 : 4;
    const auto section = [&](const QPointF &front, double share) {
        QPolygonF points;
        for (int i = 0; i < corners; ++i) {
            const double angle = round ? 2 * M_PI * i / corners : 0;
            const double x = round ? std::cos(angle) : i == 1 || i == 2 ? 1 : -1, z = round ? std::sin(angle) : i < 2 ? -1 : 1;
            // Shrinks about the middle of the base, so with a share of 0 all corners meet at front
            // + depth / 2.
            points.append(front + depth / 2 + (across * x + depth * z) / 2 * share);
        }
        return points;
    };
    const QPolygonF first = section(from, widthFrom), last = section(to, widthTo);
    // The front shows itself, and so does whatever goes round in the same sense.
    const double seen = cross(across, to - from);
    const auto side = [&](int i) {
        const int from = i % corners, next = (i + 1) % corners;
        return QPolygonF(QVector<QPointF> { first[from], first[next], last[next], last[from] });
    };
    const auto isSeen = [&](int i) { return turn(side(i)) * seen > 0; };
    std::vector<SolidFace> faces;
    // Runs from 3 down to 0 to paint the front, side 0, over the other sides; a round solid skips
    // this loop.
    for (int i = round ? 0 : corners; i-- > 0;) {
        if (isSeen(i))
            faces.push_back({ side(i), i == 0 ? 0 : isUpright() ? 30 : 12 });
    }
    if (round) {
        int begin = 0;
        // Looks for a seen side that follows a hidden one; adding corners - 1 keeps the index from
        // going negative.
        while (begin < corners && !(isSeen(begin) && !isSeen(begin + corners - 1)))
            ++begin;
        int end = begin;
        QPolygonF body;
        for (; end < begin + corners && isSeen(end); ++end)
            body.append(first[end % corners]);
        body.append(first[end % corners]);
        for (; end >= begin; --end)
            body.append(last[end % corners]);
        faces.push_back({ body, 35, true });
    }
    // One end at most turns to the viewer.
    QPolygonF back = first;
    // Reversed, the two ends turn oppositely. With across (10, 0), depth (5, -5) and to - from (0,
    // -50), seen is -500 and a full last turns by -100, so last shows.
    std::reverse(back.begin(), back.end());
    for (const auto &[end, share] : { std::pair(back, isFromCovered ? 0 : widthFrom), std::pair(last, widthTo) }) {
        if (share > 0 && turn(end) * seen > 0)
            faces.push_back({ end, isUpright() ? 12 : 30 });
    }
    return faces;
}

}
