/*
 * Paints the picture that stands for a file on a slide: an icon with a label of up to two lines
 * below it. The icon comes from a given icon file, else from the desktop's theme for the kind of
 * file, else from a plain sheet drawn here. The label is broken and measured first, because its
 * height decides that of the image. Everything is then painted in small units on an image scaled
 * up for sharpness.
 */
#include "vyn/io/objects/object_sign.h"

#include "core/base/file_endings.h"
#include "core/base/files.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QtEndian>

/// For desktops without signs of their own: a sheet with the ending of the file's name.
static void drawSheet(QPainter &painter, const QRectF &area, const QString &ending)
{
    // In an area of 48 the fold is 12 and the sheet runs from 6 to 42, so it is narrower than it
    // is high.
    const double fold = area.width() / 4;
    const QRectF sheet = area.adjusted(area.width() / 8, 0, -area.width() / 8, 0);
    QPainterPath outline;
    outline.moveTo(sheet.topLeft());
    outline.lineTo(sheet.right() - fold, sheet.top());
    outline.lineTo(sheet.right(), sheet.top() + fold);
    outline.lineTo(sheet.bottomRight());
    outline.lineTo(sheet.bottomLeft());
    outline.closeSubpath();
    painter.setPen(QPen(QColor(0x8A, 0x93, 0x9C), 1.5));
    painter.setBrush(Qt::white);
    painter.drawPath(outline);
    painter.drawPolyline(QPolygonF({ { sheet.right() - fold, sheet.top() }, { sheet.right() - fold, sheet.top() + fold },
        { sheet.right(), sheet.top() + fold } }));
    QFont font = painter.font();
    font.setPixelSize(int(area.height() / 4));
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(QColor(0x2B, 0x6C, 0xB0));
    // Four characters at most fit on the sheet: "markdown" shows as "MARK".
    painter.drawText(sheet.adjusted(0, fold, 0, 0), Qt::AlignCenter, ending.toUpper().left(4));
}

/// Icons come from anywhere, and the toolkit alone would follow what a drawing among them names.
static QImage readIcon(const QString &path, int index)
{
    // Sizes in an ICO file: a head of 6 bytes, then 16 for each picture, with the picture's offset
    // at byte 12 of them. No more than 16 MB are read.
    constexpr int Largest = 16 << 20, Head = 6, Entry = 16, PlaceInEntry = 12;
    QFile file(path);
    QByteArray bytes = openToRead(file) ? file.read(Largest) : QByteArray();
    // The length is given because the text starts with zeros. A file of another format holds one
    // picture, so only index 0 leads to something.
    if (!bytes.startsWith(QByteArray("\0\0\1\0", 4)))
        return index == 0 ? zpt::VariantImage::fromRawData(bytes).toImage() : QImage();
    const int entry = Head + index * Entry;
    if (index < 0 || entry + Entry > bytes.size())
        return {};
    const auto place = qFromLittleEndian<quint32>(bytes.constData() + entry + PlaceInEntry);
    // The offset is capped before it becomes an int, so a huge one can't turn negative. Behind the
    // end of the bytes mid() gives nothing, which is no PNG.
    if (const QByteArray picture = bytes.mid(int(std::min<quint32>(place, Largest))); picture.startsWith("\x89PNG"))
        return zpt::VariantImage::fromRawData(picture).toImage();
    QBuffer source(&bytes);
    zpt::FormatReader reader(&source, "ico");
    return reader.jumpToImage(index) ? reader.read() : QImage();
}

/// At most two lines, the first of which ends behind a blank or a sign that parts names.
static QString inLines(const QString &label, const QFontMetrics &metrics, int width)
{
    static const QString breaks = QStringLiteral(" \t\\/!:");
    // Goes back from the end to find the longest first line that fits, measured without its blanks
    // at the ends. Without such a place the label stays whole, and the wrapping in signOfFile()
    // breaks it anywhere.
    for (int end = label.size(); metrics.horizontalAdvance(label) > width && end > 0; --end) {
        if (breaks.contains(label[end - 1]) && metrics.horizontalAdvance(label.left(end).trimmed()) <= width)
            return label.left(end) + QLatin1Char('\n') + label.mid(end);
    }
    return label;
}

QImage signOfFile(const QString &path, const QString &label, const QString &iconFile, int iconIndex)
{
    constexpr int Scale = 3, Width = 110, IconSize = 48, Gap = 4, MostLines = 2, PixelsPerMeter = 2520; // 64 for an inch
    const QImage own = iconFile.isEmpty() ? QImage() : readIcon(iconFile, iconIndex);
    // An icon that was asked for but can't be read gives a null image instead of another sign, so
    // callers can tell.
    if (!iconFile.isEmpty() && own.isNull())
        return {};
    const QFileInfo file(path);
    QFont font = QGuiApplication::font();
    font.setPixelSize(12);
    const QFontMetrics metrics(font);
    const QString name = inLines(label, metrics, Width);
    constexpr int Breaks = Qt::AlignHCenter | Qt::AlignTop | Qt::TextWrapAnywhere;
    const int most = MostLines * metrics.lineSpacing();
    // Longer labels are cut after two lines. An empty label takes no height.
    const int lines = std::min(metrics.boundingRect(0, 0, Width, most, Breaks, name).height(), most);

    QImage image(QSize(Width, IconSize + Gap + lines) * Scale, QImage::Format_ARGB32_Premultiplied);
    // Three times the pixels at three times the density: the image is 330 pixels wide but keeps
    // the size of 110 units.
    image.setDotsPerMeterX(PixelsPerMeter * Scale);
    image.setDotsPerMeterY(PixelsPerMeter * Scale);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(Scale, Scale);
    const QRect place((Width - IconSize) / 2, 0, IconSize, IconSize);
    const QMimeType type = kindByName(path);
    const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
    // drawSheet() changes pen, brush and font, which must not reach the label.
    painter.save();
    if (!own.isNull()) {
        // Fits the icon without distorting it: one of 64 by 32 becomes 48 by 24, centered in the
        // square.
        const QSize size = own.size().scaled(place.size(), Qt::KeepAspectRatio);
        painter.drawImage(QRect(place.center() - QPoint(size.width(), size.height()) / 2, size), own);
    } else if (icon.isNull()) {
        drawSheet(painter, place, file.suffix());
    } else {
        // Asks for 144 pixels, since the painter's scale would blur an icon of 48.
        painter.drawPixmap(place, icon.pixmap(IconSize * Scale));
    }
    painter.restore();
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(QRect(0, IconSize + Gap, Width, lines), Breaks, name);
    return image;
}
