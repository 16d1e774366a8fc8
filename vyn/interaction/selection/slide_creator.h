#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// A press in an empty document makes its first slide. Works for that one press.
class KVynSlideCreator : public KMouseLocalUil {
public:
    explicit KVynSlideCreator(KVynUilControl *control);
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;

private:
    KVynUilControl *m_control;
};
