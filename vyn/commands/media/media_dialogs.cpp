// Playing and trimming the selected video or sound.
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/media/playback.h"

namespace {

enum Id : ULONG { PlaySound = 7048, PlayMovie = 7050, TrimSound = 7063, TrimMovie = 7064 };

class KCommand_MediaDialog final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const bool onlyPlays = id == PlaySound || id == PlayMovie;
        return runDialog(media::TrimDialog, nullptr, onlyPlays ? this : nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        const bool onlyPlays = id == PlaySound || id == PlayMovie;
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
    for (const ULONG id : { PlaySound, PlayMovie, TrimSound, TrimMovie })
        rows.push_back({ CommandRow::Document, id, { StateEnabled, StateVisible }, &dialog });
    return rows;
}
