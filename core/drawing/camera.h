#pragma once
// Shapes in space, seen flat.
#include "core/drawing/scene_3d.h"

#include <QRectF>
#include <QTransform>

namespace drawing {

/// How a flat shape appears to the camera of its scene. It turns about the centre of the box.
QTransform cameraTransform(const Scene3D &scene, const QRectF &box);

/// Where a shape appears that lies that far behind the front, after the camera turned it. A part of 1 leads there, less
/// of it to even steps on the way.
QTransform depthTransform(const Scene3D &scene, const QRectF &box, double depth, double part = 1);

}
