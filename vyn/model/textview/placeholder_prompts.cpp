/*
 * Supplies the prompt and the insert icons of empty placeholders. Texts come from a table by
 * placeholder type. The icon viewer gets its icons from the type, and draw() records the transform
 * and the place of each icon, which hitTest() then uses; so a hit refers to the last drawing, and
 * before the first one nothing is hit. The hovered icon goes the other way, from hitTest() to the
 * next draw().
 */
#include "vyn/model/textview/placeholder_prompts.h"

#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"

#include <QGuiApplication>
#include <QImageReader>
#include <QPainter>
#include <QPixmapCache>

#include <cmath>

QString placeholderPromptText(PlaceholderType type, bool shortForm)
{
    // By placeholder type.
    static constexpr struct {
        // Entries stand in the order of the type's values, from 0 through PlaceholderPicture, so a
        // new type needs its entry at the same position. Those without a short text give the long
        // one in both forms, and those with neither give an empty string.
        const char *text, *shortText = nullptr;
    } prompts[] = {
        { "Click to add title" },
        { "Click to add text" },
        { "Click to add title" },
        { "Click to add subtitle" },
        { "Date Area" },
        { "Number Area" },
        { "Footer Area" },
        { "Header Area" },
        { "Click to add text" },
        { "Click icon to add chart", "chart" },
        { "Click icon to add table", "table" },
        { nullptr },
        { "Click icon to add smartArt", "smartArt" },
        { "Click icon to add media clip", "media" },
        { nullptr },
        { "Click icon to add picture", "picture" },
    };
    const auto &prompt = prompts[qBound(0, int(type), int(PlaceholderPicture))];
    if (!prompt.text)
        return QString();
    return NamedText(shortForm && prompt.shortText ? prompt.shortText : prompt.text).text();
}

// --------------------------------------------------------------------------------------------------------------- icons

KVynObjectPlaceholderPictViewer::KVynObjectPlaceholderPictViewer(PlaceholderType type)
{
    switch (type) {
    case PlaceholderObject:
        // The order is that of the grid: picture and chart above, table and media below.
        m_icons = { Picture, Chart, Table, Media };
        break;
    case PlaceholderChart:
        m_icons = { Chart };
        break;
    case PlaceholderTable:
        m_icons = { Table };
        break;
    case PlaceholderDiagram:
        m_icons = { SmartArt };
        break;
    case PlaceholderMedia:
        m_icons = { Media };
        break;
    case PlaceholderPicture:
        m_icons = { Picture };
        break;
    default:
        break;
    }
}

/// size: in units of the painter, each of which may be several pixels.
static QPixmap iconImage(KVynObjectPlaceholderPictViewer::Icon icon, double size, double pixelsPerUnit)
{
    const int pixels = qRound(size * pixelsPerUnit);
    // In the order of the enum, whose codes from Chart to SmartArt must stay consecutive: Picture
    // is 15, less 13 gives entry 2.
    static constexpr const char *names[] = { "chart", "table", "picture", "media", "smartart" };
    const QString path = zrt::dirs::resources() + QLatin1String("/res/images/placeholders/")
        + QLatin1String(names[icon - KVynObjectPlaceholderPictViewer::Chart]) + QLatin1String(".svg");
    // The number of pixels is part of the key, so each size is rendered from the SVG once instead
    // of being scaled from another.
    const QString key = path + QString::number(pixels);
    QPixmap image;
    if (!QPixmapCache::find(key, &image)) {
        QImageReader reader(path);
        reader.setScaledSize({ pixels, pixels });
        image = QPixmap::fromImage(reader.read());
        QPixmapCache::insert(key, image);
    }
    // An icon of 40 units at 2 pixels each is an image of 80 pixels; with this ratio it is drawn
    // 40 units wide again.
    image.setDevicePixelRatio(pixelsPerUnit);
    return image;
}

void KVynObjectPlaceholderPictViewer::draw(QPainter *painter, const QRectF &area, double zoom)
{
    constexpr int FullSize = 40, Gap = 8; // pixels at 96 dots per inch
    constexpr double ShrinksBelow = 0.33;
    const double dots = painter->device() ? painter->device()->logicalDpiX() / 96.0 : 1;
    // From a zoom of 0.33 upwards icons have full size. At 0.165 they have half of it, 20 pixels
    // at 96 dots per inch.
    const double size = FullSize * dots * qMin(1.0, zoom / ShrinksBelow);
    const double gap = Gap * dots * qMin(1.0, zoom / ShrinksBelow);

    // Cleared before any return, so that icons which are no longer drawn can't be hit.
    m_places.clear();
    painter->save();
    m_toDevice = painter->combinedTransform();
    painter->resetTransform();
    painter->setViewTransformEnabled(false);
    // What is left after the reset is the scale of the device, such as 2 on a dense screen. It is
    // divided out of m_toDevice because the reset painter below applies it again by itself.
    const double pixelsPerUnit = painter->combinedTransform().m11();
    m_toDevice *= painter->combinedTransform().inverted();
    painter->restore();
    const QPointF center = m_toDevice.map(area.center());
    // The length of a mapped unit vector, which stays right for a turned shape, where m11 alone
    // may be 0.
    const double scale = std::hypot(m_toDevice.m11(), m_toDevice.m12());
    const auto fitting = [&](double length, int most) {
        int n = 0;
        // With size 40 and gap 8 one icon needs more than 48 pixels and two need more than 88, so
        // 80 pixels hold one.
        while (n < most && length * scale > (n + 1) * size + gap)
            ++n;
        return n;
    };
    const int most = m_icons.size() > 1 ? 2 : 1;
    const int columns = fitting(area.width(), most), rows = fitting(area.height(), most);
    if (!columns || !rows || size < 2)
        return;

    painter->save();
    painter->resetTransform();
    painter->setViewTransformEnabled(false);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    for (int i = 0; i < m_icons.size(); ++i) {
        const int column = i % 2, row = i / 2;
        QRectF place;
        // Icons beyond the grid get a null rectangle, which keeps m_places in step with m_icons.
        // With a single column the second and fourth are left out.
        if (column < columns && row < rows)
            place = QRectF(
                center.x() + (column - columns / 2.0) * size, center.y() + (row - rows / 2.0) * size, size, size);
        m_places.append(place);
        if (place.isNull())
            continue;
        painter->setOpacity(m_icons.at(i) == m_hovered ? 1 : 0.6);
        painter->drawPixmap(place.topLeft().toPoint(), iconImage(m_icons.at(i), size, pixelsPerUnit));
    }
    painter->restore();
}

KVynObjectPlaceholderPictViewer::Icon KVynObjectPlaceholderPictViewer::hitTest(const QPointF &point)
{
    const QPointF device = m_toDevice.map(point);
    m_hovered = NoIcon;
    for (int i = 0; i < m_places.size(); ++i) {
        // A null rectangle contains no point. On a shared edge the later icon wins, since the loop
        // goes on.
        if (m_places.at(i).contains(device))
            m_hovered = m_icons.at(i);
    }
    return m_hovered;
}
