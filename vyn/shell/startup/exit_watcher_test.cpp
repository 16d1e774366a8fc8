/*
 * Checks the counters, the report to a service, the notes of other programs and the reading of
 * command lines. The tests use the real settings, so the first one puts the former counter back
 * and the second clears the address it has set.
 */
#include "vyn/shell/startup/exit_watcher.h"

#include "core/runtime/downloads.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QJsonDocument>
#include <QJsonObject>

#include <gtest/gtest.h>

TEST(ExitWatcher, RunsThatNobodyEndedAreCountedByTheNextLoneOne)
{
    constexpr int Program = VynProduct;
    const int kept = readExitCounter(Program, AnyVersion);
    writeExitCounter(Program, 0, AnyVersion);
    // The counter goes from 0 to 1 here, to 2 with the second run and back to 1 with forgetRun.
    // The lone start after that finds the 1 and leaves 1 for itself.
    EXPECT_EQ(syncRunCounter(Program, true, true, AnyVersion), 0);
    EXPECT_EQ(syncRunCounter(Program, true, false, AnyVersion), 0) << "one beside the other: neither knows how they end";
    EXPECT_EQ(readExitCounter(Program, AnyVersion), 2);
    forgetRun(Program);
    EXPECT_EQ(syncRunCounter(Program, true, true, AnyVersion), 1) << "the other one never came to its end";
    EXPECT_EQ(readExitCounter(Program, AnyVersion), 1);
    writeExitCounter(Program, kept, AnyVersion);
}

TEST(ExitWatcher, TellsTheServiceThatSomebodyChose)
{
    ServerForTests server;
    server.answers[QStringLiteral("POST /runs")] = { 200, "{}" };
    const auto report = [&](int runs) {
        sendStabilityReport({ QStringLiteral("stability_exit"), VynProduct, QStringLiteral("1.2"), runs, 1 });
        QElapsedTimer waiting;
        // The report is queued, so events must be processed before anything is sent. One that is
        // expected gets up to 5 seconds; where none may come, 100 milliseconds have to do.
        for (waiting.start(); server.asked.isEmpty() && waiting.elapsed() < (runs ? 5000 : 100);)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        return std::exchange(server.asked, {}).size();
    };
    KDomainMgr::getInstance()->setDomainUrl(QStringLiteral("stability"), server.url(QStringLiteral("runs")).toString());
    EXPECT_EQ(0, report(0));
    EXPECT_EQ(1, report(3));
    const QJsonObject told = QJsonDocument::fromJson(server.bodies[QStringLiteral("POST /runs")]).object();
    EXPECT_EQ("VYN", told["apptype"].toString());
    EXPECT_EQ("3", told["crashcount"].toString());
    EXPECT_EQ("1.2", told["version"].toString());
    KDomainMgr::getInstance()->setDomainUrl(QStringLiteral("stability"), {});
}

TEST(ExitWatcher, NotesOfOtherProgramsAreCountedOnce)
{
    const QString own = QStringLiteral("vyn%1").arg(QCoreApplication::applicationPid());
    // "VYN1" shows that case doesn't matter, "other1" fits no product, and the note of this
    // process must not raise the count of busy ones to 2.
    for (const auto &[name, status] : { std::pair<QString, const WCHAR *> { "VYN1", u"1" }, { "sq1", u"0" }, { "sq2", u"0" }, { "other1", u"1" }, { own, u"1" } })
        _zav_RegSetValue(RootCommon, u"ProcessBusyStatus", wstr(name), status);
    // The second call comes after the first has removed the notes, so it must find nothing.
    const auto counts = collectBusyStatus(), again = collectBusyStatus();
    EXPECT_EQ(1, counts[VynProduct].busy);
    EXPECT_EQ(2, counts[SheetsProduct].idle);
    EXPECT_EQ(0, again[VynProduct].busy + again[SheetsProduct].idle);

    _zav_RegSetValueI(RootVyn, u"ApiInvoked", u"Open", 4);
    clearApiInvoked(VynProduct);
    EXPECT_EQ(0, _zav_RegQueryValueI(RootVyn, u"ApiInvoked", u"Open", 0));
}

TEST(ExitWatcher, KnowsWhichProcessesShowDocuments)
{
    EXPECT_TRUE(isDocumentProcess({ "/opt/qiv", "/vyn", "talk.pptx" }));
    EXPECT_TRUE(isDocumentProcess({ "/opt/qiv", "-pdf" }));
    // "/update" is no component, and the path of the program itself doesn't count as one.
    EXPECT_FALSE(isDocumentProcess({ "/opt/qiv", "/update" }));
    EXPECT_FALSE(isDocumentProcess({}));
}
