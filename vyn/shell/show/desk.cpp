#include "vyn/shell/show/desk.h"

#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/displays.h"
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
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [this, later] {
        m_hasAudience = true; // somebody else looks from now on, even if it shows the same as this one
        later();
    });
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
    const auto hasShow = [place = QPoint(x, y)](const QScreen *screen) { return screen->geometry().contains(place); };
    QScreen *now = m_window->screen(), *free = nullptr;
    for (QScreen *screen : separateDisplays())
        free = hasShow(screen) ? free : screen;
    // The only display that is left may be that of the audience.
    if (!free && m_hasAudience) {
        zavNotify forward(NotifyShowActivate, m_show);
        m_show->FireCoreNotify(&forward);
        return;
    }
    m_hasAudience = free;
    // Notes and slides need all of a display. On a single one the desk covers the show.
    if (hasShow(now) || !m_window->isMaximized())
        moveTo(free && hasShow(now) ? free : now);
    IKVynWindow *desk = m_show->GetDeskWindow();
    const KxSubWindow *document = m_window->currentDocumentWindow();
    // Later the speaker may have turned to another document, or to the show of one.
    if (desk && (!std::exchange(m_wasBrought, true) || (document && document->coreWindow() == desk)))
        Front::get().bringWithMainWindow(desk);
}

void ShowDesk::moveTo(QScreen *screen)
{
    if (m_place.isNull()) {
        m_place = m_window->normalGeometry();
        m_states = m_window->windowState();
    }
    showOnScreen(m_window, screen, Qt::WindowMaximized);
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
