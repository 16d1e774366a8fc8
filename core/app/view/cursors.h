#pragma once
#include <QCursor>

/// The shape of a ZavCursor; the arrow for unknown ones.
QCursor cursorShape(int id);
