// Commands of old files, tool bars and scripts whose counterpart doesn't exist on this system: they are known, and off.
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"

namespace {

class KCommand_EmptyCommand final : public CommandHandler {
public:
    explicit KCommand_EmptyCommand(bool isShown)
        : m_isShown(isShown)
    {
    }

private:
    HRESULT run(const CommandCall &) override { return S_FALSE; }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(m_isShown);
        item.setEnabled(false);
    }
    const bool m_isShown;
};

}

CommandRows unavailableCommands()
{
    static KCommand_EmptyCommand shown(true), hidden(false);
    CommandRows rows;
    for (const CommandId id : { CmdPDF2PPT, CmdPDF2Excel, CmdPDF2Word, CmdPhoto2PDF, CmdFlashFile })
        rows.push_back({ CommandRow::MainWindow, id, { StateVisible, StateEnabled }, &shown });
    for (const CommandId id : { CmdPackup, CmdMicrosoftScriptEditor, CmdTalvaneEquationEditor, CmdReconvert, CmdRestrictPermission, CmdUnrestrictedAccess, CmdRestrictedAccess,
             CmdManageCredentials, CmdRightsInfo })
        rows.push_back({ CommandRow::MainWindow, id, { StateVisible, StateEnabled }, &hidden });
    return rows;
}
