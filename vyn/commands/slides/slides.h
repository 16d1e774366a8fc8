#pragma once
// New, copied, hidden and deleted slides, and slides that look like their layout again.
#include "vyn/commands/dispatch/command_dispatcher.h"

struct ISlideBase;

CommandRows slideCommands();

/// A slide behind the selected ones, as one undo step; it is shown then. Null: the layout that suits there.
HRESULT insertNewSlide(ISlideBase *layout);
