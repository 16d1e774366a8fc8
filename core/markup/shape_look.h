#pragma once
// The properties that shapes, theme defaults, charts and tables write alike.
#include "core/drawing/effect.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

#include <optional>

namespace dml {

struct ReadContext;
struct WriteContext;

/// What p:spPr, c:spPr and their kind say. Null members say nothing.
struct ShapeLook {
    drawing::Transform2D transform;
    std::optional<QRectF> childSpace; ///< of groups
    drawing::Geometry2D geometry;
    drawing::Fill fill;
    drawing::Outline outline;
    drawing::EffectList effects;
    drawing::Scene3D scene3D;
    drawing::Shape3D shape3D;
    int blackWhiteMode = -1; ///< drawing::BlackWhiteMode, -1 when not stated
};

ShapeLook readShapeLook(ReadContext &);
void writeShapeLook(WriteContext &, const char *name, const ShapeLook &);

/// a:xfrm, p:xfrm.
void readTransform(ReadContext &, ShapeLook &);
void writeTransform(WriteContext &, const char *name, const ShapeLook &);

}
