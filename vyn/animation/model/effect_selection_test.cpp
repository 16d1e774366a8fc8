/*
 * Tests how effects follow the selection of each window, and which ones removeEffects offers next.
 * Both tests give a text of two paragraphs a preset by paragraph, which makes three effects. The
 * first then changes shapes, letters and choices in two windows, and the second takes effects out
 * of a folded and an unfolded text.
 */
#include "vyn/animation/model/effect_selection.h"

#include "core/text/text_frame.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/slides/slide_selections.h"

using drawing::AbstractShape;

TEST_F(ShapesTest, effectsFollowWhatEachWindowSelects)
{
    constexpr int Here = 91, There = 92;
    const auto added = [this] {
        box();
        return slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    };
    AbstractShape *list = added(), *star = added();
    drawing::AbstractTextFrame *frame = list->makeTextFrame();
    frame->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
    KEzuOperation timing(slide());
    const EffectCatalogueEntry &fade = *findEffectCatalogueEntry(KEzuEffect::Entrance, 10);
    const std::vector<int> ofList = addPreset(&timing, list, fade, TextBuild::ByParagraph), ofStar = addPreset(&timing, star, fade);
    ASSERT_EQ(ofList.size(), 3u);
    // selectedEffects reads the slide through timingOf and isn't given this operation, so the
    // effects are stored first.
    timing.store();

    SlideSelection &here = *slideSelection(slide(), Here), &there = *slideSelection(slide(), There);
    const auto select = [&](int window, AbstractShape *shape) { slide()->getShapeTree()->getSelection(window)->selectModel(shape, ReplaceSelection); };
    select(Here, list);
    select(There, star);
    EXPECT_EQ(selectedEffects(here), ofList);
    EXPECT_EQ(selectedEffects(there), ofStar);
    // The choice lies in the SlideSelection of one window, so the other window keeps its answer.
    chooseEffects(&here, { ofList[1] });
    EXPECT_EQ(selectedEffects(here), std::vector<int> { ofList[1] });
    EXPECT_EQ(selectedEffects(there), ofStar);
    EXPECT_FALSE(areChosenAlone(here));
    // The call after this sees another shape and clears the choice, so going back to the list
    // gives all three effects.
    select(Here, star);
    EXPECT_EQ(selectedEffects(here), ofStar);
    select(Here, list);
    EXPECT_EQ(selectedEffects(here), ofList) << "the choice went with the selection";

    auto *letters = dynamic_cast<drawing::TextSelection *>(frame->getSelection(Here));
    ASSERT_TRUE(letters);
    letters->selectModel(frame, ReplaceSelection);
    // The paragraphs span 0 to 4 and 4 to 8, so this range touches the second alone.
    letters->setTextRange(5, 6);
    EXPECT_EQ(selectedEffects(here), std::vector<int> { ofList[2] }) << "only the second line";
    // A caret selects no paragraph, so the whole shape counts again.
    letters->setTextRange(5, 5);
    EXPECT_EQ(selectedEffects(here), ofList);

    slide()->getShapeTree()->getSelection(There)->clearSelectionContent();
    // The order matters: the choice is stored with no shapes. Made before the clearing, it would
    // be dropped because the targets differ.
    chooseEffects(&there, ofStar);
    EXPECT_TRUE(areChosenAlone(there));
}

TEST_F(ShapesTest, deletingEffectsGoesOnLineByLine)
{
    box();
    AbstractShape *list = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    list->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
    KEzuOperation timing(slide());
    const std::vector<int> ids = addPreset(&timing, list, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10), TextBuild::ByParagraph);
    ASSERT_EQ(ids.size(), 3u);
    const int group = std::as_const(timing).find(ids[1])->group();
    // Copied before the first removal, so both removals start from the same three effects.
    KEzuOperation other = timing;
    EXPECT_EQ(removeEffects(&timing, { ids[0] }, {}), (std::vector<int> { ids[1], ids[2] })) << "a folded text is one line";
    EXPECT_EQ(removeEffects(&other, { ids[0] }, { { list->id(), group } }), std::vector<int> { ids[1] });
    EXPECT_TRUE(removeEffects(&timing, { ids[1], ids[2] }, {}).empty());
}
