#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/faces.h"

class KVApplication;

/// The main windows of the program.
class KVMainWindows : public KCoreObjectVector<IKCoreObjects, IKVynMainWindow> {
    Z_MAP_BEGIN(KVMainWindows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVMainWindows(KVApplication *application);

    /// The first one when none is active, null without any. No reference added.
    IKVynMainWindow *activeWindow() const;
    /// One of the kind, the active one if it fits, else a new one. Frame windows are taken only while they are empty.
    /// E_FAIL when the program runs without windows.
    HRESULT RequireMainWindow(int kind, IKVynMainWindow **out);
    /// Always a new one. E_FAIL when the program runs without windows.
    HRESULT NewMainWindow(int kind, IKVynMainWindow **out);

private:
    KVApplication *const m_owner;
};

/// All windows of the program in one list, whatever they show.
class KVGlobalWindows : public KCoreObjectVector<IKCoreObjects, IKCoreObject> {
    Z_MAP_BEGIN(KVGlobalWindows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
};
