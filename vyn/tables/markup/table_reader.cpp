/*
 * Turns the markup of a table into a TableGraphic on its frame, and registers reader and writer
 * for such content. KTableAcceptor takes properties, grid and rows in the order they come and
 * gathers borders, extras and cells in lists of its own. The table gets borders and extras after
 * the last element, and only then are merged cells joined, because that needs the complete grid.
 * Styles named by id are looked up among those of the file, which a cache keeps between tables.
 * Unknown children of properties and cells are put aside as raw parts, which the table or the cell
 * holds afterwards.
 */
#include "core/base/budget.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/markup/dml.h"
#include "core/markup/dml_names.h"
#include "core/markup/kept_apart.h"
#include "core/markup/package.h"
#include "core/markup/published_markup.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/markup/table_markup.h"
#include "vyn/tables/markup/table_names.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/registration.h"

using namespace dml;
using drawing::AbstractShape;

namespace objtable {

namespace {

// Far beyond what anybody can read on a slide; markup of some kilobytes may ask for millions.
constexpr size_t kMostColumns = 1000, kMostCells = 50000;

/// Those that came with the file. They count before our own of the same id.
TableStyles readFileStyles(const ReadContext &c, const AbstractShape *frame)
{
    // The list of styles is found in two steps: from the package to its main document, and from
    // there to the styles. Where the package or one of the relationships is missing, the set stays
    // empty.
    const opc::Relationship *main = c.package ? c.package->relationships({}).first("officeDocument") : nullptr;
    const opc::Relationship *way = main ? c.package->relationships(main->target).first("tableStyles") : nullptr;
    TableStyles styles = way ? readTableStyles(c, way->target) : TableStyles();
    if (!c.pictures || !drawing::linkFolderOf(c.pictures->pictureStore()).isMoving())
        return styles;
    // In another presentation, its own count, as they will when that is opened again.
    for (const TableStylePtr &usual : TableStyleManager::all())
        styles.remove(usual->id.toUpper());
    ISlideBase *page = getSlideBase(frame);
    const TableStyles own = TableStyleManager::stylesOf(page ? page->getPresentation() : nullptr);
    for (const TableStylePtr &style : own)
        styles.insert(style->id, style);
    return styles;
}

// With a cache the whole set is read at the first request and serves the later ones; without a
// cache it is read again at each call. Ids are compared in upper case, so files may write them
// either way.
TableStylePtr fileStyle(ReadContext &c, const AbstractShape *frame, const QByteArray &id)
{
    if (!c.cache)
        return readFileStyles(c, frame).value(id.toUpper());
    auto &kept = c.cache->graphics[QStringLiteral("tableStyles")];
    if (!kept)
        kept = std::make_shared<TableStyles>(readFileStyles(c, frame));
    return static_cast<const TableStyles *>(kept.get())->value(id.toUpper());
}

/// The a:extLst on which the reader stands.
QByteArray readExtras(ReadContext &c)
{
    return publishedMarkup(c.xml.fragment());
}

/// The same of an element, which is read to its end.
QByteArray extrasInside(ReadContext &c)
{
    QByteArray extras;
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "extLst"_x)
            extras = readExtras(c);
    }
    return extras;
}

// The reader gives names without their prefix, while the list has "a:lnL", so the first two
// characters are skipped before comparing. NoLine tells the caller that the element is something
// else.
CellPart lineOf(uint64_t name)
{
    constexpr size_t Prefix = 2;
    for (const auto &line : kLineNames) {
        if (xml::nameCode(line.name + Prefix) == name)
            return line.line;
    }
    return NoLine;
}

// A place in the grid with what the file claims for it. isCovered means that a merged cell may
// take the place; merge() clears it once one has.
struct FileCell {
    CellModel *model;
    int rows, columns;
    bool isCovered;
};

class KTableAcceptor {
public:
    KTableAcceptor(ReadContext &context, AbstractShape *frame)
        : c(context)
        , m_table(adopt<TableGraphic>(frame, new TableGraphic))
    {
    }
    void read();

private:
    void readProperties();
    void readRow();
    /// Nobody could write in a table that has none.
    void ensureColumn();
    void addCell();
    void readCell(FileCell &cell);
    void readCellLook(CellModel *cell);
    KObjTableCellRange coveredBy(size_t cell) const;
    void merge();
    void leaveOut();

    ReadContext &c;
    TableGraphic *m_table;
    // Both begin with 0 and hold running sums, so they have one entry more than there are rows or
    // columns. Widths of 300 and 400 give 0, 300, 700, and size() - 1 is the count.
    BordersPos m_rows { 0 }, m_columns { 0 };
    std::vector<QByteArray> m_rowExtras, m_columnExtras;
    // Row by row without gaps: the place at (row, column) has the index row * columns + column.
    // readRow() fills up short rows to keep this true.
    std::vector<FileCell> m_cells;
};

void KTableAcceptor::readProperties()
{
    unsigned used = 0;
    for (const auto &[name, option] : kOptionNames)
        used |= c.xml.boolean(xml::nameCode(name)) ? unsigned(option) : 0u;
    m_table->setOptions(used);
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "tableStyleId"_x: {
            constexpr int Longest = 100;
            const Budget::Use alone(nullptr); // others may write a novel there, and take the room of people's own words
            const QByteArray id = c.xml.text().trimmed().left(Longest).toLatin1();
            // The id is passed on even when no style was found for it, so that the name from the
            // file isn't lost with the look.
            m_table->setStyle(id, fileStyle(c, m_table->frame(), id));
            break;
        }
        case "tableStyle"_x: {
            // Here the style itself stands in the table instead of its id. If it can't be read,
            // the table is left with an empty id and no style.
            const TableStylePtr style = readOwnTableStyle(c);
            m_table->setStyle(style ? style->id : QByteArray(), style);
            break;
        }
        case "effectLst"_x:
            m_table->setEffects(readEffects(c));
            break;
        default:
            if (isFill(c.xml))
                m_table->setBackground(readFill(c));
            else
                keepElement(c, "tblPr");
        }
    }
}

void KTableAcceptor::readCellLook(CellModel *cell)
{
    VynObjTableTextFrame *text = cell->makeTextFrame();
    const std::pair<uint64_t, void (drawing::AbstractTextFrameProperty::*)(int)> insets[] = {
        { "marL"_x, &drawing::AbstractTextFrameProperty::setTextInsetLeft },
        { "marT"_x, &drawing::AbstractTextFrameProperty::setTextInsetTop },
        { "marR"_x, &drawing::AbstractTextFrameProperty::setTextInsetRight },
        { "marB"_x, &drawing::AbstractTextFrameProperty::setTextInsetBottom }
    };
    // Only margins that the file names are set; the others stay unset, and the writer asks for
    // just that before it writes them. The value is limited before it becomes an int, as a huge
    // number wouldn't fit.
    for (const auto &[name, set] : insets) {
        if (c.xml.has(name))
            (text->*set)(int(std::clamp(length(c.xml, name), -1e8, 1e8)));
    }
    if (c.xml.has("anchor"_x))
        text->setTextAnchorType(named(c.xml, "anchor"_x, kAnchors, drawing::TextAnchoringType::Top));
    if (c.xml.has("anchorCtr"_x))
        text->setTextAnchorCenter(c.xml.boolean("anchorCtr"_x));
    if (c.xml.has("vert"_x))
        text->setVerticalType(named(c.xml, "vert"_x, kVerticals, drawing::TextVerticalType::Horizontal));
    if (c.xml.has("horzOverflow"_x))
        text->setHorOverflow(named(c.xml, "horzOverflow"_x, kHorOverflows, drawing::TextHorOverflowEnum::Overflow));
    for (xml::Children child(c.xml); child.next();) {
        const CellPart part = lineOf(c.xml.name());
        if (part != NoLine) {
            // Each line has its parts kept under its own number, or those of the left line could
            // end up in the right one. The writer uses the same numbers to find them.
            const KeptApart apart(c, QByteArray::number(part));
            cell->setLine(part, readOutline(c));
        } else if (isFill(c.xml)) {
            cell->setFill(readFill(c));
        } else { // the relief has its place before the fill
            keepElement(c, c.xml.name() == "cell3D"_x ? "cell3D" : "tcPr");
        }
    }
}

void KTableAcceptor::readCell(FileCell &cell)
{
    zav::RawParts kept;
    // While the cell is read, unknown elements are collected in its own parts. The former target
    // has to come back afterwards, or what follows the cell would go to a local object that no
    // longer exists.
    zav::RawParts *const outer = std::exchange(c.raw, &kept);
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "txBody"_x:
            readTextBody(c, cell.model->makeTextFrame());
            break;
        case "tcPr"_x:
            readCellLook(cell.model);
            break;
        default:
            keepElement(c, "tc");
        }
    }
    c.raw = outer;
    if (!kept.parts().empty())
        cell.model->getAtom(0)->setRawParts(std::move(kept));
}

// Called before each row and once more at the end, so it also serves a table without rows. A size
// of 1 means that there is only the leading 0 and no column yet.
void KTableAcceptor::ensureColumn()
{
    constexpr int Width = 1828800;
    if (m_columns.size() > 1)
        return;
    m_columns.push_back(Width);
    m_columnExtras.emplace_back();
}

// Each cell starts with an index of its own, which makes it a cell by itself until merge() gives
// it the index of another.
void KTableAcceptor::addCell()
{
    CellModel *cell = adopt<CellModel>(m_table, new CellModel);
    cell->setIndex(m_table->newIndex());
    m_cells.push_back({ cell, 1, 1, false });
}

void KTableAcceptor::readRow()
{
    ensureColumn();
    m_rows.push_back(m_rows.back() + int(std::clamp(length(c.xml, "h"_x), 0.0, 1e8)));
    m_rowExtras.emplace_back();
    size_t column = 0;
    const size_t columns = m_columns.size() - 1;
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "extLst"_x)
            m_rowExtras.back() = readExtras(c);
        // Cells beyond the grid are passed over, as one more in a row would shift the places of
        // all rows after it.
        if (c.xml.name() != "tc"_x || column >= columns)
            continue;
        addCell();
        ++column;
        FileCell &cell = m_cells.back();
        // A missing span counts as 1, and so does 0 or a negative one. These are only claims so
        // far: coveredBy() decides how much of them is granted.
        cell.rows = int(std::clamp<int64_t>(c.xml.integer("rowSpan"_x, 1), 1, 10000));
        cell.columns = int(std::clamp<int64_t>(c.xml.integer("gridSpan"_x, 1), 1, 10000));
        cell.isCovered = c.xml.boolean("hMerge"_x) || c.xml.boolean("vMerge"_x);
        readCell(cell);
    }
    // A row with fewer cells than columns gets empty ones at its end. With 3 columns and 2 cells
    // in the file, one is added here.
    for (; column < columns; ++column)
        addCell();
}

// Notes in the cache that the page isn't complete; without a cache nobody is told.
void KTableAcceptor::leaveOut()
{
    if (c.cache)
        c.cache->hasGaps = true;
}

/// As much of what the cell claims as nobody else has.
KObjTableCellRange KTableAcceptor::coveredBy(size_t cell) const
{
    // The index is turned back into a place: with 3 columns, cell 4 is at row 1, column 1.
    const int columns = m_table->getColCount(), row = int(cell) / columns, column = int(cell) % columns;
    const auto isFree = [&](int row, int column) { return m_cells[size_t(row * columns + column)].isCovered; };
    KObjTableCellRange area { row, row + 1, column, column + 1 };
    // The width is settled first, in the cell's own row. Where 3 columns are claimed but only the
    // next place is covered, the area gets 2.
    while (area.colCount() < m_cells[cell].columns && area.endCol < columns && isFree(row, area.endCol))
        ++area.endCol;
    const auto isRowFree = [&] {
        for (int k = area.firstCol; k < area.endCol; ++k) {
            if (!isFree(area.endRow, k))
                return false;
        }
        return true;
    };
    // A row is added only if it is free over the full width found before, so the area stays a
    // rectangle. One place that isn't covered ends the growth.
    while (area.rowCount() < m_cells[cell].rows && area.endRow < m_table->getRowCount() && isRowFree())
        ++area.endRow;
    return area;
}

void KTableAcceptor::merge()
{
    const int rows = m_table->getRowCount(), columns = m_table->getColCount();
    for (size_t i = 0; i < m_cells.size(); ++i) {
        // Places already taken were set to a span of 1 and are skipped here, and so is a covered
        // place that nobody has claimed. The latter keeps its own index and stays a cell by
        // itself.
        if (m_cells[i].isCovered || (m_cells[i].rows == 1 && m_cells[i].columns == 1))
            continue;
        const KObjTableCellRange area = coveredBy(i);
        for (int row = area.firstRow; row < area.endRow; ++row) {
            for (int column = area.firstCol; column < area.endCol; ++column) {
                FileCell &place = m_cells[size_t(row * columns + column)];
                // Sharing the index of the first cell is what makes the places one cell. Clearing
                // isCovered keeps later cells from claiming them again, so two merged cells can't
                // overlap.
                place.model->setIndex(m_cells[i].model->getIndex());
                place.isCovered = false;
                place.rows = place.columns = 1;
            }
        }
    }
    // Only the first place of a merged cell has a text.
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            CellModel *cell = m_table->slot(row, column);
            if (m_table->cellAt(row, column) == cell)
                cell->makeTextFrame();
            else
                cell->removeTextFrame();
        }
    }
}

void KTableAcceptor::read()
{
    m_table->setStyle({}, {}); // one that names none shows lines here, but for whoever made it
    zav::RawParts kept;
    zav::RawParts *const outer = std::exchange(c.raw, &kept);
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "tblPr"_x:
            readProperties();
            break;
        case "tblGrid"_x:
            for (xml::Children column(c.xml); column.next();) {
                if (c.xml.name() != "gridCol"_x)
                    continue;
                // Rows have as many cells as there were columns when they came.
                if (m_columns.size() > kMostColumns || m_rows.size() > 1) {
                    // The size counts the leading 0: after 1000 columns it is 1001, and the next
                    // one ends up here.
                    leaveOut();
                    continue;
                }
                m_columns.push_back(m_columns.back() + int(std::clamp(length(c.xml, "w"_x), 0.0, 1e8)));
                m_columnExtras.push_back(extrasInside(c));
            }
            break;
        case "tr"_x:
            // Checked with the cells this row will add, since readRow() fills it up to the full
            // width. With 1000 columns, 50 rows fit, and the row after them is left out.
            if (m_cells.size() + m_columns.size() - 1 <= kMostCells && m_rows.size() <= kMostCells)
                readRow();
            else
                leaveOut();
            break;
        }
    }
    c.raw = outer;
    ensureColumn();
    // Without any row the table gets one, with a cell for each column. Counting starts at 1
    // because the borders have one entry more than there are columns.
    if (m_rows.size() == 1) {
        constexpr int Height = 370840;
        m_rows.push_back(Height);
        m_rowExtras.emplace_back();
        for (size_t column = 1; column < m_columns.size(); ++column)
            addCell();
    }
    // The lists are moved away here and are not to be used any longer. merge() has to come after
    // this, as it asks the table for its rows and columns.
    m_table->setRowBorders(std::move(m_rows));
    m_table->setColumnBorders(std::move(m_columns));
    m_table->setExtras(std::move(m_rowExtras), std::move(m_columnExtras));
    if (!kept.parts().empty())
        m_table->getAtom(0)->setRawParts(std::move(kept));
    merge();
}

}

void readTable(ReadContext &c, AbstractShape *frame)
{
    KTableAcceptor(c, frame).read();
}

}

void registerTableMarkup()
{
    using namespace objtable;
    registerGraphicData(
        QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/table"), readTable, writeTable);
}
