/*
 * Ties the mouse tools of a page to the places where a drag can begin, and gives those places
 * their cursors. Two routes are used: moving, turning and the handles are bound to hit codes at
 * the hit dispatcher, while the selection frame, the format painter and the drawing of new shapes
 * are pushed as filters on the LayerUilControl. For handles one object stands in between and picks
 * the tool when the drag starts. The control must already have its LayerUilControl; without it the
 * registering functions answer E_INVALIDARG.
 */
#include "core/edit/tools.h"

#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/drag_tool.h"
#include "core/edit/draw_tool.h"
#include "core/edit/format_painter.h"
#include "core/edit/shape_handles.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/transform_tools.h"
#include "core/layer/application.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/paint/painter_ext.h"

using namespace drawing;

namespace {

/// Gives a grabbed handle to the tool for its kind. Codes alone don't tell: many adjustments reach into those of
/// sizing, and lines have ends where others have corners.
class HandleTool : public KMouseLocalUil {
public:
    // The three tools are made once and live as long as this one; a drag only chooses among them.
    explicit HandleTool(AbstractLayerControl *control)
        : m_adjust(createAdjustTool(control))
        , m_lineEnd(createLineEndTool(control))
        , m_size(createSizeTool(control))
    {
        setLayerControl(control);
    }
    // Works out the handles of the hit shape for the present zoom and looks which lies under the
    // pointer. An adjustment comes first, whatever its code, then the ends of a line, then sizing.
    // The chosen tool gets the hit and the point unchanged, and its result is the answer.
    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        auto *drawing = static_cast<ShapeTreeControl *>(m_layerControl);
        const ShapeVisual *visual = drawing->visualOf(shapeOf(static_cast<IKShape *>(hit.data)));
        if (!visual)
            return NotHandled;
        const ShapeHandles handles(visual, drawing->zoom(), drawing->selectedShapes().size() == 1);
        const ShapeHandles::Handle *handle = handles.at(QPointF(x, y));
        const PresetShapeType type = visual->geometry2D().type();
        const bool line = visual->coreShape()->isConnector() || type == ShapeLine || type == ShapeLineInv;
        // Where no handle is found at the point, the kind of shape alone decides between line ends
        // and sizing.
        IKMouseLocalUil *tool = handle && handle->adjust >= 0 ? m_adjust.get() : line ? m_lineEnd.get() : m_size.get();
        return tool->StartFromHit(hit, event, shift, x, y);
    }

private:
    zbase::tv_stdptr<IKMouseLocalUil> m_adjust, m_lineEnd, m_size;
};

/// A frame drawn from an empty place selects the shapes inside.
class FrameTool : public DragTool {
public:
    FrameTool(AbstractLayerControl *control, const SelectToolOptions &options)
        : DragTool(control)
        , m_options(options)
    {
    }
    // begin ignores its hit, so an empty one will do. The keys held now decide whether the frame
    // adds to the selection; apply doesn't look at its own shift state, so pressing or releasing
    // them later changes nothing.
    HRESULT start(ZAV_ShiftState shift, int x, int y)
    {
        m_adds = shift & (ShiftKey | CtrlKey);
        return StartFromHit({}, MouseDragStart, shift, x, y);
    }

protected:
    bool begin(const ZAV_HitTest &) override
    {
        // The same tool serves one drag after another, so the last frame has to go.
        m_frame = {};
        return true;
    }
    // Normalized because apply compares edges: a drag from (50, 40) to (10, 20) gives left 10, top
    // 20, width 40 and height 20.
    void update(const QPointF &point, ZAV_ShiftState) override { m_frame = QRectF(m_from, point).normalized(); }
    void draw(zpt::PainterExt *painter) override
    {
        QPainterPath path;
        path.addRect(m_frame);
        painter->fillPath(path, QColor(0x33, 0x7A, 0xD9, 0x30));
        painter->strokePath(path, zpt::PainterFactory::hairLinePen(QColor(0x33, 0x7A, 0xD9)), true);
    }
    QRectF drawnArea() const override { return m_frame; }
    HRESULT apply(ZAV_ShiftState) override
    {
        ShapeTreeSelection *selection = m_drawing->shapeSelection();
        const ShapeTree *tree = m_drawing->getShapeTree();
        IKApplication *application = m_drawing->getApplication();
        // The option is enough by itself. Otherwise the application's setting decides, and without
        // an application a shape has to lie wholly inside.
        const bool isTouchEnough = m_options.touching || (application && !application->isSelectContains());
        // The first shape found replaces the old selection and the rest are added to it; with
        // Shift or Ctrl the first is added too. When no shape is found, the selection isn't
        // touched.
        bool first = !m_adds;
        // Goes through the direct children of the tree, so a group is taken as a whole.
        for (int i = 0; i < tree->childCount(); ++i) {
            AbstractShape *shape = tree->childAt(i);
            const ShapeVisual *visual = m_drawing->visualOf(shape);
            if (!visual || shape->isHidden() || shape->testLock(LockSelect))
                continue;
            // For a turned shape this is the upright box around it, and both tests below judge
            // that box. Edges count: a box ending at x = 100 touches a frame that starts at 100.
            const QRectF box = visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
            // Level and upright lines have no area, so the toolkit finds them nowhere.
            const bool touches = box.left() <= m_frame.right() && box.right() >= m_frame.left() && box.top() <= m_frame.bottom()
                && box.bottom() >= m_frame.top();
            if (!(isTouchEnough ? touches : m_frame.contains(box.topLeft()) && m_frame.contains(box.bottomRight())))
                continue;
            selection->selectModel(shape, first ? ReplaceSelection : AddToSelection);
            first = false;
        }
        return S_OK;
    }
    /// Selecting is no step of the history.
    const WCHAR *stepName() const override { return nullptr; }

private:
    const SelectToolOptions m_options;
    QRectF m_frame;
    bool m_adds = false;
};

/// Starts the frame where a drag begins on nothing.
class SelectFilter : public KFilterUil {
public:
    SelectFilter(AbstractLayerControl *control, const SelectToolOptions &options)
        : m_tool(zbase::adoptPtr<FrameTool>(zbase::KComObject<FrameTool>::create(control, options)))
    {
        setLayerControl(control);
    }
    // The query only says that a drag may start here; the frame itself begins with MouseDragStart.
    // The place is tested on both events, and over a shape or its text NotHandled leaves the drag
    // to the other tools.
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        if (event != MouseDragQuery && event != MouseDragStart)
            return NotHandled;
        ZavHitTest hit;
        m_layerControl->hitTest(x, y, 0, &hit);
        if (hit.kind == HitShape || hit.kind == HitText)
            return NotHandled;
        return event == MouseDragQuery ? HRESULT(StartLocalDrag) : m_tool->start(shift, x, y);
    }

private:
    zbase::tv_stdptr<FrameTool> m_tool;
};

// Empty when there is no control or no LayerUilControl, so callers need to test only the result.
zbase::tv_stdptr<IKHitDispatcher> dispatcherOf(AbstractLayerControl *control)
{
    zbase::tv_stdptr<IKHitDispatcher> dispatcher;
    if (LayerUilControl *uil = control ? control->getUilControl() : nullptr)
        uil->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid());
    return dispatcher;
}

}

HRESULT _Dg_RegisterLocalUils(AbstractLayerControl *control, int)
{
    const auto dispatcher = dispatcherOf(control);
    // HandleTool casts its control to ShapeTreeControl without asking, so other kinds are turned
    // away here.
    if (!dispatcher || !dynamic_cast<ShapeTreeControl *>(control))
        return E_INVALIDARG;
    const auto move = createMoveTool(control), rotate = createRotateTool(control);
    for (const uint32_t code :
        { hitCode(HitShape, HitShapeBody), hitCode(HitShape, HitWithShift), hitCode(HitShape, HitWithCtrl) })
        dispatcher->bindHintHandler(code, move.get());
    dispatcher->bindHintHandler(hitCode(HitShape, HitRotate), rotate.get());
    const auto handle = zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<HandleTool>::create(control));
    constexpr uint32_t lastHandle = 60; // more adjustments than any form has
    // The whole range goes to one object, whatever the codes mean, since HandleTool tells them
    // apart by the geometry.
    for (uint32_t code = HitConnectorStart; code < lastHandle; ++code)
        dispatcher->bindHintHandler(hitCode(HitShape, code), handle.get());
    return S_OK;
}

HRESULT _Dg_RegisterSelectTool(AbstractLayerControl *control, const SelectToolOptions &options)
{
    LayerUilControl *uil = control ? control->getUilControl() : nullptr;
    if (!uil)
        return E_INVALIDARG;
    // Nothing to push, which counts as success.
    if (!options.frame)
        return S_OK;
    const auto filter = zbase::adoptPtr<IKMsgHandler>(zbase::KComObject<SelectFilter>::create(control, options));
    return uil->PushFilterUil(filter.get());
}

HRESULT _Dg_RegisterFormatPainterFilter(AbstractLayerControl *control)
{
    LayerUilControl *uil = control ? control->getUilControl() : nullptr;
    if (!uil || !dynamic_cast<ShapeTreeControl *>(control))
        return E_INVALIDARG;
    return uil->PushHookFilterUil(createFormatPainter(control).get());
}

// Unlike the format painter this doesn't ask for a ShapeTreeControl, because the control is the
// page's.
HRESULT _Dg_RegisterCreateHookFilter(IKDrawingCanvas *canvas, AbstractLayerControl *control)
{
    LayerUilControl *uil = control ? control->getUilControl() : nullptr;
    if (!uil || !canvas)
        return E_INVALIDARG;
    return uil->PushHookFilterUil(createDrawTool(canvas, control).get());
}

void drawing::_RegisterDrawingCursor(QHash<uint32_t, int> &cursors)
{
    // Opposite corners share a cursor, as both are dragged along the same diagonal.
    const struct {
        uint32_t code;
        int cursor;
    } shapes[] = {
        { HitShapeBody, CursorMove },
        { HitWithShift, CursorMove },
        { HitWithCtrl, CursorMove },
        { HitRotate, CursorRotate },
        { HitConnectorStart, CursorEditPoint },
        { HitConnectorEnd, CursorEditPoint },
        { HitTopLeft, CursorSizeFalling },
        { HitTop, CursorSizeVertical },
        { HitTopRight, CursorSizeRising },
        { HitRight, CursorSizeHorizontal },
        { HitBottomRight, CursorSizeFalling },
        { HitBottom, CursorSizeVertical },
        { HitBottomLeft, CursorSizeRising },
        { HitLeft, CursorSizeHorizontal },
    };
    for (const auto &s : shapes)
        cursors.insert(hitCode(HitShape, s.code), s.cursor);
    // Ends before HitTopLeft so that the sizing cursors set above aren't replaced. Adjustments
    // with codes beyond that show those cursors.
    for (uint32_t adjust = HitAdjust; adjust < HitTopLeft; ++adjust)
        cursors.insert(hitCode(HitShape, adjust), CursorEditPoint);
}
