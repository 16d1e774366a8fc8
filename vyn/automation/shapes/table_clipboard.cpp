#include "vyn/automation/shapes/table_clipboard.h"

#include "core/base/stream.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"

using namespace objtable;
using namespace vynMimeData;

/// Lays the copied table on the page for as long as its cells are read: they bring what the presentation needs for them.
static HRESULT pasteCopiedTable(const QByteArray &package, TableGraphic *table, KObjTableCellRange *cells)
{
    zbase::tv_stdptr<IStream> stream;
    ShapePointers added;
    HRESULT hr = createStreamOnBytes(package, stream.put());
    if (SUCCEEDED(hr))
        hr = importShapes(stream.get(), getSlideBase(table->frame())->getShapeTree(), &added);
    const auto *source = added.empty() ? nullptr : dynamic_cast<TableGraphic *>(added.front()->getGraphicData());
    if (source)
        *cells = pasteCells(table, *cells, cellsOf(source));
    for (drawing::AbstractShape *shape : added)
        shape->getParent()->removeChild(shape);
    return FAILED(hr) ? hr : source ? S_OK : E_FAIL;
}

static CellBlock cellsIn(const QMimeData *data, PasteMode mode)
{
    if (mode != PasteMode::PlainText) {
        CellBlock cells = cellsInHtml(htmlIn(data), mode == PasteMode::KeepsFormat ? CellLook::Own : CellLook::OfTable);
        if (!cells.cells.empty())
            return cells;
    }
    return data->hasText() && hasTabs(data->text()) ? cellsInText(data->text()) : CellBlock();
}

bool hasCells(const QMimeData *data, PasteMode mode)
{
    return (mode != PasteMode::PlainText && !ownData(data, Table).isEmpty()) || !cellsIn(data, mode).cells.empty();
}

HRESULT pasteIntoCells(const QMimeData *data, TableGraphic *table, KObjTableCellRange *cells, PasteMode mode)
{
    const QByteArray package = mode == PasteMode::PlainText ? QByteArray() : ownData(data, Table);
    if (!package.isEmpty())
        return pasteCopiedTable(mode == PasteMode::KeepsFormat ? withOwnLook(package) : package, table, cells);
    CellBlock block = cellsIn(data, mode);
    HRESULT hr = S_OK;
    if (block.cells.empty()) {
        const auto write = [&](CellModel *to) {
            hr = pasteText(data, dynamic_cast<KTextStreamBase *>(to->makeTextFrame()->ensureTextStream()), {}, mode);
        };
        block = { 1, 1, { { { 0, 1, 0, 1 }, write } } };
    }
    *cells = pasteCells(table, *cells, block);
    return hr;
}

drawing::AbstractShape *addTable(VynShapeTree *page, const CellBlock &cells)
{
    constexpr int MostLines = 75;
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(page->createDynamicShapeFactory());
    drawing::AbstractShape *frame = cells.cells.empty()
        ? nullptr
        : makeTable(*factory, std::min(cells.rows, MostLines), std::min(cells.columns, MostLines));
    if (auto *table = frame ? dynamic_cast<TableGraphic *>(frame->getGraphicData()) : nullptr)
        pasteCells(table, table->wholeRange(), cells);
    return frame;
}
