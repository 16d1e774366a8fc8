/*
 * Puts a cover or a narrow strip over a main window to which somebody came back while a full
 * screen show runs, with buttons to resume or end shows. Each mask filters the application's
 * events, and those that may matter queue refresh(), which chooses between cover, strip and
 * nothing. A mask that finds another window covered takes the strip, and browse() turns a cover
 * into a strip. Under the cover task panes are hidden and keys go through type() to the show.
 * m_isActivated opens this cycle and hideAll() closes it.
 */
#include "vyn/shell/show/show_mask.h"

#include "core/app/application/application.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/view/view.h"
#include "core/base/notify_records.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/shell/show/show_view.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/sub_window.h"
#include "vyn/ui/views/pages/view_page.h"

#include <QApplication>
#include <QBoxLayout>
#include <QGraphicsDropShadowEffect>
#include <QGraphicsOpacityEffect>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPropertyAnimation>
#include <QTimer>

#include <algorithm>

namespace {

class KxVynSlideShowMaskButton : public QPushButton {
public:
    KxVynSlideShowMaskButton(const QString &icon, const QString &text, bool isPrimary, QWidget *parent)
        : QPushButton(text, parent)
    {
        setFocusPolicy(Qt::NoFocus);
        QFont font = this->font();
        font.setPixelSize(px(18));
        setFont(font);
        // Eight digits start with the alpha: E5 is 229 of 255, about 90 %.
        const QString ink = isPrimary ? QStringLiteral("#FFFFFF") : QStringLiteral("#E50D0D0D");
        setIcon(KIconLoader::instance()->loadInColor(icon, QColor(ink), px(24)));
        setIconSize({ px(24), px(24) });
        setFixedHeight(px(54));
        setMinimumWidth(px(154));
        // %1 to %3 are border, background and ink, %4 is the padding, %5 and %6 are the
        // backgrounds for hover and pressed. Each arg() call fills the lowest places left, so the
        // calls below must keep this order.
        const QString sheet = QStringLiteral("QPushButton { border: 1px solid %1; border-radius: 8px; background: %2; color: %3; padding: 0 %4px; }"
                                             "QPushButton:hover { background: %5; } QPushButton:pressed { background: %6; }");
        setStyleSheet(isPrimary ? sheet.arg("#EB925E", "#E2651A", ink).arg(px(16)).arg("#FB7E33", "#C25010")
                                : sheet.arg("#CCFFFFFF", "#BFE4E4E4", ink).arg(px(16)).arg("#BFFFFFFF", "#BFBFBFBF"));
    }
};

class KxVynSlideShowMessageBarButton : public QPushButton {
public:
    KxVynSlideShowMessageBarButton(const QString &text, QWidget *parent)
        : QPushButton(text, parent)
    {
        setFocusPolicy(Qt::NoFocus);
        setFixedHeight(px(30));
        setMinimumWidth(px(88));
        setStyleSheet(QStringLiteral("QPushButton { border: 1px solid #1F0D0D0D; border-radius: 6px; background: #FFFFFF; color: #2453DE; }"
                                     "QPushButton:hover { background: #F5F5F5; } QPushButton:pressed { background: #EEEEEE; }"));
    }
};

/// state: where the button is.
void postClick(const char *action, const char *state)
{
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("pcvyn_slideplay_windowswitch_click"), { { "action", action }, { "state", state } });
}

/// All that keys would do in the document below. Only F5 means it: the next talk, opened while the break's slide is shown.
bool isTyping(const QEvent *event)
{
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease || event->type() == QEvent::ShortcutOverride;
    // The cast holds for the three key types only. Input method events have no key() and count as
    // typing without exception.
    return isKey ? static_cast<const QKeyEvent *>(event)->key() != Qt::Key_F5 : event->type() == QEvent::InputMethod;
}

/// No Alt on its way to Alt+Tab, and no volume.
bool isPlainKey(const QKeyEvent &key)
{
    // Qt numbers Home, End, the four arrows, PageUp and PageDown without a gap. They have no text,
    // so the test for text alone would miss them.
    const bool isArrow = key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown;
    return !(key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier)) && (isArrow || !key.text().isEmpty());
}

// Collects the full screen shows only, and none without an application object. The vector is
// separate from the application's collection, so a loop over it doesn't skip entries when that
// collection shrinks. It owns no show.
std::vector<KVSlideShowWindow *> runningShows()
{
    std::vector<KVSlideShowWindow *> shows;
    KVAppSlideShowWindows *all = KVApplication::getInstance() ? KVApplication::getInstance()->slideShowWindows() : nullptr;
    for (uint32_t i = 0; all && i < all->GetCount(); ++i) {
        auto *show = static_cast<KVSlideShowWindow *>(all->itemAt(i));
        if (static_cast<IKVynWindow *>(static_cast<vynoldapi::SlideShowWindow *>(show))->GetWindowKind() == KVSlideShowWindow::FullScreenShow)
            shows.push_back(show);
    }
    return shows;
}

/// The one that was used last; null without any.
KVSlideShowWindow *lastShow()
{
    const std::vector<KVSlideShowWindow *> shows = runningShows();
    if (shows.empty())
        return nullptr;
    // A show was found, so there is an application object and it needs no check here.
    auto *last = static_cast<KVSlideShowWindow *>(KVApplication::getInstance()->slideShowWindows()->activeWindow());
    // The active window may be none of these shows; the last of the list stands in then.
    return std::find(shows.begin(), shows.end(), last) != shows.end() ? last : shows.back();
}

}

// ---- The strip ----

KxVynSlideShowMessageBar::KxVynSlideShowMessageBar(KxVynMainWindow *owner)
    : QWidget(owner)
    , m_owner(owner)
    , m_icon(new QLabel(this))
    , m_text(new QLabel(tr("Currently Showing"), this))
    , m_way(new QPropertyAnimation(this, "pos", this))
    , m_comes(new QPropertyAnimation(this))
{
    // Without this a subclass of QWidget doesn't paint the background and border of its style
    // sheet.
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet(QStringLiteral("KxVynSlideShowMessageBar { border: 1px solid #E2651A; border-radius: 6px; background: #FEF1EA; }"
                                 "QLabel { color: #262E3E; }"));
    m_icon->setPixmap(KIconLoader::instance()->loadInColor(QStringLiteral("SlideShow"), QColor(0x26, 0x2E, 0x3E), px(16)).pixmap(px(16), px(16)));
    auto *resume = new KxVynSlideShowMessageBarButton(tr("Resume"), this);
    auto *end = new KxVynSlideShowMessageBarButton(tr("Close All"), this);
    connect(resume, &QPushButton::clicked, this, [] {
        KxVynSlideShowMask::resumeShow();
        postClick("resume", "view");
    });
    connect(end, &QPushButton::clicked, this, [this] {
        KxVynSlideShowMask::endAllShows(m_owner);
        postClick("end", "view");
    });
    // A widget has one graphics effect, so setting the shadow deletes the opacity effect of the
    // fade. place() then makes up for changes that it had to pass over while the strip was moving.
    connect(m_way, &QAbstractAnimation::finished, this, [this] {
        auto *shadow = new QGraphicsDropShadowEffect(this);
        shadow->setBlurRadius(4);
        shadow->setColor(QColor(17, 19, 23, 26));
        shadow->setOffset(0, 2);
        setGraphicsEffect(shadow);
        place();
    });
    auto *row = new QHBoxLayout(this);
    row->setSpacing(px(12));
    row->addStretch(1);
    for (QWidget *widget : { static_cast<QWidget *>(m_icon), static_cast<QWidget *>(m_text), static_cast<QWidget *>(resume), static_cast<QWidget *>(end) })
        row->addWidget(widget);
    row->addStretch(1);
    setFixedHeight(px(48));
    hide();
}

// Returns the strip's place in the coordinates of m_owner, and also fits its width, icon and text
// to the view. The horizontal place depends on that new width.
QPoint KxVynSlideShowMessageBar::placeBelowTabs()
{
    // Above the slide: the others beside it are there to be chosen, and so are the buttons of notices above the page.
    const auto *document = qobject_cast<KxVynSubWindow *>(m_owner->currentDocumentWindow());
    const QWidget *tabs = m_owner->getMdiArea()->viewport(), *page = document && document->currentPage() ? document->currentPage() : tabs,
                  *area = document && document->currentPageView() ? document->currentPageView() : tabs;
    const bool isWide = area->width() >= px(512);
    m_icon->setVisible(isWide);
    m_text->setVisible(isWide);
    // If px() changed nothing, an area 600 wide would give a strip of 408 that starts 96 from its
    // left. One 300 wide would give the minimum of 214, without icon and text.
    setFixedWidth(qMax(area->width() - px(192), px(214)));
    return { area->mapTo(m_owner, QPoint((area->width() - width()) / 2, 0)).x(), page->mapTo(m_owner, QPoint(0, px(16))).y() };
}

void KxVynSlideShowMessageBar::place()
{
    // While the strip slides in, the animation sets its position and would undo a move.
    if (m_way->state() != QAbstractAnimation::Running)
        move(placeBelowTabs());
}

void KxVynSlideShowMessageBar::enter()
{
    // refresh() may come here repeatedly; a strip that is already there must not slide in again.
    if (isVisible())
        return;
    show();
    raise();
    const QPoint target = placeBelowTabs();
    constexpr int Time = 300;
    auto *opacity = new QGraphicsOpacityEffect(this);
    opacity->setOpacity(0);
    setGraphicsEffect(opacity);
    m_comes->setTargetObject(opacity);
    m_comes->setPropertyName("opacity");
    m_comes->setDuration(Time);
    m_comes->setStartValue(0.0);
    m_comes->setEndValue(0.99);
    m_comes->start();
    m_way->setDuration(Time);
    m_way->setStartValue(target - QPoint(0, px(30)));
    m_way->setEndValue(target);
    m_way->start();
}

// A mouse event that a plain widget ignores goes on to its parent. Returning true ends press and
// release here; the buttons are children and get theirs first.
bool KxVynSlideShowMessageBar::event(QEvent *event)
{
    // A click here isn't for the document below.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease)
        return true;
    return QWidget::event(event);
}

// ---- The cover ----

KxVynSlideShowMask::KxVynSlideShowMask(KxVynMainWindow *owner)
    : QWidget(owner)
    , m_owner(owner)
    , m_bar(new KxVynSlideShowMessageBar(owner))
{
    auto *resume = new KxVynSlideShowMaskButton(QStringLiteral("SlideShow"), tr("Resume"), true, this);
    auto *browse = new KxVynSlideShowMaskButton(QStringLiteral("SlideSorter"), tr("Browse Slides"), false, this);
    auto *end = new KxVynSlideShowMaskButton(QStringLiteral("EndShow"), tr("Close All"), false, this);
    connect(resume, &QPushButton::clicked, this, [] {
        resumeShow();
        postClick("resume", "Smegma");
    });
    connect(browse, &QPushButton::clicked, this, [] {
        postClick("glance", "Smegma");
        // Asks the masks of all main windows, because each decides for itself. Where a strip is
        // visible already, enter() changes nothing.
        for (KMainWindow *window : KApplication::instance()->getMainWindows()) {
            if (auto *mask = window->findChild<KxVynSlideShowMask *>(QString(), Qt::FindDirectChildrenOnly))
                mask->browse();
        }
    });
    connect(end, &QPushButton::clicked, this, [owner] {
        endAllShows(owner);
        postClick("end", "Smegma");
    });
    auto *row = new QHBoxLayout(this);
    row->setSpacing(px(30));
    row->addStretch(1);
    for (QWidget *button : { resume, browse, end })
        row->addWidget(button);
    row->addStretch(1);
    hide();
    // The filter sees events of other windows and objects too, so eventFilter() has to check what
    // is watched.
    qApp->installEventFilter(this);
    connect(owner->getMdiArea(), &KMdiArea::curSubWindowChange, this, [this] {
        // A speaker who turned from the desk to another document wants the way back.
        m_isActivated |= m_owner->isActiveWindow();
        refresh();
    });
}

bool KxVynSlideShowMask::isShowRunning()
{
    return !runningShows().empty();
}

void KxVynSlideShowMask::resumeShow()
{
    KVSlideShowWindow *show = lastShow();
    if (!show)
        return;
    // Resume is sent only when the view reports it as enabled. Without a view or target the show
    // is still activated below.
    if (IActionTarget *target = show->GetActiveView() ? show->GetActiveView()->GetActionTarget() : nullptr) {
        ZVALUE canResume = 0;
        target->Get(nullptr, stateCode(StateEnabled, ShowCommand::Resume), nullptr, &canResume);
        if (canResume)
            target->Exec(nullptr, ShowCommand::Resume, {}, nullptr);
    }
    show->Activate();
}

void KxVynSlideShowMask::endAllShows(const KxVynMainWindow *asking)
{
    // Remembered before the shows end, as that may change which document is current. The pointer
    // is null if the document has closed by the time it is to be activated.
    const QPointer<KxSubWindow> document(asking->currentDocumentWindow());
    for (KVSlideShowWindow *show : runningShows()) {
        // Whoever receives the question can clear mayClose. That show then goes on, and the loop
        // continues with the next.
        zavVynSldShowWinQueryCloseNotify question(static_cast<vynoldapi::SlideShowWindow *>(show));
        show->FireCoreNotify(&question);
        IActionTarget *target = question.mayClose && show->GetActiveView() ? show->GetActiveView()->GetActionTarget() : nullptr;
        if (target) // asks whether what was drawn is to be kept
            target->Exec(nullptr, ShowCommand::EndShow, {}, nullptr);
    }
    // The shows end when this call has returned.
    QTimer::singleShot(0, qApp, [document] {
        if (document)
            document->activate();
    });
}

/// Its window has no room for anything else.
static bool fillsWindow(const KxVynSubWindow *document)
{
    return document && (document->lastViewType() == ViewPage::Presenter || document->lastViewType() == ViewPage::Reading);
}

bool KxVynSlideShowMask::shouldShowMask() const
{
    const auto *document = qobject_cast<KxVynSubWindow *>(m_owner->currentSubWindow());
    // A full screen show window in front, or no document, is enough for false. refresh() then
    // calls hideAll(), which clears m_isActivated, so the cover stays away until somebody comes
    // back again.
    return m_isActivated && isShowRunning() && !qobject_cast<KxVynShowWindowFullScreen *>(QApplication::activeWindow()) && document && !fillsWindow(document);
}

void KxVynSlideShowMask::refresh()
{
    if (!shouldShowMask())
        return hideAll();
    // What is visible stays as it is. Otherwise the next refresh would put the cover back over a
    // window that is being browsed.
    if (isVisible() || m_bar->isVisible())
        return m_bar->place(); // other documents may have other panes and notices
    for (KMainWindow *window : KApplication::instance()->getMainWindows()) {
        // One visible cover elsewhere gives this window the strip; without one it gets the cover
        // itself.
        const auto *other = window->findChild<KxVynSlideShowMask *>(QString(), Qt::FindDirectChildrenOnly);
        if (other && other != this && other->isVisible())
            return m_bar->enter();
    }
    // The event filter resizes only a visible cover, so a hidden one may have an old size.
    setGeometry(m_owner->rect());
    show();
    raise();
    hideTaskPane(true);
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("pcvyn_slideplay_windowswitch"), { { "action", "windowswitch" } });
}

void KxVynSlideShowMask::browse()
{
    if (!shouldShowMask())
        return;
    // The strip is a child of the main window, not of the cover, so it can be seen when the cover
    // is hidden. The panes return before enter() measures the view, as they may change its width.
    hide();
    hideTaskPane(false);
    m_bar->enter();
}

void KxVynSlideShowMask::hideAll()
{
    hide();
    hideTaskPane(false);
    m_bar->hide();
    m_isActivated = false;
}

void KxVynSlideShowMask::hideTaskPane(bool hide)
{
    KxTaskPaneContainer *panes = m_owner->taskpaneContainer();
    // When both are false, this mask has hidden no panes, and those that were closed before stay
    // closed. When both are true, they are hidden already.
    if (!panes || hide == m_hidTaskPane)
        return;
    // Keeps the result rather than plain true, so that panes are put back later only if this call
    // reported success.
    if (hide)
        m_hidTaskPane = panes->hideAll();
    else if (!fillsWindow(qobject_cast<KxVynSubWindow *>(m_owner->currentSubWindow())))
        panes->putBack(); // else the window does so at the end of that view
    // After hiding, the result above stays; otherwise the flag becomes false, even where the panes
    // were left to the window.
    m_hidTaskPane &= hide;
}

void KxVynSlideShowMask::type(QEvent *event)
{
    // Qt sends ShortcutOverride ahead of the key press. It is only accepted here, so the key then
    // arrives as a press and reaches the show once.
    KVSlideShowWindow *show = event->type() == QEvent::ShortcutOverride ? nullptr : lastShow();
    for (QWidget *widget : show ? QApplication::topLevelWidgets() : QWidgetList()) {
        const auto *full = qobject_cast<KxVynShowWindowFullScreen *>(widget);
        // Several shows may have such windows; only the one whose view belongs to the last show
        // gets the key.
        if (!full || full->slideView()->coreView() != show->GetActiveView())
            continue;
        // On the only display this window hides it: first people want to see it again.
        const bool isHidden = full->geometry().contains(m_owner->geometry().center());
        // With a show from x = 1920 to 3839 and this window's centre at x = 960, the show isn't
        // hidden and gets the event directly. The cast is needed because event() is public in
        // QObject but protected in QWidget.
        if (!isHidden)
            static_cast<QObject *>(full->slideView())->event(event); // what is sent looks for shortcuts of the active window
        else if (event->type() == QEvent::KeyPress && isPlainKey(*static_cast<QKeyEvent *>(event)))
            QTimer::singleShot(0, this, &KxVynSlideShowMask::resumeShow);
    }
    event->accept(); // no shortcut of this window either
}

bool KxVynSlideShowMask::eventFilter(QObject *watched, QEvent *event)
{
    // Whoever types over the cover means the show: what lies below isn't seen well, but the audience sees it change.
    if (isVisible() && isTyping(event) && watched->isWidgetType() && static_cast<QWidget *>(watched)->window() == m_owner) {
        // The test of window() limits this to widgets within the covered main window; a dialog is
        // a window of its own and keeps its keys.
        type(event);
        return true;
    }
    // Not within the event: the show may be about to end, or to come to the front.
    const auto later = [this] { QTimer::singleShot(0, this, &KxVynSlideShowMask::refresh); };
    switch (event->type()) {
    case QEvent::WindowActivate:
        // The flag must be set before the queued refresh, which shows nothing without it.
        if (watched == m_owner) {
            m_isActivated = true;
            later();
        }
        break;
    case QEvent::Resize:
        // Done at once, because refresh() leaves the geometry of a visible cover alone.
        if (watched == m_owner && isVisible())
            setGeometry(m_owner->rect());
        // The strip's width and place come from the view, so a resized view means placing it
        // again.
        if (m_bar->isVisible() && qobject_cast<KxView *>(watched))
            later();
        break;
    case QEvent::WindowDeactivate:
        // The show may have come to the front; the refresh then takes cover and strip away.
        if (watched == m_owner)
            later();
        break;
    case QEvent::Close:
    case QEvent::Hide:
        // The window that goes may be that of the last show. Without a cover or strip there would
        // be nothing to take away.
        if ((isVisible() || m_bar->isVisible()) && watched->isWidgetType() && static_cast<QWidget *>(watched)->isWindow())
            later();
        break;
    default: break;
    }
    return false;
}

void KxVynSlideShowMask::paintEvent(QPaintEvent *)
{
    // An alpha of 126 of 255 covers about half, so the document still shines through.
    QPainter(this).fillRect(rect(), QColor(13, 13, 13, 126));
}
