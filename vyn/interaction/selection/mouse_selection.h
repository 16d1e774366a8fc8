#pragma once
#include "vyn/interaction/control/handler_chain.h"
#include "vyn/view/panes/pane.h"

/// Selects in lists of pages: pages, gaps between them, sections and their arrows.
class KVynMouseSelectHandle : public KVynHandleBase {
public:
    using KVynHandleBase::KVynHandleBase;

    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override { return rightClickOnLongTouch(this, *gesture); }

private:
    HRESULT press(const PaneHit &hit, ZAV_ShiftState shift);
    HRESULT click(const PaneHit &hit, ZAV_ShiftState shift);
    HRESULT doubleClick(const PaneHit &hit);
    void stay(int top);
    void showSelected();
    void toggleSection(int section);
    void selectSounds();

    PaneHit m_pressed; ///< a click counts where it began
    bool m_wasSelected = false; ///< before the press
    bool m_mustScroll = false; ///< once the button is released
    bool m_hasScrolled = false; ///< since the last press
};

/// The menu for what was clicked in a list of pages.
HRESULT showPageMenu(const UilHostBinding &host, const PaneHit &hit, int x, int y);
