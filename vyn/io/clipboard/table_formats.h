#pragma once
// Cells as other programs exchange them.
#include "vyn/tables/model/table_paste.h"

#include <QString>

/// Rows and tabs; texts that hold such themselves stand in quotes.
QString plainTextOf(const objtable::TableGraphic *table, const KObjTableCellRange &range);
QString htmlOf(const objtable::TableGraphic *table, const KObjTableCellRange &range);

bool hasTabs(const QString &plain);
objtable::CellBlock cellsInText(const QString &plain);

enum class CellLook {
    OfTable, ///< bold and the like stay, sizes and colours are those of the table
    Own
};
/// Without cells when there is anything else than one table.
objtable::CellBlock cellsInHtml(const QString &html, CellLook look);
