#include "vyn/application/windows/window_registration.h"

#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/interaction/control/pane_handler_chains.h"

static HRESULT makeMainWindow(KVApplication *application, IKVynMainWindow **out)
{
    return KVMainWindow::create(application, out);
}

static HRESULT makeDocumentWindow(KVPresentation *presentation, vynoldapi::DocumentWindow **out)
{
    KVDocumentWindow *window = nullptr;
    const HRESULT result = KVDocumentWindow::create(presentation, &window);
    if (FAILED(result))
        return result;
    window->SetAuxPair(presentation->NextWindowNumber(), 0);
    *out = window;
    return S_OK;
}

void registerWindows()
{
    registerPaneInteraction();
    windowMakers() = { makeMainWindow, makeDocumentWindow };
}
