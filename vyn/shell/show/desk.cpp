#include "vyn/shell/show/desk.h"

#include "core/app/window/main_window.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/shell/window/screens.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>

/// Milliseconds until windows have found their displays.
constexpr int Settled = 400;

ShowDesk::ShowDesk(IKSlideShowWindow *show, KxMainWindow *window)
    : KxWindowCoreNotify(show, this)
    , m_show(show)
    , m_window(window)
{
    // The show moves first.
    const auto later = [this] { QTimer::singleShot(Settled, this, &ShowDesk::findDisplay); };
    connect(qGuiApp, &QGuiApplication::screenRemoved, this, later);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, later);
}

bool ShowDesk::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    // The speaker gets the keys, after the show has taken its display.
    if (notify->code == NotifyShowStarted)
        QTimer::singleShot(Settled, this, &ShowDesk::findDisplay);
    return true;
}

void ShowDesk::findDisplay()
{
    if (!m_show || !m_window)
        return;
    int x = 0, y = 0;
    m_show->GetPosition(&x, &y);
    const QScreen *ofShow = QGuiApplication::screenAt({ x, y });
    QScreen *now = m_window->screen(), *free = nullptr;
    for (QScreen *screen : QGuiApplication::screens()) {
        if (screen != ofShow)
            free = screen;
    }
    // The only display that is left may be that of the audience.
    if (!free && m_isApart) {
        static_cast<vynoldapi::SlideShowWindow *>(m_show)->Activate();
        return;
    }
    m_isApart = free;
    // On a single display the desk covers the show.
    if (now == ofShow)
        moveTo(free ? free : now, free ? m_window->windowState() : Qt::WindowMaximized);
    m_window->raise();
    m_window->activateWindow();
    if (QWidget *view = m_window->currentView())
        view->setFocus();
}

void ShowDesk::moveTo(QScreen *screen, Qt::WindowStates states)
{
    if (m_place.isNull()) {
        m_place = m_window->normalGeometry();
        m_states = m_window->windowState();
    }
    showOnScreen(m_window, screen, states);
}

bool ShowDesk::destroyNotify(zavNotify *notify)
{
    if (notify->sender != m_show)
        return true;
    m_show = nullptr;
    if (m_window && !m_place.isNull()) {
        m_window->setWindowState(Qt::WindowNoState);
        m_window->setGeometry(m_place);
        m_window->setWindowState(m_states);
    }
    deleteLater();
    return true;
}
