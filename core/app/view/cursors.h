#pragma once
#include <QCursor>

/// Beside those of ZavCursor.
enum : int { CursorZoomIn = 22, CursorZoomOut = 23 };

/// The shape of a ZavCursor; the arrow for unknown ones.
QCursor cursorShape(int id);
/// It says that there is something to pull, where clicks mean nothing: an edge, a line, a handle.
bool isGrip(int id);
