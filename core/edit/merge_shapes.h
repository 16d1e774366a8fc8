#pragma once
#include <QList>

namespace drawing {

class AbstractShape;
class ShapeTreeControl;

/// Values are the order of the commands.
enum class MergeShapes { Unite, Intersect, Subtract, Fragment, Combine };

bool canMerge(const QList<AbstractShape *> &shapes);
/// Makes new shapes from the outlines; they look like the first one and take its place. The caller's transaction takes
/// it up. Empty when nothing is left, and then nothing has changed.
QList<AbstractShape *> mergeShapes(ShapeTreeControl *control, const QList<AbstractShape *> &shapes, MergeShapes how);

}
