#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/front.h"

struct IKVynWindows : IKCoreObjects { };
Z_NAMED_IID(IKVynWindows)

/// The windows that one main window shows, documents and shows alike, in the order in which they came.
class KVWindowsInMainWindow : public KCoreObjectVector<IKVynWindows, IKVynWindow> {
    Z_MAP_BEGIN(KVWindowsInMainWindow)
    Z_ITEM(IKVynWindows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The one used last, else the first.
    IKVynWindow *activeWindow() const { return static_cast<IKVynWindow *>(Front::get().among(m_items)); }
};
