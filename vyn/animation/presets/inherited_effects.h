#pragma once
#include "vyn/animation/model/slide_timing.h"

/// A placeholder without animations of its own moves as the one that it follows on the layout or master. These come first.
/// Null when nothing comes from there.
std::unique_ptr<SlideTiming> withInheritedEffects(ISlideBase *slide);
/// What moves on a layout or master when a slide shows its shapes: all but placeholders, which the slide has itself, videos,
/// and what a click on one of the shapes plays. Null for nothing.
std::unique_ptr<SlideTiming> effectsShownBelow(ISlideBase *page);
