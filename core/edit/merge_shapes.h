#pragma once
#include <QList>

#include <optional>

namespace drawing {

class AbstractShape;
class ShapeTreeControl;

/// Values are the order of the commands.
enum class MergeShapes { Unite, Intersect, Subtract, Fragment, Combine };

bool canMergeShapes(const QList<AbstractShape *> &shapes);
/// The first shape gets the outline of the result, further pieces are copies of it, and the other shapes go. Texts and
/// word art without a fill and a line count by their letters. The caller's transaction takes it up. Answers the pieces;
/// none are left where nothing is covered. Nothing: it would take too long, and all is as it was.
std::optional<QList<AbstractShape *>> mergeShapes(ShapeTreeControl *control, const QList<AbstractShape *> &shapes, MergeShapes how);

}
