#pragma once
// Pictures of slides for panes that show many. A slide is painted once for each size, and again when it has changed.
#include "core/layer/input.h"

#include <QHash>
#include <QImage>
#include <QRect>

#include <functional>
#include <list>
#include <memory>

class KPresCache;
class SlideImgGenerator;
struct IPresentation;
struct ISlideBase;
namespace zpt {
class PainterExt;
}

/// Keeps the pictures of all open documents below a common size. Those that nobody drew for the longest time go first.
class KBitmap4CacheMgr {
public:
    struct Picture {
        KPresCache *owner;
        int slideId;
        QImage image;
        bool stale = false; ///< the slide has changed since
    };
    using Place = std::list<Picture>::iterator;

    Place add(KPresCache *owner, int slideId, const QImage &image);
    void remove(Place place);
    void touch(Place place) { m_pictures.splice(m_pictures.begin(), m_pictures, place); }
    void setLimit(size_t bytes) { m_limit = bytes; }

private:
    std::list<Picture> m_pictures; ///< the one that was drawn last comes first
    size_t m_used = 0;
    size_t m_limit = size_t(64) << 20;
};

/// The pictures of one presentation.
class KPresCache {
public:
    explicit KPresCache(IPresentation *presentation);
    ~KPresCache();
    /// Has the same pictures, until a slide changes.
    KPresCache(const KPresCache &other);
    KPresCache &operator=(const KPresCache &) = delete;

    /// Made on first request.
    static KPresCache *GetInstance(IPresentation *presentation);
    /// Before the document closes.
    static void DelInstance(IPresentation *presentation);
    static void clearAll();
    static KBitmap4CacheMgr *GetBitmapMgr();

    enum Quality { Missing, Rough, Good };
    /// Rough: of another size, or of what the slide was before.
    Quality HasSlideCache(ISlideBase *slide, const QSize &pixels);
    /// Draws what there is, the picture that suits the painter's screen; a rounded slide has the corners of the theme.
    Quality DrawOneSlideVisual(zpt::PainterExt *painter, ISlideBase *slide, const QRect &target, bool rounded);
    /// Paints the slide anew. False: it takes long, or photos in it do; `ready` is called when it is worth another try.
    /// Without it, what takes too long is left out.
    bool DrawOneSlideVisualToCache(ISlideBase *slide, const QSize &pixels, const std::function<void()> &ready = {});

    /// Pictures of slides that changed stay until there are new ones. Followers of a layout or master change with it.
    void markStale(int slideId, bool withFollowers = false);
    void markAllStale();
    void clearCacheEntries();

private:
    friend class KBitmap4CacheMgr;
    using Place = KBitmap4CacheMgr::Place;
    /// Of several sizes the one that needs the least stretching, and rather a new one. Null without any.
    const KBitmap4CacheMgr::Picture *pictureFor(ISlideBase *slide, const QSize &pixels) const;
    void drop(Place place);

    struct Begun;
    void forgetBegun(int slideId);

    IPresentation *m_presentation;
    std::unique_ptr<Begun> m_begun; ///< a picture that takes several turns
    QMultiHash<int, Place> m_pictures;
    std::unique_ptr<SlideImgGenerator> m_generators[2]; ///< of slides; of masters and layouts
};
