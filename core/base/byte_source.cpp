/*
 * Gives bytes a common face, whether they lie in memory or in a private copy of a file, and tells
 * whether two of them have the same content. Files under 8 MiB are held in memory, others are
 * copied piece by piece while their size and checksum are gathered. Comparison goes from cheap to
 * dear: size and checksum first, then the bytes or a digest. Tokens add a number from one table
 * shared by the whole process, which is guarded by a lock.
 */
#include "core/base/byte_source.h"

#include "core/base/files.h"
#include "core/base/temporary_files.h"

#include <QCryptographicHash>
#include <QFileInfo>

#include <algorithm>
#include <climits>
#include <map>
#include <mutex>
#include <vector>

#include <zlib.h>

namespace zbase {

constexpr int64_t Piece = 1 << 20;

// Sources without pieces of their own are handed over in one go. The size check catches a failed
// read, which comes as an empty array.
bool ByteSource::copyTo(const std::function<bool(const QByteArray &)> &take) const
{
    const QByteArray bytes = read();
    return bytes.size() == size() && take(bytes);
}

/// Empty when they can't be had.
static QByteArray digestOf(const ByteSource &bytes)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    return bytes.copyTo([&hash](const QByteArray &piece) { return hash.addData(piece), true; }) ? hash.result() : QByteArray();
}

bool isSameContent(const ByteSource &a, const ByteSource &b)
{
    if (&a == &b || a.size() != b.size() || a.checksum() != b.checksum())
        return &a == &b;
    return a.size() > Piece ? digestOf(a) == digestOf(b) : a.read() == b.read();
}

// Pieces chain: the sum of A given as before, with B as bytes, yields the sum of A and B together.
uint32_t checksumOf(const QByteArray &bytes, uint32_t before)
{
    return uint32_t(::crc32(before, reinterpret_cast<const Bytef *>(bytes.constData()), uInt(bytes.size())));
}

namespace {

class MemorySource final : public ByteSource {
public:
    MemorySource(const QByteArray &bytes, const QString &name)
        : m_bytes(bytes)
        , m_name(name)
        , m_checksum(checksumOf(bytes))
    {
    }
    int64_t size() const override { return m_bytes.size(); }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return m_bytes; }
    // The count is cut to the size before it becomes an int, so a huge one can't wrap.
    QByteArray readFrom(int64_t place, int64_t count) const override { return m_bytes.mid(int(place), int(std::min<int64_t>(count, m_bytes.size()))); }
    QString name() const override { return m_name; }

private:
    QByteArray m_bytes;
    QString m_name;
    uint32_t m_checksum;
};

class FileCopy final : public ByteSource {
public:
    /// False when it can't be copied whole.
    bool copy(QFile &source)
    {
        m_name = QFileInfo(source.fileName()).fileName();
        m_file = namelessFile(source.size());
        if (!m_file)
            return false;
        while (!source.atEnd()) {
            const QByteArray piece = source.read(Piece);
            // An empty piece before the end is a failed read; without this test the loop would
            // never finish.
            if (piece.isEmpty() || m_file->write(piece) != piece.size())
                return false;
            m_checksum = checksumOf(piece, m_checksum);
            m_size += piece.size();
        }
        return m_file->flush();
    }
    int64_t size() const override { return m_size; }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return m_size > INT_MAX - 32 ? QByteArray() : readAt(*m_file, 0, m_size); }
    QByteArray readFrom(int64_t place, int64_t count) const override { return readAt(*m_file, place, count); }
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
    {
        // 2.5 MiB go over as 1, 1 and 0.5 MiB; an empty copy makes no call and succeeds.
        for (int64_t place = 0; place < m_size; place += Piece) {
            const int64_t wanted = std::min(Piece, m_size - place);
            const QByteArray piece = readAt(*m_file, place, wanted);
            if (piece.size() != wanted || !take(piece))
                return false;
        }
        return true;
    }
    QString name() const override { return m_name; }

private:
    std::unique_ptr<QFile> m_file;
    QString m_name;
    int64_t m_size = 0;
    uint32_t m_checksum = 0;
};

/// Numbers for contents. Reads only what is in memory and what has the checksum of another one.
class Contents {
public:
    int numberOf(const ByteSourcePtr &bytes)
    {
        // Held while digests are read as well, so two threads can't give one content two numbers.
        const std::lock_guard<std::mutex> guard(m_lock);
        std::vector<Known> &alike = m_known[{ bytes->checksum(), bytes->size() }];
        const auto held = std::find_if(alike.begin(), alike.end(), [&](const Known &known) { return known.bytes.lock() == bytes; });
        if (held != alike.end())
            return held->number;
        // Recoloured drawings are made anew each time.
        const bool isMade = dynamic_cast<const MemorySource *>(bytes.get());
        // The first file of its size and checksum isn't read: its digest waits until another one
        // turns up.
        Known added { bytes, isMade || !alike.empty() ? digestOf(*bytes) : QByteArray(), 0 };
        for (Known &known : alike) {
            const ByteSourcePtr other = known.digest.isEmpty() ? known.bytes.lock() : nullptr;
            if (other)
                known.digest = digestOf(*other);
            if (!added.digest.isEmpty() && known.digest == added.digest)
                added.number = known.number;
        }
        if (!added.number)
            added.number = ++m_last;
        // Gone sources without a digest can't be compared any more, and those with the new number
        // are replaced by the new row. Others stay, so that the same content gets its old number
        // when it comes back.
        const auto isOver = [&](const Known &known) { return known.bytes.expired() && (known.digest.isEmpty() || known.number == added.number); };
        alike.erase(std::remove_if(alike.begin(), alike.end(), isOver), alike.end());
        alike.push_back(added);
        return added.number;
    }

private:
    struct Known {
        std::weak_ptr<const ByteSource> bytes;
        QByteArray digest;
        int number;
    };

    std::mutex m_lock;
    std::map<std::pair<uint32_t, int64_t>, std::vector<Known>> m_known;
    int m_last = 0;
};

}

QString tokenOf(const ByteSourcePtr &bytes)
{
    static Contents contents;
    return QStringLiteral("%1-%2-%3").arg(bytes->size()).arg(bytes->checksum()).arg(contents.numberOf(bytes));
}

ByteSourcePtr fileSource(const QString &path, QString *real)
{
    constexpr qint64 Large = 8 << 20;
    QFile file(path);
    if (!openToRead(file) || !file.size())
        return nullptr;
    // Asked of the opened file, not of the path, which may lead elsewhere by now. It is set even
    // when the copy fails later.
    if (real)
        *real = QFile::symLinkTarget(pathOfNameless(file));
    if (file.size() < Large) {
        const QByteArray bytes = file.readAll();
        return bytes.size() == file.size() ? byteSource(bytes, QFileInfo(path).fileName()) : nullptr;
    }
    const auto copy = std::make_shared<FileCopy>();
    return copy->copy(file) ? copy : nullptr;
}

ByteSourcePtr byteSource(const QByteArray &bytes, const QString &name)
{
    return std::make_shared<MemorySource>(bytes, name);
}

}
