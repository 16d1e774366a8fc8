/*
 * Keeps pictures of slides for reuse, with one cache for each presentation and one manager that
 * limits the memory of all together. The manager holds the images in a list, and each cache finds
 * its own through places in that list, so both sides must be changed together. A view draws what
 * there is and learns from the returned quality whether a better picture is needed. Painting one
 * can take several turns, and changes to slides only mark pictures as stale, so that something can
 * be shown until the new one is done.
 */
#include "vyn/view/images/slide_cache.h"

#include "core/app/style/style.h"
#include "core/layer/paint_turn.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QTimer>

#include <map>

// ---------------------------------------------------------------------------------------------- what all of them share

KBitmap4CacheMgr::Place KBitmap4CacheMgr::add(KPresCache *owner, int slideId, const QImage &image)
{
    // New pictures go to the front and room is made from the back. The owner's drop calls remove,
    // which lowers m_used and so brings the loop to its end; the owner may be another
    // presentation's cache.
    m_pictures.push_front({ owner, slideId, image });
    m_used += size_t(image.sizeInBytes());
    // What was just made stays, however large it is.
    while (m_used > m_limit && m_pictures.size() > 1)
        m_pictures.back().owner->drop(std::prev(m_pictures.end()));
    return m_pictures.begin();
}

// Clears only the manager's side: the owner has to give up its own entry too, as the place is
// invalid afterwards.
void KBitmap4CacheMgr::remove(Place place)
{
    m_used -= size_t(place->image.sizeInBytes());
    m_pictures.erase(place);
}

namespace {

struct Shared {
    KBitmap4CacheMgr pictures;
    std::map<IPresentation *, std::unique_ptr<KPresCache>> caches;
};

/// Never destroyed: a document that is still open when the program ends has gone before.
Shared &shared()
{
    static auto *all = new Shared;
    return *all;
}

}

KBitmap4CacheMgr *KPresCache::GetBitmapMgr()
{
    return &shared().pictures;
}

// Makes the cache on first request; the pointer holds until DelInstance or clearAll.
KPresCache *KPresCache::GetInstance(IPresentation *presentation)
{
    std::unique_ptr<KPresCache> &cache = shared().caches[presentation];
    if (!cache)
        cache = std::make_unique<KPresCache>(presentation);
    return cache.get();
}

// Caches are found by address, so one left behind would be handed to a later presentation at the
// same address.
void KPresCache::DelInstance(IPresentation *presentation)
{
    shared().caches.erase(presentation);
}

void KPresCache::clearAll()
{
    shared().caches.clear();
}

// ---------------------------------------------------------------------------------------------------- one presentation

struct KPresCache::Begun {
    // The picture being painted, kept between turns. It is continued only for the same slide and
    // size.
    int slideId;
    std::unique_ptr<zpt::ImagePainter> painter;
    PaintTurn turn {};
    bool hasHoles = false; ///< where photos are missing
};

KPresCache::KPresCache(IPresentation *presentation)
    : m_presentation(presentation)
{
}

KPresCache::KPresCache(const KPresCache &other)
    : m_presentation(other.m_presentation)
{
    // Copied to a list first, because add may drop pictures of the other cache and so change the
    // container during the loop.
    std::vector<std::pair<int, QImage>> pictures;
    for (const KBitmap4CacheMgr::Place &place : other.m_pictures)
        pictures.emplace_back(place->slideId, place->image);
    for (const auto &[slideId, image] : pictures) // some of the other's may have to make room
        m_pictures.insert(slideId, GetBitmapMgr()->add(this, slideId, image));
}

KPresCache::~KPresCache()
{
    clearCacheEntries();
}

/// A pixel more or less comes from the place on the screen, not from the zoom.
static bool fits(const QImage &image, const QSize &pixels)
{
    // Compares widths only. For 200 pixels the tolerance is 1 + 200 / 50 = 5, so 195 to 205 fit.
    return qAbs(image.width() - pixels.width()) <= 1 + pixels.width() / 50;
}

const KBitmap4CacheMgr::Picture *KPresCache::pictureFor(ISlideBase *slide, const QSize &pixels) const
{
    const KBitmap4CacheMgr::Picture *best = nullptr;
    int least = 0;
    for (auto found = m_pictures.constFind(idOf(slide)); found != m_pictures.constEnd() && found.key() == idOf(slide); ++found) {
        const KBitmap4CacheMgr::Picture &picture = **found;
        // Enlarged pictures look worse than reduced ones.
        const int missing = pixels.width() - picture.image.width();
        // Missing pixels count double: for a width of 200, an image of 180 has fault 40 and one of
        // 230 has 30, so the larger one wins. The large addend puts stale pictures behind fresh
        // ones.
        const int fault = (missing > 0 ? 2 * missing : -missing) + (picture.stale ? 100000 : 0);
        if (!best || fault < least) {
            best = &picture;
            least = fault;
        }
    }
    return best;
}

KPresCache::Quality KPresCache::HasSlideCache(ISlideBase *slide, const QSize &pixels)
{
    const KBitmap4CacheMgr::Picture *picture = pictureFor(slide, pixels);
    return !picture ? Missing : fits(picture->image, pixels) && !picture->stale ? Good : Rough;
}

KPresCache::Quality KPresCache::DrawOneSlideVisual(
    zpt::PainterExt *painter, ISlideBase *slide, const QRect &target, bool rounded)
{
    // Fine screens have several pixels where others have one.
    const QSize pixels = target.size() * painter->device()->devicePixelRatioF();
    const KBitmap4CacheMgr::Picture *picture = pictureFor(slide, pixels);
    if (!picture)
        return Missing;
    // The manager's touch needs the place in the list, while pictureFor gives only a pointer, so
    // the place is looked up by address.
    for (const Place &place : m_pictures.values(picture->slideId)) {
        if (&*place == picture)
            GetBitmapMgr()->touch(place);
    }
    const QImage &image = picture->image;
    zpt::GraphicsStorer state(painter->painter());
    painter->resetTransform();
    const bool sameSize = image.size() == pixels;
    painter->setRenderHint(QPainter::SmoothPixmapTransform, !sameSize);
    const double radius = rounded ? KQIVStyle::dpiScaled(getDocVisualSlideMetrics(ThumbnailRadius)) : 0;
    if (radius > 0) {
        // Filling a path with the picture has soft edges; clipping to it has none.
        painter->setRenderHint(QPainter::Antialiasing);
        QBrush brush(image);
        // Maps the image to the target: 400 pixels on a target 200 wide are scaled by 0.5 and then
        // moved to its corner.
        brush.setTransform(
            QTransform::fromTranslate(target.x(), target.y())
                .scale(double(target.width()) / image.width(), double(target.height()) / image.height()));
        painter->fillPath(makeRoundedSlidePath(painter, target, radius), brush);
    } else {
        painter->painter()->drawImage(target, image);
    }
    return HasSlideCache(slide, pixels);
}

// True means that a complete picture is stored or that the size is empty. With ready, false can
// mean that the work is unfinished: ready is called later, and a call with the same slide and size
// then goes on.
bool KPresCache::DrawOneSlideVisualToCache(ISlideBase *slide, const QSize &pixels, const std::function<void()> &ready)
{
    if (pixels.isEmpty())
        return true;
    std::unique_ptr<SlideImgGenerator> &generator = m_generators[slide->isMasterKind()];
    if (!generator) {
        generator = std::make_unique<SlideImgGenerator>(
            m_presentation->documentLayer(), slide->isMasterKind() ? MasterThumbnailsView : SorterView);
    }
    const int id = idOf(slide);
    if (!m_begun || m_begun->slideId != id || m_begun->painter->image().size() != pixels)
        m_begun.reset(new Begun { id, slidePainter(slide, pixels) });
    std::unique_ptr<zpt::PictureHurry> hurry;
    if (ready)
        hurry = std::make_unique<zpt::PictureHurry>(zpt::PictureHurry::LeaveOut, ready);
    m_begun->turn.run([&] { generator->paint(m_begun->painter.get(), slide, { QPointF(), getSlideSizeF(m_presentation) }); });
    // Gathered over all turns, since a later complete turn doesn't fill holes of an earlier one.
    m_begun->hasHoles |= hurry && !hurry->isComplete();
    if (ready && !m_begun->turn.isFinished()) {
        // Through the event loop, so that ready never runs inside this call.
        QTimer::singleShot(0, ready);
        return false;
    }
    const std::unique_ptr<Begun> painted = std::move(m_begun);
    painted->painter->end();
    const QImage image = painted->painter->image();
    const bool complete = !painted->hasHoles;
    if (!complete && hurry && hurry->isComplete()) // what an earlier turn left out may have come before this one
        QTimer::singleShot(0, ready);
    // What there was before is better than a slide with holes, unless it was nothing.
    if (!complete && m_pictures.contains(id))
        return false;
    // values() gives a copy, so drop can erase from the container meanwhile. Fresh pictures of
    // clearly different widths stay for other zooms.
    for (const Place &old : m_pictures.values(id)) {
        if (old->stale || fits(old->image, pixels))
            drop(old);
    }
    const Place place = GetBitmapMgr()->add(this, id, image);
    // A first picture with holes is kept but marked, so it counts as Rough and the next complete
    // one replaces it.
    place->stale = !complete;
    m_pictures.insert(id, place);
    return complete;
}

void KPresCache::forgetBegun(int slideId)
{
    if (m_begun && m_begun->slideId == slideId)
        m_begun.reset();
}

void KPresCache::markStale(int slideId, bool withFollowers)
{
    // The begun picture may belong to a follower, so it goes whatever its slide is.
    if (withFollowers)
        m_begun.reset();
    forgetBegun(slideId);
    for (const Place &place : qAsConst(m_pictures)) {
        SlideLayer *layer = m_presentation->documentLayer()->getSlideById(place->slideId);
        ISlideBase *slide = layer ? layer->getSlide() : nullptr;
        bool changed = place->slideId == slideId;
        // Climbs from the picture's slide through those it follows: if a slide follows a layout
        // and that a master, a change of the master marks the slide too.
        for (; withFollowers && !changed && slide; slide = slide->getFollowedSlide())
            changed = idOf(slide) == slideId;
        place->stale |= changed;
    }
}

void KPresCache::markAllStale()
{
    m_begun.reset();
    for (const Place &place : qAsConst(m_pictures))
        place->stale = true;
}

void KPresCache::drop(Place place)
{
    const int id = place->slideId;
    for (auto found = m_pictures.find(id); found != m_pictures.end() && found.key() == id; ++found) {
        // A slide can have pictures in several sizes, so the id alone doesn't tell which entry to
        // erase.
        if (*found == place) {
            m_pictures.erase(found);
            break;
        }
    }
    // Last, because the search above still compares with this place.
    GetBitmapMgr()->remove(place);
}

void KPresCache::clearCacheEntries()
{
    m_begun.reset();
    // Calls remove instead of drop, which would erase from the container under the loop. The
    // entries are dead until clear() follows.
    for (const Place &place : qAsConst(m_pictures))
        GetBitmapMgr()->remove(place);
    m_pictures.clear();
}
