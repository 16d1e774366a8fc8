#include "vyn/model/design/slide_fonts.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/smartart/diagram.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::GroupShape;

QString bodyFont(ISlideBase *page)
{
    const drawing::ThemeFontScheme *fonts = page->getThemeAgent() ? page->getThemeAgent()->fontScheme() : nullptr;
    return fonts ? fonts->minorFont().latinFont().typeface : QString();
}

void followFont(drawing::AbstractShape *shape, const QString &before, const QString &now)
{
    // Other programs measure letters a little otherwise. What they found stays as long as it would do here, too.
    constexpr double Alike = 0.1;
    auto *group = dynamic_cast<GroupShape *>(shape);
    if (before == now)
        return;
    if (!group)
        return fitText(shape);
    if (!group->hasSmartArt()) {
        for (int i = 0; i < group->childCount(); ++i)
            followFont(group->childAt(i), before, now);
        return;
    }
    drawing::smartart::Diagram diagram(group);
    if (diagram.isUnderstood() && (diagram.hasLettersFor(before) || !diagram.hasLettersFor(now, Alike)))
        diagram.apply();
}

void fitPlaceholderTexts(ISlideBase *slide)
{
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide))
        fitText(shape);
}

static void followFont(ISlideBase *slide, const QString &before)
{
    const VisualsForNow measured(slide->getSlideLayer());
    followFont(slide->getShapeTree(), before, bodyFont(slide));
}

void followDesign(ISlideBase *slide, const QString &fontBefore)
{
    if (bodyFont(slide) != fontBefore)
        followFont(slide, fontBefore);
    else
        fitPlaceholderTexts(slide);
}

SlideFonts::SlideFonts(IPresentation *presentation)
{
    for (int i = 0; ISlide *slide = presentation ? presentation->slides()->item(i) : nullptr; ++i)
        m_before.emplace_back(slide, bodyFont(slide));
}

void SlideFonts::follow() const
{
    for (const auto &[slide, font] : m_before)
        followFont(slide, font);
}
