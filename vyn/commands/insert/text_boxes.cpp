#include "vyn/commands/dispatch/areas.h"

CommandRows textBoxCommands()
{
    return {};
}
