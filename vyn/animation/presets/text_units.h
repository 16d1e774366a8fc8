#pragma once
#include "vyn/animation/model/slide_timing.h"

/// How long letters or words wait for each other.
struct TextDelay {
    bool isTime = false; ///< milliseconds; else a part of the duration
    double value = 0;
};
/// What suits the effect: those that take no time, or don't end, count in time.
TextDelay usualTextDelay(const KEzuEffect &effect);
TextDelay textDelay(const KEzuEffect &effect);
/// With the usual delay.
void setTextUnit(KEzuEffect *effect, KEzuEffect::TextUnit unit);
void setTextDelay(KEzuEffect *effect, double value);

/// A text can't come letter by letter in one effect and at once in another one: others on the same paragraph follow.
void SetTextUnitOnParagraph(KEzuOperation *timing, int id, KEzuEffect::TextUnit unit);
/// The same when an effect is new: it follows the others, unless it brings letters or words itself.
void SyncTextUnit(KEzuOperation *timing, int id);
