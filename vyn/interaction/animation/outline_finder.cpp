/*
 * Finds the outline under a point of a slide, as a path in slide coordinates. The shapes of the
 * slide are tried from last to first, groups down to their members, and the first one with a hit
 * decides; within it the smallest outline wins. Ordinary shapes give the paths of their geometry,
 * pictures the border of the evenly coloured area under the point. For that a reduced copy of the
 * picture is made and kept between calls, so that following the pointer does not scale it anew
 * each time.
 */
#include "vyn/interaction/animation/outline_finder.h"

#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/fill.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/paint/variant_image.h"
#include "vyn/animation/model/motion_path.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QPainterPathStroker>

using drawing::AbstractShape;

// Walks once round the area and collects the places where the direction changes. Each pixel is
// compared with the picked one and not with its neighbour, so the colour cannot drift along a
// gradient.
QPainterPath outlineOfColor(const QImage &image, const QPoint &pixel, int tolerance)
{
    QPainterPath path;
    if (!image.rect().contains(pixel))
        return path;
    const QRgb color = image.pixel(pixel);
    const auto isSimilar = [&](const QPoint &at) {
        if (!image.rect().contains(at))
            return false;
        const QRgb own = image.pixel(at);
        return qAbs(qRed(own) - qRed(color)) < tolerance && qAbs(qGreen(own) - qGreen(color)) < tolerance && qAbs(qBlue(own) - qBlue(color)) < tolerance;
    };
    QPoint start = pixel;
    // Stops below a pixel that is not similar, at the latest at the upper edge of the image. The
    // walk relies on that: it begins with "up" as the direction that lies beyond.
    while (isSimilar(start - QPoint(0, 1)))
        start.ry()--;
    // Along the border, with what lies beyond it on the left. Only the corners are kept.
    static const QPoint around[] = { { 0, -1 }, { 1, -1 }, { 1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 }, { -1, 0 }, { -1, -1 } };
    QPolygonF corners;
    QPoint at = start;
    int beyond = 0, firstWay = -1, lastWay = -1;
    // The limit makes sure that the walk ends even if it does not come back to its start in the
    // same direction.
    for (int steps = 4 * image.width() * image.height(); steps > 0; --steps) {
        int way = beyond + 1;
        // Tries the neighbours clockwise, beginning after the one known to lie beyond, and takes
        // the first similar one. That keeps the walk at the border.
        while (way < beyond + 8 && !isSimilar(at + around[way % 8]))
            ++way;
        way %= 8;
        // Either no neighbour is similar, as with a single dot, or the round is complete. Passing
        // the start in another direction does not end it, since narrow areas cross the same pixel
        // twice.
        if (way == beyond || (at == start && way == firstWay))
            break;
        if (firstWay < 0)
            firstWay = way;
        if (way != lastWay)
            corners.append(QPointF(at) + QPointF(0.5, 0.5));
        lastWay = way;
        at += around[way];
        // The neighbour last found not similar, as seen from the new pixel. After a step right (2)
        // it is the one above: (2 + 6) % 8 = 0.
        beyond = (way + (way % 2 ? 5 : 6)) % 8;
    }
    if (corners.size() < 3)
        return path;
    path.addPolygon(corners);
    path.closeSubpath();
    return path;
}

/// part: where in it, 0 to 1.
QPainterPath KEzuPicParser::pickPictureRegion(const AbstractShape *shape, const QPointF &part, const QSizeF &pixels)
{
    const IKBlipAtom *atom = shape->picID();
    if (!atom)
        return {};
    const zpt::VariantImage image = atom->image();
    const QRectF shown = shape->picture().sourceRectangle().of(QRectF(0, 0, 1, 1));
    const QSize size = pixels.toSize().boundedTo({ 640, 480 }).expandedTo({ 1, 1 });
    // The tolerance is no reason to make a new copy, as it only matters when the border is traced.
    if (image != m_source || shown != m_shown || size != m_picture.size()) {
        // The whole picture is made so large that its shown part gets about the wanted size: with
        // half the width shown and 640 wanted it is 1280 wide. The 0.01 keeps tiny parts from
        // asking for enormous images.
        const QImage whole = image.toImage({ int(size.width() / qMax(0.01, shown.width())), int(size.height() / qMax(0.01, shown.height())) });
        m_picture = whole.copy(QTransform::fromScale(whole.width(), whole.height()).mapRect(shown).toAlignedRect())
                        .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        m_source = image;
        m_shown = shown;
    }
    const QPoint pixel(int(part.x() * m_picture.width()), int(part.y() * m_picture.height()));
    return QTransform::fromScale(1.0 / qMax(1, m_picture.width()), 1.0 / qMax(1, m_picture.height())).map(outlineOfColor(m_picture, pixel, m_tolerance));
}

void KEzuPicParser::pickOutline(AbstractShape *shape, const SlideVisual *slide, const QPointF &point, double pixel, Outline *smallest)
{
    const auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(slide->getContext()));
    if (!visual || visual->isHidden())
        return;
    if (shape->isGroupShape()) {
        const auto *group = static_cast<drawing::GroupShape *>(shape);
        for (int i = 0; i < group->childCount(); ++i)
            pickOutline(group->childAt(i), slide, point, pixel, smallest);
        return;
    }
    const QRectF rect = visual->rect();
    const QTransform toSlide = visual->calcTransFromCurrent2AncestorVisual(slide);
    const auto take = [&](const QPainterPath &path) {
        const QRectF box = path.boundingRect();
        const double area = box.width() * box.height();
        // Size is that of the bounding box, and equal ones leave the earlier outline in place.
        if (smallest->path.isEmpty() || area < smallest->area)
            *smallest = { path, area };
    };
    const QPointF own = toSlide.inverted().map(point) - rect.topLeft();
    if (shape->isPicture()) {
        if (rect.isEmpty() || !QRectF(QPointF(), rect.size()).contains(own))
            return;
        const QPainterPath area = pickPictureRegion(shape, { own.x() / rect.width(), own.y() / rect.height() }, rect.size() / pixel);
        // Applied from left to right: from shares of the picture to its size, to its place, then
        // to the slide.
        if (!area.isEmpty())
            take((QTransform::fromScale(rect.width(), rect.height()) * QTransform::fromTranslate(rect.x(), rect.y()) * toSlide).map(area));
        return;
    }
    constexpr double Reach = 6;
    QPainterPathStroker nearby;
    // The stroke reaches to both sides, so half of its width is the reach of 6 screen pixels. It
    // also lets open lines be hit, which enclose little or nothing.
    nearby.setWidth(2 * Reach * pixel);
    for (const auto &item : visual->geometry2D().paths(rect.size() * EmuPerTwip, {}, 1 / EmuPerTwip)) {
        const QPainterPath outline = toSlide.map(item.path);
        if (outline.contains(point) || nearby.createStroke(outline).contains(point))
            take(outline);
    }
}

QPainterPath KEzuPicParser::traceOutline(const SlideVisual *slide, const QPointF &point, double pixel)
{
    VynShapeTree *shapes = slide->getCoreSlide()->getShapeTree();
    // Without a shape tree the loop starts at -1 and does not run. Each shape gets a fresh result,
    // so a smaller outline further down cannot win over this one.
    for (int i = shapes ? shapes->childCount() - 1 : -1; i >= 0; --i) {
        Outline smallest;
        pickOutline(static_cast<AbstractShape *>(shapes->childAt(i)), slide, point, pixel, &smallest);
        if (!smallest.path.isEmpty())
            return smallest.path;
    }
    return {};
}
