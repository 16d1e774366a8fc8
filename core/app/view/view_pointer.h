#pragma once
#include "core/app/view/view.h"

/// From a press to its release.
struct KxView::Pointer {
    Qt::MouseButton button = Qt::NoButton; ///< none: nothing is pressed
    QPoint press;
    bool asked = false; ///< whether a drag may start
    bool dragging = false;
    bool second = false; ///< of a double click
    bool inside = true;
    bool telling = false; ///< handlers are still busy with the press
    bool lost = false; ///< a dialog opened, and gets the release
    bool isFinger = false;
    bool isZooming = false; ///< two fingers, which have changed their distance
    bool tip = false; ///< tells what lies below
    bool grip = false; ///< it was on something that is there to be pulled
    ulong since = 0; ///< when it was pressed, by the display's clock
    QPoint now {}; ///< as the last move told
};
