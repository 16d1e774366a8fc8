#pragma once
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/commands/dispatch/command_dispatcher.h"

struct PasteChoice {
    int type = -1; ///< PasteDataType or PastePages
    ObjectWish object;
};
/// The dialog of formats. Its user data is a PasteChoice.
constexpr int PasteSpecialDialog = 0x5010;
constexpr int PastePages = 16; ///< slides, masters or layouts: beyond what goes onto a page
