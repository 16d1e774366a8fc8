#include "core/paint/svg_outline.h"

#include "core/paint/path_engine.h"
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
    PathDevice device(viewBox.size().toSize(), [&outline](const QPainterPath &path) { outline = outline.isEmpty() ? path : outline.united(path); });
    QPainter painter(&device);
    renderer.render(&painter, viewBox);
    painter.end();
    return outline;
}

int mostPixelsOfSvg(QSvgRenderer &renderer)
{
    constexpr int Side = 1000, Least = 64, Few = 50;
    constexpr double Work = 1e9;
    std::vector<double> crossings; // of each path: how often it could cross the whole drawing
    PathDevice device({ Side, Side }, [&crossings](const QPainterPath &path) {
        double length = 0;
        for (int i = 1; i < path.elementCount(); ++i)
            length += std::min<double>(Side, (QPointF(path.elementAt(i)) - QPointF(path.elementAt(i - 1))).manhattanLength());
        if (length > Few * Side)
            crossings.push_back(length / Side);
    });
    QPainter painter(&device);
    renderer.render(&painter, QRectF(0, 0, Side, Side));
    painter.end();
    // In each row, a path looks for the place of each crossing among those that it has there.
    const auto work = [&crossings](double pixels) {
        return std::accumulate(crossings.begin(), crossings.end(), 0.0, [=](double sum, double each) { return sum + each * pixels * std::min(each, pixels); });
    };
    int most = std::numeric_limits<int>::max();
    while (!crossings.empty() && most > Least && work(most) > Work)
        most /= 2;
    return most;
}

}
