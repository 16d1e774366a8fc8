#include "vyn/animation/model/shape_effects.h"

#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/sounds.h"

int copyShapeEffects(const SlideTiming &source, unsigned shape, SlideTiming *to, unsigned copy)
{
    // It may be the one that grows.
    const std::vector<EffectSequence> sequences = source.sequences;
    const SlideTiming &from = source;
    std::vector<std::pair<int, int>> groups; ///< old and new ones
    int count = 0;
    for (const EffectSequence &sequence : sequences) {
        // A click on the shape itself becomes one on its copy.
        const unsigned trigger = sequence.trigger == shape ? copy : sequence.trigger;
        for (const AnimationEffect &effect : sequence.effects) {
            if (effect.target().shape != shape)
                continue;
            AnimationEffect own = effect;
            EffectTarget target = own.target();
            target.shape = copy;
            const SlideSound sound = from.soundOf(effect);
            const MarkupElement *build = from.build(effect);
            own.setTarget(target);
            if (effect.group() >= 0) {
                int group = -1;
                for (const auto &pair : groups)
                    group = pair.first == effect.group() ? pair.second : group;
                if (group < 0) {
                    group = to->freeGroup(copy);
                    groups.emplace_back(effect.group(), group);
                }
                own.setGroup(group);
            }
            EffectSequence &place = to->sequenceOf(trigger);
            AnimationEffect &made = to->insert(std::move(own), int(&place - to->sequences.data()));
            if (build) {
                MarkupElement kept = *build;
                kept.set("spid", copy).set("grpId", made.group());
                to->ensureBuild(made) = std::move(kept);
            }
            if (sound.kind == SlideSound::Plays)
                to->setSound(made, sound);
            ++count;
        }
    }
    return count;
}
