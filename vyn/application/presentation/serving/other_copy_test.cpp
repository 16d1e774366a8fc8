/*
 * Starts the program as a second process with a copy of a sample file and checks what OtherCopy
 * gets from it. A change made there over the socket, and not saved, has to show in the picture.
 * Then the process is halted, to see that the caller gets away in time.
 */
#include "vyn/application/presentation/serving/other_copy.h"

#include "vyn/application/presentation/serving/linked_slide.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>

TEST(OtherCopy, showsWhatIsNotSavedThereAndKeepsNobodyWaiting)
{
    const QString sample = qEnvironmentVariable("VYN_SAMPLES") + "/pptx/45541_Footer.pptx", program = QCoreApplication::applicationDirPath() + "/vyn";
    if (!QFileInfo::exists(sample) || !QFileInfo::exists(program))
        GTEST_SKIP();
    const QTemporaryDir folder;
    const QByteArray runtime = qgetenv("XDG_RUNTIME_DIR");
    // The child inherits this, so both look for sockets in a folder that no other running copy
    // uses. It must be set before the start.
    qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
    const QString path = folder.filePath("deck.pptx");
    ASSERT_TRUE(QFile::copy(sample, path));
    QFile(path).setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    EXPECT_FALSE(OtherCopy(path).isThere());

    QProcess copy;
    copy.setStandardErrorFile(QProcess::nullDevice());
    copy.start(program, { "--mode=4", path });
    QByteArray address;
    // Passes over other output until a line looks like the path of the socket.
    while (!address.startsWith('/') && copy.waitForReadyRead(60000))
        address = copy.readLine().trimmed();
    QLocalSocket script;
    script.connectToServer(QString::fromUtf8(address));
    ASSERT_TRUE(script.waitForConnected());
    const auto tell = [&](const QByteArray &requests) {
        script.write(requests);
        // Each request ends in a line break and gets one line back, so the breaks tell how many
        // answers to await.
        for (int answers = 0; answers < requests.count('\n') && script.waitForReadyRead(20000);) {
            for (; script.canReadLine(); ++answers)
                script.readLine();
        }
    };
    constexpr int First = 0; // whichever it is
    const auto ask = [&path](QImage *picture) { // a busy computer may need several tries of a second
        HRESULT hr = E_FAIL;
        for (int i = 0; i < 30 && FAILED(hr); ++i)
            hr = OtherCopy(path).pictureOf(First, picture);
        return hr;
    };
    QImage before, after;
    ASSERT_EQ(S_OK, ask(&before));
    // The numbers rely on objects being counted from 1 in the order of the answers: the
    // presentations are 1, the first of them 2, its slides 3, the slide 4, its shapes 5.
    tell(R"({"member": "Presentations"}
{"object": 1, "member": "Item", "arguments": [1]}
{"object": 2, "member": "Slides"}
{"object": 3, "member": "Item", "arguments": [1]}
{"object": 4, "member": "Shapes"}
{"object": 5, "member": "AddShape", "arguments": [1, 0, 0, 2000, 2000]}
)");
    ASSERT_EQ(S_OK, ask(&after));
    EXPECT_NE(before, after);
    EXPECT_EQ(LinkedPartMissing, OtherCopy(path).pictureOf(9999, &after));

    ::kill(pid_t(copy.processId()), SIGSTOP);
    QElapsedTimer time;
    time.start();
    // The halted process still holds the file but cannot answer, so the deadline of one second
    // ends the call; the limit of three leaves room for a slow computer.
    EXPECT_EQ(E_FAIL, OtherCopy(path).pictureOf(First, &after)) << "then the file counts";
    EXPECT_LT(time.elapsed(), 3000);
    copy.kill();
    copy.waitForFinished();
    // A null array means that the variable was not set, which differs from an empty value.
    runtime.isNull() ? qunsetenv("XDG_RUNTIME_DIR") : qputenv("XDG_RUNTIME_DIR", runtime);
}
