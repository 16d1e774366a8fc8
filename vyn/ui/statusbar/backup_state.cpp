// Tells on the status bar that unsaved changes would survive a failure of the program, and leads to the settings of backups.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/view/view_types.h"

namespace {

class KxVynStatusAutoBackupText : public KStatusItemCommand {
    // Gives tr() this class's translation context without Q_OBJECT. The derived command inherits
    // update(), so its text is looked up in the same context.
    Q_DECLARE_TR_FUNCTIONS(KxVynStatusAutoBackupText)
public:
    using KStatusItemCommand::KStatusItemCommand;

    void update() override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // Unsaved changes count as backed up only if nothing changed since the last automatic
        // save: with 5 changes counted then and 5 now the text shows, with 6 now it disappears
        // until the next one. A count of 0 at the automatic save never qualifies.
        const bool isSafe = presentation && !presentation->isSaved() && presentation->autoSave().GetChangeCountAtAutoSave() > 0
            && presentation->autoSave().GetChangeCountAtAutoSave() == presentation->autoSave().GetChangeCount();
        setText(isSafe ? tr("Changes backed up") : QString());
        setVisible(isSafe);
    }
};

// Inherits update(), so this button appears and disappears under the same condition as the plain
// text, and adds only the click.
class KStatusBarBackupSettingCommand final : public KxVynStatusAutoBackupText {
public:
    using KxVynStatusAutoBackupText::KxVynStatusAutoBackupText;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KStatusButton(parent);
        button->setDefaultCommand(this);
        button->setButtonStyle(KToolButton::ShowText);
        return button;
    }
    void onTriggered() override
    {
        int page = 3;
        runDialog(OptionsDialog, nullptr, &page);
    }
};

const KCommandRegistration<KxVynStatusAutoBackupText, KxMainWindow> text(u"KxVynStatusAutoBackupText");
const KCommandRegistration<KStatusBarBackupSettingCommand, KxMainWindow> setting(u"KStatusBarBackupSettingCommand");

}
