#pragma once
#include <QCursor>

/// Beside those of ZavCursor.
enum : int { CursorZoomIn = 22, CursorZoomOut = 23 };

/// The shape of a ZavCursor; the arrow for unknown ones.
QCursor cursorShape(int id);
