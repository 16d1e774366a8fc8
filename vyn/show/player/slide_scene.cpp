#include "vyn/show/player/slide_scene.h"

#include "core/drawing/group_shape.h"
#include "core/text/fonts.h"
#include "vyn/animation/model/animation_effect.h"
#include "vyn/show/player/part_painter.h"
#include "vyn/show/player/slide_actions.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

SlideScene::SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, bool withAnimations)
    : SlideScene(generator, slide, pixels, ratio, SlideTimeLine(withAnimations ? slide : nullptr))
{
}

SlideScene::SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, SlideTimeLine line)
    : m_slide(slide)
    , m_timeLine(std::make_unique<SlideTimeLine>(std::move(line)))
    , m_pixels(pixels)
    , m_ratio(ratio)
{
    m_parts = takeSlideApart(generator, slide, pixels, ratio, m_timeLine->objects(), &m_places);
    for (const SlidePart &part : m_parts)
        m_isStill &= part.object < 0;
    takeOtherParts(generator);
}

SlideScene::~SlideScene() = default;

constexpr double Larger = 1.05; ///< below that nobody sees a difference
constexpr int LargeScale = 2;

static bool isLarge(const ObjectLook &look)
{
    return qMax(qMax(std::abs(look.scaleX), std::abs(look.scaleY)), look.textScale) > Larger;
}

void SlideScene::takeOtherParts(SlideImgGenerator *generator)
{
    std::vector<bool> grown(m_places.size(), false);
    std::map<QString, std::vector<bool>> fonts;
    std::vector<PlayedStep> played;
    for (const PlayedStep &step : allSteps()) {
        played.push_back(step);
        const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
        for (size_t i = 0; i < looks.size(); ++i) {
            grown[i] = grown[i] || (looks[i].isVisible && isLarge(looks[i]));
            if (!looks[i].font.isEmpty())
                fonts.emplace(looks[i].font, std::vector<bool>(m_places.size(), false)).first->second[i] = true;
        }
    }
    std::vector<QRectF> places;
    for (const auto &font : fonts) {
        const TxFonts::Instead instead(font.first);
        m_fontParts[font.first] = takeSlideApart(generator, m_slide.get(), m_pixels, m_ratio, m_timeLine->objects(), &places, font.second);
    }
    if (std::find(grown.begin(), grown.end(), true) == grown.end())
        return;
    m_largeParts = takeSlideApart(generator, m_slide.get(), m_pixels * LargeScale, m_ratio * LargeScale, m_timeLine->objects(), &places, grown);
}

const SlidePart *SlideScene::largePart(const SlidePart &part) const
{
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
    if (!steps.empty())
        steps.back().followedAt = Endless;
    return steps;
}

/// The icon of a sound stays away also while that is heard.
static bool isSeen(const MediaUse &use, const MediumLook &look)
{
    return !use.isHidden || (look.isPlaying && !look.picture.isNull());
}

bool SlideScene::isShown(unsigned shape, const std::vector<PlayedStep> &played, int pagesAbove, const MediumLooks &media, int paragraph) const
{
    if (!pagesAbove && !isSeen(m_timeLine->mediaUse(shape), media ? media(shape) : MediumLook()))
        return false;
    const std::vector<AnimatedObject> &objects = m_timeLine->objects();
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    const auto holds = [paragraph](const AnimatedObject &object) {
        return object.isWhole() || (paragraph < 0 ? object.isBackground : object.whole < 0 && object.firstParagraph <= paragraph && paragraph <= object.lastParagraph);
    };
    for (size_t i = 0; i < objects.size(); ++i) {
        if (objects[i].isOfShape(shape, pagesAbove) && holds(objects[i]) && !looks[i].isVisible)
            return false;
    }
    ISlideBase *page = m_slide.get();
    for (int above = 0; page && above < pagesAbove; ++above)
        page = page->getFollowedSlide();
    const drawing::AbstractShape *own = page ? shapeOfSlide(page, shape) : nullptr;
    const drawing::GroupShape *group = own ? own->parentGroup() : nullptr;
    return !group || isShown(group->id(), played, pagesAbove);
}

unsigned SlideScene::fullScreenMedium(const MediumLooks &media) const
{
    const auto covers = [&](const SlidePart &part) {
        if (!media || !part.medium.shape || !m_timeLine->mediaUse(part.medium.shape).fillsScreen)
            return false;
        const MediumLook look = media(part.medium.shape);
        return look.isPlaying && !look.picture.isNull();
    };
    const auto found = std::find_if(m_parts.rbegin(), m_parts.rend(), covers);
    return found == m_parts.rend() ? 0 : found->medium.shape;
}

QRectF SlideScene::placeOf(const SlidePart &part) const
{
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
    for (auto part = m_parts.rbegin(); part != m_parts.rend(); ++part) {
        if (!part->medium.shape)
            continue;
        *place = placeOf(*part);
        if (place->contains(point) && isShown(part->medium.shape, played, 0, media))
            return part->medium.shape;
    }
    return 0;
}

/// Its picture as the shape would show it.
static QImage withPicture(const MediumPlace &medium, const QImage &picture, double ratio)
{
    QImage image = medium.shell;
    QPainter painter(&image);
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setTransform(medium.place);
    const QLineF across = medium.place.map(QLineF(0, 0, 1, 0)), down = medium.place.map(QLineF(0, 0, 0, 1));
    const QSize whole(qRound(across.length()), qRound(down.length()));
    QSize seen = whole;
    QRectF place(0, 0, 1, 1);
    if (medium.keepsProportions && FitCloudResVideoRenderSize(picture.size(), &seen)) {
        place.setSize({ double(seen.width()) / whole.width(), double(seen.height()) / whole.height() });
        place.moveCenter({ 0.5, 0.5 });
    }
    // The pixels that it only touches at its edge are whole pixels of the shell.
    const double alongX = 1.0 / whole.width(), alongY = 1.0 / whole.height();
    painter.drawImage(place.size() == QSizeF(1, 1) ? place.adjusted(-alongX, -alongY, alongX, alongY) : place, picture);
    painter.end();
    image.setDevicePixelRatio(ratio);
    return image;
}

void SlideScene::paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played, const MediumLooks &media) const
{
    if (m_isStill && m_parts.size() == 1) {
        painter->drawImage(corner, m_parts.front().image);
        return;
    }
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    painter->save();
    painter->setClipRect(QRectF(corner, QSizeF(m_pixels) / m_ratio), Qt::IntersectClip);
    painter->translate(corner);
    if (const unsigned film = fullScreenMedium(media)) {
        const QImage picture = media(film).picture;
        const QRectF page(QPointF(), QSizeF(m_pixels) / m_ratio);
        QRectF place(QPointF(), QSizeF(picture.size()).scaled(page.size(), Qt::KeepAspectRatio));
        place.moveCenter(page.center());
        painter->fillRect(page, Qt::black);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawImage(place, picture);
        painter->restore();
        return;
    }
    for (const SlidePart &part : m_parts) {
        const bool moves = part.object >= 0;
        const MediumLook medium = part.medium.shape && media ? media(part.medium.shape) : MediumLook();
        if (part.medium.shape && !isSeen(m_timeLine->mediaUse(part.medium.shape), medium))
            continue;
        const QSizeF page = QSizeF(m_pixels) / m_ratio;
        const ObjectLook look = moves ? looks[size_t(part.object)] : ObjectLook();
        SlidePart changed;
        const bool showsFilm = !medium.picture.isNull() && !part.medium.shell.isNull(), counts = look.counted < 1 && !part.number.text.isNull();
        if (showsFilm) {
            changed = part;
            changed.image = withPicture(part.medium, medium.picture, m_ratio);
        } else if (counts) {
            changed = countedPart(part, look.counted, page, m_ratio);
        }
        const SlidePart *lettered = look.font.isEmpty() ? nullptr : partIn(look.font, part);
        if (lettered)
            changed = *lettered;
        const bool isChanged = showsFilm || counts || lettered;
        const SlidePart *large = moves && !isChanged && isLarge(look) ? largePart(part) : nullptr;
        paintAnimatedPart(painter, large ? *large : isChanged ? changed : part, look, moves ? m_places[size_t(part.object)] : QRectF(0, 0, 1, 1), page,
            large ? m_ratio * LargeScale : m_ratio);
    }
    painter->restore();
}

QImage SlideScene::picture(const std::vector<PlayedStep> &played, const MediumLooks &media) const
{
    if (m_isStill && m_parts.size() == 1)
        return m_parts.front().image;
    QImage image(m_pixels, QImage::Format_RGB32);
    image.setDevicePixelRatio(m_ratio);
    QPainter painter(&image);
    paint(&painter, {}, played, media);
    return image;
}

void SlideScene::paintFilms(QPainter *painter, const QPoint &corner, const MediumLooks &media) const
{
    for (const SlidePart &part : m_parts) {
        const MediumLook film = part.medium.shell.isNull() ? MediumLook() : media(part.medium.shape);
        if (film.isPlaying && !film.picture.isNull())
            painter->drawImage(corner + part.place, withPicture(part.medium, film.picture, m_ratio));
    }
}
