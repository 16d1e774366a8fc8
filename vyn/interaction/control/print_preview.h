#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// In the print preview a click goes from the whole page to its true size and back, keys turn pages, and Escape leads
/// back to the slide that was looked at.
class KVyPrintpreviewSelectionUil : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override;

private:
    void toggleZoom(int x, int y);
    void showCursor(int x, int y);
    void turnPage(int request);
    void leave();

    int m_lastZoom = 100; ///< the last one that the user chose, in percent
};
