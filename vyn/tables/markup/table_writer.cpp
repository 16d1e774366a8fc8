/*
 * Writes the TableGraphic of a frame as a:tbl: properties, grid, then the rows with their cells.
 * Each place of the grid gets its own a:tc, also those covered by a merged cell. Raw parts put
 * aside by the reader are written back at their places; for this c.raw points to those of the
 * table, and within a cell to those of the cell, and is put back afterwards. Row heights may come
 * from the layout instead of the model when only those fit the frame.
 */
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/markup/dml.h"
#include "core/markup/dml_names.h"
#include "core/markup/kept_apart.h"
#include "vyn/tables/markup/table_markup.h"
#include "vyn/tables/markup/table_names.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"

#include <algorithm>
#include <cmath>

using namespace dml;

namespace objtable {

namespace {

class TableWriter {
public:
    TableWriter(WriteContext &context, const TableGraphic *table)
        : c(context)
        , m_table(table)
        , m_look(table)
    {
    }
    void write();

private:
    void writeProperties();
    void writeCell(int row, int column);
    void writeCellLook(int row, int column);
    drawing::Outline lineOf(CellPart part, int row, int column) const;

    WriteContext &c;
    const TableGraphic *m_table;
    const TableProperties m_look;
};

void TableWriter::writeProperties()
{
    c.xml.start("a:tblPr");
    for (const auto &[name, option] : kOptionNames) {
        if (m_table->uses(option))
            c.xml.attribute(name, true);
    }
    // Fill, effects and style come in the order that the format prescribes, and what was kept from
    // the file follows them.
    if (!m_table->background().isNull())
        writeFill(c, m_table->background());
    if (!m_table->effects().isNull())
        writeEffects(c, m_table->effects());
    if (!m_table->styleId().isEmpty()) {
        c.xml.start("a:tableStyleId");
        c.xml.text(QString::fromLatin1(m_table->styleId()));
        c.xml.end();
        const TableStylePtr style = m_table->style();
        // The file gets only the id here. The definition has to be written elsewhere, so a host
        // that is a TableStyleKeeper hears which style was used; with any other host this is left
        // out.
        auto *keeper = style ? dynamic_cast<TableStyleKeeper *>(c.host) : nullptr;
        if (keeper)
            keeper->keepTableStyle(*style);
    }
    writeKept(c, "tblPr");
    c.xml.end();
}

/// Some programs draw the line before a cell also behind it, and the one above also below, where the cell leaves those to the style.
drawing::Outline TableWriter::lineOf(CellPart part, int row, int column) const
{
    const CellModel *cell = m_table->slot(row, column);
    // Only right and bottom lines are concerned. If a cell has its own left line but no right one,
    // the right line that the style shows is written out with it; if the look has none, the cell's
    // own empty line is returned.
    const bool isOpposite = (part == RightLine && cell->hasLine(LeftLine)) || (part == BottomLine && cell->hasLine(TopLine));
    LineProp shown;
    if (cell->hasLine(part) || !isOpposite || !m_look.line(part, row, column, shown))
        return cell->line(part);
    return shown.outline;
}

void TableWriter::writeCellLook(int row, int column)
{
    const CellModel *cell = m_table->slot(row, column);
    const VynObjTableTextFrame *text = cell->textFrame();
    xml::Writer &out = c.xml;
    out.start("a:tcPr");
    if (text) {
        // Margins that were never set are left out, so that they are still unset when the file is
        // read again.
        if (text->testTextInsetLeft())
            out.attribute("marL", text->textInsetLeft());
        if (text->testTextInsetRight())
            out.attribute("marR", text->textInsetRight());
        if (text->testTextInsetTop())
            out.attribute("marT", text->textInsetTop());
        if (text->testTextInsetBottom())
            out.attribute("marB", text->textInsetBottom());
        if (text->verticalType() != drawing::TextVerticalType::Horizontal)
            out.attribute("vert", kVerticals[int(text->verticalType())]);
        if (text->textAnchorType() != drawing::TextAnchoringType::Top)
            out.attribute("anchor", kAnchors[int(text->textAnchorType())]);
        if (text->textAnchorCenter())
            out.attribute("anchorCtr", true);
        if (text->horOverflow() != drawing::TextHorOverflowEnum::Overflow)
            out.attribute("horzOverflow", kHorOverflows[int(text->horOverflow())]);
    }
    for (const auto &[name, part] : kLineNames) {
        // The number has to be the one under which the reader kept the parts of this line.
        const KeptApart apart(c, QByteArray::number(part));
        if (const drawing::Outline line = lineOf(part, row, column); !line.isNull())
            writeOutline(c, name, line);
    }
    // This has to stand between the lines and the fill, and is therefore kept apart from the rest
    // under "tcPr".
    writeKept(c, "cell3D");
    if (cell->hasFill())
        writeFill(c, cell->fill());
    writeKept(c, "tcPr");
    out.end();
}

void TableWriter::writeCell(int row, int column)
{
    const CellModel *cell = m_table->slot(row, column);
    const KObjTableCellRange area = m_table->area(row, column);
    c.xml.start("a:tc");
    // Spans are repeated along the edge of a merged cell. For one of 2 by 2, the first place has
    // rowSpan and gridSpan, the one to its right rowSpan and hMerge, the one below gridSpan and
    // vMerge, and the last one hMerge and vMerge.
    if (area.firstRow == row && area.rowCount() > 1)
        c.xml.attribute("rowSpan", area.rowCount());
    if (area.firstCol == column && area.colCount() > 1)
        c.xml.attribute("gridSpan", area.colCount());
    if (area.firstCol < column)
        c.xml.attribute("hMerge", true);
    if (area.firstRow < row)
        c.xml.attribute("vMerge", true);
    VynObjTableTextFrame *text = cell->textFrame();
    if (text) {
        c.isInCell = true;
        writeTextBody(c, "a:txBody", text);
        c.isInCell = false;
    } else {
        // Other programs look for the format of the paragraph's end, also in covered cells.
        c.xml.start("a:txBody").empty("a:bodyPr").empty("a:lstStyle").start("a:p").empty("a:endParaRPr");
        c.xml.end();
        c.xml.end();
    }
    // From here writeKept() finds the parts of this cell; the table's are back before the next
    // cell begins.
    const zav::RawParts *const outer = std::exchange(c.raw, &const_cast<CellModel *>(cell)->getAtom(0)->rawParts());
    writeCellLook(row, column);
    writeKept(c, "tc");
    c.raw = outer;
    c.xml.end();
}

/// Rows grow with their texts, and so does the frame. Other programs believe the heights of the rows.
static BordersPos toldRows(const TableGraphic *table)
{
    const BordersPos &own = table->rowBorders();
    const double height = table->frame() ? table->frame()->extents().height() : 0;
    // Two twips of difference are allowed, as the layout counts in twips and the model in EMU.
    const auto isFrame = [height](double bottom) { return std::abs(bottom - height) <= 2 * EmuPerTwip; };
    if (isFrame(double(own.back())))
        return own;
    const_cast<TableGraphic *>(table)->ensureLayout(); // nobody may have painted it since the last change was undone
    const std::vector<int> &shown = table->rowPositions();
    // Positions of the layout count only if there are as many as borders and the last one meets
    // the frame's height. Otherwise the model's own heights are written, even though they don't
    // fit.
    if (shown.size() != own.size() || !isFrame(shown.back() * EmuPerTwip))
        return own;
    BordersPos rows = own;
    std::transform(shown.begin(), shown.end(), rows.begin(), [](int position) { return position * int(EmuPerTwip); });
    return rows;
}

void TableWriter::write()
{
    const zav::RawParts *const outer =
        std::exchange(c.raw, &const_cast<TableGraphic *>(m_table)->getAtom(0)->rawParts());
    c.xml.start("a:tbl");
    writeProperties();
    c.xml.start("a:tblGrid");
    // Without a file the page is only compared: whether somebody has seen the rows is no change.
    const BordersPos &columns = m_table->columnBorders(), rows = c.package ? toldRows(m_table) : m_table->rowBorders();
    for (int column = 0; column < m_table->getColCount(); ++column) {
        // Borders are running sums, so a width is the difference of two neighbours: 0, 300, 700
        // gives 300 and 400.
        c.xml.start("a:gridCol").attribute("w", columns[size_t(column) + 1] - columns[size_t(column)]);
        c.xml.raw(m_table->columnExtra(column));
        c.xml.end();
    }
    c.xml.end();
    for (int row = 0; row < m_table->getRowCount(); ++row) {
        c.xml.start("a:tr").attribute("h", rows[size_t(row) + 1] - rows[size_t(row)]);
        for (int column = 0; column < m_table->getColCount(); ++column)
            writeCell(row, column);
        c.xml.raw(m_table->rowExtra(row));
        c.xml.end();
    }
    c.xml.end();
    c.raw = outer;
}

}

bool writeTable(WriteContext &c, drawing::AbstractShape *frame)
{
    const auto *table = dynamic_cast<const TableGraphic *>(frame->getGraphicData());
    if (table)
        TableWriter(c, table).write();
    return table;
}

}
