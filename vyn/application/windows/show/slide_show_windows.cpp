#include "vyn/application/windows/show/slide_show_windows.h"

#include "core/base/share.h"
using vynoldapi::SlideShowWindow;

SlideShowWindow *KVSlideShowWindows::activeWindow() const
{
    SlideShowWindow *active = activeItemAs();
    return active || m_items.empty() ? active : static_cast<SlideShowWindow *>(m_items.front());
}

HRESULT KVSlideShowWindows::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

HRESULT KVSlideShowWindows::Item(int32_t index, SlideShowWindow **result)
{
    return zbase::share(itemAt(uint32_t(index - 1)), result);
}
