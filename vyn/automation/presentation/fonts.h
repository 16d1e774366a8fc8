#pragma once
#include "vyn/application/presentation/presentation_child.h"

/// Exchanges fonts in the whole presentation. Has no items.
class KVFonts : public KPresentationChild<KCoreObject<vynoldapi::Fonts>> {
    Z_MAP_BEGIN(KVFonts)
    Z_ITEM(vynoldapi::Fonts)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    uint32_t GetCount() override { return 0; }
    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    /// Fails when nothing has the old one.
    HRESULT Replace(BSTR oldName, BSTR newName) override;
};
