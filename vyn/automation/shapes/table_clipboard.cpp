#include "vyn/automation/shapes/table_clipboard.h"

#include "core/base/stream.h"
#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

#include <numeric>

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
        CellBlock cells = cellsInHtml(htmlIn(data), mode == PasteMode::KeepsFormat ? HtmlLook::Own : HtmlLook::OfTarget);
        if (!cells.cells.empty())
            return cells;
    }
    return data->hasText() && hasTabs(data->text()) ? splitTextIntoGrid(data->text()) : CellBlock();
}

bool hasCells(const QMimeData *data, PasteMode mode)
{
    if (readDataDescriptorFromMime(data) == ShapesCopied && ownData(data, Table).isEmpty())
        return false; // their text is for other programs
    return (mode != PasteMode::PlainText && !ownData(data, Table).isEmpty()) || !cellsIn(data, mode).cells.empty();
}

HRESULT pasteIntoCellRange(const QMimeData *data, TableGraphic *table, KObjTableCellRange *cells, PasteMode mode)
{
    const QByteArray package = mode == PasteMode::PlainText ? QByteArray() : ownData(data, Table);
    HRESULT hr = package.isEmpty() ? E_FAIL : pasteCopiedTable(mode == PasteMode::KeepsFormat ? withOwnLook(package) : package, table, cells);
    // Another program may mean other bytes by the same name.
    if (SUCCEEDED(hr) || (!package.isEmpty() && !data->hasText()))
        return hr;
    CellBlock block = cellsIn(data, mode);
    hr = S_OK;
    // Each line goes into a row of its own where several are selected.
    const bool isForeignText = data->hasText() && ownData(data, TextPiece).isEmpty();
    if (block.cells.empty() && isForeignText && cells->rowCount() > 1 && data->text().trimmed().contains('\n'))
        block = splitTextIntoGrid(data->text());
    if (block.cells.empty()) {
        const auto write = [&](CellModel *to) {
            hr = pasteText(data, dynamic_cast<KTextStreamBase *>(to->makeTextFrame()->ensureTextStream()), {}, mode);
        };
        block = { 1, 1, { { { 0, 1, 0, 1 }, write } } };
    }
    *cells = pasteCells(table, *cells, block);
    return hr;
}

/// As wide as they were, but the table stays on the page, around the middle that it has.
static void setSizes(TableGraphic *table, const CellBlock &cells)
{
    constexpr double MostOfPage = 0.9;
    drawing::AbstractShape *frame = table->frame();
    const QPointF middle = frame->offset() + QPointF(frame->extents().width(), frame->extents().height()) / 2;
    const int columns = std::min(table->getColCount(), int(cells.widths.size())), rows = std::min(table->getRowCount(), int(cells.heights.size()));
    const double known = std::accumulate(cells.widths.begin(), cells.widths.begin() + columns, 0.0);
    const double scale = std::min(1.0, pageSizeOf(frame).width() * EmuPerPoint * MostOfPage / std::max(known, 1.0));
    for (int i = 0; i < columns; ++i) {
        if (cells.widths[size_t(i)] > 0)
            setColsWidth(table, i, i + 1, int(cells.widths[size_t(i)] * scale));
    }
    for (int i = 0; i < rows; ++i) {
        if (cells.heights[size_t(i)] > 0)
            setRowsHeight(table, i, i + 1, cells.heights[size_t(i)]);
    }
    if (known > 0)
        frame->setOffset({ std::max(0.0, middle.x() - table->columnBorders().back() / 2.0), frame->offset().y() });
}

/// A long table shrinks with its words as far as people can read them, and leaves room for a title.
static void fitToPage(drawing::AbstractShape *frame, double smallest)
{
    constexpr double MostWidth = 0.9, MostHeight = 0.66, TitleHeight = 0.127, Any = 1000;
    const QSizeF page = pageSizeOf(frame) * EmuPerPoint;
    const double factor = std::min(MostWidth * page.width() / frame->extents().width(), MostHeight * page.height() / frame->extents().height());
    if (factor >= 1)
        return;
    KSlideScale({ Any, Any }, QSizeF(Any, Any) * std::max(factor, smallest), ScaleSlideMode::Fit).updateMasterShapeState(frame, true);
    const QSizeF size = frame->extents();
    frame->setOffset({ (page.width() - size.width()) / 2,
        std::max(0.0, TitleHeight * page.height() + ((1 - TitleHeight) * page.height() - size.height()) / 2) });
}

/// EMU: no narrower than they are, and no text breaks that would fit beside the others.
static std::vector<int> widthsOfTexts(const TableGraphic *table)
{
    constexpr int Insets = 2 * 91440;
    std::vector<int> widths;
    for (int column = 0; column < table->getColCount(); ++column) {
        int width = table->columnBorders()[size_t(column) + 1] - table->columnBorders()[size_t(column)];
        for (int row = 0; row < table->getRowCount(); ++row) {
            const CellModel *cell = table->cellAt(row, column);
            if (ITextStream *text = cell && cell->textFrame() ? cell->textFrame()->textstream() : nullptr)
                width = std::max(width, int(std::ceil(TxLayout().layOut(text, nullptr)->naturalWidth() * EmuPerTwip)) + Insets);
        }
        widths.push_back(width);
    }
    return widths;
}

drawing::AbstractShape *addTable(VynShapeTree *page, const CellBlock &cells, double smallest)
{
    constexpr int MostRows = 300, MostColumns = 75;
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(page->createDynamicShapeFactory());
    drawing::AbstractShape *frame = cells.cells.empty()
        ? nullptr
        : CreateObjTable(*factory, std::min(cells.rows, MostRows), std::min(cells.columns, MostColumns));
    if (auto *table = frame ? dynamic_cast<TableGraphic *>(frame->getGraphicData()) : nullptr) {
        if (!cells.style.isEmpty())
            table->setStyle(cells.style);
        setSizes(table, cells);
        pasteCells(table, table->wholeRange(), cells);
        if (cells.widths.empty())
            setSizes(table, { 0, 0, {}, widthsOfTexts(table) });
        // Its place is chosen before the step ends.
        table->onSelfAfterTransaction(TransactionCommitting);
        fitToPage(frame, smallest);
        table->onSelfAfterTransaction(TransactionCommitting); // smaller letters break elsewhere
    }
    return frame;
}
