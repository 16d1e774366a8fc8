/*
 * Keeps the mode in which a rubber band selects and limits deletion to where changes are allowed.
 * The mode lives in the application while it runs and in the settings between runs; each button
 * stands for one of the two modes.
 */
#include "vyn/ui/ribbon/base/object_commands.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "core/runtime/settings.h"
#include "vyn/commands/dispatch/selection.h"

namespace {
const KCommandRegistration<KxSelectObjectModeCommand, KxMainWindow> mode(u"KxSelectObjectModeCommand");
const KCommandRegistration<KxVynDeleteObjectCommand, KxMainWindow> deletion(u"KxVynDeleteObjectCommand");

const QString kModeKey = QStringLiteral("Application Settings/SelectObjectMode");
}

KxSelectObjectModeCommand::KxSelectObjectModeCommand(QObject *host, QObject *parent)
    : KxLegacyTriggerCommand(host, parent)
{
    // Only a stored "Intersect" switches to touching; a missing or unknown value means containing.
    if (IKApplication *application = KxApplication::coreApplication())
        application->setSelectContains(KxSettings().value(kModeKey).toString() != QLatin1String("Intersect"));
}

QString KxSelectObjectModeCommand::mode() const
{
    return m_touched ? QStringLiteral("Intersect") : QStringLiteral("Contains");
}

void KxSelectObjectModeCommand::copyProperties(KCommand *target)
{
    KxLegacyTriggerCommand::copyProperties(target);
    target->setProperty("Mode", mode());
}

void KxSelectObjectModeCommand::update()
{
    // Checked when the application's mode is this button's own: containing (true) differs from
    // m_touched false, so the "Contains" button is checked.
    if (IKApplication *application = KxApplication::coreApplication())
        setCheckedHint(application->isSelectContains() != m_touched);
}

void KxSelectObjectModeCommand::onTriggered()
{
    KxSettings().setValue(kModeKey, mode());
    if (IKApplication *application = KxApplication::coreApplication())
        application->setSelectContains(!m_touched);
}

void KxVynDeleteObjectCommand::zavUpdate(IActionTarget *)
{
    // Only ever disables; a command that is already disabled stays so.
    if (isEnabled() && !selection::mayChange())
        setEnabled(false);
}
