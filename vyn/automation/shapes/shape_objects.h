#pragma once
// The automation objects of shapes, made anew for whoever asks. Out-parameters come with a reference.
#include "core/base/ptr.h"

#include <QList>

struct IKCoreObject;
struct IKShapeRange;
namespace drawing {
class AbstractShape;
class GroupShape;
}
namespace vynoldapi {
struct GroupShapes;
struct Shape;
struct ShapeRange;
struct Shapes;
}
class VynShapeTree;

zbase::tv_stdptr<IKShapeRange> rangeOf(const QList<drawing::AbstractShape *> &shapes);

HRESULT createZavShape(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::Shape **out);
/// Holds the range and takes part in its changes.
HRESULT createShapeRangeObject(IKCoreObject *parent, IKShapeRange *range, vynoldapi::ShapeRange **out);
/// The members of a group, those of groups inside it in their place.
HRESULT createGroupShapes(IKCoreObject *parent, drawing::GroupShape *group, vynoldapi::GroupShapes **out);
/// All shapes of a page; the parent is the page's automation object.
HRESULT createShapes(IKCoreObject *parent, VynShapeTree *tree, vynoldapi::Shapes **out);

/// The shape behind an automation object, also behind one of another document. Null once it was deleted.
drawing::AbstractShape *getCoreShapeOfApiShape(IUnknown *object);
