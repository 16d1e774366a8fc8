#pragma once
#include <QList>

namespace drawing {

class AbstractShape;
class GroupShape;
class ShapeTree;

/// Several with a common parent. Tables, placeholders and controls stay by themselves: other programs know no groups with them.
bool canGroup(const QList<AbstractShape *> &shapes);
/// Puts shapes with a common parent into a new group, which takes the place of the topmost one. Borrowed; null when
/// they can't be grouped. The caller's transaction takes it up.
GroupShape *groupShapes(ShapeTree *tree, QList<AbstractShape *> shapes);
/// Takes a group apart: its members look as before and lie where the group lay. Bottom first.
QList<AbstractShape *> ungroupShape(GroupShape *group);
/// Hears what takes the place of shapes while all of them are there: a group of its members or they of it, pieces of what was cut.
using HeirListener = void (*)(const QList<AbstractShape *> &former, const QList<AbstractShape *> &heirs);
void setHeirListener(HeirListener listener);
void tellHeirs(const QList<AbstractShape *> &former, const QList<AbstractShape *> &heirs);
/// Mirrors a shape about its own middle; its turn stays. Groups hand that down to their members when connectors hold on to some:
/// programs that lay out connectors anew know of no mirror around them.
void mirrorShape(AbstractShape *shape, bool across);
/// After members went: an empty group goes as well, one with a single member is taken apart. Null: does nothing.
void tidyGroup(GroupShape *group);

}
