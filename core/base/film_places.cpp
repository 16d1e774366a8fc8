/*
 * Takes coordinates out of an MP4-style film without moving a byte: the answer is a source that
 * overwrites them whenever it is read. withoutPlaces fetches the "moov" atom, directly or by
 * streaming where the film can't be read from the middle, and gathers ranges from it: coordinates
 * as text, "loci" atoms, and the samples of tracks that waysIn picks out. The ranges are then
 * sorted and freed of overlaps, which the search in WithoutNumbers::blanked relies on. Places in
 * them count from the beginning of the film, not of the atom.
 */
#include "core/base/film_places.h"

#include <QRegularExpression>
#include <QtEndian>

#include <algorithm>
#include <initializer_list>
#include <utility>
#include <vector>

namespace zbase {

namespace {

struct Range {
    int64_t place;
    int64_t size;
    bool isText; ///< else all of it is numbers
};

/// As long as the other one, so that all else stays where it is.
class WithoutNumbers final : public ByteSource {
public:
    WithoutNumbers(ByteSourcePtr film, std::vector<Range> ranges)
        : m_film(std::move(film))
        , m_ranges(std::move(ranges))
        , m_checksum(0)
    {
        // Reads the whole film once, because the checksum must be that of the changed bytes.
        // copyTo already uses m_film and m_ranges, so both have to be set before this.
        m_isWhole = copyTo([this](const QByteArray &piece) {
            m_checksum = checksumOf(piece, m_checksum);
            return true;
        });
    }
    bool isWhole() const { return m_isWhole; }
    int64_t size() const override { return m_film->size(); }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return blanked(m_film->read(), 0); }
    QByteArray readFrom(int64_t place, int64_t count) const override { return blanked(m_film->readFrom(place, count), place); }
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
    {
        int64_t place = 0;
        return m_film->copyTo([&](const QByteArray &piece) {
            const int64_t begin = std::exchange(place, place + piece.size());
            return take(blanked(piece, begin));
        });
    }
    QString name() const override { return m_film->name(); }

private:
    QByteArray blanked(QByteArray bytes, int64_t begin) const
    {
        // Finds the first range that ends behind begin. That works only while the ranges are
        // sorted and don't overlap, since only then do their ends rise too.
        auto range = std::lower_bound(m_ranges.begin(), m_ranges.end(), begin, [](const Range &each, int64_t place) { return each.place + each.size <= place; });
        for (; range != m_ranges.end() && range->place < begin + bytes.size(); ++range) {
            // The range cut to these bytes and counted from their start: for 50 bytes from 100 and
            // a range of 30 at 90, first is 0 and end is 20.
            const int64_t first = std::max(range->place - begin, int64_t(0)), end = std::min(range->place - begin + range->size, int64_t(bytes.size()));
            for (int64_t at = first; at < end; ++at) {
                // Text keeps its signs, dots and length: "+12.34" becomes "+00.00".
                if (!range->isText)
                    bytes[int(at)] = 0;
                else if (bytes.at(int(at)) >= '0' && bytes.at(int(at)) <= '9')
                    bytes[int(at)] = '0';
            }
        }
        return bytes;
    }

    const ByteSourcePtr m_film;
    const std::vector<Range> m_ranges;
    uint32_t m_checksum;
    bool m_isWhole;
};

/// What a film says of itself, and where.
struct Description {
    int64_t place = 0;
    QByteArray bytes {};
};

constexpr int HeadSize = 16, MostAtoms = 1000;

/// 0 where none begins.
int64_t atomSize(const QByteArray &head, int64_t left)
{
    // An atom begins with its size in four big-endian bytes, then its name; a size of 1 says that
    // the real one follows in eight bytes behind the name. Sizes count the head too, so less than
    // 8 is refused, as is one that reaches past the film.
    const int64_t said = head.size() < HeadSize ? 0 : qFromBigEndian<quint32>(head.constData()), size = said == 1 ? qFromBigEndian<qint64>(head.constData() + 8) : said;
    return size < 8 || size > left ? 0 : size;
}

int lengthOfDescription(const QByteArray &head, int64_t size)
{
    // Bounds the memory that a film can ask for by its own word.
    constexpr int64_t Longest = 64 << 20;
    return head.mid(4, 4) == "moov" ? int(std::min(size, Longest)) : 0;
}

Description descriptionIn(const ByteSource &film)
{
    int64_t at = 0;
    for (int i = 0; i < MostAtoms; ++i) {
        const QByteArray head = film.readFrom(at, HeadSize);
        const int64_t size = atomSize(head, film.size() - at);
        if (!size)
            break;
        if (const int length = lengthOfDescription(head, size))
            return { at, film.readFrom(at, length) };
        at += size;
    }
    return {};
}

/// The same for one that lies packed, and can only be had from its beginning.
Description descriptionInPacked(const ByteSource &film)
{
    Description found;
    QByteArray held;
    int64_t begin = 0, at = 0; // of what is held, and of the next atom
    int atoms = 0;
    film.copyTo([&](const QByteArray &piece) {
        held += piece;
        while (true) {
            // Drops what belongs to atoms already passed over. With 1000 bytes held from 0 and the
            // next atom at 5000, all 1000 go, begin becomes 1000 and the next piece is awaited, so
            // a big atom of pictures isn't gathered in memory.
            const int passed = int(std::min<int64_t>(at - begin, held.size()));
            held.remove(0, passed);
            begin += passed;
            if (begin < at || held.size() < HeadSize)
                return true;
            const int64_t size = atomSize(held, film.size() - at);
            if (!size || ++atoms > MostAtoms)
                return false;
            if (const int length = lengthOfDescription(held, size)) {
                // Until the description is there in full, held keeps growing and true asks for
                // more; after that, false ends the reading.
                if (held.size() >= length)
                    found = { at, held.left(length) };
                return held.size() < length;
            }
            at += size;
        }
    });
    return found;
}

/// An atom of the description without its head.
struct Atom {
    // Points into the bytes of the description and owns nothing, so those must outlive the Atom.
    const char *begin = nullptr;
    int size = 0;

    // 0 past the end lets callers ask for fields of a missing or shortened table without a check
    // of their own.
    uint32_t number(int64_t at) const { return at >= 0 && at + 4 <= size ? qFromBigEndian<quint32>(begin + at) : 0; }
    QByteArray name(int at) const { return at + 4 <= size ? QByteArray(begin + at, 4) : QByteArray(); }
    std::vector<Atom> all(const char *wanted) const
    {
        constexpr int Head = 8;
        std::vector<Atom> found;
        for (int at = 0; at + Head <= size;) {
            const uint32_t length = number(at);
            // A length of 0 would stall the walk, and one beyond the rest would lead out of the
            // atom. What was found before it still counts.
            if (length < Head || length > uint32_t(size - at))
                break;
            if (name(at + 4) == wanted)
                found.push_back({ begin + at + Head, int(length) - Head });
            at += int(length);
        }
        return found;
    }
    Atom inside(std::initializer_list<const char *> way) const
    {
        Atom atom = *this;
        for (const char *name : way) {
            const std::vector<Atom> next = atom.all(name);
            // A missing child gives an empty Atom, in which the further names find nothing either.
            atom = next.empty() ? Atom() : next.front();
        }
        return atom;
    }
};

/// Where the samples of a track lie, those side by side as one.
std::vector<Range> samplesOf(const Atom &table, int64_t end)
{
    constexpr int First = 8, Entry = 12; // behind the version and the count
    constexpr size_t Most = 1 << 18; // of hours
    // No table lists the ranges directly: "stco" or "co64" give the place of each chunk, "stsc"
    // how many samples it has, and "stsz" how long they are. Together they make one range per
    // chunk.
    const Atom sizes = table.inside({ "stsz" }), runs = table.inside({ "stsc" }), near = table.inside({ "stco" }), far = table.inside({ "co64" });
    const Atom &places = near.begin ? near : far;
    const int width = near.begin ? 4 : 8;
    // The count that a table states, but no more than its bytes have room for.
    const auto count = [=](const Atom &all, int each) { return std::min(all.number(4), uint32_t(std::max(all.size - First, 0) / each)); };
    const uint32_t usual = sizes.number(4), samples = sizes.number(8), chunks = count(places, width), changes = count(runs, Entry);
    std::vector<Range> found;
    uint32_t sample = 0, run = 0;
    for (uint32_t chunk = 0; chunk < chunks && sample < samples && found.size() < Most; ++chunk) {
        // An entry holds from its first chunk, counted from 1, until that of the next entry. With
        // entries for chunks 1 and 4, chunk 3 here is the fourth and moves run on to the second
        // entry.
        while (run + 1 < changes && runs.number(First + int64_t(run + 1) * Entry) <= chunk + 1)
            ++run;
        const int64_t at = First + int64_t(chunk) * width, place = near.begin ? places.number(at) : int64_t(places.number(at)) << 32 | places.number(at + 4);
        // Taking the smaller number before adding keeps last within samples and the sum from
        // overflowing.
        const uint32_t last = sample + std::min(runs.number(First + int64_t(run) * Entry + 4), samples - sample);
        uint64_t size = usual ? uint64_t(last - sample) * usual : 0;
        for (; !usual && sample < last && Entry + int64_t(sample) * 4 < sizes.size; ++sample)
            size += sizes.number(Entry + int64_t(sample) * 4);
        sample = last;
        // Compared with end - place, since place + size could overflow.
        if (place >= 0 && size > 0 && place < end && size <= uint64_t(end - place))
            found.push_back({ place, int64_t(size), false });
    }
    return found;
}

struct Track {
    bool isText;
    std::vector<Range> samples;
    QByteArray beginning {};
};

// Each track must have at least one range, since front() of an empty list is undefined; waysIn
// sees to that.
void readBeginnings(const ByteSource &film, std::vector<Track> &tracks)
{
    static constexpr int64_t Longest = 1 << 16;
    const auto sizeOf = [](const Track &track) { return int(std::min(track.samples.front().size, Longest)); };
    for (Track &track : tracks)
        track.beginning = film.readFrom(track.samples.front().place, sizeOf(track));
    if (tracks.empty() || !tracks.front().beginning.isEmpty())
        return;
    int64_t at = 0; // it lies packed
    film.copyTo([&](const QByteArray &piece) {
        const int64_t begin = std::exchange(at, at + piece.size());
        bool isRead = true;
        for (Track &track : tracks) {
            const int64_t place = track.samples.front().place;
            // Collects across pieces: for 50 bytes at 100 and pieces of 120, the first piece gives
            // its last 20 and the second its first 30.
            if (at > place)
                track.beginning += piece.mid(int(std::max<int64_t>(place - begin, 0)), sizeOf(track) - track.beginning.size());
            isRead = isRead && track.beginning.size() == sizeOf(track);
        }
        return !isRead;
    });
}

/// Drones and cameras note the way they took beside the pictures: as numbers that nobody sees, or as subtitles.
std::vector<Range> waysIn(const ByteSource &film, const QByteArray &description)
{
    // Tracks of the first kinds are skipped, and those of the second must show a coordinate in
    // their text; other kinds are taken for numbers.
    static const QList<QByteArray> shown { "vide", "soun", "auxv", "pict", "tmcd", "hint", "odsm", "sdsm", "subp" }, texts { "text", "sbtl", "subt", "clcp" };
    static const QRegularExpression place(QStringLiteral("\\b(GPS|HOME) ?\\((-?[\\d.]+|n/a) ?,|\\blatitude ?[:=] ?-?\\d+\\.\\d"), QRegularExpression::CaseInsensitiveOption);
    constexpr int Kind = 8;
    constexpr size_t Most = 20;
    std::vector<Track> tracks;
    for (const Atom &track : Atom { description.constData(), description.size() }.inside({ "moov" }).all("trak")) {
        const QByteArray kind = track.inside({ "mdia", "hdlr" }).name(Kind);
        if (kind.isEmpty() || shown.contains(kind) || tracks.size() == Most)
            continue;
        if (std::vector<Range> samples = samplesOf(track.inside({ "mdia", "minf", "stbl" }), film.size()); !samples.empty())
            tracks.push_back({ texts.contains(kind), std::move(samples) });
    }
    readBeginnings(film, tracks);
    std::vector<Range> found;
    for (const Track &track : tracks) {
        // Zeros are what blanking leaves behind, so a track that was blanked before isn't taken up
        // again. An empty beginning counts as blank too.
        const bool isBlank = track.beginning.count('\0') == track.beginning.size();
        if (!isBlank && (!track.isText || QString::fromLatin1(track.beginning).contains(place)))
            found.insert(found.end(), track.samples.begin(), track.samples.end());
    }
    return found;
}

}

ByteSourcePtr withoutPlaces(const ByteSourcePtr &film)
{
    const Description description = !film ? Description() : film->readFrom(0, 1).isEmpty() ? descriptionInPacked(*film) : descriptionIn(*film);
    const QByteArray &bytes = description.bytes;
    static const QRegularExpression place(QStringLiteral("[+-]\\d{2}\\.\\d{2,}[+-]\\d{3}\\.\\d{2,}(?:[+-]\\d+(?:\\.\\d+)?)?|GPSL(?:at|ong)itude\\W{1,3}\\d[^\"'<]{0,24}"));
    std::vector<Range> found = film ? waysIn(*film, bytes) : std::vector<Range>();
    // Latin-1 makes one character of each byte, so capturedStart is also the offset in bytes.
    auto places = place.globalMatch(QString::fromLatin1(bytes.constData(), bytes.size())); // with all zeros
    while (places.hasNext()) {
        const QRegularExpressionMatch match = places.next();
        const QString digits = match.captured();
        if (std::any_of(digits.begin(), digits.end(), [](QChar each) { return each > QLatin1Char('0') && each <= QLatin1Char('9'); }))
            found.push_back({ description.place + match.capturedStart(), int(match.capturedLength()), true });
    }
    // Older phones write numbers, and the name of the place.
    constexpr int Head = 8, Name = 4;
    // The size lies in the four bytes before the name and counts both. With 30 there, the 22 bytes
    // behind the name are blanked, unless all of them are zero already.
    for (int at = bytes.indexOf("loci"); at >= Name; at = bytes.indexOf("loci", at + Name)) {
        const int64_t size = qFromBigEndian<quint32>(bytes.constData() + at - Name);
        const bool isThere = size > Head && size <= bytes.size() - at + Name;
        if (isThere && bytes.mid(at + Name, int(size) - Head).count('\0') < size - Head)
            found.push_back({ description.place + at + Name, int(size) - Head, false });
    }
    if (found.empty())
        return film;
    std::sort(found.begin(), found.end(), [](const Range &a, const Range &b) { return a.place < b.place; });
    // Each byte once: a stranger's film may name all of itself a hundred thousand times.
    int64_t end = 0;
    for (Range &range : found) {
        // No range starts before the furthest end so far. After 20 bytes at 10, a range of 5 at 12
        // shrinks to 0 and is erased below, and one of 30 at 15 becomes 15 at 30.
        const int64_t begin = std::clamp(end, range.place, range.place + range.size);
        range.size -= begin - std::exchange(range.place, begin);
        end = std::max(end, begin + range.size);
    }
    found.erase(std::remove_if(found.begin(), found.end(), [](const Range &range) { return !range.size; }), found.end());
    const auto blank = std::make_shared<WithoutNumbers>(film, std::move(found));
    // Null where the film couldn't be read to its end, so callers must tell this from getting the
    // film itself back.
    return blank->isWhole() ? blank : nullptr;
}

}
