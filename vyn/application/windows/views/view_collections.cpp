/*
 * Passes on to the panes what happens around them, and brings a page of the window to the front.
 * KVViewsInWindow tells a pane that it gained or lost the focus. KVPanes listens to the
 * presentation and the selection from init() to _OnDestroy() and hands each event to the window's
 * views. Its count and items come from that same list of views, not from items of its own.
 */
#include "vyn/application/windows/views/view_collections.h"

#include "core/base/ptr.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"

void KVViewsInWindow::onItemActivated(IKCoreObject *pane)
{
    // Those of a window behind hear of it when that comes to the front.
    auto *view = static_cast<IKVynView *>(pane);
    if (!Front::get().isBehind(static_cast<IKVynWindow *>(view->GetWindow())))
        notifyFocusIn(view);
}

void KVViewsInWindow::onItemDeactivated(IKCoreObject *pane)
{
    // Told without a look at Front, so a pane may hear of a loss without having heard of the gain.
    notifyFocusOut(static_cast<IKVynView *>(pane));
}

void KVPanes::init(KVDocumentWindow *window)
{
    m_window = window;
    _Create(window->GetApplication(), static_cast<vynoldapi::DocumentWindow *>(window));
    // A presentation that offers no events is simply not listened to.
    if (const auto events = zbase::queryInterface<IPresentationEventHost>(window->GetPresentation()))
        events->Advise(this, 0);
    // The selection is used untested, so the window must have made it before init().
    window->selection()->Advise(this, 0);
}

void KVPanes::_OnDestroy()
{
    // Makes a second call, or one without init(), harmless.
    if (!m_window)
        return;
    if (const auto events = zbase::queryInterface<IPresentationEventHost>(m_window->GetPresentation()))
        events->Unadvise(this);
    // The window may have given up its selection by now. The pointer to the window is cleared
    // last, since both hosts are reached through it.
    if (KVSelection *selection = m_window->selection())
        selection->Unadvise(this);
    m_window = nullptr;
}

HRESULT KVPanes::get_Count(int32_t *result)
{
    *result = m_window && m_window->views() ? int32_t(m_window->views()->GetCount()) : 0;
    return S_OK;
}

HRESULT KVPanes::Item(int32_t index, vynoldapi::Pane **result)
{
    // Scripts count from 1, so 1 gives itemAt(0). Zero and negative numbers are stopped before the
    // subtraction, which would turn 0 into 4294967295 as an unsigned number.
    IKVynView *view = m_window && index > 0 ? m_window->views()->itemAt(uint32_t(index - 1)) : nullptr;
    *result = static_cast<KVPane *>(view);
    if (!view)
        return E_INVALIDARG;
    // The reference belongs to the caller, who has to release it.
    view->AddRef();
    return S_OK;
}

HRESULT KVPanes::activatePage(int index)
{
    IKVynViewPage *page = m_window ? m_window->viewPages()->FindPageByIndex(index) : nullptr;
    auto *main = page ? static_cast<KVPane *>(page->GetMainView()) : nullptr;
    // A missing page and a page without its main pane end alike, before anything in the window has
    // changed.
    if (!main)
        return E_UNEXPECTED;
    main->ActivatePane();
    // A mark between slides belongs to lists of them: here people work on the slide that they see.
    KVSelection *selection = m_window->selection();
    zbase::tv_stdptr<ISlide> shown;
    // Selected slides stay as they are; only an empty selection in a slide view is filled with the
    // slide on display.
    if (main->GetKind() == SlideView && selection && selection->GetSelectedSlides().empty()
        && selection->GetDisplayedSlide(shown.put()) == S_OK && shown)
        selection->SelectSlide(shown.get(), 0);
    // Each pane brings its layout in line with what the window shows now.
    for (uint32_t i = 0; index != ViewPage::Presenter && i < page->GetViews()->GetCount(); ++i) {
        auto *pane = static_cast<KVPane *>(static_cast<IKVynView *>(page->GetViews()->GetItem(i)));
        // Thumbnails follow the width of their column, which is the user's: it would grow with every change of the view.
        if (pane->GetZoomMode() == ZoomByWidth)
            continue;
        float zoom = 100;
        pane->GetZoom(&zoom);
        // The same value is set again on purpose: the call itself makes the pane renew its layout.
        pane->SetZoom(zoom);
    }
    return S_OK;
}

HRESULT KVPanes::OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE argument)
{
    // The events are bits that may come together. Closing outweighs the others, so the panes hear
    // nothing of that call.
    if (event & PresentationEvent::Closing)
        return S_OK;
    int slideId = 0;
    // The argument is a slide only with this bit; for other events the cast would read something
    // else. The id stays 0 when no slide is named.
    if (event & PresentationEvent::SlideContent && argument)
        reinterpret_cast<ISlideBase *>(argument)->getSlideId(&slideId);
    // Window and count are looked at anew in each round, because a pane's reaction may change
    // them.
    for (uint32_t i = 0; m_window && i < m_window->views()->GetCount(); ++i)
        static_cast<KVPane *>(m_window->views()->itemAt(i))->onDocumentChanged(event, slideId);
    return S_OK;
}

void KVPanes::OnSelectionChanged(ISelectionEventHost *, unsigned flags)
{
    // The window is tested in each round here too, so the loop ends if a pane's reaction leads to
    // _OnDestroy().
    for (uint32_t i = 0; m_window && i < m_window->views()->GetCount(); ++i)
        static_cast<KVPane *>(m_window->views()->itemAt(i))->onSelectionChanged(flags);
}
