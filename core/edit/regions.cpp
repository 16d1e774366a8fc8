/*
 * Cuts overlapping outlines into areas that don't overlap, splits a path into its islands, and
 * turns runs of short lines into curves. regionsOf halves the list of outlines, fragments the
 * halves on several threads and combines the results; depth counts the outlines that cover an
 * area. splitIntoPieces joins subpaths that meet. smoothPolylines gathers the lines between moves
 * and curves for a Smoother, which finds runs that bend evenly and fits cubics to them, or keeps
 * the lines.
 */
#include "core/edit/regions.h"

#include "core/edit/area_work.h"

#include <QLineF>
#include <QThreadPool>
#include <QVector>

#include <cmath>
#include <future>

namespace drawing {

// ------------------------------------------------------------------------------------------------------------- regions

namespace {

// The regions don't overlap, and all is the union of the outlines they came from, so what is new
// in another outline takes one cut to find.
struct FragmentIntermediateResult {
    std::vector<PainterPathWithDepth> regions;
    QPainterPath all;
};

std::vector<QPainterPath> subpathsOf(const QPainterPath &path)
{
    std::vector<QPainterPath> parts;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element &element = path.elementAt(i);
        if (element.isMoveTo() || parts.empty())
            parts.emplace_back(element);
        else if (element.isLineTo())
            parts.back().lineTo(element);
        else if (element.isCurveTo() && i + 2 < path.elementCount())
            parts.back().cubicTo(element, path.elementAt(i + 1), path.elementAt(i + 2));
    }
    return parts;
}

void add(std::vector<PainterPathWithDepth> &regions, const QPainterPath &path, int depth)
{
    // Cutting along common edges leaves slivers.
    QPainterPath seen;
    // Goes by subpath, so a hole thinner than 1 is dropped as well and counts as filled.
    for (const QPainterPath &part : subpathsOf(path)) {
        const QRectF box = part.boundingRect();
        if (box.width() >= 1 && box.height() >= 1)
            seen.addPath(part);
    }
    if (!seen.isEmpty())
        regions.push_back({ seen, depth });
}

FragmentIntermediateResult fragmentRange(const QPainterPath *outlines, size_t count, int threads, AreaWork &work)
{
    constexpr size_t WorthAThread = 4;
    if (count >= WorthAThread && threads > 1) {
        auto first = std::async(std::launch::async, [=, &work] { return fragmentRange(outlines, count / 2, threads / 2, work); });
        // b is worked out on this thread before get waits for the other half; the other way round
        // the halves would run one after the other. Both use work at the same time.
        const FragmentIntermediateResult b = fragmentRange(outlines + count / 2, count - count / 2, threads - threads / 2, work), a = first.get();
        FragmentIntermediateResult both { {}, work.united(a.all, b.all) };
        for (const PainterPathWithDepth &one : a.regions)
            add(both.regions, work.subtracted(one.path, b.all), one.depth);
        // Depth 2 in one half and 1 in the other make a shared area of 3. The rectangles enclose
        // the paths, so pairs that lie apart are skipped without a costly cut.
        for (const PainterPathWithDepth &one : a.regions) {
            for (const PainterPathWithDepth &other : b.regions) {
                if (one.path.controlPointRect().intersects(other.path.controlPointRect()))
                    add(both.regions, work.intersected(one.path, other.path), one.depth + other.depth);
            }
        }
        for (const PainterPathWithDepth &other : b.regions)
            add(both.regions, work.subtracted(other.path, a.all), other.depth);
        return both;
    }
    FragmentIntermediateResult result;
    // With two overlapping squares the first gives one area of depth 1; the second cuts it into
    // depths 1 and 2 and adds its own rest with 1.
    for (size_t i = 0; i < count; ++i) {
        std::vector<PainterPathWithDepth> next;
        for (const PainterPathWithDepth &region : result.regions) {
            add(next, work.subtracted(region.path, outlines[i]), region.depth);
            add(next, work.intersected(region.path, outlines[i]), region.depth + 1);
        }
        // result.all must still be without this outline here, or nothing would be left of it.
        add(next, work.subtracted(outlines[i], result.all), 1);
        result.all = work.united(result.all, outlines[i]);
        result.regions = std::move(next);
    }
    return result;
}

}

std::vector<PainterPathWithDepth> regionsOf(const std::vector<QPainterPath> &outlines, AreaWork &work)
{
    return fragmentRange(outlines.data(), outlines.size(), QThreadPool::globalInstance()->maxThreadCount(), work).regions;
}

std::vector<QPainterPath> splitIntoPieces(const QPainterPath &path, AreaWork &work)
{
    std::vector<QPainterPath> islands;
    for (const QPainterPath &part : subpathsOf(path)) {
        QPainterPath joined = part;
        for (size_t i = 0; i < islands.size();) {
            if (!work.doMeet(islands[i], part)) {
                ++i;
                continue;
            }
            QPainterPath whole = islands[i];
            whole.addPath(joined);
            joined = whole;
            // Erasing moves the next island to i, so i stays. A part that meets two islands thus
            // makes one of them.
            islands.erase(islands.begin() + long(i));
        }
        islands.push_back(joined);
    }
    return islands;
}

// -------------------------------------------------------------------------------------------------------------- curves

namespace {

constexpr int FewestLines = 5; ///< that are worth a curve

/// Lines that were a curve bend a little and to one side, and a quarter of a circle is one curve.
class Smoother {
public:
    explicit Smoother(const QPainterPath &path)
    {
        const QRectF box = path.boundingRect();
        const double size = std::hypot(box.width(), box.height());
        // A box of 3000 by 4000 has a diagonal of 5000: lines up to 250 long may join a curve,
        // which may stray 1.25 from the points.
        m_longest = std::max(200.0, size / 20);
        m_tolerance = std::max(0.5, size / 4000);
    }

    void add(QPainterPath &path, const QVector<QPointF> &points) const
    {
        for (int i = 0; i + 1 < points.size();) {
            const int end = endOfCurve(points, i);
            addCurve(path, points.constData() + i, end - i);
            i = end;
        }
    }

private:
    int endOfCurve(const QVector<QPointF> &points, int start) const
    {
        constexpr double Bend = 8, Quarter = 91;
        int end = start + 1;
        double turned = 0;
        QLineF line(points[start], points[end]);
        while (end + 1 < points.size()) {
            const QLineF next(points[end], points[end + 1]);
            const double bend = std::remainder(line.angleTo(next), 360);
            // With 72 lines to a circle each bend is 5: 18 bends make 90, one more would make 95,
            // so the run ends after 19 lines. The -0.01 lets a trace of bend to the other side
            // pass.
            if (std::max(line.length(), next.length()) > m_longest || std::abs(bend) > Bend || bend * turned < -0.01
                || std::abs(turned + bend) > Quarter)
                break;
            turned += bend;
            line = next;
            ++end;
        }
        return end;
    }

    /// From the path's last point, which is the first one here.
    void addCurve(QPainterPath &path, const QPointF *points, int lines) const
    {
        if (lines >= FewestLines && fitCubicToRun(path, points, lines))
            return;
        // 11 lines that don't fit are tried as 5 and 6; 9 stay lines, as a half would be too
        // short. A failed fit has added nothing to the path.
        if (lines >= 2 * FewestLines) {
            addCurve(path, points, lines / 2);
            addCurve(path, points + lines / 2, lines - lines / 2);
            return;
        }
        for (int i = 1; i <= lines; ++i)
            path.lineTo(points[i]);
    }

    /// Which way a curve through three points leaves the first one.
    static QPointF direction(const QPointF &start, const QPointF &next, const QPointF &third)
    {
        const QLineF one(start, next), two(next, third);
        const double bend = std::remainder(one.angleTo(two), 360);
        QLineF tangent = one.unitVector();
        // On a circle the tangent lies off the chord by half the chord's arc, against the bend:
        // two equal lines with a bend of 10 give 5.
        tangent.setAngle(one.angle() - bend * one.length() / std::max(one.length() + two.length(), 1e-9));
        return tangent.p2() - tangent.p1();
    }

    bool fitCubicToRun(QPainterPath &path, const QPointF *points, int lines) const
    {
        constexpr int Rounds = 6;
        std::vector<double> places { 0 };
        for (int i = 0; i < lines; ++i)
            places.push_back(places.back() + QLineF(points[i], points[i + 1]).length());
        const double length = std::max(places.back(), 1e-9);
        const QPointF start = points[0], end = points[lines];
        // The end is looked at backwards, so both directions point into the curve. At least two
        // lines are needed, which FewestLines sees to.
        const QPointF out = direction(start, points[1], points[2]), in = direction(end, points[lines - 1], points[lines - 2]);
        for (double &place : places)
            place /= length;
        for (int round = 0; round < Rounds; ++round) {
            // How far the two handles lie from the ends.
            double s11 = 0, s12 = 0, s22 = 0, r1 = 0, r2 = 0;
            for (int i = 1; i < lines; ++i) {
                const double t = places[size_t(i)], u = 1 - t, b1 = 3 * u * u * t, b2 = 3 * u * t * t;
                // What the handles must account for beyond the ends: at t = 0.5, b1 is 0.375 and
                // each end weighs 0.125 + 0.375 = 0.5.
                const QPointF rest = points[i] - (u * u * u + b1) * start - (t * t * t + b2) * end;
                s11 += b1 * b1, s12 += b1 * b2 * QPointF::dotProduct(out, in), s22 += b2 * b2;
                r1 += b1 * QPointF::dotProduct(out, rest), r2 += b2 * QPointF::dotProduct(in, rest);
            }
            // Least squares for the two handle lengths, solved by Cramer's rule; near 0 there is
            // no single answer.
            const double determinant = s11 * s22 - s12 * s12;
            if (std::abs(determinant) < 1e-12)
                return false;
            const double first = (s22 * r1 - s12 * r2) / determinant, second = (s11 * r2 - s12 * r1) / determinant;
            const QPointF one = start + first * out, two = end + second * in;
            // A negative length would turn a handle away from the curve, so such a round starts
            // with an error as long as the whole run.
            double worst = first < 0 || second < 0 ? length : 0;
            for (int i = 1; i < lines; ++i) {
                double &t = places[size_t(i)];
                const double u = 1 - t;
                const QPointF off = u * u * u * start + 3 * u * u * t * one + 3 * u * t * t * two + t * t * t * end - points[i];
                const QPointF way = 3 * u * u * (one - start) + 6 * u * t * (two - one) + 3 * t * t * (end - two);
                const double speed = std::max(std::hypot(way.x(), way.y()), 1e-9);
                worst = std::max(worst, std::abs(off.x() * way.y() - off.y() * way.x()) / speed);
                // The point may lie nearer to another place of the curve.
                t -= QPointF::dotProduct(off, way) / (speed * speed);
            }
            if (worst <= m_tolerance) {
                path.cubicTo(one, two, end);
                return true;
            }
        }
        return false;
    }

    double m_longest, m_tolerance;
};

}

QPainterPath smoothPolylines(const QPainterPath &path)
{
    const Smoother smoother(path);
    QPainterPath result;
    result.setFillRule(path.fillRule());
    QVector<QPointF> line;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element &element = path.elementAt(i);
        // Whatever isn't a line ends the run, which must be added before the move or curve, as
        // that starts from the path's last point.
        if (!element.isLineTo()) {
            smoother.add(result, line);
            line.clear();
        }
        if (element.isCurveTo() && i + 2 < path.elementCount()) {
            result.cubicTo(element, path.elementAt(i + 1), path.elementAt(i + 2));
            i += 2;
        } else if (element.isMoveTo()) {
            // Outlines count as closed: one that ends elsewhere gets a line back to its start. On
            // a path that is still empty this does nothing.
            result.closeSubpath();
            result.moveTo(element);
        }
        // After a curve i stands on its end, where the next run starts; element is still its first
        // control.
        line.append(path.elementAt(i));
    }
    smoother.add(result, line);
    result.closeSubpath();
    return result;
}

}
