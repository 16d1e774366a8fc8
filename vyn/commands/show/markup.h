#pragma once
#include "core/base/ptr.h"
#include "vyn/api/interfaces/ink_info.h"

/// What speakers drew on the slides of the active presentation and kept; null without one.
zbase::tv_stdptr<IKInkInfo> inkOfPresentation();
