/*
 * Renames the file of the active presentation. The command opens the dialog, whose base class gets
 * the present name, the renaming and the texts for failures from here. The presentation is asked
 * for anew at each step instead of being kept, so the dialog relies on one being active while it
 * is open.
 */
#include "vyn/ui/dialogs/document/rename_file.h"

#include "core/app/command/command.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/base/variant.h"
#include "core/runtime/name_list.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/commands/dispatch/run_dialog.h"

#include <QFileInfo>

static KVPresentation *shown()
{
    return KVApplication::getInstance()->activePresentation();
}

QString KxRenameFileDlg::currentName() const
{
    // Only the last extension is dropped: "plan.v2.pptx" gives "plan.v2".
    return QFileInfo(shown()->fullPath()).completeBaseName();
}

HRESULT KxRenameFileDlg::rename(const QString &name)
{
    const auto file = shown()->service<oldapi::PresentationEx>();
    return file ? file->RenameFile(zbase::tv_bstr(name).get()) : E_FAIL;
}

QString KxRenameFileDlg::refusal(HRESULT why, const QString &name) const
{
    if (why == RenameExists)
        return withNames(tr("There is a file “%1” in this folder already."), { name });
    if (why == RenameBadName || why == E_INVALIDARG)
        return tr("Names of files can't hold \\ / : * ? \" < > |");
    // Also the answer to every code not named above, such as the E_FAIL of rename.
    return tr("The file can't be renamed: you may not write in its folder.");
}

class KxRenameFileCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        const KVPresentation *presentation = shown();
        // Needs a file of its own that may be written and isn't served by the server.
        setEnabled(presentation && presentation->hasFile() && !const_cast<KVPresentation *>(presentation)->IsReadOnly() && !KAxVynServer::isServedFile(presentation->fullPath()));
    }
    void onTriggered() override
    {
        if (KVPresentation *presentation = shown())
            runDialog(KxRenameFileDlg::Id, static_cast<IKPresentationInfo *>(presentation));
    }
};

static const KCommandRegistration<KxRenameFileCommand, KxMainWindow> command(u"KxRenameFileCommand");
