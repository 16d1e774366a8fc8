/*
 * Turns mouse events over a list of pages into calls of the pane's select tool. A press selects at
 * once, except where a drag may follow: then the change waits for the click, which compares with
 * what the press has stored. Scrolling waits, too, so that the page stays under the pointer while
 * the button is down. Double clicks open sections, slides or the show, and releasing the right
 * button brings a menu.
 */
#include "vyn/interaction/selection/mouse_selection.h"

#include "core/drawing/shape.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/layer_control.h"
#include "core/layer/selection.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/view/controls/core_view_services.h"

static bool isOnSection(const PaneHit &hit)
{
    return hit.part == PaneHit::SectionHeader || hit.part == PaneHit::SectionArrow;
}

/// -1 beside its header.
static int sectionOf(const PaneHit &hit)
{
    return isOnSection(hit) ? hit.section : -1;
}

static bool isGap(const PaneHit &hit)
{
    // The space between sections counts as a gap, too, so it selects and has a menu like the
    // others.
    return hit.part == PaneHit::Gap || hit.part == PaneHit::Nothing || hit.part == PaneHit::SectionGap;
}

// The order of the tests matters: headers and gaps have the same menu in each kind of pane, and
// only pages depend on the kind. Arrows and the marks for sound and animation get none and come
// back as NotHandled.
HRESULT showPageMenu(const UilHostBinding &host, const PaneHit &hit, int x, int y)
{
    if (hit.part == PaneHit::SectionHeader)
        return showPopupMenu(host, QStringLiteral("Section Miniature Popup Menu"), x, y);
    if (isGap(hit))
        return showPopupMenu(host, QStringLiteral("None Slide Miniature Popup Menu"), x, y);
    if (hit.part != PaneHit::OnSlide && hit.part != PaneHit::BesideSlide)
        return NotHandled;
    if (host.pane->GetPaneKind() == SorterView)
        return showPopupMenu(host, QStringLiteral("Slide Object in Slide Sorter Popup Menu"), x, y);
    if (host.pane->GetPaneKind() == ThumbnailsView)
        return showPopupMenu(host, QStringLiteral("Slide Miniature Popup Menu"), x, y);
    // Panes that are neither sorter nor thumbnails end here, and the shown page decides between
    // the two menus. The right press has to have selected it before.
    const bool layout = dynamic_cast<ISlideLayout *>(host.selection()->getDisplayedGeneralMaster());
    return showPopupMenu(host,
        layout ? QStringLiteral("Layout Miniature Popup Menu") : QStringLiteral("Master Miniature Popup Menu"), x, y);
}

HRESULT KVynMouseSelectHandle::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    ZavHitTest test;
    layerControl()->hitTest(x, y, 0, &test);
    PaneHit hit;
    if (test.kind != HitSlide || !test.object
        || FAILED(static_cast<IVynHitTestInfo *>(test.object)->GetHitRecord(&hit)))
        return NotHandled;
    // The first click of the two has scrolled to what it hit.
    const bool isSecond = event == MouseDoubleClick || (event == MousePress && shift & SecondPress);
    // After scrolling, another page may lie under the pointer, so the second press and the double
    // click go to the page of the first press.
    if (isSecond && m_hasScrolled)
        hit = m_pressed;
    const uint32_t action = mouseAction(event);
    // With Ctrl, the press has added the page to the one selected before, making two. Once it
    // turns out to be a drag, only the pressed page is kept. With three or more selected, all are
    // dragged.
    if (action == MouseDragQuery) {
        // Who copies another slide than the shown one doesn't mean both.
        if (hit.part == PaneHit::OnSlide && shift & CtrlKey && !(shift & ShiftKey) && !m_wasSelected && m_control->selectTool()->GetSelectedCount() == 2)
            m_control->selectTool()->AddToSelection(hit.target, true);
        // In the sorter a drag may begin on empty space, elsewhere only on a page or a header. All
        // other parts answer NoDrag.
        const bool sweeps = host().pane->GetPaneKind() == SorterView && (hit.part == PaneHit::Gap || hit.part == PaneHit::Nothing);
        return sweeps || hit.part == PaneHit::OnSlide || hit.part == PaneHit::SectionHeader ? NotHandled : HRESULT(NoDrag);
    }
    if (action == MousePress) {
        m_pressed = hit;
        // Only a second press keeps the mark; a new first press must be taken where the pointer
        // is.
        m_hasScrolled = m_hasScrolled && isSecond;
        // Has to come before press(), which may select the page. Without it a Ctrl+click on an
        // unselected page would add it on the press and take it out again on the click.
        m_wasSelected = m_control->selectTool()->IsSelected(hit.target);
        const int top = host().view->GetSecondScrollBar()->value();
        const HRESULT result = press(hit, shift);
        stay(top);
        if (event == MouseRightPress && !isOnSection(hit) && host().sections && host().sections->GetCurrentSectionIndex()) {
            // The menu is about slides, also where they are all that their section has.
            host().sections->SetCurrentSectionIndex(0);
            host().view->InvalidateRect(nullptr);
        }
        return result;
    }
    if (action == MouseClick) {
        // Releasing over another page or header is no click, and the right button never gets into
        // click(). showSelected() runs in both cases, or the delayed scrolling would be lost.
        const bool isSame = hit.target == m_pressed.target && sectionOf(hit) == sectionOf(m_pressed);
        const HRESULT result = isSame && event == MouseClick ? click(hit, shift) : HRESULT(S_FALSE);
        showSelected();
        return result;
    }
    switch (event) {
    case MouseDoubleClick:
        return doubleClick(hit);
    case MouseRightRelease:
        // With Shift or Ctrl the right button only selects, and no menu opens.
        return shift & (ShiftKey | CtrlKey) ? S_OK : showPageMenu(host(), hit, x, y);
    }
    return NotHandled;
}

/// What was pressed may be dragged or have a menu. So a list that scrolls to it waits until the button is released.
void KVynMouseSelectHandle::stay(int top)
{
    // Selecting may have scrolled the list. If so, it goes back to where it was before the press,
    // and showSelected() makes up for it after the release.
    m_mustScroll = host().view->GetSecondScrollBar()->value() != top;
    if (m_mustScroll)
        host().pane->GetPaneAgent()->ScrollTo({ host().view->GetFirstScrollBar()->value(), top });
}

void KVynMouseSelectHandle::showSelected()
{
    zbase::tv_stdptr<IRenderInfo> places;
    QRectF cell;
    // The exchange clears the flag even if the cell can't be found, so one press scrolls once at
    // most. Cells count from 0, pages from 1.
    if (std::exchange(m_mustScroll, false) && SUCCEEDED(host().pane->QueryService(iidOf<IRenderInfo>(), places.putVoid())) && places
        && SUCCEEDED(places->GetCellRect(m_control->selectTool()->GetCurrentIndex() - 1, &cell))) {
        host().pane->GetPaneAgent()->ScrollToRect(cell.toAlignedRect());
        m_hasScrolled = true;
    }
}

void KVynMouseSelectHandle::toggleSection(int section)
{
    // Panes without sections have none to ask, and section numbers begin at 1.
    if (host().sections && section > 0)
        host().sections->SetSectionExpanded(section, !host().sections->IsSectionExpanded(section));
}

HRESULT KVynMouseSelectHandle::press(const PaneHit &hit, ZAV_ShiftState shift)
{
    IVynSelectTool *tool = m_control->selectTool();
    switch (hit.part) {
    case PaneHit::SectionArrow:
        toggleSection(hit.section);
        return S_OK;
    case PaneHit::SectionHeader:
        return tool->SelectSection(hit.section);
    case PaneHit::SoundMark:
    case PaneHit::AnimationMark:
        // Modifier keys don't matter on the marks, and a page that is already selected keeps the
        // others selected with it.
        return tool->IsSelected(hit.target) ? S_FALSE : tool->AddToSelection(hit.target, true);
    }
    if (shift & ShiftKey) {
        // A selected section stays selected when the range begins above it.
        const int header = host().sections ? host().sections->GetCurrentSectionIndex() : 0;
        const KSectionRanges ranges(host().presentation);
        const int first = ranges.firstSlide(header);
        // Moves the start of the range to the last slide of the section. If the section has slides
        // 4 to 6 and slide 2 is pressed, 6 is selected first, and the range from there to 2
        // includes the whole section.
        if (ranges.size(header) && qAbs(hit.target) < first)
            tool->AddToSelection(first + ranges.size(header) - 1, true);
        // The page is the absolute value of the target; zero or less is passed on as stopShort.
        return tool->ExtendSelection(qAbs(hit.target), hit.target <= 0);
    }
    if (isGap(hit))
        return tool->SelectOnly(qAbs(hit.target), hit.section);
    if (shift & CtrlKey)
        // What is selected may be about to be copied by a drag, so it stays until the click.
        return tool->IsSelected(hit.target) ? S_FALSE : tool->AddToSelection(hit.target, false);
    // One of several selected pages: perhaps they are about to be dragged.
    return tool->IsSelected(hit.target) ? S_FALSE : tool->AddToSelection(hit.target, true);
}

HRESULT KVynMouseSelectHandle::click(const PaneHit &hit, ZAV_ShiftState shift)
{
    IVynSelectTool *tool = m_control->selectTool();
    const int kind = host().pane->GetPaneKind();
    if (hit.part == PaneHit::AnimationMark && (kind == ThumbnailsView || kind == MasterThumbnailsView) && ViewTools::get().playShownSlide)
        ViewTools::get().playShownSlide();
    if (hit.part == PaneHit::SoundMark && kind == ThumbnailsView)
        selectSounds();
    // The marks are no pages here, so a click on them leaves the selection as the press made it.
    const bool page = hit.part == PaneHit::OnSlide || hit.part == PaneHit::BesideSlide;
    // The other half of Ctrl in press(): a page that was selected before is taken out only now,
    // when no drag came of it.
    if (page && shift & CtrlKey && !(shift & ShiftKey) && m_wasSelected)
        return tool->AddToSelection(hit.target, false);
    // The only slide of a selected section: Delete must not take its section, too.
    const bool withSection = host().sections && host().sections->GetCurrentSectionIndex() > 0;
    // A plain click on one of several selected pages leaves only this one. The second click of a
    // double click is left out.
    if (page && !(shift & (ShiftKey | CtrlKey | SecondPress)) && tool->IsSelected(hit.target)
        && (tool->GetSelectedCount() > 1 || withSection))
        return tool->AddToSelection(hit.target, true);
    return S_FALSE;
}

/// People go on with the sounds of the slide, where they lie.
void KVynMouseSelectHandle::selectSounds()
{
    IKVynView *editing = host().window->GetPaneByKind(SlideView);
    drawing::ShapeTreeControl *shapes = editing ? editing->GetShownShapeTreeControl() : nullptr;
    zbase::tv_stdptr<IUnknown> shown;
    // Does nothing if the window has no slide pane, or if that pane shows something other than a
    // slide, such as a master.
    if (!shapes || !shapes->getSelection() || FAILED(editing->GetShownSlide(shown.put())))
        return;
    const auto slide = zbase::queryInterface<ISlide>(shown.get());
    std::vector<IKShape *> sounds;
    if (!slide || FAILED(slide->collectSounds(sounds)))
        return;
    editing->ActivatePane();
    int option = ReplaceSelection;
    // The first visible sound replaces the selection and the rest are added. Hidden ones don't use
    // up the replacing, so if all are hidden the old selection stays.
    for (IKShape *sound : sounds) {
        drawing::AbstractShape *shape = drawing::shapeOf(sound);
        if (shape && !shape->isHidden())
            shapes->getSelection()->selectModel(shape, std::exchange(option, int(AddToSelection)));
    }
    editing->InvalidateRect(nullptr);
}

/// From the overview to the slide itself, from a slide to the show; headers open and close.
HRESULT KVynMouseSelectHandle::doubleClick(const PaneHit &hit)
{
    if (hit.part == PaneHit::SectionHeader)
        toggleSection(hit.section);
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(host().window);
    // Without a window of this type, a double click in the sorter ends as S_FALSE.
    if (hit.part == PaneHit::OnSlide && host().pane->GetPaneKind() == SorterView && window)
        return window->put_ViewType(ViewType::Normal);
    if (hit.part == PaneHit::OnSlide && host().pane->GetPaneKind() == ThumbnailsView)
        return host().presentationInfo->StartSlideShow(hit.target);
    return S_FALSE;
}
