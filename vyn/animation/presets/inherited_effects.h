#pragma once
#include "vyn/animation/model/slide_timing.h"

/// A placeholder without animations of its own moves as the one that it follows on the layout or master. These come first.
/// Null when nothing comes from there.
std::unique_ptr<SlideTiming> withInheritedEffects(ISlideBase *slide);
