/*
 * Saves presentations in the ways that scripts, people and the program itself do, then reads the
 * files back or opens them again. Saves on their way are driven by saving().start() and wait(),
 * with changes made in between. Folders with awkward rights are played by openat() and renameat(),
 * which are replaced here for the whole program and refuse whatever folder s_closed or s_public
 * names. These two and g_beforeFlush outlive a test, so whoever sets them has to clear them again.
 */
#include "core/app/dialog/message_box.h"
#include "core/runtime/running_work.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/save.h"

#include "core/base/new_file.h"
#include "core/base/notify_sink.h"
#include "core/base/variant.h"
#include "core/runtime/downloads.h"
#include "core/runtime/server_for_tests.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/backup/cloud_backup.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QImage>
#include <QThread>
#include <QThreadPool>
#include <qtestsupport_core.h>

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdarg>
#include <functional>
#include <future>

#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

using zbase::tv_bstr;
using zbase::tv_stdptr;

static QByteArray s_public; ///< a folder where nobody may replace what belongs to others

static QByteArray s_closed; ///< one that takes no new files

// A folder comes as a descriptor, whose path /proc tells. readlink() writes no zero at the end, so
// the buffer starts zeroed and its last byte is held back. An empty wanted path matches nothing,
// which leaves both refusals off by default. Calls relative to the working folder (AT_FDCWD) have
// no such link and pass, too.
static bool isFolder(int folder, const QByteArray &wanted)
{
    char path[4096] = {};
    const QByteArray link = "/proc/self/fd/" + QByteArray::number(folder);
    return !wanted.isEmpty() && ::readlink(link.constData(), path, sizeof path - 1) > 0 && wanted == path;
}

/// The whole program calls these instead of the system's.
extern "C" int openat(int folder, const char *name, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    // The mode is passed only if a file may be created; reading it otherwise would take an
    // argument that isn't there. O_TMPFILE contains the bit of O_DIRECTORY, so it is compared
    // whole: else opening any folder would look like it.
    const mode_t mode = (flags & O_CREAT) || (flags & O_TMPFILE) == O_TMPFILE ? va_arg(more, mode_t) : 0;
    va_end(more);
    // Files that are already in the folder can still be opened for writing, which is what writing
    // in place needs.
    if ((flags & O_CREAT) && isFolder(folder, s_closed)) {
        errno = EACCES;
        return -1;
    }
    return int(::syscall(SYS_openat, folder, name, flags, mode));
}

extern "C" int renameat(int fromFolder, const char *from, int toFolder, const char *to) noexcept
{
    // EPERM is what a folder with the sticky bit answers for files of other owners. Here it meets
    // every name in the folder, also new ones.
    if (isFolder(toFolder, s_public)) {
        errno = EPERM;
        return -1;
    }
    // Goes straight to the kernel, as calling renameat() would end up here again. Without flags,
    // renameat2 does the same.
    return int(::syscall(SYS_renameat2, fromFolder, from, toFolder, to, 0));
}

extern std::function<void()> g_beforeFlush; ///< of backup_test.cpp

namespace {

// The same value that saveAsWithType() takes for leaving the embedding of fonts alone.
constexpr auto NoChange = oldapi::ZavTriState(-2);

QByteArray content(const QString &path)
{
    // A file that can't be read gives "none", so a missing one is told from an empty one.
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
}

/// Closes a presentation before or after it was saved.
class Closer : public KDocCoreNotify {
public:
    Closer(KVPresentation *presentation, QObject *owner, bool before)
        : KDocCoreNotify(presentation, owner)
        , m_presentation(presentation)
        , m_before(before)
    {
    }

private:
    // The result is the same whether it closed or not, so save() has to find out by itself that
    // its presentation is gone.
    bool close(bool now)
    {
        if (now) {
            m_presentation->setSaved(true);
            m_presentation->Close(0);
        }
        return true;
    }
    bool docBeforeSaveNotify(IKDocument *, zavSaveNotify *) override { return close(m_before); }
    bool docAfterSaveNotify(IKDocument *, zavSaveNotify *) override { return close(!m_before); }

    KVPresentation *m_presentation;
    bool m_before;
};

}

// The first half tries targets that must survive a failed save, the second pictures and films that
// must succeed.
TEST(Saving, copiesAndPicturesLeaveFilesThatTheyCantReplace)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString taken = program.file("taken.pptx"), old = program.file("old.emf"), film = program.file("film.mp4");
    for (const QString &path : { taken, old }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("work of others"));
    }
    // This kind of lock belongs to the open file and not to the process, so it also stands against
    // the program under test, which runs in the same process. A usual fcntl lock would not. A
    // length of 0 reaches to the end of the file.
    const int other = ::open(qPrintable(taken), O_RDWR);
    struct flock whole {};
    whole.l_type = F_WRLCK;
    ASSERT_EQ(0, ::fcntl(other, F_OFD_SETLK, &whole));
    const auto copy = [&](const QString &path) { return presentation->SaveCopyAs(tv_bstr(path).get(), KVariant::missing(), NoChange); };
    EXPECT_LT(copy(taken), 0);
    EXPECT_EQ("work of others", content(taken));
    ::close(other);
    EXPECT_EQ(S_OK, copy(taken));
    // PPTX files are zip archives, and those begin with "PK".
    EXPECT_TRUE(content(taken).startsWith("PK"));
    // The time of saving goes into the copy, which the next line opens to see it, and not into the
    // document that stays open.
    EXPECT_EQ(VT_EMPTY, documentProperty(presentation->properties(BuiltinProperties), PropSaved).vt) << "only the copy was saved";
    EXPECT_EQ(VT_DATE, documentProperty(program.open(taken)->properties(BuiltinProperties), PropSaved).vt);
    // The first path ends in a slash and so names the folder itself; the second has an ending and
    // nothing before it.
    for (const char *name : { "", ".pptx" }) { // no names for a file
        const QString path = program.folder.path() + QLatin1Char('/') + QLatin1String(name);
        EXPECT_LT(copy(path), 0);
        EXPECT_LT(presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, NoChange), 0);
    }
    EXPECT_EQ(HRESULT(STG_E_PATHNOTFOUND), copy(program.file("missing/x.pptx")));

    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::_Slide> slide;
    forScripts(presentation)->get_Slides(slides.put());
    ASSERT_EQ(S_OK, slides->Item(KVariant(int32_t(1)), slide.put()));
    // A failure isn't enough: the file must not have been emptied before the export gave up.
    EXPECT_LT(slide->Export(tv_bstr(old).get(), tv_bstr(QStringLiteral("XYZ")).get(), 100, 100), 0);
    EXPECT_EQ("work of others", content(old));
    EXPECT_EQ(S_OK, slide->Export(tv_bstr(program.file("a.png")).get(), nullptr, 100, 100));

    tv_stdptr<vynoldapi::SlideShowTransition> transition;
    slide->get_SlideShowTransition(transition.put());
    // The slide moves on by itself after a tenth of a second, which keeps the film short.
    transition->put_AdvanceOnTime(oldapi::ZavTriState(-1));
    transition->put_AdvanceTime(0.1f);
    EXPECT_EQ(S_OK, copy(film));
    // An MP4 file begins with four bytes for the length of its first box, then the box's type,
    // "ftyp".
    EXPECT_EQ("ftyp", content(film).mid(4, 4));
}

// Pictures of all slides go into a folder named like the file, so "talk.png" wants the folder
// "talk". That name is taken by a link to "own"; following it would drop the pictures there. The
// link has to make room instead, and "own" has to stay empty.
TEST(Saving, picturesBesideAFileGoIntoNoFolderBehindALink)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // The target of the link is relative, so it means the folder "own" next to the link.
    ASSERT_TRUE(QDir(program.folder.path()).mkdir("own") && QFile::link("own", program.file("talk"))); // as a packed folder may bring
    KSaveRequest request;
    request.copy = request.quiet = true;
    request.path = program.file("talk.png");
    EXPECT_EQ(S_OK, presentation->save(request));
    EXPECT_FALSE(QFileInfo(program.file("talk")).isSymLink());
    EXPECT_TRUE(QDir(program.file("own")).isEmpty());
}

// Closed before the writing, the save has to fail and leave no file. Closed after it, the file is
// there and the result is still a success.
TEST(Saving, listenersMayCloseThePresentation)
{
    for (const bool before : { true, false }) {
        TestProgram program;
        QObject owner;
        KVPresentation *presentation = program.addPresentation();
        const Closer closer(presentation, &owner, before);
        KSaveRequest request;
        request.saveAs = request.quiet = true;
        request.path = program.file("a.pptx");
        EXPECT_EQ(before, presentation->save(request) < 0);
        EXPECT_EQ(!before, QFile::exists(request.path));
        // The presentation is closed in both rounds by now, so only the request and the
        // application are asked from the save on.
        EXPECT_EQ(0u, program.application->presentations()->GetCount());
    }
}

static int slidesIn(TestProgram &program, const QString &path)
{
    // Each time a copy, or a presentation that is open would be found.
    static int copies = 0;
    // The first call for "a.pptx" opens "a.pptx.1.pptx". The counter runs on through all tests, so
    // no name comes twice. The copies stay beside the file and open in the program, which tests
    // that list folders have to allow for.
    const QString copy = QStringLiteral("%1.%2.pptx").arg(path).arg(++copies);
    QFile::copy(path, copy);
    KVPresentation *opened = program.open(copy);
    int count = 0;
    // If the copy can't be opened, the count stays 0 and the caller's comparison fails instead of
    // the program.
    if (opened)
        opened->coreDocument()->slides()->getCount(&count);
    return count;
}

TEST(Saving, peopleGoOnWhileAFileIsWritten)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    KSaveRequest request;
    request.saveAs = true;
    request.path = program.file("a.pptx");
    ASSERT_EQ(S_OK, presentation->saving().start(request));
    EXPECT_EQ(request.path, presentation->saving().target());
    // Lands between start() and wait(): the file was settled at the start and holds one slide,
    // while the document has two.
    addSlide(presentation);
    EXPECT_EQ(S_OK, presentation->saving().wait());
    EXPECT_FALSE(presentation->isSaved()) << "the new slide isn't in the file";
    EXPECT_EQ(1, slidesIn(program, request.path));
    // Undoing the new slide leads back to the state that was written, and that has to count as
    // saved without another save.
    EXPECT_EQ(S_OK, presentation->Undo(1));
    EXPECT_TRUE(presentation->isSaved()) << "that is what the file holds";
    EXPECT_EQ(S_OK, presentation->Redo(1));

    // Who needs the file at once gets all of it, though another one is being written.
    KSaveRequest again;
    // An empty request writes to the document's own file. It holds two slides; the third comes
    // after its start, so Save() can't make do with the file that is on its way and has to bring
    // all three.
    ASSERT_EQ(S_OK, presentation->saving().start(again));
    addSlide(presentation);
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_TRUE(presentation->isSaved());
    EXPECT_EQ(3, slidesIn(program, request.path));
}

// With a single thread in the pool, a flush that sits on it would leave none for converting the
// picture. The hook makes such a flush wait for the picture, so that the two block each other for
// two seconds and isInTime turns false. A flush on any other thread passes at once.
TEST(Saving, noPictureWaitsForTheDisk)
{
    TestProgram program;
    QThreadPool &threads = *QThreadPool::globalInstance(); // the toolkit converts large pictures there
    const int usual = threads.maxThreadCount();
    threads.setMaxThreadCount(1);
    std::promise<void> converted;
    std::atomic<bool> isInTime { true };
    g_beforeFlush = [&, isThere = converted.get_future().share()] {
        if (threads.contains(QThread::currentThread()))
            isInTime = isThere.wait_for(std::chrono::seconds(2)) == std::future_status::ready;
    };
    EXPECT_EQ(S_OK, writeWholeFile(program.file("a.txt"), "words"));
    // Large enough that the toolkit splits the conversion among threads of its pool.
    QImage picture(1000, 1000, QImage::Format_RGB32);
    picture.fill(Qt::red);
    EXPECT_FALSE(picture.convertToFormat(QImage::Format_RGBA8888).isNull());
    // The order matters: a waiting flush is released first, then the pool runs dry, and only then
    // does the hook go, as it refers to variables of this test.
    converted.set_value();
    threads.waitForDone();
    g_beforeFlush = nullptr;
    threads.setMaxThreadCount(usual);
    EXPECT_TRUE(isInTime);
}

TEST(Saving, anotherNameIsWantedThoughAFileWithAllIsOnItsWay)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // Nothing changes between the two starts, so the first file already has all the content. The
    // second must be written nonetheless, and the document ends at the name asked for last.
    for (const char *name : { "a.pptx", "b.pptx" }) {
        KSaveRequest request;
        request.saveAs = true;
        request.path = program.file(name);
        ASSERT_EQ(S_OK, presentation->saving().start(request));
    }
    EXPECT_EQ(S_OK, presentation->saving().wait());
    EXPECT_EQ(program.file("b.pptx"), presentation->fullPath());
    EXPECT_EQ(1, slidesIn(program, program.file("a.pptx")));
    EXPECT_EQ(1, slidesIn(program, program.file("b.pptx")));
}

TEST(Saving, emptyFilesOfAnyNameHoldWholePresentations)
{
    for (const char *name : { "a.txt", "a.pdf", "a.odp", "a.pptx" }) {
        TestProgram program;
        const QString path = program.file(name);
        // The QFile lives only for this line, which leaves an empty file behind.
        ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));
        KVPresentation *presentation = program.open(path);
        ASSERT_TRUE(presentation) << name;
        addSlide(presentation);
        EXPECT_EQ(S_OK, presentation->Save()) << name;
        EXPECT_TRUE(presentation->isSaved()) << name;
        // Even under names for text or PDF the content is a zipped presentation.
        EXPECT_TRUE(content(path).startsWith("PK")) << name;
    }
}

TEST(Saving, documentsKeepTheirIdentityUntilTheyMove)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const auto identityAfter = [&](const char *name) {
        // Without a name it is a plain Save(). The first file and saving it again keep the
        // identity; moving on to a second file gives a new one, so that two files don't share it.
        EXPECT_EQ(S_OK, name ? presentation->SaveAs(tv_bstr(program.file(name)).get(), KVariant::missing(), 11, NoChange) : presentation->Save());
        return integrityCheckValue(presentation->properties(CustomProperties));
    };
    const QString own = integrityCheckValue(presentation->properties(CustomProperties));
    EXPECT_FALSE(own.isEmpty());
    EXPECT_EQ(own, identityAfter("a.pptx"));
    EXPECT_EQ(own, identityAfter(nullptr));
    EXPECT_NE(own, identityAfter("b.pptx"));
}

TEST(Saving, scriptsChooseHowFilesAreEncrypted)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // The cases build on each other, as the options stay set: it starts at 256, the second case
    // moves it to 128, and from there on nothing moves it. S_OK means changed, S_FALSE that all
    // stayed as it was; "then" is the key length expected afterwards.
    const struct {
        const char *provider, *algorithm;
        int length;
        HRESULT result;
        int then;
    } cases[] = { { "AES", "AES-256", 256, S_FALSE, 256 }, { "AES", "AES-128", 128, S_OK, 128 }, { "AES", "AES-128", 128, S_FALSE, 128 },
        { "AES", "AES-40", 40, S_FALSE, 128 }, { "RC4", "RC4", 128, S_FALSE, 128 }, { "AES", "", 256, E_FAIL, 128 } };
    for (const auto &c : cases) {
        int32_t length = 0;
        tv_bstr algorithm;
        // Reset for each case, so that the check below shows whether this very call changed the
        // document.
        presentation->setSaved(true);
        EXPECT_EQ(c.result,
            presentation->SetPasswordEncryptionOptions(
                tv_bstr(QString(c.provider)).get(), tv_bstr(QString(c.algorithm)).get(), c.length, VARIANT_TRUE));
        EXPECT_EQ(c.result != S_OK, presentation->isSaved());
        EXPECT_EQ(S_OK, presentation->get_PasswordEncryptionKeyLength(&length));
        EXPECT_EQ(S_OK, presentation->get_PasswordEncryptionAlgorithm(algorithm.put()));
        EXPECT_EQ(c.then, length);
        EXPECT_EQ(QStringLiteral("AES-%1").arg(c.then), algorithm.toQString());
    }
}

TEST(Saving, whatFailsLeavesPasswordAndFontsAsTheyWere)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("a.pptx");
    constexpr auto Embedded = oldapi::ZavTriState(-1);
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, NoChange));
    // The folder is missing, so this fails only after the fonts' choice has been put into the
    // document; it has to be taken back, and the password must not stay either.
    EXPECT_LT(presentation->SaveAs(tv_bstr(program.file("missing/b.pptx")).get(), KVariant(u"secret"), 11, Embedded), 0);
    EXPECT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file("a.txt")).get(), KVariant::missing(), 103, Embedded));
    EXPECT_FALSE(presentation->coreDocument()->embedFonts());
    EXPECT_EQ(S_OK, presentation->Save());
    // With the password left over from the failed call, the file would be encrypted and no longer
    // begin like a zip archive.
    EXPECT_TRUE(content(path).startsWith("PK")) << "anybody may open it";
}

TEST(Saving, filesShowNoPreviewThatNobodyWants)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // Asks anew each time, because comesWithPreview() closes the presentation and goes on with the
    // one it opened again.
    const auto properties = [&] { return presentation->coreDocument()->documentProperties(BuiltinProperties); };
    // Saves, closes and opens again with the same password, then looks for a picture among the
    // parts of the file. Nothing here puts a picture on a slide, so one that is found is the
    // preview. What the file keeps of the settings reaches the next call.
    const auto comesWithPreview = [&](const char *name, const KVariant &password) {
        EXPECT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file(name)).get(), password, 11, NoChange));
        presentation->Close(VARIANT_FALSE);
        VynOpenArgs args;
        args.openPassword = password.toQString();
        presentation = program.open(program.file(name), args);
        const auto isPicture = [](const zav::RawParts::Part &part) { return part.contentType.startsWith("image/"); };
        const zav::RawParts raw = presentation->coreDocument()->getRecord()->rawParts();
        return std::any_of(raw.parts().begin(), raw.parts().end(), isPicture);
    };
    EXPECT_TRUE(comesWithPreview("with.pptx", KVariant::missing()));
    properties()->SetSavesPreview(0);
    EXPECT_FALSE(comesWithPreview("without.pptx", KVariant::missing()));
    // A locked one has none, but that is nobody's wish: it comes back without the password.
    properties()->SetSavesPreview(1);
    EXPECT_FALSE(comesWithPreview("secret.pptx", KVariant(u"secret")));
    // The empty password takes the lock off again, and with it the reason to leave out the
    // preview.
    EXPECT_TRUE(comesWithPreview("open.pptx", KVariant(u"")));
}

TEST(Saving, stopsWhileItsSlidesAreDescribed)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("a.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, NoChange));
    const QByteArray before = content(path);
    addSlide(presentation);
    KSaveRequest request;
    request.quiet = true;
    // Work that was already running is noted first, so that only what this save has started gets
    // cancelled.
    const auto others = KRunningWork::all();
    ASSERT_EQ(S_OK, presentation->saving().start(request));
    ASSERT_EQ(others.size() + 1, KRunningWork::all().size());
    for (KRunningWork *work : KRunningWork::all()) {
        if (!others.contains(work))
            work->cancel();
    }
    EXPECT_EQ(HRESULT(IoStoppedByUser), presentation->saving().wait());
    EXPECT_EQ(before, content(path));
    EXPECT_FALSE(presentation->isSaved());
    addSlide(presentation);
    EXPECT_EQ(S_OK, presentation->Save());
    // The first slide, the one from the stopped save and the one after it: stopping must not lose
    // the second.
    EXPECT_EQ(3, slidesIn(program, path));
}

TEST(Saving, nothingLandsInAFolderThatTookThePlaceOfTheDocuments)
{
    TestProgram program;
    const QString folder = program.file("share"), path = folder + "/deck.pptx";
    ASSERT_TRUE(QDir().mkpath(folder));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    const QByteArray before = content(path);
    KVPresentation *presentation = program.open(path);
    ASSERT_TRUE(presentation);
    addSlide(presentation);
    KSaveRequest request;
    ASSERT_EQ(S_OK, presentation->saving().start(request));
    // The path still reads the same but now leads to a new, empty folder, while the document's
    // file has moved away with the old one.
    ASSERT_TRUE(QDir().rename(folder, folder + " away") && QDir().mkdir(folder));
    EXPECT_EQ(HRESULT(STG_E_PATHNOTFOUND), presentation->saving().wait());
    // Hidden files are listed as well, so a temporary one left behind would show.
    EXPECT_EQ(QStringList(), QDir(folder).entryList(QDir::Files | QDir::Hidden));
    EXPECT_EQ(before, content(folder + " away/deck.pptx"));
    EXPECT_FALSE(presentation->isSaved());
    // The request isn't quiet, so people have to hear of the failure, and just once.
    EXPECT_EQ(1, program.shell.told.size());
}

TEST(Saving, whoKeepsTheWorkOfOthersIsAskedForAnotherName)
{
    TestProgram program;
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    KVPresentation *presentation = program.open(path);
    ASSERT_TRUE(presentation);
    addSlide(presentation);
    // No to replacing the file of the others; the name chosen next is what the dialog then gives.
    program.shell.answer = AnswerNo;
    program.shell.chosen = program.file("mine.pptx");
    ASSERT_EQ(S_OK, saveByUser(presentation, SaveWay::GoesOn));
    // Written after the save was started, so that it finds a file other than the one it opened.
    QFile others(path);
    ASSERT_TRUE(others.open(QIODevice::WriteOnly) && others.write("theirs"));
    others.close();
    // This result isn't judged, since the save meets the foreign file first. What counts is how
    // the second wait() ends, with the document under the chosen name.
    presentation->saving().wait();
    EXPECT_EQ(S_OK, presentation->saving().wait());
    EXPECT_EQ("theirs", content(path));
    EXPECT_EQ(program.shell.chosen, presentation->fullPath());
    EXPECT_TRUE(presentation->isSaved());
}

TEST(Saving, filesThatWereProtectedMeanwhileStayAsTheyAre)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("final.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, NoChange));
    const QByteArray before = content(path);
    // Replacing a file by renaming asks only for rights in its folder, which are still there. The
    // save has to look at the rights of the file itself.
    ASSERT_TRUE(QFile::setPermissions(path, QFile::ReadOwner));
    if (QFileInfo(path).isWritable())
        GTEST_SKIP() << "the administrator may write anywhere";
    presentation->ensureFirstSlide();
    // Makes sure that there is something to save.
    presentation->setSaved(false);
    EXPECT_LT(presentation->Save(), 0);
    EXPECT_EQ(before, content(path));
}

TEST(Saving, filesOfOthersInPublicFoldersAreWrittenInPlace)
{
    TestProgram program;
    const QString path = program.file("public/deck.pptx");
    ASSERT_TRUE(QDir().mkpath(program.file("public")));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    KVPresentation *presentation = program.open(path);
    ASSERT_TRUE(presentation);
    const int slides = slidesIn(program, path);
    addSlide(presentation);
    // From here until it is cleared, renaming into the folder fails, so the file has to be
    // overwritten where it is.
    s_public = QFile::encodeName(QFileInfo(path).path());
    // A run that is killed in the middle leaves half a file, but the whole one, too.
    const QString backups = KVApplication::getInstance()->autoRecoverFolder();
    int safe = 0;
    // Runs before flushes and counts backups of this document that equal the file at that moment.
    // One hit shows that a whole copy was on the disk beside the file being overwritten.
    g_beforeFlush = [&] {
        for (const backup::Copy &copy : backup::findAll(backups))
            safe += copy.document == path && content(copy.path) == content(path);
    };
    EXPECT_EQ(S_OK, presentation->Save());
    s_public.clear();
    g_beforeFlush = nullptr;
    EXPECT_GT(safe, 0);
    EXPECT_TRUE(backup::findLost(backups).isEmpty());
    EXPECT_EQ(slides + 1, slidesIn(program, path));
    // Only these names are counted, because slidesIn() leaves copies such as "deck.pptx.1.pptx" in
    // the folder. The one hit is the deck, so no temporary file remains.
    EXPECT_EQ(1, QDir(QFileInfo(path).path()).entryList({ "*.tmp", "deck.pptx" }, QDir::Files | QDir::Hidden).size());
}

// What is exported, too.
TEST(Saving, otherFilesInFoldersOfOthersAreWrittenInPlace)
{
    QTemporaryDir folder;
    const auto fill = [&](const QString &name, const char *text) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
        return file.fileName();
    };
    // In the first round new files can be made but not renamed into place; in the second they
    // can't even be made. Both have to end in the old file being overwritten.
    for (const bool takesNewFiles : { true, false }) {
        // Longer than what replaces it, so a file that isn't cut to its new length would show the
        // rest of the old text.
        const QString theirs = fill("talk.pdf", "a long old one");
        (takesNewFiles ? s_public : s_closed) = QFile::encodeName(folder.path());
        EXPECT_EQ(S_OK, writeWholeFile(theirs, "new"));
        EXPECT_EQ("new", content(theirs));
        QTemporaryDir other;
        QFile::copy(theirs, other.filePath("made"));
        EXPECT_EQ(S_OK, copyWholeFile(other.filePath("made"), theirs));
        EXPECT_EQ(S_OK, zReplaceFile(theirs, other.filePath("made")));
        EXPECT_EQ("new", content(theirs));
        // Here is no file to overwrite, and a new one can't take the name, so nothing is left but
        // to refuse.
        EXPECT_EQ(HRESULT(STG_E_ACCESSDENIED), writeWholeFile(folder.filePath("none.pdf"), "new"));
        s_public.clear();
        s_closed.clear();
        EXPECT_EQ(QStringList("talk.pdf"), QDir(folder.path()).entryList(QDir::Files | QDir::Hidden));
    }
}

TEST(Saving, backupsHoldWhatWasThereAndAreTheOwnersAlone)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    addSlide(presentation);
    // The backup has to match this count: the slide added after startBackUp() is the third one and
    // must not be in it.
    const int changes = presentation->changeCount();
    presentation->autoSave().startBackUp();
    addSlide(presentation);
    const QDir folder(program.application->autoRecoverFolder());
    // The backup is written in the background, so events have to run until its file appears.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !folder.isEmpty(QDir::Files); }, 20000));
    const QFileInfoList backups = folder.entryInfoList(QDir::Files);
    ASSERT_EQ(1, backups.size());
    EXPECT_EQ(changes, presentation->autoSave().GetChangeCountAtAutoSave());
    EXPECT_EQ(QFile::Permissions(), backups[0].permissions() & (QFile::ReadGroup | QFile::ReadOther));
    EXPECT_EQ(2, slidesIn(program, backups[0].absoluteFilePath()));
}

TEST(Saving, whatWasUndoneLeavesNoBackup)
{
    TestProgram program;
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    KVPresentation *presentation = program.open(path);
    addSlide(presentation);
    program.application->SaveEmergencyBackups();
    const QDir folder(program.application->autoRecoverFolder());
    EXPECT_FALSE(folder.entryList(QDir::Files).isEmpty());
    // Back at the state of the file, the backup has no use and has to go at once. Redoing brings
    // back a change that no file holds, which hasMore() has to tell.
    presentation->undo().Undo(0, 1);
    ASSERT_TRUE(presentation->isSaved());
    EXPECT_EQ(QStringList(), folder.entryList(QDir::Files));
    presentation->undo().Redo(0, 1);
    EXPECT_TRUE(presentation->autoSave().hasMore());
}

// A program that keeps folders alike put another version in its place, and nobody asked at closing.
TEST(Saving, whatOthersReplaceIsAChangeAgain)
{
    TestProgram program;
    const QString path = program.file("deck.pptx"), other = program.file("other.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(other, FormatPptx));
    // The first round only reads, and the file is replaced by another. The second saves a change
    // of its own, and the file is removed for good. Only then is there work that exists nowhere
    // else, so only then does the document count as changed.
    for (const bool isOwnWork : { false, true }) {
        KVPresentation *presentation = program.open(path);
        if (isOwnWork) {
            addSlide(presentation);
            ASSERT_EQ(S_OK, presentation->Save());
        }
        ASSERT_TRUE(QFile::rename(path, program.file("renamed.pptx")));
        presentation->noticeLostFile();
        EXPECT_TRUE(presentation->isSaved()) << "it is there, under another name";
        ASSERT_TRUE(QFile::rename(program.file("renamed.pptx"), path));
        ASSERT_TRUE(QFile::remove(path) && (isOwnWork || QFile::copy(other, path)));
        presentation->noticeLostFile();
        EXPECT_EQ(!isOwnWork, presentation->isSaved()) << "who only reads has nothing to save";
        // Sets aside the change that was just noticed, so that closing has nothing to save and the
        // next round can open the path anew.
        presentation->setSaved(true);
        presentation->Close(VARIANT_FALSE);
    }
}

TEST(Saving, backupsHoldWhatIsStillPending)
{
    TestProgram program;
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    KVPresentation *presentation = program.open(path);
    ASSERT_TRUE(presentation && presentation->isSaved());
    const QDir folder(program.application->autoRecoverFolder());
    const int slides = slidesIn(program, path);
    EXPECT_FALSE(presentation->autoSave().hasMore());
    // The change isn't made yet, only the function that would make it is handed over. The backup
    // has to contain its result, while the document, its saved state and its undo list stay
    // untouched.
    presentation->autoSave().setPending(QStringLiteral("slide"), [presentation] { addSlide(presentation); });
    EXPECT_TRUE(presentation->autoSave().hasMore());
    presentation->autoSave().startBackUp();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !folder.isEmpty(QDir::Files); }, 20000));
    const QFileInfoList backups = folder.entryInfoList(QDir::Files);
    ASSERT_EQ(1, backups.size());
    EXPECT_EQ(slides + 1, slidesIn(program, backups[0].absoluteFilePath()));
    int now = 0;
    presentation->coreDocument()->slides()->getCount(&now);
    EXPECT_EQ(slides, now);
    EXPECT_TRUE(presentation->isSaved());
    EXPECT_EQ(0, presentation->undo().GetUndoCount());
    // Withdrawing the pending change leaves nothing that the file lacks.
    presentation->autoSave().setPending(QStringLiteral("slide"), nullptr);
    EXPECT_FALSE(QFile::exists(backups[0].absoluteFilePath())) << "nobody wants it any more";
}

TEST(Saving, backupsReachTheCloudOfThoseWhoWantIt)
{
    TestProgram program;
    ServerForTests server;
    KVPresentation *presentation = program.addPresentation();
    const auto backUp = [&] {
        presentation->autoSave().backUp();
        QElapsedTimer time;
        // The server answers in this same thread, so events have to run for it to hear anything.
        // If nothing comes, the loop ends after half a second, which is how the first call below
        // shows silence.
        for (time.start(); server.asked.isEmpty() && time.elapsed() < 500;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    };
    KDomainMgr::getInstance()->setDomainUrl("backup", server.url("me").toString());
    backUp();
    EXPECT_TRUE(server.asked.isEmpty());
    backup::setCopiedToCloud(true);
    backUp();
    backUp();
    // Both settings reach beyond this test, so they are put back before the ASSERT, which would
    // leave the function on failure.
    backup::setCopiedToCloud(false);
    KDomainMgr::getInstance()->setDomainUrl("backup", {});
    ASSERT_EQ(server.asked.size(), 1) << "networks are slow";
    EXPECT_TRUE(server.asked[0].startsWith("PUT /me/")) << server.asked[0].toStdString();
    EXPECT_TRUE(server.bodies[server.asked[0]].startsWith("PK"));
}
