/*
 * Carries out commands on tables: inserting them, changing their rows, columns and cells,
 * selecting parts, and setting cell sizes or the default style. Handlers find the table through
 * tables::active() and take its cells from tables::cells(). Edits of the grid go through
 * tables::change(), which runs them and then selects the range they return, so a handler that
 * wants a caret instead places it after that call. Ranges are half-open: endRow and endCol lie one
 * past the last cell.
 */
#include "vyn/commands/tables/tables.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/table_borders.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_count_limits.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_selection.h"

#include <cstdlib>

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

// The most rows, and the most columns, that the dialogs are told to offer. tables::insert checks
// sizes by itself with isTableSize.
constexpr int MostLines = 75;

/// Empty when people changed their mind.
QSize askForSize(tables::SizeDialog dialog, const QSize &most)
{
    // A QSize holds columns as its width and rows as its height, while the helper takes rows
    // first. Keep the two orders apart here and in the callers.
    KVynDlgCellCountLimitHelper limits;
    limits.updateMaxRowAndCol(unsigned(most.height()), unsigned(most.width()));
    return runDialog(dialog, nullptr, &limits) == DialogConfirmed ? QSize(int(limits.getUserCol()), int(limits.getUserRow()))
                                                                  : QSize();
}

/// Changes the grid and selects what came of it.
struct GridEdit {
    // Compared with the low 16 bits of the command's id.
    ULONG id;
    NamedText name;
    // Returns the range to select afterwards; an empty one keeps the selection.
    Range (*edit)(TableGraphic *, const Range &);
    // Asked with the same range that edit would get, after canEdit has made sure of a table that
    // may be changed.
    bool (*can)(const TableGraphic *, const Range &);
};

// For edits that need no more than what canEdit asks of them all.
bool always(const TableGraphic *, const Range &)
{
    return true;
}
// A single row has nothing to share its height with. When one cell is selected, cellsFor has
// already widened the range to the whole table, so the command stays available there.
bool severalRows(const TableGraphic *, const Range &cells)
{
    return cells.rowCount() > 1;
}
bool severalColumns(const TableGraphic *, const Range &cells)
{
    return cells.colCount() > 1;
}

/// As many as are selected; a merged cell counts as one.
Range addRows(TableGraphic *table, Range cells, TableSide side)
{
    // A lone merged cell is cut down to its edge row on the side of the insertion. If it covers
    // rows 2 to 4 (firstRow 2, endRow 5), Before leaves row 2 and After leaves row 4, so one row
    // is the measure and not three. The range is a copy, so the caller's stays whole.
    if (table->cellsIn(cells).size() == 1)
        side == TableSide::Before ? cells.endRow = cells.firstRow + 1 : cells.firstRow = cells.endRow - 1;
    return insertRows(table, cells, side);
}
Range addColumns(TableGraphic *table, Range cells, TableSide side)
{
    // The same for columns: the first one is kept for Before, the last one for After.
    if (table->cellsIn(cells).size() == 1)
        side == TableSide::Before ? cells.endCol = cells.firstCol + 1 : cells.firstCol = cells.endCol - 1;
    return insertColumns(table, cells, side);
}

/// The cell that took the place of the deleted ones, or the one before them when they were the last.
Range afterDeleting(TableGraphic *table, int row, int column)
{
    // Called after the deletion, so the counts are the new ones. With rows 3 and 4 of five
    // deleted, three are left and row 3 becomes min(3, 2) = 2. The checks in kEdits leave at least
    // one row and column, which keeps the index from falling to -1.
    return table->area(qMin(row, table->getRowCount() - 1), qMin(column, table->getColCount() - 1));
}

// Left and right are what the user sees, Before and After follow the column index. In a
// right-to-left table the two run against each other, so the column commands swap the side.
const GridEdit kEdits[] = {
    { CmdInsertColumnsLeft, "Insert Columns to the Left",
        [](TableGraphic *table, const Range &cells) { return addColumns(table, cells, table->uses(RightToLeft) ? TableSide::After : TableSide::Before); },
        always },
    { CmdInsertColumnsRight, "Insert Columns to the Right",
        [](TableGraphic *table, const Range &cells) { return addColumns(table, cells, table->uses(RightToLeft) ? TableSide::Before : TableSide::After); }, always },
    { CmdInsertRowsAbove, "Insert Rows Above",
        [](TableGraphic *table, const Range &cells) { return addRows(table, cells, TableSide::Before); }, always },
    { CmdInsertRowsBelow, "Insert Rows Below",
        [](TableGraphic *table, const Range &cells) { return addRows(table, cells, TableSide::After); }, always },
    { CmdDeleteColumns, "Delete Columns",
        [](TableGraphic *table, const Range &cells) {
            deleteColumns(table, cells.firstCol, cells.endCol);
            return afterDeleting(table, 0, cells.firstCol);
        },
        [](const TableGraphic *table, const Range &cells) { return cells.colCount() < table->getColCount(); } },
    { CmdDeleteRows, "Delete Rows",
        [](TableGraphic *table, const Range &cells) {
            deleteRows(table, cells.firstRow, cells.endRow);
            return afterDeleting(table, cells.firstRow, 0);
        },
        [](const TableGraphic *table, const Range &cells) { return cells.rowCount() < table->getRowCount(); } },
    { CmdMergeCells, "Merge Cells", mergeCells, canMergeCells },
    { CmdDistributeRowsEvenly, "Distribute Rows Evenly",
        [](TableGraphic *table, const Range &cells) {
            // Sizes change but no cell moves, so the empty range keeps the selection.
            distributeRows(table, cells.firstRow, cells.endRow);
            return Range();
        },
        severalRows },
    { CmdDistributeColumnsEvenly, "Distribute Columns Evenly",
        [](TableGraphic *table, const Range &cells) {
            distributeCols(table, cells.firstCol, cells.endCol);
            return Range();
        },
        severalColumns },
};

/// A merged cell may reach into new rows and columns. Selected with them, it would take what is typed.
void writeInNewCells(VynObjTableControl *control, const Range &added)
{
    // Nothing to do when no merged cell reaches across the border of the new range: expanding it
    // changes nothing, and the selection made by tables::change can stay.
    const TableGraphic *table = control->table();
    if (added.isEmpty() || table->expanded(added) == added)
        return;
    // Goes through the new range row by row and puts the caret into the first cell that lies
    // wholly inside. With three columns, i = 4 is the second row and second column. If every cell
    // reaches out of the range, the selection stays.
    for (int i = 0; i < added.rowCount() * added.colCount(); ++i) {
        const int row = added.firstRow + i / added.colCount(), column = added.firstCol + i % added.colCount();
        const Range cell = table->area(row, column);
        if (cell.intersected(added) == cell)
            return control->placeCaret(row, column, true);
    }
}

bool distributes(const GridEdit &edit)
{
    return edit.id == CmdDistributeRowsEvenly || edit.id == CmdDistributeColumnsEvenly;
}

/// Sizes are shared out among all rows when a single cell is selected.
Range cellsFor(const GridEdit &edit, VynObjTableControl *control)
{
    // tables::cells gives the whole table when no cells are selected, so distributing also works
    // with only the frame selected.
    const Range cells = tables::cells(control);
    return distributes(edit) && control->table()->cellsIn(cells).size() == 1 ? control->table()->wholeRange() : cells;
}

/// The frame alone doesn't say which rows and columns are meant.
bool canEdit(const GridEdit &edit, VynObjTableControl *control)
{
    // The order matters: control may be null, and canChange() is what rules that out before it is
    // used.
    return tables::canChange() && (distributes(edit) || !control->selectedCells().isEmpty())
        && edit.can(control->table(), cellsFor(edit, control));
}

class GridCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static const GridEdit &editOf(ULONG id)
    {
        // The result is used without a test for the end, so each id this handler gets needs an
        // entry in kEdits. The low 16 bits alone are compared.
        return *std::find_if(
            std::begin(kEdits), std::end(kEdits), [id](const GridEdit &edit) { return edit.id == (id & 0xFFFF); });
    }
    HRESULT run(const CommandCall &call) override
    {
        const GridEdit &edit = editOf(call.id);
        VynObjTableControl *control = tables::active();
        if (!canEdit(edit, control))
            return E_FAIL;
        // Kept outside the edit because the choice of caret below needs it. If the edit doesn't
        // run, it stays empty and no caret is placed.
        Range after;
        tables::change(edit.name,
            [&](TableGraphic *table, const Range &) { return after = edit.edit(table, cellsFor(edit, control)); });
        // People go on typing: over the joined texts, or behind the text that moved up.
        const bool isSingle = !after.isEmpty() && control->table()->cellsIn(after).size() == 1;
        // tables::change has selected the result by now, and these calls replace that selection.
        // The last branch takes the insert commands as a range of ids, so it depends on their
        // numbers and not on their order in kEdits.
        if (isSingle && edit.id == CmdMergeCells)
            control->editCell(after.firstRow, after.firstCol);
        else if (isSingle && (edit.id == CmdDeleteRows || edit.id == CmdDeleteColumns))
            control->placeCaret(after.firstRow, after.firstCol, true);
        else if (edit.id >= CmdInsertColumnsLeft && edit.id <= CmdInsertRowsBelow)
            writeInNewCells(control, after);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const GridEdit &edit = editOf(call.id);
        item.setEnabled(canEdit(edit, tables::active()));
    }
};

class SplitCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        VynObjTableControl *control = tables::active();
        if (!tables::canChange())
            return E_FAIL;
        // As many parts as the table still has room for.
        const TableGraphic *table = control->table();
        // Never empty for a table with cells, so the counts can be divisors below.
        const Range cells = tables::cells(control);
        // Splitting each selected line into n parts adds n - 1 lines for each. With 5 columns, 2
        // of them selected, (75 - 5) / 2 + 1 = 36 parts: 2 * 35 new columns fill the table up to
        // 75. In a table beyond the limit the result would fall below 1, so it is held there.
        const auto most = [](int all, int selected) { return std::max((MostLines - all) / selected + 1, 1); };
        const QSize parts = askForSize(tables::SplitCellsDialog,
            { most(table->getColCount(), cells.colCount()), most(table->getRowCount(), cells.rowCount()) });
        // A cancelled dialog gives an empty size, and one part each way changes nothing; neither
        // reaches the edit.
        if (parts.isEmpty() || parts == QSize(1, 1))
            return S_FALSE;
        // Asked before the edit, because tables::change selects the new cells afterwards.
        const bool wasWriting = selection::editedText();
        const HRESULT hr = tables::change("Split Cell", [parts](TableGraphic *table, const Range &cells) {
            return splitCellsUxV(table, cells, parts.height(), parts.width());
        });
        // Selected with the new cells, the text would go with the first letter that is typed.
        if (wasWriting)
            control->placeCaret(cells.firstRow, cells.firstCol, true);
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(tables::canChange()); }
};

class SelectCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        VynObjTableControl *control = tables::active();
        if (!control)
            return E_FAIL;
        // Stretched in one direction only: a cell in row 2, column 1 of a table with four rows
        // becomes rows 0 to 3 of column 1 for the column command.
        Range cells = tables::cells(control);
        const Range whole = control->table()->wholeRange();
        if (call.id == CmdSelectTable) {
            // Writing in a cell ends first; then the table as a whole is selected instead of
            // cells.
            control->endCellTextEditing();
            control->tableSelection()->selectModel(control->table(), ReplaceSelection);
            return S_OK;
        }
        if (call.id == CmdSelectColumn)
            cells.firstRow = 0, cells.endRow = whole.endRow;
        else
            cells.firstCol = 0, cells.endCol = whole.endCol;
        control->selectCells(cells);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        VynObjTableControl *control = tables::active();
        // Uses selectedCells() and not tables::cells(), so the commands are off when only the
        // frame is selected. Without a control both ranges are empty, which also turns them off.
        const Range cells = control ? control->selectedCells() : Range(), whole = control ? control->table()->wholeRange() : Range();
        const bool isWhole = (call.id & 0xFFFF) == CmdSelectColumn ? cells.rowCount() == whole.rowCount()
            : (call.id & 0xFFFF) == CmdSelectRow                   ? cells.colCount() == whole.colCount()
                                                              : false;
        item.setEnabled(!cells.isEmpty() && !isWhole);
    }
};

/// Heights and widths of the selected cells, in twips.
class CellSizeCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const int size = call.number(StateValue, 0);
        if (!tables::canChange() || size <= 0)
            return E_FAIL;
        // A twip is 635 EMU, so 1440 twips, one inch, become 914400.
        const int emu = size * EmuPerTwip;
        return tables::change("Resize Object", [&](TableGraphic *table, const Range &cells) {
            if (call.id == CmdCellHeight)
                setRowsHeight(table, cells.firstRow, cells.endRow, emu);
            else
                setColsWidth(table, cells.firstCol, cells.endCol, emu);
            return Range();
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        VynObjTableControl *control = tables::active();
        item.setEnabled(tables::canChange());
        if (!control)
            return;
        // The positions read below come from the layout, so it has to be up to date first.
        control->table()->ensureLayout();
        const Range cells = tables::cells(control);
        const bool isHeight = (call.id & 0xFFFF) == CmdCellHeight;
        const std::vector<int> &lines =
            isHeight ? control->table()->rowPositions() : control->table()->columnPositions();
        const size_t first = size_t(isHeight ? cells.firstRow : cells.firstCol), end = size_t(isHeight ? cells.endRow : cells.endCol);
        // Line end is read as the far edge of the last row or column, so the list must hold more
        // than end entries.
        if (first >= end || lines.size() <= end)
            return;
        // Rounding makes equal ones differ by a twip.
        const int size = lines[first + 1] - lines[first];
        bool isCommon = true;
        // Each size is compared with the first one, not with its neighbour, so small differences
        // can't add up. Positions 0, 300, 601, 900 give 300, 301 and 299, which count as a common
        // 300.
        for (size_t i = first + 1; i < end; ++i)
            isCommon &= std::abs(lines[i + 1] - lines[i] - size) <= 1;
        // -1 stands for sizes that differ.
        item.setValue(isCommon ? size : -1);
    }
};

/// What new tables of the presentation look like.
class DefaultStyleCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // StateIndex goes before StateValue; with neither the index is -1.
        const int index = call.number(StateIndex, call.number(StateValue, -1));
        if (!TableStyleManager::at(index))
            return E_INVALIDARG;
        return selection::presentation()->setDefaultTableStyle(index);
    }
};

class KCommand_InsertTable final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        constexpr int ColumnBits = 16;
        if (call.id != CmdInsertTablePalette) {
            const QSize size = askForSize(tables::InsertTableDialog, { MostLines, MostLines });
            return size.isEmpty() ? S_FALSE : tables::insert(size.height(), size.width());
        }
        // The palette packs the size into one number: rows in the low 16 bits, columns above them.
        // 0x00040003 is three rows and four columns.
        const int size = call.number(StateValue, 0);
        return size ? tables::insert(size & 0xFFFF, size >> ColumnBits) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

}

VynObjTableControl *tables::active()
{
    IKVynView *view = selection::view();
    return view ? activeTable(view->GetDocumentControl()) : nullptr;
}

bool tables::canChange()
{
    return active() && selection::mayChange();
}

Range tables::cells(VynObjTableControl *control)
{
    // The control must not be null here; callers test it first.
    const Range selected = control->selectedCells();
    return selected.isEmpty() ? control->table()->wholeRange() : selected;
}

HRESULT tables::change(const NamedText &name, const Edit &edit)
{
    VynObjTableControl *control = active();
    if (!control)
        return E_FAIL;
    // Read before the edit, which may change the grid that the range refers to.
    const Range cells = tables::cells(control);
    Range after;
    // The comma stores the range and then returns S_OK, so an edit has no way to report failure.
    // The selection is set after the step, from the range that was stored.
    const HRESULT hr = selection::change(name, [&] { return after = edit(control->table(), cells), S_OK; });
    if (!after.isEmpty())
        control->selectCells(after);
    return hr;
}

std::vector<TableGraphic *> tables::selected()
{
    if (!selection::mayChange())
        return {};
    // An active table goes before the selected shapes and is then the only one returned.
    if (VynObjTableControl *control = active())
        return { control->table() };
    std::vector<TableGraphic *> found;
    for (const drawing::AbstractShape *shape : selection::shapes()) {
        if (auto *table = dynamic_cast<TableGraphic *>(shape->getGraphicData()))
            found.push_back(table);
    }
    return found;
}

void tables::changeLook(const NamedText &name, const std::function<void(TableGraphic *)> &edit)
{
    const std::vector<TableGraphic *> all = selected();
    if (all.empty())
        return;
    selection::change(name, [&] {
        for (TableGraphic *table : all) {
            // Made anew for each table and destroyed at the end of the pass, so it encloses just
            // that table's edit.
            const TableChange change(table);
            edit(table);
        }
        return S_OK;
    });
}

HRESULT tables::insert(int rows, int columns)
{
    const auto slide = selection::page();
    if (!isTableSize(rows, columns) || !slide)
        return E_FAIL;
    // Filled in by the step below and needed after it, for making room and selecting.
    drawing::AbstractShape *frame = nullptr;
    const HRESULT hr = selection::change("Insert Table", [&] {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        frame = CreateObjTable(*factory, rows, columns);
        return frame ? S_OK : E_FAIL;
    });
    if (FAILED(hr))
        return hr;
    makeRoomFor(frame);
    drawing::ShapeTreeControl *shapes = drawingForNewObjects();
    // The frame is selected before activeTable is asked for its control. Without a drawing or a
    // control the table is still inserted, only no writing starts.
    if (shapes)
        shapes->shapeSelection()->selectModel(frame, ReplaceSelection);
    if (VynObjTableControl *table = shapes ? activeTable(shapes) : nullptr)
        table->startWriting();
    return S_OK;
}

// Objects in one file are initialised in the order of their definitions, so kEdits has to stay
// above this line.
static GridCommand grid(kEdits);
static SplitCommand split({ "SplitCells", "SplitCellsUxV" });
static SelectCommand selectCells({ "SelectTable", "SelectColumn", "SelectRow" });
static CellSizeCommand cellSize({ "CellHeight", "CellWidth" });
static KCommand_InsertTable insertTable({ "InsertTable", "Table", "InsertTablePalette" });
static DefaultStyleCommand defaultStyle({ { "SetDefaultTBStyle", "Set As Default" } }, Changes);
