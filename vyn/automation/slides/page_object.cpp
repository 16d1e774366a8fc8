/*
 * These helpers back the automation objects of all kinds of pages. PageRef remembers the model of
 * a page and finds the page again on every call, so that a removed page is noticed. The functions
 * for selection and view work on the document's active window, which they reach through
 * activeSelection or DocumentWindow, and selecting fails without one. The rest hand over shapes,
 * names, backgrounds, formats and clipboard copies. showMasters has to switch the view before it
 * calls selectPages, which refuses masters in any other view.
 */
#include "vyn/automation/slides/page_object.h"

#include "core/base/strings.h"
#include "core/layer/document.h"
#include "core/runtime/log.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/interaction/painter/slide_format.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

// The model of the slide layer is kept, not the page. A null page gives an empty reference, for
// which get() and document() return null.
PageRef::PageRef(ISlideBase *page)
    : m_model(page ? static_cast<AbstractModel *>(page->getSlideLayer()) : nullptr)
{
}

ISlideBase *PageRef::get() const
{
    // The document is asked for first: a page taken out of it counts as gone although m_model is
    // still set.
    return document() ? getSlideBase(m_model.get()) : nullptr;
}

/// Null when nobody sees the document.
static zbase::tv_stdptr<IKSelectionInfo> activeSelection(IKDocument *document)
{
    const auto window =
        zbase::queryInterface<vynoldapi::DocumentWindow>(document ? document->GetActiveDocumentWindow() : nullptr);
    zbase::tv_stdptr<vynoldapi::Selection> selection;
    // Without a window the selection stays null, and so does the result; callers test for that.
    if (window)
        window->get_Selection(selection.put());
    return zbase::queryInterface<IKSelectionInfo>(selection.get());
}

ItemState stateOfPages(IKDocument *document, const std::vector<ISlideBase *> &pages)
{
    // Without a window the keys are still filled in, but no page is marked active or selected.
    const auto info = activeSelection(document);
    zbase::tv_stdptr<ISlide> slide;
    zbase::tv_stdptr<IMasterBase> master;
    std::vector<ISlideBase *> selected;
    if (info) {
        info->GetDisplayedSlide(slide.put());
        info->GetDisplayedMaster(master.put());
        // Slides and masters go into one list of base pointers, so that the pages can be compared
        // with both at once.
        for (ISlide *one : info->GetSelectedSlides())
            selected.push_back(one);
        for (IMasterBase *one : info->GetSelectedMasters())
            selected.push_back(one);
    }
    ItemState state;
    for (ISlideBase *page : pages) {
        // Without the test for null, a null page would match whichever of slide and master is
        // empty. The size of keys is the position of this page, because the page is appended last:
        // for the third page it is 2.
        if (page && (page == slide.get() || page == master.get()))
            state.active = state.keys.size();
        if (std::count(selected.begin(), selected.end(), page))
            state.selected.append(state.keys.size());
        state.keys.append(page);
    }
    return state;
}

HRESULT selectPages(const std::vector<ISlideBase *> &pages)
{
    // The first page decides on the document and on whether masters are wanted, so the pages must
    // be of one kind and from one document.
    const auto info = activeSelection(pages.empty() ? nullptr : PageRef(pages.front()).document());
    // A window that shows slides would show nothing any more.
    const bool wantsMasters = !pages.empty() && dynamic_cast<IMasterBase *>(pages.front());
    if (!info || (wantsMasters && info->GetContainerKind() != IKSelectionInfo::MasterContainerShown))
        return E_FAIL;
    // The batch has to stay in scope until the loop is done, as it spans all the single
    // selections.
    const KSelectionBatch batch(zbase::queryInterface<ISelectionEventHost>(info.get()).get());
    // The last one that is selected is shown, which should be the first.
    HRESULT hr = S_OK;
    // The index is tested before it is lowered, so three pages are visited as 2, 1, 0, and an
    // empty list not at all.
    for (size_t i = pages.size(); i-- && SUCCEEDED(hr);) {
        // Only the first call, for the last page, passes 0 and replaces the old selection; the
        // others add to it. For A, B, C that is C with 0, then B and A with 1.
        const int add = i + 1 < pages.size();
        auto *notes = dynamic_cast<INotesPage *>(pages[i]);
        if (auto *master = dynamic_cast<IMasterBase *>(pages[i]))
            hr = info->SelectMaster(master, add);
        else
            hr = info->SelectSlide(notes ? notes->slide() : dynamic_cast<ISlide *>(pages[i]), add);
    }
    return hr;
}

HRESULT applyPickedUpFormat(const PageRefs &pages)
{
    std::vector<ISlideBase *> existing;
    for (const PageRef &page : pages) {
        // Pages that are gone are skipped; the call fails for want of pages only when none is
        // left.
        if (page.get())
            existing.push_back(page.get());
    }
    IKDocument *document = existing.empty() ? nullptr : documentOf(existing.front()->getShapeTree());
    const HRESULT hr = document ? pasteSlideFormat(existing, document->GetTextTransactionTool()) : E_FAIL;
    // S_FALSE counts as success for SUCCEEDED, so it is turned into E_FAIL to let the caller
    // notice.
    return hr == S_FALSE ? E_FAIL : hr;
}

HRESULT showMasters(const std::vector<ISlideBase *> &pages)
{
    IKDocument *document = pages.empty() ? nullptr : PageRef(pages.front()).document();
    const auto window = zbase::queryInterface<vynoldapi::DocumentWindow>(document ? document->GetActiveDocumentWindow() : nullptr);
    int32_t now = ViewType::None;
    if (!window || FAILED(window->get_ViewType(&now)))
        return E_FAIL;
    // The front page exists here: an empty list has no document and thus no window, and has
    // returned above.
    const bool isOfNotes = dynamic_cast<INotesMaster *>(pages.front()), isOfHandouts = dynamic_cast<IHandoutMaster *>(pages.front());
    const int wanted = isOfNotes ? ViewType::NotesMaster : isOfHandouts ? ViewType::HandoutMaster : ViewType::SlideMaster;
    // The view is set only when it differs from the wanted one.
    const HRESULT hr = now == wanted ? S_OK : window->put_ViewType(wanted);
    // For notes and handout masters the view is enough; slide masters and layouts are selected in
    // it as well.
    return FAILED(hr) || isOfNotes || isOfHandouts ? hr : selectPages(pages);
}

HRESULT copyPages(const std::vector<ISlideBase *> &pages)
{
    // The document of the first page stands for all of them, so the list must not mix
    // presentations.
    return pages.empty() ? E_FAIL : copyOut(documentOf(pages.front()->getShapeTree()), vynMimeData::copyOfPages(pages));
}

HRESULT getPageShapes(IKCoreObject *parent, const PageRef &page, vynoldapi::Shapes **out)
{
    ISlideBase *own = page.get();
    return own ? createShapes(parent, own->getShapeTree(), out) : E_FAIL;
}

HRESULT getPageName(const PageRef &page, BSTR *result)
{
    ISlideBase *own = page.get();
    const WCHAR *name = nullptr;
    if (!result || !own)
        return result ? E_FAIL : E_INVALIDARG;
    // A page without a name gives an empty string instead of null. The caller owns the string and
    // frees it with SysFreeString.
    own->getName(&name);
    *result = SysAllocString(name ? name : u"");
    return S_OK;
}

HRESULT createBackgroundRange(IKCoreObject *parent, const PageRefs &pages, vynoldapi::ShapeRange **out)
{
    QList<drawing::AbstractShape *> backgrounds;
    for (const PageRef &page : pages) {
        ISlideBase *own = page.get();
        VynBackground *background = own ? own->getEffectiveBackground() : nullptr;
        // One page that is gone or has no background fails the whole range, unlike in
        // applyPickedUpFormat.
        if (!background)
            return E_FAIL;
        // Pages that follow the same master can share a background, which must be in the range
        // only once: three such slides give a range of one shape.
        if (!backgrounds.contains(background))
            backgrounds.append(background);
    }
    // Only an empty list of pages gets here without a background.
    return backgrounds.isEmpty() ? E_FAIL : createShapeRangeObject(parent, rangeOf(backgrounds).get(), out);
}

