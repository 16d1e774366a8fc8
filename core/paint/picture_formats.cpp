/*
 * Keeps the table of picture formats and answers from it what a name, a suffix or a number of the
 * picture store stands for. The lookups go through the table from the top and hand out pointers
 * into it, or null. Reading and writing build on the toolkit's image plugins: writePixels asks the
 * table whether a format can hold clear parts and paints white below where it can't, and
 * packedPicture calls it to choose between PNG and JPEG.
 */
#include "core/paint/picture_formats.h"

#include "core/runtime/texts.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFileInfo>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>

#include <algorithm>

namespace zpt {

const std::vector<PictureFormat> &pictureFormats()
{
    constexpr int Shown = PictureFormat::Shown, Written = PictureFormat::Written, InFiles = PictureFormat::InFiles,
                  HasClearParts = PictureFormat::HasClearParts, Converted = PictureFormat::Converted, Photo = Converted | PictureFormat::Photo;
    // Built at the first call and never changed, so pointers to its entries stay good until the
    // program ends.
    static const std::vector<PictureFormat> all {
        { 6, "png", "png", "image/png", Shown | Written | InFiles | HasClearParts },
        { 5, "jpeg", "jpg jpeg jpe jfif", "image/jpeg", Shown | Written | InFiles },
        { 9, "gif", "gif", "image/gif", Shown | InFiles | HasClearParts },
        { 7, "bmp", "bmp dib", "image/bmp", Shown | Written | InFiles },
        { 8, "tiff", "tif tiff", "image/tiff", Shown | Written | InFiles | HasClearParts },
        { 0, "webp", "webp", "image/webp", Shown | Written | HasClearParts },
        { 11, "svg", "svg svgz", "image/svg+xml", Shown | InFiles | HasClearParts },
        { 2, "emf", "emf emz", "image/x-emf", Shown | InFiles | HasClearParts },
        { 3, "wmf", "wmf wmz", "image/x-wmf", Shown | InFiles | HasClearParts },
        { 4, "pict", "pict pct", "image/pict", Shown | InFiles | HasClearParts },
        { 10, "wdp", "wdp", "image/vnd.ms-photo", InFiles },
        { 0, "heic", "heic heif", "image/heic", Photo },
        { 0, "avif", "avif", "image/avif", Photo },
        { 0, "jp2", "jp2 j2k jpf jpx", "image/jp2", Photo },
        { 0, "jxl", "jxl", "image/jxl", Photo },
        { 0, "ico", "ico", "image/vnd.microsoft.icon", Converted },
        { 0, "ppm", "ppm", "image/x-portable-pixmap", Converted },
        { 0, "pgm", "pgm", "image/x-portable-graymap", Converted },
        { 0, "pbm", "pbm", "image/x-portable-bitmap", Converted },
        { 0, "xpm", "xpm", "image/x-xpixmap", Converted },
        { 0, "tga", "tga", "image/x-tga", Converted | PictureFormat::Unmarked },
        { 0, "pcx", "pcx", "image/x-pcx", Converted },
    };
    return all;
}

const PictureFormat *pictureFormat(const QByteArray &nameOrSuffix)
{
    const QByteArray wanted = nameOrSuffix.toLower();
    for (const PictureFormat &format : pictureFormats()) {
        // Suffixes are compared as whole words: "JPE" becomes "jpe" and finds jpeg, while "jp"
        // finds nothing.
        if (wanted == format.name || QByteArray(format.suffixes).split(' ').contains(wanted))
            return &format;
    }
    return nullptr;
}

const PictureFormat *pictureFormatOfBlip(int blip)
{
    for (const PictureFormat &format : pictureFormats()) {
        // Many formats share the number 0, which means none, so asking for 0 must not find the
        // first of them.
        if (blip && format.blip == blip)
            return &format;
    }
    return nullptr;
}

QString picturePatterns(QChar separator)
{
    QStringList patterns;
    for (const PictureFormat &format : pictureFormats()) {
        // Leaves out wdp, which may lie in files but is neither shown nor converted.
        if (!format.can(PictureFormat::Shown) && !format.can(PictureFormat::Converted))
            continue;
        for (const QByteArray &suffix : QByteArray(format.suffixes).split(' '))
            patterns.append(QLatin1String("*.") + QLatin1String(suffix));
    }
    return patterns.join(separator);
}

QString missingReader(const QString &path)
{
    const PictureFormat *format = pictureFormat(QFileInfo(path).suffix().toLatin1());
    // An unknown suffix, a format that isn't converted and one whose plugin is there all give an
    // empty text, as the package wouldn't help.
    if (!format || !format->can(PictureFormat::Converted) || QImageReader::supportedImageFormats().contains(format->name))
        return {};
    return QStringLiteral("\n\n")
        + NamedText("%1 pictures need the package “%2”, which is not installed.").text().arg(QString::fromLatin1(format->name).toUpper(), QStringLiteral("kimageformat-plugins"));
}

QImage FormatReader::readWhole()
{
    // Where the size isn't known beforehand, the image is null, isn't filled, and read() makes its
    // own.
    QImage image(scaledSize().isValid() ? scaledSize() : size(), imageFormat()); // which they fill when it suits them
    if (!image.isNull())
        image.fill(0);
    return read(&image) ? image : QImage();
}

bool hasClearParts(const QImage &image)
{
    if (!image.hasAlphaChannel())
        return false;
    // Other formats with an alpha channel count as clear without a look, because the loop below
    // can only read 32-bit pixels.
    if (image.format() != QImage::Format_ARGB32 && image.format() != QImage::Format_ARGB32_Premultiplied)
        return true;
    for (int y = 0; y < image.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        // And-ing a whole row keeps alpha at 255 only if each pixel has 255: a single 254 among
        // them leaves 254. The test then comes once a row instead of once a pixel.
        QRgb all = ~0u;
        for (int x = 0; x < image.width(); ++x)
            all &= line[x];
        if (qAlpha(all) != 255)
            return true;
    }
    return false;
}

QImage withoutTexts(const QImage &image)
{
    // Borrows the pixels instead of copying them, so the image must outlive the result. The
    // constructor takes over nothing else, which is why the colour table, colour space and
    // resolution are set by hand.
    QImage bare(image.constBits(), image.width(), image.height(), image.bytesPerLine(), image.format());
    bare.setColorTable(image.colorTable());
    bare.setColorSpace(image.colorSpace());
    bare.setDotsPerMeterX(image.dotsPerMeterX());
    bare.setDotsPerMeterY(image.dotsPerMeterY());
    return bare;
}

bool writePixels(const QImage &image, QIODevice *device, const QByteArray &format, int quality)
{
    const PictureFormat *known = pictureFormat(format);
    QImage written = image.textKeys().isEmpty() ? image : withoutTexts(image);
    if (!hasClearParts(image)) {
        if (image.hasAlphaChannel())
            written = std::move(written).convertToFormat(QImage::Format_RGB32); // a quarter less to pack
    } else if (!known || !known->can(PictureFormat::HasClearParts)) {
        // A format that isn't in the table is treated like one without clear parts. The new image
        // starts without texts, and takes over the resolution so that the printed size stays the
        // same.
        written = QImage(image.size(), QImage::Format_RGB32);
        written.setDotsPerMeterX(image.dotsPerMeterX());
        written.setDotsPerMeterY(image.dotsPerMeterY());
        written.fill(Qt::white);
        QPainter painter(&written);
        painter.drawImage(written.rect(), image);
    }
    // The toolkit's usual effort takes several times as long for files that are hardly smaller.
    constexpr int FastestPacking = 88;
    const bool isPng = known && !qstrcmp(known->name, "png");
    QImageWriter writer(device, known ? QByteArray(known->name) : format);
    // The fast setting is for PNG when no quality was asked for; one that the caller names goes
    // through unchanged.
    writer.setQuality(isPng && quality < 0 ? FastestPacking : quality);
    return writer.write(written);
}

PackedPicture packedPicture(const QImage &image)
{
    constexpr int Small = 50000, Good = 90;
    const auto packed = [&image](const char *format, int quality) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        return writePixels(image, &file, format, quality) ? file.data() : QByteArray();
    };
    const QByteArray exact = packed("png", -1);
    // Below 50000 bytes a JPEG isn't worth its losses, and clear parts rule it out. If the PNG
    // fails, its size of 0 ends up here too, and the result has no bytes.
    const QByteArray photo = exact.size() < Small || hasClearParts(image) ? QByteArray() : packed("jpeg", Good);
    // The JPEG has to be smaller than half: beside a PNG of 600000 bytes, 299999 is taken and
    // 300000 isn't.
    return !photo.isEmpty() && photo.size() < exact.size() / 2 ? PackedPicture { photo, "jpg" } : PackedPicture { exact, "png" };
}

}
