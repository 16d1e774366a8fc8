#pragma once
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

/// Gives the look that was picked up to every shape that is clicked, while the painter is on.
zbase::tv_stdptr<IKSharedMsgHandler> createFormatPainter(AbstractLayerControl *drawing);
/// Picks up the look of the first selected shape and switches the painter on. False without a selection.
bool startFormatPainter(AbstractLayerControl *drawing, bool untilCancelled);
/// The same without a pointer: the look waits until it is given to what is selected then. False without a selection.
bool copyFormat(AbstractLayerControl *drawing);
bool pasteFormat(AbstractLayerControl *drawing);
