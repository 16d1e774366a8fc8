#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// The dialog of formats. Its user data is a PasteChoice.
constexpr int PasteSpecialDialog = 0x5010;
struct PasteChoice {
    int type = -1; ///< a PasteDataType; -1: nothing
    bool isLinked = false; ///< to the file that the data comes from
};
constexpr int PastePages = 16; ///< slides, masters or layouts: beyond what goes onto a page
