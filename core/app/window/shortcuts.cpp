/*
 * Binds the keys named in the "shortcut" property of commands to one window and runs a command
 * when its keys are pressed. Both hashes use the portable text of the keys: m_commands holds what
 * rebind() found, m_shortcuts also what came through add() alone. The event filter notes the last
 * keys pressed, which add() needs when Qt finds a press ambiguous.
 */
#include "core/app/window/shortcuts.h"

#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/speech/speech.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QShortcut>
#include <QWidget>

// The command is the context of the queued call, so the call is dropped if the command is deleted
// first. The state is read when the call runs, not here.
void KShortcuts::tellState(KCommand *command)
{
    // It may run from the queue, too.
    QMetaObject::invokeMethod(command, [command] {
        command->instantUpdate();
        speech::say((command->checkedHint() ? tr("%1 on") : tr("%1 off")).arg(command->getDrawText()));
    }, Qt::QueuedConnection);
}

KShortcuts::KShortcuts(KCommands *commands, QWidget *window)
    : QObject(window)
    , m_all(commands)
    , m_window(window)
{
    window->installEventFilter(this);
    rebind();
}

// Removes just the shortcuts that belong to commands; those from add() alone stay and keep their
// keys from any command that asks for them.
void KShortcuts::rebind()
{
    for (auto entry = m_commands.constBegin(); entry != m_commands.constEnd(); ++entry) {
        // One of them may have led here.
        if (QShortcut *old = m_shortcuts.take(entry.key())) {
            // Deletion waits for the event loop, and until then an enabled old shortcut would make
            // the same keys ambiguous with the new one.
            old->setEnabled(false);
            old->deleteLater();
        }
    }
    m_commands.clear();
    for (KCommand *command : m_all->all()) {
        for (const QString &text : command->property("shortcut").toString().split(QLatin1Char(';'), Qt::SkipEmptyParts)) {
            const QKeySequence keys(text.trimmed(), QKeySequence::PortableText);
            // Written back from the parsed keys, so "ctrl+b" and "Ctrl+B" become one entry.
            const QString name = keys.toString(QKeySequence::PortableText);
            // The first command of the file that asks for the keys has them.
            if (keys.isEmpty() || m_shortcuts.contains(name))
                continue;
            m_commands.insert(name, command);
            add(keys, [this, command = QPointer<KCommand>(command)] { run(command); });
        }
    }
}

void KShortcuts::add(const QKeySequence &keys, const std::function<void()> &action)
{
    auto *shortcut = new QShortcut(keys, m_window);
    shortcut->setContext(Qt::WindowShortcut);
    connect(shortcut, &QShortcut::activated, this, action);
    // Where < and > share a key, it may mean both: then the sign counts that the keyboard writes.
    connect(shortcut, &QShortcut::activatedAmbiguously, this, [this, shortcut, action] {
        QShortcut *meant = shortcutAt(m_pressed.toString(QKeySequence::PortableText));
        if (meant && meant != shortcut && meant->isEnabled())
            Q_EMIT meant->activated();
        else
            action();
    });
    m_shortcuts.insert(keys.toString(QKeySequence::PortableText), shortcut);
}

bool KShortcuts::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride) {
        // Qt sends this event before it looks for shortcuts, so the keys are known when an
        // ambiguous one fires.
        const auto *key = static_cast<const QKeyEvent *>(event);
        m_pressed = QKeySequence(key->key() | int(key->modifiers() & ~Qt::KeypadModifier));
    }
    return false;
}

KCommand *KShortcuts::commandAt(const QKeySequence &keys) const
{
    return m_commands.value(keys.toString(QKeySequence::PortableText));
}

void KShortcuts::run(KCommand *command)
{
    if (!command)
        return;
    command->setProperty("_Caller_", QStringLiteral("KShortcut"));
    command->instantUpdate();
    if (command->isEnabled()) {
        command->setEntrance(QStringLiteral("shortcut"));
        // Triggering may delete the command, so it is checked before each later use.
        const QPointer<KCommand> alive(command);
        // A command that can be checked is announced by tellState() afterwards, once its new state
        // is known.
        if (!command->isCheckable())
            speech::sayUnlessHeard(command->getDrawText());
        command->trigger();
        // No menu has to close first, and the next letters may wait already.
        if (alive)
            QCoreApplication::sendPostedEvents(command, RunCommandEvent);
        if (!alive)
            return;
        if (command->isCheckable())
            tellState(command);
    } else {
        // The keys seem to do nothing otherwise.
        KToolTip::showForCommand(command, m_window, m_window->mapToGlobal(QPoint(m_window->width() / 2, m_window->height() / 4)));
        speech::say(command->getDrawText() + QLatin1String(". ") + KToolTip::reasonOff(command));
    }
    command->setProperty("_Caller_", QVariant());
}

QShortcut *KShortcuts::shortcutAt(const QString &keys) const
{
    return m_shortcuts.value(keys);
}
