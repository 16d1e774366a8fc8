/*
 * Implements a counted bundle of interfaces and uncounted lists of texts. The package answers for
 * its own ids and sends others to query, which asks the stored object. The text classes share
 * queryFace, giveText and giveCount for checking and filling the caller's pointers, and look up by
 * name through an index.
 */
#include "core/base/parameters.h"
#include "core/base/ptr.h"

namespace {

using Entry = std::pair<GUID, zbase::tv_stdptr<IUnknown>>;

class InterfacePackage final : public IInterfacePackage {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        // Its own ids come first, so an entry stored under one of them can be reached only through
        // query.
        if (id != iidOf<IUnknown>() && id != iidOf<IInterfacePackage>())
            return query(id, out);
        *out = static_cast<IInterfacePackage *>(this);
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return uint32_t(++m_references); }
    uint32_t Release() override
    {
        // The count is copied because the member no longer exists after delete this.
        const int32_t left = --m_references;
        if (left == 0)
            delete this;
        return uint32_t(left);
    }

    HRESULT add(const GUID &id, IUnknown *object) override
    {
        // A repeated id is dropped, yet the answer is S_OK all the same. A null object is stored
        // and occupies its id.
        if (find(id) == m_entries.end())
            m_entries.emplace_back(id, object);
        return S_OK;
    }
    HRESULT remove(const GUID &id) override
    {
        const auto place = find(id);
        if (place == m_entries.end())
            return E_INVALIDARG;
        m_entries.erase(place);
        return S_OK;
    }
    HRESULT query(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        const auto place = find(id);
        // The stored object must know the id itself, as its own QueryInterface answers and counts
        // the reference. An entry with null looks just like a missing one.
        return place != m_entries.end() && place->second ? place->second->QueryInterface(id, out) : E_NOINTERFACE;
    }
    int32_t count() override { return int32_t(m_entries.size()); }

private:
    std::vector<Entry>::iterator find(const GUID &id)
    {
        return std::find_if(m_entries.begin(), m_entries.end(), [&id](const Entry &entry) { return entry.first == id; });
    }

    std::vector<Entry> m_entries; ///< a handful: a search beats a map
    // Starts at the reference that create hands to the caller. A plain integer, so counting must
    // stay on one thread.
    int32_t m_references = 1;
};

// Adds no reference, since the classes that use it are not counted. A list passes the same
// interface as Face and Base.
template <class Face, class Base>
HRESULT queryFace(Face *face, const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    const bool known = id == iidOf<IUnknown>() || id == iidOf<Face>() || id == iidOf<Base>();
    *out = known ? face : nullptr;
    return known ? S_OK : E_NOINTERFACE;
}

HRESULT giveText(const QString &text, BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(text);
    return *out ? S_OK : E_OUTOFMEMORY;
}

HRESULT giveCount(size_t count, int32_t *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = int32_t(count);
    return S_OK;
}

}

HRESULT KInterfacePackage::create(IInterfacePackage **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new InterfacePackage;
    return S_OK;
}

HRESULT KROStringsImpl::QueryInterface(const GUID &id, void **out)
{
    return queryFace<IROStrings, IROStrings>(this, id, out);
}

HRESULT KROStringsImpl::GetCount(int32_t *count)
{
    return giveCount(m_strings.size(), count);
}

HRESULT KROStringsImpl::GetItem(int32_t index, BSTR *text)
{
    // The cast also catches negative indexes: -1 becomes 4294967295, which is past any end here.
    // The caller's pointer is then left as it was.
    return uint32_t(index) < m_strings.size() ? giveText(m_strings[size_t(index)], text) : IndexPastEnd;
}

void KROStringsMapImpl::addBool(const QString &name, bool flag)
{
    addString(name, flag ? QStringLiteral("True") : QStringLiteral("False"));
}

HRESULT KROStringsMapImpl::QueryInterface(const GUID &id, void **out)
{
    return queryFace<IROStringsMap, IROStrings>(this, id, out);
}

HRESULT KROStringsMapImpl::GetCount(int32_t *count)
{
    return giveCount(m_pairs.size(), count);
}

HRESULT KROStringsMapImpl::GetWholeText(BSTR *text)
{
    QString all;
    // Nothing is escaped, so a name with "=" or a value with a line break can't be told apart in
    // the result.
    for (const auto &pair : m_pairs)
        all += pair.first + QLatin1Char('=') + pair.second + QLatin1String("\r\n");
    return giveText(all, text);
}

HRESULT KROStringsMapImpl::GetName(int32_t index, BSTR *name)
{
    return uint32_t(index) < m_pairs.size() ? giveText(m_pairs[size_t(index)].first, name) : IndexPastEnd;
}

HRESULT KROStringsMapImpl::GetValue(int32_t index, BSTR *value)
{
    return uint32_t(index) < m_pairs.size() ? giveText(m_pairs[size_t(index)].second, value) : IndexPastEnd;
}

HRESULT KROStringsMapImpl::GetValueByName(const WCHAR *name, BSTR *value)
{
    const int32_t index = IndexOf(name);
    // An index from IndexOf is in range, so GetValue can then fail only over the out pointer or
    // memory.
    return index < 0 ? E_FAIL : GetValue(index, value);
}

int32_t KROStringsMapImpl::IndexOf(const WCHAR *name)
{
    const QString wanted = toQString(name);
    for (size_t i = 0; i < m_pairs.size(); ++i) {
        if (m_pairs[i].first == wanted)
            return int32_t(i);
    }
    return -1;
}

QString mapValue(IROStringsMap *map, const char16_t *name)
{
    zbase::tv_bstr value;
    // When the name is missing text stays unset and reads as empty, so a missing name and an empty
    // value look the same.
    if (map)
        map->GetValueByName(name, value.put());
    return value.toQString();
}
