/*
 * Takes away what arriving pages and shapes may not go on doing, and leaves how they look.
 * designArrived sends strangers' designs through dropTimes and guestsArrived, and tells the
 * animation keeper of the others. guestsArrived lists the shapes once, stills moving pictures and
 * cuts actions on designs, then drops servers, and last lets keepOnButtons decide which of the
 * actions still left may stay. othersArrived does just the part about linked objects. All of them
 * change the page in place and share the picture store of its presentation.
 */
#include "vyn/model/slides/design_arrival.h"

#include "core/base/link_address.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_tools.h"
#include "core/markup/seen_links.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/store/atom.h"
#include "core/text/text_frame.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/design/shapes_below.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <QBuffer>

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>
#include <set>
#include <vector>

using drawing::AbstractShape;
using zbase::tv_stdptr;

// Null without a presentation or its data manager; callers take that as no word about strangers.
static const drawing::LinkFolder *placesOf(IPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

bool isFromStrangers(IPresentation *source, IPresentation *target)
{
    const drawing::LinkFolder *from = placesOf(source), *to = placesOf(target);
    // One side is enough. While a file is read there is no source yet, and only the target can
    // tell.
    return (from && from->isOfStrangers()) || (to && to->isTakingInStrangers());
}

// Asks only the presentation that the text stands in. Text without a page counts as people's own.
bool isFromStrangers(const drawing::AbstractTextFrame *text)
{
    const ISlideBase *page = getSlideBase(text);
    return page && isFromStrangers(const_cast<ISlideBase *>(page)->getPresentation(), nullptr);
}

/// Many begin blank and draw themselves. left: how many pixels may still be unpacked for it.
static QImage fullestFrame(const zpt::VariantImage &moving, double *left)
{
    constexpr int Points = 64; // in a row
    QImage fullest = moving.toImage();
    QByteArray bytes = moving.rawData();
    QBuffer buffer(&bytes);
    zpt::FormatReader reader(&buffer, moving.format());
    QRgb ground = 0;
    int most = -1;
    // The budget is looked at before a frame is unpacked, so the last one may overdraw it. Once it
    // is used up, the picture as toImage gives it stays.
    while (!fullest.isNull() && *left > 0) {
        const QImage frame = reader.read();
        // A frame of 1000 by 1000 costs 1000000 + 4096, so 50 of them are read from a full budget
        // of 50 million.
        if (frame.isNull())
            break;
        *left -= double(frame.width()) * frame.height() + Points * Points;
        // Spreads the 64 points over the frame: at a width of 640, point 63 reads column 630,
        // which never passes the edge. Premultiplied, all fully transparent pixels are equal,
        // whatever colour they hide.
        const auto at = [&frame](int x, int y) { return qPremultiply(frame.pixel(x * frame.width() / Points, y * frame.height() / Points)); };
        // The corner of the first frame is the ground for all later ones, so a frame counts as
        // full by how much differs from that beginning.
        if (most < 0)
            ground = at(0, 0);
        int drawn = 0;
        for (int i = 0; i < Points * Points; ++i)
            drawn += at(i % Points, i / Points) != ground;
        // Of equally full frames the earliest stays. As most begins at -1, the first frame that
        // can be read is always taken.
        if (drawn > most) {
            most = drawn;
            fullest = frame;
        }
    }
    return fullest;
}

static void makeStill(const std::vector<AbstractShape *> &shapes, IKPictureStore *store)
{
    // Shared by all pictures of one call, so that many long ones together can't hold up the
    // arrival.
    double pixels = 50e6; // less than a second
    std::map<IKBlipAtom *, tv_stdptr<IKBlipAtom>> stills; // one picture may stand there a thousand times
    for (AbstractShape *shape : shapes) {
        drawing::Fill picture = drawing::pictureOf(shape);
        drawing::Blip blip = picture.blip();
        // Where no still can be made the entry stays null: later shapes with the same picture skip
        // it instead of trying again.
        const auto [still, isNew] = stills.try_emplace(blip.blipAtom());
        if (isNew)
            store->createFromImage(BlipPng, fullestFrame(drawing::movingPicture(shape), &pixels), still->second.put());
        if (!still->second)
            continue;
        // Only the atom is exchanged in the blip and fill that were read from the shape; their
        // other settings go back with them.
        blip.setBlipAtom(still->second.get());
        picture.setBlip(blip);
        drawing::setPictureOf(shape, picture);
    }
}

static void silence(IKActionSettingImpl *action)
{
    // The link and sound go too, as they are kept apart from the kind of action and would
    // otherwise stay in the settings.
    action->SetAction(NoAction);
    action->SetHyperlink(nullptr);
    action->SetSound(nullptr);
}

/// On, back, to either end or a slide, out of the show, or to a page of the web, which asks first. Placeholders are for people's own words.
static bool isUsualClick(AbstractShape *shape, IKActionSettingImpl *action, int way)
{
    const QString address = addressOf(action);
    const int kind = action->GetAction();
    // The range relies on the order of the enum. A jump must have no address: OpenLink without one
    // stays inside the presentation, while one with an address has to lead out and look like a
    // link.
    const bool isJump = ((kind >= NextSlide && kind <= LastSlide) || kind == EndShow || kind == OpenLink) && address.isEmpty();
    return way == IKActionSettingsImpl::MouseClick && !shape->isPlaceholder() && (isJump || (kind == OpenLink && leadsOut(address) && isSeenLink(shape, address)));
}

using IsMeant = std::function<bool(IKActionSettingImpl *action, int way)>;

/// Only buttons go on doing that: people see them, and beside those of a design there is room for clicks that go on. mostUnseen: part of the page that clear panes may
/// cover together, as they lie over small pictures.
static void keepOnButtons(ISlideBase *page, const QSizeF &size, const std::vector<AbstractShape *> &shapes, double mostUnseen, const IsMeant &isMeant)
{
    constexpr double Part = 0.25;
    const auto areaOf = [](const std::vector<AbstractShape *> &all) {
        // Shapes that overlap are counted twice, so the sum can be more than the page.
        return std::accumulate(all.begin(), all.end(), 0., [](double sum, const AbstractShape *shape) { return sum + coveredBy(*shape).width() * coveredBy(*shape).height(); });
    };
    std::vector<AbstractShape *> acting;
    std::copy_if(shapes.begin(), shapes.end(), std::back_inserter(acting), [&isMeant](AbstractShape *shape) {
        bool acts = false;
        visitActions(shape, [&](IKActionSettingImpl *action, int way) { acts = acts || isMeant(action, way); });
        return acts;
    });
    // On masters and layouts, buttons are spared only while all acting shapes together cover a
    // quarter of the page at most. Above that none is spared, as a click nearly anywhere would hit
    // one. Slides have no such limit.
    if (!page->isMasterKind() || areaOf(acting) <= Part * size.width() * size.height()) {
        const auto buttons = seenAmong(page, acting);
        const auto isButton = [&buttons](AbstractShape *shape) { return !shape->isPlaceholder() && buttons.count(shape); };
        acting.erase(std::remove_if(acting.begin(), acting.end(), isButton), acting.end());
    }
    // Measured again without the spared buttons. With mostUnseen 0.05, remaining shapes over 4% of
    // the page keep their actions and those over 6% lose them; with 0, only shapes without an area
    // pass. Placeholders lose theirs either way.
    const bool mayBeUnseen = areaOf(acting) <= mostUnseen * size.width() * size.height();
    for (AbstractShape *shape : acting) {
        visitActions(shape, [&](IKActionSettingImpl *action, int way) {
            if (isMeant(action, way) && (shape->isPlaceholder() || !mayBeUnseen))
                silence(action);
        });
    }
}

/// A transition stays that only looks nice.
static void dropTimes(ISlideBase *page)
{
    zav::RawParts left;
    for (const zav::RawParts::Part &part : page->getRecord()->rawParts().parts()) {
        // The owner up to the first #: "timing#2" belongs to "timing".
        const QString place = part.owner.section(QLatin1Char('#'), 0, 0);
        const bool isTransition = place == QLatin1String("transition");
        const QByteArray markup = isTransition && part.bytes ? part.bytes->read() : QByteArray();
        // Timing goes whole. Of a transition only the part owned by plain "transition" stays, and
        // only if its markup names neither a sound nor a way to advance; "transition#1" goes.
        if (place != QLatin1String("timing") && (!isTransition || (part.owner == place && !markup.contains("sndAc") && !markup.contains("advTm") && !markup.contains("advClick"))))
            left.append(part);
    }
    page->getRecord()->setRawParts(left);
}

/// Itself, or with its group.
static bool isHidden(const AbstractShape *shape)
{
    // The walk upwards ends where the parent is no shape: the cast gives null, which counts as not
    // hidden.
    return shape && (shape->isHidden() || isHidden(dynamic_cast<const AbstractShape *>(shape->getParent())));
}

static bool isFilm(const AbstractShape *shape)
{
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    return single && single->isVideoShape();
}

/// The fill shows what is seen of its picture now. False when that has no server.
static bool dropServerOf(drawing::Fill *fill, IKPictureStore *store)
{
    const IKBlipAtom *link = fill->blip().blipAtom();
    if (!isLinkedBlip(link) || !leadsOut(link->fileName()))
        return false;
    QImage nothing(1, 1, QImage::Format_ARGB32);
    nothing.fill(Qt::transparent);
    tv_stdptr<IKBlipAtom> own;
    // If the linked picture has been loaded, its bytes become a picture of the presentation's own;
    // otherwise a transparent pixel takes its place. On failure the fill is left as it was.
    if (FAILED(link->source() ? store->create(link->type(), link->source(), own.put()) : store->createFromImage(BlipPng, nothing, own.put())))
        return false;
    fill->setBlip(drawing::Blip(own.get()));
    return true;
}

/// Nothing is loaded for an object here, wherever it lies. Without its file, the shape is the picture that people see of it.
static void dropServerOfObject(AbstractShape *shape)
{
    const QLatin1String object("graphicData");
    if (!shape->isOleObjectShape() || !dml::asksServer(shape->rawParts(), object))
        return;
    zav::RawParts left;
    // All parts of the object go, not just the link, since the rest describes an object that has
    // no file any more.
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (!part.owner.startsWith(object))
            left.append(part);
    }
    shape->setRawParts(left);
}

/// Other programs ask such servers as soon as they open the file. What people see and may load, they hear of. Sounds are put beside the page.
static void dropServers(AbstractShape *shape, bool isSeen, IKPictureStore *store)
{
    dropServerOfObject(shape);
    // This fill is replaced even on shapes that people see; the picture itself is left to the end,
    // where being seen spares it.
    if (drawing::Fill behind = shape->fill(); shape->isPicture() && dropServerOf(&behind, store))
        shape->setFill(behind);
    IKExObjAtom *medium = shape->media();
    const QString played = medium ? medium->text(MediaLink) : QString();
    // Seen or not, a medium loses an address that can't be loaded. A film that nobody sees loses
    // any that leads out, while a sound may keep a loadable one.
    if (leadsOut(played) && (!dml::isLoadable(played) || (!isSeen && isFilm(shape))))
        medium->setText(MediaLink, {});
    if (isSeen)
        return;
    if (drawing::Fill picture = drawing::pictureOf(shape); dropServerOf(&picture, store))
        drawing::setPictureOf(shape, picture);
}

/// On the page as it lies there. Effects may bring it in later.
static bool isSeenOn(const QSizeF &page, const AbstractShape *shape)
{
    constexpr double Least = 0.001; // of the page
    // Cut to the page first, so a shape beside it has no area left. On a page of 1000 by 500
    // units, 25 by 20 is just enough.
    const QRectF whole(QPointF(), page), place = coveredBy(*shape) & whole;
    return !isHidden(shape) && place.width() * place.height() >= Least * whole.width() * whole.height();
}

static std::vector<AbstractShape *> shapesFrom(ISlideBase *page, int first)
{
    std::vector<AbstractShape *> shapes;
    // first counts only the shapes directly on the page. Each group is followed by its members, so
    // callers needn't go into groups themselves.
    for (int i = first; i < page->getShapeTree()->childCount(); ++i) {
        shapes.push_back(page->getShapeTree()->childAt(i));
        if (auto *group = dynamic_cast<drawing::GroupShape *>(shapes.back()))
            visitShapes(group, [&](AbstractShape *member) { shapes.push_back(member); });
    }
    return shapes;
}

/// EMU
static QSizeF sizeOf(ISlideBase *page, const QSizeF &size) { return (size.isEmpty() ? slideSize(page->getPresentation()) : size) * EmuPerTwip; }

void othersArrived(ISlideBase *page, int first, const QSizeF &size)
{
    for (AbstractShape *shape : shapesFrom(page, first)) {
        // Only objects are measured; pictures and media keep their links here, as their owner is
        // unknown.
        if (shape->isOleObjectShape() && !isSeenOn(sizeOf(page, size), shape))
            dropServerOfObject(shape);
    }
}

void guestsArrived(ISlideBase *page, int first, const QSizeF &size)
{
    tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(page->getPresentation()->getDrawingDataManager(data.put())))
        return;
    const std::vector<AbstractShape *> shapes = shapesFrom(page, first);
    std::vector<AbstractShape *> moving;
    const bool isDesign = page->isMasterKind();
    for (AbstractShape *shape : shapes) {
        if (isDesign) {
            shape->setMedia(nullptr);
            // Has to run before keepOnButtons, which measures the shapes that still act: those
            // silenced here no longer count towards the quarter of the page.
            visitActions(shape, [shape](IKActionSettingImpl *action, int way) {
                if (isUsualClick(shape, action, way))
                    action->SetSound(nullptr);
                else
                    silence(action);
            });
        }
        if (isDesign && !drawing::movingPicture(shape).isNull())
            moving.push_back(shape);
    }
    // Gathered first, so that one budget and one set of stills serve all of them. On slides the
    // list is empty and pictures go on moving.
    makeStill(moving, data->pictureStore());
    std::set<unsigned> unseen; // films could fill the screen all the same
    for (AbstractShape *shape : shapes) {
        // Measured against the size of the page that the shapes came from, as they are fitted to
        // this one only later.
        const bool isSeen = isSeenOn(sizeOf(page, size), shape);
        dropServers(shape, isSeen, data->pictureStore());
        if (!isSeen && isFilm(shape))
            unseen.insert(shape->id());
    }
    if (!unseen.empty() && animationKeeper())
        animationKeeper()->keepInPlace(page, unseen);
    // Going back, to either end or out of the show counts for clicks and for the mouse passing
    // over. Going on, links and custom shows count only for the latter, so a click for the next
    // slide may stay on any shape of a slide.
    const auto jumpsAway = [](IKActionSettingImpl *action, int way) {
        const int kind = action->GetAction();
        return (kind >= PreviousSlide && kind <= EndShow) || ((kind == NextSlide || kind == OpenLink || kind == CustomShow) && way == IKActionSettingsImpl::MouseOver);
    };
    constexpr double OverPictures = 0.05;
    // After the cut above, every action left on a design is tested, and unseen shapes get no
    // allowance. On slides only jumps are tested, and unseen shapes may keep them on a twentieth
    // of the page.
    if (isDesign)
        keepOnButtons(page, sizeOf(page, size), shapes, 0, [](IKActionSettingImpl *action, int) { return action->GetAction() > NoAction; });
    else
        keepOnButtons(page, sizeOf(page, size), shapes, OverPictures, jumpsAway);
}

void designArrived(ISlideBase *page, bool isOfStrangers, const QSizeF &size)
{
    if (isOfStrangers) {
        // Times belong to the page and not to its shapes, so they are dropped here and
        // guestsArrived leaves those of slides alone.
        dropTimes(page);
        guestsArrived(page, 0, size);
    } else if (animationKeeper()) {
        animationKeeper()->designArrived(page);
    }
}
