/*
 * Serves the names and values of a tag store to scripts. Item, Name and Value share the read()
 * template, which checks the owner's document, fetches the store and passes it, or null, to a
 * lambda; get_Count takes the same steps itself. Add and Delete change the store inside apiCall.
 * Add alone asks for a missing store to be made, so looking never leaves an empty one behind.
 */
#include "vyn/automation/presentation/tags.h"

#include "core/base/strings.h"
#include "vyn/api/framework/api_call.h"

using zbase::tv_stdptr;

void KVTags::init(IKCoreObject *parent, AbstractModel *owner, TagFinder tagsOf)
{
    m_owner = owner;
    m_tagsOf = std::move(tagsOf);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT createTags(IKCoreObject *parent, AbstractModel *owner, TagFinder tagsOf, vynoldapi::Tags **out)
{
    // An empty finder is refused here because calling an empty std::function later would throw.
    if (!parent || !owner || !tagsOf || !out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVTags>::create();
    object->init(parent, owner, std::move(tagsOf));
    *out = object;
    return S_OK;
}

tv_stdptr<IKTags> KVTags::tags(bool create) const
{
    tv_stdptr<IKTags> tags;
    // The finder's result code is dropped: callers tell success by whether the pointer is set.
    m_tagsOf(tags.put(), create);
    return tags;
}

template <class Read>
HRESULT KVTags::read(BSTR *result, Read &&read) const
{
    // Must come before tags(), since the finder may only run while the owner has a document.
    if (!result || !documentOf(m_owner.get()))
        return E_FAIL;
    const tv_stdptr<IKTags> found = tags();
    return read(found.get());
}

HRESULT KVTags::Item(const WCHAR *name, BSTR *result)
{
    return read(result, [=](const IKTags *tags) {
        if (!name)
            return E_FAIL;
        const QString given = toQString(name);
        // "Abc" is looked up as "ABC" first, as Add writes it, and then as given. A name found in
        // neither form yields empty text with S_OK, not an error.
        QString value = tags ? tags->value(given.toUpper()) : QString();
        // Files of others may hold small letters.
        if (tags && value.isEmpty())
            value = tags->value(given);
        *result = bstrFrom(value);
        return S_OK;
    });
}

HRESULT KVTags::Add(const WCHAR *name, BSTR value)
{
    const QString text = bstrToQString(value);
    // An empty value writes nothing and still counts as success; a tag already under that name
    // keeps its value.
    if (text.isEmpty())
        return S_OK;
    return apiCall(
        this, documentOf(m_owner.get()), { "KTags", "Add" },
        [&] {
            const tv_stdptr<IKTags> own = tags(true);
            return own ? own->setValue(toQString(name).toUpper(), text) : E_FAIL;
        },
        name, value);
}

HRESULT KVTags::Delete(const WCHAR *name)
{
    IKDocument *document = documentOf(m_owner.get());
    if (!name || !document)
        return E_FAIL;
    const tv_stdptr<IKTags> own = tags();
    if (!own)
        return S_OK;
    return apiCall(
        this, document, { "KTags", "Delete" },
        [&] {
            // The second removal is tried only when the first does not answer S_OK, so one call
            // takes away one spelling at most. S_FALSE, still a success code, tells that neither
            // was removed.
            const QString given = toQString(name);
            // The second for small letters in files of others.
            return own->remove(given.toUpper()) == S_OK || own->remove(given) == S_OK ? S_OK : S_FALSE;
        },
        name);
}

HRESULT KVTags::Name(int32_t index, BSTR *result)
{
    return read(result, [=](const IKTags *tags) {
        // Scripts count from 1 and the store from 0: with three tags, index 3 reads entry 2, while
        // 0 and 4 fail.
        if (!tags || index < 1 || index > tags->count())
            return E_FAIL;
        *result = bstrFrom(tags->nameAt(index - 1));
        return S_OK;
    });
}

HRESULT KVTags::Value(int32_t index, BSTR *result)
{
    return read(result, [=](const IKTags *tags) {
        if (!tags || index < 1 || index > tags->count())
            return E_FAIL;
        *result = bstrFrom(tags->valueAt(index - 1));
        return S_OK;
    });
}

HRESULT KVTags::get_Count(int32_t *result)
{
    if (!result || !documentOf(m_owner.get()))
        return E_FAIL;
    const tv_stdptr<IKTags> own = tags();
    *result = own ? own->count() : 0;
    return S_OK;
}
