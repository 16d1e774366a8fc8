#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// What opens the formatting pane.
CommandRows formatPaneCommands();
