// The presentation and its windows.
#include "core/base/share.h"
#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "core/runtime/telling.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/presentation/first_slide_picture.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/model/document/presentation.h"

using zbase::tv_stdptr;

// Walks window, active view, layer control, context, and a null at any step gives null. Callers
// therefore pass the active window in unchecked and test only the result.
static AbstractContext *contextOf(IKWindow *window)
{
    IKView *view = window ? window->GetActiveView() : nullptr;
    AbstractLayerControl *control = view ? view->GetDocumentControl() : nullptr;
    return control ? control->getContext() : nullptr;
}

IKWindow *KVPresentation::GetActiveDocumentWindow()
{
    return m_windows ? m_windows->activeWindow() : nullptr;
}

IKCoreObjects *KVPresentation::GetDocumentWindows()
{
    return m_windows.get();
}

HRESULT KVPresentation::QueryActiveDocumentWindow(IKWindow **out)
{
    return zbase::share(GetActiveDocumentWindow(), out);
}

void KVPresentation::NotifyDocumentWindows()
{
    // The list and its count are read again on each pass, because a listener may change the
    // windows while it is being notified.
    for (uint32_t i = 0; m_windows && i < m_windows->GetCount(); ++i) {
        zavNotify notify(NotifyWindowRefresh, m_windows->GetItem(i));
        m_windows->GetItem(i)->FireCoreNotify(&notify);
    }
}

bool KVPresentation::activeContext(bool, AbstractContext **out)
{
    IKWindow *window = GetActiveDocumentWindow();
    if (!window || !window->GetActiveView())
        return false;
    *out = contextOf(window);
    // True only says that the active window has a view. The context handed out can still be null,
    // when that view has no layer control.
    return true;
}

int KVPresentation::activeSelectionId()
{
    const AbstractContext *context = contextOf(GetActiveDocumentWindow());
    // 0 stands for no active window, view or context.
    return context ? context->getSelDescriptor() : 0;
}

bool KVPresentation::isEditingWindow(int selectionId)
{
    for (uint32_t i = 0; m_windows && i < m_windows->GetCount(); ++i) {
        const AbstractContext *context = contextOf(m_windows->itemAt(i));
        // Windows without a context are skipped, so they don't match even when the id asked for is
        // 0.
        if (context && context->getSelDescriptor() == selectionId)
            return true;
    }
    return false;
}

drawing::IThemeAgent *KVPresentation::GetCurrentThemeAgent()
{
    const AbstractContext *context = contextOf(GetActiveDocumentWindow());
    return context ? context->getTheme() : nullptr;
}

HRESULT KVPresentation::createWindow(vynoldapi::DocumentWindow **out)
{
    if (!windowMakers().documentWindow || !m_windows)
        return E_FAIL;
    tv_stdptr<vynoldapi::DocumentWindow> window;
    const HRESULT hr = windowMakers().documentWindow(this, window.put());
    if (FAILED(hr) || !window)
        return E_FAIL;
    m_windows->addItem(window.get());
    Front::get().add(window.get());
    // With no out pointer the local smart pointer drops its reference on return, and the window
    // stays in the two lists it was added to.
    if (out)
        *out = window.detach();
    return S_OK;
}

HRESULT KVPresentation::NewWindow(vynoldapi::DocumentWindow **result)
{
    tv_stdptr<vynoldapi::DocumentWindow> window;
    // The undo depth is tested first, so an open transaction fails the call before any window is
    // made.
    if (m_undo.GetTransDepth() || FAILED(createWindow(window.put())))
        return E_FAIL;
    tv_stdptr<IKVynMainWindow> main;
    // Failing to get a main window is not an error here: the new window is still returned with
    // S_OK, just not shown.
    if (SUCCEEDED(
            application()->mainWindowCollection()->RequireMainWindow(IKVynMainWindow::DocumentMainWindow, main.put())))
        application()->showWindow(main.get(), window.get(), true);
    if (result)
        *result = window.detach();
    return S_OK;
}

HRESULT KVPresentation::get_Windows(vynoldapi::DocumentWindows **result)
{
    return zbase::share(m_windows.get(), result);
}

HRESULT KVPresentation::get_SlideShowWindow(vynoldapi::SlideShowWindow **result)
{
    return zbase::share(m_showWindows ? m_showWindows->activeWindow() : nullptr, result);
}

// Everybody is asked before anything changes.
HRESULT KVPresentation::Close(VARIANT_BOOL saveChanges)
{
    if (m_closing || IsDestroyed())
        return S_FALSE;
    // Keeps the object alive to the end of this call, past Destroy, and the copy in the lambda
    // does so for a postponed close.
    const tv_stdptr<KVPresentation> hold(this);
    // A first Close during a telling may be put off with S_OK and leave m_isLeaving set; a second
    // one in the same telling ends here with E_FAIL.
    if (m_isLeaving && currentTelling())
        return E_FAIL; // or who closes until nothing is open would go on for ever
    // No work but the listener's own stands on what he opened himself.
    const bool isGuest = m_madeIn && m_madeIn == currentTelling();
    // A guest skips the wait and closes at once. Otherwise true means the close was queued, and
    // S_OK below then means postponed, not closed. The queued call runs only if m_isLeaving is
    // still set.
    m_isLeaving = !isGuest && waitsForTelling([hold, saveChanges] {
        if (hold->m_isLeaving)
            hold->Close(saveChanges);
    });
    if (m_isLeaving)
        return S_OK;
    const tv_stdptr<KVApplication> program(application());
    IUnknown *const self = static_cast<IKCoreObject *>(this);
    // Each way out below must clear this flag, or every later Close would return S_FALSE.
    m_closing = true; // listeners may want to close it, too
    if (!program->fireEvent(self, EventBeforeClose, 0, fullPath())) {
        m_closing = false;
        return S_FALSE;
    }
    m_saving->settle();
    zavCloseNotify going(NotifyDocumentGoing, this);
    zavQueryCloseNotify question(this, saveChanges != VARIANT_FALSE);
    const bool announced = FireCoreNotify(&going);
    // The question is put only if the first notice went through. A refusal of the notice returns
    // its own result, a refusal of the question S_FALSE.
    if (!announced || !FireCoreNotify(&question)) {
        m_closing = false;
        return announced ? S_FALSE : going.result;
    }
    ExitSlideShow(); // where nobody was asked
    keepFirstSlidePicture(this);
    zavCloseNotify closed(NotifyClose, this);
    FireCoreNotify(&closed);
    // Fired before Destroy and with m_closing still set, so a listener that calls Close here just
    // gets S_FALSE.
    program->fireEvent(self, EventAfterClose, 0, fullPath());
    m_closing = false;
    m_autoSave.putBackupAside();
    Destroy();
    return S_OK;
}
