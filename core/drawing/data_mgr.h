#pragma once
// What the drawings of one document share: pictures, media, default looks.
#include "core/drawing/blip.h"

#include <vector>

class AbstractGlobalData;
class QImage;
struct IKDataLayer;
namespace zav {
class KPropertyBag;
}

enum MediaKind : int { MediaUnknown = -1, MediaVideo = 0, MediaSound = 2 };

/// Numbers of a medium's properties. Others are kept as numbers, too.
enum MediaProperty : int {
    MediaName = 0, ///< text
    MediaLink = 1, ///< text: path or address of the file
    MediaEmbedded = 2, ///< 1 when the medium lies in the document; follows from its data
    MediaLength = 3, ///< milliseconds
    MediaBuiltInId = 4,
    MediaSubType = 5,
    MediaLoop = 7,
    MediaHide = 9, ///< while not playing
    MediaRewind = 10,
    MediaVolume = 11,
    MediaTrimStart = 12, ///< 12 to 15 are floats: their 32 bits
    MediaTrimEnd = 13,
    MediaFadeIn = 14,
    MediaFadeOut = 15,
    MediaHasCloudLink = 18,
    MediaBookmarks = 31, ///< text, see mediaBookmarks
    MediaPropertyCount = 32
};

/// The settings of a medium, undoable.
struct IKMediaProperties : IUnknown {
    virtual HRESULT GetMediaKind(int *kind) = 0;
    virtual HRESULT SetMediaKind(int kind) = 0;
    /// A text is passed as the address of its first character.
    virtual HRESULT SetProperty(int property, ZVALUE value) = 0;
    /// Fails and leaves out alone when the property is not set. A text stays valid until the next change.
    virtual HRESULT GetProperty(int property, ZVALUE *out) = 0;
    virtual HRESULT RemoveProperty(int property) = 0;
};
Z_IID(IKMediaProperties, "1462B7F5-FE84-48A2-94E6-ACA039BFFF55")

/// A sound or video of a shape.
struct IKExObjAtom : IKMediaProperties {
    virtual int mediaKind() const = 0;
    /// The embedded file; null for a link.
    virtual zbase::ByteSourcePtr data() const = 0;
    virtual HRESULT setData(const zbase::ByteSourcePtr &data) = 0;
    /// Null when not set.
    virtual QString text(int property) const = 0;
    virtual HRESULT setText(int property, const QString &text) = 0;
};
Z_NAMED_IID(IKExObjAtom)

/// Milliseconds: what is left out at both ends, and how long it takes to grow loud and to fade.
struct MediaCut {
    float start = 0, end = 0, fadeIn = 0, fadeOut = 0;

    bool isWhole() const { return !start && !end && !fadeIn && !fadeOut; }
    friend bool operator==(const MediaCut &a, const MediaCut &b)
    {
        return a.start == b.start && a.end == b.end && a.fadeIn == b.fadeIn && a.fadeOut == b.fadeOut;
    }
};
MediaCut mediaCutOf(IKMediaProperties *medium);
HRESULT setMediaCut(IKMediaProperties *medium, const MediaCut &cut);

/// A named moment, at which effects of a slide may begin. Milliseconds of the whole medium.
struct MediaBookmark {
    double time = 0;
    QString name {};
};
std::vector<MediaBookmark> mediaBookmarks(const IKExObjAtom *medium);
HRESULT setMediaBookmarks(IKExObjAtom *medium, const std::vector<MediaBookmark> &bookmarks);

/// A medium with the same contents in another store.
HRESULT copyMedia(IKDataLayer *data, IKExObjAtom *source, IKExObjAtom **out);

/// All pictures of one document. Equal bytes give the same atom, however often they are stored.
/// Out-parameters come with a reference.
struct IKPictureStore : IUnknown {
    /// BlipUnknown: told from the first bytes. Reads nothing but what that takes.
    virtual HRESULT create(BlipType type, const zbase::ByteSourcePtr &bytes, IKBlipAtom **out) = 0;
    /// Source kinds 1 and 7: a file of this computer, stored as it is. Fails when it holds no picture.
    virtual HRESULT createFromFile(int sourceKind, const QString &path, IKBlipAtom **out, int flags = 0) = 0;
    /// Encodes the image as type; quality -1 is the usual one.
    virtual HRESULT createFromImage(BlipType type, const QImage &image, IKBlipAtom **out, int quality = -1) = 0;
    /// A picture that stays outside the document. It may be missing now; `copy` is what the document keeps of it.
    virtual HRESULT createLink(const QString &path, IKBlipAtom **out, const zbase::ByteSourcePtr &copy = {}) = 0;
    /// Pictures that somebody still holds.
    virtual int count() = 0;
};
Z_NAMED_IID(IKPictureStore)

/// One per document; its shape trees get it before their first shape.
struct IKDrawingDataMgr : IUnknown {
    /// No reference.
    virtual IKPictureStore *pictureStore() = 0;
    virtual IKDataLayer *dataLayer() const = 0;
    /// A new medium with a reference for the caller.
    virtual HRESULT createMedia(int kind, IKExObjAtom **out) = 0;
    /// Everything that createMedia made and somebody still holds, the oldest first.
    virtual std::vector<zbase::tv_stdptr<IKExObjAtom>> media() = 0;
    /// Look of new shapes, from old documents. The bag is shared, not copied.
    virtual void setDefaultProperties(zav::KPropertyBag *bag) = 0;
    virtual zav::KPropertyBag *defaultProperties() const = 0;
    /// The document closes: pictures that nobody holds any more go.
    virtual void terminate() = 0;
};
Z_NAMED_IID(IKDrawingDataMgr)

/// One per process.
struct IKDrawingService : IUnknown {
    /// The same data layer always gives the same manager.
    virtual HRESULT createDataMgr(IKDataLayer *data, IKDrawingDataMgr **out) = 0;
};
Z_NAMED_IID(IKDrawingService)

HRESULT CreateDrawingService2(IKDrawingService **out);

/// Names and values that scripts leave on a shape or slide. Changes can be undone.
struct IKTags : IUnknown {
    virtual int count() const = 0;
    /// Empty when absent.
    virtual QString value(const QString &name) const = 0;
    virtual HRESULT setValue(const QString &name, const QString &value) = 0;
    virtual HRESULT remove(const QString &name) = 0;
    virtual HRESULT clear() = 0;
    virtual QString nameAt(int index) const = 0;
    virtual QString valueAt(int index) const = 0;
};
Z_NAMED_IID(IKTags)

HRESULT _Dg_CreateTags(AbstractGlobalData *globalData, IKTags **out);
