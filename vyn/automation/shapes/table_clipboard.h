#pragma once
// Cells and tabbed text between the clipboard and tables.
#include "core/base/types.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/tables/model/table_paste.h"

class VynShapeTree;
namespace drawing {
class AbstractShape;
}

/// A table, or text with tabs, which spreads over cells.
bool hasCells(const QMimeData *data, PasteMode mode);
/// Inside the caller's undo step; `cells` answers what was filled then. Other text becomes that of each cell.
HRESULT pasteIntoCellRange(const QMimeData *data, objtable::TableGraphic *table, KObjTableCellRange *cells, PasteMode mode);

/// In an empty placeholder, where it may, or in the middle of the page. Null: the page takes no shapes, or there are no cells.
drawing::AbstractShape *addTable(VynShapeTree *page, const objtable::CellBlock &cells, bool fillsPlaceholder = true);
