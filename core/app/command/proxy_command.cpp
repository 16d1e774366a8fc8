/*
 * Puts off loading an add-on library until its command is needed. A trigger or a request for the
 * extended widget goes through load(), which creates the real command and copies the proxy's
 * properties to it. From then on update() mirrors that command's state.
 */
#include "core/app/command/proxy_command.h"

#include "core/app/command/command_factory.h"
#include "core/runtime/services.h"

KProxyCommand::KProxyCommand(QObject *host, QObject *parent)
    : KTriggerCommand(host, parent)
{
    setVisible(false);
}

bool KProxyCommand::isPluginConfiguredOrCanUse() const
{
    return KPluginManager::isThere(m_plugin);
}

bool KProxyCommand::load()
{
    // A failed attempt leaves m_command null, so the next click tries again.
    if (!m_command && KPluginManager::getInstance()->load(m_plugin)) {
        m_command = KCommandFactory::createCommand(m_target, host(), this);
        if (m_command)
            copyProperties(m_command);
    }
    return m_command;
}

void KProxyCommand::update()
{
    if (!m_command) {
        setVisible(isPluginConfiguredOrCanUse());
        return;
    }
    m_command->update();
    setVisible(m_command->isVisible());
    setEnabled(m_command->isEnabled());
    setCheckable(m_command->isCheckable());
    setCheckedHint(m_command->checkedHint());
}

void KProxyCommand::onTriggered()
{
    if (load())
        m_command->trigger();
}

QWidget *KProxyCommand::createExtendedWidget(QWidget *parent)
{
    return load() ? m_command->createExtendedWidget(parent) : nullptr;
}
