#include "vyn/shell/startup/parts.h"

/// Called by the tests' main function.
void registerTestedParts()
{
    registerParts();
}
