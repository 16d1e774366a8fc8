#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

#include "core/base/memory.h"
#include "core/base/parameters.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/transaction.h"

namespace {

/// Backwards or forwards in the history of the active document.
class KCommand_Undo : public CommandHandler {
public:
    KCommand_Undo(const NamedCommands &commands, bool back, const NamedText &possible, const NamedText &impossible)
        : CommandHandler(commands)
        , m_back(back)
        , m_possible(possible)
        , m_impossible(impossible)
    {
    }

    HRESULT run(const CommandCall &call) override
    {
        IKTextTransactionTool *tool = selection::transactionTool();
        // Chosen in the list; 0 is the latest step.
        const int index = call.id == CmdUndoList || call.id == CmdRedoList ? call.number(StateIndex, 0) : 0;
        if (tool && index >= 0)
            m_back ? tool->Undo(0, index + 1) : tool->Redo(0, index + 1);
        return S_OK;
    }

    void tell(const CommandCall &, ICommandItem &item) override
    {
        IKTextTransactionTool *tool = selection::transactionTool();
        const bool can = tool && (m_back ? tool->GetUndoCount() : tool->GetRedoCount()) > 0;
        item.setEnabled(can);
        item.setCaption(wstr((can ? m_possible : m_impossible).text()));
    }

    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        constexpr int MostSteps = 150;
        IKTextTransactionTool *tool = selection::transactionTool();
        BSTR *names = nullptr;
        int count = 0;
        if (!tool
            || FAILED(m_back ? tool->GetUndoList(&names, MostSteps, &count) : tool->GetRedoList(&names, MostSteps, &count)))
            return NotHandled;
        m_names.clear();
        for (int i = 0; i < count; ++i) {
            m_names.addString(names[i]);
            SysFreeString(names[i]);
        }
        CoTaskMemFree(names);
        item->setStringList(&m_names);
        return count ? S_OK : NotHandled;
    }

private:
    const bool m_back;
    const NamedText m_possible, m_impossible;
    KROStringsImpl m_names;
};

}

static KCommand_Undo back({ "Undo", "UndoList" }, true, "Undo", "Can't Undo");
static KCommand_Undo forward({ "Redo", "RedoList" }, false, "Redo", "Can't Redo");
