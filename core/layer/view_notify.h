#pragma once
// News that a view fires for the widget that shows it. The codes stand in notify_codes.h.
#include "core/base/notify.h"

/// Repaint a rectangle of device pixels; all zero means the whole view.
struct zavInvalidateNotify : zavNotify {
    zavInvalidateNotify(IKCoreObject *view, int left, int top, int right, int bottom)
        : zavNotify(NotifyInvalidate, view)
        , left(left)
        , top(top)
        , right(right)
        , bottom(bottom)
    {
    }
    bool isWhole() const { return !left && !top && !right && !bottom; }
    int left, top, right, bottom; ///< right and bottom lie outside
};

/// The widget replaces the point by the same place in other coordinates.
struct zavmapGlobalTransferNotify : zavNotify {
    enum Direction { ViewToScreen = 0, ScreenToView = 1 };
    zavmapGlobalTransferNotify(IKCoreObject *view, int *x, int *y, Direction direction)
        : zavNotify(NotifyMapPoint, view)
        , x(x)
        , y(y)
        , direction(direction)
    {
    }
    int *x, *y;
    Direction direction;
};

struct zavDeviceLostNotify : zavNotify {
    explicit zavDeviceLostNotify(IKCoreObject *view)
        : zavNotify(NotifyDeviceLost, view)
    {
    }
};

/// The widget writes its window into *a1.
struct zavGetHWndNotify : zavNotfiyArg1<HWND *> {
    zavGetHWndNotify(IKCoreObject *view, HWND *window)
        : zavNotfiyArg1(NotifyGetHWnd, view, window)
    {
    }
};

/// Who knows where the user points while zooming writes the point, in device pixels, and sets handled.
struct zavGetViewZoomPointNotify : zavNotify {
    explicit zavGetViewZoomPointNotify(IKCoreObject *view)
        : zavNotify(NotifyZoomPoint, view)
    {
    }
    int x = 0, y = 0;
    bool handled = false;
};
