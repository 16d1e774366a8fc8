/*
 * Borrows a pane of a document window for a show. choose() finds window and pane, enter() attaches
 * the show and switches the view, and leave() restores the view type remembered by enter().
 */
#include "vyn/application/windows/show/show_place.h"

#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/show_pane.h"
#include "vyn/application/windows/views/view_pages.h"

// Defined here because the header only declares KVDocumentWindow, and releasing m_window needs the
// whole class.
KShowPlace::KShowPlace() = default;
KShowPlace::~KShowPlace() = default;

HRESULT KShowPlace::choose(KVPresentation *presentation, int paneKind)
{
    m_paneKind = paneKind;
    zbase::tv_stdptr<vynoldapi::DocumentWindow> window(presentation->documentWindows()->activeWindow());
    if (!window && FAILED(presentation->NewWindow(window.put())))
        return E_FAIL;
    m_window = static_cast<KVDocumentWindow *>(window.get());
    return m_window->GetPaneByKind(paneKind) ? S_OK : E_FAIL;
}

// A closed window may still be held by m_window, so holding it isn't enough: pane() and leave()
// rely on null here.
KVDocumentWindow *KShowPlace::window() const
{
    return m_window && !m_window->IsDestroyed() ? m_window.get() : nullptr;
}

KPodiumShowPane *KShowPlace::pane() const
{
    KVDocumentWindow *window = this->window();
    return window ? static_cast<KPodiumShowPane *>(window->findPaneByKind(m_paneKind)) : nullptr;
}

HRESULT KShowPlace::enter(vynoldapi::SlideShowView *show, IViewEvent *input)
{
    KPodiumShowPane *pane = this->pane();
    if (!pane || !show || !input)
        return E_FAIL;
    // Before the page is shown: it takes its input when it comes up.
    pane->attachShowView(show, input);
    // Has to be read before the switch below, or leave() would return to the show itself.
    int32_t before = 0;
    m_window->get_ViewType(&before);
    m_before = before;
    return m_window->showViewType(pane->GetViewPage()->GetViewType());
}

void KShowPlace::leave()
{
    // With the window closed there is no view to restore, and only the reference is dropped.
    if (KPodiumShowPane *pane = this->pane()) {
        m_window->showViewType(m_before);
        pane->detachShowView();
    }
    m_window.reset();
}
