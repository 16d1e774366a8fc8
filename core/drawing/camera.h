#pragma once
// Shapes in space, seen flat.
#include "core/drawing/scene_3d.h"

#include <QRectF>
#include <QTransform>

namespace drawing {

/// How a flat shape appears to the camera of its scene. It turns about the centre of the box.
QTransform cameraTransform(const Scene3D &scene, const QRectF &box);

/// Where on the screen a point goes that moves away from the viewer by one unit, behind the shape.
QPointF depthDirection(const Scene3D &scene);

}
