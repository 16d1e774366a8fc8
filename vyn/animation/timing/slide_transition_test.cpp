/*
 * Checks the way from markup to KEzuSlideTransition and back on the first slide of a new
 * presentation. Some tests put markup straight into the record and look at what is read; others
 * set a transition, read it again and search the kept bytes for what had to stay or go. Effects
 * are mostly given as bare numbers, so that a shifted constant or a row in the wrong order shows
 * up.
 */
#include "vyn/animation/timing/slide_transition.h"

#include "core/store/atom.h"
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <gtest/gtest.h>

namespace {

struct SlideTransitionTest : testing::Test {
    SlideTransitionTest()
    {
        presentation = program.addPresentation();
        slide = presentation->coreDocument()->slides()->item(0);
    }
    // Replaces all parts of the slide at once, without setSlideTransition(), as if a file had
    // brought them. Markup with alternatives should get the name AlternateContent.
    void keep(const QByteArray &markup, const char *name = "transition")
    {
        zav::RawParts parts;
        parts.append({ QStringLiteral("transition"), QLatin1String(name), {}, zbase::byteSource(markup) });
        slide->getRecord()->setRawParts(parts);
    }
    // The bytes of all parts in a row, files of sounds included, so tests can search them without
    // knowing which part holds what.
    QByteArray kept() const
    {
        QByteArray all;
        for (const auto &part : slide->getRecord()->rawParts().parts())
            all += part.bytes->read();
        return all;
    }

    TestProgram program;
    KVPresentation *presentation;
    ISlide *slide;
};

}

TEST_F(SlideTransitionTest, readsWhatFilesSay)
{
    const QByteArray p = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";
    // Expected are effect, speed, duration, click and advance time; what is left out has its
    // default. The cover without a direction is the first row, 1281, and "rd" the one seven
    // further on, 1288. A split that only tells its orientation fits two rows equally, and the
    // first of them is 3587.
    const struct {
        const char *attributes, *child;
        KEzuSlideTransition expected;
    } cases[] = {
        { "", "", { 0, 3, -1, true, -1 } },
        { "spd=\"slow\"", "<p:zoom/>", { 3073, 1, -1, true, -1 } },
        { "spd=\"med\" advClick=\"0\" advTm=\"2500\"", "<p:fade/>", { 3849, 2, -1, false, 2500 } },
        { "", "<p:fade thruBlk=\"1\"/>", { 1793 } },
        { "", "<p:fade thruBlk=\"0\"/>", { 3849 } },
        { "", "<p:cover/>", { 1281 } },
        { "", "<p:cover dir=\"rd\"/>", { 1288 } },
        { "", "<p:split orient=\"vert\"/>", { 3587 } },
        { "", "<p:split dir=\"in\"/>", { 3586 } },
        { "", "<p:wheel/>", { 3860 } },
        { "", "<p:wheel spokes=\"1\"/>", { 3857 } },
        { "advTm=\"-7\"", "<p:somethingNew/>", { 3849 } },
        { "spd=\"slow\"", "<p:push", { 0, 1 } },
    };
    for (const auto &c : cases) {
        // The last case breaks off within its child: the speed before the break still counts,
        // while the effect stays 0.
        keep("<p:transition" + p + ' ' + c.attributes + '>' + c.child + "</p:transition>");
        const KEzuSlideTransition found = slideTransition(slide);
        EXPECT_TRUE(found == c.expected) << c.attributes << c.child << ": " << found.effect << ' ' << found.speed;
    }
}

TEST_F(SlideTransitionTest, newSlidesTakeTheEffectOfTheirLayoutAlone)
{
    // Click, advance time and sound differ from the defaults on purpose; the slide must not take
    // them over.
    KEzuSlideTransition ofLayout { 3849, 2, 1200, false, 1500 };
    ofLayout.sound.kind = KEzuSoundEffect::StopsPrevious;
    ASSERT_EQ(S_OK, setSlideTransition(slide->getFollowedSlide(), ofLayout));
    ASSERT_EQ(S_OK, inheritTransition(slide));
    EXPECT_TRUE(slideTransition(slide) == (KEzuSlideTransition { 3849, 2, 1200 }));
}

TEST_F(SlideTransitionTest, keepsEveryEffectAndTheSound)
{
    for (const int effect : { 0, 257, 258, 513, 770, 1026, 1287, 1537, 1793, 2056, 2306, 2568, 2820, 3074, 3588, 3845, 3848,
             3852, 3861, 3884, 3885, 3917, 3922, 3945, 3949, 3950, 3954, 3956 }) {
        for (const int duration : { -1, 1200 }) {
            // Put back for each turn, so that every effect starts from markup with a sound and
            // nothing else.
            keep("<p:transition xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:sndAc><p:endSnd/>"
                 "</p:sndAc></p:transition>");
            KEzuSlideTransition wanted = slideTransition(slide);
            EXPECT_EQ(wanted.sound.kind, KEzuSoundEffect::StopsPrevious);
            wanted.effect = effect;
            wanted.speed = KEzuSlideTransition::Medium;
            wanted.duration = duration;
            // For effect 0 without a duration this alone makes tellsLength() true. Reading must
            // nevertheless come back to -1, which withUsualLength() sees to.
            wanted.advanceTime = 3000;
            ASSERT_EQ(setSlideTransition(slide, wanted), S_OK);
            EXPECT_TRUE(slideTransition(slide) == wanted) << effect << ' ' << slideTransition(slide).effect;
            EXPECT_TRUE(kept().contains("endSnd")) << effect;
        }
    }
    // No row has this number.
    EXPECT_EQ(setSlideTransition(slide, { 12345 }), E_INVALIDARG);
}

TEST_F(SlideTransitionTest, otherTimesKeepEffectsThatNobodyKnows)
{
    keep("<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" "
         "xmlns:p14=\"http://schemas.microsoft.com/office/powerpoint/2010/main\" "
         "xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><mc:Choice Requires=\"p14\">"
         "<p:transition spd=\"slow\" p14:dur=\"4000\"><p14:vortex dir=\"r\"/></p:transition></mc:Choice><mc:Fallback>"
         "<p:transition spd=\"slow\"><p:fade/></p:transition></mc:Fallback></mc:AlternateContent>", "AlternateContent");
    // The effect isn't changed at first, so the old markup is kept and only its times and sound
    // become others. That is why the vortex must still be there letter by letter below.
    KEzuSlideTransition transition = slideTransition(slide);
    EXPECT_EQ(transition.duration, 4000);
    transition.duration = 1500;
    transition.advanceTime = 7000;
    transition.sound.kind = KEzuSoundEffect::StopsPrevious;
    ASSERT_EQ(setSlideTransition(slide, transition), S_OK);
    EXPECT_EQ(slideTransition(slide), transition);
    EXPECT_TRUE(kept().contains("<p14:vortex dir=\"r\"/>")) << kept().constData();
    EXPECT_TRUE(kept().contains(" p14:dur=\"1500\"")) << kept().constData();
    EXPECT_FALSE(kept().contains("4000"));
    // One in each alternative, as either may be the one that a program reads.
    EXPECT_EQ(kept().count("endSnd"), 2);
    // Another effect means new markup, and nothing of the old one may be left.
    transition.effect = TransitionEffect::Cut;
    setSlideTransition(slide, transition);
    EXPECT_EQ(slideTransition(slide), transition);
    EXPECT_FALSE(kept().contains("vortex"));
}

TEST_F(SlideTransitionTest, rehearsedTimesStayInTheFileWhileTheyRest)
{
    const QByteArray p = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";
    // Once without a list of extensions, where one has to be made, and once with another program's
    // entry, where ours has to join it.
    for (const char *extensions : { "", "<p:extLst><p:ext uri=\"other\"/></p:extLst>" }) {
        keep("<p:transition" + p + " advTm=\"7000\"><p:fade/>" + extensions + "</p:transition>");
        KEzuSlideTransition transition = slideTransition(slide);
        // Moves the 7000 from the advance time to the resting time, which only our extension
        // holds.
        transition.setAdvancesByItself(false);
        ASSERT_EQ(S_OK, setSlideTransition(slide, transition));
        EXPECT_FALSE(kept().contains("advTm")) << kept().constData();
        // A second save has to replace the extension of the first.
        transition.speed = KEzuSlideTransition::Slow;
        ASSERT_EQ(S_OK, setSlideTransition(slide, transition));
        EXPECT_EQ(1, kept().count("<p:extLst")) << kept().constData();
        keep(kept()); // as a file brings it
        transition = slideTransition(slide);
        EXPECT_EQ(-1, transition.advanceTime);
        // The resting time goes back to 0, so the extension has nothing to hold and must
        // disappear.
        transition.setAdvancesByItself(true);
        ASSERT_EQ(S_OK, setSlideTransition(slide, transition));
        EXPECT_EQ(7000, slideTransition(slide).advanceTime);
        EXPECT_FALSE(kept().contains("vyn:")) << kept().constData();
    }
}

TEST_F(SlideTransitionTest, soundsLieInTheDocument)
{
    for (const int effect : { 2817, 3914 }) {
        KEzuSlideTransition wanted;
        wanted.effect = effect;
        // The name has characters that would break the attribute if they weren't escaped.
        wanted.sound = { KEzuSoundEffect::Plays, QStringLiteral("Bang & \"Boom\".wav"), zbase::byteSource("RIFF..."), true };
        ASSERT_EQ(setSlideTransition(slide, wanted), S_OK);
        EXPECT_EQ(slideTransition(slide), wanted);
        EXPECT_EQ(slideTransition(slide).sound.data->read(), "RIFF...");
        wanted.sound = {};
        setSlideTransition(slide, wanted);
        EXPECT_EQ(slideTransition(slide), wanted);
        // Only the markup may be left; the file of the sound has to go with the reference to it.
        EXPECT_EQ(slide->getRecord()->rawParts().parts().size(), 1u) << "the sound stays behind";
    }
    for (const BuiltInSound &sound : builtInSounds())
        EXPECT_EQ(soundOfFile(sound.path()).kind, KEzuSoundEffect::Plays) << sound.file;
}

TEST_F(SlideTransitionTest, everyOfferedEffectIsKept)
{
    int count = 0;
    for (const TransitionChoice *kind : transitionKinds()) {
        for (const TransitionChoice *choice : transitionsLike(kind->effect)) {
            KEzuSlideTransition chosen;
            setEffect(&chosen, choice->effect);
            EXPECT_EQ(setSlideTransition(slide, chosen), S_OK) << choice->detail;
            EXPECT_EQ(slideTransition(slide), chosen) << choice->detail;
            // Compares addresses: each variant must lead back to the very entry that it was listed
            // under.
            EXPECT_EQ(kindOfTransition(choice->effect), kind) << choice->detail;
            ++count;
        }
    }
    // Without this, empty lists would pass without a single check.
    EXPECT_GT(count, 0);
}

TEST_F(SlideTransitionTest, slidesWithEffectsAreMarked)
{
    // The place serves as owner and name alike, and earlier parts are gone with each call.
    const auto isAnimatedWith = [this](const char *place, const QByteArray &markup) {
        zav::RawParts parts;
        parts.append({ QLatin1String(place), QLatin1String(place), {}, zbase::byteSource(markup) });
        slide->getRecord()->setRawParts(parts);
        return hasSlideEffects(slide);
    };
    const QByteArray p = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";
    // Going on after a time is no movement.
    EXPECT_FALSE(isAnimatedWith("transition", "<p:transition" + p + " advTm=\"3000\"/>"));
    EXPECT_TRUE(isAnimatedWith("transition", "<p:transition" + p + "><p:zoom/></p:transition>"));
    EXPECT_FALSE(isAnimatedWith("timing", "<p:timing" + p + "><p:video/></p:timing>")) << "a video alone";
    EXPECT_TRUE(isAnimatedWith("timing", "<p:timing" + p + "><p:cTn presetClass=\"entr\"/></p:timing>"));
}
