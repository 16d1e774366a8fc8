#pragma once
#include "core/base/types.h"

#include <QString>
#include <QVariant>

// What dialogs keep from one opening to the next, such as where they stood, as long as the program runs.
HRESULT dialogSetValue(const QString &key, const QVariant &value);
/// E_FAIL when nothing is kept; value stays as it is then.
HRESULT dialogGetValue(const QString &key, QVariant *value);
