/*
 * Builds the ranges of masters and layouts that scripts work with and carries out their operations
 * on the document. A range holds automation objects, not model pages, and asks them for their
 * model page at each call, so a page that has since been deleted simply yields none. Edits are
 * passed as lambdas through change(), which finds the document and hands both to apiCall, while
 * queries, Copy and Select go directly to the model. Delete and Cut afterwards drop the objects
 * whose pages are gone. Copying and duplicating first bring the pages into document order, whereas
 * moving layouts keeps the order of the range.
 */
#include "vyn/automation/slides/masters/master_ranges.h"

#include "core/base/strings.h"
#include "core/layer/document.h"
#include "core/runtime/texts.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"

#include <algorithm>

using zbase::tv_stdptr;

// Range is the class to create and Interface the type the caller asked for, so one body serves the
// three kinds of range. A null out is refused before anything is created, so no object is left
// without an owner.
template <class Range, class Interface>
static HRESULT createRange(IKCoreObject *parent, const std::vector<IMasterBase *> &pages, Interface **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *range = zbase::KComObject<Range>::create();
    range->init(parent, pages);
    *out = range;
    return S_OK;
}

// The narrowest kind that fits is chosen from the pages themselves. The tests for an empty list
// are needed because all_of is true for no elements: without them an empty list would become a
// KVMasterRange instead of a KVGeneralMasterRange.
HRESULT createMasterRange(
    IKCoreObject *parent, const std::vector<IMasterBase *> &pages, vynoldapi::GeneralMasterRange **out)
{
    const auto isMaster = [](IMasterBase *page) { return dynamic_cast<IMaster *>(page) != nullptr; };
    const auto isLayout = [](IMasterBase *page) { return dynamic_cast<ISlideLayout *>(page) != nullptr; };
    if (!pages.empty() && std::all_of(pages.begin(), pages.end(), isMaster))
        return createRange<KVMasterRange>(parent, pages, out);
    if (!pages.empty() && std::all_of(pages.begin(), pages.end(), isLayout))
        return createRange<KVCustomLayoutRange>(parent, pages, out);
    return createRange<KVGeneralMasterRange>(parent, pages, out);
}

// Two separate rules apply, depending on whether a slide master is among the pages. Without one,
// the list must not be empty and no page in it may be in use.
bool canDeleteSlideMasters(const std::vector<IMasterBase *> &pages)
{
    const auto masters = std::count_if(pages.begin(), pages.end(), [](IMasterBase *page) { return page->isSlideMaster() != 0; });
    if (!masters)
        return !pages.empty() && std::none_of(pages.begin(), pages.end(), [](IMasterBase *page) { return page->isUsed() != 0; });
    // The number of designs is the limit, since one master has to remain. With 3 designs, 2
    // masters may go but 3 may not; 1 master with 1 layout fails because 1 differs from the list
    // size of 2.
    int all = 0;
    pages.front()->getPresentation()->designs()->getCount(&all);
    return masters == int(pages.size()) && masters < all; // both kinds at once are no selection to delete
}

// ---- All ranges ----

template <class Interface>
void KApiMasterRangeBase<Interface>::init(IKCoreObject *parent, const std::vector<IMasterBase *> &pages)
{
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    // The page objects get the presentation as parent, not this range. A page whose object cannot
    // be created is left out, so the range can be shorter than the list, and a layout that fails
    // is not tried as a master.
    for (IMasterBase *page : pages) {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::CustomLayout> layout;
        if (auto *own = dynamic_cast<ISlideLayout *>(page); own && SUCCEEDED(createCustomLayoutObject(parent, own, layout.put())))
            m_pages.emplace_back(layout.get());
        else if (!own && SUCCEEDED(createMasterObject(parent, page, master.put())))
            m_pages.emplace_back(master.get());
    }
}

// Numbers start at 1. Because the subtraction is unsigned, 0 wraps round to the largest value and
// fails the same test as a number past the end; lastItem relies on this for an empty range, where
// it asks for item 0. The caller receives a reference of its own.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Item(VARIANT index, Page **result)
{
    const uint32_t place = uint32_t(VariantArg(index).toLong()) - 1; // "2", too
    if (!result || place >= m_pages.size())
        return E_INVALIDARG;
    *result = tv_stdptr<Page>(m_pages[place]).detach();
    return S_OK;
}

// Fetches the page through Item, with the same numbering and errors, and then asks it for the more
// specific interface. On failure the result is left untouched.
template <class Interface> template <class T> HRESULT KApiMasterRangeBase<Interface>::itemAs(VARIANT index, T **result)
{
    tv_stdptr<Page> page;
    const HRESULT hr = result ? this->Item(index, page.put()) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = zbase::queryInterface<T>(page.get()).detach();
    return hr;
}

// Has one entry for each object in the range, in the same order, even where the page no longer
// exists. Callers that need living pages use existing() or existingAs().
template <class Interface> PageRefs KApiMasterRangeBase<Interface>::pages() const
{
    PageRefs pages;
    for (const auto &page : m_pages)
        pages.emplace_back(zbase::queryInterface<ISlideBase>(page.get()).get());
    return pages;
}

template <class Interface> std::vector<ISlideBase *> KApiMasterRangeBase<Interface>::existing() const
{
    return existingAs<ISlideBase>();
}

// Filters twice in one step: as<I>() yields null for a page that is gone and also for one of
// another kind. Asking for ISlideLayout in a mixed range therefore gives just its layouts. The
// pointers are plain ones, meant for use within the current call.
template <class Interface> template <class I> std::vector<I *> KApiMasterRangeBase<Interface>::existingAs() const
{
    std::vector<I *> found;
    for (const PageRef &page : pages()) {
        if (I *own = page.template as<I>())
            found.push_back(own);
    }
    return found;
}

// The document comes from the first page that still has one; it stays null if the range is empty
// or its pages are gone. The arguments are passed along beside the member name, so they should be
// the ones the script gave.
template <class Interface>
template <class Change, class... Arguments>
HRESULT KApiMasterRangeBase<Interface>::change(const ApiMember &member, Change &&change, const Arguments &...arguments)
{
    IKDocument *document = nullptr;
    for (const PageRef &page : pages())
        document = document ? document : page.document();
    return apiCall(this, document, member, change, arguments...);
}

// The renaming is left to the page object, so its own rules apply, such as a layout name having to
// be unique within its master. An empty range also answers S_OK.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::put_Name(BSTR value)
{
    if (m_pages.size() != 1)
        return S_OK;
    return change(
        { apiName(), "put_Name" }, [&] { return m_pages.front()->put_Name(value); }, value);
}

template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Select()
{
    return showMasters(existing());
}

/// As the document has them.
static std::vector<IMasterBase *> inOrder(std::vector<IMasterBase *> pages)
{
    if (!pages.empty()) {
        // The visitor numbers masters and layouts in one list and is built from the first page's
        // presentation, so the pages must belong to the same one.
        const KCoreMasterBaseVisitor all(pages.front()->getPresentation());
        std::sort(pages.begin(), pages.end(),
            [&](IMasterBase *a, IMasterBase *b) { return all.getMasterBaseIndex(a) < all.getMasterBaseIndex(b); });
    }
    return pages;
}

// The order in which pages were added to the range does not matter here, since they are copied as
// the document has them. If none exists any more the call fails.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Copy()
{
    const std::vector<IMasterBase *> pages = inOrder(existingAs<IMasterBase>());
    return pages.empty() ? E_FAIL : copyPages({ pages.begin(), pages.end() });
}

// The check covers the whole range before the first page goes, so a refusal leaves the document as
// it was. The list itself is not shortened here, because the loop is walking over it; Delete and
// Cut do that afterwards.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::deletePages()
{
    if (!canDelete())
        return E_FAIL;
    for (const auto &page : m_pages)
        page->Delete();
    return S_OK;
}

// An object whose page has been removed no longer answers for ISlideBase, and that is the sign
// used here. The remaining objects keep their order.
template <class Interface> void KApiMasterRangeBase<Interface>::purgeRemovedItems()
{
    const auto isGone = [](const tv_stdptr<Page> &page) { return !zbase::queryInterface<ISlideBase>(page.get()); };
    m_pages.erase(std::remove_if(m_pages.begin(), m_pages.end(), isGone), m_pages.end());
}

// An empty range gives S_FALSE without starting a change. In Cut the same case ends in E_FAIL,
// because Copy finds nothing.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Delete()
{
    const HRESULT hr = m_pages.empty() ? S_FALSE : change({ apiName(), "Delete" }, [&] { return deletePages(); });
    purgeRemovedItems();
    return hr;
}

template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Cut()
{
    // Copying has to come first, as the pages cannot be copied once deleted. If it fails, its
    // error is returned and nothing is deleted. Both happen inside one change.
    const HRESULT hr = change({ apiName(), "Cut", NamedText("Cut").text() }, [&] {
        const HRESULT copied = Copy();
        return SUCCEEDED(copied) ? deletePages() : copied;
    });
    purgeRemovedItems();
    return hr;
}

// Compares ids, not pointers, because page objects are made anew for whoever asks and two of them
// can stand for the same page. A null item, or one whose id cannot be read, counts as not found.
template <class Interface>
auto KApiMasterRangeBase<Interface>::find(Page *item) -> typename std::vector<tv_stdptr<Page>>::iterator
{
    int32_t wanted = 0;
    if (!item || FAILED(item->get_ID(&wanted)))
        return m_pages.end();
    return std::find_if(m_pages.begin(), m_pages.end(), [&](const auto &own) {
        int32_t id = 0;
        return SUCCEEDED(own->get_ID(&id)) && id == wanted;
    });
}

// Accepts a page only if it still exists, is of a kind this range takes, belongs to the same
// presentation and is not in the list yet. The takesLayouts and takesMasters overrides keep a
// MasterRange free of layouts and a CustomLayoutRange free of masters.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::addItem(Page *item)
{
    const auto page = zbase::queryInterface<ISlideBase>(item);
    const auto *own = dynamic_cast<KVPresentation *>(this->GetParent());
    const bool isOfKind = page && (dynamic_cast<ISlideLayout *>(page.get()) ? takesLayouts() : takesMasters());
    if (!isOfKind || !own || page->getPresentation() != own->coreDocument() || find(item) != m_pages.end())
        return E_INVALIDARG;
    m_pages.emplace_back(item);
    return S_OK;
}

// Affects the list alone; the page stays in the document.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::removeItem(Page *item)
{
    const auto place = find(item);
    if (place == m_pages.end())
        return E_INVALIDARG;
    m_pages.erase(place);
    return S_OK;
}

template <class Interface> HRESULT KApiMasterRangeBase<Interface>::removeAllItems()
{
    m_pages.clear();
    return S_OK;
}

template <class Interface> HRESULT KApiMasterRangeBase<Interface>::containsItem(Page *item, VARIANT_BOOL *result)
{
    // The minus turns true into -1, the value of VARIANT_TRUE.
    return answer(result, -(find(item) != m_pages.end()));
}

// Pages that are gone are left out, and the kind of range is chosen anew: a general range that
// holds only masters gives a MasterRange.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::cloneSorted(vynoldapi::GeneralMasterRange **result)
{
    return createMasterRange(this->GetParent(), inOrder(existingAs<IMasterBase>()), result);
}

/// Copies of masters bring their layouts along.
static HRESULT duplicateMasters(const std::vector<IMaster *> &masters, int position, std::vector<IMasterBase *> *copies)
{
    // The position moves on with each copy, so three masters duplicated at 2 land at 2, 3 and 4 in
    // their given order. A negative position is passed as -1 for each of them. The first failure
    // ends the loop.
    for (IMaster *master : masters) {
        tv_stdptr<IMaster> copy;
        HRESULT hr = copyMaster(master, master->getPresentation(), position < 0 ? -1 : position++, copy.put());
        if (SUCCEEDED(hr))
            hr = giveUniqueDesignName(copy.get(), designName(master));
        if (SUCCEEDED(hr))
            hr = copy->design()->setPreserved(1);
        if (FAILED(hr))
            return hr;
        copies->push_back(copy.get());
    }
    return S_OK;
}

// Each layout is first copied into the given master and then moved to its place. Counting the
// position up keeps the order: two layouts at 3 end up at 3 and 4. The layouts may come from a
// different master.
static HRESULT duplicateLayouts(
    const std::vector<ISlideLayout *> &layouts, IMaster *master, int position, std::vector<IMasterBase *> *copies)
{
    for (ISlideLayout *layout : layouts) {
        tv_stdptr<ISlideLayout> copy;
        HRESULT hr = DuplicateLayout(master, layout, copy.put());
        if (SUCCEEDED(hr))
            hr = moveLayout(copy.get(), master, position++);
        if (FAILED(hr))
            return hr;
        copies->push_back(copy.get());
    }
    return S_OK;
}

// Works on a sorted clone, so copies follow document order whatever the order of the range. If
// there are masters, only they are duplicated, since their layouts come along, and position
// applies to them. Layouts alone ignore position and go behind the last of them, into its master.
template <class Interface>
HRESULT KApiMasterRangeBase<Interface>::duplicateAt(int32_t position, vynoldapi::GeneralMasterRange **result)
{
    tv_stdptr<vynoldapi::GeneralMasterRange> sorted;
    cloneSorted(sorted.put());
    std::vector<IMaster *> masters;
    std::vector<ISlideLayout *> layouts;
    for (uint32_t i = 0; i < sorted->GetCount(); ++i) {
        const auto page = zbase::queryInterface<ISlideBase>(sorted->GetItem(i));
        if (auto *master = dynamic_cast<IMaster *>(page.get()))
            masters.push_back(master);
        else if (auto *layout = dynamic_cast<ISlideLayout *>(page.get()))
            layouts.push_back(layout);
    }
    std::vector<IMasterBase *> copies;
    const HRESULT hr = change(
        { apiName(), "duplicateAt", NamedText("Insert Duplicate Slide").text() },
        [&]() -> HRESULT {
            if (!masters.empty())
                return duplicateMasters(masters, position, &copies);
            auto *master = layouts.empty() ? nullptr : dynamic_cast<IMaster *>(layouts.back()->getFollowedSlide());
            int behind = 0;
            // The increment runs even on the comparison that matches, so behind ends one past the
            // layout found: for the layout at index 2 it becomes 3, the place directly after it.
            while (master && master->followLayout(behind++) != layouts.back()) { }
            return master ? duplicateLayouts(layouts, master, behind, &copies) : E_FAIL;
        },
        position);
    return SUCCEEDED(hr) && result ? createMasterRange(this->GetParent(), copies, result) : hr;
}

// Masters and layouts mixed are refused, as is an empty range. For layouts first stays 0, which
// has no effect because duplicateAt works out their place itself.
template <class Interface> HRESULT KApiMasterRangeBase<Interface>::Duplicate(vynoldapi::GeneralMasterRange **result)
{
    const std::vector<IMaster *> masters = existingAs<IMaster>();
    if (!result || m_pages.empty() || (!masters.empty() && !existingAs<ISlideLayout>().empty()))
        return result ? E_FAIL : E_INVALIDARG;
    int first = 0;
    if (!masters.empty()) {
        IDesigns *designs = masters.front()->getPresentation()->designs();
        // Finds the earliest design whose master is in the range. With designs A, B, C, D and a
        // range of D and B it stops at 1, so the copies go to 2 and 3, right behind B and with B's
        // copy first.
        while (std::find(masters.begin(), masters.end(), designs->masterItem(first)) == masters.end())
            ++first;
    }
    const HRESULT hr = duplicateAt(first + 1, result);
    if (SUCCEEDED(hr))
        (*result)->Select();
    return hr;
}

// The master that was applied is reported through used, which is read only after the change has
// succeeded. It is then selected, and its design is returned if the caller asked for one.
template <class Interface>
HRESULT KApiMasterRangeBase<Interface>::applyDesignTemplate(BSTR fileName, vynoldapi::Design **result)
{
    const TemplateFile file(bstrToQString(fileName));
    IMaster *used = nullptr;
    const HRESULT hr = change(
        { apiName(), "applyDesignTemplate" },
        [&] {
            auto *presentation = dynamic_cast<KVPresentation *>(this->GetParent());
            return applyTemplate(presentation, file, kDesignInPlaceOfMasters, existing(), &used);
        },
        fileName);
    if (FAILED(hr))
        return hr;
    selectPages({ used });
    return result ? createDesign(this->GetParent(), used, result) : hr;
}

// The member bodies live in this file, so users of the header depend on these instantiations. They
// must stay below the definitions, and a range with a new interface needs a line of its own.
template class KApiMasterRangeBase<vynoldapi::GeneralMasterRange>;
template class KApiMasterRangeBase<vynoldapi::MasterRange>;
template class KApiMasterRangeBase<vynoldapi::CustomLayoutRange>;

// ---- Masters ----

HRESULT KVMasterRange::get_ColorScheme(vynoldapi::ColorScheme **result)
{
    return createColorScheme(this, pages(), result);
}

HRESULT KVMasterRange::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change({ apiName(), "put_ColorScheme" }, [&] { return applyColorScheme(pages(), value); });
}

// The number comes from the single page's own get_Index; a range of none or of several fails.
HRESULT KVMasterRange::get_Index(int32_t *result)
{
    tv_stdptr<vynoldapi::_Master> master;
    const HRESULT hr = GetCount() == 1 ? MasterItem(KVariant(int32_t(1)), master.put()) : E_FAIL;
    return SUCCEEDED(hr) ? master->get_Index(result) : hr;
}

HRESULT KVMasterRange::MoveTo(int32_t toPos)
{
    return change(
        { apiName(), "MoveTo" },
        [&]() -> HRESULT {
            const std::vector<IMaster *> masters = existingAs<IMaster>();
            if (masters.empty())
                return E_INVALIDARG;
            const KCoreMasterBaseVisitor pages(masters.front()->getPresentation());
            // One more than the number of pages is allowed and means behind the last one.
            if (toPos < 1 || toPos > pages.getAllMasterBaseCount() + 1)
                return E_INVALIDARG;
            // The page before number toPos has the index toPos - 2, because toPos counts from 1
            // and the index from 0. If that page is a layout, its master stands for it, so masters
            // never land between another master and its layouts.
            IMasterBase *before = pages.getMasterBase(toPos - 2);
            if (auto *layout = dynamic_cast<ISlideLayout *>(before))
                before = dynamic_cast<IMaster *>(layout->getFollowedSlide());
            std::vector<IMaster *> order, moved;
            size_t place = 0;
            // Splits the masters into those that stay and those that move, both in document order.
            // The place is counted among those that stay, so it remains right even if the master
            // before it is itself moved. With A (two layouts), B and C, moving C to 4 finds A's
            // second layout, so place is 1 and the order becomes A, C, B.
            for (const auto &entry : pages) {
                IMaster *master = entry.master();
                (std::find(masters.begin(), masters.end(), master) == masters.end() ? order : moved).push_back(master);
                if (master == before)
                    place = order.size();
            }
            order.insert(order.begin() + int(place), moved.begin(), moved.end());
            IDesigns *designs = masters.front()->getPresentation()->designs();
            const int count = int(order.size());
            // Brings the designs into the wanted order from the front. Places below i are already
            // final, so the search starts behind i, and a design that is in place is not moved.
            // For A, B, C to become A, C, B one move from 2 to 1 is enough.
            for (int i = 0; i < count; ++i) {
                for (int from = i + 1; from < count && designs->masterItem(i) != order[size_t(i)]; ++from) {
                    const HRESULT hr = designs->masterItem(from) == order[size_t(i)] ? designs->move(from, i) : S_OK;
                    if (FAILED(hr))
                        return hr;
                }
            }
            return S_OK;
        },
        toPos);
}

// ---- Layouts ----

template <class Getter> static HRESULT common(const std::vector<ISlideLayout *> &layouts, Getter get, oldapi::ZavTriState *out)
{
    if (!out || layouts.empty())
        return out ? E_FAIL : E_INVALIDARG;
    const bool first = get(layouts.front());
    const bool same = std::all_of(layouts.begin(), layouts.end(), [&](ISlideLayout *layout) { return get(layout) == first; });
    *out = same ? triState(first) : oldapi::ZavTriState(-2);
    return S_OK;
}

HRESULT KVCustomLayoutRange::get_DisplayMasterShapes(oldapi::ZavTriState *result)
{
    return common(
        existingAs<ISlideLayout>(), [](ISlideLayout *layout) { return layout->displayMasterShapes() != 0; }, result);
}

HRESULT KVCustomLayoutRange::get_FollowMasterBackground(oldapi::ZavTriState *result)
{
    return common(
        existingAs<ISlideLayout>(), [](ISlideLayout *layout) { return layout->getFollowMasterBackground() != 0; }, result);
}

HRESULT KVCustomLayoutRange::put_DisplayMasterShapes(oldapi::ZavTriState value)
{
    return change(
        { apiName(), "put_DisplayMasterShapes" },
        [&] {
            // The wanted state is worked out for each layout from its own current one, not once
            // for the range.
            for (ISlideLayout *layout : existingAs<ISlideLayout>())
                layout->setDisplayMasterShapes(wantedState(value, layout->displayMasterShapes()));
            return S_OK;
        },
        value);
}

HRESULT KVCustomLayoutRange::put_FollowMasterBackground(oldapi::ZavTriState value)
{
    return change(
        { apiName(), "put_FollowMasterBackground" },
        [&] {
            for (ISlideLayout *layout : existingAs<ISlideLayout>())
                layout->setFollowMasterBackground(wantedState(value, layout->getFollowMasterBackground()));
            return S_OK;
        },
        value);
}

HRESULT KVCustomLayoutRange::MoveToMaster(vynoldapi::_Master *master, int32_t position)
{
    const auto target = zbase::queryInterface<IMaster>(master);
    return change(
        { apiName(), "MoveToMaster" },
        [&]() -> HRESULT {
            // The arguments are checked inside the change, so a refusal comes back through apiCall
            // like other errors. The position may equal the number of layouts, which means behind
            // the last.
            const std::vector<ISlideLayout *> layouts = existingAs<ISlideLayout>();
            if (!target || layouts.empty() || position < 0 || position > target->followLayoutCount()
                || target->getPresentation() != layouts.front()->getPresentation())
                return E_INVALIDARG;
            // The place is remembered as the layout to follow, not as a number, since numbers
            // shift while layouts move. Null stands for the very front.
            ISlideLayout *after = position ? target->followLayout(position - 1) : nullptr;
            for (ISlideLayout *layout : layouts) {
                // Counted anew, since a layout of the same master leaves a gap.
                int place = 0;
                // Ends one past the layout to follow, or at 0 if there is none. Moving P and Q
                // from another master to position 2 of X, Y, Z gives place 2 behind Y, then 3
                // behind P: X, Y, P, Q, Z. A layout that is itself the one to follow stays put.
                while (after && place < target->followLayoutCount() && target->followLayout(place++) != after) { }
                const HRESULT hr = layout == after ? S_OK : moveLayout(layout, target.get(), place);
                if (FAILED(hr))
                    return hr;
                after = layout;
            }
            return S_OK;
        },
        position);
}

HRESULT KVCustomLayoutRange::DuplicateTo(
    vynoldapi::_Master *master, int32_t position, vynoldapi::CustomLayoutRange **result)
{
    const auto target = zbase::queryInterface<IMaster>(master);
    std::vector<IMasterBase *> copies;
    const HRESULT hr = change(
        { apiName(), "DuplicateTo" },
        [&]() -> HRESULT {
            if (!target || position < 0 || position > target->followLayoutCount())
                return E_INVALIDARG;
            // The copies keep the order of the range, unlike those of duplicateAt, which are
            // sorted first.
            return duplicateLayouts(existingAs<ISlideLayout>(), target.get(), position, &copies);
        },
        position);
    // The class is named outright because createMasterRange would answer an empty list with a
    // general range, which does not fit the result type.
    return SUCCEEDED(hr) && result ? createRange<KVCustomLayoutRange>(GetParent(), copies, result) : hr;
}
