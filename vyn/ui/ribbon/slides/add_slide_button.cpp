/*
 * Keeps the button for new slides in step with the command it stands for. The button borrows text,
 * icon and enabled state from a reference command and passes clicks on to it. Choosing an item of
 * its menu stores the setting, makes that item's command the new reference and runs it.
 */
#include "vyn/ui/ribbon/slides/add_slide_button.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/window/main_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"

namespace {

const KCommandRegistration<KxVynTbAddSlideCommand, KxMainWindow> addSlide(u"KxVynTbAddSlideCommand");
const KCommandRegistration<KxVynTbSettingsItemCommand, KxMainWindow> settingsItem(u"KxVynTbSettingsItemCommand");

IKSettings *settings()
{
    const KVApplication *program = KVApplication::getInstance();
    return program ? program->settings() : nullptr;
}

// Gives null when the asking command has no main window, so callers must test the result.
KCommand *named(const KCommand *asking, const QString &name)
{
    const KCommands *commands = asking->mainWindow() ? asking->mainWindow()->commands() : nullptr;
    return commands ? commands->findCommand(name) : nullptr;
}

}

void KxVynTbAddSlideCommand::setRefrenceCommand(KCommand *command)
{
    m_reference = command;
    update();
}

void KxVynTbAddSlideCommand::update()
{
    // Looked up only while there is no reference, so a command set from outside wins over the
    // settings. If the command is destroyed, the QPointer turns null and the next update looks
    // again. The value 1 picks DuplicateSlide and any other NewSlide, which keeps the index within
    // the array.
    if (!m_reference) {
        static constexpr const char *ways[] = { "NewSlide", "DuplicateSlide" };
        const int way = settings() ? settings()->number(Setting::ThumbNewSlideAction) : 0;
        m_reference = named(this, QLatin1String(ways[way == 1]));
    }
    setEnabled(m_reference && m_reference->isEnabled());
    if (!m_reference)
        return;
    setText(m_reference->text());
    setIcon(m_reference->icon());
}

void KxVynTbAddSlideCommand::onTriggered()
{
    if (m_reference)
        m_reference->trigger();
}

void KxVynTbSettingsItemCommand::update()
{
    // Without a command set through the property, the name in the dynamic property "runs" decides.
    if (!m_trigger)
        m_trigger = named(this, property("runs").toString());
    if (!m_addSlide)
        m_addSlide = qobject_cast<KxVynTbAddSlideCommand *>(named(this, QStringLiteral("NewSlideSmartWidget")));
    setEnabled(m_trigger && m_trigger->isEnabled());
    setCheckedHint(settings() && settings()->number(Setting::Id(Setting::FirstNumber + m_settingId)) == m_settingValue);
}

void KxVynTbSettingsItemCommand::onTriggered()
{
    if (settings())
        settings()->SetValue(Setting::FirstNumber + m_settingId, m_settingValue);
    if (m_addSlide) {
        m_addSlide->setRefrenceCommand(m_trigger);
        // Must follow setRefrenceCommand, whose update copies the icon of the command and would
        // replace this one.
        if (!m_addSlideIcon.isNull())
            m_addSlide->setIcon(m_addSlideIcon);
    }
    if (m_trigger)
        m_trigger->trigger();
}
