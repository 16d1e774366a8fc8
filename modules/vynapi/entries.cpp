/*
 * Lets the rest of the program into scripting through exported functions. One hands out the entry
 * object, which makes dispatch objects and runs the server for other programs; one gives the macro
 * engine; one runs a script file from start to end and turns the outcome into an exit code. During
 * such a run a thread waits on the pipe s_wakeUp, which the signal handler and the end of the run
 * write to. The pipe is shared by the whole process, so only one StopWatch may live at a time.
 */
#include "core/base/com_object.h"
#include "core/base/module_loader.h"
#include "core/runtime/terminal.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/api_server.h"
#include "modules/vynapi/macro_engine.h"
#include "modules/vynapi/script_session.h"
#include "modules/vynapi/script_engine.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/api/interfaces/api_entry.h"

#include <QFile>
#include <QRegularExpression>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <memory>
#include <thread>

#include <poll.h>
#include <unistd.h>

namespace {

class ApiEntry : public zbase::KNonAddRefReleaseUnknown<IKApiGlobalEntry> {
public:
    HRESULT QueryInterface(const GUID &, void **out) override
    {
        if (out)
            *out = nullptr;
        return E_NOINTERFACE;
    }
    HRESULT Connect(IUnknown *) override { return S_OK; }
    // Neither identifier is looked at: each call makes a new dispatch object, and out must not be
    // null.
    HRESULT GetApplicationDispatch(const GUID &, const GUID &, IDispatch **out) override
    {
        *out = zbase::KComObject<script::ApiDispatch>::create(application().get());
        return S_OK;
    }
    // The first call starts the server and gives S_OK; later ones give S_FALSE and the address of
    // the running server. When listening fails the server is dropped again, so the next call makes
    // a fresh attempt.
    HRESULT RegisterClassFactories(QString *address) override
    {
        const bool isNew = !m_server;
        if (isNew)
            m_server = std::make_unique<ApiServer>(application().get());
        if (isNew && !m_server->listen()) {
            m_server.reset();
            return E_FAIL;
        }
        if (address)
            *address = m_server->address();
        return isNew ? S_OK : S_FALSE;
    }
    HRESULT Terminate() override
    {
        m_server.reset();
        return S_OK;
    }

private:
    static zbase::tv_stdptr<IUnknown> application()
    {
        zbase::tv_stdptr<IUnknown> identity;
        // COM promises one and the same IUnknown pointer only to those who ask through
        // QueryInterface(), so this doesn't cast.
        KVApplication::getInstance()->QueryInterface(iidOf<IUnknown>(), identity.putVoid());
        return identity;
    }
    std::unique_ptr<ApiServer> m_server;
};

int s_wakeUp[2] = { -1, -1 };
constexpr int LongestStep = 5000; // milliseconds

// In a signal handler only a few calls are allowed. Writing a letter to a pipe is one of them;
// stopping the engine is left to the thread that reads it.
void onStopSignal(int number)
{
    // The second one ends the program, whatever it is doing.
    std::signal(number, SIG_DFL);
    const char stop = 's';
    (void)!write(s_wakeUp[1], &stop, 1);
}

/// Stops the script on Ctrl+C or a polite request to end. The script keeps the main thread busy, so another one waits.
class StopWatch {
public:
    explicit StopWatch(script::ScriptEngine *engine)
    {
        // Without a pipe no thread starts, the signals keep their handlers, and the destructor
        // finds nothing to undo.
        if (pipe(s_wakeUp) != 0)
            return;
        m_oldInterrupt = std::signal(SIGINT, onStopSignal);
        m_oldTerminate = std::signal(SIGTERM, onStopSignal);
        m_thread = std::thread([engine] {
            char what = 0;
            if (read(s_wakeUp[0], &what, 1) != 1 || what != 's')
                return;
            engine->interrupt();
            // The script ends at its next step. When there is none, the program does.
            pollfd end { s_wakeUp[0], POLLIN, 0 };
            if (poll(&end, 1, LongestStep) == 0)
                _exit(1);
        });
    }
    ~StopWatch()
    {
        if (!m_thread.joinable())
            return;
        // The handlers go first, so that none writes to a closed pipe. The letter then frees the
        // thread from read() or poll(), and only after join() may the ends be closed.
        std::signal(SIGINT, m_oldInterrupt);
        std::signal(SIGTERM, m_oldTerminate);
        const char done = 'd';
        (void)!write(s_wakeUp[1], &done, 1);
        m_thread.join();
        close(s_wakeUp[0]);
        close(s_wakeUp[1]);
    }

private:
    std::thread m_thread;
    void (*m_oldInterrupt)(int) = SIG_DFL;
    void (*m_oldTerminate)(int) = SIG_DFL;
};

}

MODULE_ENTRY IKApiGlobalEntry *TVGetApiGlobalEntry()
{
    static ApiEntry entry;
    return &entry;
}

MODULE_ENTRY int VynRunScript(IUnknown *application, const QString &path, const QStringList &arguments)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) {
        std::fprintf(stderr, "“%s” can't be read: %s\n", qUtf8Printable(zrt::forTerminal(path)), qUtf8Printable(file.errorString()));
        return 1;
    }
    script::ScriptEngine engine(application, arguments, [](const QString &text) {
        // Some terminals take these signs of presentations for commands. Escape is in none: with that, scripts colour their own words.
        static const QRegularExpression commands(QStringLiteral("[\\x{80}-\\x{9F}]"));
        const QString shown = ::isatty(STDOUT_FILENO) ? QString(text).replace(commands, QChar(QChar::ReplacementCharacter)) : text;
        std::fprintf(stdout, "%s\n", qUtf8Printable(shown));
        // Ending by _exit() writes out no buffers, so each line has to be out already.
        std::fflush(stdout);
    });
    engine.allowFiles();
    engine.standAlone();
    // Declared after the engine, so it is destroyed first: the thread is joined while the engine
    // it may interrupt still exists.
    const StopWatch watch(&engine);
    const script::QuietProgram quiet;
    const QString error = engine.run(QString::fromUtf8(file.readAll()), path);
    script::commitOpenSteps();
    // What it had made by then may be the work of hours.
    if (!error.isEmpty())
        KVApplication::getInstance()->SaveEmergencyBackups();
    // It is found among the backups. The next start offers what a crash took away.
    KVPresentations *open = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; i < open->GetCount(); ++i)
        open->presentationAt(i)->autoSave().putBackupAside();
    if (error.isEmpty())
        return 0;
    std::fprintf(stderr, "%s\n", qUtf8Printable(zrt::forTerminal(error)));
    return 1;
}

MODULE_ENTRY IKMacroEngine *VynMacroEngine()
{
    return &script::MacroEngine::instance();
}
