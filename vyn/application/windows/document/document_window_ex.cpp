/*
 * Turns calls on a companion object into notifications that the window sends to its own listeners;
 * the caption alone goes straight to the window. queryExtension makes a new companion for each
 * request of its interface, and init has to hand it the window before another method is used.
 */
#include "vyn/application/windows/document/document_window_ex.h"

#include "vyn/application/windows/document/document_window.h"

static IKCoreObject *faceOf(KVDocumentWindow *window)
{
    return static_cast<vynoldapi::DocumentWindow *>(window);
}

HRESULT KVDocumentWindow::queryExtension(const GUID &id, void **out)
{
    if (id != iidOf<oldapi::DocumentWindowEx>())
        return E_NOINTERFACE;
    const auto object = zbase::adoptPtr(zbase::KComObject<KVDocumentWindowEx>::create());
    object->init(this);
    return object->QueryInterface(id, out);
}

void KVDocumentWindowEx::init(KVDocumentWindow *window)
{
    m_window = window;
    _Create(faceOf(window)->GetApplication(), faceOf(window)->GetParent());
}

HRESULT KVDocumentWindowEx::GetWindowFlag(VARIANT_BOOL *result)
{
    char flag = 0;
    // One code serves reading and writing: here the argument is an address for a listener to fill,
    // in SetWindowFlag it is the value 0 or 1. If nobody fills it, flag stays 0.
    zavNotify notify(NotifyByteQuery, faceOf(m_window.get()), ZVALUE(&flag));
    m_window->FireCoreNotify(&notify);
    *result = flag ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT KVDocumentWindowEx::SetWindowFlag(VARIANT_BOOL on)
{
    zavNotify notify(NotifyByteQuery, faceOf(m_window.get()), on ? 1 : 0);
    m_window->FireCoreNotify(&notify);
    return S_OK;
}

HRESULT KVDocumentWindowEx::SetWindowLong(int32_t value)
{
    zavNotfiyArg1<int> notify(NotifyWindowValue, faceOf(m_window.get()), value);
    m_window->FireCoreNotify(&notify);
    return S_OK;
}

HRESULT KVDocumentWindowEx::SetWindowShort(int16_t value)
{
    zavNotfiyArg1<short> notify(NotifyScroll, faceOf(m_window.get()), value);
    m_window->FireCoreNotify(&notify);
    return S_OK;
}

HRESULT KVDocumentWindowEx::SetCaption(BSTR caption)
{
    return m_window->SetCaption(caption);
}
