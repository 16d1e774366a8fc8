/*
 * Takes a QPainterPath apart into points with two handles each, changes them one by one and puts
 * the path together again. A segment goes by the number of the point it leads to, whose isCurve
 * tells its kind, and before() finds where it begins. A closed path holds its shared end once, as
 * point 0; path() and types() write it twice again. Numbers are not checked, and insert() and
 * remove() shift those behind.
 */
#include "vyn/interaction/animation/path_points.h"

#include "core/paint/painter_ext.h"
#include "vyn/animation/model/motion_path.h"

#include <QLineF>
#include <QPainterPathStroker>

// The blank fills index 0, as Type starts at 1: F is Corner, A Auto, T Straight, S Smooth. The
// order must follow the enum.
static constexpr char kTypeLetters[] = " FATS"; ///< by KEzuObjectEditPoint::Type

KEzuObjectEditPoint::KEzuObjectEditPoint(const QPainterPath &path, const QString &types)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        Point point { element, element, element };
        // Qt keeps a cubic as three elements. In M 0 0 C 1 2 3 4 5 6, point 0 gets the handle
        // after (1, 2), and point 1 lies at (5, 6) with the handle before (3, 4).
        if (element.isCurveTo() && i + 2 < path.elementCount() && !m_points.empty()) {
            m_points.back().after = element;
            point.at = point.after = path.elementAt(i + 2);
            point.before = path.elementAt(i + 1);
            point.isCurve = true;
            i += 2;
        }
        const QString letters = QString::fromLatin1(kTypeLetters), letter = types.mid(count(), 1).toUpper();
        // An unknown letter gives -1 and a blank 0; both become Auto.
        point.type = letter.isEmpty() || letters.indexOf(letter) < 1 ? Auto : Type(letters.indexOf(letter));
        m_points.push_back(point);
    }
    m_isClosed = count() > 1 && isClosedPath(path);
    if (!m_isClosed)
        return;
    // Its end is its begin, with what leads there.
    m_points.front().before = m_points.back().before;
    // Point 0 now stands for the closing segment, so its kind has to come along before the double
    // is dropped.
    m_points.front().isCurve = m_points.back().isCurve;
    m_points.pop_back();
}

void KEzuObjectEditPoint::addSegment(QPainterPath *path, int end) const
{
    const Point &from = point(before(end)), &to = point(end);
    if (to.isCurve)
        path->cubicTo(from.after, to.before, to.at);
    else
        path->lineTo(to.at);
}

QPainterPath KEzuObjectEditPoint::path() const
{
    QPainterPath path;
    if (m_points.empty())
        return path;
    path.moveTo(point(0).at);
    for (int i = 1; i < count(); ++i)
        addSegment(&path, i);
    if (m_isClosed)
        addSegment(&path, 0);
    return path;
}

QString KEzuObjectEditPoint::types() const
{
    QString types;
    for (const Point &point : m_points)
        types += QLatin1Char(kTypeLetters[point.type]);
    return m_isClosed ? types + types.left(1) : types;
}

// The handle before belongs to the way that leads here, the one after to the way to the next
// point. Lines have none, nor have the outer sides of an open path's ends.
bool KEzuObjectEditPoint::has(int number, Part part) const
{
    if (part == Itself)
        return true;
    const int end = part == Before ? number : after(number);
    return point(number).type != Auto && end >= 0 && before(end) >= 0 && point(end).isCurve;
}

/// As long as it was, away from the other handle.
static QPointF turnedAway(const QPointF &handle, const QPointF &from, const QPointF &other)
{
    // With from (0, 0), handle (0, 10) and other (3, 4) the ratio is 10 / 5, which gives (-6, -8).
    // If other lies on from there is no direction, and the handle stays.
    const double length = QLineF(from, handle).length(), reach = QLineF(from, other).length();
    return reach > 0 ? from - (other - from) * (length / reach) : handle;
}

void KEzuObjectEditPoint::move(int number, Part part, const QPointF &to)
{
    Point &own = m_points[size_t(number)];
    if (part == Itself) {
        const QPointF way = to - own.at;
        own.at = to;
        own.before += way;
        own.after += way;
        return;
    }
    QPointF &handle = part == Before ? own.before : own.after, &opposite = part == Before ? own.after : own.before;
    handle = to;
    // Around (10, 10) a handle at (13, 14) puts the other at (7, 6). Corner and Auto leave the
    // other alone.
    if (own.type == Smooth)
        opposite = 2 * own.at - handle;
    else if (own.type == Straight)
        opposite = turnedAway(opposite, own.at, handle);
}

int KEzuObjectEditPoint::hitSegment(const QPointF &place, double reach) const
{
    QPainterPathStroker stroker;
    stroker.setWidth(2 * reach);
    for (int end = 0; end < count(); ++end) {
        if (before(end) < 0)
            continue;
        QPainterPath way(point(before(end)).at);
        addSegment(&way, end);
        if (stroker.createStroke(way).contains(place))
            return end;
    }
    return -1;
}

int KEzuObjectEditPoint::hitVertex(const QPointF &place, double reach) const
{
    for (int i = 0; i < count(); ++i) {
        if (QLineF(point(i).at, place).length() <= reach)
            return i;
    }
    return -1;
}

int KEzuObjectEditPoint::insert(int end, const QPointF &at)
{
    Point added { at, at, at };
    const Point &to = point(end);
    if (to.isCurve) {
        // Three points give two curves in seven entries: the new point is 3, its handles are 2 and
        // 4. The neighbours keep their own handles.
        const QVector<QPointF> curve = zpt::convert2Beziers({ point(before(end)).at, at, to.at });
        added.before = curve[2];
        added.after = curve[4];
        added.isCurve = true;
    }
    // What leads to the first point of a closed path lies behind the last one.
    const int number = end > 0 ? end : count();
    // The reference "to" points into the vector and must not be used after this.
    m_points.insert(m_points.begin() + number, added);
    return number;
}

void KEzuObjectEditPoint::remove(int number)
{
    const int next = after(number);
    // Two curves become one, a line beside a curve a line.
    if (next >= 0)
        m_points[size_t(next)].isCurve &= point(number).isCurve;
    m_points.erase(m_points.begin() + number);
}

void KEzuObjectEditPoint::removeSegment(int end)
{
    if (!m_isClosed)
        return;
    // Of A B C D with end 2 this makes C D A B: the way from B to C is gone, and nothing leads to
    // C.
    std::rotate(m_points.begin(), m_points.begin() + end, m_points.end());
    m_points.front().isCurve = m_isClosed = false;
}

void KEzuObjectEditPoint::setCurved(int end, bool on)
{
    const int from = before(end), first = before(from), last = after(end);
    m_points[size_t(end)].isCurve = on;
    if (!on)
        return;
    // As smoothly as the neighbours allow.
    QVector<QPointF> way;
    if (first >= 0)
        way.append(point(first).at);
    // Each point takes three entries, so from stands at 3 when there is a point before it, else at
    // 0. Its handle and that of end follow.
    const int own = 3 * way.size();
    way << point(from).at << point(end).at;
    if (last >= 0)
        way.append(point(last).at);
    const QVector<QPointF> curve = zpt::convert2Beziers(way);
    m_points[size_t(from)].after = curve[own + 1];
    m_points[size_t(end)].before = curve[own + 2];
}

void KEzuObjectEditPoint::changePointType(int number, Type type)
{
    Point &own = m_points[size_t(number)];
    own.type = type;
    if (type == Auto)
        return;
    const int previous = before(number), next = after(number);
    // Has to be asked before the loop, which turns lines into curves.
    const bool hadBefore = previous >= 0 && own.isCurve, hadAfter = next >= 0 && point(next).isCurve;
    // Without handles there would be nothing to see of it. They don't change how a line looks yet.
    for (const int end : { previous >= 0 ? number : -1, next }) {
        if (end < 0 || point(end).isCurve)
            continue;
        Point &from = m_points[size_t(before(end))], &to = m_points[size_t(end)];
        // Handles at the thirds draw the same line: from 0 to 9 they lie at 3 and 6.
        from.after = (2 * from.at + to.at) / 3;
        to.before = (from.at + 2 * to.at) / 3;
        to.isCurve = true;
    }
    if (type == Corner || previous < 0 || next < 0)
        return;
    const double lengthBefore = QLineF(own.at, own.before).length(), lengthAfter = QLineF(own.at, own.after).length();
    if (!hadBefore && !hadAfter) {
        const QVector<QPointF> curve = zpt::convert2Beziers({ point(previous).at, own.at, point(next).at });
        m_points[size_t(previous)].after = curve[1];
        own.before = curve[2];
        own.after = curve[4];
        m_points[size_t(next)].before = curve[5];
    } else if (!hadAfter) {
        own.after = 2 * own.at - own.before;
    } else if (!hadBefore) {
        own.before = 2 * own.at - own.after;
    } else if (type == Straight) {
        // The longer one stays.
        (lengthBefore > lengthAfter ? own.after : own.before)
            = lengthBefore > lengthAfter ? turnedAway(own.after, own.at, own.before) : turnedAway(own.before, own.at, own.after);
    } else if (lengthBefore > lengthAfter) {
        // The shorter one stays. With handles (-4, 0) and (0, 2) around (0, 0) the one before
        // becomes (0, -2).
        own.before = 2 * own.at - own.after;
    } else {
        own.after = 2 * own.at - own.before;
    }
}
