/*
 * Both functions share one hash, created on first use; setting a key again replaces its value.
 */
#include "core/app/dialog/dialog_values.h"

#include <QHash>

static QHash<QString, QVariant> &values()
{
    static QHash<QString, QVariant> all;
    return all;
}

HRESULT dialogSetValue(const QString &key, const QVariant &value)
{
    values().insert(key, value);
    return S_OK;
}

HRESULT dialogGetValue(const QString &key, QVariant *value)
{
    // An iterator tells a missing key from a kept but invalid QVariant; value() would return the
    // same for both.
    const auto kept = values().constFind(key);
    if (kept == values().constEnd())
        return E_FAIL;
    *value = *kept;
    return S_OK;
}
