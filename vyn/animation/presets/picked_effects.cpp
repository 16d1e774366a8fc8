/*
 * Keeps the animations of one shape in memory and gives copies of them to others. pickAnimations
 * takes over the whole timing of the page together with the id of the shape, and a later pick
 * replaces it. The other two functions turn a member of a group into its outermost group and paint
 * the effects onto a timing of its page; one only asks whether anything fits, the other stores the
 * result.
 */
#include "vyn/animation/presets/picked_effects.h"

#include "core/drawing/group_shape.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using drawing::AbstractShape;

namespace {

struct PickedAnimations {
    std::unique_ptr<KEzuOperation> slide; ///< as it was then
    unsigned shape = 0;
};

PickedAnimations &picked()
{
    // One for the whole program, which is how a pick reaches shapes on other pages.
    static PickedAnimations picked;
    return picked;
}

/// Null where nothing moves, as on notes pages.
ISlideBase *animatedPage(const AbstractShape *shape)
{
    ISlideBase *page = getSlideBase(shape);
    const int type = page ? page->getSlideLayer()->getLayerType() : 0;
    return type == LayerType::Slide || type == LayerType::SlideMaster || type == LayerType::SlideLayout ? page : nullptr;
}

AbstractShape *outermost(AbstractShape *shape)
{
    while (shape->isChildShape() && shape->parentGroup())
        shape = shape->parentGroup();
    return shape;
}

/// The shape that they come from has them already.
bool takesPicked(const ISlideBase *page, const AbstractShape *shape)
{
    const PickedAnimations &own = picked();
    // Page and id are compared together, since the same id on another page is another shape.
    return own.slide && (page != own.slide->slide() || shape->id() != own.shape);
}

}

bool pickAnimations(const AbstractShape *shape)
{
    ISlideBase *page = shape ? getSlideBase(shape) : nullptr;
    if (!page)
        return false;
    auto slide = std::make_unique<KEzuOperation>(page);
    const auto isAnimated = [id = shape->id()](const KEzuSequence &sequence) {
        return std::any_of(sequence.effects.begin(), sequence.effects.end(),
            [=](const KEzuEffect &effect) { return effect.shape() == id; });
    };
    // A shape without effects leaves the former pick as it was.
    if (std::none_of(slide->sequences.begin(), slide->sequences.end(), isAnimated))
        return false;
    picked() = { std::move(slide), shape->id() };
    return true;
}

bool suitPickedAnimations(AbstractShape *shape)
{
    shape = outermost(shape);
    ISlideBase *page = animatedPage(shape);
    if (!page || !takesPicked(page, shape))
        return false;
    // Tried out on a timing that is never stored, so the page doesn't change.
    KEzuOperation timing(page);
    return paintEffects(*picked().slide, picked().shape, &timing, shape) > 0;
}

HRESULT givePickedAnimations(AbstractShape *shape)
{
    shape = outermost(shape);
    ISlideBase *page = animatedPage(shape);
    if (!page)
        return E_FAIL;
    KEzuOperation timing(page);
    // Nothing is stored unless at least one effect was taken over.
    if (!takesPicked(page, shape) || !paintEffects(*picked().slide, picked().shape, &timing, shape))
        return S_FALSE;
    return timing.store();
}
