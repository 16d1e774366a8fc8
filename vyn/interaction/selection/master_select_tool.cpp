/*
 * Keeps the selection in a list where each master is followed by its layouts, and inserts,
 * deletes, drags and pastes in it. Places in this list count from 1 for callers but from 0 in
 * KCoreMasterBaseVisitor, hence the many +1 and -1. The tool itself has no state but the host:
 * what is selected and what is shown live in the document's selection. Methods that change the
 * designs do so inside a KTransToolGuard and set done on success. They select afterwards, because
 * places may have shifted by then.
 */
#include "vyn/interaction/selection/master_select_tool.h"

#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/interaction/control/handler_chain.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"

#include <algorithm>

// Names of the undo steps. Pasting goes under the name of dragging, too.
static const NamedText kInsertLayout { "Insert Layout" };
static const NamedText kDragAndDrop { "Drag-and-Drop" };
static const NamedText kDelete { "Delete Slide" };

int KVynMasterSelectTool::GetItemCount()
{
    return KCoreMasterBaseVisitor(m_host.presentation).getAllMasterBaseCount();
}

int KVynMasterSelectTool::GetCurrentIndex()
{
    // 0 means that nothing is shown, so test the result before taking 1 from it.
    IMasterBase *shown = m_host.selection()->getDisplayedGeneralMaster();
    return shown ? KCoreMasterBaseVisitor(m_host.presentation).getMasterBaseIndex(shown) + 1 : 0;
}

std::vector<int> KVynMasterSelectTool::GetSelected()
{
    const std::vector<IMasterBase *> all = KCoreMasterBaseVisitor(m_host.presentation).masterBases();
    SlideContainerSelection *selection = m_host.selection()->getActiveSlideContainerSelection();
    std::vector<int> selected;
    // Without an active selection the list is empty. Selected slides that are neither masters nor
    // layouts of this presentation are passed over.
    for (SlideLayer *slide : selection ? selection->getSelectedSlides() : std::vector<SlideLayer *>()) {
        const auto found = std::find(all.begin(), all.end(), slide->getSlide());
        if (found != all.end())
            selected.push_back(int(found - all.begin()) + 1);
    }
    // The rising order matters: DeleteSelection walks it from the back, and drop hands masters and
    // layouts on in the order of the list.
    std::sort(selected.begin(), selected.end());
    return selected;
}

HRESULT KVynMasterSelectTool::AddToSelection(int index, bool alone)
{
    IMasterBase *master = KCoreMasterBaseVisitor(m_host.presentation).getMasterBase(index - 1);
    if (!master)
        return E_INVALIDARG;
    VynDocumentSelection *selection = m_host.selection();
    const KSelectionBatch batch(m_host.selectionEvents);
    m_host.leaveEquidistancePaste();
    // Without alone this is a toggle: a page that is already selected leaves the selection, and
    // what is shown stays as it is.
    if (!alone && IsSelected(index))
        return selection->removeGeneralMaster(master);
    if (alone)
        selection->clearSelectedGeneralMasterRange();
    const HRESULT result = selection->appendGeneralMaster(master);
    selection->setDisplayedGeneralMaster(master, 0);
    return result;
}

HRESULT KVynMasterSelectTool::ExtendSelection(int target, bool)
{
    const KCoreMasterBaseVisitor masters(m_host.presentation);
    // The shown page is the fixed end of the range. If there is none, the target is simply
    // selected.
    const int anchor = GetCurrentIndex();
    if (!anchor)
        return AddToSelection(target, true);
    const KSelectionBatch batch(m_host.selectionEvents);
    AddToSelection(anchor, true);
    const bool layouts = dynamic_cast<ISlideLayout *>(masters.getMasterBase(anchor - 1));
    const int direction = target < anchor ? -1 : 1;
    // Steps before it appends, as the anchor is selected already, and ends once the target itself
    // was handled. With anchor 2 and target 5 it visits 3, 4 and 5; pages of the other kind are
    // skipped. A target outside the list is cut to its first or last page.
    for (int i = anchor; i != qBound(1, target, GetItemCount()); ) {
        i += direction;
        IMasterBase *item = masters.getMasterBase(i - 1);
        if (bool(dynamic_cast<ISlideLayout *>(item)) == layouts)
            m_host.selection()->appendGeneralMaster(item);
    }
    return S_OK;
}

HRESULT KVynMasterSelectTool::SelectOnly(int index, int)
{
    IMasterBase *master =
        KCoreMasterBaseVisitor(m_host.presentation).getMasterBase(qBound(1, index, GetItemCount()) - 1);
    if (!master)
        return S_OK;
    const KSelectionBatch batch(m_host.selectionEvents);
    m_host.selection()->clearSelectedGeneralMasterRange();
    // The page is shown without being appended to the selection, which is how a gap behind it is
    // expressed. Index 0, the gap above the first page, also shows page 1, and only the last
    // argument tells the two apart.
    m_host.selection()->setDisplayedGeneralMaster(master, index ? 0 : 1);
    return S_OK;
}

// Only a zero in after counts here; the place itself comes from the page that is shown. So the
// shown page has to be set before the call.
HRESULT KVynMasterSelectTool::InsertNew(int after)
{
    if (!after)
        return S_FALSE; // layouts need a master above them
    IMasterBase *shown = m_host.selection()->getDisplayedGeneralMaster();
    auto *before = dynamic_cast<ISlideLayout *>(shown);
    auto *master = dynamic_cast<IMaster *>(before ? before->getFollowedSlide() : shown);
    if (!master)
        return E_FAIL;
    const KCoreMasterBaseVisitor masters(m_host.presentation);
    // Behind a shown layout comes its index + 1: behind the layout with index 2 that is 3. A
    // selected master gets the new layout behind all its others, at the layout count.
    const auto entry = masters.find(master);
    // Behind a master that isn't selected stands the insertion mark.
    const int place = before ? entry->getLayoutIndex(before) + 1 : GetSelectedCount() ? entry->getLayoutCount() : 0;
    zbase::tv_stdptr<ISlideLayout> layout;
    {
        KTransToolGuard step(m_host.undo, kInsertLayout);
        const HRESULT result = KVynObjectCreator::newDefaultSlideLayout(master, place, LayoutCustom, layout.put());
        if (FAILED(result))
            return result;
        step.done = 1;
    }
    // The list has grown, so a new visitor looks the layout up. The undo step is closed by then.
    return AddToSelection(KCoreMasterBaseVisitor(m_host.presentation).getMasterBaseIndex(layout.get()) + 1, true);
}

/// Slides look like it.
static bool isUsed(IPresentation *presentation, IMasterBase *master)
{
    int count = 0;
    presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        IMasterBase *layout = presentation->slides()->item(i)->getFollowedSlide();
        // A slide follows a layout, and the layout follows a master. One loop answers for both
        // kinds: a layout is used when a slide follows it, a master when a slide follows one of
        // its layouts.
        if (layout == master || (layout && layout->getFollowedSlide() == master))
            return true;
    }
    return false;
}

// What slides follow, and the last master, stay.
HRESULT KVynMasterSelectTool::DeleteSelection()
{
    if (!mayDo(m_host.document->getDocument(), RightEdit))
        return S_FALSE;
    // Taken before anything goes, so the selected places keep pointing to the same pages while the
    // list shrinks.
    const std::vector<IMasterBase *> all = KCoreMasterBaseVisitor(m_host.presentation).masterBases();
    const std::vector<int> selected = GetSelected();
    const KSelectionBatch batch(m_host.selectionEvents);
    bool deleted = false;
    {
        KTransToolGuard step(m_host.undo, kDelete);
        // From the back, so that layouts go before the master above them. With master 1 and its
        // layouts 2 and 3 selected, the order is 3, 2, 1.
        for (auto index = selected.rbegin(); index != selected.rend(); ++index) {
            IMasterBase *item = all[size_t(*index - 1)];
            int masters = 0;
            // Counted in each round, because an earlier round may have removed a master. This
            // keeps the last one even if all are selected.
            m_host.presentation->designs()->getCount(&masters);
            if (!isUsed(m_host.presentation, item) && (masters > 1 || !item->isSlideMaster()))
                deleted |= SUCCEEDED(m_host.presentation->designs()->removeDesign(item));
        }
        step.done = deleted;
    }
    // The page that moved up to the first selected place is selected next. If 4 and 5 of five
    // pages are gone, 4 is cut to 3. An empty selection never gets to front(), since nothing was
    // deleted.
    return deleted ? AddToSelection(qBound(1, selected.front(), GetItemCount()), true) : S_FALSE;
}

// ---- Dragging ----

/// Masters stand before one another: those before the gap keep their place.
static HRESULT dropMasters(IPresentation *presentation, const std::vector<IMaster *> &masters, int before, bool copies,
    std::vector<IMasterBase *> *dropped)
{
    IDesigns *designs = presentation->designs();
    // A gap, counted in masters before it: 0 is above the first one.
    int to = before;
    bool changed = false;
    for (IMaster *master : masters) {
        if (copies) {
            zbase::tv_stdptr<IMaster> copy;
            HRESULT hr = copyMaster(master, presentation, to++, copy.put());
            if (SUCCEEDED(hr))
                hr = giveUniqueDesignName(copy.get(), designName(master));
            if (FAILED(hr))
                return hr;
            dropped->push_back(copy.get());
            continue;
        }
        const int from = KCoreMasterBaseVisitor(presentation).getMasterIndex(master);
        // A master directly behind or directly before the gap is in place already. With the gap at
        // 3 that holds for the masters 3 and 2.
        if (from != to && from + 1 != to) {
            const HRESULT hr = designs->move(from, to);
            if (FAILED(hr))
                return hr;
            changed = true;
        }
        // Asked anew, as a master taken from above the gap shifts the others. Of A B C D, A and C
        // go to gap 3: first B C A D, where A has index 2 and the gap is 3 again, then B A C D. So
        // the dragged ones keep their order.
        to = KCoreMasterBaseVisitor(presentation).getMasterIndex(master) + 1;
        dropped->push_back(master);
    }
    // S_FALSE says that all masters stood where they were dropped; drop then neither sets done nor
    // selects.
    return changed || copies ? S_OK : S_FALSE;
}

/// place: among the layouts of the master.
static HRESULT dropLayoutsAt(
    const std::vector<ISlideLayout *> &layouts, IMaster *master, int place, bool copies, std::vector<IMasterBase *> *dropped)
{
    // The gap is remembered by the layout above it, not by number, since numbers shift with each
    // move. Null stands for the top of the master.
    ISlideLayout *after = place ? master->followLayout(place - 1) : nullptr;
    for (ISlideLayout *layout : layouts) {
        zbase::tv_stdptr<ISlideLayout> moved(layout);
        if (copies) {
            const HRESULT made = DuplicateLayout(master, layout, moved.put());
            if (FAILED(made))
                return made;
        }
        // Counted anew, since a layout of the same master leaves a gap.
        int to = 0;
        // Ends one past the layout above the gap, or at 0 if there is none. Of A B C D, A and B go
        // to place 3, behind C: A gets 3, giving B C A D, then B gets 3 behind A, giving C A B D.
        while (after && to < master->followLayoutCount() && master->followLayout(to++) != after) { }
        // A layout can't go behind itself: dropped right below its own place it stays, and the
        // next one follows it.
        const HRESULT hr = moved.get() == after ? S_OK : moveLayout(moved.get(), master, to);
        if (FAILED(hr))
            return hr;
        after = moved.get();
        dropped->push_back(after);
    }
    return layouts.empty() ? S_FALSE : S_OK;
}

KVynMasterSelectTool::Gap KVynMasterSelectTool::gapBehind(int pages) const
{
    const std::vector<IMasterBase *> all = KCoreMasterBaseVisitor(m_host.presentation).masterBases();
    Gap gap;
    // Each master sets the count of layouts back to 0. In master, layout, layout, master, layout,
    // a gap behind 3 pages gives 1 master and 2 layouts, behind 4 pages 2 and 0.
    for (int i = 0; i < qMin(pages, int(all.size())); ++i) {
        const bool isMaster = dynamic_cast<IMaster *>(all[size_t(i)]);
        gap.masters += isMaster;
        gap.layouts = isMaster ? 0 : gap.layouts + 1;
    }
    return gap;
}

HRESULT KVynMasterSelectTool::drop(int pagesBefore, bool copies)
{
    const std::vector<IMasterBase *> all = KCoreMasterBaseVisitor(m_host.presentation).masterBases();
    std::vector<IMaster *> masters;
    std::vector<ISlideLayout *> layouts;
    for (const int index : GetSelected()) {
        if (auto *master = dynamic_cast<IMaster *>(all[size_t(index - 1)]))
            masters.push_back(master);
        else if (auto *layout = dynamic_cast<ISlideLayout *>(all[size_t(index - 1)]))
            layouts.push_back(layout);
    }
    const auto [mastersBefore, place] = gapBehind(pagesBefore);
    std::vector<IMasterBase *> dropped;
    const KSelectionBatch batch(m_host.selectionEvents);
    HRESULT hr = S_FALSE;
    {
        KTransToolGuard step(m_host.undo, kDragAndDrop);
        // Masters win: if one is selected, the selected layouts aren't dropped on their own. A
        // master dropped among layouts lands behind the whole group, as only the masters before
        // the gap count. Layouts dropped above the first master are refused with S_FALSE.
        if (!masters.empty())
            hr = dropMasters(m_host.presentation, masters, mastersBefore, copies, &dropped);
        else if (mastersBefore)
            hr = dropLayoutsAt(layouts, m_host.presentation->designs()->masterItem(mastersBefore - 1), place, copies, &dropped);
        step.done = hr == S_OK;
    }
    // The first page replaces the old selection and the others join it. Each place is looked up
    // only now, after all the moves.
    for (size_t i = 0; hr == S_OK && i < dropped.size(); ++i)
        AddToSelection(KCoreMasterBaseVisitor(m_host.presentation).getMasterBaseIndex(dropped[i]) + 1, i == 0);
    return hr;
}

// ---- From window to window ----

std::vector<ISlideBase *> KVynMasterSelectTool::GetSelectedPages()
{
    const std::vector<IMasterBase *> all = KCoreMasterBaseVisitor(m_host.presentation).masterBases();
    std::vector<ISlideBase *> pages;
    for (const int index : GetSelected())
        pages.push_back(all[size_t(index - 1)]);
    return pages;
}

bool KVynMasterSelectTool::CanPaste(const QMimeData *data)
{
    const ViewTools::PageKind kind = ViewTools::get().pagesIn(data);
    return kind == ViewTools::Masters || kind == ViewTools::Layouts;
}

HRESULT KVynMasterSelectTool::Paste(const QMimeData *data, int pagesBefore, int)
{
    const ViewTools &tools = ViewTools::get();
    const bool areMasters = tools.pagesIn(data) == ViewTools::Masters;
    // Above the first master both counts are 0. Masters can go there; layouts go to the top of the
    // first master instead, which is why the index below is kept from becoming -1.
    const auto [masters, layouts] = gapBehind(pagesBefore);
    IDesigns *designs = m_host.presentation->designs();
    // Layouts need a master above them.
    IMaster *above = designs->masterItem(qMax(masters - 1, 0));
    int count = 0;
    {
        KTransToolGuard step(m_host.undo, kDragAndDrop);
        const HRESULT hr = areMasters ? tools.pasteMastersFromPackage(data, m_host.presentation, masters, &count)
                                      : tools.pasteLayoutsFromPackage(data, above, layouts, &count);
        if (FAILED(hr))
            return hr;
        // Nobody uses them yet, but somebody wanted them.
        for (int i = 0; areMasters && i < count; ++i)
            designs->masterItem(masters + i)->design()->setPreserved(1);
        step.done = 1;
    }
    const KCoreMasterBaseVisitor all(m_host.presentation);
    // What was pasted lies in one run from the gap on, so the gap and the count are enough to find
    // it again.
    for (int i = 0; i < count; ++i) {
        IMasterBase *added = areMasters ? static_cast<IMasterBase *>(designs->masterItem(masters + i)) : above->followLayout(layouts + i);
        AddToSelection(all.getMasterBaseIndex(added) + 1, i == 0);
    }
    return S_OK;
}
