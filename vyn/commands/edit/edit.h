#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Undo and redo.
CommandRows editCommands();
/// All pages of a list, all shapes of a page.
CommandRows selectAllCommands();
