#pragma once
#include "core/base/variant.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/page_object.h"

/// The layouts of a master, counted from 1.
class KVSlideLayouts : public KNumberedItems<vynoldapi::CustomLayouts> {
    Z_MAP_BEGIN(KVSlideLayouts)
    Z_ITEM(vynoldapi::CustomLayouts)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The parent is the master's automation object.
    void init(IKCoreObject *parent, ISlideBase *master);

    MEMBERS_OF_CustomLayouts

protected:
    std::optional<ItemState> itemState() override;

private:
    PageRef m_master;
};
