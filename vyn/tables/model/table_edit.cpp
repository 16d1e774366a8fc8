/*
 * Changes the grid of a table: lines are inserted, deleted, cut, merged, moved and resized, and
 * styles applied. The slots are children of the table, row by row, and the slots of a merged cell
 * share an index. Slots, borders and extras have to stay in step, which the Grid helper does for
 * rows and columns alike. Structural edits usually run in the same order: look up areas, change
 * lines, renumber slots, then drop lines that no longer part any cells. Areas, line numbers and
 * borders read before such a step are stale after it.
 */
#include "vyn/tables/model/table_edit.h"

#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/telling_colors.h"
#include "vyn/tables/styles/table_properties.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

namespace objtable {

namespace {

/// Rows and columns are changed by the same rules: this looks at the table along one of the two.
class Grid {
public:
    Grid(TableGraphic *table, bool rows)
        : m_table(table)
        , m_rows(rows)
    {
    }

    int count() const { return m_rows ? m_table->getRowCount() : m_table->getColCount(); }
    int across() const { return m_rows ? m_table->getColCount() : m_table->getRowCount(); }
    // A line is counted in the direction this grid looks, a place across it: with rows, slot(2, 5)
    // is row 2, column 5; with columns it is row 5, column 2.
    CellModel *slot(int line, int place) const
    {
        return m_rows ? m_table->slot(line, place) : m_table->slot(place, line);
    }
    int index(int line, int place) const
    {
        return m_rows ? m_table->getIdxOfCell(line, place) : m_table->getIdxOfCell(place, line);
    }
    BordersPos borders() const { return m_rows ? m_table->rowBorders() : m_table->columnBorders(); }
    void setBorders(BordersPos borders)
    {
        m_rows ? m_table->setRowBorders(std::move(borders)) : m_table->setColumnBorders(std::move(borders));
    }
    /// The first slot of the cell that covers this one.
    CellModel *cell(int line, int place) const
    {
        return m_rows ? m_table->cellAt(line, place) : m_table->cellAt(place, line);
    }
    // The edges at both ends of a line, not those between lines: left and right for rows, top and
    // bottom for columns.
    CellPart outerLine(bool first) const
    {
        return m_rows ? (first ? LeftLine : RightLine) : (first ? TopLine : BottomLine);
    }

    /// Empty slots before a line, with that many borders more; the caller numbers them.
    void addLines(int at, int lines, int size);
    // The end is exclusive. Text in the removed slots goes with them, so whoever wants to keep it
    // must move it before.
    void removeLines(int first, int end);
    /// Lines that no cell sees any more become one with the one before.
    void removeUseless();

    /// Both cells at a line know it as it shows, or merged cells and other programs would bring back one that went.
    void shareLine(int line, int first, int end);

private:
    void changeExtras(int at, int added, int removed);

    TableGraphic *m_table;
    const bool m_rows;
};

// Both lists are read and written back, since setExtras() takes them together; only the one of
// this direction changes. New lines get empty extras.
void Grid::changeExtras(int at, int added, int removed)
{
    std::vector<QByteArray> rows, columns;
    for (int i = 0; i < m_table->getRowCount(); ++i)
        rows.push_back(m_table->rowExtra(i));
    for (int i = 0; i < m_table->getColCount(); ++i)
        columns.push_back(m_table->columnExtra(i));
    std::vector<QByteArray> &own = m_rows ? rows : columns;
    own.erase(own.begin() + at, own.begin() + at + removed);
    own.insert(own.begin() + at, size_t(added), QByteArray());
    m_table->setExtras(std::move(rows), std::move(columns));
}

void Grid::addLines(int at, int lines, int size)
{
    changeExtras(at, lines, 0);
    const int rows = m_table->getRowCount(), columns = m_table->getColCount();
    if (m_rows) {
        for (int i = 0; i < lines * columns; ++i)
            adopt<CellModel>(m_table, new CellModel, at * columns);
    } else {
        // Slots go in from the last row upwards, so that the places still to come are not shifted.
        // In 3 rows of 4 columns, a column at 1 goes to child 9, then 5, then 1.
        for (int row = rows - 1; row >= 0; --row) {
            for (int i = 0; i < lines; ++i)
                adopt<CellModel>(m_table, new CellModel, row * columns + at);
        }
    }
    BordersPos borders = this->borders();
    // With borders 0, 100, 200, one line of size 50 at 1 first moves 200 to 250 and then puts 150
    // before it: 0, 100, 150, 250. At the end of the table there is nothing to move, and the new
    // borders are just appended.
    const int start = borders[size_t(at)];
    for (size_t i = size_t(at) + 1; i < borders.size(); ++i)
        borders[i] += lines * size;
    for (int i = 1; i <= lines; ++i)
        borders.insert(borders.begin() + at + i, start + i * size);
    setBorders(std::move(borders));
}

void Grid::removeLines(int first, int end)
{
    changeExtras(first, 0, end - first);
    const int rows = m_table->getRowCount(), columns = m_table->getColCount();
    const auto remove = [this, columns](
                            int row, int column) { m_table->removeChild(m_table->getChild(row * columns + column)); };
    // From the last slot to the first, because removing a child shifts the numbers of those behind
    // it. One pair of loops serves both directions: whole rows, or a few columns in all rows.
    for (int row = m_rows ? end - 1 : rows - 1; row >= (m_rows ? first : 0); --row) {
        for (int column = m_rows ? columns - 1 : end - 1; column >= (m_rows ? 0 : first); --column)
            remove(row, column);
    }
    BordersPos borders = this->borders();
    const int gone = borders[size_t(end)] - borders[size_t(first)];
    borders.erase(borders.begin() + first + 1, borders.begin() + end + 1);
    for (size_t i = size_t(first) + 1; i < borders.size(); ++i)
        borders[i] -= gone;
    setBorders(std::move(borders));
}

void Grid::removeUseless()
{
    for (int line = count() - 1; line > 0; --line) {
        bool isSeen = false;
        for (int place = 0; place < across() && !isSeen; ++place)
            isSeen = index(line, place) != index(line - 1, place);
        if (isSeen)
            continue;
        BordersPos borders = this->borders();
        const int end = borders[size_t(line) + 1];
        removeLines(line, line + 1);
        borders = this->borders();
        const int grown = end - borders[size_t(line)];
        for (size_t i = size_t(line); i < borders.size(); ++i)
            borders[i] += grown;
        setBorders(std::move(borders));
    }
}

void Grid::shareLine(int line, int first, int end)
{
    const TableProperties look(m_table);
    // Outer edges are left alone, as they have a cell on one side only. So are places where a
    // merged cell crosses the line.
    for (int place = first; line > 0 && line < count() && place < end; ++place) {
        LineProp shown;
        bool fromStyle = true;
        m_rows ? look.line(BottomLine, line - 1, place, shown, &fromStyle) : look.line(RightLine, place, line - 1, shown, &fromStyle);
        // A line that comes from the style is passed on as a null outline, so that a later style
        // can still change it.
        if (index(line - 1, place) != index(line, place))
            slot(line, place)->setLine(m_rows ? TopLine : LeftLine, fromStyle ? drawing::Outline() : shown.outline);
    }
}

/// In tables that run to the left that is the right edge, whatever becomes of the others.
class FirstColumnStays {
public:
    // Declare it after the TableChange and before the borders change: it notes the width now, and
    // its destructor then runs while the change is still open.
    explicit FirstColumnStays(TableGraphic *table)
        : m_table(table)
        , m_width(table->columnBorders().back())
    {
    }
    // Moves the frame by what the table has grown. If it went from 1000 to 1200, the frame goes
    // 200 to the left and its right edge stays.
    ~FirstColumnStays()
    {
        if (drawing::AbstractShape *frame = m_table->uses(RightToLeft) ? m_table->frame() : nullptr)
            frame->setOffset(frame->offset() - QPointF(m_table->columnBorders().back() - m_width, 0));
    }
    FirstColumnStays(const FirstColumnStays &) = delete;
    FirstColumnStays &operator=(const FirstColumnStays &) = delete;

private:
    TableGraphic *const m_table;
    const int m_width;
};

/// New lines that look like the given one; cells that reach over the place grow.
void insertLines(TableGraphic *table, bool rows, int at, int lines, int like)
{
    Grid grid(table, rows);
    // Taken before the insertion, while the number of the line to copy still fits.
    const BordersPos borders = grid.borders();
    const bool isInside = at > 0 && at < grid.count();
    grid.addLines(at, lines, borders[size_t(like) + 1] - borders[size_t(like)]);
    const int source = like >= at ? like + lines : like;
    for (int line = at; line < at + lines; ++line) {
        int before = -1;
        for (int place = 0; place < grid.across(); ++place) {
            CellModel *slot = grid.slot(line, place);
            const CellModel *model = grid.slot(source, place);
            // The same index before and behind the new lines means that a merged cell reaches over
            // the place. Its slots in the new lines join it and get no text of their own.
            const int covered =
                isInside && grid.index(at - 1, place) == grid.index(at + lines, place) ? grid.index(at - 1, place) : -1;
            slot->copyLook(*model, true);
            if (covered >= 0) {
                slot->setIndex(covered);
            } else if (place > 0 && model->getIndex() == before) {
                // A cell that is merged across in the copied line is merged in the new one, too:
                // indices 7, 7, 8 lead to 20, 20, 21, for instance.
                slot->setIndex(grid.index(line, place - 1));
            } else {
                // Of a merged cell, only the first place knows all of its look.
                slot->copyLook(*grid.cell(source, place), true);
                slot->setIndex(table->newIndex());
                slot->makeTextFrame();
                slot->continueText(*grid.cell(source, place));
            }
            before = model->getIndex();
        }
    }
    // The end is included, since the new lines have an edge to what follows as well as to what
    // comes before.
    for (int line = at; line <= at + lines; ++line)
        grid.shareLine(line, 0, grid.across());
}

/// Back to a width, unless that would make columns too narrow.
void fitWidth(TableGraphic *table, int width)
{
    BordersPos borders = table->columnBorders();
    // A table without any width keeps its borders but for the least widths. Borders are scaled
    // from their distance to the start, so rounding does not add up over many columns.
    const double factor = borders.back() ? double(width) / borders.back() : 1;
    int shift = 0, left = 0;
    for (size_t i = 1; i < borders.size(); ++i) {
        const int right = int(std::lround(borders[i] * factor));
        // What a column lacks to the least width is added to its own border and to those behind.
        // The shift is never taken back, so the table may end wider than asked.
        shift += std::max(0, TableGraphic::NarrowestColumn - (right - left));
        left = right;
        borders[i] = right + shift;
    }
    table->setColumnBorders(std::move(borders));
}

/// Lines that become useless by it stay.
void removeLines(TableGraphic *table, bool rows, int first, int end)
{
    Grid grid(table, rows);
    // First the cells that begin among the removed lines and reach beyond them are saved; this is
    // only possible while all slots are there. If rows 2 and 3 go and a cell covers rows 3 to 5,
    // its first slot in row 4 becomes the heir.
    for (int place = 0; end < grid.count() && place < grid.across(); ++place) {
        CellModel *slot = grid.slot(end - 1, place);
        CellModel *cell = grid.cell(end - 1, place), *heir = grid.slot(end, place);
        const bool reachesBeyond = slot->getIndex() == heir->getIndex();
        const bool startsInside = grid.index(first - 1, place) != slot->getIndex();
        // One slot inherits for each such cell: the first one across. Cells that begin before the
        // removed lines keep their first slot and need no heir.
        if (!reachesBeyond || !startsInside || (place > 0 && grid.index(end, place - 1) == heir->getIndex()))
            continue;
        // Taken without the lines around, because the edge at the cut is not the one where the
        // cell began. The edges that remain its own follow one by one.
        heir->copyLook(*cell, false);
        heir->setLine(grid.outerLine(true), cell->line(grid.outerLine(true)));
        // The other places that the cell covers may not know its lines.
        for (const CellPart side : { grid.outerLine(false), rows ? BottomLine : RightLine }) {
            if (cell->hasLine(side))
                heir->setLine(side, cell->line(side));
        }
        // Before the removal, which would take the text away together with its slot.
        heir->takeTextFrame(cell);
    }
    grid.removeLines(first, end);
    // A frame stays closed when its last cells go: those behind it still know its line.
    const CellPart before = rows ? BottomLine : RightLine, after = rows ? TopLine : LeftLine;
    for (int place = 0; first > 0 && first < grid.count() && place < grid.across(); ++place) {
        // Only the first slot of a merged cell is given the line, and only if it has none itself.
        // A line it already has is not replaced.
        CellModel *cell = grid.cell(first - 1, place);
        if (cell == grid.slot(first - 1, place) && !cell->hasLine(before) && grid.slot(first, place)->hasLine(after))
            cell->setLine(before, grid.slot(first, place)->line(after));
    }
    // The line where the two remaining parts meet is new; both sides must agree on it. Nothing
    // happens if the cut was at the start or end of the table.
    grid.shareLine(first, 0, grid.across());
}

}

// Call it only when the indices are final. Line numbers and ranges taken before may not fit any
// more.
void removeUselessLines(TableGraphic *table)
{
    Grid(table, true).removeUseless();
    Grid(table, false).removeUseless();
}

KObjTableCellRange insertRows(TableGraphic *table, const KObjTableCellRange &range, TableSide side)
{
    const TableChange change(table);
    // As many rows as the range has, like its nearest one. For rows 2 to 4, end exclusive, two new
    // rows come before 2 and look like row 2, or come at 4 and look like row 3.
    const int at = side == TableSide::Before ? range.firstRow : range.endRow, lines = range.rowCount();
    insertLines(table, true, at, lines, side == TableSide::Before ? at : at - 1);
    return { at, at + lines, 0, table->getColCount() };
}

KObjTableCellRange insertColumns(TableGraphic *table, const KObjTableCellRange &range, TableSide side)
{
    const TableChange change(table);
    const int at = side == TableSide::Before ? range.firstCol : range.endCol, lines = range.colCount();
    const FirstColumnStays stays(table);
    // The table keeps its width: new columns first get that of their model, then all shrink
    // together. Where columns are at their least width, the table still grows.
    const int width = table->columnBorders().back();
    insertLines(table, false, at, lines, side == TableSide::Before ? at : at - 1);
    fitWidth(table, width);
    return { 0, table->getRowCount(), at, at + lines };
}

void deleteRows(TableGraphic *table, int first, int end)
{
    const TableChange change(table);
    // The first step leaves lines that only the deleted cells made useful, so the second must
    // follow. Otherwise a merged cell could cover rows that nothing tells apart.
    removeLines(table, true, first, end);
    removeUselessLines(table);
}

void deleteColumns(TableGraphic *table, int first, int end)
{
    const TableChange change(table);
    const FirstColumnStays stays(table);
    removeLines(table, false, first, end);
    removeUselessLines(table);
}

void keepOnly(TableGraphic *table, const KObjTableCellRange &cells)
{
    const TableChange change(table);
    // The part behind goes first, so that the numbers of the part before are still right when its
    // turn comes.
    const auto keep = [table](bool rows, int first, int end, int count) {
        if (end < count)
            removeLines(table, rows, end, count);
        if (first > 0)
            removeLines(table, rows, 0, first);
    };
    // Rows from the middle have no heading among them.
    const auto option = [](bool isGone, unsigned use) { return isGone ? use : 0; };
    // Reckoned while the table still has its full size, since the counts tell whether the last row
    // or column is among those that go.
    const unsigned gone = option(cells.firstRow > 0, UseFirstRow) | option(cells.endRow < table->getRowCount(), UseLastRow)
        | option(cells.firstCol > 0, UseFirstCol) | option(cells.endCol < table->getColCount(), UseLastCol);
    table->setOptions(table->options() & ~gone);
    // Where a merged cell leaves a row or column without a use, what lies behind it must still know its place.
    keep(true, cells.firstRow, cells.endRow, table->getRowCount());
    keep(false, cells.firstCol, cells.endCol, table->getColCount());
}

// --------------------------------------------------------------------------------------------------- merging,
// splitting

bool canMergeCells(const TableGraphic *table, const KObjTableCellRange &range)
{
    // A single cell has nothing to merge with, also when it covers many places. A range that cuts
    // through a merged cell would grow by expanding and is refused here, while mergeCells()
    // expands it.
    return !range.isEmpty() && table->cellsIn(range).size() > 1 && table->expanded(range) == range;
}

KObjTableCellRange mergeCells(TableGraphic *table, const KObjTableCellRange &wanted)
{
    const TableChange change(table);
    const KObjTableCellRange range = table->expanded(wanted);
    CellModel *first = table->cellAt(range.firstRow, range.firstCol);
    const std::vector<CellModel *> cells = table->cellsIn(range);
    // The cells below and to the right get the line as it shows now, before the cells that may
    // hold it are merged away.
    Grid(table, true).shareLine(range.endRow, range.firstCol, range.endCol);
    Grid(table, false).shareLine(range.endCol, range.firstRow, range.endRow);
    // The new cell ends as the outer cells did.
    const CellModel *low = table->cellAt(range.endRow - 1, range.firstCol),
                    *right = table->cellAt(range.firstRow, range.endCol - 1);
    first->setLine(BottomLine, low->line(BottomLine));
    first->setLine(RightLine, right->line(RightLine));
    // Texts are joined in the order in which cellsIn() gives the cells. The first cell gets a text
    // frame only if there is something to append.
    for (CellModel *cell : cells) {
        if (cell != first && cell->textFrame())
            appendText(cell->textFrame(), first->makeTextFrame());
    }
    for (int row = range.firstRow; row < range.endRow; ++row) {
        for (int column = range.firstCol; column < range.endCol; ++column) {
            CellModel *slot = table->slot(row, column);
            if (slot != first)
                slot->removeTextFrame();
            // One shared index is what makes the places one cell. The loop covers places that were
            // already merged as well, so no old index is left within the range.
            slot->setIndex(first->getIndex());
        }
    }
    removeUselessLines(table);
    // The removal may have taken lines out of the range, so the area is looked up anew. If all of
    // a table of 2 by 2 is merged, one row and one column are left and the result is 0 to 1 both
    // ways.
    int row = 0, column = 0;
    table->find(first, &row, &column);
    return table->area(row, column);
}

// The cell must belong to the table, as the answer of find() is not looked at.
static KObjTableCellRange areaOf(const TableGraphic *table, const CellModel *cell)
{
    int row = 0, column = 0;
    table->find(cell, &row, &column);
    return table->area(row, column);
}

/// Where a cell is cut into equal parts.
static std::vector<int> equalCuts(const BordersPos &borders, int first, int end, int parts)
{
    const int start = borders[size_t(first)], size = borders[size_t(end)] - start;
    std::vector<int> cuts;
    // Reckoned from the start and in 64 bits, so that rounding does not add up and the product
    // does not overflow. A cell from 100 to 200 in three parts is cut at 133 and 166; one part
    // gives no cuts.
    for (int part = 1; part < parts; ++part)
        cuts.push_back(start + int(int64_t(size) * part / parts));
    return cuts;
}

/// One cell, cut at rising places within it. Lines of the grid that lie there are used again.
static KObjTableCellRange splitCell(
    TableGraphic *table, bool rows, const KObjTableCellRange &area, const std::vector<int> &cuts)
{
    Grid grid(table, rows);
    const int first = rows ? area.firstRow : area.firstCol;
    int end = rows ? area.endRow : area.endCol;
    const int from = rows ? area.firstCol : area.firstRow, to = rows ? area.endCol : area.endRow;
    // The first part keeps this slot and with it the text; the parts behind start empty.
    CellModel *kept = grid.slot(first, from);
    int line = first;
    for (const int position : cuts) {
        BordersPos borders = grid.borders();
        ++line; // also in a row without any height
        while (borders[size_t(line)] < position)
            ++line;
        // A border exactly at the cut and inside the cell is used as it is. Otherwise a line is
        // needed, also when the next border at that place is the end of the cell.
        if (borders[size_t(line)] != position || line >= end) {
            // The line that is cut keeps the cells of the others, which grow over both of its halves.
            const int cut = line - 1;
            // The new line starts without size and takes the old border, then the border before it
            // moves to the cut. With 0, 100, 200 and a cut at 50 this gives 0, 100, 100, 200 and
            // then 0, 50, 100, 200, so other borders stay.
            grid.addLines(line, 1, 0);
            borders = grid.borders();
            borders[size_t(line)] = position;
            grid.setBorders(std::move(borders));
            for (int place = 0; place < grid.across(); ++place) {
                CellModel *slot = grid.slot(line, place);
                slot->copyLook(*grid.slot(cut, place), true);
                slot->setIndex(grid.index(cut, place));
            }
            ++end;
        }
        // All that lies behind the cut gets the new index. The next cut renumbers its own rest, so
        // in the end each part has a different one.
        const int index = table->newIndex();
        for (int below = line; below < end; ++below) {
            for (int place = from; place < to; ++place)
                grid.slot(below, place)->setIndex(index);
        }
        CellModel *fresh = grid.slot(line, from);
        fresh->copyLook(*kept, true);
        // Both sides say the same of the line between them.
        fresh->setLine(rows ? TopLine : LeftLine, kept->line(rows ? BottomLine : RightLine));
        fresh->makeTextFrame();
        fresh->continueText(*kept);
    }
    // The end has grown by the lines that were added, so callers must go on with this area instead
    // of the one they passed in.
    return rows ? KObjTableCellRange { first, end, from, to } : KObjTableCellRange { from, to, first, end };
}

/// Rows show at least their text; what people point at is what is seen.
static BordersPos seenRows(const TableGraphic *table)
{
    // Stored borders are in EMU, laid out positions in twips. The stored ones remain where the two
    // differ by no more than a twip, or where their numbers do not match.
    BordersPos borders = table->rowBorders();
    const std::vector<int> &seen = table->rowPositions();
    // Without a view nobody has laid out the rows that came since.
    for (size_t i = 0; seen.size() == borders.size() && i < borders.size(); ++i) {
        // What is seen comes in whole twips.
        if (std::abs(seen[i] * EmuPerTwip - borders[i]) > EmuPerTwip)
            borders[i] = seen[i] * EmuPerTwip;
    }
    return borders;
}

/// New columns get room for a letter; what follows moves.
static void widenNarrow(TableGraphic *table, const KObjTableCellRange &range)
{
    constexpr int Letter = 25400;
    // The borders are fetched again for each cell, since widening one may have moved those of the
    // next. Cells in the same column thus find it already wide enough.
    for (const CellModel *cell : table->cellsIn(range)) {
        const KObjTableCellRange area = areaOf(table, cell);
        BordersPos borders = table->columnBorders();
        const VynObjTableTextFrame *text = cell->textFrame();
        const int least = (text ? text->textInsetLeft() + text->textInsetRight() : 0) + Letter;
        const int missing = least - (borders[size_t(area.endCol)] - borders[size_t(area.firstCol)]);
        // The last column of the cell grows, and the borders behind it keep their distances. The
        // table gets wider by the same amount.
        for (size_t i = size_t(area.endCol); missing > 0 && i < borders.size(); ++i)
            borders[i] += missing;
        if (missing > 0)
            table->setColumnBorders(std::move(borders));
    }
}

KObjTableCellRange splitCellsUxV(TableGraphic *table, const KObjTableCellRange &range, int rows, int columns)
{
    const TableChange change(table);
    // The seen heights read next come from the layout, so it has to be up to date.
    table->ensureLayout();
    if (rows > 1)
        table->setRowBorders(seenRows(table));
    KObjTableCellRange covered = range;
    for (const CellModel *cell : table->cellsIn(range)) {
        // Looked up here and not before the loop, because splitting the cells before has added
        // lines to the grid.
        KObjTableCellRange area = areaOf(table, cell);
        if (rows > 1)
            area = splitCell(table, true, area, equalCuts(table->rowBorders(), area.firstRow, area.endRow, rows));
        // First into rows, then each of these into columns. With 2 rows and 3 columns, the upper
        // part adds two lines to the grid; the lower part has the same cuts and uses them again.
        for (const CellModel *part : table->cellsIn(area)) {
            const KObjTableCellRange own = areaOf(table, part);
            if (columns > 1)
                area = area.united(splitCell(
                    table, false, own, equalCuts(table->columnBorders(), own.firstCol, own.endCol, columns)));
        }
        covered = covered.united(area);
    }
    if (columns > 1)
        widenNarrow(table, covered);
    // The union may reach over the grid, so it is cut back, and then widened to whole cells again.
    return table->expanded(covered.intersected(table->wholeRange()));
}

// --------------------------------------------------------------------------------------------------------------- lines

/// Both cells at a line get it, so that neither hides it from the other. A merged one tells it of its first column or row,
/// so it gets only what is drawn there, too.
void drawAcross(TableGraphic *table, int line, const KObjTableCellRange &cells, const drawing::Outline &pen)
{
    for (int column = cells.firstCol; column < cells.endCol; ++column) {
        if (CellModel *above = line > 0 ? table->slot(line - 1, column) : nullptr) {
            above->setLine(BottomLine, pen);
            // The first slot of a merged cell speaks for its whole lower edge. If the cell begins
            // left of the range, that slot is not told, as the line would then show outside, too.
            if (table->area(line - 1, column).firstCol >= cells.firstCol)
                table->cellAt(line - 1, column)->setLine(BottomLine, pen);
        }
        if (CellModel *below = table->slot(line, column))
            below->setLine(TopLine, pen);
    }
}

void drawDown(TableGraphic *table, int line, const KObjTableCellRange &cells, const drawing::Outline &pen)
{
    // The same as drawAcross() turned by a quarter: right edges before the line, left edges behind
    // it, and a merged cell is told only if it begins within the range.
    for (int row = cells.firstRow; row < cells.endRow; ++row) {
        if (CellModel *before = line > 0 ? table->slot(row, line - 1) : nullptr) {
            before->setLine(RightLine, pen);
            if (table->area(row, line - 1).firstRow >= cells.firstRow)
                table->cellAt(row, line - 1)->setLine(RightLine, pen);
        }
        if (CellModel *after = table->slot(row, line))
            after->setLine(LeftLine, pen);
    }
}

void drawLine(TableGraphic *table, bool across, const KObjTableCellRange &range, int position, const drawing::Outline &pen)
{
    const TableChange change(table);
    Grid grid(table, across);
    // The position is meant as the rows are seen, so the stored heights are brought to that before
    // any are compared with it.
    if (across)
        table->setRowBorders(seenRows(table));
    // A border within a twip of the position takes its place; otherwise a sliver of a row or
    // column would be cut off beside it.
    for (const int border : grid.borders()) {
        if (std::abs(border - position) <= EmuPerTwip)
            position = border;
    }
    KObjTableCellRange cells = range;
    for (const CellModel *cell : table->cellsIn(range)) {
        const KObjTableCellRange area = areaOf(table, cell);
        const BordersPos borders = grid.borders();
        const int first = across ? area.firstRow : area.firstCol, end = across ? area.endRow : area.endCol;
        // Strictly inside: a cell that already ends or begins at the position has its line there
        // and is not split.
        if (borders[size_t(first)] < position && position < borders[size_t(end)])
            splitCell(table, across, area, { position });
        // The area from before the split will do, since the drawing takes from it only the
        // direction that the split leaves alone.
        cells = cells.united(area);
    }
    const BordersPos borders = grid.borders();
    // Where a cell was split or the position met a border, there is a border of exactly this
    // value, and the search finds its number in the grid as it is now.
    const int line = int(std::lower_bound(borders.begin(), borders.end(), position) - borders.begin());
    across ? drawAcross(table, line, cells, pen) : drawDown(table, line, cells, pen);
}

void eraseLine(TableGraphic *table, bool across, int line, const KObjTableCellRange &range)
{
    const TableChange change(table);
    const Grid grid(table, across);
    // All pairs of cells are gathered first, because merging removes lines and makes line and
    // place numbers wrong. Null stands for the outside of the table.
    std::vector<std::pair<CellModel *, CellModel *>> sides;
    const int end = across ? range.endCol : range.endRow;
    for (int place = across ? range.firstCol : range.firstRow; place < end; ++place) {
        const std::pair<CellModel *, CellModel *> side(
            line > 0 ? grid.cell(line - 1, place) : nullptr, line < grid.count() ? grid.cell(line, place) : nullptr);
        // A place inside a merged cell has no line to erase. Neighbouring places with the same two
        // cells count once.
        if (side.first != side.second && (sides.empty() || sides.back() != side))
            sides.push_back(side);
    }
    drawing::Outline none;
    // An outline that is told to be empty. A null one would leave the line to the style, which
    // might draw it again.
    none.setFill(drawing::Fill::No);
    for (const auto &[before, after] : sides) {
        const KObjTableCellRange one = areaOf(table, before ? before : after), other = areaOf(table, after ? after : before);
        const KObjTableCellRange both = one.united(other);
        // Merged only if the two form a full block by themselves. If the left cell covers rows 0
        // and 1 and the right one only row 0, the block holds a third cell, and just the line
        // goes.
        if (before && after && canMergeCells(table, both) && table->cellsIn(both).size() == 2) {
            mergeCells(table, both);
            continue;
        }
        // The stretch along the line that both cells touch, in the example above row 0. In the
        // other direction the block is empty, which does not matter for drawing.
        const KObjTableCellRange common { std::max(one.firstRow, other.firstRow), std::min(one.endRow, other.endRow),
            std::max(one.firstCol, other.firstCol), std::min(one.endCol, other.endCol) };
        // The number of the line is taken from the areas as they are now: the start of the cell
        // behind it, or the end of the one before at the edge of the table.
        if (across)
            drawAcross(table, after ? other.firstRow : one.endRow, common, none);
        else
            drawDown(table, after ? other.firstCol : one.endCol, common, none);
    }
}

// --------------------------------------------------------------------------------------------------------------- sizes

static BordersPos resized(BordersPos borders, int first, int end, int size)
{
    const int start = borders[size_t(first)];
    // The lines behind keep their sizes and move by the difference. With 0, 100, 300, 400 and the
    // first two set to 120, that is 240 - 300 = -60, which gives 0, 120, 240, 340.
    const int grown = size * (end - first) - (borders[size_t(end)] - start);
    for (int i = first + 1; i <= end; ++i)
        borders[size_t(i)] = start + (i - first) * size;
    for (size_t i = size_t(end) + 1; i < borders.size(); ++i)
        borders[i] += grown;
    return borders;
}

/// Lines at other places; those that shared the way evenly still do.
static BordersPos scaled(const BordersPos &borders, double size, const std::vector<int> &least)
{
    constexpr int Rounding = EmuPerTwip;
    const size_t last = borders.size() - 1;
    // The sizes count as even if none differs from the first by more than a twip, so that earlier
    // rounding does not spoil it.
    const int first = borders[1] - borders[0];
    bool even = true;
    for (size_t i = 1; i <= last; ++i)
        even = even && std::abs(borders[i] - borders[i - 1] - first) <= Rounding;
    BordersPos result = borders;
    // No room to share out: all get their least size, and the size asked for is passed over. There
    // must be at least as many entries in least as there are lines.
    if (std::accumulate(least.begin(), least.end(), 0.0) >= size) {
        std::partial_sum(least.begin(), least.begin() + int(last), result.begin() + 1);
        return result;
    }
    int shift = 0;
    for (size_t i = 1; i <= last; ++i) {
        // Even lines are divided afresh: three of them over 1000 end at 333, 667 and 1000. Others
        // keep their proportions, so 0, 100000, 400000 scaled to 800000 gives 200000 and 800000.
        const double place = even ? size * double(i) / double(last) : borders[i] * size / borders[last];
        result[i] = int(std::lround(place)) + shift;
        // A line below its least size pushes those behind it. Scaling 0, 100000, 400000 to 200000
        // puts the first border at 50000; if 80000 is the least, it goes there and the last one to
        // 230000.
        const int missing = least[i - 1] - (result[i] - result[i - 1]);
        shift += std::max(missing, 0);
        result[i] += std::max(missing, 0);
    }
    return result;
}

/// Each column has to hold the margins of the cells that end in it.
static std::vector<int> leastWidths(const TableGraphic *table)
{
    std::vector<int> least(size_t(table->getColCount()), 1);
    std::vector<CellModel *> cells = table->cellsIn(table->wholeRange());
    const auto end = [table](const CellModel *cell) { return areaOf(table, cell).endCol; };
    // Sorted by where they end, so that the columns before the last one of a merged cell are
    // settled before it asks what is still lacking.
    std::stable_sort(cells.begin(), cells.end(), [end](const CellModel *a, const CellModel *b) { return end(a) < end(b); });
    for (const CellModel *cell : cells) {
        const KObjTableCellRange area = areaOf(table, cell);
        const VynObjTableTextFrame *text = cell->textFrame();
        int needed = text ? text->textInsetLeft() + text->textInsetRight() : 2 * 91440;
        // Only what the other columns do not hold yet falls to the last. A cell over two columns
        // that needs 300, with 200 in the first, asks for 100 in the second.
        for (int column = area.firstCol; column < area.endCol - 1; ++column)
            needed -= least[size_t(column)];
        int &last = least[size_t(area.endCol) - 1];
        last = std::max(last, needed);
    }
    return least;
}

void scaleTable(TableGraphic *table, const QSizeF &size)
{
    constexpr double Rounding = 2 * EmuPerTwip;
    if (table->getRowCount() < 1 || table->getColCount() < 1)
        return;
    table->ensureLayout();
    const BordersPos columns = table->columnBorders(), rows = seenRows(table);
    // Differences of up to two twips count as rounding and change nothing. Tables without width or
    // height are not scaled in that direction, as there would be nothing to divide by.
    const bool wider = std::abs(columns.back() - size.width()) > Rounding && columns.back() > 0;
    const bool higher = std::abs(rows.back() - size.height()) > Rounding && rows.back() > 0;
    if (!wider && !higher)
        return;
    // The width goes first, since it decides where lines break and so how high the rows have to
    // be.
    if (wider) {
        const TableChange change(table);
        table->setColumnBorders(scaled(columns, size.width(), leastWidths(table)));
    }
    // Lines that break elsewhere may have brought the height already.
    table->ensureLayout();
    if (higher && std::abs(seenRows(table).back() - size.height()) > Rounding) {
        const TableChange change(table);
        // From the heights before the widening. Rows have no least size here; what their text
        // needs shows in the layout.
        table->setRowBorders(scaled(rows, size.height(), std::vector<int>(rows.size(), 0)));
    }
}

void keepWordsWhole(TableGraphic *table)
{
    // How wide it is, what its texts need to stay on their lines, and what their longest word
    // needs, the last two with margins.
    struct Column {
        double width, lines = 0, words = 0;
    };
    std::vector<Column> columns;
    const BordersPos &borders = table->columnBorders();
    for (size_t i = 1; i < borders.size(); ++i)
        columns.push_back({ double(borders[i] - borders[i - 1]) });
    for (const CellModel *cell : table->cellsIn(table->wholeRange())) {
        const KObjTableCellRange area = areaOf(table, cell);
        const VynObjTableTextFrame *text = cell->textFrame();
        // What a merged cell needs cannot be put down to one of its columns, so it has no say
        // here.
        if (!text || area.colCount() > 1)
            continue;
        Column &column = columns[size_t(area.firstCol)];
        const double margins = text->textInsetLeft() + text->textInsetRight();
        const bool isTurned = text->verticalType() != drawing::TextVerticalType::Horizontal; // its lines are as long as the cell is high
        // A turned text asks for just the present width: its column gives nothing away and gets
        // nothing for its sake.
        const TextWidths widths = isTurned ? TextWidths { column.width - margins, column.width - margins } : widthsOf(text, table->frame()->themeAgent());
        column.lines = std::max(column.lines, widths.lines + margins);
        column.words = std::max(column.words, widths.word + margins);
    }
    // First what nobody needs, then what only keeps texts on one line.
    bool isChanged = false;
    // Say A is 50 wide and needs 80 for its word; B is 200 wide and needs 190 for its lines, 120
    // for its word. The first round moves the 10 that B has to spare, the second the other 20, and
    // they end at 80 and 170.
    for (double Column::*needed : { &Column::lines, &Column::words }) {
        double missing = 0, spare = 0;
        for (const Column &column : columns) {
            missing += std::max(0.0, column.words - column.width);
            spare += std::max(0.0, column.width - column.*needed);
        }
        // No more than is missing and no more than can be spared, so the sum of the widths stays.
        // Takers and givers share it in proportion to their need or spare room.
        const double moved = std::min(missing, spare);
        for (Column &column : columns) {
            if (moved > 0 && column.width < column.words)
                column.width += (column.words - column.width) * moved / missing;
            else if (moved > 0 && column.width > column.*needed)
                column.width -= (column.width - column.*needed) * moved / spare;
        }
        isChanged |= moved > 0;
    }
    if (!isChanged)
        return;
    BordersPos changed { 0 };
    double end = 0;
    // The running sum is rounded, not the single widths, so that the errors do not add up at the
    // last border.
    for (const Column &column : columns)
        changed.push_back(int(std::lround(end += column.width)));
    const TableChange change(table);
    table->setColumnBorders(changed);
}

// Each of these rows gets the height, in EMU, as its stored size; the rows behind move along.
void setRowsHeight(TableGraphic *table, int first, int end, int height)
{
    const TableChange change(table);
    table->setRowBorders(resized(table->rowBorders(), first, end, height));
}

void setColsWidth(TableGraphic *table, int first, int end, int width)
{
    const TableChange change(table);
    // Stands before the borders change, so that it notes the old width.
    const FirstColumnStays stays(table);
    table->setColumnBorders(
        resized(table->columnBorders(), first, end, std::max(width, TableGraphic::NarrowestColumn)));
}

void applyStyle(TableGraphic *table, const TableStylePtr &style, OwnLooks looks)
{
    const TableChange change(table);
    const bool doStay = looks == OwnLooks::StayWhereTheyTell;
    const drawing::SchemeColorInterpreter colors = table->frame()->colorScheme();
    // Found out before anything changes. Without own looks to keep the set is empty, and the
    // checks for it below let all cells pass.
    const std::set<const CellModel *> telling = doStay ? tellingCells(table) : std::set<const CellModel *>();
    std::vector<TextPiece> pieces;
    for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
        pieces.push_back(wholeText(text));
    const TextTarget texts(std::move(pieces));
    // Only a color set at the letters themselves; one that comes from elsewhere gives an invalid
    // QColor.
    const auto ownColor = [&colors](KTextFontBase *font) {
        return font->GetPropSelf(Chp::TextColor) ? drawing::FillFetcher(colors, font->GetTextFill()).fillColor() : QColor();
    };
    const auto isHighlighted = [](KTextFontBase *font) {
        return drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::Highlight, nullptr)).type() == drawing::FillSolid;
    };
    const auto isHeading = [table](const CellModel *cell) {
        return table->uses(UseFirstRow) && !areaOf(table, cell).firstRow;
    };
    LetterColors letters;
    // All colors have to be counted before the next pass clears any. Headings and telling cells
    // are left out, since letters there are treated by rules of their own.
    texts.readRuns([&](IKTextFont *font, const TextPiece &run) {
        const auto *cell = static_cast<const CellModel *>(run.frame()->getParent());
        if (!telling.count(cell) && !isHeading(cell))
            letters.count(ownColor(static_cast<KTextFontBase *>(font)));
        return S_OK;
    });
    // Must run before the new style is set: in telling cells the fill that the letters have now is
    // written down as their own.
    texts.changeRuns([&](IKTextFont *face, const TextPiece &run) {
        auto *font = static_cast<KTextFontBase *>(face);
        const auto *cell = static_cast<const CellModel *>(run.frame()->getParent());
        QList<uint32_t> gone { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol };
        // Bold and italic remain only if own looks may stay and the letters have them set
        // themselves. Typefaces go in both cases.
        for (const uint32_t emphasis : { Chp::Bold, Chp::Italic }) {
            if (!doStay || !font->GetPropSelf(emphasis))
                gone.append(emphasis);
        }
        // Outside of telling cells, highlighted letters keep their color. Of the others, it goes
        // if nothing is to stay, in the heading, or where the count says that it tells nothing.
        if (telling.count(cell))
            font->SetTextFill(font->GetTextFill()); // the new style's may not be seen on that ground
        else if (!isHighlighted(font) && (!doStay || isHeading(cell) || !letters.doesTell(ownColor(font))))
            gone.append(Chp::TextColor);
        return font->ClearProps(gone);
    });

    // Without a style the table keeps the one it has, and only the own looks are cleared.
    if (style)
        table->setStyle(style->id);
    // Also those that merged cells cover: their outer lines show.
    for (int i = 0; i < table->getChildCount(); ++i) {
        auto *cell = static_cast<CellModel *>(table->getChild(i));
        // Telling cells keep their fill but lose their lines like the rest. Null values hand both
        // back to the style.
        if (!telling.count(cell))
            cell->setFill({});
        for (int line = NoLine + 1; line < CellPartEnd; ++line)
            cell->setLine(CellPart(line), {});
    }
    for (const TextPiece &text : texts.pieces())
        keepMarkedSeen(dynamic_cast<KTextStreamBase *>(text.stream()), text.visible());
}

void distributeRows(TableGraphic *table, int first, int end)
{
    // By what is seen: rows are as high as their text, and none gets lower than the highest needs.
    table->ensureLayout();
    // A reference, not a copy: after the second layout below, the same name gives the new
    // positions.
    const std::vector<int> &rows = table->rowPositions();
    if (rows.size() <= size_t(end))
        return;
    // The range must hold at least one row. Rows seen at 100, 200 and 300 get 200 each; if the
    // text of the last then still needs 260, all of them are set to 260.
    int height = (rows[size_t(end)] - rows[size_t(first)]) / (end - first);
    setRowsHeight(table, first, end, height * EmuPerTwip);
    table->ensureLayout();
    for (int row = first; row < end; ++row)
        height = std::max(height, rows[size_t(row) + 1] - rows[size_t(row)]);
    setRowsHeight(table, first, end, height * EmuPerTwip);
}

void distributeCols(TableGraphic *table, int first, int end)
{
    const BordersPos &borders = table->columnBorders();
    // The range must not be empty. The division drops the rest: 1000 over three columns gives 333
    // each, so the block may shrink by a little.
    setColsWidth(table, first, end, (borders[size_t(end)] - borders[size_t(first)]) / (end - first));
}

void setHoriBorderPos(TableGraphic *table, int line, int position)
{
    const TableChange change(table);
    BordersPos borders = seenRows(table);
    // The upper edge of the table changes the first row, as the lower edge of that row does.
    const int row = std::max(line, 1);
    // Dragging the upper edge to -50 makes the first row 50 higher. For other lines it is the way
    // from the old place to the new.
    const int moved = line == 0 ? -position : position - borders[size_t(line)];
    // A row can lose all of its height but not more, so borders never change their order.
    const int grown = std::max(moved, -(borders[size_t(row)] - borders[size_t(row) - 1]));
    for (size_t i = size_t(row); i < borders.size(); ++i)
        borders[i] += grown;
    table->setRowBorders(std::move(borders));
    // The rows grew downwards; moving the frame up by as much leaves the lower edge where it was.
    if (line == 0 && table->frame())
        table->frame()->setOffset(table->frame()->offset() - QPointF(0, grown));
}

/// The line at that place inside of the lines from first to end; a new one where none lies near. -1: it would lie in the
/// line next to the start, so that no cell gets smaller.
static int lineAt(Grid &grid, int first, int end, int position, bool forward)
{
    constexpr int Near = 45 * EmuPerTwip;
    BordersPos borders = grid.borders();
    // Both ends are left out: a position near the start or the end does not count as a line
    // between them.
    for (int line = end - 1; line > first; --line) {
        if (std::abs(borders[size_t(line)] - position) < Near)
            return line;
    }
    const int found = int(std::lower_bound(borders.begin() + first, borders.begin() + end, position) - borders.begin());
    if (forward ? found <= first + 1 : found >= end)
        return -1;
    // Added without size, then the border before it is moved to the position, so that the borders
    // behind stay. The copied indices let the cells reach over both halves.
    grid.addLines(found, 1, 0);
    borders = grid.borders();
    borders[size_t(found)] = position;
    grid.setBorders(std::move(borders));
    for (int place = 0; place < grid.across(); ++place) {
        grid.slot(found, place)->copyLook(*grid.slot(found - 1, place), true);
        grid.slot(found, place)->setIndex(grid.index(found - 1, place));
    }
    return found;
}

bool moveBorderPart(TableGraphic *table, bool across, int line, int place, int position)
{
    Grid grid(table, across);
    // The outer edges cannot be moved in part, and where a merged cell crosses the line there is
    // nothing to move.
    if (line <= 0 || line >= grid.count() || grid.index(line - 1, place) == grid.index(line, place))
        return false;
    const auto areaAt = [&](int at, int where) {
        const KObjTableCellRange area = across ? table->area(at, where) : table->area(where, at);
        return across ? std::make_pair(area.firstRow, area.endRow) : std::make_pair(area.firstCol, area.endCol);
    };
    const BordersPos before = across ? seenRows(table) : table->columnBorders();
    const bool forward = position > before[size_t(line)];
    int from = place, to = place + 1;
    const auto isDrawn = [&](int where) { return grid.index(line - 1, where) != grid.index(line, where); };
    // The piece runs both ways until a merged cell crosses the line, so that cells reaching over
    // several places are not torn.
    while (from > 0 && isDrawn(from - 1))
        --from;
    while (to < grid.across() && isDrawn(to))
        ++to;
    // As far as the smallest of the cells that shrink.
    int first = 0, end = grid.count();
    for (int where = from; where < to; ++where) {
        if (forward)
            end = std::min(end, areaAt(line, where).second);
        else
            first = std::max(first, areaAt(line - 1, where).first);
    }
    const auto [start, stop] = areaAt(forward ? line : line - 1, place);
    // The shrinking cell must cover two lines or more of the grid; one that covers a single line
    // has none to give away, and nothing is changed.
    if (stop - start < 2)
        return false;

    const TableChange change(table);
    if (across)
        table->setRowBorders(before);
    const int least = across ? 100 * EmuPerTwip : TableGraphic::NarrowestColumn;
    // The shrinking cells keep at least this much: from the new place to the nearest of their far
    // edges.
    position = forward ? std::min(position, before[size_t(end)] - least) : std::max(position, before[size_t(first)] + least);
    const int lines = grid.count();
    const int target = forward ? lineAt(grid, line, end, position, true) : lineAt(grid, first, line, position, false);
    if (target < 0)
        return false;
    // Going back, a new line comes in before the moved one and shifts its number by one. Going
    // forward it comes in behind.
    if (!forward)
        line += grid.count() - lines;
    // Between the two places the cells behind the line give way to those before it, or the other way round.
    for (int where = from; where < to; ++where) {
        // The cells behind the line begin at the new place from now on, so their look and text go
        // there, once per cell. This has to come before the loop below, which overwrites slots and
        // indices.
        CellModel *old = grid.slot(line, where);
        if (where == from || grid.index(line, where) != grid.index(line, where - 1)) {
            CellModel *fresh = grid.slot(target, where);
            fresh->copyLook(*old, true);
            fresh->takeTextFrame(old);
        }
    }
    for (int where = from; where < to; ++where) {
        const CellModel *grown = grid.slot(forward ? line - 1 : line, where);
        for (int at = std::min(line, target); at < std::max(line, target); ++at) {
            grid.slot(at, where)->copyLook(*grown, true);
            grid.slot(at, where)->setIndex(grown->getIndex());
        }
    }
    // The old place of the line may now part no cells at all and then goes, in either direction of
    // the grid.
    Grid(table, true).removeUseless();
    Grid(table, false).removeUseless();
    return true;
}

void setVertBorderPos(TableGraphic *table, int line, int position, bool alone)
{
    const TableChange change(table);
    constexpr int Least = TableGraphic::NarrowestColumn;
    BordersPos borders = table->columnBorders();
    const int last = int(borders.size()) - 1;
    if (line == 0) {
        // Dragging the left edge to -100 makes the first column 100 wider. Dragged inwards, it
        // stops where the column has its least width.
        const int grown = std::max(-position, Least - borders[1]);
        for (size_t i = 1; i < borders.size(); ++i)
            borders[i] += grown;
        // The columns grew to the right, so the frame goes left by as much. In tables that run to
        // the left it stays where it is.
        if (table->frame() && !table->uses(RightToLeft))
            table->frame()->setOffset(table->frame()->offset() - QPointF(grown, 0));
        table->setColumnBorders(std::move(borders));
        return;
    }
    const FirstColumnStays stays(table);
    int place = std::max(position, borders[size_t(line) - 1] + Least);
    // The column behind pays for the move and keeps its least width as well. If the two are too
    // narrow for that, the line still stays at least 1 behind the one before.
    if (line < last && !alone)
        place = std::max(std::min(place, borders[size_t(line) + 1] - Least), borders[size_t(line) - 1] + 1);
    const int moved = place - borders[size_t(line)];
    // The last line, or one moved alone, takes all borders behind it along and changes the width
    // of the table. Otherwise a single border moves and the table stays as wide as it was.
    for (int i = line; i <= (line == last || alone ? last : line); ++i)
        borders[size_t(i)] += moved;
    table->setColumnBorders(std::move(borders));
}

}
