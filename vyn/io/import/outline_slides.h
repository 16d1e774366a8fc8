#pragma once
// Slides made of the headings of a text document.
#include "core/base/types.h"

class QString;
struct IPresentation;

bool isOutlineFile(const QString &path);
/// In the design of the slide before them, inside the caller's step. first, last: of the slides that the whole file would
/// give, -1 for its last. E_FAIL when there is nothing to read.
HRESULT insertOutline(const QString &path, IPresentation *presentation, int position, int first = 1, int last = -1, int *count = nullptr);
