/*
 * Walks the command table once and checks that no number or name repeats, and that both lookups
 * lead back to the very same entry, compared by address.
 */
#include "core/layer/command_ids.h"

#include <gtest/gtest.h>

#include <QSet>

TEST(CommandList, numbersAndNamesStandOnce)
{
    QSet<uint32_t> ids;
    QSet<QByteArray> names;
    for (const CommandInfo &command : allCommands()) {
        EXPECT_FALSE(ids.contains(command.id) || names.contains(command.name)) << command.name;
        EXPECT_EQ(&command, commandInfo(command.id));
        EXPECT_EQ(&command, commandInfo(command.name));
        ids.insert(command.id);
        names.insert(command.name);
    }
    // Neither stands in the table, so both lookups must answer null.
    EXPECT_EQ(nullptr, commandInfo(7024));
    EXPECT_EQ(nullptr, commandInfo("Gruop"));
}
