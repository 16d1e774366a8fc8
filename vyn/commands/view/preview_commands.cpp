#include "vyn/commands/dispatch/areas.h"

CommandRows previewCommands()
{
    return {};
}
