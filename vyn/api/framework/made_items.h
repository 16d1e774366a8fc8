/*
 * Makes items on demand for plain access and switches to following while there are listeners.
 * GetItem goes through makeItem each time and holds just the last result, while the first
 * registered listener starts the following and the last one to leave stops it.
 */
#pragma once
#include "vyn/api/framework/followed_items.h"

/// A collection that makes its items when somebody asks, since nobody needs thousands of them at once.
template <class Collection>
class KMadeItems : public KCoreObject<Collection, KFollowedItems> {
    using Base = KCoreObject<Collection, KFollowedItems>;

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
        return index < GetCount() && SUCCEEDED(this->makeItem(int(index), m_last.put())) ? m_last.get() : nullptr;
    }
    BOOL RegisterCoreNotify(int key, IKCoreNotify *sink) override
    {
        // Before the listener is registered, so that it isn't told of items that are there
        // already.
        this->startFollowing();
        const BOOL listens = Base::RegisterCoreNotify(key, sink);
        m_listeners += listens != 0;
        return listens;
    }
    IKCoreNotify *UnRegisterCoreNotify(int key, IKCoreNotify *sink) override
    {
        IKCoreNotify *left = Base::UnRegisterCoreNotify(key, sink);
        // Only sinks that were really registered count: of two, the first to leave brings 1, the
        // second 0 and the stop.
        if (left && !--m_listeners)
            this->stopFollowing();
        return left;
    }

private:
    zbase::tv_stdptr<IKCoreObject> m_last;
    int m_listeners = 0;
};
