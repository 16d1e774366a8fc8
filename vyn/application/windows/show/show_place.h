#pragma once
#include "core/base/ptr.h"

class KPodiumShowPane;
class KVDocumentWindow;
class KVPresentation;
struct IViewEvent;
namespace vynoldapi {
struct SlideShowView;
}

/// The pane of a document window that a show fills for a while, and what the window showed before.
class KShowPlace {
public:
    KShowPlace();
    ~KShowPlace();

    /// In the active window of the presentation, else in its first, else in a new one.
    HRESULT choose(KVPresentation *presentation, int paneKind);
    /// The window shows the show now; input takes mouse and keys, and paints.
    HRESULT enter(vynoldapi::SlideShowView *show, IViewEvent *input);
    /// The window shows again what it showed before.
    void leave();

    /// Null when nothing was chosen, or once it was closed.
    KVDocumentWindow *window() const;
    KPodiumShowPane *pane() const;

private:
    zbase::tv_stdptr<KVDocumentWindow> m_window;
    int m_paneKind = -1;
    int m_before = 0; ///< view type
};
