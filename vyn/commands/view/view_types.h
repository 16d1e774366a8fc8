#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Which view of its document a window shows.
CommandRows viewTypeCommands();
/// The box with zooms.
CommandRows zoomCommands();
