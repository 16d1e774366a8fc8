#pragma once
// What people made themselves on a master goes along when its slides take another design. Inside the caller's step.
#include "core/base/types.h"

struct IMaster;

/// Shapes that somebody drew on the master and its layouts, and what header and footer show and say, come to the target
/// and to the layouts there that answer to them. E_FAIL for one and the same master.
HRESULT copyDesignShape(IMaster *source, IMaster *target);
/// The same with transitions, where the target has none of its own.
HRESULT copyDesignTrans(IMaster *source, IMaster *target);
