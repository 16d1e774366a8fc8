#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/windows.h"

class KVDocumentWindow;
class KVPane;

/// What a window shows, for scripts and commands: zoom, current slide, clipboard. Keeps nothing: every call looks at
/// the window's current pane anew.
class KVView : public KCoreObject<vynoldapi::View> {
    Z_MAP_BEGIN(KVView)
    Z_ITEM(vynoldapi::View)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVDocumentWindow *window);
    void _OnDestroy() override { m_window = nullptr; }
    MEMBERS_OF_View

protected:
    /// The pane that the view works on; null without one.
    KVPane *getPane() const;
    zbase::tv_stdptr<vynoldapi::_Presentation> presentation() const;

    KVDocumentWindow *m_window = nullptr;
};
