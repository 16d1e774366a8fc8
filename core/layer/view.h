#pragma once
// A view as the core and its widget see it, and the bases from which panes are made.
#include "core/base/notify_records.h"
#include "core/base/strings.h"
#include "core/layer/application.h"
#include "core/layer/command.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/layer/rubber_band.h"
#include "core/layer/view_objects.h"
#include "core/paint/rect_helpers.h"

#include <QRect>

class AbstractLayerControl;
class LayerUilControl;
class QMimeData;
struct IKOpWorkSpace;
struct IKSelection;
struct IKShapeRange;
struct IKViewportService;
struct IViewEvent;
struct IZAVDropTargetManager;

/// Device pixels and twips, zoom, and what must be repainted.
struct IKViewportService : IUnknown {
    enum Invalidation : int { InvalidatePlain = 1, InvalidateDirtyRegions = 4, InvalidateAtOnce = 8 };

    /// In place, truncated. E_FAIL before the view has its coordinates.
    virtual HRESULT DPtoLP(POINT *points, int count) = 0;
    virtual HRESULT LPtoDP(POINT *points, int count) = 0;
    /// What is visible, in twips.
    virtual HRESULT GetViewRect(QRect *out) = 0;
    virtual HRESULT GetZoomInt(int *percent) = 0;
    virtual HRESULT SetZoomValue(int zoom, int percentFlag) = 0;
    /// Mode 0 sets the painter up for twips of the pane, others for device pixels.
    virtual HRESULT PreparePainter(zpt::PainterExt *painter, int mode) = 0;
    /// Twips; null means the whole view.
    virtual HRESULT Invalidate(const QRect *rect, int flags) = 0;
    /// A point near the edge, where a drag scrolls on.
    virtual HRESULT TestPoint(int x, int y, VARIANT_BOOL *inAutoScrollZone) = 0;
    virtual HRESULT SetViewState(int value) = 0;
    virtual HRESULT GetZoom(float *percent) = 0;
    virtual HRESULT SetZoom(float percent) = 0;
    /// Until the area is seen, and no farther. Texts and lists that follow their caret by themselves do nothing.
    virtual HRESULT ScrollToRect(const QRect &twips) = 0;
};
Z_IID(IKViewportService, "9D801EEF-D3D8-450A-A723-93ACE10F8365")

/// A pane, a ruler or the view of a show. Pointers come without a reference, null where there is nothing.
struct IKView : IKCoreObject {
    virtual BOOL _Active() { return 0; }
    /// Device pixels.
    virtual void SetClientSize(int width, int height) = 0;
    virtual void GetClientSize(int *width, int *height) = 0;
    virtual HRESULT ShowPane(int show) { return S_OK; }
    virtual IKWindow *GetWindow() { return nullptr; }
    virtual IKDocument *GetPresentation() { return nullptr; }
    virtual IKSelection *GetSelection() { return nullptr; }
    /// Twips of the pane.
    virtual HRESULT HitTest(int x, int y, ZavHitTest *out) { return E_ACCESSDENIED; }
    virtual HRESULT DrawToHost(ZVALUE, ZVALUE) { return E_ACCESSDENIED; }
    virtual LayerUilControl *GetUilControl() { return nullptr; }
    virtual HRESULT GetShownSlideObject(IUnknown **out) { return E_ACCESSDENIED; } ///< for add-ons
    virtual IKViewportService *GetViewportService() { return nullptr; }
    virtual HRESULT GetOpWorkSpaceAt(int x, int y, IKOpWorkSpace **out) { return E_FAIL; } ///< for add-ons
    virtual bool CanPasteSlides(const QMimeData *data) { return false; } ///< for add-ons
    virtual HRESULT PasteData(const QMimeData *data, int, IKShapeRange **range) { return E_FAIL; } ///< for add-ons
    virtual IZAVDropTargetManager *GetDropTargetManager() { return nullptr; }
    virtual void ActivatePane() { }
    virtual HRESULT HitTestEx(int x, int y, int, ZavHitTest *out) = 0;
    /// Direction 0 back, else forward.
    virtual int CanMoveToNeighbour(int direction, int) { return 0; } ///< for add-ons
    /// Out with a reference.
    virtual HRESULT QueryService(const GUID &id, void **out);
    virtual HWND GetWindowHandle() = 0;
    /// The widget's surface, an ICanvas. Takes a reference.
    virtual void SetPrimaryHost(IUnknown *host) = 0;
    virtual IUnknown *GetPrimaryHost() = 0;
    /// What starts drags, an IKDataTransfer. Takes a reference.
    virtual void SetSecondaryHost(IUnknown *host) = 0;
    virtual IUnknown *GetSecondaryHost() = 0;
    virtual IIme *GetIme() = 0;
    virtual void SetIme(IIme *ime) = 0;
    virtual ICaret *GetCoreCaret() = 0;
    virtual ICursor *GetCursor() = 0;
    virtual ITimer *GetTimer() = 0;
    virtual IKScrollBar *GetFirstScrollBar() = 0; ///< horizontal
    virtual IKScrollBar *GetSecondScrollBar() = 0; ///< vertical
    virtual int GetStateValue() = 0;
    virtual void SetStateValue(int value) = 0;
    virtual void MapFromGlobal(int *x, int *y) = 0;
    virtual void MapToGlobal(int *x, int *y) = 0;
    /// Device pixels; null means the whole view.
    virtual HRESULT InvalidateRect(const QRect *rect) = 0;
    virtual HRESULT UpdateNow() = 0;
    virtual IKRubberBand *GetViewRubberBand() = 0;
    virtual IUnknown *GetPlayWindows() = 0;
    virtual const WCHAR *GetName() = 0;
    virtual void SetName(const WCHAR *name) = 0;
    virtual GlobalFilterMgr *GetGlobalFilterMgr() { return nullptr; }
    virtual AbstractLayerControl *GetDocumentControl() { return nullptr; }
    virtual IViewEvent *GetViewEvent() { return nullptr; }
    virtual IActionTarget *GetActionTarget() { return nullptr; }
    /// A ViewKind.
    virtual int GetKind() { return 0; }
    /// Repeats ScrollRepeat while on.
    virtual void SetScrollRepeat(bool on) { }
    virtual bool CanStartDrag(const QPoint &twips) { return true; } ///< for add-ons
    virtual bool CanDrop(const QMimeData *data) { return false; }
    virtual HRESULT OnDrop(const QMimeData *data, const QPoint &twips, IKShapeRange **range) { return E_FAIL; }
};
Z_NAMED_IID(IKView)

/// What the widget tells the view; points are device pixels.
struct IViewEvent : IGeneralEvent {
    virtual HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT OnGesture(int code, int x, int y) = 0;
    virtual HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) = 0;
    virtual HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) = 0;
    virtual HRESULT OnPaint(zpt::PainterExt *painter) = 0;
    virtual HRESULT OnWideChar(ULONG character) = 0;
    /// The second entry for messages: sizes, and what show and reading widgets send.
    virtual HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) = 0;
};
Z_IID(IViewEvent, "9EC7A020-4E4D-4AEE-B84D-924CC86DA69C")

/// The face that takes commands for the view.
struct IShellViewEvent : IActionTarget { };
Z_NAMED_IID(IShellViewEvent)

/// Passes everything on. A pane overrides what it handles.
template <class I = IShellViewEvent> class KViewEventImpl : public I, public IViewEvent {
public:
    HRESULT OnEvent(ULONG, ZVALUE, ZVALUE) override { return NotHandled; }
    HRESULT OnMouse(int, int, ZAV_ShiftState, int, int) override { return NotHandled; }
    HRESULT OnGesture(int, int, int) override { return NotHandled; }
    HRESULT OnTouchGesture(tagZAV_TouchGesture *) override { return NotHandled; }
    HRESULT OnKeyboard(ZAV_KeyEvent, ULONG, ZAV_ShiftState) override { return NotHandled; }
    HRESULT OnPaint(zpt::PainterExt *) override { return NotHandled; }
    HRESULT OnWideChar(ULONG) override { return NotHandled; }
    HRESULT OnSecondEvent(ULONG, ZVALUE, ZVALUE) override { return E_FAIL; }
};

/// Zoom as whole percent, and no scrolling at the edges.
class KViewportServiceBase : public IKViewportService {
public:
    HRESULT GetZoomInt(int *percent) override
    {
        float zoom = 100;
        const HRESULT hr = GetZoom(&zoom);
        if (percent)
            *percent = int(zoom);
        return hr;
    }
    HRESULT SetZoomValue(int zoom, int) override { return SetZoom(float(zoom)); }
    HRESULT TestPoint(int, int, VARIANT_BOOL *inAutoScrollZone) override
    {
        *inAutoScrollZone = VARIANT_FALSE;
        return S_OK;
    }
    HRESULT SetViewState(int) override { return S_OK; }
    HRESULT ScrollToRect(const QRect &) override { return E_NOTIMPL; }
};

/// Implements what all views do alike. Complete it with KCoreObject: KCoreObject<KViewBase<IKVynView>>.
/// The view objects are made on first request and kept.
template <class I = IKView> class KViewBase : public I {
public:
    HRESULT HitTestEx(int x, int y, int, ZavHitTest *out) override { return this->HitTest(x, y, out); }
    HWND GetWindowHandle() override
    {
        zavGetHWndNotify notify(this);
        this->FireCoreNotify(&notify);
        return notify.window;
    }
    void SetPrimaryHost(IUnknown *host) override { m_primaryHost = host; }
    IUnknown *GetPrimaryHost() override { return m_primaryHost.get(); }
    void SetSecondaryHost(IUnknown *host) override { m_secondaryHost = host; }
    IUnknown *GetSecondaryHost() override { return m_secondaryHost.get(); }
    IIme *GetIme() override { return m_ime; }
    void SetIme(IIme *ime) override { m_ime = ime; }
    ICaret *GetCoreCaret() override { return made(m_caret, _zav_CreateCaret); }
    ICursor *GetCursor() override { return made(m_cursor, _zav_CreateCursor); }
    ITimer *GetTimer() override
    {
        if (!m_timer)
            _zav_CreateTimer(this, m_timer.put());
        return m_timer.get();
    }
    IKScrollBar *GetFirstScrollBar() override { return made(m_horizontal, _zav_CreateScrollbar); }
    IKScrollBar *GetSecondScrollBar() override { return made(m_vertical, _zav_CreateScrollbar); }
    int GetStateValue() override { return m_state; }
    void SetStateValue(int value) override
    {
        if (m_state == value)
            return;
        m_state = value;
        announce(NotifyViewState);
    }
    void MapFromGlobal(int *x, int *y) override { map(x, y, zavmapGlobalTransferNotify::ScreenToView); }
    void MapToGlobal(int *x, int *y) override { map(x, y, zavmapGlobalTransferNotify::ViewToScreen); }
    HRESULT InvalidateRect(const QRect *rect) override
    {
        zavInvalidateNotify notify(NotifyInvalidate, this, rect ? drawing::QRect2RECT(*rect) : RECT());
        this->FireCoreNotify(&notify);
        return S_OK;
    }
    HRESULT UpdateNow() override
    {
        if (!this->IsDestroyed())
            announce(NotifyRepaintNow);
        return S_OK;
    }
    void SetScrollRepeat(bool on) override
    {
        zavNotfiyArg1<short> notify(NotifyScroll, this, on);
        this->FireCoreNotify(&notify);
    }
    IKRubberBand *GetViewRubberBand() override { return made(m_rubberBand, _zav_CreateRubberBand); }
    IUnknown *GetPlayWindows() override { return made(m_playWindows, _zav_CreatePlayWindows); }
    const WCHAR *GetName() override { return reinterpret_cast<const WCHAR *>(m_name.utf16()); }
    void SetName(const WCHAR *name) override { m_name = name ? QString::fromUtf16(name) : QString(); }

protected:
    void announce(int code)
    {
        zavNotify notify(code, this);
        this->FireCoreNotify(&notify);
    }

private:
    template <class T> T *made(zbase::tv_stdptr<T> &object, HRESULT (*create)(IKView *, T **))
    {
        if (!object)
            create(this, object.put());
        return object.get();
    }
    void map(int *x, int *y, zavmapGlobalTransferNotify::Direction direction)
    {
        if (!x || !y)
            return;
        zavmapGlobalTransferNotify notify(this, x, y, direction);
        this->FireCoreNotify(&notify);
    }

    zbase::tv_stdptr<IUnknown> m_primaryHost, m_secondaryHost, m_playWindows;
    IIme *m_ime = nullptr;
    zbase::tv_stdptr<ICaret> m_caret;
    zbase::tv_stdptr<ICursor> m_cursor;
    zbase::tv_stdptr<ITimer> m_timer;
    zbase::tv_stdptr<IKScrollBar> m_horizontal, m_vertical;
    zbase::tv_stdptr<IKRubberBand> m_rubberBand;
    int m_state = 0;
    QString m_name;
};
