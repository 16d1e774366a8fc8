/*
 * Opens the task panes and dialogs for formatting, designs and other galleries. Two tables lead
 * from a command to its dialog or pane, and the same tables name the commands when the handlers
 * are built at the end, so the lookups find a row for each command that arrives. Nothing here
 * changes the document itself, apart from the background command, which first clears the
 * selection.
 */
#include "vyn/commands/dispatch/command_handler.h"

#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/edit/drawing_session.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/application.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"

namespace {

// Fails when there is no container of panes, as without a window that has one. Otherwise the pane
// is brought to the front, and success means no more than that.
HRESULT showTaskPane(int type)
{
    KxTaskPaneContainer *panes = taskPanes();
    if (!panes)
        return E_FAIL;
    panes->activateItem(type);
    return S_OK;
}

class KCommand_FormatObject final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override { return showTaskPane(PaneFormat); }
};

class KCommand_BackgroundDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    /// The pane is about the background as soon as no shape is selected.
    HRESULT run(const CommandCall &) override
    {
        // The selection must go before the pane opens, or the pane would come up for the selected
        // shape. Without a selection object this step is skipped and the pane opens all the same.
        if (const auto selected = zbase::queryInterface<IKSelection>(KVApplication::getInstance()->activeSelection()))
            selected->CancelSelection();
        return showTaskPane(PaneFormat);
    }
};

/// What people may also do in a dialog that Cancel takes back.
constexpr struct {
    // Several commands may share one dialog: lines, arrows and patterned lines all lead to
    // FormatShapeDialog.
    ULONG id;
    int dialog;
} kDialogs[] = { { CmdFillEffects, FillEffectsDialog }, { CmdPatternedLines, FormatShapeDialog }, { CmdMoreLines, FormatShapeDialog },
    { CmdMoreArrows, FormatShapeDialog }, { CmdFormatWordArt, FormatShapeDialog }, { CmdFormatting, FormatShapeDialog },
    { CmdEditWordArtText, WordArtTextDialog } };

class KCommand_FormatDialog final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The result is used without a test for the end of the table. That holds because the
        // handler is registered with kDialogs and nothing else; a command added to it by another
        // way would need a row here.
        const auto *found = std::find_if(std::begin(kDialogs), std::end(kDialogs), [&](const auto &one) { return one.id == call.id; });
        // Any answer but 0 counts as success, so this doesn't tell whether people confirmed.
        return runDialog(found->dialog, nullptr) ? S_OK : E_FAIL;
    }
};

/// Asks for borders, fill and margins of the selected cells.
class KCommand_FormatTable final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // A writable array and not a pointer to a literal, since the dialog takes its user data as
        // a pointer that isn't const. It lives until runDialog returns.
        char page[] = "setCurrentWidget(textBox)";
        // Custom text margins open the page with the text box in front. For borders and fill null
        // is passed, and the dialog chooses its page itself.
        return runDialog(FormatTableDialog, nullptr, call.id == CmdTextMarginCustomEvenly ? page : nullptr) ? S_OK : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(tables::canChange()); }
};

/// Galleries that stay open, and the slides of other files.
constexpr struct {
    // One pane may serve several commands, as PaneSlideDesign does for designs and themes.
    ULONG id;
    int pane;
} kGalleries[] = { { CmdSlideDesign, PaneSlideDesign }, { CmdThemes, PaneSlideDesign }, { CmdTableStyle, PaneTableStyles }, { CmdColorScheme, PaneColorSchemes }, { CmdSlideTransition, PaneSlideTransition }, { CmdAnimationSchemes, PaneAnimationSchemes },
    { CmdAnimationDeleteOption, PaneCustomAnimation }, { CmdCustomAnimationActivate, PaneCustomAnimation }, { CmdInsertClipArt, PaneClipArt }, { CmdMoreDynamicShape, PaneShapes },
    { CmdNewSlideFromFiles, PaneReuseSlides } };

class KCommand_GalleryPane final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // As with the dialogs, the row is taken without a test, because kGalleries is the only
        // source of the names that this handler gets.
        return showTaskPane(std::find_if(std::begin(kGalleries), std::end(kGalleries), [&](const auto &one) { return one.id == call.id; })->pane);
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        IKVynView *view = selection::view();
        // Clip art and shapes need a slide to be put on, which the sorter doesn't offer.
        const bool drawsShapes = view && view->GetKind() != SorterView && selection::slide();
        // Each extra condition concerns only its own commands. In the sorter, for example, clip
        // art is disabled while transitions stay enabled; table styles depend on tables::canChange
        // alone.
        item.setEnabled((call.id != CmdTableStyle || tables::canChange())
            && ((call.id != CmdInsertClipArt && call.id != CmdMoreDynamicShape) || drawsShapes));
    }
};

}

static KCommand_GalleryPane galleries(kGalleries, NeedsChange);
static KCommand_FormatObject object({ "FormatObject" }, NeedsChange | NeedsShapes);
static KCommand_BackgroundDlg background({ "Background" }, NeedsChange | NeedsPage);
// No needs are passed here: tell asks tables::canChange, which decides for both commands.
static KCommand_FormatTable table({ "BordersFill", "TextMarginCustomEvenly" });
static KCommand_FormatDialog dialogs(kDialogs, NeedsChange | NeedsShapes);
