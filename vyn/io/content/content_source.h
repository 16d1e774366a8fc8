#pragma once
#include "core/markup/content_events.h"

class KPresentation;

/// The whole presentation for writers of old formats, told on the window's thread: masters, layouts that they can't have as
/// masters of their own, slides with their notes, and behind them what these refer to.
HRESULT createPresentationContentSource(KPresentation *presentation, IBreakIO *work, IKContentSource **out);
