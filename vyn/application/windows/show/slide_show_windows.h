#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/show.h"

#include <functional>

class KVPresentation;
struct IKPresentationInfo;
namespace vynoldapi {
struct DocumentWindow;
}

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

    MEMBERS_OF_SlideShowWindows
};

/// The audience sees it on a display of its own, while people answer here.
bool isShownElsewhere(KVPresentation *presentation);
/// Asks before a key or a button pressed here takes away what they look at there.
bool mayLeaveShow(KVPresentation *presentation);
/// Ends the show of the presentation, if there is one, as its speaker does: asks whether to keep what was drawn.
void leaveShow(KVPresentation *presentation);
/// The last window takes the presentation along. While it has others only this one goes, and nobody needs to be asked about changes.
HRESULT closeForUser(KVPresentation *presentation, vynoldapi::DocumentWindow *window);
/// What a show does to its presentation. Cancel in a dialog of the editor would take it back, so it comes after that, or with
/// leaveShow().
void changeAfterDialogs(IKPresentationInfo *document, const std::function<void()> &change);
