#pragma once
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"

#include <QStringList>

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

namespace drawing {

/// The bytes that a document has at a moment. Any thread may compare others with them, which reads both.
class StoredBytes {
public:
    /// The document's own, if it has the same; else those that came. Own pictures are read, as who inserts one again shows it.
    zbase::ByteSourcePtr sameAs(const zbase::ByteSourcePtr &bytes) const;

private:
    friend class PictureStore;
    std::unordered_multimap<uint64_t, BlipAtomPtr> m_pictures;
};

/// The pictures of one document by size and checksum. It holds them itself, and lets go of those that nobody else has
/// whenever their number has doubled.
class PictureStore : public IKPictureStore {
    Z_MAP_BEGIN(PictureStore)
    Z_ITEM(IKPictureStore)
    Z_MAP_END
public:
    virtual ~PictureStore();

    HRESULT create(BlipType type, const zbase::ByteSourcePtr &bytes, IKBlipAtom **out) override;
    HRESULT createFromFile(int sourceKind, const QString &path, IKBlipAtom **out, int flags) override;
    HRESULT createFromImage(BlipType type, const QImage &image, IKBlipAtom **out, int quality) override;
    HRESULT createLink(const QString &path, IKBlipAtom **out, const zbase::ByteSourcePtr &copy = {}) override;
    int count() override;
    /// Those that somebody else holds.
    std::vector<BlipAtomPtr> pictures();
    void dropUnused();
    /// Pictures that lie outside, the oldest first.
    const std::vector<BlipAtomPtr> &links() const { return m_links; }
    StoredBytes storedBytes() const;
    /// For a picture that comes in: what this document has of the same now, or the one that gets its pages, which may be more than people see. Null for others.
    /// Any thread may ask, at any time, but one after the other.
    using OwnPicture = std::function<zbase::ByteSourcePtr(const zbase::ByteSourcePtr &)>;
    OwnPicture ownPicture() const;
    void setReceiver(const PictureStore &receiver) { m_receiverHas = receiver.ownPicture(); }
    /// That of the document; empty while it has none.
    void setFolder(const QString &path) { m_folder->set(path); }
    LinkFolder &folder() { return *m_folder; }

private:
    void cleanSometimes();

    const std::shared_ptr<LinkFolder> m_folder = std::make_shared<LinkFolder>();
    std::unordered_multimap<uint64_t, BlipAtomPtr> m_pictures;
    std::vector<BlipAtomPtr> m_links;
    OwnPicture m_receiverHas {};
    size_t m_nextCleaning = 64;
};

/// A picture file as presentations keep it: upright, in a format that other programs know, and without what nobody sees of it.
struct PictureFile {
    BlipType type = BlipOther;
    zbase::ByteSourcePtr bytes {}; ///< null when it can't be read
    HRESULT failure = E_FAIL;
};
/// Any thread may ask.
PictureFile readPictureFile(const QString &path);
/// The same for one in a format that presentations don't have. suffix: of its file, as some formats have no mark.
PictureFile readConverted(const QByteArray &bytes, const QByteArray &suffix);
/// A picture from elsewhere without what nobody sees of it; where other programs wouldn't know it, in a format that they do.
zbase::ByteSourcePtr inKnownFormat(const zbase::ByteSourcePtr &bytes);

/// Many files that other threads have read: while this lives, createFromFile takes them from here.
class ReadPictures {
public:
    ReadPictures(const QStringList &paths, std::vector<PictureFile> pictures);
    ~ReadPictures();
    ReadPictures(const ReadPictures &) = delete;

private:
    friend class PictureStore;
    const QStringList m_paths;
    const std::vector<PictureFile> m_pictures;
    const ReadPictures *const m_former;
};

/// As a file of that type; quality -1 is the usual one. Empty when that can't be. Any thread may ask.
QByteArray packedPicture(BlipType type, const QImage &image, int quality = -1);
/// A picture outside any store. BlipUnknown: told from the bytes.
BlipAtomPtr createBlipAtom(BlipType type, const zbase::ByteSourcePtr &bytes);

}
