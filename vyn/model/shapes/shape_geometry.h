#pragma once
#include <QRectF>
#include <QSize>
#include <vector>

struct IPresentation;
namespace drawing {
class AbstractShape;
}

/// The shape's upright rectangle in twips, about the point where its centre lies on the slide after all that the groups
/// around it do.
QRectF calcShapeAchorRect(const drawing::AbstractShape *shape);

/// Smaller if need be, in the same proportions, so that it fits on a slide. Twips.
QSize adjustShapeSizeToPage(IPresentation *presentation, const QSize &size);

/// Moves fresh copies away from where something of the sources lies exactly below them.
void offsetInsertedShapes(const std::vector<drawing::AbstractShape *> &sources,
    const std::vector<drawing::AbstractShape *> &copies);

/// A film takes the size of its picture, as far as the slide allows, about the same centre.
void fitMediaShapeToImage(IPresentation *presentation, drawing::AbstractShape *shape, const QSize &pixels);
