/*
 * Opens the dialogs for fonts, paragraphs, line spacing and lists. One table ties each command to
 * its dialog and also registers the handler; run looks the row up by id, and tell decides whether
 * the entry is seen and enabled.
 */
#include "vyn/commands/dispatch/command_handler.h"

#include "core/app/dialog/font_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/layer/command_ids.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

constexpr struct {
    ULONG id;
    int dialog;
    int list = 0; ///< the page in front
} kDialogs[] = { { CmdFont, KxFontDlg::Id }, { CmdParagraph, KxParagraphDlg::Id }, { CmdLineSpacing, LineSpacingDialog },
    { CmdLineBreak, LineBreakDialog }, { CmdTypography, TypographyDialog }, { CmdBulletsNumber, BulletsNumberingDialog },
    { CmdMoreBullets, BulletsNumberingDialog, TxBulletList }, { CmdMoreNumber, BulletsNumberingDialog, TxNumberList } };

class KCommand_TextDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The search finds a row because the handler is registered from this same table.
        const auto *found = std::find_if(std::begin(kDialogs), std::end(kDialogs), [&](const auto &one) { return one.id == call.id; });
        // The two More commands open the same dialog as CmdBulletsNumber and differ only in this
        // number. 0 asks for no page, and then null is passed.
        int list = found->list;
        return runDialog(found->dialog, nullptr, list ? &list : nullptr) ? S_OK : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Diagrams choose their bullets themselves.
        const bool isOfList = call.id == CmdBulletsNumber || call.id == CmdMoreBullets || call.id == CmdMoreNumber;
        const bool suits = !isOfList || !selection::selectionHasSmartArt();
        item.setVisible(suits);
        item.setEnabled(suits && !textsToFormat(nullptr).isEmpty());
    }
};

}

static KCommand_TextDlg command(kDialogs, NeedsChange);
