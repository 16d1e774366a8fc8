#pragma once
// Which slides a print job takes, in the order in which they are printed.
#include "core/base/ptr.h"

#include <vector>

struct IPresentation;
struct ISlide;

struct PrintChoice {
    std::vector<int> selected; ///< positions of the slides selected in the window, from 0
    int current = 0; ///< the slide that the window shows
    int first = -1, last = -1; ///< slide numbers to print instead of what the options say
    bool everySlide = false; ///< whatever the options say
};

/// Unless the choice says it, by the print options of the presentation: all, selected, current, given numbers, or a named show.
std::vector<zbase::tv_stdptr<ISlide>> collectPrintSlides(IPresentation *presentation, const PrintChoice &choice);
