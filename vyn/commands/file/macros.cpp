#include "vyn/commands/dispatch/areas.h"

CommandRows macroCommands()
{
    return {};
}
