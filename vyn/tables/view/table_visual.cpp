/*
 * Lays out a table, places its cells, paints it and finds what lies under a point. Asking for the
 * rectangle first brings the layout up to date: the text of each cell is measured at its width,
 * rows grow where it lacks room, and the resulting positions go into the table model, from which
 * all views read them. After a change the moved cells are marked in every view and the surrounding
 * frame takes the new size. Painting leaves fills and lines to TableRenderer and wraps the table's
 * effects around them. Hits are tried from the strips outside to the borders, the cells and
 * finally their text.
 */
#include "vyn/tables/view/table_visual.h"

#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/layer_types.h"
#include "core/paint/document_structure.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_view_hit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/view/table_painter.h"

#include <QTextBoundaryFinder>

#include <cmath>

using drawing::AbstractTextframeVisual;

namespace objtable {

TableGraphic *TableVisual::table() const
{
    // The cast is unchecked; it holds because createTableVisual() makes this class for table
    // models alone.
    return static_cast<TableGraphic *>(getModel());
}

// -------------------------------------------------------------------------------------------------------------- layout

/// Somewhere a line ends where no word does.
static bool hasBrokenWords(const ZavRenderCache &text)
{
    for (const ZavRenderCache::Paragraph &paragraph : text.paragraphs()) {
        QTextBoundaryFinder ends(QTextBoundaryFinder::Line, paragraph.layout->source().text);
        for (const TxParagraph::Line &line : paragraph.layout->lines()) {
            // Each line after the first starts where the one before was cut. If no line break is
            // allowed at that position, the cut went through a word.
            ends.setPosition(line.start);
            if (line.start > 0 && !ends.isAtBoundary())
                return true;
        }
    }
    return false;
}

static const ZavRenderCache *linesIn(AbstractTextframeVisual *text, const QSizeF &cell)
{
    // The geometry has to be set before the lines are fetched, since they are wrapped to it. It
    // stays on the text afterwards, also when the size was only a trial.
    text->setGeometry(QRectF(QPointF(), cell));
    return text->viewHit() ? text->viewHit()->upToDateCache() : nullptr;
}

/// Turned lines are as long as the cell is high. The least height at which whole words lie beside each other in its width.
static double turnedHeight(AbstractTextframeVisual *text, int width, const QSizeF &inset)
{
    // With 200000 twips of length nothing normal wraps, which gives the longest line and the
    // thickness of the unwrapped lines. If even these are thicker than the cell is wide, wrapping
    // would only make it worse, and the longest line decides. A step is one point, 20 twips.
    constexpr double Unbroken = 200000, Step = EmuPerPoint / EmuPerTwip;
    const ZavRenderCache *lines = linesIn(text, QSizeF(width, Unbroken));
    if (!lines)
        return 0;
    const double room = width - inset.width() + 1;
    const bool doesFit = lines->height() <= room;
    double length = std::ceil(lines->naturalWidth()) + 1;
    // Halves the span between a length that is too short and one that fits. From 1000 it tries 500
    // and, if that fits, 250. It ends when both are at most 20 apart and returns the one that
    // fits, so whole words are kept.
    for (double least = 0; doesFit && length - least > Step;) {
        const double tried = (least + length) / 2;
        const ZavRenderCache *now = linesIn(text, QSizeF(width, tried + inset.height()));
        (now->height() <= room && !hasBrokenWords(*now) ? length : least) = tried;
    }
    return length + inset.height();
}

/// What rows that grow for turned words get beyond the need: other programs measure letters otherwise, and some turn the margins, too.
static int spareOfTurned(const CellModel *cell, int needed)
{
    constexpr double Spare = 0.02;
    const VynObjTableTextFrame *text = cell->textFrame();
    if (!text || text->verticalType() == drawing::TextVerticalType::Horizontal)
        return 0;
    // With 1000 needed, 144 at left and right and 72 at top and bottom, this gives 20 for the two
    // percent plus 288 - 144 = 144, so 164 in all. Smaller side margins take nothing away.
    const double turned = (text->textInsetLeft() + text->textInsetRight() - text->textInsetTop() - text->textInsetBottom()) / EmuPerTwip;
    return int(std::ceil(Spare * needed + std::max(0.0, turned)));
}

/// How high a cell has to be for its text at that width.
static int neededHeight(CellModel *cell, AbstractContext *context, int width)
{
    // Measuring is costly, so the height is kept with the width for which it holds. A negative
    // answer means not yet measured, while 0 is a valid height.
    if (const int known = cell->knownHeight(width); known >= 0)
        return known;
    VynObjTableTextFrame *frame = cell->textFrame();
    auto *text = frame ? dynamic_cast<AbstractTextframeVisual *>(frame->getVisual(context)) : nullptr;
    // Not stored, so a text that gets its visual later is still measured.
    if (!text)
        return 0;
    const QMargins margins = text->textInset();
    const QSizeF inset = QSizeF(margins.left() + margins.right(), margins.top() + margins.bottom()) / EmuPerTwip;
    double height = 0;
    // Turned text needs a search for its height. Lines that run across depend on the width, so the
    // present height is simply passed on.
    if (text->verticalType() != drawing::TextVerticalType::Horizontal)
        height = turnedHeight(text, width, inset);
    else if (const ZavRenderCache *lines = linesIn(text, QSizeF(width, text->geometry().height())))
        height = lines->height() + inset.height();
    cell->setKnownHeight(width, int(std::ceil(height)));
    cell->getVisual(context)->markGeometryDirty(); // the cell may be higher than its text
    return int(std::ceil(height));
}

void TableVisual::makeSureToFitText() const
{
    TableGraphic *table = this->table();
    // Measuring can lead back here through the geometry of children, and the flag ends that
    // circle. A table that is laid out later keeps its old positions, but one that has none is
    // laid out now.
    if (m_layingOut || (table->isLaidOutLater() && !table->rowPositions().empty()))
        return;
    // While a step is taken back, cell after cell changes: they lie where they did until all of it is done.
    const bool isKnown = int(table->rowPositions().size()) == table->getRowCount() + 1 && int(table->columnPositions().size()) == table->getColCount() + 1;
    // Three rows have four positions. If the counts do not match, the old positions are of no use
    // and the layout is made even within a transaction.
    if (isKnown && table->isTransactionExecuting())
        return;
    if (!table->needAutoFit())
        return fitFrame(); // another view may have laid it out
    m_layingOut = true;
    // Copies, because setLayout() comes before the comparison that finds out what moved.
    const std::vector<int> oldRows = table->rowPositions(), oldColumns = table->columnPositions();
    std::vector<int> rows;
    // Rounding the borders and not the heights keeps rounding errors from adding up down the
    // table.
    for (const int position : table->rowBorders())
        rows.push_back(int(std::lround(double(position) / EmuPerTwip)));
    table->setLayout(rows);
    const std::vector<int> columns = table->columnPositions();
    const auto areas = table->areas();
    // What each row needs beyond its set height. A negative number stands for a row that has to be
    // measured, any other is used as it is.
    std::vector<int> lacks = table->rowsLack();
    int added = 0;
    // From above, so that a merged cell only adds what the rows that it covers still lack.
    for (int row = 0; row < table->getRowCount(); ++row) {
        int missing = std::max(0, lacks[size_t(row)]);
        bool isAlone = true;
        // Borders 0, 300, 600 with 100 missing in the first row: the first border becomes 400, and
        // here the second moves to 700 before its own row is checked.
        rows[size_t(row) + 1] += added;
        // For a row whose lack is known the loop starts at its end, so no cell is measured.
        for (int column = lacks[size_t(row)] < 0 ? 0 : table->getColCount(); column < table->getColCount(); ++column) {
            const KObjTableCellRange &area = areas->at(size_t(row * table->getColCount() + column));
            isAlone = isAlone && area.rowCount() == 1;
            // A merged cell is checked once, in the last row and first column that it covers, when
            // all rows above have their final height.
            if (area.endRow != row + 1 || area.firstCol != column)
                continue;
            const int width = columns[size_t(area.endCol)] - columns[size_t(area.firstCol)];
            CellModel *cell = table->slot(area.firstRow, area.firstCol);
            // If a cell over two rows needs 900 and they are 400 and 300 high by now, 200 are
            // lacking, and its last row gets them.
            const int needed = neededHeight(cell, getContext(), width), lacking = needed - (rows[size_t(row) + 1] - rows[size_t(area.firstRow)]);
            if (lacking > 0)
                missing = std::max(missing, lacking + spareOfTurned(cell, needed));
        }
        // The lack of a row with a merged cell over several rows depends on those rows, too, so it
        // is not stored and an unmeasured row stays so.
        if (isAlone)
            lacks[size_t(row)] = missing;
        rows[size_t(row) + 1] += missing;
        added += missing;
    }
    table->setLayout(rows);
    table->setRowsLack(std::move(lacks));
    table->notePictureRooms();
    // Has to fall before cells are marked, since updateChildGeometry() places nothing while it is
    // set.
    m_layingOut = false;
    // The row above the first changed border is the first that differs: from 0, 300, 600 to 0,
    // 300, 700 that is row 1. New column positions move cells in all rows, so then it starts at 0.
    const auto changed = std::mismatch(rows.begin(), rows.end(), oldRows.begin(), oldRows.end()).first;
    if (rows != oldRows || columns != oldColumns)
        moveCells(columns == oldColumns ? std::max(0, int(changed - rows.begin()) - 1) : 0, !oldRows.empty());
    fitFrame();
}

/// From that row on, in all views. Those above stay where they are.
void TableVisual::moveCells(int row, bool wereSeen) const
{
    const TableGraphic *table = this->table();
    // A merged cell from further up can reach into this row and change its height, so the start
    // goes back to the first row of such a cell. When only rows at the end were removed, the given
    // row lies behind the last one and no cell is marked.
    int first = row;
    for (int column = 0; row < table->getRowCount() && column < table->getColCount(); ++column)
        first = std::min(first, table->area(row, column).firstRow);
    for (size_t i = size_t(first * table->getColCount()); i < table->children().size(); ++i) {
        for (const AbstractModel::ViewVisual &view : table->children()[i]->visuals())
            view.visual->markGeometryDirty();
    }
    for (const AbstractModel::ViewVisual &view : table->visuals()) {
        view.visual->clearCacheRect();
        // Forgetting the size makes fitFrame() compare again in each view, also in those that did
        // not do the layout.
        static_cast<TableVisual *>(view.visual)->m_framed = QSizeF();
        if (wereSeen)
            view.visual->markRedrawDirty(RedrawGeometry);
    }
}

/// The frame shows the size of its table also before anybody changes it.
void TableVisual::fitFrame() const
{
    const std::vector<int> &rows = table()->rowPositions(), &columns = table()->columnPositions();
    const QSizeF size = rows.empty() || columns.empty() ? QSizeF() : QSizeF(columns.back(), rows.back());
    AbstractVisual *frame = size == m_framed ? nullptr : getSupVisual();
    if (!frame)
        return;
    // Noted before the frame is changed, so that a call which comes back from there finds nothing
    // left to do.
    m_framed = size;
    const QRectF now = frame->geometry();
    // A difference of up to one twip is rounding and leaves the frame alone. Otherwise its upper
    // left corner stays and only the size changes.
    if (std::abs(now.width() - size.width()) > 1 || std::abs(now.height() - size.height()) > 1)
        frame->setGeometry({ now.topLeft(), size });
}

QRectF TableVisual::rect() const
{
    // Each question for the rectangle can start a layout. The origin is the upper left corner of
    // the table.
    makeSureToFitText();
    const std::vector<int> &rows = table()->rowPositions(), &columns = table()->columnPositions();
    return rows.empty() || columns.empty() ? QRectF() : QRectF(0, 0, columns.back(), rows.back());
}

QRectF TableVisual::geometry() const
{
    return rect();
}

QRectF TableVisual::cellRect(const KObjTableCellRange &area) const
{
    // Reads the positions as they are and starts no layout, so callers that need current ones go
    // through rect() or makeSureToFitText() first.
    const std::vector<int> &rows = table()->rowPositions(), &columns = table()->columnPositions();
    if (size_t(area.endRow) >= rows.size() || size_t(area.endCol) >= columns.size())
        return {}; // rows that came back a moment ago have no place yet
    // In a table from right to left the first border is shown to the right of the end, hence the
    // smaller one as left side and the absolute width.
    const double first = table()->shownX(columns.at(size_t(area.firstCol))), end = table()->shownX(columns.at(size_t(area.endCol)));
    const int y = rows.at(size_t(area.firstRow));
    return QRectF(std::min(first, end), y, std::abs(end - first), rows.at(size_t(area.endRow)) - y);
}

void TableVisual::updateChildGeometry(AbstractVisual *child)
{
    int row = 0, column = 0;
    if (!child)
        return DefaultVisual::updateChildGeometry(nullptr);
    makeSureToFitText();
    // During a layout the positions are unfinished and the text has a trial size that must not be
    // overwritten. The child gets its place when it is asked again.
    if (!m_layingOut && table()->find(child->getModel(), &row, &column))
        child->setGeometry(cellRect(table()->area(row, column)));
}

void TableVisual::onModelChanged(AbstractModel *model, unsigned hint)
{
    // A cell told of its text. It repaints itself, and the new layout moves what has to, which mostly is nothing.
    if (hint == ChangeHint::Text && !hasEffects())
        return;
    const bool isWhole = TableGraphic::changesTexts(hint);
    // Changes that touch all texts are handed down to them, each with its own model. Visuals that
    // do not exist yet are not created for this.
    for (AbstractVisual *cell : isWhole ? existingSubVisuals() : QList<AbstractVisual *>()) {
        for (AbstractVisual *text : cell->existingSubVisuals())
            text->onModelChanged(text->getModel(), hint);
    }
    DefaultVisual::onModelChanged(model, isWhole ? hint : hint & ~unsigned(ChangeHint::Structure)); // other cells are selected
}

void CellVisual::updateChildGeometry(AbstractVisual *child)
{
    // The text gets the whole cell; its margins are part of its own layout, which is why
    // neededHeight() adds them.
    if (child)
        child->setGeometry(rect());
    else
        DefaultVisual::updateChildGeometry(nullptr);
}

// ------------------------------------------------------------------------------------------------------------ painting

zpt::PartInfo TableVisual::documentPart() const
{
    return { zpt::PartKind::Table };
}

zpt::PartInfo CellVisual::documentPart() const
{
    const auto *cell = static_cast<const CellModel *>(getModel());
    const TableGraphic *table = cell->table();
    int row = 0, column = 0;
    // cellAt() gives the cell that is shown at a place, so a cell hidden by a merged one differs
    // from it.
    if (!table || !table->find(cell, &row, &column) || table->cellAt(row, column) != cell)
        return {}; // covered by another one
    const KObjTableCellRange area = table->area(row, column);
    const bool isHeader = row == 0 && table->uses(UseFirstRow);
    return { isHeader ? zpt::PartKind::HeaderCell : zpt::PartKind::Cell, {}, row, area.rowCount(), area.colCount() };
}

static drawing::IThemeAgent *themeOf(const TableVisual *visual)
{
    // The theme of the view goes before that of the frame. The result can be null, which callers
    // check before they ask for effects().
    drawing::IThemeAgent *agent = visual->getContext() ? visual->getContext()->getTheme() : nullptr;
    return agent || !visual->table()->frame() ? agent : visual->table()->frame()->themeAgent();
}

/// The table's own, else those of its style.
drawing::EffectListFeather TableVisual::effects(drawing::IThemeAgent *theme) const
{
    const TableStylePtr style = table()->style();
    const drawing::SchemeColorInterpreter colors = theme->colorInterpreter();
    // An effect list of the table itself hides everything from the style. Without one, the style's
    // own list goes before its reference to the theme, and index 0 means that there is no
    // reference.
    if (!table()->effects().isNull() || !style)
        return { table()->effects(), colors };
    const drawing::StyleMatrixReference &reference = style->effectReference;
    if (!style->effects.isNull() || !reference.index())
        return { style->effects, colors };
    return { theme->effectAt(int(reference.index())), colors.withPhColor(reference.color()) };
}

bool TableVisual::hasEffects() const
{
    drawing::IThemeAgent *theme = themeOf(this);
    return theme && effects(theme).hasVisibleEffect();
}

drawing::EffectSource TableVisual::effectSource() const
{
    drawing::EffectSource source;
    source.box = rect();
    // Asked without a flag on purpose: with one, boundingRectSelf() would need this source again
    // and run in a circle for tables with effects.
    source.bounds = boundingRectSelf();
    return source;
}

void TableVisual::paintEvent(VisualPaintEvent *event)
{
    drawing::IThemeAgent *theme = themeOf(this);
    if (!theme || rect().isEmpty())
        return;
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    const drawing::EffectListFeather effects = this->effects(theme);
    if (effects.hasVisibleEffect()) {
        drawing::EffectSource source = effectSource();
        // Shadow, glow and reflection lie below the table and show its text, so the cells are
        // painted here, too. This renderer is not told of the selection, which therefore casts no
        // shadow.
        source.look = [&](QPainter *painter) {
            TableRenderer(this, theme).paint(painter);
            zpt::PainterExt inner(painter);
            for (AbstractVisual *cell : getSubVisuals())
                cell->paint(&inner, event->getDrawEnvParam());
        };
        const drawing::EffectPainter below(source, effects);
        QPainter *painter = event->painter()->painter();
        below.paintOuterShadow(painter);
        below.paintGlow(painter);
        below.paintReflection(painter);
    }
    TableRenderer renderer(this, theme);
    // Output such as print has no selection, so neither highlight nor guides get into it. On
    // screen the guides also need an active selection.
    AbstractLayerControl *control = event->getDrawEnvParam().output ? nullptr : getLayerControl();
    if (AbstractSelection *selection = control ? control->getSelectionNoCreate() : nullptr)
        renderer.showWork(static_cast<TableSelection *>(selection)->cells(), selection->isActive());
    renderer.paint(event->painter()->painter());
    // The inner shadow lies on top of fills and lines, so it comes after them. Its source leaves
    // out the texts.
    if (effects.hasVisibleEffect()) {
        drawing::EffectSource source = effectSource();
        source.look = [&](QPainter *painter) { TableRenderer(this, theme).paint(painter); };
        drawing::EffectPainter(source, effects).paintInnerShadow(event->painter()->painter());
    }
}

QRectF TableVisual::boundingRectSelf(int flag) const
{
    constexpr double WidestLine = 60; // half of it lies outside
    const QRectF box = rect().adjusted(-WidestLine, -WidestLine, WidestLine, WidestLine);
    // Effects widen the rectangle only when a flag is given; effectSource() relies on the plain
    // one.
    drawing::IThemeAgent *theme = flag ? themeOf(this) : nullptr;
    const drawing::EffectListFeather effects = theme ? this->effects(theme) : drawing::EffectListFeather();
    if (!effects.hasVisibleEffect())
        return box;
    const drawing::EffectSource source = effectSource();
    return box.united(drawing::EffectPainter(source, effects).bounds());
}

// ---------------------------------------------------------------------------------------------------------------- hits

constexpr double OuterZone = 16, InnerZone = 7, BorderZone = 4; // pixels

double TableVisual::device2LogicalLength(double pixels) const
{
    const double scale = std::abs(calcTransFromCurrent2Device().m11());
    // At a scale of 0.1, 16 pixels are 160 units. Without a usable scale 15 twips per pixel are
    // taken, as at 96 dots per inch.
    return scale > 0 ? pixels / scale : pixels * 15;
}

int TableVisual::findRow(double y) const
{
    const std::vector<int> &rows = table()->rowPositions();
    // Only inner borders are searched, so points outside fall to the first or last row. With 0,
    // 300, 600, 900 a y of 300 gives row 1, -5 gives 0 and 2000 gives 2. There must be a layout
    // with at least one row.
    const auto next = std::upper_bound(rows.begin() + 1, rows.end() - 1, y);
    return int(next - rows.begin()) - 1;
}

int TableVisual::findCol(double x) const
{
    const std::vector<int> &columns = table()->columnPositions();
    // The positions run in the order of the columns, so the shown x is turned back first.
    const auto next = std::upper_bound(columns.begin() + 1, columns.end() - 1, table()->shownX(x));
    return int(next - columns.begin()) - 1;
}

KObjTableCellRange TableVisual::hitTestRange(const QPointF &from, const QPointF &to) const
{
    const int row = findRow(from.y()), otherRow = findRow(to.y()), column = findCol(from.x()),
              otherColumn = findCol(to.x());
    // The points may come in any order and the ends are exclusive: rows 3 and 1 give 1 to 4.
    return { std::min(row, otherRow), std::max(row, otherRow) + 1, std::min(column, otherColumn),
        std::max(column, otherColumn) + 1 };
}

ZavHitTest TableVisual::hitOf(int code, int row, int column)
{
    // The hit itself carries only the code, so the place is kept here until the next hit. For
    // borders one of the numbers is that of the border, which can be one beyond the last row or
    // column.
    m_hit = { row, column };
    return { static_cast<unsigned short>(code), HitShape, static_cast<IKShape *>(table()->frame()), getLayerControl() };
}

QRectF TableVisual::getHitTestBoundingRectSelf() const
{
    // The strips for selecting lie outside the table, so the area that reacts has to include them.
    const double zone = device2LogicalLength(OuterZone);
    return rect().adjusted(-zone, -zone, zone, zone);
}

/// Strips beside the table select its rows and columns.
bool TableVisual::hitTestForSelect(const QPointF &point, ZavHitTest &hit)
{
    const QRectF box = rect();
    // Strips reach from 7 to 16 pixels outside. The gap next to the table leaves room for the 4
    // pixels in which its outer borders react.
    const double outer = device2LogicalLength(OuterZone), inner = device2LogicalLength(InnerZone);
    const auto within = [](double value, double from, double to) { return value >= from && value <= to; };
    if (within(point.y(), box.top(), box.bottom())) {
        const bool left = within(point.x(), -outer, -inner);
        if (left || within(point.x(), box.right() + inner, box.right() + outer)) {
            hit = hitOf(left ? HitTableRowLeft : HitTableRowRight, findRow(point.y()), 0);
            return true;
        }
    }
    if (within(point.x(), box.left(), box.right())) {
        const bool above = within(point.y(), -outer, -inner);
        if (above || within(point.y(), box.bottom() + inner, box.bottom() + outer)) {
            hit = hitOf(above ? HitTableColTop : HitTableColBottom, 0, findCol(point.x()));
            return true;
        }
    }
    return false;
}

bool TableVisual::hitTestForBorder(const QPointF &point, ZavHitTest &hit)
{
    const TableGraphic *table = this->table();
    const QRectF box = rect();
    const double zone = device2LogicalLength(BorderZone);
    if (!box.adjusted(-zone, -zone, zone, zone).contains(point))
        return false;
    const std::vector<int> &rows = table->rowPositions(), &columns = table->columnPositions();
    // A point just outside the table counts for the nearest cell.
    const int row = findRow(qBound(0.0, point.y(), box.bottom())), column = findCol(qBound(0.0, point.x(), box.right()));
    // Small cells keep most of their room for clicks into their text.
    const auto zoneIn = [&](const std::vector<int> &lines, int place) {
        // If 4 pixels are 60 twips, a column of 80 still gives only 10 at each side and keeps 60
        // for its text. Outside there is no text to protect, so the full zone holds.
        return box.contains(point) ? std::min(zone, (lines[size_t(place) + 1] - lines[size_t(place)]) / 8.0) : zone;
    };
    const double across = zoneIn(columns, column), down = zoneIn(rows, row);
    for (size_t i = 0; i < columns.size(); ++i) {
        // Both places belong to one merged cell, so no border is seen there and none can be
        // dragged.
        const bool hidden = i > 0 && table->getIdxOfCell(row, int(i)) == table->getIdxOfCell(row, int(i) - 1);
        if (std::abs(table->shownX(columns[i]) - point.x()) < across && !hidden) {
            hit = hitOf(HitTableVertBorder, row, int(i));
            return true;
        }
    }
    // Tried after the vertical borders, so where two cross the vertical one wins.
    for (size_t i = 0; i < rows.size(); ++i) {
        const bool hidden = i > 0 && table->getIdxOfCell(int(i), column) == table->getIdxOfCell(int(i) - 1, column);
        if (std::abs(rows[i] - point.y()) < down && !hidden) {
            hit = hitOf(HitTableHoriBorder, int(i), column);
            return true;
        }
    }
    return false;
}

ZavHitTest TableVisual::hitTestSelf(const QPointF &point, bool)
{
    ZavHitTest hit;
    // The order matters: borders overlap the cells and have to be asked first. The check for an
    // empty table comes before all, since findRow() and findCol() need positions.
    if (rect().isEmpty() || hitTestForSelect(point, hit) || hitTestForBorder(point, hit) || !rect().contains(point))
        return hit;
    return hitOf(HitTableCell, findRow(point.y()), findCol(point.x()));
}

ZavHitTest TableVisual::hitTest(double x, double y)
{
    const QPointF point(x, y);
    if (!isNeedHitTest(point))
        return {};
    const ZavHitTest hit = hitTestSelf(point);
    if (hit.code != HitTableCell || hit.kind != HitShape)
        return hit;
    // hitTestSelf() has just set m_hit. For a place inside a merged cell this gives the cell that
    // covers it.
    CellModel *cell = table()->cellAt(m_hit.row, m_hit.column);
    AbstractVisual *place = cell->getVisual(getContext());
    VynObjTableTextFrame *frame = cell->textFrame();
    AbstractVisual *text = frame ? frame->getVisual(getContext()) : nullptr;
    if (!place || !text)
        return hit;
    // From the table to the cell and from there to its text, as each visual knows only the way
    // from its parent.
    const QPointF inCell = text->mapFromParent(place->mapFromParent(point));
    const ZavHitTest inner = text->hitTest(inCell.x(), inCell.y());
    // Where the text has nothing to offer, the hit on the cell stays.
    return inner.isEmpty() ? hit : inner;
}

// ------------------------------------------------------------------------------------------------------------- factory

AbstractVisual *createTableVisual(AbstractModel *model, AbstractContext *context)
{
    // Other kinds of models get null.
    switch (model->getModelType()) {
    case ModelType::Table:
        return new TableVisual(context);
    case ModelType::TableCell:
        return new CellVisual(context);
    default:
        return nullptr;
    }
}

}
