#pragma once
// The one list of picture formats: what dialogs offer, files hold, and pictures and slides are saved in. Those that stand
// here need an image plugin of the toolkit or of ours, like jpeg2000.cpp, and nothing else.
#include <QByteArray>
#include <QImageReader>
#include <QString>

#include <vector>

namespace zpt {

struct PictureFormat {
    enum Ability {
        Shown = 1, ///< we can decode or play it
        Written = 2, ///< pixels can be saved in it, of pictures as of slides
        InFiles = 4, ///< other programs expect it in presentations
        HasClearParts = 8,
        Converted = 16, ///< becomes a PNG when it comes in, where there is a plugin that reads it
        Photo = 32, ///< becomes a JPEG instead, unless parts of it are clear
        Unmarked = 64, ///< only the file's name tells it from others
    };
    int blip; ///< BlipType of the picture store; 0 for those that have none
    const char *name; ///< as VariantImage::format tells it
    const char *suffixes; ///< parted by blanks, the usual one first
    const char *contentType;
    int abilities;

    bool can(int wanted) const { return (abilities & wanted) == wanted; }
    QByteArray suffix() const { return QByteArray(suffixes).split(' ').first(); }
};

const std::vector<PictureFormat> &pictureFormats();
/// By name or any suffix, in any case. Null when we don't know it.
const PictureFormat *pictureFormat(const QByteArray &nameOrSuffix);
const PictureFormat *pictureFormatOfBlip(int blip);
/// "*.png *.jpg …" of all that can come into a presentation, where there is a plugin that reads it.
QString picturePatterns(QChar separator = QLatin1Char(' '));
/// What to add to the message that this file can't be read: which plugin it takes. Empty where none would help.
QString missingReader(const QString &path);

/// Reads the one format that it is told. Left to find that out, the toolkit lets each plug-in look: some read the whole file for that, and damaged ones end them.
class FormatReader : public QImageReader {
public:
    FormatReader(QIODevice *device, const QByteArray &format)
        : QImageReader(device, format)
    {
        setAutoDetectImageFormat(false);
    }
    /// What the file lacks is blank: some decoders would show there what lies in the program's memory, such as another presentation.
    QImage readWhole();
};

/// Looks at the pixels: many opaque pictures have room for clear parts.
bool hasClearParts(const QImage &image);

/// The same pixels without the texts that came with them: whose picture it is, where it was taken, or which window it shows.
/// Lasts as long as the image.
QImage withoutTexts(const QImage &image);

/// Writes the pixels as the toolkit can, packed fast. Where the format has no clear parts, white lies below.
/// Quality -1 is the usual one.
bool writePixels(const QImage &image, QIODevice *device, const QByteArray &format, int quality = -1);

struct PackedPicture {
    QByteArray bytes, suffix;
};
/// For pages that hold pictures as files: without loss, but photos, as opposed to drawings with sharp edges, as such.
PackedPicture packedPicture(const QImage &image);

}
