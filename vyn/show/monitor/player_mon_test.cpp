#include "vyn/show/monitor/player_mon.h"

#include <QDataStream>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>
#include <QTextStream>

#include <gtest/gtest.h>

static const PlayerMonRecordData records[] = { { PlayerMonRecordData::PlayStart }, { PlayerMonRecordData::SlideStart, 12 },
    { PlayerMonRecordData::TransitionStart, 3, "\t\"effect\":7\n" }, { PlayerMonRecordData::TimeStamp, -1 },
    { PlayerMonRecordData::SceneClip, 0, "\t\t{\"step\":1}\n\t\t,{\"step\":2}" }, { PlayerMonRecordData::CaptureScreenClip, 0, "/tmp/1.png" },
    { PlayerMonRecordData::FrameProcessTime, 1LL << 40 }, { PlayerMonRecordData::PlayEnd } };

static void expectSame(const PlayerMonRecordData &a, const PlayerMonRecordData &b)
{
    EXPECT_TRUE(a.kind == b.kind && a.number == b.number && a.text == b.text) << qPrintable(b.toJson());
}

TEST(PlayerMon, recordsComeBackFromPackagesAndText)
{
    for (const PlayerMonRecordData &record : records) {
        QByteArray bytes;
        QDataStream package(&bytes, QIODevice::ReadWrite);
        record.write(package);
        package.device()->seek(0);
        PlayerMonRecordData read, parsed;
        EXPECT_TRUE(read.read(package) && package.atEnd());
        expectSame(record, read);

        QString text = record.toJson();
        QTextStream dump(&text);
        QString line = dump.readLine();
        if (line == "{")
            line = dump.readLine();
        EXPECT_TRUE(parsed.fromJson(line, dump) && dump.atEnd());
        expectSame(record, parsed);
    }
    EXPECT_TRUE(extractJsonValue("{ \"id\" \"fps\" }", "\"id\"").isNull()) << "no colon";
}

TEST(PlayerMon, writesDownWhatItsModeWantsToKnow)
{
    QTemporaryDir folder;
    const QByteArray usualPlace = qgetenv("TMPDIR");
    qputenv("TMPDIR", folder.path().toLocal8Bit()); // where sockets lie: other runs of this test use the same name
    const QString path = folder.filePath("shows/dump.json");
    EXPECT_FALSE(startPlayerMonByCommandLine({ "-dumpinfo=" + path, "-capscrsaveto=." })) << "one is missing";
    const PlayerMonConfig usual = PlayerMonConfig::instance();
    ASSERT_TRUE(startPlayerMonByCommandLine({ "-dumpinfo=" + path, "-capscrsaveto=.", "-capscrelapse=50" }));
    sendPlayStartIfNeeded();
    sendFpsIfNeeded(60);
    sendSceneClipIfNeeded("{ \"step\":1 }");
    sendTransitionStartIfNeeded(2, "\t\"effect\":7\n");
    sendPlayEndIfNeeded();
    stopPlayerMon();
    stopPlayerMon();
    PlayerMonConfig::instance() = usual;
    sendPlayStartIfNeeded();
    usualPlace.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usualPlace);

    QFile dump(path);
    ASSERT_TRUE(dump.open(QIODevice::ReadOnly));
    QStringList ids;
    for (const QJsonValue &record : QJsonDocument::fromJson(dump.readAll()).array())
        ids += record["id"].toString();
    EXPECT_EQ(ids, QStringList({ "playStart", "sceneClip", "transStart", "playEnd", "eof" }));
}
