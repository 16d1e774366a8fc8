/*
 * Gives windowMakers() the functions that create main and document windows, so code holding only
 * those makers can open windows. Pane interaction is registered before they are set.
 */
#include "vyn/api/windows/window_registration.h"

#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/windows/document/document_window.h"
#include "vyn/api/windows/main_window.h"
#include "vyn/api/windows/window_makers.h"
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
    // Reached only when create() succeeded, so a failed window neither asks for a number nor
    // touches out.
    window->SetAuxPair(presentation->NextWindowNumber(), 0);
    *out = window;
    return S_OK;
}

void registerWindows()
{
    registerPaneInteraction();
    windowMakers() = { makeMainWindow, makeDocumentWindow };
}
