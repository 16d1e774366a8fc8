#include "vyn/shell/startup/crash_rescue.h"

#include "core/runtime/exec_guard.h"
#include "vyn/application/application.h"

#include <QCoreApplication>
#include <QLibrary>
#include <QRegularExpression>
#include <QThread>

static void saveWork()
{
    KVApplication::getInstance()->SaveEmergencyBackups();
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
    setCrashRescue(saveWork);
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
