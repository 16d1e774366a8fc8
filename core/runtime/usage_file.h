#pragma once
#include "core/runtime/dirs.h"

/// The operation log that people switch on in the options: it is written while it exists, and never leaves the machine.
inline QString usageFile()
{
    return zrt::dirs::userData() + QLatin1String("/usage.log");
}
