#pragma once
#include "core/markup/content_events.h"

#include <memory>

class KPresentation;

/// Tells a whole presentation to a writer of an old format, on the window's thread: masters, layouts that it can't have as
/// masters of their own, slides with their notes, and behind them what these refer to.
class PresentationTeller {
public:
    PresentationTeller(KPresentation *presentation, IKContentHandler *handler, IBreakIO *work = nullptr);
    ~PresentationTeller();
    /// Goes on for about so many seconds. S_FALSE when there is more; nothing may change in between.
    HRESULT tell(double seconds);

private:
    struct State;
    const std::unique_ptr<State> m_state;
    bool m_hasBegun = false;
};
