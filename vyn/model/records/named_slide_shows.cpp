#include "vyn/model/records/named_slide_shows.h"

#include "core/base/ptr.h"

#include <algorithm>
#include <string_view>

using zbase::tv_stdptr;

static constexpr KPropertyEntry kShow[] = { { 0xA0000000, 0 }, { 0xF0000001, 0 }, { 0xE0000002, 0 } };
static constexpr KPropertySchema kShowSchema = makeSchema(kShow);
static constexpr KPropertyEntry kShows[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kShowsSchema = makeSchema(kShows);

DKNamedSlideShow::DKNamedSlideShow()
    : KDTDAtom(kShowSchema)
{
}

HRESULT DKNamedSlideShow::initAtom()
{
    tv_stdptr<Ids> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(Slides, list.get());
}

HRESULT DKNamedSlideShow::GetCount(int *out)
{
    *out = ids()->count();
    return S_OK;
}

HRESULT DKNamedSlideShow::GetSlideId(int index, int *out)
{
    if (index < 0 || index >= ids()->count())
        return E_INVALIDARG;
    *out = ids()->at(index);
    return S_OK;
}

HRESULT DKNamedSlideShow::SetSlideId(int slideId, int index)
{
    constexpr int LongestShow = 1 << 20; // a damaged file must not fill the memory
    if (index < 0 || index > LongestShow)
        return E_INVALIDARG;
    auto &list = ids()->edit();
    if (index >= static_cast<int>(list.size()))
        list.resize(static_cast<size_t>(index) + 1);
    list[static_cast<size_t>(index)] = slideId;
    return S_OK;
}

HRESULT DKNamedSlideShow::RemoveSlideId(int slideId)
{
    const auto &list = ids()->values();
    if (std::find(list.begin(), list.end(), slideId) != list.end()) {
        auto &changed = ids()->edit();
        changed.erase(std::remove(changed.begin(), changed.end(), slideId), changed.end());
    }
    return S_OK;
}

HRESULT DKNamedSlideShow::ClearSlideIds()
{
    ids()->clear();
    return S_OK;
}

HRESULT DKNamedSlideShow::GetName(const WCHAR **out)
{
    *out = textProperty(Name);
    return S_OK;
}

HRESULT DKNamedSlideShow::GetId(int *out)
{
    *out = intProperty(Id);
    return S_OK;
}

DKNamedSlideShows::DKNamedSlideShows()
    : KDTDAtom(kShowsSchema)
{
}

HRESULT DKNamedSlideShows::initAtom()
{
    tv_stdptr<Shows> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(0, list.get());
}

HRESULT DKNamedSlideShows::GetCount(int *out)
{
    *out = shows()->count();
    return S_OK;
}

HRESULT DKNamedSlideShows::FindByName(const WCHAR *name, INamedSlideShow **out)
{
    *out = nullptr;
    for (int i = 0; name && i < shows()->count(); ++i) {
        const WCHAR *own = nullptr;
        shows()->at(i)->GetName(&own);
        if (own && std::u16string_view(own) == name)
            return GetItem(i, out);
    }
    return E_NOINTERFACE;
}

HRESULT DKNamedSlideShows::GetItem(int index, INamedSlideShow **out)
{
    *out = nullptr;
    if (index < 0 || index >= shows()->count())
        return E_INVALIDARG;
    *out = shows()->at(index);
    (*out)->AddRef();
    return S_OK;
}

HRESULT DKNamedSlideShows::Add(INamedSlideShow **out, int index, int id)
{
    *out = nullptr;
    const int count = shows()->count();
    if (index < -1 || index > count)
        return E_INVALIDARG;
    DKNamedSlideShow *show = nullptr;
    const HRESULT hr = zav::createAtom(this, &show);
    if (FAILED(hr))
        return hr;
    // One more than the largest, so that no two shows share an id after a removal.
    int next = 0;
    for (int i = 0; id < 0 && i < count; ++i) {
        int other = 0;
        shows()->at(i)->GetId(&other);
        next = std::max(next, other + 1);
    }
    show->SetId(id < 0 ? next : id);
    shows()->insert(index < 0 ? count : index, show);
    *out = show;
    return S_OK;
}

HRESULT DKNamedSlideShows::Remove(INamedSlideShow *show)
{
    const int index = shows()->indexOf(show);
    return index < 0 ? E_NOINTERFACE : RemoveAt(index);
}

HRESULT DKNamedSlideShows::RemoveAt(int index)
{
    if (index < 0 || index >= shows()->count())
        return E_INVALIDARG;
    shows()->removeAt(index);
    return S_OK;
}
