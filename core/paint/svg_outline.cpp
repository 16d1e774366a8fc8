#include "core/paint/svg_outline.h"

#include "core/paint/path_engine.h"
#include "core/paint/smooth_edges.h"
#include "core/paint/vector_file.h"

#include <QSvgRenderer>

#include <algorithm>
#include <functional>
#include <limits>
#include <numeric>
#include <vector>

namespace zpt {

namespace {

/// Hands on each path that is painted on it.
class PathDevice : public VectorDevice {
public:
    PathDevice(const QSize &size, std::function<void(const QPainterPath &placed)> take)
        : VectorDevice(size)
        , m_engine(std::move(take))
    {
    }
    QPaintEngine *paintEngine() const override { return &m_engine; }

private:
    class Engine : public PathEngine {
    public:
        explicit Engine(std::function<void(const QPainterPath &placed)> take)
            : PathEngine(AllFeatures)
            , m_take(std::move(take))
        {
        }
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState &) override { }
        void drawPath(const QPainterPath &path) override { m_take(state->transform().map(path)); }
        void drawImage(const QRectF &, const QImage &, const QRectF &, Qt::ImageConversionFlags) override { }

    private:
        const std::function<void(const QPainterPath &placed)> m_take;
    };
    mutable Engine m_engine;
};

}

QPainterPath svgOutline(const QByteArray &markup, const QRectF &viewBox)
{
    QSvgRenderer renderer(markup);
    renderer.setViewBox(viewBox);
    QPainterPath outline;
    PathDevice device(viewBox.size().toSize(), [&outline](const QPainterPath &path) {
        if (outline.isEmpty() || areFewLines(outline, path)) {
            outline = outline.isEmpty() ? path : outline.united(path);
        } else {
            outline.addPath(path);
            outline.setFillRule(Qt::WindingFill);
        }
    });
    QPainter painter(&device);
    renderer.render(&painter, viewBox);
    painter.end();
    return outline;
}

int mostPixelsOfSvg(QSvgRenderer &renderer)
{
    constexpr int Side = 1000, Least = 64;
    constexpr double Noticed = 1e4, Most = 2e8; // two seconds
    std::vector<SmoothEdges> all;
    PathDevice device({ Side, Side }, [&all](const QPainterPath &path) {
        const SmoothEdges edges(path, {}, { Side, Side });
        if (edges.visits() > Noticed)
            all.push_back(edges);
    });
    QPainter painter(&device);
    renderer.render(&painter, QRectF(0, 0, Side, Side));
    painter.end();
    const auto visits = [&all](double scale) {
        return std::accumulate(all.begin(), all.end(), 0.0, [scale](double sum, const SmoothEdges &each) { return sum + each.visits(scale); });
    };
    int most = std::numeric_limits<int>::max();
    while (!all.empty() && most > Least && visits(double(most) / Side) > Most)
        most /= 2;
    return most;
}

}
