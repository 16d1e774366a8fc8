/*
 * Lets scripts list, read, change, add and delete the properties of a document. The collection
 * turns a name or number into an item, and the item remembers the kind of set and its name, not a
 * position. Each access looks the name up again in the presentation's set, and each change that
 * succeeds is reported with documentEdited.
 */
#include "vyn/automation/presentation/properties.h"

#include "core/base/list_place.h"
#include "core/runtime/document_properties.h"

namespace {

/// Known by its name: others may come and go before it.
class Property : public KPresentationChild<KCoreObject<oldapi::DocumentProperty>> {
    Z_MAP_BEGIN(Property)
    Z_ITEM(oldapi::DocumentProperty)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Property(int kind, QString name)
        : m_kind(kind)
        , m_name(std::move(name))
    {
    }

    HRESULT get_Name(BSTR *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(m_name);
        return S_OK;
    }
    HRESULT get_Value(VARIANT *result) override
    {
        // Find runs on every read, so the item still meets its property after others were added or
        // removed before it.
        IKDocumentProperties *all = properties();
        return all ? all->GetValue(all->Find(wstr(m_name)), result) : E_FAIL;
    }
    HRESULT put_Value(VARIANT value) override
    {
        // Writing what is already there leaves the document unmarked. Type and text must both
        // agree: the text "5" over the number 5 is still written. If the present value can't be
        // read, the write is tried anyway.
        KVariant now;
        if (SUCCEEDED(get_Value(now.put())) && now.vt == value.vt && now.toQString() == KVariant(value).toQString())
            return S_OK;
        return edit([&](IKDocumentProperties *all, int index) { return all->SetValue(index, value); });
    }
    HRESULT Delete() override
    {
        // The item itself lives on. Should a property of the same name be added later, the item
        // refers to that one.
        return edit([](IKDocumentProperties *all, int index) { return all->Remove(index); });
    }

private:
    IKDocumentProperties *properties() const { return document() ? presentation()->properties(m_kind) : nullptr; }
    template <class Change> HRESULT edit(Change &&change)
    {
        IKDocumentProperties *all = properties();
        const HRESULT result = all ? change(all, all->Find(wstr(m_name))) : E_FAIL;
        // A failed change must not mark the document as edited.
        if (SUCCEEDED(result))
            presentation()->documentEdited(false);
        return result;
    }

    const int m_kind;
    const QString m_name;
};

}

HRESULT KVDocumentProperties::get_Count(int32_t *result)
{
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    *result = presentation()->properties(m_kind)->GetCount();
    return S_OK;
}

HRESULT KVDocumentProperties::makeItem(int index, IKCoreObject **out)
{
    zbase::tv_bstr name;
    // No range is checked here: an index that GetName fails on ends the call with its error, and
    // no item is made.
    const HRESULT result = document() ? presentation()->properties(m_kind)->GetName(index, name.put()) : E_FAIL;
    if (FAILED(result))
        return result;
    // The presentation becomes the parent, not this collection. The reference from create() passes
    // to the caller.
    auto *item = zbase::KComObject<Property>::create(m_kind, name.toQString());
    item->init(presentation());
    *out = item;
    return S_OK;
}

HRESULT KVDocumentProperties::Item(VARIANT index, oldapi::DocumentProperty **result)
{
    if (!result || !document())
        return result ? E_FAIL : E_INVALIDARG;
    KVariant wanted;
    // Scripts may pass the index by reference; this copies the value it points to.
    VariantCopyInd(wanted.put(), &index);
    // Kept if the index is neither text nor convertible to a number; makeItem then gets -1. Text
    // is taken as a name, so "3" looks for a property called 3.
    int position = -1;
    if (wanted.vt == VT_BSTR)
        position = presentation()->properties(m_kind)->Find(wanted.bstrVal);
    else if (SUCCEEDED(VariantChangeType(&wanted, &wanted, 0, VT_I4)))
        position = listPlace(wanted.lVal);
    zbase::tv_stdptr<IKCoreObject> item;
    const HRESULT found = makeItem(position, item.put());
    return SUCCEEDED(found) ? item->QueryInterface(iidOf<oldapi::DocumentProperty>(), reinterpret_cast<void **>(result))
                            : found;
}

HRESULT KVDocumentProperties::Add(BSTR name, VARIANT linked, VARIANT kind, VARIANT value, oldapi::DocumentProperty **result)
{
    // Scripts number the kinds from 1 in this order: 1 is VT_I4 and 5 is VT_R8. The order must not
    // change.
    constexpr VARTYPE kinds[] = { VT_I4, VT_BOOL, VT_DATE, VT_BSTR, VT_R8 };
    if (!document())
        return E_FAIL;
    // In the short form the value comes second, where linked usually stands, and kind is ignored.
    const bool isShort = VariantArg(value).isMissing();
    KVariant given(isShort ? linked : value);
    if (!isShort && VariantArg(linked).toBool())
        return E_NOTIMPL; // nothing follows the contents of slides
    // With kind 4 the number 12 is stored as the text "12"; kinds 0 and 6 are refused. Without a
    // kind the value keeps its own type.
    if (!isShort && !VariantArg(kind).isMissing()) {
        const int number = VariantArg(kind).toLong();
        if (number < 1 || number > int(std::size(kinds)) || FAILED(VariantChangeType(&given, &given, 0, kinds[number - 1])))
            return E_INVALIDARG;
    }
    const HRESULT added = presentation()->properties(m_kind)->Add(name, given);
    if (FAILED(added))
        return added;
    presentation()->documentEdited(false);
    return result ? Item(KVariant(bstrToQString(name)), result) : S_OK;
}
