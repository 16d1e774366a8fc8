#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <vector>

class Narration;
struct IKApplication;
struct IKPresentationInfo;

/// A slide that was rehearsed. It may come several times.
struct RehearsedSlide {
    zbase::tv_stdptr<ISlide> slide;
    int time = 0; ///< milliseconds
    std::vector<int> clicks {}; ///< that played its steps: milliseconds after it had come
    int firstClick = 0; ///< which step the first of them played
    int coming = 0; ///< milliseconds that it took to come; they are part of the talk, but not of its own time
};
using RehearsedSlides = std::vector<RehearsedSlide>;

int totalTime(const RehearsedSlides &slides);
/// Asks whether the slides shall advance by these times from now on, and whether what was said to them is kept; the
/// narration may be null.
void keepTimes(IKPresentationInfo *document, IKApplication *application, const RehearsedSlides &slides, Narration *narration);
