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
    enum Tool { None, CreateLineTool, CreateCurveTool, CreateFreeformTool, CreateScribbleTool, CreateFromShapeTool };
    using Finished = std::function<void(const QPainterPath &path)>;

    void start(Tool tool, Finished finished);
    bool isActive() const { return m_tool != None; }
    /// Of what lies under the pointer; somebody else has to know it.
    bool wantsOutline() const { return m_tool == CreateFromShapeTool; }
    void setOutline(const QPainterPath &path) { m_outline = path; }
    /// Its ends lie where others lie, when they are near.
    bool snaps() const { return m_tool == CreateLineTool; }
    int cursor() const { return m_tool == CreateScribbleTool || (m_tool == CreateFreeformTool && m_isHeld) ? CursorPen : CursorCross; }

    void onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point);
    /// False for keys that mean nothing here.
    bool onKey(ULONG key);
    /// Those that are held change what the next point does.
    void setKeys(ZAV_ShiftState keys) { m_keys = keys; }
    void cancel();
    /// What it would be now.
    QPainterPath path() const;
    /// How it ends, for tools that go on after a click.
    QString hint() const;

private:
    QPointF constrained(const QPointF &point) const;
    bool closes(const QPointF &point) const;
    void append(const QPointF &point);
    void close();
    void endDrawing();

    Tool m_tool = None;
    Finished m_finished;
    QPolygonF m_points;
    QVector<bool> m_areStraight; ///< of a curve: the way to that point
    QPointF m_pointer;
    QPainterPath m_outline;
    ZAV_ShiftState m_keys = 0;
    bool m_isHeld = false; ///< the button is down
};
