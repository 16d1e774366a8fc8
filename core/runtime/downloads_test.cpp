/*
 * Runs downloads, the proxy's checks and the usage notes against small servers made by each test,
 * and compares what was asked of them with what should have been. The download tests pair a
 * server's permit with an address and hand both to outcomeOf(), which runs one task in its own
 * event loop and returns the answer or the error. Servers and tasks work by events, so a test that
 * waits has to keep these running.
 */
#include "core/runtime/downloads.h"

#include "core/runtime/product.h"
#include "core/runtime/running_work.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/services.h"
#include "core/runtime/web_proxy.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

struct Outcome {
    QByteArray answer;
    int code = -1; ///< -1: it worked
    QString message;
};

// The loop ends with the first signal, or after five seconds, so that a silent task can't hang the
// tests. What is given as meanwhile runs from within the loop, 20 ms after the start.
Outcome outcomeOf(const ZDownloadParams &params, const std::function<void(ZDownloadTask &)> &meanwhile = {})
{
    Outcome outcome;
    QEventLoop loop;
    ZDownloadTask task(params, "test", nullptr);
    bool isRunning = true;
    QObject::connect(&task, &ZDownloadTask::onSuccess, [&](TASKID, const QString &, const QByteArray &answer) {
        // A signal from within run() would reach its receiver before the caller has the id.
        EXPECT_FALSE(isRunning);
        outcome.answer = answer;
        loop.quit();
    });
    QObject::connect(&task, &ZDownloadTask::onError, [&](TASKID, const ZDownloadErrorInfo &error) {
        outcome.code = error.code, outcome.message = error.message;
        loop.quit();
    });
    task.run();
    isRunning = false;
    if (meanwhile)
        QTimer::singleShot(20, [&] { meanwhile(task); });
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
    return outcome;
}

}

TEST(Downloads, goOnlyWherePeopleAgreedTo)
{
    ServerForTests server, other;
    const NetworkPermit permit = server.permit();
    server.answers = { { "GET /a", { 200, "here" } }, { "GET /away", { 302, "", "Location: " + other.url("a").toEncoded() + "\r\n" } },
        { "GET /near", { 302, "", "Location: /a\r\n" } }, { "GET /broken", { 200, "all of it", "", 0, true } }, { "GET /large", { 200, QByteArray(9000, 'x') } } };
    // The other server would answer "here" as well, so "away" can fail only because the redirect
    // leads to a server without a permit, not because nothing is there.
    other.answers = server.answers;
    const struct {
        QUrl url;
        const char *answer; ///< null: it fails
    } cases[] = { { server.url("a"), "here" }, { server.url("near"), "here" }, { server.url("away"), nullptr }, { server.url("none"), nullptr },
        { server.url("broken"), nullptr }, { server.url("large"), nullptr }, { other.url("a"), nullptr }, { QUrl("file:///etc/passwd"), nullptr } };
    for (const auto &c : cases) {
        ZDownloadParams params { permit, c.url };
        // Between the sizes: "large" has 9000 bytes and must fail, the other answers are far
        // below.
        params.limit = 5000;
        const Outcome outcome = outcomeOf(params);
        // A null answer makes an empty QByteArray, so a failed request must not hand over the part
        // that had arrived, as with "broken".
        EXPECT_EQ(outcome.answer, QByteArray(c.answer)) << c.url.toString().toStdString();
        EXPECT_EQ(outcome.message.isEmpty(), c.answer != nullptr) << c.url.toString().toStdString();
        EXPECT_FALSE(outcome.message.contains(QLatin1String("Call us"))) << "the server's own words stood in the program's box";
    }
    // Failing isn't enough: not even a request may have reached the server without a permit.
    EXPECT_TRUE(other.asked.isEmpty());
    EXPECT_TRUE(KRunningWork::all().isEmpty());
}

TEST(Downloads, filesArriveWholeOrNotAtAll)
{
    ServerForTests server;
    server.answers = { { "GET /f", { 200, "content" } } };
    const QTemporaryDir folder;
    const QString path = folder.filePath("f");
    ZDownloadParams params { server.permit(), server.url("f") };
    params.savePath = path;
    params.md5 = "00";
    EXPECT_NE(outcomeOf(params).code, -1) << "another digest";
    EXPECT_FALSE(QFile::exists(path));
    // The digest of "content", in capitals: letters of either case must do.
    params.md5 = "9A0364B9E99BB480DD25E1F0284C8555";
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(outcomeOf(params).code, -1);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "content");
    // Three runs, two requests: the one with the wrong digest and the first with the right one.
    // The last run found the file and asked nobody.
    EXPECT_EQ(server.asked.size(), 2) << "it was there already";
}

TEST(Downloads, canBeCancelled)
{
    ServerForTests server;
    server.answers = { { "GET /slow", { 200, "late", "", 2000 } } };
    const ZDownloadParams params { server.permit(), server.url("slow") };
    // Cancelling from the list of running work must end in onError with a message, unlike deleting
    // the task, which is silent.
    EXPECT_FALSE(outcomeOf(params, [](ZDownloadTask &) {
        ASSERT_EQ(KRunningWork::all().size(), 1);
        KRunningWork::all().first()->cancel();
    }).message.isEmpty());
    // The entry may leave the list only with the next events, so these get one chance before the
    // list is looked at again.
    EXPECT_TRUE(KRunningWork::all().isEmpty() || (QCoreApplication::processEvents(), KRunningWork::all().isEmpty()));
}

TEST(Downloads, otherUsersDontGoOutAsThisOne)
{
    // Only root may start a process as somebody else.
    if (::geteuid())
        GTEST_SKIP() << "nobody else can be tried";
    struct Visitor : QProcess {
        uid_t user = 0;
        // Runs in the child, before bash starts, so this process keeps its own user.
        void setupChildProcess() override
        {
            if (::setuid(user))
                ::_exit(1);
        }
    };
    // Sends three bytes to the proxy and prints how many characters came back: 1 if it answered, 0
    // if it hung up.
    const QString greeting = QStringLiteral("exec 3<>/dev/tcp/127.0.0.1/%1 && printf '\\5\\1\\0' >&3 && read -N 1 answer <&3; echo ${#answer}").arg(WebProxy::instance()->asProxy().port());
    constexpr uid_t Nobody = 65534;
    for (const uid_t user : { ::getuid(), Nobody }) {
        Visitor visitor;
        visitor.user = user;
        visitor.start(QStringLiteral("/bin/bash"), { QStringLiteral("-c"), greeting });
        // Waiting in one go would block the proxy, which needs this thread's events to answer. So
        // it waits in steps of 20 ms.
        while (visitor.state() != QProcess::NotRunning && !visitor.waitForFinished(20))
            QCoreApplication::processEvents();
        EXPECT_EQ(user == Nobody ? "0" : "1", visitor.readAllStandardOutput().trimmed().toStdString());
    }
}

TEST(Downloads, knowNamesOfHousesThatOnlyTheirProxyCanLookUp)
{
    for (const char *host : { "router", "db.internal", "nas.home.arpa", "wiki.corp" })
        EXPECT_EQ(InOurNetwork, WebProxy::namedNearness(QLatin1String(host))) << host;
    // "internal", "home" and "lan" count only as whole labels at the end of a name, not at its
    // start or within a label.
    for (const char *host : { "mylan.example", "internal.example", "home.example.com" })
        EXPECT_EQ(InTheWeb, WebProxy::namedNearness(QLatin1String(host))) << host;
}

TEST(UsageNotes, goWhereSomebodyNamedACollector)
{
    ServerForTests server;
    const auto reportedTo = [&](const QString &address, bool keepsNotes) {
        KDomainMgr::getInstance()->setDomainUrl(QStringLiteral("usage"), address);
        zrt::infocollect::setEnabled(keepsNotes);
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("chosen"), { { "effect", "3" } });
        QElapsedTimer waiting;
        // A note that should arrive gets five seconds. One that shouldn't gets 100 ms, as nothing
        // would tell that it isn't coming.
        for (waiting.start(); server.asked.isEmpty() && waiting.elapsed() < (keepsNotes && !address.isEmpty() ? 5000 : 100);)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        // Empties the list, so that the next call sees only its own requests.
        return std::exchange(server.asked, {}).join(' ');
    };
    const QString address = server.url(QStringLiteral("infos?v=D1S1E1&d=")).toString();
    EXPECT_EQ("", reportedTo({}, true).toStdString());
    EXPECT_EQ("", reportedTo(address, false).toStdString());
    const QString told = reportedTo(address, true), start = QStringLiteral("GET /infos?v=D1S1E2&d=");
    ASSERT_TRUE(told.startsWith(start)) << qPrintable(told);
    // Six bits a letter, the lowest first.
    static const QByteArray letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-_";
    QByteArray bytes;
    int bits = 0, count = 0;
    // "ar" gives 36 and 53: 36 | 53 << 6 is 3428, whose low eight bits are 100, a "d". The 4 bits
    // left over wait for the next letter; fewer than eight at the very end are dropped.
    for (const QChar letter : told.mid(start.size())) {
        bits |= letters.indexOf(letter.toLatin1()) << count;
        for (count += 6; count >= 8; count -= 8, bits >>= 8)
            bytes += char(bits);
    }
    EXPECT_TRUE(bytes.startsWith("dm=/qiv/client/app&action=chosen&")) << bytes.constData();
    EXPECT_TRUE(bytes.endsWith("&pnum=1&p1=effect:3")) << bytes.constData();
    // The settings outlive this test, so notes are switched off again.
    reportedTo({}, false);
}
