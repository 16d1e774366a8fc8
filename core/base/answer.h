#pragma once
#include "core/base/strings.h"

/// How getters for scripts end. Texts become new BSTRs; a missing out-pointer is the caller's fault.
template <class T, class V> HRESULT answer(T *result, const V &value)
{
    if (!result)
        return E_INVALIDARG;
    if constexpr (std::is_same_v<T, BSTR> && !std::is_same_v<V, BSTR>)
        *result = bstrFrom(QString(value));
    else
        *result = T(value);
    return S_OK;
}
