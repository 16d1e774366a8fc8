#pragma once
#include <set>
#include <vector>

class KEzuOperation;

/// How a slide plays a video or sound of its own.
struct KMovieInformation {
    bool startsByItself = false, loops = false;
    enum Place { Last, BeforeClicks, First } place = Last; ///< of its start among other effects, when it is set; nobody reads it back
    bool isHidden = false; ///< while it doesn't play
    bool rewinds = false;
    int slides = 1; ///< how many it goes on for
    double volume = 0.5; ///< 0 to 1
    bool isMuted = false; ///< the volume waits for it to be heard again
    bool fillsScreen = false; ///< a video in the show
};

inline constexpr int AllSlides = 999; ///< more than most presentations have, as files say it

KMovieInformation mediaPlayback(KEzuOperation &timing, unsigned shape);
/// Other effects wait for it as long as it plays: its cut may have changed.
void setMediaLength(KEzuOperation &timing, unsigned shape, double milliseconds);
/// With the effects that begin it, alone or with a click on it. milliseconds: how long the medium takes.
void setMediaPlayback(KEzuOperation &timing, unsigned shape, bool isVideo, const KMovieInformation &playback, double milliseconds);
/// How many slides a medium of the slide `own` goes on for, now that others came, went or moved: it ends with the same one, or with the
/// last that is left of those it played on. By ids; moved: those that were taken elsewhere; music: those where music begins that
/// goes on behind them.
int keptSpan(int slides, int own, const std::vector<int> &before, const std::vector<int> &now, const std::set<int> &moved,
    const std::set<int> &music);
