#include "core/drawing/relief_painter.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/camera.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/look_image.h"
#include "core/paint/clear_image.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"

#include <QLineF>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <vector>

namespace drawing {

namespace {

constexpr double Half = 0.70710678;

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

/// Their edges reflect no lamps.
bool isMatte(PresetMaterialType material)
{
    return material == MaterialMatte || material == MaterialLegacyMatte || material == MaterialFlat;
}

QImage bevelImage(const QPainterPath &area, const QRectF &place, const QSize &size, double width, double strength,
    const QPointF &light, double shine, bool isClipped)
{
    QImage shape(size, QImage::Format_ARGB32_Premultiplied);
    shape.fill(0);
    QPainter p(&shape);
    p.setRenderHint(QPainter::Antialiasing);
    p.scale(size.width() / place.width(), size.height() / place.height());
    p.translate(-place.topLeft());
    if (const zpt::EdgesInTime edges(&p, area); !edges.isTooMuch())
        p.fillPath(area, Qt::black);
    p.end();
    const QImage inside = alphaOf(shape);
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
            const int most = isClipped ? 255 : limit[x];
            if (!most)
                continue;
            const double dx = (here[qMin(right, x + reach)] - here[qMax(0, x - reach)]) / (2.0 * reach);
            const double dy = (below[x] - above[x]) / (2.0 * reach);
            // The hill rises away from its edge: an edge that faces the light is bright.
            // Weaker lights from other sides reach what the main light doesn't.
            constexpr double Dark = 0.5;
            const double lit = qBound(-1.0, -(dx * light.x() + dy * light.y()) / steepest, 1.0) * strength;
            const int alpha = int(std::min(1.0, std::fabs(lit) * (lit > 0 ? shine : Dark)) * most);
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
    // In steps, so that a small change of zoom finds the old picture.
    constexpr double MostPixels = 4e6, PixelsOfBevel = 8;
    // Documents cut it sharply themselves, so it needs no more pixels than its soft slope.
    const bool isClipped = zpt::isPdfPage(painter);
    const double finest = isClipped ? std::min(pictureScale(painter), PixelsOfBevel / width) : pictureScale(painter);
    const double scale = std::min(std::exp2(std::ceil(std::log2(qMax(1e-4, finest)) * 2) / 2),
        std::sqrt(MostPixels / std::max(1.0, place.width() * place.height())));
    constexpr double Longest = 16384;
    const QSize size = zpt::sizeWithin(place.size() * scale, Longest).expandedTo({ 2, 2 });
    const zpt::EdgesInTime edges(painter, area);
    if (area.isEmpty() || width * size.width() / place.width() < 1 || edges.isTooMuch())
        return; // too small to be seen, or too much

    const double strength = qBound(0.1, 0.6 * height / width, 0.6);
    const QPointF light = lightOf(scene);
    const double shine = isMatte(shape.presetMaterialType()) ? 0.25 : 2;
    CacheKey key('b');
    key << area << size.width() << size.height() << width << strength << light.x() << light.y() << shine << isClipped;
    QImage image = VisualImageCacheManager::find(key.bytes());
    if (image.isNull()) {
        image = bevelImage(area, place, size, width, strength, light, shine, isClipped);
        if (Budget::take(0)) // else it may lack something
            VisualImageCacheManager::insert(key.bytes(), image);
    }
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    const zpt::GraphicsStorer state(painter);
    // The usual material shines a little where it faces the viewer.
    constexpr int Shine = 12;
    if (shape.presetMaterialType() == MaterialWarmMatte && scene.lightType() == LightThreePoint)
        painter->fillPath(area, QColor(255, 255, 255, Shine));
    if (isClipped)
        painter->setClipPath(area, Qt::IntersectClip);
    painter->drawImage(place, image);
}

/// Raised edges make the body thicker.
static double depthOf(const Shape3D &shape)
{
    const double edges = (shape.hasTopBevel() ? shape.topBevel().height : 0) + (shape.hasBottomBevel() ? shape.bottomBevel().height : 0);
    return shape.isNull() ? 0 : std::max((shape.extrusionHeight() + edges) / EmuPerTwip, 0.0);
}

QTransform backTransform(const Shape3D &shape, const Scene3D &scene, const QRectF &box)
{
    return depthTransform(scene, box, depthOf(shape));
}

namespace {

struct Side {
    QPolygonF area;
    double nearness; ///< to the viewer
    double light; ///< from -1, in shade, to 1
};

/// The flat pieces between an outline and the back, as far as the viewer sees them.
void addSides(std::vector<Side> &sides, const QPainterPath &shape, QPolygonF front, const QTransform &back, const QPointF &light)
{
    if (!front.isClosed())
        front.append(front.first());
    if (front.size() < 4)
        return; // a line has no sides
    const QPolygonF behind = back.map(front);
    const auto lengthOf = [&](int i) { return QLineF(front[i - 1], front[i]).length(); };
    int longest = 1;
    for (int i = 2; i < front.size(); ++i)
        longest = lengthOf(i) > lengthOf(longest) ? i : longest;
    // The shape lies on the same side of all edges: the longest tells it best.
    const QLineF beside = QLineF(front[longest - 1], front[longest]).normalVector().unitVector();
    const QPointF inside = (front[longest - 1] + front[longest]) / 2 + (beside.p2() - beside.p1()) * 0.3;
    const double outwards = shape.contains(inside) ? -1 : 1;
    for (int i = 1; i < front.size(); ++i) {
        const QPointF edge = front[i] - front[i - 1], middle = (front[i] + front[i - 1]) / 2;
        const double length = std::hypot(edge.x(), edge.y());
        if (length < 1e-3)
            continue;
        const QPointF along = edge / length, left(along.y(), -along.x());
        const QPointF normal = left * outwards, way = (behind[i] + behind[i - 1]) / 2 - middle;
        if (QPointF::dotProduct(normal, way) <= 0)
            continue;
        // A little longer than it is, so that no seams shine through.
        const QPointF more = along * 0.5;
        sides.push_back({ QPolygonF(QVector<QPointF> { front[i - 1] - more, front[i] + more, behind[i] + more, behind[i - 1] - more }),
            QPointF::dotProduct(middle, way) / std::hypot(way.x(), way.y()), QPointF::dotProduct(normal, light) });
    }
}

QColor lit(const QColor &color, double light)
{
    constexpr double Strongest = 0.4, Shine = 24; // what lets even black sides differ
    const auto seen = [=](int own) { return qBound(0, int(own * (1 + light * Strongest) + std::max(light, 0.0) * Shine), 255); };
    return { seen(color.red()), seen(color.green()), seen(color.blue()) };
}

}

/// Each outline asks all others on which side of it the shape lies.
static bool areSidesInTime(const PathItemList &items)
{
    constexpr double MostVisits = 1.5e8; // take a moment
    double visits = 0;
    for (const PainterPathItem &item : items) {
        int outlines = 0;
        for (int i = 0; i < item.path.elementCount(); ++i)
            outlines += item.path.elementAt(i).isMoveTo();
        visits += double(outlines) * item.path.elementCount();
    }
    return visits <= MostVisits;
}

void paintDepth(QPainter *painter, const PathItemList &items, const QRectF &box, const FillFetcher &fill,
    const Shape3D &shape, const Scene3D &scene)
{
    const QPointF way = backTransform(shape, scene, box).map(box.center()) - box.center();
    const double scale = deviceScale(painter), pixels = std::hypot(way.x(), way.y()) * scale;
    if (!(pixels > 0.5) || !areSidesInTime(items))
        return;
    const QColor own = fill.resolve(shape.extrusionColor());
    QColor color = own.isValid() ? own : shaded(fill.fillColor(), PathFillDarken);
    if (!color.isValid() || color.alpha() == 0)
        return;
    color.setAlpha(255); // the pieces overlap
    const QTransform camera = cameraTransform(scene, box), now = painter->transform();
    const QTransform toPixels = QTransform::fromScale(scale, scale), fromPixels = QTransform::fromScale(1 / scale, 1 / scale);
    // Back and front lie under the sides, so that no seams shine through.
    for (const double part : { 1.0, std::max(1 - 1 / pixels, 0.0), std::min(1 / pixels, 1.0) }) {
        painter->setTransform(camera * depthTransform(scene, box, depthOf(shape), part) * now);
        for (const PainterPathItem &item : items) {
            const zpt::EdgesInTime edges(painter, item.path);
            if (item.fill && item.extrusionOk && !edges.isTooMuch())
                painter->fillPath(item.path, color);
        }
    }
    std::vector<Side> sides;
    const QPointF light = lightOf(scene);
    for (const PainterPathItem &item : items) {
        if (!item.fill || !item.extrusionOk)
            continue;
        const QPainterPath front = (camera * toPixels).map(item.path);
        for (const QPolygonF &outline : front.toSubpathPolygons())
            addSides(sides, front, outline, fromPixels * backTransform(shape, scene, box) * toPixels, light);
    }
    std::sort(sides.begin(), sides.end(), [](const Side &a, const Side &b) { return a.nearness < b.nearness; });
    painter->save();
    painter->setTransform(fromPixels * now);
    painter->setPen(Qt::NoPen);
    for (const Side &side : sides) {
        QPainterPath edges;
        edges.addPolygon(side.area);
        if (zpt::EdgesInTime(painter, edges).isTooMuch())
            break;
        painter->setBrush(lit(color, side.light));
        painter->drawPolygon(side.area);
    }
    painter->restore();
    painter->setTransform(now);
}

}
