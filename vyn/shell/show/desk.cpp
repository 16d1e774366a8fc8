#include "vyn/shell/show/desk.h"

#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/show/run_show.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/displays.h"
#include "vyn/shell/window/screens.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <algorithm>

/// Milliseconds until windows have found their displays.
constexpr int Settled = 400;

/// Null without one.
static KxMainWindow *mainWindowOf(IKVynWindow *document)
{
    for (KMainWindow *window : document ? KApplication::instance()->getMainWindows() : QList<KMainWindow *>()) {
        auto *main = qobject_cast<KxMainWindow *>(window);
        if (main && main->coreMainWindow() == document->GetMainWindow())
            return main;
    }
    return nullptr;
}

ShowDesk::ShowDesk(IKSlideShowWindow *show, const QWidget *screen)
    : KxWindowCoreNotify(show, this)
    , m_show(show)
    , m_screen(screen)
    , m_window(mainWindowOf(show->GetDeskWindow()))
{
    // The show moves first.
    const auto later = [this] { QTimer::singleShot(Settled, this, &ShowDesk::findDisplay); };
    const auto follow = [this, later](QScreen *screen) { connect(screen, &QScreen::geometryChanged, this, later); }; // mirrored ones come apart
    for (QScreen *screen : QGuiApplication::screens())
        follow(screen);
    connect(qGuiApp, &QGuiApplication::screenRemoved, this, later);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [this, later, follow](QScreen *screen) {
        m_hasAudience = true; // somebody else looks from now on, even if it shows the same as this one
        follow(screen);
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

bool ShowDesk::hasWindow()
{
    auto *presentation = dynamic_cast<KVPresentation *>(m_show->GetPresentation());
    if (!m_window && presentation && openDeskOfShow(presentation) == S_OK)
        m_window = mainWindowOf(m_show->GetDeskWindow());
    return m_window;
}

void ShowDesk::findDisplay()
{
    if (!m_show || !hasWindow())
        return;
    // Busy desktops bring up the show later, and on a single display it would cover the desk.
    const QWindow *show = m_screen ? m_screen->windowHandle() : nullptr;
    if (!m_wasBrought && show && !show->isExposed() && m_patience-- > 0) {
        QTimer::singleShot(Settled, this, &ShowDesk::findDisplay);
        return;
    }
    int x = 0, y = 0;
    m_show->GetPosition(&x, &y);
    const auto hasShow = [place = QPoint(x, y)](const QScreen *screen) { return screen->geometry().contains(place); };
    QScreen *now = m_window->screen(), *free = nullptr;
    for (QScreen *screen : separateDisplays())
        free = hasShow(screen) ? free : screen;
    const QList<QScreen *> screens = QGuiApplication::screens();
    const auto audience = std::find_if(screens.begin(), screens.end(), hasShow);
    m_audience = audience == screens.end() ? nullptr : *audience;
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
        // What lies on the desk is nothing for those who still look.
        if (m_audience && m_audience->geometry().contains(m_place.center()) && m_window->screen() != m_audience)
            m_place.moveCenter(m_window->screen()->availableGeometry().center());
        m_window->setWindowState(Qt::WindowNoState);
        m_window->setGeometry(m_place);
        m_window->setWindowState(m_states);
    }
    deleteLater();
    return true;
}
