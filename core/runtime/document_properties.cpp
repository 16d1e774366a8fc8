/*
 * Keeps a document's named values in a list that callers reach by index, and finds the index by
 * name. Numbers become names through kNames, so setDocumentProperty and documentProperty go from
 * number to name, to Find, to index, to value. Collections other than the custom kind have fixed
 * names, and just their values come and go. SetValue or Remove at a valid index raises the counter
 * that GetChangeCount reports.
 */
#include "core/runtime/document_properties.h"
#include "core/base/class_table.h"
#include "core/base/com_object.h"
#include "core/base/name_places.h"

namespace {

// Also the order of the built-in collection: the constructor copies the names row by row, so
// "Title" gets index 0 and "Subject" 1. Moving a row moves these indexes.
constexpr struct {
    uint32_t id;
    const char16_t *name;
} kNames[] = {
    { PropTitle, u"Title" },
    { PropSubject, u"Subject" },
    { PropAuthor, u"Author" },
    { PropKeywords, u"Keywords" },
    { PropComments, u"Comments" },
    { PropTemplate, u"Template" },
    { PropLastAuthor, u"Last Author" },
    { PropRevision, u"Revision Number" },
    { PropApplication, u"Application Name" },
    { PropPrinted, u"Last Print Date" },
    { PropCreated, u"Creation Date" },
    { PropSaved, u"Last Save Time" },
    { PropEditMinutes, u"Total Editing Time" },
    { PropWords, u"Number of Words" },
    { PropCharacters, u"Number of Characters" },
    { PropCategory, u"Category" },
    { PropPresentationFormat, u"Format" },
    { PropManager, u"Manager" },
    { PropCompany, u"Company" },
    { PropParagraphs, u"Number of Paragraphs" },
    { PropSlides, u"Number of Slides" },
    { PropNotes, u"Number of Notes" },
    { PropHiddenSlides, u"Number of Hidden Slides" },
    { PropMediaClips, u"Number of Multimedia Clips" },
    { PropHyperlinkBase, u"Hyperlink Base" },
    { PropStatus, u"Content Status" },
    { PropLanguage, u"Language" },
    { PropVersion, u"Document Version" },
    { PropIdentifier, u"Identifier" },
    { PropApplicationVersion, u"Application Version" },
    { PropEditingSince, u"Editing Since" },
};
constexpr char16_t kThumbnail[] = u"Thumbnail";

class DocumentProperties : public zbase::KUnknown<IKDocumentProperties> {
public:
    // Only the custom kind lets names come and go. A kind outside the enumeration gets a list that
    // is empty and stays so, since m_fixed is set for it.
    explicit DocumentProperties(int kind)
        : m_fixed(kind != CustomProperties)
    {
        if (kind == BuiltinProperties) {
            for (const auto &known : kNames)
                m_items.push_back({ toQString(known.name), {} });
        } else if (kind == FurtherProperties) {
            m_items.push_back({ toQString(kThumbnail), {} });
        }
    }

    int32_t GetCount() override { return int32_t(m_items.size()); }
    HRESULT GetName(int32_t index, BSTR *name) override
    {
        // At a bad index the name is set to null as well, so the caller isn't left with an old
        // pointer to free.
        if (!name)
            return E_INVALIDARG;
        *name = isItem(index) ? bstrFrom(m_items[size_t(index)].name) : nullptr;
        return isItem(index) ? S_OK : DISP_E_BADINDEX;
    }
    HRESULT GetValue(int32_t index, VARIANT *value) override
    {
        if (!value)
            return E_INVALIDARG;
        // A bad index leaves the target as it came, which documentProperty relies on. VariantCopy
        // clears what the target held, so it has to be initialised.
        return isItem(index) ? VariantCopy(value, &m_items[size_t(index)].value) : DISP_E_BADINDEX;
    }
    int32_t Find(const WCHAR *name) override
    {
        return m_places.find(toQString(name).toCaseFolded(), GetCount(), [this](int i) { return m_items[size_t(i)].name.toCaseFolded(); });
    }
    HRESULT SetValue(int32_t index, const VARIANT &value) override
    {
        if (!isItem(index))
            return DISP_E_BADINDEX;
        ++m_changes;
        // Follows a reference to the value behind it, so the item doesn't go on pointing into the
        // caller's memory.
        return VariantCopyInd(&m_items[size_t(index)].value, &value);
    }
    HRESULT Add(const WCHAR *name, const VARIANT &value) override
    {
        if (!name || !*name)
            return E_INVALIDARG;
        int32_t index = Find(name);
        if (index < 0) {
            if (m_fixed)
                return E_ACCESSDENIED;
            index = GetCount();
            m_items.push_back({ toQString(name), {} });
        }
        return SetValue(index, value);
    }
    HRESULT Remove(int32_t index) override
    {
        if (!isItem(index))
            return DISP_E_BADINDEX;
        ++m_changes;
        if (m_fixed) {
            m_items[size_t(index)].value = KVariant();
        } else {
            m_items.erase(m_items.begin() + index);
            // The items behind the erased one have moved down by one, so remembered places no
            // longer fit.
            m_places.forget();
        }
        return S_OK;
    }
    void RemoveAll() override
    {
        // From the end, so that erasing doesn't shift the items still to come.
        for (int32_t i = GetCount() - 1; i >= 0; --i)
            Remove(i);
    }
    uint32_t GetChangeCount() override { return m_changes; }
    BOOL SavesPreview() override { return m_savesPreview; }
    void SetSavesPreview(BOOL on) override { m_savesPreview = on; }

private:
    struct Item {
        QString name;
        KVariant value;
    };
    bool isItem(int32_t index) const { return index >= 0 && size_t(index) < m_items.size(); }

    std::vector<Item> m_items;
    NamePlaces m_places;
    uint32_t m_changes = 0;
    bool m_fixed;
    BOOL m_savesPreview = 0;
};

}

const char16_t *documentPropertyName(uint32_t id)
{
    if (id == PropThumbnail)
        return kThumbnail;
    for (const auto &known : kNames) {
        if (known.id == id)
            return known.name;
    }
    return u"";
}

HRESULT _zav_CreateDocumentproperties(IKApplication *, IUnknown *, int kind, int, IKDocumentProperties **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new DocumentProperties(kind);
    return S_OK;
}

HRESULT setDocumentProperty(IKDocumentProperties *properties, uint32_t id, const VARIANT &value)
{
    if (!properties)
        return E_INVALIDARG;
    const int32_t index = properties->Find(documentPropertyName(id));
    // S_FALSE says that this collection lacks the name, as a built-in one does for PropThumbnail;
    // SUCCEEDED still holds for it.
    return index < 0 ? S_FALSE : properties->SetValue(index, value);
}

KVariant documentProperty(IKDocumentProperties *properties, uint32_t id)
{
    KVariant value;
    // A missing name gives index -1, which GetValue refuses without touching the empty value.
    if (properties)
        properties->GetValue(properties->Find(documentPropertyName(id)), &value);
    return value;
}

HRESULT _zav_CreateIntegrityCheckValueGuid(WCHAR *buffer, int)
{
    return copyText(buffer, 64, guidToText(newGuid())) ? S_OK : E_INVALIDARG;
}
