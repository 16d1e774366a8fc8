// Tells on the status bar that texts look different on this machine.
#include "core/app/command/command_factory.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"

namespace {

class KVynStatusFontMissingLabelCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KStatusButton(parent);
        button->setButtonStyle(KToolButton::ShowIcon | KToolButton::ShowText);
        button->setDefaultCommand(this);
        return button;
    }
    void update() override
    {
        const KxMainWindow *host = mainWindow();
        IKMainWindow *core = host ? host->coreMainWindow() : nullptr;
        IKWindow *window = core && host->currentDocumentWindow() ? core->activeWindow() : nullptr;
        const auto presentation = zbase::queryInterface<IKPresentationInfo>(window ? window->GetPresentation() : nullptr);
        const QStringList missing = presentation ? presentation->missingFonts() : QStringList();
        setVisible(!missing.isEmpty());
        setDetail(tr("Not on this computer: %1. Click to choose others for them.").arg(missing.join(QStringLiteral(", "))));
    }
    void onTriggered() override { runDialog(KxFontSubstitutionDlg::Id, nullptr); }
};

const KCommandRegistration<KVynStatusFontMissingLabelCommand, KxMainWindow> fonts(u"KVynStatusFontMissingLabelCommand");

}
