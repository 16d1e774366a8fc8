#pragma once
#include "core/api/adv_api.h"
#include "core/base/core_object.h"
#include "core/base/ptr.h"

class KVDocumentWindow;

/// Keeps nothing but its window. Flag and values are up to the listeners of the window.
class KVDocumentWindowEx : public KCoreObject<oldapi::DocumentWindowEx> {
    Z_MAP_BEGIN(KVDocumentWindowEx)
    Z_ITEM(oldapi::DocumentWindowEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVDocumentWindow *window);

    HRESULT GetWindowFlag(VARIANT_BOOL *result) override;
    HRESULT SetWindowFlag(VARIANT_BOOL on) override;
    HRESULT SetWindowLong(int32_t value) override;
    HRESULT SetWindowShort(int16_t value) override;
    HRESULT SetCaption(BSTR caption) override;

private:
    zbase::tv_stdptr<KVDocumentWindow> m_window;
};
