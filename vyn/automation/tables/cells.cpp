/*
 * Answers automation calls on a single cell, a rectangle of cells, their borders, and cells that
 * pose as shapes or as members of a group. A cell object finds its place in the table again when
 * asked, while ranges and borders keep fixed row and column numbers, ends excluded. Reads go
 * straight to the model; Merge and Split run their edit inside change(). For text, textsOf
 * collects the frames of the model's cells, and the text object is then made over that list.
 */
#include "vyn/automation/tables/cells.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/layer/document_rights.h"
#include "core/text/text_frame.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/formats/line_format.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

using namespace objtable;
using namespace oldapi;

static TextFrames textsOf(const std::vector<CellModel *> &cells)
{
    std::vector<IKTextFrame *> frames;
    for (CellModel *cell : cells) {
        if (cell->textFrame())
            frames.push_back(cell->textFrame());
    }
    return TextFrames(frames.data(), int(frames.size()));
}

HRESULT createTableText(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::TextFrame **out)
{
    // A null shape and a shape whose graphic is not a table both end as null here and give E_FAIL.
    // Otherwise the text covers the selected cells, or the whole table when none are selected.
    auto *table = shape ? dynamic_cast<TableGraphic *>(shape->getGraphicData()) : nullptr;
    return table ? createWTextFrame(parent, textsOf(table->cellsIn(meantCells(table))), out) : E_FAIL;
}

namespace {

/// Tiles in cells may be larger than their picture.
class CellFill : public KVynFillFormat {
protected:
    double largestTile() const override { return 100; }
};

}

/// Members that the office interface declares with a plainer type hand out the same object.
template <class Face, class Object, class Get>
static HRESULT asFace(Face **result, Get &&get)
{
    // Starts as null, so a get that fails before writing leaves the caller with null and not with
    // an old pointer.
    Object *object = nullptr;
    const HRESULT hr = get(result ? &object : nullptr);
    // The assignment converts Object to its base Face and may shift the address; casting the
    // caller's pointer to a pointer instead would skip that.
    if (result)
        *result = object;
    return hr;
}

// ---- Cell ----

void KVynCell::init(IKCoreObject *parent, TableGraphic *table, CellModel *cell)
{
    m_cell = cell;
    KTableObject::init(parent, table);
}

KObjTableCellRange KVynCell::area() const
{
    // find fills row and column before area reads them, as && works from left to right. A lost
    // table or a cell that is no longer in it gives the empty range, which the other methods take
    // as the sign to fail.
    int row = 0, column = 0;
    return table() && table()->find(m_cell.get(), &row, &column) ? table()->area(row, column) : KObjTableCellRange();
}

HRESULT KVynCell::get_Shape(vynoldapi::Shape **result)
{
    return area().isEmpty() ? E_FAIL : createTableObject<KVynCellShape>(result, this);
}

HRESULT KVynCell::get_Borders(vynoldapi::Borders **result)
{
    return area().isEmpty() ? E_FAIL : createTableObject<KVynBorders>(result, GetParent(), table(), area());
}

HRESULT KVynCell::Merge(vynoldapi::Cell *mergeTo)
{
    auto *other = dynamic_cast<KVynCell *>(mergeTo);
    if (!other || other->owner() != table())
        return table() ? E_INVALIDARG : E_FAIL;
    const KObjTableCellRange mine = area(), its = other->area();
    // Two objects for one cell have equal areas, so merging a cell with itself is refused here.
    if (mine.isEmpty() || its.isEmpty() || mine == its)
        return E_INVALIDARG;
    const KObjTableCellRange both = mine.united(its);
    KObjTableCellRange merged;
    const HRESULT hr = change(
        { "KVynCell", "Merge" },
        [&](TableGraphic *table) {
            if (!canMergeCells(table, both))
                return E_FAIL;
            merged = mergeCells(table, both);
            return S_OK;
        },
        static_cast<IKCoreObject *>(mergeTo));
    // Asked after the edit: an existing selection of cells moves to the merged cell. The result of
    // selectCells is dropped, so the caller learns about the merge alone.
    if (SUCCEEDED(hr) && hasSelectedCells(table()))
        selectCells(table(), merged);
    return hr;
}

HRESULT KVynCell::Split(int32_t numRows, int32_t numColumns)
{
    const KObjTableCellRange cell = area();
    if (cell.isEmpty())
        return E_FAIL;
    constexpr int Most = 25; // rows and columns of the table, whatever the cell covers already
    // Subtracting on both sides keeps huge arguments from overflowing, as adding them to the count
    // could. In a table of 20 rows, 6 passes since 5 > 5 is false, and 7 is refused since 6 > 5.
    if (numRows < 1 || numColumns < 1 || numRows - 1 > Most - table()->getRowCount() || numColumns - 1 > Most - table()->getColCount())
        return E_INVALIDARG;
    if (numRows == 1 && numColumns == 1)
        return S_OK;
    return change(
        { "KVynCell", "Split" },
        [&](TableGraphic *table) {
            splitCellsUxV(table, cell, numRows, numColumns);
            return S_OK;
        },
        numRows, numColumns);
}

HRESULT KVynCell::Select()
{
    return area().isEmpty() ? E_FAIL : selectCells(table(), area());
}

HRESULT KVynCell::get_TextFrame(vynoldapi::TextFrame **result)
{
    const KObjTableCellRange cell = area();
    return cell.isEmpty() ? E_FAIL : createWTextFrame(GetParent(), textsOf(table()->cellsIn(cell)), result);
}

// ---- Its face as a shape ----

void KVynCellShape::init(KVynCell *cell)
{
    m_cell = cell;
    KShapeFace::init(cell, rangeOf({}).get()); // no shape of a page
}

// Gives the width or height in points, for a merged cell across all it covers: positions 0, 400
// and 1000 twips with an area from 0 to 2 make 1000 twips, which is 50 points.
static HRESULT sizeOf(KVynCell *cell, bool isHeight, float *result)
{
    const KObjTableCellRange area = cell->area();
    if (!result || area.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    TableGraphic *table = cell->owner();
    // The positions read next come from the layout, so it has to be brought up to date first.
    table->ensureLayout();
    const std::vector<int> &laidOut = isHeight ? table->rowPositions() : table->columnPositions();
    const size_t first = size_t(isHeight ? area.firstRow : area.firstCol);
    const size_t end = size_t(isHeight ? area.endRow : area.endCol);
    // Entry end must exist, and n rows have n + 1 edges. With a shorter list the borders are used
    // instead, which are in EMU: 914400 of them make 72 points.
    if (laidOut.size() > end) {
        *result = float(laidOut[end] - laidOut[first]) / TwipsPerPoint;
        return S_OK;
    }
    const BordersPos &borders = isHeight ? table->rowBorders() : table->columnBorders();
    *result = float((borders[end] - borders[first]) / EmuPerPoint);
    return S_OK;
}

HRESULT KVynCellShape::get_Width(float *result)
{
    return sizeOf(m_cell.get(), false, result);
}

HRESULT KVynCellShape::get_Height(float *result)
{
    return sizeOf(m_cell.get(), true, result);
}

HRESULT KVynCellShape::get_HasTextFrame(ZavTriState *result)
{
    return result ? (*result = zavTrue, S_OK) : E_INVALIDARG;
}

HRESULT KVynCellShape::get_HasTable(ZavTriState *result)
{
    return result ? (*result = zavFalse, S_OK) : E_INVALIDARG;
}

HRESULT KVynCellShape::get_TextFrame(ZavTextFrame **result)
{
    return asFace<ZavTextFrame, vynoldapi::TextFrame>(
        result, [&](vynoldapi::TextFrame **out) { return m_cell->get_TextFrame(out); });
}

HRESULT KVynCellShape::get_TextFrame2(ZavTextFrame2 **result)
{
    const KObjTableCellRange area = m_cell->area();
    return area.isEmpty() ? E_FAIL : createWTextFrame2(this, textsOf(m_cell->owner()->cellsIn(area)), result);
}

HRESULT KVynCellShape::get_Fill(vynoldapi::FillFormat **result)
{
    const KObjTableCellRange area = m_cell->area();
    return area.isEmpty() ? E_FAIL : createFormat<CellFill>(this, cellFormats(m_cell->owner(), area), result);
}

HRESULT KVynCellShape::get_Fill(ZavFillFormat **result)
{
    return asFace<ZavFillFormat, vynoldapi::FillFormat>(
        result, [&](vynoldapi::FillFormat **out) { return get_Fill(out); });
}

// ---- Several cells ----

void KVynCellRange::init(IKCoreObject *parent, TableGraphic *table, const KObjTableCellRange &range)
{
    m_range = range;
    KTableObject::init(parent, table);
}

std::vector<CellModel *> KVynCellRange::cells() const
{
    // The stored rectangle is cut to the table at each call: rows 2 to 5 of a table with 4 rows
    // give rows 2 and 3. A lost table gives no cells.
    const KObjTableCellRange inside = table() ? m_range.intersected(table()->wholeRange()) : KObjTableCellRange();
    return inside.isEmpty() ? std::vector<CellModel *>() : table()->cellsIn(inside);
}

HRESULT KVynCellRange::get_Count(int32_t *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = int32_t(cells().size());
    return S_OK;
}

HRESULT KVynCellRange::Item(int32_t index, vynoldapi::Cell **result)
{
    const std::vector<CellModel *> all = cells();
    // Numbers below 1 mean the first cell; raising them before the conversion keeps a negative one
    // from turning into a huge size_t. Number 3 becomes place 2, and a place past the end gives
    // E_FAIL.
    const size_t place = size_t(std::max(index, 1)) - 1;
    return place < all.size() ? createTableObject<KVynCell>(result, GetParent(), table(), all[place]) : E_FAIL;
}

HRESULT KVynCellRange::makeItem(int index, IKCoreObject **out)
{
    return asFace<IKCoreObject, vynoldapi::Cell>(out, [&](vynoldapi::Cell **cell) { return Item(index + 1, cell); });
}

HRESULT KVynCellRange::get_Borders(vynoldapi::Borders **result)
{
    return table() ? createTableObject<KVynBorders>(result, GetParent(), table(), m_range) : E_FAIL;
}

HRESULT KVynCellRange::get_TextFrame(vynoldapi::TextFrame **result)
{
    return table() ? createWTextFrame(GetParent(), textsOf(cells()), result) : E_FAIL;
}

HRESULT KVynCellRange::get_Fill(vynoldapi::FillFormat **result)
{
    return table() ? createFormat<CellFill>(GetParent(), cellFormats(table(), m_range), result) : E_FAIL;
}

// Puts tabs between the cells of a row and line breaks between rows, none at the end: A, B above
// C, D becomes A tab B, line break, C tab D. No cells give S_FALSE and leave data as it was.
HRESULT KVynCellRange::CopyTextTo(QMimeData *data)
{
    const std::vector<CellModel *> all = cells();
    if (!data || all.empty())
        return data ? S_FALSE : E_INVALIDARG;
    QString text;
    int lastRow = -1;
    for (CellModel *cell : all) {
        int row = 0, column = 0;
        table()->find(cell, &row, &column);
        if (lastRow >= 0)
            text += row == lastRow ? QStringLiteral("\t") : QStringLiteral("\r\n");
        lastRow = row;
        zbase::tv_stdptr<vynoldapi::TextFrame> frame;
        zbase::tv_stdptr<vynoldapi::TextRange> range;
        // Null from the start, because the free below also runs when reading failed; SysFreeString
        // accepts null.
        BSTR own = nullptr;
        // A cell whose text cannot be read adds nothing, but its separator was already written, so
        // the cells after it stay in line.
        if (SUCCEEDED(createWTextFrame(this, textsOf({ cell }), frame.put())) && SUCCEEDED(frame->get_TextRange(range.put()))
            && SUCCEEDED(range->get_Text(&own)))
            text += toQString(own);
        SysFreeString(own);
    }
    data->setText(text);
    return S_OK;
}

HRESULT KVynCellRange::CopyText()
{
    if (!mayDo(documentOf(table()), RightCopy))
        return E_ACCESSDENIED;
    auto data = std::make_unique<QMimeData>();
    const HRESULT hr = CopyTextTo(data.get());
    // Tests for S_OK since S_FALSE also counts as success and must leave the clipboard alone. The
    // clipboard takes ownership of the data, hence release.
    if (hr == S_OK)
        QGuiApplication::clipboard()->setMimeData(data.release());
    return hr;
}

HRESULT KVynCellRange::Select()
{
    return cells().empty() ? E_FAIL : selectCells(table(), m_range);
}

// ---- Borders ----

void KVynBorders::init(IKCoreObject *parent, TableGraphic *table, const KObjTableCellRange &range)
{
    m_range = range;
    KTableObject::init(parent, table);
}

namespace {

/// Unlike lines of shapes, these refuse dashes that there aren't.
class BorderFormat : public KVynLineFormat {
public:
    HRESULT put_DashStyle(ZavLineDashStyle value) override
    {
        // The base gets the value first. Its S_FALSE becomes E_INVALIDARG only for values outside
        // solid to system dash-dot; within that span S_FALSE goes to the caller unchanged.
        const HRESULT hr = KVynLineFormat::put_DashStyle(value);
        return hr == S_FALSE && (value < zavLineSolid || value > zavLineSystemDashDot) ? E_INVALIDARG : hr;
    }
};

}

HRESULT KVynBorders::Item(VyBorderType type, vynoldapi::LineFormat **result)
{
    if (type < vyBorderTop || type > vyBorderInsideVertical)
        return E_INVALIDARG;
    return table() ? createFormat<BorderFormat>(this, cellLines(table(), m_range, type), result) : E_FAIL;
}

HRESULT KVynBorders::get_Count(int32_t *result)
{
    // The number of the last type serves as the count, which holds as long as the types run from 1
    // without gaps. makeItem relies on the same when it turns index 0 into type 1.
    return result ? (*result = vyBorderInsideVertical, S_OK) : E_INVALIDARG;
}

HRESULT KVynBorders::makeItem(int index, IKCoreObject **out)
{
    return asFace<IKCoreObject, vynoldapi::LineFormat>(
        out, [&](vynoldapi::LineFormat **line) { return Item(VyBorderType(index + 1), line); });
}

HRESULT KVynBorders::get_HasInnerHorizontal(VARIANT_BOOL *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = hasInnerLine(table(), m_range, true) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT KVynBorders::get_HasInnerVertical(VARIANT_BOOL *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = hasInnerLine(table(), m_range, false) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// ---- Cells as members of a group ----

HRESULT KTableGroupShapes::at(int index, vynoldapi::Shape **result) const
{
    // A lost table gives an empty list, so the test below refuses whatever index was asked for.
    const std::vector<CellModel *> cells = table() ? table()->cellsIn(table()->wholeRange()) : std::vector<CellModel *>();
    if (index < 1 || index > int(cells.size()))
        return E_INVALIDARG;
    zbase::tv_stdptr<vynoldapi::Cell> cell;
    // The cell object is made only to ask for its shape. The shape keeps a pointer to it, so it
    // outlasts this local one.
    createTableObject<KVynCell>(cell.put(), const_cast<KTableGroupShapes *>(this)->GetParent(), table(), cells[size_t(index) - 1]);
    return cell->get_Shape(result);
}

// Counts the same list that at() indexes, so the highest valid index equals the count.
HRESULT KTableGroupShapes::get_Count(int32_t *result)
{
    if (!result || !table())
        return result ? E_FAIL : E_INVALIDARG;
    *result = int32_t(table()->cellsIn(table()->wholeRange()).size());
    return S_OK;
}

HRESULT KTableGroupShapes::Item(VARIANT index, vynoldapi::Shape **result)
{
    return result ? at(VariantArg(index).toLong(), result) : E_INVALIDARG;
}

HRESULT KTableGroupShapes::_Item(int32_t index, ZavShape **result)
{
    return asFace<ZavShape, vynoldapi::Shape>(
        result, [&](vynoldapi::Shape **shape) { return shape ? at(index, shape) : E_INVALIDARG; });
}

// Ranges hold shapes of pages.
HRESULT KTableGroupShapes::Range(VARIANT, vynoldapi::ShapeRange **)
{
    return E_NOTIMPL;
}

HRESULT KTableGroupShapes::_Range(VARIANT, ZavShapeRange **)
{
    return E_NOTIMPL;
}

HRESULT KTableGroupShapes::makeItem(int index, IKCoreObject **out)
{
    return asFace<IKCoreObject, vynoldapi::Shape>(out, [&](vynoldapi::Shape **shape) { return at(index + 1, shape); });
}
