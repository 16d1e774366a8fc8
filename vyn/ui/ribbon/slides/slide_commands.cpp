/*
 * Two commands that fit general ones to this program. The first picks what a new slide means from
 * the kind of the active view and then clicks itself as that command. The second takes the length
 * of the undo list from the settings and sends the chosen steps through the command route instead
 * of running them itself.
 */
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/undo_command.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

/// A new slide, or a new master where those are shown.
class KxVynShortcut_Ctrl_M : public KxLegacyTriggerCommand {
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    void onTriggered() override
    {
        IKVynView *view = selection::view();
        // Without a view the kind becomes -1, which ends in the default branch and does nothing.
        // The name of the command is set at each trigger, because the view may have changed since
        // the last one.
        switch (view ? view->GetKind() : -1) {
        case ThumbnailsView:
        case SlideView:
        case NotesView:
        case OutlineView:
        case SorterView:
        case NotesPageView:
            setZavCmd(QStringLiteral("NewSlide"));
            return click();
        case MasterThumbnailsView:
        case MasterView:
            setZavCmd(QStringLiteral("NewSlideMaster"));
            return click();
        default:
            return;
        }
    }
};

const KCommandRegistration<KxVynShortcut_Ctrl_M, KxMainWindow> newSlide(u"KxVynShortcut_Ctrl_M");
/// Offers as many steps as people keep.
class KxVynUndoListCommand : public KxUndoListCommand {
public:
    using KxUndoListCommand::KxUndoListCommand;
    // Falls back to the limit of the base class while there is no program or no settings.
    int maximalSteps() const override
    {
        KVApplication *program = KVApplication::getInstance();
        IKSettings *settings = program ? program->settings() : nullptr;
        return settings ? settings->number(Setting::MaxUndoStep) : KxUndoListCommand::maximalSteps();
    }
    /// As all commands, so that whoever draws something hears of it.
    void runSteps(int count) override
    {
        // The command wants the place of the last step, counted from 0: three steps are sent as 2.
        // The value lies on the stack and is passed by address, so it has to live until runCommand
        // returns.
        CommandValue latest(count - 1);
        runCommand(CommandCall::here(isRedo() ? CmdRedoList : CmdUndoList, &latest));
    }
};

const KCommandRegistration<KxVynUndoListCommand, KxMainWindow> undo(u"KxVynUndoListCommand");

}
