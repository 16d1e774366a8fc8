#include "core/base/disk_space.h"

#include <QFileInfo>
#include <QStorageInfo>

bool isDiskFull(const QString &path)
{
    constexpr qint64 TooLittle = 1 << 20;
    const QStorageInfo disk(QFileInfo(path).absolutePath());
    return disk.isValid() && disk.bytesAvailable() < TooLittle;
}
