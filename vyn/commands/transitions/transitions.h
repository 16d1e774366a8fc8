#pragma once
#include "vyn/animation/timing/slide_transition.h"
#include "core/base/types.h"

#include <functional>

namespace transitions {
/// Of the selected slides, or of masters and layouts where these are edited.
std::vector<KEzuSlideTransition> selected();
/// Somebody may change them.
bool isTransitionEditable();
/// The masters of the selected slides take their transitions, and hand them on to all that follow.
HRESULT applyToMaster();
/// One undo step for all that are selected. What follows a master or layout changes with it.
HRESULT change(const std::function<void(KEzuSlideTransition &)> &change);
/// Changes are played at once.
bool isPreviewed();

/// What all have in common, else the other value.
template <class T, class Get>
T common(const std::vector<KEzuSlideTransition> &all, T mixed, Get &&get)
{
    if (all.empty())
        return mixed;
    const T first = get(all.front());
    for (const KEzuSlideTransition &transition : all) {
        if (!(get(transition) == first))
            return mixed;
    }
    return first;
}
}
