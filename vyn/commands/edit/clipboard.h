#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Cut, copy, paste and duplicate, of edited text, selected shapes or slides, whatever the user works on.
CommandRows clipboardCommands();
