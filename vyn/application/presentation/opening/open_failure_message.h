#pragma once
#include "core/base/types.h"

struct IKApplication;
class QString;

/// Tells the user why a document couldn't be opened. `path` may be empty.
void showOpenFailureMessage(IKApplication *application, HRESULT why, const QString &path);
