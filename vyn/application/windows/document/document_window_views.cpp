// Switching a window between its views, and closing it.
#include "core/base/notify_records.h"
#include "core/layer/share_info.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "core/runtime/telling.h"
#include "core/runtime/typing.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/panes/show_pane.h"
#include "vyn/application/windows/views/view.h"
#include "vyn/application/windows/views/view_collections.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"

#include <QApplication>

#include <map>

namespace {

// Hands out a window's objects to scripts, moves the window from one view to another, and closes
// it. Switching centres on showViewType(), which refuses what cannot be shown, puts the state of
// the old view away, sets the selection for the new one and only then activates its page. The
// remembered slide and the snapshot taken for print preview carry the selection across switches.
// Closing asks the listeners first, and then either destroys this window alone or closes the whole
// document.
template <class I, class T>
HRESULT give(T *object, I **result, HRESULT otherwise = E_FAIL)
{
    *result = object;
    // The result is already null here, so a caller that overlooks the failure finds no stale
    // pointer.
    if (!object)
        return otherwise;
    // This reference belongs to the caller, who has to release it.
    object->AddRef();
    return S_OK;
}

/// By the numbers of scripts: 1 normal, 2 minimised, 3 maximised.
constexpr int kInnerStates[] = { 0, 1, 2 };

}

HRESULT KVDocumentWindow::get_Selection(vynoldapi::Selection **result)
{
    return give(m_selection.get(), result);
}

HRESULT KVDocumentWindow::get_View(vynoldapi::View **result)
{
    return give(m_view.get(), result);
}

HRESULT KVDocumentWindow::get_Presentation(vynoldapi::_Presentation **result)
{
    *result = nullptr;
    return m_presentation
        ? m_presentation->QueryInterface(iidOf<vynoldapi::_Presentation>(), reinterpret_cast<void **>(result))
        : E_NOINTERFACE;
}

HRESULT KVDocumentWindow::get_ActivePane(vynoldapi::Pane **result)
{
    return give(activePane(), result);
}

HRESULT KVDocumentWindow::get_Panes(vynoldapi::Panes **result)
{
    return give(m_panes.get(), result);
}

// The reverse of kInnerStates: 0 is told as 1, 2 as 3, and whatever else as 2.
HRESULT KVDocumentWindow::get_WindowState(int32_t *result)
{
    *result = m_windowState == 0 ? 1 : m_windowState == 2 ? 3 : 2;
    return S_OK;
}

HRESULT KVDocumentWindow::put_WindowState(int32_t value)
{
    // The range check also guards the array index below: 3 reads entry 2 of kInnerStates, while 0
    // or 4 would read outside it.
    if (value < 1 || value > 3)
        return E_UNEXPECTED;
    SetWindowState(kInnerStates[value - 1]);
    return S_OK;
}

void KVDocumentWindow::bring()
{
    Front::get().bring(this);
    announce(NotifyZoom);
}

HRESULT KVDocumentWindow::Activate()
{
    bring();
    // Keys must not stay in another main window. Who works in another program isn't disturbed, but a minimised window comes up.
    constexpr int Minimised = 1;
    IKMainWindow *main = GetMainWindow();
    if (QApplication::activeWindow() || (main && main->GetWindowState() == Minimised))
        Front::get().bringWithMainWindow(this);
    return S_OK;
}

// ---- Views ----

HRESULT KVDocumentWindow::get_ViewType(int32_t *result)
{
    IKVynViewPage *page = GetActiveViewPage();
    *result = page ? page->GetViewType() : int(ViewType::None);
    return S_OK;
}

// The view type comes first, because the pane and the selection are then set within that view. If
// the other window has no active pane, only its view type is taken over.
void KVDocumentWindow::showSameAs(KVDocumentWindow *other)
{
    int32_t type = ViewType::None;
    other->get_ViewType(&type);
    showViewType(type);
    KVPane *active = other->activePane();
    if (!active)
        return;
    GetPaneByKind(active->GetKind())->ActivatePane();
    // The snapshot is owned here and freed on return; restore() only gets a plain pointer to it.
    const std::unique_ptr<IMVCSelectionData> selected(other->selection()->snapshot());
    selection()->restore(selected.get());
    SetDisplayState(other->GetDisplayState());
}

// S_FALSE means that the view was already shown, E_FAIL that it cannot be. Apart from ending a
// running show, these refusals come before anything is changed; a failure of activatePage() comes
// after the selection and the panes have been altered.
HRESULT KVDocumentWindow::showViewType(int viewType)
{
    if (viewType == ViewType::None)
        return E_FAIL;
    // The slide alone is a pane of the normal view here.
    viewType = viewType == ViewType::Slide ? int(ViewType::Normal) : viewType;
    int32_t before = ViewType::None;
    get_ViewType(&before);
    if (viewType == before)
        return S_FALSE;
    // A show goes with its view. On its way it brings back the one before.
    auto *presentation = dynamic_cast<KVPresentation *>(m_presentation);
    // The nested call reads the current view afresh, since ending the show may have changed it. If
    // that already brought back the wanted view, the nested call answers S_FALSE, which becomes
    // S_OK here because for the caller the view did change.
    if (presentation && (before == ViewType::Reading || before == ViewType::Presenter) && presentation->ExitSlideShow() == S_OK) {
        const HRESULT result = showViewType(viewType);
        return FAILED(result) ? result : S_OK;
    }
    // Shows bring their view types along.
    const int showKind = viewType == ViewType::Presenter ? int(PresenterShowView) : viewType == ViewType::Reading ? int(ReadingView) : -1;
    // For views without a show showKind is -1 and no pane is looked up. Reading and presenter view
    // need a pane that already has its show; they don't start one.
    const auto *show = dynamic_cast<KPodiumShowPane *>(showKind < 0 ? nullptr : findPaneByKind(showKind));
    if (showKind >= 0 && (!show || !show->hasShow()))
        return E_FAIL;
    // A page that cannot be made leaves everything as it is.
    KVViewPage *page = ensureViewPage(KVViewPage::pageOfViewType(viewType));
    if (!page)
        return E_FAIL;
    // What people compose or wanted to draw belongs to the page that they leave.
    endTyping();
    KVApplication::getInstance()->getGlobalFilterMgr()->deActive(ShareDrawingTools);
    // Fetched before the new page becomes active, because the loop at the end has to reach the
    // panes of the page that was left.
    IKVynViewPage *left = GetActiveViewPage();
    if (KVPane *pane = activePane(); pane && pane->context())
        documentLayer()->leaveUILOfView(pane->context());

    // This must happen before prepareSelection() changes what is displayed. Going from the sorter
    // at slide 5 to the slide master and on to the normal view shows slide 5 again, as the master
    // view doesn't overwrite the number.
    if (before == ViewType::Normal || before == ViewType::SlideSorter)
        RememberCurrentSlide();
    if (viewType == ViewType::NotesPage || viewType == ViewType::Normal)
        m_lastEditViewType = viewType;
    // The batch lives until the method returns, so the changes of the selection, of the panes and
    // of the page all fall within it.
    const KSelectionBatch batch(m_selection.get());
    if (viewType == ViewType::PrintPreview) {
        announce(NotifyViewType10);
        SetWindowState(2);
    }
    if (KVPane *notes = findPaneByKind(NotesView))
        notes->ShowPane(viewType == ViewType::Normal);
    if (KVPane *preview = findPaneByKind(PrintPreviewView))
        preview->ShowPane(viewType == ViewType::PrintPreview);

    // Taken before prepareSelection() replaces the selection. Switching to another view than print
    // preview drops the snapshot, and RestorePreviewSelection() then has nothing to restore.
    m_beforePreview.reset(viewType == ViewType::PrintPreview ? m_selection->snapshot() : nullptr);
    // First what is shown, then the page: its panes lay out the right slides at once.
    prepareSelection(viewType, before);
    page->_Active();
    const HRESULT result = m_panes->activatePage(page->GetIndex());
    if (FAILED(result))
        return result;
    refreshViewState();
    // There may have been no page before, hence the test of left. The casts are unchecked, so each
    // view in a page's list has to be a KVPane.
    for (uint32_t i = 0; left && i < left->GetViews()->GetCount(); ++i)
        static_cast<KVPane *>(static_cast<IKVynView *>(left->GetViews()->GetItem(i)))->onViewTypeChange();
    return S_OK;
}

// Views that aren't listed, such as reading and presenter view, leave the selection as it is.
void KVDocumentWindow::prepareSelection(int viewType, int before)
{
    switch (viewType) {
    case ViewType::Normal:
    case ViewType::SlideSorter:
    case ViewType::NotesPage:
    case ViewType::PrintPreview:
        m_selection->showSlides(GetRememberedSlideIndex());
        break;
    case ViewType::SlideMaster: {
        zbase::tv_stdptr<ISlide> slide;
        // The displayed slide has to be read before SelectMaster() replaces it. Its layout is
        // opened; without a slide, or with one that follows no layout, the first master is.
        m_selection->GetDisplayedSlide(slide.put());
        IMasterBase *layout = slide ? slide->getFollowedSlide() : nullptr;
        m_selection->SelectMaster(layout ? layout : documentLayer()->getPresentation()->designs()->masterItem(0), 0);
        break;
    }
    case ViewType::NotesMaster:
        m_selection->showPageMaster(CategoryNotesMaster);
        break;
    case ViewType::HandoutMaster:
        m_selection->showPageMaster(CategoryHandoutMaster);
        break;
    }
}

// ---- Windows of the same document, and closing ----

/// Closes this window; with the last one, its document. Whoever listens may ask about changes and stop it.
HRESULT KVDocumentWindow::Close()
{
    // Listeners or Destroy() may let go of the last other reference, so this one keeps the object
    // valid until the method returns.
    const zbase::tv_stdptr<KVDocumentWindow> alive(this);
    if (!m_presentation)
        return S_FALSE;
    // The lambda holds a reference of its own, so the window outlives the wait. S_OK then comes
    // back before anything has been closed.
    if (waitsForTelling([alive] { alive->Close(); }))
        return S_OK;
    // Held separately, because the presentation is still needed after this window has been
    // destroyed.
    const zbase::tv_stdptr<IKPresentation> presentation(m_presentation);
    // Nobody wants to lose a talk.
    zbase::tv_stdptr<vynoldapi::SlideShowWindow> show;
    // A running show leaves everything open and still gives S_OK, so callers can't take S_OK as
    // proof that the window is gone.
    if (const auto document = presentation.query<vynoldapi::PresentationBase>();
        document && SUCCEEDED(document->get_SlideShowWindow(show.put())) && show)
        return S_OK;
    IKCoreObjects *windows = presentation->GetDocumentWindows();
    // This window counts itself, so 1 means that no other is left. A missing list is treated the
    // same way.
    const bool last = !windows || windows->GetCount() <= 1;
    zavQueryCloseNotify query(static_cast<vynoldapi::DocumentWindow *>(this), last);
    if (!FireCoreNotify(&query))
        return S_FALSE;
    if (!last) {
        // The window goes first, so that the presentation is notified once it has been destroyed.
        Destroy();
        presentation->NotifyDocumentWindows();
        return S_OK;
    }
    // The last window takes its document along. A presentation that doesn't offer PresentationBase
    // is destroyed directly instead.
    if (const auto document = presentation.query<vynoldapi::PresentationBase>())
        return document->Close(VARIANT_TRUE);
    presentation->Destroy();
    return S_OK;
}
