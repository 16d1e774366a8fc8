#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Dialogs of IKShellService. The object of the first is a KVPresentation, the others have none.
enum ShowDialog : int { CustomShowsDialog = 0x8004, CountDownStartDialog = 0x8050, CountDownSettingsDialog = 0x8051 };

/// Starting slide shows, and how they run.
CommandRows showCommands();
