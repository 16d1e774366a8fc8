/*
 * Paints the frames, numbers, badges, marks, times and lines that go with thumbnails, and the
 * headers of sections. Colours come from the theme at each call, with a plain fallback, and sizes
 * written as small numbers mostly pass through screenPixels() to suit the screen. The functions
 * keep nothing between calls. Those that change pens, brushes, fonts or hints hold a
 * GraphicsStorer for their scope, so that the caller finds its painter as it was.
 */
#include "vyn/view/painting/thumbnail_marks.h"

#include "core/app/style/draw_help.h"
#include "core/paint/painter_ext.h"
#include "vyn/view/painting/slide_painting.h"

#include <QLocale>

#include <cmath>

constexpr char Style[] = "KVynThumbnailspanebase";
constexpr int PointSize = 9;

QColor getThumbnailColor(ThumbnailColor color)
{
    // Indexed by ThumbnailColor, so the keys keep the order of that enum, from NumberColor at 0 to
    // InsertionColor at 6.
    constexpr const char *Keys[] = { "number", "selectedNumber", "hoverFrame", "selectedFrame", "inactiveFrame",
        "dropFrame", "insertionMark" };
    return getThemeColor(Style, Keys[color], Qt::gray);
}

void drawThumbnailFrame(zpt::PainterExt *painter, const QRect &thumbnail, const QColor &color, int width)
{
    const zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::Antialiasing);
    // A pen paints half its width to each side of the path. Moving the path out by that half puts
    // the inner edge of the line on the edge of the thumbnail: a line of 2 pixels runs 1 pixel
    // outside and covers 0 to 2. The radius grows by the same half, which keeps the curve parallel
    // to the thumbnail's corner.
    const double half = screenPixels(width) / 2.;
    const QRectF middle = QRectF(thumbnail).adjusted(-half, -half, half, half);
    painter->setPen(QPen(color, 2 * half));
    painter->painter()->drawPath(KDrawHelper::getBoundPathF(middle, screenPixels(getThemeStyleInt(Style, "radius")) + half));
}

void drawThumbnailSlideNumber(
    zpt::PainterExt *painter, const QRect &box, int number, const QColor &color, bool hidden)
{
    const zpt::GraphicsStorer state(painter->painter());
    const QString text = QString::number(number);
    QFont font;
    font.setPointSize(PointSize);
    painter->setFont(font);
    painter->setPen(color);
    painter->painter()->drawText(box, Qt::AlignCenter, text);
    if (!hidden)
        return;
    const int margin = screenPixels(3);
    // The frame is measured from the text and not from the box, so it widens with the digits of
    // the number. It is centred as a QRectF, since the centre of a QRect is rounded to whole
    // pixels.
    QRectF frame = QFontMetricsF(font).boundingRect(text).adjusted(-margin, 0, margin, 0);
    frame.moveCenter(QRectF(box).center());
    painter->setRenderHint(QPainter::Antialiasing);
    painter->painter()->drawRoundedRect(frame, screenPixels(2), screenPixels(2));
    painter->setPen(QPen(color, 1.5));
    painter->painter()->drawLine(frame.topLeft(), frame.bottomRight());
}

void drawThumbnailBadge(zpt::PainterExt *painter, const QRect &box, int number, const QColor &color)
{
    const int margin = screenPixels(3);
    const QRect badge = box.adjusted(margin, margin, -margin, -margin);
    {
        // The inner scope ends before the number is drawn, so the hint set for the badge doesn't
        // carry over to the text.
        const zpt::GraphicsStorer state(painter->painter());
        painter->setRenderHint(QPainter::Antialiasing);
        painter->fillPath(KDrawHelper::getBoundPathF(badge, screenPixels(3)), color);
    }
    drawThumbnailSlideNumber(painter, badge, number, getThemeColor("Control", "accentText", Qt::white));
}

static void drawStar(zpt::PainterExt *painter, QPointF centre, double radius)
{
    constexpr int Points = 5;
    constexpr double Waist = 0.45;
    QPolygonF star;
    // Ten corners, 36 degrees apart, take turns between the full radius and the waist. The first
    // lies at -90 degrees, which is straight up because y grows downwards, so the star stands on
    // two points.
    for (int i = 0; i < 2 * Points; ++i) {
        const double angle = M_PI * (i / double(Points) - 0.5), reach = i % 2 ? radius * Waist : radius;
        star.append(centre + QPointF(std::cos(angle), std::sin(angle)) * reach);
    }
    const zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(getThumbnailColor(NumberColor));
    painter->painter()->drawPolygon(star);
}

/// As clocks of the user's country have it.
static QChar timeSeparator()
{
    // Takes the character in front of the first m of the short format: "HH.mm" has it at 3 and
    // gives a full stop. A format without m, with m at its start, or with a letter or digit before
    // it falls back to a colon.
    const QString format = QLocale().timeFormat(QLocale::ShortFormat);
    const int minutes = format.indexOf(QLatin1Char('m'));
    return minutes > 0 && !format.at(minutes - 1).isLetterOrNumber() ? format.at(minutes - 1) : QLatin1Char(':');
}

void drawSorterSlideTime(zpt::PainterExt *painter, const QRect &box, int milliseconds)
{
    // Rounded to whole seconds before it is split, so that no part can show 60: 59600 ms become 60
    // seconds and read 01:00. Hours appear only when there are some, as in 1:01:01 for 3661000 ms.
    const int seconds = (milliseconds + 500) / 1000, hours = seconds / 3600;
    const auto twoDigits = [](int value) { return QStringLiteral("%1").arg(value, 2, 10, QLatin1Char('0')); };
    const QChar separator = timeSeparator();
    const QString text = (hours ? QString::number(hours) + separator : QString()) + twoDigits(seconds / 60 % 60) + separator
        + twoDigits(seconds % 60);
    const zpt::GraphicsStorer state(painter->painter());
    QFont font;
    font.setPointSize(PointSize);
    // Measured with the font that is drawn below. A text exactly as wide as the box is left out
    // too, since a cut time could be misread.
    if (QFontMetrics(font).horizontalAdvance(text) >= box.width())
        return;
    painter->setFont(font);
    painter->setPen(getThumbnailColor(NumberColor));
    painter->painter()->drawText(box, Qt::AlignLeft | Qt::AlignVCenter, text);
}

void drawThumbnailMark(zpt::PainterExt *painter, const QRect &box, ThumbnailMark mark)
{
    // The star has no icon, and its value 2 lies behind the end of the table below, so it has to
    // be handled before the lookup. The other two marks are the indexes 0 and 1.
    if (mark == AnimationMark)
        return drawStar(painter, QRectF(box).center(), drawing::dpiScaled(5.5));
    constexpr const char *Icons[] = { "Volume", "PreserveMaster" };
    QRect icon(0, 0, screenPixels(16), screenPixels(16));
    icon.moveCenter(box.center());
    drawNamedIcon(painter, QLatin1String(Icons[mark]), icon);
}

void drawLayoutTreeLines(zpt::PainterExt *painter, const QRect &layout, int gapAbove, bool last)
{
    const zpt::GraphicsStorer state(painter->painter());
    // The trunk runs a tenth of the layout's width to the left of it: at 100 with a width of 80,
    // it is at 92.
    const int middle = layout.center().y(), trunk = layout.left() - layout.width() / 10;
    painter->setRenderHint(QPainter::Antialiasing, false);
    QPen pen(getThemeColor(Style, "innerBorder", Qt::gray));
    pen.setDashPattern({ 3, 3 });
    painter->setPen(pen);
    // The last layout ends the trunk at its middle, which makes a corner with the branch. Others
    // carry it on below their bottom edge, towards the next one, whose own line starts gapAbove
    // over its top.
    painter->painter()->drawLine(trunk, layout.top() - gapAbove, trunk, last ? middle : layout.bottom() + screenPixels(8));
    painter->painter()->drawLine(trunk, middle, layout.left() - screenPixels(4), middle);
}

void drawInsertionMark(zpt::PainterExt *painter, const QLine &line)
{
    const zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHint(QPainter::Antialiasing, false);
    painter->setPen(getThumbnailColor(InsertionColor));
    // The ticks at both ends stand across the line: 3 pixels to the left and right of a vertical
    // one, above and below a horizontal one.
    const QPoint tick = line.dy() ? QPoint(3, 0) : QPoint(0, 3);
    painter->painter()->drawLine(line);
    painter->painter()->drawLine(line.p1() - tick, line.p1() + tick);
    painter->painter()->drawLine(line.p2() - tick, line.p2() + tick);
}

void drawSectionHeader(
    zpt::PainterExt *painter, const QRect &header, const QRect &arrow, const QString &text, bool open, bool selected)
{
    const zpt::GraphicsStorer state(painter->painter());
    const QColor color = getThumbnailColor(selected ? SelectedNumberColor : NumberColor);
    const double size = screenPixels(3);
    // Twice as wide as high, around the origin, with its tip at the bottom. Turning it by -90
    // degrees makes the tip point right, for a closed section. It has to be turned before it is
    // moved to the arrow's centre, or it would swing around the origin.
    QPolygonF triangle(QVector<QPointF> { { -size, -size / 2 }, { size, -size / 2 }, { 0, size / 2 } });
    if (!open)
        triangle = QTransform().rotate(-90).map(triangle);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(color);
    painter->painter()->drawPolygon(triangle.translated(QRectF(arrow).center()));

    QFont font;
    font.setPointSize(PointSize);
    font.setBold(selected);
    painter->setFont(font);
    painter->setPen(color);
    // The font is already bold for a selected header when it is measured, so the shortened text
    // fits the width in which it is drawn.
    painter->painter()->drawText(
        header, Qt::AlignLeft | Qt::AlignVCenter, QFontMetrics(font).elidedText(text, Qt::ElideRight, header.width()));
}
