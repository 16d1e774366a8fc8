#pragma once
// Where things may be dropped on a view.
#include "core/base/unknown.h"

class QMimeData;
class QPointF;
class QRect;
struct IKView;

struct ZavDropParam {
    enum KeyState : uint32_t { WithCtrl = 4 };
    enum Effect : uint32_t { None = 0, Copy = 1, Move = 2, Link = 4 };
    uint32_t keyState = 0;
    POINT point; ///< device pixels of the view
    uint32_t *effect = nullptr; ///< in: what the source allows; out: what will happen
};

struct IKDropTarget : IUnknown {
    /// S_OK takes the drag; the effect says what a drop would do, None refuses it.
    virtual HRESULT enter(const QMimeData *data, ZavDropParam *param) = 0;
    virtual HRESULT over(ZavDropParam *param) = 0;
    virtual HRESULT leave() = 0;
    virtual HRESULT drop(const QMimeData *data, ZavDropParam *param) = 0;
};
Z_IID(IKDropTarget, "AD4EC8A0-1AA9-416B-A378-833DE65365DC")

/// A control that takes text between its letters.
struct ITextDropPlace {
    /// Where the caret would be; device pixels of the pane. Null where a drop does nothing.
    virtual QRect dropPlace(const QPointF &point) = 0;

protected:
    ~ITextDropPlace() = default;
};

/// Hands the drags of a view to the first target that takes them.
struct IZAVDropTargetManager : IUnknown {
    static constexpr int Last = -1;
    /// Takes a reference. Smaller orders are asked first.
    virtual HRESULT registerTarget(int order, IKDropTarget *target) = 0;
    virtual HRESULT unregisterTarget(IKDropTarget *target) = 0;
    // Called by the widget; NotHandled when no target takes the drag.
    virtual HRESULT enter(const QMimeData *data, ZavDropParam *param) = 0;
    virtual HRESULT over(const QMimeData *data, ZavDropParam *param) = 0;
    virtual HRESULT leave() = 0;
    virtual HRESULT drop(const QMimeData *data, ZavDropParam *param) = 0;
};
Z_NAMED_IID(IZAVDropTargetManager)

HRESULT _zav_CreateDropTargetManager(IKView *view, IZAVDropTargetManager **out);
