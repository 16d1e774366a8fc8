/*
 * Draws a frame around the unselected page under the pointer. Mouse moves and scrolling look for
 * that page and store its rectangle and number; each change invalidates the areas concerned, and
 * painting draws the frame after checking that it still fits. The handler answers NotHandled
 * throughout, so that it only watches events that others act on.
 */
#include "vyn/interaction/selection/highlight.h"

#include "core/layer/layer_control.h"
#include "core/layer/view_objects.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/document_visual.h"

static IVynHitTestInfo *hitInfo(const ZavHitTest &hit)
{
    return hit.kind == HitSlide ? static_cast<IVynHitTestInfo *>(hit.object) : nullptr;
}

void KVynHighLightHandle::setFrame(const QRectF &frame)
{
    if (frame == m_frame)
        return;
    // Frames stand a little outside of their page.
    constexpr int around = 8;
    // The exchange stores the new frame and yields the old one, so both areas are repainted: one
    // to erase, one to draw. An edge at 100 is repainted from 92.
    for (const QRectF &part : { std::exchange(m_frame, frame), frame }) {
        const QRect dirty = part.toAlignedRect().adjusted(-around, -around, around, around);
        if (!part.isEmpty())
            host().view->InvalidateRect(&dirty);
    }
}

HRESULT KVynHighLightHandle::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    m_isInside = true;
    if (event == MouseMove)
        hover(x, y);
    else
        setFrame({});
    return NotHandled;
}

/// Beside a show nothing is selected.
bool KVynHighLightHandle::isSelected(int target) const
{
    return m_control->selectTool() && m_control->selectTool()->IsSelected(target);
}

void KVynHighLightHandle::hover(int x, int y)
{
    ZavHitTest hit;
    layerControl()->hitTest(x, y, 0, &hit);
    PaneHit record;
    IVynHitTestInfo *info = hitInfo(hit);
    const bool over = info && SUCCEEDED(info->GetHitRecord(&record)) && record.part == PaneHit::OnSlide;
    // Without a hit this number doesn't matter, as the frame is then empty and painting stops at
    // that.
    m_target = record.target;
    setFrame(over && !isSelected(record.target) ? record.itemRect : QRectF());
}

HRESULT KVynHighLightHandle::OnNotify(ULONG code, ZVALUE, ZVALUE)
{
    // Can only switch the flag off; the next mouse event switches it on again.
    m_isInside &= code != PointerLeft;
    ICursor *cursor = code == ScrolledVertically && m_isInside ? layerControl()->getCursor() : nullptr;
    if (cursor) {
        // Another page came below the pointer.
        POINT point = cursor->lastPosition();
        // The cursor reports device pixels, while hover() takes the same coordinates as OnMouse().
        host().view->GetViewportService()->DPtoLP(&point, 1);
        hover(point.x, point.y);
    } else if (code == ClearHover || code == PointerLeft || code == ScrolledVertically || code == ClientSizeChanged) {
        setFrame({});
    }
    return NotHandled;
}

/// Pages come, go and change their size while the pointer rests.
bool KVynHighLightHandle::isFrameInPlace() const
{
    zbase::tv_stdptr<IRenderInfo> places;
    zbase::tv_stdptr<ICoordService> coord;
    QRectF page;
    if (FAILED(host().pane->QueryService(iidOf<IRenderInfo>(), places.putVoid())) || !places
        || FAILED(host().pane->QueryService(iidOf<ICoordService>(), coord.putVoid())) || !coord || FAILED(places->GetItemRect(m_target - 1, &page)))
        return false;
    QPointF corners[] = { page.topLeft(), page.bottomRight() };
    coord->TwipsToDeviceF(corners, 2);
    constexpr double Rounding = 2;
    // Each corner may be off by 2 in x and y together: 1 and 1 pass, 2 and 1 don't. Converting
    // from twips rounds, so an exact comparison could hide a frame that is in place.
    return (corners[0] - m_frame.topLeft()).manhattanLength() <= Rounding && (corners[1] - m_frame.bottomRight()).manhattanLength() <= Rounding;
}

HRESULT KVynHighLightHandle::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    zbase::tv_stdptr<IVynHitTestInfo> info;
    // Keys may have selected it since.
    if (!m_frame.isEmpty() && !isSelected(m_target) && isFrameInPlace() && SUCCEEDED(host().pane->QueryService(iidOf<IVynHitTestInfo>(), info.putVoid())) && info)
        info->PaintHoverFrame(painter, m_frame);
    return NotHandled;
}
