#pragma once
// Painting in page units: 1440 to the inch on every device.
#include "core/paint/rect_helpers.h"

#include <QImage>
#include <QPainter>

#include <memory>

namespace drawing {
class Effects;
}

namespace zpt {

/// While it lives, the edges of this path are painted as smooth as they can be in time: smooth ones of a scribble that
/// crosses the picture hundreds of times take seconds, and nobody sees them.
class EdgesInTime {
public:
    EdgesInTime(QPainter *painter, const QPainterPath &path);
    /// No Budget has room for it, however it is painted.
    bool isTooMuch() const { return m_isTooMuch; }
    ~EdgesInTime();
    EdgesInTime(const EdgesInTime &) = delete;
    EdgesInTime &operator=(const EdgesInTime &) = delete;

private:
    QPainter *m_painter; ///< null where nothing has changed
    bool m_isTooMuch = false;
};

/// The joins of a broad line cover each other: thousands in one place take minutes. False: no Budget has room for that.
bool isStrokedInTime(const QPainter *painter, const QPainterPath &path, const QPen &pen);

/// A painter that knows page units. It wraps a QPainter, its own or a given one.
///
/// The dots per inch live in the painter's window and viewport, zoom and offset in its world transform. So m11 of
/// transform() is the zoom, and combinedTransform() leads to device pixels. Nobody folds one into the other.
class PainterExt {
public:
    PainterExt();
    explicit PainterExt(QPaintDevice *device);
    /// The given painter is active already and stays its owner's.
    explicit PainterExt(QPainter *painter);
    virtual ~PainterExt();
    PainterExt(const PainterExt &) = delete;
    PainterExt &operator=(const PainterExt &) = delete;

    QPainter *painter() const { return m_painter; }
    operator QPainter *() const { return m_painter; }
    QPainter *operator->() const { return m_painter; }
    QPainter &operator*() const { return *m_painter; }

    bool begin(QPaintDevice *device) { return m_painter->begin(device); }
    bool end() { return m_painter->end(); }
    bool isActive() const { return m_painter->isActive(); }
    QPaintDevice *device() const { return m_painter->device(); }

    /// One unit becomes factor points (unit 1); everybody calls it with (1, 0.05), which gives twips.
    /// The world transform stays as it is.
    void setupPageCoordinate(int unit = 1, double factor = 0.05);
    /// Scale of the world transform, without the device's dots per inch.
    QSizeF worldScale() const;

    void save() { m_painter->save(); }
    void restore() { m_painter->restore(); }
    QTransform transform() const { return m_painter->transform(); }
    QTransform combinedTransform() const { return m_painter->combinedTransform(); }
    void setTransform(const QTransform &t, bool combine = false) { m_painter->setTransform(t, combine); }
    /// Clears the page units too: afterwards a unit is a device pixel.
    void resetTransform() { m_painter->resetTransform(); }
    void translate(double dx, double dy) { m_painter->translate(dx, dy); }
    void translate(const QPointF &p) { m_painter->translate(p); }
    void scale(double sx, double sy) { m_painter->scale(sx, sy); }
    void rotate(double degrees) { m_painter->rotate(degrees); }

    void setPen(const QPen &pen) { m_painter->setPen(pen); }
    void setPen(const QColor &color) { m_painter->setPen(color); }
    void setPen(Qt::PenStyle style) { m_painter->setPen(style); }
    void setBrush(const QBrush &brush) { m_painter->setBrush(brush); }
    void setFont(const QFont &font) { m_painter->setFont(font); }
    void setOpacity(double opacity) { m_painter->setOpacity(opacity); }
    void setRenderHint(QPainter::RenderHint hint, bool on = true) { m_painter->setRenderHint(hint, on); }
    void setRenderHints(QPainter::RenderHints hints, bool on = true) { m_painter->setRenderHints(hints, on); }
    void setClipRect(const QRectF &r, Qt::ClipOperation op = Qt::ReplaceClip) { m_painter->setClipRect(r, op); }
    void setClipPath(const QPainterPath &p, Qt::ClipOperation op = Qt::ReplaceClip) { m_painter->setClipPath(p, op); }

    /// Covers the whole device, whatever the transform.
    void fill(const QColor &color);
    void fillPath(const QPainterPath &path, const QBrush &brush) { m_painter->fillPath(path, brush); }
    /// Pens of width 0 or of about one device pixel stay crisp; aligned moves the path onto pixel centres.
    void strokePath(const QPainterPath &path, const QPen &pen, bool pixelAligned = false);
    /// An empty source means the whole image. Effects go through the function set with setPictureEffects.
    void drawImage(const QRectF &target, const QImage &image, const QRectF &source = {},
        Qt::ImageConversionFlags flags = Qt::AutoColor, const drawing::Effects *effects = nullptr);

private:
    std::unique_ptr<QPainter> m_own;
    QPainter *m_painter;
};

/// Recolours and softens pictures. Effects are known higher up, which registers the function at start.
using PictureEffects = QImage (*)(const QImage &image, const drawing::Effects &effects);
void setPictureEffects(PictureEffects function);
QImage applyPictureEffects(const QImage &image, const drawing::Effects *effects);

/// A painter on an image of its own. For previews and for measuring.
class ImagePainter : public PainterExt {
public:
    ImagePainter(int width, int height, double pixelRatio = 1,
        QImage::Format format = QImage::Format_ARGB32_Premultiplied, uint fill = 0, int dpiX = 96, int dpiY = 96);
    ~ImagePainter() override;

    /// The picture so far. Painting may go on.
    const QImage &image() const { return m_image; }
    bool isNull() const { return m_image.isNull(); }

private:
    QImage m_image;
};

/// Saves the painter now and restores it once, at the end of the scope or before.
class GraphicsStorer {
public:
    explicit GraphicsStorer(QPainter *painter)
        : m_painter(painter)
    {
        m_painter->save();
    }
    ~GraphicsStorer() { restore(); }
    GraphicsStorer(const GraphicsStorer &) = delete;
    GraphicsStorer &operator=(const GraphicsStorer &) = delete;

    void restore()
    {
        if (m_painter)
            m_painter->restore();
        m_painter = nullptr;
    }

private:
    QPainter *m_painter;
};
using KGraphicsStorer = GraphicsStorer;

class PainterFactory {
public:
    /// One device pixel wide at every zoom.
    static QPen hairLinePen(const QColor &color = Qt::black);
};

/// Moves the points of a path to whole device pixels, where combined leads there; answers in the path's own units.
QPainterPath alignToPixel(const QPainterPath &path, const QTransform &combined);
/// A smooth curve through n points, as 3(n - 1) + 1 points of Bézier pieces.
QVector<QPointF> convert2Beziers(const QVector<QPointF> &points);

}

namespace drawing {

/// From the 96 dots per inch that sizes are designed for to those of the screen.
double dpiScaled(double pixels);
/// Length of a device distance in the units that transform leads from.
double transDevice2LogicDistance(double pixels, const QTransform &transform);
bool IsPdfEngine(const QPainter *painter);
inline bool IsPdfEngine(const zpt::PainterExt *painter)
{
    return IsPdfEngine(painter->painter());
}

}
