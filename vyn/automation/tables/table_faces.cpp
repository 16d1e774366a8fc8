// What add-ins and filters ask of tables.
#include "vyn/tables/table_faces.h"

#include "core/api/text_frame.h"
#include "core/base/units.h"
#include "core/drawing/flushers.h"
#include "core/text/text_target.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/automation/tables/cells.h"
#include "vyn/automation/tables/table.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

// Walks a list of cell objects gathered when it was made, so cells that come into the table later
// don't appear. A merged area is one entry.
class KCellRangeEnum : public IKObjTableCellEnum {
    Z_MAP_BEGIN(KCellRangeEnum)
    Z_ITEM(IKObjTableCellEnum)
    Z_MAP_END
public:
    std::vector<zbase::tv_stdptr<KVynCell>> cells;

    // No reference is added for the caller. The list keeps the object alive, so whoever needs the
    // cell longer than the enumerator has to add a reference.
    IKObjTableCell *Current() override { return AtEnd() ? nullptr : cells[m_at].get(); }
    HRESULT Next() override
    {
        // Stops at the size, so further calls stay at the end. With 5 cells the fifth call takes
        // m_at from 4 to 5 and gives E_FAIL.
        m_at = std::min(m_at + 1, cells.size());
        return AtEnd() ? E_FAIL : S_OK;
    }
    BOOL AtEnd() override { return m_at >= cells.size(); }
    void Reset() override { m_at = 0; }
    int Count() override { return int(cells.size()); }

private:
    size_t m_at = 0;
};

// An empty range is refused, while one that reaches beyond the table is cut to it. Each cell found
// gets an automation object of its own with the given parent.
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

// Puts the line into an otherwise default source and reads one property by its id. An id without a
// value gives 0, which callers can't tell from a real 0.
ZVALUE propertyOf(const drawing::Outline &line, uint32_t id)
{
    drawing::FlatSource source;
    source.line = line;
    return source.read(id).value_or(0);
}

HRESULT setAll(const FormatTargetPtr &items, const std::function<bool(FormatItem &)> &change)
{
    return changeAll(*items, FormatReach::Members, change) ? S_OK : E_FAIL;
}

// Takes three ids: visibility, width and dash. Any other returns false and leaves the item as it
// was.
bool changeProperty(FormatItem &item, uint32_t id, ZVALUE value)
{
    if (id == drawing::PropLine)
        return item.showLine(value);
    // Starts from the item's own line and alters one value in it, so setting the width keeps the
    // colour and dash. Dash values arrive in the old numbering and are translated first.
    drawing::Outline line = item.ownLine();
    if (id == drawing::PropLineWidth)
        line.setWidth(double(value));
    else if (id == drawing::PropLineDash)
        line.setDashType(drawing::LineDashType(drawing::dashOfOld(int(value))));
    else
        return false;
    return item.setLine(line);
}

}

// ---- Cells ----

HRESULT KVynCell::GetBounds(QRect &bounds)
{
    const Range cell = area();
    if (cell.isEmpty())
        return E_FAIL;
    // Positions are results of the layout, so it has to be current before they are read.
    table()->ensureLayout();
    const std::vector<int> &rows = table()->rowPositions(), &columns = table()->columnPositions();
    // The end row and column are exclusive and serve as indexes of the closing lines. A cell in
    // row 1 has endRow 2 and needs rows[2], so at least three positions.
    if (rows.size() <= size_t(cell.endRow) || columns.size() <= size_t(cell.endCol))
        return E_FAIL;
    const QPoint first(columns[size_t(cell.firstCol)], rows[size_t(cell.firstRow)]), end(columns[size_t(cell.endCol)], rows[size_t(cell.endRow)]);
    // Built from a size because a QRect made from two corners counts the second one as inside:
    // columns at 100 and 300 would then give a width of 201 instead of 200.
    bounds = QRect(first, QSize(end.x() - first.x(), end.y() - first.y()));
    return S_OK;
}

HRESULT KVynCell::GetPos(unsigned &row, unsigned &column)
{
    // For a merged cell this is its top left position, whichever position the cell was asked for
    // by. Both numbers are written even when the call fails.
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
    // A length of 1 still counts as empty. After the single letter x is written the stream has at
    // least 2, so one character is there besides the text.
    return !text || text->GetLength() < 2;
}

// Compares the cell models, because GetCell makes a new automation object on each call. Two
// positions within one merged cell are therefore equal; null or another implementation of the
// interface is not.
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
    // Counted from this cell's top left position to the other's, so the numbers are negative when
    // the other cell lies above or to the left.
    rows = cell->area().firstRow - area().firstRow;
    columns = cell->area().firstCol - area().firstCol;
    return true;
}

HRESULT KVynCell::GetTextRange2(oldapi::ZavTextRange2 **out)
{
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<oldapi::ZavTextFrame2> frame;
    const HRESULT hr = out ? get_Shape(shape.put()) : E_INVALIDARG;
    // Each step runs only if the one before succeeded. A failure of get_Shape is passed on as it
    // is, one of get_TextFrame2 becomes E_FAIL.
    return FAILED(hr) ? hr : SUCCEEDED(shape->get_TextFrame2(frame.put())) ? frame->get_TextRange(out) : E_FAIL;
}

drawing::Fill KVynCell::GetFill()
{
    return firstOf(cellFormats(table(), area()).get(), FormatReach::Members, [](FormatItem &item) { return item.fill(); });
}

HRESULT KVynCell::SetFill(const drawing::Fill &fill)
{
    return change({ "KVynCell", "SetFill" }, [&](TableGraphic *table) {
        return setAll(cellFormats(table, area()), [&](FormatItem &item) { return item.setFill(fill); });
    });
}

drawing::Outline KVynCell::GetLine(int border)
{
    const FormatTargetPtr lines = cellLines(table(), area(), oldapi::VyBorderType(border));
    return firstOf(lines.get(), FormatReach::Members, [](FormatItem &item) { return item.line(); });
}

HRESULT KVynCell::SetLine(int border, const drawing::Outline &line)
{
    // Checked before change, so a bad border number never starts an undo step.
    if (border < oldapi::vyBorderTop || border > oldapi::vyBorderInsideVertical)
        return E_INVALIDARG;
    return change({ "KVynCell", "SetLine" }, [&](TableGraphic *table) {
        return setAll(cellLines(table, area(), oldapi::VyBorderType(border)), [&](FormatItem &item) { return item.setLine(line); });
    });
}

drawing::Color KVynCell::GetColor(drawing::ApiColorKind kind, int index)
{
    // For the two line kinds index names the border whose line is meant, and the target is that
    // line. For the others the target is the cell's own format, and index is left for colorOf to
    // interpret.
    const bool isLine = kind == drawing::ColorOfLine || kind == drawing::ColorOfLineBack;
    // There is no HRESULT to fail with, so a missing cell or a kind out of range gives a default
    // colour. SetColor refuses such a kind with E_INVALIDARG.
    if (area().isEmpty() || kind < drawing::ColorOfFill || kind > drawing::ColorOfFillStop)
        return {};
    const FormatTargetPtr target = isLine ? cellLines(table(), area(), oldapi::VyBorderType(index)) : cellFormats(table(), area());
    return firstOf(target.get(), FormatReach::Members, [=](FormatItem &item) { return colorOf(item, kind, index); });
}

HRESULT KVynCell::SetColor(drawing::ApiColorKind kind, int index, const drawing::Color &color)
{
    const bool isLine = kind == drawing::ColorOfLine || kind == drawing::ColorOfLineBack;
    if (kind < drawing::ColorOfFill || kind > drawing::ColorOfFillStop)
        return E_INVALIDARG;
    return change({ "KVynCell", "SetColor" }, [&](TableGraphic *table) {
        const FormatTargetPtr target = isLine ? cellLines(table, area(), oldapi::VyBorderType(index)) : cellFormats(table, area());
        return setAll(target, [&](FormatItem &item) { return setColorOf(item, kind, index, color); });
    });
}

ZVALUE KVynCell::GetProperty(uint32_t id)
{
    drawing::FlatSource source;
    // Just the fill is put into the source, as lines are asked for by border or diagonal through
    // other methods.
    if (!area().isEmpty())
        source.fill = m_cell->fill();
    return source.read(id).value_or(0);
}

// Makes the getter and setter for one diagonal. The getter answers 0 for a cell without an area;
// the setter goes through changeProperty and so takes the same three ids. Name also forms the
// method name given to change, as in SetDiagUpProps.
#define DIAGONAL(Name, border)                                                                                         \
    ZVALUE KVynCell::Get##Name(uint32_t id)                                                                            \
    {                                                                                                                  \
        return area().isEmpty() ? 0 : propertyOf(GetLine(border), id);                                                 \
    }                                                                                                                  \
    HRESULT KVynCell::Set##Name(uint32_t id, ZVALUE value)                                                             \
    {                                                                                                                  \
        return change({ "KVynCell", "Set" #Name }, [&](TableGraphic *table) {                                          \
            return setAll(cellLines(table, area(), border), [=](FormatItem &item) { return changeProperty(item, id, value); }); \
        });                                                                                                            \
    }
DIAGONAL(DiagDownProps, oldapi::vyBorderDiagonalDown)
DIAGONAL(DiagUpProps, oldapi::vyBorderDiagonalUp)
#undef DIAGONAL

IKTextFrame *KVynCell::GetTextFrame()
{
    return area().isEmpty() ? nullptr : m_cell->textFrame();
}

HRESULT KVynCell::GetTextRange(vynoldapi::TextRange **out)
{
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    const HRESULT hr = out ? get_TextFrame(frame.put()) : E_INVALIDARG;
    return SUCCEEDED(hr) ? frame->get_TextRange(out) : hr;
}

HRESULT KVynCell::Clone(IKObjTableCell **out)
{
    if (!out)
        return E_INVALIDARG;
    // The caller gets this same object, not a copy, and has to release the added reference.
    AddRef();
    *out = this;
    return S_OK;
}

// ---- Several ----

HRESULT KVynCellRange::GetRange(Range &range)
{
    // Written even when the table is gone; only the result tells the two cases apart.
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
    // Cutting a range to the table leaves it unchanged only when it lies wholly inside. In a table
    // of 2 rows, rows 1 to 3 would be cut to 1 to 2, which differs.
    return table() && !range.isEmpty() && range.intersected(table()->wholeRange()) == range;
}

HRESULT KVynTable::GetCell(unsigned row, unsigned column, IKObjTableCell **out)
{
    // The unsigned comparison comes before the conversion to int, so a negative number passed by a
    // caller is huge here and refused. A position covered by a merged cell gives that cell.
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
    // Borders have one entry more than there are rows: 0, 100, 250 makes row 1 150 high. A deleted
    // table counts 0 rows, so the check also keeps table() from being used when it is null.
    return row < GetRowCount() ? unsigned(table()->rowBorders()[row + 1] - table()->rowBorders()[row]) : 0;
}

unsigned KVynTable::GetColWidth(unsigned column)
{
    return column < GetColCount() ? unsigned(table()->columnBorders()[column + 1] - table()->columnBorders()[column]) : 0;
}

// 1584 points are 22 inches. In EMU that is 20116800, which fits an int, so the casts in the two
// setters below lose nothing.
constexpr unsigned MostEmu = 1584 * EmuPerPoint;

HRESULT KVynTable::SetRowHeight(unsigned row, unsigned height)
{
    // A deleted table has no rows, so it ends here too, with E_INVALIDARG.
    if (row >= GetRowCount() || height > MostEmu)
        return E_INVALIDARG;
    return change({ "KVynTable", "SetRowHeight" }, [=](TableGraphic *table) {
        // One row is passed as the range from row to row + 1. The comma drops whatever the edit
        // returns, because change expects an HRESULT.
        return setRowsHeight(table, int(row), int(row) + 1, int(height)), S_OK;
    });
}

HRESULT KVynTable::SetColWidth(unsigned column, unsigned width)
{
    if (column >= GetColCount() || width > MostEmu)
        return E_INVALIDARG;
    return change({ "KVynTable", "SetColWidth" }, [=](TableGraphic *table) {
        return setColsWidth(table, int(column), int(column) + 1, int(width)), S_OK;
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
    // A table has to keep at least one column: of three, columns 0 to 2 may go, but 0 to 3 is
    // refused. DeleteRows does the same for rows.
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
    // Asks CanBeMerged itself, so callers needn't ask first and both give the same answer.
    return !CanBeMerged(range) ? E_FAIL : change({ "KVynTable", "Merge" }, [&](TableGraphic *table) { return mergeCells(table, range), S_OK; });
}

HRESULT KVynTable::GetSelectedCellRange(Range &range)
{
    // With nothing selected this is the whole table, so S_OK doesn't mean that there is a
    // selection.
    range = table() ? meantCells(table()) : Range();
    return table() ? S_OK : E_FAIL;
}

HRESULT KVynTable::SetSelectedCellRange(const Range &range)
{
    return holds(range) ? selectCells(table(), range) : E_INVALIDARG;
}

HRESULT KVynTable::ScaleTable(float horizontal, float vertical)
{
    // Written as a negated test so that NaN is refused as well: comparing it with 0 is false, and
    // a test for <= 0 would let it through.
    if (!(horizontal > 0 && vertical > 0))
        return E_INVALIDARG;
    return change({ "KVynTable", "ScaleTable" }, [=](TableGraphic *table) {
        // As it is seen: smaller letters would make rows lower before they are scaled.
        table->ensureLayout();
        const bool isLaidOut = !table->needAutoFit();
        // The width comes from the stored borders, but the height from the laid-out rows where
        // possible, since text can make rows higher than their borders say. Those are in twips:
        // 1200 of them are 762000 EMU, and a vertical factor of 0.5 gives 381000.
        const QSizeF size(table->columnBorders().back() * double(horizontal),
            (isLaidOut ? table->rowPositions().back() * EmuPerTwip : table->rowBorders().back()) * double(vertical));
        std::vector<TextPiece> texts;
        for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
            texts.push_back(wholeText(text));
        TextTarget(std::move(texts)).changeRuns([=](IKTextFont *font, const TextPiece &) {
            int size = 0;
            const HRESULT hr = font->GetSize(&size);
            // Letters follow the vertical factor and end on whole points, never below 1. A size of
            // 360 twips is 18 points; times 0.3 that is 5.4, so 5 points or 100 twips are set.
            return FAILED(hr) ? hr : font->SetSize(std::max(1, int(std::round(float(size) / TwipsPerPoint * vertical))) * TwipsPerPoint);
        });
        // Comes after the letters have changed, but uses the size measured before.
        return scaleTable(table, size), S_OK;
    });
}

// ---- Lines of the grid ----

static int placeOf(const std::vector<int> &laidOut, unsigned line)
{
    // A line beyond the last gives 0, as a deleted table does, and no error is reported.
    return line < laidOut.size() ? laidOut[line] : 0;
}

int KVynTable::GetHoriBorderPos(unsigned line)
{
    return table() ? table()->ensureLayout(), placeOf(table()->rowPositions(), line) : 0;
}

int KVynTable::GetVertBorderPos(unsigned line)
{
    return table() ? table()->ensureLayout(), placeOf(table()->columnPositions(), line) : 0;
}

// First tries to move just the part of the line at place; if moveBorderPart declines, the whole
// line moves. Positions come in twips and are turned into EMU, so 200 becomes 127000.
HRESULT KVynTable::moveBorder(const char *method, bool across, unsigned line, unsigned place, int position, Range *range)
{
    const unsigned lines = across ? GetRowCount() : GetColCount(), places = across ? GetColCount() : GetRowCount();
    // line may equal the count, as the last row has a line below it, but place may not. A deleted
    // table has 0 places, so it always ends here and gets E_FAIL.
    if (line > lines || place >= places || (range && !holds(*range)))
        return table() ? E_INVALIDARG : E_FAIL;
    return change({ "KVynTable", method }, [=](TableGraphic *table) {
        // Remembers the corner cells themselves, since their row and column numbers may no longer
        // fit after the move. The end is exclusive, hence the - 1.
        const CellModel *first = range ? table->slot(range->firstRow, range->firstCol) : nullptr;
        const CellModel *last = range ? table->slot(range->endRow - 1, range->endCol - 1) : nullptr;
        const int emu = position * int(EmuPerTwip);
        if (moveBorderPart(table, across, int(line), int(place), emu)) {
            // Others may have come between them.
        } else if (across)
            setHoriBorderPos(table, int(line), emu);
        else
            setVertBorderPos(table, int(line), emu, false);
        // Looks the corners up again. If a column came between cells at columns 0 and 1, the last
        // is now at 2 and the range ends at 3. When a corner isn't found, the caller's range stays
        // as it was.
        int row = 0, column = 0, endRow = 0, endColumn = 0;
        if (first && table->find(first, &row, &column) && table->find(last, &endRow, &endColumn))
            *range = { row, endRow + 1, column, endColumn + 1 };
        return S_OK;
    });
}

HRESULT KVynTable::SetHoriBorderPos(unsigned line, unsigned column, int position, Range *range)
{
    return moveBorder("SetHoriBorderPos", true, line, column, position, range);
}

HRESULT KVynTable::SetVertBorderPos(unsigned row, unsigned line, int position, Range *range)
{
    return moveBorder("SetVertBorderPos", false, line, row, position, range);
}

HRESULT KVynTable::lineProperty(oldapi::VyBorderType side, unsigned row, unsigned column, uint32_t id, ZVALUE &value)
{
    // The counts of a deleted table are 0, so it is caught here as well; the inner choice tells it
    // from a wrong index.
    if (row >= GetRowCount() || column >= GetColCount())
        return table() ? E_INVALIDARG : E_FAIL;
    const FormatTargetPtr line = cellLines(table(), table()->area(int(row), int(column)), side);
    value = firstOf(line.get(), FormatReach::Members, [=](FormatItem &item) { return propertyOf(item.line(), id); });
    return S_OK;
}

HRESULT KVynTable::setLineProperty(
    const char *method, oldapi::VyBorderType side, unsigned row, unsigned column, uint32_t id, ZVALUE value)
{
    if (row >= GetRowCount() || column >= GetColCount())
        return table() ? E_INVALIDARG : E_FAIL;
    return change({ "KVynTable", method }, [=](TableGraphic *table) {
        return setAll(cellLines(table, table->area(int(row), int(column)), side), [=](FormatItem &item) { return changeProperty(item, id, value); });
    });
}

// Makes the getter and setter for one side. Both only pass the side on, so the checks and the undo
// step are in lineProperty and setLineProperty.
#define SIDE(Name, side)                                                                                               \
    HRESULT KVynTable::Get##Name##BorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value)               \
    {                                                                                                                  \
        return lineProperty(side, row, column, id, value);                                                             \
    }                                                                                                                  \
    HRESULT KVynTable::Set##Name##BorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value)                \
    {                                                                                                                  \
        return setLineProperty("Set" #Name "BorderStyle", side, row, column, id, value);                               \
    }
SIDE(Top, oldapi::vyBorderTop)
SIDE(Bottom, oldapi::vyBorderBottom)
SIDE(Left, oldapi::vyBorderLeft)
SIDE(Right, oldapi::vyBorderRight)
#undef SIDE

int KVynTable::ConvertToHtml(QByteArray &html, const Range *range)
{
    // On failure html is left untouched and the length is 0.
    if (!table() || (range && !holds(*range)))
        return 0;
    // Converted before it is measured, so the result counts UTF-8 bytes, not characters: an é adds
    // 2.
    html = htmlPage(htmlOf(table(), range ? *range : table()->wholeRange())).toUtf8();
    return html.size();
}
