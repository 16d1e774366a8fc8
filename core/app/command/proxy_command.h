#pragma once
#include "core/app/command/command.h"

/// Stands for a command of an add-on until somebody wants it: the first click loads the library. Hidden where the add-on
/// isn't installed.
class KProxyCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString plugin MEMBER m_plugin)
    Q_PROPERTY(QString target MEMBER m_target) ///< class of the command
public:
    Q_INVOKABLE KProxyCommand(QObject *host, QObject *parent);
    /// Null until it is loaded.
    KCommand *targetCommand() const { return m_command; }
    virtual bool isPluginConfiguredOrCanUse() const;
    /// False when the add-on has no such command.
    bool load();

    void update() override;
    void onTriggered() override;
    bool isExtensible() const override { return m_command && m_command->isExtensible(); }
    QWidget *createExtendedWidget(QWidget *parent) override;

private:
    QString m_plugin, m_target;
    QPointer<KCommand> m_command;
};
