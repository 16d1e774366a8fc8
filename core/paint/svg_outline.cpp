#include "core/paint/svg_outline.h"

#include "core/paint/path_engine.h"
#include "core/paint/vector_file.h"

#include <QSvgRenderer>

namespace zpt {

namespace {

/// Adds up what is painted on it.
class OutlineDevice : public VectorDevice {
public:
    explicit OutlineDevice(const QSize &size)
        : VectorDevice(size)
    {
    }
    QPaintEngine *paintEngine() const override { return &m_engine; }
    QPainterPath outline() const { return m_engine.outline; }

private:
    class Engine : public PathEngine {
    public:
        Engine()
            : PathEngine(AllFeatures)
        {
        }
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState &) override { }
        void drawPath(const QPainterPath &path) override
        {
            const QPainterPath placed = state->transform().map(path);
            outline = outline.isEmpty() ? placed : outline.united(placed);
        }
        void drawImage(const QRectF &, const QImage &, const QRectF &, Qt::ImageConversionFlags) override { }
        QPainterPath outline;
    };
    mutable Engine m_engine;
};

}

QPainterPath svgOutline(const QByteArray &markup, const QRectF &viewBox)
{
    QSvgRenderer renderer(markup);
    renderer.setViewBox(viewBox);
    OutlineDevice device(viewBox.size().toSize());
    QPainter painter(&device);
    renderer.render(&painter, viewBox);
    painter.end();
    return device.outline();
}

}
