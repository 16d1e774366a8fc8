#pragma once
#include "core/base/types.h"

class VynIndividualShape;
struct ISlide;

/// Placeholders take place, size and look from their layout again, their text too; those that were deleted come back.
/// Within the caller's step.
HRESULT resetSlide(ISlide *slide);
/// The words of a placeholder look as its layout says; languages, links and fields stay.
void resetLetters(VynIndividualShape *placeholder);
