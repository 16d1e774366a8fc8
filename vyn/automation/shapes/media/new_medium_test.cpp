/*
 * Checks how sounds, films and web pages get into a presentation, survive saving, and play. Most
 * tests add a medium through AddMediaObject() as a script would, then look at the core shape
 * behind the result or at a reopened file. The tests of links carry talks between people's own
 * folders and their downloads and ask links::mayPlay() at each station. SoundTest supplies an
 * embedded sound for the tests of media graphs, which skip themselves when no graph can be made,
 * and SlowSound holds its bytes back until the test lets them go. The last tests produce real
 * films and sounds and have the player look into them.
 */
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/web_page_medium.h"
#include "core/paint/painter_ext.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/script_objects.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/media_formats.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/show/video/video_file.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/shape_visual.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>

#include <future>

TEST_F(ShapesTest, soundsLieInThePresentationOrStayWhereTheyAre)
{
    const QString path = program.file("beep.wav"), text = program.file("notes.txt"), saved = program.file("saved.pptx");
    const auto write = [](const QString &name, const QByteArray &bytes) {
        QFile file(name);
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
    };
    write(path, silence());
    write(text, "words");
    // Either linked or embedded, never both. The four -1 leave place and size to the method, which
    // the comparison of offsets below relies on.
    const auto add = [&](const QString &name, bool linked) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        return shapes->AddMediaObject(zbase::tv_bstr(name).get(), linked ? oldapi::zavTrue : oldapi::zavFalse,
            linked ? oldapi::zavFalse : oldapi::zavTrue, -1, -1, -1, -1, shape.put());
    };
    // The slide may have shapes already, so the new ones are counted from here.
    const int before = slide()->getShapeTree()->childCount();
    EXPECT_EQ(E_INVALIDARG, shapes->AddMediaObject(zbase::tv_bstr(path).get(), oldapi::zavFalse, oldapi::zavFalse, -1, -1, -1, -1, nullptr));
    EXPECT_EQ(IoUnknownFormat, add(text, false));
    EXPECT_EQ(STG_E_FILENOTFOUND, add(program.file("none.wav"), false));
    ASSERT_EQ(S_OK, add(path, false));
    ASSERT_EQ(S_OK, add(path, true));
    // The three refused calls must have left no shape behind, or this wouldn't be the first sound.
    drawing::AbstractShape *first = slide()->getShapeTree()->childAt(before);
    EXPECT_EQ("beep", first->nameValue());
    EXPECT_NE(first->offset(), slide()->getShapeTree()->childAt(before + 1)->offset()) << "both are seen";
    EXPECT_EQ(KEzuOperation(slide()).getOrCreateTriggerSequence(first->id()).effects.front().duration(), 100) << "others wait for its end";
    // lengthOfMedium() asks this property before anything else, so the points below don't depend
    // on a player or on how long the silence really is.
    first->media()->SetProperty(MediaLength, 1000); // in milliseconds; enough for what follows
    zbase::tv_stdptr<vynoldapi::MediaFormat> format;
    ASSERT_EQ(S_OK, createMediaFormat(nullptr, first, format.put()));
    EXPECT_EQ(S_OK, format->put_Volume(0.25f));
    // The order matters: the end at 900 leaves room for the fade of 300, and both together make
    // the start at 700 impossible.
    EXPECT_EQ(S_OK, format->put_EndPoint(900));
    EXPECT_EQ(S_OK, format->put_FadeInDuration(300));
    EXPECT_EQ(E_INVALIDARG, format->put_StartPoint(700)); // nothing would be left but the fade
    // The ampersand has to get through the markup of the saved file unharmed.
    EXPECT_EQ(S_OK, setMediaBookmarks(first->media(), { { 500, QStringLiteral("Half & way") } }));
    // Saved before the link is broken, so the reopened file still has one embedded and one linked
    // sound.
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(zbase::tv_bstr(saved).get(), KVariant(), oldapi::ZavTriState(-2)));
    zbase::tv_stdptr<vynoldapi::LinkFormat> link;
    ASSERT_EQ(S_OK, createLinkFormat(nullptr, slide()->getShapeTree()->childAt(before + 1), link.put()));
    // Breaking the link has to bring the bytes in, so the file must still exist here.
    EXPECT_EQ(S_OK, link->BreakLink());
    EXPECT_TRUE(slide()->getShapeTree()->childAt(before + 1)->media()->data());
    // From here on only the bytes inside the saved file can answer for the embedded sound.
    QFile::remove(path); // the one that lies in the presentation goes on
    KVPresentation *again = program.open(saved);
    ASSERT_TRUE(again);
    VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
    ASSERT_EQ(page->childCount(), before + 2);
    IKExObjAtom *embedded = page->childAt(before)->media(), *linked = page->childAt(before + 1)->media();
    ASSERT_TRUE(embedded && linked);
    EXPECT_EQ(embedded->data() ? embedded->data()->read() : QByteArray(), silence());
    EXPECT_EQ("beep.wav", embedded->text(MediaName));
    EXPECT_FALSE(linked->data());
    // Only the end is compared, since the folder may be written in several ways.
    EXPECT_TRUE(linked->text(MediaLink).endsWith("beep.wav"));
    const MediaCut cut = mediaCutOf(embedded);
    // 1000 - 900: the file keeps what is cut off, not the end point.
    EXPECT_EQ(cut.end, 100);
    EXPECT_EQ(cut.fadeIn, 300);
    const auto bookmarks = mediaBookmarks(embedded);
    ASSERT_EQ(1u, bookmarks.size());
    EXPECT_TRUE(bookmarks[0].time == 500 && bookmarks[0].name == QLatin1String("Half & way"));
    float volume = 0;
    // The volume lies in the slide's timing and not in the medium, so this checks that the timing
    // was saved as well.
    ASSERT_EQ(S_OK, createMediaFormat(nullptr, page->childAt(before), format.put()));
    EXPECT_EQ(S_OK, format->get_Volume(&volume));
    EXPECT_FLOAT_EQ(volume, 0.25f);
}

TEST(LinkedMedia, areFoundWhereTheyAreNow)
{
    const QTemporaryDir folder;
    // Empty files are enough, since only paths are asked for. One name has a real "%25" in it,
    // which decoding would spoil.
    for (const char *name : { "100%25 off.wav", "a b.wav" })
        QFile(folder.filePath(QLatin1String(name))).open(QIODevice::WriteOnly);
    // A name that exists as written is taken undecoded; "a%20b.wav" exists only when decoded. The
    // other links point to folders that are gone, and the file of that name beside the talk takes
    // their place.
    const struct {
        const char *link, *file;
    } cases[] = { { "100%25 off.wav", "100%25 off.wav" }, { "a%20b.wav", "a b.wav" }, { "/gone/a b.wav", "a b.wav" }, { "file:///gone/a%20b.wav", "a b.wav" },
        { "file:///I:\\Talks\\a%20b.wav", "a b.wav" } };
    for (const auto &c : cases)
        EXPECT_EQ(folder.filePath(QLatin1String(c.file)), links::fileOfMedium(folder.path(), QLatin1String(c.link))) << c.link;
    // No file of that name lies in the folder, so the link comes back exactly as it was, Windows
    // paths and server names included.
    for (const char *gone : { "/gone/c.wav", "file:///I:\\Talks\\c.wav", "C:\\c.wav", "\\\\server\\c.wav" })
        EXPECT_EQ(QLatin1String(gone), links::fileOfMedium(folder.path(), QLatin1String(gone)));
}

TEST_F(ShapesTest, talksAmongDownloadsPlayWhatLiesThereToo)
{
    const HomeOfPeople people;
    const QString downloads = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), own = QDir::homePath() + QStringLiteral("/Films");
    const auto soundIn = [](const QString &folder) {
        QFile sound(folder + QStringLiteral("/lesson%1.wav").arg(qHash(folder))); // one beside the talk would be meant
        EXPECT_TRUE(QDir().mkpath(folder) && sound.open(QIODevice::WriteOnly) && sound.write(silence()) > 0);
        return sound.fileName();
    };
    zbase::tv_stdptr<vynoldapi::Shape> added;
    // Only a shape with a linked sound is needed here; each case below gives it another link.
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(soundIn(program.file("sounds"))).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
    const drawing::AbstractShape *shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    ASSERT_TRUE(SUCCEEDED(presentation->coreDocument()->getDrawingDataManager(data.put())));
    // The link was just made in this very presentation. With the flag off, the folders have to
    // decide.
    drawing::linkFolderOf(data->pictureStore()).setMadeHere(false);
    // A talk among the downloads may play what lies there too, even in a neighbouring folder, but
    // nothing from people's own folders. A talk in such a folder may play what lies beside it.
    const struct {
        QString talk, sound;
        bool plays;
    } cases[] = { { downloads, downloads, true }, { downloads + "/Course/lessons", downloads + "/Course/films", true }, { downloads, own, false }, { own, own, true } };
    for (const auto &c : cases) {
        shape->media()->setText(MediaLink, soundIn(c.sound));
        EXPECT_EQ(c.plays, links::mayPlay(shape, c.talk)) << qPrintable(c.talk) << " " << qPrintable(c.sound);
    }
}

/// Both ways lead into people's own talks, and from there into others.
TEST(LinkedMedia, ofStrangersNeverBecomePeoplesOwn)
{
    TestProgram program;
    const HomeOfPeople people;
    const QString home = QDir::homePath(), own = home + QStringLiteral("/Talks"), sound = home + QStringLiteral("/Films/private.wav");
    QFile file(sound);
    // The file stays open during the whole test, so flush() is needed for others to find the bytes
    // in it.
    ASSERT_TRUE(QDir().mkpath(QFileInfo(sound).path()) && file.open(QIODevice::WriteOnly) && file.write(silence()) > 0 && file.flush());
    // The last shape with a medium, or null when there is none.
    const auto soundOf = [](KVPresentation *presentation) {
        const drawing::AbstractShape *found = nullptr;
        visitAllShapes(presentation->coreDocument(), [&found](const drawing::AbstractShape *shape) { found = shape->hasMedia() ? shape : found; });
        return found;
    };
    // Saves among people's own talks, then closes and reopens, so that the answer comes from the
    // file and not from what the program still remembers.
    const auto keep = [&](KVPresentation *presentation) {
        KSaveRequest request;
        request.saveAs = true;
        request.path = own + QStringLiteral("/kept.pptx");
        EXPECT_EQ(S_OK, presentation->save(request));
        presentation->Close(VARIANT_FALSE);
        return program.open(request.path);
    };
    // The other way in: slides of the talk are inserted into a fresh presentation, which has no
    // place of its own yet.
    const auto take = [&](const QString &talk) {
        KVPresentation *taken = program.addPresentation();
        zbase::tv_stdptr<vynoldapi::Slides> slides;
        EXPECT_EQ(S_OK, forScripts(taken)->get_Slides(slides.put()));
        EXPECT_EQ(S_OK, slides->InsertFromFile(zbase::tv_bstr(talk).get(), 1, 1, -1, nullptr));
        return taken;
    };
    // The same talk is made twice, once among people's own and once among the downloads; only the
    // first may play the sound.
    for (const QString &place : { own, QStandardPaths::writableLocation(QStandardPaths::DownloadLocation) }) {
        const bool isOwn = place == own;
        const QString talk = place + QStringLiteral("/talk.pptx"), design = place + QStringLiteral("/talk.potx");
        KVPresentation *made = program.addPresentation();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapesOf(made)->AddMediaObject(zbase::tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
        ASSERT_TRUE(QDir().mkpath(place));
        ASSERT_TRUE(made->writeCopy(talk, FormatPptx) == S_OK && made->writeCopy(design, FormatPotx) == S_OK);
        made->Close(VARIANT_FALSE);
        // Opened this way, the template becomes a new presentation instead of being edited itself.
        VynOpenArgs asNew;
        asNew.untitled = true;
        for (const bool isDesign : { true, false }) {
            KVPresentation *presentation = isDesign ? program.open(design, asNew) : take(talk);
            // The answer has to stay the same at each station: as taken, after saving it among
            // people's own talks, and after its slides went on into yet another presentation.
            for (const char *step : { "taken", "kept", "copied on" }) {
                const drawing::AbstractShape *shape = presentation ? soundOf(presentation) : nullptr;
                ASSERT_TRUE(shape) << step;
                EXPECT_EQ(isOwn, links::mayPlay(shape)) << step << (isDesign ? " from a template" : "");
                // Where the link may not play, not even the length of the file may be told.
                EXPECT_EQ(isOwn, lengthOfMedium(shape) > 0) << step;
                // The first letter picks the way on: "taken" is saved and reopened, "kept" hands
                // its slides to a new presentation, and "copied on" is the end.
                presentation = *step == 't' ? keep(presentation) : *step == 'k' ? take(presentation->fullPath()) : presentation;
            }
            // take() leaves the presentations it made open. The rest move up as one closes, so the
            // one at 0 is closed until none is left, before the next round writes kept.pptx again.
            while (program.application->presentations()->GetCount())
                program.application->presentations()->presentationAt(0)->Close(VARIANT_FALSE);
        }
    }
}

/// A colleague corrects a word and mails the talk back. Others know nothing but the film's place.
TEST(LinkedMedia, ofPeoplesOwnTalkPlayInItsVersionsAlone)
{
    TestProgram program;
    const HomeOfPeople people;
    const QString own = QDir::homePath() + QStringLiteral("/Talks"), arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), sound = own + QStringLiteral("/sounds/private.wav");
    QFile file(sound);
    // As above, the open file needs flush() before anybody else can read the sound.
    ASSERT_TRUE(QDir().mkpath(QFileInfo(sound).path()) && QDir().mkpath(arrivals) && file.open(QIODevice::WriteOnly) && file.write(silence()) > 0 && file.flush());
    const auto saveAs = [](KVPresentation *presentation, const QString &path) {
        KSaveRequest request;
        request.saveAs = true;
        request.path = path;
        return presentation->save(request);
    };
    // First a talk that was saved among people's own before it was sent, then one that never was.
    for (const bool isVersion : { true, false }) {
        const QString talk = own + QStringLiteral("/talk.pptx"), sent = arrivals + (isVersion ? QStringLiteral("/talk(1).pptx") : QStringLiteral("/offer.pptx"));
        KVPresentation *made = program.addPresentation();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapesOf(made)->AddMediaObject(zbase::tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
        // The second round saves nothing here. The talk.pptx of the first round still lies in that
        // folder, and must not make the offer pass for one of its versions.
        ASSERT_TRUE(!isVersion || saveAs(made, talk) == S_OK);
        // What is sent differs from what was saved, as a corrected talk would; being the same to
        // the byte can't be what counts.
        addSlide(made);
        ASSERT_EQ(S_OK, made->writeCopy(sent, FormatPptx));
        made->Close(VARIANT_FALSE);
        const QString renamed = arrivals + QStringLiteral("/talk-ann.pptx"), corrected = arrivals + QStringLiteral("/corrected.pptx");
        // The stations in turn: as it arrived, saved under a new name beside it, a copy of that
        // made outside the program, saved among people's own, and finally saved over the talk
        // itself.
        for (const QString &step : { sent, renamed, corrected, own + QStringLiteral("/kept.pptx"), talk }) {
            if (step == corrected) { // a colleague saved it under another name
                // QFile::copy() doesn't replace files, and the first round leaves one here.
                QFile::remove(step);
                ASSERT_TRUE(QFile::copy(renamed, step));
            }
            // For renamed, kept and talk the sent file is opened, saved under that name and
            // reopened, so what is checked is always read from the file at that station.
            KVPresentation *presentation = program.open(sent == step || step == corrected ? step : sent);
            if (step != sent && step != corrected) {
                ASSERT_EQ(S_OK, saveAs(presentation, step));
                presentation->Close(VARIANT_FALSE);
                presentation = program.open(step);
            }
            ASSERT_TRUE(presentation);
            const drawing::AbstractShape *shape = nullptr;
            visitAllShapes(presentation->coreDocument(), [&shape](const drawing::AbstractShape *each) { shape = each->hasMedia() ? each : shape; });
            ASSERT_TRUE(shape);
            // Saving among people's own talks, even over talk.pptx, must not give the offer more
            // than it had on arrival.
            EXPECT_EQ(isVersion, links::mayPlay(shape)) << step.toStdString();
            EXPECT_EQ(isVersion, lengthOfMedium(shape) > 0) << step.toStdString();
            presentation->Close(VARIANT_FALSE);
        }
    }
}

TEST_F(ShapesTest, onlineFilmsAndPagesAreLinks)
{
    // A null address marks what must be refused: frame text without a source, and a scheme in
    // capitals, which onlineMedium() doesn't take for a film since it compares case.
    const std::pair<const char *, const char *> cases[] = {
        { "https://films.example/watch?v=1", "https://films.example/watch?v=1" },
        { "<html><iframe width=560 src='//films.example/embed/2'></iframe></html>", "https://films.example/embed/2" },
        { "webpages://site.example/a", "https://site.example/a" },
        { "<html>nothing</html>", nullptr },
        { "HTTPS://films.example", nullptr },
    };
    for (const auto &[source, address] : cases) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        const HRESULT hr = shapes->AddMediaObjectLinked(zbase::tv_bstr(QString(source)).get(), -1, -1, -1, -1, shape.put());
        ASSERT_EQ(address != nullptr, SUCCEEDED(hr)) << source;
        // For refused sources both sides are empty addresses.
        EXPECT_EQ(QUrl(address), address ? webPageOf(getCoreShapeOfApiShape(shape.get())->media()) : QUrl());
        if (address && !QByteArray(source).startsWith("webpage")) {
            EXPECT_EQ(address, getCoreShapeOfApiShape(shape.get())->media()->text(MediaLink)) << "as other programs write it";
        }
    }
}

TEST_F(ShapesTest, scriptsTellHowSoundsPlay)
{
    using oldapi::ZavTriState, oldapi::zavFalse, oldapi::zavTrue;
    QFile file(program.file("beep.wav"));
    file.open(QIODevice::WriteOnly);
    file.write(silence());
    // Closed first, so that all bytes are in the file when it is embedded.
    file.close();
    zbase::tv_stdptr<vynoldapi::Shape> sound;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), zavFalse, zavTrue, -1, -1, -1, -1, sound.put()));
    // Fetched anew for each call, so a getter can't answer from what the setter left in the same
    // object.
    const auto settings = [&](const zbase::tv_stdptr<vynoldapi::Shape> &shape) {
        zbase::tv_stdptr<vynoldapi::AnimationSettings> animation;
        zbase::tv_stdptr<vynoldapi::PlaySettings> play;
        shape->get_AnimationSettings(animation.put());
        animation->get_PlaySettings(play.put());
        return play;
    };
    using Play = vynoldapi::PlaySettings;
    constexpr std::pair<HRESULT (Play::*)(ZavTriState), HRESULT (Play::*)(ZavTriState *)> flags[] = {
        { &Play::put_LoopUntilStopped, &Play::get_LoopUntilStopped },
        { &Play::put_PlayOnEntry, &Play::get_PlayOnEntry },
        { &Play::put_RewindMovie, &Play::get_RewindMovie },
        { &Play::put_MediaFlag, &Play::get_MediaFlag },
    };
    for (const auto &[put, get] : flags) {
        // On, off and on again catches a getter with a fixed answer. It also leaves MediaFlag on,
        // which the pictures taken below count on.
        for (const ZavTriState wanted : { zavTrue, zavFalse, zavTrue }) {
            // Neither of the wanted values, so a getter that writes nothing is noticed.
            ZavTriState is = ZavTriState(-2);
            EXPECT_EQ(S_OK, (settings(sound).get()->*put)(wanted));
            EXPECT_EQ(S_OK, (settings(sound).get()->*get)(&is));
            EXPECT_EQ(wanted, is);
        }
    }
    EXPECT_EQ(E_FAIL, settings(box())->put_PlayOnEntry(zavTrue)) << "no sound";

    // Painted as for paper, where a hidden sound must not show.
    const auto printed = [this] {
        const auto painter = slidePainter(slide(), { 320, 240 });
        KDrawingEnvParam paper;
        paper.output = true;
        SlideImgGenerator(presentation->coreDocument()->documentLayer()).paint(painter.get(), slide(), { QPointF(), getSlideSizeF(slide()->getPresentation()) }, paper);
        painter->end();
        return painter->image();
    };
    const auto exported = [this] { return KDrawUtil4IO(slide()).image({ 320, 240 }); };
    // All three are taken while the sound is hidden, to be compared once the flag is off.
    const QImage whileHidden = printed(), fileWhileHidden = exported(), listed = paintSlide(slide(), { 320, 240 });
    settings(sound)->put_MediaFlag(zavFalse);
    EXPECT_NE(whileHidden, printed()) << "its sign";
    EXPECT_NE(fileWhileHidden, exported());
    // This view is the same before and after, so it has shown the sign all along.
    EXPECT_EQ(listed, paintSlide(slide(), { 320, 240 })) << "people find it there";
}

TEST_F(ShapesTest, filmsOnTheirWayFromTheWebSaySo)
{
    QFile file(program.file("film.mp4"));
    // Just the beginning of an MP4 file, with no pictures in it; the ending and these bytes have
    // to be enough to add it.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("....ftypmp42") > 0);
    file.close();
    zbase::tv_stdptr<vynoldapi::Shape> film;
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, 50, 50, 300, 200, film.put()));
    const auto seen = [this](int view) { return paintSlide(slide(), { 640, 480 }, view); };
    // Taken before the tag is set, as the measure for the views that show a sign and those that
    // don't.
    const QImage plain = seen(SorterView);
    zbase::tv_stdptr<IKTags> tags;
    ASSERT_EQ(S_OK, getCoreShapeOfApiShape(film.get())->GetTags(tags.put(), 1));
    tags->setValue(QString::fromLatin1(FilmSignTag), QStringLiteral("1"));
    const QImage slide = seen(SlideView), listed = seen(SorterView);
    EXPECT_NE(plain, listed) << "a play sign tells films from pictures";
    EXPECT_EQ(plain, seen(ImageView)) << "finished slides have none";
    // As small as in a list of slides, where a sign of fixed size could cover the film.
    const QImage narrow = paintSlide(this->slide(), { 160, 90 }, SorterView);
    int signRows = 0;
    // Counts the rows with an orange pixel, one whose red is more than 100 above its blue.
    for (int y = 0; y < narrow.height(); ++y) {
        bool isOrange = false;
        for (int x = 0; x < narrow.width(); ++x)
            isOrange |= narrow.pixelColor(x, y).red() > narrow.pixelColor(x, y).blue() + 100;
        signRows += isOrange;
    }
    EXPECT_GT(signRows, 0);
    // The film is 200 high on a slide of 540. In a picture of 90 rows that makes 33, and two
    // thirds of it 22, so the sign must take fewer than 22 rows.
    EXPECT_LT(signRows, narrow.height() * 200 / 540 * 2 / 3) << "people tell the film below it";
    {
        // The film counts as on its way while this object lives; the check after the block wants
        // the former picture back.
        const FilmOnItsWay loading(getCoreShapeOfApiShape(film.get()));
        EXPECT_NE(slide, seen(SlideView));
        EXPECT_EQ(listed, seen(SorterView)) << "pictures in lists would keep the sign";
    }
    EXPECT_EQ(slide, seen(SlideView));
}

struct SoundTest : ShapesTest {
    // The embedded sound no longer needs its file. The shape returned belongs to the slide, not to
    // the caller.
    drawing::AbstractShape *addSound()
    {
        QFile file(program.file("beep.wav"));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
        file.close();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        EXPECT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, -1, -1, -1, -1, added.put()));
        return getCoreShapeOfApiShape(added.get());
    }
};

TEST_F(SoundTest, whatPlaysOnTellsNobodyOfADeletedFilm)
{
    drawing::AbstractShape *shape = addSound();
    ASSERT_TRUE(shape);
    KMediaGraphs &graphs = presentation->media();
    // This reference keeps the graph alive after release(), as it would for anybody who still
    // holds one.
    const zbase::tv_stdptr<IKMediaGraph> known(graphs.getShapeMediaGraph(shape)); // as the bar below it does
    if (!known)
        GTEST_SKIP() << "nothing here plays sounds";
    graphs.release(shape);
    int told = 0;
    // Connected after release(), so that only what the held graph does afterwards is counted.
    QObject::connect(&graphs, &KMediaGraphs::changed, [&told] { ++told; });
    known->Stop();
    EXPECT_EQ(0, told);
}

TEST_F(SoundTest, anotherSourceIsWhatPlaysNext)
{
    drawing::AbstractShape *shape = addSound();
    ASSERT_TRUE(shape);
    KMediaGraphs &graphs = presentation->media();
    // Held until the end, so the new graph can't come to lie at the same address and pass for this
    // one below.
    const zbase::tv_stdptr<IKMediaGraph> former(graphs.getShapeMediaGraph(shape));
    if (!former)
        GTEST_SKIP() << "nothing here plays sounds";
    // A new link alone has to make find() forget the former graph; asking for the shape's graph
    // then makes another, which find() knows.
    shape->media()->setText(MediaLink, QStringLiteral("other.wav"));
    EXPECT_FALSE(graphs.find(shape));
    EXPECT_NE(former.get(), graphs.getShapeMediaGraph(shape));
    EXPECT_TRUE(graphs.find(shape));
}

/// From a disk that takes its time.
class SlowSound final : public zbase::ByteSource {
public:
    // isThere is the moment at which the bytes arrive; isPacked ones can't be read in parts.
    SlowSound(bool isPacked, const std::shared_future<void> &isThere)
        : m_isPacked(isPacked)
        , m_isThere(isThere)
    {
    }
    int64_t size() const override { return silence().size(); }
    uint32_t checksum() const override { return 0; }
    QByteArray read() const override
    {
        // Ends by itself after 20 seconds, so a failing test doesn't hang. That is more than the
        // 10 seconds the test allows, so waiting for it is noticed.
        m_isThere.wait_for(std::chrono::seconds(20));
        return silence();
    }
    QByteArray readFrom(int64_t place, int64_t count) const override
    {
        // Nothing from the middle, which leaves read() as the way to the bytes.
        if (m_isPacked)
            return {};
        // Up to one byte is handed out at once, so whoever tries whether parts can be read isn't
        // held up; more than that waits like read().
        return (count > 1 ? read() : silence()).mid(int(place), int(std::min<int64_t>(count, size())));
    }

private:
    const bool m_isPacked;
    const std::shared_future<void> m_isThere;
};

class SlowSounds : public SoundTest, public testing::WithParamInterface<bool> { };
// Runs each test twice, with GetParam() as isPacked.
INSTANTIATE_TEST_SUITE_P(PackedOrNot, SlowSounds, testing::Bool());

TEST_P(SlowSounds, stopNobody)
{
    drawing::AbstractShape *shape = addSound();
    ASSERT_TRUE(shape);
    std::promise<void> isThere;
    // Replaces the bytes before the graph is asked for, so that it meets the slow source from the
    // start.
    shape->media()->setData(std::make_shared<SlowSound>(GetParam(), isThere.get_future().share()));
    const zbase::tv_stdptr<IKMediaGraph> graph(presentation->media().getShapeMediaGraph(shape));
    if (!graph)
        GTEST_SKIP() << "nothing here plays sounds";
    const auto isKnown = [&](int patience) {
        // Events are handled while waiting, 20 ms at a time, so that news for this thread gets
        // through; it ends early once a duration is known.
        for (QDeadlineTimer time(patience); !graph->GetDuration() && !time.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        return graph->GetDuration() > 0;
    };
    QElapsedTimer time;
    time.start();
    // Starting and stopping while the bytes are missing has to return at once. The three rounds
    // wait about 600 ms in all; a single call that waited for the source would take up to 20
    // seconds and break the limit below.
    for (int i = 0; i < 3; ++i) {
        graph->Run();
        EXPECT_FALSE(isKnown(200));
        graph->Stop();
    }
    EXPECT_LT(time.elapsed(), 10000) << "people went on";
    // Now the bytes arrive, and the same graph, already stopped three times, must still be able to
    // play them.
    isThere.set_value();
    graph->Run();
    EXPECT_TRUE(isKnown(10000));
}

TEST_F(ShapesTest, filmsBeginWithThePictureBehindTheCut)
{
    for (const char *name : { "film.mp4", "film.webm" }) {
        const QString path = program.file(name);
        constexpr int PerSecond = 10;
        VideoFile film(path, { 64, 48 }, PerSecond);
        ASSERT_TRUE(film.start()) << film.problem().toStdString();
        // One second of red, then one of blue, so the colour changes at 1000 ms.
        for (const Qt::GlobalColor color : { Qt::red, Qt::blue }) {
            QImage picture(64, 48, QImage::Format_RGB32);
            picture.fill(color);
            for (int i = 0; i < PerSecond; ++i)
                film.add(picture);
        }
        ASSERT_TRUE(film.finish({}, 2000)) << film.problem().toStdString();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(path).get(), oldapi::zavFalse, oldapi::zavTrue, -1, -1, -1, -1, added.put()));
        // 850 and 1150 lie on either side of the change, more than one picture of 100 ms away from
        // it, and 1950 falls into the very last picture.
        for (const float start : { 0.f, 850.f, 1150.f, 1950.f }) {
            MediaCut cut;
            cut.start = start;
            const QImage first = presentation->media().firstPicture(getCoreShapeOfApiShape(added.get()), cut);
            // Ends the test when no picture came, before a pixel of it is asked for.
            ASSERT_EQ(QSize(64, 48), first.size()) << name << start;
            const QColor color = first.pixelColor(32, 24);
            // Compression shifts the colours a little, so only the stronger one counts.
            EXPECT_EQ(start >= 1000, color.blue() > color.red()) << name << start;
        }
    }
}

TEST(Media, playWhenPeopleMakeSuchOnes)
{
    const QTemporaryDir folder;
    const char *const eight = "audiotestsrc num-buffers=99 ! audio/x-raw,channels=8,channel-mask=(bitmask)0xc3f ! ", *const pictures = "videotestsrc num-buffers=20 ! ";
    // begin is the source and made the rest of the pipeline. Only the sound with 64 channels is
    // expected not to play.
    const struct {
        const char *name, *begin, *made;
        bool plays;
    } cases[] = {
        { "phone.mp4", pictures, "x264enc ! mp4mux", true },
        { "ten bits.mov", pictures, "video/x-raw,format=I420_10LE ! x264enc ! qtmux", true },
        { "web.webm", pictures, "vp9enc deadline=1 ! webmmux", true },
        { "office.wmv", pictures, "avenc_wmv2 bitrate=200000 ! identity single-segment=true ! avmux_asf", true },
        { "camcorder.ts", pictures, "x264enc ! avmux_mpegts", true },
        { "camera.avi", pictures, "jpegenc ! avimux", true },
        { "not packed.avi", pictures, "video/x-raw,format=BGR ! avimux", true },
        { "cinema.mov", pictures, "avenc_jpeg2000 ! capssetter caps=image/x-j2c,num-components=3,colorspace=sYUV,fields=1 ! mj2mux", true },
        { "strip.mov", pictures, "videoscale ! video/x-raw,width=8192,height=64,pixel-aspect-ratio=4/1 ! jpegenc ! qtmux", true },
        { "song.mp3", "audiotestsrc num-buffers=99 ! ", "lamemp3enc ! id3v2mux", true },
        { "surround.flac", eight, "flacenc", true },
        { "surround.wav", eight, "wavenc", true },
        { "crowd.wav", "audiotestsrc num-buffers=99 ! audio/x-raw,channels=64,channel-mask=(bitmask)0 ! ", "wavenc", false },
    };
    for (const auto &c : cases) {
        const QString path = folder.filePath(QLatin1String(c.name));
        // The line is split at spaces, so no single argument may contain one. Names such as "ten
        // bits.mov" do, which is why the file is made as "made" and renamed afterwards.
        const QString way = QLatin1String("-q ") + QLatin1String(c.begin) + QLatin1String(c.made) + QLatin1String(" ! filesink location=made");
        QProcess maker;
        // Makes "made" land in the temporary folder, since the pipeline names it without a path.
        maker.setWorkingDirectory(folder.path());
        maker.start(QStringLiteral("gst-launch-1.0"), way.split(QLatin1Char(' ')));
        ASSERT_TRUE(maker.waitForFinished() && !maker.exitCode()) << c.name << maker.readAllStandardError().toStdString();
        QFile file(folder.filePath(QStringLiteral("made")));
        // The first four bytes of such a film are the size of its first box, and the next four its
        // type.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(4));
        // peek() doesn't move the position, so write() lands on the same four bytes. A "free" box
        // is one that readers skip.
        if (file.peek(4) == "jP  ")
            file.write("free"); // as any film may begin
        file.close();
        ASSERT_TRUE(file.rename(path));
        QImage face;
        qint64 length = 0;
        // Compares pointers, not text: the films all use pictures itself, and any other beginning
        // counts as a sound, which isn't asked for a picture.
        const bool plays = lookIntoMedium(path, c.begin == pictures ? &face : nullptr, &length);
        // A medium counts as playable only with a length, so either a refusal or a length of 0
        // will do for the crowd.
        EXPECT_EQ(c.plays, plays && length > 0) << c.name;
        // strip.mov is the case for this: 8192 pixels, each four times as wide as high, would come
        // to 32768. For sounds the picture stays empty and its width 0.
        EXPECT_LT(face.width(), 32768) << c.name << ": painted at an angle, wider ones end the program";
    }
}
