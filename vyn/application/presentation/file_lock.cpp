#include "vyn/application/presentation/file_lock.h"

#include "core/base/strings.h"
#include "vyn/application/backup/backup_files.h"

#include <QDir>
#include <QFileInfo>

#include <utility>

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

void KVynFileLock::release()
{
    if (m_lock != NoFileLock)
        _XFileUnlockWrite(m_lock);
    m_lock = NoFileLock;
    m_path.clear();
}

bool KVynFileLock::takeFrom(KVynFileLock *other, const QString &path)
{
    if (!other || !other->remembers(path))
        return false;
    release();
    std::swap(m_path, other->m_path);
    std::swap(m_lock, other->m_lock);
    m_remembered = other->m_remembered;
    m_stamp = other->m_stamp;
    m_version = other->m_version;
    return true;
}

KVynFileLock::Stamp KVynFileLock::stampOf(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() ? Stamp { file.size(), file.lastModified() } : Stamp();
}

void KVynFileLock::remember(const QString &path)
{
    m_remembered = path;
    m_stamp = stampOf(path);
    m_version = backup::versionOf(path);
}

void KVynFileLock::mistrust(const QString &path)
{
    m_remembered = path;
    m_stamp = {};
}

bool KVynFileLock::isChangedByOthers(const QString &path)
{
    const Stamp now = stampOf(path);
    if (path != m_remembered || now.size < 0 || now == m_stamp)
        return false;
    if (now.size != m_stamp.size || backup::versionOf(path) != m_version)
        return true;
    m_stamp = now;
    return false;
}

bool KVynFileLock::isTakenAway(const QString &path) const
{
    return path == m_remembered && m_stamp.size >= 0 && !QFileInfo::exists(path) && QFileInfo(path).dir().exists();
}
