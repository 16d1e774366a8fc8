#pragma once
// Colours that tell something, such as shifts, or losses among figures. All others are a table's design, which another replaces.
#include "core/drawing/fill.h"
#include "vyn/tables/model/cell_range.h"

#include <QColor>

#include <map>
#include <set>
#include <vector>

namespace objtable {

class CellModel;
class TableGraphic;

/// What a cell has of its own.
struct CellGround {
    KObjTableCellRange area;
    std::pair<QRgb, int> look; ///< colour and pattern; both 0: none
};

/// Wide tables name their rows in the first column.
bool isName(const KObjTableCellRange &cell, int columns);

/// For each cell whether its ground is design. Designed rows have one colour each, all the same one or two in turn, and headings
/// their own, above and before the rows. headings: how many of the first rows are known to be some, by their letters or markup.
std::vector<bool> findDesign(const std::vector<CellGround> &cells, int rows, int columns, int headings);

/// Cells with a ground that somebody gave them to say something. Some programs write a table's design into each of its cells.
std::set<const CellModel *> tellingCells(const TableGraphic *table);

/// That which all losses among the figures have, and nothing else. Null: none.
drawing::Fill colorOfLosses(const TableGraphic *table);
/// For figures that may have changed their sign.
void colorLosses(TableGraphic *table, const KObjTableCellRange &range, const drawing::Fill &color);

class LetterColors {
public:
    /// Of a run. One long word doesn't make its colour the usual one.
    void count(const QColor &color) { ++m_runs[color.rgb()]; }
    /// It stands out from what most runs have.
    bool doesTell(const QColor &color) const;

private:
    std::map<QRgb, int> m_runs;
};

}
