#pragma once
#include "core/base/share.h"

/// As zbase::share. What a document lacks is an interface that nobody offers, if nothing else is said.
template <class T>
HRESULT handOut(T *object, T **out, HRESULT missing = E_NOINTERFACE)
{
    return zbase::share(object, out, missing);
}
