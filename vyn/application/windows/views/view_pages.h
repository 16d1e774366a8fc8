#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/document_window.h"

class KVViewsInPage;

/// One way to look at the document of a window: a slide with its thumbnails, all slides, the notes ...
class KVViewPage : public KCoreObject<IKVynViewPage> {
    Z_MAP_BEGIN(KVViewPage)
    Z_ITEM(IKVynViewPage)
    Z_MAP_END
public:
    /// mainPaneKind: of the view that people work in.
    void init(IKVynWindow *window, int index, int mainPaneKind);
    void _OnDestroy() override;
    KVViewsInPage *views() const { return m_views.get(); }

    int GetIndex() override { return m_index; }
    int GetViewType() override { return viewTypeOfPage(m_index); }
    IKVynViews *GetViews() override;
    IKVynView *GetCurrentView() override;
    IKVynView *GetMainView() override;
    IKVynWindow *GetWindow() override { return m_window; }

    static int viewTypeOfPage(int index);
    /// -1 for view types without a page.
    static int pageOfViewType(int viewType);

private:
    IKVynWindow *m_window = nullptr;
    int m_index = 0, m_mainPaneKind = 0;
    zbase::tv_stdptr<KVViewsInPage> m_views;
};

class KVViewPages : public KCoreObjectVector<IKVynViewPages, IKVynViewPage> {
    Z_MAP_BEGIN(KVViewPages)
    Z_ITEM(IKVynViewPages)
    Z_MAP_END
public:
    IKVynViewPage *GetCurrentPage() override { return activeItem() ? activeItemAs() : itemAt(0); }
    IKVynViewPage *FindPageByIndex(int index) override;
};
