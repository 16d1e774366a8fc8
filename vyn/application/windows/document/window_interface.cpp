// Place, size, state and caption of a document window, and the state that undo brings back.
#include "core/base/strings.h"
#include "core/layer/view.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/slides/slide_layer.h"

void KVDocumentWindow::announce(int code)
{
    zavNotify notify(code, static_cast<vynoldapi::DocumentWindow *>(this));
    FireCoreNotify(&notify);
}

void KVDocumentWindow::SetSize(int width, int height)
{
    // The new size is stored before the announcement, so whoever asks during it gets the new
    // value. Setting the same size again announces nothing. Position, states and caption below
    // follow the same pattern.
    if (std::exchange(m_size, QSize(width, height)) != QSize(width, height))
        announce(NotifySize);
}

void KVDocumentWindow::GetSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

void KVDocumentWindow::SetPosition(int x, int y)
{
    if (std::exchange(m_position, QPoint(x, y)) != QPoint(x, y))
        announce(NotifyPosition);
}

void KVDocumentWindow::GetPosition(int *x, int *y)
{
    if (x)
        *x = m_position.x();
    if (y)
        *y = m_position.y();
}

void KVDocumentWindow::SetDisplayState(int state)
{
    if (std::exchange(m_displayState, state) != state)
        announce(NotifyVisible);
}

void KVDocumentWindow::SetWindowState(int state)
{
    if (std::exchange(m_windowState, state) != state)
        announce(NotifyWindowState);
}

void KVDocumentWindow::GetAuxPair(int *a, int *b)
{
    if (a)
        *a = m_auxPair.first;
    if (b)
        *b = m_auxPair.second;
}

IKMainWindow *KVDocumentWindow::GetMainWindow()
{
    IKCoreObjects *mainWindows = GetApplication() ? GetApplication()->mainWindows() : nullptr;
    // Searches the windows of each main window for this one. The result is null without an
    // application, or while no main window lists this window.
    for (uint32_t i = 0; mainWindows && i < mainWindows->GetCount(); ++i) {
        auto *mainWindow = static_cast<IKMainWindow *>(mainWindows->GetItem(i));
        IKCoreObjects *windows = mainWindow->windows();
        for (uint32_t j = 0; windows && j < windows->GetCount(); ++j) {
            if (windows->GetItem(j) == static_cast<IKVynWindow *>(this))
                return mainWindow;
        }
    }
    return nullptr;
}

HRESULT KVDocumentWindow::GetCaption(BSTR *out)
{
    // An empty caption stands for none of its own, and the presentation's name takes its place.
    if (m_caption.isEmpty() && m_presentation)
        return m_presentation->GetName(out);
    *out = bstrFrom(m_caption);
    return S_OK;
}

HRESULT KVDocumentWindow::SetCaption(const WCHAR *text)
{
    // Null counts as an empty text, which brings the presentation's name back in GetCaption.
    const QString caption = text ? QString::fromUtf16(text) : QString();
    if (std::exchange(m_caption, caption) != caption)
        announce(NotifyRenamed);
    return S_OK;
}

ITimer *KVDocumentWindow::GetTimer()
{
    // Created at the first request and kept. The pointer returned carries no reference for the
    // caller.
    if (!m_timer)
        _zav_CreateTimer(static_cast<vynoldapi::DocumentWindow *>(this), m_timer.put());
    return m_timer.get();
}

// ---- What undo brings back ----

SlideSelection *KVDocumentWindow::shownSlideSelection() const
{
    SlideLayer *slide = documentSelection() ? documentSelection()->getSingleDisplayedSlide() : nullptr;
    return slide ? dynamic_cast<SlideSelection *>(slide->getSelection(m_selectionKey)) : nullptr;
}

/// Its text is none of the document's, whose selection knows nothing of it. Null in other panes.
static drawing::TextFrameControl *outlineIn(KVPane *pane)
{
    AbstractLayerControl *control = pane && pane->GetKind() == OutlineView ? pane->GetDocumentControl() : nullptr;
    return control ? dynamic_cast<drawing::TextFrameControl *>(control->getNearestLayerControl()) : nullptr;
}

void KVDocumentWindow::captureUiState(UiStateRecord *out)
{
    const KVPane *active = activePane();
    out->paneKind = active ? const_cast<KVPane *>(active)->GetKind() : -1;
    // snapshot gives up ownership, and the record takes it over here.
    out->selection.reset(m_selection ? m_selection->snapshot() : nullptr);
    const drawing::TextFrameControl *outline = outlineIn(activePane());
    if (const drawing::TextSelection *caret = outline ? outline->getTextSelection(false) : nullptr) {
        // Keeps the direction of the selection: one drawn backwards from 9 to 4 is stored as 9 and
        // 4, so the caret returns to its own end.
        out->outlineFrom = caret->getRef();
        out->outlineTo = caret->getInsertion();
    }
    out->currentSection = m_currentSection;
    out->activeSection = m_activeSection;
    out->allSections = m_allSections;
    if (const SlideSelection *slide = shownSlideSelection())
        out->effects = slide->effects;
}

/// Who sees the slides of a document sees its changes on them. Only notes don't stand among all slides.
static bool isSeenOn(IKVynViewPage *page, KVPane *changed)
{
    const auto showsSlides = [](IKVynViewPage *page) {
        return page->GetIndex() == ViewPage::Normal || page->GetIndex() == ViewPage::Sorter || page->GetIndex() == ViewPage::Notes;
    };
    const bool isNote = changed->GetKind() == NotesView || changed->GetKind() == NotesPageView;
    // With the sorter open, a change in the slide pane counts as seen and the page stays. A change
    // in a notes pane doesn't, so restoreUiState switches the view.
    return page == changed->GetViewPage()
        || (showsSlides(page) && showsSlides(changed->GetViewPage()) && !(isNote && page->GetIndex() == ViewPage::Sorter));
}

void KVDocumentWindow::restoreUiState(const UiStateRecord *state)
{
    int32_t type = ViewType::None;
    get_ViewType(&type);
    // Undo turns no page while somebody reads or speaks.
    if (!m_selection || type == ViewType::Presenter || type == ViewType::Reading)
        return;
    // View, pane and selection change one after the other below. The batch lets listeners hear of
    // it once, when all is in place.
    const KSelectionBatch batch(m_selection.get());
    if (state) {
        int kind = state->paneKind;
        // Without slides there are no notes to go back to, so the thumbnails take their place.
        if (kind == NotesView && !documentLayer()->getSlideCount(CategorySlide))
            kind = ThumbnailsView;
        // The value -1 for an unrecorded pane and kinds from the print preview on lead to no pane.
        // The rest of the state is restored all the same.
        KVPane *pane = kind >= 0 && kind < PrintPreviewView ? static_cast<KVPane *>(GetPaneByKind(kind)) : nullptr;
        if (pane) {
            if (!isSeenOn(GetActiveViewPage(), pane))
                showViewType(pane->GetViewPage()->GetViewType());
            // If the change is already seen on the active page, the pane may belong to another
            // page. It isn't activated then, as that would leave the page in view.
            if (pane != activePane() && pane->GetViewPage() == GetActiveViewPage())
                pane->ActivatePane();
        }
        m_currentSection = state->currentSection;
        m_activeSection = state->activeSection;
        m_allSections = state->allSections;
        // Comes after the pane is activated, since KVSelection::restore enters text editing only
        // for a text that the active pane shows.
        m_selection->restore(state->selection.get());
        // The end is negative unless an outline selection was captured. The active pane must also
        // be an outline now, which isn't so if the view was left as it was.
        if (const drawing::TextFrameControl *outline = state->outlineTo >= 0 ? outlineIn(activePane()) : nullptr) {
            outline->getTextSelection(true)->setTextRange(state->outlineFrom, state->outlineTo);
            // The range was set directly on the selection, so the editor has to be told that it
            // moved.
            if (auto *editor = dynamic_cast<IKTextEditEx *>(outline->getFilterHelper()))
                editor->OnSelectionMoved();
        }
        // Asked again after restoring, because the slide shown may have changed, and the effects
        // belong to that slide.
        if (SlideSelection *slide = shownSlideSelection())
            slide->effects = state->effects;
    }
    // Also reached with a null state, when this refresh is all that is done.
    refreshViewState();
}
