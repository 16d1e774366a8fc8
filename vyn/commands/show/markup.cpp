#include "vyn/commands/dispatch/areas.h"

CommandRows markupCommands()
{
    return {};
}
