#pragma once
#include "core/base/types.h"

/// Answers an out-parameter with the object and a reference to it; fails with `missing` when there is none.
template <class T>
HRESULT handOut(T *object, T **out, HRESULT missing = E_NOINTERFACE)
{
    if (!out)
        return E_INVALIDARG;
    *out = object;
    if (!object)
        return missing;
    object->AddRef();
    return S_OK;
}
