#include "vyn/commands/design/page_setup.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_scale.h"

bool askScaleMode(ScaleSlideMode *mode)
{
    return runDialog(ScaleSlidesDialog, nullptr, mode) == DialogConfirmed;
}

namespace {

constexpr ULONG PageSetup = 42001;
const NamedText kStep { "vyn_vynuil", "Page Setup", "VyPAGESETUP" };

class KCommand_PageSetupDlg final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        KVDocumentWindow *window = activeDocumentWindow();
        if (!window)
            return E_FAIL;
        KTransToolGuard step(selection::transactionTool(), kStep);
        step.done = runDialog(PageSetupDialog, window->GetPresentation()) == DialogConfirmed;
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setEnabled(selection::presentation() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows pageSetupCommands()
{
    static KCommand_PageSetupDlg dialog;
    return { { CommandRow::Document, PageSetup, { StateEnabled }, &dialog } };
}
