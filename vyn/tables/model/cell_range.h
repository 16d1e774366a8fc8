/*
 * Counts, tests and combines half-open blocks of rows and columns; nothing here checks that the
 * ends lie behind the starts.
 */
#pragma once
#include <algorithm>

/// A block of the grid of a table; the ends are exclusive.
struct KObjTableCellRange {
    int firstRow = 0, endRow = 0, firstCol = 0, endCol = 0;

    int rowCount() const { return endRow - firstRow; }
    int colCount() const { return endCol - firstCol; }
    bool isEmpty() const { return rowCount() <= 0 || colCount() <= 0; }
    bool isSingle() const { return rowCount() == 1 && colCount() == 1; }
    bool contains(int row, int col) const { return row >= firstRow && row < endRow && col >= firstCol && col < endCol; }
    // The smallest block around both, with places that lie in neither: rows 1 to 2 and 4 to 6 give
    // 1 to 6.
    KObjTableCellRange united(const KObjTableCellRange &other) const
    {
        return { std::min(firstRow, other.firstRow), std::max(endRow, other.endRow), std::min(firstCol, other.firstCol),
            std::max(endCol, other.endCol) };
    }
    // Blocks that lie apart give an end before the start: rows 0 to 2 and 3 to 5 become 3 to 2, a
    // count of -1, which isEmpty() still takes as empty.
    KObjTableCellRange intersected(const KObjTableCellRange &other) const
    {
        return { std::max(firstRow, other.firstRow), std::min(endRow, other.endRow), std::max(firstCol, other.firstCol),
            std::min(endCol, other.endCol) };
    }
    friend bool operator==(const KObjTableCellRange &a, const KObjTableCellRange &b)
    {
        return a.firstRow == b.firstRow && a.endRow == b.endRow && a.firstCol == b.firstCol && a.endCol == b.endCol;
    }
    friend bool operator!=(const KObjTableCellRange &a, const KObjTableCellRange &b) { return !(a == b); }
};
