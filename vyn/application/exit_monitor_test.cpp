/*
 * Follows one document through editing, saving and removal, and checks the line after each stage,
 * with repeated and unknown events in between.
 */
#include "vyn/application/exit_monitor.h"

#include <gtest/gtest.h>

TEST(ExitMonitor, countsOpenWork)
{
    KExceptExitMonitor monitor;
    // Bit 0x04 is dropped, leaving 0x11, which is 17.
    monitor.setMode(0x15);
    const int one = 0, other = 0;
    monitor.documentAdded(&one);
    monitor.startupFinished();
    monitor.documentModified(&one);
    monitor.documentModified(&one);
    EXPECT_EQ("1|1|17|1|1|0|t|f|1", monitor.record().toStdString());
    monitor.documentSaved(&other); // never added
    monitor.showRunning(true);
    monitor.showRunning(true);
    monitor.documentSaved(&one);
    monitor.documentSaved(&one);
    EXPECT_EQ("1|0|17|1|1|1|t|f|1|2", monitor.record().toStdString());
    monitor.documentRemoved(&one);
    EXPECT_EQ("0|0|17|1|1|1|t|f|1|2", monitor.record().toStdString());
    // Moves to 0x100, so 256.
    monitor.setMode(0x1000);
    EXPECT_EQ("0|0|256|1|1|1|t|f|1|2", monitor.record().toStdString());
}
