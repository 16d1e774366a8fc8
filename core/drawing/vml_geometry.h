#pragma once
// Free forms of old files and of the program's point editing: vertices, and 16-bit commands that consume them.
#include "core/drawing/geometry_2d.h"

#include <QPoint>
#include <QRect>

namespace drawing {

/// High three bits of a command; the rest is a count, or for PathEscape a code and a number of vertices.
enum VmlPathCommand : uint16_t {
    VmlLineTo = 0x0000, VmlCurveTo = 0x2000, VmlMoveTo = 0x4000, VmlClose = 0x6000, VmlEnd = 0x8000, VmlEscape = 0xA000
};

/// A custom geometry that keeps the form it came in, so that it can be handed out again as it was.
class VmlGeometry2D : public CustomGeometry2D {
public:
    VmlGeometry2D *clone() const override { return new VmlGeometry2D(*this); }

    /// The space of the vertices; it is stretched to the shape. 21600 x 21600 at first.
    void setCoordOrigin(int x, int y);
    void setCoordSize(int width, int height);

    const QVector<QPoint> &vertices() const { return m_vertices; }
    void setVertices(const QPoint *vertices, int count);
    /// Without commands, all vertices are joined by lines.
    void setPathCmds(const uint16_t *commands, int count);

private:
    void rebuild();

    QRect m_space { 0, 0, 21600, 21600 };
    QVector<QPoint> m_vertices;
    QVector<uint16_t> m_commands;
};

}
