#pragma once
// Handlers: small objects that take mouse, keys, commands and painting of one control, each for one task.
#include "core/base/com_object.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"

#include <QPointF>
#include <QRectF>

class AbstractLayerControl;
class AbstractModel;
class LayerUilControl;
struct IKView;

namespace zpt {
class PainterExt;
}

/// Kept for handlers that ask what is being repainted.
struct paintRecord {
    QRectF area; ///< twips; empty: everything
};

/// Answers NotHandled to pass a message on; anything else ends it.
/// Points are twips of the control's own layer; those of the root and of process-wide handlers are the pane's.
struct IKMsgHandler : IUnknown {
    /// "I claim the pointer here", such as the handles of a selection.
    virtual bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) = 0;
    /// "I lie over everything."
    virtual bool HitCoverTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) = 0;
    virtual void OnFocusEnter() = 0;
    virtual void OnFocusLeave() = 0;
    virtual void OnSelectionChange() = 0;
    /// End what you do: another tool starts, or the view closes.
    virtual void OnLeaveUIL() = 0;
    virtual void OnModelRemoved(AbstractModel *model) = 0;
    virtual void OnTextEditLeaveUIL() = 0;
    /// Where its painting lies over the layer.
    virtual void calcUilDirtyRect(QRectF *out) = 0;
    virtual bool needLockTextBoxByKeyBoard() = 0;
    virtual HRESULT OnAutoTestNotify(ULONG code, ZVALUE a, ZVALUE b) = 0;
    virtual HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) = 0;
    virtual HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) = 0;
    virtual HRESULT OnWideChar(ULONG character) = 0;
    virtual HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments) = 0;
    virtual HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) = 0;
    virtual HRESULT Get(const GUID *group, ULONG code, void *in, void *out) = 0;
    virtual HRESULT OnGesture(int code, int x, int y) = 0;
    virtual HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) = 0;
    /// While on, the control's other filters wait.
    virtual HRESULT EnterCoopFilterUil() = 0;
    virtual HRESULT LeaveCoopFilterUil() = 0;
};
Z_IID(IKMsgHandler, "4DA08898-0D0E-4325-B8CF-592D0B5D725E")

/// Works for all panes by a state they share.
struct IKSharedMsgHandler : IKMsgHandler {
    /// The shared state was cleared.
    virtual void Reset() = 0;
};
Z_NAMED_IID(IKSharedMsgHandler)

/// One for the process; told each time which view a message comes from.
struct IKGlobalSingletonMsgHandler : IKMsgHandler {
    virtual HRESULT switchView(IKView *view) = 0;
};
Z_NAMED_IID(IKGlobalSingletonMsgHandler)

/// A tool that takes over from a press until it is done.
struct IKMouseLocalUil : IKMsgHandler {
    /// The press hit what this tool is bound to. A tool that makes itself local still needs the press:
    /// whoever starts it forwards the same event.
    virtual HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
};
Z_NAMED_IID(IKMouseLocalUil)

namespace layer_detail {
HRESULT blockCoopFilters(AbstractLayerControl *control, IKMsgHandler *handler, bool on);
HRESULT handlerHitTest(AbstractLayerControl *control, int x, int y, ZAV_ShiftState shift, ZAV_HitTest *out);
LayerUilControl *uilControlOf(AbstractLayerControl *control);
}

/// Base of every handler: passes everything on. Make the object with KComObject.
template <class I = IKMsgHandler> class KMsgHandler : public I {
public:
    virtual ~KMsgHandler() = default;

    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        if (id == iidOf<I>())
            *out = static_cast<I *>(this);
        else if (id == iidOf<IKMsgHandler>() || id == iidOf<IUnknown>())
            *out = static_cast<IKMsgHandler *>(this);
        else
            return E_NOINTERFACE;
        this->AddRef();
        return S_OK;
    }

    bool HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return false; }
    bool HitCoverTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return false; }
    void OnFocusEnter() override { }
    void OnFocusLeave() override { }
    void OnSelectionChange() override { }
    void OnLeaveUIL() override { }
    void OnModelRemoved(AbstractModel *) override { }
    void OnTextEditLeaveUIL() override { }
    void calcUilDirtyRect(QRectF *out) override { *out = {}; }
    bool needLockTextBoxByKeyBoard() override { return false; }
    HRESULT OnAutoTestNotify(ULONG, ZVALUE, ZVALUE) override { return NotHandled; }
    HRESULT OnPaint(zpt::PainterExt *, paintRecord *) override { return NotHandled; }
    HRESULT OnMouse(ZAV_MouseEvent, ZAV_ShiftState, int, int) override { return NotHandled; }
    HRESULT OnKeyboard(ZAV_KeyEvent, ULONG, ZAV_ShiftState) override { return NotHandled; }
    HRESULT OnWideChar(ULONG) override { return NotHandled; }
    HRESULT OnCommand(const GUID *, ULONG, ULONG, void *) override { return NotHandled; }
    HRESULT OnNotify(ULONG, ZVALUE, ZVALUE) override { return NotHandled; }
    HRESULT Get(const GUID *, ULONG, void *, void *) override { return NotHandled; }
    HRESULT OnGesture(int, int, int) override { return NotHandled; }
    HRESULT OnTouchGesture(tagZAV_TouchGesture *) override { return NotHandled; }
    HRESULT EnterCoopFilterUil() override { return layer_detail::blockCoopFilters(m_layerControl, this, true); }
    HRESULT LeaveCoopFilterUil() override { return layer_detail::blockCoopFilters(m_layerControl, this, false); }

    /// What lies at the point, as handlers name it.
    virtual HRESULT _zav_HitTest(int x, int y, ZAV_ShiftState shift, ZAV_HitTest *out)
    {
        return layer_detail::handlerHitTest(m_layerControl, x, y, shift, out);
    }
    /// Not owned; the control outlives its handlers.
    void setLayerControl(AbstractLayerControl *control) { m_layerControl = control; }
    AbstractLayerControl *layerControl() const { return m_layerControl; }
    LayerUilControl *GetUilControl() const { return layer_detail::uilControlOf(m_layerControl); }

protected:
    AbstractLayerControl *m_layerControl = nullptr;
};

class KFilterUil : public KMsgHandler<IKMsgHandler> { };
class KSelectionUil : public KMsgHandler<IKMsgHandler> { };

/// Base of tools that follow the pointer from press to release. Its fields follow the messages given to track().
class KMouseLocalUil : public KMsgHandler<IKMouseLocalUil> {
public:
    bool HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return true; }
    HRESULT StartFromHit(const ZAV_HitTest &, ZAV_MouseEvent, ZAV_ShiftState, int, int) override { return NotHandled; }

protected:
    void track(ZAV_MouseEvent event, int x, int y);

    POINT m_press, m_last, m_current;
    bool m_dragging = false;
    bool m_freshDrag = false; ///< the drag began with this very message
};
