#include "core/drawing/relief_painter.h"

#include "core/base/units.h"
#include "core/drawing/camera.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/image_effects.h"

#include <QPainter>

#include <cmath>

namespace drawing {

namespace {

constexpr double Half = 0.70710678;
/// Sides are painted as copies of the outline, at most this many.
constexpr double MostSteps = 120;

/// Where the light comes from on the screen, in the order of LightRigDirection.
constexpr struct {
    double x, y;
} kLights[] = { { 0, 1 }, { -Half, Half }, { Half, Half }, { -1, 0 }, { 1, 0 }, { 0, -1 }, { -Half, -Half }, { Half, -Half } };

QPointF lightOf(const Scene3D &scene)
{
    const auto &light = kLights[qBound(0, int(scene.lightDirection()), 7)];
    // The rig may be turned; most themes turn it by 20 to 60 degrees so that corners show.
    const double turn = scene.lightRotation().revolution / 60000.0 * 3.14159265358979323846 / 180;
    const double x = light.x * std::cos(turn) - light.y * std::sin(turn);
    const double y = light.x * std::sin(turn) + light.y * std::cos(turn);
    return { x, y };
}

QImage bevelImage(const QPainterPath &area, const QRectF &place, const QSize &size, double width, double strength,
    const QPointF &light)
{
    QImage shape(size, QImage::Format_ARGB32_Premultiplied);
    shape.fill(0);
    QPainter p(&shape);
    p.setRenderHint(QPainter::Antialiasing);
    p.scale(size.width() / place.width(), size.height() / place.height());
    p.translate(-place.topLeft());
    p.fillPath(area, Qt::black);
    p.end();
    const QImage inside = std::move(shape).convertToFormat(QImage::Format_Alpha8);
    // The blurred shape is a hill whose slope fades inwards, as that of a round edge does.
    const double pixels = width * size.width() / place.width();
    QImage hill = inside;
    blur(hill, pixels);

    QImage result(size, QImage::Format_ARGB32_Premultiplied);
    result.fill(0);
    const double steepest = 255 / qMax(1.0, pixels);
    // Heights have 256 steps only: on gentle slopes neighbours are too alike to tell the slope.
    const int reach = qMax(1, int(pixels / 4));
    const int right = size.width() - 1, bottom = size.height() - 1;
    for (int y = 0; y <= bottom; ++y) {
        const uchar *above = hill.constScanLine(qMax(0, y - reach)), *here = hill.constScanLine(y);
        const uchar *below = hill.constScanLine(qMin(bottom, y + reach));
        const uchar *limit = inside.constScanLine(y);
        auto *out = reinterpret_cast<QRgb *>(result.scanLine(y));
        for (int x = 0; x <= right; ++x) {
            if (!limit[x])
                continue;
            const double dx = (here[qMin(right, x + reach)] - here[qMax(0, x - reach)]) / (2.0 * reach);
            const double dy = (below[x] - above[x]) / (2.0 * reach);
            // The hill rises away from its edge: an edge that faces the light is bright.
            const double lit = qBound(-1.0, -(dx * light.x() + dy * light.y()) / steepest, 1.0) * strength;
            const int alpha = int(std::fabs(lit) * limit[x]);
            out[x] = lit > 0 ? qRgba(alpha, alpha, alpha, alpha) : qRgba(0, 0, 0, alpha);
        }
    }
    return result;
}

}

void paintBevel(QPainter *painter, const PathItemList &items, const Shape3D &shape, const Scene3D &scene)
{
    if (shape.isNull() || !shape.hasTopBevel())
        return;
    const Bevel bevel = shape.topBevel();
    const double width = bevel.width / EmuPerTwip, height = bevel.height / EmuPerTwip;
    if (width <= 0 || height <= 0)
        return;
    QPainterPath area;
    area.setFillRule(Qt::WindingFill);
    for (const PainterPathItem &item : items) {
        if (item.fill && item.extrusionOk)
            area.addPath(item.path);
    }
    const QRectF place = area.boundingRect().adjusted(-30, -30, 30, 30);
    const double scale = std::exp2(std::ceil(std::log2(qMax(1e-4, deviceScale(painter)) * 2) / 2));
    constexpr double Most = 2048;
    const QSize size(int(qBound(2.0, place.width() * scale, Most)), int(qBound(2.0, place.height() * scale, Most)));
    if (area.isEmpty() || width * size.width() / place.width() < 1)
        return; // too small to be seen

    const double strength = qBound(0.1, 0.6 * height / width, 0.6);
    const QPointF light = lightOf(scene);
    CacheKey key('b');
    key << area << size.width() << size.height() << width << strength << light.x() << light.y();
    QImage image = VisualImageCacheManager::find(key.bytes());
    if (image.isNull()) {
        image = bevelImage(area, place, size, width, strength, light);
        VisualImageCacheManager::insert(key.bytes(), image);
    }
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(place, image);
}

QPointF depthOffset(const Shape3D &shape, const Scene3D &scene)
{
    if (shape.isNull() || scene.isNull() || shape.extrusionHeight() <= 0)
        return {};
    return depthDirection(scene) * (shape.extrusionHeight() / EmuPerTwip);
}

void paintDepth(QPainter *painter, const PathItemList &items, const QRectF &box, const FillFetcher &fill,
    const Shape3D &shape, const Scene3D &scene)
{
    const QPointF back = depthOffset(shape, scene);
    const double pixels = std::hypot(back.x(), back.y()) * deviceScale(painter);
    if (!(pixels > 0.5))
        return;
    const QColor own = fill.resolve(shape.extrusionColor());
    const QColor side = own.isValid() ? own : shaded(fill.fillColor(), PathFillDarken);
    if (!side.isValid())
        return;
    const QTransform camera = cameraTransform(scene, box), now = painter->transform();
    const int steps = int(std::ceil(qMin(pixels, MostSteps)));
    for (int i = steps; i > 0; --i) {
        const QPointF offset = back * i / steps;
        painter->setTransform(camera * QTransform::fromTranslate(offset.x(), offset.y()) * now);
        for (const PainterPathItem &item : items) {
            if (item.fill && item.extrusionOk)
                painter->fillPath(item.path, side);
        }
    }
    painter->setTransform(now);
}

}
