#include "vyn/commands/dispatch/areas.h"

CommandRows shapeColorCommands()
{
    return {};
}
