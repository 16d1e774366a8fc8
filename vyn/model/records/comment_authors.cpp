/*
 * Keeps the people who wrote comments and finds them by id or name, adding somebody when a name is
 * new. The list is property 0 of KCommentAuthors, so initAtom() has to run before the rest.
 * Searches use an index of places in the list that known() builds; New() lets it grow, Remove()
 * makes it start again. The index reads an author once, so id, name and colour have to be set
 * between New() and the next search.
 */
#include "vyn/model/records/comment_authors.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <algorithm>
#include <limits>

static constexpr KPropertyEntry kAuthor[]
    = { { 0xE0000000, 0 }, { 0xF0000001, 0 }, { 0xF0000002, 0 }, { 0xE0000003, 0 }, { 0xE0000004, 0 } };
static constexpr KPropertySchema kAuthorSchema = makeSchema(kAuthor);
static constexpr KPropertyEntry kAuthors[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kAuthorsSchema = makeSchema(kAuthors);

KCommentAuthor::KCommentAuthor()
    : KDTDAtom(kAuthorSchema)
{
}

KCommentAuthors::KCommentAuthors()
    : KDTDAtom(kAuthorsSchema)
{
}

HRESULT KCommentAuthors::initAtom()
{
    zbase::tv_stdptr<Authors> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(0, list.get());
}

HRESULT KCommentAuthors::Item(int index, ICommentAuthor **out)
{
    if (!out || index < 0 || index >= Count())
        return E_INVALIDARG;
    *out = authors()->at(index);
    (*out)->AddRef();
    return S_OK;
}

const KCommentAuthors::Known &KCommentAuthors::known()
{
    // A count that differs means that the places may be wrong, so all starts again. Otherwise the
    // loop goes on where it stopped: after New() with three authors indexed, m_count is 4 and
    // m_known.count 3, and just the fourth is read.
    if (m_count != Count()) {
        m_known = {};
        m_count = Count();
    }
    for (int &i = m_known.count; i < m_count; ++i) {
        ICommentAuthor *author = authors()->at(i);
        const QString name = toQString(author->GetName());
        const int id = author->GetId();
        m_known.colors.insert(author->GetColorIndex());
        if (m_known.byId.contains(id)) // the first one has what is written under it
            continue;
        m_known.byId.insert(id, i);
        if (author->GetName() && !m_known.byName.contains(name))
            m_known.byName.insert(name, i);
        // One more than the largest, since after a removal the count may be the id of somebody else.
        m_known.nextId = std::max(m_known.nextId, id);
    }
    // Ids 1 and 3 give 3 as the largest and 4 as the next. Past the largest int the search goes on
    // from 0.
    while (m_known.byId.contains(m_known.nextId))
        m_known.nextId = m_known.nextId < std::numeric_limits<int>::max() ? m_known.nextId + 1 : 0;
    // Colours 0, 1 and 3 give 2.
    while (m_known.colors.contains(m_known.nextColor))
        ++m_known.nextColor;
    return m_known;
}

HRESULT KCommentAuthors::FindById(int id, ICommentAuthor **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const int place = known().byId.value(id, -1);
    return place < 0 ? E_NOINTERFACE : Item(place, out);
}

HRESULT KCommentAuthors::New(ICommentAuthor **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    KCommentAuthor *author = nullptr;
    const HRESULT hr = zav::createAtom(this, &author);
    if (FAILED(hr))
        return hr;
    const bool isKnown = m_count == Count();
    authors()->append(author);
    // No count equals -1, so an index that was out of date before stays so.
    m_count = isKnown ? Count() : -1;
    *out = author;
    return S_OK;
}

HRESULT KCommentAuthors::Remove(ICommentAuthor *author)
{
    if (!author)
        return E_INVALIDARG;
    const int index = authors()->indexOf(author);
    if (index < 0)
        return E_NOINTERFACE;
    authors()->removeAt(index);
    // Those behind him moved up by one. The count alone wouldn't show it if somebody else came
    // before the next search.
    m_count = -1;
    return S_OK;
}

int KCommentAuthors::FindOrAdd(const WCHAR *name, const WCHAR *initials)
{
    if (!name)
        return E_INVALIDARG;
    const Known &all = known();
    // Somebody who is there keeps his initials, whatever was passed.
    if (const int place = all.byName.value(toQString(name), -1); place >= 0)
        return authors()->at(place)->GetId();
    const int id = all.nextId, color = all.nextColor;
    zbase::tv_stdptr<ICommentAuthor> author;
    const HRESULT hr = New(author.put());
    if (FAILED(hr))
        return hr;
    author->SetId(id);
    author->SetName(name);
    author->SetInitials(initials);
    author->SetColorIndex(color);
    return id;
}
