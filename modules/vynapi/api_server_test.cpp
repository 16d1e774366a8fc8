/*
 * Talks to the vynapi module as another program would, through its local socket, but from inside
 * the same process. ask() therefore has to run the event loop itself, or the server would not get
 * to read. The fixture loads the module, gets the socket's address from RegisterClassFactories and
 * connects. The tests compare reply lines, check that changes wait for a dialog, and count module
 * locks after presentations close.
 */
#include "core/base/module_loader.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/api/interfaces/api_entry.h"
#include "vyn/application/presentation/presentations.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QLocalSocket>

#include <gtest/gtest.h>

/// Sends a line and lets the program work until the answer is there.
static QByteArray ask(QLocalSocket &socket, const QByteArray &request)
{
    socket.write(request + '\n');
    QElapsedTimer time;
    time.start();
    // Gives up after 5 seconds or when the connection ends, so a missing answer fails the
    // comparison and does not hang the run.
    while (!socket.canReadLine() && socket.state() == QLocalSocket::ConnectedState && time.elapsed() < 5000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    return socket.readLine().trimmed();
}

namespace {

struct ApiServer : testing::Test {
    void SetUp() override
    {
        ASSERT_TRUE(getEntry);
        ASSERT_EQ(S_OK, getEntry()->RegisterClassFactories(&address));
        socket.connectToServer(address);
    }
    void TearDown() override
    {
        if (getEntry)
            getEntry()->Terminate();
    }

    // The order matters: getEntry is resolved from module, and destruction goes backwards, so the
    // socket goes before the module, and the program last.
    TestProgram program;
    KModule module { QStringLiteral("vynapi") };
    TVGetApiGlobalEntryFunction *const getEntry = module.resolve<TVGetApiGlobalEntryFunction>("TVGetApiGlobalEntry");
    QString address;
    QLocalSocket socket;
};

}

TEST_F(ApiServer, answersOtherPrograms)
{
    QLocalSocket other;
    other.connectToServer(address);

    // The rows build on each other. Objects get numbers as they first appear: Presentations 1, the
    // new presentation 2, Slides 3, the new slide 4; finding that slide by its name answers 4
    // again.
    const struct {
        const char *request, *answer;
    } cases[] = {
        { R"({"id":7,"member":"Presentations"})", R"({"id":7,"result":{"$object":1}})" },
        { R"({"object":1,"member":"Add","arguments":[false]})", R"({"result":{"$object":2}})" },
        { R"({"object":2,"member":"Slides"})", R"({"result":{"$object":3}})" },
        { R"({"object":3,"member":"Add","arguments":[1,1]})", R"({"result":{"$object":4}})" },
        { R"({"object":4,"member":"Name","value":"Größe"})", R"({"result":null})" },
        { R"({"object":3,"arguments":["Größe"]})", R"({"result":{"$object":4}})" },
        { R"({"object":4,"member":"Name"})", R"({"result":"Größe"})" },
        { R"({"object":4,"member":"Delete"})", R"({"error":"Delete is a method: it runs only with \"arguments\""})" },
        { R"({"object":4,"member":"Nmae"})", R"({"error":"Slide has no member “Nmae”"})" },
        { R"({"object":-1,"member":"Name"})", R"({"error":"There is no object of this number"})" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.answer, ask(socket, c.request).toStdString()) << c.request;
    EXPECT_TRUE(ask(socket, "{\"member\":").contains("no request"));
    // Each program has its own numbers.
    EXPECT_TRUE(ask(other, R"({"object":4,"member":"Name"})").contains("no object"));
}

// OK formatted whatever another program had brought to the front meanwhile.
TEST_F(ApiServer, changesNothingWhilePeopleAreInADialog)
{
    ask(socket, R"({"member":"Presentations"})");
    QDialog dialog;
    dialog.setModal(true);
    dialog.show();
    EXPECT_EQ(R"({"result":0})", ask(socket, R"({"object":1,"member":"Count"})").toStdString());
    // Not through ask(), which would wait 5 seconds for an answer that is held back. 200 ms leave
    // time for several of the server's retries, 50 ms apart.
    socket.write("{\"object\":1,\"member\":\"Add\",\"arguments\":[]}\n");
    QElapsedTimer time;
    for (time.start(); time.elapsed() < 200;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    EXPECT_EQ(0u, program.application->presentations()->GetCount());
    dialog.close();
    // The empty line gets an answer of its own, but the one read here belongs to the Add that
    // waited.
    EXPECT_EQ(R"({"result":{"$object":2}})", ask(socket, "").toStdString());
}

TEST_F(ApiServer, letsGoOfClosedPresentations)
{
    ask(socket, R"({"member":"Presentations"})");
    long before = 0;
    // Each round uses 12 numbers: the presentation, its Slides and ten slides. The first takes 2
    // to 13, so the second begins at 14; next + 5 is the fourth slide, 7 in the first round.
    for (int round = 0, next = 2; round < 3; ++round, next += 12) {
        const QByteArray deck = QByteArray::number(next), slides = QByteArray::number(next + 1);
        ask(socket, R"({"object":1,"member":"Add","arguments":[false]})");
        ASSERT_EQ("{\"result\":{\"$object\":" + slides + "}}", ask(socket, "{\"object\":" + deck + ",\"member\":\"Slides\"}"));
        for (int i = 0; i < 10; ++i)
            ask(socket, "{\"object\":" + slides + ",\"member\":\"Add\",\"arguments\":[1,1]}");
        EXPECT_EQ(R"({"result":null})", ask(socket, "{\"object\":" + deck + ",\"member\":\"Close\",\"arguments\":[]}").toStdString());
        EXPECT_EQ(R"({"error":"Slide.Name can't be used: it was closed or deleted"})",
            ask(socket, "{\"object\":" + QByteArray::number(next + 5) + ",\"member\":\"Name\"}").toStdString());
        QCoreApplication::processEvents();
        // The first round only sets the mark; the later ones must come back to the same count.
        EXPECT_TRUE(!round || before == zbase::moduleLockCount()) << "clients may work for days";
        before = zbase::moduleLockCount();
    }
}
