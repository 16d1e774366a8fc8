/*
 * Carries out what people do with the slides of a document: select, add, move, copy, paste and
 * delete them. Callers count slides and sections from 1 while the model counts from 0; slideAt and
 * GetCurrentIndex convert between the two. Changes to the document run inside a KTransToolGuard
 * whose done flag is set once something was achieved, and new, copied or pasted slides are
 * selected after that guard is gone. Where a slide ends up beside the section it was meant for,
 * placeInSection hands it over before the step ends. KSectionRanges is a snapshot of section
 * sizes, to be built again after a change.
 */
#include "vyn/interaction/selection/slide_select_tool.h"

#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/drawing/data_mgr.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/document_rights.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/interaction/control/handler_chain.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/panes/pane.h"

#include <algorithm>

namespace {

/// Where the insertion mark stands while no slide is selected.
enum Separator { BehindSlide = 0, UnderHeader = 1, BeforeAll = 2 };

const NamedText kNewSlide { "New Slide" };
const NamedText kMove { "Move" };
const NamedText kDeleteSlide { "Delete Slide" };
const NamedText kDeleteSection { "Delete Section" };
const NamedText kDeleteHidden { "You have selected slides in a collapsed section. These slides will be deleted. Do you want to continue?" };

// Null without a presentation or when it hands out no sections, so callers test the result before
// they use it.
zbase::tv_stdptr<ISections> sectionsOf(IPresentation *presentation)
{
    zbase::tv_stdptr<ISections> sections;
    if (presentation)
        presentation->getSections(sections.put());
    return sections;
}

}

// ---- Any tool ----

bool IVynSelectTool::IsSelected(int index)
{
    const std::vector<int> selected = GetSelected();
    return std::find(selected.begin(), selected.end(), index) != selected.end();
}

int IVynSelectTool::GetFirstSelectedIndex()
{
    const std::vector<int> selected = GetSelected();
    // With nothing selected the shown page stands in, and that is 0 when none is shown either.
    return selected.empty() ? GetCurrentIndex() : selected.front();
}

int IVynSelectTool::GetLastSelectedIndex()
{
    const std::vector<int> selected = GetSelected();
    return selected.empty() ? GetCurrentIndex() : selected.back();
}

// ---- Sections ----

KSectionRanges::KSectionRanges(IPresentation *presentation)
{
    const auto sections = sectionsOf(presentation);
    // The sizes are copied once and don't follow later changes. That is why placeInSection builds
    // a new object for each slide it is asked about.
    for (int i = 0; sections && i < sections->getCount(); ++i)
        m_sizes.push_back(sections->getSection(i)->getSlideCount());
}

// Adds up the sizes of the sections before this one. With sizes 4, 0 and 4 the answers are 1, 5
// and 5: an empty section gives the place its first slide would take, which is also where the next
// section starts.
int KSectionRanges::firstSlide(int section) const
{
    int first = 1;
    for (int i = 1; i < section; ++i)
        first += size(i);
    return count() ? first : 0;
}

int KSectionRanges::sectionOf(int slide) const
{
    for (int section = 1, last = 0; section <= count(); ++section) {
        // last is the number of the last slide in this section. With sizes 4, 0 and 4, slide 5
        // passes the empty section, where last is still 4, and is found in the third, where it is
        // 8.
        last += size(section);
        // A slide number of 0 ends up here in the first round, hence the second test.
        if (slide <= last)
            return slide > 0 ? section : 0;
    }
    return 0;
}

// ---- Slides ----

SlideContainerSelection *KVynSlideSelectTool::selection() const
{
    // Null also while the window works on something other than slides. The methods that change the
    // selection test for that first.
    VynDocumentSelection *document = m_host.selection();
    return document && document->isSlideContainerActive(CategorySlide) ? document->getActiveSlideContainerSelection()
                                                                       : nullptr;
}

SlideLayer *KVynSlideSelectTool::slideAt(int index) const
{
    return index > 0 ? m_host.document->document()->getSlide(CategorySlide, index - 1) : nullptr;
}

int KVynSlideSelectTool::GetItemCount()
{
    return m_host.document->document()->getSlideCount(CategorySlide);
}

int KVynSlideSelectTool::GetCurrentIndex()
{
    // This is the slide on display, which need not be among the selected ones.
    SlideContainerSelection *selection = this->selection();
    SlideLayer *slide = selection ? selection->getDisplayedSlide() : nullptr;
    return slide ? slide->getIndex() + 1 : 0;
}

std::vector<int> KVynSlideSelectTool::GetSelected()
{
    std::vector<int> indexes;
    if (SlideContainerSelection *selection = this->selection()) {
        for (SlideLayer *slide : selection->getSelectedSlides())
            indexes.push_back(slide->getIndex() + 1);
    }
    // The container keeps slides in the order they were added, and ExtendSelection adds the
    // current one first. Callers rely on page order: front and back are taken as first and last,
    // and deleting runs from the back.
    std::sort(indexes.begin(), indexes.end());
    return indexes;
}

/// The window's current section follows the slide. selected: the header itself is selected.
void KVynSlideSelectTool::showInSection(int section, bool selected)
{
    // Section 0 leaves the active section as it is. Otherwise the section is opened so that the
    // slide can be seen, except when its header was selected: a closed section stays closed then.
    if (m_host.sections && section > 0) {
        m_host.sections->SetActiveSectionNumber(section);
        if (!selected)
            m_host.sections->SetSectionExpanded(section, true);
    }
    // The current section index is above 0 just while a header is selected, and DeleteSelection
    // then removes the whole section. It has to go back to 0 when slides are selected.
    if (m_host.sections)
        m_host.sections->SetCurrentSectionIndex(selected ? section : 0);
    m_host.leaveEquidistancePaste();
}

HRESULT KVynSlideSelectTool::AddToSelection(int index, bool alone)
{
    SlideContainerSelection *selection = this->selection();
    SlideLayer *slide = slideAt(index);
    if (!selection || !slide)
        return E_INVALIDARG;
    const KSelectionBatch batch(m_host.selectionEvents);
    // With alone set, a page that is already selected counts as not contained, so it is added
    // again after the clearing instead of being taken out.
    const bool contained = !alone && IsSelected(index);
    if (alone)
        selection->clearSelectedSlides();
    if (contained) {
        selection->removeSlide(slide);
        const std::vector<SlideLayer *> left = selection->getSelectedSlides();
        // The window moves on only if the slide taken out was the one on display. With 3, 4 and 5
        // selected and 4 shown, taking out 4 shows 3. When none is left, the slide stays on
        // display unselected.
        if (selection->getDisplayedSlide() == slide && !left.empty())
            selection->setDisplayedSlide(left.front(), BehindSlide);
    } else {
        selection->setDisplayedSlide(slide, BehindSlide);
        selection->appendSlide(slide);
    }
    // The section is that of the slide now shown, which after taking one out may not be the slide
    // at index.
    showInSection(KSectionRanges(m_host.presentation).sectionOf(GetCurrentIndex()), false);
    return S_OK;
}

HRESULT KVynSlideSelectTool::ExtendSelection(int target, bool stopShort)
{
    SlideContainerSelection *selection = this->selection();
    const int count = GetItemCount();
    if (!selection || !count)
        return S_FALSE;
    // The range grows from the slide on display. None may be shown, so 1 is the least.
    const int anchor = qMax(1, GetCurrentIndex());
    target = qBound(1, target, count);
    // Going back from 5 to 3 with stopShort gives min(5, 4), so 4 and 5 are selected. Going
    // forward from 3 to 5 it changes nothing, because min(3, 6) is still 3.
    int first = qMin(anchor, target + (stopShort ? 1 : 0));
    // From the insertion mark on: the slide before it stays out.
    if (target > anchor && !GetSelectedCount() && selection->getSeparatorPos() == BehindSlide)
        ++first;
    const int last = qMax(anchor, target);
    const KSelectionBatch batch(m_host.selectionEvents);
    selection->clearSelectedSlides();
    // The shown slide stays on display unless it fell out of the range. With the mark behind 3 and
    // a target of 5, first is 4, so 4 is shown in place of 3.
    const int current = qBound(first, anchor, last);
    selection->setDisplayedSlide(slideAt(current), BehindSlide);
    selection->appendSlide(slideAt(current));
    for (int i = first; i <= last; ++i) {
        // The current one was appended before the loop and must not be added twice.
        if (i != current)
            selection->appendSlide(slideAt(i));
    }
    // Section 0 here: a range may span several sections, so none is opened or made active, but a
    // selected header is given up.
    showInSection(0, false);
    return S_OK;
}

HRESULT KVynSlideSelectTool::SelectOnly(int index, int section)
{
    SlideContainerSelection *selection = this->selection();
    if (!selection)
        return E_FAIL;
    // Index 0 stands for two places: under the header of a section when one is given, and in front
    // of everything otherwise.
    const int place = index > 0 ? BehindSlide : section > 0 ? UnderHeader : BeforeAll;
    const KSelectionBatch batch(m_host.selectionEvents);
    selection->clearSelectedSlides();
    // Even with the mark before all slides the window shows one, so index 0 becomes 1. The inner
    // maximum keeps the upper bound from falling below the lower one in an empty document.
    selection->setDisplayedSlide(slideAt(qBound(1, index, qMax(1, GetItemCount()))), place);
    if (m_host.sections) {
        // Before all slides the first section is the active one at least. insertPosFromMarker
        // reads this number to find closed and empty sections.
        m_host.sections->SetActiveSectionNumber(qMax(place == BeforeAll ? 1 : 0, section));
        m_host.sections->SetCurrentSectionIndex(0);
    }
    m_host.leaveEquidistancePaste();
    return S_OK;
}

HRESULT KVynSlideSelectTool::SelectSection(int section)
{
    SlideContainerSelection *selection = this->selection();
    const KSectionRanges ranges(m_host.presentation);
    if (!selection || section < 1 || section > ranges.count())
        return E_INVALIDARG;
    const KSelectionBatch batch(m_host.selectionEvents);
    selection->clearSelectedSlides();
    const int first = ranges.firstSlide(section);
    // In an empty section, first is a slide of the next section or lies past the end, so the slide
    // on display stays.
    if (ranges.size(section))
        selection->setDisplayedSlide(slideAt(first), BehindSlide);
    for (int i = 0; i < ranges.size(section); ++i)
        selection->appendSlide(slideAt(first + i));
    // Marks the header as selected, which is what makes a following delete take the section and
    // not just its slides.
    showInSection(section, true);
    return S_OK;
}

// ---- New slides ----

ISlideBase *chooseNewSlideLayout(IPresentation *presentation, ISlide *before)
{
    const KCoreMasterBaseVisitor masters(presentation);
    // What a slide follows is its layout. Without a slide before, the cast yields null and the
    // document's first layout is used below.
    auto *layout = dynamic_cast<ISlideLayout *>(before ? before->getFollowedSlide() : nullptr);
    if (!layout) {
        // The first layout of the first master comes first. Only without one is the first design
        // asked for its title layout, and the result is null when there is no design either.
        ISlideBase *first = masters.getLayout(masters.getSlideMaster(0), 0);
        IMaster *design = first ? nullptr : presentation->designs()->masterItem(0);
        return design ? layoutOfType(design, LayoutTitle) : first;
    }
    // Templates tell what a slide is for: behind one that opens or closes something comes one for contents.
    const QString purpose = beautify::SlideTags(before).value("ZAV_WM_SLIDE_TYPE");
    const bool isOpening = QStringList { "title", "sectionTitle", "contents", "endPage" }.contains(purpose);
    // A tag with any other purpose outweighs the type of the layout: the new slide gets the same
    // layout, even if that is one for titles.
    if (!purpose.isEmpty() && !isOpening)
        return layout;
    const int type = layout->slideLayoutType();
    auto *master = dynamic_cast<IMaster *>(layout->getFollowedSlide());
    // More than one layout is required, so that the last line may take the second one without
    // another test.
    const bool isFirst = master && master->followLayoutCount() > 1 && master->followLayout(0) == layout;
    // Files need not tell what their layouts are for: there the first one is for titles, the second one for contents.
    const bool isUntold = type == LayoutCustom && isFirst;
    if (!isOpening && type != LayoutTitle && type != vyLayoutSectionHeader && !isUntold)
        return layout;
    // The search goes from the layout for objects to the one for text, then to the master's second
    // layout if the slide used its first, and at last back to the slide's own layout. A master
    // that isn't found skips the first two.
    const auto own = masters.find(master);
    ISlideLayout *content = own == masters.end() ? nullptr : own->findLayoutByType(vyLayoutObject);
    if (!content && own != masters.end())
        content = own->findLayoutByType(vyLayoutText); // as old files call it
    return content ? content : isFirst ? master->followLayout(1) : layout;
}

HRESULT insertSlide(IPresentation *presentation, int after, ISlide **out, ISlideBase *layout)
{
    // after counts the slides in front of the new one, so the slide before it is item after - 1,
    // and 0 means that there is none.
    if (!layout)
        layout = chooseNewSlideLayout(presentation, after > 0 ? presentation->slides()->item(after - 1) : nullptr);
    const HRESULT hr = newSlide(after, dynamic_cast<ISlideLayout *>(layout), out);
    // The transition is read through *out, so callers must pass a place for the slide. When
    // newSlide fails, its result is handed on and *out is left alone.
    return SUCCEEDED(hr) ? inheritTransition(*out) : hr;
}

int insertPosFromMarker(IPresentation *presentation, SlideContainerSelection *selection, IKSectionsStateInfo *sections)
{
    const SlideLayer *shown = selection ? selection->getDisplayedSlide() : nullptr;
    const int place = selection ? selection->getSeparatorPos() : BeforeAll;
    const int section = sections && place != BeforeAll ? sections->GetActiveSectionNumber() : 0;
    const KSectionRanges ranges(presentation);
    // In a closed or empty section the new slide goes behind the last slide of it. With sizes 4, 0
    // and 4, the empty second section gives 5 + 0 - 1 = 4, so the slide becomes number 5. sections
    // needs no test of its own, as section is 0 without it.
    if (section >= 1 && section <= ranges.count() && (!ranges.size(section) || !sections->IsSectionExpanded(section)))
        return ranges.firstSlide(section) + ranges.size(section) - 1;
    return place == BehindSlide && shown ? shown->getIndex() + 1 : 0;
}

bool placeInSection(ISlide *slide, int wanted)
{
    IPresentation *presentation = slide->getPresentation();
    const auto sections = sectionsOf(presentation);
    int index = 0;
    slide->getIndex(&index);
    if (!sections || wanted < 1 || wanted > sections->getCount())
        return false;
    // findSectionOfSlide counts from 0 and gives -1 for a slide in no section, so now is 0 in that
    // case.
    const int id = numberOf(slide), now = sections->findSectionOfSlide(id) + 1;
    const KSectionRanges ranges(presentation);
    const int first = ranges.firstSlide(wanted);
    const int number = index + 1;
    // Say the sizes are 4 and 4 and a new slide 5 was counted to section 1, making them 5 and 4.
    // Section 2 then starts at 6 = 5 + 1, so the slide borders on its start.
    const bool joinsStart = now < wanted && first == number + (now ? 1 : 0); // counted there already
    // The other way round, slide 5 in section 2 with sizes 4 and 5 may join section 1, because 1 +
    // 4 = 5.
    const bool joinsEnd = now > wanted && first + ranges.size(wanted) == number;
    // Sections hold slides that follow each other, so a slide that doesn't touch the border stays.
    // Several slides must therefore come nearest first: to take 3 and 4 into a section starting at
    // 5, 4 has to go before 3. A slide already in the wanted section ends here too.
    if (!joinsStart && !joinsEnd)
        return false;
    if (now > 0)
        sections->getSection(now - 1)->removeSlide(id);
    sections->getSection(wanted - 1)->insertSlide(id, joinsStart ? 0 : -1);
    return true;
}

HRESULT KVynSlideSelectTool::InsertNew(int after)
{
    const std::vector<int> selected = GetSelected();
    // A selection outweighs the place the caller gave: the new slide goes behind the last selected
    // one.
    if (!selected.empty())
        after = selected.back();
    zbase::tv_stdptr<ISlide> slide;
    {
        KTransToolGuard step(m_host.undo, kNewSlide);
        const HRESULT result = insertSlide(m_host.presentation, after, slide.put());
        if (FAILED(result))
            return result;
        // Behind a selected slide it belongs to the same section.
        placeInSection(slide.get(), m_host.sections && selected.empty() ? m_host.sections->GetActiveSectionNumber() : 0);
        step.done = 1;
    }
    const HRESULT result = AddToSelection(after + 1, true);
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("command_click"),
        { { "component", "vyn" }, { "command", "newslidefromenter" }, { "type", "3" } });
    if (ViewTools::get().slideAdded)
        ViewTools::get().slideAdded();
    return result;
}

HRESULT KVynSlideSelectTool::MoveSelection(int slidesBefore, int section)
{
    ISlides *slides = m_host.presentation->slides();
    // The slides themselves are collected first, since their numbers shift with each move.
    std::vector<ISlide *> moving;
    for (const int index : GetSelected())
        moving.push_back(slides->item(index - 1));
    {
        KTransToolGuard step(m_host.undo, kMove);
        int to = slidesBefore;
        for (ISlide *slide : moving) {
            int from = 0;
            slides->indexOf(slide, &from);
            // to is a gap, the number of slides in front of it. The slide at index from lies
            // between the gaps from and from + 1, and moving it to either would change nothing.
            if (from != to && from + 1 != to)
                step.done |= slides->move(from, to) == S_OK;
            // The next one goes behind it.
            slides->indexOf(slide, &from);
            // Moving 1 and 3 to gap 4 gives 2 3 4 1 first, with slide 1 at index 3, so the next
            // gap is 4 again. Slide 3 then goes there, which makes 2 4 1 3.
            to = from + 1;
        }
        // Last one first, so that they keep their order at the start of the section.
        for (auto slide = moving.rbegin(); slide != moving.rend(); ++slide)
            step.done |= placeInSection(*slide, section);
        // Those of the section behind it join its end, first one first.
        for (ISlide *slide : moving)
            step.done |= placeInSection(slide, section);
        // Neither the order nor a section changed, so the step ends without done and nobody is
        // notified.
        if (!step.done)
            return S_FALSE;
    }
    // Where only the section is another one, no slide's place tells of it.
    if (const auto events = zbase::queryInterface<IPresentationEventHost>(m_host.presentationInfo))
        events->FireEvent(PresentationEvent::Sections, 0);
    showInSection(section, false);
    // The list hears of the new order first, and then follows what moved.
    if (IPaneService *agent = m_host.pane->GetPaneAgent())
        agent->NotifySelection(0);
    return S_OK;
}

HRESULT KVynSlideSelectTool::CopySelection(int slidesBefore, int section)
{
    std::vector<zbase::tv_stdptr<ISlide>> copies;
    // Declared outside the block below, so it also covers the selecting after the step.
    const KSelectionBatch batch(m_host.selectionEvents);
    {
        std::vector<ISlide *> sources;
        for (const int index : GetSelected())
            sources.push_back(m_host.presentation->slides()->item(index - 1));
        KTransToolGuard step(m_host.undo, "Copy");
        const HRESULT hr = duplicateSlides(sources, slidesBefore, &copies);
        if (FAILED(hr))
            return hr;
        // Last copy first: it is the one that borders on the next section, and each one handed
        // over makes room for the one before it.
        for (auto copy = copies.rbegin(); copy != copies.rend(); ++copy)
            placeInSection(copy->get(), section);
        step.done = !copies.empty();
    }
    // The first copy replaces the old selection and the others join it, so the last copy is the
    // one shown in the end.
    for (size_t i = 0; i < copies.size(); ++i)
        AddToSelection(slidesBefore + 1 + int(i), i == 0);
    return copies.empty() ? S_FALSE : S_OK;
}

// ---- From window to window ----

std::vector<ISlideBase *> KVynSlideSelectTool::GetSelectedPages()
{
    std::vector<ISlideBase *> pages;
    for (const int index : GetSelected())
        pages.push_back(m_host.presentation->slides()->item(index - 1));
    return pages;
}

bool KVynSlideSelectTool::CanPaste(const QMimeData *data)
{
    return ViewTools::get().pagesIn(data) == ViewTools::Slides;
}

HRESULT KVynSlideSelectTool::Paste(const QMimeData *data, int slidesBefore, int section)
{
    int count = 0;
    {
        KTransToolGuard step(m_host.undo, kMove);
        const HRESULT hr = ViewTools::get().pasteSlidesFromPackage(data, m_host.presentation, slidesBefore, &count);
        if (FAILED(hr))
            return hr;
        // From the last to the first for the same reason as in CopySelection.
        for (int i = count; i-- > 0; )
            placeInSection(m_host.presentation->slides()->item(slidesBefore + i), section);
        step.done = 1;
    }
    // Two slides pasted into gap 3 become 4 and 5.
    for (int i = 1; i <= count; ++i)
        AddToSelection(slidesBefore + i, i == 1);
    if (const auto document = zbase::queryInterface<IKCoreObject>(m_host.document->getDocument())) {
        ZavPasteNotify pasted(NotifyAfterPaste, document.get());
        pasted.wereDragged = true;
        document->FireCoreNotify(&pasted);
    }
    return S_OK;
}

// ---- Deleting ----

HRESULT KVynSlideSelectTool::DeleteSelection()
{
    if ((m_host.presentationInfo && m_host.presentationInfo->IsBusy()) || !mayDo(m_host.document->getDocument(), RightEdit))
        return S_FALSE;
    // A selected header means its section. If the select flag is set without a section, 0 is
    // passed on and all sections go.
    const int section = m_host.sections ? m_host.sections->GetCurrentSectionIndex() : 0;
    if (section > 0 || (m_host.sections && m_host.sections->GetSectionSelectFlag()))
        return deleteSections(section);
    const std::vector<int> selected = GetSelected();
    if (selected.empty() || !mayDeleteSelected())
        return S_OK;
    const KSelectionBatch batch(m_host.selectionEvents);
    {
        KTransToolGuard step(m_host.undo, kDeleteSlide);
        // From the back, so that the numbers still to be deleted stay right.
        for (auto index = selected.rbegin(); index != selected.rend(); ++index)
            deleteSlide(m_host.presentation->slides()->item(*index - 1));
        step.done = 1;
    }
    // The one that took the place of the first.
    return GetItemCount() ? AddToSelection(qMin(selected.front(), GetItemCount()), true) : S_OK;
}

bool mayDeleteSlides(IPresentation *presentation, const std::vector<int> &slides, IKSectionsStateInfo *sections, IKVynApplication *application)
{
    const KSectionRanges ranges(presentation);
    // Slides in no section are never hidden, and without section states nothing counts as closed.
    const bool isHidden = std::any_of(slides.begin(), slides.end(), [&](int slide) {
        const int section = ranges.sectionOf(slide);
        return section && sections && !sections->IsSectionExpanded(section);
    });
    // Nobody answers scripts.
    return !isHidden || !application || application->showMessageBox(kDeleteHidden.text(), BoxOkCancel | BoxQuestion) != AnswerCancel;
}

bool KVynSlideSelectTool::mayDeleteSelected()
{
    // For a view whose application is of another kind the cast gives null, and then nobody is
    // asked.
    return mayDeleteSlides(m_host.presentation, GetSelected(), m_host.sections, dynamic_cast<IKVynApplication *>(m_host.view->GetApplication()));
}

HRESULT KVynSlideSelectTool::deleteSections(int section)
{
    const auto sections = sectionsOf(m_host.presentation);
    if (!sections || !mayDeleteSelected())
        return S_OK;
    // Has to be read before the section is gone. It is the place where the selection goes
    // afterwards.
    const int first = qMax(1, KSectionRanges(m_host.presentation).firstSlide(section));
    const KSelectionBatch batch(m_host.selectionEvents);
    {
        KTransToolGuard step(m_host.undo, kDeleteSection);
        // One round for a single section. For section 0 the count is taken once at the start and
        // the first section is removed that many times.
        for (int left = section ? 1 : sections->getCount(); left > 0; --left)
            sections->removeSection(section ? section - 1 : 0, true);
        step.done = 1;
    }
    // AddToSelection resets this as well, but it isn't called when no slide is left.
    m_host.sections->SetCurrentSectionIndex(0);
    return GetItemCount() ? AddToSelection(qMin(first, GetItemCount()), true) : S_OK;
}
