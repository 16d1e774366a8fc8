/*
 * Ends the connection to the display in two ways and that to the session manager in one, and
 * checks that unsaved work is backed up each time.
 */
#include "vyn/shell/startup/crash_rescue.h"

#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/saving/auto_save.h"

#include <gtest/gtest.h>

#include <QLibrary>

TEST(CrashRescue, workStaysWhenDisplayOrSessionManagerGoFirst)
{
    using Fault = void (*)(void *);
    const auto setFault = reinterpret_cast<Fault (*)(Fault)>(QLibrary::resolve(QStringLiteral("ICE"), 6, "IceSetIOErrorHandler"));
    ASSERT_TRUE(setFault);
    static int ends = 0;
    const auto end = [](void *) { ++ends; }; // the usual one ends the program
    const Fault usual = setFault(end);
    // The third one fetches the installed handler by swapping it out, puts it back and calls it,
    // as the library would.
    const std::function<void()> goes[] = {
        [] { qWarning("The X11 connection broke (error 1)."); },
        [] { qWarning("The Wayland connection experienced a fatal error: Protocol error"); },
        [&] { const Fault fault = setFault(nullptr); setFault(fault); fault(nullptr); },
    };
    for (const auto &go : goes) {
        SCOPED_TRACE(&go - goes);
        TestProgram program;
        // Built anew in each round, it takes over from the counting handler and gives it back,
        // which the last line checks.
        const CrashRescue rescue;
        KVPresentation *presentation = program.addPresentation();
        const KPresentationAutoSave &work = presentation->autoSave();
        addSlide(presentation);
        qWarning("link #connection broke is undefined!"); // of a drawing
        EXPECT_TRUE(work.hasMore());
        go();
        EXPECT_FALSE(work.hasMore()) << "it lies in a backup";
    }
    // Two of the three ways are mere messages; the third alone reaches the counting handler.
    EXPECT_EQ(1, ends) << "then it goes its way";
    EXPECT_EQ(end, setFault(usual)) << "and is there as before";
}
