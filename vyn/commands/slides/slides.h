#pragma once
// New, copied, hidden and deleted slides, and slides that look like their layout again.
#include "vyn/commands/dispatch/command_dispatcher.h"

class QString;
struct ISlideBase;

CommandRows slideCommands();

/// A slide behind the selected ones, as one undo step; it is shown then. Null: the layout that suits there.
HRESULT insertNewSlide(ISlideBase *layout);
/// The same with a ready-made slide that came with the program, by its file's name.
HRESULT insertPresetSlide(const QString &name);
