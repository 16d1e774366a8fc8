// What the core tells the main window, and asks of it.
#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/legacy_command.h"
#include "core/app/taskpane/task_pane.h"
#include "core/base/notify_records.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/shell/window/delayed_shows.h"
#include "vyn/shell/window/main_window.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/sub_window.h"

#include <QScopedValueRollback>
#include <QScreen>

// The way from a core window to its widget goes through the notify sink kept under one key. The
// result is null for a null window, for one without a sink, and for a sink whose owner is of
// another class, so callers test it before use.
static KxVynSubWindow *frameOf(IKWindow *window)
{
    constexpr int FrameKey = 3;
    auto *sink = dynamic_cast<KCoreNotifyBase *>(window ? window->GetCoreNotify(FrameKey) : nullptr);
    return sink ? qobject_cast<KxVynSubWindow *>(sink->notifyOwner()) : nullptr;
}

bool KxVynMainWindow::mainWinQueryCloseNotify(IKMainWindow *, zavNotify *)
{
    // The return value is itself the answer to the core: false keeps the window open, because
    // somebody wants to keep a document.
    return askDocuments();
}

bool KxVynMainWindow::mainWinCaptionNotify(IKMainWindow *, zavNotify *notify)
{
    const auto *caption = static_cast<zavMainWindowNotify *>(notify);
    // With a value of zero the text is ignored and the window composes its own title again.
    if (caption->value)
        setCaption(caption->text);
    else
        updateTitle();
    return true;
}

// Scripts place the window; a maximised one moves to the screen of the point.
bool KxVynMainWindow::mainWinPositionNotify(IKMainWindow *window, zavNotify *)
{
    QPoint position;
    window->GetPosition(&position.rx(), &position.ry());
    if (position == pos())
        return true;
    const bool maximised = isMaximized();
    // With a single screen a maximised window ignores the position altogether: neither branch
    // runs.
    if (maximised && QGuiApplication::screens().size() > 1) {
        // The position counts for a normal window only, so the window is restored, moved, and then
        // maximised on the screen where it now stands.
        setWindowState(Qt::WindowNoState);
        move(position);
        setWindowState(Qt::WindowMaximized);
    } else if (!maximised) {
        move(position);
    }
    return true;
}

bool KxVynMainWindow::resizeNotify(zavNotify *)
{
    QSize size;
    coreMainWindow()->GetSize(&size.rwidth(), &size.rheight());
    if (size != this->size())
        resize(size);
    return true;
}

bool KxVynMainWindow::winStateNotify(zavNotify *)
{
    const int state = coreMainWindow()->GetWindowState();
    // The comparison uses the core's numbers, in which full screen also counts as 2. A request for
    // 2 therefore leaves a full screen window as it is.
    if (state != shownState())
        setWindowState(state == 1 ? Qt::WindowMinimized : state == 2 ? Qt::WindowMaximized : Qt::WindowNoState);
    return true;
}

bool KxVynMainWindow::visibleNotify(zavNotify *notify)
{
    if (notify->code == NotifyVisible)
        setVisible(coreMainWindow()->GetDisplayState());
    return true;
}

bool KxVynMainWindow::fullScreenNotify(zavNotify *notify)
{
    if (notify->arg) {
        // Saved before showFullScreen, which replaces the maximised flag. On the way back a saved
        // 2 (maximised) gives showMaximized, while 0 gives showNormal.
        setLastState(QStringLiteral("WindowState"), int(windowState()));
        showFullScreen();
    } else if (lastState(QStringLiteral("WindowState")) & Qt::WindowMaximized) {
        showMaximized();
    } else {
        showNormal();
    }
    return false;
}

/// Documents in windows of their own are arranged over the screen, as others are in their common window.
static bool arrangeOnScreen(QWidget *front, oldapi::VyArrangeStyle style)
{
    QWidgetList windows;
    for (KMainWindow *window : KxApplication::instance()->getMainWindows()) {
        if (window->isVisible() && !window->isMinimized())
            windows.append(window);
    }
    // With fewer than two windows to arrange, nothing is touched, and false lets the caller
    // arrange its own area instead.
    if (windows.size() < 2)
        return false;
    constexpr int Step = 40;
    const QRect room = front->screen()->availableGeometry();
    // Three windows on a room of 1920 by 1040 give a width of 640 and a shift of 80. Tiled, they
    // start at 0, 640 and 1280. Otherwise each is 1840 by 960 and starts 40 further right and
    // down, so that the last one ends exactly at the edge of the room.
    const int width = room.width() / windows.size(), shift = Step * (windows.size() - 1);
    for (int i = 0; i < windows.size(); ++i) {
        QWidget *window = windows.at(i);
        const QRect place = style == oldapi::vyArrangeTiled
            ? QRect(room.left() + i * width, room.top(), width, room.height())
            : QRect(room.topLeft() + QPoint(i, i) * Step, room.size() - QSize(shift, shift));
        window->showNormal();
        window->move(place.topLeft());
        // The place includes the window frame but resize does not, so the borders and title bar
        // are taken off first. This needs the normal state set above, since a maximised window has
        // other borders.
        window->resize(place.size() - (window->frameGeometry().size() - window->size()));
        window->raise();
    }
    // The loop leaves the last window of the list on top; the one that was asked comes back to the
    // front.
    front->raise();
    return true;
}

bool KxVynMainWindow::mainWinCoreNotify(IKMainWindow *window, zavNotify *notify)
{
    switch (notify->code) {
    case NotifyCommandState:
        // Only fills in the answer; the base class still gets this notification, unlike the cases
        // below that return by themselves.
        answerCommandState(static_cast<zavCommandStateNotify *>(notify));
        break;
    case NotifyGetWindowValue:
        static_cast<zavMainWindowNotify *>(notify)->value = m_value;
        return true;
    case NotifySetWindowValue:
        setValue(static_cast<zavMainWindowNotify *>(notify)->value);
        return true;
    case NotifyMainWindowGetCaption:
        static_cast<zavVynMainWinGetCaptionNotify *>(notify)->caption = windowTitle();
        return true;
    case NotifyMainWindowDelayShow: {
        auto *show = static_cast<zavVynMainWinDelayShowPpsNotify *>(notify);
        if (!m_delayedShows)
            m_delayedShows = std::make_unique<KVynDelayShowPpsProxy>();
        // The player is handed over before startPendingShows, which would otherwise run without
        // it.
        m_delayedShows->add(show->player);
        startPendingShows();
        return true;
    }
    case NotifyArrangeWindows: {
        const auto style = static_cast<zavNotfiyArg1<oldapi::VyArrangeStyle> *>(notify)->a1;
        // Fewer than two documents in this window make an arrangement inside it pointless, so the
        // main windows are tried first. If there are not two of those either, the area below still
        // handles the request.
        if (getMdiArea()->subWindowList().size() < 2 && arrangeOnScreen(this, style))
            return true;
        if (style == oldapi::vyArrangeTiled)
            getMdiArea()->vertTileSubWindows(true);
        else if (style == oldapi::vyArrangeCascade)
            getMdiArea()->cascadeSubWindows(true);
        else
            return false;
        return true;
    }
    }
    return KxMainWindow::mainWinCoreNotify(window, notify);
}

void KxVynMainWindow::setValue(int value)
{
    // Stored first, because showBusy reads it.
    m_value = value;
    showBusy(false);
}

// A question on the screen lifts the busy cursor without changing m_value, so a later call with
// false brings the cursor back if the window is still busy.
void KxVynMainWindow::showBusy(bool isAsking)
{
    const bool isBusy = m_value == BusyMainWindow::Busy && !isAsking;
    // Override cursors form a stack in the toolkit, so each one set needs exactly one restore.
    // Leaving when nothing changed keeps them paired, however often the same value arrives.
    if (std::exchange(m_showsBusy, isBusy) == isBusy)
        return;
    if (isBusy)
        QGuiApplication::setOverrideCursor(Qt::BusyCursor);
    else
        QGuiApplication::restoreOverrideCursor();
}

/// A command of the ribbon knows best; else the core is asked.
void KxVynMainWindow::answerCommandState(zavCommandStateNotify *question)
{
    if (const KCommand *command = commands() ? commands()->findCommand(question->command) : nullptr) {
        question->enabled = command->isEnabled();
        return;
    }
    const CommandInfo *item = commandInfo(question->other.toLatin1().constData());
    // This stays the answer when the name is unknown or no target is set: such a command counts as
    // enabled.
    ZVALUE enabled = true;
    if (item && actionTarget()) {
        const GUID group = commandGroup(item->id);
        // The target is asked three times in this order, and only the middle call has room for an
        // answer. The refresh has to come before it and the end after it.
        for (uint32_t kind : { StateRefresh, StateEnabled, StateEnd })
            actionTarget()->Get(&group, stateCode(kind, item->id), nullptr, kind == StateEnabled ? &enabled : nullptr);
    }
    question->enabled = enabled;
}

bool KxVynMainWindow::addWindowNotify(IKWindow *window, zavNotify *notify)
{
    const QScopedValueRollback<bool> adding(m_isAdding, true);
    const bool answer = KxMainWindow::addWindowNotify(window, notify);
    // Looked up only after the base class has dealt with the new window; one without a frame of
    // our class gets no commands.
    if (KxVynSubWindow *frame = frameOf(window))
        frame->useCommands(this);
    return answer;
}

bool KxVynMainWindow::removeWindowNotify(IKWindow *window, zavNotify *notify)
{
    KxVynSubWindow *frame = frameOf(window);
    // The commands are let go before the base class removes the window. A frame that already sits
    // in another main window is left alone, or it would lose the commands of its new home.
    if (frame && frame->window() == this)
        frame->useCommands(nullptr);
    const bool answer = KxMainWindow::removeWindowNotify(window, notify);
    // A show may lie behind this window, and have been used last but for the document that goes.
    if (isActiveWindow())
        bringDocument();
    return answer;
}

bool KxVynMainWindow::windowsActiveNotify(IKWindow *window, zavNotify *notify)
{
    const bool answer = KxMainWindow::windowsActiveNotify(window, notify);
    // Comes after the base class, so that the bars are refreshed for the window that is now
    // active.
    refreshToolBarGroup(false);
    return answer;
}
