#pragma once
#include "core/base/core_object.h"

/// A collection that makes its items when somebody asks, since nobody needs thousands of them at once.
template <class Collection>
class KMadeItems : public KCoreObject<Collection> {
public:
    uint32_t GetCount() override
    {
        int32_t count = 0;
        return SUCCEEDED(this->get_Count(&count)) ? uint32_t(count) : 0;
    }
    /// Valid until the next call.
    IKCoreObject *GetItem(uint32_t index) override
    {
        m_last.reset();
        return index < GetCount() && SUCCEEDED(makeItem(int(index), m_last.put())) ? m_last.get() : nullptr;
    }

protected:
    /// From 0. The item's parent must not be the collection, which would keep both alive for ever.
    virtual HRESULT makeItem(int index, IKCoreObject **out) = 0;

private:
    zbase::tv_stdptr<IKCoreObject> m_last;
};
