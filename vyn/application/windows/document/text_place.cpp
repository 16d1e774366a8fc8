/*
 * Finds the page that holds a text, turns the window to a view for that page, selects the page and
 * activates the pane to work in. The body text of a notes page is handled apart in the normal
 * view, where it is edited in the pane below the slide. Nothing happens if the text is on no page
 * or the active pane already shows its page.
 */
#include "vyn/application/windows/document/text_place.h"

#include "core/text/text_frame.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

/// The kind of view in which the text can be edited.
static int viewTypeFor(ISlideBase *page)
{
    switch (page->getCategory()) {
    case CategoryNotesPage: return ViewType::NotesPage;
    case CategoryNotesMaster: return ViewType::NotesMaster;
    case CategoryHandoutMaster: return ViewType::HandoutMaster;
    case CategorySlide: return ViewType::Normal;
    default: return ViewType::SlideMaster;
    }
}

// Must go together with viewTypeFor: the pane named here is looked for in the view named there.
// Layouts and other categories fall to the slide master in both.
static int paneFor(ISlideBase *page)
{
    switch (page->getCategory()) {
    case CategoryNotesPage: return NotesPageView;
    case CategoryNotesMaster: return NotesMasterView;
    case CategoryHandoutMaster: return HandoutMasterView;
    case CategorySlide: return SlideView;
    default: return MasterView;
    }
}

static bool isShownIn(KVPane *pane, ISlideBase *page)
{
    zbase::tv_stdptr<IUnknown> shown;
    // The kind is compared as well as the page, because a pane of another kind can show the same
    // page.
    return pane && pane->GetKind() == paneFor(page) && SUCCEEDED(pane->GetShownSlide(shown.put()))
        && shown.query<ISlideBase>().get() == page;
}

void showTextPlace(KVDocumentWindow *window, drawing::AbstractTextFrame *text)
{
    ISlideBase *page = getSlideBase(text);
    if (!page)
        return;
    KVSelection *selection = window->selection();
    auto *notes = dynamic_cast<INotesPage *>(page);
    int32_t viewType = ViewType::None;
    window->get_ViewType(&viewType);
    const VynIndividualShape *notesBody = notes ? GetPlaceholderShape(notes, PlaceholderBody) : nullptr;
    // Other texts of a notes page need the full page view and take the general way below.
    if (viewType == ViewType::Normal && notesBody && notesBody->textFrame() == text) {
        // People go on below their slides.
        selection->SelectSlide(notes->slide(), 0);
        // Sent before the search, so that a pane opened in answer can be found.
        zavNotify show(NotifyShowNotesPane, static_cast<vynoldapi::DocumentWindow *>(window));
        window->FireCoreNotify(&show);
        if (KVPane *pane = window->findPaneByKind(NotesView))
            pane->ActivatePane();
        return;
    }
    if (isShownIn(window->activePane(), page))
        return;
    // Thumbnails may show the page, too, but no text to work in.
    window->showViewType(viewTypeFor(page));
    // A notes page is reached by selecting its slide.
    if (auto *slide = notes ? notes->slide() : dynamic_cast<ISlide *>(page))
        selection->SelectSlide(slide, 0);
    else if (auto *master = dynamic_cast<IMasterBase *>(page))
        selection->SelectMaster(master, 0);
    if (KVPane *pane = window->findPaneByKind(paneFor(page)))
        pane->ActivatePane();
}
