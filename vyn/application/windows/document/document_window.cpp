// The window as a whole: its parts, its pages, its end.
#include "vyn/application/windows/document/document_window.h"

#include "core/edit/shape_tree_control.h"
#include "core/layer/command.h"
#include "vyn/api/interfaces/options.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/thumbnail_window.h"
#include "vyn/application/windows/views/view.h"
#include "vyn/application/windows/views/view_collections.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/records/sections.h"

namespace {

// What a page consists of: the pane that it can't do without, and the panes that ensureViewPage
// tries to make for it. The main pane has to stand in the list too, otherwise the page would never
// count as whole.
struct PageDescription {
    int mainPane;
    std::vector<int> panes; ///< in the order of their making
};

const PageDescription &describe(int page)
{
    // Indexed by the page number itself, so the rows must stand in the order of the ViewPage
    // values; a row in the wrong place gives another page's panes without an error. No bounds are
    // checked here: callers come with 0 to Count - 1.
    static const PageDescription pages[ViewPage::Count] = {
        { SlideView, { ThumbnailsView, SlideView, NotesView, OutlineView } },
        { SorterView, { SorterView } },
        { NotesPageView, { NotesPageView } },
        { MasterView, { MasterThumbnailsView, MasterView } },
        { HandoutMasterView, { HandoutMasterView } },
        { NotesMasterView, { NotesMasterView } },
        { PrintPreviewView, { PrintPreviewView } },
        { PresenterShowView,
            { PresenterShowView, PresenterNotesView, PresenterThumbnailsView, PresenterNextSlideView, PresenterOutlineView } },
        { ReadingView, { ReadingView } },
    };
    return pages[page];
}

// Gives the first page in the table that lists this kind, or -1 for a kind in no row, such as
// PresenterSlideView. ensureViewPage refuses -1, so the result may go there unchecked.
int pageOfPane(int kind)
{
    for (int page = 0; page < ViewPage::Count; ++page) {
        const std::vector<int> &panes = describe(page).panes;
        if (std::find(panes.begin(), panes.end(), kind) != panes.end())
            return page;
    }
    return -1;
}

}

namespace {

// Which of the window's stored zooms and fit flags a kind of pane uses. Kinds with the same index
// share the value; the indexes must stay within m_zooms (8) and m_fits (3).
struct ZoomGroup {
    int zoom; ///< index of the stored value; -1: none
    int fit; ///< index of the flag that is written; -1: there is none
    bool readsFit;
};

ZoomGroup zoomGroup(int kind)
{
    switch (kind) {
    case SlideView:
    case MasterView:
    case PresenterShowView:
    case PresenterSlideView:
    case ReadingView:
        return { 0, 0, true };
    case NotesPageView:
    case HandoutMasterView:
    case NotesMasterView:
        return { 1, 1, true };
    case PrintPreviewView:
        return { 2, 2, true };
    // Writes the flag of the slide's group but doesn't read it: setPaneFit(NotesView, 0) makes
    // paneFit(SlideView) 0 too, while paneFit(NotesView) is 0 whatever was set.
    case NotesView:
        return { 3, 0, false };
    case PresenterNotesView:
        return { 7, -1, false };
    case ThumbnailsView:
    case MasterThumbnailsView:
        return { 4, -1, false };
    case SorterView:
        return { 5, -1, false };
    case OutlineView:
        return { 6, 0, false };
    default:
        return { -1, -1, false };
    }
}

}

KVDocumentWindow::KVDocumentWindow() = default;
KVDocumentWindow::~KVDocumentWindow() = default;

// The caller gets a reference by AddRef, because the local pointer gives up its own on return.
// When init fails, the half-made window is destroyed first and *out stays as it was.
HRESULT KVDocumentWindow::create(IKPresentation *presentation, KVDocumentWindow **out)
{
    const auto window = zbase::adoptPtr(scriptObjects().documentWindow());
    const HRESULT result = window->init(presentation);
    if (FAILED(result)) {
        window->Destroy();
        return result;
    }
    window->AddRef();
    *out = window.get();
    return S_OK;
}

// The order counts: the presentation has to be known before documentLayer() is asked, and m_views
// and m_pages must exist before ensureViewPage puts panes and page into them. Without the Normal
// page and its main pane there is no window.
HRESULT KVDocumentWindow::init(IKPresentation *presentation)
{
    m_zooms.fill(100);
    // The outline has zoom group 6 to itself and starts at its smallest zoom instead of 100.
    m_zooms[size_t(zoomGroup(OutlineView).zoom)] = PaneTraits::of(OutlineView).minZoom;
    m_presentation = presentation;
    if (!documentLayer())
        return E_FAIL;
    _Create(presentation->GetApplication(), presentation);
    if (const auto sections = sectionList(); sections && sections->getCount() > 0)
        m_activeSection = 1;

    m_selection.attach(scriptObjects().selection());
    m_selection->init(this);
    m_view.attach(zbase::KComObject<KVView>::create());
    m_view->init(this);
    m_thumbnails.attach(zbase::KComObject<KVThumbnailWindow>::create());
    m_thumbnails->_Create(GetApplication(), this);
    m_views.attach(zbase::KComObject<KVViewsInWindow>::create());
    m_views->_Create(GetApplication(), this);
    m_pages.attach(zbase::KComObject<KVViewPages>::create());
    m_pages->_Create(GetApplication(), this);
    m_panes.attach(zbase::KComObject<KVPanes>::create());
    m_panes->init(this);
    m_selection->showSlides(1);
    KVViewPage *page = ensureViewPage(ViewPage::Normal);
    if (!page)
        return E_FAIL;
    static_cast<KVPane *>(page->GetMainView())->ActivatePane();
    return S_OK;
}

// Lets go of the parts but keeps m_presentation to the end, since documentLayer() and the event
// host are reached through it. Afterwards documentLayer() and GetActiveViewPage() answer null.
void KVDocumentWindow::_OnDestroy()
{
    Front::get().remove(this);
    // The pages and panes are children and have gone before.
    m_pages.reset();
    m_views.reset();
    m_thumbnails.reset();
    m_panes.reset();
    m_view.reset();
    m_selection.reset();
    m_timer.reset();
    m_beforePreview.reset();
    m_paneEventTarget.reset();
    // A key goes back to the document only if one was taken; -1 stands for none. Setting it again
    // keeps documentSelection() from asking with a key that is gone.
    if (VynDocumentLayer *document = m_selectionKey >= 0 ? documentLayer() : nullptr)
        document->removeSId(m_selectionKey);
    m_selectionKey = -1;
    if (const auto events = zbase::queryInterface<IPresentationEventHost>(m_presentation))
        events->FireEvent(PresentationEvent::WindowOpened, 0);
    m_presentation = nullptr;
}

VynDocumentLayer *KVDocumentWindow::documentLayer() const
{
    return m_presentation ? static_cast<VynDocumentLayer *>(m_presentation->GetDocumentLayer()) : nullptr;
}

VynDocumentSelection *KVDocumentWindow::documentSelection() const
{
    VynDocumentLayer *document = documentLayer();
    return document && m_selectionKey >= 0 ? static_cast<VynDocumentSelection *>(document->getSelection(m_selectionKey))
                                           : nullptr;
}

drawing::KEquidistancePasteHelper *KVDocumentWindow::pasteSteps()
{
    if (!m_pasteSteps)
        m_pasteSteps = std::make_unique<drawing::KEquidistancePasteHelper>();
    return m_pasteSteps.get();
}

// ---- Pages ----

KVViewPage *KVDocumentWindow::ensureViewPage(int page)
{
    // pageOfPane gives -1 for a kind without a page, and m_pages is empty after _OnDestroy; both
    // end here.
    if (page < 0 || page >= ViewPage::Count || !m_pages)
        return nullptr;
    if (IKVynViewPage *known = m_pages->FindPageByIndex(page))
        return static_cast<KVViewPage *>(known);

    const PageDescription &description = describe(page);
    const auto fresh = zbase::adoptPtr(zbase::KComObject<KVViewPage>::create());
    fresh->init(this, page, description.mainPane);
    // The new panes wait here until it is certain that the main one is among them; only then do
    // they enter the lists of the window and of the page.
    std::vector<zbase::tv_stdptr<KVPane>> panes;
    bool isWhole = false;
    for (int kind : description.panes) {
        zbase::tv_stdptr<KVPane> pane;
        // A side pane that can't be made is left out and the page does without it.
        if (FAILED(KVPane::create(this, fresh.get(), kind, pane.put())))
            continue;
        isWhole |= kind == description.mainPane;
        panes.push_back(pane);
    }
    // A page whose main pane nobody can make has nothing to show. Its other panes must never be listed.
    if (!isWhole) {
        fresh->Destroy();
        return nullptr;
    }
    for (const auto &pane : panes) {
        m_views->addItem(static_cast<IKVynView *>(pane.get()));
        fresh->views()->addItem(static_cast<IKVynView *>(pane.get()));
    }
    m_pages->addItem(fresh.get());
    return fresh.get();
}

// Looks through the panes of the pages made so far, not just of the shown one, and makes nothing.
// The cast relies on m_views holding KVPane objects, as ensureViewPage puts them there.
KVPane *KVDocumentWindow::findPaneByKind(int kind) const
{
    for (uint32_t i = 0; m_views && i < m_views->GetCount(); ++i) {
        if (m_views->itemAt(i)->GetKind() == kind)
            return static_cast<KVPane *>(m_views->itemAt(i));
    }
    return nullptr;
}

// If need be, makes the page of the pane with its other panes, then looks again. The second look
// gives null when the kind belongs to no page, or when page or pane couldn't be made.
IKVynView *KVDocumentWindow::GetPaneByKind(int kind)
{
    if (KVPane *known = findPaneByKind(kind))
        return known;
    ensureViewPage(pageOfPane(kind));
    return findPaneByKind(kind);
}

IKVynViewPages *KVDocumentWindow::GetViewPages()
{
    return m_pages.get();
}

IKVynViewPage *KVDocumentWindow::GetActiveViewPage()
{
    return m_pages ? m_pages->GetCurrentPage() : nullptr;
}

IKView *KVDocumentWindow::GetActiveView()
{
    return GetActivePaneCore();
}

IKVynView *KVDocumentWindow::GetActivePaneCore()
{
    IKVynViewPage *page = GetActiveViewPage();
    return page ? page->GetCurrentView() : nullptr;
}

KVPane *KVDocumentWindow::activePane() const
{
    return static_cast<KVPane *>(const_cast<KVDocumentWindow *>(this)->GetActivePaneCore());
}

IKCoreObjects *KVDocumentWindow::GetViews()
{
    return m_views.get();
}

IKThumbnailWindow *KVDocumentWindow::GetThumbnailWindow()
{
    return m_thumbnails.get();
}

HRESULT KVDocumentWindow::runCommand(ULONG command, IDataPump *values)
{
    // The :: reaches the free function of the command route; without it the name would mean this
    // method.
    const HRESULT result = ::runCommand({ command, static_cast<KVMainWindow *>(GetMainWindow()), this, values });
    return result == NotHandled ? E_FAIL : result;
}

// ---- Zoom of the panes ----

float KVDocumentWindow::paneZoom(int kind) const
{
    const int group = zoomGroup(kind).zoom;
    return group < 0 ? 100 : m_zooms[group];
}

void KVDocumentWindow::setPaneZoom(int kind, float percent)
{
    // The limits are those of the kind that is named, though the value is shared: a zoom set for
    // SlideView is also what paneZoom gives for MasterView. A kind without a group is passed over
    // silently.
    const int group = zoomGroup(kind).zoom;
    if (group >= 0)
        m_zooms[group] = qBound(PaneTraits::of(kind).minZoom, percent, PaneTraits::of(kind).maxZoom);
}

HRESULT KVDocumentWindow::setPaneFit(int kind, int fit)
{
    const int group = zoomGroup(kind).fit;
    if (group < 0)
        return E_UNEXPECTED;
    m_fits[group] = fit;
    return S_OK;
}

int KVDocumentWindow::paneFit(int kind) const
{
    const ZoomGroup group = zoomGroup(kind);
    return group.readsFit ? m_fits[group.fit] : 0;
}
