/*
 * Makes a folder count as a disk elsewhere, by way of the shared `pretendedServer`.
 */
#pragma once
#include "core/base/mounts.h"
#include "core/base/server_files.h"

#include <QFile>

/// An empty folder: no longer.
inline void treatAsNetwork(const QString &folder, const char *kind = "nfs")
{
    pretendedServer.place = QFile::encodeName(folder);
    pretendedServer.kind = kind;
}
