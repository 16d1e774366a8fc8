/*
 * Builds wave files of 1000 frames in memory, sets a cut with fades on each and checks the size
 * and single samples of what soundForOldPrograms returns. The cases vary channels and sample
 * width, and the last has a format kind that must give null.
 */
#include "vyn/io/content/old_sound.h"

#include "core/drawing/data_mgr.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

/// Whatever its samples are like, older programs get the part that is heard, as loud as it is.
TEST_F(ShapesTest, oldProgramsPlayCutSounds)
{
    const auto number = [](auto value) {
        const auto little = qToLittleEndian(value);
        return QByteArray(reinterpret_cast<const char *>(&little), sizeof little);
    };
    const struct {
        int channels;
        QByteArray sample, half;
        int kind = 1;
        bool isPlayed = true;
    } cases[] = { { 1, "\xC0", "\xA0" }, { 2, QByteArray("\x00\xC0", 2), QByteArray("\x00\xE0", 2) }, { 1, QByteArray("\x00\x00\x40", 3), QByteArray("\x00\x00\x20", 3) },
        { 1, "\xC0", {}, 2, false } };
    zbase::tv_stdptr<IKDrawingDataMgr> store;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getDrawingDataManager(store.put()));
    for (const auto &c : cases) {
        const int frame = c.channels * c.sample.size(), frames = 1000; // one each millisecond
        const QByteArray format = number(quint16(c.kind)) + number(quint16(c.channels)) + number(quint32(1000)) + number(quint32(1000 * frame)) + number(quint16(frame))
            + number(quint16(8 * c.sample.size()));
        // The chunk of three bytes and its filler must be skipped on the way to the format; a walk
        // that forgot the filler would miss all that follows.
        const QByteArray sound = "RIFF" + number(quint32(0)) + "WAVELIST" + number(quint32(3)) + "odd" + '\0' + "fmt " + number(quint32(format.size())) + format + "data"
            + number(quint32(frames * frame)) + c.sample.repeated(frames * c.channels);
        zbase::tv_stdptr<IKExObjAtom> medium;
        ASSERT_EQ(S_OK, store->createMedia(MediaSound, medium.put()));
        medium->setData(zbase::byteSource(sound));
        ASSERT_TRUE(SUCCEEDED(setMediaCut(medium.get(), { 200, 300, 100, 50 })));
        const zbase::ByteSourcePtr played = soundForOldPrograms(medium.get());
        ASSERT_EQ(c.isPlayed, bool(played)) << c.sample.size();
        if (!played)
            continue;
        // 44 bytes stand before the samples: 12 up to WAVE, 8 + 16 for the format and 8 for the
        // header of the data.
        const QByteArray samples = played->read().mid(44, 500 * frame);
        EXPECT_EQ(44 + 500 * frame, played->size());
        EXPECT_EQ(c.half.toHex(), samples.mid(50 * frame, c.sample.size()).toHex());
        EXPECT_EQ(c.sample.toHex(), samples.mid(250 * frame, c.sample.size()).toHex());
        // At frame 475 there are 25 of 500 left, half of the fade-out of 50. The last channel is
        // taken, so one left unscaled would show.
        EXPECT_EQ(c.half.toHex(), samples.mid(475 * frame + frame - c.sample.size(), c.sample.size()).toHex());
    }
}
