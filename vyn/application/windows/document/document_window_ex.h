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

    MEMBERS_OF_DocumentWindowEx

private:
    zbase::tv_stdptr<KVDocumentWindow> m_window;
};
