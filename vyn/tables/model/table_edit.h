#pragma once
// Changes of a table's grid. Each belongs into a transaction, and keeps merged cells whole.
#include "vyn/tables/model/cell_range.h"
#include "vyn/tables/styles/table_style.h"

#include <QSizeF>

namespace drawing {
class Outline;
}

namespace objtable {

class TableGraphic;

enum class TableSide { Before, After };

// As many as the range has, beside it, and looking like its nearest one. Answers the new ones.
KObjTableCellRange insertRows(TableGraphic *table, const KObjTableCellRange &range, TableSide side);
/// The table keeps its width as long as its columns can be narrower.
KObjTableCellRange insertColumns(TableGraphic *table, const KObjTableCellRange &range, TableSide side);

// The texts of cells that reach beyond stay. At least one row and column must be left.
void deleteRows(TableGraphic *table, int first, int end);
void deleteColumns(TableGraphic *table, int first, int end);
/// All others go. The range holds merged cells whole.
void keepOnly(TableGraphic *table, const KObjTableCellRange &cells);
/// Rows and columns in which no cell begins.
void removeUselessLines(TableGraphic *table);

/// Several cells that fill a rectangle.
bool canMergeCells(const TableGraphic *table, const KObjTableCellRange &range);
/// The first cell gets all texts. Answers its area.
KObjTableCellRange mergeCells(TableGraphic *table, const KObjTableCellRange &range);
/// Every cell of the range into that many rows and columns. Answers what they cover then.
KObjTableCellRange splitCellsUxV(TableGraphic *table, const KObjTableCellRange &range, int rows, int columns);

/// To another size of the whole: columns keep their proportions and room for a letter, rows at least their text. EMU.
void scaleTable(TableGraphic *table, const QSizeF &size);
/// Columns whose words would break take what others can spare; the table keeps its width.
void keepWordsWhole(TableGraphic *table);
/// What became of cells by hand.
enum class OwnLooks {
    Go,
    StayWhereTheyTell ///< colours that tell something, bold and italic words
};
/// Null keeps the one it has. Fills, lines, faces and colours of the cells' own would hide it.
void applyStyle(TableGraphic *table, const TableStylePtr &style, OwnLooks looks = OwnLooks::Go);

void distributeRows(TableGraphic *table, int first, int end);
void distributeCols(TableGraphic *table, int first, int end);
/// EMU. What follows keeps its size.
void setRowsHeight(TableGraphic *table, int first, int end, int height);
void setColsWidth(TableGraphic *table, int first, int end, int width);

// Draws a part of a line of the grid, which is as long as the range is wide or high.
void drawAcross(TableGraphic *table, int line, const KObjTableCellRange &cells, const drawing::Outline &pen);
void drawDown(TableGraphic *table, int line, const KObjTableCellRange &cells, const drawing::Outline &pen);

/// A new line through the cells of the range, which it cuts where none lies yet. EMU.
void drawLine(TableGraphic *table, bool across, const KObjTableCellRange &range, int position, const drawing::Outline &pen);
/// Cells on both sides of that part of a line become one where they fit together; elsewhere it is only hidden.
void eraseLine(TableGraphic *table, bool across, int line, const KObjTableCellRange &range);

// A line of the grid goes to another place; EMU.
/// The row above the line changes its height; line 0 changes the first row, and the table grows upwards.
void setHoriBorderPos(TableGraphic *table, int line, int position);
/// Beside a merged cell a part of the line goes into that cell alone, which gets smaller. `place` is the row or column
/// in which it was taken. False when the whole line has to move.
bool moveBorderPart(TableGraphic *table, bool across, int line, int place, int position);
/// The columns on both sides share the difference; `alone`: those behind keep their widths.
void setVertBorderPos(TableGraphic *table, int line, int position, bool alone);

}
