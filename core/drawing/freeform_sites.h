#pragma once
#include "core/drawing/geometry_2d.h"

namespace drawing {

/// Connectors dock at the points of all its outlines, and words stand where it has ground.
void finishFreeform(CustomGeometry2D &geometry);
/// One more, at a place in a box of that size.
void addConnectionSite(CustomGeometry2D &geometry, const AdjArgument &x, const AdjArgument &y, const QSizeF &box);

}
