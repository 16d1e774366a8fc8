#include "core/base/temporary_files.h"

#include <QDir>
#include <QTemporaryFile>

#include <sys/statvfs.h>
#include <unistd.h>

constexpr char kRoomyFolder[] = "/var/tmp"; ///< always on a disk

static qint64 roomIn(const QString &folder)
{
    struct statvfs disk {};
    const QByteArray name = QFile::encodeName(folder);
    const bool isUsable = ::access(name.constData(), W_OK) == 0 && ::statvfs(name.constData(), &disk) == 0;
    return isUsable ? qint64(disk.f_bavail) * qint64(disk.f_frsize) : 0;
}

QString temporaryFolder(qint64 size)
{
    constexpr qint64 ForOthers = 1 << 30, Large = 32 << 20;
    const QString usual = QDir::tempPath(), other = QLatin1String(kRoomyFolder);
    const qint64 room = roomIn(usual), elsewhere = roomIn(other);
    const bool isEnough = room > size + ForOthers && (size <= Large || elsewhere < size + ForOthers);
    return isEnough || room >= elsewhere ? usual : other;
}

void chooseTemporaryFolder()
{
    const QString folder = temporaryFolder();
    if (folder != QDir::tempPath())
        qputenv("TMPDIR", QFile::encodeName(folder));
}

std::unique_ptr<QFile> namelessFile(qint64 size)
{
    const QString folder = temporaryFolder(size);
    QTemporaryFile named(folder + QStringLiteral("/vyn-XXXXXX")); // goes at the end of this function, where it has a name at all
    const int own = roomIn(folder) > size && named.open() ? dup(named.handle()) : -1;
    auto file = std::make_unique<QFile>();
    if (own >= 0 && file->open(own, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle))
        return file;
    if (own >= 0)
        close(own);
    return nullptr;
}

QByteArray readAt(const QFile &file, qint64 place, qint64 count)
{
    QByteArray bytes(int(count), Qt::Uninitialized);
    int length = 0;
    while (length < bytes.size()) {
        const ssize_t more = pread(file.handle(), bytes.data() + length, size_t(bytes.size() - length), place + length);
        if (more <= 0)
            break;
        length += int(more);
    }
    bytes.truncate(length);
    return bytes;
}
