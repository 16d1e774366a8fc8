#include "vyn/automation/slides/masters/master_ranges.h"

#include "core/layer/document.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"

#include <algorithm>

using zbase::tv_stdptr;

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

bool canDeleteMasters(const std::vector<IMasterBase *> &pages)
{
    int masters = 0, all = 0;
    for (IMasterBase *page : pages) {
        const bool isMaster = page->isSlideMaster() != 0;
        masters += isMaster;
        const bool goesWithMaster = std::find(pages.begin(), pages.end(), page->getFollowedSlide()) != pages.end();
        if (!isMaster && !goesWithMaster && page->isUsed())
            return false;
    }
    if (masters)
        pages.front()->getPresentation()->designs()->getCount(&all);
    return !pages.empty() && (!masters || masters < all);
}

// ---- All ranges ----

template <class Interface>
void KMasterRangeBase<Interface>::init(IKCoreObject *parent, const std::vector<IMasterBase *> &pages)
{
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    for (IMasterBase *page : pages) {
        tv_stdptr<vynoldapi::_Master> master;
        tv_stdptr<vynoldapi::CustomLayout> layout;
        if (auto *own = dynamic_cast<ISlideLayout *>(page); own && SUCCEEDED(createCustomLayout(parent, own, layout.put())))
            m_pages.emplace_back(layout.get());
        else if (!own && SUCCEEDED(createMasterObject(parent, page, master.put())))
            m_pages.emplace_back(master.get());
    }
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::Item(VARIANT index, Page **result)
{
    const VariantArg argument(index);
    const uint32_t place = uint32_t(argument.toLong()) - 1;
    if (!result || !argument.isNumber() || place >= m_pages.size())
        return E_INVALIDARG;
    *result = tv_stdptr<Page>(m_pages[place]).detach();
    return S_OK;
}

template <class Interface> template <class T> HRESULT KMasterRangeBase<Interface>::itemAs(VARIANT index, T **result)
{
    tv_stdptr<Page> page;
    const HRESULT hr = result ? this->Item(index, page.put()) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = zbase::queryInterface<T>(page.get()).detach();
    return hr;
}

template <class Interface> PageRefs KMasterRangeBase<Interface>::pages() const
{
    PageRefs pages;
    for (const auto &page : m_pages)
        pages.emplace_back(zbase::queryInterface<ISlideBase>(page.get()).get());
    return pages;
}

template <class Interface> std::vector<ISlideBase *> KMasterRangeBase<Interface>::existing() const
{
    return existingAs<ISlideBase>();
}

template <class Interface> template <class I> std::vector<I *> KMasterRangeBase<Interface>::existingAs() const
{
    std::vector<I *> found;
    for (const PageRef &page : pages()) {
        if (I *own = page.template as<I>())
            found.push_back(own);
    }
    return found;
}

template <class Interface>
template <class Change, class... Arguments>
HRESULT KMasterRangeBase<Interface>::change(const char *method, Change &&change, const Arguments &...arguments)
{
    IKDocument *document = nullptr;
    for (const PageRef &page : pages())
        document = document ? document : page.document();
    return apiCall(this, document, { apiName(), method }, change, arguments...);
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::put_Name(BSTR value)
{
    if (m_pages.size() != 1)
        return S_OK;
    return change(
        "put_Name", [&] { return m_pages.front()->put_Name(value); }, value);
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::Select()
{
    return showMasters(existing());
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::Copy()
{
    const std::vector<ISlideBase *> pages = existing();
    return pages.empty() ? E_FAIL : copyPages(pages);
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::deletePages()
{
    if (!canDelete())
        return E_FAIL;
    // Layouts go before the masters that would take them along.
    const PageRefs pages = this->pages();
    for (const bool masters : { false, true }) {
        for (size_t i = 0; i < pages.size(); ++i) {
            auto *own = pages[i].template as<IMasterBase>();
            if (own && (own->isSlideMaster() != 0) == masters && !(own->isUsed() && !masters))
                m_pages[i]->Delete();
        }
    }
    return S_OK;
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::Delete()
{
    return m_pages.empty() ? S_FALSE : change("Delete", [&] { return deletePages(); });
}

template <class Interface> HRESULT KMasterRangeBase<Interface>::Cut()
{
    return change("Cut", [&] {
        const HRESULT hr = Copy();
        return SUCCEEDED(hr) ? deletePages() : hr;
    });
}

template class KMasterRangeBase<vynoldapi::GeneralMasterRange>;
template class KMasterRangeBase<vynoldapi::MasterRange>;
template class KMasterRangeBase<vynoldapi::CustomLayoutRange>;

// ---- Masters ----

HRESULT KVMasterRange::get_ColorScheme(vynoldapi::ColorScheme **result)
{
    return createColorScheme(this, pages(), result);
}

HRESULT KVMasterRange::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change("put_ColorScheme", [&] { return applyColorScheme(pages(), value); });
}

HRESULT KVMasterRange::get_Index(int32_t *result)
{
    tv_stdptr<vynoldapi::_Master> master;
    const HRESULT hr = GetCount() == 1 ? MasterItem(KVariant(int32_t(1)), master.put()) : E_FAIL;
    return SUCCEEDED(hr) ? master->get_Index(result) : hr;
}

HRESULT KVMasterRange::MoveTo(int32_t toPos)
{
    return change(
        "MoveTo",
        [&]() -> HRESULT {
            const std::vector<IMaster *> masters = existingAs<IMaster>();
            IDesigns *designs = masters.empty() ? nullptr : masters.front()->getPresentation()->designs();
            int count = 0;
            if (!designs || FAILED(designs->getCount(&count)) || toPos < 1 || toPos + int(masters.size()) - 1 > count)
                return E_INVALIDARG;
            std::vector<IMaster *> rest, moved;
            for (int i = 0; i < count; ++i) {
                IMaster *master = designs->masterItem(i);
                (std::find(masters.begin(), masters.end(), master) == masters.end() ? rest : moved).push_back(master);
            }
            rest.insert(rest.begin() + toPos - 1, moved.begin(), moved.end());
            for (int i = 0; i < count; ++i) {
                for (int from = i + 1; from < count && designs->masterItem(i) != rest[size_t(i)]; ++from) {
                    const HRESULT hr = designs->masterItem(from) == rest[size_t(i)] ? designs->move(from, i) : S_OK;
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
        "put_DisplayMasterShapes",
        [&] {
            for (ISlideLayout *layout : existingAs<ISlideLayout>())
                layout->setDisplayMasterShapes(wantedState(value, layout->displayMasterShapes()));
            return S_OK;
        },
        value);
}

HRESULT KVCustomLayoutRange::put_FollowMasterBackground(oldapi::ZavTriState value)
{
    return change(
        "put_FollowMasterBackground",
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
        "MoveToMaster",
        [&]() -> HRESULT {
            const std::vector<ISlideLayout *> layouts = existingAs<ISlideLayout>();
            if (!target || layouts.empty() || position < 0 || position > target->followLayoutCount()
                || target->getPresentation() != layouts.front()->getPresentation())
                return E_INVALIDARG;
            ISlideLayout *after = position ? target->followLayout(position - 1) : nullptr;
            for (ISlideLayout *layout : layouts) {
                // Counted anew, since a layout of the same master leaves a gap.
                int place = 0;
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
        "DuplicateTo",
        [&]() -> HRESULT {
            if (!target || position < 0 || position > target->followLayoutCount())
                return E_INVALIDARG;
            int place = position;
            for (ISlideLayout *layout : existingAs<ISlideLayout>()) {
                tv_stdptr<ISlideLayout> copy;
                HRESULT made = DuplicateLayout(target.get(), layout, copy.put());
                if (SUCCEEDED(made))
                    made = moveLayout(copy.get(), target.get(), place++);
                if (FAILED(made))
                    return made;
                copies.push_back(copy.get());
            }
            return S_OK;
        },
        position);
    return SUCCEEDED(hr) && result ? createRange<KVCustomLayoutRange>(GetParent(), copies, result) : hr;
}
