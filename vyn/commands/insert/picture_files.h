#pragma once
#include "core/base/types.h"

class QString;

/// As the command for pictures does it, without asking: into an empty placeholder where there is one, and selected.
HRESULT insertPictureFile(const QString &path);
