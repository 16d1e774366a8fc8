#pragma once
#include "vyn/animation/timing/sounds.h"
#include "vyn/animation/timing/transition_effects.h"

#include <functional>

struct ISlideBase;

/// How a slide comes into view in the show, and when the next one follows. A slide keeps this as it stands in its file,
/// so that what is not told here survives.
struct KEzuSlideTransition {
    enum Speed { Slow = 1, Medium = 2, Fast = 3 };

    int effect = TransitionEffect::None;
    int speed = Fast;
    int duration = -1; ///< milliseconds; -1: as the speed says
    bool advanceOnClick = true;
    int advanceTime = -1; ///< milliseconds; -1: the slide stays until somebody goes on
    KEzuSoundEffect sound {};
    int restingTime = 0; ///< milliseconds: the advance time that comes back when the slide follows by itself again
    int scriptNumber = 0; ///< that a script gave for the effect and reads again; 0: the effect's own

    /// Milliseconds, also while it doesn't count.
    int timeToAdvance() const { return advanceTime >= 0 ? advanceTime : restingTime; }
    void setTimeToAdvance(int time) { (advanceTime >= 0 ? advanceTime : restingTime) = time; }
    void setAdvancesByItself(bool on)
    {
        const int time = timeToAdvance();
        advanceTime = on ? time : -1;
        restingTime = on ? 0 : time;
    }
    /// Milliseconds.
    int length() const { return duration >= 0 ? duration : speed == Slow ? 1000 : speed == Medium ? 750 : 500; }
    /// In files. LibreOffice takes the time of a slide without an effect only beside a length.
    bool tellsLength() const { return duration >= 0 || (!effect && advanceTime >= 0); }
    friend bool operator==(const KEzuSlideTransition &a, const KEzuSlideTransition &b)
    {
        return a.effect == b.effect && a.speed == b.speed && a.duration == b.duration
            && a.advanceOnClick == b.advanceOnClick && a.advanceTime == b.advanceTime && a.restingTime == b.restingTime
            && a.scriptNumber == b.scriptNumber && a.sound == b.sound;
    }
};

/// The effect that is seen where a script gives this number: those that no file knows fade.
int transitionOfNumber(int number);

/// What waits in a transition until somebody switches it on again, as the extension that files hold. Empty for nothing.
QString restingExtension(const KEzuSlideTransition &transition);

/// The defaults for a slide without a transition.
KEzuSlideTransition slideTransition(ISlideBase *slide);
/// Something moves on the slide, or as it comes.
bool hasSlideEffects(ISlideBase *slide);
/// Some of its objects do.
bool hasSlideAnimation(ISlideBase *slide);
/// Within the caller's step.
HRESULT setSlideTransition(ISlideBase *slide, const KEzuSlideTransition &transition);
/// The same change for all that follow a master or layout. Within the caller's step.
HRESULT changeTransition(ISlideBase *page, const std::function<void(KEzuSlideTransition &)> &change);
/// A new slide comes into view with the effect of its layout, or the master's. Within the caller's step.
HRESULT inheritTransition(ISlideBase *slide);

namespace xml {
class Reader;
}
namespace zav {
class RawParts;
}
/// The file that an element of kept markup names; kind None when it isn't there. place: where the markup is kept.
KEzuSoundEffect keptSound(const xml::Reader &reader, const zav::RawParts &parts, const char *place);
/// Views hear of it: thumbnails mark slides on which something moves.
HRESULT setKeptParts(ISlideBase *slide, zav::RawParts parts);
