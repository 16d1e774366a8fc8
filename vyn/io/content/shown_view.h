#pragma once

class KPresentation;

/// How a window shows a presentation.
struct ShownView {
    int type = -1; ///< a ViewType; -1: nobody sees it
    int zoom = -1; ///< of its slides, per cent; 0: as large as the window lets them be, -1: not known
};

/// In its first window: files keep it so.
ShownView shownViewOf(KPresentation *presentation);
/// How people left it, as its file says.
ShownView lastViewOf(KPresentation *presentation);
void setLastView(KPresentation *presentation, const ShownView &view);
