#pragma once
// Cells that come into a table from elsewhere.
#include "vyn/tables/model/cell_range.h"

#include <QByteArray>

#include <functional>
#include <set>
#include <vector>

namespace objtable {

class CellModel;
class TableGraphic;

struct CellBlock {
    struct Cell {
        KObjTableCellRange area;
        /// Into one whose text has been emptied. doesTell: somebody gave it its ground to say something.
        std::function<void(CellModel *to, bool doesTell)> write;
    };
    int rows = 0, columns = 0;
    std::vector<Cell> cells;
    std::vector<int> widths = {}, heights = {}; ///< EMU, of columns and rows, for tables that are made of them; 0: as it comes
    QByteArray style = {}; ///< id, for tables that are made of them; empty: that of new ones
    bool toLeft = false; ///< in tables that are made of them the first column stands at the right
    bool hasLetterColors = false; ///< such as red losses
    bool isCut = false; ///< there was more than tables may hold
    bool repeats = true; ///< as often as there is room among the selected cells
};

/// As long as the table lives.
CellBlock cellsOf(TableGraphic *table);

/// False when there were none.
bool clearTexts(TableGraphic *table, const KObjTableCellRange &range);

/// A single selected cell is where the block starts, and the table grows as it needs to. Several take no more than they
/// have room for, and one copied cell fills them all. Answers what was filled. Belongs into a transaction.
KObjTableCellRange pasteCells(TableGraphic *table, const KObjTableCellRange &selected, const CellBlock &block);

/// Those whose tiny letters only keep others apart. Clear ones may hide a teacher's answers.
std::set<const CellModel *> cellsBetween(TableGraphic *table, const KObjTableCellRange &range);
/// A stranger's form may have such cells and columns: people would hand on what they don't see there. between: before anything came.
void showWords(TableGraphic *table, const KObjTableCellRange &range, const std::set<const CellModel *> &between);

}
