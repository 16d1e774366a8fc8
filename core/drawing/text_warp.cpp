/*
 * Bends the outline of a line of text to the curves of a warp geometry. The constructor samples
 * each path of the geometry into a guide of evenly spaced points, on which at() and upAt() find
 * places and directions. For the four types that follow a single guide, map() splits the outline
 * into letters with lettersOf() and sets each on the guide with turned(); for the others addBent()
 * moves the outline between two guides, top and bottom. bend() is the mapping of a single point
 * that both ways share.
 */
#include "core/drawing/text_warp.h"

#include "core/base/units.h"

#include <QHashFunctions>

#include <algorithm>
#include <cmath>
#include <vector>

namespace drawing {

namespace {

// The steps of a guide; it has one point more, 257, since at() reads the point behind the step
// too.
constexpr int GuidePoints = 256;
/// Straight strokes are bent in pieces no longer than this part of their line.
constexpr double Piece = 0.02;

/// The curve from the point where the path is now, through two points a third of the way apart.
void curveThrough(QPainterPath &path, const QPointF &second, const QPointF &third, const QPointF &end)
{
    // Solves the cubic for its control points, with the two points at t = 1/3 and 2/3. From 0 to 3
    // through 1 and 2 it gives (18 - 18 + 6) / 6 = 1 and (36 - 15 - 9) / 6 = 2, so a straight line
    // stays evenly paced.
    const QPointF start = path.currentPosition();
    path.cubicTo((18 * second - 5 * start - 9 * third + 2 * end) / 6, (18 * third - 5 * end - 9 * second + 2 * start) / 6, end);
}

double length(const QPointF &p)
{
    return std::hypot(p.x(), p.y());
}

}

TextWarp::TextWarp(const Geometry2D &warp, const QSizeF &size)
{
    const int type = warp.type();
    m_follows = type == TextArchUp || type == TextArchDown || type == TextCircle || type == TextButton;
    for (const PainterPathItem &item : warp.paths(size * EmuPerTwip, {}, 1 / EmuPerTwip)) {
        // Measured on short chords: asking the path for points by length takes much longer.
        QPolygonF fine;
        // Qt flattens curves to a fixed tolerance, so four times the size gives finer chords.
        // Subpaths are joined into one run.
        for (const QPolygonF &part : item.path.toSubpathPolygons(QTransform::fromScale(4, 4)))
            fine += part;
        for (QPointF &p : fine)
            p /= 4;
        QVector<double> passed { 0 };
        for (int i = 1; i < fine.size(); ++i)
            passed.append(passed.last() + length(fine[i] - fine[i - 1]));
        Guide guide;
        // The wanted length only grows, so the search never goes back and one pass is enough. With
        // points at 0, 10 and 40, i = 128 wants 20, which is a third of the way through the second
        // chord.
        for (int i = 0, from = 1; i <= GuidePoints && fine.size() > 1; ++i) {
            const double wanted = passed.last() * i / GuidePoints;
            while (from + 1 < fine.size() && passed[from] < wanted)
                ++from;
            const double step = passed[from] - passed[from - 1];
            const double part = step > 0 ? (wanted - passed[from - 1]) / step : 0;
            guide.append(fine[from - 1] + (fine[from] - fine[from - 1]) * part);
        }
        // For a path with fewer than two points. at() needs a full guide, so the one point, or (0,
        // 0), is repeated.
        if (guide.isEmpty())
            guide = Guide(GuidePoints + 1, fine.value(0));
        m_guides.append(guide);
    }
}

size_t TextWarp::hash() const
{
    uint hash = m_follows;
    for (const Guide &guide : m_guides)
        hash = uint(qHashBits(guide.constData(), size_t(guide.size()) * sizeof(QPointF), hash));
    return hash;
}

double TextWarp::guideLength(int band, double above) const
{
    const Guide guide = m_guides.value(band);
    double all = 0;
    for (int i = 1; i < guide.size(); ++i) {
        // Measures the guide after moving it by the given height along its upward normals. A band
        // that does not exist has an empty guide and gives 0.
        const double from = double(i - 1) / GuidePoints, to = double(i) / GuidePoints;
        all += length(guide[i] + upAt(guide, to) * above - guide[i - 1] - upAt(guide, from) * above);
    }
    return all;
}

bool TextWarp::hasRoomAbove(int band) const
{
    // On the outer side of a bend the moved line is longer, on the inner side shorter. A straight
    // guide counts as having room.
    return guideLength(band, 1) >= guideLength(band);
}

QPointF TextWarp::at(const Guide &guide, double part)
{
    const double place = qBound(0.0, part, 1.0) * GuidePoints;
    const int i = qMin(int(place), GuidePoints - 1);
    return guide[i] + (guide[i + 1] - guide[i]) * (place - i);
}

QPointF TextWarp::upAt(const Guide &guide, double part)
{
    // At the ends at() clamps one of the two places, which leaves a shorter step. Heading right,
    // (1, 0), gives (0, -1), which is up as y points down.
    const QPointF way = at(guide, part + 0.002) - at(guide, part - 0.002);
    const double l = length(way);
    return l > 0 ? QPointF(way.y(), -way.x()) / l : QPointF(0, -1);
}

QPointF TextWarp::bend(const QPointF &p, const QRectF &line, int band) const
{
    const double u = line.width() > 0 ? (p.x() - line.left()) / line.width() : 0;
    if (m_follows) {
        const Guide &guide = m_guides[band];
        return at(guide, u) + upAt(guide, u) * (line.bottom() - p.y());
    }
    // Not clamped, unlike u in at(), so what sticks out of the line above or below sticks out of
    // the guides as well.
    const double v = line.height() > 0 ? (p.y() - line.top()) / line.height() : 0;
    const QPointF top = at(m_guides[band * 2], u), bottom = at(m_guides[band * 2 + 1], u);
    return top + (bottom - top) * v;
}

namespace {

/// The parts of one letter: holes, dots and accents lie within or above one another.
struct Letter {
    QRectF place;
    std::vector<std::pair<int, int>> parts; ///< of the outline: the first element and the one behind the last
};

}

/// Into room that is there already: QPainterPath::addPath copies all of a long path for each letter.
template <class Map> static void append(QPainterPath &path, const QPainterPath &outline, const std::pair<int, int> &part, Map &&map)
{
    for (int i = part.first; i < part.second; ++i) {
        const QPainterPath::Element e = outline.elementAt(i);
        if (e.isCurveTo()) {
            path.cubicTo(map(e), map(outline.elementAt(i + 1)), map(outline.elementAt(i + 2)));
            i += 2;
        } else {
            e.isMoveTo() ? path.moveTo(map(e)) : path.lineTo(map(e));
        }
    }
}

/// Lines below words are too long for a letter.
static std::vector<Letter> lettersOf(const QPainterPath &outline, double height)
{
    constexpr int Near = 16; // what belongs together follows one another
    std::vector<Letter> letters;
    QPainterPath shape;
    for (int i = 0, end = 0; i < outline.elementCount(); i = end) {
        for (end = i + 1; end < outline.elementCount() && !outline.elementAt(end).isMoveTo();)
            ++end;
        shape.clear();
        append(shape, outline, { i, end }, [](const QPointF &p) { return p; });
        const QRectF place = shape.boundingRect();
        const auto belongs = [&](const Letter &letter) {
            // The dot of an i from 100 to 110 over a stem from 102 to 108 shares 6 with it, more
            // than half of the narrower one, and joins its letter. Neighbours that merely touch do
            // not.
            const double shared = qMin(letter.place.right(), place.right()) - qMax(letter.place.left(), place.left());
            return qMax(letter.place.width(), place.width()) < 2 * height && shared > qMin(letter.place.width(), place.width()) / 2;
        };
        const auto last = letters.rbegin() + qMin(Near, int(letters.size())), letter = std::find_if(letters.rbegin(), last, belongs);
        if (letter == last) {
            letters.push_back({ place, { { i, end } } });
        } else {
            letter->place |= place;
            letter->parts.emplace_back(i, end);
        }
    }
    return letters;
}

/// As a whole: where a guide turns sharply, nobody could read letters that turn with it.
QTransform TextWarp::turned(const QRectF &letter, const QRectF &line, int band) const
{
    // A letter that reaches across the bottom of the line is set on that bottom, others on their
    // own lower edge.
    const double foot = letter.top() < line.bottom() && letter.bottom() > line.bottom() ? line.bottom() : letter.bottom();
    const QPointF from = bend({ letter.left(), foot }, line, band), way = bend({ letter.right(), foot }, line, band) - from;
    // Only the width is stretched to the guide: up has length 1, so heights stay. The width must
    // not be 0, which map() checks.
    const QPointF along = way / letter.width(), up = QPointF(way.y(), -way.x()) / length(way);
    return QTransform(along.x(), along.y(), -up.x(), -up.y(), from.x() - along.x() * letter.left() + up.x() * foot,
        from.y() - along.y() * letter.left() + up.y() * foot);
}

QPainterPath TextWarp::map(const QPainterPath &outline, const QRectF &line, int band) const
{
    if (bandCount() < 1 || line.isEmpty())
        return outline;
    band = qBound(0, band, bandCount() - 1);
    QPainterPath result;
    result.reserve(outline.elementCount()); // growing takes longer than bending
    result.setFillRule(outline.fillRule());
    if (!m_follows) {
        addBent(result, outline, { 0, outline.elementCount() }, line, band);
        return result;
    }
    for (const Letter &letter : lettersOf(outline, line.height())) {
        const bool isLetter = letter.place.width() > 0 && letter.place.width() < 2 * line.height();
        const QTransform way = isLetter ? turned(letter.place, line, band) : QTransform();
        for (const std::pair<int, int> &part : letter.parts) {
            if (isLetter && way.isInvertible())
                append(result, outline, part, [&way](const QPointF &p) { return way.map(p); });
            else
                addBent(result, outline, part, line, band);
        }
    }
    return result;
}

void TextWarp::addBent(QPainterPath &result, const QPainterPath &outline, const std::pair<int, int> &part, const QRectF &line, int band) const
{
    const double piece = line.width() * Piece;
    QPointF now;
    for (int i = part.first; i < part.second; ++i) {
        const QPainterPath::Element e = outline.elementAt(i);
        if (e.isMoveTo()) {
            result.moveTo(bend(e, line, band));
            now = e;
        } else if (e.isLineTo()) {
            const int count = qBound(1, int(std::ceil(length(QPointF(e) - now) / piece)), 64);
            const auto bent = [&](double pieces) { return bend(now + (QPointF(e) - now) * pieces / count, line, band); };
            for (int n = 1; n <= count; ++n)
                count > 1 ? curveThrough(result, bent(n - 2 / 3.0), bent(n - 1 / 3.0), bent(n)) : result.lineTo(bent(n));
            // Kept in the unbent outline, as the current position of the result is bent already.
            now = e;
        } else if (e.isCurveTo()) {
            // Letters' curves are short: bending their control points is enough.
            const QPointF b = outline.elementAt(i + 1), c = outline.elementAt(i + 2);
            result.cubicTo(bend(e, line, band), bend(b, line, band), bend(c, line, band));
            now = c;
            i += 2;
        }
    }
}

}
