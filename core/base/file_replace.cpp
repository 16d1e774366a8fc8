#include "core/base/file_lock.h"
#include "core/base/files.h"

#include "core/base/disk_space.h"
#include "core/base/strings.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QThreadPool>

#include <cerrno>
#include <cstdio>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

class OpenFile {
public:
    OpenFile(const QByteArray &path, int flags, mode_t mode = 0600)
        : m_file(::open(path.constData(), flags | O_CLOEXEC, mode))
    {
    }
    ~OpenFile()
    {
        if (m_file >= 0)
            ::close(m_file);
    }
    OpenFile(const OpenFile &) = delete;
    int get() const { return m_file; }
    explicit operator bool() const { return m_file >= 0; }

private:
    int m_file;
};

QByteArray folderOf(const QByteArray &path)
{
    const int end = path.lastIndexOf('/');
    return end < 0 ? QByteArray(".") : end == 0 ? QByteArray("/") : path.left(end);
}

/// 0 or the error.
int setMode(int file, mode_t mode)
{
    return ::fchmod(file, mode) == 0 || isBeyondDisk(errno) ? 0 : errno;
}

bool flushFolder(const QByteArray &path)
{
    const OpenFile folder(folderOf(path), O_RDONLY | O_DIRECTORY);
    return folder && flushFile(folder.get()) == 0;
}

/// Access lists and labels of the user stay with the document. What the disk refuses is left out.
void copyAttributes(int from, int to)
{
    char names[4096];
    const ssize_t length = ::flistxattr(from, names, sizeof names);
    for (const char *name = names; name < names + length; name += strlen(name) + 1) {
        char value[4096];
        const ssize_t size = ::fgetxattr(from, name, value, sizeof value);
        const bool ours = !strncmp(name, "user.", 5) || !strcmp(name, "system.posix_acl_access");
        if (size >= 0 && ours)
            ::fsetxattr(to, name, value, size_t(size), 0);
    }
}

/// 0 or the error.
int copyBytes(int from, int to)
{
    char buffer[256 * 1024];
    for (;;) {
        const ssize_t count = ::read(from, buffer, sizeof buffer);
        if (count == 0)
            return 0;
        if (count < 0)
            return errno;
        for (ssize_t done = 0; done < count;) {
            const ssize_t written = ::write(to, buffer + done, size_t(count - done));
            if (written < 0)
                return errno;
            done += written;
        }
    }
}

/// A whole copy on the disk, or none.
int copyFile(const QByteArray &source, const QByteArray &target)
{
    const OpenFile from(source, O_RDONLY);
    if (!from)
        return errno;
    struct stat facts {};
    ::fstat(from.get(), &facts);
    const OpenFile to(target, O_WRONLY | O_CREAT | O_EXCL);
    if (!to)
        return errno;
    int error = copyBytes(from.get(), to.get());
    ::fchmod(to.get(), facts.st_mode & 0777);
    if (!error)
        error = flushFile(to.get());
    if (error)
        ::unlink(target.constData());
    return error;
}

QByteArray freeNameBeside(const QByteArray &path)
{
    for (int i = 0;; ++i) {
        const QByteArray name = folderOf(path) + "/.vyn-" + QByteArray::number(::getpid()) + '-' + QByteArray::number(i) + ".tmp";
        if (::access(name.constData(), F_OK) != 0)
            return name;
    }
}

int keepBackup(const QByteArray &target, const QByteArray &backup)
{
    // Made under another name first: an older backup goes only when the new one is whole.
    const QByteArray fresh = freeNameBeside(backup);
    int error = ::link(target.constData(), fresh.constData()) == 0 ? 0 : copyFile(target, fresh);
    if (!error && ::rename(fresh.constData(), backup.constData()) != 0) {
        error = errno;
        ::unlink(fresh.constData());
    }
    return error;
}

/// Read without setting it: other threads make files meanwhile.
mode_t rightsOfNewFiles()
{
    QFile status(QStringLiteral("/proc/self/status"));
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    const int place = text.indexOf("Umask:");
    const mode_t mask = place < 0 ? 077 : mode_t(text.mid(place + 6, 16).simplified().split(' ').first().toUInt(nullptr, 8));
    return 0666 & ~mask;
}

/// The new file looks to others like the old one: rights, owner, access lists.
int setRights(const QByteArray &target, int replacement, FileRights rights)
{
    const OpenFile old(target, O_RDONLY | O_NONBLOCK);
    struct stat facts {};
    if (::stat(target.constData(), &facts) != 0) {
        if (errno != ENOENT)
            return errno;
        return setMode(replacement, rights == FileRights::OwnerOnly ? 0600 : rightsOfNewFiles());
    }
    if (old)
        copyAttributes(old.get(), replacement);
    // Only the group can be kept of another's file; without it, its members must not gain or lose rights by chance.
    if (::fchown(replacement, facts.st_uid, facts.st_gid) != 0 && ::fchown(replacement, uid_t(-1), facts.st_gid) != 0)
        facts.st_mode &= ~mode_t(S_ISUID | S_ISGID);
    return setMode(replacement, facts.st_mode & 07777);
}

}

KFileReplacement::KFileReplacement(const QString &target, const QString &replacement)
{
    // A link stays a link: the file behind it is replaced.
    const QFileInfo file(stdPath(target));
    const QString real = file.exists() ? file.canonicalFilePath() : file.filePath();
    if (!real.isEmpty() && !replacement.isEmpty() && (!file.exists() || file.isFile())) {
        m_target = QFile::encodeName(real);
        m_replacement = QFile::encodeName(stdPath(replacement));
    }
}

KFileReplacement::~KFileReplacement()
{
    if (!m_copy.isEmpty())
        ::unlink(m_copy.constData());
}

HRESULT KFileReplacement::prepare(FileRights rights)
{
    if (m_target.isEmpty())
        return E_INVALIDARG;
    struct stat here {}, there {};
    if (::stat(m_replacement.constData(), &there) != 0 || ::stat(folderOf(m_target).constData(), &here) != 0)
        return fileErrorToResult(errno);
    // From another disk there is no single step; a copy beside the target makes one possible.
    if (here.st_dev != there.st_dev) {
        const QByteArray copy = freeNameBeside(m_target);
        if (const int error = copyFile(m_replacement, copy))
            return fileErrorToResult(error);
        m_copy = copy;
    }
    const OpenFile file(m_copy.isEmpty() ? m_replacement : m_copy, O_RDWR);
    int error = file ? setRights(m_target, file.get(), rights) : errno;
    if (!error)
        error = flushFile(file.get());
    return fileErrorToResult(error);
}

HRESULT KFileReplacement::replace(const QString &backup)
{
    const QByteArray fresh = m_copy.isEmpty() ? m_replacement : m_copy;
    if (!backup.isEmpty() && ::access(m_target.constData(), F_OK) == 0) {
        if (const int error = keepBackup(m_target, QFile::encodeName(stdPath(backup))))
            return fileErrorToResult(error);
    }
    // Whoever closes a big removed file last waits until the disk has freed it. That shouldn't be the window.
    const int old = ::open(m_target.constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    int error = 0;
    {
        const HeldLockMover lock(m_target, fresh);
        if (::rename(fresh.constData(), m_target.constData()) != 0)
            error = errno;
    }
    if (old >= 0)
        QThreadPool::globalInstance()->start([old] { ::close(old); });
    if (error)
        return fileErrorToResult(error);
    if (!std::exchange(m_copy, {}).isEmpty())
        ::unlink(m_replacement.constData());
    return S_OK;
}

void KFileReplacement::flush() const
{
    flushFolder(m_target);
}

HRESULT zReplaceFile(const QString &target, const QString &replacement, const QString &backup)
{
    if (isOpenDocument(target))
        return RenameInUse;
    KFileReplacement file(target, replacement);
    HRESULT hr = file.prepare();
    if (SUCCEEDED(hr))
        hr = file.replace(backup);
    if (SUCCEEDED(hr))
        file.flush();
    return hr;
}

HRESULT writeWholeFile(const QString &path, const QByteArray &content)
{
    if (isOpenDocument(path))
        return RenameInUse;
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return QFileInfo(path).dir().exists() ? STG_E_ACCESSDENIED : STG_E_PATHNOTFOUND;
    // A full disk shows when the buffer is emptied; commit() alone would take a part for the whole.
    if (file.write(content) != content.size() || !file.flush()) {
        const bool isFull = file.error() == QFileDevice::ResourceError || isDiskFull(path); // a part that still fitted is no error
        file.cancelWriting();
        return isFull ? STG_E_MEDIUMFULL : STG_E_WRITEFAULT;
    }
    return file.commit() ? S_OK : STG_E_WRITEFAULT;
}

HRESULT _XFlushFileBuffers(const WCHAR *path)
{
    const QByteArray name = QFile::encodeName(stdPath(toQString(path)));
    const OpenFile file(name, O_RDONLY);
    if (!file)
        return fileErrorToResult(errno);
    if (const int error = flushFile(file.get()))
        return fileErrorToResult(error);
    return flushFolder(name) ? S_OK : fileErrorToResult(errno);
}
