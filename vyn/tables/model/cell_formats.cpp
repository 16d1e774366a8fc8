/*
 * Lets the common formatting code read and change cells and their lines as if they were shapes. A
 * target holds a table and a range, and when asked it hands the visitor one item after another:
 * CellItem for a cell with the lines around it, LineItem for one side of one place. Items read
 * what is shown, with the style and the theme worked in, but write to the cells or the table.
 * piecesOf() decides which sides belong to a kind of border, and targets, cells and the scaling of
 * lines all rely on it.
 */
#include "vyn/tables/model/cell_formats.h"

#include "core/base/units.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/scaled_look.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme_agent.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"

using namespace drawing;
using namespace objtable;
using namespace oldapi;

namespace {

/// What the theme has for a reference, in the reference's colour.
Fill filled(Fill fill, const StyleMatrixReference &reference)
{
    Imp_Helper::_replaceFillPhColor(fill, reference.color());
    return fill;
}

// Makes a line that can be seen: a hidden or missing fill is replaced through revealedFill(), with
// the text colour to fall back on, and a missing width becomes one point.
Outline shownLine(Outline line)
{
    constexpr double UsualWidth = EmuPerPoint; // EMU
    line.setFill(revealedFill(line.fill(), Fill(Color(Color::Text1))));
    if (!line.hasWidth())
        line.setWidth(UsualWidth);
    return line;
}

/// One side of one place in the grid.
struct CellBorderInfo {
    CellPart part;
    int row, column;
};

// Reads the line as the table shows it, whoever defines it, and writes it into the cells as their
// own. The item holds a reference to the table but only the numbers of the place, so it is meant
// for immediate use and not across changes of the grid.
class LineItem final : public FormatItem {
public:
    LineItem(TableGraphic *table, const CellBorderInfo &piece)
        : m_table(table)
        , m_piece(piece)
    {
    }

    Outline line() override
    {
        LineProp look;
        Outline line;
        if (TableProperties(m_table.get()).line(m_piece.part, m_piece.row, m_piece.column, look)) {
            // A line given by reference is taken from the theme and gets the colour of the
            // reference. Without a theme the look's own outline has to do.
            IThemeAgent *theme = look.isReference() ? host()->themeAgent() : nullptr;
            line = theme ? theme->lineAt(int(look.reference.index())) : look.outline;
            if (theme)
                line.setFill(filled(line.fill(), look.reference));
        }
        if (!line.hasFill())
            line.setFill(Fill::No);
        return line;
    }
    /// Cells know no half lines: what is changed starts from all that shows, and a hidden line appears.
    Outline ownLine() override { return shownLine(line()); }
    bool hasLineBack() const override { return false; }
    bool setLine(const Outline &line) override
    {
        const int row = m_piece.row, column = m_piece.column;
        const KObjTableCellRange cell { row, row + 1, column, column + 1 };
        switch (m_piece.part) {
        case TopLine:
        case BottomLine:
            drawAcross(m_table.get(), m_piece.part == TopLine ? row : row + 1, cell, line);
            break;
        case LeftLine:
        case RightLine:
            drawDown(m_table.get(), m_piece.part == LeftLine ? column : column + 1, cell, line);
            break;
        default:
            // Diagonals have no neighbour that shares them, so they are set in the cell directly.
            m_table->slot(row, column)->setLine(m_piece.part, line);
        }
        return true;
    }
    bool showLine(bool show) override
    {
        Outline now = line();
        // Nothing is written if the line already is as wanted, so a line from the style isn't
        // copied into the cell for nothing.
        if (show == (now.fill().type() != FillNone))
            return true;
        if (show)
            return setLine(ownLine());
        now.setFill(hiddenFill(now.fill()));
        return setLine(now);
    }
    AbstractShape *host() override { return m_table->frame(); }

private:
    const ObjectRef<TableGraphic> m_table;
    const CellBorderInfo m_piece;
};

/// Inside of a merged cell there is no line.
bool isLineBelow(const TableGraphic *table, int row, int column)
{
    return table->getIdxOfCell(row, column) != table->getIdxOfCell(row + 1, column);
}
// Two places belong to the same merged cell when their indices are equal. The place at column + 1
// has to exist, which piecesOf() checks before it asks.
bool isLineBehind(const TableGraphic *table, int row, int column)
{
    return table->getIdxOfCell(row, column) != table->getIdxOfCell(row, column + 1);
}

// Collects the sides of single places that make up a border of the range. The range is first cut
// to the table, then widened so that no merged cell is taken in half. For 2 rows and 3 columns
// without merged cells there are 3 pieces at the top, 3 inside horizontally and 4 inside
// vertically.
std::vector<CellBorderInfo> piecesOf(const TableGraphic *table, const KObjTableCellRange &wanted, VyBorderType border)
{
    std::vector<CellBorderInfo> pieces;
    const KObjTableCellRange inside = wanted.intersected(table->wholeRange());
    if (inside.isEmpty())
        return pieces;
    const KObjTableCellRange cells = table->expanded(inside);
    for (int row = cells.firstRow; row < cells.endRow; ++row) {
        for (int column = cells.firstCol; column < cells.endCol; ++column) {
            const KObjTableCellRange area = table->area(row, column);
            // Diagonals run through the whole merged cell, so only its first place yields them;
            // otherwise each covered place would give one more.
            const bool isFirst = area.firstRow == row && area.firstCol == column;
            const struct {
                VyBorderType border;
                bool here;
                CellPart part;
            } lines[] = {
                { vyBorderTop, row == cells.firstRow, TopLine },
                { vyBorderLeft, column == cells.firstCol, LeftLine },
                { vyBorderBottom, row + 1 == cells.endRow, BottomLine },
                { vyBorderRight, column + 1 == cells.endCol, RightLine },
                { vyBorderDiagonalDown, isFirst, DownDiagonal },
                { vyBorderDiagonalUp, isFirst, UpDiagonal },
                { vyBorderInsideHorizontal, row + 1 < cells.endRow && isLineBelow(table, row, column), BottomLine },
                { vyBorderInsideVertical, column + 1 < cells.endCol && isLineBehind(table, row, column), RightLine },
            };
            for (const auto &line : lines) {
                if (line.border == border && line.here)
                    pieces.push_back({ line.part, row, column });
            }
        }
    }
    return pieces;
}

/// A cell with the lines around it. Shadows and the like belong to the table as a whole.
class CellItem final : public FormatItem {
public:
    /// effects: of the table before any of its cells was changed, or what moves them would do so once for each.
    CellItem(CellModel *cell, const EffectList &effects)
        : m_cell(cell)
        , m_table(cell->table())
        , m_effects(effects)
    {
    }

    Fill fill() override
    {
        int row = 0, column = 0;
        m_table->find(m_cell, &row, &column);
        const TableProperties::Fill look = TableProperties(m_table).fill(row, column);
        // The cell's own or directly given fill goes first, then the theme's fill for the
        // reference. Index 0 means that there is no reference, and the cell shows nothing.
        if (!look.own.isNull())
            return look.own;
        IThemeAgent *theme = look.reference.index() ? host()->themeAgent() : nullptr;
        return theme ? filled(theme->fillAt(int(look.reference.index())), look.reference) : Fill::No;
    }
    bool hasStyleFill() override { return m_cell->fill().isNull(); }
    bool setFill(const Fill &fill) override
    {
        m_cell->setFill(fill);
        return true;
    }
    bool showFill(bool show) override
    {
        if (show == (fill().type() != FillNone))
            return true;
        if (!show)
            return setFill(hiddenFill(m_cell->fill()));
        // Its own fill comes back, else what the style says; when that is nothing, too, something has to be seen all the same.
        setFill(revealedFill(m_cell->fill()));
        return fill().type() != FillNone || setFill(Fill(Color(Color::Accent1)));
    }
    Outline line() override
    {
        const std::vector<CellBorderInfo> edge = this->edge();
        // The four sides may differ, and one has to speak for all: the first visible piece in the
        // order top, left, bottom, right. If all are hidden, the first piece answers.
        for (const CellBorderInfo &piece : edge) {
            const Outline line = LineItem(m_table, piece).line();
            if (line.fill().type() != FillNone)
                return line;
        }
        return LineItem(m_table, edge.front()).line();
    }
    Outline ownLine() override { return shownLine(line()); }
    bool hasLineBack() const override { return false; }
    bool setLine(const Outline &line) override
    {
        for (const CellBorderInfo &piece : edge())
            LineItem(m_table, piece).setLine(line);
        return true;
    }
    bool showLine(bool show) override
    {
        // Each piece is switched by itself and so keeps its own look, where setLine() would make
        // all of them alike.
        for (const CellBorderInfo &piece : edge())
            LineItem(m_table, piece).showLine(show);
        return true;
    }
    EffectList effects() override { return m_effects; }
    bool setEffects(const EffectList &effects) override
    {
        m_effects = effects;
        // Each cell of a selection starts from the same effects, so a change gives the same result
        // for each. The first one writes it, and for the others the table already has it.
        if (!(effects == m_table->effects()))
            m_table->setEffects(effects);
        return true;
    }
    AbstractTextFrameProperty *textBox(bool make) override
    {
        return make ? m_cell->makeTextFrame() : m_cell->textFrame();
    }
    QSizeF room() override
    {
        // Sizes come from the layout, which may be out of date after a change.
        m_table->ensureLayout();
        return m_table->sizeOf(m_cell);
    }
    AbstractShape *host() override { return m_table->frame(); }

private:
    // A merged cell has several pieces on a side: one of 2 by 2 places gives 8 in all.
    std::vector<CellBorderInfo> edge() const
    {
        int row = 0, column = 0;
        m_table->find(m_cell, &row, &column);
        const KObjTableCellRange area = m_table->area(row, column);
        std::vector<CellBorderInfo> pieces;
        for (const VyBorderType border : { vyBorderTop, vyBorderLeft, vyBorderBottom, vyBorderRight }) {
            const std::vector<CellBorderInfo> side = piecesOf(m_table, area, border);
            pieces.insert(pieces.end(), side.begin(), side.end());
        }
        return pieces;
    }

    CellModel *m_cell;
    TableGraphic *m_table;
    EffectList m_effects;
};

class CellsTarget final : public FormatTarget {
public:
    CellsTarget(TableGraphic *table, const KObjTableCellRange &cells)
        : m_table(table)
        , m_cells(cells)
    {
    }
    bool read(FormatReach, const Visit &visit) override
    {
        if (!owner())
            return false;
        // Taken before the first visit, because visitors may change the table's effects while
        // later items still have to start from the old ones.
        const EffectList effects = m_table->effects();
        // The range was fixed when the target was made and the table may have shrunk since, so it
        // is cut to what is there now.
        for (CellModel *cell : m_table->cellsIn(m_cells.intersected(m_table->wholeRange()))) {
            CellItem item(cell, effects);
            if (!visit(item))
                break;
        }
        return true;
    }
    // No owner when the table is gone or free; read() then reports failure and touches nothing.
    AbstractModel *owner() override { return !m_table.get() || m_table->isFree() ? nullptr : m_table.get(); }

private:
    const ObjectRef<TableGraphic> m_table;
    const KObjTableCellRange m_cells;
};

class LinesTarget final : public FormatTarget {
public:
    LinesTarget(TableGraphic *table, const KObjTableCellRange &cells, VyBorderType border)
        : m_table(table)
        , m_cells(cells)
        , m_border(border)
    {
    }
    bool read(FormatReach, const Visit &visit) override
    {
        const auto piecesAt = [this](VyBorderType border) { return owner() ? piecesOf(m_table.get(), m_cells, border) : std::vector<CellBorderInfo>(); };
        // All pieces are collected before the first visit, so what a visitor changes has no
        // influence on which ones follow.
        std::vector<CellBorderInfo> pieces = piecesAt(m_border);
        // What has no lines inside shows those to its neighbours.
        if (pieces.empty() && m_border == vyBorderInsideHorizontal)
            pieces = piecesAt(vyBorderBottom);
        if (pieces.empty() && m_border == vyBorderInsideVertical)
            pieces = piecesAt(vyBorderRight);
        for (const CellBorderInfo &piece : pieces) {
            LineItem item(m_table.get(), piece);
            if (!visit(item))
                break;
        }
        return !pieces.empty();
    }
    bool change(FormatReach reach, const Visit &visit) override
    {
        // A single row has no lines inside: nothing to do, but nothing wrong either.
        if (owner() && piecesOf(m_table.get(), m_cells, m_border).empty())
            return true;
        // With pieces there, read() visits just those and its detour to outer lines isn't taken,
        // so a change never reaches lines that weren't asked for. Without an owner it returns
        // false.
        return read(reach, visit);
    }
    AbstractModel *owner() override { return !m_table.get() || m_table->isFree() ? nullptr : m_table.get(); }

private:
    const ObjectRef<TableGraphic> m_table;
    const KObjTableCellRange m_cells;
    const VyBorderType m_border;
};

}

FormatTargetPtr cellFormats(TableGraphic *table, const KObjTableCellRange &cells)
{
    return std::make_shared<CellsTarget>(table, cells);
}

FormatTargetPtr cellLines(TableGraphic *table, const KObjTableCellRange &cells, VyBorderType border)
{
    return std::make_shared<LinesTarget>(table, cells, border);
}

// False also for several rows or columns that are all one merged cell.
bool hasInnerLine(const TableGraphic *table, const KObjTableCellRange &cells, bool horizontal)
{
    return !piecesOf(table, cells, horizontal ? vyBorderInsideHorizontal : vyBorderInsideVertical).empty();
}

// From one half upwards only widths that the cells have themselves are scaled, and lines from the
// style stay as they are. Below that, visible lines from the style are scaled, too, and become the
// cells' own.
void TableGraphic::scaleLines(double factor)
{
    constexpr double FarSmaller = 0.5;
    if (factor >= FarSmaller) {
        for (int row = 0; row < getRowCount(); ++row) {
            for (int column = 0; column < getColCount(); ++column) {
                CellModel *cell = slot(row, column);
                for (int part = LeftLine; part < CellPartEnd; ++part) {
                    if (cell->line(CellPart(part)).hasWidth())
                        cell->setLine(CellPart(part), scaled(cell->line(CellPart(part)), factor));
                }
            }
        }
        return;
    }
    // Outer and inner borders together meet each line of the grid once. Going through the four
    // sides of every cell would scale a line between two cells twice, for example to a sixteenth
    // instead of a quarter.
    for (const VyBorderType border : { vyBorderTop, vyBorderLeft, vyBorderBottom, vyBorderRight, vyBorderInsideHorizontal,
             vyBorderInsideVertical, vyBorderDiagonalDown, vyBorderDiagonalUp }) {
        for (const CellBorderInfo &piece : piecesOf(this, wholeRange(), border)) {
            LineItem item(this, piece);
            const Outline line = item.line();
            if (line.fill().type() != FillNone)
                item.setLine(scaled(line, factor));
        }
    }
}
