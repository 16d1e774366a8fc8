#pragma once
// New, copied, hidden and deleted slides, and slides that look like their layout again.
#include "vyn/commands/dispatch/command_dispatcher.h"

CommandRows slideCommands();

/// A slide behind the selected ones, as one undo step; it is shown then. layoutId 0: what suits after the slide before it.
HRESULT insertNewSlide(int layoutId);
