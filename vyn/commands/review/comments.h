#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Comments on slides: writing and deleting them, walking through them.
CommandRows commentCommands();
