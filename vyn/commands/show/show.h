#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Starting slide shows.
CommandRows showCommands();
