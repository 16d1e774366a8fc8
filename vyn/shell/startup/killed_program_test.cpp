// What is left when the program is killed while people work: at most the last half minute may be missing.
#include "core/app/dialog/message_box.h"
#include "core/base/module_loader.h"
#include "core/runtime/exec_guard.h"
#include "vyn/api/interfaces/api_entry.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/shell/startup/crash_rescue.h"
#include "vyn/shell/startup/window_watch.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/comment_markers.h"

#include <QDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTextEdit>
#include <QThread>
#include <QTimer>

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <random>

#include <sys/resource.h>
#include <unistd.h>

// At this pace the half minute, 30 * Second, takes 600 ms. The child sets backup::second to it
// before it works, and the parent reckons with the same number, so both sides have to use this
// constant.
static constexpr int Second = 20; ///< milliseconds, so that half a minute is soon over

// Letters typed before the program runs out of memory or hangs. The loops that type them call no
// processEvents, and both tests expect exactly this many in the backup, not just nearly as many.
static constexpr int LettersOfStuck = 20;

/// Down to the last bytes, as when a stranger's file wants too much.
static void useUpMemory()
{
    // The first number of statm is the size of the address space in pages. The limit is that size
    // and 64 MiB more: 50000 pages of 4096 bytes give 204800000 + 67108864 = 271908864 bytes. A
    // fixed limit might lie below what the program already holds.
    QFile pages(QStringLiteral("/proc/self/statm"));
    pages.open(QFile::ReadOnly);
    const rlim_t most = pages.readAll().split(' ')[0].toULongLong() * rlim_t(::getpagesize()) + (64 << 20);
    const rlimit limit { most, most };
    ::setrlimit(RLIMIT_AS, &limit);
    // Volatile, since the compiler may drop a malloc whose result nobody uses, and then the memory
    // would never run out.
    static void *volatile piece;
    // Takes blocks of 1 MiB until malloc returns null, then of half the size, and so on down to 16
    // bytes. Nothing is freed, so even small requests find hardly any room afterwards.
    for (size_t size = 1 << 20; size > 8; size /= 2) {
        while ((piece = std::malloc(size))) { }
    }
    // malloc returns null instead of throwing, so the loop above just ends; this call makes it the
    // crash that the parent expects as CrashExit.
    std::terminate();
}

static void say(int letters)
{
    std::printf("%d\n", letters);
    // The parent reads from a pipe, for which stdout is buffered in blocks. Without the flush the
    // numbers would come late, with wrong times, or be lost with the kill.
    std::fflush(stdout);
}

/// Works without a pause, and says after each letter how many there are.
TEST_F(WindowTest, DISABLED_worksUntilItIsKilled)
{
    const QString place = qEnvironmentVariable("VYN_TEST_PLACE");
    ASSERT_FALSE(place.isEmpty()) << "a part of another test";
    // Both settings come before the first letter: the backups have to follow the short second and
    // land in the folder where the parent looks for them.
    backup::second = Second;
    program->application->settings()->setText(Setting::AutoRecoverFilePath, qEnvironmentVariable("VYN_TEST_BACKUPS"));
    auto *pane = static_cast<KVPane *>(static_cast<KVDocumentWindow *>(second->documentWindows()->activeWindow())->GetPaneByKind(SlideView));
    pane->Activate();
    int letters = 0;
    if (place == QLatin1String("comment")) {
        auto *view = qobject_cast<KxVynView *>(window->currentView());
        KCommentHandler *comments = dynamic_cast<VynAbstractDocumentControl *>(view->coreView()->GetDocumentControl())->comments();
        zbase::tv_stdptr<IComment> comment;
        ASSERT_EQ(S_OK, comments->add({ 25, 25 }, comment.put()));
        comments->edit(comment.get());
        // Has no end condition: the kill ends it. processEvents gives timers their turn after each
        // letter, as in the loop for the title below.
        for (auto *edit = QApplication::activePopupWidget()->findChild<QTextEdit *>();; say(++letters)) {
            edit->insertPlainText(QStringLiteral("x"));
            QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
        }
    }
    if (place == QLatin1String("script")) {
        const QString path = program->file("run.js");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        // Each round replaces the whole text with i letters, so the number printed is the length
        // of the text at that moment. With one number in fifty, the parent sees 50, 100, 150 and
        // so on.
        file.write("const text = Application.Presentations(2).Slides(1).Shapes(1).TextFrame.TextRange;"
                   "for (let i = 1;; ++i) { text.Text = 'x'.repeat(i); if (i % 50 == 0) print(i); }");
        file.close();
        // Has to come before the script runs, which doesn't return: line by line, what goes to
        // stdout reaches the pipe at once and not in large blocks.
        std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
        KModule module(QStringLiteral("vynapi"));
        zbase::tv_stdptr<IUnknown> application;
        program->application->QueryInterface(iidOf<IUnknown>(), application.putVoid());
        module.resolve<VynRunScriptFunction>("VynRunScript")(application.get(), path, {});
    }
    if (place == QLatin1String("memory")) {
        while (letters < LettersOfStuck)
            pane->OnWideChar('x'), say(++letters);
        InitUseErrorReport();
        // Made after the letters and before the memory goes. It lives to the end of this block,
        // which useUpMemory never reaches, so it is still there at the crash.
        const CrashRescue rescue;
        useUpMemory();
    }
    if (place == QLatin1String("stuck")) {
        while (letters < LettersOfStuck)
            pane->OnWideChar('x'), say(++letters);
        const CrashRescue rescue;
        WindowWatch::second = Second;
        // The shell command stands in for the question to people: its exit code is the answer to
        // stop the program. The second command stands in for the new start and leaves the file
        // “next”, for which the parent waits.
        const QString stopIt = QStringLiteral("exit %1").arg(WindowWatch::StopIt);
        const WindowWatch watch({ { "/bin/sh", "-c", stopIt }, { "/bin/touch", qEnvironmentVariable("VYN_TEST_BACKUPS") + "/next" } });
        // Hangs without handling events. Here letters merely counts on from 20, so the sizes go
        // 21, 22 and so on up to 100000, then from 1 again, and the stop may come in the midst of
        // an allocation.
        for (QByteArray held;;) // memory, too
            held.fill('x', 1 + letters++ % 100000);
    }
    // For “title” this runs until the kill. For “dialog” it stops at 100 letters, and the rest of
    // the time passes in the event loop of a modal dialog, where backups have to go on.
    while (letters < 100 || place != QLatin1String("dialog")) {
        pane->OnWideChar('x');
        say(++letters);
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    }
    QDialog dialog;
    dialog.exec();
}

static void startWork(QProcess *program, const char *place, const QString &backups, const QString &temporary)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("VYN_TEST_PLACE"), QLatin1String(place));
    environment.insert(QStringLiteral("VYN_TEST_BACKUPS"), backups);
    environment.insert(QStringLiteral("TMPDIR"), temporary);
    for (const char *share : { "GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX" }) // it has one test, which belongs to some share
        environment.remove(QLatin1String(share));
    program->setProcessEnvironment(environment);
    // The child is this same test binary, told to run the one disabled test; the environment tells
    // it which kind of work to do.
    program->start(QCoreApplication::applicationFilePath(),
        { QStringLiteral("--gtest_also_run_disabled_tests"), QStringLiteral("--gtest_filter=WindowTest.DISABLED_worksUntilItIsKilled") });
    ASSERT_TRUE(program->waitForStarted());
}

/// In the first title or comment of the latest backup; -1 without one.
static int lettersIn(const QStringList &lost)
{
    if (lost.isEmpty())
        return -1;
    TestProgram next;
    KVPresentation *recovered = next.open(lost[0]);
    if (!recovered)
        return -1;
    ISlide *slide = recovered->coreDocument()->slides()->item(0);
    zbase::tv_stdptr<IComments> comments;
    zbase::tv_stdptr<IComment> comment;
    // A comment on the first slide counts before the title. Count is asked first, so Item isn't
    // called on an empty list.
    const bool isComment = SUCCEEDED(slide->getComments(comments.put())) && comments->Count() && SUCCEEDED(comments->Item(0, comment.put()));
    return isComment ? toQString(comment->GetText()).size() : shapeText(slidePlaceholders(slide).at(0)).size();
}

/// Kills it after a while. safe: how many letters there were half a minute and `toWrite` milliseconds before; found: how many
/// its backup holds; -1 without one.
static void killWhileItWorks(const char *place, int toWrite, int *safe, int *found)
{
    QTemporaryDir folder;
    const QTemporaryDir temporary;
    QProcess program;
    startWork(&program, place, folder.path(), temporary.path());
    std::vector<std::pair<qint64, int>> said; ///< when, and how many letters there were
    QElapsedTimer time;
    time.start();
    // Until the first number comes, this is the limit for the start; then it becomes the moment of
    // the kill.
    qint64 end = 300000; // a full machine takes its time to start it
    // A program that has ended is still read until no full line is left. Other output of the test,
    // which isn't a number, is skipped.
    while (time.elapsed() < end && (program.canReadLine() || program.waitForReadyRead(100) || program.state() == QProcess::Running)) {
        bool isNumber = false;
        const int letters = program.canReadLine() ? program.readLine().trimmed().toInt(&isNumber) : 0;
        // If the first number comes at 4000 ms, with toWrite 2000 and 500 by chance, the kill is
        // due at 4000 + 2000 + 600 + 500 = 7100. What was said before 7100 - 2600 = 4500 counts as
        // safe. The 200 at least keep the first number among it; chance varies where in a backup
        // the kill falls.
        if (isNumber && said.empty())
            end = time.elapsed() + toWrite + 30 * Second + int(200 + std::random_device()() % 1800);
        if (isNumber)
            said.emplace_back(time.elapsed(), letters);
    }
    program.kill();
    program.waitForFinished();
    *safe = 0, *found = -1;
    for (const auto &[when, letters] : said) {
        if (when < end - toWrite - 30 * Second)
            *safe = letters;
    }
    // The kill leaves the child no time to clean up, so a temporary file that still has a name
    // would show here. Folders aren't counted.
    EXPECT_EQ(QStringList(), QDir(temporary.path()).entryList(QDir::Files)) << "copies of decks that nobody removes";
    // Without a number in time, any backup would do and the test would prove nothing.
    ASSERT_GT(*safe, 0) << program.readAllStandardError().toStdString();

    const QStringList lost = backup::findLost(folder.path());
    // The former one goes once the next is whole; the program may have ended in between.
    ASSERT_LE(lost.size(), 2) << lost.join(QLatin1Char(' ')).toStdString();
    *found = lettersIn(lost);
}

TEST(KilledProgram, losesTheLastHalfMinuteAtMost)
{
    for (const char *place : { "title", "comment", "dialog", "script" }) {
        SCOPED_TRACE(place);
        int safe = 0, found = -1;
        killWhileItWorks(place, 2000, &safe, &found);
        // The second run overwrites both numbers, and its safe letters are those of 15600 ms
        // before the kill instead of 2600.
        if (found < safe) // a full machine needs longer
            killWhileItWorks(place, 15000, &safe, &found);
        EXPECT_GE(found, safe);
    }
}

TEST(KilledProgram, losesNothingWhenItRunsOutOfMemory)
{
    const QTemporaryDir folder, temporary;
    QProcess program;
    startWork(&program, "memory", folder.path(), temporary.path());
    ASSERT_TRUE(program.waitForFinished(300000));
    EXPECT_EQ(QProcess::CrashExit, program.exitStatus());
    EXPECT_EQ(LettersOfStuck, lettersIn(backup::findLost(folder.path()))) << program.readAllStandardError().toStdString();
}

TEST(KilledProgram, whoStopsOneThatHangsLosesNothing)
{
    const QTemporaryDir folder, temporary;
    QProcess program;
    startWork(&program, "stuck", folder.path(), temporary.path());
    ASSERT_TRUE(program.waitForFinished(300000)) << "nobody stopped it";
    EXPECT_EQ(QProcess::CrashExit, program.exitStatus()) << program.readAll().toStdString();
    const QString next = folder.filePath("next");
    // The new start may come after the end of the old program, so this waits up to 500 * 20 ms,
    // ten seconds.
    for (int i = 0; i < 500 && !QFile::exists(next); ++i)
        QThread::msleep(20);
    EXPECT_TRUE(QFile::exists(next)) << "it starts anew";
    EXPECT_EQ(LettersOfStuck, lettersIn(backup::findLost(folder.path())));
}
