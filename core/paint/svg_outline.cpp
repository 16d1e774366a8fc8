/*
 * Replays a drawing through the toolkit's SVG renderer on a device that paints no pixels and hands
 * the shapes to a callback instead. One caller joins these shapes into a single outline, the other
 * adds up what painting them would cost and derives a size from the sum. The callbacks write to
 * local variables by reference while the renderer runs, so the results are read after the painter
 * has ended.
 */
#include "core/paint/svg_outline.h"

#include "core/paint/path_engine.h"
#include "core/paint/smooth_edges.h"
#include "core/paint/vector_file.h"

#include <QSvgRenderer>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <vector>

namespace zpt {

namespace {

/// Hands on each path that is painted on it, with the dashes that its line has for each unit, and the area of a wide line.
class PathDevice : public VectorDevice {
public:
    using Take = std::function<void(const QPainterPath &placed, double dashes, const QPainterPath &wideLine, bool isFilled)>;
    PathDevice(const QSize &size, Take take)
        : VectorDevice(size)
        , m_engine(std::move(take))
    {
    }
    QPaintEngine *paintEngine() const override { return &m_engine; }

private:
    class Engine : public PathEngine {
    public:
        explicit Engine(Take take)
            : PathEngine(AllFeatures)
            , m_take(std::move(take))
        {
        }
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState &) override { }
        void drawPath(const QPainterPath &path) override { m_take(state->transform().map(path), dashesOf(state->pen(), state->transform()), wideLine(path), state->brush().style() != Qt::NoBrush); }
        void drawImage(const QRectF &, const QImage &, const QRectF &, Qt::ImageConversionFlags) override { }

    private:
        QPainterPath wideLine(const QPainterPath &path) const
        {
            // The pen's width is scaled by the root of the determinant: a pen of 20 under a
            // threefold zoom has the determinant 9, so it is 60 wide and gets an area. The
            // comparison is negated so that a width that is not a number gives an empty path too.
            constexpr double Narrow = 50;
            const QPen pen = state->pen();
            if (!isSeen(pen) || pen.isCosmetic() || !(pen.widthF() * std::sqrt(std::abs(state->transform().determinant())) > Narrow))
                return {};
            QPainterPathStroker stroker(pen);
            // The stroker takes over the pen's dashes, which would cut the area into many small
            // pieces.
            stroker.setDashPattern(Qt::SolidLine);
            return state->transform().map(stroker.createStroke(path));
        }
        static double dashesOf(const QPen &pen, const QTransform &placed)
        {
            // The pattern counts in pen widths, a dash and a gap by turns. For 4, 2 with a pen of
            // 2 under a twofold zoom, a period is 6 * 2 * 2 = 24 long, which gives 1 / 24 dashes
            // for each unit. A width of 0 counts as 1, and a period without length gives 0 instead
            // of a division by zero.
            const QVector<qreal> pattern = pen.style() == Qt::SolidLine || !isSeen(pen) ? QVector<qreal>() : pen.dashPattern();
            const double length = std::accumulate(pattern.begin(), pattern.end(), 0.0) * (pen.widthF() > 0 ? pen.widthF() : 1);
            const double scale = pen.isCosmetic() ? 1 : std::sqrt(std::abs(placed.determinant()));
            return length * scale > 0 ? pattern.size() / 2 / (length * scale) : 0;
        }
        const Take m_take;
    };
    // Mutable because paintEngine() is const but has to return an engine that can be changed.
    mutable Engine m_engine;
};

}

QPainterPath svgOutline(const QByteArray &markup, const QRectF &viewBox)
{
    QSvgRenderer renderer(markup);
    renderer.setViewBox(viewBox);
    QPainterPath outline;
    PathDevice device(viewBox.size().toSize(), [&outline](const QPainterPath &path, double, const QPainterPath &, bool) {
        if (outline.isEmpty() || areFewLines(outline, path)) {
            outline = outline.isEmpty() ? path : outline.united(path);
        } else {
            outline.addPath(path);
            // With the odd-even rule, which a path has by default, areas that overlap would become
            // holes.
            outline.setFillRule(Qt::WindingFill);
        }
    });
    QPainter painter(&device);
    renderer.render(&painter, viewBox);
    painter.end();
    return outline;
}

/// No curve is longer than the lines between the points that shape it. The toolkit measures long ones for ever.
static double longestOf(const QPainterPath &path)
{
    double length = 0;
    for (int i = 1; i < path.elementCount(); ++i)
        length += path.elementAt(i).isMoveTo() ? 0 : std::hypot(path.elementAt(i).x - path.elementAt(i - 1).x, path.elementAt(i).y - path.elementAt(i - 1).y);
    return length;
}

// Paints once at 1000 by 1000 and scales the cost from there. The dashes are added to what the
// caller's variable holds, so it has to be set before the call.
int mostPixelsOfSvg(QSvgRenderer &renderer, double *dashes)
{
    constexpr int Side = 1000, Least = 64;
    constexpr double Noticed = 1e4, Most = 2e8; // two seconds
    constexpr double LayersNoticed = 50, OfPixel = 0.1; // a filled pixel is soon done
    std::vector<SmoothEdges> all;
    double filled = 0;
    PathDevice device({ Side, Side }, [&](const QPainterPath &path, double density, const QPainterPath &wideLine, bool isFilled) {
        // std::min returns its first argument when the second is not a number, so such a line
        // counts as 10000 dashes.
        constexpr double MostOfPath = 10000; // the toolkit paints longer lines without
        *dashes += density > 0 ? std::min(MostOfPath, longestOf(path) * density) : 0; // in this order, as endless lines have no length
        const QRectF seen = path.controlPointRect() & QRectF(0, 0, Side, Side);
        filled += isFilled ? seen.width() * seen.height() : 0;
        for (const QPainterPath *area : { &path, &wideLine }) { // the edges of a wide line cross each other where it bends
            const SmoothEdges edges(*area, {}, { Side, Side });
            if (edges.visits() > Noticed)
                all.push_back(edges);
        }
    });
    QPainter painter(&device);
    renderer.render(&painter, QRectF(0, 0, Side, Side));
    painter.end();
    // Fewer than 50 layers over the whole page, or 50 million pixels, count as nothing, so that
    // simple drawings get no limit.
    if (filled < LayersNoticed * Side * Side)
        filled = 0;
    const auto visits = [&all, filled](double scale) {
        return std::accumulate(all.begin(), all.end(), filled * OfPixel * scale * scale, [scale](double sum, const SmoothEdges &each) { return sum + each.visits(scale); });
    };
    if (all.empty() && filled == 0)
        return std::numeric_limits<int>::max();
    int most = std::numeric_limits<int>::max();
    // Halves from the largest int, so sizes are one less than a power of two. With 100 full layers
    // and no costly edges, the cost at 1000 pixels is 1e8 * 0.1 = 1e7; 8191 pixels would cost
    // about 6.7e8, 4095 cost about 1.7e8 and are the answer.
    while (most > Least && visits(double(most) / Side) > Most)
        most /= 2;
    // The loop ends at 63 at the latest, without a look at the cost there, so it is checked once
    // more.
    return visits(double(most) / Side) <= Most ? most : 0;
}

}
