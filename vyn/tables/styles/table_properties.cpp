/*
 * Works out how each cell looks from what it has of its own and from the parts of the table's
 * style. Fills and text go through visitParts(), which offers the parts that apply to a place,
 * from corners down to the whole table. Lines go through line(): an outline set on one of the two
 * cells that meet there wins, else the style is asked. For that, a left or top line inside the
 * table is taken as the right or bottom line of the neighbour, so that both sides get the same
 * answer.
 */
#include "vyn/tables/styles/table_properties.h"

#include "core/text/text_styles.h"
#include "vyn/tables/model/table_graphic.h"

namespace objtable {

using S = TableStyle;
using P = TablePartStyle;

// Style and counts are taken here once, while areas and options are asked of the table each time.
// After rows or columns have come or gone, a new object is needed.
TableProperties::TableProperties(const TableGraphic *table)
    : m_table(table)
    , m_style(table->style())
    , m_rows(table->getRowCount())
    , m_columns(table->getColCount())
{
}

bool TableProperties::uses(unsigned options) const
{
    // All the given options must be on. Callers also subtract the result as 0 or 1, to leave a
    // heading out of the stripes.
    return (m_table->options() & options) == options;
}

template <class Visit> void TableProperties::visitParts(int row, int column, bool isFill, Visit visit) const
{
    if (!m_style)
        return;
    const KObjTableCellRange area = m_table->area(row, column);
    // Judged by the area, not by row and column: a merged cell that reaches the last row belongs
    // to it from its first row on.
    const bool top = area.firstRow == 0 && uses(UseFirstRow), bottom = area.endRow == m_rows && uses(UseLastRow);
    const bool left = area.firstCol == 0 && uses(UseFirstCol), right = area.endCol == m_columns && uses(UseLastCol);
    // Rows that stand out are not striped, but take everything else from the stripes.
    const bool striped = uses(UseBandRow) && !(isFill && (top || bottom));
    const bool stripedDown = uses(UseBandCol) && !(isFill && (left || right));
    // With a heading, row 1 is band 0 and takes Band1H, row 2 takes Band2H. The heading itself is
    // -1, whose remainder is not 0 either, so it counts as Band2H where it is striped at all.
    const int band = row - uses(UseFirstRow), bandDown = column - uses(UseFirstCol);
    // The order is the precedence: corners, then rows, columns, stripes and the whole table. A
    // corner needs both of its options.
    const struct {
        bool counts;
        S::Part part;
    } candidates[] = {
        { top && right, S::NeCell },
        { top && left, S::NwCell },
        { bottom && right, S::SeCell },
        { bottom && left, S::SwCell },
        { top, S::FirstRow },
        { bottom, S::LastRow },
        { left, S::FirstCol },
        { right, S::LastCol },
        { striped, band % 2 ? S::Band2H : S::Band1H },
        { stripedDown, bandDown % 2 ? S::Band2V : S::Band1V },
        { true, S::WholeTable },
    };
    for (const auto &candidate : candidates) {
        const TablePartStyle *part = candidate.counts ? m_style->part(candidate.part) : nullptr;
        // Parts that the style doesn't have are passed over. The visitor ends the walk by
        // answering true.
        if (part && visit(part))
            return;
    }
}

const TablePartStyle *TableProperties::partFor(int row, int column, Has has, bool isFill) const
{
    const TablePartStyle *found = nullptr;
    visitParts(row, column, isFill, [&](const TablePartStyle *part) {
        // Set back to null by each part that lacks the property, so that null remains when none
        // has it.
        found = has(*part) ? part : nullptr;
        return found != nullptr;
    });
    return found;
}

TableProperties::Fill TableProperties::fill(int row, int column) const
{
    const CellModel *cell = m_table->cellAt(row, column);
    // A fill of the cell's own hides the style's, and comes without a reference.
    if (cell && cell->hasFill())
        return { cell->fill(), {} };
    const TablePartStyle *part = partFor(
        row, column, [](const TablePartStyle &part) { return part.hasFill(); }, true);
    return part ? Fill { part->fill, part->fillReference } : Fill();
}

zav::KStyleSheet *TableProperties::textStyle(int row, int column) const
{
    // A header in a colour of its own is still as bold as the column that it heads.
    S::TextParts from;
    visitParts(row, column, false, [&from](const TablePartStyle *part) {
        // Only the first part that says something gets the place. Below 0 bold and italic say
        // nothing, while 0 says that it is not so and ends the search for that property.
        const auto take = [part](const TablePartStyle *&place, bool says) { place = !place && says ? part : place; };
        take(from.bold, part->bold >= 0);
        take(from.italic, part->italic >= 0);
        take(from.color, !part->textColor.isEmpty());
        take(from.fonts, std::any_of(part->fonts.begin(), part->fonts.end(), [](int id) { return id >= 0; }));
        // Goes on until all four are found: the first row may give the colour and the first column
        // the bold letters.
        return from.bold && from.italic && from.color && from.fonts;
    });
    // Without a style no part was visited, so m_style isn't touched here.
    return from.bold || from.italic || from.color || from.fonts ? m_style->textOf(from) : nullptr;
}

drawing::Color TableProperties::textColor(int row, int column) const
{
    const TablePartStyle *part = partFor(
        row, column, [](const TablePartStyle &part) { return !part.textColor.isEmpty(); }, false);
    return part ? part->textColor : drawing::Color();
}

// --------------------------------------------------------------------------------------------------------------- lines

/// Two cells meet at each line: the one that reaches less far along it has the say.
bool TableProperties::ownLine(CellPart part, int row, int column, drawing::Outline &out) const
{
    const KObjTableCellRange area = m_table->area(row, column);
    // The slot at the top left of an area speaks for all of it.
    const auto first = [this](const KObjTableCellRange &area) { return m_table->slot(area.firstRow, area.firstCol); };
    const auto take = [&out](const CellModel *cell, CellPart side) {
        if (!cell || !cell->hasLine(side))
            return false;
        out = cell->line(side);
        return true;
    };
    switch (part) {
    case LeftLine: {
        const KObjTableCellRange before = m_table->area(row, area.firstCol - 1);
        // Beside a cell that covers rows 0 to 2, one that starts in row 1 decides with its own
        // left line. Seen from the tall cell in that row, the right line of the shorter one
        // counts. If both start in the same row, the cell asked about decides.
        const bool mine = area.firstCol == 0 || area.firstRow >= before.firstRow;
        return mine ? take(first(area), LeftLine) : take(first(before), RightLine);
    }
    case TopLine: {
        const KObjTableCellRange above = m_table->area(area.firstRow - 1, column);
        const bool mine = area.firstRow == 0 || above.firstCol <= area.firstCol;
        return mine ? take(first(area), TopLine) : take(first(above), BottomLine);
    }
    case RightLine: {
        const KObjTableCellRange next = m_table->area(row, area.endCol);
        if (area.endCol < m_columns && next.firstRow > area.firstRow)
            return take(first(next), LeftLine);
        // Merged cells may have the line on the covered slot at their far edge: an area of columns
        // 1 to 3 has endCol 4, so slot 1 is asked first and then slot 3.
        return take(first(area), RightLine) || take(m_table->slot(area.firstRow, area.endCol - 1), RightLine);
    }
    case BottomLine: {
        const KObjTableCellRange below = m_table->area(area.endRow, column);
        if (area.endRow < m_rows && below.firstCol > area.firstCol)
            return take(first(below), TopLine);
        return take(first(area), BottomLine) || take(m_table->slot(area.endRow - 1, area.firstCol), BottomLine);
    }
    default:
        return take(first(area), part);
    }
}

bool TableProperties::line(CellPart part, int row, int column, LineProp &out, bool *fromStyle) const
{
    // Here out and fromStyle stay as they were. Further down out is reset first, so nothing old is
    // left in it when no line is found.
    if (!m_table->slot(row, column))
        return false;
    out = {};
    if (ownLine(part, row, column, out.outline)) {
        if (fromStyle)
            *fromStyle = false;
        return true;
    }
    // Also when the style turns out to have no line.
    if (fromStyle)
        *fromStyle = true;
    if (!m_style)
        return false;
    // Between two cells the style says it for the one before or above, such as a heading.
    const KObjTableCellRange area = m_table->area(row, column);
    switch (part) {
    case LeftLine:
        // The left line of column 2 is asked as the right line of column 1. Since area.firstCol
        // counts, a cell merged over columns 2 and 3 gives the same answer for both.
        return area.firstCol ? getRightLineProp(row, area.firstCol - 1, out) : getLeftLineProp(row, column, out);
    case TopLine:
        return area.firstRow ? getBottomLineProp(area.firstRow - 1, column, out) : getTopLineProp(row, column, out);
    case RightLine:
        return getRightLineProp(row, column, out);
    case BottomLine:
        return getBottomLineProp(row, column, out);
    default: {
        const P::Side side = part == DownDiagonal ? P::FallingDiagonal : P::RisingDiagonal;
        visitParts(row, column, false, [&](const TablePartStyle *style) {
            // Overwritten by each part until one has a line, so a null one at the end means that
            // none had.
            out = style->lines[side];
            return !out.isNull();
        });
        return !out.isNull();
    }
    }
}

/// Lines of the grid count from 0; the last one is the table's edge.
bool TableProperties::wholeLine(int line, int last, bool horizontal, LineProp &out) const
{
    const P::Side side = line == 0 ? (horizontal ? P::Top : P::Left)
        : line == last             ? (horizontal ? P::Bottom : P::Right)
                                   : (horizontal ? P::InsideH : P::InsideV);
    return m_style->findLine({ { S::WholeTable, side } }, out);
}

bool TableProperties::firstColRight(int row, LineProp &out) const
{
    // Tested before the last row, so in a table of one row that uses both, the first one's parts
    // are taken.
    if (row == 0 && uses(UseFirstRow))
        return m_style->findLine(
            { { S::NwCell, P::Right }, { S::FirstRow, P::InsideV }, { S::FirstCol, P::Right } }, out);
    if (row == m_rows - 1 && uses(UseLastRow))
        return m_style->findLine(
            { { S::SwCell, P::Right }, { S::LastRow, P::InsideV }, { S::FirstCol, P::Right } }, out);
    return m_style->findLine({ { S::FirstCol, P::Right } }, out);
}

bool TableProperties::lastColLeft(int row, LineProp &out) const
{
    if (row == 0 && uses(UseFirstRow))
        return m_style->findLine({ { S::NeCell, P::Left }, { S::FirstRow, P::InsideV }, { S::LastCol, P::Left } }, out);
    if (row == m_rows - 1 && uses(UseLastRow))
        return m_style->findLine({ { S::SeCell, P::Left }, { S::LastRow, P::InsideV }, { S::LastCol, P::Left } }, out);
    return m_style->findLine({ { S::LastCol, P::Left } }, out);
}

bool TableProperties::firstRowBottom(const KObjTableCellRange &area, LineProp &out) const
{
    // A cell as wide as the table touches both outer columns; here the last one is taken, in
    // lastRowTop() the first one.
    if (area.endCol == m_columns && uses(UseLastCol))
        return m_style->findLine(
            { { S::NeCell, P::Bottom }, { S::FirstRow, P::Bottom }, { S::LastCol, P::InsideH } }, out);
    if (area.firstCol == 0 && uses(UseFirstCol))
        return m_style->findLine(
            { { S::NwCell, P::Bottom }, { S::FirstRow, P::Bottom }, { S::FirstCol, P::InsideH } }, out);
    return m_style->findLine({ { S::FirstRow, P::Bottom } }, out);
}

bool TableProperties::lastRowTop(const KObjTableCellRange &area, LineProp &out) const
{
    if (area.firstCol == 0 && uses(UseFirstCol))
        return m_style->findLine({ { S::SwCell, P::Top }, { S::LastRow, P::Top }, { S::FirstCol, P::InsideH } }, out);
    if (area.endCol == m_columns && uses(UseLastCol))
        return m_style->findLine({ { S::SeCell, P::Top }, { S::LastRow, P::Top }, { S::LastCol, P::InsideH } }, out);
    return m_style->findLine({ { S::LastRow, P::Top } }, out);
}

bool TableProperties::getLeftLineProp(int row, int column, LineProp &out) const
{
    // line() comes here only for areas at the left edge of the table. The last column has a say
    // there when the given column is also the last, as in a table of one column.
    return (column == m_columns - 1 && uses(UseLastCol) && lastColLeft(row, out))
        || (uses(UseBandCol) && m_style->findLine({ { S::Band1V, P::Left } }, out))
        || wholeLine(column, m_columns, false, out);
}

bool TableProperties::getTopLineProp(int row, int column, LineProp &out) const
{
    const KObjTableCellRange area = m_table->area(row, column);
    // Only an area that fills all rows has its top line at the table's edge and belongs to the
    // last row as well.
    return (area.rowCount() == m_rows && uses(UseLastRow) && lastRowTop(area, out))
        || (uses(UseFirstRow) && m_style->findLine({ { S::FirstRow, P::Top } }, out))
        || (uses(UseBandRow) && m_style->findLine({ { S::Band1H, P::Top } }, out)) || wholeLine(row, m_rows, true, out);
}

bool TableProperties::getRightLineProp(int row, int column, LineProp &out) const
{
    const KObjTableCellRange area = m_table->area(row, column);
    const bool hasNext = column + 1 < m_columns;
    const KObjTableCellRange next = hasNext ? m_table->area(row, column + 1) : KObjTableCellRange();
    if (uses(UseFirstRow) && hasNext) {
        // Both start in the first row and this one reaches no further down than the next.
        // Otherwise the tests below go on, and the inner line of the first row comes only after
        // the outer columns.
        const bool inside = area.firstRow == 0 && next.firstRow == 0 && area.endRow <= next.endRow;
        // Where a cell of the first row reaches down beside others, it ends there as the row does below.
        const bool beside = (area.firstRow == 0) != (next.firstRow == 0);
        if ((inside && m_style->findLine({ { S::FirstRow, P::InsideV } }, out))
            || (beside && m_style->findLine({ { S::FirstRow, P::Bottom } }, out)))
            return true;
    }
    if (uses(UseLastRow) && hasNext) {
        const bool inside = area.endRow == m_rows && next.endRow == m_rows && next.firstRow <= row;
        // One of the two reaches the last row and the other doesn't, so this upright line parts
        // the last row from those above and looks like its top line. With 5 rows, that is a cell
        // over rows 3 and 4 beside one that ends with row 3.
        const bool beside = (area.endRow == m_rows) != (next.endRow == m_rows);
        if ((inside && m_style->findLine({ { S::LastRow, P::InsideV } }, out))
            || (beside && m_style->findLine({ { S::LastRow, P::Top } }, out)))
            return true;
    }
    if (uses(UseFirstCol) && area.firstCol == 0 && firstColRight(row, out))
        return true;
    // The neighbour decides here: what ends at the table's edge belongs to the last column,
    // however far left it starts.
    if (hasNext && next.endCol == m_columns && uses(UseLastCol) && lastColLeft(row, out))
        return true;
    // Also beside a cell of the first row that reaches further down.
    if (hasNext && row == 0 && uses(UseFirstRow) && m_style->findLine({ { S::FirstRow, P::InsideV } }, out))
        return true;
    if (uses(UseBandCol)) {
        // With a first column in use, column 1 is the first stripe and column 2 the second.
        const bool second = (column - uses(UseFirstCol)) % 2;
        if (m_style->findLine({ { second ? S::Band2V : S::Band1V, P::Right }, { S::Band2V, P::Left } }, out))
            return true;
    }
    // The right line of a column is the grid line after it, so for the last one this gives the
    // edge.
    return wholeLine(column + 1, m_columns, false, out);
}

bool TableProperties::getBottomLineProp(int row, int column, LineProp &out) const
{
    const KObjTableCellRange area = m_table->area(row, column);
    const bool hasNext = row + 1 < m_rows;
    const KObjTableCellRange below = hasNext ? m_table->area(row + 1, column) : KObjTableCellRange();
    // Holds for each area that starts in the first row, also when it reaches further down.
    if (uses(UseFirstRow) && area.firstRow == 0 && firstRowBottom(area, out))
        return true;
    if (hasNext && below.endRow == m_rows && uses(UseLastRow) && lastRowTop(below, out))
        return true;
    // Above and below differ in whether they touch the first column, so this level line is where
    // that column ends. A cell in column 1 over one merged across columns 0 and 1 takes the first
    // column's right line as its bottom.
    if (uses(UseFirstCol) && hasNext && (area.firstCol == 0) != (below.firstCol == 0)
        && m_style->findLine({ { S::FirstCol, P::Right } }, out))
        return true;
    if (uses(UseLastCol) && hasNext && (area.endCol == m_columns) != (below.endCol == m_columns)
        && m_style->findLine({ { S::LastCol, P::Left } }, out))
        return true;
    // At the lower edge of the table there is no inner line to draw.
    if (area.endRow < m_rows) {
        if ((area.endCol == m_columns && uses(UseLastCol) && m_style->findLine({ { S::LastCol, P::InsideH } }, out))
            || (area.firstCol == 0 && uses(UseFirstCol) && m_style->findLine({ { S::FirstCol, P::InsideH } }, out)))
            return true;
    }
    if (uses(UseBandRow)) {
        const bool second = (row - uses(UseFirstRow)) % 2;
        // The stripe's own bottom stands before the top of the stripe that follows. Row 0 under a
        // heading option gives -1 and counts as second, which fits, as the row below it is a first
        // stripe.
        const bool found = second ? m_style->findLine({ { S::Band2H, P::Bottom }, { S::Band1H, P::Top } }, out)
                                  : m_style->findLine({ { S::Band1H, P::Bottom }, { S::Band2H, P::Top } }, out);
        if (found)
            return true;
    }
    return wholeLine(row + 1, m_rows, true, out);
}

}
