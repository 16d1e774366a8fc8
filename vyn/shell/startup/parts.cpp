#include "vyn/shell/startup/parts.h"

#include "vyn/automation/presentation/registration.h"

void registerParts()
{
    registerScriptObjects();
}
