/*
 * Watches the mouse on slides and masters for tools that wait for a click on a shape. Hit testing
 * and mouse events both start by looking up the active tool, and the first lookup that finds one
 * registers this handler with it. The shape under the pointer then decides the cursor, and a press
 * hands that shape to the tool's callback.
 */
#include "vyn/interaction/painter/shape_picker.h"

#include "core/drawing/shape.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "vyn/view/controls/core_view_services.h"

using drawing::AbstractShape;

void ShapePickShareInfo::clear()
{
    continuous = false;
    cursor = CursorPainter;
    suits = nullptr;
    pick = nullptr;
    DefaultFilterShareInfo::clear();
}

namespace {

class ShapePicker : public KMsgHandler<IKSharedMsgHandler>, public KUilBase {
public:
    explicit ShapePicker(AbstractLayerControl *drawing) { InitShapeTreeCtrl(drawing); }
    ~ShapePicker() override
    {
        if (m_info)
            m_info->unregisterFilter(this);
    }
    void Reset() override
    {
        m_info->unregisterFilter(this);
        m_info = nullptr;
        ResetMouseCursor(0);
    }

    /// Also over text, which would take the click.
    bool HitCoverTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return active(); }
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        ShapePickShareInfo *info = active();
        if (!info)
            return NotHandled;
        setPointer(x, y);
        AbstractShape *shape = shapeUnderPointer();
        if (event == MouseMove)
            SetCursor(!shape || info->suits(shape) ? info->cursor : int(CursorNotAllowed));
        if (event != MousePress)
            return S_OK;
        // Copied because clear() sets the member to null, and a one-click tool is cleared before
        // its callback runs.
        const auto pick = info->pick;
        // A press beside all shapes ends even a continuous tool.
        if (!shape || !info->continuous)
            info->clear();
        if (!shape)
            return NotHandled; // as without a tool
        if (m_drawing->canEdit())
            pick(shape);
        return S_OK;
    }

private:
    ShapePickShareInfo *active()
    {
        const int view = m_drawing->getContext()->getLayoutType();
        const GlobalFilterMgr *manager = view == SlideView || view == MasterView ? m_drawing->getGlobalFilterMgr() : nullptr;
        auto *info = manager ? dynamic_cast<ShapePickShareInfo *>(manager->activeShareInfo(SharePainters)) : nullptr;
        if (info && info != m_info)
            info->registerFilter(this);
        // With no tool active, m_info keeps its old value, so that the destructor can still
        // unregister from it.
        return info ? m_info = info : nullptr;
    }
    AbstractShape *shapeUnderPointer() const
    {
        ZavHitTest hit;
        HitTest(lastPointer().x(), lastPointer().y(), &hit);
        // Text inside a shape counts as a hit on that shape.
        return hit.kind == HitShape || hit.kind == HitText ? drawing::shapeOf(static_cast<IKShape *>(hit.object)) : nullptr;
    }

    ShapePickShareInfo *m_info = nullptr; ///< that this is registered with
};

}

IKMsgHandler *createShapePicker(AbstractLayerControl *drawing)
{
    return zbase::KComObject<ShapePicker>::create(drawing);
}
