#pragma once
// The widget that shows a core view. The only place where Qt's events become the numbers of the core.
#include "core/app/window/shell_faces.h"
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/layer/js_core_obj.h"
#include "core/layer/view.h"

#include <QBasicTimer>
#include <QRegion>
#include <QWidget>

#include <memory>

class KxCaret;
class KxScrollBar;
class KxTimer;
class PaintTurn;
class QGestureEvent;
class ZxIme;

/// How the shell attaches a view.
struct IKShellView : IShellBaseCtrl {
    virtual void Set_ViewEvent(IViewEvent *event) = 0;
    virtual void Set_ActionTarget(IActionTarget *target) = 0;
};
Z_NAMED_IID(IKShellView)

/// A recognised touch gesture.
struct KxGesture {
    enum Type { TapAndHold = 2, Pan = 8, Pinch = 16 };
    enum State { Started = 1, Updated = 2, Finished = 3 };
    enum Trigger { ByPan = 1, ByZoom = 2 };
    int type = 0, state = 0, trigger = 0;
    QPointF centre, delta;
    double scale = 1; ///< since the start
    bool continueScroll = false;
    void setContinueScroll(bool on) { continueScroll = on; }
};

/// Mouse, keys, characters, drops and painting go to the view's event sink; repaints, cursor, caret, timers and scroll
/// bars come back through notifications. Both links are null until set.
///
/// What the sink painted is kept. Rubber bands, caret and overlay lie above it, so that a drag repaints nothing else.
class KxView : public QWidget, public IKShellView, public ICanvas, public KJsCoreObj, public KxViewCoreNotify {
    Q_OBJECT
public:
    /// Holds the core view until that is destroyed. Scroll bars may be null.
    KxView(QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name = {});
    ~KxView() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
    HWND _Handle() override { return window()->winId(); }
    QWidget *widget() override { return this; }

    IKView *coreView() const { return m_view.get(); }
    IViewEvent *viewEvent() const { return m_event.get(); }
    IActionTarget *actionTarget() const { return m_target.get(); }
    void Set_ViewEvent(IViewEvent *event) override;
    void Set_ActionTarget(IActionTarget *target) override { m_target = target; }
    /// Where the last event was. Fingers may leave the cursor where it is.
    QPoint pointer() const;
    KxCaret *caret() const { return m_caret; }
    KxScrollBar *horizontalBar() const { return m_horizontal; }
    KxScrollBar *verticalBar() const { return m_vertical; }

    /// Null repaints the whole view. What lies in the rectangle is painted anew by the sink.
    void Invalidate(const RECT *rect);
    void addToInvalidateArea(const QRect &rect);
    /// Repaints what the visuals report as changed.
    virtual void invalidateViewDirtyRegion();
    /// Twips of the pane to device pixels; negative without coordinates.
    HRESULT logicRectToDeviceRect(const QRectF &twips, QRect *out) const;

    zpt::PainterExt *getPainter() override;
    void releasePainter(zpt::PainterExt *painter) override;

    static ZAV_ShiftState _QtButtons_to_ZavShiftState(Qt::MouseButtons buttons);
    void onHorzScrollReleased();
    void onVertScrollReleased();

    void enableGesture(int flags);
    virtual bool onViewTouchGesture(KxGesture *) { return false; }
    virtual bool supportGesture() const { return true; }
    virtual bool canHandleGesture() const { return true; }

    /// People chose this pane.
    virtual void viewActivated();
    virtual void notifyResize();

    // For derived views; nothing happens here.
    virtual void onOleControlKeyDown(int) { }
    virtual bool needDrawGassblurBackGround() const { return false; }
    virtual void updateGaussianBlurArea() { }
    virtual void clearCacheDeviceForGaussianBlur(zpt::PainterExt *) { }
    virtual ZxIme *zxime() { return nullptr; }
    virtual const ZxIme *zxime() const { return nullptr; }
    virtual QWidget *SubWindow() { return this; }
    virtual bool CacheImgInvalid() const { return false; }

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    bool focusNextPrevChild(bool) override { return false; } ///< Tab is a key like any other
    void timerEvent(QTimerEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    /// Lets the sink paint into a painter that is clipped to what changed.
    virtual void doPaint(zpt::PainterExt *painter);
    virtual int _scrollRepeatSpeed() const { return 150; }

    bool viewInvalidateNotify(IKView *view, zavNotify *notify) override;
    bool viewCoreNotify(IKView *view, zavNotify *notify) override;
    bool coreNotify(zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    struct Pointer;

    HRESULT sendMouse(int action, Qt::MouseButton button, ZAV_ShiftState shift, const QPoint &point);
    void press(QMouseEvent *event, bool second);
    void startDrag(QMouseEvent *event);
    void loseRelease();
    bool keepsKey(const QKeyEvent &event) const;
    void leaveView();
    QImage surface() const;
    bool isUpToDate(const QImage &image) const;
    void paintBacking(const QRegion &region);
    void paintTurn();
    void goOnPainting();
    void showCursor();
    void sendScroll(uint32_t code, int request, int value);
    bool handleGesture(QGestureEvent *event);
    void dragOver(QDropEvent *event, bool entering);
    ICursor *coreCursor() const;

    zbase::tv_stdptr<IKView> m_view;
    zbase::tv_stdptr<IViewEvent> m_event;
    zbase::tv_stdptr<IActionTarget> m_target;
    KxScrollBar *m_horizontal, *m_vertical;
    std::unique_ptr<Pointer> m_pointer;
    KxCaret *m_caret = nullptr;
    KxTimer *m_timer = nullptr;
    QImage m_backing; ///< what the sink painted
    QRegion m_stale; ///< parts of it that are out of date
    QRegion m_unfinished; ///< parts that take several turns
    std::unique_ptr<PaintTurn> m_turn;
    QImage m_overlay; ///< what was drawn between two paints
    std::unique_ptr<zpt::PainterExt> m_overlayPainter;
    QBasicTimer m_rest, m_repeat, m_nextTurn;
    bool m_collecting = false;
};
