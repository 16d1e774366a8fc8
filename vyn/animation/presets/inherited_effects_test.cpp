/*
 * Checks what slides take from the animations of their layout, and when it is held back. The tests
 * put text into placeholders and presets on the layout, store the layout's timing, and then read
 * the slide, either through inheritAnimation or as a SlideTimeLine. Storing has to come first,
 * since inheriting reads the timing of the page and not the KEzuOperation at hand. Tests of what
 * is held back also mark the presentation as one of strangers, because without that there is no
 * limit to the wait.
 */
#include "vyn/animation/presets/inherited_effects.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <set>

namespace {

/// levels: one digit for each line
void write(drawing::AbstractShape *shape, const char *levels)
{
    auto *text = static_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
    // Leaves out the last character, the mark that closes the text.
    const TxBeanGCPRange all { 0, text->GetLength() - 1 };
    if (all.length > 0)
        text->DeleteText(&all, 1, 0, 0);
    for (int i = 0; levels[i]; ++i) {
        const char16_t line[] = { char16_t(u'a' + i), u'\r' };
        // Inserts before the closing mark, which also ends the last line; so that one brings only
        // its letter. "01" gives a, a mark, b and the closing mark.
        text->InsertText(text->GetLength() - 1, 0, line, levels[i + 1] ? 2 : 1, nullptr, 0);
    }
    for (int i = 0; levels[i]; ++i) {
        TxBeanGCPRange range;
        text->GetCurPapx(i, nullptr, &range, 0);
        zav::KPropertyBagRef bag(getDefaultParaPropTable());
        bag.set(Pap::Level, levels[i] - '0');
        text->SetParaProp(range, bag.get(), TxMerge, 0, 0);
    }
}

/// "1:Fade/click 2:Wipe/with", a number for each paragraph, "*" for the whole shape and "#" for what lies behind its text
QString effectsOf(const KEzuOperation &timing, unsigned shape)
{
    QStringList found;
    for (const KEzuEffect &effect : timing.sequences.front().effects) {
        const EffectTarget target = effect.target();
        if (target.shape != shape)
            continue;
        // The background is asked first, as its target has no paragraph either and would pass for
        // the whole shape.
        const QString place = target.isBackground ? QStringLiteral("#") : target.firstParagraph < 0 ? QStringLiteral("*") : QString::number(target.firstParagraph);
        // Whatever doesn't start on a click reads "/with", so AfterPrevious looks the same here.
        found.append(place + QLatin1Char(':') + presetOf(effect)->name + (effect.start() == KEzuEffect::OnClick ? QStringLiteral("/click") : QStringLiteral("/with")));
    }
    return found.join(QLatin1Char(' '));
}

}

// Runs through the ways in which whole and by paragraph can meet on the two sides, then through an
// effect on a paragraph that doesn't exist.
TEST_F(ShapesTest, textsTakeTheEffectsOfTheirLevels)
{
    VynIndividualShape *body = nullptr;
    for (VynIndividualShape *shape : slidePlaceholders(slide())) {
        if (shape->placeholderType() != PlaceholderTitle && shape->placeholderType() != PlaceholderCenterTitle)
            body = shape;
    }
    ASSERT_TRUE(body && body->follow());
    VynIndividualShape *above = const_cast<VynIndividualShape *>(body->follow());
    // The layout has levels 0 and 1, the slide 0, 1, 2 and 0. Its third paragraph finds no effect
    // of its level and borrows the Fade of level 0, but comes along without a click.
    write(above, "01");
    write(body, "0120");
    const EffectCatalogueEntry &fade = *findEffectCatalogueEntry(KEzuEffect::Entrance, 10), &wipe = *findEffectCatalogueEntry(KEzuEffect::Entrance, 22);
    enum Own { Nothing, Whole, ByParagraph };
    const struct {
        bool isWhole; ///< what the layout does
        Own own; ///< what the slide does with that text already
        const char *expected;
    } cases[] = {
        { false, Nothing, "0:Fade/click 1:Wipe/with 2:Fade/with 3:Fade/click" },
        { false, ByParagraph, "0:Fade/click 1:Wipe/with 2:Fade/with 3:Fade/click" },
        { false, Whole, "*:Fade/click" },
        { true, Nothing, "*:Fade/click" },
        { true, ByParagraph, "0:Fade/click 1:Fade/with 2:Fade/with 3:Fade/with" },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.expected);
        KEzuOperation source(slide()->getFollowedSlide());
        source.sequences.front().effects.clear();
        const std::vector<int> made = addPreset(&source, above, fade, c.isWhole ? TextBuild::AsOneObject : TextBuild::ByParagraph);
        // The last effect is that of the second paragraph, so level 0 fades and level 1 wipes.
        if (!c.isWhole)
            changePreset(source.find(made.back()), wipe);
        source.store();
        KEzuOperation timing(slide());
        // The slide's timing isn't stored, so each case starts without the effects of the one
        // before. The count is kept to take these effects off again.
        const size_t own = c.own == Nothing ? 0 : addPreset(&timing, body, fade, c.own == Whole ? TextBuild::AsOneObject : TextBuild::ByParagraph).size();
        const std::vector<int> copies = inheritAnimation(&timing, Inherit::ToKeep);
        // The copies stand in front, so shortening the list by that count leaves just them. The
        // second argument would only fill a longer list.
        timing.sequences.front().effects.resize(timing.sequences.front().effects.size() - own, timing.sequences.front().effects.front());
        EXPECT_EQ(effectsOf(timing, body->id()).toStdString(), c.expected);
        EXPECT_EQ(copies.size(), timing.sequences.front().effects.size());
    }
    KEzuOperation source(slide()->getFollowedSlide());
    source.sequences.front().effects.clear();
    addPreset(&source, above, fade, TextBuild::ByParagraph);
    // Paragraph 99 has no level, so it can't serve as a source. As the slide moves the text as one
    // object, the search for level 0 is tried and finds nothing.
    for (KEzuEffect &effect : source.sequences.front().effects)
        effect.setTarget({ above->id(), 99, 99 });
    source.store();
    KEzuOperation timing(slide());
    addPreset(&timing, body, fade, TextBuild::AsOneObject);
    EXPECT_TRUE(inheritAnimation(&timing, Inherit::ToKeep).empty()) << "files may move lines that aren't there";
}

// Four paragraphs on two levels must give two templates, not four. The level in the markup counts
// from 1, so level 1 of the text is written as 2.
TEST_F(ShapesTest, layoutsTellTheEffectOfEachLevel)
{
    ISlideBase *layout = slide()->getFollowedSlide();
    VynIndividualShape *above = nullptr;
    for (VynIndividualShape *shape : slidePlaceholders(slide()))
        above = const_cast<VynIndividualShape *>(shape->follow());
    ASSERT_TRUE(above);
    write(above, "0110");
    KEzuOperation timing(layout);
    addPreset(&timing, above, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10), TextBuild::ByParagraph);
    // The list points into the markup, which therefore has to be kept in a variable.
    const MarkupElement markup = timing.markup(), *list = markup.find("p:tmplLst");
    ASSERT_TRUE(list);
    ASSERT_EQ(list->children.size(), 2u);
    EXPECT_EQ(list->children[1].value("lvl"), QStringLiteral("2"));
    EXPECT_TRUE(list->children[1].find("p:animEffect"));
}

/// Somebody mailed it.
static void treatAsStrangers(ISlideBase *slide)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    // A failed ASSERT leaves only this helper; the test that called it goes on.
    ASSERT_EQ(S_OK, slide->getPresentation()->getDrawingDataManager(data.put()));
    drawing::linkFolderOf(data->pictureStore()).setOfStrangers(true);
}

// Layouts of others could hide what people type: it lies still where it wouldn't be seen.
TEST_F(ShapesTest, wordsThatPeopleTypeGetSeen)
{
    VynIndividualShape *title = slidePlaceholders(slide()).front();
    write(title, "0");
    ISlideBase *layout = slide()->getFollowedSlide();
    // Replaces the effects of the layout, stores them and tells whether anything is left to move
    // on the slide. An empty time line means that the effect was held back.
    const auto plays = [&](const EffectCatalogueEntry &entry, KEzuEffect::Start start, double delay) {
        KEzuOperation above(layout);
        above.sequences.front().effects.clear();
        KEzuEffect *effect = above.find(addPreset(&above, title->follow(), entry).front());
        effect->setStart(start);
        effect->setDelay(delay);
        above.store();
        return !SlideTimeLine(slide()).objects().empty();
    };
    constexpr int Fade = 10, Transparency = 62;
    // Has to run before the presentation is marked: ten minutes pass here, and the same effect is
    // refused in the second case below.
    EXPECT_TRUE(plays(*findEffectCatalogueEntry(KEzuEffect::Entrance, Fade), KEzuEffect::AfterPrevious, 600000)) << "in people's own presentations, answers may take their time";
    treatAsStrangers(slide());
    // A delay of 3000 ms ends within the 20000 allowed, one of 600000 doesn't. The Exit on click
    // may play because the title stood there before the click; the one that starts by itself takes
    // it away with no click before it. Transparency leaves the title looking other than plain.
    const struct {
        int kind, number;
        KEzuEffect::Start start;
        double delay;
        bool isPlayed;
    } cases[] = {
        { KEzuEffect::Entrance, Fade, KEzuEffect::AfterPrevious, 3000, true },
        { KEzuEffect::Entrance, Fade, KEzuEffect::AfterPrevious, 600000, false },
        { KEzuEffect::Exit, Fade, KEzuEffect::OnClick, 0, true },
        { KEzuEffect::Exit, Fade, KEzuEffect::WithPrevious, 3000, false },
        { KEzuEffect::Emphasis, Transparency, KEzuEffect::WithPrevious, 0, false },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.isPlayed, plays(*findEffectCatalogueEntry(c.kind, c.number), c.start, c.delay)) << c.kind << ' ' << c.start << ' ' << c.delay;
    // The two entrances after which the title isn't there to be seen; the others in the loop must
    // end with it lying plainly on the slide.
    const std::set<int> leaving { 11, 28 }; // flashes once, runs out at the top
    for (const EffectCatalogueEntry &entry : effectCatalogue()) {
        if (entry.kind == KEzuEffect::Entrance && !entry.isRandom) {
            EXPECT_EQ(!leaving.count(entry.number), plays(entry, KEzuEffect::WithPrevious, 0)) << entry.name.toStdString();
        }
    }
}

// A text may go as a whole once it was seen, but not letter by letter, even if the next click
// brings it back.
TEST_F(ShapesTest, layoutsOfStrangersTakeNoLettersAway)
{
    treatAsStrangers(slide());
    VynIndividualShape *title = slidePlaceholders(slide()).front();
    write(title, "0");
    // Goes in front of the letter from write, so the title reads 1000a.
    static_cast<KTextStreamBase *>(title->textFrame()->textstream())->InsertText(0, 0, u"1000", 4, nullptr, 0);
    // Five letters at 100 ms each are there long before 20 seconds are over. The last case waits
    // an hour between letters, so its step isn't over when it is looked at.
    const struct {
        int kind;
        KEzuEffect::TextUnit unit;
        double wait; ///< between letters, in milliseconds
        bool isPlayed;
    } cases[] = {
        { KEzuEffect::Entrance, KEzuEffect::ByLetter, 100, true },
        { KEzuEffect::Exit, KEzuEffect::AllAtOnce, 0, true },
        { KEzuEffect::Exit, KEzuEffect::ByLetter, 100, false },
        { KEzuEffect::Exit, KEzuEffect::ByLetter, 3600000, false },
    };
    constexpr int Appear = 1;
    for (const auto &c : cases) {
        // The next click may bring them back.
        for (const bool comesBack : { false, true }) {
            KEzuOperation above(slide()->getFollowedSlide());
            above.sequences.front().effects.clear();
            const int first = addPreset(&above, title->follow(), *findEffectCatalogueEntry(c.kind, Appear)).front();
            if (comesBack)
                addPreset(&above, title->follow(), *findEffectCatalogueEntry(KEzuEffect::Entrance, Appear));
            // Alone, the effect waits for a click, with the title in view before. With a second
            // effect to bring the title back, it starts by itself, so the title has to be seen
            // after that later step.
            above.find(first)->setStart(comesBack ? KEzuEffect::WithPrevious : KEzuEffect::OnClick);
            above.find(first)->setTextDelay(c.unit, c.wait);
            above.store();
            EXPECT_EQ(c.isPlayed, !SlideTimeLine(slide()).objects().empty()) << c.kind << ' ' << c.unit << ' ' << c.wait << comesBack;
        }
    }
}

// One text that comes too late must not cost the other its effect.
TEST_F(ShapesTest, onlyTextsThatComeTooLateLieStill)
{
    treatAsStrangers(slide());
    const std::vector<VynIndividualShape *> texts = slidePlaceholders(slide());
    ASSERT_EQ(2u, texts.size());
    KEzuOperation above(slide()->getFollowedSlide());
    for (VynIndividualShape *text : texts) {
        write(text, "0");
        KEzuEffect *effect = above.find(addPreset(&above, text->follow(), *findEffectCatalogueEntry(KEzuEffect::Entrance, 10)).front());
        effect->setStart(KEzuEffect::WithPrevious);
        // The first text comes at once, the other after ten minutes; only the first may remain in
        // the time line.
        effect->setDelay(text == texts.front() ? 0 : 600000);
    }
    above.store();
    const SlideTimeLine line(slide());
    ASSERT_EQ(1u, line.objects().size());
    EXPECT_EQ(texts.front()->id(), line.objects().front().shape);
}

// A rectangle on the layout moves for ten minutes, and the title's own effect starts after the
// previous one. If it waited for the rectangle, it would come ten minutes late.
TEST_F(ShapesTest, ornamentsKeepNoSlideWaiting)
{
    treatAsStrangers(slide());
    VynIndividualShape *title = slidePlaceholders(slide()).front();
    write(title, "0");
    ISlideBase *layout = slide()->getFollowedSlide();
    KEzuOperation above(layout), own(slide());
    KEzuEffect *turn = above.find(addPreset(&above, layout->getShapeTree()->createIndividualShape(drawing::ShapeRect), *findEffectCatalogueEntry(KEzuEffect::Emphasis, 61)).front());
    turn->setStart(KEzuEffect::WithPrevious);
    turn->setDuration(600000);
    above.store();
    own.find(addPreset(&own, title, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10)).front())->setStart(KEzuEffect::AfterPrevious);
    own.store();
    const SlideTimeLine line(slide());
    ASSERT_EQ(2u, line.objects().size());
    // Looks 30 seconds into the first step, when the rectangle is still moving; the second object
    // must already have its plain look.
    EXPECT_EQ(ObjectLook(), line.looks({ { 0, 0, 30000 } }, { {}, {} })[1]);
}
