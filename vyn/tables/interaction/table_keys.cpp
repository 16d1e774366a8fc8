// Keys in a table: from cell to cell, and selecting several.
#include "core/edit/uil_base.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/math_face.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_paste.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/view/table_visual.h"

namespace objtable {

// Takes the codes from KeyLeft to KeyDownArrow as one unbroken run, with the other two arrows
// between them.
static bool isArrow(ULONG key)
{
    return key >= KeyLeft && key <= KeyDownArrow;
}

/// Right goes to the next column, or to the one before where columns run from right to left.
static ULONG alongColumns(const TableGraphic *table, ULONG key)
{
    // Just Left and Right change places, and just in a mirrored table; other keys come back as
    // they were.
    const bool mirrored = table->uses(RightToLeft);
    return mirrored && key == KeyLeft ? ULONG(KeyRight) : mirrored && key == KeyRight ? ULONG(KeyLeft) : key;
}

// -------------------------------------------------------------------------------------------------------- going around

void VynObjTableControl::placeCaret(int row, int column, bool atEnd)
{
    // Editing starts before the caret is set, because editedText() below must already be the text
    // of this cell.
    editCell(row, column);
    if (drawing::TextSelection *text = editedText()) {
        // The stream closes with a paragraph mark, so the end lies one before its length: "word"
        // has length 5 and gives 4, an empty text gives 0.
        const int end = atEnd ? table()->cellAt(row, column)->textFrame()->ensureTextStream()->GetLength() - 1 : 0;
        text->setTextRange(end, end);
        text->setTextSelectionType(TxSelCaret);
    }
}

/// Of the text that is edited in a cell; null without any.
static KTxFilterHelper *editorIn(AbstractLayerControl *table)
{
    // Null also where the active control isn't a text or has no edit filter, so callers test the
    // result before they ask for a caret.
    auto *text = dynamic_cast<drawing::TextFrameControl *>(table->getActiveSubLayerCtrl());
    return text && text->getTextEditFilter() ? text->getTextEditFilter()->textEditFilterHelper() : nullptr;
}

// The first paragraph speaks for the whole cell. A cell without a text counts as read to the
// right.
static bool isReadToLeft(const CellModel *cell)
{
    AbstractTextStream *text = cell->textFrame() ? cell->textFrame()->textstream() : nullptr;
    zbase::tv_stdptr<KTextParaBase> first;
    return text && SUCCEEDED(text->GetCurTextPara(0, first.put(), nullptr)) && txRunsToLeft(first.get());
}

/// At the edge rows and columns go on in the next one. False at the ends of the table.
bool VynObjTableControl::moveCaretToNeighbourCell(const KObjTableCellRange &from, ULONG key)
{
    // Ranges end behind their last row and column, so endRow and endCol already name the next
    // place, also after a merged cell. In a 2 by 2 table Right from (0, 1) finds endCol 2 and goes
    // to (1, 0); Up from (0, 1) wraps to the last row, one column before, which is (1, 0) too.
    const int rows = table()->getRowCount(), columns = table()->getColCount();
    int row = from.firstRow, column = from.firstCol;
    // The key as it was pressed decides at which end of the next text the caret arrives; the
    // mirrored one chooses the cell. Right into a text read to the left arrives at its end, Left
    // into it at its start, and the other way round for texts read to the right.
    const ULONG pointed = key;
    key = alongColumns(table(), key);
    switch (key) {
    case KeyLeft:
        column = from.firstCol > 0 ? from.firstCol - 1 : columns - 1;
        row -= from.firstCol == 0;
        break;
    case KeyRight:
        column = from.endCol < columns ? from.endCol : 0;
        row = from.endCol < columns ? row : from.endRow;
        break;
    case KeyUpArrow:
        row = from.firstRow > 0 ? from.firstRow - 1 : rows - 1;
        column -= from.firstRow == 0;
        break;
    default:
        row = from.endRow < rows ? from.endRow : 0;
        column = from.endRow < rows ? column : from.endCol;
        break;
    }
    // Left from the first cell gives row -1 and Right from the last of two rows gives row 2.
    // Neither has a slot, so nothing has been changed when this returns.
    if (!table()->slot(row, column))
        return false;
    // The caret's place is read before placeCaret, which moves the editing to another cell.
    const KTxFilterHelper *before = editorIn(this);
    // Where the way wraps at the top or bottom edge the column is another one and the old x means
    // nothing there; the caret then stays at the end that placeCaret chose.
    const bool staysInColumn = before && column == from.firstCol && (key == KeyUpArrow || key == KeyDownArrow);
    const double x = staysInColumn ? before->caretRect().center().x() : 0;
    // Through the whole text of the next one: figures run to the right among Arabic and Hebrew, too.
    placeCaret(row, column, pointed == KeyUpArrow || (pointed != KeyDownArrow && (pointed == KeyRight) == isReadToLeft(table()->cellAt(row, column))));
    // Down has put the caret at the start of the new text and Up at its end, so the caret's height
    // is that of the line to enter. With the old x it gives the place below or above the old one.
    // The editor is fetched again, as it belongs to the new cell.
    if (KTxFilterHelper *editor = staysInColumn ? editorIn(this) : nullptr) {
        const int below = editor->GetCaretPos(qRound(x), qRound(editor->caretRect().center().y()), 0, nullptr, nullptr);
        editedText()->setTextRange(below, below);
    }
    return true;
}

/// Through all cells, row by row; behind the last one a new row begins.
void VynObjTableControl::tabToCell(const KObjTableCellRange &from, bool back)
{
    const std::vector<CellModel *> cells = table()->cellsIn(table()->wholeRange());
    const auto found = std::find(cells.begin(), cells.end(), table()->cellAt(from.firstRow, from.firstCol));
    // Shift+Tab in the first cell does nothing. This also keeps found - 1 below within the list.
    if (found == cells.end() || (back && found == cells.begin()))
        return;
    int row = 0, column = 0;
    if (back || found + 1 != cells.end()) {
        table()->find(back ? *(found - 1) : *(found + 1), &row, &column);
    } else {
        if (!canEdit())
            return;
        KTransToolGuard step(getTransactionTool(), "Insert Rows Below");
        // The row count before the insertion is the index of the new row: with 2 rows the range
        // names row 1, and the row after it becomes 2. The column stays 0.
        row = table()->getRowCount();
        insertRows(table(), { row - 1, row, 0, table()->getColCount() }, TableSide::After);
        step.done = 1;
    }
    editCell(row, column);
}

// ----------------------------------------------------------------------------------------------------------- selecting

KObjTableCellRange VynObjTableControl::cellsFromAnchor()
{
    // The two corners may lie in any order, since their areas are united. Taking areas rather than
    // bare places lets a merged cell count as a whole.
    return table()->expanded(
        table()->area(m_anchor.row, m_anchor.column).united(table()->area(m_far.row, m_far.column)));
}

/// Whoever selected the cells otherwise began in the first one.
void VynObjTableControl::findAnchor()
{
    // The stored corners are good only while both still have a slot and still span what is
    // selected; the slots are tested first because rows or columns may have gone. Otherwise the
    // corners are set anew: rows 0 to 2 and columns 1 to 3, ends excluded, give (0, 1) and (1, 2).
    const KObjTableCellRange now = selectedCells();
    if (table()->slot(m_anchor.row, m_anchor.column) && table()->slot(m_far.row, m_far.column) && cellsFromAnchor() == now)
        return;
    m_anchor = { now.firstRow, now.firstCol };
    m_far = { now.endRow - 1, now.endCol - 1 };
}

// A range that has shrunk to one cell goes back to editing its text instead of selecting the cell.
void VynObjTableControl::selectFromAnchor()
{
    const KObjTableCellRange cells = cellsFromAnchor();
    if (table()->cellsIn(cells).size() == 1)
        placeCaret(cells.firstRow, cells.firstCol, true);
    else
        selectCells(cells);
}

void VynObjTableControl::extendTo(int row, int column)
{
    // Must run before m_far changes: it compares both corners with the present selection and may
    // replace them.
    findAnchor();
    m_far = { row, column };
    selectFromAnchor();
}

/// By one cell; places of merged ones count once.
void VynObjTableControl::extendRangeByArrow(ULONG key)
{
    findAnchor();
    key = alongColumns(table(), key);
    const KObjTableCellRange before = cellsFromAnchor();
    const Place far = m_far;
    // Steps on until the range differs. With a merged cell over columns 1 and 2, the step from 1
    // to 2 changes nothing and the loop goes on to 3. The key must be an arrow, as another one
    // would leave m_far in place and the loop without an end.
    while (cellsFromAnchor() == before) {
        m_far.row += key == KeyDownArrow ? 1 : key == KeyUpArrow ? -1 : 0;
        m_far.column += key == KeyRight ? 1 : key == KeyLeft ? -1 : 0;
        // Past the edge the far corner goes back to where it was, and the selection stays
        // untouched.
        if (!table()->slot(m_far.row, m_far.column)) {
            m_far = far;
            return;
        }
    }
    selectFromAnchor();
}

// ---------------------------------------------------------------------------------------------------------------- keys

HRESULT VynObjTableControl::showCellPopupMenu()
{
    const QPointF place = tableVisual()->cellRect(selectedCells()).center();
    return ::showPopupMenu(this, place.x(), place.y(), u"Table Cell Popup Menu");
}

// For selected cells, not for a text that is being edited. NotHandled lets onKeyboard pass the key
// on to the default handling.
HRESULT VynObjTableControl::keyForCells(ULONG key, ZAV_ShiftState shift)
{
    const KObjTableCellRange cells = tableSelection()->cells();
    const bool isSingle = table()->cellsIn(cells).size() == 1;
    switch (key) {
    case KeyF2:
    case KeyEnter:
        editCell(cells.firstRow, cells.firstCol);
        return S_OK;
    case KeyTab:
        // With several cells selected, Tab first goes into the first of them; from a single one it
        // moves on.
        isSingle ? tabToCell(cells, shift & ShiftKey) : editCell(cells.firstRow, cells.firstCol);
        return S_OK;
    case KeyHome:
        placeCaret(cells.firstRow, cells.firstCol, true);
        return S_OK;
    case KeyEnd:
        placeCaret(cells.endRow - 1, cells.endCol - 1, true);
        return S_OK;
    case KeyMenu:
        return showCellPopupMenu();
    case KeyDelete:
    case KeyBackspace: {
        // Answers S_OK though nothing is cleared, so the key isn't passed on.
        if (!canEdit())
            return S_OK;
        KTransToolGuard step(getTransactionTool(), "Clear");
        clearTexts(table(), cells);
        step.done = 1;
        placeCaret(cells.firstRow, cells.firstCol, true);
        return S_OK;
    }
    default:
        break;
    }
    if (!isArrow(key))
        return NotHandled;
    // Without Shift several cells collapse to one at their edge. From rows 0 and 1 with columns 0
    // and 1, Down leads to (1, 0), Right to (0, 1), and Left and Up to (0, 0), unless the columns
    // are mirrored.
    if (shift & ShiftKey)
        extendRangeByArrow(key);
    else if (isSingle)
        return moveCaretToNeighbourCell(cells, key) ? S_OK : NotHandled;
    else // to the side that the arrow names
        placeCaret(key == KeyDownArrow ? cells.endRow - 1 : cells.firstRow, alongColumns(table(), key) == KeyRight ? cells.endCol - 1 : cells.firstCol, true);
    return S_OK;
}

HRESULT VynObjTableControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // Comes before the question for selected cells, because a border can also be dragged while
    // there are none. Editing and selection stay as they are.
    if (event == KeyDown && key == KeyEscape && (m_drag == RowBorder || m_drag == ColumnBorder)) {
        finish();
        return S_OK;
    }
    // A table that can't be edited gives an empty range, and so leaves its keys to the default
    // handling.
    const KObjTableCellRange cells = isEditable() ? selectedCells() : KObjTableCellRange();
    if (event != KeyDown || cells.isEmpty() || (key == KeyTab && shift & CtrlKey))
        return DefaultLayerControl::onKeyboard(event, key, shift);
    if (key == KeyEscape) {
        endCellTextEditing();
        tableSelection()->selectModel(table(), ReplaceSelection);
        return S_OK;
    }
    // selectedCells() also names the cell whose text is edited, while the cells of the selection
    // are empty then. That tells the two states apart.
    if (!tableSelection()->cells().isEmpty()) {
        const HRESULT result = keyForCells(key, shift);
        if (result != NotHandled)
            return result;
    } else if (key == KeyTab) {
        tabToCell(cells, shift & ShiftKey);
        return S_OK;
    }
    // An arrow that doesn't move the caret any more leads into the next cell, or selects it, too. To the end of the last
    // paragraph is as far as Ctrl goes down.
    const bool mayLeave = isArrow(key) && !(shift & AltKey) && (key != KeyDownArrow || !(shift & CtrlKey) || shift & ShiftKey);
    const drawing::TextSelection *text = mayLeave ? editedText() : nullptr;
    // Remembered before the default handling, to see afterwards whether the key moved anything.
    const int caret = text ? text->getInsertion() : -1, anchor = text ? text->getRef() : -1;
    const auto isInFormula = [&] {
        const IKOMathTextFace *math = table()->cellAt(cells.firstRow, cells.firstCol)->textFrame()->mathFace();
        return math && math->hasMath() && math->IsEditingMath();
    };
    const bool wasInFormula = text && isInFormula(); // which ends where the caret stands
    const HRESULT result = DefaultLayerControl::onKeyboard(event, key, shift);
    // The pointers are compared first, since the key may have ended the editing of this text. A
    // key that led out of a formula has done its work even if the caret's number is the same.
    if (text && text == editedText() && text->getInsertion() == caret && text->getRef() == anchor && !(wasInFormula && !isInFormula())) {
        // Without Shift a marked stretch of text keeps the caret from leaving the cell.
        if (shift & ShiftKey)
            extendRangeByArrow(key);
        else if (caret == anchor)
            moveCaretToNeighbourCell(cells, key);
    }
    return result;
}

HRESULT VynObjTableControl::onWideChar(ULONG character)
{
    // With the whole table selected, letters go to the cell in m_left if it still lies in the
    // table, otherwise to the first selected one. While a text is edited these cells are empty and
    // the letter goes straight on.
    const KObjTableCellRange cells = tableSelection()->cells();
    const bool wereLeft = cells == table()->wholeRange() && cells.contains(m_left.firstRow, m_left.firstCol) && !m_left.isEmpty();
    const KObjTableCellRange &typed = wereLeft ? m_left : cells;
    // Codes below the space are control characters and begin no editing. Editing must start before
    // the default handling, which then has a text to write into.
    if (!cells.isEmpty() && character >= ' ' && canEdit())
        editCell(typed.firstRow, typed.firstCol);
    return DefaultLayerControl::onWideChar(character);
}

}
