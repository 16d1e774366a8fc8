#pragma once
#include "core/base/types.h"

class QString;
namespace vynoldapi {
struct SlideShowWindow;
}

/// Shows a presentation's slides, from that one on: "3" or "257,3,Title", empty for the first. Where nobody has it open, it closes after its show.
HRESULT playFile(const QString &path, const QString &place);
/// Ends the shows that links have begun since that one. Nobody is there, so nobody is asked what becomes of drawings.
void endShowsSince(vynoldapi::SlideShowWindow *earlier);
