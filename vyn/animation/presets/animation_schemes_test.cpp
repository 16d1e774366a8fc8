/*
 * Applies each scheme in turn to a slide with a title, text and one other animated shape, and
 * expects to recognize the same number again. It then covers scheme 0, a number out of range,
 * undo, an effect changed by hand, and a slide without placeholders. The parts build on each
 * other: each starts from the state that the one before left.
 */
#include "vyn/animation/presets/animation_schemes.h"

#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

TEST_F(ShapesTest, animationSchemesAreAppliedAndKnownAgain)
{
    // Three paragraphs in 13 characters, so that schemes working by paragraph have more than one
    // to move.
    for (VynIndividualShape *shape : slidePlaceholders(slide()))
        shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"one\rtwo\rthree", 13, nullptr, 0);
    const auto star = box();
    // The box is no placeholder, so its effect has to outlast each scheme and stay last.
    const unsigned other = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1)->id();
    KEzuOperation timing(slide());
    addPreset(&timing, getCoreShapeOfApiShape(star.get()), *findEffectCatalogueEntry(KEzuEffect::Entrance, 1));
    timing.store();
    const auto apply = [&](int scheme) {
        KTransToolGuard step(&presentation->undo(), u"scheme");
        const HRESULT hr = applyAnimationScheme(slide(), scheme);
        // Only a scheme that was applied leaves an undo step, which the undo after the refused one
        // depends on.
        step.done = SUCCEEDED(hr);
        return hr;
    };
    for (int scheme = 1; scheme <= AnimationSchemeCount; ++scheme) {
        SCOPED_TRACE(scheme);
        EXPECT_FALSE(animationSchemeName(scheme).isEmpty());
        ASSERT_EQ(apply(scheme), S_OK);
        EXPECT_EQ(recognizeAnimationScheme(slide()), scheme) << slideTransition(slide()).effect;
        const SlideTimeLine line(slide());
        EXPECT_GE(line.stepCount(), 2);
        const auto &effects = timingOf(slide())->sequences[0].effects;
        EXPECT_EQ(effects.back().shape(), other) << "other shapes move after them";
        bool isOver = false; // nothing comes after what goes
        for (const KEzuEffect &effect : effects) {
            // Exits belong at the end of the scheme, so no emphasis may follow one.
            EXPECT_FALSE(isOver && effect.kind() == KEzuEffect::Emphasis);
            isOver |= effect.kind() == KEzuEffect::Exit;
        }
    }
    EXPECT_EQ(animationSchemeTip(21), "Slide Transition: Push Right\nTitle: Fly In\nBody: Unfold") << "not just any push";
    EXPECT_EQ(apply(0), S_OK);
    EXPECT_EQ(recognizeAnimationScheme(slide()), 0);
    // What remains is the effect of the box.
    EXPECT_EQ(timingOf(slide())->sequences[0].effects.size(), 1u);
    EXPECT_EQ(apply(AnimationSchemeCount + 1), E_INVALIDARG);
    // The refused scheme made no step, so this takes back scheme 0 and the last scheme of the loop
    // is there again.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(recognizeAnimationScheme(slide()), AnimationSchemeCount);
    KEzuOperation changed(slide());
    // One delay that differs from the table is enough for the page to match no scheme.
    changed.sequences[0].effects.front().setDelay(100);
    changed.store();
    EXPECT_EQ(recognizeAnimationScheme(slide()), -1);

    {
        KTransToolGuard step(&presentation->undo(), u"blank");
        for (VynIndividualShape *shape : slidePlaceholders(slide()))
            slide()->getShapeTree()->removeChild(shape);
        step.done = 1;
    }
    // With nothing left to move, a scheme other than 0 must name a transition, or applying it
    // gives E_FAIL.
    for (const int scheme : { 3, 23, 0 }) {
        ASSERT_EQ(apply(scheme), S_OK);
        EXPECT_EQ(recognizeAnimationScheme(slide()), scheme) << "the transition tells it";
    }
}
