#pragma once
// Slides, layouts and masters between the clipboard and a presentation.
#include "vyn/io/clipboard/clipboard_data.h"

#include <functional>

struct IMaster;

enum class PastedDesign {
    Usual, ///< slides of this presentation keep theirs, others take that of the slide before them
    Own, ///< the design comes along, unless the presentation has it
    Neighbour
};

/// Of the presentation that something was copied from; empty when it is the target, has no file or isn't open any more.
QString sourceFolder(const QMimeData *data, IPresentation *target);
/// Pastes text; its links go on leading to files beside the presentation that it comes from.
HRESULT pasteWithLinks(const QMimeData *data, IPresentation *target, const std::function<HRESULT()> &paste);

// All inside the caller's undo step. `count`: how many came in. E_FAIL when the data holds none.

/// Behind that many slides.
HRESULT pasteSlidesFromPackage(const QMimeData *data, IPresentation *presentation, int position, PastedDesign design, int *count = nullptr);
/// Behind that many masters. Those of copied slides, too.
HRESULT pasteMastersFromPackage(const QMimeData *data, IPresentation *presentation, int position, int *count = nullptr);
/// Behind that many layouts of the master.
HRESULT pasteLayoutsFromPackage(const QMimeData *data, IMaster *master, int position, int *count = nullptr);
