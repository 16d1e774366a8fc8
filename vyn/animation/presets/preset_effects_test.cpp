/*
 * Takes presets from the effect catalogue through their whole life: an effect is built from an
 * entry, put into a KEzuOperation, changed through its options, and read back. Where playback
 * matters, a SlideTimeLine is made from the timing and asked how the objects look at a given
 * moment. Effects within a timing are reached by the ids that insertion gives. Tests about
 * inheritance store the timing on its page first, because a time line made from the slide alone is
 * given no other timing.
 */
#include "vyn/animation/presets/preset_effects.h"

#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/color_mode.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <cmath>

namespace {

struct PresetEffectsTest : ShapesTest {
    // The new box is the last child of the shape tree, so box() has to run directly before the
    // lookup. A \r in the text begins a new paragraph, and the text must end with a null character
    // because its length is counted from that.
    drawing::AbstractShape *shapeWith(const char16_t *text)
    {
        box();
        drawing::AbstractShape *shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
        shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, text, int(std::char_traits<char16_t>::length(text)), nullptr, 0);
        return shape;
    }
};

}

TEST_F(PresetEffectsTest, everyPresetPlaysAndIsKnownAgain)
{
    ASSERT_FALSE(effectCatalogue().empty());
    for (const EffectCatalogueEntry &preset : effectCatalogue()) {
        ASSERT_TRUE(preset.kind) << qPrintable(preset.name);
        // 0 asks for the variant that the entry itself names, so entries without a list of
        // variants are tried as well. Reading such an effect back must give preset.variant and not
        // 0, while every other number must come back as it was asked for.
        std::vector<int> variants { 0 };
        for (const EffectCatalogueEntry::Variant &variant : preset.variants)
            variants.push_back(variant.number);
        for (const int variant : variants) {
            SCOPED_TRACE(qPrintable(preset.name + QString::number(variant)));
            if (preset.isRandom || preset.isOfScheme)
                continue;
            // A fresh timing for each variant: the counts of one step and one object below hold
            // only while nothing else is in it.
            KEzuOperation timing(slide());
            const int id = timing.insert(buildEffectFromPreset(preset, { 7 }, variant)).id();
            const KEzuEffect &effect = *timing.find(id);
            EXPECT_EQ(presetOf(effect), &preset);
            EXPECT_EQ(variantOf(effect), variant ? variant : preset.variant);
            EXPECT_EQ(effect.shape(), 7u);
            // The step lines hold words in braces that a variant replaces with values, so a brace
            // in the finished markup is a word that was never replaced.
            EXPECT_FALSE(timing.markup().write().contains('{')) << "a word without its value";
            const SlideTimeLine line(slide(), timing);
            ASSERT_EQ(line.stepCount(), 1);
            if (preset.kind == KEzuEffect::Media)
                continue;
            ASSERT_EQ(line.objects().size(), 1u);
            EXPECT_EQ(line.objects()[0].isHiddenAtFirst, preset.kind == KEzuEffect::Entrance);
            const std::vector<QRectF> place { { 0.2, 0.3, 0.4, 0.2 } };
            // The time is far beyond the length of an ordinary effect, so this is the look that
            // remains when everything has run.
            const ObjectLook end = line.looks({ { 0, 0, 1e7 } }, place)[0];
            // Besides exits, entries with the number 11 end unseen, whatever their kind is.
            EXPECT_EQ(end.isVisible, preset.kind != KEzuEffect::Exit && preset.number != 11);
            // An entrance has to leave the shape exactly where and as large as it stands on the
            // slide; number 28 is exempt from this.
            if (preset.kind == KEzuEffect::Entrance && preset.number != 28) {
                EXPECT_NEAR(end.shift.x(), 0, 1e-6);
                EXPECT_NEAR(end.shift.y(), 0, 1e-6);
                EXPECT_NEAR(end.scaleX, 1, 1e-6);
                EXPECT_NEAR(end.scaleY, 1, 1e-6);
                // Whole turns count as none: an end at 720 degrees leaves 0 after fmod.
                EXPECT_NEAR(std::fmod(end.rotation, 360), 0, 1e-6);
            }
            // A click in between leads to where it would have come by itself.
            timing.find(id)->setTurnsBack(true);
            // A second time line, because this one has to be made from the timing in which the
            // effect also runs back.
            const SlideTimeLine swinging(slide(), timing);
            const ObjectLook rests = swinging.looks({ { 0, 0, 1e7 } }, place)[0], skipped = swinging.looks({ { 0, 0, 100, 100 } }, place)[0];
            EXPECT_EQ(rests.isVisible, skipped.isVisible);
            EXPECT_EQ(rests.shift, skipped.shift);
            // Both scales go into a QPointF because its comparison allows for rounding, which a
            // plain == on doubles doesn't.
            EXPECT_EQ(QPointF(rests.scaleX, rests.scaleY), QPointF(skipped.scaleX, skipped.scaleY));
            EXPECT_EQ(rests.rotation, skipped.rotation);
            EXPECT_EQ(rests.opacity, skipped.opacity);
            EXPECT_EQ(rests.body.strength, skipped.body.strength);
        }
    }
}

TEST_F(PresetEffectsTest, variantsAndPresetsChangeWhatPeopleSetBefore)
{
    // The target is paragraph 1 of shape 7, first and last paragraph being the same. It has to
    // survive both kinds of change below.
    KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 2), { 7, 1, 1 });
    effect.setDuration(3000);
    effect.setDelay(200);
    effect.setStart(KEzuEffect::AfterPrevious);
    EXPECT_TRUE(setVariant(&effect, 4));
    // Half the width to the left of the slide's edge: a shape 0.4 wide starts with its middle at
    // -0.2, so that its right side just touches 0.
    EXPECT_TRUE(effect.markup().write().contains("0-#ppt_w/2"));
    EXPECT_EQ(effect.duration(), 3000);
    EXPECT_FALSE(setVariant(&effect, 16)) << "it doesn't come horizontally";
    for (const auto &[kind, toCentre] : { std::pair(KEzuEffect::Entrance, 30), std::pair(KEzuEffect::Exit, 33) }) {
        KEzuEffect zoom = buildEffectFromPreset(*findEffectCatalogueEntry(kind, 23), { 7, 1, 1 });
        zoom.setDuration(3000);
        EXPECT_TRUE(setVariant(&zoom, toCentre));
        // One of the five behaviours that name the paragraph keeps a length of its own when the
        // effect is stretched, hence five targets but only four lengths of 3000.
        const QByteArray markup = zoom.markup().write();
        EXPECT_EQ(markup.count("<p:pRg "), 5) << "also the way to the middle is that of the paragraph";
        EXPECT_EQ(markup.count("dur=\"3000\""), 4) << markup.constData();
    }
    // Delay, start and target belong to the place in the sequence and stay, even from an entrance
    // to an exit. The duration belongs to the preset, so the 3000 from above gives way to 500.
    changePreset(&effect, *findEffectCatalogueEntry(KEzuEffect::Exit, 10));
    EXPECT_EQ(effect.delay(), 200);
    EXPECT_EQ(effect.start(), KEzuEffect::AfterPrevious);
    EXPECT_EQ(effect.target(), (EffectTarget { 7, 1, 1 }));
    EXPECT_EQ(effect.duration(), 500);
}

TEST_F(PresetEffectsTest, optionsOfEmphases)
{
    const auto made = [](int number) { return buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Emphasis, number), { 7 }); };
    KEzuEffect grows = made(59), turns = made(61), fades = made(62), letters = made(57), fills = made(54);
    setEffectAmount(&grows, EffectCatalogueEntry::Size, 40);
    // The growth is set after the amount on purpose: limiting the change to the height must not
    // lose the 40 percent.
    setEffectGrowth(&grows, Growth::Height);
    EXPECT_EQ(effectAmount(grows, EffectCatalogueEntry::Size), 40);
    EXPECT_EQ(effectGrowth(grows), Growth::Height);
    // The sign carries the direction of the turn and has to come back with the angle.
    setEffectAmount(&turns, EffectCatalogueEntry::Angle, -90);
    EXPECT_EQ(effectAmount(turns, EffectCatalogueEntry::Angle), -90);
    setEffectAmount(&fades, EffectCatalogueEntry::Opacity, 25);
    EXPECT_EQ(effectAmount(fades, EffectCatalogueEntry::Opacity), 25);
    // People give percent, the markup holds a fraction: 25 becomes 0.25.
    EXPECT_TRUE(fades.markup().write().contains("opacity: 0.25"));
    setEffectAmount(&letters, EffectCatalogueEntry::FontSize, 400);
    EXPECT_EQ(effectAmount(letters, EffectCatalogueEntry::FontSize), 400);
    setEffectColor(&fills, drawing::Color::fromRgb(0x12AB34));
    EXPECT_EQ(effectColor(fills).toRgb(), QColor(0x12, 0xAB, 0x34));
}

TEST_F(PresetEffectsTest, textIsTakenApart)
{
    // Four paragraphs, counted from 0, of which number 1 is empty. Pieces therefore come for the
    // box and for the paragraphs 0, 2 and 3, which makes pieces[2] the one for paragraph 2.
    drawing::AbstractShape *shape = shapeWith(u"one\r\rthree\rfour");
    const EffectCatalogueEntry &fade = *findEffectCatalogueEntry(KEzuEffect::Entrance, 10);
    KEzuOperation timing(slide());
    const auto whole = addPreset(&timing, shape, fade);
    ASSERT_EQ(whole.size(), 1u);
    EXPECT_EQ(textBuild(timing, *timing.find(whole[0])), TextBuild::AsOneObject);
    const auto pieces = applyBuildLevel(&timing, whole[0], shape, TextBuild::ByParagraph);
    ASSERT_EQ(pieces.size(), 4u) << "empty paragraphs don't count, the box does";
    EXPECT_TRUE(timing.find(pieces[0])->target().isBackground);
    EXPECT_EQ(timing.find(pieces[2])->target(), (EffectTarget { shape->id(), 2, 2 }));
    EXPECT_EQ(timing.find(pieces[2])->start(), KEzuEffect::OnClick);
    EXPECT_EQ(textBuild(timing, *timing.find(pieces[3])), TextBuild::ByParagraph);
    timing.find(pieces[2])->setStart(KEzuEffect::AfterPrevious);
    // Applying the same build again has to give the same ids and leave alone what was set by hand
    // in between; any of the pieces may stand for all of them.
    EXPECT_EQ(applyBuildLevel(&timing, pieces[0], shape, TextBuild::ByParagraph), pieces);
    EXPECT_EQ(timing.find(pieces[2])->start(), KEzuEffect::AfterPrevious) << "it came by paragraphs before";
    timing.find(pieces[3])->setStart(KEzuEffect::WithPrevious);
    // The box has -1 as its paragraph and stays in front. Paragraph 3 now starts with paragraph 2,
    // so the points to be turned round are 0 and the pair 2, 3: reversed that gives 2, 3, 0 and
    // not 3, 2, 0. The second round goes back to the first order.
    for (const std::vector<int> &order : { std::vector<int> { -1, 2, 3, 0 }, { -1, 0, 2, 3 } }) {
        setTextReversed(&timing, pieces[3], order[1] == 2);
        for (size_t i = 0; i < order.size(); ++i)
            EXPECT_EQ(std::as_const(timing.sequences[0].effects[i]).target().firstParagraph, order[i]) << "what comes along stays with its point";
    }
    const auto together = applyBuildLevel(&timing, pieces[3], shape, TextBuild::AllAtOnce);
    ASSERT_EQ(together.size(), 4u);
    EXPECT_EQ(timing.find(together[3])->start(), KEzuEffect::WithPrevious);
    // Any piece leads back to the whole: the four effects become one, whose target has no
    // paragraphs any more.
    EXPECT_EQ(applyBuildLevel(&timing, together[0], shape, TextBuild::AsOneObject).size(), 1u);
    EXPECT_EQ(timing.sequences[0].effects.size(), 1u);
    EXPECT_TRUE(timing.sequences[0].effects[0].target().isWhole());
    // The entrance from above is still in the sequence, so the exits are checked by their ids and
    // not by their positions.
    const auto exits = addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Exit, 10), TextBuild::ByParagraph);
    ASSERT_EQ(exits.size(), 4u);
    EXPECT_TRUE(timing.find(exits[3])->target().isBackground) << "the box goes last";
}

TEST_F(PresetEffectsTest, placeholdersMoveAsTheirLayoutSays)
{
    ISlideBase *layout = slide()->getFollowedSlide();
    VynIndividualShape *title = slidePlaceholders(slide()).front();
    // The placeholder needs text, because an effect on an empty one ends as soon as it begins.
    title->textFrame()->ensureTextStream()->InsertText(0, 0, u"one", 3, nullptr, 0);
    KEzuOperation above(layout);
    addPreset(&above, title->follow(), *findEffectCatalogueEntry(KEzuEffect::Entrance, 10));
    // The effect is on the layout's placeholder, yet the time line of the slide has to name the
    // slide's own title as the moved shape.
    above.store();
    const SlideTimeLine line(slide());
    ASSERT_EQ(line.objects().size(), 1u);
    EXPECT_EQ(line.objects()[0].shape, title->id());
    KEzuOperation own(slide());
    addPreset(&own, title, *findEffectCatalogueEntry(KEzuEffect::Exit, 10));
    own.store();
    // If the layout's entrance still counted, the title would be hidden at first; with its own
    // exit alone it is visible from the beginning.
    EXPECT_FALSE(SlideTimeLine(slide()).objects()[0].isHiddenAtFirst) << "its own animations take the place";
}

TEST_F(PresetEffectsTest, inheritedEffectsKeepTheOrderOfTheirPage)
{
    const auto placeholders = slidePlaceholders(slide());
    ASSERT_GE(placeholders.size(), 2u);
    KEzuOperation above(slide()->getFollowedSlide());
    // Added in the opposite order of the placeholders, so that a time line sorted by shapes
    // instead of by effects would be noticed.
    for (const size_t index : { 1u, 0u }) {
        placeholders[index]->textFrame()->ensureTextStream()->InsertText(0, 0, u"one", 3, nullptr, 0);
        addPreset(&above, placeholders[index]->follow(), *findEffectCatalogueEntry(KEzuEffect::Entrance, 10));
    }
    above.store();
    const SlideTimeLine line(slide());
    ASSERT_EQ(line.objects().size(), 2u);
    EXPECT_EQ(line.objects()[0].shape, placeholders[1]->id());
}

TEST_F(PresetEffectsTest, someLastUntilTheNextClick)
{
    for (const bool untilClick : { true, false }) {
        KEzuOperation timing(slide());
        const int id = timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Emphasis, 62), { 7 })).id();
        // Gives the sequence a second step, whose click is what the first effect may end with.
        timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), { 8 }));
        timing.find(id)->setLastsOn(untilClick);
        EXPECT_EQ(std::as_const(timing).find(id)->endsWithNextClick(), untilClick);
        const SlideTimeLine line(slide(), timing);
        EXPECT_NEAR(line.looks({ { 0, 0, 9000 } }, { {}, {} })[0].opacity, 0.5, 1e-6);
        // The first step is left for the second one. An effect that lasts until the click is back
        // at full opacity by then, the other one stays at one half; before that click both look
        // the same.
        EXPECT_NEAR(line.looks({ { 0, 0, 9000, 5000 }, { 0, 1, 4000 } }, { {}, {} })[0].opacity, untilClick ? 1 : 0.5, 1e-6);
        timing.find(id)->setDuration(2000);
        // A fixed duration takes the place of lasting until the click, also for the effect that
        // had it.
        EXPECT_FALSE(std::as_const(timing).find(id)->endsWithNextClick());
    }
}

TEST_F(PresetEffectsTest, waysOfAChangeKeepWhatItChangesTo)
{
    const drawing::Color wanted = drawing::Color::fromRgb(0x12AB34);
    for (const int number : { 54, 56, 57, 60 }) {
        SCOPED_TRACE(number);
        KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Emphasis, number), { 7 });
        const bool isSize = number == 57;
        // Size and colour are both turned into text, so that one comparison serves all the
        // presets.
        const auto state = [&] { return isSize ? QString::number(effectAmount(effect, EffectCatalogueEntry::FontSize)) : effectColor(effect).toRgb().name(); };
        if (isSize)
            setEffectAmount(&effect, EffectCatalogueEntry::FontSize, 250);
        else
            setEffectColor(&effect, wanted);
        const QString before = state();
        // AtOnce comes twice, so that it is left once for Gradually and once for Counterclockwise.
        // The wanted value has to survive each rewriting of the markup.
        for (const ColorMode mode : { ColorMode::AtOnce, ColorMode::Gradually, ColorMode::AtOnce, ColorMode::Counterclockwise, ColorMode::Clockwise }) {
            // Going round the circle of colours means nothing for a size. The comparison relies on
            // both of those modes coming after Gradually in the enum.
            if (isSize && mode > ColorMode::Gradually)
                continue;
            SetColorMode(&effect, mode);
            EXPECT_EQ(GetColorMode(effect), mode);
            EXPECT_EQ(state(), before);
            EXPECT_EQ(canLastOn(effect), mode == ColorMode::AtOnce);
            EXPECT_EQ(effect.lastsOn(), mode == ColorMode::AtOnce);
        }
        // The effect must still be recognised as its preset after all the changes of mode.
        EXPECT_EQ(presetOf(effect)->number, number);
    }
    KEzuEffect writer = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 27), { 7 });
    setEffectColor(&writer, 1, wanted);
    EXPECT_EQ(effectColor(writer, 1).toRgb(), wanted.toRgb());
    // Setting the second colour must leave the first one alone.
    EXPECT_NE(effectColor(writer, 0).toRgb(), wanted.toRgb());
}
