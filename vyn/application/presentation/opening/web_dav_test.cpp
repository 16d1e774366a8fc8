/*
 * Runs the service against a server inside the test program, whose answers are keyed by verb and
 * path and which notes every request in asked and the bodies in bodies. The fixture puts a
 * presentation written by the program itself there, with answers for loading, saving, locking and
 * unlocking. Tests open it, save, close or end the program, and then look at which requests
 * arrived. As requests and signals come later, they wait in event loops of their own. Changing an
 * entry of server.answers before opening makes the server refuse.
 */
#include "vyn/application/presentation/opening/web_dav.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/server_for_tests.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/file_types.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>

#include <gtest/gtest.h>

namespace {

struct OnServer : testing::Test {
    TestProgram program;
    ServerForTests server;

    OnServer()
    {
        const QString path = program.file("deck.pptx");
        program.addPresentation()->writeCopy(path, FormatPptx);
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        // The answer to LOCK breaks off behind the token, with its outer elements still open. The
        // token has to be found all the same, or there would be no UNLOCK to wait for.
        server.answers = { { "GET /d/deck.pptx", { 200, file.readAll() } }, { "PUT /d/deck.pptx", { 204, "" } }, { "UNLOCK /d/deck.pptx", { 204, "" } },
            { "LOCK /d/deck.pptx", { 200, "<D:prop xmlns:D=\"DAV:\"><D:lockdiscovery><D:activelock><D:locktoken><D:href>urn:x:1</D:href></D:locktoken>" } } };
    }
    // Gives null both when opening failed and when nothing came within 8 seconds; code is written
    // only in the first case. The member service then points to the newest service.
    KVPresentation *open(int *code = nullptr)
    {
        KVPresentation *found = nullptr;
        QEventLoop loop;
        service = new KWebDAVService(program.application->presentations(), server.url("d/deck.pptx"), {});
        // The loop is also the context of the connection: a signal that comes after the 8 seconds
        // finds no connection, and so doesn't write into locals that are gone.
        QObject::connect(service, &KWebDAVService::opened, &loop, [&](KVPresentation *presentation, int failed, const QString &) {
            found = presentation;
            if (code)
                *code = failed;
            loop.quit();
        });
        service->open();
        QTimer::singleShot(8000, &loop, &QEventLoop::quit);
        loop.exec();
        return found;
    }
    // Looks every 20 ms and gives up at the 301st look without success, so after about 6 seconds.
    // A request that came before the call counts, too, unless asked was cleared.
    void waitFor(const char *request)
    {
        QEventLoop loop;
        QTimer look;
        int looks = 0;
        QObject::connect(&look, &QTimer::timeout, &loop, [&] {
            if (server.asked.contains(request) || ++looks > 300)
                loop.quit();
        });
        look.start(20);
        loop.exec();
        EXPECT_TRUE(server.asked.contains(request)) << request;
    }
    KWebDAVService *service = nullptr;
};

}

TEST_F(OnServer, savesGoBackAndTheLockEndsWithThePresentation)
{
    KVPresentation *presentation = open();
    ASSERT_TRUE(presentation);
    EXPECT_FALSE(presentation->IsReadOnly());
    presentation->setSaved(false);
    ASSERT_EQ(S_OK, presentation->Save());
    waitFor("PUT /d/deck.pptx");
    // A pptx file is a zip archive, and those begin with PK.
    EXPECT_TRUE(server.bodies["PUT /d/deck.pptx"].startsWith("PK"));
    // Asked before Close, after which the presentation may not be used.
    const QString path = presentation->fullPath();
    presentation->setSaved(true);
    presentation->Close(0);
    waitFor("UNLOCK /d/deck.pptx");
    // The local copy has to be gone by the time the server is asked to unlock.
    EXPECT_FALSE(QFile::exists(path));
}

TEST_F(OnServer, savesAndLocksDoNotEndWithTheProgram)
{
    KVPresentation *presentation = open();
    ASSERT_TRUE(presentation);
    ASSERT_TRUE(open()); // stays open, as when people log out
    presentation->setSaved(false);
    ASSERT_EQ(S_OK, presentation->Save());
    presentation->Close(0);
    // From here on the list holds just what is still sent: one PUT for the save, and an UNLOCK for
    // each of the two presentations.
    server.asked.clear();
    KWebDAVService::finishAll();
    // Which of them comes first isn't fixed, so they are compared in sorted order.
    server.asked.sort();
    EXPECT_EQ(server.asked, (QStringList { "PUT /d/deck.pptx", "UNLOCK /d/deck.pptx", "UNLOCK /d/deck.pptx" }));
}

TEST_F(OnServer, programsEndAtOnceWithoutLocks)
{
    server.answers["LOCK /d/deck.pptx"] = { 423, "" };
    ASSERT_TRUE(open());
    QElapsedTimer time;
    time.start();
    KWebDAVService::finishAll();
    EXPECT_LT(time.elapsed(), 4000);
}

TEST_F(OnServer, othersMayWorkOnWhatWasSavedElsewhere)
{
    KVPresentation *presentation = open();
    ASSERT_TRUE(presentation);
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("mine.pptx")).get(), KVariant(), 11, oldapi::ZavTriState(-2)));
    // The lock goes with SaveAs, while the presentation is still open. The count below shows that
    // closing doesn't give it back a second time.
    waitFor("UNLOCK /d/deck.pptx");
    presentation->Close(0);
    EXPECT_EQ(1, server.asked.count("UNLOCK /d/deck.pptx"));
    EXPECT_FALSE(server.asked.contains("PUT /d/deck.pptx"));
}

TEST_F(OnServer, whatTheServerDidNotTakeStaysHere)
{
    server.answers.remove("PUT /d/deck.pptx");
    KVPresentation *presentation = open();
    ASSERT_TRUE(presentation);
    QEventLoop refused;
    QObject::connect(service, &KWebDAVService::uploaded, &refused, &QEventLoop::quit);
    presentation->setSaved(false);
    ASSERT_EQ(S_OK, presentation->Save());
    refused.exec();
    const QString path = presentation->fullPath();
    presentation->Close(0);
    waitFor("UNLOCK /d/deck.pptx");
    // One PUT came from Save, the other from a second try before the lock was given back.
    EXPECT_EQ(2, server.asked.count("PUT /d/deck.pptx"));
    EXPECT_TRUE(QFile::exists(path));
    QFile::remove(path);
}

TEST_F(OnServer, macrosOfPresentationsAskBeforeTheyGoThere)
{
    const RunningMacros macros(Asker::of(program.addPresentation()));
    prepareTestAnswers({ AnswerNo });
    EXPECT_FALSE(open());
    // The question comes before the first request: after a No not even a LOCK has reached the
    // server.
    EXPECT_TRUE(server.asked.isEmpty());
    prepareTestAnswers({ AnswerYes });
    EXPECT_TRUE(open());
}

TEST_F(OnServer, scriptsNameAddressesLikeFiles)
{
    // Hides the fixture's open. This one goes the way of scripts, which get the result from the
    // call itself and not from a signal.
    const auto open = [this](const QUrl &address) {
        zbase::tv_stdptr<vynoldapi::_Presentation> opened;
        const HRESULT hr = program.application->presentations()->Open(zbase::tv_bstr(address.toString()).get(), KVariant(), KVariant(),
            oldapi::zavFalse, oldapi::zavFalse, oldapi::zavTrue, opened.put());
        // The out parameter is filled exactly when the call succeeds.
        EXPECT_EQ(SUCCEEDED(hr), bool(opened));
        return hr;
    };
    EXPECT_EQ(S_OK, open(server.url("d/deck.pptx")));
    // The server has no answer for this name, and scripts get the same error as for a missing
    // file.
    EXPECT_EQ(STG_E_FILENOTFOUND, open(server.url("d/none.pptx")));
}

TEST_F(OnServer, whatOthersHaveLockedIsOnlyToBeRead)
{
    server.answers["LOCK /d/deck.pptx"] = { 423, "" };
    KVPresentation *presentation = open();
    ASSERT_TRUE(presentation);
    EXPECT_TRUE(presentation->IsReadOnly());
    server.answers["LOCK /d/deck.pptx"] = { 401, "" };
    int code = 0;
    EXPECT_FALSE(open(&code));
    EXPECT_EQ(code, 401);
}
