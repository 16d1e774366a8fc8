#pragma once
#include "core/base/unknown.h"

/// Offered by objects in property bags that are values: two of them can be equal without being the same.
struct IKPropertyCompare : IUnknown {
    virtual int IsEqual(IUnknown *other) = 0;
};
Z_IID(IKPropertyCompare, "4AFB92F6-0B9E-4D39-ADF4-65D12A12AF08")
