#pragma once
// Shapes that look like bodies.
#include "core/drawing/format_item.h"

namespace drawing {

/// Deep, with an edge, or turned out of the page.
bool isBody(const Shape3D &shape, const Scene3D &scene);
/// Makes it flat, or half an inch deep when it was flat. False where it can't be.
bool showBody(FormatItem &item, bool show);

}
