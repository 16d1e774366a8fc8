#pragma once
#include "vyn/animation/timing/slide_transition.h"

#include <vector>

/// One of the effects that people choose from.
struct TransitionChoice {
    const char *kind; ///< of the first of several that belong together; null for the others
    int effect;
    int duration; ///< milliseconds that suit it; -1: none in particular
    const char *name;
    const char *detail; ///< says more

    /// In the language of the window.
    QString shownKind() const;
    QString shownName() const;
    QString shownDetail() const;
};

/// Null for effects that aren't offered.
const TransitionChoice *findTransition(int effect);
/// The first of each kind, which is the usual one, in the order of the gallery.
std::vector<const TransitionChoice *> transitionKinds();
/// Those of the kind that the effect belongs to.
std::vector<const TransitionChoice *> transitionsLike(int effect);
/// The first of its kind; null likewise.
const TransitionChoice *kindOfTransition(int effect);

/// With the duration that suits the effect, when it is another one than before.
void setEffect(KEzuSlideTransition *transition, int effect);
/// Milliseconds; programs that know no durations get the nearest speed.
void setDuration(KEzuSlideTransition *transition, int duration);
