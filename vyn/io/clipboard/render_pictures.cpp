/*
 * Unpacks a copied package and paints it as an image or as a file of drawing commands, or checks
 * whether its shapes overlap. Both drawing functions give paintInTime a callback that fills their
 * local result; it chooses the source through pictureOf and runs the callback inside a paint turn.
 * That result starts out empty, so a package without a slide gives a null image or an empty file.
 * The check paints nothing and only compares places.
 */
#include "vyn/io/clipboard/render_pictures.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/layer/paint_turn.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <functional>

namespace {

constexpr double TwipsPerPixel = 7.5; // 192 pixels for an inch: sharp on good screens
constexpr int MostPixels = 4096;

/// Smaller than wanted where the picture would get huge.
QSize pixelsFor(const QSizeF &twips)
{
    // A page of 14400 by 10800 twips gives 1920 by 1440 pixels. Past 30720 twips on the longer
    // side the cap takes over and shrinks both sides alike. The 1.0 keeps an empty size from
    // dividing by zero, and a flat line still gets one pixel of height.
    const double scale = std::min(1 / TwipsPerPixel, MostPixels / std::max({ twips.width(), twips.height(), 1.0 }));
    return (twips * scale).toSize().expandedTo({ 1, 1 });
}

KDrawUtil4IO pictureOf(const UnpackedCopy &copied, bool onlyShapes)
{
    if (!onlyShapes)
        return KDrawUtil4IO(copied.slide());
    VynShapeTree *tree = copied.slide()->getShapeTree();
    std::vector<drawing::AbstractShape *> shapes;
    for (int i = 0; i < tree->childCount(); ++i)
        shapes.push_back(tree->childAt(i));
    return KDrawUtil4IO(shapes, copied.get()->createImgGenDocEnv());
}

/// The window waits, and so does the program that asks: what takes too long shows as frames.
void paintInTime(const UnpackedCopy &copied, bool onlyShapes, const std::function<void(const KDrawUtil4IO &)> &paint)
{
    constexpr double Longest = 8; // a page of scans
    if (copied.slide())
        PaintTurn(PaintTurn::Endless, Longest).run([&] { paint(pictureOf(copied, onlyShapes)); });
}

/// Bottom first; places on the page.
void collectContents(drawing::AbstractShape *shape, std::vector<QRectF> *below, bool *isCovered)
{
    if (shape->isGroupShape()) {
        const auto *group = static_cast<drawing::GroupShape *>(shape);
        for (int i = 0; i < group->childCount(); ++i)
            collectContents(group->childAt(i), below, isCovered);
        return;
    }
    // Compared before it is added, so a shape never meets itself. One without content is not
    // added, but can still cover those below.
    const QRectF place = drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape));
    *isCovered = *isCovered || std::any_of(below->begin(), below->end(), [&](const QRectF &other) { return other.intersects(place); });
    if (hasContent(shape))
        below->push_back(place);
}

}

QImage renderClipboardSlidesPackage(const QByteArray &package, const CopiedLinks &links, bool onlyShapes)
{
    // Made before the copy and destroyed after it, so it holds during the whole unpacking and
    // painting.
    const drawing::WrittenForOthers kept(links.handedOn);
    const UnpackedCopy copied(package, links);
    QImage image;
    paintInTime(copied, onlyShapes, [&](const KDrawUtil4IO &picture) { image = picture.image(pixelsFor(picture.size()), onlyShapes ? Qt::transparent : Qt::white); });
    if (!onlyShapes && !image.isNull()) {
        // The pixels stay; twice the density halves the size on paper. drawCopied halves the size
        // itself instead.
        image.setDotsPerMeterX(2 * image.dotsPerMeterX());
        image.setDotsPerMeterY(2 * image.dotsPerMeterY());
    }
    return image;
}

QByteArray drawCopied(const QByteArray &package, const CopiedLinks &links, bool onlyShapes, const QByteArray &format)
{
    const drawing::WrittenForOthers kept(links.handedOn);
    const UnpackedCopy copied(package, links);
    QByteArray file;
    paintInTime(copied, onlyShapes, [&](const KDrawUtil4IO &picture) { file = picture.drawing(format, pixelsFor(picture.size()) / (onlyShapes ? 1 : 2)); });
    return file;
}

bool isSomethingCovered(const QByteArray &package)
{
    const UnpackedCopy copied(package);
    std::vector<QRectF> contents;
    bool isCovered = false;
    // Without a slide the list is empty and the answer is false.
    for (drawing::AbstractShape *shape : copied.slide() ? collectSlideShapes(copied.slide(), [](auto) { return true; }) : std::vector<drawing::AbstractShape *>())
        collectContents(shape, &contents, &isCovered);
    return isCovered;
}
