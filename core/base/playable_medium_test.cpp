#include "core/base/playable_medium.h"

#include <QtEndian>
#include <gtest/gtest.h>

static QByteArray atom(const char *kind, const QByteArray &content)
{
    QByteArray size(4, 0);
    qToBigEndian(quint32(8 + content.size()), size.data());
    return size + kind + content;
}

TEST(PlayableMedium, onlyRealContainersPlay)
{
    const QByteArray type = atom("ftyp", "isom"), track = atom("trak", "…"), other = atom("rmra", atom("rmda", atom("rdrf", "url http://a/")));
    const QByteArray sound = QByteArray::fromHex("FFFB9064") + QByteArray(400, 0);
    const QByteArray tag("ID3\3\0\0\0\0\0\4abcd", 14);
    const auto packed = [&](const QByteArray &content) {
        return type + atom("moov", atom("cmov", atom("dcom", "zlib") + atom("cmvd", qCompress(atom("moov", content)))));
    };
    // A few kilobytes that would be terabytes.
    QByteArray endless(50 << 20, 0);
    for (int i = 0; i < 3; ++i)
        endless = atom("cmov", atom("cmvd", qCompress(endless))).repeated(500);
    const struct {
        const char *what;
        QByteArray bytes;
        bool plays;
    } cases[] = {
        { "film", type + atom("moov", track), true },
        { "film whose data come first", atom("mdat", "…") + atom("moov", track), true },
        { "film with a packed description", packed(track), true },
        { "film that names another one", type + atom("moov", other), false },
        { "the same after data of unusual length", type + QByteArray::fromHex("00000001") + "mdat" + QByteArray::fromHex("0000000000000012") + "ab" + atom("moov", other), false },
        { "the same after data", type + atom("mdat", "…") + atom("moov", track + other), false },
        { "the same, packed", packed(other), false },
        { "film packed again and again", type + atom("moov", endless), false },
        { "film whose length is the sign of another container", atom("uuid", QByteArray(0x1BA - 8, 0)) + atom("moov", other), false },
        { "the same with a profile", atom("prfl", QByteArray(0x1BA - 8, 0)) + atom("moov", other), false },
        { "film in the place of a sound's length", QByteArray("RIFFmoovWAVE") + other, false },
        { "film that claims to be longer", type + QByteArray::fromHex("7FFFFFFF") + "moov" + track, false },
        { "film of millions of pieces", type + atom("free", {}).repeated(10000000), false },
        { "WAV", QByteArray("RIFF1234WAVEfmt \x10", 17), true },
        { "MP3", sound, true },
        { "MP3 with a tag", tag + sound, true },
        { "MP3 with several tags", tag + tag + QByteArray(9, 0) + tag + sound, true },
        { "playlist behind several tags", tag + tag + "#EXTM3U\n#EXTINF:10,\nhttp://127.0.0.1/a.ts", false },
        { "playlist", "#EXTM3U\n#EXTINF:10,\nhttp://127.0.0.1/a.ts", false },
        { "playlist that begins like a film", QByteArray("G://a\nhttp://127.0.0.1/a.ts\n").leftJustified(188, '#') + "G\n", false },
        { "description of a stream behind the sign of a sound", "OggS\nv=0\nc=IN IP4 127.0.0.1\n", false },
        { "playlist that begins like a sound", "#EXTM3U\nWAVE\nhttp://127.0.0.1/a.ts", false },
        { "playlist behind a tag", tag + "#EXTM3U\n#EXTINF:10,\nhttp://127.0.0.1/a.ts", false },
        { "film behind a tag whose end looks like a sound", QByteArray("ID3\4\0\x10\0\0\0\0OggS\0\0\0\0\0\0", 20) + type + atom("moov", other), false },
        { "film behind a tag, whose length looks like a sound", tag + QByteArray::fromHex("00FFFB90") + "free", false },
        { "playlist in wide letters", QByteArray("\xFF\xFE#\0E\0", 6), false },
        { "description of a stream", "<?xml version=\"1.0\"?><MPD/>", false },
        { "nothing", {}, false },
    };
    for (const auto &c : cases) {
        EXPECT_EQ(c.plays, isPlayableMedium(c.bytes)) << c.what;
        const auto read = [&c](qint64 place, qint64 count) { return c.bytes.mid(int(place), int(count)); };
        EXPECT_EQ(c.plays, isPlayableMedium(descriptionOfMedium(read))) << c.what << ", without its pictures";
    }
}

TEST(PlayableMedium, picturesTellTheirSize)
{
    const struct {
        const char *start;
        QSize size;
    } cases[] = { { "f027009d012a40003000", { 64, 48 } }, { "f127009d012a40003000", {} }, { "b124c1a148009f8077b011c120e0c290", { 320, 240 } },
        { "a24983422002 7e01dec10704", { 320, 240 } }, { "824983420", {} }, { "8249834203E7F3E7F0", { 16000, 16000 } }, { "864983420027e01de0", {} }, { "", {} } };
    for (const auto &c : cases)
        EXPECT_EQ(c.size, sizeOfPackedPicture(QByteArray::fromHex(c.start))) << c.start;
}

TEST(PlayableMedium, av1TellsSizesAnywhereInAPacket)
{
    const QByteArray plain("0a0b0000000cc4ff673efe4010"), large("0a0c00000062efbfe1bdcaf90040"), even("0a14040000000400000066c000006627fb39f7f20080"), model("0a1e040000000400000065780000000a530000175f915f90bd4d55bfccaf9004");
    const struct {
        QByteArray packet;
        QSize size;
    } cases[] = { { plain, { 640, 360 } }, { "1200" + large, { 3840, 2160 } }, { even, { 640, 360 } }, { "1200" + model, { 1366, 768 } },
        { plain + "7a03ffffff" + large + "3201", { 3840, 2160 } }, { "08" + large.mid(4), { 3840, 2160 } }, { "3202ffff", {} }, { "0affffffffffffffff", { 1, 1 } }, { "", {} } };
    for (const auto &c : cases)
        EXPECT_EQ(c.size, sizeOfAv1Pictures(QByteArray::fromHex(c.packet))) << c.packet.toStdString();
}
