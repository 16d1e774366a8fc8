#include "vyn/application/presentation/file_lock.h"

#include "core/base/file_lock.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/real_path.h"
#include "core/base/strings.h"
#include "vyn/application/backup/backup_files.h"

#include <QDir>
#include <QFileInfo>

/// Nobody can set it. Once a file is open, servers don't tell it from memory.
static QDateTime lastChangeOf(const QString &path)
{
    QFile file(path);
    openToRead(file);
    return QFileInfo(path).metadataChangeTime();
}

void KnownFile::remember(const QString &path)
{
    m_path = path;
    m_lastChange = lastChangeOf(path);
    m_facts = FileFacts::of(path);
    m_version = m_facts.exists() ? backup::versionOf(path) : QByteArray();
    m_mayBeGone = false;
}

void KnownFile::recall(const QString &path, const QByteArray &note)
{
    const QByteArrayList lines = note.split('\n');
    m_path = path;
    m_lastChange = {};
    m_facts = {};
    m_facts.disk = lines.value(1);
    m_facts.place = lines.value(2);
    m_version = lines.first().isEmpty() ? QByteArray("unknown") : lines.first();
    m_mayBeGone = false;
}

QByteArray KnownFile::note() const
{
    return m_version + '\n' + m_facts.disk + '\n' + m_facts.place;
}

KnownFile::State KnownFile::look()
{
    m_seen = FileFacts::of(m_path);
    m_seenVersion.clear();
    if (!m_seen.exists()) {
        const bool isOtherDisk = !m_facts.disk.isEmpty() && m_seen.disk != m_facts.disk;
        return m_seen.disk.isEmpty() || isOtherDisk ? DiskGone : m_version.isEmpty() || m_mayBeGone || m_seen.isHidden ? Same : Missing;
    }
    // Who puts a link to another file there can give the known one its size and time before.
    if (m_seen.isSameFile(m_facts) && (!QFileInfo(m_path).isSymLink() || isHeldHere(realPath(m_path))))
        return Same;
    m_seenVersion = backup::versionOf(m_path);
    if (m_seenVersion != m_version)
        return Changed;
    m_facts = m_seen;
    return Same;
}

bool KnownFile::isUntouched() const { return lastChangeOf(m_path) == m_lastChange; }

void KnownFile::accept()
{
    m_facts = m_seen;
    m_mayBeGone = !m_seen.exists();
    // The file that was gone is known again when it comes back, as with a server.
    if (m_seen.exists())
        m_version = m_seenVersion;
}

bool KnownFile::isDiskGone(const QString &path) const
{
    return m_facts.isDiskGone(path) && !FileFacts::of(m_path).exists();
}

bool KnownFile::hasMovedWith(const QString &folder) const
{
    const QFileInfo former(m_path), now(QDir(folder), former.fileName());
    return !m_version.isEmpty() && !former.dir().exists() && now.exists() && backup::versionOf(now.filePath()) == m_version;
}

bool KVynFileLock::acquire(const QString &path)
{
    if (holds(path))
        return true;
    release();
    const FileLock lock = _XFileLockWrite(wstr(path));
    if (lock == NoFileLock || lock == FileLockFailed)
        return false;
    m_lock = lock;
    m_path = path;
    return true;
}

bool KVynFileLock::acquireOpened(const QString &path)
{
    if (holds(path))
        return true;
    // What arrived as mail or on a stick, or only we open, goes on as it came.
    const bool isForMany = !isForStrangers(path) && (isNetworkPath(path) || mayComeFromOthers(path));
    const bool isKnown = path == m_file.path() && m_file.look() == KnownFile::Same;
    if (isForMany && writeUserInside(path) && isKnown)
        m_file.remember(path); // our own name would make it seem changed by others
    return acquire(path);
}

void KVynFileLock::release()
{
    if (m_lock != NoFileLock)
        _XFileUnlockWrite(m_lock);
    m_lock = NoFileLock;
    m_path.clear();
}

bool KVynFileLock::takeFrom(KVynFileLock *other, const QString &path)
{
    if (!other || other->m_file.path() != path)
        return false;
    release();
    std::swap(m_path, other->m_path);
    std::swap(m_lock, other->m_lock);
    m_file = other->m_file;
    return true;
}
