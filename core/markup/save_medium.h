#pragma once
#include "core/base/filter_medium.h"
#include "core/markup/package_encryption.h"

#include <functional>

class QIODevice;

namespace opc {

/// Writes a file to the medium, encrypted when the key has a password. Any thread. expected: about so many bytes.
HRESULT saveTo(const tagFILTERMEDIUM *medium, const PackageKey &key, const std::function<HRESULT(QIODevice *)> &write, int64_t expected = 0);

}
