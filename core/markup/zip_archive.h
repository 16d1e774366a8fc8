#pragma once
// The zip format, as far as packages use it: stored and deflated entries, random access, files without their end.
#include "core/base/byte_source.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>
#include <vector>

#include <QByteArray>
#include <QString>

class QIODevice;

namespace opc {

/// Read access at any place, from any thread.
class RandomAccess {
public:
    virtual ~RandomAccess() = default;
    virtual int64_t size() const = 0;
    /// What is there, at most `count` bytes.
    virtual QByteArray read(int64_t offset, int64_t count) const = 0;
    /// Nothing can take it away any more.
    virtual bool isKept() const { return true; }
    /// Reads what lies there and holds it in memory until all is kept.
    virtual void keep(int64_t, int64_t) const { }

    /// What the file holds now, whoever writes to it later: small files are copied at once, large ones in the background.
    /// Null when the file can't be opened.
    static std::shared_ptr<RandomAccess> file(const QString &path);
    /// Before a file is written over: whoever reads it here goes on with a copy. False when there is no room for one.
    static bool leaveFile(const QString &path);
    static std::shared_ptr<RandomAccess> memory(const QByteArray &bytes);
};

struct ZipEntry {
    QString name;
    int64_t header = 0; ///< place of the local header
    int nameSize = 0; ///< of the name there, in bytes
    int64_t packed = 0, unpacked = 0;
    uint32_t checksum = 0;
    uint16_t method = 0; ///< 0 stored, 8 deflated
    bool encrypted = false;
    uint32_t time = 0x00210000; ///< when it was changed, as these archives pack it: usually the first day of 1980
};

class ZipArchive {
public:
    /// Null when it is no archive.
    static std::shared_ptr<const ZipArchive> open(std::shared_ptr<RandomAccess> file);

    const std::vector<ZipEntry> &entries() const { return m_entries; }
    int64_t size() const { return m_file->size(); }
    /// The directory at the end was missing; entries were found one by one.
    bool isCutOff() const { return m_cutOff; }
    /// A small file that stands for any amount: names share what lies in it, or it shrank to next to nothing. Not to be written anew as a whole.
    bool isBomb() const;
    /// That, or entries have lost their beginning, or check() found one that isn't as it was.
    bool isDamaged() const { return m_damaged; }

    /// As much as can be had, at most `limit` bytes; `damaged` is set when that isn't all of the entry.
    QByteArray read(const ZipEntry &entry, int64_t limit, bool *damaged = nullptr) const;
    /// Of an entry that lies there as it is; null of packed ones.
    QByteArray readFrom(const ZipEntry &entry, int64_t place, int64_t count) const;
    /// Its packed bytes outlive the disk where they lie.
    void keep(const ZipEntry &entry) const;
    void check(const ZipEntry &entry) const;
    /// The same, but it is read only once, and films not at all: whoever takes the packed bytes elsewhere takes their checksum, too.
    bool isWhole(const ZipEntry &entry) const;
    /// Whatever it claims, so many bytes lie in the file.
    bool isThere(const ZipEntry &entry) const { return entry.packed <= size() - dataOffset(entry); }
    /// Makes the system read some of the packed bytes.
    void touch(const ZipEntry &entry, int64_t from, int64_t count) const;
    /// All its packed bytes can be read.
    bool isAtHand(const ZipEntry &entry) const;
    /// Writes the packed bytes as they are.
    bool copyPacked(const ZipEntry &entry, QIODevice *to) const;
    /// All of the entry, unpacked, piece by piece. False when it can't be had whole, or wasn't taken.
    bool unpack(const ZipEntry &entry, const std::function<bool(const QByteArray &)> &take) const;

private:
    bool readDirectory();
    void findEntries();
    bool hasHeader(const ZipEntry &entry) const;
    /// Where the entry's packed bytes begin.
    int64_t dataOffset(const ZipEntry &entry) const;

    std::shared_ptr<RandomAccess> m_file;
    std::vector<ZipEntry> m_entries;
    bool m_cutOff = false;
    mutable std::atomic<bool> m_damaged { false };
    mutable std::mutex m_lock;
    mutable std::map<std::tuple<int64_t, int64_t, int64_t, uint32_t>, bool> m_whole; ///< of those that were read, by all that counts: many names may share a place
};

/// Raw deflated bytes.
QByteArray deflated(const QByteArray &bytes);
/// What they hold, as far as it can be had, at most `limit` bytes.
QByteArray inflated(const QByteArray &deflated, int64_t limit);

/// Writes entries one after another without going back. Times are constant, so that equal contents give equal files. What
/// is larger than 4 GiB gets longer numbers, which some old programs can't read.
class KZipWriter {
public:
    explicit KZipWriter(QIODevice *device)
        : m_device(device)
    {
    }
    /// `packed` already is in the entry's method.
    void add(const ZipEntry &entry, const QByteArray &packed);
    /// Something that may be large, as it is; a file brings its time. It is read twice, so it must stay as it is meanwhile.
    void store(const QString &name, QIODevice *content);
    void store(const QString &name, const zbase::ByteSource &content);
    /// An entry of another archive under a new name.
    void copy(const ZipEntry &entry, const QString &name, const ZipArchive &from);
    /// False when anything went wrong.
    bool finish();

private:
    void begin(ZipEntry &entry);
    void write(const QByteArray &bytes);

    QIODevice *m_device;
    int64_t m_offset = 0;
    std::vector<ZipEntry> m_entries;
    bool m_good = true;
};

}
