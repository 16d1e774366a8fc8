#include "core/paint/picture_formats.h"

#include <QImageReader>

#include <algorithm>

namespace zpt {

const std::vector<PictureFormat> &pictureFormats()
{
    constexpr int Shown = PictureFormat::Shown, Written = PictureFormat::Written, InFiles = PictureFormat::InFiles,
                  HasClearParts = PictureFormat::HasClearParts;
    static const std::vector<PictureFormat> all {
        { 6, "png", "png", "image/png", Shown | Written | InFiles | HasClearParts },
        { 5, "jpeg", "jpg jpeg jpe jfif", "image/jpeg", Shown | Written | InFiles },
        { 9, "gif", "gif", "image/gif", Shown | InFiles | HasClearParts },
        { 7, "bmp", "bmp dib", "image/bmp", Shown | Written | InFiles },
        { 8, "tiff", "tif tiff", "image/tiff", Shown | Written | InFiles | HasClearParts },
        { 0, "webp", "webp", "image/webp", Shown | HasClearParts },
        { 11, "svg", "svg svgz", "image/svg+xml", Shown | InFiles | HasClearParts },
        { 2, "emf", "emf emz", "image/x-emf", Shown | InFiles | HasClearParts },
        { 3, "wmf", "wmf wmz", "image/x-wmf", Shown | InFiles | HasClearParts },
        { 4, "pict", "pict pct", "image/pict", Shown | InFiles | HasClearParts },
        { 10, "wdp", "wdp", "image/vnd.ms-photo", InFiles },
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

QString picturePatterns(int abilities, QChar separator)
{
    QStringList patterns;
    for (const PictureFormat &format : pictureFormats()) {
        if (!format.can(abilities))
            continue;
        for (const QByteArray &suffix : QByteArray(format.suffixes).split(' '))
            patterns.append(QLatin1String("*.") + QLatin1String(suffix));
    }
    if (abilities == PictureFormat::Shown) {
        const QList<QByteArray> readable = QImageReader::supportedImageFormats();
        for (const QByteArray &suffix : photoFormats() + plainFormats()) {
            if (readable.contains(suffix))
                patterns.append(QLatin1String("*.") + QLatin1String(suffix));
        }
    }
    return patterns.join(separator);
}

const QList<QByteArray> &photoFormats()
{
    static const QList<QByteArray> all { "heic", "heif", "avif", "jp2", "j2k", "jpf", "jpx", "jxl" };
    return all;
}

const QList<QByteArray> &plainFormats()
{
    static const QList<QByteArray> all { "ico", "ppm", "pgm", "pbm", "xpm", "tga", "pcx" };
    return all;
}

}
