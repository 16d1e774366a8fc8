#include "vyn/application/designs/design_copy.h"

#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;

/// The masters, and each layout with the one that answers to it.
static std::vector<std::pair<IMasterBase *, IMasterBase *>> matches(IMaster *source, IMaster *target)
{
    std::vector<std::pair<IMasterBase *, IMasterBase *>> pairs { { source, target } };
    for (int i = 0; i < source->followLayoutCount(); ++i) {
        ISlideLayout *layout = source->followLayout(i);
        if (ISlideLayout *match = layoutLike(target, layout))
            pairs.emplace_back(layout, match);
    }
    return pairs;
}

static void copyDrawnShapes(ISlideBase *from, ISlideBase *to)
{
    const auto isDrawn = [](drawing::AbstractShape *shape) { return shape->isUserDrawn() && !shape->isPlaceholder(); };
    ShapeCopies copies;
    for (const drawing::AbstractShape *shape : collectSlideShapes(from, isDrawn)) {
        if (drawing::AbstractShape *copy = copyShapeTo(to, shape)) {
            copy->setUserDrawn(true);
            noteCopies(shape, copy, &copies);
        }
    }
    if (!copies.empty())
        animateCopies(KEzuOperation(from), copies, to, false);
}

static void copyHeadersFooters(ISlideBase *from, ISlideBase *to)
{
    tv_stdptr<IHeaderFooter> shown, target;
    if (SUCCEEDED(from->getHeadersFooters(shown.put())) && SUCCEEDED(to->getHeadersFooters(target.put()))) {
        target->SetDateFlag(shown->GetDateFlag());
        target->SetFooterFlag(shown->GetFooterFlag());
        target->SetHeaderFlag(shown->GetHeaderFlag());
        target->SetSlideNumberFlag(shown->GetSlideNumberFlag());
    }
    for (const VynIndividualShape *placeholder : slidePlaceholders(from)) {
        VynIndividualShape *same = isHeaderFooterPlaceholder(placeholder)
            ? GetPlaceholderShape(to, placeholder->placeholderType())
            : nullptr;
        if (same)
            copyPlaceholderWords(placeholder, same);
    }
}

HRESULT copyDesignShape(IMaster *source, IMaster *target)
{
    if (!source || !target || source == target)
        return E_FAIL;
    for (const auto &[from, to] : matches(source, target)) {
        copyDrawnShapes(from, to);
        copyHeadersFooters(from, to);
    }
    return S_OK;
}

HRESULT copyDesignTrans(IMaster *source, IMaster *target)
{
    if (!source || !target || source == target)
        return E_FAIL;
    for (const auto &[from, to] : matches(source, target)) {
        const KEzuSlideTransition transition = slideTransition(from);
        if (transition.effect != TransitionEffect::None && slideTransition(to).effect == TransitionEffect::None)
            setSlideTransition(to, transition);
    }
    return S_OK;
}
