#include "vyn/model/records/comment_authors.h"

#include "core/base/budget.h"
#include "core/base/ptr.h"

#include <string>
#include <vector>

static constexpr KPropertyEntry kAuthor[]
    = { { 0xE0000000, 0 }, { 0xF0000001, 0 }, { 0xF0000002, 0 }, { 0xE0000003, 0 }, { 0xE0000004, 0 } };
static constexpr KPropertySchema kAuthorSchema = makeSchema(kAuthor);
static constexpr KPropertyEntry kAuthors[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kAuthorsSchema = makeSchema(kAuthors);

/// Each comment goes through all of them, and a stranger's file may have as many as it likes.
constexpr int AuthorsOfStep = 5;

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

HRESULT KCommentAuthors::FindById(int id, ICommentAuthor **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // Each painted comment asks. Ids stay once their author is there.
    if (m_count != Count()) {
        if (!Budget::take(Count() / AuthorsOfStep))
            return E_FAIL;
        m_count = Count();
        m_places.clear();
        for (int i = m_count - 1; i >= 0; --i) // the first of an id counts
            m_places.insert(authors()->at(i)->GetId(), i);
    }
    const int place = m_places.value(id, -1);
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
    authors()->append(author);
    m_count = -1;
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
    m_count = -1;
    return S_OK;
}

int KCommentAuthors::FindOrAdd(const WCHAR *name, const WCHAR *initials)
{
    if (!name || !Budget::take(Count() / AuthorsOfStep))
        return E_INVALIDARG;
    // One more than the largest, since after a removal the count may be the id of somebody else.
    int id = 1, color = 0;
    std::vector<bool> colors(size_t(Count()) + 1);
    for (int i = 0; i < Count(); ++i) {
        ICommentAuthor *author = authors()->at(i);
        if (author->GetName() && std::u16string_view(author->GetName()) == name)
            return author->GetId();
        id = std::max(id, author->GetId() + 1);
        if (const int used = author->GetColorIndex(); used >= 0 && used < Count())
            colors[size_t(used)] = true;
    }
    zbase::tv_stdptr<ICommentAuthor> author;
    const HRESULT hr = New(author.put());
    if (FAILED(hr))
        return hr;
    author->SetId(id);
    author->SetName(name);
    author->SetInitials(initials);
    while (colors[size_t(color)])
        ++color;
    author->SetColorIndex(color);
    return id;
}
