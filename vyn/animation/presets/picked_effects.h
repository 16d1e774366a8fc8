#pragma once
// Animations that people pick up at one shape and give to others.
#include "core/base/types.h"

namespace drawing {
class AbstractShape;
}

/// All that the shape has now, for all that follows. False when there are none.
bool pickAnimations(const drawing::AbstractShape *shape);
/// Whether any of them can be given to the shape, which may be a member of a group: then the group gets them.
bool suitPickedAnimations(drawing::AbstractShape *shape);
/// Within the caller's step. S_FALSE: none suits.
HRESULT givePickedAnimations(drawing::AbstractShape *shape);
