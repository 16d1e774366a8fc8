#pragma once
#include "core/drawing/fill.h"

/// Between patterns as scripts number them (1 to 48) and those of the drawing. Unknown ones: 5 per cent, -2.
drawing::PresetPattern patternOfType(int type);
int lookupPatternType(int pattern);
