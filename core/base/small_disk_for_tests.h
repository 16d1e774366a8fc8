#pragma once
#include <QDir>

#include <sys/mount.h>

/// A small disk of its own, where the system lets us make one.
struct SmallDisk {
    explicit SmallDisk(const QString &path, const char *size = "size=64k")
        : path(path)
    {
        QDir().mkpath(path);
        mounted = ::mount("none", qPrintable(path), "tmpfs", 0, size) == 0;
    }
    ~SmallDisk()
    {
        if (mounted)
            ::umount(qPrintable(path));
    }
    QString path;
    bool mounted;
};
