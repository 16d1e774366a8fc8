#pragma once
// Slides made of the headings of a text document.
#include "core/base/types.h"
#include "vyn/io/import/outline_file.h"

struct IPresentation;

bool isOutlineFile(const QString &path);
/// In the design of the slide before them, inside the caller's step, with a Budget::rest() after each. first, last: of the
/// slides that all lines would give, -1 for the last. E_FAIL when none came.
HRESULT insertOutline(const std::vector<OutlineLine> &lines, IPresentation *presentation, int position, int first = 1, int last = -1, int *count = nullptr);
