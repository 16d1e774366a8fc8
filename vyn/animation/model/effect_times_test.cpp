/*
 * Checks effectTimes, lengthOf and foldableRuns on effects built from catalogue presets, without a
 * slide. Tables hold the expected clicks, times and runs, and each row of the first depends on the
 * rows above it, because times add up along a sequence.
 */
#include "vyn/animation/model/effect_times.h"

#include "vyn/animation/presets/preset_effects.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(EffectTimes, eachWaitsForWhatItStartsWith)
{
    using E = KEzuEffect;
    // The fourth row begins at 1700, because the second starts at 500 and takes 200 + 1000, while
    // the third ends at 1000 already. The last begins at 600: after the click one effect ends at
    // 100 + 500, and the endless one counts as a single pass from 0 to 500.
    const struct {
        E::Start start;
        double delay, repeats;
        int click;
        double begin, length;
    } cases[] = {
        { E::WithPrevious, 0, 1, 0, 0, 500 },
        { E::AfterPrevious, 200, 2, 0, 700, 1000 },
        { E::WithPrevious, 0, 1, 0, 500, 500 },
        { E::AfterPrevious, 0, 1, 0, 1700, 500 },
        { E::OnClick, 100, 1, 1, 100, 500 },
        { E::WithPrevious, 0, E::UntilSlideEnds, 1, 0, Endless },
        { E::AfterPrevious, 0, 1, 1, 600, 500 }, // what never ends gives way after a pass
    };
    const EffectCatalogueEntry *fade = findEffectCatalogueEntry(E::Entrance, 10);
    ASSERT_TRUE(fade);
    KEzuSequence sequence;
    for (const auto &c : cases) {
        KEzuEffect effect = buildEffectFromPreset(*fade, { 7 });
        effect.setStart(c.start);
        effect.setDelay(c.delay);
        effect.setRepeatCount(c.repeats);
        sequence.effects.push_back(effect);
    }
    const std::vector<EffectTime> times = effectTimes(sequence, nullptr);
    ASSERT_EQ(times.size(), std::size(cases));
    for (size_t i = 0; i < times.size(); ++i) {
        EXPECT_EQ(times[i].click, cases[i].click) << i;
        EXPECT_NEAR(times[i].begin, cases[i].begin, 2) << i;
        // Endless lengths are compared by kind, since the difference of two infinities is not a
        // number.
        EXPECT_EQ(std::isinf(times[i].length), std::isinf(cases[i].length)) << i;
        if (!std::isinf(cases[i].length)) {
            EXPECT_NEAR(times[i].length, cases[i].length, 2) << i;
        }
    }
}

TEST(EffectTimes, whatNeverEndsGoesBackOnceBeforeTheNextBegins)
{
    KEzuSequence sequence;
    sequence.effects.assign(2, buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { 7 }));
    // The way there takes 500 and the way back as much, so the next effect begins at 1000.
    sequence.effects[0].setTurnsBack(true);
    sequence.effects[0].setRepeatCount(KEzuEffect::UntilNextClick);
    sequence.effects[1].setStart(KEzuEffect::AfterPrevious);
    EXPECT_NEAR(effectTimes(sequence, nullptr)[1].begin, 1000, 2);
}

TEST(KEzuEffect, someLastUntilTheSlideEndsOrForATime)
{
    KEzuEffect font = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Emphasis, 55), { 7 });
    EXPECT_TRUE(font.lastsOn());
    EXPECT_TRUE(std::isinf(lengthOf(font, nullptr)));
    // A duration makes the effect end, and setLastsOn below makes it endless again.
    font.setDuration(2000);
    EXPECT_FALSE(font.lastsOn());
    EXPECT_NEAR(lengthOf(font, nullptr), 2000, 1);
    font.setLastsOn();
    EXPECT_TRUE(std::isinf(lengthOf(font, nullptr)));
}

TEST(EffectTimes, textsFoldWithAllThatStandsBetweenTheirParts)
{
    // In AAB-BACDCD the text A runs from 0 to 5 and holds B from 2 to 4. C would end at 8, but it
    // touches D, whose last part stands at 9, so they share the run 6 to 9.
    const struct {
        const char *effects; ///< each letter a text; -: of a whole shape
        std::vector<std::pair<int, int>> runs;
    } cases[] = { { "A-BC", {} }, { "AA-BB", { { 0, 1 }, { 3, 4 } } }, { "-A--AB", { { 1, 4 } } }, { "ABAB-", { { 0, 3 } } }, { "ABBA", { { 0, 3 }, { 1, 2 } } },
        { "AAB-BACDCD", { { 0, 5 }, { 2, 4 }, { 6, 9 } } } };
    const EffectCatalogueEntry *fade = findEffectCatalogueEntry(KEzuEffect::Entrance, 10);
    for (const auto &c : cases) {
        std::vector<KEzuEffect> effects;
        for (const char *own = c.effects; *own; ++own) {
            // The place serves as the paragraph number too, so no two parts of a text are alike;
            // -1 stands for no paragraph.
            const int part = *own == '-' ? -1 : int(effects.size());
            effects.push_back(buildEffectFromPreset(*fade, { unsigned(*own), part, part }));
            // foldableRuns takes an effect for part of a text only if it has both a group and a
            // paragraph, so the dashes get neither.
            if (part >= 0)
                effects.back().setGroup(0);
        }
        EXPECT_EQ(foldableRuns(effects), c.runs) << c.effects;
    }
}
