#include "core/base/disk_space.h"

#include "core/base/server_files.h"

#include <QFileInfo>
#include <QStorageInfo>
#include <QTemporaryFile>

#include <cerrno>
#include <memory>

#include <unistd.h>

static bool isFull(const QString &folder)
{
    constexpr qint64 TooLittle = 1 << 20;
    const QStorageInfo disk(folder);
    if (disk.isValid() && disk.bytesAvailable() < TooLittle)
        return true;
    // People may have used up their part of a disk that has room.
    QTemporaryFile probe(folder + QStringLiteral("/.vyn-XXXXXX"));
    const QByteArray block(1 << 16, 'x');
    const bool isOpen = probe.open();
    for (qint64 written = 0; isOpen && written < TooLittle; written += block.size()) {
        if (::write(probe.handle(), block.constData(), size_t(block.size())) != block.size())
            return errno == ENOSPC || errno == EDQUOT;
    }
    return false;
}

bool isDiskFull(const QString &path)
{
    const QString folder = QFileInfo(path).absolutePath();
    const auto full = std::make_shared<bool>(false);
    return askServer(folder, [=] { *full = isFull(folder); }) && *full;
}

bool isBeyondDisk(int error)
{
    return error == EINVAL || error == ENOTSUP || error == ENOSYS || error == EPERM;
}

int flushFile(int file)
{
    return ::fsync(file) == 0 || isBeyondDisk(errno) ? 0 : errno;
}
