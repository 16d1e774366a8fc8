#include "core/base/file_lock.h"
#include "core/base/files.h"
#include "core/base/strings.h"

#include <QFileInfo>

#include <cerrno>
#include <cstdio>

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

bool flushFolder(const QByteArray &path)
{
    const OpenFile folder(folderOf(path), O_RDONLY | O_DIRECTORY);
    // Some network disks can't do this; the file itself is safe there.
    return folder && (::fsync(folder.get()) == 0 || errno == EINVAL || errno == ENOTSUP);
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
    const OpenFile to(target, O_WRONLY | O_CREAT | O_EXCL, facts.st_mode & 0777);
    if (!to)
        return errno;
    int error = copyBytes(from.get(), to.get());
    if (!error && ::fsync(to.get()) != 0)
        error = errno;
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

/// The new file looks to others like the old one: rights, owner, access lists.
int takeOverRights(const QByteArray &target, int replacement)
{
    const OpenFile old(target, O_RDONLY);
    struct stat facts {};
    if (::stat(target.constData(), &facts) != 0)
        return errno == ENOENT ? 0 : errno;
    if (old)
        copyAttributes(old.get(), replacement);
    // Only the group can be kept of another's file; without it, its members must not gain or lose rights by chance.
    if (::fchown(replacement, facts.st_uid, facts.st_gid) != 0 && ::fchown(replacement, uid_t(-1), facts.st_gid) != 0)
        facts.st_mode &= ~mode_t(S_ISUID | S_ISGID);
    return ::fchmod(replacement, facts.st_mode & 07777) == 0 ? 0 : errno;
}

int replaceFile(const QByteArray &target, QByteArray replacement, const QByteArray &backup)
{
    // From another disk there is no single step; a copy beside the target makes one possible.
    struct stat here {}, there {};
    if (::stat(replacement.constData(), &there) != 0 || ::stat(folderOf(target).constData(), &here) != 0)
        return errno;
    QByteArray copy;
    if (here.st_dev != there.st_dev) {
        copy = freeNameBeside(target);
        if (const int error = copyFile(replacement, copy))
            return error;
    }
    const QByteArray &fresh = copy.isEmpty() ? replacement : copy;

    int error = 0;
    {
        const OpenFile file(fresh, O_RDWR);
        error = file ? takeOverRights(target, file.get()) : errno;
        if (!error && ::fsync(file.get()) != 0)
            error = errno;
    }
    if (!error && !backup.isEmpty() && ::access(target.constData(), F_OK) == 0)
        error = keepBackup(target, backup);
    if (!error) {
        const HeldLockMover lock(target, fresh);
        if (::rename(fresh.constData(), target.constData()) != 0)
            error = errno;
    }
    if (!copy.isEmpty())
        ::unlink(error ? copy.constData() : replacement.constData());
    if (!error)
        flushFolder(target);
    return error;
}

}

HRESULT zReplaceFile(const QString &target, const QString &replacement, const QString &backup)
{
    // A link stays a link: the file behind it is replaced.
    const QFileInfo file(stdPath(target));
    const QString real = file.exists() ? file.canonicalFilePath() : file.filePath();
    if (real.isEmpty() || replacement.isEmpty() || QFileInfo(real).isDir())
        return E_INVALIDARG;
    return fileErrorToResult(replaceFile(QFile::encodeName(real), QFile::encodeName(stdPath(replacement)),
        backup.isEmpty() ? QByteArray() : QFile::encodeName(stdPath(backup))));
}

HRESULT _XFlushFileBuffers(const WCHAR *path)
{
    const QByteArray name = QFile::encodeName(stdPath(toQString(path)));
    const OpenFile file(name, O_RDONLY);
    if (!file || ::fsync(file.get()) != 0)
        return fileErrorToResult(errno);
    return flushFolder(name) ? S_OK : fileErrorToResult(errno);
}
