// The whole life of the program as a process.
#include "core/app/application/application.h"
#include "core/app/application/startup.h"
#include "core/app/application/turn_watch.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/base/module_loader.h"
#include "core/base/server_files.h"
#include "core/base/temporary_files.h"
#include "core/runtime/at_exit.h"
#include "core/runtime/dirs.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/runtime/terminal.h"
#include "core/runtime/thread_pool.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/core_entry.h"
#include "vyn/application/presentation/opening/web_dav.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/windows/file_requests.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/media/playback.h"
#include "vyn/commands/insert/ink_drawing.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/interaction/units/diagram_filter.h"
#include "vyn/interaction/painter/shape_picker.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/shell/application/qt_application.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/startup/api_access.h"
#include "vyn/shell/startup/command_line.h"
#include "vyn/shell/startup/crash_rescue.h"
#include "vyn/shell/startup/end_signals.h"
#include "vyn/shell/startup/exit_watcher.h"
#include "vyn/shell/startup/first_document.h"
#include "vyn/shell/startup/ofd_agent.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/shell/startup/second_starts.h"
#include "vyn/shell/startup/startup_checks.h"
#include "vyn/shell/startup/window_watch.h"
#include "vyn/testsupport/recorder/view_recorder.h"
#include "vyn/show/monitor/player_mon.h"
#include "vyn/show/video/show_capture.h"
#include "vyn/ui/online/beautify/beautify_tool.h"
#include "vyn/ui/show/show_add_ons.h"
#include "vyn/view/controls/core_view_services.h"

#include <QDir>
#include <QFileInfo>
#include <QTimer>

#include <condition_variable>
#include <cstdio>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include <unistd.h>

namespace {

/// Ends the process when shutting down hangs: nobody should need a task manager to get rid of a closed program.
class ShutdownLimit {
public:
    explicit ShutdownLimit(int exitCode)
        : m_thread([this, exitCode] {
            std::unique_lock<std::mutex> lock(m_mutex);
            if (!m_ended.wait_for(lock, std::chrono::seconds(3), [this] { return m_done; }))
                _exit(exitCode);
        })
    {
    }
    ~ShutdownLimit()
    {
        {
            const std::lock_guard<std::mutex> lock(m_mutex);
            m_done = true;
        }
        m_ended.notify_all();
        m_thread.join();
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_ended;
    bool m_done = false;
    std::thread m_thread;
};

std::future<void> s_lookAtFormerRuns;

/// Whoever sees a show sees nothing else.
bool isShowing()
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    return !window || !window->isVisible() || KVApplication::getInstance()->slideShowWindows()->GetCount();
}

/// On any thread, and under any lock: people read it once they aren't in the middle of something.
void tellProblem(const QString &message)
{
    const auto tell = [message] { KIOScheduler::whenCalm(qApp, isShowing, [message] { KxApplication::messageBox(message, BoxWarning); }); };
    QMetaObject::invokeMethod(qApp, tell, Qt::QueuedConnection);
}

/// Opens the first window with the first documents.
void start(KxVynApplication &application)
{
    zbase::tv_stdptr<IKVynMainWindow> core;
    KVApplication::getInstance()->mainWindowCollection()->RequireMainWindow(
        IKVynMainWindow::DocumentMainWindow, core.put());
    KxMainWindow *window = KxApplication::currentMainWindow();
    const KxStartup *startup = application.startupInfo();
    if (!startup->hasSurFace() || startup->runState() & KxStartup::NoWindow) {
        window->ensureWinId();
        application.closeSplashScreen();
        return;
    }
    window->restoreWindowRect();
    openFirstDocuments(*startup);
}

/// Those that people want at each start. They find the first window and its presentation.
void loadAddIns()
{
    zbase::tv_stdptr<vynoldapi::AddIns> addIns;
    if (SUCCEEDED(forScripts(KVApplication::getInstance())->get_AddIns(addIns.put())))
        addIns->LoadRegistered();
}

/// Why it couldn't be printed or saved, as far as the names tell. target: empty where it was to be printed.
QString faultOfNames(const QString &path, const QString &target)
{
    const QFileInfo file(path), copy(target);
    if (!file.isReadable())
        return file.exists() ? QStringLiteral("you may not read it") : QStringLiteral("there is no such file");
    if (formatOfPath(path) == FormatUnknown)
        return QStringLiteral("it is no presentation");
    if (target.isEmpty())
        return {};
    if (!copy.dir().exists())
        return QStringLiteral("there is no folder %1").arg(copy.path());
    return formatOfPath(target) == FormatUnknown ? QStringLiteral("nothing is saved as .%1").arg(copy.suffix()) : QString();
}

/// Prints or converts the files of the command line; answers the exit code.
int workOnFiles(const KxStartup &startup)
{
    const bool prints = startup.fileWork() == KxStartup::PrintsFiles;
    QStringList paths;
    for (const QString &path : startup.getFileList())
        paths.append(QFileInfo(path).absoluteFilePath());
    if (paths.isEmpty() || (!prints && paths.size() % 2)) {
        std::fputs(prints ? "Which files? vyn --print FILE...\n" : "Each file needs another one behind it: vyn --convert FROM TO\n", stderr);
        return 2;
    }
    QDir::setCurrent(QDir::rootPath()); // else helpers would load libraries from a stranger's folder
    int exitCode = 0;
    for (int i = 0; i < paths.size(); i += prints ? 1 : 2) {
        if ((prints ? printFileList({ paths[i] }) : convertFileList(paths.mid(i, 2))) == S_OK)
            continue;
        const QString target = prints ? QString() : paths[i + 1], reason = faultOfNames(paths[i], target);
        const QString problem = paths[i] + (prints ? QStringLiteral(" can't be printed") : QStringLiteral(" can't be saved as ") + target);
        std::fprintf(stderr, "%s\n", qUtf8Printable(zrt::forTerminal(reason.isEmpty() ? problem : problem + QStringLiteral(": ") + reason)));
        exitCode = 1;
    }
    return exitCode;
}

/// Lets a script or another program drive this one; answers the exit code.
int runForOthers(const KxStartup &startup)
{
    KModule module(QStringLiteral("libvynrpcapi"));
    const auto drive = module.resolve<int(IUnknown *, int)>("VynRPCApiRun");
    if (!drive) {
        std::fprintf(stderr, "Scripts can't run: %s\n", qUtf8Printable(module.errorString()));
        return 1;
    }
    zbase::tv_stdptr<IUnknown> application;
    KVApplication::getInstance()->QueryInterface(iidOf<IUnknown>(), application.putVoid());
    const int exitCode = drive(application.get(), startup.GetBrowerWinID());
    // A script that came to its end has saved what it wanted to keep.
    if (!exitCode && !startup.getScript().isEmpty())
        KVApplication::getInstance()->DropEmergencyBackupRecords();
    return exitCode;
}

int run(KxVynApplication &application)
{
    // Scripts of the night wait for ever where a window comes instead of their work.
    if (const QString unknown = application.startupInfo()->unknownOption(); !unknown.isEmpty()) {
        std::fprintf(stderr, "There is no option %s: see vyn --help\n", qUtf8Printable(zrt::forTerminal(unknown)));
        return 2;
    }
    KExceptExecScope guard("0", "start");
    if (!runStartupChecks())
        return 0;
    const SecondStarts secondStarts(*application.startupInfo());
    if (secondStarts.areTaken())
        return 0;
    registerParts();
    application.setupXmlFromSettings(QStringLiteral("res/vynostrel.zui"), false);
    QApplication::setWindowIcon(KApplication::loadIcon(QStringLiteral("vynmain")));
    registerWindows();
    ViewTools::get().shapeFilters = { createObjectOpener, createChartOpener, createTableDrawing, createVirtualDiagramFilter, createShapePicker,
        createMediaCovers, createInkDrawing };
    KVApplication::setFrameworkHosted(QCoreApplication::arguments().contains(QStringLiteral("--hosted")));
    if (FAILED(TVGetCoreGlobalEntry()->Initialize())) {
        application.messageBox(
            KApplication::tr("The program can't start: parts of it are missing. Install it again."), BoxError);
        return 1;
    }
    application.setCoreApplication(KVApplication::getInstance());
    // It lets events run, and whoever they reach needs the application.
    startSplashScreen();
    KxVynPlayerCaptureCtrl::instance().init();
    if (!startPlayerMonByCommandLine(QCoreApplication::arguments()))
        startPlayerMonBySettings();
    const KxVynShowAddOnCtrl showAddOns(static_cast<IKApplication *>(KVApplication::getInstance()));
    const beautify::BeautifyToolImpl designs(KVApplication::getInstance());
    const KxSlideShowWindowsCoreNotify shows(KVApplication::getInstance()->slideShowWindows());
    // Also while a question about lost work waits for its answer.
    std::optional<KxVynApiEntry> others;
    std::optional<WindowWatch> watch;
    if (application.startupInfo()->getAppMode() != KxStartup::RpcMode && application.startupInfo()->fileWork() == KxStartup::OpensFiles) {
        others.emplace();
        if (!isUnattended() && !KVApplication::isFrameworkHosted())
            watch.emplace();
    }
    start(application);
    application.startupInfo()->notifyCoreInitCompleted();
    application.coreInitComplete();
    KVApplication::getInstance()->setAppModeBits(application.startupInfo()->getAppMode());
    KVApplication::getInstance()->getExitMonitor().startupFinished();
    // What went wrong before there was a window is told now.
    QTimer::singleShot(0, &application, [] { zrt::setProblemObserver(tellProblem); });
    if (application.Get_Terminated())
        return 0;
    application.startupInfo()->setProcessInitComplete();
    _zav_SetProcessStage(StageRunning);
    s_lookAtFormerRuns = exceptExitWatch(VynProduct);
    const EndSignals endSignals;
    const CrashRescue rescue;
    if (const QString folder = application.startupInfo()->jobFolder(); !folder.isEmpty())
        return runCopyJob(folder);
    if (application.startupInfo()->fileWork() != KxStartup::OpensFiles)
        return workOnFiles(*application.startupInfo());
    if (application.startupInfo()->getAppMode() == KxStartup::RpcMode)
        return runForOthers(*application.startupInfo());
    if (const QString pipeline = application.startupInfo()->getCvtOfdPipelineName(); !pipeline.isEmpty())
        return KPipCvtOFDAgent(pipeline).run();
    if (!isUnattended())
        neverWaitForServers();
    KxVynDgRecordOp &recorder = KxVynDgRecordOp::instance();
    QString problem;
    if (const QString record = application.startupInfo()->recordingFile(); !record.isEmpty() && !recorder.start(record, &problem))
        KxApplication::messageBox(problem, BoxWarning);
    QTimer::singleShot(0, &application, loadAddIns);
    watchTurns();
    const int exitCode = KApplication::exec();
    if (recorder.isRecording() && !recorder.stop(&problem))
        std::fprintf(stderr, "The recording is lost: %s\n", qUtf8Printable(problem));
    return exitCode;
}

}

/// Called by the launcher. Returns when the user has quit.
extern "C" int runVyn(int argc, char **argv)
{
    const PerfProxy::KEnvState whole("VynMain");
    int exitCode = 0;
    std::vector<char *> words = commandLine(argc, argv);
    int count = int(words.size()) - 1; // the toolkit takes its own words out
    chooseTemporaryFolder(zrt::dirs::userData() + QStringLiteral("/runs"));
    if (answerCommandLine(count, words.data(), &exitCode))
        return exitCode;
    {
        KAtExit atExit;
        auto application = std::make_unique<KxVynApplication>(count, words.data());
        // Not before: without a display the toolkit says so and aborts, which is no crash.
        InitUseErrorReport();
        exitCode = run(*application);
        KWebDAVService::finishAll(); // whoever starts it again meanwhile gets another one
        stopPlayerMon();

        const ShutdownLimit limit(exitCode);
        vynMimeData::VynMimeData::isProgramEnding = true;
        _zav_SetProcessStage(StageShuttingDown);
        zrt::setProblemObserver(nullptr);
        application->setDispatch(nullptr);
        application->cleanUpMainWindow();
        application->setCoreApplication(nullptr);
        TVGetCoreGlobalEntry()->Terminate();
        if (s_lookAtFormerRuns.valid()) {
            s_lookAtFormerRuns.wait();
            forgetRun(VynProduct);
        }
        application->startupInfo()->term();
        zrt::settings::flush();
        // What still runs needs the toolkit.
        TermThreadPoolMgrs();
        // Pixmaps and fonts that were kept must go before the toolkit does.
        KAtExit::runAll();
        application.reset();
    }
    _zav_SetProcessStage(StageEnded);
    if (zrt::isVldTurnedOn())
        fprintf(stderr, "vyn: %d objects left\n", zbase::moduleLockCount());
    return exitCode;
}
