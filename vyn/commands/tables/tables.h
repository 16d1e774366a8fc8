#pragma once
// The table that the user works on, and what commands do with it.
#include "core/base/types.h"
#include "vyn/tables/model/cell_range.h"

#include <functional>
#include <vector>

struct NamedText;
namespace objtable {
class TableGraphic;
class VynObjTableControl;
}

namespace tables {
/// Its control in the active pane; null without one.
objtable::VynObjTableControl *active();
bool canChange();
/// What is selected in it; the whole table when only its frame is.
KObjTableCellRange cells(objtable::VynObjTableControl *control);
/// One undo step; nothing without a table that may be changed. The edit answers what is selected afterwards; an empty range leaves the selection.
using Edit = std::function<KObjTableCellRange(objtable::TableGraphic *table, const KObjTableCellRange &cells)>;
HRESULT change(const NamedText &name, const Edit &edit);
/// Those whose look commands change: the active one, or all selected ones. Empty where nothing may be changed.
std::vector<objtable::TableGraphic *> selected();
/// One undo step for all of them.
void changeLook(const NamedText &name, const std::function<void(objtable::TableGraphic *)> &edit);

/// On the slide in front, selected. S_FALSE for an empty size.
HRESULT insert(int rows, int columns);

/// User data: KVynDlgCellCountLimitHelper.
enum SizeDialog : int { InsertTableDialog = 32778, SplitCellsDialog = 32817 };
}
