#include "vyn/interaction/animation/path_points.h"

#include "vyn/animation/model/motion_path.h"

#include <QLineF>

PathPoints::PathPoints(const QPainterPath &path)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        Point point { element, element, element, false, false };
        if (element.type == QPainterPath::CurveToElement && i + 2 < path.elementCount() && !m_points.empty()) {
            m_points.back().after = element;
            point.at = point.after = path.elementAt(i + 2);
            point.before = path.elementAt(i + 1);
            point.isCurve = true;
            i += 2;
        }
        m_points.push_back(point);
    }
    m_isClosed = count() > 2 && isClosedPath(path);
    for (int i = 0; i < count(); ++i) {
        const Point &point = m_points[size_t(i)];
        const QLineF before(point.before, point.at), after(point.at, m_isClosed && i + 1 == count() ? m_points[0].after : point.after);
        constexpr double AlmostInLine = 1;
        m_points[size_t(i)].isSmooth = before.length() > 0 && after.length() > 0
            && (before.angleTo(after) < AlmostInLine || before.angleTo(after) > 360 - AlmostInLine);
    }
}

QPainterPath PathPoints::path() const
{
    QPainterPath path;
    for (int i = 0; i < count(); ++i) {
        const Point &point = m_points[size_t(i)];
        if (i == 0)
            path.moveTo(point.at);
        else if (point.isCurve)
            path.cubicTo(m_points[size_t(i - 1)].after, point.before, point.at);
        else
            path.lineTo(point.at);
    }
    return path;
}

/// The other end of a closed path, else the point itself.
PathPoints::Point &PathPoints::twin(int point)
{
    if (m_isClosed && (point == 0 || point == count() - 1))
        return m_points[size_t(point == 0 ? count() - 1 : 0)];
    return m_points[size_t(point)];
}

bool PathPoints::has(int point, Part part) const
{
    if (part == Itself)
        return true;
    if (part == Before)
        return point > 0 && m_points[size_t(point)].isCurve;
    return point + 1 < count() && m_points[size_t(point + 1)].isCurve;
}

void PathPoints::move(int point, Part part, const QPointF &to)
{
    Point &own = m_points[size_t(point)], &other = twin(point);
    if (part == Itself) {
        const QPointF way = to - own.at;
        for (Point *moved : { &own, &other }) {
            moved->at += way;
            moved->before += way;
            moved->after += way;
            if (&own == &other)
                break;
        }
        return;
    }
    (part == Before ? own.before : own.after) = to;
    if (!own.isSmooth && !other.isSmooth)
        return;
    // The opposite handle keeps its length.
    QPointF &opposite = part == Before ? (point == count() - 1 ? other : own).after : (point == 0 ? other : own).before;
    const double length = QLineF(own.at, opposite).length(), reach = QLineF(own.at, to).length();
    if (length > 0 && reach > 0)
        opposite = own.at - (to - own.at) * (length / reach);
}

QPainterPath PathPoints::segment(int end) const
{
    QPainterPath way;
    const Point &from = m_points[size_t(end - 1)], &to = m_points[size_t(end)];
    way.moveTo(from.at);
    if (to.isCurve)
        way.cubicTo(from.after, to.before, to.at);
    else
        way.lineTo(to.at);
    return way;
}

/// The part of the way, 0 to 1, that comes closest.
static double closest(const QPainterPath &way, const QPointF &place, double *distance)
{
    constexpr int Steps = 64;
    double found = 0;
    *distance = std::numeric_limits<double>::infinity();
    const bool isCurve = way.elementCount() > 2;
    for (int i = 0; i <= Steps; ++i) {
        const double t = double(i) / Steps, u = 1 - t;
        const QPointF at = isCurve ? u * u * u * QPointF(way.elementAt(0)) + 3 * u * u * t * QPointF(way.elementAt(1))
                + 3 * u * t * t * QPointF(way.elementAt(2)) + t * t * t * QPointF(way.elementAt(3))
                                   : u * QPointF(way.elementAt(0)) + t * QPointF(way.elementAt(1));
        const double length = QLineF(at, place).length();
        if (length < *distance) {
            *distance = length;
            found = t;
        }
    }
    return found;
}

int PathPoints::segmentAt(const QPointF &place, double reach) const
{
    int found = -1;
    for (int end = 1; end < count(); ++end) {
        double distance = 0;
        closest(segment(end), place, &distance);
        if (distance <= reach) {
            reach = distance;
            found = end;
        }
    }
    return found;
}

int PathPoints::pointAt(const QPointF &place, double reach) const
{
    for (int i = 0; i < count(); ++i) {
        if (QLineF(m_points[size_t(i)].at, place).length() <= reach)
            return i;
    }
    return -1;
}

int PathPoints::insert(int end, const QPointF &near)
{
    double distance = 0;
    const double t = closest(segment(end), near, &distance);
    Point &from = m_points[size_t(end - 1)], &to = m_points[size_t(end)];
    const auto between = [t](const QPointF &a, const QPointF &b) { return a + (b - a) * t; };
    Point added;
    if (to.isCurve) {
        const QPointF a = between(from.at, from.after), b = between(from.after, to.before), c = between(to.before, to.at);
        added.before = between(a, b);
        added.after = between(b, c);
        added.at = between(added.before, added.after);
        added.isCurve = added.isSmooth = true;
        from.after = a;
        to.before = c;
    } else {
        added.at = added.before = added.after = between(from.at, to.at);
    }
    m_points.insert(m_points.begin() + end, added);
    return end;
}

bool PathPoints::remove(int point)
{
    const int least = m_isClosed ? 4 : 2;
    if (count() <= least)
        return false;
    m_points.erase(m_points.begin() + point);
    if (m_isClosed && (point == 0 || point == count())) {
        // The neighbour is where it begins and ends now.
        Point &first = m_points.front(), &last = m_points.back();
        if (point == 0) {
            last.at = first.at;
            last.after = first.at;
        } else {
            first.at = last.at;
            first.before = last.at;
        }
    }
    return true;
}

bool PathPoints::removeSegment(int end)
{
    if (m_isClosed) {
        std::vector<Point> turned(m_points.begin() + end, m_points.end() - 1);
        turned.insert(turned.end(), m_points.begin(), m_points.begin() + end);
        // The first point knows the curve that led to its copy at the end.
        if (end < count() - 1)
            turned[size_t(count() - 1 - end)].before = m_points.back().before, turned[size_t(count() - 1 - end)].isCurve = m_points.back().isCurve;
        m_points = std::move(turned);
        m_isClosed = false;
        return true;
    }
    if (count() < 3)
        return false;
    const bool isFirst = end == 1;
    if (isFirst)
        m_points.erase(m_points.begin());
    else
        m_points.resize(size_t(end));
    return count() > 1;
}

void PathPoints::setCurved(int end, bool on)
{
    Point &from = m_points[size_t(end - 1)], &to = m_points[size_t(end)];
    to.isCurve = on;
    if (on) {
        from.after = from.at + (to.at - from.at) / 3;
        to.before = to.at - (to.at - from.at) / 3;
    }
}

void PathPoints::setSmooth(int point, bool on)
{
    Point &own = m_points[size_t(point)], &other = twin(point);
    own.isSmooth = other.isSmooth = on;
    if (!on)
        return;
    const bool isEnd = m_isClosed && (point == 0 || point == count() - 1);
    if (!isEnd && (point == 0 || point == count() - 1))
        return;
    const int end = isEnd ? count() - 1 : point, next = isEnd ? 1 : point + 1;
    for (const int way : { end, next }) {
        if (!m_points[size_t(way)].isCurve)
            setCurved(way, true);
    }
    // Along the line from one neighbour to the other.
    const QPointF from = m_points[size_t(end - 1)].at, to = m_points[size_t(next)].at, at = own.at;
    const QLineF line(from, to);
    if (line.length() <= 0)
        return;
    const QPointF direction = (to - from) / line.length();
    m_points[size_t(end)].before = at - direction * QLineF(from, at).length() / 3;
    m_points[size_t(next - 1)].after = at + direction * QLineF(at, to).length() / 3;
}
