/*
 * Gives widget tests a core view whose state they can set and read directly. Viewport converts
 * between twips and device pixels from its origin, zoom and dpi; Events passes input and painting
 * to the document's pane and logs the input. Both point back to the view that contains them. Call
 * SetClientSize before relying on GetViewRect, since the size is invalid until then.
 */
#pragma once
// A core view of an edited drawing, with zoom and scroll bars, for widgets that tests show.
#include "core/base/core_object.h"
#include "core/edit/pane_for_tests.h"

#include <functional>

namespace drawing {

class ShownDrawing : public KCoreObject<KViewBase<IKView>> {
    Z_MAP_BEGIN(ShownDrawing)
    Z_ITEM(IKView)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    ShownDrawing()
        : viewport(this)
        , events(this)
    {
        document.pane->view = this;
    }
    // The document is destroyed after this body, so its pane must let go of the view first.
    ~ShownDrawing() override { document.pane->view = nullptr; }

    void SetClientSize(int width, int height) override { m_size = { width, height }; }
    void GetClientSize(int *width, int *height) override { *width = m_size.width(), *height = m_size.height(); }
    IKViewportService *GetViewportService() override { return &viewport; }
    AbstractLayerControl *GetDocumentControl() override { return document.pane; }
    IViewEvent *GetViewEvent() override { return &events; }
    void ActivatePane() override { ++activations; }

    struct Viewport : zbase::KFakeUnknown<KViewportServiceBase> {
        explicit Viewport(ShownDrawing *view)
            : view(view)
        {
        }
        QTransform toDevice() const
        {
            // Pixels per twip: 96 / 1440 is 1/15 at zoom 1. The origin is subtracted before
            // scaling, so it is in twips: with origin x = 1440, a point at 2880 lands at pixel 96.
            const double pixels = dpi / 1440 * zoom;
            return QTransform::fromTranslate(-origin.x(), -origin.y()) * QTransform::fromScale(pixels, pixels);
        }
        static HRESULT map(POINT *points, int count, const QTransform &t)
        {
            for (int i = 0; i < count; ++i) {
                const QPointF p = t.map(QPointF(points[i].x, points[i].y));
                // Truncates towards zero: 100 twips are 6.67 pixels and become 6, so a way there
                // and back may not end where it began.
                points[i] = { int(p.x()), int(p.y()) };
            }
            return S_OK;
        }
        HRESULT DPtoLP(POINT *points, int count) override { return map(points, count, toDevice().inverted()); }
        HRESULT LPtoDP(POINT *points, int count) override { return map(points, count, toDevice()); }
        HRESULT GetViewRect(QRect *out) override
        {
            // At zoom 1, a client area of 960 by 720 pixels shows 14400 by 10800 twips.
            return *out = toDevice().inverted().mapRect(QRect({}, view->m_size)), S_OK;
        }
        HRESULT PreparePainter(zpt::PainterExt *painter, int) override
        {
            painter->resetTransform();
            painter->setupPageCoordinate();
            // Only the zoom is scaled here; dpi / 1440 from toDevice() is not part of it.
            painter->setTransform(
                QTransform::fromTranslate(-origin.x(), -origin.y()) * QTransform::fromScale(zoom, zoom));
            return S_OK;
        }
        HRESULT Invalidate(const QRect *twips, int flags) override
        {
            // This flag comes first: the rectangle is then ignored, and listeners are told to
            // collect what is dirty.
            if (flags & InvalidateDirtyRegions)
                return view->announce(NotifyCollectDirty), S_OK;
            if (!twips)
                return view->InvalidateRect(nullptr);
            // Rounds outwards, so pixels that are partly covered are repainted too: 100 to 250
            // twips become pixels 6 to 17.
            const QRect pixels = toDevice().mapRect(QRectF(*twips)).toAlignedRect();
            return view->InvalidateRect(&pixels);
        }
        HRESULT GetZoom(float *percent) override { return *percent = float(zoom * 100), S_OK; }
        HRESULT SetZoom(float percent) override
        {
            // Must not become 0, or toDevice() has no inverse for DPtoLP and GetViewRect.
            zoom = percent / 100;
            return view->InvalidateRect(nullptr);
        }
        ShownDrawing *view;
        QPointF origin;
        double zoom = 1, dpi = 96;
    };

    /// Sends everything into the controls of the pane and writes down what came.
    struct Events : zbase::KNonAddRefReleaseUnknown<KViewEventImpl<>> {
        explicit Events(ShownDrawing *view)
            : view(view)
        {
        }
        HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
        HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) override
        {
            log.append(QString::asprintf("%x", unsigned(action)));
            POINT point { x, y };
            view->viewport.DPtoLP(&point, 1);
            // The button goes into the upper 16 bits: button 1 adds 0x10000. KxView sends -1 for a
            // move without a button, which fills the upper half with ones.
            const ZAV_MouseEvent event = uint32_t(action) | uint32_t(button) << 16;
            // Runs before the pane hears of the double click, but after it was logged.
            if (action == MouseDoubleClick && onDoubleClick)
                onDoubleClick();
            return view->document.pane->onMouse(event, shift, point.x, point.y);
        }
        HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override
        {
            // KeyDown with key 65 is logged as "down65"; any other key event as "up". The pane's
            // answer goes back unchanged, because KxView tries characters when a key is unhandled.
            log.append(QString::asprintf("%s%u", event == KeyDown ? "down" : "up", unsigned(key)));
            return view->document.pane->onKeyboard(event, key, shift);
        }
        HRESULT OnWideChar(ULONG character) override
        {
            log.append(QChar(ushort(character)));
            return view->document.pane->onWideChar(character);
        }
        HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override
        {
            log.append(QString::number(code));
            return view->document.pane->onNotify(code, a, b);
        }
        HRESULT OnPaint(zpt::PainterExt *painter) override
        {
            // Read before PreparePainter, because QPainter gives its clip in logical coordinates,
            // which the page transform would change.
            painted = painter->painter()->clipRegion();
            ++paints;
            painter->painter()->fillRect(painted.boundingRect(), Qt::lightGray);
            view->viewport.PreparePainter(painter, 0);
            // The page is 10 by 7.5 inches, which is 960 by 720 pixels at zoom 1. Gray from the
            // fill before it remains around the page.
            painter->painter()->fillRect(QRect(0, 0, 14400, 10800), Qt::white);
            view->document.pane->paint(painter);
            return view->document.pane->onPaint(painter);
        }
        ShownDrawing *view;
        std::function<void()> onDoubleClick;
        QStringList log;
        QRegion painted; ///< device pixels of the last paint
        int paints = 0;
    };

    // Declared first, so it exists before the constructor sets the pane's view and outlives
    // viewport and events.
    EditedDocument document;
    Viewport viewport;
    Events events;
    int activations = 0;

private:
    QSize m_size;
};

inline zbase::tv_stdptr<ShownDrawing> showDrawing()
{
    return zbase::adoptPtr<ShownDrawing>(zbase::KComObject<ShownDrawing>::create());
}

}
