#pragma once
#include "core/base/unknown.h"

/// The user data of the options may be the number of a page.
enum ViewDialog : int { ZoomDialog = 0x800C, GridDialog = 0x800F, OptionsDialog = 0x8015 };
/// Its object is the view, the presentation, or nothing.
HRESULT showViewDialog(ViewDialog id, IUnknown *object);
