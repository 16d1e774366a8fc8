#pragma once
#include "core/base/ptr.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/automation/slides/page_object.h"

#include <functional>

/// Visits what a click does: on a shape first, then on the links of its text; so in groups and tables.
void eachActions(
    IKCoreObject *parent, AbstractModel *model, const std::function<void(vynoldapi::ActionSettings *)> &visit);

/// Where clicks on the shapes and texts of a page lead, as it was when somebody asked.
class KVHyperlinks : public KCoreObject<vynoldapi::Hyperlinks> {
    Z_MAP_BEGIN(KVHyperlinks)
    Z_ITEM(vynoldapi::Hyperlinks)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, ISlideBase *page);

    uint32_t GetCount() override { return uint32_t(m_links.size()); }
    IKCoreObject *GetItem(uint32_t index) override { return index < m_links.size() ? m_links[index].get() : nullptr; }
    HRESULT get_Count(int32_t *result) override { return answer(result, m_links.size()); }
    HRESULT Item(int32_t index, vynoldapi::Hyperlink **result) override;

private:
    std::vector<zbase::tv_stdptr<vynoldapi::Hyperlink>> m_links;
};
