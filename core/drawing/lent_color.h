#pragma once
#include "core/drawing/color.h"

// What can't be seen where it lies is lent another colour, which goes as soon as its own can be seen again. Files and copies keep
// that apart from colours that people chose.

namespace drawing {

bool isLent(const Color &color);
/// own: what the element itself states; empty where its design gives the colour.
Color lent(const Color &seen, const Color &own, const Color::InterpretingDelegation &scheme);
/// What it had before; empty where the design gives the colour.
Color ownOf(const Color &lent);

}
