/*
 * Turns keys into selection, movement and editing of pages, both in lists of pages and in the pane
 * that shows a single one; m_edits tells the two apart and is true for lists. Arrow and paging
 * keys end in one target number that is given to the selection tool, with a separate path where
 * section headers lie between the slides. Enter and typed characters lead on into text, tables or
 * new slides. Page and section numbers count from 1, and 0 stands for none.
 */
#include "vyn/interaction/selection/keyboard_selection.h"

#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/share_info.h"
#include "core/layer/view.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/interaction/selection/mouse_selection.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/panes/pane.h"

#include <algorithm>

HRESULT KVynKeyboardSelectHandle::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (event != KeyDown || !m_control->selectTool())
        return NotHandled;
    // Where meansPages() says no, the keys fall through to NotHandled, so that they remain free
    // for the selected shapes.
    if ((shift & (CtrlKey | ShiftKey)) == (CtrlKey | ShiftKey) && (key == 'C' || key == 'V') && meansPages())
        return key == 'C' ? copyFormat() : pasteSlideFormat(m_control->selectTool()->GetSelectedPages(), host().undo);
    // With Shift, to the very beginning or end.
    if (m_edits && shift & CtrlKey && !(shift & AltKey) && (key == KeyUpArrow || key == KeyDownArrow)) {
        // As many steps as there are pages always reach past the end; moveSlides() cuts that down
        // to the last possible place.
        const int steps = shift & ShiftKey ? m_control->selectTool()->GetItemCount() : 1;
        return moveSlides(key == KeyUpArrow ? -steps : steps);
    }
    // A pane with one page selects no range.
    const bool extend = (shift & ShiftKey) && m_edits;
    switch (key) {
    case KeyPageUp:
    case KeyUpArrow: return moveByRow(false, extend);
    case KeyPageDown:
    case KeyDownArrow: return moveByRow(true, extend);
    case KeyLeft: return moveSideways(false, extend);
    case KeyRight: return moveSideways(true, extend);
    case KeyHome: return moveToEnd(false, extend);
    case KeyEnd: return moveToEnd(true, extend);
    case KeyBackspace:
    case KeyDelete: return m_edits ? m_control->selectTool()->DeleteSelection() : NotHandled;
    case KeyEnter: return shift & CtrlKey ? goOn() : enter();
    case KeyF2: return m_edits ? NotHandled : enter();
    // Tab is left alone in lists; in a pane with one page it enters the shapes, with Shift from
    // the front.
    case KeyTab: return m_edits ? S_FALSE : selectShape(shift & ShiftKey);
    case KeyMenu: return showMenu();
    case KeyEscape:
        if (GlobalFilterMgr *tools = layerControl()->getGlobalFilterMgr()) {
            tools->deActive(SharePainters);
            tools->deActive(ShareDrawingTools);
        }
        break; // others end something, too
    }
    return NotHandled;
}

bool KVynKeyboardSelectHandle::meansPages() const
{
    // A list is always about pages. The editing pane is only while no shape is selected on its
    // slide.
    VynSlideControl *slide = m_edits ? nullptr : host().document->getActiveSlideControl();
    return m_edits || (slide && slide->getShapeTreeControl()->selectedShapes().isEmpty());
}

HRESULT KVynKeyboardSelectHandle::copyFormat()
{
    const std::vector<ISlideBase *> pages = m_control->selectTool()->GetSelectedPages();
    // Of several selected pages, the first lends its format.
    if (!pages.empty())
        copySlideFormat(pages.front());
    return S_OK;
}

/// Past so many others.
HRESULT KVynKeyboardSelectHandle::moveSlides(int places)
{
    IVynSelectTool *tool = m_control->selectTool();
    if (!tool->GetSelectedCount() || host().pane->GetPaneKind() == MasterThumbnailsView)
        return NotHandled;
    // Counts the pages that will stand before the moved ones. With page 5 selected, one place up
    // gives 5 - 1 - 1 = 3, just behind page 3; one place down gives 6, just behind page 6.
    const int before = places < 0 ? tool->GetFirstSelectedIndex() - 1 + places : tool->GetLastSelectedIndex() + places;
    const int to = qBound(0, before, tool->GetItemCount());
    // Next to those that it passes.
    const KSectionRanges ranges(host().presentation);
    // The page that was passed lends its section: going up from 5 that is page 3 + 1 = 4, going
    // down it is page 6.
    return tool->MoveSelection(to, ranges.sectionOf(places < 0 ? to + 1 : to));
}

// ---- From page to page ----

HRESULT KVynKeyboardSelectHandle::move(bool forward, int step, bool extend)
{
    IVynSelectTool *tool = m_control->selectTool();
    const int direction = forward ? 1 : -1;
    int from = tool->GetCurrentIndex();
    if (extend) {
        // The end that moves is the one that doesn't hold the current page.
        const int first = tool->GetFirstSelectedIndex(), last = tool->GetLastSelectedIndex();
        // With pages 3 to 6 selected and going forward, near is 6 and far is 3. If 3 is current,
        // the end at 6 moves and the target is 7; if 6 is current, the end at 3 moves and the
        // target is 4.
        const int near = forward ? last : first, far = forward ? first : last;
        from = near == from ? far : near;
    } else {
        SlideContainerSelection *selection = host().selection()->getActiveSlideContainerSelection();
        if (selection && selection->getSeparatorPos())
            from = 0; // the insertion mark stands before all pages
        else if (!forward && from && !tool->IsSelected(from))
            --step; // it stands behind this one
    }
    // Going back by one from a mark behind page 4 leaves a step of 0, so page 4 itself becomes the
    // target.
    int target = from + direction * step;
    IPaneService *pane = host().pane->GetPaneAgent();
    if (extend && step > 1 && pane && pane->HasSectionsShown()) {
        // Rows begin anew with each section: first comes its slide next to the border.
        const KSectionRanges ranges(host().presentation);
        // For a section with slides 4 to 8, first is 4 and behind is 9. In four columns, going
        // down from 7 would give 11; it becomes 9, the first slide of the next section. Going up
        // from 5 would give 1 and becomes 3.
        const int section = ranges.sectionOf(from), first = ranges.firstSlide(section), behind = first + ranges.size(section);
        if (target < first || target >= behind)
            target = forward ? behind : first - 1;
    }
    // At either end the key counts as handled and the selection stays.
    if (target < 1 || target > tool->GetItemCount())
        return S_OK;
    return extend ? tool->ExtendSelection(target, false) : tool->AddToSelection(target, true);
}

HRESULT KVynKeyboardSelectHandle::moveByRow(bool forward, bool extend)
{
    IPaneService *pane = host().pane->GetPaneAgent();
    // Up and down go by a whole row in lists, by one page elsewhere. At least 1, since
    // moveThroughSections() divides by it.
    const int columns = m_edits && pane ? qMax(1, pane->GetColumnCount()) : 1;
    // A range holds no headers, so with Shift the plain move is used, which minds the section
    // borders itself.
    if (m_edits && !extend && pane && pane->HasSectionsShown())
        return moveThroughSections(forward, columns);
    return move(forward, columns, extend);
}

// Walks slides and section headers as one column of rows. Either a header or a slide is current,
// and each case has its own way up and down.
HRESULT KVynKeyboardSelectHandle::moveThroughSections(bool forward, int columns)
{
    IVynSelectTool *tool = m_control->selectTool();
    IKSectionsStateInfo *state = host().sections;
    const KSectionRanges ranges(host().presentation);
    // An empty section is passed like a collapsed one, from header to header.
    const auto isOpen = [&](int section) { return ranges.size(section) && state->IsSectionExpanded(section); };
    // Beyond the first or last section there is no header, and the key does nothing.
    const auto selectHeader = [&](int section) {
        return section >= 1 && section <= ranges.count() ? tool->SelectSection(section) : S_OK;
    };
    const int header = state->GetCurrentSectionIndex(), current = tool->GetCurrentIndex();
    if (header && forward)
        return isOpen(header) ? tool->AddToSelection(ranges.firstSlide(header), true) : selectHeader(header + 1);
    // Going up from a header leads to the last slide of the section above, which is the one before
    // this section's first, or to that section's header if it isn't open.
    if (header)
        return isOpen(header - 1) ? tool->AddToSelection(ranges.firstSlide(header) - 1, true)
                                  : selectHeader(header - 1);

    const int section = ranges.sectionOf(current), first = ranges.firstSlide(section), size = ranges.size(section);
    // Rows count from 0 within the section. With slides 6 to 15 in four columns, slide 12 is in
    // row 6 / 4 = 1 and the last row is 9 / 4 = 2.
    const int row = (current - first) / columns, lastRow = (size - 1) / columns;
    // From the first row up comes the section's own header.
    if (!forward)
        return row ? move(false, columns, false) : selectHeader(section);
    if (row == lastRow)
        return selectHeader(section + 1);
    // The last row may be shorter. With slides 6 to 15 in four columns, 10 goes down to 14, but 13
    // would reach 17, which is outside, so the selection stays.
    return current + columns < first + size ? move(true, columns, false) : S_OK;
}

HRESULT KVynKeyboardSelectHandle::moveSideways(bool forward, bool extend)
{
    const int header = m_edits && host().sections ? host().sections->GetCurrentSectionIndex() : 0;
    // On a section header, right expands and left collapses; otherwise both move by one page.
    return header ? host().sections->SetSectionExpanded(header, forward) : move(forward, 1, extend);
}

HRESULT KVynKeyboardSelectHandle::moveToEnd(bool last, bool extend)
{
    IVynSelectTool *tool = m_control->selectTool();
    const int target = last ? tool->GetItemCount() : 1;
    return extend ? tool->ExtendSelection(target, false) : tool->AddToSelection(target, true);
}

// ---- Other keys ----

static bool writeInTable(drawing::ShapeTreeControl *shapes)
{
    // Needs an editable slide with an active table. The result tells callers whether there was
    // one, so that they can leave the key to others.
    objtable::VynObjTableControl *table = shapes && shapes->canEdit() ? objtable::activeTable(shapes) : nullptr;
    if (table)
        table->startWriting();
    return table;
}

// What Enter does depends on the pane: the sorter opens the normal view, a single page starts
// writing in its active table, and a list adds a page.
HRESULT KVynKeyboardSelectHandle::enter()
{
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(host().window);
    if (host().pane->GetPaneKind() == SorterView && window)
        return window->put_ViewType(ViewType::Normal);
    if (!m_edits) {
        VynSlideControl *slide = host().document->getActiveSlideControl();
        return slide && writeInTable(slide->getShapeTreeControl()) ? S_OK : HRESULT(NotHandled);
    }
    IVynSelectTool *tool = m_control->selectTool();
    // Behind the current page if one is selected, else at the insertion mark. Sections are only
    // passed on for slides, not for masters.
    if (tool->GetSelectedCount())
        return tool->InsertNew(tool->GetCurrentIndex());
    const bool areSlides = host().pane->GetPaneKind() != MasterThumbnailsView;
    return tool->InsertNew(insertPosFromMarker(host().presentation,
        host().selection()->getActiveSlideContainerSelection(), areSlides ? host().sections : nullptr));
}

// The shape becomes the only selected one even if it has no text to write in. The result is asked
// of the text itself, as entering may have failed.
static bool startWriting(drawing::ShapeTreeControl *shapes, VynIndividualShape *shape)
{
    shapes->getSelection()->selectModel(shape, ReplaceSelection);
    drawing::ShapeVisual *visual = shapes->visualOf(shape);
    drawing::AbstractTextframeVisual *text = visual ? visual->textFrameVisual() : nullptr;
    if (text)
        text->enterTextEditState();
    return text && text->isTextEditState();
}

// Ctrl+Enter steps from one placeholder to the next and, behind the last, adds a slide.
HRESULT KVynKeyboardSelectHandle::goOn()
{
    VynSlideControl *slide = host().document->getActiveSlideControl();
    drawing::ShapeTreeControl *shapes = slide ? slide->getShapeTreeControl() : nullptr;
    if (m_edits || !shapes || m_control->selectTool()->GetSelectedCount() > 1)
        return S_FALSE;
    const QList<drawing::AbstractShape *> selected = shapes->selectedShapes();
    // Some layouts have their title in front of all others, so that it comes last.
    std::vector<VynIndividualShape *> placeholders = slidePlaceholders(slide->slideLayer()->getSlide());
    // Stable, so that the placeholders behind the titles keep their order.
    std::stable_partition(placeholders.begin(), placeholders.end(), isOutlineTitle);
    // With nothing selected, the search may stop at the very first placeholder.
    bool isBehind = selected.isEmpty();
    for (VynIndividualShape *shape : placeholders) {
        if (isBehind && !isHeaderFooterType(shape->placeholderType()) && shape->textFrame() && startWriting(shapes, shape))
            return S_OK;
        // Set after the test above, so that the selected shape isn't chosen again. If it is no
        // placeholder, this never becomes true and the loop finds nothing.
        isBehind |= !selected.isEmpty() && shape == selected.last();
    }
    return host().pane->GetPaneKind() == SlideView
        ? m_control->selectTool()->InsertNew(m_control->selectTool()->GetCurrentIndex())
        : S_FALSE;
}

/// Whoever has just added a slide in the list writes its title next.
HRESULT KVynKeyboardSelectHandle::writeTitleOfSelected(ULONG character)
{
    // Only for a single selected slide in the thumbnails list, and only if its window has an
    // editing pane to write in.
    const bool isList = host().window && host().pane->GetPaneKind() == ThumbnailsView;
    IKVynView *editing = isList && m_control->selectTool()->GetSelectedCount() == 1 ? host().window->GetPaneByKind(SlideView) : nullptr;
    drawing::ShapeTreeControl *shapes = editing ? editing->GetShownShapeTreeControl() : nullptr;
    ISlideBase *slide = shapes && shapes->canEdit() ? getSlideBase(shapes->getShapeTree()) : nullptr;
    // Only the first title counts, since each path through the body returns. An existing text is
    // left untouched.
    for (VynIndividualShape *shape : slide ? titlesOf(slide) : std::vector<VynIndividualShape *>()) {
        if (!shape->textFrame() || shape->textFrame()->hasText())
            return NotHandled;
        // The pane is activated before writing starts. The character that set this off is then
        // passed on, so that it isn't lost from the title.
        editing->ActivatePane();
        return startWriting(shapes, shape) ? shape->textFrame()->getLayerControl(shapes->getContext())->onWideChar(character) : HRESULT(S_FALSE);
    }
    return NotHandled;
}

// Typing in a list goes to the title of the selected slide. In the editing pane an active table
// comes first; a selected shape gets the key by way of NotHandled, and only then is an empty title
// filled.
HRESULT KVynKeyboardSelectHandle::OnWideChar(ULONG character)
{
    constexpr ULONG Delete = 0x7F;
    if (m_edits && character >= ' ' && character != Delete)
        return writeTitleOfSelected(character);
    VynSlideControl *slide = host().document->getActiveSlideControl();
    drawing::ShapeTreeControl *shapes = slide ? slide->getShapeTreeControl() : nullptr;
    if (character < ' ' || character == Delete || m_edits || !shapes)
        return NotHandled;
    if (writeInTable(shapes))
        return objtable::activeTable(shapes)->onWideChar(character);
    if (!shapes->selectedShapes().isEmpty() || host().pane->GetPaneKind() != SlideView)
        return NotHandled;
    for (VynIndividualShape *shape : titlesOf(slide->slideLayer()->getSlide())) {
        if (!shape->textFrame() || shape->textFrame()->hasText() || !startWriting(shapes, shape))
            return S_FALSE;
        return shape->textFrame()->getLayerControl(slide->getContext())->onWideChar(character);
    }
    return NotHandled;
}

// Walks the children from the front or the back and takes the first that is neither hidden nor
// locked against selection. If there is none, the key still counts as handled.
static HRESULT selectFirstShape(const UilHostBinding &host, bool last)
{
    VynSlideControl *slide = host.document->getActiveSlideControl();
    drawing::ShapeTreeControl *shapes = slide ? slide->getShapeTreeControl() : nullptr;
    const int count = shapes ? shapes->getShapeTree()->childCount() : 0;
    for (int i = 0; i < count; ++i) {
        // With three children, last visits 2, 1, 0.
        drawing::AbstractShape *shape = shapes->getShapeTree()->childAt(last ? count - 1 - i : i);
        if (shape->isHidden() || shape->testLock(drawing::LockSelect))
            continue;
        shapes->getSelection()->selectModel(shape, ReplaceSelection);
        host.leaveEquidistancePaste();
        return host.view->InvalidateRect(nullptr);
    }
    return S_OK;
}

HRESULT KVynKeyboardSelectHandle::selectShape(bool last)
{
    return selectFirstShape(host(), last);
}

HRESULT KVynKeyboardSelectHandle::showMenu()
{
    PaneHit hit;
    // With pages selected the menu is about a page, otherwise about the gap between pages.
    hit.part = m_control->selectTool()->GetSelectedCount() ? PaneHit::OnSlide : PaneHit::Gap;
    POINT corner { 10, 10 };
    if (IKViewportService *viewport = host().view->GetViewportService())
        viewport->DPtoLP(&corner, 1);
    // Over what it is about.
    zbase::tv_stdptr<IRenderInfo> places;
    QRectF page;
    // Each failure on the way keeps the corner near the pane's edge as the place for the menu.
    if (m_edits && hit.part == PaneHit::OnSlide && SUCCEEDED(host().pane->QueryService(iidOf<IRenderInfo>(), places.putVoid())) && places
        && SUCCEEDED(places->GetItemRect(m_control->selectTool()->GetCurrentIndex() - 1, &page)))
        corner = { int(page.center().x()), int(page.center().y()) };
    if (!m_edits)
        return showPopupMenu(host(), QStringLiteral("Slide Background Popup Menu"), corner.x, corner.y);
    return showPageMenu(host(), hit, corner.x, corner.y);
}

// Takes only Tab, and Shift+Tab for the shape at the other end; other keys pass on.
HRESULT KVynNotesKeyboardSelectHandle::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    return event == KeyDown && key == KeyTab ? selectFirstShape(host(), shift & ShiftKey) : NotHandled;
}
