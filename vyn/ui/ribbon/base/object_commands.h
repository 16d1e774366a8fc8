#pragma once
#include "core/app/command/legacy_command.h"

/// Whether a rubber band selects what it contains or what it touches: one button for each.
class KxSelectObjectModeCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString Mode READ mode WRITE setMode)
public:
    KxSelectObjectModeCommand(QObject *host, QObject *parent);
    QString mode() const;
    void setMode(const QString &mode) { m_touched = mode == QLatin1String("Intersect"); }
    void copyProperties(KCommand *target) override;
    void update() override;
    void onTriggered() override;

private:
    bool m_touched = false;
};

/// Deletes the selected shapes where that is allowed.
class KxVynDeleteObjectCommand : public KxLegacyTriggerCommand {
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    void zavUpdate(IActionTarget *target) override;
};
