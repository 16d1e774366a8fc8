#pragma once
// From what lies under the pointer to the tool that starts there and the cursor that shows it.
#include "core/base/unknown.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"

struct IKMouseLocalUil;
class LayerUilControl;

/// One for each interaction control. It never runs by itself: selection handlers ask it on presses and drags.
struct IKHitDispatcher : IUnknown {
    /// What handlers are told, modifier keys included.
    virtual HRESULT makeHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out) = 0;
    /// Takes a reference; the last binding wins, null removes it.
    virtual HRESULT bindHintHandler(uint32_t code, IKMouseLocalUil *handler) = 0;
    /// Starts the handler bound to the hit. NotHandled without one; an error means that the others go on.
    virtual HRESULT start(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) = 0;
    virtual HRESULT bindHintCursor(uint32_t code, int cursor) = 0;
    /// Fails for a code without a cursor.
    virtual HRESULT hintCursor(uint32_t code, int *cursor) = 0;
};
Z_IID(IKHitDispatcher, "00000000-0000-4442-98BC-C14B1985B64F")

/// The returned object carries a reference. It must not outlive the control.
IKHitDispatcher *createHitDispatcher(LayerUilControl *control);
