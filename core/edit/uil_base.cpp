/*
 * Gives mouse handlers their shared access to what surrounds them: hit tests, cursor, repainting,
 * rubber bands, pop-up menus and mouse capture. One of the two Init methods has to run first,
 * since nearly all other calls go through the host or the drawing stored there. The host supplies
 * the services, while points and rectangles belong to the drawing if there is one. Without a host
 * most calls do nothing or return E_FAIL.
 */
#include "core/edit/uil_base.h"

#include "core/base/variant.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/command_bars.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/layer/visual.h"

void KUilBase::InitShapeTreeCtrl(AbstractLayerControl *control)
{
    m_host = control;
    // Null when the control is no shape tree; hit tests, repaints and menus then fall back to
    // m_host.
    m_drawing = dynamic_cast<drawing::ShapeTreeControl *>(control);
}

void KUilBase::InitHost(IKDrawingCanvas *canvas, AbstractLayerControl *control)
{
    m_host = control;
    m_canvas = canvas;
    m_drawing = nullptr;
    // With several drawings below the host the last one wins; with none m_drawing stays null.
    for (AbstractLayerControl *below : control->getSubLayerControls()) {
        if (auto *drawing = dynamic_cast<drawing::ShapeTreeControl *>(below))
            m_drawing = drawing;
    }
}

HRESULT KUilBase::HitTest(double x, double y, ZavHitTest *out) const
{
    AbstractLayerControl *control = m_drawing ? m_drawing : m_host;
    return control ? control->hitTest(x, y, 0, out) : E_FAIL;
}

bool KUilBase::LetChildrenSetCursor(ZAV_ShiftState shift, double x, double y) const
{
    ZavHitTest hit;
    // A hit on the drawing or the host itself doesn't count as a child: false leaves the choice of
    // cursor to the caller.
    if (FAILED(HitTest(x, y, &hit)) || !hit.control || hit.control == m_drawing || hit.control == m_host)
        return false;
    ZAV_HitTest named;
    int cursor = 0;
    if (FAILED(hit.control->translateHitTest(hit, shift, &named))
        || FAILED(hit.control->translateCursor(named.code, &cursor)))
        return false;
    SetCursor(cursor);
    return true;
}

void KUilBase::SetCursor(int id) const
{
    if (ICursor *cursor = m_host ? m_host->getCursor() : nullptr)
        cursor->setCursor(id);
}

void KUilBase::ResetMouseCursor(ZAV_ShiftState shift) const
{
    // Replays a move at the point last given to setPointer. The buttons are masked out so that it
    // reads as hovering, not as a drag.
    if (m_drawing)
        m_drawing->onMouse(MouseMove, shift & ~ZAV_ShiftState(LeftButton | RightButton), m_pointer.x(), m_pointer.y());
}

void KUilBase::Invalidate(const QRectF *rect) const
{
    IKViewportService *viewport = m_host ? m_host->getViewPortService() : nullptr;
    if (!viewport)
        return;
    if (!rect) {
        viewport->Invalidate(nullptr, IKViewportService::InvalidatePlain);
        return;
    }
    AbstractLayerControl *layer = m_drawing ? m_drawing : m_host;
    // Rounds outwards, so that partly covered pixels are repainted too: a span from 10.2 to 20.7
    // becomes 10 to 21.
    const QRect area = layer->getLayerTransform().mapRect(*rect).toAlignedRect();
    viewport->Invalidate(&area, IKViewportService::InvalidatePlain);
}

void KUilBase::beginRubber(IRubberDrawer *drawer) const
{
    if (IKRubberBand *band = m_host ? m_host->getRubberBand() : nullptr)
        band->attach(drawer);
}

void KUilBase::doRubber() const
{
    if (IKRubberBand *band = m_host ? m_host->getRubberBand() : nullptr)
        band->repaint();
}

void KUilBase::endRubber(IRubberDrawer *drawer) const
{
    // Detaches from the band the drawer itself holds, not from the host's current one, so this
    // works without a host and does nothing for a drawer without a band.
    if (drawer->band)
        drawer->band->detach(drawer);
}

HRESULT showPopupMenu(AbstractLayerControl *layer, double x, double y, const WCHAR *name)
{
    IKApplication *application = layer->getApplication();
    IKMainWindow *window = application ? application->activeMainWindow() : nullptr;
    if (!window)
        return E_FAIL;
    zbase::tv_stdptr<IUnknown> object;
    window->commandBars(object.put());
    const auto bars = object.query<IKCommandBars>();
    zbase::tv_stdptr<IKCommandBar> bar;
    if (!bars || FAILED(bars->Item(KVariant(name), bar.put())) || !bar)
        return E_FAIL;
    // Changes x and y in place, from the layer's coordinates to the screen point that ShowPopup
    // expects.
    layer->mapToGlobal(x, y);
    return bar->ShowPopup(KVariant(x), KVariant(y));
}

HRESULT KUilBase::ShowPopMenu(double x, double y, const WCHAR *name, int) const
{
    if (!m_host)
        return E_FAIL;
    // Has to come before the menu, which blocks until it closes: the tool's cursor would otherwise
    // stay on meanwhile.
    SetCursor(CursorDefault);
    return showPopupMenu(m_drawing ? m_drawing : m_host, x, y, name);
}

void KUilBase::EnterMouseCapture() const
{
    if (LayerUilControl *uil = m_host ? m_host->getUilControl() : nullptr)
        uil->EnterCaptureState();
}

void KUilBase::LeaveMouseCapture() const
{
    if (LayerUilControl *uil = m_host ? m_host->getUilControl() : nullptr)
        uil->LeaveCaptureState();
}
