/*
 * Keeps one atomic count for the whole process; each change answers the new value.
 */
#include "core/base/com_object.h"

namespace zbase {

static std::atomic<int32_t> s_liveObjects { 0 };

int32_t moduleLockIncrement()
{
    return ++s_liveObjects;
}

int32_t moduleLockDecrement()
{
    return --s_liveObjects;
}

int32_t moduleLockCount()
{
    return s_liveObjects;
}

}
