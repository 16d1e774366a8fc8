/*
 * Runs a mode in which one shape is edited by dragging its own handles, from the first press to
 * the change in the document. A press reads the shape and picks a grab, a drag shows the change
 * through the rubber band, and the release applies it as one transaction step and reads the shape
 * again. m_grab says what is held and m_dragging whether the band is up; a press sets the first, a
 * started drag the second. Menu commands work on the grab remembered from the last right press.
 * end() may destroy the object, so no member may be touched after it.
 */
#include "core/edit/shape_mode.h"

#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/uil_control.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"

namespace drawing {

ShapeMode::ShapeMode(ShapeTreeControl *control, AbstractShape *shape)
    : m_shape(shape)
{
    setLayerControl(control);
    InitShapeTreeCtrl(control);
    m_otherSelected.setSingleShot(true);
    // The timer is also the context object, so the connection goes with it and the lambda cannot
    // outlive the mode. The selection is compared again because it may have been restored by then.
    QObject::connect(&m_otherSelected, &QTimer::timeout, &m_otherSelected, [this] {
        if (m_drawing->selectedShapes() != QList<AbstractShape *> { m_shape.get() })
            end();
    });
}

ShapeMode::~ShapeMode() = default;

HRESULT ShapeMode::QueryInterface(const GUID &id, void **out)
{
    if (id != iidOf<IRubberDrawer>())
        return KMsgHandler<IKMsgHandler>::QueryInterface(id, out);
    *out = static_cast<IRubberDrawer *>(this);
    // The caller gets a reference of its own and has to release it.
    AddRef();
    return S_OK;
}

ShapeVisual *ShapeMode::visual() const
{
    return m_drawing->visualOf(m_shape.get());
}

double ShapeMode::onScreen(double twips) const
{
    return twips / m_drawing->zoom();
}

// Without a visual this gives the origin, which looks like a real point, so callers test visual()
// first.
QPointF ShapeMode::own(double x, double y) const
{
    const ShapeVisual *v = visual();
    return v ? v->calcTransFromCurrent2Layer().inverted().map(QPointF(x, y)) : QPointF();
}

QRectF ShapeMode::shown() const
{
    const ShapeVisual *v = visual();
    return v ? v->calcTransFromCurrent2Layer().mapRect(area()) : QRectF();
}

// Takes a rectangle in the shape's own coordinates; visual() must not be null. Take a shape of 200
// x 100 anchored at (100, 100), turned by 90 degrees and widened to 300: the new centre (150, 50)
// maps to (200, 200), the anchor becomes (50, 150, 300, 100), and the shape's left edge stays
// where it was seen.
void ShapeMode::place(const QRectF &rect)
{
    ShapeVisual *v = visual();
    // The turn is about the centre, so the centre is what keeps its place.
    const QPointF centre = v->calcTransFromCurrent2Layer().map(rect.center());
    v->setAnchorRect({ centre - QPointF(rect.width(), rect.height()) / 2, rect.size() });
}

bool ShapeMode::HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF point)
{
    // While dragging, any point belongs to the mode, even far from a handle.
    return m_dragging || (visual() && grabAt(own(point.x(), point.y())) != None);
}

HRESULT ShapeMode::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    if (!visual())
        return NotHandled;
    setPointer(x, y);
    const QPointF point = own(x, y);
    // Undoing may have changed the shape since.
    if (event == MousePress || event == MouseRightPress)
        read();
    switch (event) {
    case MousePress:
        m_grab = grabAt(point);
        if (m_grab == None) {
            // The press is passed on after the mode has ended, so it can still select or move
            // something else.
            end();
            return NotHandled;
        }
        beginDrag(m_grab, point, shift);
        return S_OK;
    case MouseDragQuery:
        return m_grab == None ? HRESULT(NotHandled) : HRESULT(StartLocalDrag);
    case MouseDragStart:
        if (m_grab == None)
            return NotHandled;
        // Has to be set before repaint(), because OnPaint() draws nothing while it is true and
        // draw() takes over.
        m_dragging = true;
        EnterMouseCapture();
        beginRubber(this);
        // What stands still goes from below the band.
        repaint();
        return S_OK;
    case MouseMove:
        if (!m_dragging) {
            const int grab = grabAt(point);
            if (grab == None)
                return NotHandled;
            SetCursor(cursorFor(grab));
            return S_OK;
        }
        drag(point, shift);
        doRubber();
        return S_OK;
    case MouseRelease: {
        // Escape clears m_grab, so the release after a cancelled drag changes nothing.
        if (std::exchange(m_grab, None) == None)
            return NotHandled;
        stopDrag();
        {
            // A press may have changed something already. Taking back nothing would end the mode, as all are told to look anew.
            KTransToolGuard step(m_drawing->getTransactionTool(), stepName());
            // S_FALSE is a success code too and counts as done here, whereas OnCommand() insists
            // on S_OK. The guard's block closes before read() looks at the shape.
            step.done = SUCCEEDED(apply());
        }
        read();
        return S_OK;
    }
    case MouseRightPress:
        // Kept for later, as the menu opens on release and its command comes after that. The point
        // is in the shape's own coordinates.
        m_menuGrab = grabAt(point);
        m_menuAt = point;
        return menuFor(m_menuGrab) ? HRESULT(S_OK) : HRESULT(NotHandled);
    case MouseRightRelease:
        return menuFor(m_menuGrab) ? ShowPopMenu(x, y, menuFor(m_menuGrab), 0) : HRESULT(NotHandled);
    case MouseClick:
    case MouseDoubleClick:
    case MouseDragEnd:
        return S_OK;
    default:
        return NotHandled;
    }
}

static bool isOfMenu(ULONG id)
{
    return id >= 41063 && id <= 41070;
}

HRESULT ShapeMode::OnCommand(const GUID *, ULONG id, ULONG, void *)
{
    if (!isOfMenu(id) || kind() != ShapeModeKind::Points || isLeaving())
        return NotHandled;
    if (id == ExitEditPoints) {
        end();
        return S_OK;
    }
    if (m_menuGrab == None || !visual())
        return S_FALSE;
    KTransToolGuard step(m_drawing->getTransactionTool(), stepName());
    // The grab is used up by the command, so a second one without a new right press ends in
    // S_FALSE above. If run() fails, apply() is not called.
    step.done = run(id, std::exchange(m_menuGrab, int(None)), m_menuAt) && apply() == S_OK;
    read();
    repaint();
    return S_OK;
}

HRESULT ShapeMode::Get(const GUID *, ULONG code, void *, void *out)
{
    // The low 16 bits hold the command and the rest the state asked for: 0x1A067 is command 41063
    // with state 1.
    const ULONG id = code & 0xFFFF, state = code >> 16;
    if (!isOfMenu(id) || kind() != ShapeModeKind::Points || isLeaving())
        return NotHandled;
    // An item can be visible yet disabled: being enabled also takes a grab, except for
    // ExitEditPoints.
    const bool answer = state == StateChecked ? isChecked(id, m_menuGrab)
                                              : isOffered(id, m_menuGrab) && (state == StateVisible || id == ExitEditPoints || m_menuGrab != None);
    if (out && (state == StateChecked || state == StateVisible || state == StateEnabled))
        *static_cast<ZVALUE *>(out) = answer;
    return S_OK;
}

HRESULT ShapeMode::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    if (event == KeyDown && (key == KeyDelete || key == KeyBackspace) && kind() == ShapeModeKind::Points && !isLeaving()) {
        // Never the whole shape.
        m_menuGrab = m_dragging ? None : lastPoint();
        OnCommand(nullptr, DeletePoint, 0, nullptr);
        return S_OK;
    }
    if (event != KeyDown || (key != KeyEscape && key != KeyEnter))
        return NotHandled;
    // Escape in a drag drops just the drag: read() fetches the unchanged shape and the mode goes
    // on. Enter, or Escape without a drag, ends the mode.
    if (m_dragging && key == KeyEscape) {
        m_grab = None;
        stopDrag();
        read();
    } else {
        end();
    }
    return S_OK;
}

// While something is held the shape is not read again, which would overwrite the change in
// progress.
void ShapeMode::OnSelectionChange()
{
    // Undo takes the selection apart and puts it together again, after which the work goes on.
    if (m_drawing->selectedShapes() != QList<AbstractShape *> { m_shape.get() })
        m_otherSelected.start(0);
    else if (m_grab == None)
        read();
}

void ShapeMode::OnModelRemoved(AbstractModel *model)
{
    if (model == static_cast<AbstractModel *>(m_shape.get()))
        end();
}

HRESULT ShapeMode::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    if (m_dragging || !visual())
        return NotHandled;
    // Between drags the shape is read anew, so the handles follow changes made elsewhere.
    if (m_grab == None)
        read();
    zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(visual()->calcTransFromCurrent2Layer(), true);
    paint(painter);
    return NotHandled;
}

HRESULT ShapeMode::draw(zpt::PainterExt *painter)
{
    if (!visual())
        return S_OK;
    zpt::GraphicsStorer state(painter->painter());
    // Qt applies the left matrix first: from the shape to the layer, then through the layer's
    // transform. OnPaint() needs just the first step.
    painter->setTransform(visual()->calcTransFromCurrent2Layer() * m_drawing->getLayerTransform(), true);
    paint(painter);
    return S_OK;
}

// Reports the old and new areas together, so that the old picture is wiped as well, or nothing if
// the area is the same. Each call remembers the area for the next.
void ShapeMode::calcUilDirtyRect(QRectF *out)
{
    const QRectF now = shown();
    *out = now == m_painted ? QRectF() : now | m_painted;
    m_painted = now;
}

void ShapeMode::repaint() const
{
    // If the visual is gone, shown() is empty and the area painted last is still cleared.
    const QRectF area = m_painted | shown();
    Invalidate(&area);
}

void ShapeMode::stopDrag()
{
    // Makes repeated calls harmless, and lowers the flag before repaint() so that OnPaint() draws
    // again.
    if (!std::exchange(m_dragging, false))
        return;
    LeaveMouseCapture();
    endRubber(this);
    repaint();
}

void ShapeMode::end()
{
    m_otherSelected.stop();
    stopDrag();
    repaint();
    // May be the last reference.
    m_drawing->endShapeMode(this);
}

}
