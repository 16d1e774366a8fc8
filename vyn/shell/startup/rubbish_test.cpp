// Whatever other programs send or write: the program neither ends nor gets deaf by it.
#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QLocalSocket>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <gtest/gtest.h>

#include <random>

#include <signal.h>

namespace {

// Each test gets a fresh temporary folder that serves the program as home, settings and runtime
// folder, so rubbish never meets the files of whoever runs the tests. Members are built in the
// order they are declared: random needs seed, and sockets needs folder.
struct Rubbish : testing::Test {
    Rubbish()
    {
        environment = QProcessEnvironment::systemEnvironment();
        for (const char *name : { "HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR" })
            environment.insert(QLatin1String(name), folder.path());
        environment.insert(QStringLiteral("QT_QPA_PLATFORM"), QStringLiteral("offscreen"));
    }
    void start(QProcess &program, const QStringList &arguments = {})
    {
        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), arguments);
        program.waitForStarted();
    }
    /// Through which a second start hands over its files.
    QStringList files() const { return sockets.entryList({ QStringLiteral("files-*") }, QDir::System); }
    // From 0 to below - 1. below must not be 0, as that would divide by zero; so callers look for
    // empty bytes first.
    int number(int below) { return int(random() % unsigned(below)); }
    /// Nonsense, lengths that promise a lot, or a sensible request with a few wrong bytes.
    QByteArray rubbish()
    {
        // Lines for the api socket, then binary lists as readRequest() in second_starts.cpp
        // expects them. The sizes are given since the bytes contain zeros, where a plain C string
        // would end. A count of 0x7FFFFFFF is far above the 10000 names that are accepted there.
        static const QByteArray requests[] = { R"({"object":0,"member":"Presentations"})" "\n", R"({"object":1,"member":"Add","arguments":[0]})" "\n",
            R"({"listen":true})" "\n", QByteArray("\0\0\0\1\0\0\0\4\0/\0a", 12), QByteArray("\x7F\xFF\xFF\xFF", 4), QByteArray("\0\0\0\1\xFF\xFF\xFF\xFE", 8) };
        QByteArray bytes = requests[number(int(std::size(requests)))].repeated(1 + number(3));
        // Half of the time pure nonsense replaces the request: three times out of four below 64
        // bytes, else anything below 1 MiB. It may be empty.
        if (number(2)) {
            bytes.resize(number(number(4) ? 64 : 1 << 20));
            for (char &byte : bytes)
                byte = char(random());
        }
        // Up to three bytes change, and with 0 a sensible request may stay as it was.
        for (int i = number(4); i > 0 && !bytes.isEmpty(); --i)
            bytes[number(bytes.size())] = char(random());
        return bytes;
    }

    // Without the variable the seed is 1, so the same numbers come in each run; how many are drawn
    // still depends on the time.
    const unsigned seed = qEnvironmentVariableIsSet("VYN_RUBBISH_SEED") ? qEnvironmentVariable("VYN_RUBBISH_SEED").toUInt() : 1;
    std::mt19937 random { seed };
    QTemporaryDir folder;
    const QDir sockets { folder.filePath(QStringLiteral("vyn")) };
    QProcessEnvironment environment;
    /// Hours find more.
    const int patience = qEnvironmentVariableIsSet("VYN_RUBBISH_SECONDS") ? qEnvironmentVariableIntValue("VYN_RUBBISH_SECONDS") : 2;
};

}

TEST_F(Rubbish, inSocketsHarmsNothing)
{
    SCOPED_TRACE(testing::Message() << "seed " << seed);
    QProcess program;
    start(program);
    // The api socket is named after the process id, so its path is known only once the program has
    // started.
    const QString api = sockets.filePath(QString::number(program.processId()));
    QElapsedTimer time;
    // Both sockets must be there before rubbish is sent, or the first rounds would reach nobody.
    for (time.start(); (!QFile::exists(api) || files().isEmpty()) && time.elapsed() < 60000;)
        QThread::msleep(50);
    ASSERT_EQ(1, files().size()) << program.readAll().toStdString();

    for (time.start(); time.elapsed() < patience * 1000 && program.state() == QProcess::Running;) {
        QLocalSocket socket;
        socket.connectToServer(number(2) ? api : sockets.filePath(files().value(0)));
        socket.waitForConnected(5000);
        for (int i = number(4); i >= 0; --i) {
            socket.write(rubbish());
            // Short, so that a program that is slow to read doesn't use up the time for other
            // connections.
            socket.waitForBytesWritten(200);
        }
        // abort() drops what is still unsent, so the program also meets requests that break off in
        // the middle.
        if (number(2))
            socket.abort();
        // No event loop runs here: this call fetches the output, so the pipe can't fill up and
        // block the program, and lets state() notice its end.
        program.waitForReadyRead(0);
    }
    ASSERT_EQ(QProcess::Running, program.state()) << program.readAll().right(5000).toStdString();
    QLocalSocket other;
    other.connectToServer(sockets.filePath(files().value(0)));
    // The greeting comes on connecting, before any request, so nothing needs to be written here.
    EXPECT_TRUE(other.waitForConnected(5000) && other.waitForReadyRead(20000)) << "who starts the program again is greeted";
    QLocalSocket client;
    client.connectToServer(api);
    ASSERT_TRUE(client.waitForConnected(5000));
    client.write("{\"member\":\"Name\"}\n");
    EXPECT_TRUE(client.waitForReadyRead(20000));
    EXPECT_TRUE(client.readLine().contains("result"));
    EXPECT_FALSE(program.waitForFinished(100)) << program.readAll().right(5000).toStdString();
    program.kill();
    program.waitForFinished();
}

// On a slow machine whatever waits is due before the program is there, and people start it twice.
TEST_F(Rubbish, onSlowMachinesHarmsNothing)
{
    QProcess program;
    start(program);
    const auto signal = [&program](int number) { ::kill(pid_t(program.processId()), number); };
    QLocalSocket other;
    // With sanitizers it takes longer until somebody listens.
    const auto isEnough = [&other](int rests) { return rests >= 1000 || (rests >= 60 && other.state() == QLocalSocket::ConnectedState); };
    for (int rests = 0; !isEnough(rests) && program.state() == QProcess::Running; ++rests) {
        // The program runs for about 5 of every 125 ms, a twenty-fifth of its usual speed. The 60
        // rests at least take some 7.5 s, the 1000 at most about two minutes.
        QThread::msleep(5);
        signal(SIGSTOP);
        // The system completes a connection to a listening socket even while its owner is stopped.
        // So the request already waits when the program goes on. An empty list is what a start
        // without files sends.
        if (other.state() == QLocalSocket::UnconnectedState && !files().isEmpty()) {
            other.connectToServer(sockets.filePath(files().value(0)));
            QDataStream request(&other);
            request << QStringList();
            other.waitForBytesWritten(1000);
        }
        QThread::msleep(120);
        signal(SIGCONT);
        program.waitForReadyRead(0);
    }
    // The greeting may have been read during the loop, and waitForReadyRead() reports only what is
    // new; so look at what has come first.
    EXPECT_TRUE(other.bytesAvailable() || other.waitForReadyRead(20000)) << "nobody greets";
    program.waitForFinished(500);
    EXPECT_EQ(QProcess::Running, program.state()) << program.readAll().right(5000).toStdString();
    program.kill();
    program.waitForFinished();
}

TEST_F(Rubbish, inFilesOfTheUserHarmsNothing)
{
    SCOPED_TRACE(testing::Message() << "seed " << seed);
    const QString deck = folder.filePath(QStringLiteral("deck.pptx")), script = folder.filePath(QStringLiteral("run.js"));
    // A failed ASSERT leaves only this lambda, not the test around it.
    const auto write = [&](const QString &path, const QByteArray &bytes) {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly)) << path.toStdString();
        file.write(bytes);
    };
    // print comes last, so "done" proves that every step before it went through, from making the
    // deck to saving it again.
    write(script, "const deck = arguments[0], open = Application.Presentations;"
                  "const made = open.Add(0); made.Slides.Add(1, 1); made.SaveAs(deck); made.Close();"
                  "open.Open(deck).Slides(1).Shapes(1).Left = 5; open(1).Save(); print('done')");
    QElapsedTimer time;
    time.start();
    int rounds = 0;
    // The first round meets a clean folder, and what a round spoils is read by the next one. So
    // there are at least three, even when the time is already over.
    do {
        QProcess program;
        start(program, { QStringLiteral("--script"), script, deck });
        ASSERT_TRUE(program.waitForFinished(120000)) << rounds;
        const QByteArray said = program.readAll();
        ASSERT_TRUE(program.exitStatus() == QProcess::NormalExit && said.contains("done")) << rounds << ": " << said.toStdString();
        // All that the program left, and what others may have put there.
        write(folder.filePath(QStringLiteral("~$deck.pptx")), rubbish());
        write(folder.filePath(QStringLiteral("Talvane/Office/macros/mine.js")), rubbish());
        for (const QString &name : QDir(folder.path()).entryList({ QStringLiteral("*.conf"), QStringLiteral("*.ini") }, QDir::Files))
            write(folder.filePath(name), rubbish());
        for (const char *place : { "Talvane", "Talvane/Office", "Talvane/Office/crash", "Talvane/Office/backup" }) {
            const QDir own(folder.filePath(QLatin1String(place)));
            // This doesn't look into subfolders, so each level is named in the list above.
            for (const QFileInfo &file : own.entryInfoList(QDir::Files)) {
                QFile old(file.filePath());
                QByteArray bytes = old.open(QFile::ReadOnly) ? old.readAll() : QByteArray();
                old.close();
                for (int i = 1 + number(20); i > 0 && !bytes.isEmpty(); --i)
                    bytes[number(bytes.size())] = char(random());
                // Two times out of three the file keeps all but at most 20 of its bytes, so it
                // gets past a first look at its form; else it becomes rubbish altogether.
                write(file.filePath(), number(3) ? bytes : rubbish());
            }
        }
    } while (++rounds < 3 || time.elapsed() < patience * 1000);
}
