#include "core/paint/picture_formats.h"

#include <QImageReader>

#include <algorithm>

namespace zpt {

const std::vector<PictureFormat> &pictureFormats()
{
    constexpr int Shown = PictureFormat::Shown, Written = PictureFormat::Written, InFiles = PictureFormat::InFiles,
                  HasClearParts = PictureFormat::HasClearParts, Converted = PictureFormat::Converted, Photo = Converted | PictureFormat::Photo;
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
        { 0, "tga", "tga", "image/x-tga", Converted },
        { 0, "pcx", "pcx", "image/x-pcx", Converted },
    };
    return all;
}

const PictureFormat *pictureFormat(const QByteArray &nameOrSuffix)
{
    const QByteArray wanted = nameOrSuffix.toLower();
    for (const PictureFormat &format : pictureFormats()) {
        if (wanted == format.name || QByteArray(format.suffixes).split(' ').contains(wanted))
            return &format;
    }
    return nullptr;
}

const PictureFormat *pictureFormatOfBlip(int blip)
{
    for (const PictureFormat &format : pictureFormats()) {
        if (blip && format.blip == blip)
            return &format;
    }
    return nullptr;
}

QString picturePatterns(QChar separator)
{
    const QList<QByteArray> readable = QImageReader::supportedImageFormats();
    QStringList patterns;
    for (const PictureFormat &format : pictureFormats()) {
        if (!format.can(PictureFormat::Shown) && !(format.can(PictureFormat::Converted) && readable.contains(format.name)))
            continue;
        for (const QByteArray &suffix : QByteArray(format.suffixes).split(' '))
            patterns.append(QLatin1String("*.") + QLatin1String(suffix));
    }
    return patterns.join(separator);
}

}
