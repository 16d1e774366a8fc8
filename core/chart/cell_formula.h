#pragma once
// Formulas in the cells behind charts: what they give, and how they follow cells that move.
#include "core/chart/workbook.h"

#include <functional>
#include <optional>

namespace chart {

/// The value of a formula that stands on a sheet: arithmetic, comparisons, joined texts and the functions that sum up figures.
/// Nothing when it asks for more, or can't be worked out.
std::optional<Cell> calculated(const QString &formula, const QString &sheet, const Workbook &book);

/// A cell that a formula names. "$" before a row or column keeps it in copies of the formula.
struct CellPlace {
    QString sheet; ///< empty: the formula's own
    int row = 0, column = 0;
    bool keepsRow = false, keepsColumn = false, beginsRange = false, endsRange = false;
};
/// Each place in it goes through `move`; false makes it an error, as its cell is gone.
QString withMovedPlaces(const QString &formula, const std::function<bool(CellPlace &)> &move);

}
