/*
 * Reads and writes zip archives. ZipArchive::open takes the entries from the directory at the end,
 * or walks the local headers where that fails; later calls find an entry's bytes through its local
 * header and copy or unpack them. Below it lies a RandomAccess over memory or a file, and a file
 * is copied to a nameless one, at once or on a thread, and read from the copy once there is one.
 * KZipWriter puts out headers and data in order and notes each entry, so finish comes last and
 * writes the directory from these notes.
 */
#include "core/markup/zip_archive.h"

#include "core/base/files.h"
#include "core/base/old_file.h"
#include "core/base/read_contents.h"
#include "core/base/temporary_files.h"
#include "core/base/server_files.h"
#include "core/runtime/gpcrypt.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

#include <sys/stat.h>

#include <QCryptographicHash>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QSemaphore>
#include <QTextCodec>
#include <QThreadPool>
#include <QtEndian>

#include <zlib.h>

namespace opc {

namespace {

// Read as little-endian numbers, so in the file LocalHeader stands as the bytes P, K, 3, 4, which
// findEntries searches for.
constexpr uint32_t LocalHeader = 0x04034b50, CentralHeader = 0x02014b50, EndRecord = 0x06054b50;
constexpr uint32_t EndRecord64 = 0x06064b50, EndLocator64 = 0x07064b50, DataDescriptor = 0x08074b50;
// Only the fixed part of each record. Name, extra field and comment follow it with lengths of
// their own.
constexpr int LocalSize = 30, CentralSize = 46, EndSize = 22;
constexpr uint16_t Encrypted = 1, SizesFollow = 8, NamesAreUtf8 = 0x800;
constexpr int64_t Chunk = 1 << 20;

template <class T>
T get(const char *at)
{
    return qFromLittleEndian<T>(at);
}

template <class T>
void put(QByteArray &out, T value)
{
    // The type of the value decides how many bytes are written. Callers therefore cast or name the
    // type wherever an expression would turn into an int.
    value = qToLittleEndian(value);
    out.append(reinterpret_cast<const char *>(&value), sizeof value);
}

/// Empty when a server doesn't answer. No more than a slow one sends in time.
QByteArray pieceOf(const std::shared_ptr<QFile> &file, int64_t place, int64_t most)
{
    constexpr int64_t Piece = 1 << 18;
    // File and buffer are shared with the closure, so a read that still runs after askServer has
    // returned writes to memory that is still there. Callers get at most 256 KiB and must loop for
    // more.
    const auto piece = std::make_shared<QByteArray>();
    const bool isThere = askServer(file->fileName(), [=] { *piece = readAt(*file, place, std::min(Piece, most)); });
    return isThere ? *piece : QByteArray();
}

/// Reads by place and not through a mapping: another program may cut the file while we have it open.
class FileAccess final : public RandomAccess {
    /// Outlives the access while somebody reads or copies.
    struct Held {
        explicit Held(std::shared_ptr<QFile> open)
            : file(std::move(open))
            , size(file->size())
        {
            ::fstat(file->handle(), &state);
            if (ReadContents::areWanted(file->fileName()))
                contents.emplace();
        }
        /// Whoever asks first copies, others wait for him. From then on the copy is read.
        bool leave()
        {
            // Held for the whole copying, so a second caller waits and then finds the copy made.
            // After a failure the next caller starts again from the beginning.
            const std::lock_guard<std::mutex> turn(copying);
            if (isCopy)
                return true;
            const std::shared_ptr<QFile> copy = namelessFile(size);
            zrt::gpcrypt::Digest hash;
            int64_t place = 0;
            // isWanted is looked at before each piece, so the copying stops soon after the access
            // is gone.
            while (copy && isWanted && place < size) {
                const QByteArray piece = pieceOf(file, place, size - place);
                if (piece.isEmpty() || copy->write(piece) != piece.size())
                    return false;
                place += piece.size();
                if (contents)
                    hash.add(piece);
            }
            // Complete is not enough: if size or time of the original changed since it was opened,
            // the copy may mix two states and is not used.
            struct stat now {};
            isCopy = copy && place == size && copy->flush() && ::fstat(file->handle(), &now) == 0 && now.st_size == state.st_size
                && now.st_mtim.tv_sec == state.st_mtim.tv_sec;
            // Readers load this pointer without a lock, hence the atomic store. Whoever still
            // holds the original keeps it open until he lets go.
            if (isCopy)
                std::atomic_store(&file, copy);
            // If an earlier read doesn't match the copy, the digest stays empty, and tellContents
            // hands on the empty one.
            if (isCopy && contents && isAsReadBefore())
                digest = hash.result();
            return isCopy;
        }
        /// Others may write while we copy.
        bool isAsReadBefore()
        {
            const std::lock_guard<std::mutex> guard(keeping);
            // By now file is the copy, so the same places are read there and compared by their
            // digests. Without early reads there is nothing to contradict and the answer is true.
            return std::all_of(early.begin(), early.end(), [this](const auto &piece) { return digestOf(readAt(*file, piece.first.first, piece.first.second)) == piece.second; });
        }
        static QByteArray digestOf(const QByteArray &bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256); }
        void tellContents()
        {
            // A promise takes its value only once, so this must be called once per access: by the
            // constructor after a quick copy, otherwise by the thread.
            if (contents)
                contents->set_value(digest);
        }

        std::shared_ptr<QFile> file;
        // Has to stand behind file, since members are initialised in the order of their
        // declaration. It serves only to tell whether a read went to the original.
        const QFile *const original = file.get();
        const int64_t size;
        struct stat state {};
        std::atomic<bool> isWanted { true };
        std::mutex copying;
        std::atomic<bool> isCopy { false };
        std::mutex keeping;
        std::map<int64_t, QByteArray> kept; ///< by place
        int64_t keptBytes = 0;
        std::optional<std::promise<QByteArray>> contents; ///< for whoever opens the file
        QByteArray digest;
        std::map<std::pair<int64_t, int64_t>, QByteArray> early; ///< what was read before there was a copy: its place and length
    };

public:
    explicit FileAccess(std::unique_ptr<QFile> open)
        : m_held(std::make_shared<Held>(std::move(open)))
    {
        constexpr int64_t QuicklyCopied = 32 << 20;
        if (m_held->contents)
            ReadContents::tell(m_held->contents->get_future().share());
        // Up to 32 MiB are copied before the constructor returns. If that fails, the file goes the
        // way of the large ones and the thread tries once more.
        if (m_held->size <= QuicklyCopied && m_held->leave()) {
            m_held->tellContents();
            return;
        }
        const std::lock_guard<std::mutex> guard(s_lock);
        // The list holds weak pointers, so it keeps no file open. Those that have expired are
        // swept out whenever a new one is added.
        s_readers.erase(std::remove_if(s_readers.begin(), s_readers.end(), [](const auto &held) { return held.expired(); }), s_readers.end());
        s_readers.push_back(m_held);
        // The thread owns the held state and not the access, which may therefore be destroyed
        // while the copying still runs.
        std::thread([held = m_held] {
            held->leave();
            held->tellContents();
        }).detach(); // a server that falls silent holds up nobody else
    }
    /// A server is asked also about files that were only read.
    ~FileAccess() override
    {
        m_held->isWanted = false;
        const QString name = std::atomic_load(&m_held->file)->fileName();
        // The only pointer of this access moves into a shared box, so the closure can drop it
        // where leaveToServer runs it. The name was taken before, as m_held is empty afterwards.
        const auto last = std::make_shared<std::shared_ptr<Held>>(std::move(m_held));
        leaveToServer(name, [last] { last->reset(); });
    }
    int64_t size() const override { return m_held->size; }
    bool isKept() const override { return m_held->isCopy; }
    void keep(int64_t offset, int64_t count) const override
    {
        constexpr int64_t Most = 64 << 20;
        // Empty when there is a copy already, when the blocks would pass 64 MiB together, or when
        // nothing could be read.
        const QByteArray bytes = m_held->isCopy || m_held->keptBytes + count > Most ? QByteArray() : read(offset, count);
        if (bytes.isEmpty())
            return;
        const std::lock_guard<std::mutex> guard(m_held->keeping);
        m_held->kept[offset] = bytes;
        m_held->keptBytes += bytes.size();
    }
    QByteArray read(int64_t offset, int64_t count) const override
    {
        // A count that runs past the end is cut there, and an offset behind the end makes it
        // negative, which gives an empty result. The upper bound leaves room for what QByteArray,
        // whose sizes are ints, needs besides the bytes.
        count = std::min<int64_t>(count, size() - offset);
        if (offset < 0 || count <= 0 || count > INT_MAX - 32)
            return {};
        if (!m_held->isCopy) {
            const std::lock_guard<std::mutex> guard(m_held->keeping);
            // The block before the first one that starts later is the only candidate, and it must
            // cover the whole range. With 50 bytes kept at 100, a read of 30 at 120 is served from
            // position 20 of the block; a read of 31 goes to the file.
            auto block = m_held->kept.upper_bound(offset);
            if (block != m_held->kept.begin() && (--block)->first + block->second.size() >= offset + count)
                return block->second.mid(int(offset - block->first), int(count));
        }
        const std::shared_ptr<QFile> file = std::atomic_load(&m_held->file);
        QByteArray bytes;
        bytes.reserve(int(count));
        // A piece that doesn't come ends the loop, so the result may be shorter than asked for and
        // callers compare sizes.
        while (bytes.size() < count) {
            const QByteArray piece = pieceOf(file, offset + bytes.size(), count - bytes.size());
            if (piece.isEmpty())
                break;
            bytes.append(piece);
        }
        if (!m_held->contents || file.get() != m_held->original)
            return bytes;
        const QByteArray digest = Held::digestOf(bytes);
        std::unique_lock<std::mutex> guard(m_held->keeping);
        // leave() sets isCopy before it takes this lock to compare. A digest noted here while
        // isCopy is still false is therefore sure to be among those compared; if the copy came
        // first, the bytes are read again from there.
        if (!m_held->isCopy) {
            m_held->early[{ offset, bytes.size() }] = digest;
            return bytes;
        }
        guard.unlock();
        return read(offset, count); // nobody compares these any more
    }

    static bool leave(const QString &path)
    {
        std::vector<std::shared_ptr<Held>> readers;
        {
            // The lock covers only the gathering of strong pointers. Copying may take long, and a
            // file opened meanwhile needs this lock to enter itself.
            const std::lock_guard<std::mutex> guard(s_lock);
            for (const auto &reader : s_readers) {
                if (auto held = reader.lock())
                    readers.push_back(std::move(held));
            }
        }
        struct stat wanted {};
        // Device and inode are compared instead of paths, so another name for the same file counts
        // too. A path that can't be looked up needs no copy, and readers whose access is gone are
        // passed over. False means that some reader still depends on the original.
        return ::stat(QFile::encodeName(path).constData(), &wanted) != 0 || std::all_of(readers.begin(), readers.end(), [&](const auto &held) {
            const bool isSame = held->state.st_dev == wanted.st_dev && held->state.st_ino == wanted.st_ino;
            return !isSame || !held->isWanted || held->leave();
        });
    }

private:
    std::shared_ptr<Held> m_held;

    static std::mutex s_lock;
    static std::vector<std::weak_ptr<Held>> s_readers; ///< of large files
};

std::mutex FileAccess::s_lock;
std::vector<std::weak_ptr<FileAccess::Held>> FileAccess::s_readers;

class MemoryAccess final : public RandomAccess {
public:
    explicit MemoryAccess(const QByteArray &bytes)
        : m_bytes(bytes)
    {
    }
    int64_t size() const override { return m_bytes.size(); }
    QByteArray read(int64_t offset, int64_t count) const override
    {
        if (offset < 0 || offset >= size() || count <= 0)
            return {};
        return m_bytes.mid(int(offset), int(std::min<int64_t>(count, size() - offset)));
    }

private:
    QByteArray m_bytes;
};

/// Unpacks until the end of the stream, of the input, or the limit. `used` is the length of the packed stream.
QByteArray inflated(const RandomAccess &file, int64_t offset, int64_t packed, int64_t expected, int64_t limit,
    int64_t *used, bool *complete)
{
    z_stream stream {};
    *complete = false;
    // A negative window size means a bare deflate stream without the zlib header, which is how zip
    // stores it.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK)
        return {};
    // Deflate packs no better than 1:1032, so a lying header can't make us reserve more.
    const int64_t reserve = std::min({ limit, expected, packed * 1032 + 64 });
    // For 100 packed bytes no more than 103264 are reserved, whatever size is claimed. The one
    // byte on top shows whether a stream is longer than the limit: with a limit of 100, filling
    // all 101 bytes proves it.
    QByteArray out(int(std::max<int64_t>(reserve, 64)) + 1, Qt::Uninitialized);
    int64_t read = 0;
    QByteArray in;
    stream.next_out = reinterpret_cast<Bytef *>(out.data());
    stream.avail_out = uInt(out.size());
    for (;;) {
        // Once all packed bytes are used up the count asked for is 0, the read gives nothing, and
        // the loop ends with the stream incomplete.
        if (!stream.avail_in) {
            in = file.read(offset + read, std::min(packed - read, Chunk));
            if (in.isEmpty())
                break;
            read += in.size();
            stream.next_in = reinterpret_cast<Bytef *>(in.data());
            stream.avail_in = uInt(in.size());
        }
        const int result = inflate(&stream, Z_NO_FLUSH);
        if (result == Z_STREAM_END) {
            *complete = true;
            break;
        }
        // Z_BUF_ERROR only says that no progress was possible with these buffers. The next round
        // brings new input or more room.
        if (result != Z_OK && result != Z_BUF_ERROR)
            break;
        if (!stream.avail_out) {
            const int done = out.size();
            if (done > limit)
                break;
            // Doubles up to one byte beyond the limit. Resizing may move the bytes, so the output
            // pointer has to be set anew.
            out.resize(int(std::min<int64_t>(int64_t(done) * 2, limit + 1)));
            stream.next_out = reinterpret_cast<Bytef *>(out.data() + done);
            stream.avail_out = uInt(out.size() - done);
        }
    }
    out.truncate(out.size() - int(stream.avail_out));
    if (out.size() > limit) {
        out.truncate(int(limit));
        *complete = false;
    }
    // Input that was read but not consumed lies behind the stream. findEntries relies on the exact
    // length to find the next entry.
    if (used)
        *used = read - stream.avail_in;
    inflateEnd(&stream);
    return out;
}

QString entryName(const char *bytes, int length, uint16_t flags)
{
    static const QTextCodec *utf8 = QTextCodec::codecForName("UTF-8"), *old = QTextCodec::codecForName("IBM850");
    QTextCodec::ConverterState state;
    // UTF-8 is tried first whatever the flags say. Only bytes that are invalid there, in an entry
    // not marked as UTF-8, are read as the old code page: a lone 0x84 becomes an a with two dots.
    QString name = utf8->toUnicode(bytes, length, &state);
    if (state.invalidChars && !(flags & NamesAreUtf8) && old)
        name = old->toUnicode(bytes, length);
    // Backslashes are turned first, so that a leading one is then removed like a slash:
    // "\dir\a.xml" becomes "dir/a.xml".
    name.replace(QLatin1Char('\\'), QLatin1Char('/'));
    while (name.startsWith(QLatin1Char('/')))
        name.remove(0, 1);
    return name;
}

/// Nothing may point out of the archive.
bool isSafe(const QString &name)
{
    // With a slash at both ends one search finds ".." at the start, in the middle and at the end,
    // while "a..b" passes. Names that end in a slash are folders and are refused as well.
    const QString framed = QLatin1Char('/') + name + QLatin1Char('/');
    return !name.isEmpty() && !name.endsWith(QLatin1Char('/')) && !framed.contains(QLatin1String("/../"))
        && !framed.contains(QLatin1String("/./")) && !name.contains(QChar(0));
}

/// Sizes and places that don't fit 32 bits stand in an extra field, in this order, only those that are needed.
void readLargeSizes(const char *extra, int length, ZipEntry &entry)
{
    while (length >= 4) {
        const int size = get<uint16_t>(extra + 2);
        if (size + 4 > length)
            return;
        if (get<uint16_t>(extra) == 1) {
            const char *at = extra + 4, *const end = at + size;
            for (int64_t *value : { &entry.unpacked, &entry.packed, &entry.header }) {
                // Only a number that reads 0xFFFFFFFF takes the next eight bytes. If just the
                // header's place was too large, the first eight belong to it and the sizes stay as
                // they were.
                if (*value == 0xFFFFFFFF && end - at >= 8) {
                    *value = get<int64_t>(at);
                    at += 8;
                }
            }
            return;
        }
        extra += size + 4;
        length -= size + 4;
    }
}

}

std::shared_ptr<RandomAccess> RandomAccess::file(const QString &path)
{
    auto file = std::make_unique<QFile>(path);
    if (!openToRead(*file))
        return nullptr;
    return std::make_shared<FileAccess>(std::move(file));
}

bool RandomAccess::leaveFile(const QString &path)
{
    return FileAccess::leave(path);
}

// Runs when the statics are initialised and puts leaveFile where leaveOldFile is called from. The
// comma makes the value true.
[[maybe_unused]] static const bool s_isAskedToLeave = (leaveOldFile = RandomAccess::leaveFile, true);

std::shared_ptr<RandomAccess> RandomAccess::memory(const QByteArray &bytes)
{
    return std::make_shared<MemoryAccess>(bytes);
}

std::shared_ptr<const ZipArchive> ZipArchive::open(std::shared_ptr<RandomAccess> file)
{
    if (!file)
        return nullptr; // it can't be read
    const auto archive = std::make_shared<ZipArchive>();
    archive->m_file = std::move(file);
    // A directory that breaks off may have left some entries behind, so they are cleared before
    // the headers are walked, or they would appear twice.
    if (!archive->readDirectory()) {
        archive->m_entries.clear();
        archive->m_cutOff = true;
        archive->findEntries();
    }
    // An archive also counts as damaged when its directory is fine but an entry doesn't lead to a
    // local header. This reads four bytes per entry and unpacks nothing.
    archive->m_damaged = archive->m_cutOff
        || !std::all_of(archive->m_entries.begin(), archive->m_entries.end(), [&](const ZipEntry &entry) { return archive->hasHeader(entry); });
    return archive->m_entries.empty() ? nullptr : archive;
}

bool ZipArchive::readDirectory()
{
    const int64_t size = m_file->size();
    // A comment of up to 65535 bytes may follow the end record, so this tail holds every place
    // where the record can begin. The search goes backwards and takes the last one.
    const int64_t tailBegin = std::max<int64_t>(0, size - EndSize - 0xFFFF);
    const QByteArray tail = m_file->read(tailBegin, size - tailBegin);
    int end = tail.size() - EndSize;
    while (end >= 0 && get<uint32_t>(tail.constData() + end) != EndRecord)
        --end;
    if (end < 0)
        return false;
    const char *record = tail.constData() + end;
    int64_t length = get<uint32_t>(record + 12), offset = get<uint32_t>(record + 16), directoryEnd = tailBegin + end;
    // The locator is 20 bytes long and stands directly before the end record. If it doesn't lead
    // to a 64-bit record, the 32-bit numbers are kept.
    if (end >= 20 && get<uint32_t>(record - 20) == EndLocator64) {
        const int64_t at = get<int64_t>(record - 20 + 8);
        const QByteArray large = m_file->read(at, 56);
        if (large.size() == 56 && get<uint32_t>(large.constData()) == EndRecord64) {
            length = get<int64_t>(large.constData() + 40);
            offset = get<int64_t>(large.constData() + 48);
            directoryEnd = at;
        }
    }
    if (length < CentralSize || length > directoryEnd || length > INT_MAX / 4)
        return false;
    // Something may stand before the archive: places are counted from where it begins.
    const int64_t shift = directoryEnd - length - offset;
    const QByteArray directory = m_file->read(directoryEnd - length, length);
    const char *at = directory.constData(), *const last = at + directory.size();
    while (last - at >= CentralSize && get<uint32_t>(at) == CentralHeader) {
        const int nameLength = get<uint16_t>(at + 28), extraLength = get<uint16_t>(at + 30);
        const int commentLength = get<uint16_t>(at + 32);
        // The comment is not asked for here: if the last one is cut short, its entry is still
        // good, and the step below stops at the end of the directory.
        if (last - at < CentralSize + nameLength + extraLength)
            break;
        const uint16_t flags = get<uint16_t>(at + 8);
        ZipEntry entry;
        entry.method = get<uint16_t>(at + 10);
        entry.checksum = get<uint32_t>(at + 16);
        entry.packed = get<uint32_t>(at + 20);
        entry.unpacked = get<uint32_t>(at + 24);
        entry.header = get<uint32_t>(at + 42);
        entry.encrypted = flags & Encrypted;
        entry.nameSize = nameLength;
        entry.name = entryName(at + CentralSize, nameLength, flags);
        readLargeSizes(at + CentralSize + nameLength, extraLength, entry);
        // With 200 bytes before the archive, a directory noted at 900 is found at 1100, and each
        // header lies 200 further on as well. This must come after readLargeSizes, which knows a
        // missing place by its exact value.
        entry.header += shift;
        at += std::min<int64_t>(CentralSize + nameLength + extraLength + commentLength, last - at);
        // Sizes from the extra field are signed here and may come out negative. Such entries are
        // left out and the reading goes on with the next.
        if (isSafe(entry.name) && entry.packed >= 0 && entry.unpacked >= 0)
            m_entries.push_back(std::move(entry));
    }
    // A hole in the directory hides the rest of it.
    return !m_entries.empty() && last - at < CentralSize;
}

void ZipArchive::findEntries()
{
    int64_t at = 0;
    const int64_t size = m_file->size();
    while (at + LocalSize <= size) {
        const QByteArray header = m_file->read(at, LocalSize);
        // The first directory record ends the search, since the local entries stand before it.
        if (header.size() < LocalSize || get<uint32_t>(header.constData()) == CentralHeader)
            return;
        if (get<uint32_t>(header.constData()) != LocalHeader) {
            // After a hole the next entry tells where things go on.
            const QByteArray rest = m_entries.empty() ? QByteArray() : m_file->read(at + 1, Chunk);
            // Before the first entry there is no search: a file that doesn't begin with a local
            // header gives no entries.
            const int next = rest.indexOf(QByteArray("PK\3\4", 4));
            if (rest.size() < LocalSize)
                return;
            // The search began at at + 1, hence the 1 after a find. Without one, the last three
            // bytes are searched again in the next round, since a signature may begin in them.
            at += next >= 0 ? next + 1 : rest.size() - 3;
            continue;
        }
        const char *record = header.constData();
        const int nameLength = get<uint16_t>(record + 26), extraLength = get<uint16_t>(record + 28);
        const QByteArray names = m_file->read(at + LocalSize, nameLength + extraLength);
        if (names.size() < nameLength + extraLength)
            return;
        const uint16_t flags = get<uint16_t>(record + 6);
        ZipEntry entry;
        entry.header = at;
        entry.method = get<uint16_t>(record + 8);
        entry.checksum = get<uint32_t>(record + 14);
        entry.packed = get<uint32_t>(record + 18);
        entry.unpacked = get<uint32_t>(record + 22);
        entry.encrypted = flags & Encrypted;
        entry.name = entryName(names.constData(), nameLength, flags);
        readLargeSizes(names.constData() + nameLength, extraLength, entry);
        const int64_t data = at + LocalSize + nameLength + extraLength;
        at = data + entry.packed;
        if (flags & SizesFollow) {
            // The length is known only after unpacking.
            if (entry.method != 8)
                return;
            // A deflate stream marks its own end, so unpacking shows where the entry stops. Size
            // and checksum are taken from the unpacked bytes and not from the descriptor. A stream
            // that breaks off or passes 64 MiB moves the search to the end of the file, which
            // makes this entry the last.
            bool complete = false;
            constexpr int64_t limit = 64 << 20;
            const QByteArray bytes = inflated(*m_file, data, size - data, Chunk, limit, &entry.packed, &complete);
            entry.unpacked = bytes.size();
            entry.checksum = uint32_t(crc32(0, reinterpret_cast<const Bytef *>(bytes.constData()), uInt(bytes.size())));
            at = complete ? data + entry.packed : size;
            // The signature is optional: a checksum and two sizes take 12 bytes without it and 16
            // with it. Behind a longer descriptor the search for the next signature finds the way
            // again.
            const QByteArray descriptor = m_file->read(at, 24);
            if (descriptor.size() >= 4 && get<uint32_t>(descriptor.constData()) == DataDescriptor) {
                const int next = descriptor.indexOf(QByteArray("PK\3\4", 4), 12);
                at += next == 16 || next == 24 ? next : 16;
            } else {
                at += 12;
            }
        }
        if (isSafe(entry.name) && entry.packed >= 0 && entry.unpacked >= 0)
            m_entries.push_back(std::move(entry));
        // A negative size could lead back to bytes already seen. Past this check the place is
        // always behind the current header, so the loop comes to an end.
        if (at <= data - LocalSize)
            return;
    }
}

bool ZipArchive::hasHeader(const ZipEntry &entry) const
{
    const QByteArray header = m_file->read(entry.header, sizeof LocalHeader);
    return header.size() == sizeof LocalHeader && get<uint32_t>(header.constData()) == LocalHeader;
}

int64_t ZipArchive::dataOffset(const ZipEntry &entry) const
{
    // The lengths in the local header count, since its extra field may differ from the one in the
    // directory. If the header can't be read, the length of the name from the directory has to do.
    const QByteArray header = hasHeader(entry) ? m_file->read(entry.header, LocalSize) : QByteArray();
    // Few writers put anything between name and bytes.
    const int before = header.size() < LocalSize ? entry.nameSize : get<uint16_t>(header.constData() + 26) + get<uint16_t>(header.constData() + 28);
    return entry.header + LocalSize + before;
}

QByteArray ZipArchive::read(const ZipEntry &entry, int64_t limit, bool *damaged) const
{
    const int64_t data = dataOffset(entry);
    bool complete = false;
    QByteArray bytes;
    if (!entry.encrypted) {
        if (entry.method == 0) {
            bytes = m_file->read(data, std::min(entry.packed, limit));
            // Encrypted entries and other methods never get here, so they come back empty and are
            // reported as damaged.
            complete = bytes.size() == entry.unpacked;
        } else if (entry.method == 8) {
            bytes = inflated(*m_file, data, entry.packed, entry.unpacked, limit, nullptr, &complete);
        }
    }
    // A limit below the entry's size also reports damage, since the bytes are incomplete. Whoever
    // wants a true answer passes at least entry.unpacked, as isWhole does.
    if (damaged) {
        *damaged = !complete
            || crc32(0, reinterpret_cast<const Bytef *>(bytes.constData()), uInt(bytes.size())) != entry.checksum;
    }
    return bytes;
}

QByteArray ZipArchive::readFrom(const ZipEntry &entry, int64_t place, int64_t count) const
{
    const bool isPlain = !entry.encrypted && entry.method == 0;
    // The count is cut at the end of the entry. Packed entries give nothing, since a place within
    // them can't be reached without unpacking what stands before.
    return isPlain ? m_file->read(dataOffset(entry) + place, std::min(count, entry.packed - place)) : QByteArray();
}

void ZipArchive::keep(const ZipEntry &entry) const
{
    // Begins at the header and not at the data, so that a later dataOffset is answered from the
    // kept block too.
    m_file->keep(entry.header, dataOffset(entry) + entry.packed - entry.header);
}

void ZipArchive::check(const ZipEntry &entry) const
{
    // An encrypted entry can't be judged here, so it doesn't mark the archive as damaged.
    if (!isWhole(entry) && !entry.encrypted)
        m_damaged = true;
}

bool ZipArchive::isWhole(const ZipEntry &entry) const
{
    constexpr int64_t Film = 256 << 20;
    // The key describes place and content and leaves out the name, so an entry that was renamed is
    // not read again.
    const std::tuple known(entry.header, entry.packed, entry.unpacked, entry.checksum);
    {
        const std::lock_guard<std::mutex> guard(m_lock);
        if (const auto read = m_whole.find(known); read != m_whole.end())
            return read->second;
    }
    bool isDamaged = false;
    // Entries that unpack to more than 256 MiB count as whole without being read. The lock is not
    // held meanwhile: two threads may do the same work, but they note the same answer.
    if (entry.unpacked <= Film)
        read(entry, entry.unpacked, &isDamaged);
    const std::lock_guard<std::mutex> guard(m_lock);
    return m_whole[known] = !isDamaged;
}

void ZipArchive::touch(const ZipEntry &entry, int64_t from, int64_t count) const
{
    // The bytes are dropped; only the reading matters. That is why the lengths of name and extra
    // field are not looked up and the place is only near the data.
    m_file->read(entry.header + LocalSize + from, std::min(count, entry.packed - from));
}

bool ZipArchive::isAtHand(const ZipEntry &entry) const
{
    const int64_t data = dataOffset(entry);
    // Reads the entry through once, but stops as soon as the file has been copied, since
    // everything is then at hand.
    for (int64_t at = 0; at < entry.packed && !m_file->isKept(); at += Chunk) {
        const int64_t piece = std::min(Chunk, entry.packed - at);
        if (m_file->read(data + at, piece).size() != piece)
            return false;
    }
    return true;
}

bool ZipArchive::copyPacked(const ZipEntry &entry, QIODevice *to) const
{
    const int64_t data = dataOffset(entry);
    for (int64_t done = 0; done < entry.packed;) {
        const QByteArray piece = m_file->read(data + done, std::min(Chunk, entry.packed - done));
        // Moves on by what really came, so short reads do no harm, while an empty one before the
        // end is a failure.
        if (piece.isEmpty() || to->write(piece) != piece.size())
            return false;
        done += piece.size();
    }
    return true;
}

bool ZipArchive::unpack(const ZipEntry &entry, const std::function<bool(const QByteArray &)> &take) const
{
    constexpr uint16_t Stored = 0, Deflated = 8;
    z_stream stream {};
    // inflateInit2 comes last in the condition, so a return here leaves no stream open. It is also
    // set up for stored entries, and the one inflateEnd below fits both.
    if (entry.encrypted || (entry.method != Stored && entry.method != Deflated) || inflateInit2(&stream, -MAX_WBITS) != Z_OK)
        return false;
    const int64_t data = dataOffset(entry);
    int64_t given = 0;
    const auto give = [&](const QByteArray &piece) {
        // Counted before the piece is handed on: with 10 bytes promised and pieces of 6, the first
        // is taken and the second, which makes 12, is refused.
        given += piece.size();
        return given <= entry.unpacked && take(piece);
    };
    bool isGood = true;
    for (int64_t place = 0; isGood && place < entry.packed; place += Chunk) {
        QByteArray piece = m_file->read(data + place, std::min(Chunk, entry.packed - place));
        if (entry.method == Stored || piece.isEmpty()) {
            isGood = !piece.isEmpty() && give(piece);
            continue;
        }
        stream.next_in = reinterpret_cast<Bytef *>(piece.data());
        stream.avail_in = uInt(piece.size());
        // A full output buffer may mean that more is waiting in the stream, so the same input goes
        // on. If it was filled exactly, the next call gives nothing and Z_BUF_ERROR is no fault.
        do {
            QByteArray out(int(Chunk), Qt::Uninitialized);
            stream.next_out = reinterpret_cast<Bytef *>(out.data());
            stream.avail_out = uInt(out.size());
            const int result = inflate(&stream, Z_NO_FLUSH);
            out.truncate(out.size() - int(stream.avail_out));
            isGood = (result == Z_OK || result == Z_STREAM_END || result == Z_BUF_ERROR) && (out.isEmpty() || give(out));
        } while (isGood && !stream.avail_out);
    }
    inflateEnd(&stream);
    // Only the length is compared, not the checksum. The receiver has already been given the
    // pieces when this turns out false, and has to discard them.
    return isGood && given == entry.unpacked;
}

/// From there on, as it follows what stands before.
static QByteArray deflatedPiece(const QByteArray &bytes, int start, int size)
{
    z_stream stream {};
    // To get its usual memory takes longer than to pack a small part.
    constexpr int Small = 1 << 14, Window = 1 << MAX_WBITS, EndOfPiece = 16;
    const bool isSmall = bytes.size() <= Small, isLast = start + size >= bytes.size();
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, isSmall ? -14 : -MAX_WBITS, isSmall ? 6 : 9, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    auto *const data = reinterpret_cast<Bytef *>(const_cast<char *>(bytes.constData()));
    // Up to 32 KiB before the piece serve as its dictionary, so it can refer back to them as if
    // all had been packed in one go. The first piece has none.
    const int known = std::min(start, Window);
    if (known)
        deflateSetDictionary(&stream, data + start - known, uInt(known));
    // Large enough for the whole result and the mark of a flush, so that a single call of deflate
    // does.
    QByteArray out(int(deflateBound(&stream, uLong(size))) + EndOfPiece, Qt::Uninitialized);
    stream.next_in = data + start;
    stream.avail_in = uInt(size);
    stream.next_out = reinterpret_cast<Bytef *>(out.data());
    stream.avail_out = uInt(out.size());
    // A flush ends the piece on a byte boundary without marking the end of the stream, so the
    // pieces can simply be joined. Only the last one carries the end mark.
    deflate(&stream, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    out.truncate(int(stream.total_out));
    deflateEnd(&stream);
    return out;
}

QByteArray deflated(const QByteArray &bytes)
{
    constexpr int Piece = 1 << 20;
    if (bytes.size() <= 2 * Piece)
        return deflatedPiece(bytes, 0, bytes.size());
    // Somebody waits while a whole Chinese font is packed, so all threads that have nothing to do help. Each computer makes the same pieces.
    std::vector<QByteArray> pieces(size_t((bytes.size() - 1) / Piece + 1));
    // Each number is given out once, so no two threads write the same element of pieces and no
    // lock is needed.
    std::atomic<size_t> next { 0 };
    const auto work = [&] {
        for (size_t i = next++; i < pieces.size(); i = next++)
            pieces[i] = deflatedPiece(bytes, int(i) * Piece, std::min(Piece, bytes.size() - int(i) * Piece));
    };
    // Shared with the helpers, because the last of them may still be inside release() when
    // acquire() returns here. The rest is captured by reference, which holds because this function
    // waits for them.
    const auto done = std::make_shared<QSemaphore>();
    int helpers = 0;
    const auto help = [&work, done] {
        work();
        done->release();
    };
    // tryStart refuses when no thread is free, and then this thread does the remaining work
    // itself. For 2.5 MiB there are three pieces and at most two helpers.
    while (size_t(helpers) + 1 < pieces.size() && QThreadPool::globalInstance()->tryStart(help))
        ++helpers;
    work();
    done->acquire(helpers);
    QByteArray all;
    for (const QByteArray &piece : pieces) {
        // An empty piece means that zlib failed, and a stream with a gap would be worthless, so
        // there is no result at all.
        if (piece.isEmpty())
            return {};
        all += piece;
    }
    return all;
}

QByteArray inflated(const QByteArray &deflated, int64_t limit)
{
    bool complete = false;
    // Whether the end was reached is not passed on: a broken stream gives the bytes up to the
    // break.
    return inflated(MemoryAccess(deflated), 0, deflated.size(), limit, limit, nullptr, &complete);
}

void KZipWriter::write(const QByteArray &bytes)
{
    // Once something fails, m_good stays false and nothing more is written here. Callers may go on
    // and look at the result of finish alone.
    m_good = m_good && m_device->write(bytes) == bytes.size();
    m_offset += bytes.size();
}

constexpr int64_t TooLarge = 0xFFFFFFFF; ///< stands for a number that follows elsewhere
constexpr uint16_t OldVersion = 20, LargeVersion = 45;

/// Where the numbers follow that don't fit.
static QByteArray largeNumbers(std::initializer_list<int64_t> numbers)
{
    QByteArray values, field;
    for (const int64_t number : numbers) {
        // In the order that readLargeSizes expects. If only the header's place is too large, the
        // field has 12 bytes: four for its head and eight for that number.
        if (number >= TooLarge)
            put(values, number);
    }
    if (values.isEmpty())
        return {};
    put<uint16_t>(field, 1);
    put(field, uint16_t(values.size()));
    return field + values;
}

bool ZipArchive::isBomb() const
{
    constexpr int64_t MostShrunk = int64_t(2) << 30;
    int64_t packed = 0, shrunk = 0;
    for (const ZipEntry &entry : m_entries) {
        packed += entry.packed;
        shrunk += std::max<int64_t>(0, entry.unpacked - entry.packed);
    }
    // Packed sizes that add up to more than the file mean that entries overlap. This isn't asked
    // of a cut-off archive. The second sum counts what unpacking adds, and an entry that shrinks
    // can't hide another that grows.
    return (packed > size() && !isCutOff()) || shrunk > MostShrunk;
}

void KZipWriter::begin(ZipEntry &entry)
{
    // Noted in the entry itself, which finish reads again. Callers therefore pass the element of
    // m_entries and not a copy. Sizes and checksum must be known by now, since no descriptor
    // follows the data.
    entry.header = m_offset;
    // Here both sizes follow as soon as one of them is too large.
    const bool isLarge = std::max(entry.packed, entry.unpacked) >= TooLarge;
    const QByteArray name = entry.name.toUtf8();
    QByteArray header, extra;
    if (isLarge) {
        put<uint16_t>(extra, 1);
        put<uint16_t>(extra, 16);
        put(extra, entry.unpacked);
        put(extra, entry.packed);
    }
    put(header, LocalHeader);
    put(header, isLarge ? LargeVersion : OldVersion);
    put<uint16_t>(header, NamesAreUtf8);
    put(header, entry.method);
    put(header, entry.time);
    put(header, entry.checksum);
    put(header, uint32_t(isLarge ? TooLarge : entry.packed));
    put(header, uint32_t(isLarge ? TooLarge : entry.unpacked));
    put(header, uint16_t(name.size()));
    put(header, uint16_t(extra.size()));
    write(header + name + extra);
}

void KZipWriter::add(const ZipEntry &entry, const QByteArray &packed)
{
    m_entries.push_back(entry);
    begin(m_entries.back());
    write(packed);
}

void KZipWriter::copy(const ZipEntry &entry, const QString &name, const ZipArchive &from)
{
    m_entries.push_back(entry);
    m_entries.back().name = name;
    begin(m_entries.back());
    // The packed bytes go over unchanged and straight to the device, past write(), so the offset
    // is moved by hand. The place in the old archive comes from entry, as begin has changed the
    // new element.
    m_good = m_good && from.copyPacked(entry, m_device);
    m_offset += entry.packed;
}

static uint32_t packedTime(const QDateTime &time)
{
    const QDate date = time.date();
    const QTime clock = time.time();
    // Seven bits hold the years since 1980 and seconds are halved to fit five: 2024-03-05 10:20:30
    // is packed from 44, 3, 5, 10, 20 and 15.
    return uint32_t(qBound(0, date.year() - 1980, 127) << 25 | date.month() << 21 | date.day() << 16 | clock.hour() << 11
        | clock.minute() << 5 | clock.second() / 2);
}

void KZipWriter::store(const QString &name, QIODevice *content)
{
    constexpr int Piece = 1 << 20;
    const int64_t size = content->size();
    // The content is read twice, first for the checksum, which stands in the header before the
    // data, and then to write it. So the device must be able to seek and must not change in
    // between.
    uLong checksum = 0;
    for (int64_t left = size; m_good && left > 0;) {
        const QByteArray bytes = content->read(std::min<int64_t>(left, Piece));
        checksum = crc32(checksum, reinterpret_cast<const Bytef *>(bytes.constData()), uInt(bytes.size()));
        left -= bytes.size();
        m_good = !bytes.isEmpty();
    }
    ZipEntry entry;
    entry.name = name;
    entry.packed = entry.unpacked = size;
    entry.checksum = uint32_t(checksum);
    if (const auto *file = qobject_cast<QFile *>(content))
        entry.time = packedTime(QFileInfo(*file).lastModified());
    m_entries.push_back(entry);
    begin(m_entries.back());
    m_good = m_good && content->seek(0);
    for (int64_t left = size; m_good && left > 0;) {
        const QByteArray bytes = content->read(std::min<int64_t>(left, Piece));
        write(bytes);
        left -= bytes.size();
        m_good = m_good && !bytes.isEmpty();
    }
}

void KZipWriter::store(const QString &name, const zbase::ByteSource &content)
{
    ZipEntry entry;
    entry.name = name;
    entry.packed = entry.unpacked = content.size();
    entry.checksum = content.checksum();
    m_entries.push_back(entry);
    begin(m_entries.back());
    // The size and checksum come from the source before its bytes do. After each piece the closure
    // answers whether writing still works.
    m_good = m_good && content.copyTo([this](const QByteArray &piece) { return write(piece), m_good; });
}

bool KZipWriter::finish()
{
    const int64_t begin = m_offset;
    for (const ZipEntry &entry : m_entries) {
        const QByteArray name = entry.name.toUtf8();
        const QByteArray extra = largeNumbers({ entry.unpacked, entry.packed, entry.header });
        const uint16_t version = extra.isEmpty() ? OldVersion : LargeVersion;
        QByteArray record;
        // Some programs take the names of archives made elsewhere for those of an old code page, whatever their flags say.
        constexpr uint16_t MadeOnUnix = 3 << 8;
        constexpr uint32_t UsualFile = 0100644u << 16;
        // UTF-8 needs as many bytes as the string has characters only when all are ASCII; an
        // accented letter already takes two bytes for one.
        const bool isPlain = name.size() == entry.name.size();
        put(record, CentralHeader);
        put<uint16_t>(record, isPlain ? version : version | MadeOnUnix);
        put(record, version);
        put<uint16_t>(record, NamesAreUtf8);
        put(record, entry.method);
        put(record, entry.time);
        put(record, entry.checksum);
        // A number too large becomes 0xFFFFFFFF, which tells readers to look for it in the extra
        // field made above.
        put(record, uint32_t(std::min(entry.packed, TooLarge)));
        put(record, uint32_t(std::min(entry.unpacked, TooLarge)));
        put(record, uint16_t(name.size()));
        put(record, uint16_t(extra.size()));
        record.append(6, '\0'); // no comment or disk
        put(record, isPlain ? 0 : UsualFile);
        put(record, uint32_t(std::min(entry.header, TooLarge)));
        write(record + name + extra);
    }
    constexpr uint16_t MostEntries = 0xFFFF;
    const int64_t length = m_offset - begin, count = int64_t(m_entries.size());
    QByteArray end;
    // The 64-bit records are written only when a number doesn't fit the old end record, so usual
    // archives stay without them.
    if (count >= MostEntries || std::max(length, begin) >= TooLarge) {
        // The record has 56 bytes, and its length is given without the first 12, which are the
        // signature and this number.
        constexpr int64_t RestOfRecord = 44;
        put(end, EndRecord64);
        put(end, RestOfRecord);
        put(end, LargeVersion);
        put(end, LargeVersion);
        put<int64_t>(end, 0); // one disk
        put(end, count);
        put(end, count);
        put(end, length);
        put(end, begin);
        put(end, EndLocator64);
        put<uint32_t>(end, 0);
        // The place of the 64-bit record, directly behind the directory. The locator has to stand
        // right before the old end record, where readDirectory looks for it.
        put(end, begin + length);
        put<uint32_t>(end, 1);
    }
    put(end, EndRecord);
    put<uint32_t>(end, 0);
    put(end, uint16_t(std::min<int64_t>(count, MostEntries)));
    put(end, uint16_t(std::min<int64_t>(count, MostEntries)));
    put(end, uint32_t(std::min(length, TooLarge)));
    put(end, uint32_t(std::min(begin, TooLarge)));
    put<uint16_t>(end, 0);
    write(end);
    return m_good;
}

}
