/*
 * Calls the core libraries' registration functions in one fixed order, so that whoever starts the
 * core needs a single call.
 */
#include "core/startup/parts.h"

#include "core/app/registration.h"
#include "core/chart/registration.h"
#include "core/drawing/registration.h"
#include "core/maths/registration.h"
#include "core/smartart/registration.h"
#include "core/text/registration.h"

void registerCoreParts()
{
    registerPictureEffects();
    registerTexts();
    registerMaths();
    registerLayerDialogs();
    registerDiagrams();
    registerCharts();
}
