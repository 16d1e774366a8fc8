#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Fonts, paragraphs and line spacing in dialogs.
CommandRows textDialogCommands();
