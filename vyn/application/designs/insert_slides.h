#pragma once
#include "core/base/types.h"

#include <vector>

class KPresentation;
struct ISlide;

/// Copies of slides of another presentation, in the caller's step. withDesign: they bring their designs along, unless there
/// are equal ones; else they take that of the slide before.
HRESULT insertSlides(const std::vector<ISlide *> &sources, KPresentation *target, int position, bool withDesign);
