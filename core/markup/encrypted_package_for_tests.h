/*
 * Encrypts a package in memory for tests; a short write or a failed finish gives empty bytes.
 */
#pragma once
#include "core/markup/package_encryption.h"

#include <QBuffer>

namespace opc {

inline QByteArray encryptPackage(const QByteArray &package, const PackageKey &key)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    PackageLocker locker(key, package.size());
    return locker.write(package) == package.size() && locker.finish(&file) ? file.data() : QByteArray();
}

}
