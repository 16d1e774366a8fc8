/*
 * Finds the window, pane and drawing in which a command goes on, and prepares them for new
 * objects. drawingForNewObjects() leads from a list of slides or the notes to the slide pane, by
 * slideBesideList() and goOnIn(), and answers the drawing of the view that is active afterwards.
 * It also sets s_isInserting, which the next newSelectedObject() uses up to recognise the object
 * that came. The lookups answer null when a link on their way is missing.
 */
#include "vyn/commands/dispatch/active_window.h"

#include "core/app/application/application.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/shape_tree_control.h"

KVDocumentWindow *getActiveDocumentWindow()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    KVDocumentWindows *windows = presentation ? presentation->documentWindows() : nullptr;
    return windows ? static_cast<KVDocumentWindow *>(windows->activeWindow()) : nullptr;
}

KxTaskPaneContainer *taskPanes()
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    return window ? window->taskpaneContainer() : nullptr;
}

void goOnIn(KVPane *pane)
{
    // Whoever works on the slide has left the place between two slides.
    const auto info = selection::info();
    // A slide is selected only if none is, so an existing selection of slides survives the change
    // of panes.
    if (const auto shown = selection::slide().query<ISlide>(); shown && info && pane->GetKind() == SlideView && info->GetSelectedSlides().empty())
        info->SelectSlide(shown.get(), 0);
    pane->ActivatePane();
    if (KxMainWindow *window = KxApplication::currentMainWindow())
        returnKeys(window);
}

void makeRoomFor(drawing::AbstractShape *inserted)
{
    auto *object = dynamic_cast<VynIndividualShape *>(inserted);
    IKSettings *settings = KVApplication::getInstance()->settings();
    for (const auto wish : { Setting::PictureAutoLayout, Setting::MediaClipAutoLayout, Setting::TableAutoLayout, Setting::ChartAutoLayout,
             Setting::OrgChartAutoLayout }) {
        // All five wishes must be on, whatever kind of object came; a single one that is off ends
        // it.
        if (!settings->number(wish))
            return;
    }
    // `object` is null for a null shape too, so callers may pass on what an insertion gave them.
    if (!object || !(object->isPicture() || object->hasTable() || object->hasChart() || object->hasMedia() || object->isOleObjectShape()))
        return;
    selection::change("Slide Layout", [object] { return takeLayoutFor(object); });
}

bool takesNewObjects()
{
    IKVynView *view = selection::view();
    return view && view->GetKind() != SorterView && view->GetKind() != PrintPreviewView && selection::slide() && selection::mayChange();
}

static bool s_isInserting = false;

const drawing::AbstractShape *newSelectedObject()
{
    static const drawing::AbstractShape *inserted = nullptr; // only compared
    const drawing::AbstractShape *shape = selection::singleShape();
    IKVynView *view = selection::view();
    auto *drawing = view ? dynamic_cast<VynShapeTreeControl *>(view->GetShownShapeTreeControl()) : nullptr;
    // Asked in a line of its own: within the condition below, a set s_isInserting would skip the
    // call.
    const bool hasPicture = drawing && drawing->takeInserted();
    // An object A selected after an insertion is remembered, and later calls still answer A. Once
    // B is selected the memory is cleared, and going back to A doesn't restore it.
    if (std::exchange(s_isInserting, false) || hasPicture)
        inserted = shape;
    else if (shape != inserted)
        inserted = nullptr;
    return inserted;
}

KVPane *slideBesideList()
{
    KVDocumentWindow *window = getActiveDocumentWindow();
    IKVynView *active = selection::view();
    const int kind = active ? active->GetKind() : 0;
    return window && (kind == ThumbnailsView || kind == OutlineView || kind == NotesView) ? window->findPaneByKind(SlideView) : nullptr;
}

drawing::ShapeTreeControl *drawingForNewObjects()
{
    s_isInserting = true;
    if (KVPane *slide = slideBesideList())
        goOnIn(slide);
    // Asked only now, since goOnIn() may have changed the active view.
    IKVynView *view = selection::view();
    return view ? view->GetShownShapeTreeControl() : nullptr;
}
