// Playing and trimming the selected video or sound.
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/media/playback.h"

namespace {

class KCommand_MediaDialog final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const bool onlyPlays = id == CmdPlaySound || id == CmdPlayMovie;
        return runDialog(media::TrimDialog, nullptr, onlyPlays ? this : nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        const bool onlyPlays = id == CmdPlaySound || id == CmdPlayMovie;
        item->setVisible(true);
        item->setEnabled(media::selected().size() == 1 && (onlyPlays || media::canChange()));
        return S_OK;
    }
};

}

CommandRows mediaDialogCommands()
{
    static KCommand_MediaDialog dialog;
    CommandRows rows;
    for (const ULONG id : { CmdPlaySound, CmdPlayMovie, CmdTrimSound, CmdTrimMovie })
        rows.push_back({ CommandRow::Document, id, { StateEnabled, StateVisible }, &dialog });
    return rows;
}
