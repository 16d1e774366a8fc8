#include "core/paint/svg_drawing.h"

#include "core/paint/path_engine.h"
#include "core/paint/svg_content.h"
#include "core/paint/vector_file.h"

#include <QXmlStreamReader>

#include <functional>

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

bool isRound(const QPainterPath &path)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        if (path.elementAt(i).isCurveTo())
            return true;
    }
    return false;
}

/// Clips have hard edges, areas that are filled with a picture don't.
void paintWithin(QPainter *painter, const QPainterPath &clip, const std::function<void(QPainter *)> &paint)
{
    const QTransform toPixels = painter->combinedTransform();
    const QPaintDevice *device = painter->device();
    const QRect whole(0, 0, int(device->width() * device->devicePixelRatioF()), int(device->height() * device->devicePixelRatioF()));
    const QPainterPath shown = toPixels.map(clip);
    const QRect area = shown.boundingRect().toAlignedRect() & whole;
    if (area.isEmpty())
        return;
    QImage layer(area.size(), QImage::Format_ARGB32_Premultiplied);
    layer.fill(0);
    QPainter onLayer(&layer);
    onLayer.setRenderHints(painter->renderHints());
    onLayer.setWorldTransform(toPixels * QTransform::fromTranslate(-area.x(), -area.y()));
    paint(&onLayer);
    onLayer.end();
    QBrush picture(layer);
    picture.setTransform(QTransform::fromTranslate(area.x(), area.y()));
    painter->resetTransform();
    painter->setWorldTransform(painter->combinedTransform().inverted()); // on scaled screens a unit is several pixels
    painter->setRenderHint(QPainter::Antialiasing);
    painter->fillPath(shown, picture);
}

QPainterPath outlineOf(const QByteArray &markup, const QRectF &viewBox)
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

/// Qt takes a millimetre for a 90th of 25.4 pixels, a point for a pixel and a pica for a tenth of one.
static double pixelsOf(const QString &length)
{
    static constexpr struct {
        const char *unit;
        double pixels;
    } units[] = { { "px", 1 }, { "mm", 96 / 25.4 }, { "cm", 96 / 2.54 }, { "in", 96 }, { "pt", 96 / 72.0 }, { "pc", 16 }, { "", 1 } };
    const QString text = length.trimmed();
    for (const auto &known : units) {
        bool isNumber = false;
        const double value = text.left(text.size() - int(qstrlen(known.unit))).toDouble(&isNumber);
        if (isNumber && text.endsWith(QLatin1String(known.unit)))
            return value * known.pixels;
    }
    return 0; // per cent of what is unknown
}

QSize SvgDrawing::defaultSize() const
{
    return m_size.isEmpty() ? m_whole.defaultSize() : m_size;
}

SvgDrawing::SvgDrawing(const QByteArray &file)
{
    QXmlStreamReader root(file);
    if (root.readNextStartElement()) {
        const QXmlStreamAttributes sides = root.attributes();
        m_size = QSizeF(pixelsOf(sides.value("width").toString()), pixelsOf(sides.value("height").toString())).toSize();
    }
    const QByteArray svg = withMarkers(file);
    m_whole.load(selfContainedSvg(svg));
    if (!m_whole.isValid() || !svg.contains("clip-path"))
        return;
    const QRectF viewBox = m_whole.viewBoxF();
    const std::vector<ClippedSvg> pieces = clippedPieces(svg);
    if (std::all_of(pieces.begin(), pieces.end(), [](const ClippedSvg &piece) { return piece.clips.isEmpty(); }))
        return;
    QHash<QByteArray, QPainterPath> known;
    for (const ClippedSvg &piece : pieces) {
        Piece made { std::make_unique<QSvgRenderer>(piece.markup), {} };
        made.renderer->setViewBox(viewBox);
        for (const QByteArray &clip : piece.clips) {
            if (!known.contains(clip))
                known.insert(clip, outlineOf(clip, viewBox));
            made.clips.push_back(known.value(clip));
        }
        m_pieces.push_back(std::move(made));
    }
}

void SvgDrawing::render(QPainter *painter, const QRectF &place)
{
    if (m_pieces.empty())
        return m_whole.render(painter, place);
    const QRectF viewBox = m_whole.viewBoxF();
    const QTransform toPlace = QTransform::fromTranslate(-viewBox.x(), -viewBox.y())
        * QTransform::fromScale(place.width() / viewBox.width(), place.height() / viewBox.height())
        * QTransform::fromTranslate(place.x(), place.y());
    for (const Piece &piece : m_pieces) {
        painter->save();
        const bool hasPixels = painter->paintEngine() && painter->paintEngine()->type() == QPaintEngine::Raster;
        QPainterPath soft;
        for (const QPainterPath &clip : piece.clips) {
            if (hasPixels && soft.isEmpty() && isRound(clip))
                soft = toPlace.map(clip);
            else
                painter->setClipPath(toPlace.map(clip), Qt::IntersectClip);
        }
        if (soft.isEmpty())
            piece.renderer->render(painter, place);
        else
            paintWithin(painter, soft, [&](QPainter *p) { piece.renderer->render(p, place); });
        painter->restore();
    }
}

}
