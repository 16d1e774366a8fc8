#pragma once
#include "vyn/animation/model/animation_effect.h"

namespace drawing {
class AbstractShape;
}

/// How lists call what an effect moves: "Title 1: Our plans", or the text of the paragraph.
QString getEffectTargetDisplayName(const drawing::AbstractShape *shape, const EffectTarget &target);
