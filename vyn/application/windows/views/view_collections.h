#pragma once
// Lists of panes: those of a window, those of one of its pages, and the list that scripts see.
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/windows.h"

class KVDocumentWindow;

/// In the order of their making. Panes of a window also stand in the list of their page.
class KVViews : public KCoreObjectVector<IKVynViews, IKVynView> {
    Z_MAP_BEGIN(KVViews)
    Z_ITEM(IKVynViews)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    IKVynView *GetCurrentView() override { return activeItem() ? activeItemAs() : itemAt(0); }
};
class KVViewsInPage : public KVViews { };
/// Also tells each pane when it comes to the front of its window, and when it leaves.
class KVViewsInWindow : public KVViews {
    void onItemActivated(IKCoreObject *pane) override;
    void onItemDeactivated(IKCoreObject *pane) override;
};

/// What scripts see as the panes of a window. Also passes on to all panes what the window hears: changes of the
/// document and of the selection.
class KVPanes : public KCoreObjectVector<vynoldapi::Panes, vynoldapi::Pane>,
                public IPresentationEvent,
                public ISelectionEvent {
    Z_MAP_BEGIN(KVPanes)
    Z_ITEM(vynoldapi::Panes)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVDocumentWindow *window);
    void _OnDestroy() override;

    /// Makes the page the one that the window shows. E_UNEXPECTED when it has no main view.
    HRESULT activatePage(int page);

    MEMBERS_OF_Panes

    HRESULT OnPresentationEvent(IPresentationEventHost *host, uint32_t event, ZVALUE argument) override;
    void OnSelectionChanged(ISelectionEventHost *host, unsigned flags) override;

private:
    KVDocumentWindow *m_window = nullptr;
};
