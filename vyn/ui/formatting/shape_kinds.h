#pragma once
// What people call the things on a slide, for lists that show some of them.
#include <QString>

namespace drawing {
class AbstractShape;
}

enum class ShapeKind { Shape, Picture, TextBox, Chart, Audio, Video, Ink, Formula, Control, Group, File, Table, Diagram, WebPage, Other, Count };

ShapeKind classifyShape(drawing::AbstractShape *shape);
/// In the plural.
QString shapeKindName(ShapeKind kind);
