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
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_paste.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/registration.h"
#include "vyn/tables/view/table_visual.h"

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
        auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(layer);
        return frame ? createTextFrameControl(frame, context) : nullptr;
    }
};

constexpr struct {
    int hit, cursor;
} kCursors[] = { { HitRowBorder, CursorRowBorder }, { HitColumnBorder, CursorColumnBorder },
    { HitRowLeft, CursorRowFromLeft }, { HitRowRight, CursorRowFromRight }, { HitColumnTop, CursorColumnFromAbove },
    { HitColumnBottom, CursorColumnFromBelow } };

bool isEditedHere(const AbstractContext *context)
{
    const int view = context->getLayoutType();
    return view == SlideView || view == MasterView || view == NotesPageView;
}

}

VynObjTableControl::VynObjTableControl(AbstractLayer *layer, AbstractContext *context)
    : DefaultLayerControl(layer, context)
{
    if (!isEditedHere(context))
        return;
    m_textCommands = std::make_unique<KDgTxCmds>();
    m_textCommands->RegisterTo(this);
}

VynObjTableControl::~VynObjTableControl()
{
    if (m_drag == RowBorder || m_drag == ColumnBorder)
        finish();
}

TableGraphic *VynObjTableControl::table()
{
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
    static VynObjTableFactory factory;
    return &factory;
}

// ----------------------------------------------------------------------------------------------------------- selection

KObjTableCellRange VynObjTableControl::selectedCells()
{
    return tableSelection()->range();
}

void VynObjTableControl::endTextEditing()
{
    if (AbstractLayerControl *text = getActiveSubLayerCtrl())
        text->onLeaveUIL();
}

void VynObjTableControl::selectCells(const KObjTableCellRange &cells)
{
    if (table()->expanded(cells) == tableSelection()->cells())
        return;
    endTextEditing();
    tableSelection()->selectCells(cells);
}

drawing::TextSelection *VynObjTableControl::editedText()
{
    AbstractLayerControl *text = getActiveSubLayerCtrl();
    return text ? dynamic_cast<drawing::TextSelection *>(text->getSelection()) : nullptr;
}

TextTarget VynObjTableControl::selectedTexts(bool)
{
    if (drawing::TextSelection *edited = editedText())
        return TextTarget(edited);
    std::vector<TextPiece> texts;
    for (drawing::AbstractTextFrame *text : table()->textsIn(selectedCells()))
        texts.push_back(wholeText(text));
    return TextTarget(std::move(texts));
}

void VynObjTableControl::editCell(int row, int column)
{
    VynObjTableTextFrame *frame = table()->cellAt(row, column)->makeTextFrame();
    auto *text = dynamic_cast<AbstractTextframeVisual *>(frame->getVisual(getContext()));
    if (!text)
        return;
    endTextEditing();
    text->enterTextEditState();
    if (drawing::TextSelection *selection = editedText())
        selection->setTextRange(0, frame->ensureTextStream()->GetLength() - 1);
}

void VynObjTableControl::startWriting()
{
    editCell(0, 0);
    if (drawing::TextSelection *text = editedText()) {
        const int end = table()->cellAt(0, 0)->textFrame()->ensureTextStream()->GetLength() - 1;
        text->setTextRange(end, end);
    }
}

// ------------------------------------------------------------------------------------------------------------- pointer

void VynObjTableControl::showCursor(int code)
{
    for (const auto &known : kCursors) {
        if (known.hit == code)
            getCursor()->setCursor(known.cursor);
    }
}

void VynObjTableControl::start(Drag drag)
{
    m_drag = drag;
    if (drag != CellText)
        getUilControl()->EnterCaptureState();
    if (drag == RowBorder || drag == ColumnBorder) {
        m_line.place = m_press;
        if (IKRubberBand *band = getRubberBand())
            band->attach(&m_line);
    }
}

void VynObjTableControl::finish()
{
    if (m_drag == RowBorder || m_drag == ColumnBorder) {
        if (IKRubberBand *band = getRubberBand()) {
            band->detach(&m_line);
            band->repaint();
        }
    }
    if (m_drag > CellText)
        getUilControl()->LeaveCaptureState();
    m_drag = NoDrag;
}

HRESULT VynObjTableControl::press(const QPointF &point, ZAV_ShiftState shift)
{
    m_press = point;
    const ZavHitTest hit = tableVisual()->hitTestSelf(point);
    const TableHit place = tableVisual()->lastHit();
    if (hit.isEmpty())
        return NotHandled;
    switch (hit.code) {
    case HitRowLeft:
    case HitRowRight:
        start(Rows);
        selectCells({ place.row, place.row + 1, 0, table()->getColCount() });
        return S_OK;
    case HitColumnTop:
    case HitColumnBottom:
        start(Columns);
        selectCells({ 0, table()->getRowCount(), place.column, place.column + 1 });
        return S_OK;
    case HitRowBorder:
    case HitColumnBorder:
        // The frame of a table that nobody works in yet is taken to move it.
        if (!canEdit() || !tableSelection()->isActive())
            return NotHandled;
        m_border = hit.code == HitRowBorder ? place.row : place.column;
        start(hit.code == HitRowBorder ? RowBorder : ColumnBorder);
        return S_OK;
    case HitTableCell:
        if (shift & ShiftKey && !selectedCells().isEmpty()) {
            selectCells(selectedCells().united(tableVisual()->cellsBetween(point, point)));
            return S_OK;
        }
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
        const KObjTableCellRange cells = tableVisual()->cellsBetween(m_press, point);
        if (table()->cellsIn(cells).size() < 2)
            return NotHandled;
        // The text has followed the pointer so far.
        if (AbstractLayerControl *text = getActiveSubLayerCtrl())
            text->getUilControl()->LeaveCaptureState();
        start(Cells);
        selectCells(cells);
        return S_OK;
    }
    case Cells:
        selectCells(tableVisual()->cellsBetween(m_press, point));
        return S_OK;
    case Rows:
        selectCells(tableVisual()->cellsBetween({ box.left(), m_press.y() }, { box.right(), point.y() }));
        return S_OK;
    case Columns:
        selectCells(tableVisual()->cellsBetween({ m_press.x(), box.top() }, { point.x(), box.bottom() }));
        return S_OK;
    default:
        m_line.place = point;
        getRubberBand()->repaint();
        return S_OK;
    }
}

HRESULT VynObjTableControl::release(const QPointF &point, ZAV_ShiftState shift)
{
    const Drag done = m_drag;
    finish();
    if (done != RowBorder && done != ColumnBorder)
        return done == CellText ? NotHandled : S_OK;
    const double moved = done == RowBorder ? point.y() - m_press.y() : point.x() - m_press.x();
    if (std::abs(moved) < 1)
        return S_OK;
    const std::vector<int> &lines = done == RowBorder ? table()->rowPositions() : table()->columnPositions();
    const int position = int((lines[size_t(m_border)] + moved) * TableGraphic::EmuPerTwip);
    KTransToolGuard step(getTransactionTool(), zrt::kCachedTr("vyn_objtable", "Cell Size", "ObjTable_CellSize"));
    if (done == RowBorder)
        moveRowBorder(table(), m_border, position);
    else
        moveColumnBorder(table(), m_border, position, shift & (ShiftKey | CtrlKey));
    step.done = 1;
    return S_OK;
}

/// Several selected cells stay selected; a single one is edited, and its text has the menu.
HRESULT VynObjTableControl::rightClick(ZAV_MouseEvent event, const QPointF &point)
{
    const KObjTableCellRange cells = tableSelection()->cells();
    if (table()->cellsIn(cells).size() < 2 || cells.united(tableVisual()->cellsBetween(point, point)) != cells)
        return NotHandled;
    return event == MouseRightPress ? S_OK : ::showPopupMenu(this, point.x(), point.y(), u"Table Cell Popup Menu");
}

HRESULT VynObjTableControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    const QPointF point(x, y);
    HRESULT result = NotHandled;
    if (isEditedHere(getContext())) {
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
            const ZavHitTest hit = tableVisual()->hitTestSelf(point);
            const bool isBorder = hit.code == HitRowBorder || hit.code == HitColumnBorder;
            if (!hit.isEmpty() && hit.code != HitTableCell && (!isBorder || tableSelection()->isActive())) {
                showCursor(hit.code);
                return S_OK;
            }
        }
    }
    return result == NotHandled ? DefaultLayerControl::onMouse(event, shift, x, y) : result;
}

HRESULT VynObjTableControl::Line::draw(zpt::PainterExt *painter)
{
    if (control->m_drag != RowBorder && control->m_drag != ColumnBorder)
        return NotHandled;
    const QRectF box = control->tableVisual()->rect();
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

// ---------------------------------------------------------------------------------------------------------------- keys

bool VynObjTableControl::goToNeighbour(int row, int column, ULONG key)
{
    const KObjTableCellRange area = table()->area(row, column);
    int toRow = area.firstRow, toColumn = area.firstCol;
    switch (key) {
    case KeyUpArrow:
        toRow = area.firstRow - 1;
        break;
    case KeyDownArrow:
        toRow = area.endRow;
        break;
    case KeyLeft:
        toColumn = area.firstCol - 1;
        break;
    case KeyRight:
        toColumn = area.endCol;
        break;
    default:
        return false;
    }
    if (!table()->slot(toRow, toColumn))
        return false;
    editCell(toRow, toColumn);
    if (drawing::TextSelection *text = editedText()) {
        const bool toEnd = key == KeyLeft || key == KeyUpArrow;
        const int end = table()->cellAt(toRow, toColumn)->textFrame()->ensureTextStream()->GetLength() - 1;
        text->setTextRange(toEnd ? end : 0, toEnd ? end : 0);
    }
    return true;
}

/// Through all cells, row by row; behind the last one a new row begins.
bool VynObjTableControl::goByTab(bool back)
{
    const KObjTableCellRange now = selectedCells();
    const std::vector<CellModel *> cells = table()->cellsIn(table()->wholeRange());
    const auto found = std::find(cells.begin(), cells.end(), table()->cellAt(now.firstRow, now.firstCol));
    if (found == cells.end() || (back && found == cells.begin()))
        return true;
    int row = 0, column = 0;
    if (back || found + 1 != cells.end()) {
        table()->find(back ? *(found - 1) : *(found + 1), &row, &column);
    } else {
        if (!canEdit())
            return true;
        KTransToolGuard step(
            getTransactionTool(), zrt::kCachedTr("vyn_objtable", "Insert Rows Below", "ObjTable_InsertRowsBelow"));
        row = table()->getRowCount();
        insertRows(table(), { row - 1, row, 0, table()->getColCount() }, TableSide::After);
        step.done = 1;
    }
    editCell(row, column);
    return true;
}

HRESULT VynObjTableControl::keyForCells(ULONG key, ZAV_ShiftState shift)
{
    const KObjTableCellRange cells = tableSelection()->cells();
    switch (key) {
    case KeyEscape:
        tableSelection()->selectModel(table(), ReplaceSelection);
        return S_OK;
    case KeyF2:
    case KeyEnter:
        editCell(cells.firstRow, cells.firstCol);
        return S_OK;
    case KeyDelete:
    case KeyBackspace: {
        if (!canEdit())
            return S_OK;
        KTransToolGuard step(getTransactionTool(), zrt::kCachedTr("vyn_objtable", "Clear", "ObjTable_Clear"));
        clearTexts(table(), cells);
        step.done = 1;
        return S_OK;
    }
    case KeyUpArrow:
    case KeyDownArrow:
    case KeyLeft:
    case KeyRight:
        if (!(shift & ShiftKey))
            return goToNeighbour(cells.firstRow, cells.firstCol, key) ? S_OK : NotHandled;
        {
            KObjTableCellRange grown = cells;
            if (key == KeyUpArrow || key == KeyDownArrow)
                grown.endRow += key == KeyDownArrow ? 1 : -1;
            else
                grown.endCol += key == KeyRight ? 1 : -1;
            grown = grown.intersected(table()->wholeRange());
            if (!grown.isEmpty())
                selectCells(grown);
            return S_OK;
        }
    }
    return NotHandled;
}

HRESULT VynObjTableControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    const KObjTableCellRange cells = isEditedHere(getContext()) ? selectedCells() : KObjTableCellRange();
    if (event != KeyDown || cells.isEmpty())
        return DefaultLayerControl::onKeyboard(event, key, shift);
    if (key == KeyTab && !(shift & CtrlKey)) {
        goByTab(shift & ShiftKey);
        return S_OK;
    }
    if (!tableSelection()->cells().isEmpty()) {
        const HRESULT result = keyForCells(key, shift);
        if (result != NotHandled)
            return result;
    }
    // An arrow that doesn't move the caret any more leads into the next cell.
    const bool isArrow = key >= KeyLeft && key <= KeyDownArrow && !(shift & (ShiftKey | CtrlKey | AltKey));
    const drawing::TextSelection *text = isArrow ? editedText() : nullptr;
    const int before = text ? text->getInsertion() : -1;
    const HRESULT result = DefaultLayerControl::onKeyboard(event, key, shift);
    if (text && text == editedText() && text->getInsertion() == before && text->getRef() == before)
        goToNeighbour(cells.firstRow, cells.firstCol, key);
    return result;
}

HRESULT VynObjTableControl::onWideChar(ULONG character)
{
    const KObjTableCellRange cells = tableSelection()->cells();
    if (!cells.isEmpty() && character >= ' ' && canEdit())
        editCell(cells.firstRow, cells.firstCol);
    return DefaultLayerControl::onWideChar(character);
}

// -------------------------------------------------------------------------------------------------------------- lookup

VynObjTableControl *activeTable(AbstractLayerControl *pane)
{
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
    drawing::ShapeTreeFactory::setControlMaker(LayerType::Table, [](AbstractLayer *layer, AbstractContext *context) {
        return static_cast<AbstractLayerControl *>(new VynObjTableControl(layer, context));
    });
}
