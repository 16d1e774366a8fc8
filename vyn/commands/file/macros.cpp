// Macros, their security and add-ins.
#include "vyn/commands/file/macros.h"

#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"

#include <QCoreApplication>

namespace {

// The English words are the key for the translation and are shown as they are when there is none.
QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vynuil", source);
}

class KCommand_MacroDialog final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The three commands for add-ins share one dialog. What isn't named here, such as
        // CmdMacroMenu, CmdRunMacro and CmdDevelopEditor, opens the dialog of macros.
        const int dialog = call.id == CmdSecurity ? MacroSecurityDialog : call.id == CmdAddIns || call.id == CmdCOMAddIns || call.id == CmdJSAddIns ? AddInsDialog : MacrosDialog;
        runDialog(dialog, nullptr);
        // Whatever people do in the dialog, the command counts as done.
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Only these two get a caption here; the other commands keep theirs.
        if (call.id == CmdRunMacro)
            item.setCaption(wstr(text("JS Macros")));
        else if (call.id == CmdDevelopEditor)
            item.setCaption(wstr(text("Qiv Macro Editor")));
    }
};

/// Press it once to begin and once more to end.
class KCommand_RecordMacro final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        IKMacroEngine *engine = KMacroStore::instance().engine();
        if (!engine)
            return E_FAIL;
        if (!engine->isRecording())
            return engine->startRecording();
        // What is recorded ends here, whatever people answer.
        const QString lines = engine->stopRecording(QStringLiteral("$name"));
        // Only a suggestion that people can change: with two macros recorded so far it is
        // "Macro3".
        QString name = text("Macro") + QString::number(KMacroStore::instance().recordedCount() + 1);
        // Cancelling drops the recorded lines; they aren't kept anywhere else here.
        if (!KxInputBoxDlg::getText(KxApplication::currentMainWindow(), text("Record Macro"), text("Name of the macro:"), &name))
            return S_FALSE;
        return KMacroStore::instance().keepRecorded(name, lines);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Unlike run, this asks for knownEngine and takes null as not recording, so the button
        // then offers to begin.
        IKMacroEngine *engine = KMacroStore::instance().knownEngine();
        const bool isRecording = engine && engine->isRecording();
        item.setChecked(isRecording);
        // Caption and check mark come from the same answer, and the next press does what the
        // caption says.
        item.setCaption(wstr(isRecording ? text("Stop Recording") : text("Record Macro")));
    }
};

}

static KCommand_MacroDialog dialog({ "MacroMenu", "Security", "AddIns", "COMAddIns", "JSAddIns", "RunMacro", "DevelopEditor" });
static KCommand_RecordMacro record({ "RecordMacro" }, NeedsPage);
