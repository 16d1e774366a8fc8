/*
 * Follows one document through the file commands: none open, a new one, a file that can't be
 * opened yet, then the same file opened for writing and for reading only. The commands run through
 * their registered handlers, as from a button, and a test shell stands in for the dialogs. The
 * steps build on each other, so their order matters.
 */
#include "core/api/enums.h"
#include "core/base/variant.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentations.h"

#include <gtest/gtest.h>

TEST(FileCommands, LifeOfADocument)
{
    TestProgram program;
    const auto run = [&](ULONG id) { return commandInfo(id)->handler->Exec(nullptr, id, OLECMDEXECOPT_DODEFAULT, nullptr, nullptr); };
    const auto isEnabled = [&](ULONG id) {
        // Starts at -1, so a handler that sets no state counts as not enabled.
        ZVALUE enabled = -1;
        ICommandItem item;
        commandInfo(id)->handler->Get(id, nullptr, nullptr, &item);
        item.take(StateEnabled, &enabled);
        return enabled == 1;
    };
    constexpr ULONG newFile = CmdNewBlankFile, open = CmdOpenFile, close = CmdCloseFile, saveAll = CmdSaveAllFiles, exit = CmdExit, undo = CmdUndo;
    EXPECT_TRUE(isEnabled(newFile) && isEnabled(open) && isEnabled(exit));
    EXPECT_FALSE(isEnabled(close) || isEnabled(saveAll) || isEnabled(undo));
    EXPECT_EQ(run(close), E_FAIL);

    KVPresentations *documents = program.application->presentations();
    EXPECT_EQ(run(newFile), S_OK);
    ASSERT_EQ(documents->GetCount(), 1u);
    program.shell.chosen = program.file("talk.pptx");
    run(open);
    // Openings finish later than the command returns, so messages and counts are looked at only
    // after this.
    documents->waitForOpenings();
    EXPECT_EQ(program.shell.told.size(), 1) << "it isn't there yet";
    // Writes the file that the shell has already chosen, so the next open finds it.
    documents->presentationAt(0)->SaveAs(zbase::tv_bstr(program.shell.chosen).get(), KVariant::missing(), 11, {});
    documents->presentationAt(0)->Close(VARIANT_TRUE);
    EXPECT_EQ(run(open), S_OK);
    documents->waitForOpenings();
    ASSERT_EQ(documents->GetCount(), 1u);
    EXPECT_EQ(documents->presentationAt(0)->fullPath(), program.shell.chosen);
    EXPECT_FALSE(documents->presentationAt(0)->IsReadOnly());
    documents->presentationAt(0)->Close(VARIANT_TRUE);
    // The same file again, now with the dialog's option that makes it read-only, as the last line
    // checks.
    program.shell.options = 1;
    EXPECT_EQ(run(open), S_OK);
    documents->waitForOpenings();
    ASSERT_EQ(documents->GetCount(), 1u);
    EXPECT_TRUE(documents->presentationAt(0)->IsReadOnly());
}
