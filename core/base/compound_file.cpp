/*
 * Reads and writes compound files, which keep a tree of storages and streams in chained sectors
 * like a small disk. Reading takes the header, the table of sectors, the directory and the small
 * streams, in this order, and then builds the tree; damaged files give what can still be had,
 * within limits that end loops. Writing lays out the streams first and the tables behind them, and
 * fills in the header last, since it says where they begin. A short stream can also be changed in
 * place, but only where the tables are whole on the way.
 */
#include "core/base/compound_file.h"

#include <QBuffer>
#include <QFileDevice>
#include <QtEndian>

#include <climits>
#include <map>
#include <numeric>

#include <unistd.h>

namespace {

const QByteArray kMagic = QByteArray::fromHex("d0cf11e0a1b11ae1");

// Numbers from MapSector up are marks and no places, so a chain goes on only while next <
// MapSector.
constexpr uint32_t EndOfChain = 0xFFFFFFFE, FreeSector = 0xFFFFFFFF, TableSector = 0xFFFFFFFD, MapSector = 0xFFFFFFFC;
constexpr uint32_t NoEntry = 0xFFFFFFFF;
// The map fills the header to its end: 76 + 109 * 4 = 512.
constexpr int HeaderSize = 512, EntrySize = 128, MapInHeader = 109, SmallSectorSize = 64;
// Streams below this size lie in sectors of 64 bytes within the root's stream; one of exactly 4096
// bytes has ordinary sectors.
constexpr uint32_t SmallStreamLimit = 4096;
// readEntry and readChildren call each other; this keeps a damaged file from using up the stack.
constexpr int DeepestStorage = 100;
enum EntryKind : uint8_t { KindStorage = 1, KindStream = 2, KindRoot = 5 };

template <class T>
T get(const char *at)
{
    return qFromLittleEndian<T>(at);
}
template <class T>
void put(char *at, T value)
{
    qToLittleEndian<T>(value, at);
}

CLSID getClass(const char *at)
{
    CLSID id { get<uint32_t>(at), get<uint16_t>(at + 4), get<uint16_t>(at + 6), {} };
    std::memcpy(id.Data4, at + 8, 8);
    return id;
}

void putClass(char *at, const CLSID &id)
{
    put(at, id.Data1);
    put(at + 4, id.Data2);
    put(at + 6, id.Data3);
    std::memcpy(at + 8, id.Data4, 8);
}

/// Shorter names come first, then upper-case letters decide.
bool nameBefore(const QString &a, const QString &b)
{
    // So "Z" stands before "AA". Programs search the written tree by this order, so children must
    // be sorted by it before they are linked.
    if (a.size() != b.size())
        return a.size() < b.size();
    for (int i = 0; i < a.size(); ++i) {
        const QChar x = a[i].toUpper(), y = b[i].toUpper();
        if (x != y)
            return x < y;
    }
    return false;
}

// What has to be known to change a stream in place. 100 bytes take two sectors, which leaves room
// for 128. Without sectors the room is 0, which the caller takes as a refusal.
struct SmallStreamPlace {
    int64_t size = 0, sizeAt = -1; ///< and where the file says so
    std::vector<int64_t> sectors {}; ///< each a whole one

    int64_t room() const { return int64_t(sectors.size()) * SmallSectorSize; }
};

// Good for one file: the tables are loaded first, and the other methods work on them. The budget
// shrinks with each chain that is read, so streams that share sectors can't grow far beyond the
// file.
class Reader {
public:
    Reader(QIODevice *file, const QString &unread)
        : m_file(file)
        , m_unread(unread)
        , m_size(file->size())
        // No sector belongs to two streams, so a file can't hold more than itself, once in each sector size.
        , m_budget(m_size * 2)
    {
    }

    std::shared_ptr<StorageEntry> read()
    {
        if (!readTables())
            return nullptr;
        // One mark for each entry. The root is marked at once, so no damaged link can make it a
        // child of its own.
        m_seen.resize(size_t(m_directory.size()) / EntrySize);
        m_seen[0] = true;
        auto root = readEntry(0, 0);
        root->isStorage = true;
        return root;
    }

    // Tries each sector of the file as the start of a stream, without the directory, so it also
    // works when that is lost. The length is unknown then: the result has whole sectors, with
    // whatever fills the last one.
    QByteArray find(const std::function<bool(const QByteArray &)> &isWanted)
    {
        QByteArray start;
        for (uint32_t number = 0; number || readHeader(); ++number) {
            start.clear();
            append(start, number, m_sectorSize);
            if (start.isEmpty())
                break;
            if (isWanted(start))
                return chain(number, INT_MAX);
        }
        return {};
    }

    bool isCutOff() const { return m_isCutOff; }

    /// The only short stream of that name. Without pieces where there is none, or the file is damaged anywhere on the way.
    SmallStreamPlace placeOf(const QString &name)
    {
        // Two streams of one name leave it open which is meant, so both are refused.
        const auto found = readTables() ? streamsNamed(name) : std::vector<uint32_t>();
        const char *entry = found.size() == 1 ? entryAt(found.front()) : nullptr;
        if (!entry || sizeOf(entry) >= SmallStreamLimit)
            return {};
        const auto directory = placesOf(get<uint32_t>(m_header.constData() + 48), m_directory.size());
        // The size field's offset in the directory is turned into its place in the file, as the
        // directory may be scattered.
        SmallStreamPlace place { sizeOf(entry), placeIn(directory, entry + 120 - m_directory.constData()) };
        uint32_t end = 0;
        const auto smallOnes = placesOf(get<uint32_t>(m_directory.constData() + 116), m_smallStream.size());
        place.sectors = smallPlacesOf(entry, smallOnes, &end);
        // Whole means that the size field was found, the sectors suffice, the chain ends exactly
        // behind them and no other stream uses these bytes.
        const bool isWhole = place.sizeAt >= 0 && place.size <= place.room() && end == EndOfChain && !isShared(place, entry, smallOnes);
        // Asked last, because the walks above may still set m_isGuess.
        return isWhole && !m_isCutOff && !m_isGuess ? place : SmallStreamPlace();
    }

private:
    using Pieces = std::vector<std::pair<int64_t, int64_t>>; ///< of the file: where they begin, and their sizes

    bool readHeader()
    {
        m_header = m_file->seek(0) ? m_file->read(HeaderSize) : QByteArray();
        if (m_header.size() < HeaderSize || !isCompoundFile(m_header))
            return false;
        // Only sectors of 512 and 4096 bytes are taken. The larger ones come with sizes of 64
        // bits.
        const int shift = get<uint16_t>(m_header.constData() + 30);
        if (shift != 9 && shift != 12)
            return false;
        m_sectorSize = 1 << shift;
        m_wideSizes = shift == 12;
        readTable();
        return true;
    }

    /// The header, the directory and the short streams.
    bool readTables()
    {
        if (!readHeader())
            return false;
        constexpr int64_t MostEntries = 1 << 17; // a damaged table leads on for as long as the file
        // The length isn't known, so the chain is followed to its end or to 131072 entries, which
        // are 16 MiB.
        m_directory = chain(get<uint32_t>(m_header.constData() + 48), MostEntries * EntrySize);
        if (m_directory.size() < EntrySize)
            return false;
        m_smallStream = chain(get<uint32_t>(m_directory.constData() + 116), sizeOf(m_directory.constData()));
        // One number for each 64 bytes, and one to spare: 6400 bytes of small streams need 101
        // numbers, or 404 bytes.
        const QByteArray smallTable = chain(get<uint32_t>(m_header.constData() + 60), (int64_t(m_smallStream.size()) / SmallSectorSize + 1) * 4);
        m_smallTable.resize(size_t(smallTable.size()) / 4);
        for (size_t i = 0; i < m_smallTable.size(); ++i)
            m_smallTable[i] = get<uint32_t>(smallTable.constData() + i * 4);
        return true;
    }

    static QString nameOf(const char *entry)
    {
        QString name;
        // The field counts bytes with the closing zero: 22 gives 22 / 2 - 1 = 10 letters. A
        // damaged length is held within 0 to 31.
        const int letters = std::clamp(get<uint16_t>(entry + 64) / 2 - 1, 0, 31);
        for (int i = 0; i < letters; ++i)
            name += QChar(get<uint16_t>(entry + i * 2));
        return name;
    }

    // Goes over the directory as a list and not as a tree, so entries that no storage links to
    // count too. Letters must match in case.
    std::vector<uint32_t> streamsNamed(const QString &name) const
    {
        std::vector<uint32_t> found;
        for (uint32_t i = 0; (i + 1) * size_t(EntrySize) <= size_t(m_directory.size()); ++i) {
            const char *entry = entryAt(i);
            if (entry[66] == KindStream && nameOf(entry) == name)
                found.push_back(i);
        }
        return found;
    }

    const char *entryAt(uint32_t index) const { return m_directory.constData() + size_t(index) * EntrySize; }

    /// Of the sectors that a short stream needs. end: what its chain has behind them.
    std::vector<int64_t> smallPlacesOf(const char *entry, const Pieces &smallOnes, uint32_t *end) const
    {
        std::vector<int64_t> places;
        *end = get<uint32_t>(entry + 116);
        // 100 bytes take two rounds, with 100 and 36 left. The size ends the loop even where the
        // chain is a ring.
        for (int64_t rest = sizeOf(entry); rest > 0 && *end < m_smallTable.size(); rest -= SmallSectorSize) {
            places.push_back(placeIn(smallOnes, int64_t(*end) * SmallSectorSize));
            *end = m_smallTable[*end];
        }
        return places;
    }

    /// Damaged tables may lead several streams to the same bytes.
    bool isShared(const SmallStreamPlace &place, const char *owner, const Pieces &smallOnes) const
    {
        int64_t all = 0;
        for (uint32_t i = 0; (i + 1) * size_t(EntrySize) <= size_t(m_directory.size()); ++i) {
            const char *entry = entryAt(i);
            if (entry == owner || entry[66] != KindStream)
                continue;
            all += sizeOf(entry);
            // More bytes than the file has can't all have places of their own. This also limits
            // the work on damaged directories.
            if (all > m_size)
                return true;
            Pieces pieces;
            uint32_t end = 0;
            if (sizeOf(entry) >= SmallStreamLimit)
                pieces = placesOf(get<uint32_t>(entry + 116), sizeOf(entry));
            else
                for (const int64_t at : smallPlacesOf(entry, smallOnes, &end))
                    pieces.emplace_back(at, SmallSectorSize);
            for (const auto &[at, size] : pieces) {
                // A byte without a place counts as shared, so the change is refused.
                const auto isIn = [from = at, to = at + size](int64_t byte) { return byte < 0 || (byte >= from && byte < to); };
                if (isIn(place.sizeAt) || std::any_of(place.sectors.begin(), place.sectors.end(), isIn))
                    return true;
            }
        }
        return false;
    }

    /// Where a byte of a stream lies in the file; -1 when it lies nowhere.
    static int64_t placeIn(const Pieces &pieces, int64_t offset)
    {
        // With pieces of 1024 bytes at 512 and 512 bytes at 4096, offset 1100 is 76 into the
        // second: 4172.
        for (const auto &[at, size] : pieces) {
            if (offset < size)
                return at + offset;
            offset -= size;
        }
        return -1;
    }

    /// Sectors that follow each other in the file, as far as they are there. Their numbers begin behind the header.
    bool append(QByteArray &to, uint32_t first, int64_t size) const
    {
        // The header takes the place of one sector: with 512 bytes, sector 0 begins at 512 and
        // sector 2 at 1536.
        const int64_t at = (int64_t(first) + 1) * m_sectorSize, there = std::min(size, m_size - at);
        if (there <= 0 || !m_file->seek(at))
            return false;
        const int before = to.size();
        to.resize(before + int(there));
        const int64_t got = m_file->read(to.data() + before, there);
        to.resize(before + int(std::max<int64_t>(got, 0)));
        return got == size;
    }
    /// Null when the file ends before.
    QByteArray sector(uint32_t number) const
    {
        QByteArray bytes;
        return append(bytes, number, m_sectorSize) ? bytes : QByteArray();
    }

    void readTable()
    {
        // No file needs more links than it has sectors. The limit ends a ring of map sectors.
        const size_t mostSectors = size_t(m_size / m_sectorSize);
        std::vector<uint32_t> places; // of the table's own sectors
        for (int i = 0; i < MapInHeader; ++i)
            places.push_back(get<uint32_t>(m_header.constData() + 76 + i * 4));
        uint32_t next = get<uint32_t>(m_header.constData() + 68);
        for (size_t count = 0; next < MapSector && count < mostSectors; ++count) {
            const QByteArray map = sector(next);
            if (map.isEmpty())
                break;
            // The last four bytes of a map sector aren't a place but the number of the next map
            // sector.
            for (int i = 0; i + 4 < m_sectorSize; i += 4)
                places.push_back(get<uint32_t>(map.constData() + i));
            next = get<uint32_t>(map.constData() + m_sectorSize - 4);
        }
        places.erase(std::remove_if(places.begin(), places.end(), [](uint32_t number) { return number >= MapSector; }), places.end());
        for (size_t i = 0; i < places.size() && m_table.size() <= mostSectors;) {
            constexpr size_t AtOnce = 1024;
            size_t behind = i + 1;
            // Neighbours are read in one go, 1024 at most, which saves a seek for each.
            while (behind < places.size() && behind - i < AtOnce && places[behind] == places[behind - 1] + 1)
                ++behind;
            QByteArray numbers;
            const int whole = int(behind - i) * m_sectorSize;
            append(numbers, places[i], whole);
            m_isCutOff = m_isCutOff || whole - numbers.size() >= m_sectorSize;
            // What is missing keeps its place, for the sake of what follows.
            numbers.truncate(numbers.size() & ~3);
            // Filled with 0xFF, missing links read as FreeSector, and behind() then guesses the
            // next sector.
            numbers.append(whole - numbers.size(), char(0xFF));
            for (int at = 0; at < whole && m_table.size() <= mostSectors; at += m_sectorSize) {
                for (int k = 0; k < m_sectorSize; k += 4)
                    m_table.push_back(get<uint32_t>(numbers.constData() + at + k));
            }
            i = behind;
        }
    }

    // Follows a link. Sector 7 with FreeSector as its link leads to 8, and the guess is remembered
    // so that placeOf refuses the file. Beyond the table every chain ends.
    uint32_t behind(uint32_t sector) const
    {
        const uint32_t link = sector < m_table.size() ? m_table[sector] : EndOfChain;
        // Where the table is damaged, the next sector is the best guess: most streams lie in one piece.
        if (link < m_table.size() || link == EndOfChain)
            return link;
        m_isGuess = true;
        return sector + 1;
    }

    /// Sectors that follow each other are taken together. `take` says whether they are there.
    void eachPiece(uint32_t first, int64_t size, const std::function<bool(uint32_t start, int64_t count)> &take) const
    {
        size_t steps = 0;
        int64_t done = 0;
        bool isThere = true;
        // steps counts all links that were followed. More of them than the table has means a ring.
        for (uint32_t next = first; isThere && next < MapSector && done < size && steps <= m_table.size();) {
            const uint32_t start = next;
            int64_t together = 0;
            do {
                together += m_sectorSize;
                ++steps;
                // The chain 5, 6, 7, 20 becomes take(5, 1536) and take(20, 512) with sectors of
                // 512 bytes.
                next = behind(start + uint32_t(together / m_sectorSize) - 1);
            } while (next == start + together / m_sectorSize && done + together < size && steps <= m_table.size());
            // The last sector counts only as far as the stream goes: 1300 bytes in three sectors
            // stay 1300 and not 1536.
            together = std::min(together, size - done);
            isThere = take(start, together);
            done += together;
        }
    }

    QByteArray chain(uint32_t first, int64_t size)
    {
        QByteArray data;
        // Three limits: what was asked for, what the budget leaves, and what a QByteArray can
        // count.
        size = std::min({ size, m_budget, int64_t(INT_MAX) });
        if (size < INT_MAX) // known
            data.reserve(int(std::min(size, m_size)));
        eachPiece(first, size, [&](uint32_t start, int64_t count) {
            const bool isThere = append(data, start, count);
            m_isCutOff = m_isCutOff || !isThere;
            return isThere;
        });
        m_budget -= data.size();
        return data;
    }

    // The same walk as chain(), but it only notes where the bytes lie: nothing is read, and the
    // budget stays as it is.
    Pieces placesOf(uint32_t first, int64_t size) const
    {
        Pieces places;
        eachPiece(first, size, [&](uint32_t start, int64_t count) {
            const int64_t at = (int64_t(start) + 1) * m_sectorSize, there = std::min(count, m_size - at);
            if (there > 0)
                places.emplace_back(at, there);
            return there == count;
        });
        return places;
    }

    QByteArray smallChain(uint32_t first, int64_t size)
    {
        QByteArray data;
        size = std::min(size, m_budget);
        size_t steps = 0;
        for (uint32_t next = first; next < m_smallTable.size() && data.size() < size && steps <= m_smallTable.size(); ++steps) {
            const int64_t at = int64_t(next) * SmallSectorSize;
            // 100 bytes are taken as 64 and 36; a chain that leaves the small streams gives 0 or
            // less and ends.
            const int64_t there = std::min<int64_t>({ SmallSectorSize, m_smallStream.size() - at, size - data.size() });
            if (there <= 0)
                break;
            data.append(m_smallStream.constData() + at, int(there));
            next = m_smallTable[next];
        }
        m_budget -= data.size();
        return data;
    }

    // Compared while still unsigned, so a damaged size can't turn negative; it becomes the size of
    // the file instead.
    int64_t sizeOf(const char *entry) const
    {
        // Old writers leave rubbish in the upper half.
        return m_wideSizes ? int64_t(std::min(get<uint64_t>(entry + 120), uint64_t(m_size))) : get<uint32_t>(entry + 120);
    }

    std::shared_ptr<StorageEntry> readEntry(uint32_t index, int depth)
    {
        const char *entry = m_directory.constData() + size_t(index) * EntrySize;
        auto made = std::make_shared<StorageEntry>();
        made->name = nameOf(entry);
        made->classId = getClass(entry + 80);
        made->stateBits = get<uint32_t>(entry + 96);
        made->created = get<uint64_t>(entry + 100);
        made->modified = get<uint64_t>(entry + 108);
        const int kind = entry[66];
        made->isStorage = kind == KindStorage || kind == KindRoot;
        if (made->isStorage) {
            readChildren(get<uint32_t>(entry + 76), *made, depth + 1);
        } else if (const int64_t size = sizeOf(entry); made->name == m_unread && size >= SmallStreamLimit) {
            // The stream the caller wants to fetch himself gets places and no data. Short ones are
            // read all the same, as they lie within the root's stream.
            made->places = placesOf(get<uint32_t>(entry + 116), size);
        } else {
            const uint32_t first = get<uint32_t>(entry + 116);
            made->data = shareBlock(gblFromBytes(size < SmallStreamLimit ? smallChain(first, size) : chain(first, size)));
        }
        return made;
    }

    /// Siblings form a search tree; it is walked without recursion, since a hostile one may be a long list.
    void readChildren(uint32_t first, StorageEntry &parent, int depth)
    {
        std::vector<uint32_t> open { first };
        while (!open.empty() && depth < DeepestStorage) {
            const uint32_t index = open.back();
            open.pop_back();
            // NoEntry is beyond any index and falls out here as well. An entry that was seen is
            // skipped, which ends rings and keeps each entry in one storage.
            if (index >= m_seen.size() || m_seen[index])
                continue;
            m_seen[index] = true;
            const char *entry = m_directory.constData() + size_t(index) * EntrySize;
            if (entry[66] == KindStorage || entry[66] == KindStream)
                parent.children.push_back(readEntry(index, depth));
            // Siblings are followed even from an entry of an unknown kind, so one bad entry
            // doesn't hide the others.
            open.push_back(get<uint32_t>(entry + 68));
            open.push_back(get<uint32_t>(entry + 72));
        }
        // The stack yields them out of order, and insert() needs them sorted.
        std::sort(parent.children.begin(), parent.children.end(),
            [](const auto &a, const auto &b) { return nameBefore(a->name, b->name); });
    }

    QIODevice *const m_file;
    const QString m_unread;
    const int64_t m_size;
    int64_t m_budget;
    int m_sectorSize = 512;
    bool m_wideSizes = false, m_isCutOff = false;
    mutable bool m_isGuess = false; ///< the table of sectors is damaged
    std::vector<uint32_t> m_table, m_smallTable;
    std::vector<bool> m_seen;
    QByteArray m_header, m_directory, m_smallStream;
};

int64_t sizeOf(const std::vector<QByteArray> &pieces)
{
    return std::accumulate(pieces.begin(), pieces.end(), int64_t(0), [](int64_t sum, const QByteArray &one) { return sum + one.size(); });
}

QByteArray joined(const std::vector<QByteArray> &pieces)
{
    QByteArray all;
    all.reserve(int(sizeOf(pieces)));
    for (const QByteArray &piece : pieces)
        all += piece;
    return all;
}

// Good for one file: sector numbers come from the length of m_table, so bytes and links must be
// added together and in the same order.
class Writer {
public:
    /// The header first. Empty pieces stand for sources.
    std::vector<QByteArray> write(const StorageEntry &root)
    {
        m_file.emplace_back(HeaderSize, 0);
        // The root has to be entry 0: its small stream is set there below, and Reader looks for it
        // there.
        addEntry(root, KindRoot);
        // Must come before the small streams are laid out, since it fills them.
        writeChildren(root, 0);
        // The root's data are the small streams of all others.
        const uint32_t smallStart = addChain(m_smallStream);
        setData(0, smallStart, uint32_t(m_smallStream.size()));
        QByteArray smallTable;
        for (const uint32_t next : m_smallTable)
            appendNumber(smallTable, next);
        const uint32_t smallTableSectors = sectorsFor(smallTable.size());
        // 0xFF makes the unused links at the end read as FreeSector.
        const uint32_t smallTableStart = addChain(smallTable, char(0xFF));
        // Four entries fill a sector, so five get three free ones behind them.
        while (m_directory.size() % SectorSize)
            addFreeEntry();
        const uint32_t directoryStart = addChain(m_directory);
        // Comes after all chains: one added later would have no link in the written table.
        writeTable();
        writeHeader(directoryStart, smallTableStart, smallTableSectors);
        return m_file;
    }

    std::map<size_t, zbase::ByteSourcePtr> sources; ///< by the number of their piece

private:
    static constexpr int SectorSize = 512, NumbersInSector = SectorSize / 4;

    static uint32_t sectorsFor(int64_t size) { return uint32_t((size + SectorSize - 1) / SectorSize); }
    static void appendNumber(QByteArray &data, uint32_t value)
    {
        char bytes[4];
        put(bytes, value);
        data.append(bytes, 4);
    }

    uint32_t addChain(const QByteArray &data, char filler = 0) { return addChain(std::vector<QByteArray> { data }, data.size(), filler); }
    // The size comes apart from the pieces, as an empty piece may stand for a source. Three
    // sectors from number 10 on get the links 11, 12 and EndOfChain.
    uint32_t addChain(const std::vector<QByteArray> &pieces, int64_t size, char filler = 0)
    {
        const uint32_t count = sectorsFor(size);
        if (!count)
            return EndOfChain;
        const auto first = uint32_t(m_table.size());
        for (uint32_t i = 1; i < count; ++i)
            m_table.push_back(first + i);
        m_table.push_back(EndOfChain);
        m_file.insert(m_file.end(), pieces.begin(), pieces.end());
        if (const int rest = int(size % SectorSize))
            m_file.emplace_back(SectorSize - rest, filler);
        return first;
    }

    uint32_t addSmallChain(const QByteArray &data)
    {
        if (data.isEmpty())
            return EndOfChain;
        const int count = (data.size() + SmallSectorSize - 1) / SmallSectorSize;
        const auto first = uint32_t(m_smallTable.size());
        for (int i = 1; i < count; ++i)
            m_smallTable.push_back(first + uint32_t(i));
        m_smallTable.push_back(EndOfChain);
        m_smallStream.append(data);
        if (const int rest = data.size() % SmallSectorSize)
            m_smallStream.append(SmallSectorSize - rest, 0);
        return first;
    }

    uint32_t addEntry(const StorageEntry &entry, EntryKind kind)
    {
        const auto index = uint32_t(m_directory.size() / EntrySize);
        m_directory.append(EntrySize, 0);
        char *at = m_directory.data() + size_t(index) * EntrySize;
        // 31 letters and the closing zero fill the name's 64 bytes.
        const QString name = kind == KindRoot ? QStringLiteral("Root Entry") : entry.name.left(31);
        for (int i = 0; i < name.size(); ++i)
            put(at + i * 2, uint16_t(name[i].unicode()));
        put(at + 64, uint16_t((name.size() + 1) * 2));
        at[66] = char(kind);
        // Black; linkTree() turns the entries of an unfilled lowest level red.
        at[67] = 1;
        for (const int link : { 68, 72, 76 })
            put(at + link, NoEntry);
        putClass(at + 80, entry.classId);
        put(at + 96, entry.stateBits);
        put(at + 100, entry.created);
        put(at + 108, entry.modified);
        return index;
    }

    void addFreeEntry()
    {
        const int index = m_directory.size();
        m_directory.append(EntrySize, 0);
        for (const int link : { 68, 72, 76 })
            put(m_directory.data() + index + link, NoEntry);
    }

    void setLink(uint32_t index, int offset, uint32_t value)
    {
        put(m_directory.data() + size_t(index) * EntrySize + offset, value);
    }

    void setData(uint32_t index, uint32_t start, uint32_t size)
    {
        setLink(index, 116, start);
        setLink(index, 120, size);
    }

    void writeChildren(const StorageEntry &storage, uint32_t index)
    {
        std::vector<uint32_t> indexes;
        for (const auto &child : storage.children) {
            indexes.push_back(addEntry(*child, child->isStorage ? KindStorage : KindStream));
            if (child->isStorage)
                continue;
            if (child->source && child->source->size() >= SmallStreamLimit) {
                // addChain() puts the empty piece at just this index, so it is noted before.
                sources[m_file.size()] = child->source;
                const int64_t size = child->source->size();
                setData(indexes.back(), addChain(std::vector<QByteArray>(1), size), uint32_t(size));
                continue;
            }
            const std::vector<QByteArray> pieces = child->source ? std::vector<QByteArray> { child->source->read() }
                : child->pieces.empty()                          ? std::vector<QByteArray> { gblToBytes(child->data.get()) }
                                                                 : child->pieces;
            const int64_t size = sizeOf(pieces);
            setData(indexes.back(), size < int(SmallStreamLimit) ? addSmallChain(joined(pieces)) : addChain(pieces, size), uint32_t(size));
        }
        // Finds the levels that a tree needs: five children need three, as two hold only three.
        // Seven would fill them, so with five the lowest one, number 2, is red.
        int levels = 0;
        while ((size_t(1) << levels) - 1 < indexes.size())
            ++levels;
        const bool full = (size_t(1) << levels) - 1 == indexes.size();
        setLink(index, 76, linkTree(indexes, 0, int(indexes.size()), full ? -1 : levels - 1));
        for (size_t i = 0; i < indexes.size(); ++i) {
            if (storage.children[i]->isStorage)
                writeChildren(*storage.children[i], indexes[i]);
        }
    }

    /// A balanced tree whose lowest level is red when it isn't full: as the format wants it.
    uint32_t linkTree(const std::vector<uint32_t> &indexes, int from, int to, int redLevel)
    {
        if (from >= to)
            return NoEntry;
        // The middle one goes on top: of five, number 2 stands above 1 and 4, and these above 0
        // and 3.
        const int middle = (from + to) / 2;
        const uint32_t index = indexes[size_t(middle)];
        if (redLevel == 0)
            m_directory.data()[size_t(index) * EntrySize + 67] = 0;
        setLink(index, 68, linkTree(indexes, from, middle, redLevel - 1));
        setLink(index, 72, linkTree(indexes, middle + 1, to, redLevel - 1));
        return index;
    }

    /// The sector table describes its own sectors too, so their number comes first.
    void writeTable()
    {
        const auto used = uint32_t(m_table.size());
        uint32_t tables = 0, maps = 0;
        // Repeats until the numbers stay the same. 128 used sectors first seem to need one table
        // sector, but with it there are 129 links, so it takes two.
        for (;;) {
            const uint32_t needed = (used + tables + maps + NumbersInSector - 1) / NumbersInSector;
            // The header names 109 table sectors and each map sector 127 more: 110 and 236 need
            // one map sector, 237 need two.
            const uint32_t neededMaps = needed > MapInHeader ? (needed - MapInHeader + NumbersInSector - 2) / (NumbersInSector - 1) : 0;
            if (needed == tables && neededMaps == maps)
                break;
            tables = needed;
            maps = neededMaps;
        }
        m_tableStart = used;
        m_tableCount = tables;
        m_mapStart = maps ? used + tables : EndOfChain;
        m_mapCount = maps;
        m_table.insert(m_table.end(), tables, TableSector);
        m_table.insert(m_table.end(), maps, MapSector);
        m_table.resize(size_t(tables) * NumbersInSector, FreeSector);
        QByteArray numbers;
        for (const uint32_t next : m_table)
            appendNumber(numbers, next);
        uint32_t table = MapInHeader;
        for (uint32_t map = 0; map < maps; ++map) {
            for (int i = 0; i < NumbersInSector - 1; ++i, ++table)
                appendNumber(numbers, table < tables ? m_tableStart + table : FreeSector);
            appendNumber(numbers, map + 1 < maps ? m_mapStart + map + 1 : EndOfChain);
        }
        m_file.push_back(numbers);
    }

    void writeHeader(uint32_t directory, uint32_t smallTable, uint32_t smallTableSectors)
    {
        char *at = m_file.front().data();
        std::memcpy(at, kMagic.constData(), size_t(kMagic.size()));
        put<uint16_t>(at + 24, 0x3E);
        put<uint16_t>(at + 26, 3);
        put<uint16_t>(at + 28, 0xFFFE);
        // Shifts: 1 << 9 is SectorSize, and 1 << 6 in the next one SmallSectorSize.
        put<uint16_t>(at + 30, 9);
        put<uint16_t>(at + 32, 6);
        put(at + 44, m_tableCount);
        put(at + 48, directory);
        put(at + 56, SmallStreamLimit);
        put(at + 60, smallTable);
        put(at + 64, smallTableSectors);
        put(at + 68, m_mapStart);
        put(at + 72, m_mapCount);
        for (uint32_t i = 0; i < MapInHeader; ++i)
            put(at + 76 + i * 4, i < m_tableCount ? m_tableStart + i : FreeSector);
    }

    std::vector<QByteArray> m_file;
    QByteArray m_directory, m_smallStream;
    std::vector<uint32_t> m_table, m_smallTable;
    uint32_t m_tableStart = 0, m_tableCount = 0, m_mapStart = EndOfChain, m_mapCount = 0;
};

}

std::shared_ptr<StorageEntry> StorageEntry::find(const QString &wanted) const
{
    for (const auto &child : children) {
        if (!child->name.compare(wanted, Qt::CaseInsensitive))
            return child;
    }
    return nullptr;
}

// Keeps the order that writing relies on; a child of an equal name goes behind the one that is
// there.
void StorageEntry::insert(std::shared_ptr<StorageEntry> child)
{
    const auto place = std::upper_bound(children.begin(), children.end(), child,
        [](const auto &a, const auto &b) { return nameBefore(a->name, b->name); });
    children.insert(place, std::move(child));
}

bool isCompoundFile(const QByteArray &start)
{
    return start.startsWith(kMagic);
}

std::shared_ptr<StorageEntry> readCompoundFile(const QByteArray &file)
{
    QBuffer buffer;
    buffer.setData(file);
    buffer.open(QIODevice::ReadOnly);
    return readCompoundFile(&buffer);
}

// unread names a stream whose places are wanted instead of its data. isCutOff is set even when the
// answer is null.
std::shared_ptr<StorageEntry> readCompoundFile(QIODevice *file, const QString &unread, bool *isCutOff)
{
    Reader reader(file, unread);
    std::shared_ptr<StorageEntry> root = reader.read();
    if (isCutOff)
        *isCutOff = reader.isCutOff();
    return root;
}

QByteArray findCompoundStream(QIODevice *file, const std::function<bool(const QByteArray &)> &isWanted)
{
    return Reader(file, {}).find(isWanted);
}

// Works on the file itself and never moves anything. change gets the old bytes and the room there
// is; an empty or too long answer leaves the file untouched.
bool changeSmallStream(QFileDevice *file, const QString &name, const std::function<QByteArray(const QByteArray &, int)> &change)
{
    const SmallStreamPlace place = Reader(file, {}).placeOf(name);
    QByteArray old;
    for (const int64_t at : place.sectors)
        old += file->seek(at) ? file->read(SmallSectorSize) : QByteArray();
    const int room = int(place.room()), size = int(place.size);
    const QByteArray fresh = room && old.size() == room ? change(old.left(size), room) : QByteArray();
    if (fresh.isEmpty() || fresh.size() > room)
        return false;
    const auto write = [file](int64_t at, const QByteArray &bytes) { return file->seek(at) && file->write(bytes) == bytes.size() && file->flush(); };
    if (fresh.size() > size) {
        // Power may fail in between: what lies behind a stream's end does no harm there, but words may not be missing.
        QByteArray number(4, 0);
        put(number.data(), uint32_t(fresh.size()));
        // flush() hands the number to the system, and fdatasync() waits until it is on the disk
        // before the words follow.
        if (!write(place.sizeAt, number) || ::fdatasync(file->handle()) != 0)
            return false;
    }
    // Zeros fill the room, as a smaller size isn't written: 90 bytes in place of 100 keep the size
    // 100, with zeros from 90 on.
    const QByteArray whole = fresh.leftJustified(room, '\0');
    for (size_t i = 0; i < place.sectors.size(); ++i) {
        if (!write(place.sectors[i], whole.mid(int(i) * SmallSectorSize, SmallSectorSize)))
            return false;
    }
    return true;
}

QByteArray writeCompoundFile(const StorageEntry &root)
{
    return joined(compoundFilePieces(root));
}

std::vector<QByteArray> compoundFilePieces(const StorageEntry &root)
{
    return Writer().write(root);
}

bool writeCompoundFile(const StorageEntry &root, QIODevice *to)
{
    Writer writer;
    const std::vector<QByteArray> pieces = writer.write(root);
    const auto write = [to](const QByteArray &piece) { return to->write(piece) == piece.size(); };
    for (size_t i = 0; i < pieces.size(); ++i) {
        const auto source = writer.sources.find(i);
        // A source writes itself into the place of its empty piece; its padding follows as a piece
        // of its own.
        if (!(source == writer.sources.end() ? write(pieces[i]) : source->second->copyTo(write)))
            return false;
    }
    return true;
}
