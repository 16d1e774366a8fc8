#pragma once
#include "core/base/files.h"

#include <QDateTime>

/// The lock that an open presentation holds on its file. Any thread may take it: servers need a moment for each answer.
class KVynFileLock {
public:
    KVynFileLock() = default;
    KVynFileLock(const KVynFileLock &) = delete;
    ~KVynFileLock() { release(); }
    /// Takes over what another one holds and remembers of that file. False when it doesn't.
    bool takeFrom(KVynFileLock *other, const QString &path);

    bool acquire(const QString &path);
    void release();
    bool holds(const QString &path) const { return m_lock != NoFileLock && m_path == path; }
    bool isHeld() const { return m_lock != NoFileLock; }

    /// The file is what this document was read from, or written to.
    void remember(const QString &path);
    bool remembers(const QString &path) const { return m_remembered == path; }
    /// It is newer than this document.
    void mistrust(const QString &path);
    /// Locks keep out who asks for them: others may have put another file there meanwhile.
    bool isChangedByOthers(const QString &path);
    /// Its folder is still there, but others have renamed, moved or deleted it.
    bool isTakenAway(const QString &path) const;

private:
    struct Stamp {
        qint64 size = -1;
        QDateTime modified;
        bool operator==(const Stamp &other) const { return size == other.size && modified == other.modified; }
    };
    static Stamp stampOf(const QString &path);

    QString m_path, m_remembered;
    Stamp m_stamp;
    QByteArray m_version; ///< for files that only got another time
    FileLock m_lock = NoFileLock;
};
