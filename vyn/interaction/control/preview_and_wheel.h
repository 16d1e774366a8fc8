#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// By lines, as the arrows of the bar do.
void scrollPane(const UilHostBinding &host, bool sideways, bool forward, int lines = 1);
/// While something is dragged there. From device pixels of the pane to its page.
POINT scrollNearEdge(const UilHostBinding &host, POINT point);

/// The wheel scrolls a pane, with Shift to the side; with Ctrl it goes from one usual zoom to the next.
class KVynMousewheelHandler : public KFilterUil {
public:
    explicit KVynMousewheelHandler(KVynUilControl *control);
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;

    /// The next usual zoom of a kind of pane, in percent.
    static int zoomStep(int paneKind, double percent, bool in);

private:
    void zoom(bool in);
    const UilHostBinding &m_host;
};
