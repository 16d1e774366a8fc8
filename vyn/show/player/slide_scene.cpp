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

/// From the first to the last letter in these rows; null when there are none. color: out, that of a letter.
static QRect lettersIn(const QImage &text, int top, int bottom, QRgb *color)
{
    QRect found;
    constexpr int Solid = 200;
    for (int y = qMax(0, top); y < qMin(bottom, text.height()); ++y) {
        const auto *pixels = reinterpret_cast<const QRgb *>(text.constScanLine(y));
        for (int x = 0; x < text.width(); ++x) {
            if (qAlpha(pixels[x]) < Solid)
                continue;
            found |= QRect(x, y, 1, 1);
            *color = pixels[x];
        }
    }
    return found;
}

/// Letters that become bold, slanted or underlined for a while: as near as their picture comes to it.
/// area: of the text in it, pixels.
static QImage restyledText(const QImage &text, const ObjectLook &look, const QRectF &area, double lineHeight)
{
    QImage image(text.size(), QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    QImage letters = text;
    letters.setDevicePixelRatio(1);
    const int lines = qMax(1, qRound(area.height() / qMax(1.0, lineHeight)));
    for (int i = 0; i < lines; ++i) {
        // What reaches beyond the first and last line belongs to them.
        const double top = i ? area.top() + i * area.height() / lines : 0;
        const double bottom = i + 1 < lines ? area.top() + (i + 1) * area.height() / lines : text.height();
        const QRectF line(0, top, text.width(), bottom - top);
        const double base = area.top() + (i + 1) * area.height() / lines;
        painter.save();
        if (look.isItalic) {
            constexpr double Slant = -0.2;
            painter.translate(0, base);
            painter.shear(Slant, 0);
            painter.translate(0, -base);
        }
        painter.drawImage(line, letters, line);
        constexpr double Weight = 0.04, Below = 0.17;
        if (look.isBold)
            painter.drawImage(line.translated(qMax(1.0, lineHeight * Weight), 0), letters, line);
        QRgb color = 0;
        const QRect own = look.isUnderlined ? lettersIn(letters, int(top), int(bottom), &color) : QRect();
        if (!own.isNull())
            painter.fillRect(QRectF(own.left(), base - lineHeight * Below, own.width(), qMax(1.0, lineHeight * Weight)), QColor::fromRgba(color));
        painter.restore();
    }
    painter.end();
    image.setDevicePixelRatio(text.devicePixelRatio());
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
    const bool isText = part.layer == SlidePart::Text;
    const double textScale = isText ? look.textScale : 1;
    if (look.rotation != 0 || look.scaleX != 1 || look.scaleY != 1 || look.shear != 0 || textScale != 1) {
        const QRectF &place = m_places[size_t(part.object)];
        const QPointF centre(place.center().x() * page.width(), place.center().y() * page.height());
        painter->translate(centre + shift);
        painter->rotate(look.rotation);
        painter->scale(look.scaleX, look.scaleY);
        painter->shear(look.shear, 0);
        painter->translate(-centre);
        if (textScale != 1) {
            const QPointF text = (part.text.isNull() ? place : part.text).center();
            const QPointF own(text.x() * page.width(), text.y() * page.height());
            painter->translate(own);
            painter->scale(textScale, textScale);
            painter->translate(-own);
        }
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
    } else {
        // Whole pixels keep letters sharp, and are quick.
        painter->translate(QPointF((shift * m_ratio).toPoint()) / m_ratio);
    }
    QImage image = coloredPart(part.image, isText ? look.text : part.layer == SlidePart::Line ? look.line : look.body,
        isText ? look.textShade : look.bodyShade);
    if (isText && (look.isBold || look.isItalic || look.isUnderlined)) {
        const QRectF text(part.text.x() * page.width(), part.text.y() * page.height(), part.text.width() * page.width(), part.text.height() * page.height());
        const QRectF area = part.text.isNull() ? QRectF(image.rect())
                                               : QRectF((text.topLeft() - part.place) * m_ratio, text.size() * m_ratio);
        image = restyledText(image, look, area, part.lineHeight * page.height() * m_ratio);
    }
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
