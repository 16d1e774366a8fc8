#include "vyn/commands/dispatch/areas.h"

CommandRows designCommands()
{
    return {};
}
