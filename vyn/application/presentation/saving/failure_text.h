#pragma once
#include "core/base/types.h"

#include <QString>

/// Why a file couldn't be written, and what helps. Empty when neither its disk nor other people are the reason.
/// isOpenHere: as another presentation.
QString writeFailureText(const QString &path, HRESULT why, bool isOpenHere = false);
/// The same for copies in other formats: never empty.
QString exportFailureText(const QString &path, HRESULT why);
