#pragma once
// What only the program can do with shapes: the drawing's own commands stand in core/edit.
#include "vyn/commands/dispatch/command_dispatcher.h"

CommandRows shapeCommands();
