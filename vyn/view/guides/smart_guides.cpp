/*
 * Finds how far a dragged box has to move so that it lines up with other shapes or the slide, or
 * stands at gaps equal to theirs, and draws the lines that show it. A drag starts in beginDrag,
 * which gathers the rectangles once and keeps a second set with x and y exchanged, so that the
 * same code serves both axes. The two snap methods move what they are given and store the
 * resulting box. Painting works out its lines afresh from that box, not from the reason for the
 * snap, and endDrag empties everything.
 */
#include "vyn/view/guides/smart_guides.h"

#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/shapes/shape_tree.h"

#include <algorithm>
#include <cmath>

// A mirror at the diagonal: applied twice, it gives the rectangle back.
static QRectF exchanged(const QRectF &r)
{
    return { r.y(), r.x(), r.height(), r.width() };
}

// ------------------------------------------------------------------------------------------------------- one direction

namespace {

/// Keeps the shortest way to any of its targets.
class Nearest {
public:
    explicit Nearest(double reach)
        : m_reach(reach)
    {
    }
    void consider(double line, double target)
    {
        // Strictly nearer, so the first of two equal targets stays, and one exactly at the reach
        // does not catch. With a reach of 20, a line at 1015 takes a target at 1000 as -15; after
        // that only ways shorter than 15 replace it.
        if (std::fabs(target - line) < (m_way ? std::fabs(*m_way) : m_reach))
            m_way = target - line;
    }
    std::optional<double> way() const { return m_way; }

private:
    double m_reach;
    std::optional<double> m_way;
};

/// They lie side by side.
bool faces(const QRectF &a, const QRectF &b)
{
    // Both comparisons are strict, so shapes that merely touch at one height do not face each
    // other.
    return a.top() < b.bottom() && b.top() < a.bottom();
}

}

std::optional<double> VynSmartGuides::Direction::align(const QRectF &box, Moving moving) const
{
    std::vector<double> sides;
    if (moving != End)
        sides.push_back(box.left());
    if (moving != Begin)
        sides.push_back(box.right());
    Nearest sideToSide(reach);
    for (const double side : sides) {
        for (const QRectF &shape : shapes) {
            sideToSide.consider(side, shape.left());
            sideToSide.consider(side, shape.right());
        }
        sideToSide.consider(side, 0);
        sideToSide.consider(side, slide.width());
    }
    // A side within reach ends the search, even if a middle would be nearer.
    if (sideToSide.way())
        return sideToSide.way();

    Nearest toMiddle(reach);
    // Only a box moved as a whole carries its middle along by the same way; with one side dragged,
    // the middle would go half as far.
    if (moving == Whole) {
        for (const QRectF &shape : shapes)
            toMiddle.consider(box.center().x(), shape.center().x());
        toMiddle.consider(box.center().x(), slide.width() / 2);
    }
    for (const double side : sides)
        toMiddle.consider(side, slide.width() / 2);
    return toMiddle.way();
}

/// Where both of them are.
static double middleOfGap(const QRectF &a, const QRectF &b)
{
    // The middle of the heights that both share: 1000 to 1500 and 1100 to 1400 share 1100 to 1400,
    // which gives 1250.
    return (std::max(a.top(), b.top()) + std::min(a.bottom(), b.bottom())) / 2;
}

std::vector<QRectF> VynSmartGuides::Direction::neighbours(const QRectF &box, bool after) const
{
    std::vector<QRectF> found;
    for (const QRectF &shape : shapes) {
        // A line has no width, and would be its own neighbour.
        const bool beyond = after ? shape.left() >= box.right() && shape.right() > box.right()
                                  : shape.right() <= box.left() && shape.left() < box.left();
        if (!beyond || !faces(shape, box))
            continue;
        // Nothing lies on the line that would show their distance.
        const double y = middleOfGap(box, shape), from = std::min(box.right(), shape.right()), to = std::max(box.left(), shape.left());
        // Only this one height is tested, so a shape behind a nearer one still counts if the
        // nearer one does not cross it. A shape that just touches the line does not block it.
        if (std::none_of(shapes.begin(), shapes.end(), [&](const QRectF &other) {
                return other.top() < y && other.bottom() > y && other.left() < to && other.right() > from && other != shape && other != box;
            }))
            found.push_back(shape);
    }
    // Ordered by the edge that looks at the box. chain relies on this when two shapes are equally
    // well aligned.
    std::sort(found.begin(), found.end(), [after](const QRectF &a, const QRectF &b) {
        return after ? a.left() < b.left() : a.right() > b.right();
    });
    return found;
}

static double gapBetween(const QRectF &a, const QRectF &b)
{
    // For shapes side by side one difference is the gap and the other is negative, so the order of
    // the two does not matter. For 1000 to 1500 and 1600 to 2000 they are 100 and -1000.
    return std::max(b.left() - a.right(), a.left() - b.right());
}

std::optional<double> VynSmartGuides::Direction::space(const QRectF &box, Moving moving) const
{
    constexpr size_t Crowd = 40; // where distances are chance
    // Beyond this only alignment is left to snap to. The limit also bounds the work, as neighbours
    // compares shapes with one another and runs again for each neighbour found.
    if (shapes.size() > Crowd)
        return {};
    Nearest nearest(reach);
    const std::vector<QRectF> before = neighbours(box, false), after = neighbours(box, true);
    if (moving != End) {
        for (const QRectF &next : before) {
            // The gap between a neighbour and the one beyond it is repeated next to the box. With
            // shapes from 1000 to 1500 and from 1600 to 2000 that gap is 100, so the left side is
            // drawn to 2100.
            for (const QRectF &second : neighbours(next, false))
                nearest.consider(box.left(), next.right() + gapBetween(next, second));
        }
    }
    if (moving != Begin) {
        for (const QRectF &next : after) {
            for (const QRectF &second : neighbours(next, true))
                nearest.consider(box.right(), next.left() - gapBetween(next, second));
        }
    }
    // Between two neighbours the whole box goes to the middle of the free room, while a dragged
    // side takes over the gap at the resting side. Between 2000 and 3000, a box centred at 2511.5
    // has to go -11.5.
    for (const QRectF &left : before) {
        for (const QRectF &right : after) {
            if (moving == Whole)
                nearest.consider(box.center().x(), (left.right() + right.left()) / 2);
            else if (moving == Begin)
                nearest.consider(box.left(), left.right() + gapBetween(box, right));
            else
                nearest.consider(box.right(), right.left() - gapBetween(left, box));
        }
    }
    return nearest.way();
}

std::optional<double> VynSmartGuides::Direction::snap(const QRectF &box, Moving moving) const
{
    const std::optional<double> aligned = align(box, moving), spaced = space(box, moving);
    // Alignment wins unless equal distances are nearer by more than a pixel. With a pixel of 2,
    // ways of 5 and 2 choose the distance, 4 and 2 the alignment.
    if (aligned && spaced)
        return std::fabs(*aligned) - std::fabs(*spaced) > pixel ? spaced : aligned;
    return aligned ? aligned : spaced;
}

// --------------------------------------------------------------------------------------------------------------- lines

void VynSmartGuides::Direction::collectLines(const QRectF &box, Lines *out) const
{
    constexpr double OverhangPixels = 18;
    // Positions come out of sums of doubles, so places count as equal when they are less than a
    // pixel apart.
    const auto isAt = [this](double a, double b) { return std::fabs(a - b) < pixel; };
    const double middle = box.center().x();
    for (const double line : { box.left(), box.right(), middle }) {
        // The middle of the box is not compared with the edges of the slide, just as align does
        // not draw it there.
        const bool onSlide =
            isAt(line, slide.width() / 2) || (line != middle && (isAt(line, 0) || isAt(line, slide.width())));
        if (onSlide) {
            // This line spans the whole slide, so shapes at the same place need not lengthen it.
            out->aligned.append({ line, 0, line, slide.height() });
            continue;
        }
        double top = box.top(), bottom = box.bottom();
        bool found = false;
        for (const QRectF &shape : shapes) {
            if (line == middle ? !isAt(shape.center().x(), line)
                               : !isAt(shape.left(), line) && !isAt(shape.right(), line))
                continue;
            found = true;
            // The line reaches over the box and all matching shapes. A box from 3000 to 3300 and a
            // shape from 1000 to 1500 give 1000 to 3300, before the overhang.
            top = qMin(top, shape.top());
            bottom = qMax(bottom, shape.bottom());
        }
        const double overhang = OverhangPixels * pixel;
        if (found)
            out->aligned.append({ line, top - overhang, line, bottom + overhang });
    }
    collectGaps(box, out);
}

std::vector<QRectF> VynSmartGuides::Direction::chain(const QRectF &box, double gap, bool after) const
{
    std::vector<QRectF> found { box };
    // The loop ends because each neighbour reaches strictly further out than the shape before it.
    for (;;) {
        // A copy, since push_back may move the elements of the vector.
        const QRectF last = found.back();
        // Points into next, so it has to be used before this round ends.
        const QRectF *best = nullptr;
        const std::vector<QRectF> next = neighbours(last, after);
        const auto aside = [&](const QRectF &shape) { return std::fabs(shape.center().y() - last.center().y()); };
        for (const QRectF &shape : next) {
            if (std::fabs(gapBetween(last, shape) - gap) < pixel && (!best || aside(shape) < aside(*best)))
                best = &shape;
        }
        if (!best)
            return found;
        found.push_back(*best);
    }
}

/// Rows of equal gaps that the box belongs to.
void VynSmartGuides::Direction::collectGaps(const QRectF &box, Lines *out) const
{
    std::vector<double> gaps;
    for (const bool after : { false, true }) {
        for (const QRectF &next : neighbours(box, after)) {
            const double gap = gapBetween(box, next);
            // Gaps within a pixel of one another would give the same row twice. Those of a pixel
            // or less are left out, so no line handed to drawGap is without length.
            if (gap > pixel && std::none_of(gaps.begin(), gaps.end(), [&](double one) { return std::fabs(one - gap) < pixel; }))
                gaps.push_back(gap);
        }
    }
    for (const double gap : gaps) {
        std::vector<QRectF> row = chain(box, gap, false);
        // chain walks away from the box, so the left part is turned round to end with it. The
        // right part begins with the box again, which is why its first element is skipped.
        std::reverse(row.begin(), row.end());
        const std::vector<QRectF> rest = chain(box, gap, true);
        row.insert(row.end(), rest.begin() + 1, rest.end());
        // Two shapes have a single gap, with nothing that it could equal.
        if (row.size() < 3)
            continue;
        for (size_t i = 0; i + 1 < row.size(); ++i) {
            const double y = middleOfGap(row[i], row[i + 1]);
            out->gaps.append({ row[i].right(), y, row[i + 1].left(), y });
        }
    }
}

// ------------------------------------------------------------------------------------------------------------ the drag

static void collectShapes(drawing::ShapeTreeControl *control, drawing::GroupShape *group, const std::set<int> *dragged,
    std::vector<QRectF> *out)
{
    for (int i = 0; i < group->childCount(); ++i) {
        drawing::AbstractShape *shape = group->childAt(i);
        // A hidden or dragged group is passed over together with all that it contains.
        if (shape->isHidden() || (dragged && dragged->count(int(shape->id()))))
            continue;
        // A group adds the rectangles of its children, not one of its own. mapRect yields upright
        // bounds, so a turned shape is aligned by those and not by its slanted sides.
        if (shape->isGroupShape())
            collectShapes(control, static_cast<drawing::GroupShape *>(shape), dragged, out);
        else if (const drawing::ShapeVisual *visual = control->visualOf(shape))
            out->push_back(visual->calcTransFromCurrent2Layer().mapRect(visual->rect()));
    }
}

void VynSmartGuides::beginDrag(AbstractLayerControl *control, const std::set<int> *ids, bool keep)
{
    constexpr double ReachPixels = 6;
    // Clearing first means that an early return leaves no targets of the last drag. The reach is
    // then 0, and no way is shorter than that.
    endDrag();
    auto *drawing = dynamic_cast<drawing::ShapeTreeControl *>(control);
    const AbstractVisual *visual = drawing ? drawing->getVisual() : nullptr;
    if (!visual)
        return;
    // With keep, the dragged shapes stay among the targets, at the places where they are now.
    collectShapes(drawing, drawing->getShapeTree(), keep ? nullptr : ids, &m_across.shapes);
    m_across.slide = visual->rect().size();
    // Twips for one device pixel: at a scale of 0.1 it is 10, and the reach 60. The reach on the
    // screen therefore does not change with the zoom.
    m_across.pixel = 1 / visual->calcTransFromCurrent2Device().m11();
    m_across.reach = ReachPixels * m_across.pixel;
    // Slide and shapes both have to be exchanged, as Direction measures a box against the two of
    // them.
    m_down = m_across;
    m_down.slide.transpose();
    for (QRectF &shape : m_down.shapes)
        shape = exchanged(shape);
}

void VynSmartGuides::endDrag()
{
    // A pixel of 0 tells snapResizeWith that no drag is going on, before it would divide by it.
    m_across = m_down = {};
    m_box.reset();
}

uint32_t VynSmartGuides::snapRect(QRectF &rect, int, zpt::PainterExt *)
{
    // Both ways are found before the box moves, so neither axis sees the result of the other. A
    // way of 0 is a value too: a box already in place is reported as snapped.
    const std::optional<double> x = m_across.snap(rect, Whole), y = m_down.snap(exchanged(rect), Whole);
    rect.translate(x.value_or(0), y.value_or(0));
    m_box = rect;
    return (x ? uint32_t(SnappedX) : 0) | (y ? uint32_t(SnappedY) : 0);
}

uint32_t VynSmartGuides::snapResizeWith(QPointF &point, const std::function<QRectF(const QPointF &)> &rectFor, zpt::PainterExt *)
{
    struct Snap {
        uint32_t direction;
        QPointF pace; ///< how far the side goes with the point
        double way; ///< of the side
    };
    constexpr double Least = 0.01; // a side that stays
    const double step = m_across.pixel;
    if (step <= 0)
        return 0;
    // Turned shapes, fixed proportions and sizes about the middle all move their sides in ways of their own: trying tells which.
    const QRectF box = rectFor(point).normalized(), across = rectFor(point + QPointF(step, 0)).normalized(),
                 down = rectFor(point + QPointF(0, step)).normalized();
    std::vector<Snap> snaps;
    for (const uint32_t direction : { SnappedX, SnappedY }) {
        const Direction &own = direction == SnappedX ? m_across : m_down;
        for (const Moving side : { Begin, End }) {
            // normalized has put the sides in order, so Begin is the left or top one even after
            // the point has crossed the opposite side.
            const auto place = [&](const QRectF &rect) {
                return direction == SnappedX ? (side == End ? rect.right() : rect.left()) : side == End ? rect.bottom() : rect.top();
            };
            // How far the side goes per twip of the point, along x and along y. A plain right side
            // gives (1, 0), and a left side that mirrors it (-1, 0).
            const QPointF pace = QPointF(place(across) - place(box), place(down) - place(box)) / step;
            // A side that stays must not snap: no move of the point could take it there, and the
            // division by its pace would blow up.
            const std::optional<double> way
                = pace.manhattanLength() > Least ? own.snap(direction == SnappedX ? box : exchanged(box), side) : std::nullopt;
            if (way)
                snaps.push_back({ direction, pace, *way });
        }
    }
    // Stable, so that at equal ways x comes before y and Begin before End.
    std::stable_sort(snaps.begin(), snaps.end(), [](const Snap &a, const Snap &b) { return std::fabs(a.way) < std::fabs(b.way); });
    const Snap *first = nullptr;
    uint32_t snapped = 0;
    // After the nearest, a snap has to be of the other axis, and its move may shift the first side
    // by no more than a hundredth of a pixel. With fixed proportions, where one move drives both
    // sides, this leaves just the nearest.
    for (const Snap &snap : snaps) {
        // The shortest move of the point that takes the side the whole way. For a pace of (0.5,
        // 0.5) and a way of 5 it is 10 times the pace, (5, 5), and the side goes 2.5 + 2.5.
        const QPointF way = snap.pace * (snap.way / QPointF::dotProduct(snap.pace, snap.pace));
        // The nearest one stays where it is.
        if (first && (snap.direction == first->direction || std::fabs(QPointF::dotProduct(first->pace, way)) > Least * step))
            continue;
        point += way;
        snapped |= snap.direction;
        first = first ? first : &snap;
    }
    // Asked again, since other sides may have moved along with the point.
    m_box = rectFor(point).normalized();
    return snapped;
}

// ------------------------------------------------------------------------------------------------------------ painting

static void drawGap(zpt::PainterExt *painter, const QLineF &gap, double pixel)
{
    constexpr double Tick = 6, ArrowLength = 6, ArrowHalf = 3.5, RoomForArrows = 16;
    // Both vectors are one pixel long, so the lengths above count in pixels. With a pixel of 2, a
    // tick reaches 12 twips to either side.
    const QPointF along = (gap.p2() - gap.p1()) / gap.length() * pixel, across(-along.y(), along.x());
    QPainterPath lines, arrows;
    const auto line = [&](const QPointF &from, const QPointF &to) {
        lines.moveTo(from);
        lines.lineTo(to);
    };
    line(gap.p1(), gap.p2());
    for (const bool atEnd : { false, true }) {
        const QPointF end = atEnd ? gap.p2() : gap.p1(), inward = atEnd ? -along : along;
        line(end - across * Tick, end + across * Tick);
        // Two heads of 6 pixels need room; a shorter gap shows just its line and ticks.
        if (gap.length() > RoomForArrows * pixel)
            arrows.addPolygon(QPolygonF(
                { end, end + inward * ArrowLength + across * ArrowHalf, end + inward * ArrowLength - across * ArrowHalf, end }));
    }
    const QColor color(255, 102, 0);
    painter->strokePath(lines, zpt::PainterFactory::hairLinePen(color), true);
    painter->painter()->fillPath(arrows, color);
}

void VynSmartGuides::paint(zpt::PainterExt *painter)
{
    // There is no box before the first snap of a drag, nor after its end.
    if (!painter || !m_box)
        return;
    Lines lines, down;
    m_across.collectLines(*m_box, &lines);
    m_down.collectLines(exchanged(*m_box), &down);
    const auto append = [](QVector<QLineF> *to, const QVector<QLineF> &turned) {
        // Exchanging x and y turns the lines of the other axis back.
        for (const QLineF &line : turned)
            to->append({ line.y1(), line.x1(), line.y2(), line.x2() });
    };
    append(&lines.aligned, down.aligned);
    append(&lines.gaps, down.gaps);

    const zpt::GraphicsStorer state(painter->painter());
    QPen pen = zpt::PainterFactory::hairLinePen(QColor(255, 136, 0));
    // Other caps would lengthen the dashes and eat into the spaces between them.
    pen.setCapStyle(Qt::FlatCap);
    pen.setDashPattern({ 4, 2 });
    for (const QLineF &line : qAsConst(lines.aligned)) {
        QPainterPath path(line.p1());
        path.lineTo(line.p2());
        painter->strokePath(path, pen, true);
    }
    for (const QLineF &gap : qAsConst(lines.gaps))
        drawGap(painter, gap, m_across.pixel);
}
