/*
 * Tests how a slide's media are told to play, which effects that makes and how long a medium goes
 * on when slides come, go or move. Some tests work on a KEzuOperation in memory, others store it
 * and read the slide again, and the last ones go through undo steps and the objects for scripts.
 * The table for keptSpan needs no presentation at all. Within a test the steps build on each
 * other, so their order matters.
 */
#include "vyn/animation/presets/media_playback.h"

#include "core/store/trans_guard.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

TEST_F(ShapesTest, musicPlaysThroughTheShowAsItIsTold)
{
    const unsigned sound = 7, other = 8;
    // Each change opens the timing anew and stores it, so what is checked later comes from the
    // slide and not from an object that is still open.
    const auto change = [&](unsigned shape, const KMovieInformation &playback) {
        KEzuOperation timing(slide());
        setMediaPlayback(timing, shape, false, playback, 2000);
        EXPECT_EQ(S_OK, timing.store());
    };
    KMovieInformation music;
    music.startsByItself = music.loops = music.isHidden = true;
    music.slides = AllSlides;
    music.volume = 0.25;
    // A playback with defaults doesn't begin by itself, so the other sound gets its effect in the
    // sequence for a click on it and none in the main one. That is why a single cue is expected
    // there below.
    change(other, {});
    change(sound, music);
    KEzuOperation timing(slide());
    const KMovieInformation told = mediaPlayback(timing, sound), untold = mediaPlayback(timing, other);
    EXPECT_TRUE(told.startsByItself && told.loops && told.isHidden && !told.rewinds);
    EXPECT_EQ(told.slides, AllSlides);
    EXPECT_DOUBLE_EQ(told.volume, 0.25);
    EXPECT_FALSE(untold.startsByItself || untold.loops || untold.isHidden);

    const SlideTimeLine line(slide());
    EXPECT_TRUE(line.beginsByItself());
    ASSERT_EQ(line.cues(0, 0).size(), 1u);
    EXPECT_EQ(line.cues(0, 0).front().shape, sound);
    EXPECT_TRUE(line.mediaUse(sound).loops);
    EXPECT_EQ(line.mediaUse(sound).slides, AllSlides);
    EXPECT_TRUE(line.mediaUse(sound).isHidden);

    // Lists command and duration of the sound's effects in the sequences with the given trigger; 0
    // stands for the main sequence.
    const auto commands = [&](unsigned trigger) {
        QStringList found;
        for (const KEzuSequence &sequence : timingOf(slide())->sequences) {
            for (const KEzuEffect &effect : sequence.effects) {
                if (sequence.trigger == trigger && effect.shape() == sound)
                    found += effect.markup().find("p:cmd")->value("cmd") + QLatin1Char(' ') + QString::number(effect.duration());
            }
        }
        return found.join(QLatin1Char(','));
    };
    // Across slides the effect lasts 1 ms instead of the 2000 that were given, so that nothing
    // waits for the end of the music.
    EXPECT_EQ("playFrom(0.0) 1", commands(0));
    music.slides = 1;
    change(sound, music);
    EXPECT_EQ("playFrom(0.0) 2000", commands(0)); // what comes after it waits for its end
    {
        // This timing isn't stored. The entrance is there for the two checks only and doesn't
        // disturb the steps that follow.
        KEzuOperation after(slide());
        after.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), { other }));
        after.sequences[0].effects.back().setStart(KEzuEffect::AfterPrevious);
        // The entrance starts after the sound, which now takes its full 2000 ms on the slide. The
        // whole step ends 1 ms later.
        EXPECT_EQ(2000, effectTimes(after.sequences[0], slide()).back().begin);
        EXPECT_EQ(2001, SlideTimeLine(slide(), after).duration(0, 0));
    }
    // A sound that begins by itself has no effect for a click on it; one is made when that is
    // switched off.
    EXPECT_EQ("", commands(sound));
    music.startsByItself = false;
    change(sound, music);
    EXPECT_FALSE(SlideTimeLine(slide()).beginsByItself());
    EXPECT_EQ("playFrom(0.0) 2000", commands(sound)); // with a click on it

    KEzuOperation before(slide());
    before.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), { other }));
    ASSERT_EQ(S_OK, before.store());
    const auto inOrder = [&] {
        const auto &effects = timingOf(slide())->sequences.front().effects;
        return std::make_pair(effects.front().shape(), effects.back().shape());
    };
    music.startsByItself = true;
    change(sound, music);
    // With one slide it isn't music behind the slides, and the main sequence has no former command
    // whose place could be kept, so it goes to the end.
    EXPECT_EQ(inOrder(), std::make_pair(other, sound));
    music.slides = AllSlides;
    change(sound, music);
    // More slides turn it into music that loops and is hidden, so it is made anew at the very
    // beginning.
    EXPECT_EQ(inOrder(), std::make_pair(sound, other)) << "music waits for nothing";
    music.slides = 1;
    change(sound, music);
    music.place = KMovieInformation::First;
    // Going back to one slide has left the sound in front, because a command that is made anew
    // keeps its place. The order is turned here, so that being told to be first has something to
    // change.
    KEzuOperation turned(slide());
    std::reverse(turned.sequences[0].effects.begin(), turned.sequences[0].effects.end());
    ASSERT_EQ(S_OK, turned.store());
    change(sound, music);
    EXPECT_EQ(inOrder(), std::make_pair(sound, other)) << "told to be first";
}

// A change of the span alone must alter durations and nothing else. The sound neither loops nor
// hides, so it never counts as music behind the slides and its effects aren't made anew.
TEST_F(ShapesTest, aSoundKeepsItsAnimationWhenItPlaysAcrossSlides)
{
    const unsigned sound = 7;
    KEzuOperation timing(slide());
    // This makes the effect for a click on the sound, whose duration is checked at the end of the
    // loop.
    setMediaPlayback(timing, sound, false, {}, 2000);
    KEzuEffect arranged = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Media, 83), { sound });
    arranged.setStart(KEzuEffect::WithPrevious);
    arranged.setDelay(4000);
    timing.insert(std::move(arranged));
    for (const int slides : { 6, 1 }) {
        // Read again in each round, so that it says that the sound begins by itself, as the
        // arranged effect makes it. A fresh KMovieInformation would differ there and have the
        // effects made anew.
        KMovieInformation playback = mediaPlayback(timing, sound);
        playback.slides = slides;
        setMediaPlayback(timing, sound, false, playback, 2000);
        ASSERT_EQ(timing.sequences.front().effects.size(), 1u);
        const KEzuEffect &kept = timing.sequences.front().effects.front();
        EXPECT_EQ(kept.start(), KEzuEffect::WithPrevious);
        EXPECT_EQ(kept.delay(), 4000);
        const double length = slides > 1 ? 1 : 2000;
        EXPECT_EQ(kept.duration(), length);
        EXPECT_EQ(timing.getOrCreateTriggerSequence(sound).effects.front().duration(), length) << "a click on it";
    }
}

// Puts a new sound among entrances that are there already and checks where its start lands.
TEST_F(ShapesTest, aNewSoundWaitsForNoClick)
{
    const unsigned sound = 7, other = 8;
    // Entrances in the main sequence, and the index that the sound's start is to get among them.
    // It stands before the first click, or at the end when there is none. In the last case the
    // sound itself appears with the second click, so its start may only come after that.
    const struct {
        std::vector<std::pair<unsigned, KEzuEffect::Start>> effects;
        int place;
    } cases[] = {
        { { { other, KEzuEffect::OnClick }, { other, KEzuEffect::AfterPrevious } }, 0 },
        { { { other, KEzuEffect::AfterPrevious }, { other, KEzuEffect::WithPrevious }, { other, KEzuEffect::OnClick } }, 2 },
        { { { other, KEzuEffect::AfterPrevious } }, 1 },
        { { { other, KEzuEffect::OnClick }, { sound, KEzuEffect::OnClick }, { other, KEzuEffect::OnClick } }, 2 }, // once it is seen
    };
    for (const auto &c : cases) {
        KEzuOperation timing(slide());
        for (const auto &[shape, start] : c.effects) {
            timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), { shape }));
            timing.sequences[0].effects.back().setStart(start);
        }
        KMovieInformation playback;
        playback.startsByItself = true;
        playback.place = KMovieInformation::BeforeClicks;
        setMediaPlayback(timing, sound, false, playback, 2000);
        const auto &effects = timing.sequences[0].effects;
        // Exactly one more: a sound that begins by itself adds nothing else to this sequence.
        ASSERT_EQ(c.effects.size() + 1, effects.size());
        EXPECT_EQ(KEzuEffect::Media, effects[size_t(c.place)].kind()) << c.place;
        // Holds for the last case too, although the sound's own entrance waits for a click: that
        // comes before the command.
        EXPECT_TRUE(mediaPlayback(timing, sound).startsByItself) << c.place;
    }
}

// Each letter is a slide, and the medium is on C. A case gives the span before, the slides as they
// are now, those that were moved, and the span that is expected. With 3 slides the music covers C,
// d and e, so it ends with e wherever that is, unless e was moved away by itself.
TEST(MediaPlayback, musicEndsWithTheSameSlide)
{
    const std::string before = "abCdefg"; // music on C
    const struct {
        int slides;
        const char *now, *moved;
        int kept;
    } cases[] = {
        { 3, "abCdfg", "", 2 }, // its last slide went
        { 3, "abCefg", "", 2 },
        { 3, "bCdefg", "", 3 },
        { 3, "abCdeg", "", 3 },
        { 3, "abCfg", "", 1 },
        { 3, "abCdXefg", "", 4 },
        { 3, "abCdeXfg", "", 3 },
        { 3, "abCdgef", "g", 4 },
        { 3, "abCdfeg", "e", 2 }, // not along with it over f
        { 3, "abCedfg", "d", 3 },
        { 3, "aCbdefg", "C", 4 },
        { 3, "Cdeabfg", "Cde", 3 },
        { 3, "abdefgC", "C", 1 },
        { 5, "abCefgd", "d", 5 }, // to the end
        { 5, "abCdefgX", "", 6 }, // and to what comes there
        { 6, "abCdefgXY", "", 7 },
        { 5, "abC", "", 2 },
        { 5, "abCdefgM", "", 5 }, // other music begins there
        { 6, "abCdefgM", "", 6 },
        { 5, "CdefgabX", "Cdefg", 5 }, // the whole song was taken elsewhere
        { 999, "abCdef", "", 999 },
        { 999, "Cabdefg", "C", 999 },
        { 1, "abCXdefg", "", 1 },
    };
    const auto ids = [](const std::string &slides) { return std::vector<int>(slides.begin(), slides.end()); };
    for (const auto &c : cases) {
        const std::vector<int> moved = ids(c.moved);
        // C is among the slides with music as well, but the search for other music begins behind
        // it. Only M can end the music early.
        EXPECT_EQ(c.kept, keptSpan(c.slides, 'C', ids(before), ids(c.now), { moved.begin(), moved.end() }, { 'C', 'M' })) << c.slides << ' ' << c.now;
    }
}

// Follows a real sound through deleting, adding and moving slides, with undo and redo between. The
// span must change in the same step as the slides, or undoing one step would leave the two apart.
TEST_F(ShapesTest, musicFollowsSlidesWithinTheSameStep)
{
    QFile file(program.file("beep.wav"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
    file.close();
    zbase::tv_stdptr<vynoldapi::Shape> sound;
    // The number of shapes before the sound is added is the index of the sound afterwards.
    const int place = slide()->getShapeTree()->childCount();
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, sound.put()));
    const unsigned id = slide()->getShapeTree()->childAt(place)->id();
    for (int i = 2; i <= 4; ++i)
        addSlide(presentation, i);
    // Holds on to the slide with the sound, as that slide is moved about later on.
    const auto span = [&, first = slide()] {
        KEzuOperation timing(first);
        return mediaPlayback(timing, id).slides;
    };
    {
        KTransToolGuard step(&presentation->undo(), "Music");
        KEzuOperation timing(slide());
        KMovieInformation playback = mediaPlayback(timing, id);
        playback.slides = 3;
        setMediaPlayback(timing, id, false, playback, 100);
        step.done = SUCCEEDED(timing.store());
    }
    ISlides *all = presentation->coreDocument()->slides();
    {
        KTransToolGuard step(&presentation->undo(), "Delete Slide");
        // Counted from 0 here, so this is the second slide, one of the three that the music plays
        // on. The objects for scripts further down count from 1.
        step.done = SUCCEEDED(all->item(1)->remove());
    }
    EXPECT_EQ(2, span());
    addSlide(presentation, 2);
    // The new slide lies between the two that are left, so the music still ends with the same one.
    EXPECT_EQ(3, span());
    // Takes back the added slide and the deletion. The span is 3 again, as it was set.
    presentation->undo().Undo(0, 2);
    EXPECT_EQ(3, span());
    presentation->undo().Redo(0, 1);
    EXPECT_EQ(2, span());
    presentation->undo().Undo(0, 1);
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    forScripts(presentation)->get_Slides(slides.put());
    // Moves come with their way back: the span falls to 1 while the sound's slide wanders to the
    // third place, and is 3 again once that slide is back in front. The last two do the same with
    // a slide at the end of the music.
    for (const auto &[from, to, kept] : { std::tuple(1, 2, 2), std::tuple(2, 3, 1), std::tuple(3, 2, 2), std::tuple(2, 1, 3), std::tuple(3, 4, 2), std::tuple(4, 3, 3) }) {
        zbase::tv_stdptr<vynoldapi::_Slide> taken;
        slides->Item(KVariant(from), taken.put());
        ASSERT_EQ(S_OK, taken->MoveTo(to));
        EXPECT_EQ(kept, span()) << from << " to " << to;
    }
    // A whole song goes behind the others, slide by slide.
    addSlide(presentation, 5);
    // In each round the first slide goes to the end. The sound's own slide goes first and is alone
    // there, then the other two that it played on join it one by one.
    for (const int kept : { 1, 2, 3 }) {
        zbase::tv_stdptr<vynoldapi::_Slide> taken;
        slides->Item(KVariant(1), taken.put());
        ASSERT_EQ(S_OK, taken->MoveTo(5));
        EXPECT_EQ(kept, span());
    }
}

// A shape can get the number that a deleted sound had. Moving the slide afterwards must not take
// that shape for a medium.
TEST_F(ShapesTest, musicIsNotLookedForInOtherShapes)
{
    QFile file(program.file("beep.wav"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
    file.close();
    zbase::tv_stdptr<vynoldapi::Shape> sound, other;
    const int place = slide()->getShapeTree()->childCount();
    for (auto *added : { &sound, &other })
        ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, added->put()));
    const unsigned id = slide()->getShapeTree()->childAt(place)->id();
    for (int i = 2; i <= 3; ++i)
        addSlide(presentation, i);
    {
        KTransToolGuard step(&presentation->undo(), "Music");
        KEzuOperation timing(slide());
        KMovieInformation playback = mediaPlayback(timing, id);
        playback.slides = 3;
        setMediaPlayback(timing, id, false, playback, 100);
        step.done = SUCCEEDED(timing.store());
    }
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    forScripts(presentation)->get_Slides(slides.put());
    zbase::tv_stdptr<vynoldapi::_Slide> first;
    slides->Item(KVariant(1), first.put());
    // The slide goes to the end with its sound, and only there the sound is deleted.
    ASSERT_EQ(S_OK, first->MoveTo(3));
    EXPECT_EQ(S_OK, sound->Delete());
    sound.reset();
    presentation->undo().ResetUndo();
    VynShapeTree *tree = presentation->coreDocument()->slides()->item(2)->getShapeTree();
    // From here on new shapes go to the slide that was moved, which is the third one, counted from
    // 0.
    createShapes(presentation, tree, shapes.put());
    box();
    // Makes sure that the box really has the number of the deleted sound, since the test would
    // prove nothing otherwise. The second sound moved up to the index place, so the box is right
    // behind it.
    ASSERT_EQ(id, tree->childAt(place + 1)->id());
    ASSERT_EQ(S_OK, first->MoveTo(1));
    EXPECT_FALSE(KEzuOperation(slide()).medium(id));
}
