#include "vyn/commands/dispatch/active_window.h"

#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/windows/document/document_window.h"
#include "vyn/api/windows/document_windows.h"

KVDocumentWindow *activeDocumentWindow()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    KVDocumentWindows *windows = presentation ? presentation->documentWindows() : nullptr;
    return windows ? static_cast<KVDocumentWindow *>(windows->activeWindow()) : nullptr;
}
