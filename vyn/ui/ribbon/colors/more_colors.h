#pragma once
// Entries below the colours of a split button. The bound core command tells what gets the colour.
#include "core/app/command/legacy_command.h"

#include <QColor>

/// Of any command that has a ColorTarget.
class KxVynColorTargetCommand : public KxLegacyTriggerCommand {
public:
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;

protected:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    /// The present colour of the selection.
    QColor currentTargetColor() const;
    /// Colours the selection and remembers the colour for the button, the presentation and, for texts, the program.
    void applyColorToTarget(const QColor &color);

private:
    QColor m_color = Qt::black;
};

/// Any colour, from a dialog.
class KxVynMoreColorCommand : public KxVynColorTargetCommand {
public:
    using KxVynColorTargetCommand::KxVynColorTargetCommand;
    void onTriggered() override;
};

/// Takes the colour from the screen.
class KxVynSnapColorCommand : public KxVynColorTargetCommand {
public:
    using KxVynColorTargetCommand::KxVynColorTargetCommand;
    void onTriggered() override;
};
