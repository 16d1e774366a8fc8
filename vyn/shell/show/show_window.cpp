/*
 * Fills a display with a running show and keeps the Qt window and the core's window in step. What
 * the desktop moves goes to the core in moveEvent() and resizeEvent(), what scripts move comes
 * back through followCore(), and m_isMoving keeps one from answering the other. showOnDisplay()
 * has to follow the constructor: it makes the native window, hands it to the core and ties the
 * show to a display. m_core turns null in destroyNotify(), while queued calls and timers may still
 * arrive, so moveTo() and stayAboveDesk() check it first.
 */
#include "vyn/shell/show/show_window.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/displays.h"
#include "vyn/shell/show/rehearsal_bar.h"
#include "vyn/shell/show/show_bar.h"
#include "vyn/shell/show/show_links.h"
#include "vyn/shell/show/show_view.h"
#include "vyn/shell/show/show_web_page.h"
#include "vyn/ui/show/count_down.h"
#include "vyn/ui/show/recording_sign.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScreen>
#include <QVBoxLayout>
#include <QWindow>

#include <algorithm>

KxVynShowWindowFullScreen::KxVynShowWindowFullScreen(IKSlideShowWindow *core)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint)
    , KxWindowBase(this)
    , KxWindowCoreNotify(core, this)
    , m_core(core)
    , m_view(new KxVynSlideView(this, core->GetActiveShowView()))
{
    // m_view already has this window as its parent, so the page's event filter lands on the right
    // window. The page object belongs to m_view and goes with it.
    new KxVynWebPageWebView(m_view, core);
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setWindowIcon(KApplication::loadIcon(QStringLiteral("SlideShow")));
    zbase::tv_bstr caption;
    core->GetCaption(caption.put());
    setWindowTitle(caption.toQString());
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view);
    setFocusProxy(m_view);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [this](QScreen *screen) {
        // Desktops may give it its place a moment later.
        const auto take = [this, screen] { takeDisplay(screen); };
        connect(screen, &QScreen::geometryChanged, this, take, Qt::QueuedConnection);
        // Both ways are needed: a display that has its place from the start sends no
        // geometryChanged, and one that gets it later is looked at again then.
        QMetaObject::invokeMethod(this, take, Qt::QueuedConnection);
    });
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, &KxVynShowWindowFullScreen::stayAboveDesk, Qt::QueuedConnection);
    m_unanswered.setSingleShot(true);
    m_unanswered.setInterval(UnansweredTime);
    // Runs from the moment a dialog blocks a kiosk's active window, see event(), and is stopped
    // when the window is free again.
    connect(&m_unanswered, &QTimer::timeout, this, [] {
        if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
            dialog->reject();
    });
    // The desk has its own.
    m_recording = new RecordingSign(this, [this] { return zbase::queryInterface<IKShowProgress>(m_core && !m_core->GetDeskWindow() ? m_core->GetActiveShowView() : nullptr); });
}

/// People switch it off in the options, add-ons with bars of their own by the other setting.
static bool wantsToolBar()
{
    IKSettings *settings = KVApplication::getInstance()->settings();
    return settings->number(Setting::SlideShowToolBar) && settings->number(Setting::SlideShowPopupToolbar);
}

void KxVynShowWindowFullScreen::showOnDisplay()
{
    int x = 0, y = 0, width = 0, height = 0;
    m_core->GetPosition(&x, &y);
    m_core->GetSize(&width, &height);
    // Makes the native window now: the core gets its id, and windowHandle() below would be null
    // without it.
    winId();
    m_core->SetHwnd(winId());
    // The activation below is the program's own, so the view must not take the speaker's next
    // click for one that only wakes the program.
    m_view->SpecialWindowActivateComing();
    m_view->setFocus();
    QScreen *screen = QGuiApplication::primaryScreen();
    // Position in Qt's coordinates, size in device pixels, just as moveTo() stores them. Example:
    // a display at (1920, 0) with 1280x720 and a ratio of 1.5 matches a show at (1920, 0) with
    // 1920x1080. If none matches, the primary one stays.
    for (QScreen *other : QGuiApplication::screens()) {
        const QRect geometry = other->geometry();
        if (QRect(geometry.topLeft(), geometry.size() * other->devicePixelRatio()) == QRect(x, y, width, height))
            screen = other;
    }
    if (screen) {
        windowHandle()->setScreen(screen);
        setGeometry(screen->geometry());
        // The show goes on where there still is a display.
        if (m_display)
            disconnect(m_display, nullptr, this, nullptr);
        // Remembered so that the next call can cut the connections made below; otherwise an old
        // display would go on steering this window.
        m_display = screen;
        // Most desktops move it themselves, and nothing flickers.
        constexpr int Settled = 200;
        // The display may be gone when the 200 ms are over. That is why moveTo() looks the pointer
        // up among the screens before it uses it.
        connect(screen, &QScreen::geometryChanged, this, [this, screen] { QTimer::singleShot(Settled, this, [this, screen] { moveTo(screen); }); });
        connect(screen, &QObject::destroyed, this, [this] { QTimer::singleShot(Settled, this, [this] { moveTo(QGuiApplication::primaryScreen()); }); });
    }
    showFullScreen();
    raise();
    activateWindow();
    comeForward();
    int slide = 0, total = 0;
    const auto progress = zbase::queryInterface<IKShowProgress>(m_core->GetActiveShowView());
    // Success alone tells that this is a rehearsal; the times aren't used.
    const bool isRehearsal = progress && SUCCEEDED(progress->GetRehearsalTimes(&slide, &total));
    // This runs again with each change of display, so m_rehearsal and m_bar are checked to keep a
    // second bar from being made.
    if (isRehearsal && !m_rehearsal)
        m_core->GetRehearsalToolBar()->SetVisible(1);
    else if (progress && progress->IsAtKiosk())
        askNobodyAt(this);
    else if (progress && !isRehearsal && !m_bar && wantsToolBar())
        m_bar = new KxShowToolBar(this, [this] {
            IKView *view = m_core ? m_core->GetActiveShowView() : nullptr;
            return view ? view->GetActionTarget() : nullptr;
        });
}

void KxVynShowWindowFullScreen::comeForward()
{
    static int last = 0;
    // One count for all shows, so their numbers can be compared. Example: show A gets 1, show B
    // gets 2, and when A is activated again it gets 3 and lies above B.
    m_forward = ++last;
    m_isAlone = true;
    pauseCoveredShows();
}

/// When the speaker's display is switched off, the desktop puts the desk onto this one: nobody may see it even for a moment.
void KxVynShowWindowFullScreen::stayAboveDesk()
{
    if (!m_core || !m_core->GetDeskWindow())
        return;
    const QWidget *active = QApplication::activeWindow(); // null: that of another program
    // Once something else became active on the show's display, or another program did, this stays
    // false until comeForward() sets it again. Activating the desk later doesn't bring it back.
    m_isAlone &= active && (active == this || active->screen() != m_display);
    const auto *main = qobject_cast<const KxMainWindow *>(active);
    const KxSubWindow *document = main ? main->currentDocumentWindow() : nullptr;
    const bool isAtDesk = m_isAlone && document && document->coreWindow() == m_core->GetDeskWindow();
    if (windowHandle())
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, isAtDesk);
}

// Goes through all shows, because one that comes or goes changes the state of others. Example: A
// with 1 and B with 2 fill the same display, so A is paused. When B ends, its m_core is null, it
// drops out of the list, and A plays again.
void KxVynShowWindowFullScreen::pauseCoveredShows()
{
    std::vector<KxVynShowWindowFullScreen *> shows;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        auto *show = qobject_cast<KxVynShowWindowFullScreen *>(window);
        if (show && show->m_core && show->m_display && show->m_view->viewEvent())
            shows.push_back(show);
    }
    for (KxVynShowWindowFullScreen *show : shows) {
        const bool isCovered = std::any_of(shows.begin(), shows.end(), [show](const KxVynShowWindowFullScreen *other) {
            return other->m_forward > show->m_forward && other->isFullScreen() && other->m_display->geometry().intersects(show->m_display->geometry());
        });
        // Stores the new state and compares the old one, so the player hears only of changes.
        if (std::exchange(show->m_isCovered, isCovered) == isCovered)
            continue;
        IViewEvent *player = show->m_view->viewEvent();
        player->OnSecondEvent(isCovered ? NobodyLooks : SomebodyLooks, 0, 0);
        player->OnSecondEvent(ClientSizeChanged, show->m_view->width(), show->m_view->height()); // a resting show doesn't follow
    }
}

void KxVynShowWindowFullScreen::takeDisplay(const QScreen *screen)
{
    const KxMainWindow *main = KxApplication::currentMainWindow();
    // Without a main window, or before the show has a display, nothing is shared and the show
    // stays where it is.
    const bool isShared = main && m_display && main->screen() == m_display;
    if (isShared && separateDisplays().contains(const_cast<QScreen *>(screen)))
        moveTo(screen);
}

void KxVynShowWindowFullScreen::moveTo(const QScreen *screen)
{
    if (!m_core || !QGuiApplication::screens().contains(const_cast<QScreen *>(screen)))
        return;
    const QSize pixels = screen->geometry().size() * screen->devicePixelRatio();
    // The steps below cause move and resize events with places in between. They must not reach the
    // core, and followCore() must not answer the new position before the size is set as well.
    const QScopedValueRollback<bool> moving(m_isMoving, true);
    m_core->SetPosition(screen->geometry().x(), screen->geometry().y());
    m_core->SetSize(pixels.width(), pixels.height());
    // A window that fills one display doesn't leave it.
    if (geometry() != screen->geometry())
        showNormal();
    // Finds the display again by the position and size just stored, so both have to be set before.
    showOnDisplay();
}

bool KxVynShowWindowFullScreen::followCore()
{
    int x = 0, y = 0, width = 0, height = 0;
    if (m_core && isVisible() && !m_isMoving) {
        m_core->GetPosition(&x, &y);
        m_core->GetSize(&width, &height);
        const QRect wanted(x, y, width, height);
        if (wanted != QRect(pos(), size())) {
            // What moves tells where it is on its way.
            const QScopedValueRollback<bool> moving(m_isMoving, true);
            // A full-screen window keeps to its display, so it has to become a normal one before
            // it can take another rectangle.
            if (isFullScreen())
                showNormal();
            setGeometry(wanted);
        }
    }
    return true;
}

/// Windows that belong to the dialog in front take clicks and keys.
void KxVynShowWindowFullScreen::goOnBesideDialogs()
{
    QWindow *dialog = QGuiApplication::modalWindow();
    // A dialog that belongs to the show itself is left alone: hanging the show below it would make
    // a circle of parents.
    if (!m_core || !windowHandle() || (dialog && windowHandle()->isAncestorOf(dialog)))
        return;
    // Qt doesn't block windows below the modal one. When no dialog is left, null loosens the show
    // again.
    windowHandle()->setTransientParent(dialog);
    // The one below it may still be open.
    if (dialog)
        connect(dialog, &QWindow::visibleChanged, this, &KxVynShowWindowFullScreen::goOnBesideDialogs, Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
}

bool KxVynShowWindowFullScreen::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate && m_core) {
        Front::get().bring(m_core);
        comeForward();
    }
    // Somebody who works in another window answers there.
    if (event->type() == QEvent::WindowBlocked && !isActiveWindow()) {
        goOnBesideDialogs();
    } else if (event->type() == QEvent::WindowBlocked) {
        // Here the show was the active window, so the question is for those in front of it, and at
        // a kiosk it may stay unanswered.
        const auto progress = zbase::queryInterface<IKShowProgress>(m_core ? m_core->GetActiveShowView() : nullptr);
        if (progress && progress->IsAtKiosk())
            m_unanswered.start();
    } else if (event->type() == QEvent::WindowUnblocked) {
        m_unanswered.stop();
    }
    return QWidget::event(event);
}

void KxVynShowWindowFullScreen::moveEvent(QMoveEvent *event)
{
    QWidget::moveEvent(event);
    // Moves by moveTo() and followCore() are left out, since the core already has their goal.
    if (m_core && isVisible() && !m_isMoving)
        m_core->SetPosition(x(), y());
}

void KxVynShowWindowFullScreen::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    if (m_recording) // below the countdown
        m_recording->move(width() - m_recording->width() - px(16), px(64));
    if (m_core && isVisible() && !m_isMoving)
        m_core->SetSize(width(), height());
}

void KxVynShowWindowFullScreen::closeEvent(QCloseEvent *event)
{
    // The show is already over then, and nobody is left to be asked.
    if (!m_core) {
        event->accept();
        return;
    }
    // Whoever receives the notice may change mayClose, which is read once FireCoreNotify() has
    // come back.
    zavVynSldShowWinQueryCloseNotify question(m_core);
    m_core->FireCoreNotify(&question);
    // The end of the show takes this window away.
    event->ignore();
    if (question.mayClose && m_view->actionTarget())
        m_view->actionTarget()->Exec(nullptr, ShowCommand::EndShow, {}, nullptr);
}

bool KxVynShowWindowFullScreen::windowCoreNotify(IKWindow *, zavNotify *notify)
{
    switch (notify->code) {
    case NotifyGetActive: static_cast<zavVynGetActiveNotify *>(notify)->answer = isActiveWindow(); break;
    case NotifyShowActivate:
        raise();
        activateWindow();
        break;
    case NotifyShowCaption:
        setWindowTitle(static_cast<zavVynSldShowWinCaptionChangedNotify *>(notify)->caption);
        break;
    case NotifyShowLink: {
        const auto *link = static_cast<zavNotfiyArg1<ClickedLink> *>(notify);
        followShowLink(this, link->a1, Asker::of(m_core->GetPresentation()));
        break;
    }
    case NotifyShowRehearsalBar: addCoreObject(m_core->GetRehearsalToolBar()); break;
    case NotifyRehearsalBarVisible:
    case NotifyRehearsalBarState:
    case NotifyRehearsalBarRefresh: followRehearsal(); break;
    default: m_notices.answer(notify, m_view); break;
    }
    return true;
}

/// The window in which the speaker sees the show; null without one.
static QWidget *deskOf(IKSlideShowWindow *show)
{
    const IKWindow *desk = show->GetDeskWindow();
    for (QWidget *widget : desk ? QApplication::allWidgets() : QWidgetList()) {
        const auto *document = qobject_cast<KxSubWindow *>(widget);
        if (document && document->coreWindow() == desk)
            return widget;
    }
    return nullptr;
}

void KxVynShowWindowFullScreen::followRehearsal()
{
    // Made at the first notice; later ones only show, hide and refresh it. If a desk took it
    // along, the pointer is null and a new one is made.
    if (!m_rehearsal) {
        QWidget *desk = deskOf(m_core);
        m_rehearsal = new KxRehearsalToolbar(desk ? desk : this, m_core);
        if (desk) // between the timer and the clock
            m_rehearsal->move(px(230), px(16));
        m_rehearsal->raise();
    }
    m_rehearsal->setVisible(m_core->GetRehearsalToolBar()->IsVisible());
    m_rehearsal->refresh();
}

bool KxVynShowWindowFullScreen::destroyNotify(zavNotify *notify)
{
    // addCoreObject() lets this window hear the rehearsal bar, too, and the end of the bar is not
    // the end of the show.
    if (notify->sender != m_core)
        return true;
    // Must come first: the events that hide() causes then leave the core alone, and
    // pauseCoveredShows() no longer counts this window.
    m_core = nullptr;
    // It may be a child of the desk and then wouldn't go with this window.
    delete m_rehearsal;
    hide();
    pauseCoveredShows();
    // Not deleted at once, as the notice is still being handled in this object.
    deleteLater();
    return true;
}
