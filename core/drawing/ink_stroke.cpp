/*
 * Turns page points into an ink shape: the trace is measured from the corner of its bounding box,
 * which becomes the shape's place and size.
 */
#include "core/drawing/ink_stroke.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"

namespace drawing {

void drawStroke(AbstractShape *shape, QPolygonF points, ink::Ink pen)
{
    if (points.size() == 1)
        points.append(points.first() + QPointF(1, 0));
    const QRectF box = points.boundingRect().adjusted(0, 0, 1, 1);
    ink::Trace trace;
    for (const QPointF &point : points)
        trace.append({ (point - box.topLeft()) * EmuPerTwip });
    pen.setTraces({ trace }, box.size() * EmuPerTwip);
    shape->mutableInk() = pen;
    shape->setOffset(box.topLeft() * EmuPerTwip);
    shape->setExtents(box.size() * EmuPerTwip);
}

}
