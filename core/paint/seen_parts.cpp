/*
 * Finds where a thin or ragged area would leave a trace on a screen, by painting it twice in
 * screen pixels: filled with smooth edges, and as a bare outline. Outline pixels with too little
 * ink around them count as unseen and are cut out of the area's box. Plain forms, and areas that
 * are too much to paint, skip the comparison and count as seen whole.
 */
#include "core/paint/seen_parts.h"

#include "core/paint/painter_ext.h"

#include <QBitmap>
#include <QPainter>
#include <QRegion>

#include <algorithm>
#include <cmath>
#include <functional>

namespace zpt {

/// One outline with few corners, within which there is room.
static bool isPlainForm(const QPainterPath &area, double pixel)
{
    constexpr int Few = 40;
    const int count = area.elementCount();
    double twice = 0, length = 0;
    for (int i = 0; i < count; ++i) {
        const QPainterPath::Element &from = area.elementAt(i), &to = area.elementAt((i + 1) % count);
        if (count > Few || (i && from.isMoveTo()))
            return false;
        twice += from.x * to.y - to.x * from.y;
        length += std::hypot(to.x - from.x, to.y - from.y);
    }
    // twice is double the area. At pixel 1 a square of 10 passes with 200 > 40, while a strip of
    // 100 by 1 fails with 200 < 202.
    return std::abs(twice) > length * pixel;
}

std::optional<QPainterPath> seenPartOf(const QPainterPath &area, const QRectF &page, double dpi)
{
    constexpr double MostPixels = 2000;
    constexpr int LeastSeen = 10, Tips = 8; // of 255, and pixels at which corners end in nothing
    const QRectF box = area.controlPointRect().adjusted(-1, -1, 1, 1) & page;
    if (box.isEmpty() || isPlainForm(area, dpi / ScreenDpi))
        return std::nullopt;
    const double scale = std::min(ScreenDpi / dpi, MostPixels / std::max(box.width(), box.height()));
    // At 192 dpi a box of 400 by 300 is painted at half size, as 204 by 154. The spare edge keeps
    // the looks at neighbouring pixels inside the picture.
    const QSize size = (box.size() * scale).toSize() + QSize(4, 4);
    const auto picture = [&](const std::function<void(QPainter *)> &paint) {
        QImage image(size, QImage::Format_Grayscale8);
        image.fill(0);
        QPainter painter(&image);
        painter.translate(2, 2);
        painter.scale(scale, scale);
        painter.translate(-box.topLeft());
        paint(&painter);
        return image;
    };
    bool isTooMuch = false;
    const QImage inside = picture([&](QPainter *painter) {
        painter->setRenderHint(QPainter::Antialiasing);
        const EdgesInTime edges(painter, area);
        isTooMuch = edges.isTooMuch();
        if (!isTooMuch)
            painter->fillPath(area, Qt::white);
    });
    if (isTooMuch)
        return std::nullopt;
    const QImage outline = picture([&](QPainter *painter) { painter->strokePath(area, QPen(Qt::white, 0)); });

    const auto isSeenAround = [&](int x, int y) {
        for (int row = y - 1; row <= y + 1; ++row) {
            const uchar *line = inside.constScanLine(row) + x;
            if (std::max({ line[-1], line[0], line[1] }) >= LeastSeen)
                return true;
        }
        return false;
    };
    int touched = 0, unseen = 0;
    constexpr int Black = 0, White = 1;
    QImage shown(size, QImage::Format_Mono);
    shown.fill(Black);
    for (int y = 1; y < size.height() - 1; ++y) {
        const uchar *line = outline.constScanLine(y);
        for (int x = 1; x < size.width() - 1; ++x) {
            if (!line[x] || (++touched, isSeenAround(x, y)))
                continue;
            ++unseen;
            for (int i = 0; i < 9; ++i)
                shown.setPixel(x - 1 + i % 3, y - 1 + i / 3, White);
        }
    }
    // 8 unseen pixels of 300 are mere tips and change nothing, but 5 of 5 mean that the whole area
    // is unseen.
    if (!unseen || (unseen <= Tips && unseen < touched))
        return std::nullopt;
    if (unseen == touched)
        return QPainterPath();
    QPainterPath pixels;
    // The region is made of the black pixels, so everything but the white squares around unseen
    // outline remains.
    pixels.addRegion(QRegion(QBitmap::fromImage(shown)));
    return (QTransform::fromTranslate(-2, -2) * QTransform::fromScale(1 / scale, 1 / scale) * QTransform::fromTranslate(box.left(), box.top())).map(pixels);
}

}
