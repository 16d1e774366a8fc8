#include "vyn/commands/dispatch/areas.h"

#include "core/app/dialog/bullets_dialog.h"
#include "core/app/dialog/font_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

class KCommand_TextDlg final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        int list = id == CmdMoreBullets ? int(TxBulletList) : id == CmdMoreNumber ? int(TxNumberList) : 0;
        switch (id) {
        case CmdFont:
            return runDialog(KxFontDlg::Id, nullptr) ? S_OK : E_FAIL;
        case CmdBulletsNumber:
        case CmdMoreBullets:
        case CmdMoreNumber:
            return runDialog(KxBulletsNumberingDlg::Id, nullptr, list ? &list : nullptr) ? S_OK : E_FAIL;
        default:
            return runDialog(KxParagraphDlg::Id, nullptr) ? S_OK : E_FAIL;
        }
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
    for (const ULONG id : { CmdFont, CmdBulletsNumber, CmdLineSpacing, CmdMoreBullets, CmdMoreNumber, CmdParagraph })
        rows.push_back({ CommandRow::Document, id, { StateEnabled, StateVisible }, &dialog });
    return rows;
}
