/*
 * Sets the inner margins of the selected table cells to one of four presets, and ticks the preset
 * that the cells already have. One handler serves the whole group: the command id picks the entry
 * in kPresets, run writes its margins through tables::change, and tell reads them back from the
 * cells through isSet. The handler keeps no state of its own.
 */
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_graphic.h"

#include <QMargins>

using namespace objtable;

namespace {

// At 914400 EMU to the inch, the narrow preset comes to 45720 on each side and the wide one to
// 137160.
constexpr int Inch = int(EmuPerInch);

/// Between the lines of a cell and its text: left, top, right, bottom.
constexpr struct {
    ULONG id;
    QMargins margins;
} kPresets[] = { { CmdTextMarginNoneEvenly, { 0, 0, 0, 0 } },
    { CmdTextMarginNarrowEvenly, { Inch / 20, Inch / 20, Inch / 20, Inch / 20 } },
    { CmdTextMarginNormalEvenly, { Inch / 10, Inch / 20, Inch / 10, Inch / 20 } },
    { CmdTextMarginWideEvenly, { Inch * 3 / 20, Inch * 3 / 20, Inch * 3 / 20, Inch * 3 / 20 } } };

class KCommand_CellMargins final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (!tables::active())
            return E_FAIL;
        if (isSet(call.id))
            return S_FALSE;
        // The empty range returned at the end leaves the selection as it was.
        tables::change("Cell Margins", [&](TableGraphic *table, const KObjTableCellRange &cells) {
            for (CellModel *cell : table->cellsIn(cells))
                cell->makeTextFrame()->setTextInset(marginsOf(call.id));
            table->frame()->notifyModelChanged(ChangeHint::TextLayout);
            return KObjTableCellRange();
        });
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(tables::active());
        item.setChecked(tables::active() && isSet(call.id));
    }

    static const QMargins &marginsOf(ULONG id)
    {
        return std::find_if(std::begin(kPresets), std::end(kPresets), [id](const auto &preset) { return preset.id == id; })->margins;
    }
    /// All selected cells have them.
    static bool isSet(ULONG id)
    {
        // The control is used untested, so callers ask tables::active() first. A cell without a
        // text frame counts as not set; run then goes on and makes the frame.
        VynObjTableControl *control = tables::active();
        const std::vector<CellModel *> cells = control->table()->cellsIn(tables::cells(control));
        return std::all_of(cells.begin(), cells.end(),
            [id](const CellModel *cell) { return cell->textFrame() && cell->textFrame()->textInset() == marginsOf(id); });
    }
};

}

static KCommand_CellMargins command(kPresets, NeedsChange);
