#pragma once
#include "core/base/types.h"

struct ISlide;

/// Placeholders take place, size and look from their layout again, their text too; those that were deleted come back.
/// Within the caller's step.
HRESULT resetSlide(ISlide *slide);
