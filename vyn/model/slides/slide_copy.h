#pragma once
#include "core/base/types.h"

struct ISlide;

/// A slide of the same presentation with everything that lies on it, its look, transition and animations and its notes.
/// index: where it goes, from 0; -1 appends.
HRESULT duplicateSlide(ISlide *source, int index, ISlide **out);
