#pragma once

namespace drawing {

class AbstractShape;

/// One of the shapes that a diagram is drawn with.
bool isDiagramPart(const AbstractShape *shape);
/// That leads from one box to another: a fill would show as triangles between them.
bool isDiagramLine(const AbstractShape *shape);

}
