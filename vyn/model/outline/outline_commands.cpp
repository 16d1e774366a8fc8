/*
 * Turns the indent commands into presses of Tab in the text editor and declines a few formatting
 * commands by their ids.
 */
#include "vyn/model/outline/outline_commands.h"

#include "core/layer/command_ids.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"

#include <algorithm>

bool KVynOutLineDgTxCmds::takes(ULONG id) const
{
    static constexpr ULONG others[] = { CmdCharacterSpacing, CmdCharacterSpacingCustom, CmdTextDirection, CmdFontAlignment, CmdBaseLine };
    return std::find(std::begin(others), std::end(others), id) == std::end(others);
}

static KTxFilterHelper *editorOf(const KDgTxCmds *commands)
{
    const auto *control = static_cast<const drawing::TextFrameControl *>(commands->control());
    return control->getTextEditFilter() ? control->getTextEditFilter()->existingHelper() : nullptr;
}

HRESULT KVynOutLineDgTxCmds::Levels::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *)
{
    KTxFilterHelper *editor = editorOf(m_cmds);
    // Shift tells the two directions apart: CmdDecreaseIndent sends Shift+Tab, every other id
    // plain Tab. Without an editor nothing is sent and the command fails.
    return editor ? editor->OnKeyBoard(KeyDown, KeyTab, id == CmdDecreaseIndent ? ZAV_ShiftState(ShiftKey) : 0, 0) : E_FAIL;
}

HRESULT KVynOutLineDgTxCmds::Levels::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    if (!item)
        return NotHandled;
    item->setVisible(true);
    // The pointer serves as the flag: the item stays visible but greyed while there is no editor
    // that could receive the key.
    item->setEnabled(editorOf(m_cmds));
    return S_OK;
}
