#include "vyn/commands/dispatch/areas.h"

CommandRows tableMarginCommands()
{
    return {};
}
