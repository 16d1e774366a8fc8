#pragma once
#include "vyn/animation/model/slide_timing.h"

#include <memory>

/// How long layouts and masters may keep what people made from being seen, in milliseconds after a click. In presentations of their own, as long as they like.
double longestWait(ISlideBase *slide);

enum class Inherit {
    WhatIsStill, ///< as shows play it: placeholders with effects on the slide itself take none
    ToKeep ///< to be the slide's own from then on
};
/// Puts copies of what layout and master do with their placeholders before the slide's own effects, in their order; texts
/// take them by level. Gives the new ids. Nothing comes when the slide has taken them over already.
std::vector<int> inheritAnimation(KEzuOperation *timing, Inherit which);

/// The slide's animations as shows play them, without those from above that would keep its words from being seen; null when it inherits none.
std::unique_ptr<KEzuOperation> withInheritedEffects(ISlideBase *slide);

/// One effect that the slide has from its layout or master.
struct InheritedEffect {
    enum Part { Title, Body, Date, Footer, SlideNumber };
    bool isOfMaster;
    Part part;
    KEzuEffect effect;
};
/// Several on one paragraph count as one.
std::vector<InheritedEffect> listInheritedEffects(ISlideBase *slide);

/// What moves on a layout or master when a slide shows its shapes: all but placeholders, which the slide has itself, videos,
/// and what a click on one of the shapes plays. Null for nothing.
std::unique_ptr<KEzuOperation> effectsShownBelow(ISlideBase *page);
/// What is left of the page's timing without these: placeholders go on moving, ornaments lie still.
KEzuOperation withoutEffectsShownBelow(ISlideBase *page);
