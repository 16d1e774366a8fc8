/*
 * Searches the animations of a page for what older programs can't play. One function goes through
 * the markup of the timing, the other through the effects of its sequences, whose targets it looks
 * up in the shape tree. Without a timing both give false.
 */
#include "vyn/io/compatibility/animation_compatibility.h"

#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layout.h"

bool KAnimCompatibilityHelper::hasP14Anim(ISlideBase *page)
{
    const std::shared_ptr<const MarkupElement> timing = timingMarkup(page);
    bool isThere = false;
    if (timing) {
        timing->visit([&](const MarkupElement &element) {
            isThere = isThere || element.name.startsWith("p14:") || element.has("p14:presetBounceEnd");
        });
    }
    return isThere;
}

bool KAnimCompatibilityHelper::needExportAnimation12(ISlideBase *page, const std::function<bool(const drawing::AbstractShape *)> &isReplaced)
{
    const std::shared_ptr<const KEzuOperation> timing = page ? timingOf(page) : nullptr;
    VynShapeTree *tree = timing ? page->getShapeTree() : nullptr;
    if (!tree)
        return false;
    const bool isLayout = dynamic_cast<ISlideLayout *>(page);
    const auto isNew = [&](const KEzuEffect &effect) {
        const EffectCatalogueEntry *preset = presetOf(effect);
        // Comes before the look-up of the shape, so it counts even where the target isn't in the
        // tree.
        if (preset && preset->number == DynamicNumberEffect)
            return true;
        const EffectTarget target = effect.target();
        const drawing::AbstractShape *shape = tree->find(target.shape);
        if (!shape)
            return false;
        if (isLayout && !shape->isGroupShape() && shape->isPlaceholder())
            return true;
        // Paragraph 0 of a shape counts only if isReplaced says so; without a paragraph (-1) a
        // named part of a graphic decides.
        return target.firstParagraph >= 0 ? isReplaced && isReplaced(shape) : !target.graphic.name.isEmpty();
    };
    for (const KEzuSequence &sequence : timing->sequences) {
        if (std::any_of(sequence.effects.begin(), sequence.effects.end(), isNew))
            return true;
    }
    return false;
}
