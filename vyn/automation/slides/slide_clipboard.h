#pragma once
// Slides, layouts and masters between the clipboard and a presentation.
#include "vyn/io/clipboard/clipboard_data.h"

struct IMaster;

enum class PastedDesign {
    Usual, ///< slides of this presentation keep theirs, others take that of the slide before them
    Own, ///< the design comes along, unless the presentation has it
    Neighbour,
    Wished ///< the neighbour's, though its letters may be a stranger's
};

// All inside the caller's undo step. `count`: how many came in. E_FAIL when the data holds none.

/// Behind that many slides.
HRESULT pasteSlidesFromPackage(const QMimeData *data, IPresentation *presentation, int position, PastedDesign design, int *count = nullptr);
/// Behind that many masters. Those of copied slides, too.
HRESULT pasteMastersFromPackage(const QMimeData *data, IPresentation *presentation, int position, int *count = nullptr);
/// Behind that many layouts of the master.
HRESULT pasteLayoutsFromPackage(const QMimeData *data, IMaster *master, int position, int *count = nullptr);
