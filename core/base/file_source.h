#pragma once
#include "core/base/byte_source.h"

namespace zbase {

/// The file as it is now, and which one that was: others may lead a name elsewhere at any moment, so who judges files judges `real`.
ByteSourcePtr fileSource(const QString &path, QString *real);

}
