/*
 * Keeps a table as a flat row of child cells, one for each slot of the grid, while border
 * positions, style and options lie in one data object that is logged before it is changed. Slots
 * with the same cell index form one merged cell, and the lookups by row and column build on that.
 * Changes only mark the layout as stale; ensureLayout then asks the active visual, and setLayout
 * takes the measured rows back. When a transaction commits, pictures are fitted to their cells'
 * new sizes and the frame takes the size of the laid out grid.
 */
#include "vyn/tables/model/table_graphic.h"

#include "core/drawing/connector.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/lent_color.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/visual.h"
#include "core/text/text_stream.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/styles/table_properties.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace objtable {

// The cast is not checked at run time: the caller must pass a TableData or null, and null counts
// as different.
bool TableData::isEqual(const ZavAtomData *other) const
{
    const auto *that = static_cast<const TableData *>(other);
    return that && rows == that->rows && columns == that->columns && rowExtras == that->rowExtras
        && columnExtras == that->columnExtras && styleId == that->styleId && style == that->style
        && options == that->options && background == that->background && effects == that->effects;
}

std::atomic<int> TableGraphic::s_class_type_counter { 0 };

/// Tables that are made here have lines, and say so: others would show none.
static TableData *plainTable()
{
    auto *data = new TableData;
    data->styleId = TableStyleManager::Plain;
    return data;
}

TableGraphic::TableGraphic()
    : DefaultLayer(static_cast<AbstractModel *>(this))
    , m_data(plainTable())
{
    ++s_class_type_counter;
}

TableGraphic::~TableGraphic()
{
    --s_class_type_counter;
}

int TableGraphic::getModelType() const
{
    return ModelType::Table;
}

int TableGraphic::getLayerType() const
{
    return LayerType::Table;
}

AbstractSelection *TableGraphic::createSelection(int selectionId)
{
    return new TableSelection(this, selectionId);
}

// Null while there is no parent or the parent is not a shape; setStyle and onSelfAfterTransaction
// test for that.
drawing::AbstractShape *TableGraphic::frame() const
{
    return dynamic_cast<drawing::AbstractShape *>(getParent());
}

// The old state must be logged before anything is written, so setters get their reference here and
// write afterwards. The hint tells what kind of change is coming.
TableData &TableGraphic::edit(unsigned hint)
{
    logPropertyChange(0, m_data.get(), hint);
    return *static_cast<TableData *>(m_data.get());
}

// Both counts must be at least 1, as they are divisors. Cells that are already there are not
// removed, so this is for a table without any.
void TableGraphic::initialize(int rows, int columns, const QSize &size)
{
    TableData &data = edit(ChangeHint::Everything);
    data.rows.clear();
    data.columns.clear();
    // One border more than rows. Multiplying before dividing keeps rounding from adding up: height
    // 100 in 3 rows gives 0, 33, 66, 100. The 64 bits are for the product, which can exceed an
    // int.
    for (int i = 0; i <= rows; ++i)
        data.rows.push_back(int(int64_t(size.height()) * i / rows));
    for (int i = 0; i <= columns; ++i)
        data.columns.push_back(int(int64_t(size.width()) * i / columns));
    // Cells are added row by row, the order in which slot() looks them up. Each has an index of
    // its own, so nothing is merged at first.
    for (int i = 0; i < rows * columns; ++i) {
        CellModel *cell = adopt<CellModel>(this, new CellModel);
        cell->setIndex(newIndex());
        cell->makeTextFrame();
    }
    markNeedAutoFit();
}

AbstractModel *TableGraphic::cloneContent(drawing::AbstractShape *)
{
    auto *copy = new TableGraphic;
    copy->m_data = m_data;
    // The twins keep their indexes, which keeps merged cells merged; the counter comes along so
    // that new cells in the copy do not get an index already in use.
    copy->m_nextIndex = m_nextIndex;
    for (const AbstractModel *child : children()) {
        const auto *cell = static_cast<const CellModel *>(child);
        CellModel *twin = adopt<CellModel>(copy, new CellModel);
        twin->copyLook(*cell, true);
        twin->setIndex(cell->getIndex());
        if (const VynObjTableTextFrame *text = cell->textFrame())
            twin->makeTextFrame()->copyFrom(*text);
    }
    return copy;
}

void TableGraphic::followFrame(const QSizeF &size)
{
    scaleTable(this, size);
}

FormatTargetPtr TableGraphic::formats(FormatsFor)
{
    AbstractContext *view = getActiveContext();
    const AbstractSelection *selection = view ? getSelectionNoCreate(view->getSelDescriptor()) : nullptr;
    // The cast relies on createSelection, which makes a TableSelection. Without a selection, or
    // with an empty one, the formats are for the whole table.
    const KObjTableCellRange cells =
        selection ? static_cast<const TableSelection *>(selection)->range() : KObjTableCellRange();
    return cellFormats(this, cells.isEmpty() ? wholeRange() : cells);
}

void TableGraphic::keepSeen(const drawing::SchemeColorInterpreter &before, const Ground &behind)
{
    const drawing::SchemeColorInterpreter now = frame()->colorScheme();
    for (CellModel *cell : cellsIn(wholeRange())) {
        int row = 0, column = 0;
        find(cell, &row, &column);
        const TableProperties::Fill look = TableProperties(this).fill(row, column);
        // Nothing is painted in the cell when it has no fill of its own and its style refers to
        // none, or when its own fill says none. What lies behind the table then shows through.
        const bool isClear = look.own.isNull() ? !look.reference.index() : look.own.type() == drawing::FillNone;
        const auto colorOf = [](const drawing::SchemeColorInterpreter &colors, const drawing::Fill &fill) { return drawing::FillFetcher(colors, fill).fillColor(); };
        // Lines of a cell with a fill are left alone, as the condition ends the loop at once.
        for (int part = LeftLine; isClear && part < CellPartEnd; ++part) {
            drawing::Outline line = cell->line(CellPart(part));
            if (line.fill().type() != drawing::FillSolid)
                continue;
            // A lent colour stands in for the cell's own one. The test goes back to the own
            // colour, so a line gets it back as soon as it can be seen under the new scheme.
            const drawing::Color shown = line.fill().color(), own = drawing::isLent(shown) ? drawing::ownOf(shown) : shown;
            const QColor ink = shown.toRgb(before);
            const drawing::Color seen = isLost(ink, own.toRgb(now), behind, LinesOfLetters) ? drawing::lent(seenColor(ink, behind, now), own, now) : own;
            if (seen == shown)
                continue;
            line.setFill(drawing::Fill(seen));
            cell->setLine(CellPart(part), line);
        }
        auto *text = cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
        // Letters in a clear cell are judged against the ground behind the table, those on a solid
        // fill against that fill laid over the ground, with old and new colours each. Other fills
        // offer no single colour to compare with, so their texts stay.
        if (text && (isClear || look.own.type() == drawing::FillSolid))
            keepInkSeen(text, isClear ? behind : Ground { over(colorOf(before, look.own), behind.before), over(colorOf(now, look.own), behind.now) }, before, now);
    }
}

void TableGraphic::fitLetters()
{
    keepWordsWhole(this);
}

// ------------------------------------------------------------------------------------------------------------ the grid

CellModel *TableGraphic::slot(int row, int column) const
{
    const int columns = getColCount();
    // Places outside the grid give null, and thus index -1, which ends the walks in area().
    if (row < 0 || column < 0 || row >= getRowCount() || column >= columns)
        return nullptr;
    // Row by row: with 4 columns, row 2 and column 1 is child 9. Slots covered by a merged cell
    // have a child too.
    return static_cast<CellModel *>(getChild(row * columns + column));
}

int TableGraphic::getIdxOfCell(int row, int column) const
{
    const CellModel *cell = slot(row, column);
    return cell ? cell->getIndex() : -1;
}

// Walks from the slot in four directions while the index stays the same, so a merged cell must be
// a full rectangle. If rows 0 and 1 both read 5 5 7, then area(1, 1) is rows 0 to 2 and columns 0
// to 2, ends excluded.
KObjTableCellRange TableGraphic::area(int row, int column) const
{
    KObjTableCellRange area { row, row + 1, column, column + 1 };
    const int index = getIdxOfCell(row, column);
    // Must leave here: places outside answer -1 as well, and the loops below would go on without
    // end.
    if (index < 0)
        return area;
    while (getIdxOfCell(area.firstRow - 1, column) == index)
        --area.firstRow;
    while (getIdxOfCell(area.endRow, column) == index)
        ++area.endRow;
    while (getIdxOfCell(row, area.firstCol - 1) == index)
        --area.firstCol;
    while (getIdxOfCell(row, area.endCol) == index)
        ++area.endCol;
    return area;
}

std::shared_ptr<const std::vector<KObjTableCellRange>> TableGraphic::areas() const
{
    const int rows = getRowCount(), columns = getColCount();
    // The size check notices another number of slots, but not cells merged in a grid of the same
    // size; for those markNeedAutoFit() has to drop the list.
    if (m_areas && m_areas->size() == size_t(rows * columns))
        return m_areas;
    std::vector<int> indexes;
    for (int i = 0; i < rows * columns; ++i)
        indexes.push_back(getIdxOfCell(i / columns, i % columns));
    // Checks the upper ends only; callers that step back test for row or column 0 themselves.
    const auto indexAt = [&](int row, int column) { return row < rows && column < columns ? indexes[size_t(row * columns + column)] : -1; };
    std::vector<KObjTableCellRange> all(indexes.size());
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            KObjTableCellRange &area = all[size_t(row * columns + column)];
            const int index = indexAt(row, column);
            area = { row, row + 1, column, column + 1 };
            if (index < 0)
                continue;
            // Slots are filled row by row, so the neighbours to the left and above are finished
            // and their area can be copied. Only the first slot of a merged cell has to walk.
            if (column > 0 && indexAt(row, column - 1) == index) {
                area = *(&area - 1);
                continue;
            }
            if (row > 0 && indexAt(row - 1, column) == index) {
                area = *(&area - columns);
                continue;
            }
            while (indexAt(area.endRow, column) == index)
                ++area.endRow;
            while (indexAt(row, area.endCol) == index)
                ++area.endCol;
        }
    }
    return m_areas = std::make_shared<const std::vector<KObjTableCellRange>>(std::move(all));
}

// Of a merged cell's slots, the top left one speaks for all. Null outside the grid.
CellModel *TableGraphic::cellAt(int row, int column) const
{
    const KObjTableCellRange area = this->area(row, column);
    return slot(area.firstRow, area.firstCol);
}

bool TableGraphic::find(const AbstractModel *cell, int *row, int *column) const
{
    // This is the place among the children, from which row and column follow; the cell's own
    // getIndex() is the number that merged slots share.
    const int index = cell && cell->getParent() == this ? cell->AbstractModel::getIndex() : -1;
    if (index < 0 || getColCount() <= 0)
        return false;
    *row = index / getColCount();
    *column = index % getColCount();
    return true;
}

std::vector<CellModel *> TableGraphic::cellsIn(const KObjTableCellRange &range) const
{
    std::vector<CellModel *> cells;
    for (int row = range.firstRow; row < range.endRow; ++row) {
        for (int column = range.firstCol; column < range.endCol; ++column) {
            const KObjTableCellRange area = this->area(row, column);
            CellModel *cell = slot(area.firstRow, area.firstCol);
            // Takes a merged cell once, at its first slot inside the range, even if it begins
            // outside: a cell over rows 0 and 1 is met at row 1 when the range starts there.
            if (cell && row == std::max(area.firstRow, range.firstRow) && column == std::max(area.firstCol, range.firstCol))
                cells.push_back(cell);
        }
    }
    return cells;
}

std::vector<drawing::AbstractTextFrame *> TableGraphic::textsIn(const KObjTableCellRange &range) const
{
    std::vector<drawing::AbstractTextFrame *> texts;
    for (CellModel *cell : cellsIn(range))
        texts.push_back(cell->makeTextFrame());
    return texts;
}

// Grows until a pass changes nothing, because a grown range may cut another merged cell. Say one
// covers rows 0 and 1 of column 0, another columns 1 and 2 of row 1: from row 0, columns 0 and 1,
// the first pass adds row 1 and the second adds column 2. Looking along the edges is enough, as a
// cell that reaches out must cross one.
KObjTableCellRange TableGraphic::expanded(KObjTableCellRange range) const
{
    for (KObjTableCellRange before = {}; before != range;) {
        before = range;
        for (int row = before.firstRow; row < before.endRow; ++row) {
            range = range.united(area(row, before.firstCol)).united(area(row, before.endCol - 1));
        }
        for (int column = before.firstCol; column < before.endCol; ++column)
            range = range.united(area(before.firstRow, column)).united(area(before.endRow - 1, column));
    }
    return range;
}

// --------------------------------------------------------------------------------------------------------------- style

/// Lines only follow each other, also where sizes from files add up to more than a number holds.
static BordersPos rising(BordersPos borders)
{
    // A running maximum: 0, 50, 30, 80 becomes 0, 50, 50, 80, so no row or column gets a negative
    // size.
    std::partial_sum(borders.begin(), borders.end(), borders.begin(), [](int before, int line) { return std::max(before, line); });
    return borders;
}

void TableGraphic::setRowBorders(BordersPos borders)
{
    borders = rising(std::move(borders));
    // Compared after straightening, so that setting the same grid again logs nothing; the layout
    // is marked as stale in either case.
    if (borders != data().rows)
        edit(ChangeHint::Everything).rows = std::move(borders);
    m_mayHavePictures = true; // readers know the cells before the grid
    markNeedAutoFit();
}

void TableGraphic::setColumnBorders(BordersPos borders)
{
    borders = rising(std::move(borders));
    if (borders != data().columns)
        edit(ChangeHint::Everything).columns = std::move(borders);
    markNeedAutoFit();
}

static const QByteArray &extraAt(const std::vector<QByteArray> &extras, int index)
{
    // Lists may be shorter than the grid. The empty one is static because a reference to it is
    // returned.
    static const QByteArray none;
    return index >= 0 && size_t(index) < extras.size() ? extras[size_t(index)] : none;
}

const QByteArray &TableGraphic::rowExtra(int row) const
{
    return extraAt(data().rowExtras, row);
}

const QByteArray &TableGraphic::columnExtra(int column) const
{
    return extraAt(data().columnExtras, column);
}

void TableGraphic::setExtras(std::vector<QByteArray> rows, std::vector<QByteArray> columns)
{
    TableData &data = edit(0);
    data.rowExtras = std::move(rows);
    data.columnExtras = std::move(columns);
}

// The table's own style object goes before its id, and an empty id means the plain style. Can be
// null when the id is not known, which arrived() relies on.
TableStylePtr TableGraphic::style() const
{
    if (data().style)
        return data().style;
    return TableStyleManager::find(data().styleId.isEmpty() ? QByteArray(TableStyleManager::Plain) : data().styleId);
}

void TableGraphic::setStyle(const QByteArray &id)
{
    // The presentation is looked up only for a table in a frame with an id; otherwise the search
    // goes without one.
    ISlideBase *page = id.isEmpty() || !frame() ? nullptr : getSlideBase(frame());
    setStyle(id, TableStyleManager::find(page ? page->getPresentation() : nullptr, id));
}

void TableGraphic::arrived()
{
    // Its old file may have said otherwise what the new one, or everybody, knows by that id: all tables of a file look alike.
    const QByteArray id = data().styleId;
    // The old style is held here because setStyle replaces the pointer, and it may still be needed
    // below.
    const TableStylePtr before = std::exchange(edit(0).style, nullptr);
    setStyle(id);
    // Only when the id is found neither in the new presentation nor among the general styles is
    // the old style brought along.
    if (before && !style())
        setStyle(id, TableStyleManager::broughtTo(getSlideBase(frame())->getPresentation(), *before));
}

void TableGraphic::setStyle(const QByteArray &id, TableStylePtr style)
{
    TableData &data = edit(ChangeHint::Everything | ChangeHint::Theme);
    data.styleId = id;
    data.style = std::move(style);
}

void TableGraphic::setOptions(unsigned options)
{
    if (options != data().options)
        edit(ChangeHint::Everything | ChangeHint::Theme).options = options;
}

void TableGraphic::setBackground(const drawing::Fill &fill)
{
    edit(ChangeHint::Fill).background = fill;
}

void TableGraphic::setEffects(const drawing::EffectList &effects)
{
    notifyModelChanging(ChangeHint::Effects);
    edit(ChangeHint::Effects).effects = effects;
}

// -------------------------------------------------------------------------------------------------------------- layout

double TableGraphic::shownX(double x) const
{
    // Mirrors within the table's width, in twips: at a width of 10000, 3000 becomes 7000, and
    // applying it twice gives x again. The width is rounded as in setLayout, so the last border
    // lands on 0.
    return uses(RightToLeft) ? std::round(double(columnBorders().back()) / EmuPerTwip) - x : x;
}

// Rows come measured in twips, columns are converted from EMU. Each position is rounded by itself,
// not each width, so errors do not pile up along the table.
void TableGraphic::setLayout(std::vector<int> rows)
{
    m_rowPositions = std::move(rows);
    m_columnPositions.clear();
    for (const int position : data().columns)
        m_columnPositions.push_back(int(std::lround(double(position) / EmuPerTwip)));
    m_needsLayout = false;
}

// A hint made up only of fill, outline, effects or structure bits answers false, which spares
// measuring all texts again.
bool TableGraphic::changesTexts(unsigned hint)
{
    constexpr unsigned CellLooks = ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects, Selection = ChangeHint::Structure;
    return hint & (ChangeHint::Everything | ChangeHint::Theme) & ~(CellLooks | Selection);
}

// For changes that may touch the grid or many cells: with the list empty, rowsLack() reports all
// rows as unknown, and the areas are worked out anew.
void TableGraphic::markNeedAutoFit()
{
    m_needsLayout = true;
    m_rowsLack.clear();
    m_areas.reset();
}

// For a change inside one cell: the other rows keep their measured values and the areas stay, as
// the grid is the same. An empty list needs no mark, since it already stands for -1 everywhere.
void TableGraphic::markNeedAutoFit(const CellModel *cell)
{
    int row = 0, column = 0;
    m_needsLayout = true;
    m_mayHavePictures |= cell->fill().type() == drawing::FillPicture;
    if (find(cell, &row, &column) && size_t(row) < m_rowsLack.size())
        m_rowsLack[size_t(row)] = -1; // rows that share a merged cell are looked at anyway
}

std::vector<int> TableGraphic::rowsLack() const
{
    return m_rowsLack.empty() ? std::vector<int>(size_t(getRowCount()), -1) : m_rowsLack;
}

void TableGraphic::notifyModelChanged(unsigned hint)
{
    // Thousands of texts change one by one: each cell has told before whether it has a picture.
    const bool isTextOfCell = hint & ChangeHint::Text;
    m_mayHavePictures |= changesTexts(hint) || (hint & ChangeHint::Fill && !isTextOfCell);
    m_needsLayout |= bool(hint & ChangeHint::Text);
    if (changesTexts(hint)) {
        markNeedAutoFit();
        // Cells remember their heights, so these must be dropped as well, or the new layout would
        // build on old ones.
        for (AbstractModel *child : children())
            static_cast<CellModel *>(child)->forgetHeight();
    }
    AbstractAtomModel::notifyModelChanged(hint);
}

void TableGraphic::ensureLayout()
{
    // rect() is called for the layout it brings about, not for its result. Without an active
    // visual the table stays marked, and callers have to reckon with that.
    AbstractVisual *visual = m_needsLayout ? getActiveVisual() : nullptr;
    if (visual)
        visual->rect();
}

QSizeF TableGraphic::sizeOf(const CellModel *cell) const
{
    int row = 0, column = 0;
    if (!find(cell, &row, &column))
        return {};
    const KObjTableCellRange area = this->area(row, column);
    const auto between = [](const std::vector<int> &lines, int first, int end) { return lines[size_t(end)] - lines[size_t(first)]; };
    const double width = between(columnBorders(), area.firstCol, area.endCol);
    // In EMU. While the layout is stale the stored borders serve; afterwards the measured rows do,
    // which can be taller, converted from twips: 300 twips are 190500 EMU.
    return QSizeF(width, m_needsLayout ? between(rowBorders(), area.firstRow, area.endRow) : between(m_rowPositions, area.firstRow, area.endRow) * EmuPerTwip);
}

void TableGraphic::notePictureRooms()
{
    // The flag is cleared and set again by the first picture found, so tables without pictures
    // skip the walk next time.
    for (AbstractModel *child : std::exchange(m_mayHavePictures, false) ? children() : std::vector<AbstractModel *>()) {
        auto *cell = static_cast<CellModel *>(child);
        if (cell->fill().type() != drawing::FillPicture)
            continue;
        m_mayHavePictures = true;
        // A size noted earlier stays, so that several changes in a row still compare with the size
        // before the first one.
        if (!cell->pictureRoom().isEmpty())
            continue;
        ensureLayout();
        cell->setPictureRoom(sizeOf(cell));
    }
}

void TableGraphic::fitPictures()
{
    constexpr double Unseen = 0.005;
    const auto isNear = [](const drawing::RelativeRectangle &a, const drawing::RelativeRectangle &b) {
        return std::max({ std::abs(a.left - b.left), std::abs(a.top - b.top), std::abs(a.right - b.right), std::abs(a.bottom - b.bottom) }) < Unseen;
    };
    for (AbstractModel *child : std::exchange(m_mayHavePictures, false) ? children() : std::vector<AbstractModel *>()) {
        auto *cell = static_cast<CellModel *>(child);
        drawing::Fill picture = cell->fill();
        const bool isPicture = picture.type() == drawing::FillPicture;
        m_mayHavePictures |= isPicture;
        // The remembered size is replaced even where the picture is left alone below, so the next
        // change starts from the present one.
        const QSizeF before = cell->pictureRoom(), now = isPicture ? sizeOf(cell) : QSizeF();
        cell->setPictureRoom(now);
        if (!isPicture || !picture.isStretched() || before.isEmpty() || before == now)
            continue;
        // Works out how the picture would have been fitted to the old size. If its rectangles
        // differ from that by 0.005 or more on a side, it was placed otherwise and stays as it is.
        drawing::Fill usual = picture;
        drawing::fitIntoCell(usual, before);
        if (!isNear(usual.sourceRectangle(), picture.sourceRectangle()) || !isNear(usual.stretchRectangle(), picture.stretchRectangle()))
            continue;
        drawing::fitIntoCell(picture, now);
        cell->setFill(picture);
    }
}

void TableGraphic::onSelfAfterTransaction(ZavTransactionType type)
{
    // Sizes noted for pictures belong to the state just left, and fitting against them would
    // distort the pictures.
    if (type != TransactionCommitting) { // cells have got back other sizes
        for (AbstractModel *child : children())
            static_cast<CellModel *>(child)->setPictureRoom({});
        m_mayHavePictures = true;
        markNeedAutoFit();
        return;
    }
    if (isFree() || !frame())
        return;
    // Has to come before fitPictures, which asks sizeOf for the measured rows.
    ensureLayout();
    fitPictures();
    // No visual may have been there to measure, or fitting may have made the layout stale again;
    // the frame then keeps its size.
    if (m_needsLayout || m_rowPositions.empty())
        return;
    const QSizeF size = QSizeF(m_columnPositions.back(), m_rowPositions.back()) * EmuPerTwip;
    const QSizeF now = frame()->extents();
    // What a file says is close enough as long as nobody changes the table.
    if (std::abs(size.width() - now.width()) <= 2 * EmuPerTwip && std::abs(size.height() - now.height()) <= 2 * EmuPerTwip)
        return;
    // The frame goes first, as the connectors are to follow its new outline.
    frame()->setExtents(size);
    KConnectHelper2::UpdateAllConnections(frame());
}

TableChange::TableChange(TableGraphic *table)
    : m_table(table)
{
    // Must happen while the grid is still the old one, since fitPictures later compares with these
    // sizes.
    m_table->notePictureRooms();
    m_table->notifyModelChanging(ChangeHint::Everything);
    m_wasLater = m_table->setLaidOutLater(true); // else for each cell
}

TableChange::~TableChange()
{
    // The former setting returns, not simply false: an inner change that ends within an outer one
    // must leave the layout postponed.
    m_table->setLaidOutLater(m_wasLater);
    m_table->markNeedAutoFit();
    m_table->notifyModelChanged(ChangeHint::Everything);
}

}
