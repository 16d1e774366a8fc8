#include "core/paint/unseen_parts.h"

#include "core/base/byte_source.h"
#include "core/paint/byte_reader.h"
#include "core/paint/image_header.h"

#include <QRegularExpression>

#include <algorithm>
#include <cstring>
#include <vector>

namespace zpt {

static qint64 endOfPng(const QByteArray &png)
{
    constexpr int Signature = 8, Frame = 12; // length, name and checksum around the contents of a piece
    const ByteReader r(png, true);
    qint64 at = Signature;
    while (at < r.size() && !r.has(at + 4, "IEND"))
        at += r.u32(at) + qint64(Frame);
    return at + Frame + r.u32(at);
}

/// Drones and photo programs note the place beside what cameras do, each in words of its own; programs for small pictures and layouts note in which
/// folders people have the large ones.
static bool tellsPlace(const QByteArray &notes)
{
    const QByteArray words = notes.toLower();
    static const char *const known[] = { "gpsl", "filepath", "file:/", "/home/", "/users/", "\\users\\" };
    return std::any_of(std::begin(known), std::end(known), [&words](const char *word) { return words.contains(word); });
}

/// Up to its end.
static QByteArray seenPartsOfGif(const QByteArray &gif)
{
    const ByteReader r(gif, false);
    const auto colors = [&r](qint64 flags) { return r.u8(flags) & 0x80 ? 6 << (r.u8(flags) & 7) : 0; };
    QByteArray seen;
    qint64 done = 0, at = 13 + colors(10);
    while (r.has(at, ",") || r.has(at, "!")) {
        const qint64 start = at;
        const bool isNote = r.has(at, "!");
        at += isNote ? 2 : 11 + colors(at + 9);
        while (r.u8(at))
            at += 1 + r.u8(at);
        ++at;
        if (isNote && tellsPlace(gif.mid(int(start), int(at - start)))) {
            seen += gif.mid(int(done), int(start - done));
            done = at;
        }
    }
    const qint64 end = r.has(at, ";") ? at + 1 : r.size();
    return done || end < r.size() ? seen + gif.mid(int(done), int(end - done)) : gif;
}

namespace {

/// The first page of several, all its bytes in their places: what it names by them is more than its pixels.
class FirstPage {
public:
    explicit FirstPage(const QByteArray &tiff)
        : m_tiff(tiff)
        , m_r(tiff, tiff.startsWith("MM"))
    {
    }

    QByteArray take()
    {
        const qint64 first = m_r.u32(4), next = first + 2 + EntrySize * m_r.u16(first);
        if (m_r.u32(next))
            return takeOut(first, next);
        const bool hasMore = saysWhere(first) || std::any_of(std::begin(Unseen), std::end(Unseen), [&](int tag) { return entryOf(tag, first) >= 0; });
        const QByteArray seen = hasMore ? takeOut(first, next) : m_tiff;
        return seen.isEmpty() ? m_tiff : seen;
    }
    /// Of what a camera notes. Damaged ones that say where it was, or have a second page, keep only how the photo is turned.
    QByteArray takeNotes()
    {
        const qint64 first = m_r.u32(4), next = first + 2 + EntrySize * m_r.u16(first);
        const QByteArray notes = takeOut(first, next);
        return !notes.isEmpty() || !(m_r.u32(next) || saysWhere(first)) ? notes : turnAlone(first);
    }

private:
    QByteArray takeOut(qint64 first, qint64 next)
    {
        add(0, 8);
        m_directories = { first };
        while (m_isGood && !m_directories.empty()) {
            const qint64 directory = m_directories.back();
            m_directories.pop_back();
            addDirectory(directory);
        }
        if (!m_isGood)
            return {};
        qint64 end = 0;
        for (const Piece &piece : m_pieces)
            end = std::max(end, piece.at + piece.size);
        QByteArray page(int(end), '\0');
        for (const Piece &piece : m_pieces)
            std::memcpy(page.data() + piece.at, m_tiff.constData() + piece.at, size_t(piece.size));
        std::memset(page.data() + next, 0, 4);
        const QByteArray nothing = m_tiff.startsWith("MM") ? QByteArray("\0\1\0\0\0\4\0\0\0\0", 10) : QByteArray("\1\0\4\0\0\0\0\0\0\0", 10); // four bytes
        for (const qint64 entry : m_emptied)
            std::memcpy(page.data() + entry + 2, nothing.constData(), size_t(nothing.size()));
        return page;
    }

    /// Where it stands in the directory, or -1.
    qint64 entryOf(int tag, qint64 directory) const
    {
        for (int i = 0; i < m_r.u16(directory); ++i) {
            if (m_r.u16(directory + 2 + EntrySize * i) == tag)
                return directory + 2 + EntrySize * i;
        }
        return -1;
    }
    bool saysWhere(qint64 directory) const
    {
        constexpr int Places = 34853;
        return entryOf(Places, directory) >= 0;
    }
    QByteArray turnAlone(qint64 directory) const
    {
        constexpr int Turn = 274;
        const qint64 turn = entryOf(Turn, directory);
        const bool isMotorola = m_tiff.startsWith("MM");
        const QByteArray head = isMotorola ? QByteArray("MM\0*\0\0\0\x8", 8) : QByteArray("II*\0\x8\0\0\0", 8), one = isMotorola ? QByteArray("\0\1", 2) : QByteArray("\1\0", 2);
        return head + (turn < 0 ? QByteArray(2, 0) : one + m_tiff.mid(int(turn), EntrySize)) + QByteArray(4, 0);
    }

    static constexpr int EntrySize = 12;
    /// Of photo programs: where it was taken, a small version of what they opened, what lies under what is seen. Of cameras: words of their own, with another small version.
    static constexpr int Unseen[] = { 700, 34377, 37724, 37500 };
    struct Piece {
        qint64 at, size;
    };
    /// The numbers of a tag.
    struct Values {
        qint64 at = 0;
        quint32 count = 0;
        int size = 0;
    };

    /// Pieces of honest files don't overlap; others could have us copy for ever.
    void add(qint64 at, qint64 size)
    {
        m_total += size;
        m_isGood = m_isGood && at + size <= m_r.size() && m_total <= m_r.size();
        if (m_isGood)
            m_pieces.push_back({ at, size });
    }
    qint64 number(const Values &values, quint32 i) const
    {
        return values.size == 2 ? m_r.u16(values.at + 2 * qint64(i)) : m_r.u32(values.at + 4 * qint64(i));
    }

    void addDirectory(qint64 directory)
    {
        enum Tag { StripPlaces = 273,
            StripSizes = 279,
            TilePlaces = 324,
            TileSizes = 325,
            Inner = 330,
            FirstOfOldJpeg = 512,
            LastOfOldJpeg = 521,
            Camera = 34665,
            Exchange = 40965 };
        static constexpr int sizes[] = { 0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4 };
        const int count = m_r.u16(directory);
        add(directory, 2 + EntrySize * count + 4);
        Values places, lengths;
        for (qint64 entry = directory + 2; m_isGood && entry < directory + 2 + EntrySize * count; entry += EntrySize) {
            const int tag = m_r.u16(entry), kind = m_r.u16(entry + 2);
            Values values { entry + 8, m_r.u32(entry + 4), kind < int(std::size(sizes)) ? sizes[kind] : 0 };
            if (const qint64 size = qint64(values.size) * values.count; size > 4) {
                values.at = m_r.u32(entry + 8);
                if (std::count(std::begin(Unseen), std::end(Unseen), tag))
                    m_emptied.push_back(entry);
                else
                    add(values.at, size);
            }
            const bool leadsOn = tag == Inner || tag == Camera || tag == Exchange; // not to where it was, mostly at home
            const bool isPlace = leadsOn || tag == StripPlaces || tag == StripSizes || tag == TilePlaces || tag == TileSizes;
            m_isGood = m_isGood && (!isPlace || values.size == 2 || values.size == 4); // of anything else, there may be any number in no room
            if (tag == StripPlaces || tag == TilePlaces)
                places = values;
            else if (tag == StripSizes || tag == TileSizes)
                lengths = values;
            for (quint32 i = 0; m_isGood && leadsOn && i < values.count; ++i)
                m_directories.push_back(number(values, i));
            m_isGood = m_isGood && (tag < FirstOfOldJpeg || tag > LastOfOldJpeg); // which lies about in many parts
        }
        m_isGood = m_isGood && places.count == lengths.count;
        for (quint32 i = 0; m_isGood && i < places.count; ++i) {
            add(number(places, i), number(lengths, i));
            m_isGood = m_isGood && (number(lengths, i) || !number(places, i)); // some leave decoders to guess it
        }
    }

    const QByteArray &m_tiff;
    const ByteReader m_r;
    std::vector<qint64> m_directories;
    std::vector<Piece> m_pieces;
    std::vector<qint64> m_emptied; ///< entries whose values stay behind
    qint64 m_total = 0;
    bool m_isGood = true;
};

}

/// Photo programs note a small version of what they opened, and leave it there when people cut something off.
static QByteArray withoutSmallVersion(const QByteArray &notes)
{
    constexpr int Signature = 14; // with its end
    const ByteReader r(notes, true);
    QByteArray kept = notes.left(Signature);
    for (qint64 at = Signature; r.has(at, "8BIM");) {
        const int kind = r.u16(at + 4);
        const qint64 name = at + 6, size = name + (r.u8(name) + 2) / 2 * 2, end = size + 4 + (qint64(r.u32(size)) + 1) / 2 * 2;
        if (kind != 0x0409 && kind != 0x040C)
            kept += notes.mid(int(at), int(end - at));
        at = end;
    }
    return kept;
}

/// Of a note in a photo, without what stands before all of them. Empty: nothing. Only those that decoders and people know: all others may hold the photo as it was taken.
static QByteArray seenPartOfNote(quint8 kind, const QByteArray &note)
{
    enum : quint8 { OfFormat = 0xE0, OfCamera = 0xE1, OfColors = 0xE2, OfProgram = 0xED, OfInks = 0xEE, Remark = 0xFE };
    constexpr int Mark = 6, Plain = 14; // without the small version that it may bring, whose width and height come last
    if (kind == Remark)
        return tellsPlace(note) ? QByteArray() : note;
    if (kind == OfInks || (kind == OfColors && note.startsWith("ICC_PROFILE")))
        return note;
    if (kind == OfFormat && note.startsWith("JFIF"))
        return note.size() > Plain ? note.left(Plain - 2) + QByteArray(2, 0) : note;
    if (kind == OfProgram && note.startsWith("Photoshop 3.0"))
        return withoutSmallVersion(note);
    if (kind == OfCamera && note.startsWith("http://ns.adobe.com/xap/"))
        return note.contains("xmpGImg:image") || tellsPlace(note) ? QByteArray() : note;
    if (kind != OfCamera || !note.startsWith("Exif"))
        return {};
    const QByteArray first = FirstPage(note.mid(Mark)).takeNotes();
    return first.isEmpty() ? note : note.left(Mark) + first;
}

/// Up to its end. Cameras note a small version of what they took as a second page, and tools that crop the photo leave it there.
static QByteArray seenPartsOfJpeg(const QByteArray &jpeg)
{
    constexpr quint8 FirstNote = 0xE0, LastNote = 0xEF, Remark = 0xFE, End = 0xD9;
    constexpr int Frame = 4; // mark and size
    const ByteReader r(jpeg, true);
    QByteArray seen;
    qint64 done = 0;
    for (qint64 at = 0, next = 0; at >= 0; at = next) {
        const quint8 kind = r.u8(at + 1);
        if (kind == End)
            return seen + jpeg.mid(int(done), int(at + 2 - done));
        next = nextJpegPart(jpeg, at);
        if (kind != Remark && (kind < FirstNote || kind > LastNote))
            continue;
        const QByteArray note = jpeg.mid(int(at + Frame), std::max<int>(2, r.u16(at + 2)) - 2), part = seenPartOfNote(kind, note);
        if (part == note)
            continue;
        seen += jpeg.mid(int(done), int(at - done));
        done = next < 0 ? jpeg.size() : next; // with what is left of notes that are longer than they say
        const int size = part.size() + 2;
        if (!part.isEmpty())
            seen += jpeg.mid(int(at), 2) + char(size >> 8) + char(size & 0xFF) + part;
    }
    return seen + jpeg.mid(int(done));
}

/// Up to its end. Photos that programs turned into drawings keep what the camera noted.
static QByteArray seenPartsOfPng(const QByteArray &png)
{
    constexpr int Signature = 8, Head = 8, Frame = 12; // length and name, and with the checksum
    const ByteReader r(png, true);
    const qint64 end = std::min(endOfPng(png), qint64(png.size()));
    QByteArray seen;
    qint64 done = 0;
    for (qint64 at = Signature, next; at < end; at = next) {
        next = at + Frame + r.u32(at);
        const bool isNote = r.has(at + 4, "eXIf");
        if (next > end || !(isNote || r.has(at + 4, "caBX") || r.has(at + 4, "iTXt") || r.has(at + 4, "tEXt") || r.has(at + 4, "zTXt")))
            continue;
        QByteArray old = png.mid(int(at + Head), int(next - at - Frame));
        if (isNote && old.startsWith("Exif"))
            old.remove(0, 6); // as in photos, by mistake
        static const QByteArray packed[] = { "Raw profile type exif", "Raw profile type xmp", "Raw profile type APP1", QByteArray("XML:com.adobe.xmp\0\1", 19) };
        const bool isPacked = std::any_of(std::begin(packed), std::end(packed), [&old](const QByteArray &start) { return old.startsWith(start); });
        constexpr int Remark = 2000; // drawing programs put all pages of a plan beside the one that is seen
        const bool isMore = isPacked || tellsPlace(old) || (old.size() > Remark && !old.startsWith("Raw profile type icc"));
        const QByteArray first = isNote ? FirstPage(old).takeNotes() : isMore ? QByteArray() : old;
        if (first == old)
            continue;
        seen += png.mid(int(done), int(at - done));
        done = next;
        if (first.isEmpty())
            continue;
        const QByteArray part = "eXIf" + first;
        QByteArray length(4, 0), checksum(4, 0);
        qToBigEndian(quint32(first.size()), length.data());
        qToBigEndian(zbase::checksumOf(part), checksum.data());
        seen += length + part + checksum;
    }
    return done || end < png.size() ? seen + png.mid(int(done), int(end - done)) : png;
}

/// Drawing programs note where people keep their files, and put all pages of a plan beside the one that is seen.
static QByteArray withoutNotes(const QByteArray &svg)
{
    static const QString note = QStringLiteral("\\s(?:(?:inkscape:export-filename|sodipodi:(?:absref|docbase)|stRef:filePath)\\s*=\\s*(?:\"[^\"]*\"|'[^']*')|(?:xlink:)?href\\s*=\\s*(?:\"%1[^\"]*\"|'%1[^']*')|content\\s*=\\s*\"&lt;mxfile[^\"]*\")"
                                               "|<!-- payload-start -->[^<]*<!-- payload-end -->|<stRef:filePath>[^<]*</stRef:filePath>")
                                    .arg(QLatin1String("(?!\\s*(?:[#&]|data:|https?:))")); // nobody sees the files that it names
    // Lessons show markup as their words.
    static const QString others = QStringLiteral("|(?:<!--.*?(?:-->|\\z)|<!\\[CDATA\\[.*?(?:\\]\\]>|\\z)|\"[^\"]*\"|'[^']*'|>[^<]*)(*SKIP)(*FAIL)");
    static const QRegularExpression unseen(note + others, QRegularExpression::DotMatchesEverythingOption);
    const QString text = QString::fromLatin1(svg.constData(), svg.size()); // byte by byte, whatever its letters are
    return text.contains(unseen) ? QString(text).remove(unseen).toLatin1() : svg;
}

/// Drawings hold photos as text, in lines of any length.
static QByteArray withSeenPhotos(const QByteArray &svg)
{
    static const QByteArray start = ";base64,";
    static const QRegularExpression breaks(QStringLiteral("\\s|&#(?:x0*[9AaDd]|0*(?:9|10|13));"));
    QByteArray seen;
    int done = 0;
    for (int at = svg.indexOf(start), end; at >= 0; at = svg.indexOf(start, end)) {
        at += start.size();
        end = int(std::find_if(svg.begin() + at, svg.end(), [](char letter) { return std::strchr("\"'()<>", letter); }) - svg.begin());
        const auto photo = QByteArray::fromBase64Encoding(QString::fromLatin1(svg.mid(at, end - at)).remove(breaks).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
        const QByteArray part = photo ? withoutUnseenParts(*photo) : QByteArray();
        if (part.isEmpty() || part == *photo)
            continue;
        seen += svg.mid(done, at - done) + part.toBase64();
        done = end;
    }
    return done ? seen + svg.mid(done) : svg;
}

/// Photos lie in metafiles as they are. These name their pieces by place, so what nobody sees of a photo becomes empty there.
static QByteArray withEmptyNotes(const QByteArray &metafile)
{
    constexpr quint8 OfCamera = 0xE1;
    QByteArray seen = metafile;
    const ByteReader r(seen, true);
    for (const char *name : { "Exif", "http://ns.adobe.com/xap/" }) {
        for (int at = seen.indexOf(name), next; at >= 0; at = seen.indexOf(name, next)) {
            next = at + 1;
            const int size = std::min(r.u16(at - 2) - 2, seen.size() - at);
            if (r.u8(at - 4) != 0xFF || r.u8(at - 3) != OfCamera || size <= 0)
                continue;
            seen.replace(at, size, seenPartOfNote(OfCamera, seen.mid(at, size)).leftJustified(size, '\0', true));
            next = at + size;
        }
    }
    return seen;
}

QByteArray withoutUnseenParts(const QByteArray &picture)
{
    const QByteArray format = readImageHeader(picture).format;
    if (format == "tiff")
        return FirstPage(picture).take();
    if (format == "jpeg")
        return seenPartsOfJpeg(picture);
    if (format == "png")
        return seenPartsOfPng(picture);
    if (format == "svg")
        return withoutNotes(withSeenPhotos(picture));
    if (format == "emf" || format == "wmf")
        return withEmptyNotes(picture);
    return format == "gif" ? seenPartsOfGif(picture) : picture;
}

}
