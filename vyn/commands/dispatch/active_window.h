#pragma once

class KVDocumentWindow;
class KVPane;
class KxTaskPaneContainer;
namespace drawing {
class AbstractShape;
class ShapeTreeControl;
}

/// The window of the active presentation that the user works in; null without one. Borrowed.
KVDocumentWindow *getActiveDocumentWindow();

/// The panes at the side of the main window that people work in; null without one.
KxTaskPaneContainer *taskPanes();

/// Makes a pane the active one, which gets the keys as well.
void goOnIn(KVPane *pane);

/// A page that takes new objects: not among all slides, nor as it is printed, where nobody would see them come.
bool takesNewObjects();

/// After an insertion by people: where they want it so, the slide takes a layout that has a place for the object.
void makeRoomFor(drawing::AbstractShape *inserted);

/// The slide that people see while a list of slides or its notes have the keys; null where the active view itself shows
/// the shapes.
KVPane *slideBesideList();
/// Where new objects are selected and written in. Beside a list of slides or notes this is the slide, which people go on
/// with: its pane becomes the active one. Null where no shapes are shown.
drawing::ShapeTreeControl *drawingForNewObjects();
/// The selected object, if it was inserted just now and no other one was selected since. Asked whenever the window rests.
const drawing::AbstractShape *newSelectedObject();
