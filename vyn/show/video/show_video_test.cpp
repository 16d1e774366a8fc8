/*
 * Checks films of shows from end to end: their size and length, what is seen and heard in them,
 * and what remains when one fails. Some tests write real video files with exportVideo() and read
 * them back through the player module. Others drive KxVynShowOffscreen and FilmedMedia by hand, so
 * that no encoder is needed, or listen to the signals of KOffscreenInterface. Where sounds matter,
 * they are mixed into a wave file whose samples, behind a header of 44 bytes, are looked at
 * directly.
 */
#include "vyn/show/video/show_video.h"
#include "vyn/show/video/sound_track.h"

#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/rehearsed_clicks.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"
#include "vyn/model/shapes/shape_tree.h"
#include "core/app/dialog/message_box.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/show/video/filmed_media.h"
#include "vyn/show/video/offscreen_interface.h"
#include "vyn/show/video/show_offscreen.h"
#include "vyn/show/video/video_job.h"

#include "core/base/module_loader.h"
#include "core/base/small_disk_for_tests.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

// The same 1080 is the height of a wide slide and the width of an upright one; a 4:3 slide gets
// 1440 x 1080.
TEST(ShowVideo, isNamedByItsShorterSide)
{
    TestProgram program;
    KPresentation *deck = program.addPresentation()->coreDocument();
    const struct {
        SlideSizeKind slide;
        QSize size;
    } cases[] = { { Widescreen, { 1920, 1080 } }, { TallWidescreen, { 1080, 1920 } }, { OnScreenSize, { 1440, 1080 } } };
    for (const auto &c : cases) {
        resizeSlides(deck, sizeOfKind(c.slide), ScaleSlideMode::EnsureFit);
        EXPECT_EQ(c.size, sizeOfVideo(deck, 1080)) << c.slide;
    }
}

// One deck is measured with lengthOfVideo(), then exported in several formats, read back and
// listened to. Each part changes the deck or the request that the next one uses, so the order of
// the parts counts.
TEST(ShowVideo, lastsAsLongAsTheShow)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    KPresentation *deck = presentation->coreDocument();
    for (int i = 1; i < 3; ++i)
        duplicateSlide(deck->slides()->item(0), i, zbase::tv_stdptr<ISlide>().put());
    // Must add nothing to the lengths below, unless a slide is chosen by its identity.
    deck->slides()->item(2)->setHidden(true);
    KEzuSlideTransition fade;
    fade.effect = TransitionEffect::FadeSmoothly;
    fade.duration = 500;
    fade.advanceTime = 1000;
    fade.sound = soundOfFile(findBuiltInSound(QStringLiteral("applause.wav"))->path());
    ASSERT_EQ(fade.sound.kind, KEzuSoundEffect::Plays);
    setSlideTransition(deck->slides()->item(1), fade);

    QTemporaryDir folder;
    VideoRequest request;
    request.shorterSide = 90;
    request.picturesPerSecond = 10;
    request.slideTime = 2000;
    // The first slide has no time of its own and gets slideTime, 2000. The second adds a
    // transition of 500 to its own 1000.
    const int expected = 2000 + 500 + 1000;
    EXPECT_EQ(expected, lengthOfVideo(deck, request));
    int second = 0;
    deck->slides()->item(1)->getSlideId(&second);
    request.slides = { second };
    EXPECT_EQ(1500, lengthOfVideo(deck, request)) << "only the chosen slide";
    // Longer than one picture of 100 ms, so it stays as it is: 500 + 200 gives 700.
    fade.advanceTime = 200;
    setSlideTransition(deck->slides()->item(1), fade);
    EXPECT_EQ(700, lengthOfVideo(deck, request)) << "as short as people set it";
    fade.advanceTime = 1000;
    setSlideTransition(deck->slides()->item(1), fade);
    request.slides.clear();
    for (const char *name : { "a.webm", "b.mp4", "c.avi", "d.wmv" }) {
        request.path = folder.filePath(QLatin1String(name));
        QString problem;
        ASSERT_TRUE(exportVideo(presentation, request, [](int, int) { return true; }, &problem)) << problem.toStdString();
        KModule player(QStringLiteral("player"));
        ASSERT_TRUE(player.load());
        qint64 length = 0;
        for (int i = 0; i < 10 && length <= 0; ++i) // a busy machine may need more than a user's patience
            player.resolve<MediumFaceEntry>("_pl_MediumFace")(&request.path, nullptr, nullptr, &length);
        // The leeway is two pictures at 10 a second.
        EXPECT_NEAR(double(expected), double(length), 200) << name;
        if (QFile film(request.path); request.path.endsWith(QLatin1String(".mp4")) && film.open(QIODevice::ReadOnly)) {
            const QByteArray bytes = film.readAll();
            constexpr int High = 100; // above it, phones and televisions show nothing
            // The four letters avcC are followed by a version byte and then the profile, hence the
            // 5. In H.264 the number 100 is the High profile.
            EXPECT_LE(int(uchar(bytes.at(bytes.indexOf("avcC") + 5))), High);
        }
        // The applause comes with the second slide.
        SoundTrack heard;
        // The film itself is added as a sound, so that mix() decodes its sound track into a wave
        // file that can be read here.
        heard.add({ request.path });
        const QString wav = folder.filePath(QStringLiteral("heard.wav"));
        ASSERT_TRUE(heard.mix(wav, expected));
        QFile file(wav);
        file.open(QIODevice::ReadOnly);
        const QByteArray samples = file.readAll().mid(44);
        const auto isSilent = [&](int from, int to) {
            const auto *sample = reinterpret_cast<const qint16 *>(samples.constData());
            // 44100 samples a second in two channels are 88.2 a millisecond. Leaving out the
            // fraction shifts the latest time used here, 3200, by about 7 ms, which doesn't matter
            // to the windows below.
            constexpr int PerMillisecond = 88, Hiss = 300; // encoders leave some
            return std::all_of(sample + from * PerMillisecond, sample + to * PerMillisecond, [](qint16 own) { return qAbs(int(own)) < Hiss; });
        };
        // The slides change at 2000 ms, and both windows keep 200 ms away from that.
        EXPECT_TRUE(isSilent(200, 1800)) << name;
        EXPECT_FALSE(isSilent(2200, 3200)) << name;
        file.remove();
    }
    QString problem;
    // The sounds alone would make it long enough.
    setSlideTransition(deck->slides()->item(1), KEzuSlideTransition());
    request.path = folder.filePath(QStringLiteral("silent.wmv"));
    request.picturesPerSecond = 30;
    ASSERT_TRUE(exportVideo(presentation, request, [](int, int) { return true; }, &problem)) << problem.toStdString();
    qint64 length = 0;
    for (int i = 0; i < 10 && length <= 0; ++i)
        KModule(QStringLiteral("player")).resolve<MediumFaceEntry>("_pl_MediumFace")(&request.path, nullptr, nullptr, &length);
    // The second slide has lost its transition, its own time and its sound, so both slides now
    // last slideTime: 2 x 2000.
    EXPECT_NEAR(4000, double(length), 200);
    QFile::remove(request.path);
    request.picturesPerSecond = 10;
    setSlideTransition(deck->slides()->item(1), fade);
    request.path = folder.filePath(QStringLiteral("e.ts"));
    ASSERT_TRUE(exportVideo(presentation, request, [](int, int) { return true; }, &problem)) << problem.toStdString();
    QFile stream(request.path); // nothing here reads it: 188 bytes each, and pictures in the stream 0x100
    ASSERT_TRUE(stream.open(QIODevice::ReadOnly));
    int pictures = 0;
    // A packet of a transport stream begins with the letter G. The bytes 41 00 hold the mark for a
    // new unit together with stream 0x100, so each match is the first packet of one picture.
    for (QByteArray packet = stream.read(188); !packet.isEmpty(); packet = stream.read(188)) {
        ASSERT_EQ('G', packet.at(0));
        pictures += packet.mid(1, 2) == QByteArray::fromHex("4100");
    }
    // 3500 ms at 100 ms a picture are 35, and one more or less is let pass.
    EXPECT_NEAR(expected / 100, pictures, 1);
    stream.remove();
    request.path = folder.filePath(QStringLiteral("stopped.mp4"));
    // The wish to stop comes once 500 ms are done. That makes the export fail, but it is no
    // problem to tell the user about.
    EXPECT_FALSE(exportVideo(presentation, request, [](int done, int) { return done < 500; }, &problem));
    EXPECT_TRUE(problem.isEmpty());
    // These are the four films of the loop. The other files were removed above, and the export
    // that was stopped must leave nothing, not even a hidden file.
    EXPECT_EQ(4, QDir(folder.path()).entryList(QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot).size());

    KEzuOperation timing(deck->slides()->item(0));
    const unsigned title = deck->slides()->item(0)->getShapeTree()->childAt(0)->id();
    // An effect of 3000 ms that waits for a click, on a slide that so far had no steps.
    timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { title })).setDuration(3000);
    timing.store();
    // No click was rehearsed, so the single step is put at a third of the slide's 2000 ms, at 666.
    // The effect ends at 3666 and the rest of a second leads to 4666, which replaces the 2000; the
    // second slide adds its 1500.
    const int click = 2000 / 3; // there is little to see before it
    EXPECT_EQ(click + 3000 + 1000 + 1500, lengthOfVideo(deck, request)) << "a click, what it moves, and a look at where that led";
    KEzuOperation more(deck->slides()->item(0));
    KEzuEffect &endless = more.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { title }));
    // It runs beside the first effect and repeats as long as the slide is there, so counting it in
    // would give the slide no end. The expected length is therefore the same as before.
    endless.setStart(KEzuEffect::WithPrevious);
    endless.setRepeatCount(KEzuEffect::UntilSlideEnds);
    more.store();
    EXPECT_EQ(click + 3000 + 1000 + 1500, lengthOfVideo(deck, request)) << "what never ends lets the others end";

    fade.advanceTime = 1200;
    setSlideTransition(deck->slides()->item(0), fade);
    ASSERT_EQ(S_OK, setRehearsedClicks(deck->slides()->item(0), { 800 }));
    // The click at 800 and the effect of 3000 need 3800, more than the slide's own 1200, so the
    // stay grows to that. There is no extra second, as the slide has its own time; its transition
    // adds 500 and the second slide 1500.
    EXPECT_EQ(500 + 800 + 3000 + 1500, lengthOfVideo(deck, request)) << "whoever went on early cuts nothing off";
}

// First the sizes of surfaces, then how pictures are handed over: the show paints ahead only as
// far as there are free surfaces, and waits for releaseFrame() after that.
TEST(ShowVideo, passesItsPicturesOnAsTheyAreTaken)
{
    // A size isn't simply taken as given: 960 x 720 stays, 2560 x 1440 comes down to 1920 x 1080,
    // and 100 x 100 goes up to 768 x 720.
    const struct { QSize given, surface; } sizes[] = { { { 640, 480 }, { 768, 540 } }, { { 960, 720 }, { 960, 720 } }, { { 2560, 1440 }, { 1920, 1080 } },
        { { 2000, 1000 }, { 1856, 960 } }, { { 100, 100 }, { 768, 720 } } };
    for (const auto &c : sizes)
        EXPECT_EQ(c.surface, KOffscreenInterface::normalizeSurfaceSize(c.given)) << c.given.width();

    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    KEzuSlideTransition transition;
    transition.advanceTime = 1000;
    setSlideTransition(presentation->coreDocument()->slides()->item(0), transition);
    KOffscreenInterface show(presentation, { 64, 36 });
    // The one slide's own time; there is no transition to add.
    EXPECT_EQ(1000, show.getTotalAutoAdvanceTime());
    show.setDefaultStepTime(100);
    int pictures = 0;
    bool isOver = false;
    QObject::connect(&show, &KOffscreenInterface::playSwitchFrame, [&] { ++pictures; });
    QObject::connect(&show, &KOffscreenInterface::playFinished, [&] { isOver = true; });
    // The show goes on in the event loop, so a single round wouldn't be enough to see where it
    // comes to rest.
    const auto settle = [] {
        for (int i = 0; i < 20; ++i)
            QCoreApplication::processEvents();
    };
    ASSERT_EQ(S_OK, show.startPlay());
    settle();
    EXPECT_EQ(0, pictures) << "there is no surface";
    EXPECT_TRUE(show.prepareSurfaceCount(2));
    settle();
    // With both surfaces filled the show has to wait, however often events are processed.
    EXPECT_EQ(2, pictures) << "nobody has taken any";
    ASSERT_TRUE(show.getCurrentSurfaceBits());
    // Each release makes room for one more picture. The bound keeps a show that doesn't end from
    // hanging the test.
    for (int i = 0; i < 20 && !isOver; ++i) {
        show.releaseFrame();
        settle();
    }
    EXPECT_TRUE(isOver);
    // 1000 ms in steps of 100 make ten, with the two from before the first release counted in.
    EXPECT_EQ(10, pictures);
    ASSERT_EQ(S_OK, show.startPlay());
    // The presentation goes while its show runs. The object must survive that and answer a new
    // start with a failure.
    presentation->Close(VARIANT_FALSE);
    EXPECT_EQ(E_FAIL, show.startPlay()) << "it went with its presentation";
}

// Plays a slide with a sound and writes down the signals in the order in which they come: first
// the slide, then the beginning of the sound, then its end.
TEST(ShowVideo, tellsWhatPlaysInItsPictures)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(presentation, presentation->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
    const zbase::tv_bstr path(findBuiltInSound(QStringLiteral("applause.wav"))->path());
    zbase::tv_stdptr<vynoldapi::Shape> sound;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(path.get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), -1, -1, -1, -1, sound.put()));
    const drawing::AbstractShape *shape = getCoreShapeOfApiShape(sound.get());
    KEzuOperation timing(getSlideBase(shape));
    setMediaPlayback(timing, shape->id(), false, { true }, 1000);
    timing.store();
    KOffscreenInterface show(presentation, { 64, 36 });
    show.setDefaultStepTime(100);
    QStringList told;
    QObject::connect(&show, &KOffscreenInterface::playSwitchSlide, [&] { told << QStringLiteral("slide"); });
    // The id must not be empty, and getCurrentMediaInfo() must already know it when the signal
    // comes. Otherwise a "?" lands in the list and the comparison fails.
    QObject::connect(&show, &KOffscreenInterface::mediaStarted, [&](ZVALUE id) { told << (id && show.getCurrentMediaInfo().id == id ? "begins" : "?"); });
    QObject::connect(&show, &KOffscreenInterface::mediaStopped, [&] { told << QStringLiteral("ends"); });
    ASSERT_EQ(S_OK, show.startPlay());
    // switchFrame() moves the show on and answers false once it is over.
    while (show.switchFrame())
        QCoreApplication::processEvents();
    EXPECT_EQ(QStringList({ "slide", "begins", "ends" }), told);

    // A file whose length nobody knows yet is looked into when it begins, and events run meanwhile.
    KMovieInformation loop { true };
    loop.loops = true;
    setMediaPlayback(timing, shape->id(), false, loop, 1000);
    timing.store();
    shape->media()->SetProperty(MediaLength, 0);
    int pictures[2] = {};
    // The same deck is played twice and must give the same number of pictures each time. A picture
    // that gets lost while the length is looked up would make the counts differ.
    for (int &count : pictures) {
        ASSERT_EQ(S_OK, show.startPlay());
        while (show.switchFrame())
            ++count;
    }
    EXPECT_GT(pictures[0], 0);
    EXPECT_EQ(pictures[1], pictures[0]) << "none is lost";
}

// A video goes to others. Somebody's own recording may lie where a stranger's deck looks for its music.
TEST(ShowVideo, holdsSoundsThatPeopleChoseOrLetComeAlong)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // One folder holds the sound and later a deck beside it, the other only a deck that comes from
    // elsewhere.
    for (const char *folder : { "own", "mail" })
        ASSERT_TRUE(QDir(program.folder.path()).mkdir(QLatin1String(folder)));
    const QString sound = program.file("own/talk.wav");
    ASSERT_TRUE(QFile::copy(findBuiltInSound(QStringLiteral("applause.wav"))->path(), sound));
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> added;
    createShapes(presentation, presentation->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
    // Linked and not saved with the document, so what can be heard depends on the file at that
    // path.
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
    const unsigned medium = getCoreShapeOfApiShape(added.get())->id();
    KEzuOperation timing(presentation->coreDocument()->slides()->item(0));
    setMediaPlayback(timing, medium, false, { true }, 1000);
    timing.store();
    // Plays the first slide for one picture, mixes what was noted meanwhile and tells whether
    // there is anything but silence. The caller prepares the answers to questions that may come up
    // on the way.
    const auto isHeard = [&](KVPresentation *played) {
        const FileForOthers film(played, HandedOn::PicturesAndMedia);
        FilmedMedia media({ 64, 36 }, 30);
        KxVynShowOffscreen show;
        EXPECT_EQ(S_OK, show.start(played, { 64, 36 }, &media, {}));
        int id = 0;
        played->coreDocument()->slides()->item(0)->getSlideId(&id);
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::Finished, 0 } }));
        show.requestFrame(10);
        media.step();
        // Ends the sound, and only then is it among media.sounds().
        show.stopPlay();
        // Whatever others put in its place before it is mixed isn't heard.
        const QString track = program.file("track.wav");
        // The file is moved away while the sounds are mixed, so only what was taken in during the
        // show can be heard. It is put back for the next call, which needs it again.
        EXPECT_TRUE(QFile::rename(sound, sound + '~') && media.sounds().mix(track, 30) && QFile::rename(sound + '~', sound));
        QFile mixed(track);
        EXPECT_TRUE(mixed.open(QFile::ReadOnly));
        constexpr int Header = 44;
        const QByteArray samples = mixed.readAll().mid(Header);
        // In silence all bytes are zero; a single other byte makes the count smaller than the
        // size.
        return samples.count('\0') < samples.size();
    };
    EXPECT_TRUE(isHeard(presentation)) << "who linked it has agreed";
    // Beside people's own, a stranger's deck may play what it only guessed, too soft to be heard.
    for (const char *deck : { "mail/deck.pptx", "own/deck.pptx" }) {
        ASSERT_EQ(S_OK, presentation->writeCopy(program.file(deck), FormatPptx));
        KVPresentation *stranger = program.open(program.file(deck));
        // The No has to come first. It isn't remembered, so the question comes again for the Yes;
        // the Yes is, and the check after the loop builds on that.
        for (const int answer : { AnswerNo, AnswerYes }) {
            prepareTestAnswers({ answer });
            EXPECT_EQ(answer == AnswerYes, isHeard(stranger)) << deck;
            // Nothing is left to take, so the question was really asked and used up the prepared
            // answer.
            EXPECT_FALSE(takeTestAnswer({}).isValid()) << deck;
        }
        // This No must stay unused: the sound is heard all the same, and the answer can still be
        // taken afterwards.
        prepareTestAnswers({ AnswerNo });
        EXPECT_TRUE(isHeard(stranger)) << deck;
        EXPECT_TRUE(takeTestAnswer({}).isValid()) << "nobody is asked twice";
    }
    // Clears the answers, so that none is left over for a later test.
    prepareTestAnswers({});
}

// A sound begins on the third of ten slides and may play until a chosen one. The first part tries
// ways through the deck, the second coming back and jumping in, the third what is heard after its
// slide is left.
TEST(ShowVideo, isHeardUntilTheSlideThatPeopleChose)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlides *slides = presentation->coreDocument()->slides();
    for (int i = 1; i < 10; ++i)
        duplicateSlide(slides->item(0), i, zbase::tv_stdptr<ISlide>().put());
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(presentation, slides->item(2)->getShapeTree(), shapes.put());
    const zbase::tv_bstr path(findBuiltInSound(QStringLiteral("applause.wav"))->path());
    zbase::tv_stdptr<vynoldapi::Shape> sound;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(path.get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), -1, -1, -1, -1, sound.put()));
    const unsigned medium = getCoreShapeOfApiShape(sound.get())->id();
    // Nine moves that end on slide 6 keep the sound alive, so the number of the slide counts and
    // not how many were shown. Slide 9 lies behind the end and slide 2 before the beginning, and
    // both silence it. An end at 12, beyond the deck's ten slides, lets it play on even on slides
    // 1 and 2.
    const struct {
        int until;
        std::vector<int> way; ///< from slide 3
        bool isHeard; ///< on the last of them
    } cases[] = {
        { 8, { 4, 5, 6, 7, 8 }, true }, { 8, { 4, 5, 6, 7, 8, 9 }, false }, { 8, { 4, 5, 4, 5, 4, 5, 4, 5, 6 }, true },
        { 8, { 8 }, true }, { 8, { 9 }, false }, { 8, { 4, 2 }, false }, { 3, { 4 }, false }, { 12, { 10, 1, 2 }, true },
    };
    for (const auto &c : cases) {
        KMovieInformation playback { true };
        // The slide on which it begins is counted in: from 3 until 8 are 6 slides, and until 3 is
        // 1.
        playback.slides = c.until - 2;
        // A sound that loops doesn't run out, so only the change of slides can end it here.
        playback.loops = true;
        KEzuOperation timing(slides->item(2));
        setMediaPlayback(timing, medium, false, playback, 1000);
        timing.store();
        FilmedMedia media({ 64, 36 }, 30);
        KxVynShowOffscreen show;
        ASSERT_EQ(S_OK, show.start(presentation, { 64, 36 }, &media, {}));
        const auto go = [&](int number) {
            int id = 0;
            slides->item(number - 1)->getSlideId(&id);
            EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::AtOnce, 0 } }));
        };
        go(3);
        // The first step of slide 3 begins the sound, and the lines after it let one picture go
        // by.
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToStep, { 0, 0 } }));
        show.requestFrame(10);
        media.step();
        std::for_each(c.way.begin(), c.way.end(), go);
        // A sound is added to the track when it ends. An empty track therefore means that it still
        // plays, which is why the two sides are equal.
        EXPECT_EQ(c.isHeard, media.sounds().isEmpty()) << "they are noted as they end: until " << c.until << " by way of " << testing::PrintToString(c.way);
    }

    // Those who come back to it hear it, too, and those who jump over its beginning.
    for (const int index : { 2, 5 }) {
        // The timing is still that of the last case above, until slide 12. So slide 6, at index 5,
        // lies within the reach of the sound although its beginning on slide 3 was never shown.
        FilmedMedia media({ 64, 36 }, 30);
        KxVynShowOffscreen show;
        ASSERT_EQ(S_OK, show.start(presentation, { 64, 36 }, &media, {}));
        int id = 0;
        slides->item(index)->getSlideId(&id);
        // The second round goes to the same slide again. If that began the sound anew, the first
        // one would have ended and would stand in the track.
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::Finished, 0 } }));
            show.requestFrame(10);
            media.step();
        }
        EXPECT_TRUE(media.sounds().isEmpty()) << "it doesn't begin anew while it plays";
        show.stopPlay();
        EXPECT_FALSE(media.sounds().isEmpty()) << index;
    }

    // Where people chose that, it fades when its slides are left.
    for (const float fadeOut : { 0.f, 1000.f }) {
        drawing::AbstractShape *shape = getCoreShapeOfApiShape(sound.get());
        // The last value is the time of fading out in milliseconds, and 0 cuts the sound off at
        // once.
        ASSERT_EQ(S_OK, setMediaCut(shape->media(), { 0, 0, 0, fadeOut }));
        // No number of slides is set, so leaving slide 3 ends the sound.
        KMovieInformation playback { true };
        KEzuOperation timing(slides->item(2));
        setMediaPlayback(timing, medium, false, playback, 1000);
        timing.store();
        FilmedMedia media({ 64, 36 }, 30);
        KxVynShowOffscreen show;
        ASSERT_EQ(S_OK, show.start(presentation, { 64, 36 }, &media, {}));
        for (const int index : { 2, 3 }) {
            int id = 0;
            slides->item(index)->getSlideId(&id);
            EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::AtOnce, 0 } }));
            if (index == 2) {
                EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToStep, { 0, 0 } }));
            }
            show.requestFrame(10);
            // At 30 pictures a second these are one second on slide 3 and two on slide 4, so the
            // sound's slide is left at 1000 ms.
            for (int i = 0; i < (index == 2 ? 30 : 60); ++i)
                media.step();
        }
        show.stopPlay();
        const QString path = program.file("fading.wav");
        ASSERT_TRUE(media.sounds().mix(path, 3000));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray wav = file.readAll();
        const auto loudnessAt = [&wav](int milliseconds) { // of a tenth of a second
            constexpr int Header = 44, Frame = 4, Rate = 44100;
            double sum = 0;
            // Whole numbers throughout: 700 ms give 700 * 441 / 10, the frame 30870. A frame is
            // two channels of 16 bits, and only the first channel is added up.
            for (int i = 0; i < Rate / 10; ++i)
                sum += std::abs(qFromLittleEndian<qint16>(wav.constData() + Header + (milliseconds * (Rate / 100) / 10 + i) * Frame));
            return sum;
        };
        EXPECT_GT(loudnessAt(700), 0);
        // The slide is left at 1000 ms. With a fade of 1000 the sound is still there at 1200, at
        // most half as loud at 1850 and gone by 2200. Without one it is silent from the start of
        // these windows, and the check for half the loudness holds as well, since both sums are 0.
        EXPECT_EQ(fadeOut > 0, loudnessAt(1200) > 0);
        EXPECT_LE(loudnessAt(1850), loudnessAt(1200) / 2);
        EXPECT_EQ(loudnessAt(2200), 0);
    }
}

/// Too long to be held at once.
class LongFilm final : public zbase::ByteSource {
public:
    explicit LongFilm(const zbase::ByteSourcePtr &film)
        : m_film(film)
    {
    }
    int64_t size() const override { return m_film->size(); }
    uint32_t checksum() const override { return m_film->checksum(); }
    // Gives nothing, so that whoever wants the bytes has to take them piece by piece through
    // copyTo(). A player that relied on read() would have no film to show.
    QByteArray read() const override { return {}; }
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override { return m_film->copyTo(take); }

private:
    const zbase::ByteSourcePtr m_film;
};

// A film that plays across two slides must appear in the pictures, wait while the screen is
// covered, go on over the second slide and vanish when it has ended.
TEST(ShowVideo, filmsPlayWhileTheyAreSeen)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlides *slides = presentation->coreDocument()->slides();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(presentation, slides->item(0)->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 200, 200, zbase::tv_stdptr<vynoldapi::Shape>().put()));
    QTemporaryDir folder;
    VideoRequest request;
    request.shorterSide = 90;
    request.picturesPerSecond = 10;
    // The export below makes the medium for this test: one slide of 300 ms, three pictures at 10 a
    // second.
    request.slideTime = 300;
    request.path = folder.filePath(QStringLiteral("short.webm"));
    QString problem;
    ASSERT_TRUE(exportVideo(presentation, request, [](int, int) { return true; }, &problem)) << problem.toStdString();
    // Copied before the film is added, so the second slide has none of its own. Whatever plays
    // there has come over from the first.
    duplicateSlide(slides->item(0), 1, zbase::tv_stdptr<ISlide>().put());
    zbase::tv_stdptr<vynoldapi::Shape> film;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(request.path).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 0, 0, 100, 100, film.put()));
    IKExObjAtom *medium = getCoreShapeOfApiShape(film.get())->media();
    // From here on the data can be had only in pieces.
    medium->setData(std::make_shared<LongFilm>(medium->data()));
    KMovieInformation playback { true };
    // The first slide and the one after it.
    playback.slides = 2;
    KEzuOperation timing(slides->item(0));
    setMediaPlayback(timing, getCoreShapeOfApiShape(film.get())->id(), true, playback, 300);
    timing.store();

    FilmedMedia media({ 160, 90 }, 10);
    KxVynShowOffscreen show;
    ASSERT_EQ(S_OK, show.start(presentation, { 160, 90 }, &media, {}));
    const auto go = [&](int index) {
        int id = 0;
        slides->item(index)->getSlideId(&id);
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::AtOnce, 0 } }));
        // What a film shows may have changed without a notice from the view, so a painting is
        // forced before the picture is copied.
        show.invalidate();
        return show.getCurrentSurface().copy();
    };
    // How the second slide looks before the film has begun; both comparisons at the end need it.
    const QImage empty = go(1);
    go(0);
    EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToStep, { 0, 0 } }));
    show.requestFrame(10);
    media.step();
    show.invalidate();
    const QImage playing = show.getCurrentSurface().copy();
    // Black covers the show and an invalid colour uncovers it. In between, ten steps of 100 ms go
    // by, far more than the film's 300 ms, and yet it must stand at the same picture afterwards.
    for (const QColor &cover : { QColor(Qt::black), QColor() }) {
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::Cover, { cover } }));
        for (int i = 0; i < 10 && cover.isValid(); ++i)
            media.step();
    }
    show.invalidate();
    EXPECT_EQ(playing, show.getCurrentSurface()) << "nothing is missed behind a black screen";
    EXPECT_NE(empty, go(1)) << "it plays on";
    // Another second takes the film past its end, and the slide must look as it did without it.
    for (int i = 0; i < 10; ++i)
        media.step();
    show.invalidate();
    EXPECT_EQ(empty, show.getCurrentSurface());
}

using ShownShapes = ShapesTest;

// An animated GIF keeps its own timing wherever it stands: on the slide, in a group, on the layout
// or as the fill of another shape. Each case deletes its picture, so that the next one starts with
// a bare corner.
TEST_F(ShownShapes, picturesMoveAsTheirFilesSay)
{
    ISlide *shown = slide();
    // Two frames of one pixel, red for half a second and blue for a moment that is too short; shown twice.
    QFile file(program.file("flag.gif"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray::fromHex("47494638396101000100800000ff00000000ff21ff0b4e45545343415045322e300301010000"
                                   "21f90400320000002c000000000100010000020244010021f90400010000002c00000000010001000002024c01003b"));
    file.close();
    const struct {
        const char *name;
        ISlideBase *page;
        bool isGrouped, isFill;
    } cases[] = {
        { "on the slide", shown, false, false },
        { "in a group", shown, true, false },
        { "on the layout", shown->getFollowedSlide(), false, false },
        { "in another shape", shown, false, true },
    };
    for (const auto &c : cases) {
        zbase::tv_stdptr<vynoldapi::Shapes> there;
        createShapes(presentation, c.page->getShapeTree(), there.put());
        zbase::tv_stdptr<vynoldapi::Shape> picture, box;
        if (c.isFill) {
            zbase::tv_stdptr<vynoldapi::FillFormat> fill;
            ASSERT_EQ(S_OK, there->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 100, 100, picture.put()));
            ASSERT_EQ(S_OK, picture->get_Fill(fill.put()));
            ASSERT_EQ(S_OK, fill->UserPicture(zbase::tv_bstr(file.fileName()).get()));
        } else {
            ASSERT_EQ(S_OK, there->AddPicture(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, picture.put()));
        }
        if (c.isGrouped) {
            ASSERT_EQ(S_OK, there->AddShape(oldapi::ZavAutoShapeType(1), 200, 200, 50, 50, box.put()));
            const int last = c.page->getShapeTree()->childCount();
            zbase::tv_stdptr<vynoldapi::Shape> group;
            // Picture and box were added last. Shapes are numbered from 1 here, so the last number
            // equals the count of children.
            ASSERT_EQ(S_OK, range({ last - 1, last })->Group(group.put()));
            // From now on this stands for the group, so that Delete() at the end removes both
            // shapes.
            picture = group;
        }
        FilmedMedia media({ 320, 180 }, 100);
        KxVynShowOffscreen show;
        ASSERT_EQ(S_OK, show.start(presentation, { 320, 180 }, &media, {}));
        int id = 0;
        shown->getSlideId(&id);
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::AtOnce, 0 } }));
        std::string seen;
        for (; media.now() < 1500; media.step()) {
            if (media.hasChanged())
                show.invalidate();
            // Near the corner where the picture lies in each case; the box of the group is far
            // off.
            const QColor color = show.getCurrentSurface().pixelColor(10, 10);
            const char now = color == QColor(Qt::red) ? 'r' : color == QColor(Qt::blue) ? 'b' : '?';
            // A step is 10 ms, and one letter is kept for every 50 ms: at 20, 70, 120 and so on,
            // 30 letters for the 1500 ms. The times of change, such as 500 and 600, fall between
            // two letters.
            if (int(media.now()) % 50 == 20)
                seen += now;
        }
        // Ten letters are the half second of red. Blue, whose time is too short, gets 100 ms and
        // so two letters. After the second round the last picture stays.
        EXPECT_EQ("rrrrrrrrrrbbrrrrrrrrrrbbbbbbbb", seen) << c.name;
        EXPECT_EQ(S_OK, picture->Delete());
    }
}

// Decoding them would take longer than they are shown.
TEST_F(ShownShapes, hugePicturesStayStill)
{
    for (const bool isHuge : { false, true }) {
        QFile file(program.file("flag.gif"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        // The two files differ only in the part that isHuge selects; everything after it is the
        // same. So the difference in behaviour comes from the size alone.
        file.write(QByteArray::fromHex(QByteArray("474946383961") + (isHuge ? "70177017" : "01000100") + "800000ff00000000ff21ff0b4e45545343415045322e300301000000"
                                       "21f90400050000002c000000000100010000020244010021f90400050000002c00000000010001000002024c01003b"));
        file.close();
        zbase::tv_stdptr<vynoldapi::Shapes> there;
        zbase::tv_stdptr<vynoldapi::Shape> picture;
        createShapes(presentation, slide()->getShapeTree(), there.put());
        ASSERT_EQ(S_OK, there->AddPicture(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, picture.put()));
        FilmedMedia media({ 320, 180 }, 100);
        KxVynShowOffscreen show;
        ASSERT_EQ(S_OK, show.start(presentation, { 320, 180 }, &media, {}));
        int id = 0, changes = 0;
        slide()->getSlideId(&id);
        EXPECT_EQ(S_OK, show.repeat({ 0, ShowInput::ToSlide, { id, ShowInput::AtOnce, 0 } }));
        show.getCurrentSurface();
        for (; media.now() < 1000; media.step()) {
            if (!media.hasChanged())
                continue;
            ++changes;
            show.invalidate();
            show.getCurrentSurface();
        }
        // The bound only parts the two cases: a picture that moves changes far more often within
        // this second, while one that stands still may be counted a few times.
        EXPECT_EQ(isHuge, changes < 5) << changes;
        EXPECT_EQ(S_OK, picture->Delete());
    }
}

// With auto update the show follows the real clock and doesn't wait for its pictures to be taken.
// Its only surface is never released, so a single picture is told of, and the show still ends when
// the slide's time is over.
TEST(ShowVideo, keepsToTheClockWhereThatIsWanted)
{
    TestProgram program;
    KOffscreenInterface show(program.addPresentation(), { 64, 36 });
    show.setDefaultStepTime(10);
    show.setAutoUpdate(true);
    show.prepareSurfaceCount(1); // nobody takes the picture
    int pictures = 0;
    QObject::connect(&show, &KOffscreenInterface::playSwitchFrame, [&] { ++pictures; });
    QElapsedTimer time;
    time.start();
    ASSERT_EQ(S_OK, show.startPlay());
    // The same as the default slideTime of a VideoRequest. The loop gives up after three times
    // that long, so a show that hangs fails the test and doesn't block it.
    constexpr int Slide = 5000;
    while (show.isPlaying() && time.elapsed() < 3 * Slide)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
    EXPECT_FALSE(show.isPlaying());
    EXPECT_GE(time.elapsed(), Slide - 500);
    EXPECT_EQ(1, pictures);
}

// The export must fail because nothing more can be written, say so, and leave the disk empty,
// whichever encoder was at work.
TEST(ShowVideo, tellsThatTheDiskIsFull)
{
    TestProgram program;
    const SmallDisk disk(program.file("disk"), "size=4k");
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    VideoRequest request;
    request.slideTime = 600000; // nobody waits for all of it
    for (const char *name : { "a.webm", "b.mp4" }) {
        request.path = disk.path + QLatin1Char('/') + QLatin1String(name);
        QString problem;
        int reached = 0;
        // goOn would stop at one minute of the ten. Ending that way leaves the problem empty, so
        // the next check fails unless the full disk was noticed before.
        EXPECT_FALSE(exportVideo(program.addPresentation(), request, [&reached](int done, int) { return (reached = done) < 60000; }, &problem));
        EXPECT_TRUE(problem.contains(QLatin1String("the disk is full"))) << name << " after " << reached << ": " << problem.toStdString();
        // Hidden files count as well: nothing half written may stay behind.
        EXPECT_TRUE(QDir(disk.path).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) << name;
    }
}

// A live show and its film run side by side. What the listener hears from the first is repeated in
// the second, and after each act both must look the same, pixel by pixel.
TEST(ShowVideo, showsWhatASpeakerDid)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    KPresentation *deck = presentation->coreDocument();
    duplicateSlide(deck->slides()->item(0), 1, zbase::tv_stdptr<ISlide>().put());
    const QSize size(320, 180);
    ASSERT_EQ(S_OK, presentation->StartSlideShow(1));
    const zbase::tv_stdptr<IKVynView> talk(static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView()));
    // The live view gets the size of the film, as pictures of different sizes could not be equal.
    talk->SetClientSize(size.width(), size.height());
    ShowInputs inputs;
    const auto progress = zbase::queryInterface<IKShowProgress>(talk.get());
    // The times stay at 0, because the inputs are repeated right away and nothing here waits for
    // them.
    progress->SetListener([&inputs](ShowInput::Kind kind, const QVariantList &values) { inputs.push_back({ 0, kind, values }); });
    const auto seen = [size](const std::function<void(zpt::PainterExt *)> &paint) {
        QImage image(size, QImage::Format_RGB32);
        zpt::PainterExt painter(&image);
        paint(&painter);
        return image;
    };
    const auto press = [&](int key, int shift = 0) { talk->GetViewEvent()->OnKeyboard(KeyDown, ULONG(key), ZAV_ShiftState(shift)); };
    // A stroke is a press, a single move and a release, and the release comes with no button held
    // any more.
    const auto drag = [&](QPoint from, QPoint to) {
        IViewEvent *events = talk->GetViewEvent();
        events->OnMouse(MousePress, 0, LeftButton, from.x(), from.y());
        events->OnMouse(mouseAction(MouseMove), 0, LeftButton, to.x(), to.y());
        events->OnMouse(MouseRelease, 0, 0, to.x(), to.y());
    };
    // Each continues the one before.
    const struct {
        const char *name;
        std::function<void()> act;
    } cases[] = { { "next slide", [&] { press('N'); } }, { "ink", [&] { press('P', CtrlKey), drag({ 60, 60 }, { 200, 120 }); } },
        { "dark", [&] { press('B'); } }, { "ink in the dark", [&] { drag({ 20, 20 }, { 100, 150 }); } },
        { "light again", [&] { press('B'); } }, { "laser", [&] { press('L', CtrlKey), drag({ 160, 90 }, { 161, 91 }); } },
        { "ink hidden", [&] { press('M', CtrlKey); } }, { "the end", [&] { press('N'); } } };
    FilmedMedia media(size, 30);
    KxVynShowOffscreen film;
    ASSERT_EQ(S_OK, film.start(presentation, size, &media, {}));
    QImage before;
    for (const auto &c : cases) {
        // Only what this act causes may be repeated; the film has already seen the earlier inputs
        // and keeps their effect.
        inputs.clear();
        c.act();
        for (const ShowInput &input : inputs)
            EXPECT_TRUE(SUCCEEDED(film.repeat(input))) << c.name;
        const QImage live = seen([&](zpt::PainterExt *painter) { talk->GetViewEvent()->OnPaint(painter); });
        EXPECT_EQ(live, film.getCurrentSurface()) << c.name;
        // Each act must also change what is seen, or two equal pictures would prove nothing. The
        // first comparison is with an empty image and holds for that reason.
        EXPECT_NE(live, before) << c.name;
        before = live;
    }
    film.stopPlay();
    presentation->ExitSlideShow();
}

// When a film can't be made, what the speaker said must not be lost: the voice is kept beside the
// film's path, under the film's name.
TEST(ShowVideo, keepsTheVoiceOfAFilmThatFails)
{
    TestProgram program;
    const QTemporaryDir folder;
    VideoRequest request;
    request.path = folder.filePath(QStringLiteral("talk.webm"));
    // Held by a counted pointer, so that the object is still there after Close() and startFilm()
    // can be called with it.
    const zbase::tv_stdptr<KVPresentation> closed(program.addPresentation());
    closed->Close(VARIANT_FALSE);
    // The second round finds talk.wav from the first and must take a new name, not write over it.
    // Each voice holds its expected name as its contents, so a mix-up would show in the last
    // check.
    for (const char *kept : { "talk.wav", "talk (2).wav" }) {
        HeardSound voice;
        voice.file = folder.filePath(QStringLiteral("voice"));
        QFile said(voice.file);
        ASSERT_TRUE(said.open(QIODevice::WriteOnly) && said.write(kept) > 0);
        said.close();
        request.voices = { voice };
        QString problem;
        EXPECT_FALSE(startFilm(closed.get(), request, &problem));
        QFile file(folder.filePath(QLatin1String(kept)));
        // The message has to name the file that was kept, as the user couldn't find it otherwise.
        EXPECT_TRUE(problem.contains(file.fileName())) << problem.toStdString();
        ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << kept;
        EXPECT_EQ(QByteArray(kept), file.readAll());
    }
}
