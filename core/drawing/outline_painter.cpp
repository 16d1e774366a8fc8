/*
 * Turns a path and a line's look into ink, and answers where that ink lies. All of this rests on
 * strokes(), which cuts the path back for its heads, splits it into the strips of a compound line
 * and returns centre lines with widths plus one area for the heads. strokeOutline paints these
 * with the pen from outlinePen, within a budget of work; outlineArea and isOnOutline widen the
 * same strokes into areas without dashes. outlineReach estimates from the look alone how far the
 * ink goes beyond the path.
 */
#include "core/drawing/outline_painter.h"

#include "core/base/budget.h"
#include "core/drawing/crowded_path.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"

#include <QPainter>

#include <cmath>
#include <optional>

namespace drawing {

namespace {

/// Heads of thinner lines are as large as those of a line of two points, or nobody would see them.
constexpr double ThinnestForHeads = 40;

// Dash, gap, … in line widths, in the order of LineDashType.
constexpr struct {
    int count;
    double lengths[6];
} kDashes[] = {
    { 0, {} }, { 2, { 1, 3 } }, { 2, { 4, 3 } }, { 2, { 8, 3 } }, { 4, { 4, 3, 1, 3 } }, { 4, { 8, 3, 1, 3 } },
    { 6, { 8, 3, 1, 3, 1, 3 } }, { 2, { 3, 1 } }, { 2, { 1, 1 } }, { 4, { 3, 1, 1, 1 } }, { 6, { 3, 1, 1, 1, 1, 1 } },
};

// Strips of a compound line from its left edge at 0 to its right edge at 1, in the order of CompoundLine.
struct Strip {
    double from, to;
};
const QVector<Strip> kStrips[] = {
    { { 0, 1 } },
    { { 0, 1 / 3.0 }, { 2 / 3.0, 1 } },
    { { 0, 0.6 }, { 0.8, 1 } },
    { { 0, 0.2 }, { 0.4, 1 } },
    { { 0, 1 / 6.0 }, { 1 / 3.0, 2 / 3.0 }, { 5 / 6.0, 1 } },
};

struct HeadSize {
    double length, width;
};

HeadSize headSize(double lineWidth, int length, int width)
{
    constexpr double kFactors[] = { 2, 3, 5 };
    const double unit = std::max(lineWidth, ThinnestForHeads);
    return { unit * kFactors[qBound(0, length, 2)], unit * kFactors[qBound(0, width, 2)] };
}

/// A run of lines and curves without a gap.
struct Subpath {
    QPainterPath path;
    bool closed;
};

// Splits at each move, so that every part can get heads of its own and be passed to withoutStart,
// which can't cope with a move in the middle.
QVector<Subpath> subpaths(const QPainterPath &path)
{
    QVector<Subpath> parts;
    QPainterPath now;
    const auto finish = [&] {
        // A move that nothing follows has no direction and is dropped. Closed means that the end
        // meets the start exactly; such a part gets no heads.
        if (now.elementCount() > 1)
            parts.append({ now, QPointF(now.elementAt(0)) == now.currentPosition() });
        now = QPainterPath();
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isMoveTo()) {
            finish();
            now.moveTo(e);
        } else if (e.isLineTo()) {
            now.lineTo(e);
        } else if (e.isCurveTo()) {
            now.cubicTo(e, path.elementAt(i + 1), path.elementAt(i + 2));
            // A curve takes three elements: its first control point, its second one and its end.
            i += 2;
        }
    }
    finish();
    return parts;
}

/// The lines and curves that reach into a place, and the corners between them.
QPainterPath piecesAt(const QRectF &place, const QPainterPath &path)
{
    // Spares isOnOutline from widening a long path for a single point. Pieces are chosen by the
    // box around their control points, which always contains the curve, so some may be taken that
    // don't quite reach the place, but none is missed.
    QPainterPath pieces;
    bool isJoined = false;
    // Handles the piece that ends at or starts with element i and returns how many elements it
    // took. The piece begins at element i - 1, so i must not be a move.
    const auto add = [&](int i) {
        const int points = path.elementAt(i).isCurveTo() ? 3 : 1;
        QPointF least = path.elementAt(i - 1), most = least;
        for (int j = i; j < i + points; ++j) {
            const QPainterPath::Element &e = path.elementAt(j);
            least = { qMin(least.x(), e.x), qMin(least.y(), e.y) };
            most = { qMax(most.x(), e.x), qMax(most.y(), e.y) };
        }
        const bool isThere = least.x() <= place.right() && most.x() >= place.left() && least.y() <= place.bottom() && most.y() >= place.top();
        // A new move is needed only after a piece that was left out. Neighbours that are both
        // taken stay connected, or the join between them would be lost.
        if (isThere && !isJoined)
            pieces.moveTo(path.elementAt(i - 1));
        if (isThere && points == 1)
            pieces.lineTo(path.elementAt(i));
        else if (isThere)
            pieces.cubicTo(path.elementAt(i), path.elementAt(i + 1), path.elementAt(i + 2));
        isJoined = isThere;
        return points;
    };
    // Runs one step past the last element, so that the final subpath is finished in the same way
    // as one that is followed by a move.
    for (int i = 0, start = 0; i <= path.elementCount();) {
        if (i < path.elementCount() && !path.elementAt(i).isMoveTo()) {
            i += add(i);
            continue;
        }
        if (i > start + 1 && QPointF(path.elementAt(start)) == QPointF(path.elementAt(i - 1)))
            add(start + 1); // for the corner at which it closes
        isJoined = false;
        start = i++;
    }
    return pieces;
}

double length(const QPointF &p)
{
    return std::hypot(p.x(), p.y());
}

/// Takes a length off the start of an open path. Empty when nothing remains.
QPainterPath withoutStart(const QPainterPath &path, double cut)
{
    // Walks along the path and uses up cut piece by piece; rest stays empty until the cut is
    // spent. From (0,0) over (10,0) to (10,10) with a cut of 12, the first line uses 10, and the
    // rest starts at (10,2). The path must be a single subpath, since every element after the
    // first that isn't a line is read as a curve.
    QPainterPath rest;
    QPointF at = path.elementAt(0);
    const auto continueFrom = [&](const QPointF &p) { rest.moveTo(p); };
    for (int i = 1; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isLineTo()) {
            // Being strictly longer than the cut also keeps a line of length zero out of the
            // division. When the cut ends exactly at a corner, the next piece starts there with a
            // cut of 0.
            const double l = length(QPointF(e) - at);
            if (rest.isEmpty() && l > cut)
                continueFrom(at + (QPointF(e) - at) * (cut / l));
            if (rest.elementCount() > 0)
                rest.lineTo(e);
            cut -= l;
            at = e;
            continue;
        }
        const QPointF a = e, b = path.elementAt(i + 1), c = path.elementAt(i + 2);
        i += 2;
        if (rest.elementCount() > 0) {
            rest.cubicTo(a, b, c);
        } else {
            // The length of a curve has no simple formula, so it is summed over 32 chords. The
            // split is then interpolated within the chord where the cut ends: halfway through the
            // ninth chord, t is 8.5 / 32.
            constexpr int Steps = 32;
            QPointF last = at;
            double gone = 0, t = 1;
            for (int s = 1; s <= Steps; ++s) {
                const double u = double(s) / Steps, v = 1 - u;
                const QPointF p = v * v * v * at + 3 * v * v * u * a + 3 * v * u * u * b + u * u * u * c;
                const double l = length(p - last);
                if (gone + l > cut) {
                    t = (s - 1 + (cut - gone) / l) / Steps;
                    gone = cut;
                    break;
                }
                gone += l;
                last = p;
            }
            if (t < 1) { // the second part of the curve, split at t
                const auto mix = [t](const QPointF &p, const QPointF &q) { return p + (q - p) * t; };
                const QPointF ab = mix(a, b), bc = mix(b, c), first = mix(mix(at, a), ab), second = mix(ab, bc);
                continueFrom(mix(first, second));
                rest.cubicTo(second, bc, c);
            } else {
                // The whole curve was used up; what is left of the cut goes on to the next piece.
                cut -= gone;
            }
        }
        at = c;
    }
    return rest;
}

/// Positive when the path runs clockwise as seen: its inside lies to the right.
double turning(const QPainterPath &path)
{
    // Sums cross products, which gives twice the signed area, with y growing downwards. The square
    // (0,0), (10,0), (10,10), (0,10) and back gives 200; run the other way it gives -200. Several
    // subpaths add up to one common sign.
    double area = 0;
    for (const QPolygonF &polygon : path.toSubpathPolygons()) {
        for (int i = 1; i < polygon.size(); ++i)
            area += polygon[i - 1].x() * polygon[i].y() - polygon[i].x() * polygon[i - 1].y();
    }
    return area;
}

/// Areas that run the same way have no holes where they overlap.
QPainterPath clockwise(const QPainterPath &area)
{
    return turning(area) < 0 ? area.toReversed() : area;
}

struct Head {
    QPainterPath area; ///< to be filled
    double trim = 0; ///< how much of the line it replaces
};

/// The head at the start of the path.
Head makeHead(const QPainterPath &path, LineEndType type, const HeadSize &size, double lineWidth)
{
    // Heads are built with the tip at the origin and the line running along positive x, then
    // turned and moved into place. For the end of a line the caller passes the reversed path, so
    // there is just this one case.
    Head head;
    if (type == EndNone)
        return head;
    const QPointF tip = path.elementAt(0);
    const bool centred = type == EndOval || type == EndDiamond;
    // On a bend, the head lies along the chord that it covers.
    const QPainterPath rest = withoutStart(path, size.length);
    // If the head is longer than the whole path, nothing remains and the far end gives the
    // direction.
    const QPointF back = (rest.elementCount() > 0 ? QPointF(rest.elementAt(0)) : path.currentPosition()) - tip;
    // Without a direction the head can't be turned, so the line stays as it is.
    if (length(back) == 0)
        return head;

    const double l = size.length, w = size.width / 2;
    QPainterPath area;
    switch (type) {
    case EndTriangle:
        area.addPolygon(QPolygonF({ { 0, 0 }, { l, -w }, { l, w } }));
        // The line is cut slightly less than the head is long, so that it ends inside the triangle
        // and leaves no seam at its base.
        head.trim = l * 0.95;
        break;
    case EndStealth:
        area.addPolygon(QPolygonF({ { 0, 0 }, { l, -w }, { l * 0.65, 0 }, { l, w } }));
        // Less than the notch at 0.65, so that the line reaches into the solid part of the head.
        head.trim = l * 0.6;
        break;
    // Diamond and oval are centred on the end of the line, which therefore isn't shortened.
    case EndDiamond: area.addPolygon(QPolygonF({ { -l / 2, 0 }, { 0, -w }, { l / 2, 0 }, { 0, w } })); break;
    case EndOval: area.addEllipse(QPointF(), l / 2, w); break;
    case EndArrow: {
        // The point of the stroked angle ends where the line ended.
        const double shift = lineWidth / 2 / std::sin(std::atan2(w, l));
        QPainterPath angle(QPointF(l + shift, -w));
        angle.lineTo(shift, 0);
        angle.lineTo(l + shift, w);
        QPainterPathStroker stroker;
        stroker.setWidth(lineWidth);
        stroker.setCapStyle(Qt::RoundCap);
        stroker.setJoinStyle(Qt::MiterJoin);
        // The narrowest head, five units long and two wide, has a point of about 5.1 half line
        // widths, so this limit never cuts it off.
        stroker.setMiterLimit(10);
        area = stroker.createStroke(angle);
        head.trim = shift;
        break;
    }
    case EndNone: break;
    }
    area.closeSubpath();
    QTransform place = QTransform::fromTranslate(tip.x(), tip.y());
    // The rotation is applied before the translation, so the head turns about its tip.
    place.rotateRadians(std::atan2(back.y(), back.x()));
    head.area = clockwise(place.map(area));
    head.area.setFillRule(Qt::WindingFill);
    if (centred)
        head.trim = 0;
    return head;
}

/// The path at a distance to the left of its direction, as short straight pieces.
QPainterPath shifted(const QPainterPath &path, double distance, double scale)
{
    QPainterPath result;
    // Curves are flattened at the size in which they are seen and mapped back, so that enlarging a
    // drawing doesn't show their straight pieces.
    const QTransform finer = QTransform::fromScale(scale, scale);
    for (QPolygonF polygon : path.toSubpathPolygons(finer)) {
        polygon = finer.inverted().map(polygon);
        QPolygonF points;
        // The direction between points that nearly meet is a matter of chance.
        for (const QPointF &p : polygon) {
            if (points.isEmpty() || length(p - points.last()) * scale > 0.2)
                points.append(p);
        }
        const int n = points.size();
        if (n < 2)
            continue;
        // Start and end of a closed path are the same corner, so both take the directions of the
        // last and the first piece and move to the same place.
        const bool closed = polygon.first() == polygon.last() && n > 2;
        const auto normal = [&](int from, int to) {
            const QPointF d = points[to] - points[from];
            // Unit vector to the left: for a direction of (1,0) it is (0,-1), which is up on the
            // page.
            return QPointF(d.y(), -d.x()) / length(d);
        };
        QPolygonF moved;
        for (int i = 0; i < n; ++i) {
            const bool first = i == 0, last = i == n - 1;
            const QPointF before = !first ? normal(i - 1, i) : closed ? normal(n - 2, n - 1) : normal(0, 1);
            const QPointF after = !last ? normal(i, i + 1) : closed ? normal(0, 1) : before;
            // The sum points along the bisector, and 2 / square stretches it so that both
            // neighbouring pieces keep the full distance. At a right angle, (0,-1) and (1,0) give
            // (1,-1) with a square of 2, so the corner moves by 1.41 distances. At the bound of
            // 0.06 it would move by about 8; sharper turns use the normal of the piece before.
            const QPointF sum = before + after;
            const double square = QPointF::dotProduct(sum, sum);
            // Where the path turns back, the corner would run away.
            moved.append(points[i] + (square > 0.06 ? sum * (2 / square) : before) * distance);
        }
        result.addPolygon(moved);
        if (closed)
            result.closeSubpath();
    }
    return result;
}

/// So many dashes that nobody can tell them from a line, and painting would take seconds.
bool isEndless(const QPainterPath &path, const QPen &pen)
{
    constexpr double MostAround = 20000, Most = 100000;
    // The count is made on a copy with a width of at least 1; the caller's pen stays untouched.
    QPen seen = pen;
    seen.setWidthF(qMax(pen.widthF(), 1.0));
    // Dashes around the bounding box are limited more tightly than those along the path itself.
    QPainterPath box;
    box.addRect(path.controlPointRect());
    return dashCount(box, seen) > MostAround || dashCount(path, seen) > Most;
}

/// Only horizontal and vertical lines: these look clean on whole pixels.
bool isRectilinear(const QPainterPath &path, const QTransform &transform)
{
    // Rotation or shear would tilt the lines. Long paths are refused unseen, which keeps the test
    // cheap.
    if (transform.type() > QTransform::TxScale || path.elementCount() > 64)
        return false;
    for (int i = 1; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i), before = path.elementAt(i - 1);
        if (e.isMoveTo())
            continue;
        // Coordinates are compared exactly, so a line that is off by a trace counts as slanted.
        // Any curve ends the test as well.
        if (!e.isLineTo() || (e.x != before.x && e.y != before.y))
            return false;
    }
    return true;
}

/// Lines of charts may go through many values in one column of pixels, which show no more than the highest and lowest.
QPainterPath thinned(const QPainterPath &path, const QTransform &toDevice)
{
    constexpr int Few = 2000, Many = 4; // points of a line, and of a column
    // Under rotation or shear, points with the same x no longer share a column of pixels.
    if (path.elementCount() < Few || toDevice.type() > QTransform::TxScale)
        return path;
    const auto columnOf = [&](int i) { return std::floor(path.elementAt(i).x * toDevice.m11() + toDevice.dx()); };
    QPainterPath result;
    for (int i = 0, next; i < path.elementCount(); i = next) {
        QPointF top = path.elementAt(i), bottom = top;
        // Collects the run of points that fall into the column of point i. A move or a curve ends
        // the run, so either can only stand at the start of one.
        for (next = i + 1; next < path.elementCount() && path.elementAt(next).isLineTo() && columnOf(next) == columnOf(i); ++next) {
            const QPointF point = path.elementAt(next);
            top = point.y() < top.y() ? point : top;
            bottom = point.y() > bottom.y() ? point : bottom;
        }
        // Curves can't be reduced to their points, so a path with even one of them is returned
        // whole.
        if (path.elementAt(i).isCurveTo())
            return path;
        if (path.elementAt(i).isMoveTo())
            result.moveTo(path.elementAt(i));
        if (next - i > Many) {
            const double y = result.currentPosition().y();
            // The extreme nearer to where the line arrives comes first. Coming from y = 80 into a
            // column that spans 3 to 90, the line goes to 90 and then to 3.
            const bool isTopNear = std::fabs(top.y() - y) < std::fabs(bottom.y() - y);
            result.lineTo(isTopNear ? top : bottom);
            result.lineTo(isTopNear ? bottom : top);
        } else {
            // The move at the start of a run was already made above and isn't repeated as a line.
            for (int each = i + path.elementAt(i).isMoveTo(); each < next; ++each)
                result.lineTo(path.elementAt(each));
        }
    }
    return result;
}

/// The parts of a line that are drawn with a pen, and the heads that are filled.
struct Strokes {
    struct Stroke {
        QPainterPath path;
        double width;
    };
    QVector<Stroke> lines;
    QPainterPath heads;
};

// Scale is the number of device pixels per unit of the path; it only affects how finely shifted
// strips are flattened. The path must not be dashed or widened yet.
Strokes strokes(const QPainterPath &path, const OutlineFetcher &line, double scale)
{
    const Outline &look = line.getLine();
    const double width = line.lineWidth();
    Strokes result;
    result.heads.setFillRule(Qt::WindingFill);

    QPainterPath body = path;
    if (look.headEndType() != EndNone || look.tailEndType() != EndNone) {
        body = QPainterPath();
        // Each open part gets both heads, while closed parts pass through unchanged.
        for (const Subpath &part : subpaths(path)) {
            if (part.closed) {
                body.addPath(part.path);
                continue;
            }
            const Head head = makeHead(part.path, look.headEndType(),
                headSize(width, look.headEndLength(), look.headEndWidth()), width);
            // Both heads are made from the uncut part, so trimming one end doesn't change the
            // direction of the other.
            const QPainterPath back = part.path.toReversed();
            const Head tail = makeHead(
                back, look.tailEndType(), headSize(width, look.tailEndLength(), look.tailEndWidth()), width);
            result.heads.addPath(head.area);
            result.heads.addPath(tail.area);
            QPainterPath rest = head.trim > 0 ? withoutStart(part.path, head.trim) : part.path;
            // Reversed to cut the end, then reversed back: the strips below rely on the original
            // direction to tell left from right. Nothing may be left after the first cut, and then
            // there is no end to trim.
            if (tail.trim > 0 && rest.elementCount() > 1)
                rest = withoutStart(rest.toReversed(), tail.trim).toReversed();
            body.addPath(rest);
        }
    }

    const QVector<Strip> &strips = kStrips[qBound(0, int(look.compoundLine()), 4)];
    const bool inside = look.alignment() == PenInside;
    // The plain case keeps the path with its curves, as nothing has to be shifted.
    if (strips.size() == 1 && !inside) {
        result.lines.append({ body, width });
        return result;
    }
    // From the centre of the line, to the left of its direction.
    const double inwards = !inside ? 0 : turning(body) > 0 ? -width / 2 : width / 2;
    for (const Strip &strip : strips) {
        const double offset = (0.5 - (strip.from + strip.to) / 2) * width + inwards;
        result.lines.append(
            { offset == 0 ? body : shifted(body, offset, scale), (strip.to - strip.from) * width });
    }
    return result;
}

}

QVector<qreal> dashLengths(LineDashType type)
{
    // Values outside the table are clamped to it. DashSolid has a count of 0 and gives an empty
    // list, which callers take as no dashes.
    const auto &preset = kDashes[qBound(0, int(type), 10)];
    return QVector<qreal>(preset.lengths, preset.lengths + preset.count);
}

QPen outlinePen(const OutlineFetcher &line)
{
    QPen pen;
    pen.setWidthF(line.lineWidth());
    const LineCap cap = line.endingCap();
    pen.setCapStyle(cap == CapRound ? Qt::RoundCap : cap == CapSquare ? Qt::SquareCap : Qt::FlatCap);
    const LineJoinType join = line.joinType();
    pen.setJoinStyle(join == JoinMiter ? Qt::SvgMiterJoin : join == JoinBevel ? Qt::BevelJoin : Qt::RoundJoin);
    // A limit below 1 would be shorter than the line is wide.
    pen.setMiterLimit(qMax(1.0, line.getLine().miterLimit()));

    // A custom pattern wins over the dash type.
    QVector<qreal> dashes = line.getLine().customDash();
    if (dashes.isEmpty())
        dashes = dashLengths(line.dashType());
    // A pattern must consist of pairs, so a last dash without a gap gets one of its own length.
    if (dashes.size() % 2)
        dashes.append(dashes.last());
    if (!dashes.isEmpty()) {
        double sum = 0;
        for (int i = 0; i < dashes.size(); ++i) {
            // Caps belong to the dash, they don't eat up the gap.
            if (cap != CapFlat)
                dashes[i] += i % 2 ? 1 : -1;
            dashes[i] = qMax(dashes[i], 0.01);
            sum += dashes[i];
        }
        // A pattern of two zeros adds up to just 0.02 here, and the pen stays solid.
        if (sum > 0.05)
            pen.setDashPattern(dashes);
    }
    return pen;
}

void strokeOutline(QPainter *painter, const QPainterPath &whole, const OutlineFetcher &line, const QBrush &brush)
{
    if (brush.style() == Qt::NoBrush || whole.isEmpty())
        return;
    // Thinning shortens the way along the path and would shift the dashes, so only solid lines are
    // thinned.
    const QPainterPath path = outlinePen(line).style() == Qt::SolidLine ? thinned(whole, painter->combinedTransform()) : whole;
    const int64_t ifCrowded = workIfCrowded(painter, path);
    // Created only if the path isn't crowded, and kept until the function returns.
    std::optional<zpt::EdgesInTime> edges;
    constexpr int Corner = 5;
    // When the budget refuses either amount, nothing is painted at all. The points are charged
    // only after the first check has passed.
    if ((ifCrowded ? !Budget::take(ifCrowded) : edges.emplace(painter, path).isTooMuch()) || !Budget::take(path.elementCount() * Corner))
        return;
    const zpt::InkedAreas heads(painter);
    const QTransform combined = painter->combinedTransform();
    // The root of the determinant is the mean scale: doubling both axes gives 4 and thus 2.
    const double scale = std::sqrt(std::fabs(combined.determinant()));
    const Strokes all = strokes(path, line, scale);
    zpt::PainterExt p(painter);
    // Half clear lines would be darker where their heads begin. Thin ones are sharper by themselves.
    constexpr double Thin = 2, HairLine = 1.5; // painters follow hairlines without seeking
    const bool isOneArea = !all.heads.isEmpty() && (!brush.isOpaque() || painter->opacity() < 1) && line.lineWidth() * scale > Thin;
    // Starts with the heads and takes over their winding fill, which the joined area below depends
    // on.
    QPainterPath area = all.heads;
    for (const Strokes::Stroke &stroke : all.lines) {
        QPen pen = outlinePen(line);
        pen.setBrush(brush);
        // Dash lengths count in pen widths, so a narrower strip needs larger numbers. For a strip
        // a third as wide, a dash of 4 becomes 12. The factor needs the old width, which is why
        // the width is set last.
        if (stroke.width != pen.widthF()) {
            QVector<qreal> dashes = pen.dashPattern();
            for (qreal &dash : dashes) // as long as those of the whole line
                dash *= pen.widthF() / stroke.width;
            if (pen.style() == Qt::CustomDashLine)
                pen.setDashPattern(dashes);
            pen.setWidthF(stroke.width);
        }
        // Comes after the strip's own width and pattern are set, since both enter the count.
        if (isEndless(stroke.path, pen))
            pen.setStyle(Qt::SolidLine);
        // Strokes and heads must run the same way here: with opposite directions their windings
        // would cancel, and the overlap would become a hole.
        if (isOneArea)
            area.addPath(clockwise(QPainterPathStroker(pen).createStroke(stroke.path)));
        else if (ifCrowded && stroke.width * scale >= HairLine)
            strokeCrowded(painter, stroke.path, pen);
        else if (!strokeIfCrowded(painter, stroke.path, pen))
            p.strokePath(stroke.path, pen, isRectilinear(stroke.path, combined));
    }
    // Holds either the heads alone, painted over the finished lines, or heads and lines together
    // in one fill.
    if (!area.isEmpty())
        ifCrowded ? fillCrowded(painter, area, brush) : painter->fillPath(area, brush);
}

/// How far corners and ends reach from the path, in halves of the line's width.
static double cornerReach(const OutlineFetcher &line)
{
    // At least 1.5 even without mitres, because the corner of a square cap lies 1.41 halves away.
    // The upper bound of 8 keeps the searched place small.
    return line.getLine().joinType() == JoinMiter ? qBound(1.5, line.getLine().miterLimit(), 8.0) : 1.5;
}

static QPainterPath undashed(const QPainterPath &path, const OutlineFetcher &line, double width)
{
    // Takes cap and join from the pen but drops its dashes, so the gaps belong to the area too.
    QPainterPathStroker stroker(outlinePen(line));
    stroker.setDashPattern(Qt::SolidLine);
    stroker.setWidth(width);
    QPainterPath area = stroker.createStroke(path);
    area.setFillRule(Qt::WindingFill);
    return area;
}

// The area covers the whole line, gaps included. Strips thinner than minWidth are widened to it,
// while heads keep their size.
QPainterPath outlineArea(const QPainterPath &path, const OutlineFetcher &line, double minWidth)
{
    QPainterPath area;
    area.setFillRule(Qt::WindingFill);
    // With a scale of 1, shifted strips are flattened in units of the path, as no painter is known
    // here.
    const Strokes all = strokes(path, line, 1);
    for (const Strokes::Stroke &stroke : all.lines)
        area.addPath(undashed(stroke.path, line, qMax(stroke.width, minWidth)));
    area.addPath(all.heads);
    return area;
}

bool isOnOutline(const QPointF &point, const QPainterPath &path, const OutlineFetcher &line, double minWidth)
{
    constexpr int Crowd = 2000;
    const Strokes all = strokes(path, line, 1);
    return all.heads.contains(point) || std::any_of(all.lines.begin(), all.lines.end(), [&](const Strokes::Stroke &stroke) {
        // The search must reach as far as a corner may stick out: a width of 10 with a mitre limit
        // of 8 gives 5 * 8 = 40 in each direction.
        const double width = qMax(stroke.width, minWidth), reach = width / 2 * cornerReach(line);
        const QPainterPath pieces = piecesAt(QRectF(point, QSizeF()).adjusted(-reach, -reach, reach, reach), stroke.path);
        // More than 2000 elements around the point count as a hit without being widened, which
        // bounds the cost of a query.
        return pieces.elementCount() > Crowd || undashed(pieces, line, width).contains(point);
    });
}

double outlineReach(const OutlineFetcher &line)
{
    // A line that isn't drawn takes no space, whatever its width says.
    if (!line.isVisible())
        return 0;
    const Outline &look = line.getLine();
    const double width = line.lineWidth();
    double reach = width / 2;
    // Mitres can stick out by the limit times half the width: 20 wide with a limit of 8 reaches
    // 80.
    if (look.joinType() == JoinMiter)
        reach *= qBound(1.0, look.miterLimit(), 8.0);
    if (look.headEndType() != EndNone)
        reach = qMax(reach, headSize(width, look.headEndLength(), look.headEndWidth()).width);
    if (look.tailEndType() != EndNone)
        reach = qMax(reach, headSize(width, look.tailEndLength(), look.tailEndWidth()).width);
    return reach;
}

}
