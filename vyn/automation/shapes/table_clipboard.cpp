#include "vyn/automation/shapes/table_clipboard.h"

#include "core/base/stream.h"
#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/telling_colors.h"

#include <algorithm>
#include <cmath>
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
    auto *source = added.empty() ? nullptr : dynamic_cast<TableGraphic *>(added.front()->getGraphicData());
    if (source)
        *cells = pasteCells(table, *cells, cellsOf(source));
    for (drawing::AbstractShape *shape : added)
        shape->getParent()->removeChild(shape);
    return FAILED(hr) ? hr : source ? S_OK : E_FAIL;
}

static CellBlock cellsIn(const QMimeData *data, PasteMode mode, HtmlLook usual = HtmlLook::OfTarget)
{
    if (mode != PasteMode::PlainText) {
        CellBlock cells = cellsInHtml(data, mode == PasteMode::KeepsFormat ? HtmlLook::Own : usual);
        if (!cells.cells.empty())
            return cells;
    }
    if (holdsList(htmlIn(data)))
        return {}; // text programs write tabs behind its numbers
    return data->hasText() && hasColumns(data->text()) ? splitTextIntoGrid(shownTextIn(data)) : CellBlock();
}

bool hasCells(const QMimeData *data, PasteMode mode)
{
    if (readDataDescriptorFromMime(data) == ShapesCopied && ownData(data, Table).isEmpty())
        return false; // their text is for other programs
    return (mode != PasteMode::PlainText && !ownData(data, Table).isEmpty()) || !cellsIn(data, mode).cells.empty();
}

/// Somebody coloured single cells of a row by hand, such as holidays. Whole rows are design.
static bool showsStates(const TableGraphic *table)
{
    const std::set<const CellModel *> telling = tellingCells(table);
    for (int row = 0; row < table->getRowCount(); ++row) {
        const std::vector<CellModel *> cells = table->cellsIn({ row, row + 1, 0, table->getColCount() });
        const auto coloured = std::count_if(cells.begin(), cells.end(), [&telling](const CellModel *cell) { return telling.count(cell) > 0; });
        if (coloured && coloured < int(cells.size()))
            return true;
    }
    return false;
}

HRESULT pasteIntoCellRange(const QMimeData *data, TableGraphic *table, KObjTableCellRange *cells, PasteMode mode)
{
    const PasteLimit limit(data);
    const TxComingTogether words(data->text());
    const QByteArray package = mode == PasteMode::PlainText ? QByteArray() : ownData(data, Table);
    const TxEmbeddedFonts::Use fonts(fontsIn(data));
    IPresentation *presentation = getSlideBase(table->frame())->getPresentation();
    const WholeLinks links(presentation, sourceOfCopy(data, presentation, package));
    HRESULT hr = package.isEmpty() ? E_FAIL : pasteCopiedTable(mode == PasteMode::KeepsFormat ? withOwnLook(package) : package, table, cells);
    links.apply();
    // Another program may mean other bytes by the same name.
    if (SUCCEEDED(hr) || (!package.isEmpty() && !data->hasText()))
        return hr;
    // Who fills an empty table wants what a new one would show.
    const bool isEmpty = plainTextOf(table, table->wholeRange()).trimmed().isEmpty();
    CellBlock block = cellsIn(data, mode, isEmpty ? HtmlLook::Emphasised : showsStates(table) ? HtmlLook::OfTargetAndStates : HtmlLook::OfTarget);
    hr = S_OK;
    // Each line goes into a row of its own where several are selected.
    const bool isForeignText = data->hasText() && ownData(data, TextPiece).isEmpty();
    if (block.cells.empty() && isForeignText && cells->rowCount() > 1 && data->text().trimmed().contains('\n'))
        block = splitTextIntoGrid(shownTextIn(data));
    if (block.cells.empty() && mode != PasteMode::PlainText)
        block = colouredCellInHtml(htmlIn(data), mode == PasteMode::KeepsFormat ? HtmlLook::Own : HtmlLook::OfTarget);
    if (block.cells.empty()) {
        const auto write = [&](CellModel *to, bool) {
            hr = pasteText(data, dynamic_cast<KTextStreamBase *>(to->makeTextFrame()->ensureTextStream()), {}, mode);
        };
        block = { 1, 1, { { { 0, 1, 0, 1 }, write } } };
    }
    const drawing::Fill losses = mode == PasteMode::KeepsFormat || block.hasLetterColors ? drawing::Fill() : colorOfLosses(table);
    *cells = pasteCells(table, *cells, block);
    colorLosses(table, *cells, losses);
    return hr;
}

namespace {

/// EMU, of letters in the size that they have now.
struct ColumnWidth {
    double least = 0; ///< no word breaks
    double wanted = 0;
};

}

static double sumOf(const std::vector<ColumnWidth> &columns, double ColumnWidth::*width)
{
    return std::accumulate(columns.begin(), columns.end(), 0.0, [width](double sum, const ColumnWidth &column) { return sum + column.*width; });
}

/// No text breaks, and no column is narrower than it is. Where the table was copied with widths, it wants those, but with room
/// for letters that are larger here than in documents.
static std::vector<ColumnWidth> widthsOf(const TableGraphic *table, const std::vector<int> &known)
{
    constexpr double Insets = 2 * 91440, Larger = 18 / 11.0;
    std::vector<ColumnWidth> columns;
    for (int column = 0; column < table->getColCount(); ++column) {
        const double now = table->columnBorders()[size_t(column) + 1] - table->columnBorders()[size_t(column)];
        const double own = size_t(column) < known.size() ? known[size_t(column)] : 0;
        ColumnWidth width { 0, own > 0 ? 0 : now };
        for (int row = 0; row < table->getRowCount(); ++row) {
            const CellModel *cell = table->cellAt(row, column);
            if (!cell || !cell->textFrame())
                continue;
            const TextWidths text = objtable::widthsOf(cell->textFrame(), table->frame()->themeAgent());
            const int shared = table->area(row, column).colCount(); // by the columns that a heading spans
            width.wanted = std::max(width.wanted, (text.lines + Insets) / shared);
            width.least = std::max(width.least, (text.word + Insets) / shared);
        }
        if (own > 0)
            width.wanted = std::max({ own, width.least, std::min(width.wanted, own * Larger + Insets) });
        columns.push_back(width);
    }
    return columns;
}

/// Long texts share what the short ones leave.
static std::vector<int> bordersWithin(double room, const std::vector<ColumnWidth> &columns, double letters)
{
    const auto widthOf = [letters](const ColumnWidth &column, double most) { return letters * std::min(column.wanted, std::max(column.least, most)); };
    double most = sumOf(columns, &ColumnWidth::wanted), sum = 0;
    constexpr int Exact = 40;
    for (double low = 0, high = most, i = 0; letters * sumOf(columns, &ColumnWidth::wanted) > room && i < Exact; ++i) {
        most = (low + high) / 2;
        sum = 0;
        for (const ColumnWidth &column : columns)
            sum += widthOf(column, most);
        (sum > room ? high : low) = most;
    }
    sum = 0;
    for (const ColumnWidth &column : columns)
        sum += widthOf(column, most);
    // Smaller letters need no narrower table.
    const double scale = letters < 1 || sum > room ? room / sum : 1;
    std::vector<int> borders { 0 };
    double end = 0;
    for (const ColumnWidth &column : columns)
        borders.push_back(int(end += widthOf(column, most) * scale));
    return borders;
}

/// All of it stays in its placeholder, or else on the page, around the middle that it has. Where words would break or rows reach
/// too far down, its letters become smaller, as far as people can read them well; then it leaves room for a title. They become
/// still smaller only where that keeps all rows on the page.
static void fitToPage(TableGraphic *table, const CellBlock &cells)
{
    constexpr double Smallest = 0.45, Readable = 0.6, SmallestPoints = 5; // letters
    constexpr double MostWidth = 0.9, MostHeight = 0.66, TitleHeight = 0.127, LowestRow = 0.97, Any = 1000;
    constexpr int Tries = 5;
    drawing::AbstractShape *frame = table->frame();
    const QSizeF page = pageSizeOf(frame) * EmuPerPoint;
    const QRectF place(frame->offset(), frame->extents());
    const std::vector<ColumnWidth> columns = widthsOf(table, cells.widths);
    const bool isInPlace = frame->isPlaceholder() && place.width() >= Readable * sumOf(columns, &ColumnWidth::least);
    const double room = isInPlace ? place.width() : MostWidth * page.width();
    std::vector<double> heights;
    for (int i = 0; i < table->getRowCount(); ++i) {
        const int known = size_t(i) < cells.heights.size() ? cells.heights[size_t(i)] : 0;
        heights.push_back(known > 0 ? known : table->rowBorders()[size_t(i) + 1] - table->rowBorders()[size_t(i)]);
    }

    const double least = std::min(SmallestPoints / letterSizeOf(table), 1.0), readable = std::max(Smallest, least);
    double letters = 1;
    const auto shrink = [&](double wanted, double height, double smallest) {
        for (int i = 0; i < Tries; ++i) {
            if (const LaterLayout later(table); wanted < letters)
                KSlideScale({ Any, Any }, QSizeF(Any, Any) * (wanted / letters), ScaleSlideMode::Fit).updateMasterShapeState(frame, true);
            letters = wanted;
            std::vector<int> rows { 0 };
            double end = 0;
            for (const double each : heights)
                rows.push_back(int(end += each * letters));
            {
                const TableChange change(table);
                table->setColumnBorders(bordersWithin(room, columns, letters));
                table->setRowBorders(rows);
            }
            // Its place is chosen before the step ends. Texts that heard of their new look only then would be measured again.
            table->notifyModelChanged(table->pendingHints());
            for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
                text->notifyModelChanged(text->pendingHints());
            table->onSelfAfterTransaction(TransactionCommitting);
            const double ratio = height / frame->extents().height();
            if (ratio >= 1 || letters <= smallest)
                break;
            // Smaller letters break less often, too.
            const bool breaks = letters * sumOf(columns, &ColumnWidth::wanted) > room;
            wanted = std::max(smallest, letters * (breaks && i + 2 < Tries ? std::sqrt(ratio) : ratio));
        }
    };
    // Where even the smallest letters leave too many rows, no others need to be tried.
    const bool isLong = table->getRowCount() * readable * letterSizeOf(table) * EmuPerPoint > MostHeight * page.height();
    shrink(isLong ? readable : std::clamp(room / sumOf(columns, &ColumnWidth::least), readable, 1.0), MostHeight * page.height(), readable);
    const double below = LowestRow * page.height() - (isInPlace ? place.y() : 0), fitting = letters * below / frame->extents().height();
    if (fitting < letters && fitting >= least)
        shrink(fitting, below, least);
    const QSizeF size = frame->extents();
    if (letters < 1 && !isInPlace)
        frame->setOffset({ (page.width() - size.width()) / 2,
            std::max(0.0, TitleHeight * page.height() + ((1 - TitleHeight) * page.height() - size.height()) / 2) });
    else
        frame->setOffset({ std::max(0.0, place.center().x() - size.width() / 2), place.y() });
}

drawing::AbstractShape *addTable(VynShapeTree *page, const CellBlock &cells, bool fillsPlaceholder)
{
    constexpr int MostRows = 300, MostColumns = 75;
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(page->createDynamicShapeFactory());
    drawing::AbstractShape *frame = cells.cells.empty()
        ? nullptr
        : CreateObjTable(*factory, std::min(cells.rows, MostRows), std::min(cells.columns, MostColumns), nullptr, fillsPlaceholder);
    if (auto *table = frame ? dynamic_cast<TableGraphic *>(frame->getGraphicData()) : nullptr) {
        if (!cells.style.isEmpty())
            table->setStyle(cells.style);
        if (cells.toLeft)
            table->setOptions(table->options() | RightToLeft);
        std::vector<int> rows;
        for (const int position : table->rowBorders())
            rows.push_back(qRound(position / EmuPerTwip));
        table->setLayout(std::move(rows));
        {
            const LaterLayout later(table); // nobody needs to know how high empty cells are
            pasteCells(table, table->wholeRange(), cells);
        }
        fitToPage(table, cells);
    }
    return frame;
}
