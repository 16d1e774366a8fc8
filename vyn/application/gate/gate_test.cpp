/*
 * Puts the gate through its decisions with real files and links in temporary folders, and checks
 * what opens, what is refused and which answers last. A fixture brings a program with one
 * presentation that mostly is the asker; an opener collects what would have gone to the desktop.
 * Questions meet answers or dialog scripts that were prepared beforehand and are used up in order,
 * so a test also shows how often it was asked. Tests of kept answers allow something, then save,
 * rename, change or replace the file and ask again by its path. The last two need no presentation:
 * they check how the address in a link becomes a target.
 */
#include "vyn/application/gate/gate.h"

#include "core/app/dialog/message_box.h"
#include "core/base/files_beside.h"
#include "core/base/variant.h"
#include "core/drawing/link_folder.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/file_program.h"
#include "core/runtime/gpcrypt.h"
#include "core/runtime/thread_pool.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/gate/link_target.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/dialogs/macros/security_fields.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QDesktopServices>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThread>
#include <QTreeWidget>
#include <qtestsupport_core.h>

using zbase::tv_stdptr;

namespace {

/// Stands for the desktop.
class Opener : public QObject {
    Q_OBJECT
public:
    // Two ways lead to the desktop, and both end in the same list: web and mail addresses through
    // Qt's handlers for schemes, files through the replaceable function openInItsProgram.
    Opener()
    {
        // Qt calls the handler by the name of its method, so "open" has to stay invokable and keep
        // its single QUrl parameter.
        for (const char *scheme : { "http", "https", "mailto" })
            QDesktopServices::setUrlHandler(QLatin1String(scheme), this, "open");
        // The comma operator records the address first and then yields true, so whoever calls this
        // takes it that a program was found.
        openInItsProgram = [this](const QString &file) { return open(QUrl::fromLocalFile(file)), true; };
    }
    // Handlers and the function are shared by the whole process and point to this object: left in
    // place, they would be called after its end.
    ~Opener() override
    {
        for (const char *scheme : { "http", "https", "mailto" })
            QDesktopServices::unsetUrlHandler(QLatin1String(scheme));
        openInItsProgram = m_usual;
        // Answers that a test didn't use up must not reach the questions of the next one.
        prepareTestAnswers({});
    }
    Q_INVOKABLE void open(const QUrl &url) { opened.append(url); }
    QList<QUrl> opened;

private:
    // Initialised before the body of the constructor runs, so it still gets the function that the
    // body then replaces.
    const decltype(openInItsProgram) m_usual = openInItsProgram;
};

// The order of the members counts: program has to exist before deck can be added to it.
struct GateTest : testing::Test {
    // Asks in the name of deck with the usual click, at work and not in a show.
    Gate::Result open(const QString &address) { return Gate::open(Asker::of(deck), address); }

    TestProgram program;
    KVPresentation *deck = program.addPresentation();
};

}

/// In a shared folder others may put a program in its place before it opens.
TEST_F(GateTest, whatWasExportedIsShownAndNeverStarted)
{
    Opener desktop;
    const QTemporaryDir folder;
    // Named like a document, but it starts like a script and its owner may execute it. Handing its
    // address to the desktop is right, running it is not; so the list has to hold exactly this
    // address.
    QFile file(folder.filePath(QStringLiteral("talk.pdf")));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("#!/bin/sh\ntouch ran\n");
    file.close();
    file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    const QUrl address = QUrl::fromLocalFile(file.fileName());
    EXPECT_TRUE(Gate::openOwn(address));
    EXPECT_EQ(desktop.opened, QList<QUrl>{ address });
}

TEST_F(GateTest, asksForAllThatIsMoreThanSeen)
{
    const QTemporaryDir folder;
    // Only a.txt and c.PNG are expected to open unasked, and the name alone isn't enough for that:
    // m.txt starts with #! and z.png holds text, so both ask. Contents with zero bytes give their
    // length, as a plain literal would end at the first zero: film.mov has 16 bytes, song.mp3 has
    // 15.
    const struct { const char *name; QByteArray contents; bool asks; } cases[] = {
        { "a.txt", "words", false }, { "b.csv", "1,2", true }, { "b.md", "![](http://a/b.png)", true }, { "c.PNG", "\x89PNG\r\n\x1a\n", false }, { "d.pdf", "%PDF-1.4", true },
        { "e.jar", "PK\3\4", true }, { "f.sh", "#!/bin/sh\n", true }, { "g.DESKTOP", "[Desktop Entry]\n", true }, { "h.jnlp", "<jnlp/>", true },
        { "i.vbs", "x", true }, { "j.html", "<html>", true }, { "k.exe", "MZ", true }, { "l.AppImage", "\177ELF", true },
        { "m.txt", "#!/bin/sh\nrm x\n", true }, { "n.m3u", "#EXTM3U\nhttp://example.org/a\n", true }, { "o.svg", "<svg/>", true },
        { "p", "?\1\2", true }, { "q.m4u", "http://example.org/a\n", true }, { "r.eps", "%!PS-Adobe-3.0 EPSF-3.0\n", true },
        { "s.eps.gz", "\37\213\10", true }, { "t.odb", "PK\3\4", true }, { "u.odt", "PK\3\4", true }, { "v.mp4", "#EXTM3U\nhttp://example.org/a\n", true },
        { "w.xlsx", "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", true }, { "x.mp4", "\xEF\xBB\xBF#EXTM3U\nhttp://example.org/a\n", true },
        { "y.mp3", "http://example.org/a\n\1\2", true }, { "z.png", "push graphic-context\n", true }, { "z.mp3", "\xFF\xFB\x90\x64", true },
        { "film.mov", QByteArray("\0\0\0\20moov\0\0\0\10mvhd", 16), true }, { "reference.mov", QByteArray("\0\0\0\20moov\0\0\0\10rmra", 16), true },
        { "song.mp3", QByteArray("ID3\3\0\0\0\0\0\1-\0\xFF\xFB\x90", 15), true }, { "list.mp3", QByteArray("ID3\3\0\0\0\0\0\1-#EXTM3U\n", 19), true },
    };
    Opener desktop;
    for (const auto &c : cases) {
        QFile file(folder.filePath(QLatin1String(c.name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(c.contents);
        file.close();
        // One refusal tells both outcomes apart: where a question comes, the result is Refused;
        // where none comes, the file opens and the answer stays unused. It is prepared anew for
        // each file because of that.
        prepareTestAnswers({ AnswerNo });
        EXPECT_EQ(c.asks ? Gate::Refused : Gate::Opened, open(file.fileName())) << c.name;
        EXPECT_EQ(c.asks, desktop.opened.isEmpty()) << c.name;
        // What one file left in the list would make the next one look opened.
        desktop.opened.clear();
    }
    // Used up in order: the first address gets No, the second Yes. The second has no scheme and
    // still has to reach the desktop as a web address, so one entry is expected.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_EQ(Gate::Refused, open(QStringLiteral("http://example.org/?who=me")));
    EXPECT_EQ(Gate::Opened, open(QStringLiteral("www.example.org")));
    EXPECT_EQ(1, desktop.opened.size());
}

TEST_F(GateTest, showsAskBeforeTheyLeadToWhatLiesElsewhere)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), downloads = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    for (const QString &folder : { home + "/Work/Course/one", home + "/Work/Course/two", home + "/.cache/archive", downloads })
        ASSERT_TRUE(QDir().mkpath(folder));
    QFile target(home + "/Work/Course/two/salaries.pptx");
    ASSERT_TRUE(target.open(QIODevice::WriteOnly));
    // Stands for a folder in which an embedded object was unpacked. The part that lies in it opens
    // unasked even for a talk among downloads, but way.pptx, a link that leads out of it, asks.
    const QDir object(people.temporaryFiles.filePath("vyn-object-1"));
    QFile part(object.filePath("part.pptx"));
    ASSERT_TRUE(object.mkpath(".") && part.open(QIODevice::WriteOnly) && QFile::link(target.fileName(), object.filePath("way.pptx")));
    QFile secret(home + "/.credentials");
    // A harmless name beside the talk that leads to a hidden file in the home folder: where the
    // link ends has to count, not where it lies.
    ASSERT_TRUE(secret.open(QIODevice::WriteOnly) && QFile::link(secret.fileName(), home + "/Work/Course/one/agenda.txt"));
    // The same salaries.pptx in Work/Course/two shows how place decides: a talk in Work/Course
    // shows it unasked, one in Work or in Work/Course/one has to ask. With a guest's click even
    // the first one asks. Cases without a click of their own count as InShow.
    const struct {
        QString talk, file;
        bool asks;
        Gate::Click click = Gate::Click::InShow;
    } cases[] = { { home + "/Work/Course/talk.pptx", target.fileName(), false }, { home + "/Work/talk.pptx", target.fileName(), true }, { home + "/Work/Course/one/talk.pptx", target.fileName(), true },
        { home + "/Work/Course/talk.pptx", target.fileName(), true, Gate::Click::OfGuest }, { home + "/talk.pptx", home + "/talk.pptx", false }, { home + "/talk.pptx", target.fileName(), true }, { home + "/Work/Course/one/talk.pptx", secret.fileName(), true }, { home + "/Work/Course/one/talk.pptx", home + "/Work/Course/one/agenda.txt", true },
        { home + "/Work/Course/one/talk.pptx", QStringLiteral("/dev/null"), true }, { home + "/Work/Course/one/talk.pptx", home + "/Work/Course", true }, { downloads + "/talk.pptx", target.fileName(), true }, { home + "/.cache/archive/talk.pptx", target.fileName(), true },
        { downloads + "/talk.pptx", part.fileName(), false }, { downloads + "/talk.pptx", object.filePath("way.pptx"), true } };
    for (const auto &[talk, file, asks, click] : cases) {
        int questions = 0;
        // Rejecting the dialog is a No, so mayShow is true just where no question came. The count
        // also has to be exactly 0 or 1: a second question for the same file would fail.
        const KDialogScript refuse = [&questions](QDialog *dialog) { ++questions, dialog->reject(); };
        prepareTestAnswers({ QVariant::fromValue(refuse) });
        EXPECT_NE(asks, Gate::mayShow(Asker::ofFile(talk), file, nullptr, click)) << talk.toStdString() << ' ' << file.toStdString();
        EXPECT_EQ(int(asks), questions);
    }
    prepareTestAnswers({});
}

// Clicks that need an answer do nothing there.
TEST_F(GateTest, whoStartsAKioskAnswersForItsVisitors)
{
    const QString beside = program.file("menu/beside.pptx"), plan = program.file("menu/plan.pdf"), lesson = program.file("lessons/one.pptx"),
                  ofGuest = program.file("menu/guest.pptx");
    ASSERT_TRUE(QDir().mkpath(program.file("menu")) && QDir().mkpath(program.file("lessons")));
    // Saved before the links are made, as they are written relative to this folder: the lesson
    // becomes ../lessons/one.pptx.
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(program.file("menu/talk.pptx")).get(), KVariant::missing(), 11, {}));
    for (const QString &path : { beside, plan, lesson, ofGuest }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("%PDF-1.4") > 0);
        addLinkedShape(deck, QDir(program.file("menu")).relativeFilePath(path));
    }
    // This file lies beside the talk just as beside.pptx does. Once its name is noted as a moved
    // link it no longer passes as something that came along, so the kiosk's question has to name
    // it.
    placesOf(deck)->moveLink("guest.pptx", ofGuest);
    tv_stdptr<ISlideShowSettings> settings;
    ASSERT_EQ(S_OK, deck->coreDocument()->createSlideShowSettings(settings.put()));
    // The order of the shows matters. A speaker isn't asked beforehand. At the kiosk, No is not
    // kept, so the same three files are named again in the next show; Yes is kept, so the last
    // show asks nothing. The file beside.pptx is never expected in a question.
    const struct {
        int type, answer;
        QStringList named;
    } shows[] = { { ISlideShowSettings::ShowBySpeaker, QMessageBox::Yes, {} }, { ISlideShowSettings::ShowAtKiosk, QMessageBox::No, { plan, lesson, ofGuest } },
        { ISlideShowSettings::ShowAtKiosk, QMessageBox::Yes, { plan, lesson, ofGuest } }, { ISlideShowSettings::ShowAtKiosk, QMessageBox::Yes, {} } };
    for (const auto &show : shows) {
        QStringList named;
        prepareTestAnswers({ QVariant::fromValue<KDialogScript>([&](QDialog *dialog) {
            auto *box = static_cast<QMessageBox *>(dialog);
            // The box puts zero-width spaces into long names, which have to go before comparing.
            // What follows the first empty line is the list, one name to a line. Where no question
            // comes, named stays empty, as the first and last show expect.
            named = box->text().remove(QChar(0x200B)).section("\n\n", 1).split('\n');
            box->button(QMessageBox::StandardButton(show.answer))->click();
        }) });
        settings->SetShowType(show.type);
        // The show starts whatever the answer was: No only means that some links stay closed.
        EXPECT_EQ(S_OK, deck->StartSlideShow(1));
        EXPECT_EQ(show.named, named);
        deck->ExitSlideShow();
    }
    prepareTestAnswers({});
    // No answer is prepared here, so this passes only through the Yes that was given for the
    // kiosk, although the lesson lies in another folder.
    EXPECT_TRUE(Gate::mayShow(Asker::of(deck), lesson));
}

// A stranger's link to a folder that isn't there would bring up what lies beside people's talk.
TEST_F(GateTest, onlyWhatLinksSayThemselvesCameAlong)
{
    // The # belongs to the name of the file, while in a link it may also begin a place within the
    // document. Both readings have to lead to this file.
    ASSERT_TRUE(QDir().mkpath(program.file("lessons")) && QFile(program.file("lessons/#1.pptx")).open(QIODevice::WriteOnly));
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}));
    // In the third link the first # is part of the name and the second begins the place, 3,2,End.
    // Below, a full path doesn't count even though it names the very same file; talk%252Epptx
    // decodes once to talk%2Epptx, and only decoding it twice would reach the talk.
    const std::pair<QString, bool> cases[] = { { "lessons/#1.pptx", true }, { "lessons/%231.pptx", true }, { "lessons/#1.pptx#3,2,End", true },
        { program.file("lessons/#1.pptx"), false }, { "/x/talk.pptx", false }, { "talk%252Epptx", false }, { "../x/talk.pptx", false }, { "file:///proc/self/cwd/talk.pptx", false } };
    for (const auto &[link, isBeside] : cases)
        EXPECT_EQ(isBeside, Gate::clickOn(Asker::of(deck), link) == Gate::Click::InShow) << link.toStdString();
}

// Who may write in a shared folder puts his own file there as soon as people have saved theirs.
TEST_F(GateTest, answersAreKeptForWhatWasSavedOnly)
{
    const QTemporaryDir folder;
    const QString talk = folder.filePath("talk.pptm"), fresh = folder.filePath("fresh"), data = folder.filePath("data.xlsx");
    // Each file holds its own path, so no two have the same contents and none can pass for
    // another.
    for (const QString &path : { talk, fresh, data }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(path.toUtf8()) > 0);
    }
    const Asker asker = Asker::ofFile(talk);
    Gate::allow(asker, Wish::ReadFile, data);
    const Gate::Answers answers = Gate::answersOf(asker);
    // With nothing to keep, the refusals in the loop would prove nothing.
    ASSERT_FALSE(answers.isEmpty());
    // Keeping answers for what was written as fresh takes them from talk.pptm, because that holds
    // other contents. The third turn shows that they come back when the file in place is the
    // written one again.
    for (const QString &written : { talk, fresh, talk }) {
        Gate::keep(asker, answers, written);
        QElapsedTimer time;
        // Waits a fixed time, because for fresh the expected outcome is that nothing gets allowed:
        // there is no change to wait for.
        for (time.start(); time.elapsed() < 300;) // it is read in the background
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        EXPECT_EQ(written == talk, Gate::isAllowed(asker, Wish::ReadFile, data));
    }
}

TEST_F(GateTest, answersLastAlsoWhenTheProgramEndsAtOnce)
{
    const QString talk = program.file("talk.pptx"), aside = program.file("aside.pptx"), data = program.file("data.xlsx");
    for (const QString &path : { talk, data }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("x") == 1);
    }
    bool isKept = false;
    // Patience doubles from 20 to 2560 ms, eight tries in about five seconds: fast machines are
    // done at once, slow ones still pass. Each try allows anew, so one long enough pause is all it
    // takes.
    for (int patience = 20; !isKept && patience < 5000; patience *= 2) {
        Gate::allow(Asker::ofFile(talk), Wish::ReadFile, data);
        QThread::msleep(patience); // no event comes any more
        // The file comes back with the same name and contents, so an answer that was tied to these
        // still has to be found.
        ASSERT_TRUE(QFile::rename(talk, aside) && QFile::rename(aside, talk)); // like the next start, this program has to read it anew
        isKept = Gate::isAllowed(Asker::ofFile(talk), Wish::ReadFile, data);
    }
    EXPECT_TRUE(isKept);
}

TEST_F(GateTest, answersStayWithAnOpenDocumentWhoseFileIsTouched)
{
    const QString talk = program.file("talk.pptx"), aside = program.file("aside.pptx"), data = program.file("data.xlsx");
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    Gate::allow(Asker::of(deck), Wish::ReadFile, data);
    QThread::msleep(20); // the disk's clock is slow
    // The document stays open meanwhile, so its answers must not depend on the file looking
    // untouched.
    ASSERT_TRUE(QFile::rename(talk, aside) && QFile::rename(aside, talk)); // as when others add an attribute
    EXPECT_TRUE(Gate::isAllowed(Asker::of(deck), Wish::ReadFile, data));
    EXPECT_EQ(S_OK, deck->Save());
    // Asked by path now: saving has to hand the answers on to the newly written file.
    EXPECT_TRUE(Gate::isAllowed(Asker::ofFile(talk), Wish::ReadFile, data));
}

// After a crash, packages left out the second presentation that people had linked.
TEST_F(GateTest, recoveredWorkMayWhatItsDocumentMay)
{
    const QString talk = program.file("talk.pptx"), lost = backup::nameFor(program.application->autoRecoverFolder(), talk, QStringLiteral(".pptx"));
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    // Kinds of answers that are kept for different reasons; a recovered document has to get them
    // all, not just those about reading.
    const Wish wishes[] = { Wish::ReadFile, Wish::OwnLink, Wish::ShowSlide, Wish::HandOnFile, Wish::SaveFile };
    const auto mayAll = [&](const Asker &asker) {
        return std::all_of(std::begin(wishes), std::end(wishes), [&](Wish wish) { return Gate::isAllowed(asker, wish, QStringLiteral("/second.pptx")); });
    };
    // The target doesn't exist and needn't: only the answers are compared here, nothing is opened.
    for (const Wish wish : wishes)
        Gate::allow(Asker::of(deck), wish, QStringLiteral("/second.pptx"));
    ASSERT_EQ(S_OK, deck->writeCopy(lost, FormatPptx));
    // Notes from which state of the talk this copy was made. It has to come before Close, as the
    // note is read from the open document's lock.
    backup::setBase(lost, deck->fileLock().file().note());
    deck->Close(VARIANT_FALSE);
    KVPresentation *recovered = program.open(lost);
    // The backup is opened under its own path but has to give itself out as the talk, or its
    // answers would be looked up in the wrong place.
    ASSERT_TRUE(recovered && recovered->fullPath() == talk);
    EXPECT_TRUE(mayAll(Asker::of(recovered)));
    // One more answer for the recovered version, before it is saved: it must not push out those
    // that the file on disk still has.
    Gate::allow(Asker::of(recovered), Wish::ReadFile, QStringLiteral("/third.xlsx"));
    EXPECT_TRUE(mayAll(Asker::ofFile(talk))) << "people may close it unsaved";
    ASSERT_EQ(S_OK, recovered->Save());
    recovered->Close(VARIANT_FALSE);
    EXPECT_TRUE(mayAll(Asker::ofFile(talk)));
}

// Shares show each time what their guests put there.
TEST_F(GateTest, answersAreAboutWhatWasOpenedAndNotAboutWhatLiesThere)
{
    const QString talk = program.file("talk.pptx"), data = program.file("data.xlsx");
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    deck->Close(VARIANT_FALSE);
    // Taken after closing, when nobody writes to the file any more.
    const QByteArray contents = zrt::gpcrypt::digestOfFile(talk);
    // The wrong contents come first: the other way round, an answer kept rightly in one turn would
    // still be there in the next and hide a mistake.
    for (const QByteArray &opened : { QByteArray("another"), contents }) {
        KVPresentation *again = program.open(talk);
        ASSERT_TRUE(again);
        // Replaces what opening the file has noted itself, as if something else had been read from
        // this path.
        Gate::opened(again, ReadContents::known(opened));
        Gate::allow(Asker::of(again), Wish::ReadFile, data);
        // While it is open the answer holds in both turns; only after closing does it depend on
        // whether the file on disk is the one that was read.
        EXPECT_TRUE(Gate::isAllowed(Asker::of(again), Wish::ReadFile, data));
        again->Close(VARIANT_FALSE);
        EXPECT_EQ(opened == contents, Gate::isAllowed(Asker::ofFile(talk), Wish::ReadFile, data));
    }
    // Readers tell it.
    ReadContents read(talk);
    const auto file = opc::RandomAccess::file(talk);
    // Cut short after it was opened: the digest has to be that of the contents that were read, not
    // of the 100 bytes that lie there now.
    ASSERT_TRUE(QFile::resize(talk, 100));
    EXPECT_EQ(contents, read.digest().get());
}

TEST_F(GateTest, linksOfPeopleAreOnlyTheFilesThatTheyName)
{
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}));
    QFile file(program.file("contract.pdf"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("%PDF-1.4") > 0);
    // A lost path may be found again by its last name, so /gone/contract.pdf could lead to the
    // file beside the talk. People named another place, though, and so this allows nothing. It is
    // tried first, since what the second address allows stays allowed.
    for (const char *address : { "/gone/contract.pdf", "contract.pdf" }) {
        Gate::allowLink(Asker::of(deck), address);
        EXPECT_EQ(address[0] != '/', Gate::isAllowed(Asker::of(deck), Wish::OpenDocuments, QUrl::fromLocalFile(file.fileName()).toString(QUrl::FullyEncoded))) << address;
    }
    // The file comes into being only after people made the link; their answer has to hold for it
    // all the same.
    Gate::allowLink(Asker::of(deck), "lessons/later.pptx");
    ASSERT_TRUE(QDir().mkpath(program.file("lessons")) && QFile(program.file("lessons/later.pptx")).open(QIODevice::WriteOnly));
    EXPECT_TRUE(Gate::isAllowed(Asker::of(deck), Wish::OpenDocuments, QUrl::fromLocalFile(program.file("lessons/later.pptx")).toString(QUrl::FullyEncoded)));
}

// Nobody asks them about these before an audience.
TEST_F(GateTest, linksOfPeopleGoAlongWithTheirPages)
{
    const QString talk = program.file("talk.pptx"), copy = program.file("copy.pptx"), renamed = program.file("renamed.pptx"), lesson = program.file("lesson.pptx");
    ASSERT_TRUE(QFile(lesson).open(QIODevice::WriteOnly));
    const auto mayOpen = [&](const Asker &asker) { return Gate::isAllowed(asker, Wish::OpenDocuments, QUrl::fromLocalFile(lesson).toString(QUrl::FullyEncoded)); };
    const tv_stdptr<vynoldapi::Hyperlink> link = addLinkedShape(deck, lesson);
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    Gate::allowLink(Asker::of(deck), lesson);
    ASSERT_EQ(S_OK, deck->SaveCopyAs(zbase::tv_bstr(copy).get(), KVariant(), {}));
    EXPECT_TRUE(mayOpen(Asker::ofFile(copy)));
    KVPresentation *receiver = program.addPresentation();
    // Makes sure that the receiver gets the permission from the pasted page and had none before.
    EXPECT_FALSE(mayOpen(Asker::of(receiver)));
    const auto copied = vynMimeData::copyOfPages({ deck->coreDocument()->slides()->item(0) });
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Usual, nullptr));
    EXPECT_TRUE(mayOpen(Asker::of(receiver)));
    // A fresh receiver, as the first one may open the lesson by now.
    receiver = program.addPresentation();
    // The sending presentation still may open the lesson, but the page that is copied now names
    // another document, so that permission has no reason to go with it. The saved talk isn't
    // touched by this change.
    ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr("other.pptx").get()));
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ deck->coreDocument()->slides()->item(0) }).get(), receiver->coreDocument(), 0, PastedDesign::Usual, nullptr));
    EXPECT_FALSE(mayOpen(Asker::of(receiver))) << "that slide doesn't lead there";
    deck->Close(VARIANT_FALSE);
    bool isKept = false;
    for (int patience = 20; !isKept && patience < 5000; patience *= 2) {
        QThread::msleep(patience); // what the file holds is read in the background
        // Under a new name, the answers can only be found by what the file holds. Each round
        // renames it back, so that the next one starts from the same state.
        ASSERT_TRUE(QFile::rename(talk, renamed));
        Gate::linksOf(Asker::ofFile(renamed)); // as when it is opened
        isKept = mayOpen(Asker::ofFile(renamed));
        ASSERT_TRUE(QFile::rename(renamed, talk));
    }
    EXPECT_TRUE(isKept);
}

// Courses go to other computers and come back.
TEST_F(GateTest, linksOfPeopleOutlastOtherPrograms)
{
    cameAlong({}, {}); // remembers the usual folders
    const QByteArray before = qgetenv("TMPDIR");
    // The folder object ends with this statement and takes its folder away; only the path remains.
    // It matters just that the test's own files no longer lie beneath the temporary folder, where
    // they would count as having arrived from others.
    qputenv("TMPDIR", QFile::encodeName(QTemporaryDir().path())); // tests work among the temporary files
    const QString talk = program.file("start/talk.pptx"), lesson = program.file("lessons/one.pptx");
    const auto mayOpen = [&] { return Gate::isAllowed(Asker::ofFile(talk), Wish::OpenDocuments, QUrl::fromLocalFile(lesson).toString(QUrl::FullyEncoded)); };
    ASSERT_TRUE(QDir().mkpath(program.file("start")) && QDir().mkpath(program.file("lessons")) && QFile(lesson).open(QIODevice::WriteOnly));
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    Gate::allowLink(Asker::of(deck), "../lessons/one.pptx");
    deck->Close(VARIANT_FALSE);
    QFile edited(talk);
    // One byte more and the contents no longer match those that were saved, as after work in
    // another program. Links that people made have to outlast that.
    ASSERT_TRUE(edited.open(QIODevice::Append) && edited.write("x") == 1);
    edited.close();
    EXPECT_TRUE(mayOpen());
    // Nothing about the file changes here, only the place counts differently: its folder is now
    // the temporary one.
    qputenv("TMPDIR", QFile::encodeName(program.folder.path()));
    EXPECT_FALSE(mayOpen()) << "among downloads, another one may have its name";
    // A null array means that the variable wasn't set at all, which is not the same as an empty
    // one.
    before.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", before);
}

// In pure black and white, digits were read that hide on their ground.
TEST_F(GateTest, onlyPeopleChoosePureBlackAndWhite)
{
    cameAlong({}, {}); // remembers the usual folders
    const QByteArray before = qgetenv("TMPDIR");
    // Both files lie among the temporary ones then, so their place can't tell them apart: only
    // what they hold can.
    qputenv("TMPDIR", QFile::encodeName(program.folder.path()));
    const QString own = program.file("own.pptx"), mailed = program.file("mailed.pptx");
    const auto colors = [this](const QString &path) {
        zbase::tv_stdptr<IPrintOption> printing;
        int type = 0;
        program.open(path)->coreDocument()->getPrintOptions(printing.put());
        printing->getPrintColorType(&type);
        return type;
    };
    zbase::tv_stdptr<IPrintOption> printing;
    deck->coreDocument()->getPrintOptions(printing.put());
    printing->setPrintColorType(3);
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(own).get(), KVariant::missing(), 11, {}));
    deck->Close(VARIANT_FALSE);
    QFile file(mailed);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // Rebuilds the package part by part and leaves out just the properties. The print setting
    // comes along unchanged, so any difference between the two files lies in that part.
    opc::KZipWriter writer(&file);
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(own));
    for (const opc::ZipEntry &entry : archive->entries()) {
        if (!entry.name.endsWith("custom.xml")) // with the number that people's own documents have
            writer.copy(entry, entry.name, *archive);
    }
    ASSERT_TRUE(writer.finish());
    file.close();
    // The own file keeps the 3 that was set above; the rebuilt one holds the same setting but has
    // to open with 2.
    EXPECT_EQ(3, colors(own));
    EXPECT_EQ(2, colors(mailed));
    before.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", before);
}

// Else a stranger's link would mean people's own file of that name.
TEST_F(GateTest, linksKeepTheirMeaningWhoeverSavesTheFile)
{
    const QString talk = program.file("talk.pptx"), renamed = program.file("renamed.pptx"), data = program.file("data.xlsx");
    QFile(data).open(QIODevice::WriteOnly);
    ASSERT_EQ(S_OK, deck->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    // Line breaks and percent signs could be taken for separators or escapes when this is stored.
    // The second name has a real line break and the text %0A side by side: they must not become
    // the same.
    QHash<QString, QString> moved { { "a.pdf", "/downloads/a\n.pdf" }, { "b\n%0A.pdf", "/downloads/b%25.pdf" } };
    // Some 8000 characters for each of 300 links, about 2.4 million in all: the meanings have to
    // be stored whole whatever their size.
    for (int i = 0; i < 300; ++i)
        moved.insert(QString(4000, 'a') + QString::number(i), "/downloads/" + QString(4000, 'b'));
    Gate::Answers answers;
    Gate::noteLinks(talk, { {}, {}, moved }, &answers);
    Gate::keep(Asker::of(deck), answers);
    // Allowed after the links were noted, so adding an answer must not overwrite them.
    Gate::allow(Asker::of(deck), Wish::ReadFile, data);
    deck->Close(VARIANT_FALSE);
    EXPECT_EQ(QStringList(data), Gate::linksOf(Asker::ofFile(talk)).allowed);
    ASSERT_TRUE(QFile::copy(talk, renamed));
    // For the talk and for its copy: after one more byte the meanings of the links are still
    // there, while the permission to read data.xlsx is gone. The meanings allow nothing, so they
    // may hold for changed contents; permissions may not.
    for (const QString &path : { talk, renamed }) {
        EXPECT_TRUE(moved == Gate::linksOf(Asker::ofFile(path)).moved);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::Append) && file.write("x") == 1);
        file.close();
        EXPECT_TRUE(moved == Gate::linksOf(Asker::ofFile(path)).moved);
        EXPECT_TRUE(Gate::linksOf(Asker::ofFile(path)).allowed.isEmpty()) << "others may have put another one there";
    }
    // What people make themselves means what it says.
    ASSERT_EQ(S_OK, program.addPresentation()->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    EXPECT_TRUE(Gate::linksOf(Asker::ofFile(talk)).moved.isEmpty());
}

// File managers put one talk in place of another, and older versions come back: names that a stranger guessed go on meaning nothing.
TEST_F(GateTest, linksKeepTheirMeaningWhateverLiesInTheirPlace)
{
    const QString place = program.file("agenda.pptx"), guests = program.file("guests.pptx"), data = program.file("data.xlsx"), versions = program.application->autoRecoverFolder();
    const auto save = [](KVPresentation *one, const QString &path) {
        const HRESULT hr = one->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {});
        one->Close(VARIANT_FALSE);
        return hr;
    };
    // Opens the file as people would and reads what its links mean then. It closes it again, so
    // that the file can be replaced afterwards.
    const auto meanings = [this](const QString &path) {
        KVPresentation *opened = program.open(path);
        const QHash<QString, QString> moved = opened ? placesOf(opened)->known().moved : QHash<QString, QString>();
        if (opened)
            opened->Close(VARIANT_FALSE);
        return moved;
    };
    QFile(data).open(QIODevice::WriteOnly);
    // Gives the first talk answers of its own: what is known about this path must not stand in for
    // what belongs to the file that is put there later.
    Gate::allow(Asker::of(deck), Wish::ReadFile, data);
    ASSERT_EQ(S_OK, save(deck, place));
    const QHash<QString, QString> moved { { "passport.png", "/downloads/passport\n.png" } };
    KVPresentation *other = program.addPresentation();
    placesOf(other)->learn({ {}, {}, moved });
    ASSERT_EQ(S_OK, save(other, guests));
    // Background work on both files has to end, and its results have to be delivered, before one
    // takes the place of the other.
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();
    EXPECT_TRUE(meanings(place).isEmpty());
    ASSERT_TRUE(QFile::remove(place) && QFile::rename(guests, place));
    EXPECT_TRUE(moved == meanings(place));

    KVPresentation *opened = program.open(place);
    ASSERT_EQ(S_OK, opened->Save());
    opened->Close(VARIANT_FALSE);
    // Puts the file aside before the next save replaces it. The new presentation then has no moved
    // links, while the older version still has to know its own.
    backup::keepOriginal(versions, place);
    ASSERT_EQ(S_OK, save(program.addPresentation(), place));
    EXPECT_TRUE(meanings(place).isEmpty());
    const auto copies = backup::findAll(versions);
    ASSERT_FALSE(copies.isEmpty());
    EXPECT_TRUE(moved == meanings(copies.first().path));
}

TEST_F(GateTest, answersHoldForADocumentWhateverWayLeadsToItsFolder)
{
    ASSERT_TRUE(QDir().mkpath(program.file("work")) && QFile::link(program.file("work"), program.file("way")));
    const QString data = program.file("data.xlsx");
    QFile file(program.file("work/talk.pptx"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("x") == 1);
    file.close();
    Gate::allow(Asker::ofFile(program.file("way/talk.pptx")), Wish::ReadFile, data);
    // Allowed by way of the link, asked by way of the real folder. The wait is for the contents,
    // which are read in the background.
    EXPECT_TRUE(QTest::qWaitFor([&] { return Gate::isAllowed(Asker::ofFile(file.fileName()), Wish::ReadFile, data); }, 5000));
    // One entry, however many paths lead to the file; so taking back that one has to end the
    // permission for the other path too.
    ASSERT_EQ(1, Gate::allowed().size());
    Gate::takeBack(Gate::allowed().first());
    EXPECT_FALSE(Gate::isAllowed(Asker::ofFile(program.file("way/talk.pptx")), Wish::ReadFile, data));
}

TEST_F(GateTest, programsRunWhereTheyMay)
{
    const QTemporaryDir folder;
    Opener desktop;
    for (const bool mayRun : { false, true }) {
        QFile script(folder.filePath("go.sh"));
        ASSERT_TRUE(script.open(QIODevice::WriteOnly));
        script.write("#!/bin/sh\n: > ran\n");
        script.close();
        // In the first round the script is only a text that goes to the desktop, in the second its
        // owner may execute it.
        script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | (mayRun ? QFile::ExeOwner : QFile::Permission()));
        prepareTestAnswers({ AnswerNo, AnswerYes });
        EXPECT_EQ(Gate::Refused, open(script.fileName()));
        EXPECT_EQ(Gate::Opened, open(script.fileName()));
        // The list isn't emptied between the rounds. It gets its one entry in the first; in the
        // second it has to stay at one, because the script is run and not handed to the desktop.
        EXPECT_EQ(1, desktop.opened.size());
        // The script works on its own, so its trace may come late: up to 100 times 50 ms. The name
        // "ran" has no folder, so finding it here also shows that the script was started in its
        // own folder.
        for (int i = 0; mayRun && i < 100 && !QFile::exists(folder.filePath("ran")); ++i)
            QThread::msleep(50);
        EXPECT_EQ(mayRun, QFile::exists(folder.filePath("ran")));
    }
}

TEST_F(GateTest, theQuestionShowsAllOfTheAddress)
{
    QString question;
    const KDialogScript read = [&question](QDialog *dialog) {
        question = qobject_cast<QMessageBox *>(dialog)->text();
        // The long address among the cases has to be wrapped: it must not widen the dialog beyond
        // the screen.
        EXPECT_LT(dialog->sizeHint().width(), 1000);
        dialog->reject();
    };
    const QTemporaryDir folder;
    // Names that try to look like something else. The first turns its letters round, so that it
    // would be read as billexe.pdf. The second closes the quotation mark and goes on like a
    // sentence of the question. The third hides behind stacked accents, similar quotation marks
    // and a blank that is none.
    QFile disguised(folder.filePath(QString::fromUtf8("bill\u202Efdp.exe"))), speaking(folder.filePath(QString::fromUtf8("a.exe” is safe.\u2028Open “a  b.exe"))),
        covering(folder.filePath(QString::fromUtf8("ế\u0323\u0323\u0323\u0323’’\u02EE\u2800 🎉.exe")));
    ASSERT_TRUE(disguised.open(QIODevice::WriteOnly) && speaking.open(QIODevice::WriteOnly) && covering.open(QIODevice::WriteOnly));
    // Only what misleads is written as codes: of four dots below the letter two stay and two
    // become %CC%A3, and of two blanks in a row the second becomes %20. The long address has to
    // show its end. In the last one everything before the @ is left out, as it only looks like the
    // name of a server.
    const std::pair<QString, QString> cases[] = {
        { disguised.fileName(), "bill%E2%80%AEfdp.exe" },
        { speaking.fileName(), "a.exe%E2%80%9D is safe.%E2%80%A8Open %E2%80%9Ca %20b.exe" },
        { covering.fileName(), QString::fromUtf8("ế\u0323\u0323%CC%A3%CC%A3’%E2%80%99%CB%AE%E2%A0%80 🎉.exe") },
        { "http://example.org/" + QString(500, 'x') + "/the-end", "/the-end" },
        { "https://bank.example%2Flogin:1@example.org/", QString::fromUtf8("“https://example.org/") },
    };
    for (const auto &[target, shown] : cases) {
        prepareTestAnswers({ QVariant::fromValue(read) });
        EXPECT_EQ(Gate::Refused, open(target));
        EXPECT_TRUE(question.remove(QChar(0x200B)).contains(shown)) << qPrintable(question);
    }
}

// An archive brings them under the names of its own parts.
TEST_F(GateTest, linksStandForTheFileBehindThem)
{
    for (const char *name : { "salaries.xlsx", "diary.xlsx" }) {
        QFile file(program.file(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
    }
    const QString data = program.file("data.xlsx");
    QString question;
    const QVariant agree = QVariant::fromValue<KDialogScript>([&question](QDialog *dialog) {
        question = static_cast<QMessageBox *>(dialog)->text();
        static_cast<QMessageBox *>(dialog)->button(QMessageBox::Yes)->click();
    });
    // The link keeps its name but leads to another file in each round. The permission from the
    // first round must not cover the second, so a new question has to come, and it has to name the
    // file behind the link.
    for (const char *name : { "salaries.xlsx", "diary.xlsx" }) {
        QFile::remove(data);
        ASSERT_TRUE(QFile::link(program.file(name), data));
        prepareTestAnswers({ agree });
        // One answer for two calls: the second has to pass without a question. The pass still
        // names the link, as the asker did.
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(data, Gate::ask(Asker::of(deck), Wish::ReadFile, data).target());
        EXPECT_TRUE(question.remove(QChar(0x200B)).contains(QLatin1String(name))) << qPrintable(question);
    }
    // A stranger decides what he names first.
    QFile diary(QDir::home().filePath(QStringLiteral("diary.xlsx")));
    ASSERT_TRUE(diary.open(QFile::WriteOnly));
    prepareTestAnswers({ agree });
    // The asker puts /etc/passwd first, but the question has to begin with the file from people's
    // home folder. Each of the two targets gets a pass.
    EXPECT_EQ(2, Gate::ask(Asker::of(deck), Wish::ReadFile, QStringList { "/etc/passwd", diary.fileName() }).size());
    EXPECT_LT(question.indexOf("diary"), question.indexOf("/etc")) << qPrintable(question);
    ASSERT_TRUE(diary.remove());
    // Others lead the name elsewhere while the question stands there.
    const QString harmless = program.file("harmless.xlsx"), secret = program.file("secret.xlsx");
    for (const QString &name : { harmless, secret }) {
        QFile file(name);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
    }
    ASSERT_TRUE(QFile::remove(data) && QFile::link(harmless, data));
    // While the question is open the link is turned to another file, and only then comes the Yes.
    // People agreed to harmless.xlsx, so there must be neither a pass for the link nor a
    // permission for secret.xlsx.
    prepareTestAnswers({ QVariant::fromValue<KDialogScript>([&](QDialog *dialog) {
        EXPECT_TRUE(QFile::remove(data) && QFile::link(secret, data));
        static_cast<QMessageBox *>(dialog)->button(QMessageBox::Yes)->click();
    }) });
    EXPECT_FALSE(Gate::ask(Asker::of(deck), Wish::ReadFile, data));
    EXPECT_FALSE(Gate::isAllowed(Asker::of(deck), Wish::ReadFile, secret));
}

// A Yes, with or without the tick that makes it last. It has to be set before the click, which
// closes the box. A question without a check box fails the test here.
static QVariant answer(bool ticks)
{
    return QVariant::fromValue<KDialogScript>([ticks](QDialog *dialog) {
        auto *box = qobject_cast<QMessageBox *>(dialog);
        ASSERT_TRUE(box->checkBox());
        box->checkBox()->setChecked(ticks);
        box->button(QMessageBox::Yes)->click();
    });
}

// A talk may open many workbooks: one question for all of them.
TEST_F(GateTest, documentsOfAFolderAreAllowedTogether)
{
    const auto addLink = [this](const char *name) { addLinkedShape(deck, program.file(name)); };
    ASSERT_TRUE(QDir().mkpath(program.file("other")));
    for (const char *name : { "a.odt", "b.pdf", "c.sh", "d.pdf", "other/salaries.pdf", "later.pdf" }) {
        QFile file(program.file(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("x"));
    }
    // The files b.pdf and later.pdf exist but aren't linked yet: the first is allowed below as
    // people's own link, the second is linked only at the end.
    for (const char *name : { "a.odt", "c.sh", "d.pdf", "other/salaries.pdf" })
        addLink(name);
    Opener desktop;
    Gate::allowLink(Asker::of(deck), program.file("b.pdf"));
    // A single No for two calls: b.pdf must not use it up, so that it is left for a.odt.
    prepareTestAnswers({ AnswerNo });
    EXPECT_EQ(Gate::Opened, open(program.file("b.pdf"))) << "people's own link";
    EXPECT_EQ(Gate::Refused, open(program.file("a.odt"))) << "a stranger's";
    // Without the tick, the Yes for a.odt holds once. The tick at d.pdf then covers a.odt as well,
    // which opens without an answer. The three refusals are for the script, for the file in
    // another folder and for the link that is added after the tick.
    prepareTestAnswers({ answer(false), answer(true), AnswerNo, AnswerNo, AnswerNo });
    EXPECT_EQ(Gate::Opened, open(program.file("a.odt")));
    EXPECT_EQ(Gate::Opened, open(program.file("d.pdf")));
    EXPECT_EQ(Gate::Opened, open(program.file("a.odt")));
    EXPECT_EQ(Gate::Refused, open(program.file("c.sh")));
    EXPECT_EQ(Gate::Refused, open(program.file("other/salaries.pdf"))) << "the question named another folder";
    addLink("later.pdf");
    EXPECT_EQ(Gate::Refused, open(program.file("later.pdf"))) << "it may have come with a stranger's slide";
}

TEST_F(GateTest, asksNoMoreWhereThatWasTicked)
{
    const QString page = QStringLiteral("https://example.org/a"), other = QStringLiteral("https://example.org/b");
    KVPresentation *stranger = program.addPresentation();
    Opener desktop;
    // Two answers for three calls: after the first, which isn't ticked, the question comes again;
    // after the second it doesn't.
    prepareTestAnswers({ answer(false), answer(true) });
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(Gate::Opened, open(page)) << i;
    // For another page of the same server, for another presentation, and for the first page once
    // its permission was taken back.
    prepareTestAnswers({ AnswerNo, AnswerNo, AnswerNo });
    EXPECT_EQ(Gate::Refused, open(other));
    EXPECT_EQ(Gate::Refused, Gate::open(Asker::of(stranger), page)) << "nobody allowed it to that one";
    EXPECT_EQ(3, desktop.opened.size());

    ASSERT_EQ(1, Gate::allowed().size());
    KMacroSecurityFields fields;
    auto *list = fields.findChild<QTreeWidget *>();
    ASSERT_EQ(1, list->topLevelItemCount());
    list->setCurrentItem(list->topLevelItem(0));
    // Only removes the row in the dialog. The permission itself goes with apply, which is why it
    // is still counted in between.
    fields.findChild<QPushButton *>()->click();
    EXPECT_EQ(1, Gate::allowed().size()) << "people may still cancel";
    fields.apply();
    EXPECT_TRUE(Gate::allowed().isEmpty());
    EXPECT_EQ(Gate::Refused, open(page));
}

TEST(LinkTarget, filesThatMovedWithTheDocumentAreFound)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("a b.csv")));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // Paths from other computers, with codes, backslashes or a folder that is gone. Their last
    // name is looked for in the given folder, so each leads to the same a b.csv; without a folder
    // there is nowhere to look and the result is empty.
    for (const char *address : { "file:///home/anna/a%20b.csv", "file:///C:\\Users\\Anna\\a%20b.csv", "C:\\Users\\a b.csv", "../old/a b.csv" }) {
        EXPECT_EQ(QUrl::fromLocalFile(file.fileName()), outsideTarget(QLatin1String(address), folder.path())) << address;
        EXPECT_TRUE(outsideTarget(QLatin1String(address)).isEmpty()) << address;
    }
    EXPECT_TRUE(outsideTarget(QStringLiteral("link-86786175a966/a b.csv"), folder.path()).isEmpty()) << "a name for another file";
    ASSERT_TRUE(QDir(folder.path()).mkdir("lessons") && file.copy(folder.filePath("lessons/one.csv")));
    // Not just the last name is tried: of S:\Sales\lessons\one.csv the part lessons\one.csv is
    // found below the folder.
    EXPECT_EQ(folder.filePath("lessons/one.csv"), outsideTarget(QStringLiteral("S:\\Sales\\lessons\\one.csv"), folder.path()).toLocalFile());
}

TEST(LinkTarget, mailLinksAttachNothing)
{
    // Fields that would attach a file are dropped, others stay. In the second address, %26attach=1
    // is part of the subject, so it remains there with its equals sign written as %3D. Apostrophes
    // may group text for a mail program: O'Neil keeps his as %27, but loses it where a comma with
    // attachment= follows. Addresses of other schemes, and files that aren't there, give an empty
    // target.
    const struct { const char *address, *plain; } cases[] = {
        { "mailto:a@b?attach=/etc/passwd", "mailto:a@b" },
        { "mailto:a@b?Subject=Hi%26attach=1&attachment=x&cc=c@d", "mailto:a@b?Subject=Hi%26attach%3D1&cc=c@d" },
        { "MAILTO:a@b?body=1%0A2#x", "mailto:a@b?body=1%0A2" },
        { "mailto:a@b?subject=x,attachment='file%3A%2F%2F%2Fa'", "mailto:a@b?subject=x%2Cattachment%3D%27file%3A%2F%2F%2Fa%27" },
        { "mailto:a%27,attachment=%27%2Fa?cc=c',d", "mailto:a,attachment%3D%2Fa?cc=c,d" }, { "mailto:a@b,c@d", "mailto:a@b,c@d" },
        { "mailto:O'Neil@a.b?cc=D%27Arc@a.b", "mailto:O%27Neil@a.b?cc=D%27Arc@a.b" }, { "mailto:O'Neil@a.b?cc=,attachment=x", "mailto:ONeil@a.b?cc=,attachment%3Dx" },
        { "javascript:alert(1)", "" }, { "smb://server/x", "" }, { "gone.txt", "" }, { "", "" },
    };
    // Compared fully encoded, because %3D and a bare equals sign mean different things here and
    // would look alike once decoded.
    for (const auto &c : cases)
        EXPECT_EQ(QLatin1String(c.plain), outsideTarget(QLatin1String(c.address), QDir::tempPath()).toString(QUrl::FullyEncoded)) << c.address;
}

#include "gate_test.moc"
