#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <vector>

class Narration;
struct IKApplication;
struct IKPresentationInfo;

/// Slides in the order in which they were rehearsed, with their milliseconds. One may come several times.
using SlideTimes = std::vector<std::pair<zbase::tv_stdptr<ISlide>, int>>;

int totalTime(const SlideTimes &times);
/// Asks whether the slides shall advance by these times from now on, and whether what was said to them is kept; the
/// narration may be null.
void keepTimes(IKPresentationInfo *document, IKApplication *application, const SlideTimes &times, const Narration *narration);
