#pragma once
#include "core/base/byte_source.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

class QFile;

/// A medium for those who decode it, wherever it lies.
class MediumBytes {
public:
    /// One for all who play the same.
    static std::shared_ptr<MediumBytes> of(const zbase::ByteSourcePtr &data);
    ~MediumBytes();
    int64_t size() const { return m_data->size(); }
    /// Waits for what is still packed, unless somebody stops that. Null at the end, and when it can't be had.
    QByteArray read(int64_t place, int64_t count, const std::atomic<bool> &isStopped) const;

private:
    explicit MediumBytes(const zbase::ByteSourcePtr &data);
    bool take(const QByteArray &piece);

    const zbase::ByteSourcePtr m_data;
    const std::unique_ptr<QFile> m_unpacked; ///< null where it can be read as it lies there, or when there is no room
    mutable std::mutex m_lock;
    mutable std::condition_variable m_grown;
    int64_t m_length = 0; ///< that is unpacked already
    bool m_isOver = false;
};
