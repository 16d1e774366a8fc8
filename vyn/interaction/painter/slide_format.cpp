/*
 * Carries the look of one page to others, by shortcut or by clicks in a list of pages. Copying
 * records only the presentation and the page's id; pasting looks that page up again and paints
 * each target from its state at that moment. The mouse handler reaches the same paste function, so
 * both ways share one remembered source. A format must have been copied before a paste has any
 * effect.
 */
#include "vyn/interaction/painter/slide_format.h"

#include "core/base/com_object.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/layer_control.h"
#include "core/layer/share_info.h"
#include "core/layer/view_objects.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

namespace {

/// By number: the page may go, and its document, too.
struct {
    // Only compared with the presentation of the pages to paint, never followed, so it may outlive
    // its object.
    const IPresentation *presentation = nullptr;
    int page = 0;
} g_source;

std::vector<ISlideBase *> pagesOf(IPresentation *presentation)
{
    std::vector<ISlideBase *> pages;
    // The first null item marks the end of the slides.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        pages.push_back(slide);
    const std::vector<IMasterBase *> masters = KCoreMasterBaseVisitor(presentation).masterBases();
    pages.insert(pages.end(), masters.begin(), masters.end());
    return pages;
}

// Finds the page by its id at each paste. Null if nothing was copied, if the copy came from
// another presentation, or if no page has that id now.
ISlideBase *sourceIn(IPresentation *presentation)
{
    if (!presentation || presentation != g_source.presentation)
        return nullptr;
    for (ISlideBase *page : pagesOf(presentation)) {
        int id = 0;
        if (SUCCEEDED(page->getSlideId(&id)) && id == g_source.page)
            return page;
    }
    return nullptr;
}

IMaster *masterOf(const ISlideLayout *layout)
{
    return layout ? dynamic_cast<IMaster *>(const_cast<ISlideLayout *>(layout)->getFollowedSlide()) : nullptr;
}

// Changes the layout only where the two slides follow different masters. The source's master is
// asked for a layout that matches the slide's present one, and the source's own layout serves
// where there is no match. With the same master on both sides the slide keeps its layout.
void paintDesign(ISlide *slide, ISlideBase *source)
{
    auto *from = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
    auto *own = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    IMaster *master = masterOf(from);
    if (master && master != masterOf(own)) {
        ISlideLayout *match = own ? master->findMatchLayout(own) : nullptr;
        changeSlideLayout(slide, match ? match : from);
    }
}

void paint(ISlideBase *page, ISlideBase *source)
{
    // A mixed selection may hold the source itself and pages of other kinds; both stay as they
    // are.
    if (page == source || page->getCategory() != source->getCategory())
        return;
    if (auto *slide = dynamic_cast<ISlide *>(page))
        paintDesign(slide, source);
    drawing::IThemeAgent *theme = source->getThemeAgent();
    // Only masters take the theme parts directly; for a slide, the design is dealt with through
    // its layout above.
    if (dynamic_cast<IMaster *>(page))
        setThemeParts(page, { theme->colorScheme(), theme->fontScheme(), theme->formatScheme() });
    // Null means that the source has no background of its own, so the page is set to follow its
    // master as well.
    if (const VynBackground *background = source->getBackground(0))
        page->getBackground(1)->copyDataFrom(*background);
    else
        page->setFollowMasterBackground(1);
    page->setDisplayMasterShapes(source->displayMasterShapes());
}

class KVynFormatPainter : public KMsgHandler<IKSharedMsgHandler> {
public:
    explicit KVynFormatPainter(KVynUilControl *control)
        : m_control(control)
    {
        setLayerControl(control->getLayerControl());
    }
    ~KVynFormatPainter() override { leave(); }
    void Reset() override
    {
        leave();
        setCursor(CursorArrow);
    }

    // While the painter is on, mouse events count as handled, even those that do nothing here. A
    // press between pages leaves the painter on.
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override
    {
        VynSlideFormatPainterShareInfo *info = active();
        if (!info)
            return NotHandled;
        if (event == MouseMove) {
            setCursor(CursorPainter);
            return S_OK;
        }
        if (event != MousePress && event != MouseRightPress)
            return S_OK;
        const int number = pageAt(x, y);
        if (!number)
            return S_OK;
        IVynSelectTool *tool = m_control->selectTool();
        // Extends the selection before the test below, so that a page reached with Shift counts as
        // selected and the whole selection is painted.
        if (shift & ShiftKey)
            selectUpTo(number);
        // Noted before the paste, as it decides two things: a click on a selected page paints all
        // selected ones, while a click on another paints just that one and selects it afterwards.
        const bool wasSelected = tool->IsSelected(number);
        const HRESULT result = pasteSlideFormat(
            wasSelected ? tool->GetSelectedPages() : std::vector<ISlideBase *> { page(number) }, m_control->host().undo);
        if (!wasSelected)
            tool->AddToSelection(number, true);
        if (!info->continuous)
            info->clear();
        return result;
    }

private:
    VynSlideFormatPainterShareInfo *active()
    {
        const GlobalFilterMgr *tools = m_layerControl->getGlobalFilterMgr();
        auto *info =
            tools ? dynamic_cast<VynSlideFormatPainterShareInfo *>(tools->getShareInfo(ShareSlideFormatPainter)) : nullptr;
        if (!info || !info->isActive())
            return nullptr;
        // Registers once; later calls find m_info set until leave() empties it.
        if (!m_info)
            info->registerFilter(this);
        return m_info = info;
    }
    void leave()
    {
        // Emptied before unregistering, so that a second call, say from the destructor after
        // Reset(), does nothing.
        if (VynSlideFormatPainterShareInfo *info = std::exchange(m_info, nullptr))
            info->unregisterFilter(this);
    }
    void setCursor(int cursor)
    {
        if (ICursor *pointer = m_layerControl->getCursor())
            pointer->setCursor(cursor);
    }
    /// What was selected before gets the format, too.
    void selectUpTo(int number)
    {
        IVynSelectTool *tool = m_control->selectTool();
        // A copy, since extending may drop pages that were selected apart from the range; those
        // are added again below.
        const std::vector<int> before = tool->GetSelected();
        tool->ExtendSelection(number, false);
        for (const int other : before) {
            if (!tool->IsSelected(other))
                tool->AddToSelection(other, false);
        }
    }
    /// From 1; 0 between pages.
    int pageAt(int x, int y)
    {
        PaneHit place;
        const bool isOnPage = m_control->host().document->findPaneHit({ double(x), double(y) }, &place) && place.part == PaneHit::OnSlide;
        return isOnPage ? place.target : 0;
    }
    ISlideBase *page(int number) const
    {
        IPresentation *presentation = m_control->host().presentation;
        // The list of masters counts masters and layouts together, so its numbers can't be looked
        // up among the slides. Both lookups count from 0, hence number - 1.
        if (m_control->host().pane->GetPaneKind() == MasterThumbnailsView)
            return KCoreMasterBaseVisitor(presentation).getMasterBase(number - 1);
        return presentation->slides()->item(number - 1);
    }

    KVynUilControl *m_control;
    VynSlideFormatPainterShareInfo *m_info = nullptr; ///< that this is registered with
};

}

void copySlideFormat(ISlideBase *page)
{
    g_source.presentation = page->getPresentation();
    page->getSlideId(&g_source.page);
}

HRESULT pasteSlideFormat(const std::vector<ISlideBase *> &pages, IKTransactionTool *tool)
{
    // The first page stands for all: its presentation is the one searched for the source.
    ISlideBase *source = pages.empty() ? nullptr : sourceIn(pages.front()->getPresentation());
    if (!source)
        return S_FALSE;
    // Opened only once a source is known, so that a paste without one leaves no step behind.
    KTransToolGuard step(tool, "Format Painter");
    for (ISlideBase *page : pages)
        paint(page, source);
    step.done = 1;
    return S_OK;
}

void startSlideFormatPainter(GlobalFilterMgr *tools, ISlideBase *page, bool untilCancelled)
{
    auto *info = dynamic_cast<VynSlideFormatPainterShareInfo *>(tools->getShareInfo(ShareSlideFormatPainter));
    if (!info)
        return;
    // The format is taken before the tool goes on, so that the first click already has a source.
    // Without the tool the function has returned by now, and an earlier copy stays in force.
    copySlideFormat(page);
    info->setActive();
    info->continuous = untilCancelled;
}

IKMsgHandler *createSlideFormatPainter(KVynUilControl *control)
{
    return zbase::KComObject<KVynFormatPainter>::create(control);
}
