/*
 * Registers the core commands by name, with their group and number, when ensureLegacyCommandNames
 * is first called.
 */
#include "vyn/shell/registration/legacy_command_names.h"

#include "core/app/command/legacy_command.h"
#include "core/layer/command_ids.h"

static void registerLegacyCommandNames()
{
    constexpr int VynCommands = 2; // application type of this program
    for (const CommandInfo &command : allCommands()) {
        tagZavCmdItem *item = __registerZavCmd(VynCommands, QLatin1String(command.name), commandGroup(command.id), command.id);
        item->flags |= command.asks;
    }
}

void ensureLegacyCommandNames()
{
    // C++ runs this initializer once, even when threads meet here.
    static const bool once = (registerLegacyCommandNames(), true);
    Q_UNUSED(once)
}
