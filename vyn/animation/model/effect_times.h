#pragma once
#include "vyn/animation/model/slide_timing.h"

namespace drawing {
class AbstractShape;
}

/// When an effect plays, as lists and marks tell it.
struct EffectTime {
    int id = 0;
    int click = 0; ///< which one begins it, counted from 1 in its sequence; 0: the slide itself
    double earliest = 0; ///< milliseconds after that click, without its own delay
    double begin = 0; ///< with it
    double length = 0; ///< of all repetitions together; may be Endless
};

/// In the order of the effects. slide: as in lengthOf.
std::vector<EffectTime> effectTimes(const KEzuSequence &sequence, ISlideBase *slide);

/// First and last places of effects that a list folds into one line: those of one text that were made together, with all
/// that stands between them. Those between the first and last parts of another text stand behind that one.
std::vector<std::pair<int, int>> foldableRuns(const std::vector<KEzuEffect> &effects);

/// Null when the shape is gone.
drawing::AbstractShape *shapeOf(ISlideBase *slide, const KEzuEffect &effect);
