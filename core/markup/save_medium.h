#pragma once
#include "core/base/filter_medium.h"

#include <functional>

class QIODevice;

namespace opc {

/// Writes a file to the medium, encrypted when there is a password to open it. Any thread.
HRESULT saveTo(const tagFILTERMEDIUM *medium, const QString &password, const std::function<HRESULT(QIODevice *)> &write, const QString &hint = {}, int keyBits = 256, const QByteArray &readers = {});

}
