#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/page_object.h"

/// The layouts of a master, counted from 1.
class KVSlideLayouts : public KMadeItems<vynoldapi::CustomLayouts> {
    Z_MAP_BEGIN(KVSlideLayouts)
    Z_ITEM(vynoldapi::CustomLayouts)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The parent is the master's automation object.
    void init(IKCoreObject *parent, ISlideBase *master);

    Z_GETTER(int32_t, Count)
    /// By number or name.
    HRESULT Item(VARIANT index, vynoldapi::CustomLayout **result) override;
    /// With a title and what the master shows below.
    HRESULT Add(int32_t index, vynoldapi::CustomLayout **result) override;
    HRESULT Paste(int32_t index) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
    std::optional<ItemState> itemState() override;

private:
    PageRef m_master;
};
