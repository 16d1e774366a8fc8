/*
 * Turns pointer events on a table into selected cells, edited texts and moved lines. A press
 * chooses a drag mode from what was hit, each move acts by that mode, and the release ends it,
 * changing the table if a line was moved. onMouse leads all of this and leaves to
 * DefaultLayerControl what stays NotHandled, which is how clicks reach the text of a cell. The
 * selected range lives in TableSelection, while an edited text has a control of its own below this
 * one; selecting other cells ends that editing first.
 */
#include "vyn/tables/interaction/table_control.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/uil_control.h"
#include "core/layer/view_objects.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_commands.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "core/text/unchanged_texts.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_paste.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/registration.h"
#include "vyn/tables/view/table_visual.h"

#include <QMimeData>

using drawing::AbstractTextframeVisual;

namespace objtable {

namespace {

/// Cells have the same texts as shapes.
class VynObjTableFactory final : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
    {
        return createTableVisual(model, context);
    }
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
    {
        // A layer that is no text frame gets no control.
        auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(layer);
        return frame ? createTextFrameControl(frame, context) : nullptr;
    }
};

// Cells are missing on purpose: for a code that is not listed, setCursorForHit leaves the cursor
// as it is.
constexpr struct {
    int hit, cursor;
} kCursors[] = { { HitTableHoriBorder, CursorRowBorder }, { HitTableVertBorder, CursorColumnBorder },
    { HitTableRowLeft, CursorRowFromLeft }, { HitTableRowRight, CursorRowFromRight }, { HitTableColTop, CursorColumnFromAbove },
    { HitTableColBottom, CursorColumnFromBelow } };

// Exec and Get make the same test, so the command is enabled just when it would do something. The
// casts hold because the table control registers these commands to itself.
class KDgTxCmdSelectAll_ObjTable : public KDgTxCmd {
public:
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        auto *control = static_cast<VynObjTableControl *>(m_cmds->control());
        if (control->selectedCells().isEmpty())
            return NotHandled;
        control->selectAllCells();
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item || static_cast<VynObjTableControl *>(m_cmds->control())->selectedCells().isEmpty())
            return NotHandled;
        item->setEnabled(true);
        return S_OK;
    }
};

class KDgTxCmds_ObjTable : public KDgTxCmds {
    KDgTxCmd *GetCmdSelectAll() override { return made<KDgTxCmdSelectAll_ObjTable>(SelectAll); }
};

}

bool VynObjTableControl::isEditable()
{
    const int view = getContext()->getLayoutType();
    // The master views are tested as a range, so this depends on the order of the layout types.
    return view == SlideView || view == NotesPageView || (view >= MasterView && view <= NotesMasterView);
}

VynObjTableControl::VynObjTableControl(AbstractLayer *layer, AbstractContext *context)
    : DefaultLayerControl(layer, context)
{
    // In other views m_textCommands stays null.
    if (!isEditable())
        return;
    m_textCommands = std::make_unique<KDgTxCmds_ObjTable>();
    m_textCommands->RegisterTo(this);
}

VynObjTableControl::~VynObjTableControl()
{
    // The rubber band has a pointer to m_line, a member of this object, and must lose it before
    // the object goes.
    if (m_drag == RowBorder || m_drag == ColumnBorder)
        finish();
}

TableGraphic *VynObjTableControl::table()
{
    // Unchecked: registerTableControl has this control made for table layers alone.
    return static_cast<TableGraphic *>(getLayer()->getModel());
}

TableVisual *VynObjTableControl::tableVisual()
{
    return static_cast<TableVisual *>(getVisual());
}

TableSelection *VynObjTableControl::tableSelection()
{
    return static_cast<TableSelection *>(getSelection());
}

AbstractVisualFactory *VynObjTableControl::getVisualFactory()
{
    // One for all tables; it has no state.
    static VynObjTableFactory factory;
    return &factory;
}

// ----------------------------------------------------------------------------------------------------------- selection

KObjTableCellRange VynObjTableControl::selectedCells()
{
    return tableSelection()->range();
}

void VynObjTableControl::endCellTextEditing()
{
    if (AbstractLayerControl *text = getActiveSubLayerCtrl())
        text->onLeaveUIL();
}

void VynObjTableControl::selectCells(const KObjTableCellRange &cells)
{
    // The range is compared as the table expands it, since that is how the selection may hold it.
    // Returning here also keeps a running text edit and m_left, which matters while a drag reports
    // the same cells again and again.
    if (table()->expanded(cells) == tableSelection()->cells())
        return;
    endCellTextEditing();
    m_left = {};
    tableSelection()->selectCells(cells);
}

void VynObjTableControl::selectAllCells()
{
    // Read before and stored after, because selectCells changes the selection and clears m_left.
    const KObjTableCellRange left = selectedCells();
    selectCells(table()->wholeRange());
    m_left = left;
}

drawing::TextSelection *VynObjTableControl::editedText()
{
    AbstractLayerControl *text = getActiveSubLayerCtrl();
    return text ? dynamic_cast<drawing::TextSelection *>(text->getSelection()) : nullptr;
}

TextTarget VynObjTableControl::selectedTexts(bool forChange)
{
    if (drawing::TextSelection *edited = editedText())
        return TextTarget(edited);
    // With nothing selected, the whole table is meant.
    const KObjTableCellRange selected = selectedCells(), cells = selected.isEmpty() ? table()->wholeRange() : selected;
    const auto find = [&] { return table()->textsIn(cells); };
    // For reading only: a change has to reach every text, so it gets the full list below. Ends of
    // ranges are exclusive, hence the - 1: rows 1 to 3 have their last slot in row 2.
    if (!forChange && UnchangedTexts::isAlive())
        return m_alikeTexts.oneOfEach({ table()->slot(cells.firstRow, cells.firstCol), table()->slot(cells.endRow - 1, cells.endCol - 1) }, table()->getRoot(), find);
    std::vector<TextPiece> texts;
    for (drawing::AbstractTextFrame *text : find())
        texts.push_back(wholeText(text));
    return TextTarget(std::move(texts));
}

void VynObjTableControl::editCell(int row, int column)
{
    VynObjTableTextFrame *frame = table()->cellAt(row, column)->makeTextFrame();
    auto *text = dynamic_cast<AbstractTextframeVisual *>(frame->getVisual(getContext()));
    if (!text)
        return;
    // Comes after the check above, so that a cell without a suitable visual leaves the current
    // editing alone.
    endCellTextEditing();
    text->enterTextEditState();
    drawing::TextSelection *selection = editedText();
    if (!selection)
        return;
    // The last character of the stream stays outside the selection. A length of 6 selects 0 to 5;
    // a length of 1 gives an empty range, and so a caret.
    selection->setTextRange(0, frame->ensureTextStream()->GetLength() - 1);
    selection->setTextSelectionType(selection->range().length ? TxSelAll : TxSelCaret);
}

void VynObjTableControl::startWriting()
{
    editCell(0, 0);
    if (drawing::TextSelection *text = editedText()) {
        // editCell has selected the whole text, and typing would replace it. An empty range at the
        // end lets people go on behind it.
        const int end = table()->cellAt(0, 0)->textFrame()->ensureTextStream()->GetLength() - 1;
        text->setTextRange(end, end);
        text->setTextSelectionType(TxSelCaret);
    }
}

// ------------------------------------------------------------------------------------------------------------- pointer

void VynObjTableControl::setCursorForHit(int code)
{
    for (const auto &known : kCursors) {
        if (known.hit == code)
            getCursor()->setCursor(known.cursor);
    }
}

void VynObjTableControl::start(Drag drag)
{
    m_drag = drag;
    // While a press may still mark letters, the pointer is left to the control of the text; the
    // other modes take it for the table.
    if (drag != CellText)
        getUilControl()->EnterCaptureState();
    if (drag == RowBorder || drag == ColumnBorder) {
        // Set before the band gets the line, or it could be drawn where the last drag ended.
        m_line.place = m_press;
        if (IKRubberBand *band = getRubberBand())
            band->attach(&m_line);
    }
}

/// Scripts may delete rows and columns meanwhile.
bool VynObjTableControl::hasDraggedLine()
{
    const int rows = table()->getRowCount(), columns = table()->getColCount();
    return m_drag == RowBorder ? m_border < rows && m_taken < columns : m_drag != ColumnBorder || (m_border < columns && m_taken < rows);
}

void VynObjTableControl::finish()
{
    if (m_drag == RowBorder || m_drag == ColumnBorder) {
        if (IKRubberBand *band = getRubberBand()) {
            band->detach(&m_line);
            band->repaint();
        }
    }
    // Depends on the order of Drag: NoDrag and CellText come first and have captured nothing.
    if (m_drag > CellText)
        getUilControl()->LeaveCaptureState();
    m_drag = NoDrag;
}

/// The frame is taken to move the table.
bool VynObjTableControl::isBorderToMove(int code)
{
    const ObjTableHitTestParam place = tableVisual()->lastHit();
    const int border = code == HitTableHoriBorder ? place.row : place.column;
    return border > 0 && border < (code == HitTableHoriBorder ? table()->getRowCount() : table()->getColCount());
}

HRESULT VynObjTableControl::press(const QPointF &point, ZAV_ShiftState shift)
{
    m_press = point;
    // Holds until onMouse gets a MouseDragQuery. A release before that counts as a click.
    m_isOnlyPressed = true;
    const ZavHitTest hit = tableVisual()->hitTestSelf(point);
    const ObjTableHitTestParam place = tableVisual()->lastHit();
    if (hit.isEmpty())
        return NotHandled;
    switch (hit.code) {
    case HitTableRowLeft:
    case HitTableRowRight:
        start(Rows);
        // The end is exclusive: row 2 is { 2, 3 } across all columns.
        selectCells({ place.row, place.row + 1, 0, table()->getColCount() });
        return S_OK;
    case HitTableColTop:
    case HitTableColBottom:
        start(Columns);
        selectCells({ 0, table()->getRowCount(), place.column, place.column + 1 });
        return S_OK;
    case HitTableHoriBorder:
    case HitTableVertBorder:
        // NotHandled lets the default handling have the press, and no drag mode is set.
        if (!canEdit() || !isBorderToMove(hit.code))
            return NotHandled;
        m_border = hit.code == HitTableHoriBorder ? place.row : place.column;
        m_taken = hit.code == HitTableHoriBorder ? place.column : place.row;
        start(hit.code == HitTableHoriBorder ? RowBorder : ColumnBorder);
        return S_OK;
    case HitTableCell:
        // Within the edited text it marks letters.
        if (shift & ShiftKey && !selectedCells().isEmpty()
            && !(editedText() && selectedCells().contains(place.row, place.column))) {
            extendTo(place.row, place.column);
            return S_OK;
        }
        // The mode is noted, but the press goes on to the text. Later moves can then still turn it
        // into a selection of cells.
        start(CellText);
        return NotHandled;
    }
    return NotHandled;
}

HRESULT VynObjTableControl::drag(const QPointF &point)
{
    const QRectF box = tableVisual()->rect();
    switch (m_drag) {
    case CellText: {
        // Within one cell the text goes on marking letters. Once the way from the press reaches a
        // second cell, whole cells are selected instead.
        const KObjTableCellRange cells = tableVisual()->hitTestRange(m_press, point);
        if (table()->cellsIn(cells).size() < 2)
            return NotHandled;
        // The text has followed the pointer so far.
        if (AbstractLayerControl *text = getActiveSubLayerCtrl())
            text->getUilControl()->LeaveCaptureState();
        // After the text has let go of the pointer, since this captures it for the table.
        start(Cells);
        selectCells(cells);
        return S_OK;
    }
    case Cells:
        selectCells(tableVisual()->hitTestRange(m_press, point));
        return S_OK;
    case Rows:
        // The sides of the table stand in for the pointer's x, so whole rows are taken however far
        // it strays sideways. Columns do the same with y.
        selectCells(tableVisual()->hitTestRange({ box.left(), m_press.y() }, { box.right(), point.y() }));
        return S_OK;
    case Columns:
        selectCells(tableVisual()->hitTestRange({ m_press.x(), box.top() }, { point.x(), box.bottom() }));
        return S_OK;
    default:
        // What remains are the two kinds of lines. Until a drag has really begun, the line stays
        // where it was pressed, so a trembling hand doesn't shift it.
        m_line.place = m_isOnlyPressed ? m_press : point;
        getRubberBand()->repaint();
        return S_OK;
    }
}

HRESULT VynObjTableControl::release(const QPointF &point, ZAV_ShiftState shift)
{
    // finish resets m_drag, so the mode is copied first.
    const Drag done = m_drag;
    finish();
    if (done == CellText)
        return NotHandled;
    if (done != RowBorder && done != ColumnBorder) {
        KTextFormatPainter::finish(this, selectedTexts(true));
        return S_OK;
    }
    // From right to left, columns grow towards smaller x: pressed at 300 and released at 280, the
    // line has moved by 20, not -20.
    const double moved = done == RowBorder ? point.y() - m_press.y()
        : table()->uses(RightToLeft)       ? m_press.x() - point.x()
                                           : point.x() - m_press.x();
    if (m_isOnlyPressed || std::abs(moved) < 1) {
        // Narrow columns are mostly lines: who only clicks means the cell.
        const KObjTableCellRange cell = tableVisual()->hitTestRange(point, point);
        placeCaret(cell.firstRow, cell.firstCol, true);
        return S_OK;
    }
    const std::vector<int> &lines = done == RowBorder ? table()->rowPositions() : table()->columnPositions();
    // A line at 1000 that was moved by 40 goes to 1040, which is then converted for the model.
    const int position = int((lines[size_t(m_border)] + moved) * EmuPerTwip);
    // Begins after the case of a mere click has returned, so a click opens no transaction.
    KTransToolGuard step(getTransactionTool(), "Cell Size");
    const bool alone = shift & (ShiftKey | CtrlKey);
    // Tries first to move just the part of the line in the row or column where it was taken. If
    // that answers false, or Shift or Ctrl is held, the whole line moves.
    if (!alone && moveBorderPart(table(), done == RowBorder, m_border, m_taken, position)) {
        // It is done.
    } else if (done == RowBorder)
        setHoriBorderPos(table(), m_border, position);
    else
        setVertBorderPos(table(), m_border, position, alone);
    step.done = 1;
    return S_OK;
}

/// Several selected cells stay selected; a single one is edited, and its text has the menu.
HRESULT VynObjTableControl::rightClick(ZAV_MouseEvent event, const QPointF &point)
{
    const KObjTableCellRange cells = tableSelection()->cells();
    // If adding the clicked cell makes the range larger, the click was outside the selection, and
    // the default handling gets it.
    if (table()->cellsIn(cells).size() < 2 || cells.united(tableVisual()->hitTestRange(point, point)) != cells)
        return NotHandled;
    // The press is only taken, so that the selection stays; the menu comes with the release.
    return event == MouseRightPress ? S_OK : ::showPopupMenu(this, point.x(), point.y(), u"Table Cell Popup Menu");
}

HRESULT VynObjTableControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    const QPointF point(x, y);
    HRESULT result = NotHandled;
    // Text that was dragged took the release along.
    if ((event == MouseMove && m_drag != NoDrag && !(shift & LeftButton)) || !hasDraggedLine())
        finish();
    // Must precede the branches below, as drag and release ask for it.
    if (event == MouseDragQuery)
        m_isOnlyPressed = false;
    if (isEditable()) {
        if (event == MousePress)
            result = press(point, shift);
        else if (event == MouseDragQuery && m_drag > CellText)
            result = HRESULT(::NoDrag); // of the table itself
        else if (event == MouseMove && m_drag != NoDrag)
            result = drag(point);
        else if (event == MouseRelease && m_drag != NoDrag)
            result = release(point, shift);
        else if (event == MouseRightPress || event == MouseRightRelease)
            result = rightClick(event, point);
        else if (event == MouseMove && !(shift & LeftButton)) {
            // The pointer hovers. Over a cell, or a border that can't be moved, the default
            // handling chooses the cursor; elsewhere on the table this returns without asking it.
            const ZavHitTest hit = tableVisual()->hitTestSelf(point);
            const bool isBorder = hit.code == HitTableHoriBorder || hit.code == HitTableVertBorder;
            if (!hit.isEmpty() && hit.code != HitTableCell && (!isBorder || isBorderToMove(hit.code))) {
                setCursorForHit(hit.code);
                return S_OK;
            }
        }
    }
    if (result == NotHandled)
        result = DefaultLayerControl::onMouse(event, shift, x, y);
    // Nobody moves the table by its cells, also when their text leaves the question open.
    return result == NotHandled && event == MouseDragQuery && m_drag == CellText ? HRESULT(::NoDrag) : result;
}

bool VynObjTableControl::canDropText(const QMimeData *data)
{
    // Files often bring their names as text, too, so anything with addresses is refused.
    return data->hasText() && !data->hasUrls() && isEditable() && canEdit();
}

/// Beside the text of a cell, but into it.
HRESULT VynObjTableControl::onDropText(const QPointF &point, const QMimeData *data)
{
    const KObjTableCellRange place = tableVisual()->hitTestRange(point, point);
    const auto *text = dynamic_cast<AbstractTextframeVisual *>(
        table()->cellAt(place.firstRow, place.firstCol)->makeTextFrame()->getVisual(getContext()));
    AbstractLayerControl *cell = text ? text->getLayerControl() : nullptr;
    // The point is in the table's coordinates, and the text expects its own. Without a control for
    // the cell, the drop fails.
    return cell ? cell->onDropText(mapPt2DestLayer(cell, point), data) : E_FAIL;
}

HRESULT VynObjTableControl::Line::draw(zpt::PainterExt *painter)
{
    if (control->m_drag != RowBorder && control->m_drag != ColumnBorder)
        return NotHandled;
    const QRectF box = control->tableVisual()->rect();
    // The line is laid out in the table's coordinates, and both ends are mapped to the pane. Only
    // one coordinate of place counts: y for a row line, which spans the full width, and x for a
    // column line.
    const QTransform toPane = control->tableVisual()->calcTransFromCurrent2View();
    QPainterPath path;
    if (control->m_drag == RowBorder) {
        path.moveTo(toPane.map(QPointF(box.left(), place.y())));
        path.lineTo(toPane.map(QPointF(box.right(), place.y())));
    } else {
        path.moveTo(toPane.map(QPointF(place.x(), box.top())));
        path.lineTo(toPane.map(QPointF(place.x(), box.bottom())));
    }
    QPen pen = zpt::PainterFactory::hairLinePen(QColor(0xB9, 0xB9, 0xB9));
    pen.setDashPattern({ 1, 1 });
    painter->strokePath(path, pen, true);
    return NotHandled;
}

// -------------------------------------------------------------------------------------------------------------- lookup

VynObjTableControl *activeTable(AbstractLayerControl *pane)
{
    // Goes from the pane down through the active controls and stops at the first table. On each
    // level a single selected shape that holds a table counts as well; with two shapes selected
    // the search just goes deeper.
    for (AbstractLayerControl *control = pane; control; control = control->getActiveSubLayerCtrl()) {
        if (auto *table = dynamic_cast<VynObjTableControl *>(control))
            return table;
        const auto *shapes = dynamic_cast<drawing::ShapeTreeSelection *>(control->getSelection());
        const drawing::AbstractShape *shape =
            shapes && shapes->getSelectedShapeCount() == 1 ? shapes->getSelectedShape(0) : nullptr;
        auto *table = shape ? dynamic_cast<TableGraphic *>(shape->getGraphicData()) : nullptr;
        if (table)
            return dynamic_cast<VynObjTableControl *>(table->getLayerControl(control->getContext()));
    }
    return nullptr;
}

}

void registerTableControl()
{
    using namespace objtable;
    // The cast gives the lambda the base class as its return type. The caller receives a new
    // object for each layer and context.
    drawing::ShapeTreeFactory::setControlMaker(LayerType::Table, [](AbstractLayer *layer, AbstractContext *context) {
        return static_cast<AbstractLayerControl *>(new VynObjTableControl(layer, context));
    });
}
