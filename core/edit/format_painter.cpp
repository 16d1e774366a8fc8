/*
 * Carries the look of one shape to others, by click or by paste. The picked-up copy sits in the
 * share info that painterOf finds through the control's filter manager, so picking up and giving
 * out meet there and not in a handler. copyFormat fills it and pasteFormat gives it to the
 * selection. startFormatPainter copies, then switches the share info on, and from then on the
 * mouse handler takes events and paints the shape that is pressed, until clear() is called on the
 * share info.
 */
#include "core/edit/format_painter.h"

#include "core/drawing/shape_selection.h"
#include "core/edit/shape_op.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/uil_base.h"
#include "core/layer/share_info.h"

using namespace drawing;

namespace {

// Null without a filter manager, and also when what is shared under that key has another type.
FmtPainterShareInfo *painterOf(AbstractLayerControl *control)
{
    const GlobalFilterMgr *manager = control->getGlobalFilterMgr();
    return manager ? dynamic_cast<FmtPainterShareInfo *>(manager->getShareInfo(ShareFormatPainter)) : nullptr;
}

class FormatPainter : public KMsgHandler<IKSharedMsgHandler>, public KUilBase {
public:
    explicit FormatPainter(AbstractLayerControl *control)
    {
        setLayerControl(control);
        InitShapeTreeCtrl(control);
    }
    ~FormatPainter() override
    {
        if (m_info)
            m_info->unregisterFilter(this);
    }
    void Reset() override
    {
        if (m_info)
            m_info->unregisterFilter(this);
        // Nulled so that the destructor doesn't unregister a second time.
        m_info = nullptr;
        ResetMouseCursor(0);
    }

    /// Also over text, which would take the click.
    bool HitCoverTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return active(); }
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        FmtPainterShareInfo *info = active();
        if (!info)
            return NotHandled;
        setPointer(x, y);
        ZavHitTest hit;
        HitTest(x, y, &hit);
        AbstractShape *shape =
            hit.kind == HitShape || hit.kind == HitText ? shapeOf(static_cast<IKShape *>(hit.object)) : nullptr;
        switch (event) {
        case MouseMove:
            SetCursor(shape ? CursorPainter : CursorArrow);
            return S_OK;
        case MousePress:
            if (shape && m_drawing->canEdit())
                paint(shape, info);
            // A hit ends the painter unless it is locked; a press beside the shapes ends even a
            // locked one. An unlocked one also ends on a shape that couldn't be edited.
            if (!shape || !info->isLocked())
                info->clear();
            return S_OK;
        case MouseRightPress:
            info->clear();
            return S_OK;
        default:
            return S_OK;
        }
    }

private:
    FmtPainterShareInfo *active()
    {
        FmtPainterShareInfo *info = painterOf(m_drawing);
        if (!info || !info->isActive() || !info->shape)
            return nullptr;
        // Registers at the first event that finds the painter on; m_info then keeps later calls
        // from doing it again.
        if (!m_info)
            info->registerFilter(this);
        return m_info = info;
    }
    void paint(AbstractShape *shape, const FmtPainterShareInfo *info)
    {
        IKShapeFormatBrush *brush = m_drawing->getShapeFormatBrush();
        // The cast back from IUnknown holds because copyFormat stores an IKShape there.
        brush->PickUpShape(static_cast<IKShape *>(info->shape.get()));
        brush->ApplyToShape(shape);
    }

    FmtPainterShareInfo *m_info = nullptr; ///< that this is registered with
};

}

zbase::tv_stdptr<IKSharedMsgHandler> createFormatPainter(AbstractLayerControl *drawing)
{
    return zbase::adoptPtr<IKSharedMsgHandler>(zbase::KComObject<FormatPainter>::create(drawing));
}

bool copyFormat(AbstractLayerControl *control)
{
    auto *drawing = dynamic_cast<ShapeTreeControl *>(control);
    const QList<AbstractShape *> shapes = drawing ? drawing->selectedShapes() : QList<AbstractShape *>();
    FmtPainterShareInfo *info = drawing ? painterOf(drawing) : nullptr;
    const zbase::tv_stdptr<IKShape> copy = shapes.isEmpty() || !info ? nullptr : copyForPainter(shapes.first());
    // Without a copy the look picked up earlier stays as it is.
    if (copy)
        info->shape = zbase::tv_stdptr<IUnknown>(copy.get());
    return bool(copy);
}

bool pasteFormat(AbstractLayerControl *control)
{
    auto *drawing = dynamic_cast<ShapeTreeControl *>(control);
    const FmtPainterShareInfo *info = drawing ? painterOf(drawing) : nullptr;
    if (!info || !info->shape || !drawing->canEdit() || drawing->selectedShapes().isEmpty())
        return false;
    IKShapeFormatBrush *brush = drawing->getShapeFormatBrush();
    brush->PickUpShape(static_cast<IKShape *>(info->shape.get()));
    return SUCCEEDED(brush->Apply(drawing->shapeSelection()->getShapeSelection()));
}

bool startFormatPainter(AbstractLayerControl *control, bool untilCancelled)
{
    if (!copyFormat(control))
        return false;
    FmtPainterShareInfo *info = painterOf(control);
    // Held across the next two calls and put back after them, so the look is there whatever they
    // do to the field.
    const zbase::tv_stdptr<IUnknown> shape = info->shape;
    info->setActive();
    info->initialize(untilCancelled);
    info->shape = shape;
    return true;
}
