#pragma once

namespace drawing {

class AbstractShape;

/// One of the shapes that a diagram is drawn with.
bool isDiagramPart(const AbstractShape *shape);

}
