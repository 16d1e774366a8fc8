// A folder of somebody's may lie on a server that doesn't answer any more. Whoever asks the disk about it then waits for as
// long, so the window's thread asks nothing that nobody wanted to know.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/recent_files_pane.h"
#include "core/runtime/file_dialog_parameters.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDateTime>
#include <QDialog>
#include <QElapsedTimer>
#include <QFile>
#include <QLineEdit>
#include <QListWidget>
#include <QSettings>
#include <QUrl>

#include <atomic>
#include <climits>
#include <cstdarg>
#include <cstring>
#include <string>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

static QByteArray s_silent; ///< the folder; empty: none is watched
static QByteArrayList s_asked; ///< of it, by the window's thread
static std::atomic<bool> s_isDead { false }; ///< whoever else asks waits

static void note(const char *path)
{
    const bool isWindow = syscall(SYS_gettid) == getpid();
    if (isWindow && path && !s_silent.isEmpty() && !std::strncmp(path, s_silent.constData(), size_t(s_silent.size())))
        s_asked.append(path);
    while (!isWindow && s_isDead && path && !std::strncmp(path, s_silent.constData(), size_t(s_silent.size())))
        usleep(10000);
}

// In the place of the system's functions, for all libraries of this program.
extern "C" int statx(int folder, const char *path, int flags, unsigned wanted, struct statx *out) noexcept
{
    note(path);
    return int(syscall(SYS_statx, folder, path, flags, wanted, out));
}

extern "C" int open64(const char *path, int flags, ...)
{
    note(path);
    va_list more;
    va_start(more, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
    va_end(more);
    return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

extern "C" int access(const char *path, int mode) noexcept
{
    note(path);
    return int(syscall(SYS_access, path, mode));
}

extern "C" int close(int file)
{
    char path[PATH_MAX] = {};
    if (!s_silent.isEmpty() && readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), path, sizeof path - 1) > 0)
        note(path);
    return int(syscall(SYS_close, file));
}

namespace {

struct SilentFolder : WindowTest {
    SilentFolder()
    {
        const QString folder = program->file("server");
        QDir().mkpath(folder);
        QFile file(path);
        file.open(QIODevice::WriteOnly);
        file.write("a deck");
        file.close();
        QSettings dialogs(QSettings::UserScope, QStringLiteral("QtProject"));
        dialogs.setValue(QStringLiteral("FileDialog/history"), QStringList { QUrl::fromLocalFile(folder).toString() });
        dialogs.setValue(QStringLiteral("FileDialog/lastVisited"), QUrl::fromLocalFile(folder).toString());
        s_silent = QFile::encodeName(folder);
        s_asked.clear();
    }
    ~SilentFolder() { s_silent.clear(); }

    const QString path = program->file("server/deck.pptx");
};

}

TEST_F(SilentFolder, isNotAskedByTheRecentFiles)
{
    const auto recent = std::unique_ptr<QWidget>(recentFilesPane({ path }, nullptr));
    recent->resize(800, 600);
    recent->grab();
    EXPECT_EQ("", s_asked.join('\n').toStdString());
    // What it shows of the file comes when the folder answers.
    const auto *list = recent->findChild<QListWidget *>();
    ASSERT_TRUE(list && list->count() == 1);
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

TEST_F(SilentFolder, holdsUpNobodyWhoHasADeckFromThere)
{
    KSaveRequest save;
    save.path = program->file("server/open.pptx");
    save.saveAs = save.quiet = true;
    ASSERT_EQ(S_OK, first->save(save));
    program->application->settings()->setText(Setting::LastOpenFilePath, program->file("server"));
    s_asked.clear();
    s_isDead = true;
    EXPECT_EQ(S_FALSE, runOpenDialog(program->application));
    saveAsByUser(first);
    KOpenSaveDlgParams::Wishes wishes;
    wishes.folder = program->file("server");
    KOpenSaveDlgParams parameters;
    parameters.initSaveParams(wishes);
    const KDialogScript look = [](QDialog *dialog) {
        auto *name = dialog->findChild<QLineEdit *>();
        name->clear();
        name->insert(QString::fromLocal8Bit(s_silent)); // as people type
        dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(look) });
    runFileDialog(SaveFileBox, &parameters, nullptr, nullptr);
    prepareTestAnswers({});
    first->setSaved(true);
    first->Close(VARIANT_FALSE);
    EXPECT_EQ("", s_asked.join('\n').toStdString());
    s_isDead = false;
}
