#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// The dialog of formats. Its user data is an int, which gets the chosen PasteDataType.
constexpr int PasteSpecialDialog = 0x5010;
constexpr int PastePages = 16; ///< slides, masters or layouts: beyond what goes onto a page
