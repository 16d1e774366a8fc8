/*
 * Works out where the handles of a motion path lie, which one is under the pointer, and what a
 * path becomes when a handle is dragged. The drag only stores its start, the current place and the
 * keys; changed() computes the result anew from the path it is given, so callers should pass the
 * path as it was before the drag. Sizes are reckoned in the frame without its turn, and turnOf()
 * leads from there to the slide and, inverted, back.
 */
#include "vyn/interaction/animation/path_drag.h"

#include <QLineF>

#include <cmath>

// Qt applies the product from left to right: centre to the origin, turn, and back again. As y
// points down, positive degrees go clockwise.
static QTransform turnAbout(const QPointF &centre, double degrees)
{
    return QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform().rotate(degrees) * QTransform::fromTranslate(centre.x(), centre.y());
}

/// Which sides of the frame a handle moves: -1 left or top, 1 right or bottom.
static QPoint sidesOf(KEzuObjectUilHelper::Grip grip)
{
    static constexpr struct {
        int x, y;
    } sides[] = { { -1, -1 }, { 0, -1 }, { 1, -1 }, { 1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 }, { -1, 0 } };
    // The table follows the order of the enum from TopLeft to Left. Other grips would read outside
    // it, so check with isSize() first.
    const auto &side = sides[grip - KEzuObjectUilHelper::TopLeft];
    return { side.x, side.y };
}

static bool isSize(KEzuObjectUilHelper::Grip grip)
{
    return grip >= KEzuObjectUilHelper::TopLeft && grip <= KEzuObjectUilHelper::Left;
}

QTransform KEzuObjectUilHelper::turnOf(const TurnedPath &path)
{
    return turnAbout(path.centre, path.rotation);
}

QRectF KEzuObjectUilHelper::frameOf(const TurnedPath &path)
{
    return (path.rotation == 0 ? path.way : turnOf(path).inverted().map(path.way)).boundingRect();
}

/// -1 to 1 in both directions.
static QPointF placeIn(const QRectF &frame, const QPoint &side)
{
    return frame.center() + QPointF(side.x() * frame.width(), side.y() * frame.height()) / 2;
}

QPointF KEzuObjectUilHelper::placeOf(const TurnedPath &path, Grip grip, double pixel)
{
    constexpr double Above = 19; // pixels from the frame
    if (grip == LineStart || grip == LineEnd)
        return path.way.elementAt(grip == LineEnd);
    const QRectF frame = frameOf(path);
    // The place is found in the unturned frame and then turned, so the turn handle stays above the
    // path's own upper side even when that points sideways.
    return turnOf(path).map(grip == Turn ? placeIn(frame, { 0, -1 }) - QPointF(0, Above * pixel) : placeIn(frame, sidesOf(grip)));
}

KEzuObjectUilHelper::Grip KEzuObjectUilHelper::gripAt(const TurnedPath &path, const QPointF &point, double pixel)
{
    constexpr double Reach = 6; // pixels
    // Goes backwards through the enum, so where handles of a small path overlap the later one wins
    // and Turn comes last. Lines have their two ends and nothing else.
    for (int grip = path.isLine() ? LineEnd : Left; grip >= (path.isLine() ? LineStart : Turn); --grip) {
        if (QLineF(placeOf(path, Grip(grip), pixel), point).length() <= Reach * pixel)
            return Grip(grip);
    }
    return None;
}

TurnedPath KEzuObjectUilHelper::changed(const TurnedPath &path, bool isOwn) const
{
    if (m_grip == Outline)
        return moved(path);
    // An end is pulled only on the line it belongs to; other selected paths stay as they are.
    if (m_grip == LineStart || m_grip == LineEnd)
        return isOwn ? pulled(path) : path;
    if (path.isLine())
        return path;
    return m_grip == Turn ? turned(path) : isSize(m_grip) ? resized(path) : path;
}

TurnedPath KEzuObjectUilHelper::moved(const TurnedPath &path) const
{
    QPointF by = way();
    if (m_keys & ShiftKey)
        (std::fabs(by.y()) < std::fabs(by.x()) ? by.ry() : by.rx()) = 0;
    return path.mapped(QTransform::fromTranslate(by.x(), by.y()));
}

QPointF KEzuObjectUilHelper::pivotOf(const TurnedPath &path) const
{
    return m_keys & CtrlKey ? turnOf(path).map(placeIn(frameOf(path), { 0, 1 })) : path.centre;
}

TurnedPath KEzuObjectUilHelper::turned(const TurnedPath &path) const
{
    // The angle comes from the path whose handle is dragged, and every selected path turns by it
    // about its own pivot.
    const QPointF pivot = pivotOf(m_path);
    // angleTo() measures anticlockwise, so asking from the new place to the old one gives the
    // clockwise turn, from 0 to 360.
    const double angle = QLineF(pivot, m_to).angleTo(QLineF(pivot, m_from));
    // In steps: the nearest one, to the left of upright the last whole one.
    constexpr double Step = 15;
    // More than half a turn counts as one to the left: 337 becomes -23, which is -1.53 steps.
    // Rounded up that is -1, so the path snaps to -15 and not to -30.
    const double steps = (path.rotation + (angle > 180 ? angle - 360 : angle)) / Step;
    const double rotation = m_keys & ShiftKey ? (steps < 0 ? std::ceil(steps) : std::round(steps)) * Step : path.rotation + angle;
    TurnedPath turned = path.mapped(turnAbout(pivotOf(path), rotation - path.rotation));
    // Brings it back to 0 up to 360: -15 becomes 345.
    turned.rotation = std::fmod(rotation + 360, 360);
    return turned;
}

TurnedPath KEzuObjectUilHelper::resized(const TurnedPath &path) const
{
    const QTransform turn = turnOf(path), back = turn.inverted();
    const QRectF frame = frameOf(path);
    const QPoint sides = sidesOf(m_grip);
    // Both places are turned back first, so that dragging the right handle of an upright path
    // downwards makes it wider.
    const QPointF way = back.map(m_to) - back.map(m_from);
    const bool isCentred = m_keys & CtrlKey;
    const auto scale = [isCentred](int side, double way, double size) {
        constexpr double Least = 0.01; // nothing can be made of a way without any size
        // Dragging by 500 at a width of 1000 gives 1.5, or 2 with Ctrl, where the opposite side
        // moves as well. A frame less than 1 wide has nothing to scale, and dividing by its size
        // would explode.
        const double scale = !side || size < 1 ? 1 : 1 + side * way / size * (isCentred ? 2 : 1);
        return std::fabs(scale) < Least ? Least : scale;
    };
    double x = scale(sides.x(), way.x(), frame.width()), y = scale(sides.y(), way.y(), frame.height());
    if (m_keys & ShiftKey && !isCentred && sides.x() && sides.y()) {
        // The larger factor serves both directions, each with its own sign, so that a path dragged
        // past its opposite side stays mirrored.
        const double larger = std::fmax(std::fabs(x), std::fabs(y));
        x = std::copysign(larger, x);
        y = std::copysign(larger, y);
    }
    // What must not move: the middle with Ctrl, otherwise the opposite side or corner.
    const QPointF fixed = placeIn(frame, isCentred ? QPoint() : -sides);
    return path.mapped(back * QTransform::fromTranslate(-fixed.x(), -fixed.y()) * QTransform::fromScale(x, y)
        * QTransform::fromTranslate(fixed.x(), fixed.y()) * turn);
}

TurnedPath KEzuObjectUilHelper::pulled(const TurnedPath &line) const
{
    const int end = m_grip == LineEnd;
    QPointF pulled = m_to, other = line.way.elementAt(1 - end);
    if (m_keys & CtrlKey) {
        // The other end moves by the same amount the opposite way: pulling 1000, 0 to 1100, 50
        // takes 0, 0 to -100, -50.
        other += QPointF(line.way.elementAt(end)) - pulled; // the middle stays
    } else if (m_keys & ShiftKey) {
        const QPointF direction = QPointF(line.way.elementAt(end)) - other;
        // A level line keeps its height, as the division below needs a difference in y. Others
        // take the height of the pointer: at 600 a line through 0, 0 and 1000, 500 ends at 1200,
        // 600.
        if (direction.y() == 0)
            pulled.setY(other.y());
        else
            pulled.setX(other.x() + direction.x() * (pulled.y() - other.y()) / direction.y());
    }
    TurnedPath changed = line;
    changed.way.setElementPositionAt(end, pulled.x(), pulled.y());
    changed.way.setElementPositionAt(1 - end, other.x(), other.y());
    return changed;
}
