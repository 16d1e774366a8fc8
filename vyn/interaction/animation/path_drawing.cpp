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
    m_outline = {};
    m_isHeld = false;
}

/// With Shift lines go in steps of 15 degrees.
QPointF PathDrawing::constrained(const QPointF &point, ZAV_ShiftState shift) const
{
    if (!(shift & ShiftKey) || m_points.isEmpty())
        return point;
    QLineF line(m_points.last(), point);
    constexpr double Step = 15;
    line.setAngle(std::round(line.angle() / Step) * Step);
    return line.p2();
}

bool PathDrawing::closes(const QPointF &point, double reach) const
{
    return m_points.size() > 2 && QLineF(m_points.first(), point).length() <= reach;
}

void PathDrawing::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point, double reach)
{
    const bool isFree = m_tool == Scribble || (m_tool == Freeform && m_isHeld);
    point = isFree ? point : constrained(point, shift);
    m_pointer = point;
    if (m_tool == Outline) {
        if (event == MouseRightPress)
            cancel();
        else if (event == MousePress && !m_outline.isEmpty())
            finish();
        return;
    }
    if (event == MouseRightPress) {
        m_tool == Line || m_tool == Scribble ? cancel() : finish();
    } else if (event == MouseDoubleClick || (event == MousePress && (shift & SecondPress))) {
        finish();
    } else if (event == MousePress) {
        m_isHeld = true;
        if (m_tool != Line && closes(point, reach)) {
            m_points.append(m_points.first());
            finish();
        } else {
            m_points.append(point);
        }
    } else if (event == MouseMove && isFree && !m_points.isEmpty()) {
        constexpr double Apart = 100;
        if (QLineF(m_points.last(), point).length() > Apart)
            m_points.append(point);
    } else if ((event == MouseRelease || event == MouseDragEnd || event == MouseLostCapture) && m_isHeld) {
        m_isHeld = false;
        if (m_tool == Line) {
            m_points.append(point);
            finish();
        } else if (m_tool == Scribble) {
            if (closes(point, reach))
                m_points.append(m_points.first());
            finish();
        }
    }
}

bool PathDrawing::onKey(ULONG key)
{
    switch (key) {
    case KeyEscape:
        m_tool == Line || m_tool == Scribble || m_points.size() < 2 ? cancel() : finish();
        return true;
    case KeyEnter: finish(); return true;
    case KeyBackspace:
    case KeyDelete:
        if (m_points.size() > 1)
            m_points.removeLast();
        return true;
    default: return false;
    }
}

QPainterPath PathDrawing::path() const
{
    if (m_tool == Outline)
        return m_outline;
    QPolygonF points = m_points;
    if (!points.isEmpty() && m_tool != None && !(points.last() == m_pointer))
        points.append(m_pointer);
    QPainterPath path;
    if (points.size() < 2)
        return path;
    if (m_tool != Curve || points.size() == 2) {
        path.addPolygon(points);
        return path;
    }
    const QVector<QPointF> curve = zpt::convert2Beziers(points);
    path.moveTo(curve.first());
    for (int i = 1; i + 2 < curve.size(); i += 3)
        path.cubicTo(curve[i], curve[i + 1], curve[i + 2]);
    return path;
}

QString PathDrawing::hint() const
{
    if (m_tool == Outline)
        return QCoreApplication::translate("EffectMarks", "Click the shape whose outline is the path.");
    return m_tool == Curve || m_tool == Freeform
        ? QCoreApplication::translate("EffectMarks", "Click for each point. A double-click or Enter ends the path, Backspace takes a point back.")
        : QString();
}

void PathDrawing::cancel()
{
    start(None, {});
}

void PathDrawing::finish()
{
    if (!m_points.isEmpty())
        m_pointer = m_points.last();
    const QPainterPath drawn = path();
    const Finished finished = std::move(m_finished);
    cancel();
    const QRectF box = drawn.boundingRect();
    constexpr double Least = 60; // a click is no way
    if (finished && qMax(box.width(), box.height()) > Least)
        finished(drawn);
}
