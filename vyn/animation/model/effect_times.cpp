/*
 * Works out when the effects of a sequence play, and which of them a list can fold into one line.
 * effectTimes goes through the sequence once and carries the click, the common begin and the
 * latest end from effect to effect. foldableRuns numbers the texts, notes the last place of each
 * and lets RunFinder look for runs, outer ones before those inside them.
 */
#include "vyn/animation/model/effect_times.h"

#include "core/drawing/shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

/// In an empty placeholder it ends at once, but people see and arrange what it will do there.
static KEzuEffect withText(const KEzuEffect &effect)
{
    KEzuEffect whole = effect;
    if (effect.waitsForContent())
        whole.markup().child("p:cTn")->removeChildren("p:endCondLst");
    return whole;
}

std::vector<EffectTime> effectTimes(const KEzuSequence &sequence, ISlideBase *slide)
{
    std::vector<EffectTime> times;
    int click = 0;
    double begin = 0, end = 0; // of those that start together, after the click
    for (const KEzuEffect &own : sequence.effects) {
        const KEzuEffect effect = withText(own);
        // The first effect of a sequence with a trigger counts as a click, whatever its own start
        // says.
        if (effect.start() == KEzuEffect::OnClick || (sequence.trigger && times.empty())) {
            ++click;
            begin = end = 0;
        } else if (effect.start() == KEzuEffect::AfterPrevious) {
            begin = end;
        }
        // The delay is part of whole, hence the subtraction. An effect that waits for one of 500,
        // with delay 200 and 1000 of play, begins at 700 and moves end to 1700.
        const double whole = lengthOf(effect, slide);
        times.push_back({ effect.id(), click, begin, begin + effect.delay(), whole - effect.delay() });
        // An endless effect counts with its first pass, or what comes after it would never get a
        // finite begin.
        end = qMax(end, begin + (std::isfinite(whole) ? whole : firstPassOf(effect, slide)));
    }
    return times;
}

namespace {

/// Looks for runs among effects that are known by the text that they belong to; -1: to none.
struct RunFinder {
    std::vector<int> texts;
    std::vector<int> last {}; ///< place of each text
    std::set<int> found {}; ///< texts
    std::vector<std::pair<int, int>> runs {};

    void findIn(int from, int to)
    {
        for (int i = from; i < to; ++i) {
            const int own = texts[size_t(i)];
            // The last place in range is to itself. A text with no further part makes no run, and
            // one that reaches beyond the range can't make one inside it.
            if (own < 0 || last[size_t(own)] == i || last[size_t(own)] > to)
                continue;
            found.insert(own);
            int end = last[size_t(own)];
            // It holds the whole of each text that it touches.
            for (int other = i; other <= end; ++other) {
                // Texts found before don't stretch the run. In ABABA the inner run of B, 1 to 3,
                // holds an A whose last place, 4, would push it out of range.
                if (texts[size_t(other)] >= 0 && !found.count(texts[size_t(other)]))
                    end = std::max(end, last[size_t(texts[size_t(other)])]);
            }
            // In ABCBAC the B inside the run of A touches C, which ends at 5, behind the inner
            // range of 1 to 3. So B gets no run of its own.
            if (end > to)
                continue;
            runs.emplace_back(i, end);
            int first = i + 1, behind = last[size_t(own)];
            while (first < behind && texts[size_t(first)] == own)
                ++first;
            while (first < behind && texts[size_t(behind)] == own)
                --behind;
            findIn(first, behind);
            i = end;
        }
    }
};

}

std::vector<std::pair<int, int>> foldableRuns(const std::vector<KEzuEffect> &effects)
{
    std::map<std::pair<unsigned, int>, int> numbers;
    RunFinder finder;
    for (int i = 0; i < int(effects.size()); ++i) {
        const KEzuEffect &effect = effects[size_t(i)];
        const bool isOfText = effect.group() >= 0 && effect.target().firstParagraph >= 0;
        // A known text keeps its number and a new one gets the count so far, so numbers are places
        // in last.
        const int text = isOfText ? numbers.emplace(std::make_pair(effect.shape(), effect.group()), int(numbers.size())).first->second : -1;
        finder.texts.push_back(text);
        finder.last.resize(numbers.size());
        if (isOfText)
            finder.last[size_t(text)] = i;
    }
    finder.findIn(0, int(effects.size()) - 1);
    return finder.runs;
}

drawing::AbstractShape *shapeOf(ISlideBase *slide, const KEzuEffect &effect)
{
    VynShapeTree *shapes = slide ? slide->getShapeTree() : nullptr;
    return shapes ? shapes->find(effect.shape()) : nullptr;
}
