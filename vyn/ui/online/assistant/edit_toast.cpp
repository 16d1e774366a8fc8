/*
 * Keeps one warning bubble for a main window and points it at the edge of the task pane.
 * showToast() first brings the assistant's pane to the front, then places the bubble and shows it
 * for a short time. While it is visible, an event filter on the window and on the pane container
 * puts it back in its place when either moves or changes size.
 */
#include "vyn/ui/online/assistant/edit_toast.h"

#include "core/app/popup/popup.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"

#include <QCoreApplication>
#include <QEvent>
#include <QMainWindow>

KxVynAIEditToast *KxVynAIEditToast::of(KxMainWindow *window)
{
    // Found by its type among the window's own children, so no pointer is kept elsewhere. Toasts
    // deeper in the tree are not taken.
    auto *known = window->findChild<KxVynAIEditToast *>(QString(), Qt::FindDirectChildrenOnly);
    return known ? known : new KxVynAIEditToast(window);
}

KxVynAIEditToast::KxVynAIEditToast(KxMainWindow *window)
    : KBubble(QCoreApplication::translate("vyn_vynuil", "Another program is working in this presentation. You can go on when it is done."),
        KIconLoader::instance()->load(QStringLiteral("dialog-warning"), KIconLoader::Missing::None), { TailRight, QColor(247, 242, 254), QColor(128, 45, 240) }, window)
    , m_window(window)
{
    window->installEventFilter(this);
    if (window->taskpaneContainer())
        window->taskpaneContainer()->installEventFilter(this);
}

void KxVynAIEditToast::updatePosition()
{
    // Without a pane it points at the edge where that would be.
    const KxTaskPaneContainer *panes = m_window->taskpaneContainer();
    const QRect documents = KPopupWidget::getWidgetGlobalRect(m_window->dockArea());
    // A pane that floats or is hidden says nothing about the edge. With a docked pane starting at
    // 900 the tail ends at 909 at the usual size, just inside the pane.
    const int x = panes && panes->isVisible() && !panes->isFloating() ? KPopupWidget::getWidgetGlobalRect(panes).left() : documents.right();
    pointAt({ x + px(9), documents.top() + px(24) });
}

void KxVynAIEditToast::showToast()
{
    // A second call during the display must not switch panes again.
    if (isVisible())
        return;
    constexpr int Seen = 2500;
    if (KxTaskPaneContainer *panes = m_window->taskpaneContainer()) {
        const KAbstractListCommand *all = panes->getCommandsPackage();
        for (int i = 0; all && i < all->count(); ++i) {
            if (all->subCommand(i)->commandName() == QLatin1String("TpCopilot"))
                panes->activateItem(all->subCommand(i));
        }
    }
    // Has to follow the activation, which may open the pane and so move the edge the tail points
    // at.
    updatePosition();
    showFor(Seen);
}

bool KxVynAIEditToast::eventFilter(QObject *watched, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (isVisible() && (type == QEvent::Move || type == QEvent::Resize || type == QEvent::WindowStateChange))
        updatePosition();
    // Events are only observed and passed on, since the window and the pane need them too.
    return KBubble::eventFilter(watched, event);
}
