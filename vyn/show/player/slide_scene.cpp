/*
 * Cuts a slide into painted parts once, in the constructor, and then puts them together for any
 * moment of its animations. The constructor lists the objects, has takeSlideApart paint them and
 * measure their places, and adds sharper, re-lettered or coarser copies where the time line or the
 * size calls for them. When painting, the time line turns the played steps into looks, partsNow
 * picks a picture and a look per part, and paint or moment draws those from the lowest up.
 * Objects, looks and places share one index, so their order must not change after construction.
 * The questions about media and clicks use the same parts and looks.
 */
#include "vyn/show/player/slide_scene.h"

#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "core/text/fonts.h"
#include "vyn/animation/model/animation_effect.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/show/player/part_painter.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

using drawing::AbstractShape;

SlideScene::SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, bool withAnimations)
    : SlideScene(generator, slide, pixels, ratio, SlideTimeLine(withAnimations ? slide : nullptr))
{
}

SlideScene::SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, SlideTimeLine line)
    : SlideScene(generator, slide, pixels, ratio, std::make_shared<SlideTimeLine>(std::move(line)), MovingShapes)
{
}

// m_objects is a copy of the time line's objects, and addStillObjects appends behind them. So an
// index below the number of the time line's objects means the same thing in looks, m_objects and
// m_places, while a higher one is an object that has no look of its own.
SlideScene::SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio,
    std::shared_ptr<const SlideTimeLine> line, Division division, const SlideScene *other)
    : m_generator(generator)
    , m_slide(slide)
    , m_timeLine(std::move(line))
    , m_otherTimeLine(other ? other->m_timeLine : nullptr)
    , m_objects(m_timeLine->objects())
    , m_pixels(pixels)
    , m_ratio(ratio)
{
    // Has to come before takeSlideApart, which gives a part and a place to what is in the list by
    // then.
    if (division == EachShape)
        addStillObjects(slide->getShapeTree()->children(), other);
    m_parts = takeSlideApart(generator, slide, pixels, ratio, m_objects, &m_places);
    const QSizeF page = getSlideSizeF(slide->getPresentation()) / TwipsPerPoint;
    // A group that came apart had its number cleared in addStillObjects, so its place is set here
    // from the group itself. Its members need it to follow the group's way. Both sizes are in
    // points: a group 240 wide on a page of 960 gets a width of 0.25.
    for (const auto &[object, group] : m_movers) {
        const QRectF place = pageRectOf(group);
        m_places[size_t(object)] = { place.x() / page.width(), place.y() / page.height(), place.width() / page.width(), place.height() / page.height() };
    }
    // One part that belongs to an object is enough to clear this. Then paint and picture may no
    // longer take the short way of handing out the one finished image.
    for (const SlidePart &part : m_parts)
        m_isStill &= part.object < 0;
    // Needs the final places, those of the movers included, as it reckons from them what each
    // object costs in memory.
    takeOtherParts(generator);
    if (division == EachShape)
        takeWideParts(generator);
}

SlideScene::~SlideScene() = default;

// Shares the time line with this scene, so the same played steps fit both. With another scene
// given, groups that have their like over there are divided, too; with null, only those in which
// something moves by itself.
std::shared_ptr<const SlideScene> SlideScene::apart(SlideImgGenerator *generator, const SlideScene *other) const
{
    return std::shared_ptr<const SlideScene>(new SlideScene(generator, m_slide.get(), m_pixels, m_ratio, m_timeLine, EachShape, other));
}

/// The only one of that name; 0 when there is none or several have it.
unsigned SlideScene::numberOf(const QString &name) const
{
    const std::function<void(const AbstractModel *)> note = [&](const AbstractModel *parent) {
        for (const AbstractModel *child : parent->children()) {
            const auto *shape = dynamic_cast<const AbstractShape *>(child);
            if (!shape)
                continue;
            // The first shape with a name leaves its number, and the next one turns it into 0,
            // which later ones keep. Two shapes "Box" with the numbers 5 and 9 give 5 first and
            // then 0.
            const auto [place, isNew] = m_numbers.emplace(shape->getName(), shape->id());
            place->second = isNew ? place->second : 0;
            note(shape);
        }
    };
    // The names are gathered at the first question and kept, so shapes that are renamed later
    // still answer to their old names.
    if (m_numbers.empty())
        note(m_slide->getShapeTree());
    const auto found = m_numbers.find(name);
    return found == m_numbers.end() ? 0 : found->second;
}

/// Null when it isn't here. Copies and other programs number shapes anew, but leave them their names.
const AbstractShape *SlideScene::sameAs(const AbstractShape *shape, const SlideScene &from) const
{
    const QString name = shape->getName();
    const AbstractShape *own = shapeOfSlide(m_slide.get(), shape->id());
    // The number alone proves nothing, as another slide may have given it to a different shape.
    // Number and name together are enough, even when the name occurs more than once.
    if (own && own->getName() == name)
        return own;
    // The name must belong to one shape on the other slide, too, or it would be a guess which of
    // them is meant.
    return from.numberOf(name) ? shapeOfSlide(m_slide.get(), numberOf(name)) : nullptr;
}

/// Turned groups stay whole, and those that move while their members do so by themselves. It may move, but only as a whole.
bool SlideScene::canComeApart(const AbstractShape *group) const
{
    constexpr size_t MostMembers = 50; // each needs a picture
    // Asks the time line and not m_objects, where addStillObjects clears the numbers of divided
    // groups and adds shapes that have no effects.
    const auto &objects = m_timeLine->objects();
    const auto &children = group->children();
    const bool hasMover = std::any_of(objects.begin(), objects.end(), [&](const AnimatedObject &object) {
        return std::any_of(children.begin(), children.end(), [&](const AbstractModel *child) {
            const auto *shape = dynamic_cast<const AbstractShape *>(child);
            return shape && object.isOfShape(shape->id(), 0);
        });
    });
    // An effect of the group itself can be handed down to its members only when it merely moves
    // them as a whole. Effects on its text or colours need the group in one piece, and so does a
    // group that moves while a direct member has effects of its own.
    return dynamic_cast<const drawing::GroupShape *>(group) && !rotationOf(group) && children.size() <= MostMembers
        && std::none_of(objects.begin(), objects.end(), [&](const AnimatedObject &object) {
               return object.isOfShape(group->id(), 0) && (!object.isWhole() || object.isRecolored || hasMover);
           });
}

/// Most of what the group holds is here, too: in the same or another pose, grouped anew, or not grouped at all.
bool SlideScene::hasFigure(const AbstractShape *group, const SlideScene &from) const
{
    // Members that lie in no group over here are counted together under null.
    std::map<const drawing::GroupShape *, size_t> found; ///< how many, by the group around them
    for (const AbstractModel *child : group->children()) {
        const auto *shape = dynamic_cast<const AbstractShape *>(child);
        const AbstractShape *own = shape ? sameAs(shape, from) : nullptr;
        // A namesake of another form is not taken for the same member.
        if (own && autoShapeTypeOf(own) == autoShapeTypeOf(shape))
            ++found[own->parentGroup()];
    }
    return std::any_of(found.begin(), found.end(), [&](const auto &part) {
        const auto &[own, count] = part;
        // More than half must match, measured by the larger of both groups. Three matches between
        // two groups of five are enough, as 6 > 5, but with a group of six over here they aren't.
        // For members without a group only the number in the given group counts.
        return 2 * count > std::max(group->children().size(), own ? own->children().size() : 0) && (!own || canComeApart(own));
    });
}

/// The shape is here, too, in another size. Its letters don't grow with it.
bool SlideScene::stretches(const AbstractShape *shape, const SlideScene &from) const
{
    const AbstractShape *own = sameAs(shape, from);
    // Compares sizes and not places, so a shape that only went elsewhere doesn't count.
    return own && shape->textFrame() && own->textFrame() && !dynamic_cast<const drawing::GroupShape *>(shape)
        && pageRectOf(own).size() != pageRectOf(shape).size();
}

/// Both slides keep a picture of each, twice. The rest fades with the ground.
bool SlideScene::mayMove(const AbstractShape *shape)
{
    constexpr double MostPages = 50, Largest = 4;
    constexpr size_t MostObjects = 1000;
    const QSizeF page = getSlideSizeF(m_slide->getPresentation()) / TwipsPerPoint, size = pageRectOf(shape).size();
    // Counts even when the answer is no, so after the first shape that is too much all later ones
    // stay in the ground. Ask once per shape, and last of all conditions. A quarter of a page adds
    // 0.25, so the 200th such shape reaches 50 and is refused; one as large as ten pages adds 4.
    m_stillPages += qMin(Largest, size.width() * size.height() / page.width() / page.height());
    return m_stillPages < MostPages && m_objects.size() < MostObjects;
}

/// Groups stay together unless something in them moves by itself, or between the slides.
void SlideScene::addStillObjects(const std::vector<AbstractModel *> &shapes, const SlideScene *other, int mover)
{
    // onlyWhole asks for an object that has the entire shape; without it, one that has some
    // paragraphs will do, too.
    const auto has = [this](const AbstractShape *shape, bool onlyWhole) {
        return std::any_of(m_objects.begin(), m_objects.end(), [=](const AnimatedObject &object) {
            return object.isOfShape(shape->id(), 0) && object.whole < 0 && (!onlyWhole || object.isWhole());
        });
    };
    const std::function<bool(const AbstractModel *)> movesWithin = [&](const AbstractModel *parent) {
        const auto &children = parent->children();
        return std::any_of(children.begin(), children.end(), [&](const AbstractModel *child) {
            const auto *shape = dynamic_cast<const AbstractShape *>(child);
            return shape && (has(shape, false) || movesWithin(shape));
        });
    };
    for (const AbstractModel *child : shapes) {
        const auto *shape = dynamic_cast<const AbstractShape *>(child);
        if (!shape || shape->isHidden())
            continue;
        // The case of a group that has its like on the other slide: its members become objects, so
        // that each can find its own way there.
        if (other && canComeApart(shape) && other->hasFigure(shape, *this)) {
            const auto whole = std::find_if(m_objects.begin(), m_objects.end(), [shape](const AnimatedObject &object) { return object.isOfShape(shape->id(), 0); });
            int own = mover;
            if (whole != m_objects.end()) {
                // Kept as an index, because the call below makes m_objects grow and that would
                // leave the iterator dangling.
                own = int(whole - m_objects.begin());
                // Changes the copy in this scene alone. The time line still knows the group by its
                // number, so its looks go on being reckoned at this index.
                whole->shape = 0; // its members take its place
                m_movers.push_back({ own, shape });
            }
            addStillObjects(shape->children(), other, own);
        } else if (!has(shape, true)) {
            // A group without effects of its own is opened when something within it has some. The
            // rest of its members become still objects or stay in the ground, and they keep the
            // mover they were called with.
            if (!has(shape, false) && movesWithin(shape)) {
                addStillObjects(shape->children(), other, mover);
            } else if (mayMove(shape)) {
                m_objects.push_back({ shape->id() });
                // The index of the divided group whose way it follows, or that of no mover when it
                // is negative; lookOf reads it.
                m_objects.back().inside = mover;
                m_objects.back().isRecolored = other && other->stretches(shape, *this); // its text lies apart then
            }
        }
    }
}

constexpr double Larger = 1.05; ///< below that nobody sees a difference
constexpr int LargeScale = 2;

static bool isLarge(const ObjectLook &look)
{
    // Mirrored things have negative scales, so the amount counts: -1.2 is large, 1.04 is not.
    return qMax(qMax(std::abs(look.scaleX), std::abs(look.scaleY)), look.textScale) > Larger;
}

// Goes through the looks of the whole show beforehand, to learn which objects grow and which fonts
// their texts get, and paints those parts in advance. partsNow then has only to choose among them.
void SlideScene::takeOtherParts(SlideImgGenerator *generator)
{
    std::vector<bool> grown(m_places.size(), false);
    std::map<QString, std::vector<bool>> fonts;
    // Nobody clicks so often. What changes later is less sharp.
    constexpr size_t MostLooks = 1000000;
    std::vector<PlayedStep> steps = allSteps();
    // The walk costs steps times objects. With 2000 objects, 500 steps are looked at; the max
    // avoids a division by zero on a slide that has none.
    steps.resize(std::min(steps.size(), MostLooks / std::max<size_t>(1, m_places.size())));
    m_timeLine->eachLook(steps, m_places, [&](const std::vector<ObjectLook> &looks) {
        for (size_t i = 0; i < looks.size(); ++i) {
            // What grows while nobody sees it needs no sharper picture.
            grown[i] = grown[i] || (looks[i].isVisible && isLarge(looks[i]));
            // emplace leaves the marks of a font alone that is known already, and makes a row of
            // empty ones at its first use.
            if (!looks[i].font.isEmpty())
                fonts.emplace(looks[i].font, std::vector<bool>(m_places.size(), false)).first->second[i] = true;
        }
    });
    // Without a sharper picture things grow all the same, and texts keep their font.
    double room = 100; // pictures as large as the slide
    // Takes the cost of each marked object from the common room, and removes the mark once nothing
    // is left. Twice the width and height cost four slides, so of objects that fill the slide 24
    // stay marked: the 25th brings the room to 0.
    const auto keepFitting = [&](std::vector<bool> *some, double size) {
        for (size_t i = 0; i < some->size(); ++i) {
            if ((*some)[i])
                room -= size * qMin(1.0, m_places[i].width() * m_places[i].height());
            (*some)[i] = (*some)[i] && room > 0;
        }
    };
    // Comes before the fonts, so sharpness is served first and the fonts share what remains.
    keepFitting(&grown, LargeScale * LargeScale);
    std::vector<QRectF> places;
    for (auto &font : fonts) {
        keepFitting(&font.second, 1);
        if (--room < 0) // its texts are laid out anew
            break;
        // Has to live until takeSlideApart is done, as the texts are laid out in the other font
        // during that call.
        const TxFonts::Instead instead(font.first);
        // The places go to a list that nobody reads. m_places must keep what was measured in the
        // slide's own fonts.
        m_fontParts[font.first] = takeSlideApart(generator, m_slide.get(), m_pixels, m_ratio, m_objects, &places, font.second);
    }
    if (std::find(grown.begin(), grown.end(), true) == grown.end())
        return;
    // Pixels and ratio grow together, so the places of these parts remain in the same units and
    // largePart can compare them with the ordinary ones.
    m_largeParts = takeSlideApart(generator, m_slide.get(), m_pixels * LargeScale, m_ratio * LargeScale, m_objects, &places, grown);
}

/// How far beyond the slide things are sharp when they begin to move, in parts of the slide.
constexpr double SharpBeyond = 0.5;

// Makes coarse pictures of what reaches more than half a slide beyond an edge. moment cuts its
// sharp pictures off there and hands these out beside them.
void SlideScene::takeWideParts(SlideImgGenerator *generator)
{
    const QRectF sharp = QRectF(0, 0, 1, 1).adjusted(-SharpBeyond, -SharpBeyond, SharpBeyond, SharpBeyond);
    std::vector<bool> wide;
    double pixels = 0; // of all together, however they are turned
    for (const QRectF &place : m_places) {
        wide.push_back(!place.isEmpty() && !sharp.contains(place));
        // The square of the diagonal. However a rectangle is turned, the upright box around it has
        // at most (w + h)² / 2 pixels, which is never more than w² + h².
        if (wide.back())
            pixels += std::pow(place.width() * m_pixels.width(), 2) + std::pow(place.height() * m_pixels.height(), 2);
    }
    if (pixels <= 0)
        return;
    // Nobody sees more while it moves.
    constexpr double Enough = 0.5;
    // Pixels go with the square of the scale, hence the root. With 230.4 million, 14.4 / 230.4 is
    // 0.0625 and the scale 0.25; up to 57.6 million it is the 0.5 of Enough.
    m_wideScale = qMin(Enough, std::sqrt(0.9 * MostPartPixels / pixels)); // some for its edge
    std::vector<QRectF> places;
    m_wideParts = takeSlideApart(generator, m_slide.get(), m_pixels * m_wideScale, m_ratio * m_wideScale, m_objects, &places, wide);
}

const SlidePart *SlideScene::largePart(const SlidePart &part) const
{
    // The lists have different lengths, so an index says nothing. Object and layer must agree, and
    // the place may differ a little, as an edge can fall on another pixel at twice the size.
    const auto isSame = [&part](const SlidePart &large) {
        constexpr double Near = 8;
        return large.object == part.object && large.layer == part.layer && (large.place - part.place).manhattanLength() < Near;
    };
    const auto found = std::find_if(m_largeParts.begin(), m_largeParts.end(), isSame);
    return found == m_largeParts.end() ? nullptr : &*found;
}

/// Null when it looks the same in every font.
const SlidePart *SlideScene::partIn(const QString &font, const SlidePart &part) const
{
    const auto parts = m_fontParts.find(font);
    const SlidePart *nearest = nullptr;
    // The test for the end stands in the condition, so the list is not touched when the font has
    // none. Letters of another font take other room, so the nearest text of the same object is
    // taken, at whatever distance.
    for (size_t i = 0; parts != m_fontParts.end() && part.layer == SlidePart::Text && i < parts->second.size(); ++i) {
        const SlidePart &other = parts->second[i];
        const auto distance = [&part](const SlidePart &one) { return (one.place - part.place).manhattanLength(); };
        if (other.object == part.object && other.layer == part.layer && (!nearest || distance(other) < distance(*nearest)))
            nearest = &other;
    }
    return nearest;
}

std::vector<PlayedStep> SlideScene::allSteps() const
{
    std::vector<PlayedStep> steps;
    for (int i = 0; i < m_timeLine->stepCount(); ++i) {
        const double end = m_timeLine->settledAfter(0, i);
        steps.push_back({ 0, i, end, end });
    }
    // Nothing comes after the last step, so its state lasts.
    if (!steps.empty())
        steps.back().followedAt = Endless;
    return steps;
}

/// The icon of a sound stays away also while that is heard.
static bool isSeen(const MediaUse &use, const MediumLook &look)
{
    // A sound has no picture while it plays, so a hidden one stays unseen; a hidden video appears
    // for as long as it has a picture to show.
    return !use.isHidden || (look.isPlaying && !look.picture.isNull());
}

bool SlideScene::isShown(unsigned shape, const std::vector<PlayedStep> &played, int pagesAbove, const MediumLooks &media, int paragraph) const
{
    if (!pagesAbove && !isSeen(m_timeLine->mediaUse(shape), media ? media(shape) : MediumLook()))
        return false;
    const std::vector<AnimatedObject> &objects = m_timeLine->objects();
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    // Without a paragraph the question is about the shape itself, which an object with its
    // background answers as well. With one, the object must have that paragraph in its range:
    // first 2 and last 4 hold 3, but not 5.
    const auto holds = [paragraph](const AnimatedObject &object) {
        return object.isWhole() || (paragraph < 0 ? object.isBackground : object.whole < 0 && object.firstParagraph <= paragraph && paragraph <= object.lastParagraph);
    };
    for (size_t i = 0; i < objects.size(); ++i) {
        // One hidden object that holds it is enough for a no. Blinking things count as shown also
        // in the moments when they are off.
        if (objects[i].isOfShape(shape, pagesAbove) && holds(objects[i]) && !looks[i].isVisible && !looks[i].isBlinking)
            return false;
    }
    ISlideBase *page = m_slide.get();
    for (int above = 0; page && above < pagesAbove; ++above)
        page = page->getFollowedSlide();
    const AbstractShape *own = page ? shapeOfSlide(page, shape) : nullptr;
    const drawing::GroupShape *group = own ? own->parentGroup() : nullptr;
    // What lies in a group is gone when the group is. The question climbs from group to group
    // until one has no parent.
    return !group || isShown(group->id(), played, pagesAbove);
}

// Takes a point of the painted slide back to where it would lie had nothing moved. Moved shapes
// can then be hit by their original outlines. The answer depends on the shape, so a function is
// returned.
std::function<QPointF(unsigned, int)> SlideScene::unmoved(const QPointF &point, const QSizeF &page, const std::vector<PlayedStep> &played) const
{
    const std::vector<AnimatedObject> &objects = m_timeLine->objects();
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    std::vector<std::pair<AnimatedObject, QPointF>> moved;
    for (size_t i = 0; i < objects.size(); ++i) {
        if (!objects[i].isWhole() && !objects[i].isBackground)
            continue;
        bool isSeen = false;
        // A look that is squeezed to no width or height can't be reversed. Its point goes far off
        // the slide, where it hits nothing.
        const QPointF own = wayOfObject(looks[i], m_places[i], page).inverted(&isSeen).map(point);
        constexpr QPointF Nowhere(-1e9, -1e9);
        moved.emplace_back(objects[i], isSeen ? own : Nowhere);
    }
    // The moved points are copied into the function, so it outlives this call, but it must not
    // outlive the scene.
    return [this, point, moved](unsigned shape, int pagesAbove) {
        ISlideBase *layer = m_slide.get();
        for (int above = 0; layer && above < pagesAbove; ++above)
            layer = layer->getFollowedSlide();
        // What moves in a moving group has the group's way in its own.
        for (const AbstractShape *own = layer && !moved.empty() ? shapeOfSlide(layer, shape) : nullptr; own; own = own->parentGroup()) {
            // Starts at the shape and goes outwards, and the innermost object that moves decides.
            // Taking the groups' ways as well would count them twice.
            for (const auto &[object, place] : moved) {
                if (object.isOfShape(own->id(), pagesAbove))
                    return place;
            }
        }
        return point;
    };
}

const SlidePart *SlideScene::filmOnWholeSlide(const MediumLooks &media) const
{
    const auto covers = [&](const SlidePart &part) {
        if (!media || !part.medium.shape || !m_timeLine->mediaUse(part.medium.shape).fillsScreen)
            return false;
        const MediumLook look = media(part.medium.shape);
        return look.isPlaying && !look.picture.isNull();
    };
    // From the top down, so of several films that fill the screen the uppermost wins. The pointer
    // leads into m_parts and is good as long as the scene.
    const auto found = std::find_if(m_parts.rbegin(), m_parts.rend(), covers);
    return found == m_parts.rend() ? nullptr : &*found;
}

unsigned SlideScene::fullScreenMedium(const MediumLooks &media) const
{
    const SlidePart *film = filmOnWholeSlide(media);
    return film ? film->medium.shape : 0;
}

QRectF SlideScene::placeOf(const SlidePart &part) const
{
    // With a ratio of 2, a medium at pixel (20, 10) of a part that lies at (100, 50) is at (110,
    // 55) on the slide. For a turned one this is the upright box around it.
    const QRectF pixels = part.medium.place.mapRect(QRectF(0, 0, 1, 1));
    return { part.place + pixels.topLeft() / m_ratio, pixels.size() / m_ratio };
}

QRectF SlideScene::placeOfMedium(unsigned shape, const MediumLooks &media) const
{
    if (fullScreenMedium(media) == shape)
        return { QPointF(), QSizeF(m_pixels) / m_ratio };
    const auto part = std::find_if(m_parts.begin(), m_parts.end(), [shape](const SlidePart &each) { return each.medium.shape == shape; });
    return part == m_parts.end() ? QRectF() : placeOf(*part);
}

unsigned SlideScene::mediumAt(const QPointF &point, const std::vector<PlayedStep> &played, const MediumLooks &media, QRectF *place) const
{
    if (const unsigned film = fullScreenMedium(media)) {
        *place = { QPointF(), QSizeF(m_pixels) / m_ratio };
        return film;
    }
    // The uppermost medium gets the click. place is written for each candidate, so it means
    // something only when the result isn't 0.
    for (auto part = m_parts.rbegin(); part != m_parts.rend(); ++part) {
        if (!part->medium.shape)
            continue;
        *place = placeOf(*part);
        if (place->contains(point) && isShown(part->medium.shape, played, 0, media))
            return part->medium.shape;
    }
    return 0;
}

std::vector<unsigned> SlideScene::media() const
{
    std::vector<unsigned> media;
    for (const SlidePart &part : m_parts) {
        if (part.medium.shape)
            media.push_back(part.medium.shape);
    }
    return media;
}

void SlideScene::paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played, const MediumLooks &media) const
{
    // A still slide can have several parts when media lie on it; those have to be put together
    // below.
    if (m_isStill && m_parts.size() == 1) {
        painter->drawImage(corner, m_parts.front().image);
        return;
    }
    painter->save();
    // Things may fly in from outside, and must not be seen beside the slide. Intersecting keeps
    // the limits that the caller has set.
    painter->setClipRect(QRectF(corner, QSizeF(m_pixels) / m_ratio), Qt::IntersectClip);
    painter->translate(corner);
    if (const SlidePart *film = filmOnWholeSlide(media)) {
        const QImage picture = media(film->medium.shape).picture;
        const QRectF page(QPointF(), QSizeF(m_pixels) / m_ratio), seen = film->medium.frame.seenOf(picture);
        // The largest size that fits without distortion, with black on the sides that remain: a
        // film of 640 x 480 on a page of 960 x 540 becomes 720 x 540 and leaves 120 at the left
        // and right.
        QRectF place(QPointF(), seen.size().scaled(page.size(), Qt::KeepAspectRatio));
        place.moveCenter(page.center());
        painter->fillRect(page, Qt::black);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawImage(place, picture, seen);
        painter->restore();
        return;
    }
    for (const PartNow &now : partsNow(played, media))
        paintAnimatedPart(painter, now.part, now.look, now.place, QSizeF(m_pixels) / m_ratio, now.ratio);
    painter->restore();
}

/// looks: of the objects of the time line.
ObjectLook SlideScene::lookOf(size_t object, const std::vector<ObjectLook> &looks) const
{
    if (object < looks.size())
        return looks[object];
    ObjectLook look;
    // Still objects have no look in the list. One inside a divided group gets its way from the
    // group's look and both places; any other keeps the plain look.
    if (const int mover = object < m_objects.size() ? m_objects[object].inside : -1; mover >= 0)
        m_timeLine->moveAlong(&look, m_places[object], looks[size_t(mover)], m_places[size_t(mover)]);
    return look;
}

std::vector<SlideScene::PartNow> SlideScene::partsNow(const std::vector<PlayedStep> &played, const MediumLooks &media, bool areWide) const
{
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    const double ratio = areWide ? m_ratio * m_wideScale : m_ratio;
    std::vector<PartNow> parts;
    for (const SlidePart &part : areWide ? m_wideParts : m_parts) {
        const MediumLook medium = part.medium.shape && media ? media(part.medium.shape) : MediumLook();
        if (part.medium.shape && !isSeen(m_timeLine->mediaUse(part.medium.shape), medium))
            continue;
        // Becomes a huge number for the ground, which has -1, so it may serve as an index only
        // after a test of part.object.
        const size_t object = size_t(part.object);
        PartNow now { part, part.object >= 0 ? lookOf(object, looks) : ObjectLook(),
            part.object >= 0 ? m_places[object] : QRectF(0, 0, 1, 1), ratio };
        if (!now.look.isVisible || now.look.opacity <= 0)
            continue;
        // The first case that fits wins: another font, then the picture of a film, then a counted
        // number, and a sharper picture last. The replacement brings its own ratio along, because
        // it was painted at another size than the part.
        if (const SlidePart *lettered = now.look.font.isEmpty() ? nullptr : partIn(now.look.font, part)) {
            now.part = *lettered;
            now.ratio = m_ratio;
        } else if (!medium.picture.isNull() && !part.medium.frame.isNull()) {
            now.part.medium.picture = medium.picture;
        } else if (now.look.counted < 1 && !part.number.text.isNull()) {
            now.part = countedPart(part, now.look.counted, QSizeF(m_pixels) / m_ratio, ratio);
        } else if (const SlidePart *large = part.object >= 0 && isLarge(now.look) ? largePart(part) : nullptr) {
            now.part = *large;
            now.ratio = m_ratio * LargeScale;
        }
        // Comes after the choice above, so that frames are painted into the picture that was
        // chosen, at its scale.
        if (media && !areWide && !part.movingPictures.empty())
            now.part.image = movedImage(now.part, now.ratio > m_ratio ? LargeScale : 1, media);
        parts.push_back(std::move(now));
    }
    return parts;
}

QImage SlideScene::movedImage(const SlidePart &part, int scale, const MediumLooks &media) const
{
    PictureFrames frames;
    std::vector<qint64> keys;
    for (const unsigned number : part.movingPictures) {
        const QImage frame = media(number).picture;
        if (!frame.isNull())
            frames[number] = frame;
        // Empty frames are noted, too, so that the keys keep the order of the numbers and a frame
        // that vanishes is seen as a change.
        keys.push_back(frame.cacheKey());
    }
    if (frames.empty())
        return part.image;
    MovedImage &moved = m_movedImages[{ part.movingPictures.front(), scale }];
    // Painting the part anew is costly, so it happens only when a frame differs from the last
    // time. The key of a QImage changes with its contents.
    if (moved.frames != keys) {
        const QImage image = paintMovingPart(m_generator, m_slide.get(), m_pixels * scale, m_ratio * scale, m_objects, frames);
        // A picture of another size wouldn't fit the place of the part, for instance when the
        // slide no longer has it. Then the old image is stored under the new keys, and the attempt
        // isn't repeated for the same frames.
        moved = { keys, image.size() == part.image.size() ? image : part.image };
    }
    return moved.image;
}

SlideMoment SlideScene::moment(const std::vector<PlayedStep> &played, const MediumLooks &media) const
{
    // The film hides everything else, so the moment is one picture without shapes.
    if (fullScreenMedium(media))
        return { picture(played, media) };
    const QSizeF page = QSizeF(m_pixels) / m_ratio;
    const QRectF around = QRectF(QPointF(), page).adjusted(-SharpBeyond * page.width(), -SharpBeyond * page.height(), SharpBeyond * page.width(), SharpBeyond * page.height());
    // Paints onto clear ground, moved so that the corner of the area lies at the corner of the
    // image. The caller has to keep that corner to put the picture back.
    const auto painted = [&](const QRect &area, const std::vector<PartNow> &parts, double ratio) {
        if (area.isEmpty())
            return QImage();
        QImage image((QSizeF(area.size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
        image.setDevicePixelRatio(ratio);
        image.fill(0);
        QPainter painter(&image);
        painter.translate(-area.topLeft());
        for (const PartNow &now : parts)
            paintAnimatedPart(&painter, now.part, now.look, now.place, page, now.ratio);
        return image;
    };
    const auto boundsOf = [&](const std::vector<PartNow> &parts) {
        QRectF bounds;
        for (const PartNow &now : parts)
            bounds |= areaOfAnimatedPart(now.part, now.look, now.place, page, now.ratio);
        return bounds;
    };
    const auto shapeOf = [this](const PartNow &now) -> const AbstractShape * {
        const AnimatedObject object = now.part.object >= 0 ? m_objects[size_t(now.part.object)] : AnimatedObject();
        // Things of the layout and the like belong to the ground, as they are no shapes of this
        // slide.
        return object.pagesAbove ? nullptr : shapeOfSlide(m_slide.get(), object.shape);
    };
    // What effects give other colours stays together.
    const auto keyOf = [&](const PartNow &now) {
        const size_t object = size_t(now.part.object);
        // True for the text of a still shape that has another size on the other slide. It gets an
        // entry of its own, so that the body can stretch without its letters.
        return std::pair(shapeOf(now), now.part.object >= int(m_timeLine->objects().size()) && m_objects[object].isRecolored && now.part.layer == SlidePart::Text);
    };
    using Key = std::pair<const AbstractShape *, bool>;
    std::vector<PartNow> ground;
    std::vector<std::pair<Key, std::vector<PartNow>>> shapes;
    for (PartNow &now : partsNow(played, media)) {
        const Key key = keyOf(now);
        // Only neighbours are joined. When another shape lies between two parts of one shape, that
        // shape gets two entries, which keeps what is above and below. The ground goes into one
        // picture.
        if (key.first && (shapes.empty() || shapes.back().first != key))
            shapes.push_back({ key, {} });
        (key.first ? shapes.back().second : ground).push_back(std::move(now));
    }
    std::map<Key, std::vector<PartNow>> wide;
    for (PartNow &now : partsNow(played, media, true))
        wide[keyOf(now)].push_back(std::move(now));
    SlideMoment moment { painted(QRectF(QPointF(), page).toAlignedRect(), ground, m_ratio), {} };
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    for (const auto &[key, parts] : shapes) {
        const AbstractShape *shape = key.first;
        // The sharp picture ends half a slide beyond the edges, the coarse one has everything. A
        // shape without wide parts gets an empty list here and so an empty area.
        const QRect area = (boundsOf(parts) & around).toAlignedRect(), all = boundsOf(wide[key]).toAlignedRect();
        if (area.isEmpty() && all.isEmpty())
            continue;
        const auto whole = std::find_if(m_objects.begin(), m_objects.end(),
            [id = shape->id()](const AnimatedObject &object) { return object.isOfShape(id, 0) && object.isWhole() && object.whole < 0; });
        const size_t object = size_t(whole - m_objects.begin());
        const ObjectLook look = lookOf(object, looks);
        QRectF place = m_places[object];
        // Grows about the centre, which then goes along with the shift: a width of 0.2 at a scale
        // of 1.5 becomes 0.3. The sign is dropped, since a mirrored shape takes the same room.
        place.setSize({ place.width() * std::abs(look.scaleX), place.height() * std::abs(look.scaleY) });
        place.moveCenter(m_places[object].center() + look.shift);
        moment.shapes.push_back({ shape, key.second, painted(area, parts, m_ratio), area.topLeft(), place, rotationOf(shape) + look.rotation });
        if (!all.isEmpty()) {
            moment.shapes.back().wide = painted(all, wide[key], m_ratio * m_wideScale);
            moment.shapes.back().wideCorner = all.topLeft();
        }
    }
    return moment;
}

QImage SlideScene::picture(const std::vector<PlayedStep> &played, const MediumLooks &media) const
{
    if (m_isStill && m_parts.size() == 1)
        return m_parts.front().image;
    // The pixels of a new image are undefined until paint has covered them.
    QImage image(m_pixels, QImage::Format_RGB32);
    image.setDevicePixelRatio(m_ratio);
    QPainter painter(&image);
    paint(&painter, {}, played, media);
    return image;
}

// Draws the running films alone, in their places without effects, over what the painter has
// already. media must be set when the slide has a video.
void SlideScene::paintFilms(QPainter *painter, const QPoint &corner, const MediumLooks &media) const
{
    painter->save();
    painter->translate(corner);
    // A copy, as it gets the picture of this moment while the parts of the scene stay as they are.
    for (SlidePart part : m_parts) {
        const MediumLook film = part.medium.frame.isNull() ? MediumLook() : media(part.medium.shape);
        if (!film.isPlaying || film.picture.isNull())
            continue;
        part.medium.picture = film.picture;
        paintAnimatedPart(painter, part, ObjectLook(), QRectF(0, 0, 1, 1), QSizeF(m_pixels) / m_ratio, m_ratio);
    }
    painter->restore();
}
