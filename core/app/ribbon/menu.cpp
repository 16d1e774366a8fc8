#include "core/app/ribbon/menu.h"

#include "core/app/application/idle.h"
#include "core/app/command/list_commands.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/tool_tip.h"

#include <QHelpEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWidgetAction>
#include <QTimer>

KMenuWidget::KMenuWidget(KCommand *command, QWidget *parent, bool embedded)
    : QMenu(parent)
    , m_command(command)
    , m_entrance(QStringLiteral("tabButton"))
{
    if (embedded)
        setWindowFlags(Qt::Widget);
    setToolTipsVisible(false);
    if (const auto *upper = qobject_cast<KMenuWidget *>(parent))
        m_entrance = upper->entrance();
    updateItems();
}

/// Greyed rows say what they need.
static bool showReason(QMenu *menu, QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return false;
    const auto *help = static_cast<QHelpEvent *>(event);
    const QAction *row = menu->actionAt(help->pos());
    auto *command = row && !row->isEnabled() ? qobject_cast<KCommand *>(row->property("command").value<QPointer<QObject>>()) : nullptr;
    return command && KToolTip::showForCommand(command, menu, help->globalPos());
}

bool KMenuWidget::event(QEvent *event)
{
    // As a part of a pop-up it isn't told that the mouse came, and the toolkit would shut the sub-menu where that rests.
    if (event->type() == QEvent::MouseMove && !isWindow() && !underMouse()) {
        setAttribute(Qt::WA_UnderMouse);
        QEvent enter(QEvent::Enter);
        QMenu::event(&enter);
    }
    // The pop-up goes as a whole.
    if (event->type() == QEvent::KeyPress && !isWindow() && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Cancel)) {
        event->ignore();
        return false;
    }
    return showReason(this, event) || QMenu::event(event);
}

void KMenuWidget::setVisible(bool isShown)
{
    if (isShown || isWindow() || !isVisible())
        return QMenu::setVisible(isShown);
    // A click beside a sub-menu hides all menus, and would leave the rest of the pop-up.
    KEvent close(ClosePopupEvent);
    sendPropagatedEvent(this, &close, false);
}

void KMenuWidget::mouseReleaseEvent(QMouseEvent *event)
{
    // A click beside the rows closes a menu: here it would take the part out of its pop-up.
    const QAction *row = actionAt(event->pos());
    if (isWindow() || (row && !row->isSeparator()))
        QMenu::mouseReleaseEvent(event);
}

void KMenuWidget::updateItems()
{
    clear();
    if (const auto *list = qobject_cast<KAbstractListCommand *>(m_command.data()))
        addEntries(list);
    tidySeparators();
    updateGeometry();
}

void KMenuWidget::addEntries(const KAbstractListCommand *list)
{
    for (const KAbstractListCommand::Entry &entry : list->entries()) {
        if (entry.command)
            addCommand(entry.command);
        else if (entry.mark == KAbstractListCommand::Title)
            addSection(entry.text);
        else if (entry.mark == KAbstractListCommand::Separator)
            addSeparator();
    }
}

namespace {

/// A menu that may hold a gallery: a choice there ends all menus.
class SubMenu : public QMenu {
public:
    using QMenu::QMenu;

protected:
    bool event(QEvent *event) override
    {
        if (int(event->type()) != ClosePopupEvent)
            return showReason(this, event) || QMenu::event(event);
        QWidget *menu = this;
        for (; qobject_cast<QMenu *>(menu) && menu->isWindow(); menu = menu->parentWidget())
            menu->close();
        // The menu may be the lower part of a pop-up, which goes as a whole.
        if (qobject_cast<QMenu *>(menu)) {
            KEvent close(ClosePopupEvent);
            sendPropagatedEvent(menu, &close, false);
        }
        event->accept();
        return true;
    }
};

}

void KMenuWidget::addCommand(KCommand *command)
{
    if (!command->isVisible())
        return;
    if (auto *texts = qobject_cast<KMRUCommand *>(command)) {
        addEntries(texts);
        return;
    }
    if (command->isCustomWidget()) {
        auto *row = new QWidgetAction(this);
        row->setDefaultWidget(command->requestWidget(this, KCommand::PocketWidget));
        addAction(row);
        return;
    }

    QString text = command->text();
    // Keys are shown, not bound: the window's shortcuts run the command.
    const QString keys = command->property("shortcut").toString().section(QLatin1Char(';'), 0, 0);
    if (!keys.isEmpty())
        text += QLatin1Char('\t') + QKeySequence(keys).toString(QKeySequence::NativeText);

    const bool opens = command->isExtensible();
    QAction *action = nullptr;
    if (opens) {
        // Filled when it opens, since most sub-menus never do.
        auto *menu = new SubMenu(text, this);
        action = menu->menuAction();
        addMenu(menu);
        connect(menu, &QMenu::aboutToShow, menu, [this, menu, command = QPointer<KCommand>(command)] {
            if (!command || !menu->isEmpty())
                return;
            command->beforePopup();
            QWidget *content = command->requestWidget(menu, KCommand::ExtendedWidget);
            if (auto *entries = qobject_cast<KMenuWidget *>(content)) {
                entries->setEntrance(m_entrance);
                for (QAction *entry : entries->actions())
                    menu->addAction(entry);
            } else if (content) {
                auto *row = new QWidgetAction(menu);
                row->setDefaultWidget(content);
                menu->addAction(row);
            }
        });
    } else {
        action = addAction(text);
        connect(action, &QAction::triggered, this, [this, command = QPointer<KCommand>(command)] {
            if (command)
                run(command);
        });
    }
    action->setIcon(command->icon());
    action->setIconVisibleInMenu(true);
    action->setEnabled(command->isEnabled());
    // Menus of panes stay open.
    connect(command, &KCommand::changed, action, [action, command] { action->setEnabled(command->isEnabled()); });
    action->setStatusTip(command->detail());
    action->setObjectName(command->commandName());
    action->setProperty("command", QVariant::fromValue(QPointer<QObject>(command)));
    action->setProperty("keyTip", command->property("keyTip"));
    if (command->checkedHint() || qobject_cast<KCheckBoxCommand *>(command)) {
        action->setCheckable(true);
        action->setChecked(command->checkedHint());
    }
}

/// A command may show a dialog, and the menu that was clicked is gone before that is closed.
static void triggerLater(QPointer<KCommand> command)
{
    QTimer::singleShot(0, qApp, [command] {
        if (command)
            command->trigger();
    });
}

void KMenuWidget::run(KCommand *command)
{
    command->setEntrance(m_entrance);
    triggerLater(command);
}

void KMenuWidget::tidySeparators()
{
    bool after = false;
    const QList<QAction *> entries = actions();
    for (int i = 0; i < entries.size(); ++i) {
        QAction *entry = entries.at(i);
        if (!entry->isSeparator()) {
            after = true;
            continue;
        }
        const bool last = std::all_of(entries.begin() + i, entries.end(), [](QAction *rest) { return rest->isSeparator(); });
        if (last || (entry->text().isEmpty() && !after))
            removeAction(entry);
        after = false;
    }
}
