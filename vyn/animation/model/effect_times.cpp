#include "vyn/animation/model/effect_times.h"

#include "core/drawing/shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>
#include <map>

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
        if (effect.start() == KEzuEffect::OnClick || (sequence.trigger && times.empty())) {
            ++click;
            begin = end = 0;
        } else if (effect.start() == KEzuEffect::AfterPrevious) {
            begin = end;
        }
        const double whole = lengthOf(effect, slide);
        times.push_back({ effect.id(), click, begin, begin + effect.delay(), whole - effect.delay() });
        end = qMax(end, begin + (std::isfinite(whole) ? whole : firstPassOf(effect, slide)));
    }
    return times;
}

std::vector<std::pair<int, int>> foldableRuns(const std::vector<KEzuEffect> &effects)
{
    std::map<std::pair<unsigned, int>, std::pair<int, int>> texts;
    for (int i = 0; i < int(effects.size()); ++i) {
        const KEzuEffect &effect = effects[size_t(i)];
        if (effect.group() >= 0 && effect.target().firstParagraph >= 0)
            texts.emplace(std::make_pair(effect.shape(), effect.group()), std::make_pair(i, i)).first->second.second = i;
    }
    std::vector<std::pair<int, int>> found, runs;
    for (const auto &text : texts) {
        if (text.second.first < text.second.second)
            found.push_back(text.second);
    }
    std::sort(found.begin(), found.end());
    for (const auto &run : found) {
        if (!runs.empty() && run.first <= runs.back().second)
            runs.back().second = qMax(runs.back().second, run.second);
        else
            runs.push_back(run);
    }
    return runs;
}

drawing::AbstractShape *shapeOf(ISlideBase *slide, const KEzuEffect &effect)
{
    VynShapeTree *shapes = slide ? slide->getShapeTree() : nullptr;
    return shapes ? shapes->find(effect.shape()) : nullptr;
}
