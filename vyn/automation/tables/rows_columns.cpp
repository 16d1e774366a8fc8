/*
 * Reads, resizes, selects, inserts and deletes rows and columns of a table. One template does the
 * work for a single row or column and picks the matching model call by IsRow. Calls on it run
 * check() first, since the stored index may no longer exist, and edits then go through change().
 * The two collections turn the caller's numbers from 1 into indexes from 0.
 */
#include "vyn/automation/tables/rows_columns.h"

#include "core/base/units.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/tables/model/table_edit.h"

#include <limits>

using namespace objtable;

// ---- One row or column ----

template <class I>
HRESULT KTableLine<I>::check() const
{
    // The count is read anew each time: index 3 is valid in a table of 4 rows and gives
    // E_INVALIDARG once one of them is deleted.
    const TableGraphic *table = this->table();
    return !table                                                         ? E_FAIL
        : m_index < (IsRow ? table->getRowCount() : table->getColCount()) ? S_OK
                                                                          : E_INVALIDARG;
}

template <class I>
KObjTableCellRange KTableLine<I>::cells() const
{
    // Needs a check() before it, as the table is used untested. For a row, index 2 in a table of 4
    // rows and 3 columns gives rows 2 to 3 and columns 0 to 3, ends excluded.
    KObjTableCellRange cells = this->table()->wholeRange();
    (IsRow ? cells.firstRow : cells.firstCol) = m_index;
    (IsRow ? cells.endRow : cells.endCol) = m_index + 1;
    return cells;
}

template <class I>
HRESULT KTableLine<I>::get_Cells(vynoldapi::CellRange **result)
{
    const HRESULT hr = check();
    return FAILED(hr) ? hr : createTableObject<KVynCellRange>(result, this->GetParent(), this->table(), cells());
}

template <class I>
HRESULT KTableLine<I>::Select()
{
    const HRESULT hr = check();
    return FAILED(hr) ? hr : selectCells(this->table(), cells());
}

template <class I>
HRESULT KTableLine<I>::Delete()
{
    const HRESULT hr = check();
    if (FAILED(hr))
        return hr;
    // The last row or column cannot be deleted here, so the table keeps at least one of each.
    if ((IsRow ? this->table()->getRowCount() : this->table()->getColCount()) == 1)
        return E_FAIL;
    return this->change({ ApiName, IsRow ? "DeleteRow" : "DeleteColumn" }, [&](TableGraphic *table) {
        (IsRow ? deleteRows : deleteColumns)(table, m_index, m_index + 1);
        return S_OK;
    });
}

template <class I>
HRESULT KTableLine<I>::size(float *result) const
{
    const HRESULT hr = check();
    if (FAILED(hr) || !result)
        return result ? hr : E_INVALIDARG;
    TableGraphic *table = this->table();
    table->ensureLayout();
    // Rows are as high as their text needs, once they were laid out.
    const auto &grown = table->rowPositions();
    const size_t at = size_t(m_index);
    // The laid-out positions are those of rows, so a column's width comes from the borders. A row
    // needs entry at + 1, and a shorter list falls back to the borders too.
    if (IsRow && grown.size() > at + 1) {
        *result = float(grown[at + 1] - grown[at]) / TwipsPerPoint;
        return S_OK;
    }
    const BordersPos &borders = IsRow ? table->rowBorders() : table->columnBorders();
    *result = float((borders[at + 1] - borders[at]) / EmuPerPoint);
    return S_OK;
}

template <class I>
HRESULT KTableLine<I>::setSize(const char *method, float points)
{
    const HRESULT hr = check();
    if (FAILED(hr))
        return hr;
    constexpr float Most = 100000; // far beyond any page, so that the sum of all stays a number
    // Written as a negation so that NaN, for which both comparisons are false, is refused as well.
    if (!(points >= 0 && points <= Most))
        return E_INVALIDARG;
    return this->change(
        { ApiName, method },
        [&](TableGraphic *table) {
            // The fraction of an EMU is dropped. A row may be set to 0, whereas a column asked to
            // be 0 gets NarrowestColumn. At 12700 EMU per point the limit above makes 1270000000,
            // which still fits an int.
            const int size = std::max(int(points * EmuPerPoint), IsRow ? 0 : int(TableGraphic::NarrowestColumn));
            (IsRow ? setRowsHeight : setColsWidth)(table, m_index, m_index + 1, size);
            return S_OK;
        },
        points);
}

// The method bodies are in this file alone, so the two instances are created here for callers
// elsewhere to link to.
template class KTableLine<vynoldapi::Row>;
template class KTableLine<vynoldapi::Column>;

// ---- All of them ----

HRESULT KVynRows::get_Count(int32_t *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = table()->getRowCount();
    return S_OK;
}

HRESULT KVynColumns::get_Count(int32_t *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = table()->getColCount();
    return S_OK;
}

HRESULT KVynRows::Item(int32_t index, vynoldapi::Row **result)
{
    if (!table())
        return E_FAIL;
    return index < 1 || index > table()->getRowCount()
        ? E_INVALIDARG
        : createTableObject<KVynRow>(result, GetParent(), table(), index - 1);
}

HRESULT KVynColumns::Item(int32_t index, vynoldapi::Column **result)
{
    if (!table())
        return E_FAIL;
    return index < 1 || index > table()->getColCount()
        ? E_INVALIDARG
        : createTableObject<KVynColumn>(result, GetParent(), table(), index - 1);
}

HRESULT KVynRows::makeItem(int index, IKCoreObject **out)
{
    // The index counts from 0 already and is not tested here; the row's own check() does that when
    // it is used.
    return createTableObject<KVynRow>(out, GetParent(), table(), index);
}

HRESULT KVynColumns::makeItem(int index, IKCoreObject **out)
{
    return createTableObject<KVynColumn>(out, GetParent(), table(), index);
}

HRESULT KVynRows::Add(int32_t beforeRow, vynoldapi::Row **result)
{
    if (!table())
        return E_FAIL;
    const int count = table()->getRowCount();
    // Accepts -1 for the end, or the number of an existing row.
    if (beforeRow == 0 || beforeRow < -1 || beforeRow > count || !canHoldTable(count + 1, table()->getColCount()))
        return E_INVALIDARG;
    // With 4 rows, -1 gives index 3 and inserts after it, while 2 gives index 1 and inserts before
    // it.
    const int at = beforeRow < 0 ? count - 1 : beforeRow - 1;
    const HRESULT hr = change(
        { "KVynRows", "Add" },
        [&](TableGraphic *table) {
            insertRows(table, { at, at + 1, 0, table->getColCount() }, beforeRow < 0 ? TableSide::After : TableSide::Before);
            return S_OK;
        },
        beforeRow);
    // The new row takes the number beforeRow, or count + 1 at the end. A null result is allowed
    // and just skips making the object.
    return FAILED(hr) || !result ? hr : Item(beforeRow < 0 ? count + 1 : beforeRow, result);
}

HRESULT KVynColumns::Add(int32_t beforeColumn, vynoldapi::Column **result)
{
    if (!table())
        return E_FAIL;
    const int count = table()->getColCount();
    if (beforeColumn == 0 || beforeColumn < -1 || beforeColumn > count || !canHoldTable(table()->getRowCount(), count + 1))
        return E_INVALIDARG;
    // With 3 columns, -1 gives index 2 and the new column becomes number 4; 1 gives index 0 and
    // the new one becomes number 1.
    const int at = beforeColumn < 0 ? count - 1 : beforeColumn - 1;
    const HRESULT hr = change(
        { "KVynColumns", "Add" },
        [&](TableGraphic *table) {
            insertColumns(
                table, { 0, table->getRowCount(), at, at + 1 }, beforeColumn < 0 ? TableSide::After : TableSide::Before);
            return S_OK;
        },
        beforeColumn);
    return FAILED(hr) || !result ? hr : Item(beforeColumn < 0 ? count + 1 : beforeColumn, result);
}
