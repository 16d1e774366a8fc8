#pragma once
#include <QRectF>
#include <QTransform>

namespace drawing {

class AbstractShape;

/// Place and size in the parent's space, EMU. Shapes that inherit theirs answer what their anchor says.
QRectF placeOf(const AbstractShape &shape);

/// From the shape's own box (0, 0 to width, height; EMU) through flips and turn to its parent's space.
QTransform ownToParent(const AbstractShape &shape);

/// From the space that the shape's place is given in to the page: through all groups around it.
QTransform parentToPage(const AbstractShape &shape);

}
