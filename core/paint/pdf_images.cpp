/*
 * Puts pictures into the PDF that a QPainter is writing, straight through Qt's private engine.
 * packForDocument tries three ways in turn: the original JPEG with its notes taken out, a single
 * pixel of colour under a mask, and full colours beside a separate transparency. What it writes is
 * entered into the engine's own table of images under the cache key of the given picture, so a
 * second call for the same one finds it there and writes nothing. Opaque pictures of several
 * colours that have no usable original are left to the toolkit, with false as the answer.
 */
#include "core/paint/pdf_images.h"

#include "core/paint/picture_colors.h"

#include <QBuffer>
#include <QPainter>
#include <private/qpdf_p.h>

#include <cstdlib>

namespace zpt {

// Walks from marker to marker and copies only what showing the pixels takes. The photo is handed
// out at the end marker and nowhere else, so a file that stops earlier gives an empty one.
PlainPhoto plainPhoto(const QByteArray &file)
{
    enum : uchar { Escaped = 0, FirstFrame = 0xC0, LastKnownFrame = 0xC2, Tables = 0xC4, Arithmetic = 0xCC, LastFrame = 0xCF,
        FirstRestart = 0xD0, Start = 0xD8, End = 0xD9, Scan = 0xDA, FirstNote = 0xE1, Profile = 0xE2, Colors = 0xEE, LastNote = 0xEF, Comment = 0xFE };
    // Past the end each byte reads as the end marker, so looking at header fields of a file that
    // was cut off needs no checks of its own.
    const auto byte = [&file](int at) { return at < file.size() ? uchar(file[at]) : uchar(End); };
    const auto word = [&byte](int at) { return byte(at) << 8 | byte(at + 1); };
    static const QByteArray profileMark("ICC_PROFILE\0", 12);
    constexpr int MarkAndNumbers = 14; // this one's number and how many there are
    QByteArray profile;
    int profiles = 0;
    PlainPhoto photo;
    if (!file.startsWith("\xFF\xD8\xFF"))
        return {};
    photo.jpeg.reserve(file.size());
    photo.jpeg.append(file.constData(), 2);
    for (int at = 2; at + 1 < file.size();) {
        const uchar marker = byte(at + 1);
        if (byte(at) != 0xFF || marker == Escaped)
            return {};
        if (marker == 0xFF) {
            ++at; // padding
            continue;
        }
        if (marker == End) {
            photo.jpeg.append(file.constData() + at, 2);
            // One that can't be read here may be read by whoever shows the photo.
            const QColorSpace colors = profiles ? QColorSpace::fromIccProfile(profile) : QColorSpace(QColorSpace::SRgb);
            // areScreenColors answers true for an invalid colour space, so isValid has to be asked
            // here as well, or a profile that can't be read would pass. Photos of four channels,
            // such as CMYK, are refused too.
            const bool isPlain = (photo.channels == 1 || photo.channels == 3) && colors.isValid() && areScreenColors(colors);
            return isPlain ? photo : PlainPhoto();
        }
        // The length counts its own two bytes but not the marker: if it is 17, the next marker
        // stands 19 bytes after this one.
        int next = at + 2 + word(at + 2);
        if (marker >= FirstFrame && marker <= LastFrame && marker != Tables && marker != Arithmetic) {
            if (marker > LastKnownFrame || byte(at + 4) != 8)
                return {};
            // Behind the length come one byte of depth, two of height, two of width and one for
            // the number of channels, so the height stands before the width.
            photo.size = { word(at + 7), word(at + 5) };
            photo.channels = byte(at + 9);
        }
        if (marker == Scan) { // up to the next marker that isn't part of the pixels
            // FF 00 is a plain FF within the pixels, and D0 to D7 are restart marks that count
            // round: the eighth is D7, and the ninth must be D0 again, as 8 % 8 is 0.
            for (int restarts = 0; next + 1 < file.size() && (byte(next) != 0xFF || byte(next + 1) == Escaped || (byte(next + 1) >= FirstRestart && byte(next + 1) < Start)); ++next) {
                if (byte(next) == 0xFF && byte(next + 1) != Escaped && byte(next + 1) != FirstRestart + restarts++ % 8)
                    return {}; // some leave out rows whose number is wrong, others show them
            }
        }
        // A length that leads beyond the file has to be caught before the bytes up to next are
        // copied.
        if (next > file.size())
            return {};
        // EE stays since it can tell how the channels are coded, and E0 lies below the range. The
        // colour profile goes with the notes, which changes little: only photos whose profile is
        // close to sRGB get through at the end marker.
        const bool isNote = marker == Comment || (marker >= FirstNote && marker <= LastNote && marker != Colors);
        // The parts of a profile must be numbered 1, 2, 3 in the order they come, as they are
        // simply joined. Their contents start behind 12 bytes of mark and 2 of numbers.
        if (file.mid(at + 4, profileMark.size()) == profileMark) {
            if (marker != Profile || byte(at + 4 + profileMark.size()) != ++profiles) // who reads it may see another one
                return {};
            profile += file.mid(at + 4 + MarkAndNumbers, next - at - 4 - MarkAndNumbers);
        }
        if (!isNote)
            photo.jpeg.append(file.constData() + at, next - at);
        at = next;
    }
    return {};
}

// Qt keeps to itself how it writes a picture, and which ones it has written.
using WriteImage = int (QPdfEnginePrivate::*)(const QByteArray &, int, int, int, int, int, bool, bool);
using KnownImages = QHash<qint64, uint> QPdfEnginePrivate::*;
WriteImage writeImage();
KnownImages knownImages();
// Explicit instantiation may name private members, which is what this rests on: it defines the two
// friend functions, and they hand out the member pointers. The types above must match Qt's
// declarations exactly, or it doesn't compile.
template <WriteImage Write, KnownImages Known> struct ImagesOfDocument {
    friend WriteImage writeImage() { return Write; }
    friend KnownImages knownImages() { return Known; }
};
template struct ImagesOfDocument<&QPdfEnginePrivate::writeImage, &QPdfEnginePrivate::imageCache>;

/// Shadows and glows have one colour, and only their transparency differs. Empty for all others.
static QByteArray transparencyOfOneColor(const QImage &image, QRgb *color)
{
    if (image.format() != QImage::Format_ARGB32_Premultiplied)
        return {};
    // The most opaque pixel tells the colour best, because premultiplying rounds faint ones more
    // coarsely. In a wholly clear picture this stays 0, and the mask becomes all zeros.
    QRgb strongest = 0;
    for (int y = 0; y < image.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0, width = image.width(); x < width; ++x)
            strongest = qAlpha(line[x]) > qAlpha(strongest) ? line[x] : strongest;
    }
    *color = qUnpremultiply(strongest);
    int shades[256][3];
    // What the colour must look like at each alpha. If the strongest pixel has alpha 128 and red
    // 64, the full red is about 128; a pixel of alpha 64 should then hold red 32, and 30 to 34 are
    // accepted.
    for (int alpha = 0; alpha < 256; ++alpha) {
        const QRgb shade = qPremultiply(qRgba(qRed(*color), qGreen(*color), qBlue(*color), alpha));
        shades[alpha][0] = qRed(shade), shades[alpha][1] = qGreen(shade), shades[alpha][2] = qBlue(shade);
    }
    QByteArray mask(image.width() * image.height(), Qt::Uninitialized);
    char *out = mask.data();
    for (int y = 0; y < image.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0, width = image.width(); x < width; ++x) {
            constexpr int Rounding = 2;
            const QRgb pixel = line[x];
            const int *shade = shades[qAlpha(pixel)];
            if (std::abs(qRed(pixel) - shade[0]) > Rounding || std::abs(qGreen(pixel) - shade[1]) > Rounding || std::abs(qBlue(pixel) - shade[2]) > Rounding)
                return {};
            *out++ = char(qAlpha(pixel));
        }
    }
    return mask;
}

/// No edges, as in shadows and glows: as a photo it is packed sooner, and smaller.
static bool isSoft(const QByteArray &mask, int width)
{
    constexpr int Steepest = 48;
    // Compares neighbours within a row; where at % width is 0, the byte before belongs to the row
    // above. A step of 48 still counts as soft, 49 doesn't.
    for (int at = 1; at < mask.size(); ++at) {
        if (at % width && std::abs(uchar(mask[at]) - uchar(mask[at - 1])) > Steepest)
            return false;
    }
    return true;
}

// Takes four bytes a pixel with alpha on top, so the caller has to check the format first.
static QByteArray transparencyOf(const QImage &image)
{
    QByteArray mask(image.width() * image.height(), Qt::Uninitialized);
    char *out = mask.data();
    for (int y = 0; y < image.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0, width = image.width(); x < width; ++x)
            *out++ = char(qAlpha(line[x]));
    }
    return mask;
}

/// Clear places get the colours around them: readers that make pictures smaller mix those into the edges.
static QImage filledUp(const QImage &image)
{
    // Halves the picture down to a single pixel, as in 8×2, 4×1, 2×1, 1×1. Premultiplied pixels
    // weigh by their alpha when they are averaged, so clear ones add no colour of their own.
    std::vector<QImage> finer { image };
    while (finer.back().width() > 1 || finer.back().height() > 1) {
        const QSize half = (finer.back().size() / 2).expandedTo({ 1, 1 });
        finer.push_back(finer.back().scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_ARGB32_Premultiplied));
    }
    QImage filled(1, 1, QImage::Format_RGB32);
    filled.fill(QColor::fromRgb(qUnpremultiply(finer.back().pixel(0, 0))));
    // Goes back from coarse to fine: each step is drawn over the enlarged one before, which shows
    // through where the finer one is clear. A clear place thus gets its colour from the nearest
    // step that has any there.
    for (size_t i = finer.size(); i-- > 0;) {
        filled = filled.scaled(finer[i].size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
        QPainter(&filled).drawImage(0, 0, finer[i]);
    }
    // What shines through keeps its own colours, unless it is too faint to tell them.
    constexpr int Faint = 16;
    for (int y = 0; y < image.height(); ++y) {
        const auto *from = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        auto *to = reinterpret_cast<QRgb *>(filled.scanLine(y));
        for (int x = 0, width = image.width(); x < width; ++x) {
            // At alpha 15 a premultiplied channel has just 16 levels left, too few to get the
            // colour back, so the blend from the steps above stays.
            if (qAlpha(from[x]) >= Faint)
                to[x] = qUnpremultiply(from[x]) | 0xFF000000;
        }
    }
    return filled;
}

static QByteArray plainColors(const QImage &image)
{
    QByteArray colors;
    colors.reserve(3 * image.width() * image.height());
    for (int y = 0; y < image.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0, width = image.width(); x < width; ++x)
            colors.append(char(qRed(line[x]))).append(char(qGreen(line[x]))).append(char(qBlue(line[x])));
    }
    return colors;
}

// The original is asked for only once the painter is known to write a PDF that doesn't hold the
// picture yet, so callers may read the file in there.
bool packForDocument(const QPainter *document, const QImage &given, const std::function<QByteArray()> &original)
{
    QPaintEngine *engine = document->paintEngine();
    if (given.isNull() || !dynamic_cast<QPdfEngine *>(engine))
        return false;
    auto *pdf = static_cast<QPdfEnginePrivate *>(QPaintEnginePrivate::get(engine));
    QHash<qint64, uint> &known = pdf->*knownImages();
    // The key is that of the given picture, here and in the insertions below: the converted copy
    // has a key of its own.
    if (known.contains(given.cacheKey()))
        return true;
    const QImage image = given.format() == QImage::Format_ARGB32 ? given.convertToFormat(QImage::Format_ARGB32_Premultiplied) : given;
    // In the calls of writeImage below, the sixth argument is the mask written just before, or 0
    // for none, and the seventh tells whether the bytes are a JPEG.
    constexpr int Greys = 8, FullColor = 32;
    const PlainPhoto photo = original ? plainPhoto(original()) : PlainPhoto();
    if (!photo.jpeg.isEmpty() && photo.size == image.size()) {
        known.insert(given.cacheKey(), uint((pdf->*writeImage())(photo.jpeg, image.width(), image.height(), photo.channels == 1 ? Greys : FullColor, 0, 0, true, false)));
        return true;
    }
    QRgb color = 0;
    const QByteArray mask = transparencyOfOneColor(image, &color);
    // The picture isn't null, so an empty mask can only mean several colours or another format.
    if (mask.isEmpty()) {
        const QByteArray clear = image.format() == QImage::Format_ARGB32_Premultiplied ? transparencyOf(image) : QByteArray();
        // Holds for opaque pictures, and for other formats as well, where both sides are 0.
        if (clear.count(char(0xFF)) == clear.size())
            return false;
        constexpr int Fine = 94;
        const bool isLossless = document->testRenderHint(QPainter::LosslessImageRendering);
        const QImage filled = filledUp(image);
        // The JPEG is made before the transparency is written: if it fails, nothing has gone into
        // the document yet, and the toolkit can still take the picture.
        QBuffer jpeg;
        if (!isLossless && !filled.save(&jpeg, "JPG", Fine))
            return false;
        const int transparency = (pdf->*writeImage())(clear, image.width(), image.height(), Greys, 0, 0, false, false);
        known.insert(given.cacheKey(), uint((pdf->*writeImage())(isLossless ? plainColors(filled) : jpeg.data(), image.width(), image.height(), FullColor, 0, transparency, !isLossless, false)));
        return true;
    }
    QBuffer soft;
    constexpr int Smooth = 90;
    // The mask has no padding, so its width is passed as the length of a row; by default QImage
    // expects rows in multiples of four bytes. If saving fails, the bare mask is written instead.
    const bool isPhoto = isSoft(mask, image.width())
        && QImage(reinterpret_cast<const uchar *>(mask.constData()), image.width(), image.height(), image.width(), QImage::Format_Grayscale8).save(&soft, "JPG", Smooth);
    const int transparency = (pdf->*writeImage())(isPhoto ? soft.data() : mask, image.width(), image.height(), Greys, 0, 0, isPhoto, false);
    const char pixel[] = { char(qRed(color)), char(qGreen(color)), char(qBlue(color)) };
    // One pixel will do, as PDF stretches the picture and its mask over the same area, whatever
    // size each has.
    known.insert(given.cacheKey(), uint((pdf->*writeImage())(QByteArray(pixel, 3), 1, 1, FullColor, 0, transparency, false, false)));
    return true;
}

}
