#include "vyn/shell/startup/exit_watcher.h"

#include <gtest/gtest.h>

TEST(ExitWatcher, RunsThatNobodyEndedAreCountedByTheNextLoneOne)
{
    constexpr int Program = VynProduct;
    const int kept = readExitCounter(Program, AnyVersion);
    writeExitCounter(Program, 0, AnyVersion);
    EXPECT_EQ(syncRunCounter(Program, true, true, AnyVersion), 0);
    EXPECT_EQ(syncRunCounter(Program, true, false, AnyVersion), 0) << "one beside the other: neither knows how they end";
    EXPECT_EQ(readExitCounter(Program, AnyVersion), 2);
    forgetRun(Program);
    EXPECT_EQ(syncRunCounter(Program, true, true, AnyVersion), 1) << "the other one never came to its end";
    EXPECT_EQ(readExitCounter(Program, AnyVersion), 1);
    writeExitCounter(Program, kept, AnyVersion);
}

TEST(ExitWatcher, KnowsWhichProcessesShowDocuments)
{
    EXPECT_TRUE(isDocumentProcess({ "/opt/qiv", "/vyn", "talk.pptx" }));
    EXPECT_TRUE(isDocumentProcess({ "/opt/qiv", "-pdf" }));
    EXPECT_FALSE(isDocumentProcess({ "/opt/qiv", "/update" }));
    EXPECT_FALSE(isDocumentProcess({}));
}
