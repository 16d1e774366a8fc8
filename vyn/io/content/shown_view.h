#pragma once

class KPresentation;

/// How the first window of a presentation shows it: files keep it so.
struct ShownView {
    int type = -1; ///< a ViewType; -1: nobody sees it
    int zoom = -1; ///< of its slides, per cent; 0: as large as the window lets them be, -1: not known
};

ShownView shownViewOf(KPresentation *presentation);
