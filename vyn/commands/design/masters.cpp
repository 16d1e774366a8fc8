/*
 * Works out from the selection what a change of design touches. selectedMasters() climbs from each
 * selected slide over its layout to the master, and slidesNearby() cuts a stretch of slides around
 * the shown one.
 */
#include "vyn/commands/design/masters.h"

#include "vyn/application/designs/apply_design.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"

#include <algorithm>

std::vector<ISlideBase *> selectedMasters()
{
    std::vector<ISlideBase *> found;
    for (ISlide *slide : selection::slides()) {
        ISlideBase *layout = slide->getFollowedSlide();
        ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
        if (master && std::find(found.begin(), found.end(), master) == found.end())
            found.push_back(master);
    }
    const auto shown = selection::slide();
    // Also while the caret stands between two slides.
    if (found.empty() && shown && shown->isMasterKind())
        found.push_back(shown.get());
    else if (IMaster *behind = found.empty() ? masterOf(shown.get()) : nullptr)
        found.push_back(behind);
    return found;
}

std::vector<ISlide *> slidesNearby()
{
    constexpr std::ptrdiff_t Near = 10;
    const std::vector<ISlide *> all = slidesOf(selection::presentation());
    const auto shown = std::find(all.begin(), all.end(), selection::slide());
    // Clamped at both ends: with index 5 of 30 slides shown, it gives indexes 0 to 14. When the
    // shown page is not among the slides, `shown` is the end and the last ten come back.
    return { shown - std::min(Near, shown - all.begin()), shown + std::min(Near, all.end() - shown) };
}
