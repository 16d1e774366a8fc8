/*
 * Keeps one table of commands, found by number or by name. The listed ones are there from the
 * first access; addCommand then attaches handlers to them or appends new rows. Both indexes point
 * into a deque that only grows at its end, so pointers handed out stay valid.
 */
#include "core/layer/command_ids.h"

#include <QHash>
#include <QtDebug>

namespace {

struct Commands {
    Commands()
    {
        constexpr struct {
            // The included lists expand to rows here and to the CommandId enum in the header,
            // which keeps numbers and names in step.
            uint32_t id;
            const char *name;
            uint32_t rules;
            WhyUnhandled unhandled;
        } known[] = {
#define COMMAND(Number, Name, Rules) { Number, #Name, Rules, WhyUnhandled::No },
#define UNHANDLED(Number, Name, Rules, Why) { Number, #Name, Rules, WhyUnhandled::Why },
#include "core/layer/command_list.inc"
#include "core/layer/unhandled.inc"
#undef COMMAND
#undef UNHANDLED
        };
        for (const auto &command : known)
            add({ command.id, command.name, command.rules, nullptr, nullptr, nullptr, command.unhandled });
    }
    CommandInfo *add(const CommandInfo &command)
    {
        all.push_back(command);
        byId.insert(command.id, &all.back());
        byName.insert(command.name, &all.back());
        return &all.back();
    }
    std::deque<CommandInfo> all; ///< its rows never move
    QHash<uint32_t, CommandInfo *> byId;
    QHash<QByteArray, CommandInfo *> byName;
    uint32_t nextFree = 20000;
};

/// Handlers come while libraries load, in any order.
Commands &commands()
{
    // Built on the first call, so static initialisers elsewhere can register before this file's
    // own have run.
    static Commands commands;
    return commands;
}

}

void NamedCommands::add(uint32_t id)
{
    const CommandInfo *known = commandInfo(id);
    Q_ASSERT(known);
    m_all.emplace_back(known->name);
}

uint32_t addCommand(const NamedCommand &command, uint32_t rules, ICommandHandle *handler)
{
    Commands &all = commands();
    CommandInfo *info = all.byName.value(command.name);
    // The first unlisted command gets 20000, the next 20001. These numbers depend on load order,
    // so only the name is lasting.
    if (!info)
        info = all.add({ all.nextFree++, command.name, 0, nullptr, nullptr, nullptr });
    if (info->handler)
        qFatal("%s has two handlers", command.name);
    // Rules add to the listed ones and can't remove any, whereas text and keys are overwritten,
    // even by null.
    info->rules |= rules;
    info->text = command.text;
    info->keys = command.keys;
    info->handler = handler;
    return info->id;
}

const CommandInfo *commandInfo(uint32_t id)
{
    return commands().byId.value(id);
}

const CommandInfo *commandInfo(const char *name)
{
    return commands().byName.value(name);
}

const std::deque<CommandInfo> &allCommands()
{
    return commands().all;
}
