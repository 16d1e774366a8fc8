/*
 * Lets the points of a shape's outline be dragged, added, removed and bent, and writes the result
 * back as a freeform. read turns the shape's paths into a flat list of points; grabAt names a
 * point or line by number; beginDrag, drag and run change the list by that number; paint shows it,
 * and apply builds a new geometry from it. Until apply the shape's own geometry stays as it was.
 * m_points and m_path run in parallel and must grow and shrink together. A closed outline holds
 * its first place twice, at its start and its end.
 */
#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/freeform_sites.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_mode.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/snapper.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"

#include <QLineF>

#include <cmath>

namespace drawing {

namespace {

constexpr double Grab = 75, Half = 45; // twips at a zoom of 1
// Lower numbers are points, so OnLine + 3 is the line that leads to point 3. Point 0 has no such
// line, which is why tests ask for more than OnLine.
constexpr int OnLine = 1 << 20; // grabs of a line count from here

/// An outline as its points: each knows the way that leads to it.
struct Point {
    enum Way { Move, Line, Curve } way;
    // Only a Curve uses the controls: control1 is the handle at the point before, control2 the one
    // at this point. In a Line they may be stale.
    QPointF at, control1, control2;
    bool closes = false; ///< lies on the first point of its outline and moves with it
};

/// Points are dragged; with Ctrl they go. A press on the line between them makes a new one.
class PointsMode : public ShapeMode {
public:
    using ShapeMode::ShapeMode;
    ShapeModeKind kind() const override { return ShapeModeKind::Points; }

protected:
    void read() override
    {
        m_points.clear();
        m_path.clear();
        const ShapeVisual *v = visual();
        if (!v)
            return;
        // The visual's rect is in twips and the geometry works in EMU, so the size is scaled up
        // and the paths are scaled back.
        m_looks = v->geometry2D().paths(v->rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip);
        for (int path = 0; path < m_looks.size(); ++path) {
            const QPainterPath &outline = m_looks[path].path;
            int start = 0;
            for (int i = 0; i < outline.elementCount(); ++i) {
                const QPainterPath::Element e = outline.elementAt(i);
                Point point { Point::Line, e, {}, {}, false };
                if (e.type == QPainterPath::MoveToElement) {
                    point.way = Point::Move;
                    start = m_points.size();
                } else if (e.type == QPainterPath::CurveToElement) {
                    // Qt keeps a cubic as three elements: first control, second control, end. All
                    // go into one Point, so the index skips two.
                    point = { Point::Curve, outline.elementAt(i + 2), e, outline.elementAt(i + 1), false };
                    i += 2;
                }
                const bool last = i + 1 >= outline.elementCount() || outline.elementAt(i + 1).isMoveTo();
                // The index this point will get must be at least two past the start. A triangle
                // comes as A, B, C, A: the last has index 3 with its start at 0 and lies within a
                // twip of A, so it closes.
                point.closes = last && m_points.size() > start + 1 && near(point.at, m_points[start].at, 1);
                m_points.append(point);
                m_path.append(path);
            }
        }
    }

    int grabAt(const QPointF &point) override
    {
        // Later points are painted over earlier ones, so the search runs backwards and finds the
        // upper one. A closing point is passed over, as the first point lies there too and takes
        // it along in move.
        for (int i = m_points.size() - 1; i >= 0; --i) {
            if (!m_points[i].closes && near(point, m_points[i].at, onScreen(Grab)))
                return i;
        }
        for (int i = 1; i < m_points.size(); ++i) {
            if (m_points[i].way != Point::Move && distance(i, point) <= onScreen(Half))
                return OnLine + i;
        }
        // The rest of the shape is held on to, so that a miss doesn't end the work.
        return visual()->rect().contains(point) ? Nothing : None;
    }

    int cursorFor(int grab) const override
    {
        return grab == Nothing ? CursorArrow : grab >= OnLine ? CursorOverPath : CursorEditPoint;
    }

    void beginDrag(int grab, const QPointF &from, ZAV_ShiftState shift) override
    {
        m_changed = false;
        m_grabbed = grab;
        if (grab == Nothing)
            return;
        if (grab >= OnLine) {
            // The new point takes the number of the line's end, so the same drag goes on with it.
            // A mere click keeps it too, since m_changed is set.
            split(grab - OnLine, from);
            m_grabbed = grab - OnLine;
            m_changed = true;
        } else if (shift & CtrlKey && remove(grab)) {
            m_grabbed = Nothing;
            m_changed = true;
        }
    }

    void drag(const QPointF &point, ZAV_ShiftState shift) override
    {
        if (m_grabbed == Nothing || m_grabbed >= m_points.size())
            return;
        // Snapping is done in the drawing's coordinates, as a turned shape has other axes, and the
        // result is brought back. With Alt the point goes just where the pointer is.
        const QTransform toDrawing = visual()->calcTransFromCurrent2Layer();
        const QPointF to = shift & AltKey ? point : toDrawing.inverted().map(Snapper(m_drawing).snapped(toDrawing.map(point)));
        move(m_grabbed, to - m_points[m_grabbed].at);
        m_changed = true;
    }

    HRESULT apply() override
    {
        if (!m_changed)
            return S_FALSE;
        QRectF box;
        QList<QPainterPath> outlines;
        for (int path = 0; path < m_looks.size(); ++path) {
            outlines.append(outline(path));
            // boundingRect follows the curves and not their handles, so a handle far out doesn't
            // widen the shape.
            box |= outlines.last().boundingRect();
        }
        if (box.width() < 1 && box.height() < 1)
            return S_FALSE;
        auto geometry = std::make_unique<CustomGeometry2D>();
        // The box must cover all outlines before the first part is made, since each part gets its
        // size and is measured from its corner.
        for (int path = 0; path < m_looks.size(); ++path) {
            Path2D part;
            part.setWidth(box.width() * EmuPerTwip);
            part.setHeight(box.height() * EmuPerTwip);
            part.setFillMode(m_looks[path].fill ? m_looks[path].fillMode : int(PathFillNone));
            part.setStroked(m_looks[path].stroke);
            part.setExtrusionOk(m_looks[path].extrusionOk);
            part.addPainterPath(outlines[path], box.topLeft(), EmuPerTwip);
            geometry->addPath(std::move(part));
        }
        finishFreeform(*geometry);
        AbstractShape *s = shape();
        // It lives from before the old geometry goes until after place, so both changes fall
        // within its scope.
        const KConnectionSiteKeeper keeper(s);
        s->notifyModelChanging(ChangeHint::Geometry);
        s->setGeometry2D(Geometry2D(std::move(geometry)));
        s->notifyModelChanged(ChangeHint::Geometry);
        // The outlines were shifted to begin at 0, 0, so the shape must move to the box, or the
        // points would jump.
        place(box);
        return S_OK;
    }

    void paint(zpt::PainterExt *painter) override
    {
        const QPen line = zpt::PainterFactory::hairLinePen(QColor(0xD0, 0x30, 0x30));
        for (int path = 0; path < m_looks.size(); ++path)
            painter->strokePath(outline(path), line);
        painter->setPen(Qt::NoPen);
        painter->setBrush(Qt::black);
        const double half = onScreen(Half);
        for (const Point &point : qAsConst(m_points))
            painter->painter()->drawRect(QRectF(point.at - QPointF(half, half), QSizeF(2 * half, 2 * half)));
    }

    QRectF area() const override
    {
        QRectF box;
        for (int path = 0; path < m_looks.size(); ++path)
            box |= outline(path).boundingRect();
        const double more = onScreen(2 * Half);
        return box.adjusted(-more, -more, more, more);
    }
    const WCHAR *menuFor(int grab) const override
    {
        return grab == None ? nullptr : grab < Nothing ? u"Curve Point" : u"Curve Segment";
    }

    bool isChecked(ULONG command, int grab) const override
    {
        if (command == SegmentType)
            return grab > OnLine && m_points[grab - OnLine].way == Point::Curve;
        return command == PointType && grab != None && grab < Nothing && isSmooth(grab);
    }

    bool isOffered(ULONG command, int grab) const override
    {
        if (command != OpenPath && command != ClosePath)
            return true;
        const int point = grab > OnLine ? grab - OnLine : grab;
        // Opening is offered for closed outlines, closing for open ones. The range is checked
        // first, as Nothing is no index that bounds could take.
        return point >= 0 && point < m_points.size() && m_points[bounds(point).second].closes == (command == OpenPath);
    }

    int lastPoint() const override { return m_grabbed < m_points.size() ? m_grabbed : None; }

    bool run(ULONG command, int grab, const QPointF &at) override
    {
        const int line = grab - OnLine;
        m_changed = true;
        // Set before the command runs, so that a later drag or lastPoint can't use a stale index.
        m_grabbed = Nothing; // the others may get its number
        switch (command) {
        case OpenPath: return grab < Nothing && open(grab);
        case ClosePath: return close(grab > OnLine ? line : grab);
        case AddPoint: return line > 0 && (split(line, at), true);
        case DeleteSegment: return line > 0 && removeLine(line);
        case SegmentType: return line > 0 && (bend(line), true);
        case DeletePoint: return grab < Nothing && remove(grab);
        case PointType: return grab < Nothing && changeCorner(grab);
        default: return false;
        }
    }

    const WCHAR *stepName() const override { return NamedText("Edit Points").characters(); }

private:
    static constexpr int Nothing = OnLine - 1;

    static bool near(const QPointF &a, const QPointF &b, double reach)
    {
        return std::abs(a.x() - b.x()) <= reach && std::abs(a.y() - b.y()) <= reach;
    }

    QPainterPath segment(int i) const
    {
        QPainterPath path(m_points[i - 1].at);
        append(path, m_points[i]);
        return path;
    }
    static void append(QPainterPath &path, const Point &point)
    {
        if (point.way == Point::Move)
            path.moveTo(point.at);
        else if (point.way == Point::Line)
            path.lineTo(point.at);
        else
            path.cubicTo(point.control1, point.control2, point.at);
    }
    QPainterPath outline(int path) const
    {
        QPainterPath result;
        for (int i = 0; i < m_points.size(); ++i) {
            if (m_path[i] == path)
                append(result, m_points[i]);
        }
        return result;
    }

    /// Of a point from the line that leads to point i, and where on it the nearest place is.
    double distance(int i, const QPointF &point, double *where = nullptr) const
    {
        const QPainterPath path = segment(i);
        constexpr int Steps = 32;
        double best = 1e12;
        // 33 places are tried. At the last one p and next are the same, so length is 0 and only
        // the end itself is measured.
        for (int n = 0; n <= Steps; ++n) {
            const QPointF p = path.pointAtPercent(double(n) / Steps);
            const QPointF next = path.pointAtPercent(double(qMin(n + 1, Steps)) / Steps);
            // Between two steps the line is straight enough.
            const QPointF way = next - p;
            const double length = QPointF::dotProduct(way, way);
            const double t = length > 0 ? qBound(0.0, QPointF::dotProduct(point - p, way) / length, 1.0) : 0;
            const double away = QLineF(p + way * t, point).length();
            if (away < best) {
                best = away;
                // Nearest halfway between places 8 and 9 gives 8.5 / 32, about 0.27.
                if (where)
                    *where = (n + t) / Steps;
            }
        }
        return best;
    }

    void split(int i, const QPointF &point)
    {
        double where = 0.5;
        distance(i, point, &where);
        const double t = segment(i).percentAtLength(segment(i).length() * qBound(0.01, where, 0.99));
        Point &end = m_points[i];
        Point middle { end.way, point, {}, {}, false };
        if (end.way == Point::Curve) {
            const auto between = [t](const QPointF &a, const QPointF &b) { return a + (b - a) * t; };
            // De Casteljau's cut: the handles a, ab and bc, c make two curves that together draw
            // the old one. At t = 0.5 each of these points is a midpoint. All are worked out
            // before the controls of end are overwritten.
            const QPointF a = between(m_points[i - 1].at, end.control1), b = between(end.control1, end.control2),
                          c = between(end.control2, end.at), ab = between(a, b), bc = between(b, c);
            middle = { Point::Curve, between(ab, bc), a, ab, false };
            end.control1 = bc;
            end.control2 = c;
        }
        // The reference end must not be used after the insert, which may move the list. The
        // closing mark stays with the old end.
        m_points.insert(i, middle);
        m_path.insert(i, m_path[i]);
    }

    /// The first and last index of the outline with point i.
    QPair<int, int> bounds(int i) const
    {
        int first = i, last = i;
        // This stops because each outline starts with a Move; whoever takes a first point away
        // must make the next one a Move.
        while (m_points[first].way != Point::Move)
            --first;
        while (last + 1 < m_points.size() && m_points[last + 1].way != Point::Move)
            ++last;
        return { first, last };
    }

    bool remove(int i)
    {
        const auto range = bounds(i);
        const bool closed = m_points[range.second].closes;
        // A closed triangle spans 3 (A, B, C, A) and may lose a point; what stays spans 2 and may
        // not. An open outline must keep two points.
        if (range.second - range.first < (closed ? 3 : 2))
            return false;
        // Without its first point, A, B, C, A becomes B, C, B: the closing point goes to the new
        // start.
        if (i == range.first) {
            m_points[i + 1].way = Point::Move;
            if (closed)
                m_points[range.second].at = m_points[i + 1].at;
        }
        m_points.removeAt(i);
        m_path.removeAt(i);
        return true;
    }

    /// A closed outline opens there; an open one falls into two.
    bool removeLine(int i)
    {
        const auto range = bounds(i);
        if (range.second - range.first < 2)
            return false;
        if (!m_points[range.second].closes) {
            // An end without a line has nothing to show.
            if (i == range.second) {
                m_points.removeAt(i);
                m_path.removeAt(i);
            } else {
                // In A, B, C, D without the line to C, C begins a new outline and A, B stays.
                // Without the line to B, A is left alone and goes.
                m_points[i].way = Point::Move;
                if (i == range.first + 1) {
                    m_points.removeAt(range.first);
                    m_path.removeAt(range.first);
                }
            }
            return true;
        }
        // Point i becomes both start and end, so the line that led to it is now the last one and
        // can be cut off.
        beginAt(range, i);
        m_points.removeAt(range.second);
        m_path.removeAt(range.second);
        return true;
    }

    /// Lets a closed outline begin and end at another of its points, no longer closed.
    void beginAt(const QPair<int, int> &range, int i)
    {
        // Works on a copy, as sources and targets overlap. With A, B, C, A and i at C the order
        // becomes C, A, B, C: as many points as before, so range and m_path stay right.
        QVector<Point> around { { Point::Move, m_points[i].at, {}, {}, false } };
        for (int n = i + 1; n <= range.second; ++n)
            around.append(m_points[n]);
        for (int n = range.first + 1; n <= i; ++n)
            around.append(m_points[n]);
        for (int n = 0; n < around.size(); ++n) {
            m_points[range.first + n] = around[n];
            m_points[range.first + n].closes = false;
        }
    }

    /// The end steps aside, so that people can take hold of it.
    bool open(int i)
    {
        const auto range = bounds(i);
        if (!m_points[range.second].closes)
            return false;
        beginAt(range, i);
        m_points[range.second].at += QPointF(1, 1) * onScreen(2 * Grab);
        return true;
    }

    bool close(int i)
    {
        const auto range = bounds(i);
        if (m_points[range.second].closes || range.second - range.first < 2)
            return false;
        const QPointF from = m_points[range.second].at, to = m_points[range.first].at;
        // The new line is a curve if a neighbour is, but with its controls on its two ends it
        // looks straight at first.
        const bool isCurve = m_points[range.first + 1].way == Point::Curve || m_points[range.second].way == Point::Curve;
        m_points.insert(range.second + 1, { isCurve ? Point::Curve : Point::Line, to, from, to, true });
        m_path.insert(range.second + 1, m_path[range.second]);
        return true;
    }

    /// Between straight and curved.
    void bend(int i)
    {
        Point &end = m_points[i];
        const QPointF from = m_points[i - 1].at, way = end.at - from;
        // From 0, 0 to 600, 0 the controls come to 200, 100 and 400, 100. On the way back to a
        // straight line they are set too, but not used.
        const QPointF aside(-way.y() / 6, way.x() / 6);
        end.control1 = from + way / 3 + aside;
        end.control2 = from + way * 2 / 3 + aside;
        end.way = end.way == Point::Curve ? Point::Line : Point::Curve;
    }

    /// The point whose line begins at i, also around the end of a closed outline; -1: none.
    int next(int i) const
    {
        const auto range = bounds(i);
        return i < range.second ? i + 1 : m_points[range.second].closes ? range.first + 1 : -1;
    }
    /// The point whose line ends at i.
    int previous(int i) const
    {
        const auto range = bounds(i);
        // At the first point of a closed A, B, C, A the line in is 3, while next gives 1 for the
        // line out.
        return i > range.first ? i : m_points[range.second].closes ? range.second : -1;
    }

    bool isSmooth(int i) const
    {
        const int in = previous(i), out = next(i);
        if (in < 0 || out < 0 || m_points[in].way != Point::Curve || m_points[out].way != Point::Curve)
            return false;
        const QLineF before(m_points[in].control2, m_points[i].at), after(m_points[i].at, m_points[out].control1);
        const double turn = std::abs(before.angleTo(after));
        // angleTo gives 0 to 360, so 359.5 is half a degree. Handles of a twip or less are too
        // short to tell a direction.
        return before.length() > 1 && after.length() > 1 && std::min(turn, 360 - turn) < 1;
    }

    /// Smooth points lead on in the direction in which the line came.
    bool changeCorner(int i)
    {
        const int in = previous(i), out = next(i);
        if (in < 0 || out < 0)
            return false;
        const QPointF at = m_points[i].at, before = m_points[in == i ? i - 1 : in - 1].at, after = m_points[out].at;
        if (isSmooth(i)) {
            m_points[in].control2 = at + (before - at) / 3;
            m_points[out].control1 = at + (after - at) / 3;
            return true;
        }
        for (const int line : { in, out }) {
            if (m_points[line].way == Point::Curve)
                continue;
            const QPointF from = m_points[line - 1].at, way = m_points[line].at - from;
            // Controls at the thirds of a straight line leave it looking the same, until the
            // handles at the point are turned below.
            m_points[line] = { Point::Curve, m_points[line].at, from + way / 3, from + way * 2 / 3, m_points[line].closes };
        }
        const QLineF direction(before, after);
        if (direction.length() < 1)
            return false;
        // The tangent runs along the way from neighbour to neighbour. With those at 0, 0 and 600,
        // 0 and the point at 300, 300, the handles go to about 159, 300 and 441, 300.
        const QPointF unit = (after - before) / direction.length();
        m_points[in].control2 = at - unit * QLineF(before, at).length() / 3;
        m_points[out].control1 = at + unit * QLineF(at, after).length() / 3;
        return true;
    }

    void move(int i, const QPointF &way)
    {
        const auto range = bounds(i);
        const auto shift = [&](int n) {
            m_points[n].at += way;
            // The curve keeps its direction at the point.
            m_points[n].control2 += way;
            if (n + 1 < m_points.size() && m_points[n + 1].way == Point::Curve)
                m_points[n + 1].control1 += way;
        };
        shift(i);
        // Both ends of a closed outline lie on one place; moving just the first would tear it
        // open.
        if (i == range.first && m_points[range.second].closes)
            shift(range.second);
    }

    PathItemList m_looks;
    QVector<Point> m_points;
    QVector<int> m_path; ///< of each point
    int m_grabbed = Nothing;
    bool m_changed = false;
};

}

zbase::tv_stdptr<ShapeMode> createPointsMode(ShapeTreeControl *control, AbstractShape *shape)
{
    return zbase::adoptPtr<ShapeMode>(zbase::KComObject<PointsMode>::create(control, shape));
}

}
