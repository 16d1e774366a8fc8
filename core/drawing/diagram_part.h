#pragma once
#include <QSet>

namespace drawing {

class AbstractShape;
class GroupShape;

/// One of the shapes that a diagram is drawn with.
bool isDiagramPart(const AbstractShape *shape);
/// That leads from one box to another: a fill would show as triangles between them.
bool isDiagramLine(const AbstractShape *shape);
/// The lines, words and pictures beside the boxes of a group or diagram: a colour for the whole is not for them.
/// Empty where there are no boxes.
QSet<AbstractShape *> partsWithoutFill(GroupShape *group);
/// Words without fill and line beside parts that have either: a line for the whole would frame them.
QSet<AbstractShape *> bareWords(GroupShape *group);

}
