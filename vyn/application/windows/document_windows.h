#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/windows.h"

/// The windows of one presentation, in the order of their opening.
class KVDocumentWindows : public KCoreObjectVector<vynoldapi::DocumentWindows, vynoldapi::DocumentWindow> {
    Z_MAP_BEGIN(KVDocumentWindows)
    Z_ITEM(vynoldapi::DocumentWindows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// Where a command works while it runs, else the one in front. No reference added.
    vynoldapi::DocumentWindow *activeWindow() const;
    /// The first one when none is active, null without any. No reference added.
    vynoldapi::DocumentWindow *frontWindow() const;

    HRESULT get_Count(int32_t *result) override;
    /// From 1.
    HRESULT Item(int32_t index, vynoldapi::DocumentWindow **result) override;
    HRESULT Arrange(oldapi::VyArrangeStyle style) override { return E_NOTIMPL; }
};

/// The document windows of the whole program.
class KVAppWindows : public KVDocumentWindows {
public:
    /// Left to the active main window.
    HRESULT Arrange(oldapi::VyArrangeStyle style) override;
};
