/*
 * Creates the program's one module object at the first call.
 */
#include "core/runtime/document_rights.h"

KSecurityDocumentModule *KSecurityDocumentModule::getInstance()
{
    static KSecurityDocumentModule module;
    return &module;
}
