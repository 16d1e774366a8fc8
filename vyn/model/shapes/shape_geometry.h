#pragma once
#include <QPainterPath>
#include <QRectF>

#include <vector>

namespace drawing {
class AbstractShape;
}

/// The shape's upright rectangle in twips, about the point where its centre lies on the slide after all that the groups
/// around it do.
QRectF calcShapeAchorRect(const drawing::AbstractShape *shape);

/// What is filled of the shape's own box, EMU: a half circle leaves the other half free, a line all of it. Groups, charts and the
/// like fill theirs.
std::vector<QPainterPath> filledParts(const drawing::AbstractShape &shape);

/// Smaller if need be, in the same proportions, so that it fits on the page.
QSizeF adjustShapeSizeToPage(const QSizeF &size, const QSizeF &page);
