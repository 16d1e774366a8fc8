/*
 * Checks the mixing from end to end: square tones of known loudness are written as WAV files and
 * placed in a film of four seconds, then the loudest sample is read at chosen moments. The tones
 * overwrite the silence of an empty track, so they rely on the header that mix itself writes.
 */
#include "vyn/show/video/sound_track.h"

#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

#include <cmath>

/// A tone of one second.
static void writeTone(const QString &path, qint16 loudness)
{
    constexpr int Rate = 44100, Header = 44;
    SoundTrack().mix(path, 1000); // silence, to begin with
    QFile file(path);
    file.open(QIODevice::ReadWrite);
    file.seek(Header);
    for (int i = 0; i < Rate; ++i) {
        const qint16 sample = qToLittleEndian(qint16(i % 100 < 50 ? loudness : -loudness));
        for (int channel = 0; channel < 2; ++channel)
            file.write(reinterpret_cast<const char *>(&sample), sizeof sample);
    }
}

static int loudnessAt(const QByteArray &wav, double milliseconds)
{
    constexpr int Header = 44, Frame = 4;
    int loudest = 0;
    // 200 frames hold two periods of the tone, so a peak is met whatever the phase.
    for (int i = 0; i < 200; ++i) {
        const int at = Header + (int(milliseconds * 44.1) + i) * Frame;
        if (at + Frame <= wav.size())
            loudest = qMax(loudest, std::abs(int(qFromLittleEndian<qint16>(wav.constData() + at))));
    }
    return loudest;
}

TEST(SoundTrack, mixesWhatIsHeardWhen)
{
    QTemporaryDir folder;
    const QString low = folder.filePath(QStringLiteral("low.wav")), high = folder.filePath(QStringLiteral("high\" ! fakesink.wav")), all = folder.filePath(QStringLiteral("all.wav"));
    writeTone(low, 1000);
    writeTone(high, 8000);
    SoundTrack track;
    HeardSound looped { low, 500 };
    looped.loops = true;
    looped.length = 3000;
    track.add(looped);
    HeardSound half { high, 1000 };
    half.volume = 0.5;
    half.from = 600; // 400 are left
    track.add(half);
    HeardSound early { low, 3800 };
    // Cuts below zero must count as none; the tone is then heard from 3800 until the film ends.
    early.from = early.cutEnd = -5e7;
    track.add(early);
    track.add({ folder.filePath(QStringLiteral("missing.wav")), 0 });
    ASSERT_TRUE(track.mix(all, 4000));
    QFile file(all);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray wav = file.readAll();
    EXPECT_EQ(wav.size(), 44 + 4 * 4 * 44100);
    // At 1200 the loop and the halved tone add up to 1000 + 4000. The halved tone is over at 1400
    // and the loop at 3500, so 3700 falls into the gap before 3800.
    const struct {
        double time;
        int loudness;
    } cases[] = { { 100, 0 }, { 700, 1000 }, { 1200, 5000 }, { 1700, 1000 }, { 3300, 1000 }, { 3700, 0 }, { 3900, 1000 } };
    for (const auto &c : cases)
        EXPECT_NEAR(loudnessAt(wav, c.time), c.loudness, 60) << c.time;
}
