#pragma once
// Ready-made animations for whole pages: selected slides, masters or layouts.
#include "core/base/types.h"

namespace animations {
/// That of all selected pages; -1 when they have several, or one that is none of them. Recognising takes a moment.
int selectedScheme();
/// Each one undo step. S_FALSE: there was nothing to do.
HRESULT applyScheme(int scheme);
/// The masters of the selected slides take their schemes, and all their slides follow.
HRESULT applySchemeToMaster();
/// All masters take the scheme of the first selected page, and all slides follow.
HRESULT applySchemeToAll();
}
