/*
 * Records a generated tone instead of a microphone and checks the finished file's header, then a
 * source that ends without any sound.
 */
#include "vyn/automation/shapes/media/sound_recorder.h"

#include <QFile>
#include <QTemporaryDir>
#include <QThread>
#include <QtEndian>
#include <gtest/gtest.h>

TEST(SoundRecorder, leavesAWholeFile)
{
    QTemporaryDir folder;
    SoundRecorder recorder(QStringLiteral("audiotestsrc is-live=true"));
    ASSERT_TRUE(recorder.start(folder.filePath("a.wav")));
    // Waits up to 2400 times 50 ms, two minutes; 20000 bytes are less than a quarter of a second
    // at 88200 bytes each.
    for (int i = 0; i < 2400 && QFile(folder.filePath("a.wav")).size() < 20000; ++i)
        QThread::msleep(50);
    ASSERT_TRUE(recorder.stop());
    QFile file(folder.filePath("a.wav"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray head = file.read(44);
    EXPECT_EQ("RIFF", head.left(4));
    EXPECT_EQ(file.size() - 8, qFromLittleEndian<quint32>(head.constData() + 4)) << "the header knows the length";

    SoundRecorder silent(QStringLiteral("fakesrc num-buffers=0"));
    silent.start(folder.filePath("b.wav"));
    EXPECT_FALSE(silent.stop());
}
