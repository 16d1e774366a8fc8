/*
 * Makes, duplicates, deletes, hides and resets slides, starts the format painter for a page, and
 * offers the same insertions and deletion to other code. Insertions of new slides come together in
 * insertSlides, which limits the position, runs the given function as one step, finds out by
 * counting how many slides came in, puts them in the right section and selects them. The selection
 * is what links the operations: getNewSlideInsertPos reads it to place the next slide, so
 * inserting, duplicating and deleting each leave a fitting selection behind.
 */
#include "vyn/commands/slides/slides.h"

#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/share_info.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/application.h"
#include "vyn/application/services/options.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/registration.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/view/controls/core_view_services.h"

using zbase::tv_stdptr;

namespace {

const NamedText newSlideStep { "New Slide" };

// Declared early because KCommand_NewSlideSpecial uses it before its definition further down, in
// the same unnamed namespace.
HRESULT insertSlides(const NamedText &name, int position, const std::function<HRESULT(IPresentation *, int)> &insert);

/// What works on the selected slides.
class SlidesCommand : public CommandHandler {
    using CommandHandler::CommandHandler;

public:
    // Derived commands call this first and then loosen single settings; the other way round it
    // would overwrite theirs.
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(showsSlides());
        item.setEnabled(showsSlides() && !selection::slides().empty());
    }
};

/// The slide of a notes page is known there, too.
void allowOnNotesPage(ICommandItem &item)
{
    // In other views this leaves the item as it is, so it must run after SlidesCommand::tell.
    IKVynView *view = selection::view();
    if (!view || view->GetKind() != NotesPageView)
        return;
    item.setVisible(true);
    item.setEnabled(!selection::slides().empty());
}

void offerLayouts()
{
    // Starts as 0, so an option that can't be read counts as switched off.
    BOOL wanted = 0;
    if (SUCCEEDED(KVApplication::getInstance()->options()->get_ShowLayoutTaskpaneWhenInsertSlide(&wanted)) && wanted)
        runCommand(CommandCall::here(CmdSlideLayout));
}

HRESULT newSlideOfType(IPresentation *presentation, int position, int type)
{
    tv_stdptr<ISlide> added;
    const HRESULT hr = newSlide(presentation, position, type, added.put());
    // The transition is only set on a slide that was really made. If that fails, its result is
    // returned and insertSlides treats the whole insertion as failed.
    return SUCCEEDED(hr) ? inheritTransition(added.get()) : hr;
}

HRESULT insertSlideOfLayout(int type)
{
    return insertBehindSelection(newSlideStep,
        [type](IPresentation *presentation, int position) { return newSlideOfType(presentation, position, type); });
}

class KCommand_NewSlide final : public SlideMakingCommand {
    using SlideMakingCommand::SlideMakingCommand;
    HRESULT run(const CommandCall &call) override
    {
        const int wanted = call.number(StateValue, 0);
        // Above NewSlideOfLayout the low 16 bits carry the layout type. Any other value, and a
        // missing one, which is read as 0, inserts a slide without naming a layout.
        const HRESULT hr = wanted > NewSlideOfLayout ? insertSlideOfLayout(wanted & 0xFFFF) : insertNewSlide(nullptr);
        if (SUCCEEDED(hr))
            offerLayouts();
        return hr;
    }
};

/// What other parts of the program insert: a layout type where they want it.
class KCommand_NewSlideSpecial final : public SlideMakingCommand {
    using SlideMakingCommand::SlideMakingCommand;
    HRESULT run(const CommandCall &call) override
    {
        // The upper half only tells that something was given, the lower half is the type: 0x10005
        // means type 5, 0x10000 means given but without a type, and 5 alone counts as nothing
        // given.
        const int wanted = call.number(StateArgument, 0), type = wanted & 0xFFFF;
        if (!(wanted >> 16))
            return S_FALSE; // nothing was given
        const int position = call.number(StateIndex, 0);
        // A negative position asks for the place behind the selection, while a missing one is read
        // as 0, the front. insertSlides limits values that are too large.
        return insertSlides(newSlideStep, position < 0 ? getNewSlideInsertPos() : position, [=](IPresentation *presentation, int at) {
            tv_stdptr<ISlide> added;
            return type ? newSlideOfType(presentation, at, type) : insertSlide(presentation, at, added.put());
        });
    }
};

class KCommand_DuplicateSlide final : public SlidesCommand {
    using SlidesCommand::SlidesCommand;
    HRESULT run(const CommandCall &call) override
    {
        // Taken before the change, as the place for the copies is worked out from the last of
        // these slides.
        const std::vector<ISlide *> slides = selection::slides();
        const auto info = selection::info();
        if (slides.empty() || !info)
            return E_FAIL;
        std::vector<tv_stdptr<ISlide>> copies;
        const HRESULT result = call.change([&] { return duplicateSlides(slides, indexOf(slides.back()) + 1, &copies); });
        if (FAILED(result))
            return result;
        // Goes before the selecting, because it opens the section the copies are in and gives up a
        // selected header.
        showSectionOf(copies.front().get());
        // The first copy replaces the old selection and the others are added to it, so a new slide
        // inserted next goes behind the copies.
        for (size_t i = 0; i < copies.size(); ++i)
            info->SelectSlide(copies[i].get(), i > 0);
        return S_OK;
    }
};

class KCommand_DeleteSlide final : public SlidesCommand {
    using SlidesCommand::SlidesCommand;
    HRESULT run(const CommandCall &call) override { return deleteSelectedSlides(call); }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        SlidesCommand::tell(call, item);
        allowOnNotesPage(item);
    }
};

class KCommand_ResetSlide final : public SlidesCommand {
    using SlidesCommand::SlidesCommand;
    HRESULT run(const CommandCall &) override { return changeEach(selection::slides(), resetSlide); }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        SlidesCommand::tell(call, item);
        // Stays visible in every view; whether it is enabled is still what SlidesCommand::tell
        // decided.
        item.setVisible(true);
    }
};

/// In lists of slides or masters; elsewhere the same button paints shapes and texts.
class KCommand_FormatPainter final : public CommandHandler {
    using CommandHandler::CommandHandler;
    /// Of several, nobody could tell whose look it would be.
    static ISlideBase *source()
    {
        // Where slides are shown only the slides count, elsewhere only the masters. Null, for none
        // or several, makes tell disable the button and run fail.
        const std::vector<ISlide *> slides = selection::slides();
        if (showsSlides())
            return slides.size() == 1 ? slides.front() : nullptr;
        const std::vector<IMasterBase *> masters =
            selection::info() ? selection::info()->GetSelectedMasters() : std::vector<IMasterBase *>();
        return masters.size() == 1 ? masters.front() : nullptr;
    }
    HRESULT run(const CommandCall &call) override
    {
        ISlideBase *page = listsPages() ? source() : nullptr;
        if (!page)
            return E_FAIL;
        GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
        // The drawing tools are ended before the painter starts.
        tools->deActive(ShareDrawingTools);
        startSlideFormatPainter(tools, page, call.option & ExecuteUntilCancelled);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(listsPages() && source());
        // Follows the painter itself and not the page, so the button can be checked while it is
        // disabled.
        item.setChecked(KVApplication::getInstance()->getGlobalFilterMgr()->isFormatPainterOn());
    }
};

class KCommand_HideSlide final : public SlidesCommand {
    using SlidesCommand::SlidesCommand;
    static bool areHidden()
    {
        const std::vector<ISlide *> slides = selection::slides();
        // The test for empty is needed because all_of is true for an empty range, which would show
        // the button as checked with nothing selected.
        return !slides.empty() && std::all_of(slides.begin(), slides.end(), [](ISlide *slide) { return slide->isHidden(); });
    }
    HRESULT run(const CommandCall &) override
    {
        // Decided once before the loop, since setHidden changes the answer. If two of three slides
        // are hidden, all three get hidden; only when all are hidden does the command show them
        // again.
        const bool hide = !areHidden();
        for (ISlide *slide : selection::slides())
            slide->setHidden(hide);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        SlidesCommand::tell(call, item);
        allowOnNotesPage(item);
        item.setChecked(areHidden());
    }
};

}

void registerNewSlides()
{
    // For slides that a view has added by itself, past insertSlides. The selected slides may lie
    // in several sections, so each one's section is opened.
    ViewTools::get().slideAdded = [] {
        for (ISlide *slide : selection::slides())
            showSectionOf(slide);
        offerLayouts();
    };
}

void SlideMakingCommand::tell(const CommandCall &, ICommandItem &item)
{
    // Needs no selected slide, unlike SlidesCommand, so a slide can also be added to an empty
    // presentation.
    item.setEnabled(showsSlides());
}

bool showsSlides()
{
    IKVynView *view = selection::view();
    // Relies on the order of the view kinds: those up to SorterView count as showing slides.
    return view && view->GetKind() <= SorterView;
}

bool listsPages()
{
    // Asks for the active pane and not for the view, so that the list of masters can be told
    // apart.
    const int kind = selection::activePaneKind();
    return kind == ThumbnailsView || kind == SorterView || kind == MasterThumbnailsView;
}

// The result counts from 0 and is the index the new slide will have: behind a last selected slide
// with index 4 it is 5. Without selected slides the insertion mark decides, provided that the list
// displays a slide.
int getNewSlideInsertPos()
{
    const std::vector<ISlide *> selected = selection::slides();
    if (!selected.empty())
        return indexOf(selected.back()) + 1;
    KVDocumentWindow *window = getActiveDocumentWindow();
    SlideContainerSelection *list = window ? window->documentSelection()->getActiveSlideContainerSelection() : nullptr;
    SlideLayer *shown = list ? list->getDisplayedSlide() : nullptr;
    if (shown && dynamic_cast<ISlide *>(shown->getSlide()))
        return insertPosFromMarker(selection::presentation(), list, window);
    // A displayed master leads to the end of the slides. If nothing is displayed this stays 0, the
    // front.
    int slides = 0; // masters have no place among them
    if (shown && selection::presentation())
        selection::presentation()->slides()->getCount(&slides);
    return slides;
}

void joinActiveSection(IPresentation *presentation, int position, int count)
{
    // Does nothing while slides are selected. insertSlides therefore has to call it before it
    // selects the new ones.
    KVDocumentWindow *window = selection::slides().empty() ? getActiveDocumentWindow() : nullptr;
    // Last one first, so that they keep their order at the start of the section.
    for (int i = count; window && i-- > 0; )
        placeInSection(presentation->slides()->item(position + i), window->GetActiveSectionNumber());
}

void showSectionOf(ISlide *slide)
{
    tv_stdptr<ISections> sections;
    slide->getPresentation()->getSections(sections.put());
    // The search counts sections from 0 and the windows from 1. A slide in no section comes out
    // below 1, and the function then returns without touching a window.
    const int section = sections ? sections->findSectionOfSlide(numberOf(slide)) + 1 : 0;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    int32_t count = 0;
    if (section < 1 || !presentation)
        return;
    presentation->documentWindows()->get_Count(&count);
    // Every window of the presentation opens the section, but only the active one gives up its
    // selected header.
    for (int i = 1; i <= count; ++i) {
        tv_stdptr<vynoldapi::DocumentWindow> window;
        if (SUCCEEDED(presentation->documentWindows()->Item(i, window.put())))
            static_cast<KVDocumentWindow *>(window.get())->SetSectionExpanded(section, true);
    }
    if (KVDocumentWindow *window = getActiveDocumentWindow())
        window->SetCurrentSectionIndex(0);
}

namespace {

HRESULT insertSlides(const NamedText &name, int position, const std::function<HRESULT(IPresentation *, int)> &insert)
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return E_FAIL;
    int count = 0, added = 0;
    presentation->slides()->getCount(&count);
    // Limits the place to 0 up to the number of slides: 9 in a presentation of 5 becomes 5, the
    // end. The lambda and the selecting below both use the limited value.
    position = qBound(0, position, count);
    const HRESULT hr = selection::change(name, [&] {
        const HRESULT result = insert(presentation, position);
        if (FAILED(result))
            return result;
        int after = 0;
        presentation->slides()->getCount(&after);
        // The function may report success without having inserted anything. S_FALSE then ends the
        // work before sections and selection are touched.
        if (after <= count)
            return S_FALSE;
        // Counting lets the function insert as many as it likes: from 5 to 8 slides makes 3. They
        // must lie in one run from position on, as the code below goes through them that way.
        added = after - count;
        // Inside the change, so that joining the section belongs to the same step as the
        // insertion.
        joinActiveSection(presentation, position, added);
        return S_OK;
    });
    if (hr != S_OK)
        return hr;
    if (ISlide *first = presentation->slides()->item(position)) // whoever heard of it may have deleted it
        showSectionOf(first);
    const auto info = selection::info();
    // All of them, so that the next ones come behind them. The first is shown.
    for (int i = added - 1; info && i >= 0; --i) {
        // With three new slides, the third is selected first and replaces the old selection; the
        // second and the first are then added. A slide that is already gone again is passed over.
        if (ISlide *slide = presentation->slides()->item(position + i))
            info->SelectSlide(slide, i < added - 1);
    }
    return S_OK;
}

}

HRESULT deleteSelectedSlides(const CommandCall &call)
{
    const std::vector<ISlide *> slides = selection::slides();
    const auto info = selection::info();
    IPresentation *presentation = selection::presentation();
    if (slides.empty() || !info || !presentation)
        return E_FAIL;
    // Noted before deleting, while the slides still have an index. They count from 1, as numbers
    // and not as indexes.
    std::vector<int> places;
    for (ISlide *slide : slides)
        places.push_back(indexOf(slide) + 1);
    if (!mayDeleteSlides(presentation, places, getActiveDocumentWindow(), KVApplication::getInstance()))
        return S_FALSE;
    const HRESULT hr = call.change([&] {
        HRESULT result = S_OK;
        // After the first failure the remaining slides are passed over and that failure is
        // returned.
        for (ISlide *slide : slides)
            result = SUCCEEDED(result) ? deleteSlide(slide) : result;
        return result;
    });
    // The slide behind the deleted ones is shown next, or the last one.
    int count = 0;
    presentation->slides()->getCount(&count);
    // The last number less the count of deleted slides is the index, from 0, of the one that
    // followed: deleting 3 and 4 of 6 gives 4 - 2 = 2, the former slide 5. Deleting 5 and 6 gives
    // 4, which is limited to 3, the last one left. This needs places.back() to be the highest
    // number.
    if (hr == S_OK && count > 0)
        info->SelectSlide(presentation->slides()->item(qBound(0, places.back() - int(slides.size()), count - 1)), 0);
    return hr;
}

HRESULT insertBehindSelection(const NamedText &name, const std::function<HRESULT(IPresentation *, int)> &insert)
{
    return insertSlides(name, getNewSlideInsertPos(), insert);
}

// Without a layout the choice is left to insertSlide. The pointer is only borrowed, so the layout
// must stay alive until this returns.
HRESULT insertNewSlide(ISlideBase *layout)
{
    return insertBehindSelection(newSlideStep, [layout](IPresentation *presentation, int position) {
        tv_stdptr<ISlide> added;
        return insertSlide(presentation, position, added.put(), layout);
    });
}

void insertPresetSlide(const QString &name)
{
    insertBehindSelection(newSlideStep, [&name](IPresentation *presentation, int position) {
        return KPresetCustomLayoutHelper::newPresetSlide(presentation, name, position);
    });
}

HRESULT changeEach(const std::vector<ISlide *> &slides, const std::function<void(ISlide *)> &change)
{
    // Stopping is possible between two slides but not within one, so no slide is left half
    // changed. Slides done before a stop are not restored here; the caller only gets E_ABORT.
    const BreaksAllowed betweenSlides(true);
    const GroundsForNow grounds;
    for (ISlide *slide : slides) {
        // Must be asked before whole is created, while stopping is still allowed.
        if (!goOnChanging())
            return E_ABORT;
        const BreaksAllowed whole(false);
        change(slide);
    }
    return S_OK;
}

static KCommand_NewSlide addSlide({ "NewSlide" });
static KCommand_NewSlideSpecial special({ "NewSlideSpecial" });
static KCommand_DuplicateSlide duplicate({ { "DuplicateSlide", "Insert Duplicate Slide" } }, NeedsChange);
static KCommand_DeleteSlide removal({ { "DeleteSlide", "Delete Slide" } }, NeedsChange);
// Hiding and resetting write straight from run, without call.change, and are registered with
// Changes. Duplicating and deleting open their step themselves and have NeedsChange.
static KCommand_HideSlide hide({ { "HideSlide", "Hide Slide" } }, Changes);
static KCommand_ResetSlide reset({ { "ResetSlide", "Reset Slide" } }, Changes);
static KCommand_FormatPainter painter({ "FormatPainter" }, NeedsChange);
