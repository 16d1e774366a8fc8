#pragma once
#include "core/markup/package_encryption.h"

class QIODevice;

namespace opc {

class ZipArchive;

/// OpenDocument files encrypt their parts one by one, and tell in a list how.
bool isLockedOpenDocument(const ZipArchive &file);
/// The same file without a password.
Unlocked unlockOpenDocument(const ZipArchive &file, const QString &password, QIODevice *plain);

}
