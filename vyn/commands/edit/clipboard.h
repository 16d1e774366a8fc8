#pragma once
#include "vyn/automation/shapes/shape_clipboard.h"

/// The dialog of formats. Its user data is a PasteChoice.
constexpr int PasteSpecialDialog = 0x5010;
struct PasteChoice {
    int type = -1; ///< PasteDataType or PastePages; -1: nothing
    ObjectWish object;
};
constexpr int PastePages = 16; ///< slides, masters or layouts: beyond what goes onto a page
