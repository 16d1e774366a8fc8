#pragma once
// The bytes of compound files: a file system of sectors with a tree of named storages and streams.
#include "core/base/block_bytes.h"
#include "core/base/byte_source.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

struct StorageEntry {
    QString name;
    bool isStorage = false;
    CLSID classId {};
    uint32_t stateBits = 0;
    uint64_t created = 0, modified = 0; ///< 100 ns since 1601
    SharedBlock data; ///< of a stream
    std::vector<QByteArray> pieces {}; ///< the same to be written, where it is too long to join them
    zbase::ByteSourcePtr source {}; ///< the same, where nobody should hold it in memory
    std::vector<std::pair<int64_t, int64_t>> places {}; ///< of a stream that wasn't read: places and lengths of its pieces in the file
    std::vector<std::shared_ptr<StorageEntry>> children; ///< in the order of the file format

    /// Case does not matter; null when there is none.
    std::shared_ptr<StorageEntry> find(const QString &name) const;
    void insert(std::shared_ptr<StorageEntry> child);
};

class QFileDevice;
class QIODevice;

bool isCompoundFile(const QByteArray &start);
/// Null when it is no compound file. From a damaged one everything readable comes.
std::shared_ptr<StorageEntry> readCompoundFile(const QByteArray &file);
/// The same of an open file. unread: a stream that nobody wants now; it tells its places, however long it is.
std::shared_ptr<StorageEntry> readCompoundFile(QIODevice *file, const QString &unread = {}, bool *isCutOff = nullptr);
/// Where the names of the streams are lost with the file's end: the first stream that begins like that. Empty without one.
QByteArray findCompoundStream(QIODevice *file, const std::function<bool(const QByteArray &start)> &isWanted);
/// Writes a short stream again where it lies, so that the file keeps its size and nothing else moves. `change` gets its bytes
/// and how many have room; without an answer, or where the file is damaged, all stays as it is.
bool changeSmallStream(
    QFileDevice *file, const QString &name, const std::function<QByteArray(const QByteArray &bytes, int room)> &change);
QByteArray writeCompoundFile(const StorageEntry &root);
/// The same file, to be written piece by piece. Long streams aren't copied.
std::vector<QByteArray> compoundFilePieces(const StorageEntry &root);
/// False when it wasn't taken, or a source failed. Streams may have 4 GB.
bool writeCompoundFile(const StorageEntry &root, QIODevice *to);
