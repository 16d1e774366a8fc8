#include "core/paint/graphics_system.h"

#include <QPainter>
#include <QPixmap>

#include <cmath>

namespace zpt {

namespace {

constexpr qint64 MaxBitmapBytes = qint64(1) << 30;
constexpr float FineDots = 5; // pixels between dots that read as a line

}

NativeBitmap GraphicsSystem::createBitmap(
    const QSize &size, QImage::Format format, int dotsPerMeterX, int dotsPerMeterY, double ratio) const
{
    if (size.isEmpty() || qint64(size.width()) * size.height() * 4 > MaxBitmapBytes)
        return {};
    QImage image(size, format);
    if (image.isNull())
        return {};
    image.fill(0);
    image.setDotsPerMeterX(dotsPerMeterX);
    image.setDotsPerMeterY(dotsPerMeterY);
    image.setDevicePixelRatio(ratio);
    return NativeBitmap(image);
}

// A raster surface is never lost and Qt matches glyphs itself: both only exist for callers that ask.
void GraphicsSystem::registeDeviceNotify(IDeviceNotify *) { }
void GraphicsSystem::handleDeviceRemoved() { }
void GraphicsSystem::setGlyphMatchOption(int, bool) { }

GraphicsSystem *chooseSystem(int)
{
    static GraphicsSystem system;
    return &system;
}

GraphicsSystem *compatibleSystem(const PainterExt *)
{
    return chooseSystem(GraphicsRaster);
}

void clearDxCacheResource()
{
    VariantImage::clearCache();
}

void preinitializeSystem(int &, char **&, int) { }
void initializeSystem(const QStringList &) { }

void terminateSystem()
{
    VariantImage::clearCache();
}

void GraphicsContext::reset(const QSize &size)
{
    if (m_image.size() != size)
        m_image = QImage(size, QImage::Format_ARGB32_Premultiplied);
    else if (m_empty)
        return;
    m_image.fill(0);
    m_empty = true;
}

void GraphicsContext::drawGridLines(float spacing, const QRectF &rect, int steps, bool large)
{
    if (m_image.isNull() || !(spacing >= 1) || steps < 1 || rect.isEmpty())
        return;
    const int parts = large ? qMax(1, int(spacing / FineDots)) : 1;
    const double dot = double(spacing) / parts;
    const double line = double(spacing) * steps;
    const QRectF seen = rect & QRectF(m_image.rect());

    QVector<QPointF> dots;
    const auto row = [&](bool horizontal) {
        const double from = horizontal ? rect.top() : rect.left();
        const double to = horizontal ? seen.bottom() : seen.right();
        const double start = horizontal ? rect.left() : rect.top();
        const double end = horizontal ? seen.right() : seen.bottom();
        for (double across = from; across <= to; across += line)
            for (double along = start; along <= end; along += dot)
                dots.append(horizontal ? QPointF(along, across) : QPointF(across, along));
    };
    row(true);
    row(false);

    QPainter painter(&m_image);
    painter.setPen(QPen(QColor(128, 128, 128), 1));
    for (QPointF &p : dots)
        p = QPointF(std::floor(p.x()), std::floor(p.y()));
    painter.drawPoints(dots.constData(), dots.size());
    m_empty = false;
}

void GraphicsContext::drawGuideLines(const QPoint &from, const QPoint &to, bool horizontal, const QColor &color)
{
    if (m_image.isNull())
        return;
    QPainter painter(&m_image);
    QPen pen(color, 1);
    pen.setDashPattern({ 4, 2 });
    painter.setPen(pen);
    // A guide is straight whatever its ends say.
    painter.drawLine(from, horizontal ? QPoint(to.x(), from.y()) : QPoint(from.x(), to.y()));
    m_empty = false;
}

}
