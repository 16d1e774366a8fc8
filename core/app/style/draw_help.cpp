/*
 * Looks up theme values in the one application skin and paints small parts of widgets: text,
 * arrows, frames, shadows and icons. Frames share one path: drawFocusBorder adds the accent colour
 * and calls drawBorder, which calls drawBackGroundPlus without a fill, and that strokes or fills
 * what getBoundPathF returns. Painters that change pen, brush or hints save the state first and
 * restore it, so callers get their painter back as it was.
 */
#include "core/app/style/draw_help.h"

#include <QPainter>
#include <QWidget>

QColor KDrawHelpFunc::getColorFromTheme(const QWidget *, const QString &className, const QString &key, const QColor &fallback)
{
    return KAppSkin::instance()->color(className, key, fallback);
}

int KDrawHelpFunc::getHintFromTheme(const QWidget *, const QString &className, const QString &key, int fallback)
{
    const QVariant value = KAppSkin::instance()->value(className, key);
    // A value that can't become a number, such as an invalid variant, gives the fallback; 2.6
    // becomes 3.
    return value.canConvert<double>() ? qRound(value.toDouble()) : fallback;
}

QGradientStops KDrawHelpFunc::getGradientFromTheme(const QWidget *, const QString &className, const QString &key)
{
    // A value of another type gives an empty list of stops.
    return KAppSkin::instance()->value(className, key).value<QGradientStops>();
}

QColor KDrawHelpFunc::getCommonTextColor(const QWidget *)
{
    return KAppSkin::instance()->colors().text;
}

QColor KDrawHelpFunc::getDisabledTextColor(const QWidget *)
{
    return KAppSkin::instance()->colors().disabled;
}

void KDrawHelpFunc::drawColorText(QPainter *painter, const QRect &rect, int flags, const QString &text, const QColor &color)
{
    painter->save();
    painter->setPen(color);
    painter->drawText(rect, flags, text);
    painter->restore();
}

void KDrawHelpFunc::drawFocusRect(QPainter *painter, const QRect &rect)
{
    KDrawHelper::drawFocusBorder(painter, rect, KQIVStyle::dpiScaled(3));
}

void KDrawHelpFunc::drawShadowText(
    QPainter *painter, const QRect &rect, int flags, const QString &text, const QColor &color, const QColor &shadow)
{
    // The shadow comes first, one pixel right and down, so that the text covers it.
    drawColorText(painter, rect.translated(1, 1), flags, text, shadow);
    drawColorText(painter, rect, flags, text, color);
}

void KDrawHelpFunc::drawDownArraw(QPainter *painter, const QRect &rect, const QColor &color)
{
    // Half the width, and also the whole height: with 4 the arrow is 8 wide and runs from 2 above
    // the centre to 2 below.
    const double half = KQIVStyle::dpiScaled(3.5);
    // QRect's own centre is rounded to whole pixels: 10 by 10 at the origin would give (4, 4)
    // instead of (5, 5).
    const QPointF centre = QRectF(rect).center();
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, KQIVStyle::dpiScaled(1.2), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF points[] = { centre + QPointF(-half, -half / 2), centre + QPointF(0, half / 2), centre + QPointF(half, -half / 2) };
    painter->drawPolyline(points, 3);
    painter->restore();
}

QPainterPath KDrawHelper::getBoundPathF(const QRectF &rect, double radius, int corners)
{
    // Opposite arcs must not overlap, so the radius is at most half the shorter side: 15 in a
    // rectangle of 100 by 20 becomes 10.
    const double r = qMin(radius, qMin(rect.width(), rect.height()) / 2);
    QPainterPath path;
    if (r <= 0 || !corners) {
        path.addRect(rect);
        return path;
    }
    const double d = 2 * r;
    // Runs clockwise from the left edge. The bits of corners are 1 top left, 2 top right, 4 bottom
    // right and 8 bottom left; a corner without its bit stays square, so 3 rounds only the top.
    // Angles count anticlockwise in arcTo, hence the sweeps of -90.
    path.moveTo(rect.left(), rect.top() + ((corners & 1) ? r : 0));
    if (corners & 1)
        path.arcTo(rect.left(), rect.top(), d, d, 180, -90);
    path.lineTo(rect.right() - ((corners & 2) ? r : 0), rect.top());
    if (corners & 2)
        path.arcTo(rect.right() - d, rect.top(), d, d, 90, -90);
    path.lineTo(rect.right(), rect.bottom() - ((corners & 4) ? r : 0));
    if (corners & 4)
        path.arcTo(rect.right() - d, rect.bottom() - d, d, d, 0, -90);
    path.lineTo(rect.left() + ((corners & 8) ? r : 0), rect.bottom());
    if (corners & 8)
        path.arcTo(rect.left(), rect.bottom() - d, d, d, 270, -90);
    path.closeSubpath();
    return path;
}

void KDrawHelper::drawBackGroundPlus(
    QPainter *painter, const QRectF &rect, const QBrush &fill, const QColor &border, double radius, int corners)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing, radius > 0);
    // Validity is asked too, because an invalid QColor reports full alpha.
    const bool framed = border.isValid() && border.alpha() > 0;
    // A frame of one pixel lies on pixel centres, or it blurs over two.
    const QRectF outline = framed ? rect.adjusted(0.5, 0.5, -0.5, -0.5) : rect;
    painter->setPen(framed ? QPen(border, 1) : QPen(Qt::NoPen));
    painter->setBrush(fill);
    painter->drawPath(getBoundPathF(outline, radius, corners));
    painter->restore();
}

void KDrawHelper::drawShadowBorder(QPainter *painter, const QRect &rect, const KDrawShadowArgs &args)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(Qt::NoBrush);
    // Rings of one pixel go inwards and grow stronger, with radii that shrink along. Size 4 and
    // alpha 0.8 give 0.2 here and rings of 0.05, 0.1, 0.15 and 0.2. With size 0 the division still
    // works and nothing is drawn.
    const double strength = args.color.alphaF() / qMax(1, args.size);
    for (int i = 0; i < args.size; ++i) {
        QColor color = args.color;
        color.setAlphaF(strength * (i + 1) / args.size);
        painter->setPen(color);
        painter->drawRoundedRect(QRectF(rect).adjusted(i + 0.5, i + 0.5, -i - 0.5, -i - 0.5), args.size - i, args.size - i);
    }
    painter->restore();
}

void KDrawHelper::drawBorder(QPainter *painter, const QRect &rect, const QColor &color, double radius)
{
    drawBackGroundPlus(painter, rect, Qt::NoBrush, color, radius);
}

void KDrawHelper::drawIcon(QPainter *painter, const QRect &rect, const QIcon &icon, QIcon::Mode mode, QIcon::State state)
{
    const QPixmap pixmap = icon.pixmap(rect.size(), mode, state);
    // The pixmap counts device pixels, the rectangle logical ones. An icon may also return less
    // than was asked for, and is then centred: 16 in 24 starts 4 pixels in.
    const QSize size = pixmap.size() / pixmap.devicePixelRatio();
    painter->drawPixmap(rect.left() + (rect.width() - size.width()) / 2, rect.top() + (rect.height() - size.height()) / 2, pixmap);
}

void KDrawHelper::drawFocusBorder(QPainter *painter, const QRect &rect, double radius)
{
    drawBorder(painter, rect, KAppSkin::instance()->colors().accent, radius);
}
