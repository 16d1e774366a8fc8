// A folder of somebody's may lie on a server that doesn't answer any more. Whoever asks the disk about it then waits for as
// long, so the window's thread asks nothing that nobody wanted to know.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/recent_files_pane.h"
#include "core/base/server_disk_for_tests.h"
#include "core/base/server_files.h"
#include "core/layer/command_ids.h"
#include "core/runtime/file_dialog_parameters.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/application/gate/gate.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/export/pictures_dialog.h"

#include <QDateTime>
#include <QDialog>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QLineEdit>
#include <QListWidget>
#include <QSettings>
#include <QTimer>
#include <QUrl>

#include <atomic>
#include <climits>
#include <cstdarg>
#include <cstring>

#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

static QByteArray s_folder; ///< of the silent server; empty: none is watched
static QByteArrayList s_asked; ///< of it, by the window's thread
static std::atomic<bool> s_isSilent { false };
static std::atomic<int> s_touched { 0 }; ///< by any thread

/// The window's thread is only noted, as nobody could end its waiting.
static void touch(const char *what, const char *path)
{
    // Compares the beginning of the path as it was given, so only absolute paths into the folder
    // count, the folder itself included. An empty s_folder switches all this off.
    if (!path || s_folder.isEmpty() || std::strncmp(path, s_folder.constData(), size_t(s_folder.size())))
        return;
    ++s_touched;
    // On Linux the first thread's id equals the process id, and that thread runs the window.
    if (syscall(SYS_gettid) == getpid())
        s_asked.append(QByteArray(what) + ' ' + path);
    // Other threads wait up to 20000 times a millisecond, about 20 seconds, and look at s_isSilent
    // each time, so clearing it frees them early.
    for (int i = 0; s_isSilent && syscall(SYS_gettid) != getpid() && i < 20000; ++i)
        usleep(1000);
}

// In the place of the system's functions, for all libraries of this program.
extern "C" int statx(int folder, const char *path, int flags, unsigned wanted, struct statx *out) noexcept
{
    touch("statx", path);
    // Goes straight to the kernel, because calling statx() here would come back to this function.
    // syscall() returns -1 and sets errno as the library's own does. The same holds for those
    // below.
    return int(syscall(SYS_statx, folder, path, flags, wanted, out));
}

extern "C" int lstat64(const char *path, struct stat64 *out) noexcept
{
    touch("lstat", path);
    // This call follows links unless it gets AT_SYMLINK_NOFOLLOW, and lstat has to describe the
    // link itself.
    return int(syscall(SYS_newfstatat, AT_FDCWD, path, out, AT_SYMLINK_NOFOLLOW));
}

extern "C" int unlink(const char *path) noexcept
{
    touch("unlink", path);
    return int(syscall(SYS_unlink, path));
}

extern "C" int inotify_add_watch(int watcher, const char *path, uint32_t wanted) noexcept
{
    touch("watch", path);
    return int(syscall(SYS_inotify_add_watch, watcher, path, wanted));
}

// Closing counts too, since a network file system may send what was written only then, and wait.
extern "C" int close(int file)
{
    char name[PATH_MAX] {};
    // A descriptor has no path, so the link in /proc/self/fd tells it. One byte less than the
    // buffer is read, as readlink() doesn't end the name with a zero.
    if (!s_folder.isEmpty() && readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), name, sizeof name - 1) > 0)
        touch("close", name);
    return int(syscall(SYS_close, file));
}

static int openFile(const char *path, int flags, va_list more)
{
    touch("open", path);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
    return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

// Libraries built with large file support call open64, others open, so both are replaced.
extern "C" int open64(const char *path, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    const int file = openFile(path, flags, more);
    va_end(more);
    return file;
}

extern "C" int open(const char *path, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    const int file = openFile(path, flags, more);
    va_end(more);
    return file;
}

namespace {

// Puts a file into a folder that is treated as lying on a network, and watches who touches it.
// Tests expect s_asked to stay empty, or s_touched to stay 0 where no thread at all may look.
struct SilentFolder : WindowTest {
    SilentFolder()
    {
        const QString folder = program->file("server");
        QDir().mkpath(folder);
        QFile file(path);
        file.open(QIODevice::WriteOnly);
        file.write("a deck");
        file.close();
        // Qt's file dialog reads its history and last folder from here, which tempts it to look at
        // the server.
        QSettings dialogs(QSettings::UserScope, QStringLiteral("QtProject"));
        dialogs.setValue(QStringLiteral("FileDialog/history"), QStringList { QUrl::fromLocalFile(folder).toString() });
        dialogs.setValue(QStringLiteral("FileDialog/lastVisited"), QUrl::fromLocalFile(folder).toString());
        neverWaitForServers();
        treatAsNetwork(folder);
        // Set after the folder and file are made, so that the preparations aren't noted.
        s_folder = QFile::encodeName(folder);
        s_asked.clear();
    }
    ~SilentFolder()
    {
        // Frees threads that still wait in touch() before the folder is forgotten; the base class
        // then takes down the rest unwatched.
        s_isSilent = false;
        s_folder.clear();
        treatAsNetwork({});
    }

    const QString path = program->file("server/deck.pptx");
};

}

TEST_F(SilentFolder, isNotAskedByTheRecentFiles)
{
    const auto recent = std::unique_ptr<QWidget>(recentFilesPane({ path }, nullptr));
    recent->resize(800, 600);
    // This paints the pane without showing it, so whatever painting asks for is asked now.
    recent->grab();
    EXPECT_EQ("", s_asked.join('\n').toStdString());
    // What it shows of the file comes when the folder answers.
    const auto *list = recent->findChild<QListWidget *>();
    ASSERT_TRUE(list && list->count() == 1);
    // This role holds the file's time, which another thread finds out. The loop gives it five
    // seconds, and the check behind it tells that the window's thread still didn't look.
    const auto time = [&] { return list->item(0)->data(Qt::UserRole + 2).toDateTime(); };
    QElapsedTimer patience;
    patience.start();
    while (!time().isValid() && patience.elapsed() < 5000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    EXPECT_TRUE(time().isValid());
    EXPECT_EQ("", s_asked.join('\n').toStdString());
}

TEST_F(SilentFolder, isNotAskedWhenPeopleSaveElsewhere)
{
    KOpenSaveDlgParams::Wishes wishes;
    wishes.folder = program->file("");
    wishes.defaultFileName = QStringLiteral("new");
    wishes.filter = QStringLiteral("Presentations|*.pptx");
    for (const int box : { SaveFileBox, OpenFileBox }) {
        KOpenSaveDlgParams parameters;
        parameters.initSaveParams(wishes);
        // Painted and given its events before it is dropped, so that what the dialog does late is
        // noted too.
        const KDialogScript look = [](QDialog *dialog) {
            dialog->grab();
            QCoreApplication::processEvents();
            dialog->reject();
        };
        prepareTestAnswers({ QVariant::fromValue(look) });
        zbase::tv_stdptr<IROStringsMap> answer;
        runFileDialog(box, &parameters, answer.put(), nullptr);
        prepareTestAnswers({});
    }
    QCoreApplication::processEvents();
    EXPECT_EQ("", s_asked.join('\n').toStdString());
}

// A deck lies there, and its server falls silent. People still want to save it elsewhere, close it, and go on with the others.
TEST_F(SilentFolder, stopsNoCommand)
{
    // Replaces the few words that the constructor wrote, which no reader could open as a
    // presentation.
    ASSERT_EQ(S_OK, first->writeCopy(path, FormatPptx));
    zbase::tv_stdptr<KVPresentation> deck;
    ASSERT_EQ(S_OK, program->application->presentations()->openFile(path, VynOpenArgs(), deck.put()));
    // The setting now names the silent folder, so a dialog that starts from it meets the server.
    program->application->settings()->setText(Setting::LastOpenFilePath, QFileInfo(path).path());
    QTimer giveUp; // whoever reads "Waiting for" presses Cancel
    QObject::connect(&giveUp, &QTimer::timeout, [] {
        if (QWidget *dialog = QApplication::activeModalWidget())
            dialog->close();
    });
    giveUp.start(100);
    const KDialogScript typeAndAccept = [this](QDialog *dialog) {
        if (auto *name = dialog->findChild<QLineEdit *>(QStringLiteral("fileNameEdit"))) {
            name->setText(path);
            // setText() emits only textChanged, so textEdited is sent by hand, as if the path had
            // been typed.
            Q_EMIT name->textEdited(path);
        }
        dialog->grab();
        dialog->accept();
        // Ends a dialog that accept() left open.
        dialog->reject();
    };
    const auto tryIt = [&](const std::function<void()> &act) {
        static_cast<KVDocumentWindow *>(deck->documentWindows()->activeWindow())->Activate();
        // Cleared after Activate(), so that only the command itself is counted.
        s_asked.clear();
        const QVariant answer = QVariant::fromValue(typeAndAccept);
        prepareTestAnswers({ answer, answer, answer });
        act();
        prepareTestAnswers({});
        QCoreApplication::processEvents();
        EXPECT_EQ("", s_asked.join('\n').toStdString());
    };
    // Only now, as the writing and opening above could have been held up.
    s_isSilent = true;
    for (const uint32_t command : { CmdSaveAs, CmdSaveFile, CmdSaveAllFiles, CmdOpenFile, CmdProperties, CmdPrintToPDF, CmdPrintToOFD, CmdPrintPreview, CmdEncrypt,
             CmdNewFileFromExisting }) {
        SCOPED_TRACE(command);
        // A disabled command would do nothing and so prove nothing.
        ASSERT_TRUE(stateOf(CommandCall::here(command)).enabled);
        tryIt([=] { runCommand(CommandCall::here(command)); });
    }
    tryIt([&] { runDialog(KxExportPicturesDlg::Id, static_cast<IKPresentationInfo *>(deck.get())); });
    // Last, as the others need the deck.
    tryIt([&] { deck->Close(VARIANT_FALSE); });
}

// What it hasn't told yet may be a link to another one.
TEST_F(SilentFolder, mayLeadAnywhereUntilItAnswers)
{
    const QString folder = program->file("net/host"), picture = folder + QStringLiteral("/a.png");
    QDir().mkpath(folder);
    treatAsNetwork(program->file("net"), "autofs");
    // The same question gets another answer once askServer() has tried in vain: its task sleeps
    // 1.5 seconds, and false tells that nobody waited for its end.
    EXPECT_FALSE(wouldCallHost(picture, folder));
    EXPECT_FALSE(askServer(picture, [] { usleep(1500000); }));
    EXPECT_TRUE(wouldCallHost(picture, folder));
}

// Below /net, a look is enough to call a host, which then knows who reads a deck.
TEST_F(SilentFolder, isNotCalledByDocuments)
{
    treatAsNetwork({}); // until the deck is made
    const QString film = program->file("server/host/tone.wav"), picture = program->file("server/host/picture.png"), deck = program->file("deck.pptx");
    QDir().mkpath(QFileInfo(film).path());
    ASSERT_TRUE(QFile::copy(findBuiltInSound(QStringLiteral("applause.wav"))->path(), film));
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(picture));
    first->ensureFirstSlide();
    VynShapeTree *page = first->coreDocument()->slides()->item(0)->getShapeTree();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(first, page, shapes.put());
    // The picture and the sound are linked and not stored in the deck. The third shape keeps its
    // picture there and then becomes the sign of an object that names notes.txt, which this test
    // never makes.
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 100, 100, zbase::tv_stdptr<vynoldapi::Shape>().put()));
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(film).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 100, 100, zbase::tv_stdptr<vynoldapi::Shape>().put()));
    zbase::tv_stdptr<vynoldapi::Shape> sign;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, sign.put()));
    KVynOleCoreObject::embed(getCoreShapeOfApiShape(sign.get()), { program->file("server/host/notes.txt"), {}, true }, true);
    ASSERT_EQ(S_OK, first->writeCopy(deck, FormatPptx)); // whose reader has agreed to nothing
    treatAsNetwork(program->file("server"), "autofs");
    // The preparations touched the folder too. From here the count must stay 0 through opening,
    // painting and a show, for every thread.
    s_touched = 0;
    VynOpenArgs args;
    args.withWindow = true;
    KVPresentation *opened = program->open(deck, args);
    ASSERT_TRUE(opened);
    QCoreApplication::processEvents();
    window->grab();
    EXPECT_EQ(S_OK, opened->StartSlideShow(1));
    QCoreApplication::processEvents();
    opened->ExitSlideShow();
    EXPECT_EQ(2u, KImgDownLoadMgr::hiddenPictures(opened).size());
    const Asker asker = Asker::of(opened);
    // After a No, nothing may have been looked at either.
    prepareTestAnswers({ AnswerNo });
    EXPECT_EQ(S_FALSE, KVynOleLinks(opened).Update(asker, KImgDownLoadMgr::hiddenPictures(opened)));
    EXPECT_EQ(0, s_touched);
    VynOpenArgs asNew;
    asNew.untitled = true;
    KVPresentation *made = program->open(deck, asNew);
    ASSERT_TRUE(made);
    EXPECT_EQ(0, s_touched) << "its links become whole, and the object keeps its sign";
    made->Close(VARIANT_FALSE);
    EXPECT_EQ(film, KxHyperlinkDlg::addressAndPlace(film).first);
    EXPECT_EQ(0, s_touched) << "who looks where a link leads";
    // After a Yes the folder is looked at, which also shows that the zeros above weren't due to a
    // count that hears nothing.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(S_OK, KVynOleLinks(opened).Update(asker, KImgDownLoadMgr::hiddenPictures(opened)));
    EXPECT_TRUE(KImgDownLoadMgr::hiddenPictures(opened).empty());
    EXPECT_LT(0, s_touched);
    opened->Close(VARIANT_FALSE);
}
