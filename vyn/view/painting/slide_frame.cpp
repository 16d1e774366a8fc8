#include "vyn/view/painting/slide_frame.h"

#include "core/app/style/draw_help.h"
#include "core/drawing/image_effects.h"
#include "core/paint/painter_ext.h"
#include "vyn/view/painting/slide_painting.h"

#include <QPixmapCache>

void ShadowBorderCache::rebuild()
{
    const int reach = m_shadow.blur + m_shadow.grow;
    m_corner = m_shadow.radius + 2 * reach;
    const int side = 2 * m_corner + 1;
    m_picture = QImage(side, side, QImage::Format_ARGB32_Premultiplied);
    m_picture.fill(Qt::transparent);
    QPainter painter(&m_picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF body = QRectF(m_picture.rect()).adjusted(m_shadow.blur, m_shadow.blur, -m_shadow.blur, -m_shadow.blur);
    painter.fillPath(KDrawHelper::getBoundPathF(body, m_shadow.radius + m_shadow.grow), m_shadow.color);
    painter.end();
    if (m_shadow.blur)
        drawing::blur(m_picture, m_shadow.blur);
}

void ShadowBorderCache::draw(zpt::PainterExt *painter, const QRect &slide, const SlideShadow &shadow)
{
    if (!shadow.color.isValid() || !shadow.color.alpha() || slide.isEmpty())
        return;
    if (m_picture.isNull() || !(shadow == m_shadow)) {
        m_shadow = shadow;
        rebuild();
    }
    const int reach = shadow.blur + shadow.grow;
    const QRect whole = slide.adjusted(-reach, -reach, reach, reach).translated(shadow.x, shadow.y);
    const int c = qMin(m_corner, qMin(whole.width(), whole.height()) / 2), side = m_picture.width();
    const int xs[] = { whole.left(), whole.left() + c, whole.right() + 1 - c, whole.right() + 1 };
    const int ys[] = { whole.top(), whole.top() + c, whole.bottom() + 1 - c, whole.bottom() + 1 };
    const int from[] = { 0, c, side - c, side };
    QPainter *p = painter->painter();
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            if (row == 1 && column == 1)
                continue;
            p->drawImage(QRect(xs[column], ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]), m_picture,
                QRect(from[column], from[row], from[column + 1] - from[column], from[row + 1] - from[row]));
        }
    }
}

static int scaled(int pixels)
{
    return int(drawing::dpiScaled(pixels));
}

void drawSlideFrame(zpt::PainterExt *painter, const QRectF &slide, const QColor &fill)
{
    static ShadowBorderCache cache;
    DevicePainting device(painter);
    painter->setRenderHint(QPainter::Antialiasing, false);
    const QRect rect = device.map(slide).toRect();
    const int border = getDocVisualSlideMetrics(SlideBorderWidth);
    const SlideShadow shadow { getDocVisualSlideColors(SlideShadowColor), scaled(getDocVisualSlideMetrics(SlideRadius)),
        scaled(getDocVisualSlideMetrics(SlideShadowBlur)), scaled(getDocVisualSlideMetrics(SlideShadowX)),
        scaled(getDocVisualSlideMetrics(SlideShadowY)), border };
    cache.draw(painter, rect, shadow);

    const QRect outer = rect.adjusted(-border, -border, border, border);
    if (const QColor line = getDocVisualSlideColors(SlideBorderColor); border > 0 && line.isValid()) {
        painter->setRenderHint(QPainter::Antialiasing, shadow.radius > 0);
        painter->fillPath(KDrawHelper::getBoundPathF(outer, shadow.radius ? shadow.radius + border : 0), line);
    }
    painter->fillPath(KDrawHelper::getBoundPathF(rect, shadow.radius), fill);
}

void drawThumbnailSlideShadow(zpt::PainterExt *painter, const QRectF &thumbnail)
{
    static ShadowBorderCache cache;
    constexpr char Style[] = "KVynThumbnailspanebase";
    const SlideShadow shadow { getDocVisualSlideColors(ThumbnailShadowColor), scaled(getThemeStyleInt(Style, "radius")),
        scaled(getThemeStyleInt(Style, "shadowBlur")), scaled(getThemeStyleInt(Style, "shadowXOffset")),
        scaled(getThemeStyleInt(Style, "shadowYOffset")), 0 };
    cache.draw(painter, thumbnail.toRect(), shadow);
}

void drawPaneBackground(zpt::PainterExt *painter, const QRect &rect, QRgb top, QRgb bottom, const QString &picture)
{
    DevicePainting device(painter);
    const QRect area = device.map(rect).toAlignedRect();
    QBrush brush(QColor::fromRgba(top));
    if (top != bottom) {
        QLinearGradient gradient(area.topLeft(), QPointF(area.x(), area.y() + area.height()));
        gradient.setColorAt(0, QColor::fromRgba(top));
        gradient.setColorAt(1, QColor::fromRgba(bottom));
        brush = gradient;
    }
    painter->painter()->fillRect(area, brush);
    if (picture.isEmpty())
        return;
    // Every repaint asks for it, a scroll many times a second.
    QPixmap pixmap;
    if (!QPixmapCache::find(picture, &pixmap) && pixmap.load(picture))
        QPixmapCache::insert(picture, pixmap);
    painter->painter()->drawPixmap(area.right() + 1 - pixmap.width(), area.bottom() + 1 - pixmap.height(), pixmap);
}
