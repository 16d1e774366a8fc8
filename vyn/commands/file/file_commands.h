#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// New, open, save, close, the files that were open last, exit.
CommandRows fileCommands();
