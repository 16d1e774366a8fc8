/*
 * Puts one effect at a time on the first shape of a slide or a layout, stores the timing and
 * compares both answers about older programs with a table. The timing has to be stored before the
 * questions, since they are asked of the page and not of the effect.
 */
#include "vyn/io/compatibility/animation_compatibility.h"

#include "core/store/trans_guard.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

#include <gtest/gtest.h>

TEST(AnimationCompatibility, knowsWhatOlderProgramsMiss)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlideBase *slide = presentation->coreDocument()->slides()->item(0);
    ISlideBase *layout = presentation->coreDocument()->designs()->masterItem(0)->followLayout(0);
    constexpr int Fade = 10;
    // isNew is the answer expected of needExportAnimation12 and isNewest that of hasP14Anim;
    // paragraph -1 means the whole shape.
    const struct {
        const char *what;
        ISlideBase *page;
        int effect, paragraph;
        bool bounces, isReplaced, isNew, isNewest;
    } cases[] = {
        { "a fading title", slide, Fade, -1, false, true, false, false },
        { "a counting number", slide, DynamicNumberEffect, -1, false, false, true, false },
        { "a paragraph", slide, Fade, 0, false, false, false, false },
        { "a paragraph of what becomes a picture", slide, Fade, 0, false, true, true, false },
        { "a placeholder of a layout", layout, Fade, -1, false, false, true, false },
        { "a bounce", slide, Fade, -1, true, false, false, true },
    };
    for (const auto &c : cases) {
        KTransToolGuard step(&presentation->undo(), u"Animate");
        KEzuOperation timing(c.page);
        KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, c.effect), { c.page->getShapeTree()->childAt(0)->id(), c.paragraph, c.paragraph });
        // hasP14Anim asks only whether the attribute is there, so its value doesn't matter; it has
        // to be in the markup before the timing is stored.
        if (c.bounces)
            effect.markup().find("p:cTn")->set("p14:presetBounceEnd", 40000);
        timing.insert(effect);
        timing.store();
        // The callback answers with the flag of the case, whichever shape it gets. The first case
        // sets it without a paragraph and so shows that a replaced shape alone isn't enough.
        EXPECT_EQ(c.isNew, KAnimCompatibilityHelper::needExportAnimation12(c.page, [&](const drawing::AbstractShape *) { return c.isReplaced; })) << c.what;
        EXPECT_EQ(c.isNewest, KAnimCompatibilityHelper::hasP14Anim(c.page)) << c.what;
    }
}
