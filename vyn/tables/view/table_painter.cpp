/*
 * Draws the background, fills and lines of a table in layers. One walk over the grid paints
 * gradients and pictures at once, but gathers solid and patterned cells by look and lines as
 * strokes, which are painted after the walk. Between those two come the darkened selection and the
 * dashed guides, so lines stay visible above both. The gathered cells, strokes and guides are not
 * emptied at the end of paint(), so one object serves one painting, and showWork() has to come
 * before it.
 */
#include "vyn/tables/view/table_painter.h"

#include "core/drawing/outline_painter.h"
#include "core/drawing/theme_agent.h"
#include "core/paint/painter_ext.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/view/table_visual.h"

#include <QPainter>

using namespace drawing;

namespace objtable {

TableRenderer::TableRenderer(const TableVisual *visual, IThemeAgent *theme)
    : m_visual(visual)
    , m_table(visual->table())
    , m_theme(theme)
    , m_look(m_table)
{
}

static FillArea over(const QRectF &rect)
{
    FillArea area;
    area.rect = rect;
    return area;
}

/// Rows of the same width that lie below each other become one area, too.
static QPainterPath pathOfCells(const std::vector<QRectF> &rows)
{
    // The winding rule keeps places filled where rectangles touch or overlap. Rectangles of 0 to
    // 20 and 20 to 40 with the same left and right become one of 0 to 40. A row is compared with
    // the latest area only, so two separate columns of one colour stay in pieces.
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    QRectF area;
    for (const QRectF &row : rows) {
        if (row.left() == area.left() && row.right() == area.right() && qAbs(area.bottom() - row.top()) < 1e-6) {
            area.setBottom(row.bottom());
            continue;
        }
        if (!area.isNull())
            path.addRect(area);
        area = row;
    }
    // The loop adds an area when the next one begins, so the last is still waiting here.
    path.addRect(area);
    return path;
}

void TableRenderer::paint(QPainter *painter)
{
    paintBackground(painter);
    for (int row = 0; row < m_table->getRowCount(); ++row) {
        for (int column = 0; column < m_table->getColCount(); ++column) {
            // Every place of a merged cell gives the same area. Only its upper left place goes on,
            // so the cell is filled and lined once.
            const KObjTableCellRange area = m_table->area(row, column);
            if (area.firstRow != row || area.firstCol != column)
                continue;
            paintFill(painter, area);
            addLines(area);
        }
    }
    for (const auto &[look, cells] : m_sameCells)
        fillPath(painter, pathOfCells(cells.places), cells.fill, over(m_visual->rect()));
    // Black at 77 of 255, about 30 percent, so the fills still show through.
    if (!m_highlight.isEmpty())
        painter->fillRect(m_visual->cellRect(m_highlight), QColor(0, 0, 0, 77));
    if (!m_guides.isEmpty()) {
        QPen pen = zpt::PainterFactory::hairLinePen(QColor(0xA0, 0xA0, 0xA0));
        pen.setDashPattern({ 2, 2 });
        painter->strokePath(m_guides, pen);
    }
    // Edges first, then diagonals above them. The comparison needs both diagonals to stand behind
    // the four edges in CellPart.
    for (const bool diagonals : { false, true }) {
        for (const CellOutlineRenderModel &stroke : m_strokes) {
            if ((stroke.part >= DownDiagonal) == diagonals)
                strokeOutline(painter, pathOf(stroke), stroke.line, fillBrush(painter, stroke.line.fill(), over(m_visual->rect())));
        }
    }
}

void TableRenderer::paintBackground(QPainter *painter)
{
    // The table's own fill goes first, then the fill of its style, then the theme fill to which
    // the style refers. Index 0 means no reference. The colour of the reference goes along with
    // the theme fill.
    const TableStylePtr style = m_table->style();
    Fill fill = m_table->background();
    SchemeColorInterpreter colors = m_theme->colorInterpreter();
    if (fill.isNull() && style)
        fill = style->background;
    if (fill.isNull() && style && style->backgroundReference.index()) {
        fill = m_theme->fillAt(int(style->backgroundReference.index()));
        colors = colors.withPhColor(style->backgroundReference.color());
    }
    QPainterPath whole;
    whole.addRect(m_visual->rect());
    fillPath(painter, whole, FillFetcher(colors, fill), over(m_visual->rect()));
}

/// Joined with the one at its left: large tables have thousands.
static void addCell(std::vector<QRectF> &cells, const QRectF &cell)
{
    // Only the latest rectangle is compared, which suits a walk along each row: 0 to 50 and 50 to
    // 80 become 0 to 80. Top and bottom must be equal, so cells of different height stay apart.
    QRectF *last = cells.empty() ? nullptr : &cells.back();
    if (last && last->top() == cell.top() && last->bottom() == cell.bottom() && qAbs(last->right() - cell.left()) < 1e-6)
        last->setRight(cell.right());
    else
        cells.push_back(cell);
}

void TableRenderer::paintFill(QPainter *painter, const KObjTableCellRange &area)
{
    const TableProperties::Fill look = m_look.fill(area.firstRow, area.firstCol);
    Fill fill = look.own;
    SchemeColorInterpreter colors = m_theme->colorInterpreter();
    if (fill.isNull() && look.reference.index()) {
        fill = m_theme->fillAt(int(look.reference.index()));
        colors = colors.withPhColor(look.reference.color());
    }
    const QRectF cell = m_visual->cellRect(area);
    // One picture may lie under all cells that have it.
    const bool isShared = fill.type() == FillPicture && !fill.isStretched();
    const FillFetcher fetcher(colors, fill);
    if (fetcher.type() == FillSolid || fetcher.type() == FillPattern) {
        const PatternFillFetcher pattern(fetcher);
        const bool isPlain = fetcher.type() == FillSolid;
        // The first number is 0 for a solid fill and one more than the pattern's number otherwise,
        // so a pattern numbered 0 cannot fall together with a solid colour. Opaque red gives { 0,
        // 0xffff0000, 0 }.
        CellFillRenderModel &same = m_sameCells[{ isPlain ? 0 : 1 + uint32_t(pattern.pattern()), fetcher.fillColor().rgba(),
            isPlain ? 0 : pattern.background().rgba() }];
        if (same.places.empty())
            same.fill = fetcher;
        return addCell(same.places, cell);
    }
    // What is neither solid nor a pattern is painted right away. A gradient or a stretched picture
    // spans its own cell, a picture that is not stretched is laid out over the whole table.
    QPainterPath path;
    path.addRect(cell);
    fillPath(painter, path, fetcher, over(isShared ? m_visual->rect() : cell));
}

// --------------------------------------------------------------------------------------------------------------- lines

OutlineFetcher TableRenderer::look(const LineProp &line) const
{
    const SchemeColorInterpreter colors = m_theme->colorInterpreter();
    if (!line.isReference())
        return OutlineFetcher(colors, line.outline);
    return OutlineFetcher(colors.withPhColor(line.reference.color()), m_theme->lineAt(int(line.reference.index())));
}

/// The left and upper cells draw what lies between two, the cells at the edge what lies there.
void TableRenderer::addLines(const KObjTableCellRange &area)
{
    // Looked up place by place, since a merged cell can have several neighbours along one side,
    // each with another line.
    for (int column = area.firstCol; column < area.endCol; ++column) {
        if (area.firstRow == 0)
            addLine(TopLine, 0, column);
        addLine(BottomLine, area.endRow - 1, column);
    }
    for (int row = area.firstRow; row < area.endRow; ++row) {
        if (area.firstCol == 0)
            addLine(LeftLine, row, 0);
        addLine(RightLine, row, area.endCol - 1);
    }
    // A diagonal crosses the whole merged area, so it bypasses addLine() and is neither joined nor
    // replaced by a guide.
    for (const CellPart part : { DownDiagonal, UpDiagonal }) {
        LineProp line;
        if (m_look.line(part, area.firstRow, area.firstCol, line) && look(line).isVisible())
            m_strokes.push_back({ part, area, look(line) });
    }
}

void TableRenderer::addLine(CellPart part, int row, int column)
{
    LineProp line;
    if (!m_look.line(part, row, column, line))
        return addGuide(part, row, column);
    const OutlineFetcher fetcher = look(line);
    if (!fetcher.isVisible())
        return addGuide(part, row, column);
    const bool isAcross = part == TopLine || part == BottomLine;
    const int along = isAcross ? row : column, begin = isAcross ? column : row;
    size_t index = m_strokes.size();
    // Bottom lines of row 2 at columns 0 and 1: the first is filed as ending at 1, the second
    // begins at 1, finds it and extends it to 2. The map is needed because strokes of other rows
    // and columns come in between.
    if (const auto before = m_ends.find({ part, along, begin }); before != m_ends.end()) {
        const OutlineFetcher &other = m_strokes[before->second].line;
        // Strokes with a gradient or picture would show another part of it.
        if (fetcher.fill().type() == FillSolid && other.getLine() == fetcher.getLine()
            && other.fill().fillColor() == fetcher.fill().fillColor()) {
            index = before->second;
            m_ends.erase(before);
        }
    }
    if (index == m_strokes.size())
        m_strokes.push_back({ part, { row, row + 1, column, column + 1 }, fetcher });
    else
        ++(isAcross ? m_strokes[index].from.endCol : m_strokes[index].from.endRow);
    // Filed under its new end, by index, because pointers into m_strokes would not outlast its
    // growth.
    m_ends[{ part, along, begin + 1 }] = index;
}

void TableRenderer::addGuide(CellPart part, int row, int column)
{
    // The outer edge of the table gets no guide.
    const bool isInside = (part == RightLine && column + 1 < m_table->getColCount())
        || (part == BottomLine && row + 1 < m_table->getRowCount());
    if (m_hasGuides && isInside)
        m_guides.addPath(pathOf({ part, { row, row + 1, column, column + 1 }, {} }));
}

QPainterPath TableRenderer::pathOf(const CellOutlineRenderModel &stroke) const
{
    const QRectF box = m_visual->cellRect(stroke.from);
    const auto line = [](const QPointF &from, const QPointF &to) {
        QPainterPath path(from);
        path.lineTo(to);
        return path;
    };
    // cellRect() has already mirrored the place of the cell, so here only left and right change
    // roles. Diagonals keep their direction.
    const bool mirrored = m_table->uses(RightToLeft);
    switch (mirrored && stroke.part == LeftLine ? RightLine : mirrored && stroke.part == RightLine ? LeftLine : stroke.part) {
    case LeftLine:
        return line(box.topLeft(), box.bottomLeft());
    case TopLine:
        return line(box.topLeft(), box.topRight());
    case RightLine:
        return line(box.topRight(), box.bottomRight());
    case BottomLine:
        return line(box.bottomLeft(), box.bottomRight());
    case DownDiagonal:
        return line(box.topLeft(), box.bottomRight());
    default:
        return line(box.topRight(), box.bottomLeft());
    }
}

}
