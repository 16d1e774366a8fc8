#pragma once
#include "core/base/strings.h"
#include "core/base/variant.h"

#include <QStringList>

#include <vector>

// Lists that scripts can walk.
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

inline HRESULT listOfNumbers(const std::vector<int32_t> &numbers, VARIANT *result)
{
    if (!result)
        return E_INVALIDARG;
    SAFEARRAY *array = SafeArrayCreateVector(VT_I4, 0, uint32_t(numbers.size()));
    for (int32_t i = 0; i < int32_t(numbers.size()); ++i)
        SafeArrayPutElement(array, &i, &numbers[size_t(i)]);
    result->vt = VT_ARRAY | VT_I4;
    result->parray = array;
    return S_OK;
}
