#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Which view of its document a window shows.
CommandRows viewTypeCommands();
/// Grid, guides, comments, full screen.
CommandRows viewOptionCommands();
/// The box with zooms.
CommandRows zoomCommands();
