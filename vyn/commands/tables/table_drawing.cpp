/*
 * Lets people draw tables, rows, columns and diagonals with a pen and take lines away with an
 * eraser. The command sets the mode in a DrawTableShareInfo that the whole application shares, and
 * the mouse handler reads it at each event. A press looks for a table below the pointer and starts
 * a stroke, moves update its end, and finish() turns it into one undo step. The same stroke()
 * serves the preview and the result, so what is painted is what comes. Inside a table the stroke
 * counts in twips of that table, elsewhere in those of the drawing.
 */
#include "vyn/commands/tables/table_drawing.h"

#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/rubber_tool.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/tables.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/table_borders.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/view/table_visual.h"

#include <QElapsedTimer>
#include <QLineF>

#include <cmath>

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

// Twips.
constexpr double BorderReach = 165, DiagonalReach = 100, LeastWidth = 328, LeastHeight = 184;
constexpr int Click = 300; // milliseconds; whoever holds the button longer draws

DrawTableShareInfo *toolIn(const GlobalFilterMgr *manager)
{
    return manager ? static_cast<DrawTableShareInfo *>(manager->getShareInfo(ShareDrawTable)) : nullptr;
}

/// What a stroke means for the table in which it began.
struct Stroke {
    // Across and Down use the cells and the place of the line; Diagonal uses the cell where the
    // stroke began and the part in diagonal.
    enum Kind { Nothing, Across, Down, Diagonal } kind = Nothing;
    QLineF line {}; ///< as it will lie; twips of the table
    Range cells {};
    CellPart diagonal = NoLine;
};

QSize gridOf(const TableGraphic *table)
{
    return { table->getColCount(), table->getRowCount() };
}

class KDrawTableFilterUil : public RubberTool<DrawTableShareInfo> {
public:
    explicit KDrawTableFilterUil(AbstractLayerControl *shapes) { setLayerControl(shapes); }

    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    // The stroke points to the visual of a table, so it ends when a model goes.
    void OnModelRemoved(AbstractModel *) override { abandon(); }
    HRESULT draw(zpt::PainterExt *painter) override;

private:
    DrawTableShareInfo *tool() override { return ready(toolIn(m_layerControl->getGlobalFilterMgr())); }
    /// The frame of a table is still there to move it.
    bool isOnFrame(const QPointF &point);
    /// The table under a point of the drawing becomes that of the stroke.
    void findTable(const QPointF &point);
    void press(const QPointF &point);
    /// Scripts may delete rows and columns below a stroke.
    bool isThere() const { return !m_table || m_grid == gridOf(m_table->table()); }
    void finish();
    void abandon() override;
    Stroke stroke() const;
    Stroke classifyPenLine() const;
    Stroke eraserStroke() const;
    /// Of a cell, near the point; NoLine without any.
    CellPart hitDiagonal(const QPointF &point) const;
    bool isDrawn(const CellModel *cell, CellPart part) const;
    void change(const Stroke &stroke);
    drawing::AbstractShape *createTable();

    // Busy lasts from the press to finish() or abandon(). Dragged tells a release that ends a
    // stroke from one that a click still follows.
    bool m_busy = false, m_dragged = false, m_erases = false;
    bool m_rests = false; ///< after a right click, until the next one
    QElapsedTimer m_pressed;
    TableVisual *m_table = nullptr; ///< in which the stroke began
    QSize m_grid; ///< its columns and rows by then
    QTransform m_toDrawing; ///< from the table
    QPointF m_from, m_to; ///< twips of the table, else of the drawing
    // What lay under the start of the stroke. For a cell m_place holds its row and column; for a
    // border one of the two is the number of the line.
    int m_hit = 0;
    ObjTableHitTestParam m_place;
};

// NotHandled leaves the event to others, S_OK keeps it. A drag ends with the release. A plain
// click passes through the release without effect and ends with the click event that follows;
// after a drag that event finds no stroke any more.
HRESULT KDrawTableFilterUil::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    const DrawTableShareInfo *active = tool();
    if (!active)
        return NotHandled;
    setPointer(x, y);
    const bool erases = active->erases || shift & ShiftKey; // with Shift the pen erases
    // Hovering counts as a beginning too, so that over the frame of a table the pointer already
    // shows that it can be moved. While a stroke runs, a move must not get there, because
    // isOnFrame() overwrites where the stroke began.
    const bool begins = event == MousePress || (event == MouseMove && !m_busy);
    if (m_rests && event != MousePress)
        return NotHandled;
    // The eraser is left out, as it may take away outer borders as well.
    if (begins && !m_rests && !erases && isOnFrame(QPointF(x, y)))
        return NotHandled;
    switch (event) {
    case MousePress:
        // The first press after a right click only wakes the tool again and draws nothing.
        if (std::exchange(m_rests, false)) {
            SetCursor(erases ? CursorTableEraser : CursorTablePen);
            break;
        }
        // The mode is taken at the press, so pressing or releasing Shift on the way does not turn
        // a pen stroke into an erasing one.
        m_erases = erases;
        if (!m_busy)
            press(QPointF(x, y));
        break;
    case MouseMove:
        SetCursor((m_busy ? m_erases : erases) ? CursorTableEraser : CursorTablePen);
        if (m_busy) {
            // The pointer comes in the coordinates of the drawing and is mapped back into the
            // table. Without a table the transform is the identity.
            m_to = m_toDrawing.inverted().map(QPointF(x, y));
            doRubber();
        }
        break;
    case MouseDragQuery:
        return StartLocalDrag;
    case MouseDragStart:
        m_dragged = true;
        break;
    case MouseRelease:
        // Without a drag the click is still to come.
        if (m_busy && m_dragged)
            finish();
        m_dragged = false;
        break;
    case MouseClick:
        if (m_busy)
            finish();
        break;
    case MouseRightPress:
        // The menu of what lies there comes first.
        abandon();
        m_rests = true;
        ResetMouseCursor(shift);
        return NotHandled;
    default:
        break;
    }
    return S_OK;
}

HRESULT KDrawTableFilterUil::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    const DrawTableShareInfo *active = tool();
    // Between strokes the pointer follows Shift: the eraser while it is down, the pen when it
    // comes up. The eraser tool shows the eraser either way.
    if (active && !m_busy && !m_rests && key == KeyShift)
        SetCursor(active->erases || event == KeyDown ? CursorTableEraser : CursorTablePen);
    if (!m_busy || !active)
        return NotHandled;
    // While a stroke runs, other keys are swallowed too and do not reach the selected table.
    if (event == KeyDown && key == KeyEscape)
        abandon();
    else if (event == KeyDown && (key == KeyEnter || key == KeySpace))
        finish();
    return S_OK;
}

// Searches from the last shape to the first and stops at the first table that is hit in a cell or
// on a border. The start of the stroke, the hit and the transform are set together, so they fit
// each other. If no table is found, the point stays in the coordinates of the drawing.
void KDrawTableFilterUil::findTable(const QPointF &point)
{
    m_table = nullptr;
    m_toDrawing = {};
    m_from = m_to = point;
    m_hit = 0;
    drawing::ShapeTree *tree = m_drawing->getShapeTree();
    for (int i = tree->childCount() - 1; i >= 0 && !m_table; --i) {
        auto *table = dynamic_cast<TableGraphic *>(tree->childAt(i)->getGraphicData());
        auto *visual = table ? dynamic_cast<TableVisual *>(table->getVisual(m_drawing->getContext())) : nullptr;
        if (!visual)
            continue;
        const QTransform toDrawing = visual->calcTransFromCurrent2AncestorVisual(m_drawing->getVisual());
        const QPointF inside = toDrawing.inverted().map(point);
        const int hit = visual->hitTestSelf(inside).code;
        if (hit != HitTableCell && hit != HitTableHoriBorder && hit != HitTableVertBorder)
            continue;
        m_table = visual;
        m_grid = gridOf(visual->table());
        m_toDrawing = toDrawing;
        m_from = m_to = inside;
        m_hit = hit;
        // Has to be read before the next hit test on this visual.
        m_place = visual->lastHit();
    }
}

bool KDrawTableFilterUil::isOnFrame(const QPointF &point)
{
    findTable(point);
    const TableVisual *found = std::exchange(m_table, nullptr);
    return found
        && ((m_hit == HitTableHoriBorder && (m_place.row == 0 || m_place.row == found->table()->getRowCount()))
            || (m_hit == HitTableVertBorder && (m_place.column == 0 || m_place.column == found->table()->getColCount())));
}

void KDrawTableFilterUil::press(const QPointF &point)
{
    m_pressed.start();
    findTable(point);
    // Nobody types into a cell that may go away.
    if (m_table)
        m_drawing->shapeSelection()->selectModel(m_table->table()->frame(), ReplaceSelection);
    m_dragged = false;
    m_busy = true;
    // From here on the stroke has the rubber and the local input; abandon() gives both back, also
    // after a finished stroke.
    beginRubber(this);
    GetUilControl()->EnterLocalUil(this);
}

// ---- What a stroke means ----

Stroke KDrawTableFilterUil::stroke() const
{
    // Needs a table. It is worked out anew for each preview and once more at the end, and changes
    // nothing.
    return m_erases ? eraserStroke() : classifyPenLine();
}

bool KDrawTableFilterUil::isDrawn(const CellModel *cell, CellPart part) const
{
    const drawing::SchemeColorInterpreter colors = m_table->table()->frame()->themeAgent()->colorInterpreter();
    // A line may be set and still draw nothing, so it also has to be visible in the colours of the
    // theme.
    return cell->hasLine(part) && drawing::OutlineFetcher(colors, cell->line(part)).isVisible();
}

static QLineF diagonalOf(const QRectF &box, CellPart part)
{
    return part == DownDiagonal ? QLineF(box.topLeft(), box.bottomRight()) : QLineF(box.bottomLeft(), box.topRight());
}

// Finds only diagonals that are really drawn, so a stroke near an empty one is free to mean
// something else.
CellPart KDrawTableFilterUil::hitDiagonal(const QPointF &point) const
{
    if (m_hit != HitTableCell)
        return NoLine;
    const TableGraphic *table = m_table->table();
    const QRectF box = m_table->cellRect(table->area(m_place.row, m_place.column));
    for (const CellPart part : { DownDiagonal, UpDiagonal }) {
        const QLineF line = diagonalOf(box, part);
        const QPointF way = line.p2() - line.p1(), own = point - line.p1();
        // The cross product divided by the length is the distance from the line. In a cell of 600
        // by 800 the diagonal is 1000 long; a point 300 right and 500 below its start is 60 away,
        // within the reach of 100. The lower bound of 1 keeps a cell without size from dividing by
        // zero.
        const double distance = std::abs(way.x() * own.y() - way.y() * own.x()) / std::max(1.0, line.length());
        if (distance < DiagonalReach && isDrawn(table->cellAt(m_place.row, m_place.column), part))
            return part;
    }
    return NoLine;
}

/// The cells from the one where a line began to the one under the pointer.
static Range cellsAlong(const TableVisual *visual, bool across, const QPointF &from, const QPointF &to)
{
    // The end is moved onto the row or column of the start, so a hand that drifts sideways does
    // not pull in more cells.
    return visual->hitTestRange(from, across ? QPointF(to.x(), from.y()) : QPointF(from.x(), to.y()));
}

static Stroke lineThrough(const TableVisual *visual, bool across, const Range &cells, double place)
{
    const TableGraphic *table = visual->table();
    const std::vector<int> &lines = across ? table->columnPositions() : table->rowPositions();
    // Positions include the closing line, so the end of a range is a valid index. Columns pass
    // through shownX to get the place where they are seen; rows need no such step.
    const auto placeOf = [&](int line) { return across ? table->shownX(lines[size_t(line)]) : lines[size_t(line)]; };
    const double start = placeOf(across ? cells.firstCol : cells.firstRow), end = placeOf(across ? cells.endCol : cells.endRow);
    return { across ? Stroke::Across : Stroke::Down, across ? QLineF(start, place, end, place) : QLineF(place, start, place, end), cells };
}

/// Flat and steep lines mean a row or a column, even where they sink a little.
static bool isSlanted(const QPointF &way, const QRectF &cell)
{
    constexpr double Most = 3; // times the slope of the cell's own diagonal, or a part of it
    // Compares the slopes by multiplying crosswise, which needs no division. In a cell of 1200 by
    // 300 a way of 600 by 100 gives 180000 and 120000 and is slanted; 600 by 40 gives 180000 and
    // 48000, more than three times as much, and is flat.
    const double across = std::abs(way.x()) * cell.height(), down = std::abs(way.y()) * cell.width();
    return across <= Most * down && down <= Most * across;
}

// The order of the cases matters: a diagonal that is already there, then a new one, then a stroke
// too short to mean anything, and at last a straight line. A diagonal tested later would be taken
// for a row or column.
Stroke KDrawTableFilterUil::classifyPenLine() const
{
    const QPointF way = m_to - m_from;
    // An exact tie goes to the row. A stroke without any width is not flat.
    const bool isFlat = std::abs(way.x()) > 0 && std::abs(way.y()) <= std::abs(way.x());
    const TableGraphic *table = m_table->table();
    if (m_hit == HitTableCell) {
        // From one quarter of a cell into the opposite one.
        const QRectF box = m_table->cellRect(table->area(m_place.row, m_place.column));
        const QPointF middle = box.center();
        const bool left = m_from.x() <= middle.x(), top = m_from.y() <= middle.y();
        const QRectF opposite(
            QPointF(left ? middle.x() : box.left(), top ? middle.y() : box.top()), box.size() / 2);
        // A stroke that begins on a drawn diagonal and stays in its cell means that diagonal,
        // whatever its direction. A mere click is enough, and change() then takes the diagonal
        // away.
        CellPart diagonal = box.contains(m_to) ? hitDiagonal(m_from) : NoLine;
        // From the top left, or back from the bottom right, both flags are equal and the line goes
        // down; from the other two corners it goes up.
        if (diagonal == NoLine && opposite.contains(m_to) && isSlanted(way, box))
            diagonal = left == top ? DownDiagonal : UpDiagonal;
        if (diagonal != NoLine)
            return { Stroke::Diagonal, diagonalOf(box, diagonal), {}, diagonal };
        // In a cell of 900 by 300 a way of 250 by 80 does nothing, while 250 by 120 is long enough
        // because of its height.
        if (std::abs(way.x()) < box.width() / 3 && std::abs(way.y()) < box.height() / 3)
            return { Stroke::Nothing, QLineF(m_from, m_to) };
    }
    // The second part is for a click on a horizontal border: it has no direction of its own and
    // takes that of the border. A click on a vertical one becomes a column line.
    const bool across = isFlat || (m_hit == HitTableHoriBorder && way.y() == 0);
    const double start = across ? m_from.y() : m_from.x();
    // Snaps to the nearest border within reach, which shrinks with each one found. From 1000, with
    // borders at 900 and 1080, the first is 100 away and the second 80, so the line goes to 1080.
    // With none near it stays where it began.
    double place = start, reach = BorderReach;
    for (const int border : across ? table->rowPositions() : table->columnPositions()) {
        const double line = across ? border : table->shownX(border);
        if (std::abs(line - start) < reach) {
            place = line;
            reach = std::abs(line - start);
        }
    }
    return lineThrough(m_table, across, cellsAlong(m_table, across, m_from, m_to), place);
}

Stroke KDrawTableFilterUil::eraserStroke() const
{
    // Inside a cell there is only a diagonal to erase; anything else there means nothing, however
    // long the stroke is.
    if (m_hit == HitTableCell) {
        const CellPart diagonal = hitDiagonal(m_from);
        if (diagonal == NoLine)
            return {};
        const QRectF box = m_table->cellRect(m_table->table()->area(m_place.row, m_place.column));
        return { Stroke::Diagonal, diagonalOf(box, diagonal), {}, diagonal };
    }
    // findTable() accepts cells and the two kinds of border, so what is not a cell here lies on
    // one of these.
    const bool across = m_hit == HitTableHoriBorder;
    const TableGraphic *table = m_table->table();
    const double place = across ? table->rowPositions()[size_t(m_place.row)]
                                : table->shownX(table->columnPositions()[size_t(m_place.column)]);
    Range cells = cellsAlong(m_table, across, m_from, m_to);
    // A merged cell that lies across the border ends it.
    int &first = across ? cells.firstCol : cells.firstRow, &end = across ? cells.endCol : cells.endRow;
    // The line is the number of the border, and taken is the cell along it where the stroke began.
    const int line = across ? m_place.row : m_place.column, taken = across ? m_place.column : m_place.row;
    // The border is crossed where the cells on both sides of it are the same one. A negative index
    // counts as not crossed.
    const auto isCrossed = [&](int at) {
        const int before = across ? table->getIdxOfCell(line - 1, at) : table->getIdxOfCell(at, line - 1);
        return before >= 0 && before == (across ? table->getIdxOfCell(line, at) : table->getIdxOfCell(at, line));
    };
    // Looks from the start outwards both ways and writes into the range through the references. In
    // columns 0 to 5, begun at 3, with merged cells across the border at 1 and 4, first becomes 2
    // and end becomes 4, which leaves columns 2 and 3.
    for (int at = taken; at >= first; --at)
        first = isCrossed(at) ? at + 1 : first;
    for (int at = taken; at < end; ++at)
        end = isCrossed(at) ? at : end;
    return lineThrough(m_table, across, cells, place);
}

HRESULT KDrawTableFilterUil::draw(zpt::PainterExt *painter)
{
    // A click has no preview. The stroke is worked out only while the table still has the rows and
    // columns it had at the press, since m_place refers to them.
    if (!m_busy || m_from == m_to || !isThere())
        return S_OK;
    QPainterPath path;
    // In a table the preview is the line as it will lie, not the way of the hand. Beside tables
    // the pen shows the frame of the new one, and the eraser shows nothing.
    if (m_table) {
        const QLineF line = m_toDrawing.map(stroke().line);
        path.moveTo(line.p1());
        path.lineTo(line.p2());
    } else if (!m_erases) {
        path.addRect(QRectF(m_from, m_to).normalized());
    }
    zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(m_drawing->getLayerTransform(), true);
    painter->setRenderHint(QPainter::Antialiasing);
    QPen pen(QColor(0, 0, 0, m_erases ? 80 : 130), m_erases ? 60 : 20, m_erases ? Qt::SolidLine : Qt::DashLine, Qt::FlatCap);
    painter->strokePath(path, pen);
    return S_OK;
}

// ---- What comes of it ----

void KDrawTableFilterUil::abandon()
{
    // Repeated calls end here, so each way out of a stroke may call this. The tool itself stays
    // on.
    if (!std::exchange(m_busy, false))
        return;
    endRubber(this);
    m_table = nullptr;
    LayerUilControl *uil = GetUilControl();
    // Leaves only if this handler still has the local input; by now it may belong to another one.
    if (uil->GetLocalUil() == static_cast<IKMsgHandler *>(this))
        uil->LeaveLocalUil();
}

void KDrawTableFilterUil::finish()
{
    // Leaving may drop the last other reference.
    const zbase::tv_stdptr<IKMsgHandler> self(this);
    if (!isThere())
        return abandon();
    DrawTableShareInfo *tool = m_tool;
    if (m_table) {
        const Stroke done = stroke();
        // Kept in a local because abandon() forgets the visual, while the table is still needed
        // for the cursor.
        TableGraphic *table = m_table->table();
        if (done.kind != Stroke::Nothing)
            change(done);
        abandon();
        // Whoever types now goes on where the line began.
        auto *control = dynamic_cast<VynObjTableControl *>(table->getLayerControl(m_drawing->getContext()));
        // The place may be a border, and erasing may have changed the grid. The lower border of 3
        // rows has number 3, which becomes row 2.
        if (control)
            control->editCell(std::min(m_place.row, table->getRowCount() - 1), std::min(m_place.column, table->getColCount() - 1));
        return;
    }
    // Whoever holds the button for 300 milliseconds or more without moving does not click but
    // draws, and with the pen gets a table of the least size.
    const bool isClick = m_from == m_to && m_pressed.elapsed() < Click;
    drawing::AbstractShape *frame = !m_erases && !isClick ? createTable() : nullptr;
    abandon();
    // A click beside all tables ends it, and so does a new table.
    if (frame || isClick)
        tool->clear();
    // A new table is selected. An eraser stroke beside all tables, or a table that could not be
    // made, clears the selection; a click leaves it alone.
    if (frame)
        m_drawing->shapeSelection()->selectModel(frame, ReplaceSelection);
    else if (!isClick)
        m_drawing->shapeSelection()->clearSelection();
}

void KDrawTableFilterUil::change(const Stroke &stroke)
{
    static const NamedText borders { "Borders" }, erase { "Table Eraser" },
        lines { "Draw outer borders" };
    // The visual may be made anew meanwhile.
    TableGraphic *table = m_table->table();
    const bool across = stroke.kind == Stroke::Across;
    // One stroke is one undo step, named by what it did.
    KTransToolGuard step(m_drawing->getTransactionTool(), stroke.kind == Stroke::Diagonal ? borders : m_erases ? erase : lines);
    if (stroke.kind == Stroke::Diagonal) {
        CellModel *cell = table->cellAt(m_place.row, m_place.column);
        drawing::Outline none;
        none.setFill(drawing::Fill::No);
        // The pen works as a switch on diagonals: one that is drawn goes, one that is not gets the
        // chosen pen. The eraser sets the empty line in either case.
        cell->setLine(stroke.diagonal, m_erases || isDrawn(cell, stroke.diagonal) ? none : tables::pen());
    } else if (m_erases) {
        // The eraser names the border by its number, as it can only take what is there. The pen
        // gives a position instead, since its line may lie between two borders.
        eraseLine(table, across, across ? m_place.row : m_place.column, stroke.cells);
    } else {
        // The line is kept as it is shown, so for a column its x passes through shownX once more;
        // the result goes on as whole EMU.
        const double place = across ? stroke.line.y1() : table->shownX(stroke.line.x1());
        drawLine(table, across, stroke.cells, int(place * EmuPerTwip), tables::pen());
    }
    step.done = 1;
}

drawing::AbstractShape *KDrawTableFilterUil::createTable()
{
    // People may draw towards any corner, so the rectangle is put in order first.
    const QRectF drawn = QRectF(m_from, m_to).normalized();
    // The top left corner stays and a small size grows. With 20 twips to a point the least is 16.4
    // by 9.2 points, so 100 by 1000 twips become 16.4 by 50 points.
    const QRectF place(drawn.topLeft() / TwipsPerPoint,
        drawn.size().expandedTo(QSizeF(LeastWidth, LeastHeight)) / TwipsPerPoint);
    KTransToolGuard step(m_drawing->getTransactionTool(), "Draw Table");
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
        m_drawing->getShapeTree()->createDynamicShapeFactory());
    // A drawn table starts as a single cell, which further strokes divide.
    drawing::AbstractShape *frame = factory ? CreateObjTable(*factory, 1, 1, &place) : nullptr;
    if (!frame)
        return nullptr;
    // It takes the place of an empty placeholder, but lies where it was drawn.
    if (fillEmptyPlaceholder(static_cast<VynIndividualShape *>(frame), PlaceholderTable))
        setPageRect(frame, place);
    auto *table = static_cast<TableGraphic *>(frame->getGraphicData());
    table->setStyle(QByteArray());
    for (const int line : { 0, 1 }) {
        drawAcross(table, line, table->wholeRange(), tables::pen());
        drawDown(table, line, table->wholeRange(), tables::pen());
    }
    // Set only after the table has its place and borders; the early return above leaves the step
    // not done.
    step.done = 1;
    return frame;
}

// ---- Commands ----

class KCommand_DrawTable final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static DrawTableShareInfo *tool() { return toolIn(KVApplication::getInstance()->getGlobalFilterMgr()); }
    // Only the low 16 bits of the id name the command, so they alone are compared. Pen and eraser
    // share one tool, and at most one of the two buttons is on.
    static bool isOn(ULONG id) { return tool()->isActive() && tool()->erases == ((id & 0xFFFF) == CmdTableEraser); }

    HRESULT run(const CommandCall &call) override
    {
        // The second click of two wants the tool to stay.
        if (isOn(call.id) && !(call.option & ExecuteUntilCancelled)) {
            tool()->clear();
            return S_OK;
        }
        // Also reached while the other of the two is on, and then just switches between pen and
        // eraser. The mode is set before the tool becomes active.
        tool()->erases = (call.id & 0xFFFF) == CmdTableEraser;
        tool()->setActive();
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(takesNewObjects());
        item.setChecked(isOn(call.id));
    }
};

}

// Lets the pen be chosen while no cells are selected: tables::canChoosePen() asks here, so people
// can set the line before they draw the first table.
bool tables::isDrawing()
{
    const DrawTableShareInfo *tool = toolIn(KVApplication::getInstance()->getGlobalFilterMgr());
    return tool && tool->isActive();
}

IKMsgHandler *createTableDrawing(AbstractLayerControl *shapes)
{
    return zbase::KComObject<KDrawTableFilterUil>::create(shapes);
}

static KCommand_DrawTable command({ "DrawTable", "TableEraser" });
