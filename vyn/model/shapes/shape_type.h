#pragma once
#include "core/api/enums.h"

namespace drawing {
class AbstractShape;
}

/// What scripts call the kind of a shape. Embedded objects answer for themselves.
oldapi::ZavShapeType shapeTypeOf(const drawing::AbstractShape *shape);
