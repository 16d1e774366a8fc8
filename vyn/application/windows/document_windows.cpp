/*
 * Finds the document window that a command or script should get, and gives scripts a counted
 * collection of them. Both lookups take their order from Front, yet answer only with windows that
 * this collection holds. Arranging isn't done here but passed as a notification to the active main
 * window.
 */
#include "vyn/application/windows/document_windows.h"

#include "core/api/enums.h"
#include "core/base/list_place.h"
#include "core/layer/application.h"
#include "vyn/application/windows/front.h"

using vynoldapi::DocumentWindow;

DocumentWindow *KVDocumentWindows::activeWindow() const
{
    // Front may answer a window of another presentation or a slide show; only one found in this
    // collection may be cast.
    IKVynWindow *window = Front::get().window();
    return indexOf(window) < 0 ? frontWindow() : static_cast<DocumentWindow *>(window);
}

DocumentWindow *KVDocumentWindows::frontWindow() const
{
    return static_cast<DocumentWindow *>(Front::get().among(m_items));
}

HRESULT KVDocumentWindows::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

HRESULT KVDocumentWindows::Item(int32_t index, DocumentWindow **result)
{
    DocumentWindow *window = itemAt(uint32_t(listPlace(index)));
    if (!window || !result)
        return E_INVALIDARG;
    // The caller releases this reference.
    window->AddRef();
    *result = window;
    return S_OK;
}

HRESULT KVAppWindows::Arrange(oldapi::VyArrangeStyle style)
{
    if (style != oldapi::vyArrangeTiled && style != oldapi::vyArrangeCascade)
        return E_INVALIDARG;
    IKApplication *application = GetApplication();
    IKMainWindow *window = application ? application->activeMainWindow() : nullptr;
    if (!window)
        return E_FAIL;
    zavNotfiyArg1<oldapi::VyArrangeStyle> notify(NotifyArrangeWindows, window, style);
    return window->FireCoreNotify(&notify) ? S_OK : E_FAIL;
}
