// Commands of old files, tool bars and scripts whose counterpart doesn't exist on this system: they are known, and off.
#include "core/layer/command_ids.h"
#include "vyn/commands/dispatch/command_handler.h"

namespace {

class KCommand_EmptyCommand final : public CommandHandler {
public:
    KCommand_EmptyCommand(const NamedCommands &commands, bool isShown)
        : CommandHandler(commands)
        , m_isShown(isShown)
    {
    }

private:
    HRESULT run(const CommandCall &) override { return S_FALSE; }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(false); }
    bool isOffered(ULONG) const override { return m_isShown; }
    const bool m_isShown;
};

}

static KCommand_EmptyCommand shown({ "PDF2PPT", "PDF2Excel", "PDF2Word", "Photo2PDF" }, true);
static KCommand_EmptyCommand hidden({ "Packup", "MicrosoftScriptEditor", "TalvaneEquationEditor", "Reconvert", "RightsInfo" }, false);
