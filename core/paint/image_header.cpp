/*
 * Tells the format of a picture from its bytes and gathers what is needed before decoding, such as
 * dots per inch, size and memory kept by the decoder. readImageHeader() compares the marks of the
 * formats in turn and leaves the rest to helpers, which walk through chunks, segments, tags or
 * records. The second argument of a Reader says whether high bytes come first, and differs by
 * format. readKnownPicture() builds on that header to choose a decoder and to refuse pictures that
 * are too large.
 */
#include "core/paint/image_header.h"

#include "core/base/attribute_count.h"
#include "core/base/units.h"
#include "core/paint/byte_reader.h"
#include "core/paint/metafile_canvas.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"

#include <QBuffer>
#include <QImage>
#include <QtEndian>

#include <cstring>
#include <optional>

namespace zpt {

namespace {

constexpr double CmPerInch = 2.54;
constexpr double ScreenDpi = 96, PictDpi = 72;
// A picture that claims less or more dots per inch than this lies.
constexpr double LeastDpi = 1, MostDpi = 20000;

using Reader = ByteReader;

// One bad value spoils both: 300 x 0 gives an empty size, which callers take as unknown.
QSizeF plausible(double x, double y)
{
    const auto fine = [](double dpi) { return dpi >= LeastDpi && dpi <= MostDpi; };
    return fine(x) && fine(y) ? QSizeF(x, y) : QSizeF();
}

/// Whatever may follow the last one is no part of the picture.
bool isPngChunk(const Reader &r, qint64 at)
{
    // The least chunk has 12 bytes: length, name and checksum, 4 each. A name that begins with 0
    // ends the walk too.
    return at + 12 <= r.size() && r.u8(at + 4) && !r.has(at + 4, "IEND");
}

QSizeF pngDpi(const QByteArray &bytes)
{
    const Reader r(bytes, true);
    for (qint64 at = 8; isPngChunk(r, at);) {
        if (r.has(at + 4, "IDAT"))
            break;
        // The contents begin 8 bytes into the chunk: two numbers of 4 bytes, then the unit, where
        // 1 is the metre. 11811 dots per metre are 300 per inch.
        if (r.has(at + 4, "pHYs") && r.u8(at + 16) == 1)
            return plausible(r.u32(at + 8) * MetersPerInch, r.u32(at + 12) * MetersPerInch);
        // The stored length leaves out the 12 bytes around the contents. Adding them moves the
        // walk on even for an empty chunk.
        at += qint64(r.u32(at)) + 12;
    }
    return {};
}

/// True colours of 8 bits in one pass, which come row by row.
bool isPlainPng(const QByteArray &bytes)
{
    constexpr int Colored = 2;
    const Reader r(bytes, true);
    // Of the kinds of colour, 2 and 6 (with opacity) pass the mask; 0, 3 and 4 don't.
    return r.u8(24) == 8 && (r.u8(25) & 3) == Colored && r.u8(28) == 0;
}

struct TiffFacts {
    QSizeF dpi;
    bool hasInks = false;
    int held = 0;
    bool hasClearGreys = false;
    bool hasPasses = false;
};

/// Scanners write no pictures in passes, of which a few bytes could ask for a hundred: see keptOfJpeg().
bool hasPassesOfJpeg(const QByteArray &tiff)
{
    const Reader r(tiff, true);
    // Looks at every FF in the file, since the JPEG data may lie anywhere in it.
    for (qint64 at = tiff.indexOf('\xFF'); at >= 0; at = tiff.indexOf('\xFF', int(at) + 1)) {
        constexpr int Shortest = 11, Longest = 20; // of what describes a frame, for one to four colours
        const quint8 kind = r.u8(at + 1);
        // A frame is described in 8 + 3 bytes per colour, so 11 to 20. Testing length and depth as
        // well keeps chance bytes among packed pixels from passing for a frame.
        if ((kind == 0xC2 || kind == 0xC6 || kind == 0xCA || kind == 0xCE) && r.u16(at + 2) >= Shortest && r.u16(at + 2) <= Longest && r.u8(at + 4) == 8)
            return true;
    }
    return false;
}

/// From a directory of tags, as TIFF files and cameras write it. Offsets count from start.
TiffFacts tiffFacts(const QByteArray &bytes, qint64 start)
{
    enum Tag { Packing = 259,
        ColorKind = 262,
        Held = 274,
        Samples = 277,
        XResolution = 282,
        YResolution = 283,
        ResolutionUnit = 296,
        MoreSamples = 338 };
    const Reader r(bytes, Reader(bytes, true).has(start, "MM"));
    const qint64 directory = start + r.u32(start + 4);
    constexpr int WhiteIsLow = 0, BlackIsLow = 1, Inks = 5, OldJpeg = 6, Jpeg = 7;
    double x = 0, y = 0;
    // Inches are the unit when the tag is missing.
    int unit = 2, colors = -1, held = 0, samples = 1, packing = 0;
    bool hasOpacity = false;
    const int count = r.u16(directory);
    for (int i = 0; i < count; ++i) {
        // Entries of 12 bytes follow a count of 2: the third begins at directory + 26.
        const qint64 entry = directory + 2 + 12 * qint64(i);
        if (entry + 12 > r.size())
            break;
        const int tag = r.u16(entry);
        // Fractions take 8 bytes and don't fit into an entry, which holds their offset instead.
        // The short numbers below stand in the entry itself.
        const qint64 value = start + r.u32(entry + 8);
        // Without a divisor the result is 0, which plausible() turns away.
        const auto fraction = [&] { return r.u32(value + 4) ? double(r.u32(value)) / r.u32(value + 4) : 0; };
        if (tag == XResolution)
            x = fraction();
        else if (tag == YResolution)
            y = fraction();
        else if (tag == ResolutionUnit)
            unit = r.u16(entry + 8);
        else if (tag == Packing)
            packing = r.u16(entry + 8);
        else if (tag == ColorKind)
            colors = r.u16(entry + 8);
        else if (tag == Held)
            held = r.u16(entry + 8);
        else if (tag == Samples)
            samples = r.u16(entry + 8);
        else if (tag == MoreSamples)
            hasOpacity = r.u16(entry + 8) != 0;
    }
    // 118.11 dots per centimetre are 300 per inch.
    const double factor = unit == 3 ? CmPerInch : 1;
    // A unit other than inch or centimetre gives proportions at most, so no resolution. The search
    // for passes is left to whole TIFF files, where start is 0; camera data within other pictures
    // skips it.
    return { unit == 2 || unit == 3 ? plausible(x * factor, y * factor) : QSizeF(), colors == Inks, held,
        hasOpacity && samples == 2 && (colors == WhiteIsLow || colors == BlackIsLow), !start && (packing == OldJpeg || packing == Jpeg) && hasPassesOfJpeg(bytes) };
}

/// Where the first piece of that name begins; 0 without one.
qint64 pngChunk(const QByteArray &bytes, const char *name)
{
    const Reader r(bytes, true);
    for (qint64 at = 8; isPngChunk(r, at); at += qint64(r.u32(at)) + 12) {
        if (r.has(at + 4, name))
            return at;
    }
    // No chunk can begin at 0, as the signature takes the first 8 bytes.
    return 0;
}

int pngHeld(const QByteArray &bytes)
{
    const qint64 camera = pngChunk(bytes, "eXIf");
    // The tags begin behind length and name, and their offsets count from there.
    return camera ? tiffFacts(bytes, camera + 8).held : 0;
}

int webpHeld(const QByteArray &bytes)
{
    const Reader r(bytes, false);
    for (qint64 at = 12; at + 8 <= r.size();) {
        // Chunks follow the 12 bytes of the file's header, with the name before the length.
        const qint64 length = r.u32(at + 4);
        // Some programs take the mark over that stands before it in other formats.
        if (r.has(at, "EXIF"))
            return tiffFacts(bytes, at + (r.has(at + 8, "Exif") ? 14 : 8)).held;
        // Chunks are filled up to an even length: one of 5 bytes takes 8 + 5 + 1 = 14.
        at += 8 + length + length % 2;
    }
    return 0;
}

QSizeF jpegDpi(const QByteArray &bytes)
{
    const Reader r(bytes, true);
    QSizeF camera;
    for (qint64 at = 2; at + 4 <= r.size() && r.u8(at) == 0xFF;) {
        const int marker = r.u8(at + 1);
        if (marker == 0xDA)
            break;
        // A usable resolution here wins at once. Unit 0 stands for mere proportions, so its factor
        // makes the values implausible and the walk goes on to what the camera wrote.
        if (marker == 0xE0 && r.has(at + 4, "JFIF")) {
            const int unit = r.u8(at + 11);
            const double factor = unit == 1 ? 1 : unit == 2 ? CmPerInch : 0;
            const QSizeF dpi = plausible(r.u16(at + 12) * factor, r.u16(at + 14) * factor);
            if (!dpi.isEmpty())
                return dpi;
        } else if (marker == 0xE1 && r.has(at + 4, "Exif")) {
            // The tags begin after marker, length and the 6 bytes of the "Exif" mark: 2 + 2 + 6.
            camera = tiffFacts(bytes, at + 10).dpi;
        }
        // The length counts its own 2 bytes; a smaller claim would set the next step down inside
        // it.
        at += 2 + qMax<int>(2, r.u16(at + 2));
    }
    return camera;
}

/// Four colours are cyan, magenta, yellow and black.
bool isJpegOfInks(const QByteArray &bytes)
{
    enum : quint8 { FirstFrame = 0xC0, Tables = 0xC4, Arithmetic = 0xCC, LastFrame = 0xCF, Scan = 0xDA };
    const Reader r(bytes, true);
    for (qint64 at = 2; at + 4 <= r.size() && r.u8(at) == 0xFF && r.u8(at + 1) != Scan; at += 2 + qMax<int>(2, r.u16(at + 2))) {
        const quint8 marker = r.u8(at + 1);
        // The number of colours follows the length, depth, height and width of the frame.
        if (marker >= FirstFrame && marker <= LastFrame && marker != Tables && marker != Arithmetic)
            return r.u8(at + 9) == 4;
    }
    return false;
}

/// The decoder goes through all pixels for each pass, which may take no more than a few bytes; honest pictures have about ten. Between the passes, it
/// keeps all numbers that it has read, also for a small version: tells their bytes, or none if it would take too long.
std::optional<qint64> keptOfJpeg(const QByteArray &bytes)
{
    enum : quint8 { FirstFrame = 0xC0, Tables = 0xC4, Arithmetic = 0xCC, LastFrame = 0xCF, End = 0xD9, Scan = 0xDA };
    constexpr int MostPasses = 100, NumberSize = 2;
    constexpr double MostWork = 2e9; // pixels of all passes
    const Reader r(bytes, true);
    int passes = 0;
    int colors = 0;
    double pixels = 0, numbers = 0, kept = 0;
    for (qint64 at = 0; at >= 0 && r.u8(at + 1) != End; at = nextJpegPart(bytes, at)) {
        const quint8 kind = r.u8(at + 1);
        if (kind >= FirstFrame && kind <= LastFrame && kind != Tables && kind != Arithmetic) {
            constexpr int Passes = 2; // this bit says that there are several
            int most = 1, all = 0;
            colors = r.u8(at + 9);
            for (int i = 0; i < colors; ++i) {
                // One byte holds both factors: 0x22 is 2 x 2 = 4 shares, 0x11 is 1.
                const int samples = r.u8(at + 11 + 3 * i), shares = (samples >> 4) * (samples & 15);
                // Beginning with 1 keeps the division below from meeting a zero when all factors
                // are 0.
                most = std::max(most, shares);
                all += shares;
            }
            pixels = double(r.u16(at + 5)) * r.u16(at + 7);
            // A photo of 1000 x 1000 with shares of 4, 1 and 1 has 1000000 * 6 / 4 = 1500000
            // numbers, which take 3000000 bytes.
            numbers = pixels * all / most * NumberSize;
            kept = kind & Passes ? numbers : 0;
        }
        // A scan with fewer colours than the frame leaves the others for later, so the decoder has
        // to keep numbers even without the bit for passes.
        if (kind == Scan && r.u8(at + 4) < colors) // one after the other
            kept = numbers;
        passes += kind == Scan;
        // The limit on work spares pictures of a single pass, however large. With 25 million
        // pixels, 80 passes just reach it and 81 are refused.
        if (passes >= MostPasses || (passes > 1 && passes * pixels > MostWork) || kept > MostBytesToDecode)
            return {};
    }
    return qint64(kept);
}

QSizeF bmpDpi(const QByteArray &bytes)
{
    const Reader r(bytes, false);
    // A negative value reads as a huge number here and is dropped as implausible.
    return plausible(r.u32(38) * MetersPerInch, r.u32(42) * MetersPerInch);
}

ImageHeader emfHeader(const QByteArray &bytes)
{
    const Reader r(bytes, false);
    // The frame is in hundredths of a millimetre.
    const double width = double(qint32(r.u32(32))) - qint32(r.u32(24));
    // Converted before subtracting, so that extreme edges can't overflow.
    const double height = double(qint32(r.u32(36))) - qint32(r.u32(28));
    // A frame 21000 wide is 21 cm, which makes about 794 pixels.
    const QSizeF size(width / 1000 / CmPerInch * ScreenDpi, height / 1000 / CmPerInch * ScreenDpi);
    // Edges in the wrong order give a negative size, which is reported as none.
    return { ImageHeader::Kind::Emf, "emf", {}, size.isValid() ? size : QSizeF() };
}

ImageHeader wmfHeader(const QByteArray &bytes)
{
    const Reader r(bytes, false);
    // At least 1, as it divides below. With 1440 units per inch, a width of 2880 becomes 192
    // pixels.
    const int unitsPerInch = qMax<int>(1, r.u16(14));
    const double width = double(qint16(r.u16(10))) - qint16(r.u16(6));
    const double height = double(qint16(r.u16(12))) - qint16(r.u16(8));
    return { ImageHeader::Kind::Wmf, "wmf", {}, QSizeF(width, height) * (ScreenDpi / unitsPerInch) };
}

/// Without a header for placing it, the first size of a window gives at least the proportions.
ImageHeader bareWmfHeader(const QByteArray &bytes)
{
    constexpr int SetWindowExt = 0x020C, Usual = 384;
    const Reader r(bytes, false);
    QSizeF size;
    for (qint64 at = 18; at + 10 <= r.size();) {
        // Records tell their length in words of 2 bytes.
        const qint64 length = qint64(r.u32(at)) * 2;
        // A record has at least 3 words, for its length and its kind; a length of 0 would keep the
        // loop in place forever.
        if (length < 6)
            break;
        if (r.u16(at + 4) == SetWindowExt) {
            // The height is stored before the width. Either may be negative where an axis is
            // turned round.
            size = QSizeF(qAbs(qint16(r.u16(at + 8))), qAbs(qint16(r.u16(at + 6))));
            break;
        }
        at += length;
    }
    // Brings the longer side to 384: 2000 x 1000 becomes 384 x 192. The unit is unknown, so just
    // the proportions mean something.
    if (!size.isEmpty())
        size.scale(Usual, Usual, Qt::KeepAspectRatio);
    return { ImageHeader::Kind::Wmf, "wmf", {}, size };
}

bool looksLikeSvg(const QByteArray &bytes)
{
    // Comments and a document type may stand before the first element.
    const QByteArray start = bytes.left(4096);
    const QByteArray text = start.startsWith("\xEF\xBB\xBF") ? start.mid(3).trimmed() : start.trimmed();
    // The element's name may have a prefix, as in s:svg. Counting attributes goes through all the
    // bytes and so comes last, for what already looks right.
    return text.startsWith('<') && (text.contains("<svg") || text.contains(":svg"))
        && hasFewAttributes(bytes.contains('\0') ? QByteArray(bytes).replace(QByteArray(1, '\0'), QByteArray()) : bytes); // some have two bytes for a letter
}

}

qint64 nextJpegPart(const QByteArray &jpeg, qint64 at)
{
    enum : quint8 { Marker = 0xFF, FirstWithLength = 0xC0, FirstRestart = 0xD0, End = 0xD9 };
    const Reader r(jpeg, true);
    const quint8 kind = r.u8(at + 1);
    // Start, end and restart marks have no length and take 2 bytes. Others are skipped by theirs:
    // a length of 17 moves on by 19.
    at += kind < FirstWithLength || (kind >= FirstRestart && kind <= End) ? 2 : 2 + std::max<int>(2, r.u16(at + 2));
    // Packed pixels have a 0 behind each byte that looks like a marker.
    while (at + 1 < r.size() && !(r.u8(at) == Marker && r.u8(at + 1) && r.u8(at + 1) != Marker)) {
        // Jumps straight to the next FF, as packed pixels can go on for megabytes.
        const void *next = std::memchr(jpeg.constData() + at + 1, Marker, size_t(r.size() - at - 1));
        at = next ? static_cast<const char *>(next) - jpeg.constData() : r.size();
    }
    return at + 1 < r.size() ? at : -1;
}

ImageHeader readImageHeader(const QByteArray &bytes)
{
    using Kind = ImageHeader::Kind;
    const Reader r(bytes, false);
    if (r.has(0, "\x89PNG\r\n\x1A\n"))
        return { Kind::Raster, "png", pngDpi(bytes), {}, isPlainPng(bytes), false, pngHeld(bytes), pngChunk(bytes, "tRNS") != 0 };
    if (r.has(0, "\xFF\xD8\xFF")) {
        // No value means too much work or memory: the picture then counts as unknown, and
        // readKnownPicture() won't decode it.
        const std::optional<qint64> kept = keptOfJpeg(bytes);
        return kept ? ImageHeader { Kind::Raster, "jpeg", jpegDpi(bytes), {}, false, isJpegOfInks(bytes), 0, false, *kept } : ImageHeader();
    }
    if (r.has(0, "GIF8"))
        return { Kind::Raster, "gif", {}, {} };
    if (r.has(0, "BM") && r.size() > 26)
        return { Kind::Raster, "bmp", bmpDpi(bytes), {} };
    if (r.has(0, "II*") || r.has(0, "MM")) {
        const TiffFacts facts = tiffFacts(bytes, 0);
        return facts.hasPasses ? ImageHeader() : ImageHeader { Kind::Raster, "tiff", facts.dpi, {}, false, facts.hasInks, 0, facts.hasClearGreys };
    }
    if (r.has(0, "RIFF") && r.has(8, "WEBP"))
        return { Kind::Raster, "webp", {}, {}, false, false, webpHeld(bytes) };
    if (r.u32(0) == 1 && r.has(40, " EMF"))
        return emfHeader(bytes);
    if (r.u32(0) == 0x9AC6CDD7)
        return wmfHeader(bytes);
    if ((r.u16(0) == 1 || r.u16(0) == 2) && r.u16(2) == 9 && (r.u16(4) == 0x300 || r.u16(4) == 0x100))
        return bareWmfHeader(bytes);
    // Formats with a fixed mark come first. This one is told by a plausible frame and SVG by a
    // search through text, so they wait until the others are ruled out. A frame 720 wide becomes
    // 960 pixels.
    if (const QRectF frame = pictFrame({ reinterpret_cast<const uchar *>(bytes.constData()), bytes.size() }); !frame.isEmpty())
        return { Kind::Pict, "pict", {}, frame.size() * (ScreenDpi / PictDpi) };
    if (looksLikeSvg(bytes))
        return { Kind::Svg, "svg", {}, {} };
    return {};
}

QByteArray withoutPackedTexts(const QByteArray &bytes)
{
    const Reader r(bytes, true);
    QByteArray bare;
    qint64 done = 0;
    // Other formats fail the test of the signature at once, so done stays 0 and the bytes go back
    // as they came.
    for (qint64 at = 8, next = 0; r.has(0, "\x89PNG") && isPngChunk(r, at); at = next) {
        // Cut at the end of the bytes, as a damaged chunk may claim more than there is.
        next = qMin<qint64>(bytes.size(), at + r.u32(at) + 12);
        // The decoder would unpack these texts, which can grow far beyond the size of the file.
        // Pixels don't depend on them.
        if (r.has(at + 4, "zTXt") || r.has(at + 4, "iTXt")) {
            bare.append(bytes.constData() + done, int(at - done));
            // What lies between two dropped chunks is copied in one piece, from done up to the
            // next one.
            done = next;
        }
    }
    return done ? bare.append(bytes.constData() + done, int(bytes.size() - done)) : bytes;
}

QImage readKnownPicture(const QByteArray &bytes, qint64 mostPixels)
{
    const ImageHeader header = readImageHeader(bytes);
    if (header.kind != ImageHeader::Kind::Raster || header.format.isEmpty())
        return {};
    QBuffer buffer;
    buffer.setData(withoutPackedTexts(bytes));
    FormatReader reader(&buffer, header.format);
    const QSize size = reader.size(); // before it takes gigabytes
    // Multiplied in 64 bits: 50000 x 50000 wouldn't fit into an int.
    return qint64(size.width()) * size.height() > mostPixels ? QImage() : reader.readWhole();
}

QImage readSentPicture(const QByteArray &bytes, const QSize &room)
{
    const VariantImage picture = VariantImage::fromRawData(bytes);
    // Fills the room as far as the proportions allow, so small pictures grow: 100 x 50 in a room
    // of 400 x 400 becomes 400 x 200.
    return picture.generateRasterImage(QSize(picture.orgWidth(), picture.orgHeight()).scaled(room, Qt::KeepAspectRatio)).toImage();
}

}
