#pragma once
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

namespace drawing {

/// For shapes that became larger or smaller as a whole: all lengths that the value states. What it leaves open stays open.
Outline scaled(Outline line, double factor);
EffectList scaled(EffectList effects, double factor);
Shape3D scaled(Shape3D body, double factor);

}
