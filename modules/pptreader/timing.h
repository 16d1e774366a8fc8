#pragma once
#include "modules/pptreader/part.h"

struct IPresentation;

namespace ppt {

/// What moves on a slide whose shapes are written already: p:timing. number: from 0, -1 for masters.
void writeTiming(Part &part, const Page &page, int number);
/// Where that was told in the oldest way.
void addOldAnimations(IPresentation *presentation, std::vector<OldAnimation> animations);

}
