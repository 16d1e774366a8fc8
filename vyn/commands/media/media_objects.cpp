#include "vyn/commands/dispatch/areas.h"

CommandRows mediaObjectCommands()
{
    return {};
}
