#pragma once
#include "vyn/animation/model/effect_times.h"

#include <QString>

#include <vector>

struct EffectCatalogueEntry;

/// One effect as the list shows it. Times are seconds.
struct ItemEffectInfo {
    int id = 0;
    int click = 0; ///< as EffectTime
    KEzuEffect::Start start = KEzuEffect::OnClick;
    int kind = 0;
    const EffectCatalogueEntry *preset = nullptr; ///< null for effects that we don't know by name
    QString effect {}, target {}, object {}; ///< names; the object is the shape of the target
    bool isWhole = true; ///< not a part of a text
    int run = 0; ///< effects that fold into one line have one number; 0: stands alone
    std::pair<unsigned, int> text {}; ///< which text that is: shape and group

    double earliest = 0, begin = 0, length = 0; ///< after the click; the length may be Endless
    double duration = 0; ///< of one pass, there and back
    double passes = 1;
    bool turnsBack = false;
    int pieces = 1; ///< letters or words that come one after the other
    double wait = 0; ///< from one to the next
    bool areWords = false;

    friend bool operator==(const ItemEffectInfo &a, const ItemEffectInfo &b);
};

struct AnimationGroup {
    QString title {}; ///< what begins it; empty for the slide's own sequence
    std::vector<ItemEffectInfo> rows {};
    std::vector<std::pair<int, int>> folds {}; ///< first and last rows of what folds into one line; inner ones behind the outer one

    friend bool operator==(const AnimationGroup &a, const AnimationGroup &b) { return a.title == b.title && a.rows == b.rows; }
};

/// One for each sequence, the slide's own first.
std::vector<AnimationGroup> effectRows(ISlideBase *slide, const KEzuOperation &timing);

/// An effect that comes from the slide's layout or master.
struct InheritedEffectRecord {
    bool isOfMaster = false;
    int kind = 0;
    KEzuEffect::Start start = KEzuEffect::OnClick;
    const EffectCatalogueEntry *preset = nullptr;
    QString place {}; ///< "Layout: Title"

    friend bool operator==(const InheritedEffectRecord &a, const InheritedEffectRecord &b)
    {
        return a.isOfMaster == b.isOfMaster && a.kind == b.kind && a.start == b.start && a.preset == b.preset && a.place == b.place;
    }
};
std::vector<InheritedEffectRecord> inheritedRows(ISlideBase *slide);

/// What people choose of the time that an effect takes: nothing, how fast it is, or how long it lasts.
enum class Pace { None, Speed, Duration };
Pace effectTimingKind(const KEzuEffect &effect);
/// It can begin and end smoothly, or go back at its end.
bool effectHasSmoothStartEnd(const KEzuEffect &effect);
bool effectHasAutoReverse(const KEzuEffect &effect);

/// "Fly In" or "Custom".
QString effectCatalogueName(const EffectCatalogueEntry *preset);
QString startKindHint(KEzuEffect::Start start);
/// Of one pass, in seconds, or what stands for the end of the slide and the next click.
constexpr double LastsOn = -1, LastsUntilClick = -3;
double secondsOf(const KEzuEffect &effect);
void setSeconds(KEzuEffect *effect, double seconds);

/// "1.5 sec" or "01:15.0 sec"
QString textOfSeconds(double seconds);
