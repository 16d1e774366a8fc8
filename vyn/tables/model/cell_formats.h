#pragma once
#include "core/api/enums.h"
#include "vyn/api/interfaces/table.h"
#include "core/drawing/format_item.h"
#include "vyn/tables/model/cell_range.h"

namespace objtable {
class TableGraphic;
}

/// The cells with the lines around each.
FormatTargetPtr cellFormats(objtable::TableGraphic *table, const KObjTableCellRange &cells);
/// One kind of line around, between or across the cells, in pieces of one cell. Setting anything shows the line.
FormatTargetPtr cellLines(
    objtable::TableGraphic *table, const KObjTableCellRange &cells, oldapi::VyBorderType border);
/// Whether a line runs between cells of the range.
bool hasInnerLine(const objtable::TableGraphic *table, const KObjTableCellRange &cells, bool horizontal);
