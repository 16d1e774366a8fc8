#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

namespace drawing {
class Outline;
}

namespace tables {
/// What border commands draw next: the last chosen line.
const drawing::Outline &pen();
void setPen(const drawing::Outline &line);
/// Selected cells get it at once, unless people draw with it.
void choosePen(const drawing::Outline &line);
/// Around and between the selected cells.
constexpr ULONG AllBorders = 4001;
void drawBorders(ULONG command);
}

CommandRows tableBorderCommands();
