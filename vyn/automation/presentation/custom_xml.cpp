/*
 * Lets scripts list, read, add, change and delete the custom XML that is stored among the raw
 * parts of the presentation's record. Nothing is cached: the objects remember an owner path or a
 * wanted namespace, and itemsOf scans the raw parts again for each call. Changes run inside
 * change(), where a copy of the raw parts is edited and then set back as a whole. An item and the
 * properties part that holds its id are written and removed together.
 */
#include "vyn/automation/presentation/custom_xml.h"

#include "core/api/custom_xml.h"
#include "core/base/list_place.h"
#include "core/base/variant.h"
#include "core/markup/entities.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/application/presentation/presentation_child.h"
#include "vyn/model/document/presentation.h"

#include <QUuid>
#include <QXmlStreamReader>

namespace {

// Marks the item itself. With "Props" added it marks the part below it that holds the id.
const QString s_type = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/customXml");
// Each # in an owner path starts a level: one means an item of the presentation, two mean a part
// below such an item.
const QString s_place = QStringLiteral("relationships#");

/// Nothing when it isn't well-formed.
std::optional<QString> namespaceOf(const QString &xml)
{
    QXmlStreamReader reader(xml);
    reader.readNextStartElement();
    // Taken while the reader stands on the root element, since reading on moves it away.
    // Well-formed markup without a namespace gives an empty text, which is not the same as
    // nothing.
    const QString found = reader.namespaceUri().toString();
    // The rest is read just to find errors. A root that starts well but holds an unclosed element
    // shows its fault only further down.
    while (!reader.atEnd())
        reader.readNext();
    return reader.hasError() ? std::nullopt : std::make_optional(found);
}

/// A part and the one below it that tells its id.
struct StoredPart {
    QString owner, id;
    zbase::ByteSourcePtr bytes;
    QString xml() const { return QString::fromUtf8(bytes->read()); }
};

// Works in two passes, because a properties part may stand in the list before the item it belongs
// to.
std::vector<StoredPart> itemsOf(KPresentation *presentation)
{
    std::vector<StoredPart> items;
    const std::vector<zav::RawParts::Part> &parts = presentation->getRecord()->rawParts().parts();
    for (const zav::RawParts::Part &part : parts) {
        // Exactly one # keeps to items of the presentation itself and leaves out those that hang
        // deeper.
        if (part.name == s_type && part.bytes && part.owner.count(QLatin1Char('#')) == 1)
            items.push_back({ part.owner, {}, part.bytes });
    }
    for (const zav::RawParts::Part &part : parts) {
        for (StoredPart &item : items) {
            // The # at the end of the prefix matters: without it an item at relationships#xml1
            // would also claim relationships#xml12#rId1.
            if (part.name != s_type + QLatin1String("Props") || !part.owner.startsWith(item.owner + QLatin1Char('#')))
                continue;
            QXmlStreamReader reader(xml::withoutEntities(part.bytes->read()));
            reader.readNextStartElement();
            for (const QXmlStreamAttribute &attribute : reader.attributes()) {
                // The name is compared without its prefix, so ds:itemID fits whatever prefix the
                // file uses. An item without such a part keeps an empty id.
                if (attribute.name() == QLatin1String("itemID"))
                    item.id = attribute.value().toString();
            }
        }
    }
    return items;
}

void remove(zav::RawParts *kept, const QString &owner)
{
    // A copy, because removing from kept changes the list that is being walked.
    const std::vector<zav::RawParts::Part> all = kept->parts();
    for (const zav::RawParts::Part &part : all) {
        // Takes the item and what hangs below it, so no properties part stays behind without its
        // item.
        if (part.owner == owner || part.owner.startsWith(owner + QLatin1Char('#')))
            kept->remove(part.owner, part.name);
    }
}

// Writes the pair in the form that itemsOf looks for. For the owner relationships#xml1A2B3C4D the
// properties go to relationships#xml1A2B3C4D#rId1, which has a second # and starts with the owner
// and a #.
void append(zav::RawParts *kept, const QString &owner, const QString &id, const QString &xml)
{
    const QByteArray properties = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\n<ds:datastoreItem ds:itemID=\"" + id.toUtf8()
        + "\" xmlns:ds=\"http://schemas.openxmlformats.org/officeDocument/2006/customXml\"><ds:schemaRefs/></ds:datastoreItem>";
    kept->append({ owner, s_type, QStringLiteral("application/xml"), zbase::byteSource(xml.toUtf8(), QStringLiteral("customXml/item1.xml")) });
    kept->append({ owner + QLatin1String("#rId1"), s_type + QLatin1String("Props"),
        QStringLiteral("application/vnd.openxmlformats-officedocument.customXmlProperties+xml"),
        zbase::byteSource(properties, QStringLiteral("customXml/itemProps1.xml")) });
}

// One part, known by its owner path. It holds no content, so it shows changes made through other
// objects, and its getters fail once the part is deleted.
class Part : public KPresentationChild<KCoreObject<oldapi::CustomXMLPart>> {
    Z_MAP_BEGIN(Part)
    Z_ITEM(oldapi::CustomXMLPart)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit Part(QString owner)
        : m_owner(std::move(owner))
    {
    }
    HRESULT get_Id(BSTR *result) override
    {
        return read(result, [](const StoredPart &item) { return item.id; });
    }
    HRESULT get_XML(BSTR *result) override
    {
        return read(result, [](const StoredPart &item) { return item.xml(); });
    }
    HRESULT get_NamespaceURI(BSTR *result) override
    {
        return read(result, [](const StoredPart &item) { return namespaceOf(item.xml()).value_or(QString()); });
    }
    HRESULT LoadXML(BSTR xml) override
    {
        // Tested before change() starts, so markup that isn't well-formed doesn't touch the
        // document.
        if (!namespaceOf(bstrToQString(xml)))
            return E_INVALIDARG;
        return change(
            { "CustomXMLPart", "LoadXML" },
            [=](KPresentation *own) -> HRESULT {
                // Read before the removal, as the id is needed again below. Owner and id both stay
                // the same, so objects and ids that scripts already hold still lead to this part.
                const std::optional<StoredPart> old = item();
                zav::RawParts kept = own->getRecord()->rawParts();
                if (!old)
                    return E_FAIL;
                remove(&kept, m_owner);
                append(&kept, m_owner, old->id, bstrToQString(xml));
                return own->getRecord()->setRawParts(kept);
            },
            xml);
    }
    HRESULT Delete() override
    {
        return change({ "CustomXMLPart", "Delete" }, [=](KPresentation *own) -> HRESULT {
            zav::RawParts kept = own->getRecord()->rawParts();
            // The part may have been deleted through another object since this one was made.
            if (!item())
                return E_FAIL;
            remove(&kept, m_owner);
            return own->getRecord()->setRawParts(kept);
        });
    }

private:
    std::optional<StoredPart> item() const
    {
        for (const StoredPart &item : document() ? itemsOf(document()) : std::vector<StoredPart>()) {
            if (item.owner == m_owner)
                return item;
        }
        return {};
    }
    template <class Read> HRESULT read(BSTR *result, Read &&text) const
    {
        const std::optional<StoredPart> own = item();
        // A missing result pointer is reported first, then a part or document that is gone. Only
        // after both tests is text run.
        return !result ? E_INVALIDARG : own ? (*result = bstrFrom(text(*own)), S_OK) : E_FAIL;
    }
    const QString m_owner;
};

/// All of them, or those of one namespace.
class Parts : public KPresentationChild<KNumberedItems<oldapi::CustomXMLParts>> {
    Z_MAP_BEGIN(Parts)
    Z_ITEM(oldapi::CustomXMLParts)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Without a namespace the collection holds all parts. An empty one is a filter too: it picks
    // parts whose root has no namespace.
    explicit Parts(std::optional<QString> wanted = {})
        : m_namespace(std::move(wanted))
    {
    }
    HRESULT get_Count(int32_t *result) override
    {
        return !result ? E_INVALIDARG : document() ? (*result = int32_t(items().size()), S_OK) : E_FAIL;
    }
    HRESULT Item(VARIANT index, oldapi::CustomXMLPart **result) override
    {
        const VariantArg wanted(index);
        // A text is taken as an id. SelectByID answers S_FALSE for an unknown one, which has to
        // become an error here, as scripts index with this method.
        if (wanted.isText())
            return SelectByID(wanted.toBstr(), result) == S_OK ? S_OK : DISP_E_BADINDEX;
        const std::vector<StoredPart> all = items();
        const int place = listPlace(wanted.toLong());
        return place < 0 || place >= int(all.size()) ? DISP_E_BADINDEX : make(all[size_t(place)].owner, result);
    }
    HRESULT Add(BSTR xml, oldapi::CustomXMLPart **result) override
    {
        if (!namespaceOf(bstrToQString(xml)))
            return E_INVALIDARG;
        const QString id = QUuid::createUuid().toString().toUpper();
        // The id starts with a brace, so the eight characters after it are its first group:
        // {1A2B3C4D-...} gives relationships#xml1A2B3C4D.
        const QString owner = s_place + QLatin1String("xml") + id.mid(1, 8);
        const HRESULT hr = change(
            { "CustomXMLParts", "Add" },
            [&](KPresentation *own) {
                zav::RawParts kept = own->getRecord()->rawParts();
                append(&kept, owner, id, bstrToQString(xml));
                return own->getRecord()->setRawParts(kept);
            },
            xml);
        // Without a result pointer the part is added all the same and just isn't handed back.
        return SUCCEEDED(hr) && result ? make(owner, result) : hr;
    }
    // Ids are compared without regard to case. The search goes through items(), so a collection of
    // one namespace finds its own parts only. No match is no error: the result is null with
    // S_FALSE.
    HRESULT SelectByID(BSTR id, oldapi::CustomXMLPart **result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = nullptr;
        for (const StoredPart &item : items()) {
            if (item.id.compare(bstrToQString(id), Qt::CaseInsensitive) == 0)
                return make(item.owner, result);
        }
        return S_FALSE;
    }
    HRESULT SelectByNamespace(BSTR namespaceUri, oldapi::CustomXMLParts **result) override
    {
        if (!result || !document())
            return result ? E_FAIL : E_INVALIDARG;
        // Starts from the whole presentation, not from this collection, so selecting within a
        // selection doesn't combine the two namespaces.
        auto *some = zbase::KComObject<Parts>::create(bstrToQString(namespaceUri));
        some->init(presentation());
        *result = some;
        return S_OK;
    }

private:
    std::vector<StoredPart> items() const
    {
        std::vector<StoredPart> all = document() ? itemsOf(document()) : std::vector<StoredPart>();
        // Parts that aren't well-formed give nothing, which differs from any wanted namespace, so
        // a filtered collection leaves them out. An unfiltered one keeps them.
        if (m_namespace)
            all.erase(std::remove_if(all.begin(), all.end(), [=](const StoredPart &item) { return namespaceOf(item.xml()) != m_namespace; }), all.end());
        return all;
    }
    // Doesn't look whether the part exists. An object for a missing owner would fail when it is
    // read.
    HRESULT make(const QString &owner, oldapi::CustomXMLPart **result) const
    {
        auto *part = zbase::KComObject<Part>::create(owner);
        part->init(presentation());
        *result = part;
        return S_OK;
    }
    const std::optional<QString> m_namespace;
};

}

HRESULT createCustomXmlParts(KVPresentation *presentation, oldapi::CustomXMLParts **out)
{
    return createChild<Parts>(presentation, out);
}
