#include "core/startup/parts.h"

/// Called by the tests' main function.
void registerTestedParts()
{
    registerCoreParts();
}
