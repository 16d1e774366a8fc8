#pragma once
// Formulas in the cells behind charts: what they give, and how they follow cells that move.
#include "core/chart/workbook.h"

#include <functional>
#include <optional>

namespace chart {

/// The value of a formula that stands on a sheet: arithmetic, comparisons, joined texts and the functions that people use with charts.
/// Nothing when it asks for more, or can't be worked out.
/// isKnown: false for the first of these. totals: what functions gave for long lists, which many formulas may ask for ("B2/SUM(B:B)"),
/// as long as these lists stay.
std::optional<Cell> calculated(const QString &formula, const QString &sheet, const Workbook &book, bool *isKnown = nullptr, QHash<QString, Cell> *totals = nullptr);

/// The cells that a chart's formula leads to. It may be a name of the workbook, which often counts them: "OFFSET(…COUNTA(…))".
std::vector<Range> cellsBehind(const QString &formula, const Workbook &book);

/// The cells that a formula asks for, by names too. isWhole: false when it may ask for any others, as INDIRECT does.
std::vector<Range> cellsAskedFor(const QString &formula, const QString &sheet, const Workbook &book, bool *isWhole);

/// A cell that a formula names. "$" before a row or column keeps it in copies of the formula. Whole columns and rows, "B:C", are a
/// range of cells, too.
struct CellPlace {
    enum Line : char { None, Row, Column } line = None; ///< that it is the first or the last cell of
    QString sheet; ///< empty: the formula's own
    int row = 0, column = 0;
    bool keepsRow = false, keepsColumn = false, beginsRange = false, endsRange = false;
};
/// Each place in it goes through `move`; false makes it an error, as its cell is gone.
QString withMovedPlaces(const QString &formula, const std::function<bool(CellPlace &)> &move);
/// As it would stand that many cells further on.
QString copiedFormula(const QString &formula, int rows, int columns);

/// As people type it, where amounts have a comma: "=ROUND(A1*1,05;2)". Files have "ROUND(A1*1.05,2)".
QString typedFormula(const QString &formula, const QLocale &signs);
QString storedFormula(const QString &typed, const QLocale &signs);

}
