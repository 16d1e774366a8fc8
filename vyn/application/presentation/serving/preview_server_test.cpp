/*
 * Checks that quick changes of the chosen file lead to one picture, that of the last file, and
 * that a second request for it is answered without waiting. It needs the samples named by
 * VYN_SAMPLES and the program beside the test, and is skipped without them.
 */
#include "vyn/application/presentation/serving/preview_server.h"

#include "core/paint/file_preview.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QThread>
#include <gtest/gtest.h>

TEST(PreviewServer, showsTheFileThatWasChosenLast)
{
    const QString samples = qEnvironmentVariable("VYN_SAMPLES");
    if (!QFileInfo::exists(samples) || !QFileInfo::exists(QCoreApplication::applicationDirPath() + "/vyn"))
        GTEST_SKIP();
    const QTemporaryDir folder;
    const QByteArray cache = qgetenv("XDG_CACHE_HOME");
    // An empty cache folder, so that no picture kept by an earlier run answers in place of a
    // painter.
    qputenv("XDG_CACHE_HOME", folder.path().toUtf8());
    const QString wanted = folder.filePath("last.pptx"), broken = folder.filePath("broken.pptx");
    ASSERT_TRUE(QFile::copy(samples + "/pptx/45541_Footer.pptx", wanted));
    // Opening it for writing is enough to create a file of zero bytes.
    QFile(broken).open(QIODevice::WriteOnly);

    KAxVynPreviewServer server;
    QStringList shown;
    const auto look = [&](const QString &path) {
        server.openPreviewDocument(path, [&shown, path](const QImage &picture) {
            EXPECT_GT(picture.width(), 100);
            shown << QFileInfo(path).fileName();
        });
    };
    QElapsedTimer time;
    time.start();
    for (const char *name : { "/ppt/45543.ppt", "/pptx/45545_Comment.pptx", "/ppt/49648.ppt" })
        look(samples + name);
    look(broken);
    look(wanted);
    EXPECT_LT(time.elapsed(), 1000) << "nobody waits for what he passes";
    // The painter's end arrives through the event loop, so events have to be processed here.
    while (shown.isEmpty() && time.elapsed() < 60000) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        QThread::msleep(10);
    }
    EXPECT_EQ(QStringList { "last.pptx" }, shown);
    EXPECT_FALSE(zpt::filePreview(wanted).isNull()) << "the next time it is there at once";
    look(wanted);
    // The kept picture comes within the call, so the count is 2 without further events.
    EXPECT_EQ(2, shown.size());
    cache.isNull() ? qunsetenv("XDG_CACHE_HOME") : qputenv("XDG_CACHE_HOME", cache);
}
