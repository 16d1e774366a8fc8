#pragma once
#include "vyn/automation/slides/page_object.h"

namespace vynoldapi {
struct TextStyles;
}

/// How titles and texts look on all slides that follow the master, level by level.
HRESULT createTextStyles(IKCoreObject *parent, const PageRef &master, vynoldapi::TextStyles **out);
