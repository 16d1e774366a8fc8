#pragma once
// What a click on a design means.
#include "core/base/types.h"

struct IMaster;

/// Gives the design to what is selected, inside the caller's step: a single slide stands for all that have its design,
/// several for themselves; among masters it takes the place of the selected ones. S_FALSE: all have it already.
HRESULT chooseDesign(IMaster *design);
/// position << 16 of the design that all that is selected has; -1: of several, or of nothing.
int chosenDesign();
