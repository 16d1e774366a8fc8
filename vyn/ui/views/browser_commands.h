#pragma once
#include "core/app/command/legacy_command.h"

/// A button that changes what the window shows. With Shift it runs another command; what turns slides of a show is only
/// there while somebody reads.
class KxVynBrowserTriggerCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmdshift READ zavCmdshift WRITE setZavCmdshift)
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    QString zavCmdshift() const;
    void setZavCmdshift(const QString &name);

    bool event(QEvent *event) override;
    void zavUpdate(IActionTarget *target) override;
    void copyProperties(KCommand *target) override;

private:
    const CommandInfo *m_shiftItem = nullptr;
};
