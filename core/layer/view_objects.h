#pragma once
// Caret, cursor, timer, scroll bars and the other small things of a view. The core decides, the widget shows.
// Each fires NotifyViewState on itself after a change.
#include "core/base/core_object.h"
#include "core/layer/input.h"

#include <QString>

class QDrag;
class QMimeData;
struct IKRubberBand;
struct IKView;

namespace zpt {
class PainterExt;
}

/// The text caret, in device pixels of the view.
struct ICaret : IKCoreObject {
    virtual HRESULT get_Visible(int32_t *out) = 0;
    virtual HRESULT put_Visible(int32_t value) = 0;
    virtual HRESULT get_Left(int32_t *out) = 0;
    virtual HRESULT put_Left(int32_t value) = 0;
    virtual HRESULT get_Top(int32_t *out) = 0;
    virtual HRESULT put_Top(int32_t value) = 0;
    virtual HRESULT get_Width(int32_t *out) = 0;
    virtual HRESULT put_Width(int32_t value) = 0;
    virtual HRESULT get_Height(int32_t *out) = 0;
    virtual HRESULT put_Height(int32_t value) = 0;
    /// Half the blinking time in milliseconds; 0 stays on.
    virtual HRESULT get_Value(int32_t *out) = 0;
    virtual HRESULT put_Value(int32_t value) = 0;
};
Z_IID(ICaret, "8F289B11-1EBE-4F32-AEE6-706C90E6DB0C")

struct ICursor : IKCoreObject {
    /// A ZavCursor. Ignored while locked.
    virtual void setCursor(int id) = 0;
    virtual int cursor() const = 0;
    virtual void setVisible(bool visible) = 0;
    virtual bool isVisible() const = 0;
    /// Set by drags; commands that would disturb them look at it. Qt keeps the pointer anyway.
    virtual void setCaptureState(int state) = 0;
    virtual int captureState() const = 0;
    /// Device pixels of the view.
    virtual void setLastPosition(const POINT &point) = 0;
    virtual POINT lastPosition() const = 0;
    virtual void lock() = 0;
    virtual void unlock() = 0;
    virtual void refresh() = 0;
};
Z_NAMED_IID(ICursor)

struct ITimer;

/// Runs the clocks of a timer.
struct ITimerClock {
    virtual bool startClock(ITimer *timer, int id, int milliseconds) = 0;
    virtual void stopClock(ITimer *timer, int id) = 0;

protected:
    ~ITimerClock() = default;
};

/// Expiry reaches the handlers of the view as TimerExpired with the id.
struct ITimer : IKCoreObject {
    /// Runs until stopped. Answers its id, from 1; -1 when no clock runs it.
    virtual int start(int milliseconds) = 0;
    virtual void stop(int id) = 0;
    /// Not owned; stops what the clock before ran.
    virtual void setClock(ITimerClock *clock) = 0;
};
Z_NAMED_IID(ITimer)

/// All values in twips. The content reaches from minimum to maximum, of which one page size is seen.
struct IKScrollBar : IKCoreObject {
    virtual int minimum() const = 0;
    virtual void setMinimum(int value) = 0;
    virtual int maximum() const = 0;
    virtual void setMaximum(int value) = 0;
    virtual int value() const = 0;
    virtual void setValue(int value) = 0;
    virtual int lineStep() const = 0;
    virtual void setLineStep(int value) = 0;
    virtual int pageStep() const = 0;
    virtual void setPageStep(int value) = 0;
    virtual int pageSize() const = 0;
    virtual void setPageSize(int value) = 0;
    virtual bool isVisible() const = 0;
    virtual void setVisible(bool visible) = 0;
    virtual bool isEnabled() const = 0;
    virtual void setEnabled(bool enabled) = 0;
    /// Pixels across, or the given value while no widget shows it.
    virtual int thickness(int otherwise) const = 0;
    virtual void setThickness(int pixels) = 0;
};
Z_NAMED_IID(IKScrollBar)

/// Lends a painter between two paints. What it draws lies on an overlay above everything but the caret.
struct ICanvas : IUnknown {
    virtual zpt::PainterExt *getPainter() = 0;
    virtual void releasePainter(zpt::PainterExt *painter) = 0;
};
Z_NAMED_IID(ICanvas)

/// Drags out of the view.
struct IKDataTransfer : IUnknown {
    /// A fresh drag, to be filled and run by the caller. Qt deletes it.
    virtual QDrag *drag() = 0;
    virtual bool isOwnDrag(const QMimeData *data) const = 0;
    /// The pointer is over the view of another window.
    virtual bool isOverOther() const = 0;
};
Z_NAMED_IID(IKDataTransfer)

/// Input method of the view; see ImeStart and the codes after it.
struct IIme {
    enum Composition {
        CompositionText = 0x0008,
        CompositionAttributes = 0x0010,
        CompositionCursor = 0x0080,
        CompositionResult = 0x0800
    };
    enum Attribute { Input = 0, TargetConverted = 1, Converted = 2, TargetNotConverted = 3 };
    static constexpr int ComposeAtCaret = 0x10000;

    virtual ~IIme() = default;
    virtual void refresh() = 0;
    virtual HRESULT fillCompositionFont(void *font) = 0;
    virtual HRESULT setCompositionFont(const void *font) = 0;
    virtual HRESULT setState(int state) = 0;
    virtual HRESULT getProperty(int index, int *out) = 0;
    /// Texts as UTF-16, attributes as one byte for each unit, the cursor as a number; sizes in bytes.
    virtual HRESULT getCompositionString(int index, void *buffer, int bytes, int *needed) = 0;
};

// Made on the first request of a view, which keeps them. Out with a reference; the view is not counted.
HRESULT _zav_CreateCaret(IKView *view, ICaret **out);
HRESULT _zav_CreateCursor(IKView *view, ICursor **out);
/// The owner is a view, a window or a main window.
HRESULT _zav_CreateTimer(IKCoreObject *owner, ITimer **out);
HRESULT _zav_CreateScrollbar(IKView *view, IKScrollBar **out);
HRESULT _zav_CreateRubberBand(IKView *view, IKRubberBand **out);
/// There are none yet: null and a failure.
HRESULT _zav_CreatePlayWindows(IKView *view, IUnknown **out);
