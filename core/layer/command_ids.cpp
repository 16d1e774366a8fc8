#include "core/layer/command_ids.h"

#include <QHash>

static constexpr CommandInfo Commands[] = {
#define COMMAND(Number, Name, Asks, Gates) { Number, #Name, Asks, Gates },
#include "core/layer/command_list.inc"
#undef COMMAND
};

CommandList allCommands()
{
    return { std::begin(Commands), std::end(Commands) };
}

const CommandInfo *commandInfo(uint32_t id)
{
    static const QHash<uint32_t, const CommandInfo *> rows = [] {
        QHash<uint32_t, const CommandInfo *> rows;
        for (const CommandInfo &command : allCommands())
            rows.insert(command.id, &command);
        return rows;
    }();
    return rows.value(id);
}
