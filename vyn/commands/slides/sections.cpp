/*
 * Carries out the section commands and reports whether each can be used. Every run and every state
 * query builds a fresh Target, which gathers the active window, the section ranges, the selected
 * header and the selected slides; isEnabled judges from that alone, and run asks it again before
 * acting. A change goes through call.change under a step name from stepOf, while opening and
 * closing sections only touches the window. After a change that worked, run settles whether a
 * header or a slide is selected. Moving a header in the list of slides takes a shorter way,
 * through the hook that registerSectionMoves sets.
 */
#include "vyn/commands/slides/sections.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/registration.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/controls/core_view_services.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

const NamedText kDeletesHidden { "You have selected slides in a collapsed section. These slides will be deleted. Do you want to continue?" };

// Ids not listed fall through to "Move Section", so both directions share one name. The texts are
// static because callers get a reference to them.
const NamedText &stepOf(ULONG id)
{
    static const NamedText add { "Add Section" };
    static const NamedText rename { "Rename Section" };
    static const NamedText remove { "Delete Section" };
    static const NamedText removeWithSlides { "Delete Section And Slides" };
    static const NamedText removeAll { "Delete All Sections" };
    static const NamedText move { "Move Section" };
    return id == CmdAddSection           ? add
        : id == CmdRenameSection         ? rename
        : id == CmdRemoveSection         ? remove
        : id == CmdRemoveSectionAndSlides ? removeWithSlides
        : id == CmdRemoveAllSections      ? removeAll
                               : move;
}

/// Looked up once for each call.
struct Target {
    Target()
        : presentation(KVApplication::getInstance()->activePresentation())
        , ranges(presentation ? presentation->model() : nullptr)
    {
        // Without a window sections stays null. run and tell test sections before they call
        // isEnabled, which uses the window unchecked.
        if (!window)
            return;
        forScripts(presentation)->get_SectionProperties(sections.put());
        current = window->GetCurrentSectionIndex();
        for (ISlide *slide : selection::slides()) {
            int index = 0;
            slide->getIndex(&index);
            // getIndex counts from 0, while section ranges and the scripting calls count slides
            // from 1.
            selected.push_back(index + 1);
        }
        // The order matters: front() and back() are used below and in other functions as the
        // lowest and highest selected slide.
        std::sort(selected.begin(), selected.end());
        // A selected header wins over selected slides. Otherwise the section of the lowest slide
        // counts, but only if the highest lies in it too; sections are unbroken runs, so the
        // slides between need no check. Slides 3 and 5 in sections 1 and 2 give 0.
        section = current || selected.empty() ? current : ranges.sectionOf(selected.front());
        if (!current && section && section != ranges.sectionOf(selected.back()))
            section = 0;
    }
    /// Sections of this window: their headers and what is selected in the list of slides.
    bool isInList() const
    {
        IKVynView *view = selection::view();
        return view && view->GetKind() <= SorterView && view->GetKind() != OutlineView;
    }
    bool isSelectionTogether() const
    {
        // Relies on the sorted list: slides 4, 5, 6 give 6 - 4 + 1 = 3, which is the size; slides
        // 4 and 6 give 3 against a size of 2. An empty selection counts as together.
        return selected.empty() || selected.back() - selected.front() + 1 == int(selected.size());
    }
    bool exists(int section) const { return section >= 1 && section <= ranges.count(); }

    // The order of the fields matters: ranges is built from presentation, so presentation must be
    // declared before it.
    KVPresentation *presentation;
    KVDocumentWindow *window = getActiveDocumentWindow();
    tv_stdptr<vynoldapi::SectionProperties> sections;
    KSectionRanges ranges;
    int current = 0; ///< whose header is selected; 0: none
    int section = 0; ///< that, else the one that all selected slides are in
    std::vector<int> selected; ///< slides, from 1
};

// Assumes that target.sections is set. The bounds checked here are the ones that change and
// mayRemoveSlides rely on, since they use target.section without testing it again.
bool isEnabled(const Target &target, ULONG id)
{
    const int count = target.ranges.count(), section = target.section;
    switch (id) {
    case CmdSection:
        // run refuses this id, so the answer only serves the state that tell reports.
        return count || target.isSelectionTogether();
    case CmdAddSection:
        // The selected slides must form one run inside one section, because add puts the new
        // section before the lowest of them.
        return !target.current && target.isSelectionTogether()
            && (target.selected.empty()
                || target.ranges.sectionOf(target.selected.front()) == target.ranges.sectionOf(target.selected.back()));
    case CmdRenameSection:
        return target.exists(section);
    case CmdRemoveSection:
        // The slides of the first section would have no other one to go to.
        return target.exists(section) && (!target.ranges.size(section) || section > 1 || count == 1);
    case CmdRemoveSectionAndSlides:
        // An empty section has no slides to take along; it can be removed with CmdRemoveSection
        // instead.
        return target.exists(section) && target.ranges.size(section);
    case CmdMoveSectionUp:
        return section > 1 && section <= count;
    case CmdMoveSectionDown:
        return section >= 1 && section < count;
    case CmdCollapseAllSections:
    case CmdExpandAllSections:
        // One section in the other state is enough: collapsing looks for an open one, expanding
        // for a closed one. Without sections the loop doesn't run and both are disabled.
        for (int i = 1; i <= count; ++i) {
            if (target.window->IsSectionExpanded(i) == (id == CmdCollapseAllSections))
                return true;
        }
        return false;
    default:
        return count;
    }
}

// ---- Carrying out ----

/// At the insertion mark, when no slide is selected. New sections are untitled.
HRESULT addAtMark(const Target &target, int32_t *made)
{
    // getSeparatorPos is compared with these values. BehindSlide is also what is assumed when
    // there is no list.
    enum Place { BehindSlide = 0, UnderHeader = 1, BeforeAll = 2 };
    const int active = target.window->GetActiveSectionNumber();
    SlideContainerSelection *list = target.window->documentSelection()->getActiveSlideContainerSelection();
    SlideLayer *shown = list ? list->getDisplayedSlide() : nullptr;
    // slide counts from 1, so 0 is free to mean that none is displayed.
    const int place = list ? list->getSeparatorPos() : 0, slide = shown ? shown->getIndex() + 1 : 0;
    const auto addEmpty = [&](int position) { return target.sections->AddSection(position, KVariant(), made); };
    const auto addBefore = [&](int index) { return target.sections->AddBeforeSlide(index, nullptr, made); };
    if (place == BeforeAll || (!slide && !target.ranges.count()))
        return addEmpty(1);
    // A closed section is not split. The new one goes behind the whole of it, at active + 1.
    const bool closed = target.exists(active) && !target.window->IsSectionExpanded(active);
    if (!slide || closed)
        return addEmpty(active + 1);
    // If the displayed slide belongs to a later section than the active one, an empty section goes
    // between them. Otherwise the slide becomes the first of the new section.
    if (place == UnderHeader)
        return active < target.ranges.sectionOf(slide) ? addEmpty(active + 1) : addBefore(slide);
    int count = 0;
    target.presentation->model()->slides()->getCount(&count);
    // No sections yet: behind slide 3 of 5 the new one starts at slide 4. Behind the last slide
    // there is nothing to start with, so it is made empty.
    if (!target.ranges.count())
        return slide < count ? addBefore(slide + 1) : addEmpty(1);
    // If section 2 holds slides 4 to 6, a mark behind slide 3 adds before 4, and one behind 5 adds
    // before 6. Behind 6 no slide of the section is left, so an empty section 3 is added.
    const int first = target.ranges.firstSlide(active), last = first + target.ranges.size(active) - 1;
    return slide < first ? addBefore(first) : slide < last ? addBefore(slide + 1) : addEmpty(active + 1);
}

HRESULT add(const Target &target, int32_t *made)
{
    return target.selected.empty() ? addAtMark(target, made)
                                   : target.sections->AddBeforeSlide(target.selected.front(), nullptr, made);
}

/// People don't see what they delete in a closed section.
bool mayRemoveSlides(const Target &target)
{
    // The tests run from left to right, so the question only comes up for a closed section that
    // has slides.
    return target.window->IsSectionExpanded(target.section) || !target.ranges.size(target.section)
        || KVApplication::getInstance()->showMessageBox(kDeletesHidden.text(), BoxOkCancel | BoxQuestion) == AnswerOk;
}

/// One slide where the section was: whoever presses Delete next doesn't mean all that lie there now.
void selectFirst(const Target &target)
{
    // The header is given up first, since Target prefers a selected header to selected slides.
    target.window->SetCurrentSectionIndex(0);
    int count = 0;
    target.presentation->model()->slides()->getCount(&count);
    // The count is read after the change and may have shrunk: if the section began at slide 7 and
    // 5 slides are left, slide 5 is taken. With no slides left this gives 0 and nothing is
    // selected.
    const int first = std::min(std::max(1, target.ranges.firstSlide(target.section)), count);
    if (first)
        selection::info()->SelectSlide(target.presentation->model()->slides()->item(first - 1), 0);
}

// VARIANT_FALSE keeps the slides. The first failure ends the loop and is returned, and going
// backwards keeps the numbers of the sections still to be deleted valid.
HRESULT removeAll(const Target &target)
{
    HRESULT result = S_OK;
    // The last one first: slides join the section before.
    for (int i = target.ranges.count(); i > 0 && SUCCEEDED(result); --i)
        result = target.sections->Delete(i, VARIANT_FALSE);
    return result;
}

// The dialog gets a pointer to this function's own copy of the number. Cancelling gives S_FALSE,
// which run doesn't take for a change.
HRESULT rename(const Target &target, int section)
{
    return runDialog(RenameSectionDialog, target.sections.get(), &section) == DialogConfirmed ? S_OK : S_FALSE;
}

/// focus: the section to go on with; 0 for none.
HRESULT change(const Target &target, ULONG id, int32_t *focus)
{
    switch (id) {
    case CmdAddSection:
        return add(target, focus);
    case CmdRenameSection:
        return rename(target, target.section);
    case CmdRemoveSection:
    case CmdRemoveSectionAndSlides:
        return target.sections->Delete(target.section, id == CmdRemoveSection ? VARIANT_FALSE : VARIANT_TRUE);
    case CmdRemoveAllSections:
        return removeAll(target);
    default:
        *focus = target.section + (id == CmdMoveSectionUp ? -1 : 1);
        // focus is the number the section has after the move: section 3 moved up gives 2.
        // isEnabled has made sure that it lies between 1 and the count.
        return target.sections->Move(target.section, *focus);
    }
}

// One handler for all ten names registered below, told apart by call.id. It keeps no fields of its
// own, so nothing is carried over from one call to the next.
class KCommand_Section final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const Target target;
        // isInList is not asked here, only in tell, so a call that arrives while another view is
        // active can still be carried out.
        if (!target.sections || call.id == CmdSection || !isEnabled(target, call.id))
            return S_FALSE;
        // Only the window's state changes here, so no step is opened with call.change.
        if (call.id == CmdCollapseAllSections || call.id == CmdExpandAllSections) {
            for (int i = 1; i <= target.ranges.count(); ++i)
                target.window->SetSectionExpanded(i, call.id == CmdExpandAllSections);
            return S_OK;
        }
        // Asked before call.change, so that a refusal leaves without a step having been started.
        if (call.id == CmdRemoveSectionAndSlides && !mayRemoveSlides(target))
            return S_FALSE;
        // Adding and moving fill this in. It stays 0 for renaming and removing, which is how the
        // branches below tell them apart.
        int32_t focus = 0;
        const HRESULT result = call.change(stepOf(call.id), [&] { return change(target, call.id, &focus); });
        // The slides that were chosen stay it: whoever presses Delete next doesn't mean all that follow them.
        const bool isHeader = target.current || target.selected.empty();
        // With a header or nothing selected, the focus goes to the added or moved section. After a
        // removal there is none to go to, so one slide is selected; that also holds when slides
        // were selected but have been deleted with their section.
        if (result == S_OK && focus && isHeader)
            target.window->focusSection(focus);
        else if (result == S_OK && !focus && call.id != CmdRenameSection && (isHeader || call.id == CmdRemoveSectionAndSlides))
            selectFirst(target);
        // People type its name at once.
        if (result == S_OK && call.id == CmdAddSection && focus)
            call.change(stepOf(CmdRenameSection), [&] { return rename(target, focus); });
        // This is the result of the first change. Cancelling the name dialog after adding keeps
        // the new section and still reports success.
        return result;
    }

    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Target target;
        // Outside the list of slides the other commands stay visible but disabled; only these two
        // disappear.
        item.setVisible(target.isInList() || (call.id != CmdSection && call.id != CmdAddSection));
        item.setEnabled(target.sections && target.isInList() && isEnabled(target, call.id));
    }
};

}

/// By its header, in a list of slides.
void registerSectionMoves()
{
    // Views move a section through this hook, past KCommand_Section and its isEnabled, so from and
    // to arrive here unchecked.
    ViewTools::get().moveSection = [](IKVynWindow *window, int from, int to) {
        auto *shown = dynamic_cast<KVDocumentWindow *>(window);
        const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(window->GetPresentation());
        tv_stdptr<vynoldapi::SectionProperties> sections;
        if (!shown || !presentation || FAILED(presentation->get_SectionProperties(sections.put())))
            return E_FAIL;
        // The id only picks the step name, which is the same for both directions.
        const HRESULT result = selection::change(stepOf(CmdMoveSectionUp), [&] { return sections->Move(from, to); });
        if (result == S_OK)
            shown->SetCurrentSectionIndex(to);
        return result;
    };
}

static KCommand_Section sectionCommand({ "Section", "AddSection", "RenameSection", "RemoveSection", "RemoveAllSections", "MoveSectionUp", "MoveSectionDown", "CollapseAllSections", "ExpandAllSections", "RemoveSectionAndSlides" });
