// What add-ins and filters ask of tables.
#include "vyn/tables/table_faces.h"

#include "core/api/text_frame.h"
#include "core/text/text_target.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/automation/tables/table.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

class KCellRangeEnum : public IKObjTableCellEnum {
    Z_MAP_BEGIN(KCellRangeEnum)
    Z_ITEM(IKObjTableCellEnum)
    Z_MAP_END
public:
    std::vector<zbase::tv_stdptr<KVynCell>> cells;

    IKObjTableCell *Current() override { return AtEnd() ? nullptr : cells[m_at].get(); }
    HRESULT Next() override
    {
        m_at = std::min(m_at + 1, cells.size());
        return AtEnd() ? E_FAIL : S_OK;
    }
    BOOL AtEnd() override { return m_at >= cells.size(); }
    void Reset() override { m_at = 0; }
    int Count() override { return int(cells.size()); }

private:
    size_t m_at = 0;
};

HRESULT createCellEnum(IKCoreObject *parent, TableGraphic *table, const Range &range, IKObjTableCellEnum **out)
{
    if (!out || range.isEmpty())
        return E_INVALIDARG;
    auto *cells = zbase::KComObject<KCellRangeEnum>::create();
    for (CellModel *cell : table->cellsIn(range.intersected(table->wholeRange()))) {
        cells->cells.emplace_back();
        createTableObject<KVynCell>(cells->cells.back().put(), parent, table, cell);
    }
    *out = cells;
    return S_OK;
}

}

// ---- Cells ----

HRESULT KVynCell::GetBounds(QRect &bounds)
{
    const Range cell = area();
    if (cell.isEmpty())
        return E_FAIL;
    table()->ensureLayout();
    const std::vector<int> &rows = table()->rowPositions(), &columns = table()->columnPositions();
    if (rows.size() <= size_t(cell.endRow) || columns.size() <= size_t(cell.endCol))
        return E_FAIL;
    const QPoint first(columns[size_t(cell.firstCol)], rows[size_t(cell.firstRow)]), end(columns[size_t(cell.endCol)], rows[size_t(cell.endRow)]);
    bounds = QRect(first, QSize(end.x() - first.x(), end.y() - first.y()));
    return S_OK;
}

HRESULT KVynCell::GetPos(unsigned &row, unsigned &column)
{
    const Range cell = area();
    row = unsigned(cell.firstRow);
    column = unsigned(cell.firstCol);
    return cell.isEmpty() ? E_FAIL : S_OK;
}

HRESULT KVynCell::GetRange(Range &range)
{
    range = area();
    return range.isEmpty() ? E_FAIL : S_OK;
}

BOOL KVynCell::IsEmptyText()
{
    AbstractTextStream *text = !area().isEmpty() && m_cell->textFrame() ? m_cell->textFrame()->textstream() : nullptr;
    return !text || text->GetLength() < 2;
}

BOOL KVynCell::IsEqual(IKObjTableCell *other)
{
    auto *cell = dynamic_cast<KVynCell *>(other);
    return cell && cell->m_cell.get() == m_cell.get();
}

BOOL KVynCell::GetDistance(IKObjTableCell *other, int &rows, int &columns)
{
    auto *cell = dynamic_cast<KVynCell *>(other);
    if (!cell || !table() || cell->table() != table())
        return false;
    rows = cell->area().firstRow - area().firstRow;
    columns = cell->area().firstCol - area().firstCol;
    return true;
}

HRESULT KVynCell::GetTextRange2(oldapi::ZavTextRange2 **out)
{
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<oldapi::ZavTextFrame2> frame;
    const HRESULT hr = out ? get_Shape(shape.put()) : E_INVALIDARG;
    return FAILED(hr) ? hr : SUCCEEDED(shape->get_TextFrame2(frame.put())) ? frame->get_TextRange(out) : E_FAIL;
}

drawing::Fill KVynCell::GetFill()
{
    return firstOf(cellFormats(table(), area()).get(), FormatReach::Members, [](FormatItem &item) { return item.fill(); });
}

HRESULT KVynCell::SetFill(const drawing::Fill &fill)
{
    return change({ "KVynCell", "SetFill" }, [&](TableGraphic *table) {
        return cellFormats(table, area())->change(FormatReach::Members, [&](FormatItem &item) { return item.setFill(fill); });
    });
}

drawing::Outline KVynCell::GetLine(int border)
{
    const FormatTargetPtr lines = cellLines(table(), area(), oldapi::VyBorderType(border));
    return firstOf(lines.get(), FormatReach::Members, [](FormatItem &item) { return item.line(); });
}

HRESULT KVynCell::SetLine(int border, const drawing::Outline &line)
{
    if (border < oldapi::vyBorderTop || border > oldapi::vyBorderInsideVertical)
        return E_INVALIDARG;
    return change({ "KVynCell", "SetLine" }, [&](TableGraphic *table) {
        return cellLines(table, area(), oldapi::VyBorderType(border))
            ->change(FormatReach::Members, [&](FormatItem &item) { return item.setLine(line); });
    });
}

// ---- Several ----

HRESULT KVynCellRange::GetRange(Range &range)
{
    range = m_range;
    return table() ? S_OK : E_FAIL;
}

HRESULT KVynCellRange::GetTable(IKObjTable **out)
{
    return table() ? createTableObject<KVynTable>(out, GetParent(), table()) : E_FAIL;
}

HRESULT KVynCellRange::GetCells(IKObjTableCellEnum **out)
{
    return table() ? createCellEnum(GetParent(), table(), m_range, out) : E_FAIL;
}

// ---- Tables ----

bool KVynTable::holds(const Range &range) const
{
    return table() && !range.isEmpty() && range.intersected(table()->wholeRange()) == range;
}

HRESULT KVynTable::GetCell(unsigned row, unsigned column, IKObjTableCell **out)
{
    CellModel *cell = table() && row < GetRowCount() && column < GetColCount() ? table()->cellAt(int(row), int(column)) : nullptr;
    return cell ? createTableObject<KVynCell>(out, GetParent(), table(), cell) : E_INVALIDARG;
}

HRESULT KVynTable::CreateCellEnum(IKObjTableCellEnum **out, const Range *range)
{
    return table() ? createCellEnum(GetParent(), table(), range ? *range : table()->wholeRange(), out) : E_FAIL;
}

unsigned KVynTable::GetRowCount()
{
    return table() ? unsigned(table()->getRowCount()) : 0;
}

unsigned KVynTable::GetColCount()
{
    return table() ? unsigned(table()->getColCount()) : 0;
}

unsigned KVynTable::GetRowHeight(unsigned row)
{
    return row < GetRowCount() ? unsigned(table()->rowBorders()[row + 1] - table()->rowBorders()[row]) : 0;
}

unsigned KVynTable::GetColWidth(unsigned column)
{
    return column < GetColCount() ? unsigned(table()->columnBorders()[column + 1] - table()->columnBorders()[column]) : 0;
}

constexpr unsigned MostEmu = 1584 * 12700;

HRESULT KVynTable::SetRowHeight(unsigned row, unsigned height)
{
    if (row >= GetRowCount() || height > MostEmu)
        return E_INVALIDARG;
    return change({ "KVynTable", "SetRowHeight" }, [=](TableGraphic *table) {
        return setRowHeight(table, int(row), int(row) + 1, int(height)), S_OK;
    });
}

HRESULT KVynTable::SetColWidth(unsigned column, unsigned width)
{
    if (column >= GetColCount() || width > MostEmu)
        return E_INVALIDARG;
    return change({ "KVynTable", "SetColWidth" }, [=](TableGraphic *table) {
        return setColumnWidth(table, int(column), int(column) + 1, int(width)), S_OK;
    });
}

HRESULT KVynTable::InsertColumns(const Range &range, BOOL left)
{
    return !holds(range) ? E_FAIL : change({ "KVynTable", "InsertColumns" }, [&](TableGraphic *table) {
        return insertColumns(table, range, left ? TableSide::Before : TableSide::After), S_OK;
    });
}

HRESULT KVynTable::InsertRows(const Range &range, BOOL above)
{
    return !holds(range) ? E_FAIL : change({ "KVynTable", "InsertRows" }, [&](TableGraphic *table) {
        return insertRows(table, range, above ? TableSide::Before : TableSide::After), S_OK;
    });
}

HRESULT KVynTable::DeleteColumns(const Range &range)
{
    return !holds(range) || range.colCount() == int(GetColCount()) ? E_FAIL : change({ "KVynTable", "DeleteColumns" }, [&](TableGraphic *table) {
        return deleteColumns(table, range.firstCol, range.endCol), S_OK;
    });
}

HRESULT KVynTable::DeleteRows(const Range &range)
{
    return !holds(range) || range.rowCount() == int(GetRowCount()) ? E_FAIL : change({ "KVynTable", "DeleteRows" }, [&](TableGraphic *table) {
        return deleteRows(table, range.firstRow, range.endRow), S_OK;
    });
}

BOOL KVynTable::CanBeMerged(const Range &range)
{
    return holds(range) && canMergeCells(table(), range);
}

HRESULT KVynTable::Merge(const Range &range)
{
    return !CanBeMerged(range) ? E_FAIL : change({ "KVynTable", "Merge" }, [&](TableGraphic *table) { return mergeCells(table, range), S_OK; });
}

HRESULT KVynTable::GetSelectedCellRange(Range &range)
{
    AbstractVisual *shown = table() ? table()->getActiveVisual() : nullptr;
    auto *control = shown ? dynamic_cast<VynObjTableControl *>(shown->getLayerControl()) : nullptr;
    range = control ? control->selectedCells() : Range();
    if (range.isEmpty() && table())
        range = table()->wholeRange();
    return table() ? S_OK : E_FAIL;
}

HRESULT KVynTable::SetSelectedCellRange(const Range &range)
{
    return holds(range) ? selectCells(table(), range) : E_INVALIDARG;
}

HRESULT KVynTable::ScaleTable(float horizontal, float vertical)
{
    if (!(horizontal > 0 && vertical > 0))
        return E_INVALIDARG;
    constexpr int SizesPerPoint = 20;
    return change({ "KVynTable", "ScaleTable" }, [=](TableGraphic *table) {
        std::vector<TextPiece> texts;
        for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
            texts.push_back(wholeText(text));
        TextTarget(std::move(texts)).changeRuns([=](IKTextFont *font, const TextPiece &) {
            int size = 0;
            const HRESULT hr = font->GetSize(&size);
            return FAILED(hr) ? hr : font->SetSize(std::max(1, int(std::round(float(size) / SizesPerPoint * vertical))) * SizesPerPoint);
        });
        const QSizeF size(table->columnBorders().back() * double(horizontal), table->rowBorders().back() * double(vertical));
        return scaleTable(table, size), S_OK;
    });
}
