// When the program may end.
#include "core/app/application/startup.h"
#include "core/runtime/dirs.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "core/runtime/telling.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"

#include <QDateTime>
#include <QFile>
#include <QScopedValueRollback>

/// Answers S_FALSE, as a program that is held does.
static HRESULT hold(const char *reason)
{
    KxLogger::writeInfo(QStringLiteral("KVApplicationClose"), QLatin1String(reason));
    // S_FALSE is a success code, so FAILED() does not notice it; callers compare with S_OK.
    return S_FALSE;
}

/// Who looks for what keeps a program alive switches these on in its settings, before the start.
static bool isSwitchedOn(const WCHAR *name)
{
    // The last argument is the default, so a missing value counts as off.
    return _zav_RegQueryValueI(RootVyn, u"Application Settings", name, 0) == 1;
}

static void appendLockAppLog(const QString &text)
{
    // Read once, at the first call; a change in the settings counts from the next start.
    static const bool isWanted = isSwitchedOn(u"enablelockapplog");
    QFile file(zrt::dirs::userData() + QLatin1String("/lockapp.log"));
    if (isWanted && file.open(QFile::Append))
        file.write((QDateTime::currentDateTime().toString() + QLatin1String(": \t") + text + QLatin1Char('\n')).toUtf8());
}

// Asked whenever something ends that kept the program alive.
HRESULT KVApplication::TryToQuit()
{
    appendLockAppLog(QStringLiteral("try to quit"));
    // The first hold that is found ends the search, so the log names one reason at a time.
    if (hasPresentations())
        return hold("KVApplication::TryToQuit::HasDocument");
    if (m_previewServers)
        return hold("KVApplication::TryToQuit::m_dwPreviewServerRef!=0");
    if (m_locks)
        return hold("KVApplication::TryToQuit::LockApp");
    // Frame windows do not count, nor does any window once m_checksMainWindows is off.
    for (uint32_t i = 0; m_checksMainWindows && m_mainWindows && i < m_mainWindows->GetCount(); ++i) {
        IKVynMainWindow *window = m_mainWindows->itemAt(i);
        if (window->GetKind() != IKVynMainWindow::FrameWindow && window->GetUse() == IKVynMainWindow::InUse)
            return S_FALSE;
    }
    // Dialogs that a macro still shows would close unanswered.
    m_quitsAfterMacro = m_macroStep.number != 0;
    // The flag makes the outermost MacroStep try again when it ends.
    if (m_quitsAfterMacro)
        return hold("KVApplication::TryToQuit::IKJSApiService::InExecute");
    // Nothing is closed here: S_OK means that no hold was found and that listeners were told.
    zavNotify notify(NotifyQuit, this);
    FireCoreNotify(&notify);
    return S_OK;
}

void KVApplication::setAppModeBits(uint32_t bits)
{
    // Unchanged bits leave the flag as put_MainWindowCheck set it.
    if (std::exchange(m_modeBits, bits) == bits)
        return; // scripts may have decided about the windows themselves
    m_checksMainWindows = !(bits & KxStartup::NoWindowMode);
    m_exitMonitor.setMode(bits);
}

// Steps nest, and each puts back the one around it. That has to come before TryToQuit, which would
// otherwise still see a running macro and hold again.
KVApplication::MacroStep::~MacroStep()
{
    m_application->m_macroStep = m_outer;
    if (!m_outer.number && std::exchange(m_application->m_quitsAfterMacro, false))
        m_application->TryToQuit();
}

// Answers 1 if a listener to EventBeforeQuit stopped it or the question is already being asked,
// else 0, even if a lock then keeps the program alive.
int KVApplication::QueryQuit()
{
    static bool isAsking = false; // listeners may want to quit, too
    if (isAsking)
        return 1;
    if (waitsForTelling([this] { QueryQuit(); }))
        return 0;
    {
        // Set back on both ways out of this block, so the guard covers the event but not the
        // notice below.
        const QScopedValueRollback<bool> asking(isAsking, true);
        if (!fireEvent(static_cast<IKCoreObject *>(this), EventBeforeQuit, 0, {}))
            return 1;
    }
    zavQueryQuitNotify notify(this);
    if (FireCoreNotify(&notify))
        TryToQuit();
    return 0;
}

HRESULT KVApplication::Quit()
{
    return QueryQuit() ? S_FALSE : S_OK;
}

HRESULT KVApplication::LockApp(BOOL lock)
{
    lockApplication(lock, true);
    return S_OK;
}

int KVApplication::lockApplication(bool lock, bool quitWhenFree)
{
    static const bool isOff = isSwitchedOn(u"disablelockapp");
    if (!isOff) {
        // A surplus release stays at 0 instead of going to -1, yet still leads to TryToQuit below.
        m_locks = qMax(0, m_locks + (lock ? 1 : -1));
        appendLockAppLog(QLatin1String(lock ? "lock cnt after add: " : "lock cnt after release: ") + QString::number(m_locks));
    }
    if (!lock && !m_locks && quitWhenFree)
        TryToQuit();
    return m_locks;
}

int KVApplication::releasePreviewServerRef()
{
    // Unlike the locks, this count has no floor, so each release needs its own
    // addPreviewServerRef.
    if (!--m_previewServers)
        TryToQuit();
    return m_previewServers;
}
