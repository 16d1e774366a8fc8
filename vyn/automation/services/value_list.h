#pragma once
#include "core/base/strings.h"
#include "core/base/variant.h"

#include <QStringList>

/// Texts as a list that scripts can walk.
inline HRESULT listOf(const QStringList &texts, VARIANT *result)
{
    if (!result)
        return E_INVALIDARG;
    SAFEARRAY *array = SafeArrayCreateVector(VT_BSTR, 0, uint32_t(texts.size()));
    for (int32_t i = 0; i < texts.size(); ++i)
        SafeArrayPutElement(array, &i, zbase::tv_bstr(texts[i]).get());
    result->vt = VT_ARRAY | VT_BSTR;
    result->parray = array;
    return S_OK;
}
