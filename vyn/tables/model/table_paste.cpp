/*
 * Packs the cells of a table into a block and writes such a block into a range of a table. cellsOf
 * stores each cell as its area and a function that writes it, so pasteCells needs only the block's
 * shape, not the source of its content. pasteCells adds rows and columns if one chosen cell is too
 * small, splits merged cells in its way, writes, and merges last. Where isFromStrangers says yes,
 * cellsBetween finds cells with tiny letters before the writing, and showWords treats them after
 * it.
 */
#include "vyn/tables/model/table_paste.h"

#include "core/base/units.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/telling_colors.h"

#include <algorithm>

namespace objtable {

using Range = KObjTableCellRange;

static Range moved(const Range &range, int rows, int columns)
{
    return { range.firstRow + rows, range.endRow + rows, range.firstCol + columns, range.endCol + columns };
}

// Leaves the target untouched when the source has no text stream. Otherwise the target takes the
// frame's properties too, and gets a stream if it has none.
static void copyText(VynObjTableTextFrame *from, VynObjTableTextFrame *to)
{
    auto *text = from ? dynamic_cast<KTextStreamBase *>(from->textstream()) : nullptr;
    if (!text)
        return;
    to->setFrameProperties(*from);
    text->CopyDataTo(dynamic_cast<KTextStreamBase *>(to->ensureTextStream()));
}

// Areas count from the table's first row and column; pasteCells shifts them to where the block
// lands. The writers keep bare pointers to the cells, so the block may be used only while this
// table still has them.
CellBlock cellsOf(TableGraphic *table)
{
    table->notePictureRooms();
    CellBlock block { table->getRowCount(), table->getColCount(), {} };
    const std::vector<CellModel *> cells = table->cellsIn(table->wholeRange());
    // Their colours tell something, and letters were chosen for them. Cells that nobody coloured look as their new place does.
    const bool isColoured = std::any_of(cells.begin(), cells.end(), [](const CellModel *cell) { return cell->hasFill(); });
    for (const CellModel *cell : cells) {
        int row = 0, column = 0;
        table->find(cell, &row, &column);
        block.cells.push_back({ table->area(row, column), [cell, isColoured](CellModel *to, bool) {
                                   copyText(cell->textFrame(), to->makeTextFrame());
                                   if (isColoured)
                                       to->copyLook(*cell, false);
                               } });
    }
    return block;
}

/// Every place of merged cells becomes a cell of its own.
static void separate(TableGraphic *table, const Range &range)
{
    // Say a cell covers rows and columns 0 to 2 and the range is only its middle place. The middle
    // becomes a cell, then the place left of it, the one right of it, and the whole of row 2. Row
    // 0 stays the old cell.
    for (CellModel *cell : table->cellsIn(range)) {
        int row = 0, column = 0;
        table->find(cell, &row, &column);
        const Range area = table->area(row, column), inner = area.intersected(range);
        const auto becomeCell = [table, cell](const Range &place) {
            if (place.isEmpty())
                return;
            // One new index for all slots of the place makes them a single cell; its text belongs
            // in the first slot.
            const int index = table->newIndex();
            for (int i = 0; i < place.rowCount() * place.colCount(); ++i) {
                CellModel *slot = table->slot(place.firstRow + i / place.colCount(), place.firstCol + i % place.colCount());
                slot->copyLook(*cell, true);
                slot->setIndex(index);
            }
            CellModel *first = table->slot(place.firstRow, place.firstCol);
            first->makeTextFrame();
            first->continueText(*cell);
        };
        for (int i = 0; i < inner.rowCount() * inner.colCount(); ++i) {
            const int line = inner.firstRow + i / inner.colCount(), place = inner.firstCol + i % inner.colCount();
            // If the range holds the old cell's own first place, the cell stays there, reduced to
            // that place.
            if (table->slot(line, place) != cell)
                becomeCell({ line, line + 1, place, place + 1 });
        }
        // What lies above stays the old cell, or what lies before when nothing is above.
        if (inner.firstRow > area.firstRow)
            becomeCell({ inner.firstRow, inner.endRow, area.firstCol, inner.firstCol });
        becomeCell({ inner.firstRow, inner.endRow, inner.endCol, area.endCol });
        becomeCell({ inner.endRow, area.endRow, area.firstCol, area.endCol });
    }
}

static bool clearText(CellModel *cell)
{
    auto *text = cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
    // The last character of the stream is left out, so a stream of length 1 counts as empty.
    // Without a stream the length is 0 and the next check returns before text is used.
    const TxBeanGCPRange all { 0, text ? text->GetLength() - 1 : 0 };
    if (all.length <= 0)
        return false;
    // Read before the deletion, because txFollowLetters must be told which letters went.
    const QString gone = text->text(all.start, all.length);
    if (FAILED(text->DeleteText(&all, 1, 1, 0)))
        return false;
    txFollowLetters(text, {}, gone);
    return true;
}

// Tiny is 3 points in twips, that is 60. Must run before new text is written, as the letters found
// in the cells decide. Cells without a text frame get one on the way.
std::set<const CellModel *> cellsBetween(TableGraphic *table, const Range &range)
{
    constexpr int Tiny = 3 * int(TwipsPerPoint);
    std::set<const CellModel *> found;
    for (CellModel *cell : table->cellsIn(range)) {
        if (txLargestLetter(cell->makeTextFrame()->ensureTextStream()) < Tiny)
            found.insert(cell);
    }
    return found;
}

void showWords(TableGraphic *table, const Range &range, const std::set<const CellModel *> &between)
{
    constexpr int Narrow = 8 * int(EmuPerPoint);
    zav::KPropertyBagRef seen; // people see the first cell
    for (CellModel *cell : table->cellsIn(range)) {
        auto *text = cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
        if (!text || text->data().text.trimmed().isEmpty())
            continue;
        zbase::tv_stdptr<KTextFontBase> font;
        // Size and colour come from the first cell, row by row, that has words and isn't in
        // between; cells of between that follow it take them over.
        if (!seen && !between.count(cell) && SUCCEEDED(text->GetCurTextFont(0, font.put(), nullptr))) {
            seen = zav::KPropertyBagRef(getDefaultTextPropTable());
            for (const uint32_t id : { Chp::FontSize, Chp::TextColor })
                seen.set(id, font->GetPropA(id, nullptr));
        }
        if (seen && between.count(cell))
            text->SetTextProp({ 0, text->GetLength() }, seen.get(), TxMerge, 0, 0, nullptr);
        int row = 0, column = 0;
        table->find(cell, &row, &column);
        const Range area = table->area(row, column);
        // A merged cell is measured over all its columns. The borders are read anew for each cell,
        // since an earlier turn may have widened these columns.
        if (table->columnBorders()[size_t(area.endCol)] - table->columnBorders()[size_t(area.firstCol)] < Narrow)
            setColsWidth(table, area.firstCol, area.endCol, Narrow);
    }
}

bool clearTexts(TableGraphic *table, const Range &range)
{
    bool isChanged = false;
    // The |= has no short circuit, so clearing goes on after the first change.
    for (CellModel *cell : table->cellsIn(range))
        isChanged |= clearText(cell);
    return isChanged;
}

static bool isBold(const CellModel *cell)
{
    const auto *text = cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
    const zav::KPropertyBagRef look = text ? text->data().lookOfNew(0, 0) : zav::KPropertyBagRef();
    return look && look.has(Chp::Bold) && look.value(Chp::Bold);
}

/// How many rows or columns stand before the last one, if that is marked as a total is, else all. A table that grows keeps it last.
static int countBeforeTotal(const TableGraphic *table, const std::set<const CellModel *> &telling, bool rows)
{
    const int count = rows ? table->getRowCount() : table->getColCount();
    const auto isMarked = [&](int line) {
        // The first place of the line is left out of the test. In a table without other places
        // nothing remains, and all_of would hold for nothing, hence the check for empty.
        const std::vector<CellModel *> cells = table->cellsIn(rows ? Range { line, line + 1, 1, table->getColCount() } : Range { 1, table->getRowCount(), line, line + 1 });
        const auto standsOut = [&telling](const CellModel *cell) { return telling.count(cell) || isBold(cell); };
        return !cells.empty() && std::all_of(cells.begin(), cells.end(), standsOut);
    };
    // With five rows of which only the last is marked, this gives 4. If the last two are both
    // marked, the mark singles out no total and all five count.
    return count > 2 && isMarked(count - 1) && !isMarked(count - 2) ? count - 1 : count;
}

Range pasteCells(TableGraphic *table, const Range &selected, const CellBlock &block)
{
    const TableChange change(table);
    Range area = table->expanded(selected);
    const std::vector<CellModel *> cells = table->cellsIn(area);
    // Collected before anything is written, so the table's old look decides.
    const std::set<const CellModel *> telling = tellingCells(table);
    const auto write = [&telling](CellModel *cell, const CellBlock::Cell &source) {
        clearText(cell);
        source.write(cell, telling.count(cell));
    };
    // A single source cell fills every selected cell; merged cells stay merged and the grid keeps
    // its size.
    if (block.cells.size() == 1) {
        for (CellModel *cell : cells)
            write(cell, block.cells.front());
        return area;
    }
    if (cells.size() == 1 && (block.rows > area.rowCount() || block.columns > area.colCount())) {
        area = { area.firstRow, area.firstRow + block.rows, area.firstCol, area.firstCol + block.columns };
        const int rows = area.endRow - table->getRowCount(), columns = area.endCol - table->getColCount();
        // Both are counted before the grid grows. With 4 rows, the last a total, and 3 block rows
        // from row 2 on, one row is missing: it goes in after row 2, and the total's row stays
        // last.
        const int lastRow = countBeforeTotal(table, telling, true), lastColumn = countBeforeTotal(table, telling, false);
        if (rows > 0)
            insertRows(table, { lastRow - rows, lastRow, 0, 1 }, TableSide::After);
        if (columns > 0)
            insertColumns(table, { 0, 1, lastColumn - columns, lastColumn }, TableSide::After);
    }
    separate(table, area);
    const bool isGuest = isFromStrangers(table->slot(area.firstRow, area.firstCol)->makeTextFrame());
    const std::set<const CellModel *> between = isGuest ? cellsBetween(table, area.intersected(table->wholeRange())) : std::set<const CellModel *>();
    std::vector<Range> merged;
    // A 2 by 2 block on 4 rows and 3 columns starts at rows 0 and 2 and columns 0 and 2; the
    // copies at column 2 are cut to one column. A repeating block needs at least one row and
    // column, or the loops wouldn't advance.
    for (int row = area.firstRow; row < area.endRow; row += block.rows) {
        for (int column = area.firstCol; column < area.endCol; column += block.columns) {
            for (const CellBlock::Cell &source : block.cells) {
                const Range place = moved(source.area, row, column).intersected(area);
                if (place.isEmpty())
                    continue;
                CellModel *const first = table->slot(place.firstRow, place.firstCol);
                // Kept to tell whether the writer changes these lines; only changed ones are
                // carried to the far edge of a merged place.
                const drawing::Outline bottom = first->line(BottomLine), right = first->line(RightLine);
                // Names of groups are turned to need little width.
                if (VynObjTableTextFrame *text = first->makeTextFrame(); place.colCount() > place.rowCount() && text->verticalType() != drawing::TextVerticalType::Horizontal)
                    text->setVerticalType(drawing::TextVerticalType::Horizontal);
                write(first, source);
                if (place.isSingle())
                    continue;
                // Merging waits until all is written, since it can remove lines of the grid and
                // shift the places still to come.
                merged.push_back(place);
                // They will end as their outer cells do.
                if (!(first->line(BottomLine) == bottom))
                    table->slot(place.endRow - 1, place.firstCol)->setLine(BottomLine, first->line(BottomLine));
                if (!(first->line(RightLine) == right))
                    table->slot(place.firstRow, place.endCol - 1)->setLine(RightLine, first->line(RightLine));
            }
            if (!block.repeats)
                break;
        }
        if (!block.repeats)
            break;
    }
    // From the end: lines that no cell needs any more go away with the last cell that covers them.
    for (auto place = merged.rbegin(); place != merged.rend(); ++place) {
        if (table->expanded(place->intersected(table->wholeRange())) != *place) // two want the same places
            continue;
        // Starts at 1: the first place keeps the text just written, the others give theirs up.
        for (int i = 1; i < place->rowCount() * place->colCount(); ++i) {
            clearText(table->slot(place->firstRow + i / place->colCount(), place->firstCol + i % place->colCount()));
        }
        mergeCells(table, *place);
    }
    if (isGuest)
        showWords(table, area.intersected(table->wholeRange()), between);
    // Merging may have made the grid smaller than area, so it is clipped before it grows to whole
    // cells.
    return table->expanded(area.intersected(table->wholeRange()));
}

}
