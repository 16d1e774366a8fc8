#pragma once
#include "core/base/types.h"

namespace zbase {

/// Gives a caller its own reference to an object that someone else holds.
template <class Held, class Wanted>
HRESULT share(Held *object, Wanted **out, HRESULT ifMissing = E_FAIL)
{
    if (!out)
        return E_INVALIDARG;
    *out = object;
    if (!object)
        return ifMissing;
    object->AddRef();
    return S_OK;
}

}
