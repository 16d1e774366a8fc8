/*
 * Lets panes show notes pages and masters by giving each a drawing tool that answers those instead
 * of slides. One tool translates between slides and their notes pages in both directions, so
 * order, index and the shown page stay those of the slides. The other reads a single list of the
 * document layer, chosen by category. The pane below the slide uses the first tool to find the
 * text of the shown notes, and scrolls back to the top when other notes appear.
 */
#include "vyn/view/panes/notes_panes.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/textview/master_notes_visuals.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane_lookups.h"

// ------------------------------------------------------------------------------------------------------- drawing tools

namespace {

// Slides that the base class answers become their notes pages, and pages handed in become slides
// before the base class sees them.
class KNotesPageDrawingTool : public KSlideDrawingTool {
public:
    using KSlideDrawingTool::KSlideDrawingTool;

    ISlideBase *slideAt(int index) const override { return notesOf(KSlideDrawingTool::slideAt(index)); }
    ISlideBase *shownSlide() const override { return notesOf(KSlideDrawingTool::shownSlide()); }
    int indexOf(ISlideBase *page) const override
    {
        auto *notes = dynamic_cast<INotesPage *>(page);
        // A page that is no notes page goes on as it is, so a slide can be looked up too.
        return KSlideDrawingTool::indexOf(notes ? notes->slide() : page);
    }
    // The cast is unchecked: the page must be a notes page and not null.
    void show(ISlideBase *page) const override { KSlideDrawingTool::show(static_cast<INotesPage *>(page)->slide()); }

private:
    static ISlideBase *notesOf(ISlideBase *slide)
    {
        return slide ? static_cast<ISlide *>(slide)->getNotesPage() : nullptr;
    }
};

/// The pages of one list that has nothing but masters of pages.
class PageMasterDrawingTool : public KDrawingTool {
public:
    PageMasterDrawingTool(IPresentation *presentation, int category)
        : KDrawingTool(presentation)
        , m_category(category)
    {
    }
    int slideCount() const override { return m_presentation->documentLayer()->getSlideCount(m_category); }
    ISlideBase *slideAt(int index) const override
    {
        SlideLayer *page = m_presentation->documentLayer()->getSlide(m_category, index);
        // An index without a page answers null.
        return page ? page->getSlide() : nullptr;
    }
    ISlideBase *shownSlide() const override
    {
        VynDocumentSelection *selection = documentSelection(m_presentation, m_view);
        if (!selection)
            return nullptr;
        // The document's selection keeps an active master for each of the two kinds. Any category
        // other than that of notes masters is taken for handouts.
        if (m_category == CategoryNotesMaster)
            return selection->getActiveNotesMaster();
        return selection->getActiveHanoutMaster();
    }
    int indexOf(ISlideBase *page) const override
    {
        int index = -1;
        // A page that cannot tell its index gets -1, whatever it may have written.
        return SUCCEEDED(page->getIndex(&index)) ? index : -1;
    }

protected:
    std::vector<int> categories() const override { return { m_category }; }

private:
    // Fixed for life, since count, lookup and shown page must speak of the same list.
    const int m_category;
};

}

// --------------------------------------------------------------------------------------------------------- whole pages

QSizeF KNotesPaneBase::GetPageSize() const
{
    return getNotesPageSize(m_presentation);
}

void KNotesPagePane::BeforeShowingPage()
{
    ISlideBase *page = m_documentControl ? m_slides->shownSlide() : nullptr;
    // Only a page without a single shape is prepared, so whatever people left on a page stays
    // untouched. The cast holds because this pane's tool answers notes pages.
    if (page && !page->getShapeTree()->getChildCount())
        m_documentControl->prepareNotes(static_cast<INotesPage *>(page));
}

std::unique_ptr<KDrawingTool> KNotesPagePane::CreateDrawingTool()
{
    return std::make_unique<KNotesPageDrawingTool>(m_presentation);
}

std::unique_ptr<KDrawingTool> KNotesMasterPane::CreateDrawingTool()
{
    return std::make_unique<PageMasterDrawingTool>(m_presentation, CategoryNotesMaster);
}

std::unique_ptr<KDrawingTool> KHandoutMasterPane::CreateDrawingTool()
{
    return std::make_unique<PageMasterDrawingTool>(m_presentation, CategoryHandoutMaster);
}

// ----------------------------------------------------------------------------------------------------- below the slide

std::unique_ptr<KDrawingTool> KNotesPane::CreateDrawingTool()
{
    return std::make_unique<KNotesPageDrawingTool>(m_presentation);
}

// Goes from the shown notes page to its text shape, and from there to the visual that this shape
// has in the pane's own view. Null if a link is missing, for instance before the pane has a view
// or when the notes have no text shape; callers must check.
drawing::AbstractTextframeVisual *KNotesPane::text() const
{
    auto *notes = m_slides->view() ? static_cast<INotesPage *>(m_slides->shownSlide()) : nullptr;
    zbase::tv_stdptr<IKShape> shape;
    if (!notes || FAILED(notes->getNotesTextShape(shape.put())) || !shape)
        return nullptr;
    // Another view has its own visual of the same shape, hence the view as the key.
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->coreShape()->getVisual(m_slides->view()));
    return visual ? visual->textFrameVisual() : nullptr;
}

double KNotesPane::topGap() const
{
    return VynNotespageTextFrameVisual::notesPageTextGap().top();
}

HRESULT KNotesPane::OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change)
{
    // The exchange in the condition below comes before the test of the visual, so a new page is
    // remembered even if it has no text to scroll. Other kinds of change leave m_shown alone, and
    // the next change of the selection still notices the new page.
    ISlideBase *shown = m_slides->view() ? m_slides->shownSlide() : nullptr;
    drawing::AbstractTextframeVisual *visual = text();
    // Other notes begin at their top.
    if (kind == SelectionChanged && std::exchange(m_shown, shown) != shown && visual)
        visual->setTextRenderOffsetY(0);
    if (kind == DocumentChanged)
        invalidate(); // formats change without a letter typed
    // Last, so that the base class works with the offset already put back.
    return KTextPane::OnPaneUpdate(kind, flags, change);
}
