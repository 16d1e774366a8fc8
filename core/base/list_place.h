#pragma once
#include "core/base/types.h"

/// Scripts count from 1, lists from 0. -1, where no list has anything, for all that lies before the first.
constexpr int32_t listPlace(int32_t index)
{
    return index > 0 ? index - 1 : -1;
}
