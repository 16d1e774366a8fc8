#pragma once
#include "core/base/byte_source.h"

#include <QUrl>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

class QFile;

/// A medium for the media engine, which reads it on threads of its own and can open nothing else.
class MediumBytes {
public:
    /// One for all who play the same.
    static std::shared_ptr<MediumBytes> of(const zbase::ByteSourcePtr &data);
    ~MediumBytes();
    /// Under which the engine finds it while it lives. Other films could name one that can be guessed.
    QUrl url() const;
    int64_t size() const { return m_data->size(); }
    /// Waits for what is still packed, unless somebody stops that. Null at the end, and when it can't be had.
    QByteArray read(int64_t place, int64_t count, const std::atomic<bool> &isStopped) const;
    /// Whether it is a medium of its own, which nobody may play else.
    bool isPlayable(const std::atomic<bool> &isStopped);
    /// As PlayedMedium has it, once somebody asked for that.
    int turn() const { return m_turn; }

private:
    explicit MediumBytes(const zbase::ByteSourcePtr &data);
    bool take(const QByteArray &piece);

    const zbase::ByteSourcePtr m_data;
    const QString m_name;
    const std::unique_ptr<QFile> m_unpacked; ///< null where it can be read as it lies there, or when there is no room
    mutable std::mutex m_lock;
    mutable std::condition_variable m_grown;
    int64_t m_length = 0; ///< that is unpacked already
    bool m_isOver = false;
    std::atomic<bool> m_isPlayable { false };
    std::atomic<int> m_turn { 0 };
};

/// Once, before the first player.
void teachEngineOwnSource();
bool isOwnSource(const char *element);
