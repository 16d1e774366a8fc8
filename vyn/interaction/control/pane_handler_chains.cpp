/*
 * Puts together the input control of a pane according to its kind. createPaneUil binds the control
 * to its surroundings, gives it a select tool, fills a chain of handlers, ties drags and cursors
 * to hit codes and adds filters, then passes ownership to the caller. The order of the AddHandler
 * calls is the order in which handlers are asked, so it decides who gets an event first.
 * registerPaneInteraction enters these functions in the shared tables through which panes and text
 * frames reach them.
 */
#include "vyn/interaction/control/pane_handler_chains.h"

#include "core/layer/hit_dispatcher.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/control/podium_thumbnails.h"
#include "vyn/interaction/control/preview_and_wheel.h"
#include "vyn/interaction/control/print_preview.h"
#include "vyn/interaction/drag/section_drag.h"
#include "vyn/interaction/drag/slide_drag.h"
#include "vyn/interaction/outline/outline_keys.h"
#include "vyn/interaction/outline/outline_margin.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/interaction/selection/editing_pane_mouse.h"
#include "vyn/interaction/selection/highlight.h"
#include "vyn/interaction/selection/keyboard_selection.h"
#include "vyn/interaction/selection/master_select_tool.h"
#include "vyn/interaction/selection/mouse_selection.h"
#include "vyn/interaction/selection/placeholder_icons.h"
#include "vyn/interaction/selection/slide_creator.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/panes/pane.h"

namespace {

// Kinds not listed, such as the handout and notes masters, get null, so users of selectTool() have
// to test it.
std::unique_ptr<IVynSelectTool> makeSelectTool(int paneKind, const UilHostBinding &host)
{
    switch (paneKind) {
    case ThumbnailsView:
    case SlideView:
    case OutlineView:
    case SorterView: return std::make_unique<KVynSlideSelectTool>(host);
    case NotesPageView: return std::make_unique<KVynNotespageSelectTool>(host);
    case MasterThumbnailsView:
    case MasterView: return std::make_unique<KVynMasterSelectTool>(host);
    default: return nullptr;
    }
}

// create hands over one reference, which adoptPtr takes without adding another. The result can die
// at the end of the calling statement, because AddHandler keeps a reference of its own.
template <class Handler, class... Arguments>
zbase::tv_stdptr<IKMsgHandler> make(Arguments &&...arguments)
{
    return zbase::adoptPtr<IKMsgHandler>(zbase::KComObject<Handler>::create(std::forward<Arguments>(arguments)...));
}

// The bound shapes come back through hintCursor when KVynHandlerCombination handles a mouse move.
// The same table serves all kinds of panes that reach this call.
void bindCursors(KVynUilControl *control)
{
    constexpr struct {
        uint32_t code;
        int cursor;
    } cursors[] = {
        { hitCode(HitSlide, PaneHit::AnimationMark), CursorHand },
        { hitCode(HitSlide, PaneHit::SoundMark), CursorHand },
        { hitCode(HitText, 10), CursorText },
        { hitCode(HitText, 11), CursorVerticalText },
        // Icons of empty placeholders
        { hitCode(HitText, 13), CursorHand },
        { hitCode(HitText, 14), CursorHand },
        { hitCode(HitText, 15), CursorHand },
        { hitCode(HitText, 16), CursorHand },
        { hitCode(HitText, 18), CursorHand },
        { hitCode(HitText, 19), CursorHand },
    };
    zbase::tv_stdptr<IKHitDispatcher> dispatcher;
    control->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid());
    for (const auto &entry : cursors) {
        if (dispatcher)
            dispatcher->bindHintCursor(entry.code, entry.cursor);
    }
}

/// What dragging does in a list of pages, by where it begins.
void bindDrags(KVynUilControl *control, int paneKind)
{
    zbase::tv_stdptr<IKHitDispatcher> dispatcher;
    control->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid());
    if (!dispatcher)
        return;
    // One object of each class serves all the codes it is bound to.
    const auto drag = zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<KVynSlideDrag>::create(control));
    const auto section = zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<KVynSectionDrag>::create(control));
    const auto select = zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<KVynSlideSelect>::create(control));
    // The held key is part of the code, so a drag with Shift or Ctrl needs its own binding; both
    // keys together have none. The sorter ends up with 10 bindings: 3 for slides, 6 for gaps and
    // empty space, 1 for section headers. Thumbnails get 4, master thumbnails 3.
    for (const uint32_t keys : { 0u, HitWithShift, HitWithCtrl }) {
        dispatcher->bindHintHandler(hitCode(HitSlide, PaneHit::OnSlide) | keys, drag.get());
        for (const int part : { PaneHit::Gap, PaneHit::Nothing }) {
            if (paneKind == SorterView)
                dispatcher->bindHintHandler(hitCode(HitSlide, part) | keys, select.get());
        }
    }
    // Section headers are bound without Shift or Ctrl, and not at all in the list of masters.
    if (paneKind != MasterThumbnailsView)
        dispatcher->bindHintHandler(hitCode(HitSlide, PaneHit::SectionHeader), section.get());
}

HRESULT installSlideCreator(LayerUilControl *control)
{
    // The cast is unchecked: the control has to be a KVynUilControl, as those from createPaneUil
    // are.
    const auto creator = make<KVynSlideCreator>(static_cast<KVynUilControl *>(control));
    return control->EnterLocalUil(creator.get());
}

}

LayerUilControl *createPaneUil(int paneKind, VynAbstractDocumentControl *document)
{
    auto control = std::make_unique<KVynUilControl>(document);
    // A pane of a show or a picture has no window that it could work in.
    if (!control->host().presentation)
        return control.release();
    control->setSelectTool(makeSelectTool(paneKind, control->host()));

    // members is the typed pointer for AddHandler, and chain owns the reference. If the chain
    // isn't installed below, it goes away with chain at the end of the function.
    auto *members = zbase::KComObject<KVynHandlerCombination>::create(control.get());
    const auto chain = zbase::adoptPtr<IKMsgHandler>(members);
    if (paneKind == ThumbnailsView || paneKind == SorterView || paneKind == MasterThumbnailsView)
        bindDrags(control.get(), paneKind);
    switch (paneKind) {
    case ThumbnailsView:
    case SorterView:
    case MasterThumbnailsView:
        members->AddHandler(make<KVynHighLightHandle>(control.get()).get());
        members->AddHandler(make<KVynKeyboardSelectHandle>(control.get(), true).get());
        members->AddHandler(make<KVynMouseSelectHandle>(control.get()).get());
        break;
    case SlideView:
    case NotesPageView:
    case MasterView:
        members->AddHandler(make<KVynKeyboardSelectHandle>(control.get(), false).get());
        members->AddHandler(make<KVynSlideMouseSelectHandle>(control.get()).get());
        break;
    case HandoutMasterView:
    case NotesMasterView:
        members->AddHandler(make<KVynSlideMouseSelectHandle>(control.get()).get());
        members->AddHandler(make<KVynNotesKeyboardSelectHandle>(control.get()).get());
        break;
    case PresenterThumbnailsView:
    case PresenterOutlineView:
        members->AddHandler(make<KVynHighLightHandle>(control.get()).get());
        // Has to stay last: it answers S_OK to every mouse event but the wheel, so a member behind
        // it would see no presses or moves.
        members->AddHandler(make<KVynPodiumThumbnailHandle>(control.get()).get());
        break;
    case PrintPreviewView:
        members->AddHandler(make<KVyPrintpreviewSelectionUil>(control.get()).get());
        break;
    }
    // The outline has its own selection handler instead of the chain, and the notes pane gets none
    // here. Other kinds without a case above get an empty chain, which still sets cursors and
    // offers presses to the dispatcher.
    if (paneKind == OutlineView)
        control->SetSelectionUil(make<KVyOutlineSelectionUil>(control.get()).get());
    else if (paneKind != NotesView)
        control->SetSelectionUil(chain.get());
    bindCursors(control.get());
    if (paneKind == ThumbnailsView || paneKind == SorterView || paneKind == MasterThumbnailsView) {
        control->PushHookFilterUil(zbase::adoptPtr(createSlideFormatPainter(control.get())).get());
        control->PushFilterUil(zbase::adoptPtr(createSlideDrop(control.get())).get());
    }
    // Every kind that gets this far has the wheel handler. The handlers of the presenter lists and
    // the print preview return NotHandled for the wheel instead of swallowing it.
    control->PushFilterUil(make<KVynMousewheelHandler>(control.get()).get());
    return control.release();
}

void registerPaneInteraction()
{
    ViewTools::get().paneControl = createPaneUil;
    ViewTools::get().installSlideCreator = installSlideCreator;
    registerAnimationInteraction();
    // Each call makes a new filter and returns it with its reference, which the receiver has to
    // take over.
    VynTextFrameControl::parts().placeholderFilter
        = []() -> VynTextEditFilter * { return zbase::KComObject<VynPlaceholderFilter>::create(); };
    VynTextFrameControl::parts().outlineEditor = createSlideTextEditor<KOutlineTxFilterHelper>;
}
