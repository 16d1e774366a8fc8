#pragma once
#include "core/layer/input.h"

#include <QPainterPath>
#include <QPolygonF>

#include <functional>

/// Draws a way with the mouse: one line, clicks that a curve goes through, lines and strokes in turn, one stroke, or the
/// outline of a shape that is clicked.
/// Points are twips of the slide.
class PathDrawing {
public:
    enum Tool { None, Line, Curve, Freeform, Scribble, Outline };
    using Finished = std::function<void(const QPainterPath &path)>;

    void start(Tool tool, Finished finished);
    bool isActive() const { return m_tool != None; }
    /// Of what lies under the pointer; somebody else has to know it.
    bool wantsOutline() const { return m_tool == Outline; }
    void setOutline(const QPainterPath &path) { m_outline = path; }
    int cursor() const { return m_tool == Scribble || m_isHeld ? CursorPen : CursorCross; }

    /// reach: how near to the first point closes the path.
    void onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point, double reach);
    /// False for keys that mean nothing here.
    bool onKey(ULONG key);
    void cancel();
    /// What it would be now.
    QPainterPath path() const;
    /// How it ends, for tools that go on after a click.
    QString hint() const;

private:
    QPointF constrained(const QPointF &point, ZAV_ShiftState shift) const;
    bool closes(const QPointF &point, double reach) const;
    void finish();

    Tool m_tool = None;
    Finished m_finished;
    QPolygonF m_points;
    QPointF m_pointer;
    QPainterPath m_outline;
    bool m_isHeld = false; ///< the button is down
};
