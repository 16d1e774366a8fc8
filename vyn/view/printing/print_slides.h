#pragma once
// Which slides a print job takes, in the order in which they are printed.
#include "core/base/ptr.h"

#include <QString>

#include <vector>

struct IPresentation;
struct ISlide;

struct PrintChoice {
    std::vector<int> selected; ///< positions of the slides selected in the window, from 0
    int current = 0; ///< the slide that the window shows
    int first = -1, last = -1; ///< slide numbers to print instead of what the options say
    bool everySlide = false; ///< whatever the options say
};

/// What print options say of the slides.
struct PrintRange {
    int type = 1; ///< IPrintOption::RangeType
    bool withHidden = true;
    std::vector<std::pair<int, int>> numbers; ///< backwards when the end comes first
    QString show;
};
PrintRange printRangeOf(IPresentation *presentation);

std::vector<zbase::tv_stdptr<ISlide>> collectPrintSlides(IPresentation *presentation, const PrintChoice &choice, const PrintRange &range);
/// By the print options of the presentation.
std::vector<zbase::tv_stdptr<ISlide>> collectPrintSlides(IPresentation *presentation, const PrintChoice &choice);
bool hasHiddenSlides(IPresentation *presentation);
