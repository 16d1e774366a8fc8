/*
 * Puts together a working pane by hand: a context in the document layer, a pane agent, a visual
 * and a control, with one object acting as both their view and the pane's host. create() runs
 * init() and then resize(), after which a test can scroll, drag, load previews or take an image.
 * Mouse events and painting enter through the control, scrolling and sizes through the agent. The
 * destructor takes the links apart before the document layer drops the data of the view.
 */
#pragma once
// A pane of a presentation without a window around it, for tests and benchmarks.
#include "core/base/core_object.h"
#include "core/layer/context.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/document_visual.h"

class ShownPane : public KCoreObject<KViewBase<IKView>>, public KViewportServiceBase, public IPaneHost {
    Z_MAP_BEGIN(ShownPane)
    Z_ITEM(IKView)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKViewportService)
    Z_MAP_END
public:
    /// Panes of one window share the selection.
    static zbase::tv_stdptr<ShownPane> create(
        IPresentation *presentation, int kind, int selection, const QSize &size, bool fit = true)
    {
        // adoptPtr takes over the reference from create(). init() has to come before resize(),
        // which already needs the agent.
        const auto pane = zbase::adoptPtr<ShownPane>(zbase::KComObject<ShownPane>::create());
        pane->init(presentation, kind, selection);
        pane->resize(size, fit);
        return pane;
    }
    virtual ~ShownPane()
    {
        // The agent and the visual let go of each other's partners first, because the two calls on
        // the document layer end the context they work in. The agent and m_coord are released
        // after this body, as members.
        agent->SetDocumentControl(nullptr);
        visual->setPaneService(nullptr);
        visual->setCoordService(nullptr);
        m_document->leaveUILOfView(m_context);
        m_document->destroyDataOfView(m_context);
    }

    void resize(const QSize &size, bool fit = true)
    {
        m_size = size;
        agent->SetClientSize(size.width(), size.height(), fit);
    }
    /// As the user does it at the bar.
    void scroll(int request, int by = 0)
    {
        IKScrollBar *bar = GetSecondScrollBar();
        // The first four request values serve as indexes here, in the order line back, line on,
        // page back, page on, and ignore by. Any later value moves the bar by the given distance:
        // at 1000, by = -50 asks for 950.
        const int steps[] = { -bar->lineStep(), bar->lineStep(), -bar->pageStep(), bar->pageStep() };
        bar->setValue(bar->value() + (request <= PageDown ? steps[request] : by));
        // The value is read back from the bar, so the agent gets what the bar really holds after
        // setValue().
        agent->Refresh(ScrolledVertically, request, bar->value());
    }
    /// With the questions that a window asks, between device pixels.
    void drag(const QPointF &from, const QPointF &to, ZAV_ShiftState keys = 0)
    {
        control->onMouse(MousePress, LeftButton | keys, from.x(), from.y());
        // The answer picks one of three sequences. OwnDragDone ends here without move or release,
        // NoDrag leaves a plain move and release, and any other answer puts MouseDragStart and
        // MouseDragEnd around the move.
        const HRESULT answer = control->onMouse(MouseDragQuery, LeftButton | keys, from.x(), from.y());
        if (answer == OwnDragDone)
            return;
        if (answer != NoDrag)
            control->onMouse(MouseDragStart, LeftButton | keys, from.x(), from.y());
        control->onMouse(MouseMove, LeftButton | keys, to.x(), to.y());
        // LeftButton is no longer passed from here on, as the button counts as up.
        if (answer != NoDrag)
            control->onMouse(MouseDragEnd, keys, to.x(), to.y());
        control->onMouse(MouseRelease, keys, to.x(), to.y());
    }
    int loadPictures()
    {
        QRect dirty;
        bool loaded = false, more = true;
        int count = 0;
        // Calls at least once and goes on until the agent clears more. A call that loaded nothing
        // adds 0, so the count is that of successful loads.
        for (; more; count += loaded)
            agent->LoadPendingPreviews(&dirty, &loaded, &more);
        return count;
    }
    QImage painted()
    {
        zpt::ImagePainter painter(m_size.width(), m_size.height());
        painter.setupPageCoordinate();
        control->onPaint(&painter);
        painter.end();
        return painter.image();
    }

    IKView *view() override { return this; }
    // Uses the default fit = true, so a size set through the host interface also fits the zoom.
    void SetClientSize(int width, int height) override { resize({ width, height }); }
    void GetClientSize(int *width, int *height) override { *width = m_size.width(), *height = m_size.height(); }
    IKViewportService *GetViewportService() override { return this; }
    AbstractLayerControl *GetDocumentControl() override { return control; }
    GlobalFilterMgr *GetGlobalFilterMgr() override { return tools; }
    int GetKind() override { return m_context->getLayoutType(); }
    HRESULT HitTest(int x, int y, ZavHitTest *out) override { return *out = visual->hitTest(x, y), S_OK; }

    HRESULT DPtoLP(POINT *points, int count) override
    {
        // Converts in place, which relies on POINT and QPoint having the same size and field
        // order.
        return m_coord->DeviceToTwips(reinterpret_cast<QPoint *>(points), unsigned(count));
    }
    HRESULT LPtoDP(POINT *points, int count) override
    {
        return m_coord->TwipsToDevice(reinterpret_cast<QPoint *>(points), unsigned(count));
    }
    // The client area in twips, rounded to whole ones. The cast holds as long as the agent's
    // coordinate service is a KCoordService.
    HRESULT GetViewRect(QRect *out) override
    {
        *out = static_cast<KCoordService *>(m_coord.get())->toTwips(QRectF(QPointF(), QSizeF(m_size))).toRect();
        return S_OK;
    }
    HRESULT PreparePainter(zpt::PainterExt *painter, int) override { return m_coord->PreparePainter(painter); }
    HRESULT Invalidate(const QRect *, int) override { return InvalidateRect(nullptr); }
    // Percent outside, a factor inside: 0.75 in the agent is 75 here.
    HRESULT GetZoom(float *percent) override { return *percent = float(agent->GetZoom() * 100), S_OK; }
    HRESULT SetZoom(float percent) override { return agent->SetZoom(percent / 100, false); }
    HRESULT ScrollToRect(const QRect &twips) override { return agent->ScrollToRect(twips); }

    VynDocumentControl *control = nullptr;
    VynDocumentVisual *visual = nullptr;
    zbase::tv_stdptr<IPaneService> agent;
    GlobalFilterMgr *tools = nullptr;

private:
    void init(IPresentation *presentation, int kind, int selection)
    {
        m_document = presentation->documentLayer();
        // Comes before createPane(), which receives this object as host, since GetKind() reads the
        // context.
        m_context = m_document->allotContext(selection, kind);
        createPane(this, kind, presentation, agent.put());
        agent->QueryService(iidOf<ICoordService>(), m_coord.putVoid());
        visual = new VynDocumentVisual(this, m_context);
        m_document->addVisual(m_context, visual);
        control = new VynDocumentControl(this, m_document, m_context);
        m_document->addControl(m_context, control);
        control->init();
        agent->SetDocumentControl(control);
        visual->setPaneService(agent.get());
        visual->setCoordService(m_coord.get());
        // Painting is let loose last, when the visual has both its services.
        visual->unlockPaint();
    }

    VynDocumentLayer *m_document = nullptr;
    AbstractContext *m_context = nullptr;
    zbase::tv_stdptr<ICoordService> m_coord;
    QSize m_size;
};
