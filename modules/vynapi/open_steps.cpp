/*
 * Goes through the application's presentations by index and has each commit its script
 * transactions; without a list of them nothing happens.
 */
#include "modules/vynapi/open_steps.h"

#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/presentation/presentations.h"

namespace script {

void commitOpenSteps()
{
    KVPresentations *presentations = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; presentations && i < presentations->GetCount(); ++i)
        presentations->presentationAt(i)->commitScriptTransactions();
}

}
