#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// The slide that is being edited, where no shape takes the pointer: it becomes the selected one, and has a menu.
class KVynSlideMouseSelectHandle : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override { return rightClickOnLongTouch(this, *gesture); }
};
