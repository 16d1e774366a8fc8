#pragma once
// The pen that draws tables and their lines, and the eraser.

class AbstractLayerControl;
struct IKMsgHandler;

namespace tables {
/// The pen or the eraser is in use.
bool isDrawing();
}

/// With a reference.
IKMsgHandler *createTableDrawing(AbstractLayerControl *shapes);
