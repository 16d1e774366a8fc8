/*
 * Calls the registration functions of the libraries in a fixed order; the tests go through the
 * same function, so they work with the same parts as listed here.
 */
#include "vyn/shell/startup/parts.h"

#include "core/drawing/picture_files.h"
#include "core/startup/parts.h"
#include "vyn/animation/registration.h"
#include "vyn/automation/registration.h"
#include "vyn/commands/registration.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/registration.h"
#include "vyn/model/registration.h"
#include "vyn/show/registration.h"
#include "vyn/tables/registration.h"
#include "vyn/ui/registration.h"
#include "vyn/view/registration.h"

// From below to above: what comes later may replace what the core does for itself.
void registerParts()
{
    registerCoreParts();
    registerSlideTextControl();
    registerTables();
    initAnimationEngine();
    registerChartShapes();
    registerTextClipboard();
    registerConverter();
    registerLinkHosts();
    registerOutlines();
    registerAutomation();
    registerShows();
    registerSectionMoves();
    registerNewSlides();
    registerThesaurus();
    registerMediaQuestions();
    // Hands the drawing library a function from the filters, so that drawing needn't know the
    // filters, which depend on the application.
    drawing::setWorkInParts(makeParts);
    registerUserInterface();
}
