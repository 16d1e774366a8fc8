/*
 * Moves backwards and forwards through the history of the active document and supplies the list of
 * steps to choose from. Two static objects of one class do this, and a flag decides whether they
 * call the undo or the redo side of the transaction tool. Running a command reads the names of the
 * steps, moves through the history, brings the result into view and then speaks the name of the
 * furthest step taken.
 */
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

#include "core/app/speech/speech.h"
#include "core/base/memory.h"
#include "core/base/parameters.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/transaction.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_control.h"
#include "vyn/automation/shapes/shape_actions.h"

#include <QCoreApplication>

namespace {

/// With a large zoom what was taken back may lie out of sight, and people would take back more.
void showSelection()
{
    // Without a text being edited the selected shapes are scrolled to; otherwise the editor is
    // told that its selection moved.
    const drawing::TextFrameControl *edited = selection::editedText();
    if (!edited)
        scrollToUnseen(selection::shapes());
    else if (auto *editor = dynamic_cast<IKTextEditEx *>(edited->getFilterHelper()))
        editor->OnSelectionMoved();
}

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
        // No tool or a negative index changes nothing and still counts as success.
        if (!tool || index < 0)
            return S_OK;
        // The names must be read before the history moves, as the steps then leave this list.
        // Index 2 asks for three names and takes three steps, so the last name is the one that was
        // chosen.
        const QStringList steps = names(tool, index + 1);
        m_back ? tool->Undo(0, index + 1) : tool->Redo(0, index + 1);
        showSelection();
        if (!steps.isEmpty())
            speech::say((m_back ? QCoreApplication::translate("Undo", "Undo %1") : QCoreApplication::translate("Undo", "Redo %1")).arg(steps.last()));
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
        const QStringList steps = tool ? names(tool, MostSteps) : QStringList();
        m_names.clear();
        for (const QString &step : steps)
            m_names.addString(step);
        // The item gets a pointer, so the list is a member that outlives this call.
        item->setStringList(&m_names);
        return steps.isEmpty() ? NotHandled : S_OK;
    }

private:
    /// The latest first.
    QStringList names(IKTextTransactionTool *tool, int most) const
    {
        BSTR *names = nullptr;
        int count = 0;
        QStringList steps;
        if (FAILED(m_back ? tool->GetUndoList(&names, most, &count) : tool->GetRedoList(&names, most, &count)))
            return steps;
        // The strings are freed one by one before the array that holds their pointers.
        for (int i = 0; i < count; ++i) {
            steps.append(QString::fromUtf16(names[i]));
            SysFreeString(names[i]);
        }
        CoTaskMemFree(names);
        return steps;
    }

    const bool m_back;
    const NamedText m_possible, m_impossible;
    KROStringsImpl m_names;
};

}

static KCommand_Undo back({ "Undo", "UndoList" }, true, "Undo", "Can't Undo");
static KCommand_Undo forward({ "Redo", "RedoList" }, false, "Redo", "Can't Redo");
