#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/ribbon/menu.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/window/main_window.h"

KAbstractListCommand::KAbstractListCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

int KAbstractListCommand::count() const
{
    return int(std::count_if(m_entries.begin(), m_entries.end(), [](const Entry &entry) { return entry.command; }));
}

int KAbstractListCommand::entryOf(int index) const
{
    for (int i = 0; i < m_entries.size(); ++i) {
        if (m_entries.at(i).command && index-- == 0)
            return i;
    }
    return m_entries.size();
}

KCommand *KAbstractListCommand::subCommand(int index) const
{
    const int entry = index < 0 ? m_entries.size() : entryOf(index);
    return entry < m_entries.size() ? m_entries.at(entry).command.data() : nullptr;
}

int KAbstractListCommand::indexOf(KCommand *command) const
{
    int index = 0;
    for (const Entry &entry : m_entries) {
        if (!entry.command)
            continue;
        if (entry.command == command)
            return index;
        ++index;
    }
    return -1;
}

void KAbstractListCommand::addSubCommand(KCommand *command)
{
    insertSubCommand(count(), command);
}

void KAbstractListCommand::insertSubCommand(int index, KCommand *command)
{
    if (!command)
        return;
    if (!command->parent())
        command->setParent(this);
    const int at = index >= count() ? m_entries.size() : entryOf(qMax(0, index));
    m_entries.insert(at, { command, NoMark, QString() });
    notifyChanged();
}

void KAbstractListCommand::removeSubCommand(int index, bool deleteIt)
{
    const int entry = entryOf(index);
    if (index < 0 || entry >= m_entries.size())
        return;
    KCommand *command = m_entries.takeAt(entry).command;
    if (deleteIt)
        delete command;
    notifyChanged();
}

void KAbstractListCommand::clearSubCommands(bool deleteThem)
{
    const QVector<Entry> entries = std::exchange(m_entries, {});
    for (const Entry &entry : entries) {
        if (deleteThem)
            delete entry.command;
    }
    if (!entries.isEmpty())
        notifyChanged();
}

void KAbstractListCommand::addMark(Mark mark, const QString &text)
{
    m_entries.append({ nullptr, mark, text });
}

void KAbstractListCommand::fillEntry(int entry, KCommand *command)
{
    m_entries[entry] = { command, NoMark, QString() };
}

void KAbstractListCommand::copyProperties(KCommand *target)
{
    KCommand::copyProperties(target);
    auto *list = qobject_cast<KAbstractListCommand *>(target);
    if (!list)
        return;
    list->m_entries.clear();
    for (const Entry &entry : m_entries) {
        if (!entry.command)
            list->m_entries.append(entry);
        else if (KCommand *copy = entry.command->clone(list->host(), list))
            list->m_entries.append({ copy, NoMark, QString() });
    }
}

void KAbstractListCommand::beforePopup()
{
    // What a menu shows must be true when it opens, however long ago the last idle pass was.
    for (const Entry &entry : QVector<Entry>(m_entries)) {
        if (entry.command)
            entry.command->instantUpdate();
    }
}

KListCommand::KListCommand(QObject *host, QObject *parent)
    : KAbstractListCommand(host, parent)
{
}

QWidget *KListCommand::createPocketWidget(QWidget *parent)
{
    auto *button = new KMenuButton(parent);
    button->setDefaultCommand(this);
    return button;
}

QWidget *KListCommand::createExtendedWidget(QWidget *parent)
{
    return new KMenuWidget(this, parent);
}

KCommand *KListCommand::referenceCommand() const
{
    if (m_reference || m_referenceName.isEmpty())
        return m_reference;
    const KxMainWindow *window = mainWindow();
    KCommands *commands = window ? window->commands() : nullptr;
    return commands ? commands->findCommand(m_referenceName) : nullptr;
}

void KListCommand::setReferenceCommand(KCommand *command)
{
    m_reference = command;
    notifyChanged();
}

void KListCommand::setTriggerEnabled(bool on)
{
    if (on == m_triggerEnabled)
        return;
    m_triggerEnabled = on;
    notifyChanged();
}

bool KListCommand::isTriggerable() const
{
    return m_triggerEnabled || referenceCommand();
}

void KListCommand::onTriggered()
{
    KCommand *face = referenceCommand();
    if (!face && m_triggerEnabled)
        face = subCommand(0);
    if (!face)
        return;
    face->setEntrance(entrance());
    face->trigger();
}

void KListCommand::copyProperties(KCommand *target)
{
    KAbstractListCommand::copyProperties(target);
    if (auto *list = qobject_cast<KListCommand *>(target)) {
        list->m_arrowHidden = m_arrowHidden;
        list->m_triggerEnabled = m_triggerEnabled;
    }
}
