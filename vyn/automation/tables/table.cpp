/*
 * Serves the table object with its rows, columns, cells and style, and has the helpers through
 * which cells are selected or the selection is read. The selection belongs to the control of the
 * table's active visual, so without one nothing counts as selected and selectCells fails. Edits
 * run inside change(), and those of style and options open a TableChange in it before they touch
 * the table. The option members are generated by one macro over option() and setOption().
 */
#include "vyn/automation/tables/table.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/layer/visual.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/automation/tables/rows_columns.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_edit.h"

using namespace objtable;
using namespace oldapi;

HRESULT createVynTable(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::Table **out)
{
    auto *table = shape ? dynamic_cast<TableGraphic *>(shape->getGraphicData()) : nullptr;
    return table ? createTableObject<KVynTable>(out, parent, table) : E_FAIL;
}

static VynObjTableControl *controlOf(TableGraphic *table)
{
    // Null when there is no table, when it has no active visual, or when the control is of another
    // kind; callers have to test for it.
    AbstractVisual *shown = table ? table->getActiveVisual() : nullptr;
    return shown ? dynamic_cast<VynObjTableControl *>(shown->getLayerControl()) : nullptr;
}

bool hasSelectedCells(TableGraphic *table)
{
    VynObjTableControl *control = controlOf(table);
    return control && !control->selectedCells().isEmpty();
}

KObjTableCellRange meantCells(TableGraphic *table)
{
    // A positive hasSelectedCells proves that there is a control, so it is used untested. Without
    // a selection the table is used directly and must not be null.
    return hasSelectedCells(table) ? controlOf(table)->selectedCells() : table->wholeRange();
}

HRESULT selectCells(TableGraphic *table, const KObjTableCellRange &cells)
{
    const HRESULT hr = table ? giveKeysTo(table->frame()) : E_FAIL;
    VynObjTableControl *control = controlOf(table);
    if (FAILED(hr) || !control)
        return FAILED(hr) ? hr : E_FAIL;
    control->selectCells(cells);
    return S_OK;
}

HRESULT KVynTable::get_Columns(vynoldapi::Columns **result)
{
    return table() ? createTableObject<KVynColumns>(result, GetParent(), table()) : E_FAIL;
}

HRESULT KVynTable::get_Rows(vynoldapi::Rows **result)
{
    return table() ? createTableObject<KVynRows>(result, GetParent(), table()) : E_FAIL;
}

HRESULT KVynTable::Cell(int32_t row, int32_t column, vynoldapi::Cell **result)
{
    if (!table())
        return E_FAIL;
    // Numbers count from 1. Those below are stopped here, and a null from cellAt ends as
    // E_INVALIDARG too.
    CellModel *cell = row >= 1 && column >= 1 ? table()->cellAt(row - 1, column - 1) : nullptr;
    return cell ? createTableObject<KVynCell>(result, GetParent(), table(), cell) : E_INVALIDARG;
}

// Takes numbers from 0 with ends excluded, unlike Cell, which counts from 1. The rectangle is not
// compared with the table here; the range cuts it when its cells are asked for.
HRESULT KVynTable::GetCellRange(
    int32_t firstRow, int32_t endRow, int32_t firstColumn, int32_t endColumn, vynoldapi::CellRange **result)
{
    // An empty range means its first cell.
    const bool isEmpty = firstRow == endRow || firstColumn == endColumn;
    // One empty direction is enough to fall back to a single cell: rows 2 to 2 with columns 0 to 3
    // mean row 2, column 0.
    const KObjTableCellRange cells = isEmpty
        ? KObjTableCellRange { firstRow, firstRow + 1, firstColumn, firstColumn + 1 }
        : KObjTableCellRange { firstRow, endRow, firstColumn, endColumn };
    return table() ? createTableObject<KVynCellRange>(result, GetParent(), table(), cells) : E_FAIL;
}

HRESULT KVynTable::DistributeColumns()
{
    return change({ "KVynTable", "DistributeColumns" }, [](TableGraphic *table) {
        distributeCols(table, 0, table->getColCount());
        return S_OK;
    });
}

HRESULT KVynTable::DistributeRows()
{
    return change({ "KVynTable", "DistributeRows" }, [](TableGraphic *table) {
        distributeRows(table, 0, table->getRowCount());
        return S_OK;
    });
}

// ---- Style ----

HRESULT KVynTable::get_Style(vynoldapi::TableStyle **result)
{
    // The style object gets this table object as its parent, while rows, columns and cells get the
    // table's own parent.
    return table() ? createTableObject<KVynTableStyle>(result, this, table()) : E_FAIL;
}

HRESULT KVynTable::ApplyStyle(BSTR styleId, VARIANT_BOOL saveFormatting)
{
    if (!table())
        return E_FAIL;
    const QByteArray wanted = bstrToQString(styleId).trimmed().toUpper().toLatin1();
    const QByteArray id = wanted.isEmpty() ? QByteArray(TableStyleManager::Default) : wanted;
    // One that came with the file is known to the table alone.
    const TableStylePtr known = TableStyleManager::find(id);
    // The table's own style may be missing from the manager, so known can be null from here on
    // although the id was accepted.
    if (!known && id != table()->styleId().toUpper())
        return E_INVALIDARG;
    return change(
        { "KVynTable", "ApplyStyle" },
        [&](TableGraphic *table) {
            // Needs a name to live until the lambda ends; an unnamed object would be destroyed at
            // once.
            const TableChange step(table);
            // With saveFormatting the id alone is replaced. If known is null the table has that id
            // already, so nothing is set.
            if (!saveFormatting)
                applyStyle(table, known);
            else if (known)
                table->setStyle(known->id);
            return S_OK;
        },
        styleId, saveFormatting);
}

HRESULT KVynTable::option(KTableStyleOptions option, ZavTriState *result) const
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = triState(table()->uses(option));
    return S_OK;
}

HRESULT KVynTable::setOption(KTableStyleOptions option, const char *method, ZavTriState value)
{
    return change(
        { "KVynTable", method },
        [=](TableGraphic *table) {
            // The current state goes into the decision, so it is read before setOptions changes
            // it.
            const bool on = wantedState(value, table->uses(option));
            const TableChange step(table);
            // Each option has to be a bit of its own. If the options are 5 and the option is 4,
            // off gives 1 and on leaves 5.
            table->setOptions(on ? table->options() | option : table->options() & ~unsigned(option));
            return S_OK;
        },
        value);
}

// The setter also turns Name into text, so that change() is told a method such as put_FirstRow.
#define OPTION(Name, option_)                                                                                          \
    HRESULT KVynTable::get_##Name(ZavTriState *result)                                                                 \
    {                                                                                                                  \
        return option(option_, result);                                                                                \
    }                                                                                                                  \
    HRESULT KVynTable::put_##Name(ZavTriState value)                                                                   \
    {                                                                                                                  \
        return setOption(option_, "put_" #Name, value);                                                                \
    }
// Horizontal bands are stripes of rows, hence UseBandRow for HorizBanding and UseBandCol for
// VertBanding.
OPTION(FirstRow, UseFirstRow)
OPTION(LastRow, UseLastRow)
OPTION(FirstCol, UseFirstCol)
OPTION(LastCol, UseLastCol)
OPTION(HorizBanding, UseBandRow)
OPTION(VertBanding, UseBandCol)
#undef OPTION

HRESULT KVynTableStyle::get_Name(BSTR *result)
{
    // A lost table counts as having no style, so both give E_FAIL.
    const TableStylePtr style = table() ? table()->style() : nullptr;
    if (!result || !style)
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(style->name);
    return S_OK;
}

HRESULT KVynTableStyle::get_Id(BSTR *result)
{
    const TableStylePtr style = table() ? table()->style() : nullptr;
    if (!result || !style)
        return result ? E_FAIL : E_INVALIDARG;
    *result = bstrFrom(QString::fromLatin1(style->id));
    return S_OK;
}
