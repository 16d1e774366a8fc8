// When the program may end.
#include "core/runtime/log.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"

static void logHold(const char *reason)
{
    KxLogger::writeInfo(QStringLiteral("KVApplicationClose"), QLatin1String(reason));
}

// Asked whenever something ends that kept the program alive.
HRESULT KVApplication::TryToQuit()
{
    if (hasPresentations()) {
        logHold("a document is open");
        return S_FALSE;
    }
    if (m_locks) {
        logHold("the application is locked");
        return S_FALSE;
    }
    for (uint32_t i = 0; m_checksMainWindows && m_mainWindows && i < m_mainWindows->GetCount(); ++i) {
        IKVynMainWindow *window = m_mainWindows->itemAt(i);
        if (window->GetKind() != IKVynMainWindow::FrameWindow && window->GetUse() == IKVynMainWindow::InUse)
            return S_FALSE;
    }
    zavNotify notify(NotifyQuit, this);
    FireCoreNotify(&notify);
    return S_OK;
}

int KVApplication::QueryQuit()
{
    if (!fireEvent(static_cast<vynoldapi::_Application *>(this), EventBeforeQuit, 0, {}))
        return 1;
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
    if (lock)
        return ++m_locks;
    m_locks = qMax(0, m_locks - 1);
    if (!m_locks && quitWhenFree)
        TryToQuit();
    return m_locks;
}
