#include "vyn/shell/startup/crash_rescue.h"

#include "core/runtime/exec_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/auto_save.h"

#include <QCoreApplication>
#include <QLibrary>
#include <QRegularExpression>
#include <QThread>

#include <cerrno>

#include <sys/wait.h>
#include <unistd.h>

static void saveWork()
{
    KVApplication::getInstance()->SaveEmergencyBackups();
}

/// Each presentation by a copy of its own: what ended the program, or holds it up, may do so again where one is written.
static void saveEach()
{
    constexpr unsigned Patience = 15; ///< seconds
    KVPresentations *all = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; i < all->GetCount(); ++i) {
        KPresentationAutoSave &work = all->presentationAt(i)->autoSave();
        if (!work.hasMore())
            continue;
        ::alarm(2 * Patience);
        const pid_t copy = ::_Fork();
        if (copy == 0)
            ::alarm(Patience);
        if (copy <= 0)
            work.backUp();
        if (copy == 0)
            ::_exit(0);
        while (copy > 0 && ::waitpid(copy, nullptr, 0) < 0 && errno == EINTR) { }
    }
}

static QtMessageHandler s_tell = nullptr;

/// The toolkit says so, and ends the program at once.
static void saveWithoutDisplay(QtMsgType type, const QMessageLogContext &where, const QString &message)
{
    static const QRegularExpression end(QStringLiteral("^The (X11|Wayland) connection (broke|experienced a fatal error)")); // drawings have names of their makers' choice told
    const bool isGone = message.contains(end);
    if (isGone && QThread::currentThread() == qApp->thread())
        saveWork();
    s_tell(type, where, message);
}

/// Of the library that speaks with session managers. It ends the program without one.
using SessionFault = void (*)(void *connection);
static SessionFault s_endWithSession = nullptr;

static SessionFault setSessionFault(SessionFault fault)
{
    static const auto set = reinterpret_cast<SessionFault (*)(SessionFault)>(QLibrary::resolve(QStringLiteral("ICE"), 6, "IceSetIOErrorHandler"));
    return set ? set(fault) : nullptr;
}

static void saveWithoutSession(void *connection)
{
    saveWork();
    s_endWithSession(connection);
}

CrashRescue::CrashRescue()
{
    setCrashRescue(saveEach);
    s_tell = qInstallMessageHandler(nullptr); // before the new one: other threads may speak at any time
    qInstallMessageHandler(saveWithoutDisplay);
    s_endWithSession = setSessionFault(saveWithoutSession);
}

CrashRescue::~CrashRescue()
{
    setSessionFault(s_endWithSession);
    qInstallMessageHandler(s_tell);
    setCrashRescue(nullptr);
}
