#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Undo and redo.
CommandRows editCommands();
