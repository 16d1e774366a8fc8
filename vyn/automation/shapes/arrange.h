#pragma once
// What scripts do to shapes together. Changes belong to the caller's step.
#include "core/api/enums.h"
#include "core/drawing/shape.h"

#include <QList>

using ShapeList = QList<drawing::AbstractShape *>;

/// toPage: to the edges of the page, else to those of the shapes.
HRESULT alignShapes(const ShapeList &shapes, oldapi::ZavAlignCmd command, bool toPage);
HRESULT distributeShapes(const ShapeList &shapes, oldapi::ZavDistributeCmd command, bool toPage);
HRESULT reorderShapes(const ShapeList &shapes, oldapi::ZavZOrderCmd command);

/// Borrowed; null when they can't be grouped.
drawing::AbstractShape *groupOf(const ShapeList &shapes);
/// Takes the groups among the shapes apart and answers their members.
ShapeList ungroupShapes(const ShapeList &shapes);

/// A group that has one member left makes way for it.
HRESULT deleteShape(drawing::AbstractShape *shape);
/// Above the shape's neighbours, as far away as told: points. Null when it can't be copied.
drawing::AbstractShape *duplicateShape(drawing::AbstractShape *shape, double offset);
/// "Rectangle 2" beside itself becomes "Rectangle 3": lists of shapes show nothing but names. All lie in one drawing.
void numberCopies(const ShapeList &copies);

/// 1 to 42 of the gallery. The last row of it is not for lines.
HRESULT setShapeStyle(const ShapeList &shapes, int number);
/// 0 when the gallery has none like that, -2 when they differ.
int shapeStyleOf(const ShapeList &shapes);
/// New shapes of this page's design look like this one.
HRESULT makeDefault(drawing::AbstractShape *shape);

struct IKApplication;
/// The same source as that of the painter on the ribbon. S_FALSE when nothing was picked up.
HRESULT pickUpFormat(IKApplication *application, drawing::AbstractShape *shape);
HRESULT applyFormat(IKApplication *application, const ShapeList &shapes);
