/*
 * Opens the dialog that exports the active presentation as a video, and offers the command only
 * while there is a slide to export.
 */
#include "core/layer/command_ids.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"

namespace {

class KCommand_SaveAsMovie final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        // A dialog that ends with 0 is reported as a failure.
        return runDialog(ExportVideoDialog, nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        // Without a presentation or a first slide the command stays visible, but disabled.
        item->setEnabled(selection::presentation() && selection::presentation()->slides()->item(0));
        return S_OK;
    }
};

}

CommandRows showVideoCommands()
{
    // Made at the first call and kept until the program ends, so the pointer in the row stays
    // valid.
    static KCommand_SaveAsMovie movie;
    return { { CommandRow::Document, CmdSaveAsMovie, { StateEnabled, StateVisible }, &movie } };
}
