#pragma once
// Writing and erasing on slides by hand, while people work on them.

class AbstractLayerControl;
struct IKMsgHandler;

/// For one pane, with a reference.
IKMsgHandler *createInkDrawing(AbstractLayerControl *shapes);
