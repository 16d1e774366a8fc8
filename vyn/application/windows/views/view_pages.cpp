/*
 * Ties the pages of a window to view types and keeps the panes of each page. One table serves both
 * directions, and a page finds its main pane by the kind given to init().
 */
#include "vyn/application/windows/views/view_pages.h"

#include "core/base/ptr.h"
#include "vyn/application/windows/views/view_collections.h"

namespace {

// The position is the page's index, so the order has to follow the constants of ViewPage.
// SlideSorter stands at 1: page 1 gives SlideSorter, and SlideSorter gives 1.
constexpr int kViewTypes[ViewPage::Count] = { ViewType::Normal, ViewType::SlideSorter, ViewType::NotesPage,
    ViewType::SlideMaster, ViewType::HandoutMaster, ViewType::NotesMaster, ViewType::PrintPreview, ViewType::Presenter,
    ViewType::Reading };

}

int KVViewPage::viewTypeOfPage(int index)
{
    return index >= 0 && index < ViewPage::Count ? kViewTypes[index] : int(ViewType::None);
}

int KVViewPage::pageOfViewType(int viewType)
{
    const int *found = std::find(std::begin(kViewTypes), std::end(kViewTypes), viewType);
    // A type without a page gives -1, which viewTypeOfPage() turns into None.
    return found == std::end(kViewTypes) ? -1 : int(found - kViewTypes);
}

void KVViewPage::init(IKVynWindow *window, int index, int mainPaneKind)
{
    m_window = window;
    m_index = index;
    m_mainPaneKind = mainPaneKind;
    _Create(window->GetApplication(), window);
    m_views.attach(zbase::KComObject<KVViewsInPage>::create());
    m_views->_Create(GetApplication(), this);
}

void KVViewPage::_OnDestroy()
{
    // GetCurrentView() and GetMainView() test for this and return null from now on.
    m_views.reset();
    m_window = nullptr;
}

IKVynViews *KVViewPage::GetViews()
{
    return m_views.get();
}

IKVynView *KVViewPage::GetCurrentView()
{
    return m_views ? m_views->GetCurrentView() : nullptr;
}

IKVynView *KVViewPage::GetMainView()
{
    for (uint32_t i = 0; m_views && i < m_views->GetCount(); ++i) {
        // The first pane of the right kind wins; until one is added the page has no main view.
        if (m_views->itemAt(i)->GetKind() == m_mainPaneKind)
            return m_views->itemAt(i);
    }
    return nullptr;
}

IKVynViewPage *KVViewPages::FindPageByIndex(int index)
{
    for (uint32_t i = 0; i < GetCount(); ++i) {
        // Compares the page's own index, not its place in the list, so pages may be added in any
        // order.
        if (itemAt(i)->GetIndex() == index)
            return itemAt(i);
    }
    return nullptr;
}
