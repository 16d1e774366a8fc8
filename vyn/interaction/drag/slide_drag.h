#pragma once
#include "vyn/interaction/drag/slide_drop.h"

/// Moves the selected pages of a list to another place, or copies them with Ctrl. A mark shows where they would go.
class KVynSlideDrag : public KMouseLocalUil {
public:
    explicit KVynSlideDrag(KVynUilControl *control);

    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    void OnLeaveUIL() override;

private:
    void follow(int x, int y);
    void showCursor();
    bool isOutside(int x, int y) const;
    void end(int flag);

    KVynUilControl *m_control;
    PageGap m_gap;
    bool m_active = false;
    bool m_copies = false;
};
