#pragma once
#include "modules/pptreader/part.h"

namespace ppt {

/// What moves on a page whose shapes are written already: p:timing.
void writeTiming(Part &part, const Page &page);

}
