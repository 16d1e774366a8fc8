// Texts of others on the status bar, and the way to the settings for backups.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/status_texts.h"
#include "vyn/application/presentation/presentation.h"

#include <QCoreApplication>

namespace {

// Gives an empty text if there is no window or it offers no such texts. Callers hide their item on
// an empty text, so they need no check of their own.
QString textOf(const KCommand *command, IKStatusTexts::Text which)
{
    const KxMainWindow *window = command->mainWindow();
    const auto texts = zbase::queryInterface<IKStatusTexts>(window ? window->coreMainWindow() : nullptr);
    return texts ? texts->statusText(which) : QString();
}

// The kind of text is a template argument, so another text of this sort takes only an alias and a
// registration.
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

/// That a backup is written; afterwards, that unsaved changes would survive a failure of the program.
QString backupText(const KCommand *command)
{
    const QString writing = textOf(command, IKStatusTexts::AutoBackup);
    IKMainWindow *window = command->mainWindow() ? command->mainWindow()->coreMainWindow() : nullptr;
    IKWindow *document = window ? window->activeWindow() : nullptr;
    auto *presentation = dynamic_cast<KVPresentation *>(document ? document->GetPresentation() : nullptr);
    // A text about writing goes first. In the other two cases it is empty and is returned as such,
    // so a saved presentation shows nothing once the writing is over.
    if (!writing.isEmpty() || !presentation || presentation->isSaved())
        return writing;
    KPresentationAutoSave &backups = presentation->autoSave();
    const int safe = backups.GetChangeCountAtAutoSave();
    // Equal counts mean that nothing changed since the last automatic save: 4 then and 4 now give
    // the text, a fifth change removes it. The 0 is excluded, so two counts of 0 don't pass for a
    // backup.
    return safe > 0 && safe == backups.GetChangeCount() ? QCoreApplication::translate("KxVynStatusAutoBackupText", "Changes backed up") : QString();
}

class KxVynStatusAutoBackupText : public KStatusItemCommand {
public:
    using KStatusItemCommand::KStatusItemCommand;
    void update() override
    {
        const QString text = backupText(this);
        setText(text);
        setVisible(!text.isEmpty());
    }
};

class KStatusBarBackupSettingCommand : public KxIndexedLegacyTriggerCommand {
public:
    using KxIndexedLegacyTriggerCommand::KxIndexedLegacyTriggerCommand;
    void update() override
    {
        // The base class goes first, so that the visibility set below is the one that holds.
        // Sharing backupText() makes the button come and go together with the text.
        KxIndexedLegacyTriggerCommand::update();
        setVisible(!backupText(this).isEmpty());
    }
};

const KCommandRegistration<KxVynStatusOverrideTextCommand, KxMainWindow> s_override(u"KxVynStatusOverrideTextCommand");
const KCommandRegistration<KxVynStatusAutoBackupText, KxMainWindow> s_backup(u"KxVynStatusAutoBackupText");
const KCommandRegistration<KStatusBarBackupSettingCommand, KxMainWindow> s_settings(u"KStatusBarBackupSettingCommand");

}
