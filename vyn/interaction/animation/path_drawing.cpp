/*
 * Collects what the mouse and the keys do with one drawing tool and hands the finished path to a
 * callback. start() sets tool and callback and clears the rest; onMouse() and onKey() then add
 * points, take them back, or end the drawing. path() can be asked at any time and includes the
 * piece up to the pointer. Every end goes through endDrawing() or cancel(), which leave the tool
 * at None, ready for the next start().
 */
#include "vyn/interaction/animation/path_drawing.h"

#include "core/paint/painter_ext.h"

#include <QCoreApplication>
#include <QLineF>

#include <cmath>

void PathDrawing::start(Tool tool, Finished finished)
{
    m_tool = tool;
    m_finished = std::move(finished);
    m_points.clear();
    m_areStraight.clear();
    m_outline = {};
    m_keys = 0;
    m_isHeld = false;
}

/// With Shift lines go in steps of 15 degrees.
QPointF PathDrawing::constrained(const QPointF &point) const
{
    // Scribbles, and freeforms while the button is held, follow the hand. Without a first point
    // there is nothing to measure an angle from.
    const bool isFree = m_tool == CreateScribbleTool || (m_tool == CreateFreeformTool && m_isHeld);
    if (isFree || !(m_keys & ShiftKey) || m_points.isEmpty())
        return point;
    // It stays as far to the side or as high as the pointer.
    const QPointF way = point - m_points.last();
    constexpr double Step = 15;
    // QLineF reckons angles anticlockwise here and in fromPolar() alike, so the direction found
    // fits the point.
    const double angle = std::round(QLineF({}, way).angle() / Step) * Step;
    const QPointF direction = QLineF::fromPolar(1, angle).p2();
    constexpr double None = 0.01;
    // The cosine of 90 degrees does not come out as exactly 0, so nearly upright and nearly level
    // directions are handled apart, before the division.
    if (std::fabs(direction.x()) < None)
        return { m_points.last().x(), point.y() };
    if (std::fabs(direction.y()) < None)
        return { point.x(), m_points.last().y() };
    // The shorter way along the direction: 1000, 600 snaps to 30 degrees, where x allows 1154.7
    // and y 1200. Taking 1154.7 gives 1000, 577.35.
    return m_points.last() + direction * std::fmin(way.x() / direction.x(), way.y() / direction.y());
}

/// Along the longer side.
static double distance(const QPointF &from, const QPointF &to)
{
    return std::fmax(std::fabs(to.x() - from.x()), std::fabs(to.y() - from.y()));
}

bool PathDrawing::closes(const QPointF &point) const
{
    constexpr double Near = 49;
    // At least three points must be there, otherwise a second click near the first would close a
    // path that encloses nothing.
    return m_tool != CreateLineTool && m_points.size() > 2 && distance(m_points.first(), point) <= Near;
}

void PathDrawing::append(const QPointF &point)
{
    // Both lists grow and shrink together. The flag belongs to the piece that leads to this point,
    // so it says nothing for the first one.
    m_points.append(point);
    m_areStraight.append(m_keys & CtrlKey);
}

void PathDrawing::close()
{
    // Takes the first point itself and not the pointer's place, so that the ends meet exactly.
    append(m_points.first());
    endDrawing();
}

void PathDrawing::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point)
{
    m_keys = shift;
    // Kept as it came: path() constrains it by itself, with the keys of the latest event.
    m_pointer = point;
    if (m_tool == CreateFromShapeTool) {
        if (event == MouseRightPress)
            cancel();
        else if (event == MousePress)
            endDrawing();
        return;
    }
    point = constrained(point);
    if (event == MouseRightPress) {
        m_tool == CreateLineTool || m_tool == CreateScribbleTool ? cancel() : endDrawing();
    } else if (event == MouseDoubleClick || (event == MousePress && (shift & SecondPress))) {
        // Adds no point, since the first press of the double-click has already set one there.
        endDrawing();
    } else if (event == MousePress) {
        // Must come before the point is added, or the path would get a stray corner beside its
        // start.
        if (closes(point)) {
            close();
            return;
        }
        append(point);
        m_isHeld = true;
    } else if (event == MouseMove && m_isHeld && (m_tool == CreateFreeformTool || m_tool == CreateScribbleTool)) {
        constexpr double Apart = 100;
        // Keeps points more than 100 apart in x or y, so that a slow hand does not leave hundreds
        // of them.
        if (distance(m_points.last(), point) > Apart)
            append(point);
    } else if ((event == MouseRelease || event == MouseDragEnd || event == MouseLostCapture) && m_isHeld) {
        // Line and scribble end with the button. Curve and freeform go on, waiting for the next
        // click.
        m_isHeld = false;
        if ((m_tool == CreateFreeformTool || m_tool == CreateScribbleTool) && closes(point))
            close();
        else if (m_tool == CreateLineTool || m_tool == CreateScribbleTool)
            endDrawing();
    }
}

bool PathDrawing::onKey(ULONG key)
{
    switch (key) {
    case KeyEscape:
        // Tools that work click by click keep what has been set so far; the others drop it.
        m_tool == CreateCurveTool || m_tool == CreateFreeformTool ? endDrawing() : cancel();
        return true;
    case KeySpace:
        if (m_tool != CreateLineTool && m_tool != CreateFromShapeTool)
            return false;
        endDrawing();
        return true;
    case KeyEnter: endDrawing(); return true;
    case KeyBackspace:
    case KeyDelete:
        // The first point stays, so the drawing goes on from there.
        if (m_points.size() > 1) {
            m_points.removeLast();
            m_areStraight.removeLast();
        }
        return true;
    default: return false;
    }
}

QPainterPath PathDrawing::path() const
{
    if (m_tool == CreateFromShapeTool)
        return m_outline;
    QPainterPath path;
    if (m_points.isEmpty())
        return path;
    QPolygonF points = m_points;
    QVector<bool> areStraight = m_areStraight;
    // The pointer acts as a last point that is not yet set. If it is still on the last one nothing
    // is added, which avoids a piece without length.
    const QPointF next = constrained(m_pointer);
    if (next != points.last()) {
        points.append(next);
        areStraight.append(m_keys & CtrlKey);
    }
    if (points.size() < 2)
        return path;
    if (m_tool == CreateLineTool && m_keys & CtrlKey)
        points.first() = 2 * points.first() - points.last(); // it grows from its middle
    // Two points make a straight line with the curve tool as well.
    if (m_tool != CreateCurveTool || points.size() == 2) {
        path.addPolygon(points);
        return path;
    }
    // Holds the start and then three entries for each piece, two handles and the end: piece 1 uses
    // 1, 2 and 3. Handles are worked out from all points, so a curve beside a straight piece still
    // bends as if that were curved too.
    const QVector<QPointF> curve = zpt::convert2Beziers(points);
    path.moveTo(curve.first());
    for (int i = 1; i < points.size(); ++i) {
        if (areStraight[i])
            path.lineTo(points[i]);
        else
            path.cubicTo(curve[3 * i - 2], curve[3 * i - 1], curve[3 * i]);
    }
    return path;
}

QString PathDrawing::hint() const
{
    if (m_tool == CreateFromShapeTool)
        return QCoreApplication::translate("KEzuDocService", "Click the shape whose outline is the path.");
    return m_tool == CreateCurveTool || m_tool == CreateFreeformTool
        ? QCoreApplication::translate("KEzuDocService", "Click for each point. A double-click or Enter ends the path, Backspace takes a point back.")
        : QString();
}

void PathDrawing::cancel()
{
    start(None, {});
}

void PathDrawing::endDrawing()
{
    // What was only tried out at the end of clicks is no part of it.
    if (m_tool != CreateLineTool && !m_points.isEmpty())
        m_pointer = m_points.last();
    // Beside the other shape, so that both can be seen.
    constexpr double Beside = 250;
    // The path has to be taken before cancel(), which clears the points and the outline.
    const QPainterPath drawn = m_tool == CreateFromShapeTool ? path().translated(Beside, Beside) : path();
    // Moved out first because cancel() overwrites it. The callback runs last, on a drawing already
    // reset, so it may start a new one.
    const Finished finished = std::move(m_finished);
    cancel();
    const QRectF box = drawn.boundingRect();
    constexpr double Least = 60; // a click is no way
    // One side longer than 60 is enough, so level and upright lines count although their box has
    // no height or width.
    if (finished && qMax(box.width(), box.height()) > Least)
        finished(drawn);
}
