/*
 * Checks, with two presentations open, what people are told about commands that are off or
 * refused. The long test builds on its own steps: each insertion, selection and change of
 * protection stays for the checks after it, so their order matters.
 */
#include "vyn/application/windows/command_reasons.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_tree.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QClipboard>
#include <QGuiApplication>

TEST_F(WindowTest, whatAnotherProgramKeepsIsPrintedThere)
{
    for (KVPresentation *presentation : { first, second })
        presentation->protection().setKeptElsewhere();
    // The refusal comes only with the run: the button stays on, and runCommand answers S_FALSE
    // after a message.
    EXPECT_TRUE(stateOf(CommandCall::here(CmdPrint)).enabled);
    for (const uint32_t id : { CmdPrint, CmdSaveAs, CmdSaveasPicture }) {
        prepareTestAnswers({ AnswerOk });
        EXPECT_EQ(S_FALSE, runCommand(CommandCall::here(id)));
        // The message box uses up the prepared answer, so an empty list proves that it was shown.
        EXPECT_TRUE(qApp->property("testAnswers").toList().isEmpty()) << "people hear why";
    }
}

struct CommandReasons : WindowTest {
    static QString reason(uint32_t id) { return reasonOff(CommandCall::here(id)); }
};

TEST_F(CommandReasons, tellWhatPeopleCanDo)
{
    EXPECT_EQ("Click into a table first.", reason(CmdMergeCells));
    EXPECT_EQ("Select an object first.", reason(CmdBringToFront));
    EXPECT_EQ("There is nothing to undo.", reason(CmdUndo));
    QGuiApplication::clipboard()->clear();
    EXPECT_EQ("Copy something first.", reason(CmdPaste));
    QGuiApplication::clipboard()->setText("copied");
    EXPECT_EQ("What you copied can't be pasted here. Open the slide that it is for, and click on it.", reason(CmdPaste));
    // The new table is selected after this, so the advice to select an object no longer fits.
    tables::insert(2, 2);
    EXPECT_EQ("This doesn't work on what is selected.", reason(CmdBringToFront));
    EXPECT_EQ("Select a picture first.", reason(CmdPictureCrop));
    // One table is fewer than two shapes, so the row for CmdGroup answers and not the text about
    // tables.
    EXPECT_EQ("Select several objects first.", reason(CmdGroup));
    tables::insert(2, 2);
    drawing::ShapeTreeControl *drawn = CommandCall::here(CmdGroup).window->activePane()->GetShownShapeTreeControl();
    for (AbstractModel *shape : drawn->getShapeTree()->children())
        drawn->shapeSelection()->selectModel(shape, AddToSelection);
    EXPECT_EQ("Tables can't be grouped. Copy the table and choose Paste > Picture: that picture can be grouped.", reason(CmdGroup));
    // Both get the flags, whichever is in front; all but MayPrint stay set.
    for (KVPresentation *presentation : { first, second })
        presentation->protection().setFlags(~KPresDocProtection::MayPrint);
    EXPECT_EQ("The protection of this presentation forbids this.", reason(CmdPrint));
    first->Close(VARIANT_FALSE);
    second->Close(VARIANT_FALSE);
    EXPECT_EQ("Open a presentation first.", reason(CmdMergeCells));
}
