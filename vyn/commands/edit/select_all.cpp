/*
 * Selects everything of the sort that the active view deals in: pages in the lists of thumbnails
 * and the sorter, the words of a chart element that is selected, or else the shapes on the page.
 * The command asks for the view first and tries these in that order, so shapes are reached only
 * when neither of the others applied. Selecting changes the window's selection and leaves the
 * document's contents alone.
 */
#include "core/chart/chart_view.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

namespace {

// Shared by run and tell, so that the command is enabled for the same lists that it can fill.
bool isList(int paneKind)
{
    return paneKind == ThumbnailsView || paneKind == SorterView || paneKind == MasterThumbnailsView;
}

/// The slide that the window shows stays the one.
HRESULT selectPages(int paneKind)
{
    KVDocumentWindow *window = getActiveDocumentWindow();
    IPresentation *presentation = selection::presentation();
    if (!window || !presentation)
        return E_FAIL;
    // Has to live until the function returns, so that it spans all the pages added below.
    const KSelectionBatch batch(window->selection());
    VynDocumentSelection *selected = window->documentSelection();
    if (paneKind != MasterThumbnailsView) {
        // No count is asked for: the loop ends at the first index without a slide, and an empty
        // presentation adds nothing.
        for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
            selected->appendSlide(slide);
        // Anything but S_OK, S_FALSE included, falls back to the first section.
        if (window->SelectLastNonEmptySection(true) != S_OK)
            window->SetCurrentSectionIndex(0);
        return S_OK;
    }
    // Masters and layouts don't mix.
    const bool isLayout = dynamic_cast<ISlideLayout *>(selected->getDisplayedGeneralMaster());
    // The page on display decides which sort is taken. With a layout shown, isLayout is true and
    // masters are passed over; with a master, or nothing, shown it is false and layouts are.
    for (IMasterBase *page : KCoreMasterBaseVisitor(presentation).masterBases()) {
        if (bool(dynamic_cast<ISlideLayout *>(page)) == isLayout)
            selected->appendGeneralMaster(page);
    }
    return S_OK;
}

HRESULT selectShapes(drawing::ShapeTreeControl *drawing)
{
    // The first shape that qualifies replaces the old selection and the later ones join it. If the
    // first of three is hidden, the second replaces and the third is added. If none qualifies, the
    // old selection stays.
    int option = ReplaceSelection;
    // Goes through the direct children only, so what lies inside a child isn't selected by itself.
    for (AbstractModel *child : drawing->getShapeTree()->children()) {
        auto *shape = dynamic_cast<drawing::AbstractShape *>(child);
        if (!shape || shape->isHidden() || shape->testLock(drawing::LockSelect))
            continue;
        drawing->shapeSelection()->selectModel(shape, option);
        option = AddToSelection;
    }
    return S_OK;
}

/// Texts that are being edited select their own contents before anybody asks here.
class KCommand_SelectAll final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        IKVynView *view = selection::view();
        if (!view)
            return E_FAIL;
        if (isList(view->GetKind()))
            return selectPages(view->GetKind());
        // A chart's title or label: all of its words.
        if (charts::element().part != chart::Part::None && charts::canChange() && charts::active()->editText(charts::element()))
            return S_OK;
        drawing::ShapeTreeControl *drawing = view->GetShownShapeTreeControl();
        // Also reached when the chart didn't take the request to edit its text. A view without a
        // shape tree has nothing to select, which is no failure.
        return drawing ? selectShapes(drawing) : S_FALSE;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        IKVynView *view = selection::view();
        item.setEnabled(view && (isList(view->GetKind()) || view->GetShownShapeTreeControl()));
    }
};

}

static KCommand_SelectAll all({ "SelectAll" });
