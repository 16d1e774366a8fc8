#pragma once
#include "vyn/interaction/drag/pane_drag.h"
#include "vyn/interaction/drag/slide_drop.h"

/// Moves the selected pages of a list to another place, or copies them with Ctrl. A mark shows where they would go.
class KVynSlideDrag : public KVynPaneDrag {
public:
    using KVynPaneDrag::KVynPaneDrag;

    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    void OnLeaveUIL() override;

private:
    void follow(int x, int y) override;
    void showCursor();

    PageGap m_gap;
    bool m_active = false;
    bool m_copies = false;
};
