/*
 * Keeps what the drawings of a document share: its pictures, its media and the default properties.
 * One service serves the whole process and finds the DataMgr of a data layer, or makes it on first
 * demand. Media and tags are atoms, which call _zav_WriteLockAtom before they change, so that the
 * undo history can keep their former state. When a medium is copied into another document, its
 * link is rewritten by linkElsewhere(), as links are read relative to a document's folder.
 */
#include "core/drawing/data_mgr.h"

#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/base/name_places.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_store.h"
#include "core/layer/context.h"
#include "core/store/atom.h"
#include "core/store/property_bag.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace drawing {

namespace {

// The high bits keep the ids of texts and numbers apart, the low ones are the property's index: 2
// becomes 0xF0000002 or 0xE0000002.
constexpr uint32_t TextId = 0xF0000000, NumberId = 0xE0000000;

constexpr bool isTextOfMedium(int property)
{
    return property == MediaName || property == MediaLink || property == MediaBookmarks;
}

// Built once, at the first call. The entries are in the order of the properties, which idOf()
// relies on.
const KPropertySchema &mediaSchema()
{
    static const struct Table {
        KPropertyEntry entries[MediaPropertyCount];
        KPropertySchema schema { MediaPropertyCount, entries };
        Table()
        {
            for (uint32_t i = 0; i < MediaPropertyCount; ++i)
                entries[i] = { (isTextOfMedium(int(i)) ? TextId : NumberId) | i, 0 };
        }
    } table;
    return table.schema;
}

class MediaAtom : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKExObjAtom {
    Z_MAP_BEGIN(MediaAtom)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKExObjAtom)
    Z_ITEM_AS(IKMediaProperties, IKExObjAtom)
    Z_MAP_END
public:
    using Register = std::shared_ptr<std::vector<MediaAtom *>>;

    MediaAtom(int kind, const Register &all)
        : m_kind(kind)
        , m_properties(&mediaSchema())
        , m_all(all)
    {
        m_all->push_back(this);
    }
    MediaAtom(const MediaAtom &) = default;
    MediaAtom &operator=(const MediaAtom &) = default;
    ~MediaAtom()
    {
        // Copies that the undo history keeps aren't in the list.
        m_all->erase(std::remove(m_all->begin(), m_all->end(), this), m_all->end());
    }

    HRESULT GetMediaKind(int *kind) override
    {
        if (!kind)
            return E_POINTER;
        *kind = m_kind;
        return S_OK;
    }
    HRESULT SetMediaKind(int kind) override
    {
        _zav_WriteLockAtom(this);
        m_kind = kind;
        return S_OK;
    }
    HRESULT SetProperty(int property, ZVALUE value) override
    {
        // Whether a medium is embedded follows from its data, so it can be read but not set.
        if (!isProperty(property) || property == MediaEmbedded)
            return E_INVALIDARG;
        if (isTextOfMedium(property))
            return setText(property, QString::fromUtf16(reinterpret_cast<const char16_t *>(value)));
        _zav_WriteLockAtom(this);
        return m_properties.set(NumberId | uint32_t(property), value);
    }
    HRESULT GetProperty(int property, ZVALUE *out) override
    {
        if (!out || !isProperty(property))
            return E_INVALIDARG;
        if (property == MediaEmbedded) {
            *out = m_data != nullptr;
            return S_OK;
        }
        // E_FAIL tells that the property was never set, which copyMedia() uses to leave it unset
        // in the copy. The value is handed out as the bag holds it, without a reference for the
        // caller.
        const ZVALUE *value = m_properties->ownValue(idOf(property));
        if (!value)
            return E_FAIL;
        *out = *value;
        return S_OK;
    }
    HRESULT RemoveProperty(int property) override
    {
        if (!isProperty(property))
            return E_INVALIDARG;
        _zav_WriteLockAtom(this);
        m_properties.remove(idOf(property));
        return S_OK;
    }

    int mediaKind() const override { return m_kind; }
    zbase::ByteSourcePtr data() const override { return m_data; }
    HRESULT setData(const zbase::ByteSourcePtr &data) override
    {
        _zav_WriteLockAtom(this);
        m_data = data;
        return S_OK;
    }
    QString text(int property) const override
    {
        // Asking for a number here gives an empty text rather than its bits read as a block.
        const ZVALUE *value = isTextOfMedium(property) ? m_properties->ownValue(idOf(property)) : nullptr;
        return value ? KSharedBlock::toQString(*value) : QString();
    }
    HRESULT setText(int property, const QString &text) override
    {
        if (!isTextOfMedium(property))
            return E_INVALIDARG;
        _zav_WriteLockAtom(this);
        return m_properties.setText(idOf(property), text);
    }

private:
    static bool isProperty(int property) { return property >= 0 && property < MediaPropertyCount; }
    static uint32_t idOf(int property) { return mediaSchema().entries[property].id; }

    int m_kind;
    zav::KPropertyBagRef m_properties;
    zbase::ByteSourcePtr m_data;
    Register m_all;
};

class Tags : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKTags {
    Z_MAP_BEGIN(Tags)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKTags)
    Z_MAP_END
public:
    int count() const override { return int(m_tags.size()); }
    // An unknown name has index -1, for which valueAt() gives an empty text. So a missing tag and
    // an empty one look the same here.
    QString value(const QString &name) const override { return valueAt(indexOf(name)); }
    HRESULT setValue(const QString &name, const QString &value) override
    {
        if (name.isEmpty())
            return E_INVALIDARG;
        _zav_WriteLockAtom(this);
        // Replacing a value keeps the tag's place, so indices that callers hold stay right. New
        // tags go to the end.
        const int index = indexOf(name);
        if (index < 0)
            m_tags.push_back({ name, value });
        else
            m_tags[size_t(index)].value = value;
        return S_OK;
    }
    HRESULT remove(const QString &name) override
    {
        const int index = indexOf(name);
        if (index < 0)
            return E_INVALIDARG;
        _zav_WriteLockAtom(this);
        m_tags.erase(m_tags.begin() + index);
        // All tags behind the removed one have moved forward by one, so the remembered places are
        // wrong now.
        m_places.forget();
        return S_OK;
    }
    HRESULT clear() override
    {
        _zav_WriteLockAtom(this);
        m_tags.clear();
        m_places.forget();
        return S_OK;
    }
    QString nameAt(int index) const override { return isIndex(index) ? m_tags[size_t(index)].name : QString(); }
    QString valueAt(int index) const override { return isIndex(index) ? m_tags[size_t(index)].value : QString(); }

private:
    struct Tag {
        QString name, value;
    };
    bool isIndex(int index) const { return index >= 0 && index < count(); }
    // Gives -1 for names that aren't there. The current count goes along with each search, so
    // appended tags are found without forgetting the places.
    int indexOf(const QString &name) const
    {
        return m_places.find(name, count(), [this](int i) { return nameAt(i); });
    }

    std::vector<Tag> m_tags;
    NamePlaces m_places;
};

class DrawingService;

class DataMgr : public IKDrawingDataMgr {
    Z_MAP_BEGIN(DataMgr)
    Z_ITEM(IKDrawingDataMgr)
    Z_MAP_END
public:
    DataMgr(DrawingService *service, IKDataLayer *data)
        : m_service(service)
        , m_data(data)
        , m_pictures(zbase::adoptPtr<PictureStore>(zbase::KComObject<PictureStore>::create()))
    {
        // The folder asks for the names when it needs them, and gets those of that moment.
        m_pictures->folder().setNames([this] { return readLinks(); });
    }
    // The callback holds this object's address. The picture store is counted and may live on with
    // others, so the callback has to go first.
    virtual ~DataMgr() { m_pictures->folder().setNames({}); }
    void zimpFinalRelease();

    IKPictureStore *pictureStore() override { return m_pictures.get(); }
    IKDataLayer *dataLayer() const override { return m_data; }
    HRESULT createMedia(int kind, IKExObjAtom **out) override
    {
        if (!out)
            return E_INVALIDARG;
        *out = nullptr;
        MediaAtom *atom = nullptr;
        // The medium enters itself into the register in its constructor, so media() knows it from
        // here on.
        const HRESULT hr = zav::createAtom(m_data, &atom, kind, m_media);
        if (SUCCEEDED(hr))
            *out = atom;
        return hr;
    }
    // Returns a list of its own, so callers may create or release media while they go through it.
    std::vector<zbase::tv_stdptr<IKExObjAtom>> media() override { return { m_media->begin(), m_media->end() }; }
    void setDefaultProperties(zav::KPropertyBag *bag) override { m_defaults = zav::KPropertyBagRef(bag); }
    zav::KPropertyBag *defaultProperties() const override { return m_defaults.get(); }
    void terminate() override
    {
        m_defaults = {};
        m_pictures->dropUnused();
    }

private:
    QStringList readLinks() const
    {
        QStringList names;
        for (const BlipAtomPtr &picture : linkedPictures(m_pictures.get())) {
            if (!picture->source()) // people's own copies show what they brought
                names.append(picture->fileName());
        }
        return names;
    }

    DrawingService *m_service;
    IKDataLayer *m_data; // outlives the drawings; not counted, or a document would hold itself
    zbase::tv_stdptr<PictureStore> m_pictures;
    zav::KPropertyBagRef m_defaults;
    MediaAtom::Register m_media = std::make_shared<std::vector<MediaAtom *>>();
};

class DrawingService : public zbase::KNonAddRefReleaseUnknown<IKDrawingService> {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        const bool known = id == iidOf<IKDrawingService>() || id == iidOf<IUnknown>();
        *out = known ? this : nullptr;
        return known ? S_OK : E_NOINTERFACE;
    }
    // One manager for each data layer, so that all who ask for the same document share its
    // pictures and media. The caller has to release what it gets.
    HRESULT createDataMgr(IKDataLayer *data, IKDrawingDataMgr **out) override
    {
        if (!out || !data)
            return E_INVALIDARG;
        for (const Entry &entry : m_managers) {
            if (entry.data == data) {
                // The table itself holds no reference, so each further caller needs one added. A
                // new manager comes from create() with one, which goes to its first caller.
                entry.manager->AddRef();
                *out = entry.manager;
                return S_OK;
            }
        }
        *out = zbase::KComObject<DataMgr>::create(this, data);
        m_managers.push_back({ data, *out });
        return S_OK;
    }
    // The pointer is just compared, never followed.
    void forget(const IKDataLayer *data)
    {
        m_managers.erase(std::remove_if(m_managers.begin(), m_managers.end(),
                             [data](const Entry &entry) { return entry.data == data; }),
            m_managers.end());
    }

private:
    struct Entry {
        IKDataLayer *data;
        IKDrawingDataMgr *manager; ///< not counted; takes itself out when it dies
    };
    std::vector<Entry> m_managers;
};

// Defined down here because it needs the whole DrawingService, which is merely declared above
// DataMgr. Without this call, the table would hand out a manager that is gone.
void DataMgr::zimpFinalRelease()
{
    m_service->forget(m_data);
}

}

}

HRESULT CreateDrawingService2(IKDrawingService **out)
{
    if (!out)
        return E_INVALIDARG;
    // Never deleted, so managers that die while the process ends can still reach it.
    static auto *service = new drawing::DrawingService;
    *out = service;
    return S_OK;
}

// Gives the link under which the target document finds the same file. It starts from what the link
// meant in its old folder, because the same relative text would mean another file in the new one.
QString drawing::linkElsewhere(const QString &link, const LinkFolder &from, LinkFolder &to)
{
    const QString folder = from.path();
    // With equal folders, or none known for the source, the link means the same on both sides,
    // unless its file has moved.
    const bool isSame = !from.hasMoved(link) && (folder.isEmpty() || folder == to.path());
    // Empty links, those that aren't files, and exact ones whose file hasn't moved need no
    // translation either. They stay as they are, unless the target's tellsPlace() holds for them
    // and the source isn't of strangers: then the target gives them a name.
    if (link.isEmpty() || isSame || !isFileLink(link) || (isExactLink(link) && !from.hasMoved(link)))
        return !from.isOfStrangers() && to.tellsPlace(link) ? to.nameFor(link, from, link) : link;
    // For a link "a.mp4" from the folder "/one", this is the file in "/one", whatever the target's
    // folder is. If the link was relative, the target then keeps it under a name of its own
    // instead of this whole path.
    const QString file = wholePathOfLink(from.meaningOf(link), folder), meaning = guessedLink(file);
    // By relative ones, others would learn where people keep what they copy from.
    return isRelativeLink(link) || from.isOfStranger(link, folder) || to.isOfStrangers() || to.tellsPlace(file) ? to.nameFor(link, from, meaning) : meaning;
}

/// Null outside of documents.
static zbase::tv_stdptr<IKDrawingDataMgr> dataAround(const IKExObjAtom *medium)
{
    // IKExObjAtom doesn't derive from KDTDAtom. The cast crosses over to the other base of the
    // same object.
    IKDataLayer *const layer = _zav_GetDataLayer(dynamic_cast<const zav::KDTDAtom *>(medium));
    IKDrawingService *service = nullptr;
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    if (layer && SUCCEEDED(CreateDrawingService2(&service)))
        service->createDataMgr(layer, data.put());
    return data;
}

QString drawing::linkOfMedium(const IKExObjAtom *medium)
{
    const QString link = medium->text(MediaLink);
    const auto data = dataAround(medium);
    // Outside of a document there is no folder to read the link by, so its text is returned as it
    // is.
    return data ? linkFolderOf(data->pictureStore()).meaningOf(link) : link;
}

HRESULT copyMedia(IKDataLayer *data, IKExObjAtom *source, IKExObjAtom **out)
{
    if (!source || !out)
        return E_INVALIDARG;
    *out = nullptr;
    IKDrawingService *service = nullptr;
    zbase::tv_stdptr<IKDrawingDataMgr> manager;
    HRESULT hr = CreateDrawingService2(&service);
    if (SUCCEEDED(hr))
        hr = service->createDataMgr(data, manager.put());
    if (SUCCEEDED(hr))
        hr = manager->createMedia(source->mediaKind(), out);
    if (FAILED(hr))
        return hr;
    (*out)->setData(source->data());
    // MediaEmbedded can be read but is refused when set. That is ignored on purpose, as the copy
    // has it from the data that was set before.
    for (int i = 0; i < MediaPropertyCount; ++i) {
        ZVALUE value = 0;
        if (SUCCEEDED(source->GetProperty(i, &value)))
            (*out)->SetProperty(i, value);
    }
    // Applies to linked media that come from another document; embedded ones need no link to be
    // found. It has to follow the loop, which has just copied the link word by word.
    if (const auto former = source->data() ? zbase::tv_stdptr<IKDrawingDataMgr>() : dataAround(source); former && former != manager) {
        const drawing::LinkFolder &from = drawing::linkFolderOf(former->pictureStore());
        drawing::LinkFolder &to = drawing::linkFolderOf(manager->pictureStore());
        const QString link = source->text(MediaLink), here = drawing::linkElsewhere(link, from, to);
        (*out)->setText(MediaLink, here);
        // The target has to know the guest by the link that it has here, not by the former one.
        if (from.isOfGuest(link))
            to.noteGuest(here);
    }
    return S_OK;
}

/// A line each: the time, a blank, the name.
std::vector<MediaBookmark> mediaBookmarks(const IKExObjAtom *medium)
{
    std::vector<MediaBookmark> found;
    // The name is all that follows the first blank, so it may have blanks itself: "12.5 Second
    // verse" is the time 12.5 and the name "Second verse". A time that can't be read becomes 0.
    for (const QString &line : medium->text(MediaBookmarks).split(QLatin1Char('\n'), Qt::SkipEmptyParts))
        found.push_back({ line.section(QLatin1Char(' '), 0, 0).toDouble(), line.section(QLatin1Char(' '), 1) });
    return found;
}

HRESULT setMediaBookmarks(IKExObjAtom *medium, const std::vector<MediaBookmark> &bookmarks)
{
    QStringList lines;
    // Times are written with six significant digits: 1234.5678 is kept as 1234.57.
    for (const MediaBookmark &bookmark : bookmarks)
        lines.append(QString::number(bookmark.time) + QLatin1Char(' ') + bookmark.name);
    return medium->setText(MediaBookmarks, lines.join(QLatin1Char('\n')));
}

// Reading and writing go through this same table, so a part that is added here takes part in both.
static constexpr std::pair<int, float MediaCut::*> kCutParts[] = { { MediaTrimStart, &MediaCut::start },
    { MediaTrimEnd, &MediaCut::end }, { MediaFadeIn, &MediaCut::fadeIn }, { MediaFadeOut, &MediaCut::fadeOut } };

MediaCut mediaCutOf(IKMediaProperties *medium)
{
    MediaCut cut;
    for (const auto &[property, part] : kCutParts) {
        ZVALUE bits = 0;
        float value = 0;
        if (SUCCEEDED(medium->GetProperty(property, &bits))) {
            // The low 32 bits are the float itself, not a rounded number: 1.5 is kept as
            // 0x3FC00000. Copying the bytes avoids converting it.
            const auto word = uint32_t(bits);
            std::memcpy(&value, &word, sizeof value);
        }
        // Parts that aren't set, are negative or are no finite number count as 0, so users of the
        // cut needn't check.
        cut.*part = std::isfinite(value) && value > 0 ? value : 0;
    }
    return cut;
}

HRESULT setMediaCut(IKMediaProperties *medium, const MediaCut &cut)
{
    for (const auto &[property, part] : kCutParts) {
        uint32_t word = 0;
        std::memcpy(&word, &(cut.*part), sizeof word);
        const HRESULT hr = medium->SetProperty(property, ZVALUE(word));
        // Stops at the first failure; parts before it are already written.
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

HRESULT _Dg_CreateTags(AbstractGlobalData *globalData, IKTags **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    drawing::Tags *tags = nullptr;
    // Without global data, the tags are created outside of any data layer.
    const HRESULT hr = zav::createAtom(globalData ? globalData->getDataLayer() : nullptr, &tags);
    if (SUCCEEDED(hr))
        *out = tags;
    return hr;
}
