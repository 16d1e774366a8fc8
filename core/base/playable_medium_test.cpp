/*
 * Builds small films, sounds and playlists from bytes and checks two things about them. The first
 * test asks which of them count as media of their own, once with all bytes and once with only what
 * descriptionOfMedium() leaves. The second one expects withoutPlaces() to overwrite places with
 * zeros without changing the length, and to give back the same source when there is nothing to
 * hide. Both nest atom() calls to make the boxes of a film, so lengths are right unless a case
 * writes its own.
 */
#include "core/base/playable_medium.h"

#include "core/base/film_places.h"

#include <QElapsedTimer>
#include <QtEndian>
#include <gtest/gtest.h>

#include <climits>

// The length counts itself and the kind, thus 8 bytes more than the content: atom("free", {})
// begins with 00 00 00 08. The kind must have four letters, or the length is wrong.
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
    // The last byte of the header says that 4 bytes follow, so the tag takes 10 + 4 = 14. The
    // explicit length is needed because the text holds zeros.
    const QByteArray tag("ID3\3\0\0\0\0\0\4abcd", 14);
    // qCompress() puts the unpacked length in four bytes before the packed data, and cmvd holds
    // its content in just this form.
    const auto packed = [&](const QByteArray &content) {
        return type + atom("moov", atom("cmov", atom("dcom", "zlib") + atom("cmvd", qCompress(atom("moov", content)))));
    };
    // A few kilobytes that would be terabytes.
    QByteArray endless(50 << 20, 0);
    // Each round multiplies by 500 what unpacking everything would give. The refusal therefore has
    // to come from a limit on depth or work, not from reaching the end.
    for (int i = 0; i < 3; ++i)
        endless = atom("cmov", atom("cmvd", qCompress(endless))).repeated(500);
    // Several cases are built to look like something else. A content of 0x1BA - 8 bytes makes the
    // first length 00 00 01 BA, the sign of an MPEG program stream, so the kind of the first atom
    // has to count before that sign. The unusual length is 1 with 0x12 = 18 behind the kind: 16
    // bytes of header and "ab". The playlist filled up to 188 has a G at 0 and at 188, where
    // packets of a transport stream have theirs, and only its being text gives it away.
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
    // Two cases depend on where a tag ends. The flag 0x10 adds a footer of 10 bytes, so that tag
    // takes 20 and the OggS lies inside it. In the other one the zero behind the tag belongs to
    // the length before "free"; skipping it would leave FF FB, which passes for a sound.
    for (const auto &c : cases) {
        EXPECT_EQ(c.plays, isPlayableMedium(c.bytes)) << c.what;
        // Near the end mid() gives fewer bytes and behind it none; a header of less than 8 bytes
        // ends the walk over the atoms.
        const auto read = [&c](qint64 place, qint64 count) { return c.bytes.mid(int(place), int(count)); };
        // Here the film of millions of pieces fails for another reason: it has more atoms than
        // descriptionOfMedium() follows, which gives an empty description. With all bytes it uses
        // up the budget.
        EXPECT_EQ(c.plays, isPlayableMedium(descriptionOfMedium(read))) << c.what << ", without its pictures";
    }
}

TEST(PlayableMedium, filmsDoNotTellWhereTheyWereTaken)
{
    // The pictures contain text in the form of a place. It must survive, for only the one in the
    // description is to be blanked.
    const QByteArray pictures = atom("mdat", "-12.5 +52.5200+013.4050"), place = "+52.5200+013.4050+034.100/";
    const auto film = [&](const QByteArray &taken) { return atom("ftyp", "isom") + pictures + atom("moov", atom("udta", atom("\xA9xyz", QByteArray::fromHex("001A15C7") + taken))); };
    const zbase::ByteSourcePtr plain = zbase::byteSource(film({})), own = zbase::byteSource(film(place)), sent = zbase::withoutPlaces(own);
    // This compares pointers: a film without a place comes back as the same source, not as a copy.
    EXPECT_EQ(plain, zbase::withoutPlaces(plain));
    // Only digits turn into zeros; signs, points and the slash stay. The length is the same, so
    // nothing behind it moves.
    const QByteArray blank = film("+00.0000+000.0000+000.000/");
    EXPECT_EQ(blank, sent->read());
    EXPECT_TRUE(zbase::isSameContent(*zbase::byteSource(blank), *sent));
    EXPECT_EQ(sent, zbase::withoutPlaces(sent)) << "once is enough";

    // In a package, which can only be unpacked from its beginning.
    struct Packed : zbase::ByteSource {
        explicit Packed(const QByteArray &film) : film(film) { }
        int64_t size() const override { return film.size(); }
        uint32_t checksum() const override { return zbase::checksumOf(film); }
        QByteArray read() const override { return film; }
        bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
        {
            // Pieces of 7 bytes cut through everything: the place of 26 bytes is spread over at
            // least four of them, and no header of 8 bytes fits into one.
            for (int at = 0; at < film.size(); at += 7) {
                if (!take(film.mid(at, 7)))
                    return false;
            }
            return true;
        }
        const QByteArray film;
    };
    EXPECT_EQ(blank, zbase::withoutPlaces(std::make_shared<Packed>(film(place)))->read());

    // Only the value of the latitude may change; the 8.2 in the attribute beside it has to stay.
    const auto noted = [&](const QByteArray &taken) { return atom("ftyp", "isom") + pictures + atom("moov", atom("udta", atom("XMP_", "<x exif:GPSLatitude=\"" + taken + "\" a='8.2'/>"))); };
    EXPECT_EQ(noted("00,0.0000N"), zbase::withoutPlaces(zbase::byteSource(noted("48,8.2292N")))->read());

    // This time the pictures come after the description, and the whole content of loci becomes
    // zeros, its name "at home" included.
    const auto old = [&](const QByteArray &taken) { return atom("ftyp", "3gp4") + atom("moov", atom("udta", atom("loci", taken))) + pictures; };
    const QByteArray home = QByteArray(4, 0) + QByteArray::fromHex("15C7") + "at home" + QByteArray::fromHex("0000" "000D6077" "00348422" "00000000" "0000");
    EXPECT_EQ(old(QByteArray(home.size(), 0)), zbase::withoutPlaces(zbase::byteSource(old(home)))->read());

    // Drones and cameras write their way beside the pictures.
    const auto numbers = [](std::initializer_list<int> all) {
        // Each number takes four bytes, the highest first: 20 becomes 00 00 00 14.
        QByteArray bytes;
        for (const int number : all)
            bytes += QByteArray::fromHex(QByteArray::number(number, 16).rightJustified(8, '0'));
        return bytes;
    };
    constexpr int Claimed = INT_MAX; // strangers' films would take minutes
    const auto track = [&](const char *kind, int usual, const QByteArray &table) {
        // With a usual size no list of sizes follows. Otherwise the three samples have 20, 10 and
        // 30 bytes. The table after it puts two samples into the first chunk and one into the
        // second, so both chunks have 30 bytes; with a usual size of 15 they have 30 and 15. That
        // table claims far more entries than the two it holds.
        const QByteArray sizes = usual ? numbers({ 0, usual, 3 }) : numbers({ 0, 0, 3, 20, 10, 30 });
        return atom("trak", atom("mdia", atom("hdlr", numbers({ 0, 0 }) + kind) + atom("minf", atom("stbl", atom("stsz", sizes) + atom("stsc", numbers({ 0, Claimed, 1, 2, 1, 2, 1, 1 })) + table))));
    };
    // The chunks begin at 20, behind 12 bytes of ftyp and 8 of the mdat header, and at 60, after
    // 30 bytes of the first text and 10 of "between it". Whoever changes these texts must keep
    // their lengths. The co64 table has the same offsets in eight bytes each.
    const QByteArray near = atom("stco", numbers({ 0, 2, 20, 60 })), far = atom("co64", numbers({ 0, 2, 0, 20, 0, 60 }));
    const QByteArray way = "GPS(13.4050,52.5200,34)......x", next = ".GPS(13.4051,52.5201,34)......";
    const struct {
        const char *what;
        QByteArray first, track;
        int blank, blankNext;
    } ways[] = { { "numbers", way, track("meta", 0, near), 30, 30 }, { "numbers of one size", way, track("camm", 15, near), 30, 15 }, { "subtitles", way, track("text", 0, far), 30, 30 },
        { "a talk", "Each latitude (GPS) has winds.", track("sbtl", 0, near), 0, 0 }, { "pictures", way, track("vide", 0, near), 0, 0 },
        { "a lesson", "GPS (1973). Latitude: an angle", track("sbtl", 0, near), 0, 0 }, { "subtitles drawn as pictures", way, track("subp", 0, near), 0, 0 } };
    // The last two numbers of a case tell how many bytes at the beginning of each chunk must
    // become zeros. Talk of latitude or GPS without coordinates stays, and so do tracks of
    // pictures, even with the same bytes.
    for (const auto &c : ways) {
        const auto film = [&](int blank, int blankNext) {
            return atom("ftyp", "isom") + atom("mdat", QByteArray(blank, 0) + c.first.mid(blank) + "between it" + QByteArray(blankNext, 0) + next.mid(blankNext)) + atom("moov", c.track);
        };
        const QByteArray whole = film(0, 0), blank = film(c.blank, c.blankNext);
        const zbase::ByteSourcePtr sent = zbase::withoutPlaces(zbase::byteSource(whole));
        EXPECT_EQ(blank, sent->read()) << c.what;
        EXPECT_EQ(blank, zbase::withoutPlaces(std::make_shared<Packed>(whole))->read()) << c.what;
        EXPECT_EQ(sent, zbase::withoutPlaces(sent)) << c.what;
    }

    // A stranger's may say that all of it is the way, again and again.
    constexpr int Times = 200000;
    QByteArray places = numbers({ 0, Times });
    // The 200000 chunks begin at 0 to 7 and have 700000 bytes each, so they overlap almost wholly:
    // 140 GB to blank in a file of about 800 KB. Going through them one by one would take far too
    // long.
    for (int i = 0; i < Times; ++i)
        places += numbers({ i % 8 });
    const QByteArray table = atom("stsz", numbers({ 0, 700000, Times })) + atom("stsc", numbers({ 0, 1, 1, 1, 1 })) + atom("stco", places);
    const QByteArray claims = atom("ftyp", "isom") + atom("moov", atom("trak", atom("mdia", atom("hdlr", numbers({ 0, 0 }) + "meta") + atom("minf", atom("stbl", table)))));
    QElapsedTimer time;
    time.start();
    // The claimed samples cover the tables themselves, so only the size is compared, not the
    // bytes.
    EXPECT_EQ(claims.size(), zbase::withoutPlaces(zbase::byteSource(claims))->size());
    EXPECT_GT(5000, time.elapsed());
}
