/*
 * Looks up the transaction tool through the active document, accepting a null application too.
 */
#include "core/layer/application.h"

#include "core/layer/document.h"

IKTextTransactionTool *GetTransactionTool(IKApplication *application)
{
    IKDocument *document = application ? application->activeDocument() : nullptr;
    return document ? document->GetTextTransactionTool() : nullptr;
}
