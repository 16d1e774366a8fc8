#include "vyn/show/player/slide_scene.h"

#include "vyn/show/player/transition_painter.h"

#include <QPainter>

#include <cmath>

SlideScene::SlideScene(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio, bool withAnimations)
    : SlideScene(generator, slide, pixels, ratio, SlideTimeLine(withAnimations ? slide : nullptr))
{
}

SlideScene::SlideScene(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio, SlideTimeLine line)
    : m_slide(slide)
    , m_timeLine(std::make_unique<SlideTimeLine>(std::move(line)))
    , m_pixels(pixels)
    , m_ratio(ratio)
{
    m_parts = takeSlideApart(generator, slide, pixels, ratio, m_timeLine->objects(), &m_places);
    for (const SlidePart &part : m_parts)
        m_isStill &= part.object < 0;
}

SlideScene::~SlideScene() = default;

std::vector<PlayedStep> SlideScene::allSteps() const
{
    std::vector<PlayedStep> steps;
    for (int i = 0; i < m_timeLine->stepCount(); ++i)
        steps.push_back({ 0, i, m_timeLine->duration(0, i) });
    return steps;
}

bool SlideScene::isShown(unsigned shape, const std::vector<PlayedStep> &played) const
{
    const std::vector<AnimatedObject> &objects = m_timeLine->objects();
    for (size_t i = 0; i < objects.size(); ++i) {
        if (objects[i].shape == shape && objects[i].isWhole())
            return m_timeLine->looks(played, m_places)[i].isVisible;
    }
    return true;
}

/// A part with other colours; the same picture when they are its own.
static QImage coloredPart(QImage image, const ObjectLook::Tint &tint, const ObjectLook::Shade &shade)
{
    if (!shade.isNone()) {
        image = image.convertToFormat(QImage::Format_ARGB32);
        // Most pixels are like their neighbours.
        QRgb last = 0, changed = 0;
        for (int y = 0; y < image.height(); ++y) {
            auto *pixels = reinterpret_cast<QRgb *>(image.scanLine(y));
            for (int x = 0; x < image.width(); ++x) {
                if (!qAlpha(pixels[x]))
                    continue;
                if (pixels[x] != last) {
                    last = pixels[x];
                    const QColor color = QColor::fromRgba(last).toHsl();
                    const double hue = qMax(0.0, color.hslHueF()) + shade.hue;
                    changed = QColor::fromHslF(hue - std::floor(hue), qBound(0.0, color.hslSaturationF() + shade.saturation, 1.0),
                        qBound(0.0, color.lightnessF() + shade.lightness, 1.0), color.alphaF()).rgba();
                }
                pixels[x] = changed;
            }
        }
        image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    }
    if (tint.strength > 0) {
        QPainter colors(&image);
        colors.setCompositionMode(QPainter::CompositionMode_SourceAtop);
        colors.setOpacity(tint.strength);
        colors.fillRect(QRectF(QPointF(), QSizeF(image.size()) / image.devicePixelRatio()), tint.color);
    }
    return image;
}

void SlideScene::paintPart(QPainter *painter, const SlidePart &part, const ObjectLook &look) const
{
    if (!look.isVisible || look.opacity <= 0)
        return;
    const QSizeF page = QSizeF(m_pixels) / m_ratio;
    const QPointF shift(look.shift.x() * page.width(), look.shift.y() * page.height());
    painter->save();
    if (look.opacity < 1)
        painter->setOpacity(painter->opacity() * look.opacity);
    const double textScale = part.isText ? look.textScale : 1;
    if (look.rotation != 0 || look.scaleX != 1 || look.scaleY != 1 || look.shear != 0 || textScale != 1) {
        const QRectF &place = m_places[size_t(part.object)];
        const QPointF centre(place.center().x() * page.width(), place.center().y() * page.height());
        painter->translate(centre + shift);
        painter->rotate(look.rotation);
        painter->scale(look.scaleX * textScale, look.scaleY * textScale);
        painter->shear(look.shear, 0);
        painter->translate(-centre);
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
    } else {
        // Whole pixels keep letters sharp, and are quick.
        painter->translate(QPointF((shift * m_ratio).toPoint()) / m_ratio);
    }
    const QImage image = coloredPart(part.image, part.isText ? look.text : look.body, part.isText ? look.textShade : look.bodyShade);
    if (look.mask.effect) {
        const QRect area = QRectF(part.place, QSizeF(part.image.size()) / m_ratio).toAlignedRect();
        ::paintPart(painter, image, area, look.mask.effect, look.mask.progress, look.mask.isRest);
    } else {
        painter->drawImage(part.place, image);
    }
    painter->restore();
}

void SlideScene::paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played) const
{
    if (m_isStill && m_parts.size() == 1) {
        painter->drawImage(corner, m_parts.front().image);
        return;
    }
    const std::vector<ObjectLook> looks = m_timeLine->looks(played, m_places);
    painter->save();
    painter->setClipRect(QRectF(corner, QSizeF(m_pixels) / m_ratio), Qt::IntersectClip);
    painter->translate(corner);
    for (const SlidePart &part : m_parts)
        paintPart(painter, part, part.object < 0 ? ObjectLook() : looks[size_t(part.object)]);
    painter->restore();
}

QImage SlideScene::picture(const std::vector<PlayedStep> &played) const
{
    if (m_isStill && m_parts.size() == 1)
        return m_parts.front().image;
    QImage image(m_pixels, QImage::Format_RGB32);
    image.setDevicePixelRatio(m_ratio);
    QPainter painter(&image);
    paint(&painter, {}, played);
    return image;
}
