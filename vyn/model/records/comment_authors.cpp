#include "vyn/model/records/comment_authors.h"

#include "core/base/budget.h"
#include "core/base/ptr.h"

#include <set>
#include <string>

static constexpr KPropertyEntry kAuthor[]
    = { { 0xE0000000, 0 }, { 0xF0000001, 0 }, { 0xF0000002, 0 }, { 0xE0000003, 0 }, { 0xE0000004, 0 } };
static constexpr KPropertySchema kAuthorSchema = makeSchema(kAuthor);
static constexpr KPropertyEntry kAuthors[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kAuthorsSchema = makeSchema(kAuthors);

/// Each comment goes through all of them, and a stranger's file may have as many as it likes.
constexpr int AuthorsOfStep = 20;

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
    if (!Budget::take(Count() / AuthorsOfStep))
        return E_FAIL;
    for (int i = 0; i < Count(); ++i) {
        if (authors()->at(i)->GetId() == id)
            return Item(i, out);
    }
    return E_NOINTERFACE;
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
    return S_OK;
}

int KCommentAuthors::FindOrAdd(const WCHAR *name, const WCHAR *initials)
{
    if (!name || !Budget::take(Count() / AuthorsOfStep))
        return E_INVALIDARG;
    // One more than the largest, since after a removal the count may be the id of somebody else.
    int id = 1, color = 0;
    std::set<int> colors;
    for (int i = 0; i < Count(); ++i) {
        ICommentAuthor *author = authors()->at(i);
        if (author->GetName() && std::u16string_view(author->GetName()) == name)
            return author->GetId();
        id = std::max(id, author->GetId() + 1);
        colors.insert(author->GetColorIndex());
    }
    zbase::tv_stdptr<ICommentAuthor> author;
    const HRESULT hr = New(author.put());
    if (FAILED(hr))
        return hr;
    author->SetId(id);
    author->SetName(name);
    author->SetInitials(initials);
    while (colors.count(color))
        ++color;
    author->SetColorIndex(color);
    return id;
}
