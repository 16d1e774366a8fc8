/*
 * Turns the colours of pens, brushes and pictures into greys or into black and white, or passes
 * them on unchanged, as the mode that an Ink holds says. Greys come from qGray() and keep their
 * opacity; the static helpers do this for colours, gradients, textures and pictures alike. In
 * black and white a picture takes the same way through grey before it becomes dots, and
 * needsEdge() tells the caller which areas need an outline.
 */
#include "core/paint/ink.h"

namespace zpt {

constexpr int AlmostPaper = 230; // of 255
constexpr int HalfClear = 128;

static QColor grey(const QColor &color)
{
    const int tone = qGray(color.rgb());
    return { tone, tone, tone, color.alpha() };
}

static QImage greyImage(const QImage &image)
{
    QImage result = image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < result.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(result.scanLine(y));
        for (int x = 0; x < result.width(); ++x)
            line[x] = qRgba(qGray(line[x]), qGray(line[x]), qGray(line[x]), qAlpha(line[x]));
    }
    return image.hasAlphaChannel() ? result : result.convertToFormat(QImage::Format_Grayscale8);
}

static QBrush greyBrush(const QBrush &brush)
{
    QBrush result = brush;
    if (const QGradient *gradient = brush.gradient()) {
        QGradient tones = *gradient;
        QGradientStops stops = tones.stops();
        for (QGradientStop &stop : stops)
            stop.second = grey(stop.second);
        tones.setStops(stops);
        result = QBrush(tones);
        // A brush made from a gradient starts without a transform, so that of the original is put
        // back.
        result.setTransform(brush.transform());
    } else if (brush.style() == Qt::TexturePattern) {
        result.setTextureImage(greyImage(brush.textureImage()));
    } else {
        result.setColor(grey(brush.color()));
    }
    return result;
}

static QColor typicalColor(const QBrush &brush)
{
    // A gradient is judged by its first stop alone. Qt gives a gradient without stops two of its
    // own, so first() finds one.
    return brush.gradient() ? brush.gradient()->stops().first().second : brush.color();
}

QPen Ink::pen(QPen pen) const
{
    if (m_colors != InkColors::All && pen.style() != Qt::NoPen)
        pen.setBrush(m_colors == InkColors::Greys ? greyBrush(pen.brush()) : QBrush(Qt::black));
    return pen;
}

QBrush Ink::brush(const QBrush &brush) const
{
    if (m_colors == InkColors::All || brush.style() == Qt::NoBrush)
        return brush;
    if (m_colors == InkColors::Greys)
        return greyBrush(brush);
    if (brush.style() == Qt::TexturePattern) {
        QBrush result = brush;
        result.setTextureImage(image(brush.textureImage()));
        return result;
    }
    // An opacity of 127 leaves the area out, 128 makes it solid white.
    return typicalColor(brush).alpha() < HalfClear ? QBrush(Qt::NoBrush) : QBrush(Qt::white);
}

bool Ink::needsEdge(const QBrush &brush) const
{
    if (m_colors != InkColors::BlackAndWhite || brush.style() == Qt::NoBrush)
        return false;
    const QColor color = typicalColor(brush);
    // A plain grey of 229 gets an edge and 230 none, while a gradient gets one whatever its tones.
    return color.alpha() >= HalfClear && (brush.gradient() || qGray(color.rgb()) < AlmostPaper);
}

QImage Ink::image(const QImage &image) const
{
    if (m_colors == InkColors::All)
        return image;
    const QImage tones = greyImage(image);
    if (m_colors == InkColors::Greys)
        return tones;
    // Dots of ink, and nothing where the picture is mostly clear.
    QImage dots = tones.convertToFormat(QImage::Format_Mono, Qt::DiffuseDither).convertToFormat(QImage::Format_ARGB32);
    // Only with an alpha channel are the tones ARGB32, which this loop reads; otherwise they have
    // one byte for each pixel.
    for (int y = 0; tones.hasAlphaChannel() && y < dots.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(dots.scanLine(y));
        const auto *from = reinterpret_cast<const QRgb *>(tones.constScanLine(y));
        for (int x = 0; x < dots.width(); ++x)
            line[x] = qAlpha(from[x]) < HalfClear ? 0 : line[x];
    }
    return dots;
}

QPixmap Ink::pixmap(const QPixmap &pixmap) const
{
    return m_colors == InkColors::All ? pixmap : QPixmap::fromImage(image(pixmap.toImage()));
}

}
