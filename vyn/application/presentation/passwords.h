#pragma once
#include "core/base/types.h"

#include <QString>

struct PasswordVerifier;

/// Whether the password fits. Files may ask for seconds of work, so people may stop it: S_FALSE.
HRESULT tryPassword(const PasswordVerifier &verifier, const QString &password, bool *fits);
