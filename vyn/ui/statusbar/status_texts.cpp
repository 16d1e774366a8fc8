// Texts of others on the status bar, and the way to the settings for backups while one is written.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/status_texts.h"

namespace {

QString textOf(const KCommand *command, IKStatusTexts::Text which)
{
    const KxMainWindow *window = command->mainWindow();
    const auto texts = zbase::queryInterface<IKStatusTexts>(window ? window->coreMainWindow() : nullptr);
    return texts ? texts->statusText(which) : QString();
}

template <IKStatusTexts::Text Which>
class StatusText : public KStatusItemCommand {
public:
    using KStatusItemCommand::KStatusItemCommand;
    void update() override
    {
        const QString text = textOf(this, Which);
        setText(text);
        setVisible(!text.isEmpty());
    }
};
using KxVynStatusOverrideTextCommand = StatusText<IKStatusTexts::Override>;
using KxVynStatusAutoBackupText = StatusText<IKStatusTexts::AutoBackup>;

class KStatusBarBackupSettingCommand : public KxIndexedLegacyTriggerCommand {
public:
    using KxIndexedLegacyTriggerCommand::KxIndexedLegacyTriggerCommand;
    void update() override
    {
        KxIndexedLegacyTriggerCommand::update();
        setVisible(!textOf(this, IKStatusTexts::AutoBackup).isEmpty());
    }
};

const KCommandRegistration<KxVynStatusOverrideTextCommand, KxMainWindow> s_override(u"KxVynStatusOverrideTextCommand");
const KCommandRegistration<KxVynStatusAutoBackupText, KxMainWindow> s_backup(u"KxVynStatusAutoBackupText");
const KCommandRegistration<KStatusBarBackupSettingCommand, KxMainWindow> s_settings(u"KStatusBarBackupSettingCommand");

}
