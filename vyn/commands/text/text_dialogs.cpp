#include "vyn/commands/text/text_dialogs.h"

#include "core/app/dialog/font_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/text_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

enum Id : ULONG { Font = 44001, LineSpacing = 44009, Paragraph = 44031 };

class KCommand_TextDlg final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return runDialog(id == Font ? KxFontDlg::Id : KxParagraphDlg::Id, nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        item->setEnabled(!isActiveDocumentReadOnly() && !textsToFormat(nullptr).isEmpty());
        return S_OK;
    }
};

}

CommandRows textDialogCommands()
{
    static KCommand_TextDlg dialog;
    CommandRows rows;
    for (const ULONG id : { Font, LineSpacing, Paragraph })
        rows.push_back({ CommandRow::Document, id, { StateEnabled, StateVisible }, &dialog });
    return rows;
}
