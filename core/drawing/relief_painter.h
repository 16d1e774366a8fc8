#pragma once
// Depth and bevels of shapes, as far as a flat picture can suggest them.
#include "core/drawing/fetcher.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/scene_3d.h"

class QPainter;

namespace drawing {

/// Light and shade along the inner edge of what is filled.
void paintBevel(QPainter *painter, const PathItemList &items, const Shape3D &shape, const Scene3D &scene);

/// The sides of a shape with depth. The painter stands in the coordinates of the shape before the camera turned it.
void paintDepth(QPainter *painter, const PathItemList &items, const QRectF &box, const FillFetcher &fill,
    const Shape3D &shape, const Scene3D &scene);

/// Where the sides end, for bounds: from the front to the back of the shape as the camera sees it.
QTransform backTransform(const Shape3D &shape, const Scene3D &scene, const QRectF &box);

}
