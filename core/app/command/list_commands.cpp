#include "core/app/command/list_commands.h"

#include "core/app/ribbon/tool_button.h"

KMRUCommand::KMRUCommand(QObject *host, QObject *parent)
    : KAbstractListCommand(host, parent)
{
}

void KMRUCommand::setStrings(const QStringList &strings)
{
    if (strings == m_strings)
        return;
    m_strings = strings;
    // An entry may be what asks for the new list: it must live until it has returned.
    while (count()) {
        KCommand *old = subCommand(0);
        removeSubCommand(0);
        old->deleteLater();
    }
    for (int i = 0; i < strings.size(); ++i) {
        auto *entry = new KTriggerCommand(host(), this);
        QString text = strings.at(i);
        entry->setText(text.replace(QLatin1Char('&'), QLatin1String("&&")));
        connect(entry, &KCommand::triggered, this, [this, i] {
            m_index = i;
            trigger();
        });
        addSubCommand(entry);
    }
}

QWidget *KMRUCommand::createPocketWidget(QWidget *parent)
{
    auto *button = new KMenuButton(parent);
    button->setDefaultCommand(this);
    return button;
}

KMultiModeCommand::KMultiModeCommand(QObject *host, QObject *parent)
    : KListCommand(host, parent)
{
    setTriggerEnabled(true);
}

KQuickMenuCommand::KQuickMenuCommand(QObject *host, QObject *parent)
    : KListCommand(host, parent)
{
}

bool KQuickMenuCommand::isReferenceDisableCommand() const
{
    const KCommand *face = referenceCommand();
    return face && !face->isEnabled();
}

bool KQuickMenuCommand::hasEnableSubCommand() const
{
    for (int i = 0; i < count(); ++i) {
        if (subCommand(i)->isEnabled() && subCommand(i)->isVisible())
            return true;
    }
    return false;
}

void KQuickMenuCommand::update()
{
    for (int i = 0; i < count(); ++i)
        subCommand(i)->instantUpdate();
    if (KCommand *face = referenceCommand())
        face->instantUpdate();
    setEnabled(!isReferenceDisableCommand() && hasEnableSubCommand());
}
