/*
 * Paints what surrounds a slide: its shadow, border and fill, the shadow of a thumbnail, and the
 * background of a pane. The style read from the theme decides between two kinds of slide frame.
 * One builds its shadow from gradients; the other stretches a small blurred picture that is kept
 * between calls. In both, the shadow is painted first and the slide's fill last, because parts of
 * what lies below reach under the slide.
 */
#include "vyn/view/painting/slide_frame.h"

#include "core/app/style/draw_help.h"
#include "core/drawing/image_effects.h"
#include "core/paint/painter_ext.h"
#include "vyn/view/painting/slide_painting.h"

// Makes the smallest picture that has four whole corners and one pixel between them to stretch. A
// corner spans the reach outside the slide, the radius, and the reach again inside, where the blur
// still changes the colour. With blur 6, grow 1 and radius 4 the reach is 7, a corner is 4 + 14 =
// 18, and a side is 37.
void ShadowBorderCache::rebuild()
{
    const int reach = m_shadow.blur + m_shadow.grow;
    m_corner = m_shadow.radius + 2 * reach;
    const int side = 2 * m_corner + 1;
    m_picture = QImage(side, side, QImage::Format_ARGB32_Premultiplied);
    m_picture.fill(Qt::transparent);
    QPainter painter(&m_picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // The body stays one blur away from the edges, so that the blur has room to fade out.
    const QRectF body = QRectF(m_picture.rect()).adjusted(m_shadow.blur, m_shadow.blur, -m_shadow.blur, -m_shadow.blur);
    painter.fillPath(KDrawHelper::getBoundPathF(body, m_shadow.radius + m_shadow.grow), m_shadow.color);
    // Painting has to be finished before the blur works on the pixels of the same picture.
    painter.end();
    if (m_shadow.blur)
        drawing::blur(m_picture, m_shadow.blur);
}

// Cuts the picture into three by three pieces: corners keep their size, edges are stretched along
// the slide. One picture therefore fits slides of different sizes, and is made anew only when the
// shadow changes. An invisible colour or an empty slide draws nothing.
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
    // On a small slide the corners are cut down so that they don't overlap: with a corner of 18
    // and a whole width of 20, each takes the outer 10 pixels.
    const int c = qMin(m_corner, qMin(whole.width(), whole.height()) / 2), side = m_picture.width();
    // QRect::right() and bottom() name the last pixel inside, so 1 is added to get the edge behind
    // it.
    const int xs[] = { whole.left(), whole.left() + c, whole.right() + 1 - c, whole.right() + 1 };
    const int ys[] = { whole.top(), whole.top() + c, whole.bottom() + 1 - c, whole.bottom() + 1 };
    const int from[] = { 0, c, side - c, side };
    QPainter *p = painter->painter();
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            // The middle is left unpainted, so whatever is there already stays visible.
            if (row == 1 && column == 1)
                continue;
            p->drawImage(QRect(xs[column], ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]), m_picture,
                QRect(from[column], from[row], from[column + 1] - from[column], from[row + 1] - from[row]));
        }
    }
}

SlideFrameStyle SlideFrameStyle::ofSkin()
{
    SlideFrameStyle style;
    constexpr char Class[] = "KDocument";
    const int size = getThemeStyleInt(Class, "DocVisualSlideGradientShadow");
    // Without a positive size in the theme, the style keeps its defaults and no colours are looked
    // up.
    if (size <= 0)
        return style;
    style.frameKind = Gradient;
    style.shadowSize = size;
    // The gradient reads the first five of these, from the slide outwards; a colour that the theme
    // lacks is transparent.
    for (size_t i = 0; i < style.shadowColours.size(); ++i) {
        const QByteArray key = "DocVisualSlideShadowColor" + QByteArray::number(int(i));
        style.shadowColours[i] = getThemeColor(Class, key.constData(), Qt::transparent);
    }
    style.outlineColour = getThemeColor(Class, "DocVisualSlideOutlineColor", Qt::transparent);
    return style;
}

/// Strips beside the slide, and quarters of a circle at its corners that reach a little under it.
static void drawGradientSlideShadow(zpt::PainterExt *painter, const QRect &slide, const SlideFrameStyle &style)
{
    // Starting two pixels inside the slide leaves no gap between the slide and its shadow.
    const QRect r = slide.adjusted(2, 2, -2, -2);
    const int size = int(style.shadowSize);
    // With size 12, a corner reaches 8 pixels inwards and is 20 wide, so it is round when the
    // shorter side has at least 20. Below that, nothing reaches inwards and the corners are 12
    // wide.
    const bool isRound = size + 2 * size / 3 <= std::min(r.width(), r.height());
    const int under = isRound ? 2 * size / 3 : 0, side = size + under;
    const int left = r.x(), top = r.y(), right = left + r.width(), bottom = top + r.height();
    const auto fill = [&](const QRect &piece, QGradient &&gradient, bool isCorner) {
        constexpr double Stops[] = { 0, 0.1, 0.2, 0.7, 1 };
        for (size_t i = 0; i < std::size(Stops); ++i) {
            // Makes corners match the strips. With size 12 the radius is 20 and the first 8
            // pixels, 0.4 of it, lie inside. The second stop moves to 0.4 + 0.6 * 0.1 = 0.46, or
            // 9.2 pixels, which is 1.2 beyond the edge, just as in a strip.
            const double hidden = isCorner && isRound && i ? 0.4 : 0; // the slide covers the inside
            gradient.setColorAt(hidden + (1 - hidden) * Stops[i], style.shadowColours[i]);
        }
        painter->painter()->fillRect(piece, gradient);
    };
    const int width = r.width() - 2 * under, height = r.height() - 2 * under;
    fill({ left - size, top + under, size, height }, QLinearGradient(left, 0, left - size, 0), false);
    fill({ left + under, top - size, width, size }, QLinearGradient(0, top, 0, top - size), false);
    fill({ right, top + under, size, height }, QLinearGradient(right, 0, right + size, 0), false);
    fill({ left + under, bottom, width, size }, QLinearGradient(0, bottom, 0, bottom + size), false);
    for (const int x : { left, right }) {
        for (const int y : { top, bottom }) {
            const QPoint inner(x == left ? x + under : x - under, y == top ? y + under : y - under);
            const QRect piece(x == left ? x - size : x - under, y == top ? y - size : y - under, side, side);
            fill(piece, QRadialGradient(inner, side), true);
        }
    }
    // The brush is cleared because drawRect would otherwise fill the slide's area. The outline
    // runs through the pixels just outside the slide.
    painter->painter()->setBrush(Qt::NoBrush);
    painter->painter()->setPen(style.outlineColour);
    painter->painter()->drawRect(slide.adjusted(-1, -1, 0, 0));
}

void drawSlideFrame(zpt::PainterExt *painter, const QRectF &slide, const QColor &fill, const SlideFrameStyle &style)
{
    static ShadowBorderCache cache;
    KPhGraphics device(painter);
    // The rectangle is rounded to whole pixels, and smoothing would only blur straight edges.
    painter->setRenderHint(QPainter::Antialiasing, false);
    const QRect rect = device.map(slide).toRect();
    if (style.frameKind != SlideFrameStyle::Themed) {
        drawGradientSlideShadow(painter, rect, style);
        // Limits the fill to the rounded slide until the return. It comes after the shadow, which
        // has to be painted outside that area.
        const SlideClipGuard rounded(painter, rect, getDocVisualSlideMetrics(SlideRadius));
        painter->painter()->fillRect(rect, fill);
        return;
    }
    const int border = getDocVisualSlideMetrics(SlideBorderWidth);
    // The border is passed as the shadow's growth, so the shadow begins at the outer edge of the
    // border.
    const SlideShadow shadow { getDocVisualSlideColors(SlideShadowColor), screenPixels(getDocVisualSlideMetrics(SlideRadius)),
        screenPixels(getDocVisualSlideMetrics(SlideShadowBlur)), screenPixels(getDocVisualSlideMetrics(SlideShadowX)),
        screenPixels(getDocVisualSlideMetrics(SlideShadowY)), border };
    cache.draw(painter, rect, shadow);

    const QRect outer = rect.adjusted(-border, -border, border, border);
    // The whole outer shape is filled, and the slide's fill then leaves just a rim of it; a
    // translucent fill would let the line colour through. Adding the border to the radius keeps
    // the rim evenly wide: radius 4 and border 1 give 5 outside. A radius of 0 stays square.
    if (const QColor line = getDocVisualSlideColors(SlideBorderColor); border > 0 && line.isValid()) {
        painter->setRenderHint(QPainter::Antialiasing, shadow.radius > 0);
        painter->fillPath(KDrawHelper::getBoundPathF(outer, shadow.radius ? shadow.radius + border : 0), line);
    }
    painter->fillPath(KDrawHelper::getBoundPathF(rect, shadow.radius), fill);
}

void drawThumbnailSlideShadow(zpt::PainterExt *painter, const QRectF &thumbnail)
{
    // Kept apart from the cache for slides, since one cache holds a single shadow and taking turns
    // would rebuild it each time.
    static ShadowBorderCache cache;
    constexpr char Style[] = "KVynThumbnailspanebase";
    const SlideShadow shadow { getDocVisualSlideColors(ThumbnailShadowColor), screenPixels(getThemeStyleInt(Style, "radius")),
        screenPixels(getThemeStyleInt(Style, "shadowBlur")), screenPixels(getThemeStyleInt(Style, "shadowXOffset")),
        screenPixels(getThemeStyleInt(Style, "shadowYOffset")), 0 };
    cache.draw(painter, thumbnail.toRect(), shadow);
}

void drawPaneBackground(zpt::PainterExt *painter, const QRect &rect, QRgb top, QRgb bottom)
{
    KPhGraphics device(painter);
    // Rounds outwards, so that pixels covered in part are painted too.
    const QRect area = device.map(rect).toAlignedRect();
    QBrush brush(QColor::fromRgba(top));
    // Equal colours need no gradient. Both ways use fromRgba, as the plain constructor of QColor
    // would drop the alpha.
    if (top != bottom) {
        QLinearGradient gradient(area.topLeft(), QPointF(area.x(), area.y() + area.height()));
        gradient.setColorAt(0, QColor::fromRgba(top));
        gradient.setColorAt(1, QColor::fromRgba(bottom));
        brush = gradient;
    }
    painter->painter()->fillRect(area, brush);
}
