/*
 * Connects the windows to code that knows them only through function tables: the makers of
 * windows, the pages for printing and the glance hook. registerWindows fills these in one go; the
 * functions above it are what the tables then call.
 */
#include "vyn/application/windows/window_registration.h"

#include "core/app/application/idle.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/interaction/control/pane_handler_chains.h"
#include "vyn/view/controls/core_view_services.h"

static HRESULT makeMainWindow(KVApplication *application, IKVynMainWindow **out)
{
    return KVMainWindow::create(application, out);
}

static HRESULT createDocumentWindow(KVPresentation *presentation, vynoldapi::DocumentWindow **out)
{
    KVDocumentWindow *window = nullptr;
    const HRESULT result = KVDocumentWindow::create(presentation, &window);
    if (FAILED(result))
        return result;
    // Asked for only once the window exists, so a failed attempt takes no number.
    window->SetAuxPair(presentation->NextWindowNumber(), 0);
    *out = window;
    return S_OK;
}

// Finds the open presentation by the address of its model. Null if none has it; otherwise the
// caller takes over the reference that detach gives up.
static IPrintService *printedPages(IPresentation *shown, const PrintJob &job)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = all->presentationAt(i); ++i) {
        if (presentation->model() == shown)
            return pagesOnPrinter(presentation, job, KPrintHelper(presentation).GetDocumentPrinter()).detach();
    }
    return nullptr;
}

void registerWindows()
{
    registerPaneInteraction();
    ViewTools::get().printedPages = printedPages;
    windowMakers() = { makeMainWindow, createDocumentWindow };
    setGlance([](const KxMainWindow *window, const std::function<void()> &refresh) {
        IKMainWindow *core = window->coreMainWindow();
        // Must stay a named local: it has to live until refresh has returned.
        const Front::Glance here(core ? static_cast<IKVynWindow *>(core->activeWindow()) : nullptr);
        refresh();
    });
}
