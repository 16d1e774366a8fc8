#pragma once

class KVDocumentWindow;
class KVPane;
namespace drawing {
class ShapeTreeControl;
}

/// The window of the active presentation that the user works in; null without one. Borrowed.
KVDocumentWindow *activeDocumentWindow();

/// Makes a pane the active one, which gets the keys as well.
void goOnIn(KVPane *pane);

/// Where new objects are selected and written in. Beside a list of slides or notes this is the slide, which people go on
/// with: its pane becomes the active one. Null where no shapes are shown.
drawing::ShapeTreeControl *drawingForNewObjects();
