#pragma once
#include "core/base/new_file.h"

#include <QDateTime>

/// A file as somebody saw it, to be known again before another one takes its place.
class KnownFile {
public:
    enum State { Same, Changed, Missing, DiskGone };

    /// As it is now.
    void remember(const QString &path);
    /// As it was when the work in a backup began, whose note() said so. Its disk may be away.
    void recall(const QString &path, const QByteArray &note);
    QByteArray note() const;
    /// It was renamed.
    void moveTo(const QString &path) { m_path = path; }

    QString path() const { return m_path; }
    /// What lies there now. Another time alone is no change: programs that keep folders alike give it.
    State look();
    /// This very file lies there still: whoever may write there can give any other one its size and time, but not this.
    bool isUntouched() const;
    /// When that happened last; invalid where nobody knows.
    const QDateTime &lastChange() const { return m_lastChange; }
    /// People agreed to replace what look() saw.
    void accept();
    const FileFacts &facts() const { return m_facts; }
    /// The path leads to where this file's disk was.
    bool isDiskGone(const QString &path) const;
    /// Its folder, or the disk around it, has got another name: what lay beside the file lies there now.
    bool hasMovedWith(const QString &folder) const;

private:
    QString m_path;
    FileFacts m_facts, m_seen; ///< m_facts.size: -1 also while only the version is known
    QDateTime m_lastChange; ///< when anything about the file changed
    QByteArray m_version, m_seenVersion; ///< by what it holds; empty: there was no file
    bool m_mayBeGone = false; ///< people know, and save it there again
};

/// The file of an open presentation, and the lock on it. Any thread may take it: servers need a moment for each answer.
class KVynFileLock {
public:
    KVynFileLock() = default;
    KVynFileLock(const KVynFileLock &) = delete;
    ~KVynFileLock() { release(); }
    /// Takes over what another one holds and knows of that file. False when it doesn't.
    bool takeFrom(KVynFileLock *other, const QString &path);

    bool acquire(const QString &path);
    /// The same for a file that people open: old ones get the user's name inside, where others may open them, too.
    bool acquireOpened(const QString &path);
    void release();
    bool holds(const QString &path) const { return m_lock != NoFileLock && m_path == path; }
    bool isHeld() const { return m_lock != NoFileLock; }

    /// What this document was read from, or written to.
    KnownFile &file() { return m_file; }
    /// Locks keep out who asks for them: others may have put another file there meanwhile.
    bool isChangedByOthers(const QString &path) { return path == m_file.path() && m_file.look() == KnownFile::Changed; }

private:
    KnownFile m_file;
    QString m_path;
    FileLock m_lock = NoFileLock;
};
