/*
 * Runs table commands in a test window through the same route as the user interface and checks the
 * table, the state of the buttons and the text afterwards. Each test inserts its own table, puts
 * the selection or the cursor where it needs it, and then sends commands, keys or both. Ranges are
 * written as first row, end row, first column, end column, with the ends exclusive.
 */
#include "core/layer/clipboard.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/shell/window/dialog_shell_for_tests.h"
#include "vyn/shell/window/window_for_tests.h"
#include "core/text/text_stream.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"

#include <QDialog>
#include <QMimeData>

namespace {

// These take the command as it would act on the current selection, so a test has to select first
// and ask afterwards.
struct TableCommands : WindowTest {
    static HRESULT run(uint32_t id, int value)
    {
        CommandValue argument(value);
        return runCommand(CommandCall::here(id, &argument));
    }
    static HRESULT run(uint32_t id) { return runCommand(CommandCall::here(id)); }
    static bool isOn(uint32_t id) { return stateOf(CommandCall::here(id)).checked; }
};

}

TEST_F(TableCommands, bordersComeAndGo)
{
    tables::insert(2, 2);
    tables::active()->selectCells({ 0, 2, 0, 2 });
    // Clears whatever borders a new table has, so that each command below starts from nothing.
    run(CmdNoBorders);
    EXPECT_TRUE(isOn(CmdNoBorders));
    EXPECT_EQ(S_FALSE, run(CmdNoBorders));
    for (const uint32_t id : { CmdAllBorders, CmdOutsideBorders, CmdInsideBorders, CmdTopBorders, CmdBottomBorders, CmdLeftBorders,
             CmdInsideVerticalBorders, CmdDiagonalUpBorders }) {
        // The first run draws and the second erases, which leaves the table bare for the next
        // command. The button for no borders has to show the opposite each time.
        for (const bool on : { true, false }) {
            run(id);
            EXPECT_EQ(on, isOn(id)) << id;
            EXPECT_NE(on, isOn(CmdNoBorders)) << id;
        }
    }
    // Lines in another width are a wish for that width.
    for (const uint32_t id : { CmdBottomBorders, CmdOutsideBorders }) {
        // Number 3 is 1 point and 6 is 3 points. The first run draws at 1 point, the second finds
        // visible lines of another width and redraws them, and the third takes them away.
        run(CmdTableBorderWidth, 3);
        run(id);
        run(CmdTableBorderWidth, 6);
        run(id);
        EXPECT_TRUE(isOn(id));
        run(id);
        EXPECT_FALSE(isOn(id));
    }
    // The widths are numbered 0 to 8, so 9 is the first that is refused. The pen stays as it was
    // then.
    EXPECT_EQ(E_INVALIDARG, run(CmdTableBorderWidth, 9));
}

TEST_F(TableCommands, columnsOfTextFillTheSelectedTable)
{
    tables::insert(2, 2);
    objtable::VynObjTableControl *control = tables::active();
    // Selects the table as a shape, without any cells; the next line makes sure of that, since
    // pasting into selected cells would be another case.
    ASSERT_EQ(S_OK, selectShapes({ control->table()->frame() }, true));
    ASSERT_TRUE(control->selectedCells().isEmpty());
    const int shapes = selection::page()->getShapeTree()->childCount();
    auto *data = new QMimeData;
    data->setText("a\tb\tc\nd\te\tf\n");
    zav_io::ClipboardManager::Instance()->getClipboard()->setData(data);
    run(CmdPaste);
    EXPECT_EQ(shapes, selection::page()->getShapeTree()->childCount());
    // The table had two columns and has to grow to three. The line break at the end of the pasted
    // text must not add a third row.
    EXPECT_EQ("a\tb\tc\nd\te\tf", plainTextOf(control->table(), control->table()->wholeRange()).toStdString());
}

TEST_F(TableCommands, aMergedCellCountsAsOneColumn)
{
    const auto isPossible = [](uint32_t id) { return stateOf(CommandCall::here(id)).enabled; };
    tables::insert(2, 4);
    // Three of the four cells in the first row become one. An insert beside it has to add one
    // column, making 5, and not three.
    tables::active()->selectCells({ 0, 1, 0, 3 });
    run(CmdMergeCells);
    for (const uint32_t id : { CmdInsertColumnsLeft, CmdInsertColumnsRight }) {
        run(id);
        EXPECT_EQ(5, tables::active()->table()->getColCount()) << id;
        // Takes back the new column but keeps the merge, and puts the cursor into the merged cell
        // again for the other direction.
        second->Undo(1);
        tables::active()->editCell(0, 0);
    }
    run(CmdSelectTable);
    for (const uint32_t id : { CmdInsertRowsAbove, CmdMergeCells, CmdSelectColumn })
        EXPECT_FALSE(isPossible(id)) << id;
    EXPECT_TRUE(isPossible(CmdDistributeRowsEvenly));
}

TEST_F(TableCommands, theMenuOfACellSavesAPictureOfTheTable)
{
    const auto isPossible = [] { return stateOf(CommandCall::here(CmdSaveasPicture)).enabled; };
    tables::insert(2, 2);
    tables::active()->editCell(0, 0);
    // Without text being edited the first expectation would only repeat the second one.
    ASSERT_TRUE(selection::editedText());
    EXPECT_TRUE(isPossible());
    run(CmdSelectTable);
    EXPECT_TRUE(isPossible());
}

TEST_F(TableCommands, whatIsTypedAfterInsertingGoesIntoTheNewCells)
{
    tables::insert(3, 2);
    // Merges the first column over its three rows. The cursor then goes to row 1 of the other
    // column, so the new row gets number 2, and the typed letter has to land there and nowhere
    // else in that column.
    tables::active()->selectCells({ 0, 3, 0, 1 });
    run(CmdMergeCells);
    tables::active()->editCell(1, 1);
    run(CmdInsertRowsBelow);
    static_cast<KVPane *>(selection::view())->OnWideChar('x');
    objtable::TableGraphic *table = tables::active()->table();
    ASSERT_EQ(4, table->getRowCount());
    for (int row = 0; row < 4; ++row) {
        // A cell may have no text frame or stream yet; that counts as empty.
        const auto *frame = table->cellAt(row, 1)->textFrame();
        const auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
        EXPECT_EQ(row == 2 ? "x" : "", text ? text->text().trimmed().toStdString() : std::string()) << row;
    }
}

TEST_F(TableCommands, afterSplittingACellTheNextKeysFillTheNewOne)
{
    tables::insert(1, 1);
    tables::active()->editCell(0, 0);
    auto *view = static_cast<KVPane *>(selection::view());
    view->OnWideChar('1');
    DialogShell shell;
    program->application->setShellApplication(&shell);
    // Accepts the dialog with the values it opens with, which are expected to make two columns.
    const KDialogScript confirm = [](QDialog *dialog) { dialog->accept(); };
    prepareTestAnswers({ QVariant::fromValue(confirm) });
    run(CmdSplitCells);
    // The dialog shell is a local of this test. It is replaced before the first ASSERT, which may
    // leave the function early, so the application keeps no pointer to it.
    program->application->setShellApplication(&program->shell);
    const objtable::TableGraphic *table = tables::active()->table();
    ASSERT_EQ(2, table->getColCount());
    // The cursor is still behind the 1 in the first cell, which gives 12; Tab then leads to the
    // cell that the split made.
    view->OnWideChar('2');
    view->OnKeyboard(KeyDown, KeyTab, 0);
    view->OnWideChar('3');
    for (const auto &[column, wanted] : { std::pair { 0, "12" }, { 1, "3" } }) {
        const auto *frame = table->cellAt(0, column)->textFrame();
        EXPECT_EQ(wanted, frame && frame->textstream() ? frame->textstream()->text().trimmed().toStdString() : std::string());
    }
}

TEST_F(TableCommands, marginsAreThoseOfAllSelectedCells)
{
    tables::insert(2, 2);
    EXPECT_TRUE(isOn(CmdTextMarginNormalEvenly));
    // Margins that are there already are answered with S_FALSE.
    EXPECT_EQ(S_FALSE, run(CmdTextMarginNormalEvenly));
    EXPECT_EQ(S_OK, run(CmdTextMarginWideEvenly));
    EXPECT_TRUE(isOn(CmdTextMarginWideEvenly));
    EXPECT_FALSE(isOn(CmdTextMarginNormalEvenly));
    // A single undo has to bring back the normal margins, in the table and on the button.
    second->Undo(1);
    EXPECT_TRUE(isOn(CmdTextMarginNormalEvenly));
}
