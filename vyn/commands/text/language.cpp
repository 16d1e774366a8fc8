#include "vyn/commands/dispatch/areas.h"

CommandRows languageCommands()
{
    return {};
}
