#pragma once
#include "core/base/types.h"

#include <vector>

struct ISlide;
struct ISlideBase;
struct ISlides;

/// Sorts slides and notes pages as the document has their slides; others and repeated ones go.
std::vector<ISlide *> slidesInOrder(const std::vector<ISlideBase *> &pages);
/// Puts the slides next to each other, the first one at the position, from 0. They come in the order of the document.
/// S_FALSE when they stand there already.
HRESULT moveSlides(const std::vector<ISlide *> &slides, int position);
