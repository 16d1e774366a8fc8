#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/show.h"

class KVPresentation;

/// The windows of running shows: of one presentation, or of the whole program.
class KVAppSlideShowWindows : public KCoreObjectVector<vynoldapi::SlideShowWindows, vynoldapi::SlideShowWindow> {
    Z_MAP_BEGIN(KVAppSlideShowWindows)
    Z_ITEM(vynoldapi::SlideShowWindows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The first one when none is active, null without any. Previews don't count. No reference added.
    vynoldapi::SlideShowWindow *activeWindow() const;

    HRESULT get_Count(int32_t *result) override;
    /// From 1.
    HRESULT Item(int32_t index, vynoldapi::SlideShowWindow **result) override;
    // The one show that each open presentation gives now.
    HRESULT get_RunningCount(int32_t *result) override;
    HRESULT RunningItem(int32_t index, vynoldapi::SlideShowWindow **result) override;
};

/// Ends the show of the presentation, if there is one, as its speaker does: asks whether to keep what was drawn.
void leaveShow(KVPresentation *presentation);
