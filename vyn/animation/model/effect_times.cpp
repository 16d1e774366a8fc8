#include "vyn/animation/model/effect_times.h"

#include "core/drawing/shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>

std::vector<EffectTime> effectTimes(const KEzuSequence &sequence, ISlideBase *slide)
{
    std::vector<EffectTime> times;
    int click = 0;
    double begin = 0, end = 0; // of those that start together, after the click
    for (const KEzuEffect &effect : sequence.effects) {
        if (effect.start() == KEzuEffect::OnClick || (sequence.trigger && times.empty())) {
            ++click;
            begin = end = 0;
        } else if (effect.start() == KEzuEffect::AfterPrevious) {
            begin = end;
        }
        const double whole = lengthOf(effect, slide);
        times.push_back({ effect.id(), click, begin, begin + effect.delay(), whole - effect.delay() });
        // What never ends gives way after its first pass.
        end = qMax(end, begin + (std::isfinite(whole) ? whole : effect.delay() + effect.duration()));
    }
    return times;
}

drawing::AbstractShape *shapeOf(ISlideBase *slide, const KEzuEffect &effect)
{
    VynShapeTree *shapes = slide ? slide->getShapeTree() : nullptr;
    return shapes ? shapes->find(effect.target().shape) : nullptr;
}
