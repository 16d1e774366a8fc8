#pragma once
#include "vyn/interaction/control/handler_chain.h"

/// Where pages go that are let fall on a list: so many stand before the gap. -1: nowhere.
struct PageGap {
    int before = -1, section = 0;
};
/// Nearest to a point of the pane, twips.
PageGap gapAt(const UilHostBinding &host, int x, int y);
void paintGap(const UilHostBinding &host, const PageGap &gap, zpt::PainterExt *painter);

/// Takes slides that come from other windows, and its own when they come back. With a reference.
IKMsgHandler *createSlideDrop(KVynUilControl *control);
/// Carries the selected slides out of the pane, until they are let fall somewhere.
void dragSlidesOut(KVynUilControl *control);
