/*
 * Paints paths with so many edges that the raster painter would be slow. A stroke is turned into
 * the area it covers and then filled like any path. For filling, the brush is painted into a
 * picture of its own, which is then cut out by a mask that Coverage sums up from the edges.
 * workIfCrowded() decides whether this pays and estimates the work, which strokeIfCrowded() takes
 * from the Budget before painting.
 */
#include "core/drawing/crowded_path.h"

#include "core/base/budget.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/look_image.h"
#include "core/paint/smooth_edges.h"

#include <QPaintEngine>
#include <QLineF>
#include <QPainterPath>

#include <cmath>
#include <numeric>

namespace drawing {

namespace {

/// How much of each pixel lies inside. Each edge notes in the pixels that it crosses what changes there from left to right.
class Coverage {
public:
    explicit Coverage(const QSize &size)
        : m_width(size.width())
        , m_height(size.height())
        , m_changes(size_t(m_width + 2) * m_height)
    {
    }

    void addEdge(QPointF from, QPointF to)
    {
        // Downward edges add, upward ones subtract, so the sum along a row is the winding number.
        // Level edges change nothing: top isn't less than bottom for them, so the slope, which
        // divides by zero, is never used.
        const float sign = from.y() < to.y() ? 1 : -1;
        if (sign < 0)
            std::swap(from, to);
        const double top = std::max(from.y(), 0.0), bottom = std::min(to.y(), double(m_height));
        const double slope = (to.x() - from.x()) / (to.y() - from.y());
        for (double y = top; y < bottom;) {
            const int row = int(y);
            // Cuts the edge at the rows: from 1.5 to 3.2 gives pieces with heights of 0.5, 1 and
            // 0.2.
            const double next = std::min(row + 1.0, bottom);
            // Edges left of the picture are moved to its border rather than dropped, since they
            // decide what is inside for the whole row. Those right of it land in the spare cells.
            const auto xAt = [&](double at) { return qBound(0.0, from.x() + (at - from.y()) * slope, double(m_width)); };
            addPiece(&m_changes[size_t(m_width + 2) * row], xAt(y), xAt(next), sign * float(next - y));
            y = next;
        }
    }

    QImage mask(Qt::FillRule rule) const
    {
        QImage mask(m_width, m_height, QImage::Format_Alpha8);
        for (int y = 0; y < m_height; ++y) {
            const float *changes = &m_changes[size_t(m_width + 2) * y];
            uchar *line = mask.scanLine(y);
            float sum = 0;
            for (int x = 0; x < m_width; ++x) {
                sum += changes[x];
                // Odd-even folds the sum: 1 stays 1, 2 becomes 0, 1.5 becomes 0.5. Winding cuts it
                // off at 1.
                const float inside = rule == Qt::WindingFill ? std::min(std::fabs(sum), 1.0F) : std::fabs(sum - 2 * std::round(sum / 2));
                line[x] = uchar(inside * 255 + 0.5F);
            }
        }
        return mask;
    }

private:
    /// Of an edge within a row, as high as a part of it.
    static void addPiece(float *row, double x0, double x1, float height)
    {
        const double left = std::min(x0, x1), right = std::max(x0, x1);
        const int first = int(left), last = int(right);
        if (first == last) {
            // A full-height edge at 3.25 adds 0.75 to pixel 3 and 0.25 to pixel 4: the sum is 0.75
            // there and 1 from then on.
            const float beside = float((left + right) / 2 - first);
            row[first] += height * (1 - beside);
            row[first + 1] += height * beside;
            return;
        }
        // Each pixel it crosses gets its share, and passes on what lies to the right of it.
        for (int x = first; x <= last; ++x) {
            const double from = std::max(left, double(x)), to = std::min(right, x + 1.0);
            const float share = height * float((to - from) / (right - left)), beside = float((from + to) / 2 - x);
            row[x] += share * (1 - beside);
            row[x + 1] += share * beside;
        }
    }

    // These have to stay before m_changes, whose size is computed from them in the constructor.
    const int m_width, m_height;
    std::vector<float> m_changes; ///< two more in each row, for edges at its end
};

}

int64_t workIfCrowded(const QPainter *painter, const QPainterPath &path)
{
    constexpr int Few = 200, Many = 100000; // so many are crowded in any row, however few rows there are
    constexpr double FewVisits = 5e6, PixelsOfStep = 20;
    const QPaintEngine *engine = painter->paintEngine();
    if (path.elementCount() < Few || !engine || engine->type() != QPaintEngine::Raster || !painter->testRenderHint(QPainter::Antialiasing))
        return 0;
    const QPaintDevice *device = painter->device();
    const zpt::SmoothEdges edges(path, painter->combinedTransform(), QSizeF(device->width(), device->height()));
    // The 1 keeps the result of short crowded paths from being 0, which means not crowded.
    return edges.visits() > FewVisits || path.elementCount() > Many ? 1 + int64_t(edges.length() / PixelsOfStep) : 0;
}

void fillCrowded(QPainter *painter, const QPainterPath &path, const QBrush &brush)
{
    LookImage picture(painter, path.controlPointRect());
    picture.paint([&](QPainter *p) {
        constexpr double Finer = 4; // than the straight pieces that polygons have for curves
        const QTransform combined = p->combinedTransform();
        const QSize size = picture.image().size();
        // Fills the whole picture and a pixel around it, so that the brush has no soft edge of its
        // own. The painter's transform stays on, as patterns and gradients depend on it.
        p->fillRect(combined.inverted().mapRect(QRectF(QPointF(-1, -1), size + QSize(2, 2))), brush);
        Coverage coverage(size);
        // Curves are flattened at four times the size, and the points divided again by 4.
        for (const QPolygonF &polygon : path.toSubpathPolygons(combined * QTransform::fromScale(Finer, Finer))) {
            for (int i = 0; i < polygon.size(); ++i)
                coverage.addEdge(polygon[i] / Finer, polygon[(i + 1) % polygon.size()] / Finer);
        }
        // The mask is already in the picture's pixels.
        p->resetTransform();
        p->setCompositionMode(QPainter::CompositionMode_DestinationIn);
        p->drawImage(0, 0, coverage.mask(path.fillRule()));
    });
    picture.draw(painter);
}

static QPainterPath strokeOf(const QPainter *painter, const QPainterPath &path, const QPen &pen)
{
    constexpr double Unseen = 0.25; // device pixels
    QPainterPathStroker stroker(pen);
    // The threshold is in the path's units: at a scale of 2, a quarter of a pixel is 0.125.
    stroker.setCurveThreshold(Unseen / deviceScale(painter));
    QPainterPath area = stroker.createStroke(path);
    // The outline overlaps itself at bends; odd-even would leave holes there.
    area.setFillRule(Qt::WindingFill);
    return area;
}

void strokeCrowded(QPainter *painter, const QPainterPath &path, const QPen &pen)
{
    fillCrowded(painter, strokeOf(painter, path, pen), pen.brush());
}

double dashCount(const QPainterPath &path, const QPen &pen)
{
    if (pen.style() == Qt::SolidLine)
        return 0;
    const QVector<qreal> dashes = pen.dashPattern();
    double length = 0;
    for (int i = 1; i < path.elementCount(); ++i) {
        if (!path.elementAt(i).isMoveTo())
            length += QLineF(path.elementAt(i - 1), path.elementAt(i)).length();
    }
    // Dash patterns count in pen widths. A length of 6000 with width 2 and dashes of 3 and 1 gives
    // 750. The width must not be 0, which strokeIfCrowded() sees to by its minimum of a pixel.
    return length / pen.widthF() / std::accumulate(dashes.begin(), dashes.end(), 0.0);
}

bool strokeIfCrowded(QPainter *painter, const QPainterPath &path, const QPen &pen)
{
    constexpr double Narrow = 50, FewDashes = 1000; // device pixels
    const double scale = deviceScale(painter), width = std::max(1.0, pen.widthF() * scale); // thinner ones are as wide, too
    QPen seen = pen;
    seen.setWidthF(width / scale);
    if (width < Narrow && dashCount(path, seen) < FewDashes)
        return false;
    const QPainterPath area = strokeOf(painter, path, seen);
    const int64_t work = workIfCrowded(painter, area);
    if (work && Budget::take(work))
        fillCrowded(painter, area, pen.brush());
    // True even when the budget refuses: the line is left out then, as the slow painter would take
    // still longer.
    return work != 0;
}

}
