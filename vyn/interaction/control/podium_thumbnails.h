#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// A press on a thumbnail beside a running show takes the show there.
class KVynPodiumThumbnailHandle : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
};
