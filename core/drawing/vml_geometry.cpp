#include "core/drawing/vml_geometry.h"

#include <cmath>

namespace drawing {

namespace {

enum Escape {
    AngleEllipseTo = 1, AngleEllipse, ArcTo, Arc, ClockwiseArcTo, ClockwiseArc, QuadrantX, QuadrantY, QuadraticCurve, NoFill,
    NoLine
};
constexpr double FixedPoint = 65536;

double degrees(const QPointF &centre, const QPointF &radii, const QPointF &p)
{
    // Painters count angles against the clock.
    return std::atan2(-(p.y() - centre.y()) / radii.y(), (p.x() - centre.x()) / radii.x()) * 180 / 3.14159265358979323846;
}

/// Turns commands into outlines, taking vertices as it goes. Missing vertices end the path.
class PathDecoder {
public:
    PathDecoder(const QVector<QPoint> &vertices, const QVector<uint16_t> &commands)
        : m_vertices(vertices)
        , m_commands(commands)
    {
    }

    struct Part {
        QPainterPath path;
        bool fill = true, line = true;
    };
    QVector<Part> parts()
    {
        for (const uint16_t command : m_commands) {
            const int count = command & 0x1FFF;
            switch (command & 0xE000) {
            case VmlLineTo:
                for (int i = 0; i < qMax(1, count) && has(1); ++i)
                    m_now.path.lineTo(next());
                break;
            case VmlCurveTo:
                for (int i = 0; i < qMax(1, count) && has(3); ++i) {
                    const QPointF a = next(), b = next(), c = next();
                    m_now.path.cubicTo(a, b, c);
                }
                break;
            case VmlMoveTo:
                if (has(1))
                    m_now.path.moveTo(next());
                break;
            case VmlClose: m_now.path.closeSubpath(); break;
            case VmlEnd: finish(); break;
            case VmlEscape: escape(command >> 8 & 0x1F, command & 0xFF); break;
            }
        }
        finish();
        return m_parts;
    }

private:
    bool has(int count) const { return m_at + count <= m_vertices.size(); }
    QPointF next() { return m_vertices[m_at++]; }
    void finish()
    {
        if (m_now.path.elementCount() > 1)
            m_parts.append(m_now);
        m_now = Part();
    }

    void escape(int code, int count)
    {
        switch (code) {
        case AngleEllipseTo:
        case AngleEllipse:
            for (; count >= 3 && has(3); count -= 3) {
                const QPointF centre = next(), radii = next(), angles = next() / FixedPoint;
                arc(centre, radii, -angles.x(), -angles.y(), code == AngleEllipse);
            }
            break;
        case ArcTo:
        case Arc:
        case ClockwiseArcTo:
        case ClockwiseArc:
            for (; count >= 4 && has(4); count -= 4)
                boxedArc(code);
            break;
        case QuadrantX:
        case QuadrantY:
            for (bool along = code == QuadrantX; count > 0 && has(1); --count, along = !along)
                quadrant(next(), along);
            break;
        case QuadraticCurve:
            // Curves meet half way between their control points.
            for (; count >= 2 && has(2); --count) {
                const QPointF control = next(), after = m_vertices[m_at];
                m_now.path.quadTo(control, count == 2 ? after : (control + after) / 2);
            }
            if (has(1))
                next();
            break;
        case NoFill: m_now.fill = false; break;
        case NoLine: m_now.line = false; break;
        default: break; // how points behave while they are edited
        }
    }

    void arc(const QPointF &centre, const QPointF &radii, double start, double sweep, bool moves)
    {
        const QRectF box(centre - radii, centre + radii);
        if (moves)
            m_now.path.arcMoveTo(box, start);
        m_now.path.arcTo(box, start, sweep);
    }

    void boxedArc(int code)
    {
        const QPointF corner = next(), opposite = next(), from = next(), to = next();
        const QPointF centre = (corner + opposite) / 2, radii = (opposite - corner) / 2;
        if (radii.x() == 0 || radii.y() == 0)
            return;
        const double start = degrees(centre, radii, from);
        double sweep = degrees(centre, radii, to) - start;
        if (code == ClockwiseArcTo || code == ClockwiseArc)
            sweep = sweep >= 0 ? sweep - 360 : sweep;
        else
            sweep = sweep <= 0 ? sweep + 360 : sweep;
        arc(centre, radii, start, sweep, code == Arc || code == ClockwiseArc);
    }

    /// A quarter of an ellipse that sets out along one axis and arrives along the other.
    void quadrant(const QPointF &to, bool alongX)
    {
        constexpr double Pull = 0.5522847498;
        const QPointF from = m_now.path.currentPosition(), way = to - from;
        const QPointF first = alongX ? QPointF(way.x(), 0) : QPointF(0, way.y());
        const QPointF last = alongX ? QPointF(0, way.y()) : QPointF(way.x(), 0);
        m_now.path.cubicTo(from + first * Pull, to - last * Pull, to);
    }

    const QVector<QPoint> &m_vertices;
    const QVector<uint16_t> &m_commands;
    int m_at = 0;
    Part m_now;
    QVector<Part> m_parts;
};

}

void VmlGeometry2D::setCoordOrigin(int x, int y)
{
    m_space.moveTo(x, y);
    rebuild();
}

void VmlGeometry2D::setCoordSize(int width, int height)
{
    m_space.setSize({ qMax(1, width), qMax(1, height) });
    rebuild();
}

void VmlGeometry2D::setVertices(const QPoint *vertices, int count)
{
    m_vertices = QVector<QPoint>(vertices, vertices + qMax(0, count));
    rebuild();
}

void VmlGeometry2D::setPathCmds(const uint16_t *commands, int count)
{
    m_commands = QVector<uint16_t>(commands, commands + qMax(0, count));
    rebuild();
}

void VmlGeometry2D::rebuild()
{
    QVector<uint16_t> commands = m_commands;
    if (commands.isEmpty() && m_vertices.size() > 1)
        commands = { VmlMoveTo, uint16_t(VmlLineTo | qMin(m_vertices.size() - 1, 0x1FFF)), VmlEnd };
    clearPaths();
    for (const PathDecoder::Part &part : PathDecoder(m_vertices, commands).parts()) {
        Path2D path;
        path.setWidth(m_space.width());
        path.setHeight(m_space.height());
        path.setFillMode(part.fill ? PathFillNorm : PathFillNone);
        path.setStroked(part.line);
        path.addPainterPath(part.path, m_space.topLeft());
        addPath(std::move(path));
    }
}

}
