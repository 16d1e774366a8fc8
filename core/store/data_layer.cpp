/*
 * Counts the holders and the atoms of a store separately, so that births and deaths touch the
 * holder count just for the first and the last atom. A new store starts with one reference, which
 * belongs to its creator.
 */
#include "core/store/data_layer_impl.h"

HRESULT KDataLayer::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    if (id != iidOf<IKDataLayer>() && id != iidOf<IUnknown>())
        return E_NOINTERFACE;
    *out = static_cast<IKDataLayer *>(this);
    AddRef();
    return S_OK;
}

// The atoms together hold one reference, taken by the first and given back by the last.

uint32_t KDataLayer::AddRef()
{
    return ++m_refs;
}

uint32_t KDataLayer::Release()
{
    const uint32_t left = --m_refs;
    if (!left)
        delete this;
    return left;
}

void KDataLayer::atomBorn()
{
    if (m_atoms++ == 0)
        AddRef();
}

void KDataLayer::atomDied()
{
    // Release() may delete the store, so no member may be touched after it.
    if (--m_atoms == 0)
        Release();
}

HRESULT KDataLayer::SetLoadState(int state)
{
    m_loadState = state;
    return S_OK;
}

HRESULT _zav_CreateDataLayer(IKDataLayer **out)
{
    *out = new KDataLayer;
    return S_OK;
}
