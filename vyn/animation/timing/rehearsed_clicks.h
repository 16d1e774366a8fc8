#pragma once
#include "core/base/types.h"

#include <vector>

struct ISlide;

/// When people clicked on a slide while its time was rehearsed: milliseconds after it had come. A show that goes on by
/// itself does the same at these times, so that what moves fits to what was said.
std::vector<int> rehearsedClicks(ISlide *slide);
/// Within the caller's step. Empty: nobody knows any more.
HRESULT setRehearsedClicks(ISlide *slide, const std::vector<int> &times);
