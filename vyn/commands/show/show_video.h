#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

/// Makes a video of the active presentation.
constexpr int ExportVideoDialog = 20641;
