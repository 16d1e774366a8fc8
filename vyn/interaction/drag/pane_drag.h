#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// What all drags in lists of pages share: they follow the pointer while the list scrolls, and end with Escape or when
/// the pane loses the focus.
class KVynPaneDrag : public KMouseLocalUil {
public:
    explicit KVynPaneDrag(KVynUilControl *control);

    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;

protected:
    virtual void follow(int x, int y) = 0;
    /// By more pixels than these. Near above and below the pane a drag only scrolls; further up lie the tabs of other documents.
    bool isOutside(int x, int y, int beside = 24, int above = 32, int below = 100) const;
    void end(int flag);
    /// The pane is as before the drag.
    void settle();

    KVynUilControl *m_control;
};
