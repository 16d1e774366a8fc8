#include "vyn/animation/presets/inherited_effects.h"

#include "core/text/text_frame.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>

static bool moves(const SlideTiming &timing, unsigned shape)
{
    return std::any_of(timing.sequences.begin(), timing.sequences.end(), [shape](const EffectSequence &sequence) {
        return std::any_of(sequence.effects.begin(), sequence.effects.end(),
            [shape](const AnimationEffect &effect) { return effect.target().shape == shape; });
    });
}

std::unique_ptr<SlideTiming> withInheritedEffects(ISlideBase *slide)
{
    // Almost no layout has any.
    bool isAny = false;
    for (ISlideBase *above = slide->getFollowedSlide(); above; above = above->getFollowedSlide())
        isAny |= timingMarkup(above) != nullptr;
    VynShapeTree *tree = isAny ? slide->getShapeTree() : nullptr;
    if (!tree)
        return nullptr;
    const auto own = timingOf(slide);
    /// A placeholder of the slide, and the one above it whose effects it takes.
    struct Heir {
        int pagesAbove, position; ///< of the first effect on that page
        VynIndividualShape *shape;
        const VynIndividualShape *above;
    };
    std::vector<Heir> heirs;
    for (int i = 0; i < tree->childCount(); ++i) {
        auto *shape = dynamic_cast<VynIndividualShape *>(tree->childAt(i));
        const bool isFilled = shape && shape->isPlaceholder() && (!shape->hasTextFrame() || shape->textFrame()->hasText() || shape->isPicture());
        if (!isFilled || moves(*own, shape->id()))
            continue;
        int pagesAbove = 1;
        for (const VynIndividualShape *above = shape->follow(); above; above = above->follow(), ++pagesAbove) {
            ISlideBase *page = above->getSlideBase();
            const auto timing = page ? timingOf(page) : nullptr;
            if (!timing || !moves(*timing, above->id()))
                continue;
            const auto &effects = timing->sequences.front().effects;
            const auto first = std::find_if(effects.begin(), effects.end(), [above](const AnimationEffect &effect) { return effect.target().shape == above->id(); });
            heirs.push_back({ pagesAbove, int(first - effects.begin()), shape, above });
            break;
        }
    }
    // They play as they do there, those of the master first.
    std::stable_sort(heirs.begin(), heirs.end(), [](const Heir &a, const Heir &b) {
        return a.pagesAbove != b.pagesAbove ? a.pagesAbove > b.pagesAbove : a.position < b.position;
    });
    auto all = std::make_unique<SlideTiming>(slide);
    int count = 0;
    for (const Heir &heir : heirs)
        count += paintEffects(*timingOf(heir.above->getSlideBase()), heir.above->id(), all.get(), heir.shape);
    if (!count)
        return nullptr;
    auto &main = all->sequences.front().effects;
    std::rotate(main.begin(), main.begin() + int(own->sequences.front().effects.size()), main.end());
    return all;
}

std::unique_ptr<SlideTiming> effectsShownBelow(ISlideBase *page)
{
    const VynShapeTree *tree = timingMarkup(page) ? page->getShapeTree() : nullptr;
    if (!tree)
        return nullptr;
    auto timing = std::make_unique<SlideTiming>(page);
    timing->sequences.resize(1);
    auto &effects = timing->sequences.front().effects;
    const auto isElsewhere = [tree](const AnimationEffect &effect) {
        const drawing::AbstractShape *shape = tree->find(effect.target().shape);
        const auto *individual = dynamic_cast<const VynIndividualShape *>(shape);
        return !shape || (individual && individual->isPlaceholder()) || effect.kind() == AnimationEffect::Verb
            || effect.kind() == AnimationEffect::Media;
    };
    effects.erase(std::remove_if(effects.begin(), effects.end(), isElsewhere), effects.end());
    return effects.empty() ? nullptr : std::move(timing);
}
