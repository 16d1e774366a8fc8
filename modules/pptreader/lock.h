#pragma once
#include "modules/pptreader/records.h"

#include <utility>
#include <vector>

namespace ppt {

/// Where files tell title, author and the like.
constexpr char kSummaryStream[] = "\5SummaryInformation", kMoreSummaryStream[] = "\5DocumentSummaryInformation", kLockedSummaryStream[] = "EncryptedSummary";

/// How a binary presentation is encrypted. An empty password opens those that were locked for the sake of macros. The cipher is
/// an old one, but the only one that the format has.
class Lock {
public:
    explicit Lock(const Record &session);
    /// A new one.
    explicit Lock(const QString &password);
    /// What the file says of it.
    QByteArray session() const;

    bool isKnown() const { return m_isKnown; }
    /// Sets the key when the password fits.
    bool opensWith(const QString &password) const;

    /// In place. Each object has a key of its own number.
    void openObject(QByteArray *stream, uint32_t offset, uint32_t number) const;
    void openPictures(QByteArray *stream) const { turnPictures(stream, true); }
    void closeObject(QByteArray *stream, uint32_t offset, uint32_t number) const;
    void closePictures(QByteArray *stream) const { turnPictures(stream, false); }

    /// Streams that tell title, author and the like lie in one.
    using Streams = std::vector<std::pair<QString, QByteArray>>;
    Streams openStreams(const QByteArray &stream) const;
    QByteArray closeStreams(const Streams &streams) const;

private:
    void turnPictures(QByteArray *stream, bool isLocked) const;
    void turn(QByteArray *bytes, int at, int size, uint32_t block) const;
    QByteArray key(uint32_t block) const;

    QByteArray m_salt, m_check, m_checkHash;
    int m_keyBytes = 0;
    bool m_isKnown = false;
    mutable QByteArray m_base;
};

}
