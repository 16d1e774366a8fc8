#pragma once
#include "core/drawing/ink.h"

#include <QPolygonF>

namespace drawing {
class AbstractShape;

/// Makes a shape the stroke of a pen through these points of its page (twips), in the pen's look. Also dots and level lines
/// have a width and height: other programs don't show what has none.
void drawStroke(AbstractShape *shape, QPolygonF points, ink::Ink pen);

}
