#pragma once
// The interaction control of one layer control: a chain of handlers, of which the first that answers wins.
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

#include <QHash>
#include <QString>
#include <QVector>

#include <vector>

struct IKUilToolTip;

/// Itself a handler, so that controls treat it like one. Not counted: its layer control owns it.
class LayerUilControl : public IKMsgHandler {
public:
    virtual ~LayerUilControl() = default;

    /// Captured: the pointer goes here until the release, without a local handler.
    virtual bool IsInCaptureState() = 0;
    virtual void EnterCaptureState() = 0;
    virtual void LeaveCaptureState() = 0;
    // Each takes a reference, released with the control. Hook filters come before filters.
    virtual HRESULT PushFilterUil(IKMsgHandler *handler) = 0;
    virtual HRESULT PushHookFilterUil(IKMsgHandler *handler) = 0;
    virtual HRESULT RemoveFilterUil(IKMsgHandler *handler) = 0;
    /// One at a time: the one before is told to leave first.
    virtual HRESULT EnterLocalUil(IKMsgHandler *handler) = 0;
    /// Flag 1: normal end; 0: ended by the right button. The handler itself is not told.
    virtual HRESULT LeaveLocalUil(int flag = 1) = 0;
    /// Out with a reference. The hit dispatcher, and whatever derived controls add.
    virtual HRESULT GetInterface(const GUID &id, void **out) = 0;
    virtual HRESULT OnPaintInSequence(zpt::PainterExt *painter, paintRecord *record) = 0;
    virtual bool IsInLocalUil() = 0;
    virtual HRESULT RegisterHint(uint32_t code, const QString &text) = 0;
    virtual HRESULT QueryHint(uint32_t code, QString *text) = 0;
    virtual IKMsgHandler *GetLocalUil() = 0;
    /// Out with a reference.
    virtual HRESULT GetToolTip(IKUilToolTip **out) = 0;
    virtual QVector<IKMsgHandler *> GetFilterUils() = 0;
    virtual QVector<IKMsgHandler *> GetHookFilterUils() = 0;
    /// Takes a reference.
    virtual HRESULT SetSelectionUil(IKMsgHandler *handler) = 0;
    virtual IKMsgHandler *GetSelectionUil() = 0;
    virtual AbstractLayerControl *getLayerControl() = 0;
    virtual bool IsTouchEndNoMouseReleased() = 0;
    virtual bool IsMouseMovingByTouch() = 0;
    // Handlers of the whole process, asked after the local one and before the control's own.
    virtual HRESULT OnMouseGlobalFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) = 0;
    virtual HRESULT OnKeyboardGlobalFilter(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) = 0;
    virtual HRESULT OnCommandGlobalFilter(const GUID *group, ULONG id, ULONG option, void *arguments) = 0;
    virtual HRESULT OnPaintGlobalFilter(zpt::PainterExt *painter, paintRecord *record) = 0;
    virtual HRESULT OnTouchGestureGlobalFilter(tagZAV_TouchGesture *gesture) = 0;
    virtual HRESULT FilterUilBlockCoop(IKMsgHandler *handler, bool on) = 0;
    virtual HRESULT OnMouseFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT OnTouchGestureFilter(tagZAV_TouchGesture *gesture) = 0;
};

/// Asks in this order: local handler, global filters, hook filters, filters, selection handler.
/// While a local handler exists, pointer and keys end with it. Painting runs the other way, so that tools lie on top.
class DefaultLayerUilControl : public LayerUilControl {
public:
    explicit DefaultLayerUilControl(AbstractLayerControl *control);
    ~DefaultLayerUilControl() override;
    DefaultLayerUilControl(const DefaultLayerUilControl &) = delete;
    DefaultLayerUilControl &operator=(const DefaultLayerUilControl &) = delete;

    /// Those of all panes that have the pointer, by capture or by a local handler: none or a few.
    static const std::vector<LayerUilControl *> &withPointer();

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    bool HitCoverTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    void OnFocusEnter() override;
    void OnFocusLeave() override;
    void OnSelectionChange() override;
    void OnLeaveUIL() override;
    void OnModelRemoved(AbstractModel *model) override;
    void OnTextEditLeaveUIL() override;
    void calcUilDirtyRect(QRectF *out) override;
    bool needLockTextBoxByKeyBoard() override;
    HRESULT OnAutoTestNotify(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;
    HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT OnGesture(int code, int x, int y) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override;
    HRESULT EnterCoopFilterUil() override { return NotHandled; }
    HRESULT LeaveCoopFilterUil() override { return NotHandled; }

    bool IsInCaptureState() override { return m_captured; }
    void EnterCaptureState() override;
    void LeaveCaptureState() override;
    HRESULT PushFilterUil(IKMsgHandler *handler) override;
    HRESULT PushHookFilterUil(IKMsgHandler *handler) override;
    HRESULT RemoveFilterUil(IKMsgHandler *handler) override;
    HRESULT EnterLocalUil(IKMsgHandler *handler) override;
    HRESULT LeaveLocalUil(int flag = 1) override;
    HRESULT GetInterface(const GUID &id, void **out) override;
    HRESULT OnPaintInSequence(zpt::PainterExt *painter, paintRecord *record) override;
    bool IsInLocalUil() override { return bool(m_local); }
    HRESULT RegisterHint(uint32_t code, const QString &text) override;
    HRESULT QueryHint(uint32_t code, QString *text) override;
    IKMsgHandler *GetLocalUil() override { return m_local.get(); }
    HRESULT GetToolTip(IKUilToolTip **out) override;
    QVector<IKMsgHandler *> GetFilterUils() override;
    QVector<IKMsgHandler *> GetHookFilterUils() override;
    HRESULT SetSelectionUil(IKMsgHandler *handler) override;
    IKMsgHandler *GetSelectionUil() override { return m_selection.get(); }
    AbstractLayerControl *getLayerControl() override { return m_control; }
    bool IsTouchEndNoMouseReleased() override { return m_touchEnded; }
    bool IsMouseMovingByTouch() override { return m_touchMoving; }
    HRESULT OnMouseGlobalFilter(ZAV_MouseEvent, ZAV_ShiftState, double, double) override { return NotHandled; }
    HRESULT OnKeyboardGlobalFilter(ZAV_KeyEvent, ULONG, ZAV_ShiftState) override { return NotHandled; }
    HRESULT OnCommandGlobalFilter(const GUID *, ULONG, ULONG, void *) override { return NotHandled; }
    HRESULT OnPaintGlobalFilter(zpt::PainterExt *, paintRecord *) override { return NotHandled; }
    HRESULT OnTouchGestureGlobalFilter(tagZAV_TouchGesture *) override { return NotHandled; }
    HRESULT FilterUilBlockCoop(IKMsgHandler *handler, bool on) override;
    HRESULT OnMouseFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnTouchGestureFilter(tagZAV_TouchGesture *gesture) override;

private:
    using Handler = zbase::tv_stdptr<IKMsgHandler>;
    /// Hook filters, then filters; only the blocking ones while one blocks.
    QVector<Handler> filters() const;
    QVector<Handler> everybody() const;
    template <class Call> HRESULT askFilters(Call call);
    void notePointer();

    AbstractLayerControl *m_control;
    Handler m_local, m_selection;
    QVector<Handler> m_hooks, m_filters, m_blocking;
    zbase::tv_stdptr<IUnknown> m_dispatcher;
    QHash<uint32_t, QString> m_hints;
    bool m_captured = false, m_touchEnded = false, m_touchMoving = false;
};
