/*
 * Runs a drag from its start to the write into the model, leaving what is dragged and how it
 * changes to derived classes. StartFromHit sets up a band and takes over the input; moves,
 * modifier keys and scrolling then lead to update and a redraw, and the release to apply. A drag
 * that ends passes through finish, which clears m_active first, so later calls to end it do
 * nothing. The two ghost functions at the end serve the drawing: one paints a shape at a place it
 * doesn't have yet, the other tells how much room that takes.
 */
#include "core/edit/drag_tool.h"

#include "core/base/budget.h"
#include "core/drawing/rubber.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/drag_out.h"
#include "core/layer/paint_event.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/layer/view_objects.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"

#include <QDrag>
#include <QMimeData>

#include <algorithm>

using namespace drawing;

class DragTool::Band : public IRubberDrawer {
    Z_MAP_BEGIN(Band)
    Z_ITEM(IRubberDrawer)
    Z_MAP_END
public:
    explicit Band(DragTool *tool)
        : m_tool(tool)
    {
    }
    HRESULT draw(zpt::PainterExt *painter) override
    {
        // Redraws can come between two messages, before goesOn has noticed that the dragged things
        // are gone.
        if (!m_tool->isAlive())
            return S_OK;
        painter->setTransform(m_tool->m_drawing->getLayerTransform(), true);
        painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
        m_tool->draw(painter);
        return S_OK;
    }
    QRect bounds() override
    {
        const QRectF area = m_tool->drawnArea();
        IKViewportService *viewport = m_tool->m_drawing->getViewPortService();
        if (area.isNull() || !viewport)
            return {};
        const QRect twips = m_tool->m_drawing->getLayerTransform().mapRect(area).toAlignedRect();
        // QRect::right() is left + width - 1, so 1 is added to reach the real edge: left 10 and
        // width 5 give 14, and the edge is at 15.
        POINT corners[] = { { twips.left(), twips.top() }, { twips.right() + 1, twips.bottom() + 1 } };
        if (FAILED(viewport->LPtoDP(corners, 2)))
            return {};
        return QRect(QPoint(corners[0].x, corners[0].y), QPoint(corners[1].x, corners[1].y)).adjusted(-2, -2, 2, 2);
    }

private:
    DragTool *m_tool;
};

DragTool::DragTool(AbstractLayerControl *control)
{
    setLayerControl(control);
    InitShapeTreeCtrl(control);
}

DragTool::~DragTool() = default;

HRESULT DragTool::StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    // The press selects; only what follows it is a drag.
    if (event != MouseDragStart || !m_drawing || !m_drawing->canEdit())
        return NotHandled;
    // Set ahead of begin, which may need the place of the press.
    m_from = { double(x), double(y) };
    if (!begin(hit))
        return NotHandled;
    track(event, x, y);
    m_active = true;
    m_dirty = false;
    m_keys = 0;
    m_band.attach(zbase::KComObject<Band>::create(this));
    beginRubber(m_band.get());
    m_drawing->setScrollRepeat(true);
    return GetUilControl()->EnterLocalUil(this);
}

HRESULT DragTool::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    if (!goesOn())
        return NotHandled;
    track(event, x, y);
    setPointer(x, y);
    m_keys = shift;
    switch (event) {
    case MouseMove:
        if (leavesView() && dragOut())
            return S_OK;
        // Stays false for a press released without a move, which then writes nothing.
        m_dirty = true;
        update({ double(x), double(y) }, shift);
        doRubber();
        break;
    case MouseRelease: {
        // The band goes before the model changes. m_active is false from here on, so an OnLeaveUIL
        // in the middle of the step returns at once and ended runs a single time.
        finish();
        if (m_dirty && stepName()) {
            KTransToolGuard step(m_drawing->getTransactionTool(), stepName());
            // S_FALSE and errors leave the step not done.
            step.done = apply(shift) == S_OK;
        } else if (m_dirty) {
            // A step that is taken back would bring the old selection back, too.
            apply(shift);
        }
        ended();
        GetUilControl()->LeaveLocalUil();
        break;
    }
    case MouseRightPress:
        cancel();
        break;
    default:
        break;
    }
    return S_OK;
}

HRESULT DragTool::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (event == KeyDown && key == KeyEscape) {
        cancel();
    } else if ((key == KeyShift || key == KeyCtrl || key == KeyAlt) && goesOn()) {
        // The result changes with the keys, also while the pointer rests.
        m_keys = shift;
        update(lastPointer(), shift);
        doRubber();
    }
    return S_OK;
}

HRESULT DragTool::OnNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    if (code == ViewDeactivated) {
        cancel();
    } else if (code == ScrollRepeat && goesOn()) {
        // The view has moved below the resting pointer.
        POINT point { int(w), int(l) };
        // The message brings device coordinates, taken back the opposite way to Band::bounds: to
        // logical ones, then through the inverted layer transform. setPointer stores the result,
        // from which a key pressed later goes on.
        IKViewportService *viewport = m_drawing->getViewPortService();
        if (viewport && SUCCEEDED(viewport->DPtoLP(&point, 1))) {
            const QPointF inside = m_drawing->getLayerTransform().inverted().map(QPointF(point.x, point.y));
            setPointer(inside.x(), inside.y());
            update(inside, m_keys);
            doRubber();
        }
    }
    return NotHandled;
}

/// Over another window the shapes themselves go on as a drag of the desktop.
bool DragTool::dragOut()
{
    IKDataTransfer *transfer = m_drawing->getDataTransfer();
    // Copying is put off until the pointer is over another window. Without data the drag goes on
    // in the view.
    std::unique_ptr<QMimeData> data = transfer && transfer->isOverOther() ? m_drawing->copySelected() : nullptr;
    QDrag *drag = data ? transfer->drag() : nullptr;
    if (!drag)
        return false;
    // Keeps this object for the lines below, as cancel may release the last other reference while
    // m_drawing is still needed.
    const zbase::tv_stdptr<IKMsgHandler> alive(this);
    cancel();
    drag->setMimeData(data.release());
    const Qt::DropAction action = ::dragOut(drag);
    // Other programs only get copies, and what came back is where it was dropped.
    if (action == Qt::MoveAction && drag->target() && drag->target() != drag->source())
        m_drawing->exec(nullptr, CmdDeleteObject, OLECMDEXECOPT_DODEFAULT, nullptr);
    return true;
}

bool DragTool::goesOn()
{
    if (m_active && !isAlive())
        cancel();
    return m_active;
}

void DragTool::cancel()
{
    OnLeaveUIL();
    GetUilControl()->LeaveLocalUil(0);
}

void DragTool::finish()
{
    if (!m_active)
        return;
    m_active = false;
    m_drawing->setScrollRepeat(false);
    m_band.reset();
}

void DragTool::OnLeaveUIL()
{
    if (!m_active)
        return;
    finish();
    ended();
}

static void drawLook(zpt::PainterExt *painter, ShapeVisual *visual, const QRectF &rect, const QTransform &toDrawing)
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setOpacity(0.5);
    KDrawingEnvParam environment;
    environment.rubber = true;
    const bool sameSize = rect.size() == visual->rect().size();
    if (sameSize || visual->isGroupVisual() || visual->coreShape()->hasGraphicData()) {
        const QSizeF size = visual->rect().size();
        // A level or upright line has no extent in one direction; a factor of 1 avoids the
        // division by 0.
        const double sx = size.width() > 0 ? rect.width() / size.width() : 1;
        const double sy = size.height() > 0 ? rect.height() / size.height() : 1;
        // Applied from left to right: a shape of 200 by 100 dragged to (50, 0) with 400 by 100
        // gets factors 2 and 1, so its point (100, 50) lands on (250, 50) before toDrawing.
        const QTransform stretched =
            QTransform::fromScale(sx, sy) * QTransform::fromTranslate(rect.x(), rect.y()) * toDrawing;
        VisualPaintEvent event(painter, {});
        event.setDrawEnvParam(environment);
        event.transStack().push(stretched * painter->transform());
        visual->drawSingleVisualRubber(&event, visual);
        return;
    }
    // Another size is laid out anew, so that corners stay round and lines as wide as they are.
    ZavRubberStruct rubber;
    rubber.kind = ZavRubberStruct::Rect;
    rubber.rect = rect.toRect();
    DelegateRubberRenderModel model(visual, rubber);
    // Takes out the visual's present way to the layer and puts toDrawing in its place.
    painter->setTransform(visual->calcTransFromCurrent2Layer().inverted() * toDrawing, true);
    SingleVisualRenderer(&model, environment).draw(painter);
    if (visual->fill().isVisible() || visual->outline().isVisible() || visual->coreShape()->isPicture())
        return;
    painter->setTransform(model.placement(), true);
    for (const PainterPathItem &item : model.getPaths())
        drawSpecialRubberWithNoFill(painter, item);
}

void drawGhost(zpt::PainterExt *painter, ShapeVisual *visual, const QRectF &rect, const QTransform &toDrawing)
{
    if (Budget::take(0))
        drawLook(painter, visual, rect, toDrawing);
    // Asked again after the drawing: when nothing is left by now, a gray frame marks the place,
    // even if part of the look has been painted.
    if (Budget::take(0))
        return;
    const zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(toDrawing, true);
    painter->setBrush(Qt::NoBrush);
    painter->setPen(zpt::PainterFactory::hairLinePen(Qt::gray));
    (*painter)->drawRect(rect);
}

QRectF ghostArea(const ShapeVisual *visual, const QRectF &rect, const QTransform &toDrawing)
{
    const QRectF own = visual->rect(), painted = visual->boundingRectSelf(1) | own;
    // The pointer of a callout grows with its box.
    const double across = own.width() > 0 ? std::max(1., rect.width() / own.width()) : 1, down = own.height() > 0 ? std::max(1., rect.height() / own.height()) : 1;
    // What is painted outside of the box grows with it but doesn't shrink: 10 on the left and 30
    // on the right of a box 100 wide become 20 and 60 at a width of 200, and stay 10 and 30 at a
    // width of 50.
    return toDrawing.mapRect(rect.adjusted((painted.left() - own.left()) * across, (painted.top() - own.top()) * down,
        (painted.right() - own.right()) * across, (painted.bottom() - own.bottom()) * down));
}
