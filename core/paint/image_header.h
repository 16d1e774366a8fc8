#pragma once
// What the first bytes of a picture tell without decoding it.
#include <QByteArray>
#include <QSizeF>

class QImage;

namespace zpt {

/// What a decoder may keep of one picture, whatever size is wanted: enough for posters of 36 by 48 inches, scanned in colour.
constexpr qint64 MostBytesToDecode = 630000000;

struct ImageHeader {
    enum class Kind { Unknown, Raster, Svg, Emf, Wmf, Pict };

    Kind kind = Kind::Unknown;
    QByteArray format; ///< Qt's name of the raster format, or "svg", "emf", "wmf", "pict"
    QSizeF dpi; ///< empty when the file gives none
    QSizeF size; ///< of metafiles, in pixels at 96 dots per inch
    bool leavesOutPixels = false; ///< a small version can be decoded without the memory for the whole picture
    bool hasInks = false; ///< its colours are amounts of printing inks
    int held = 0; ///< how the camera was held, as it counts that; 0: unknown, or told by whoever decodes the picture
    bool hasClearColors = false; ///< some of its colours are clear, also where it has no opacity for each pixel
    qint64 kept = 0; ///< bytes of a photo in several passes that its decoder keeps between these
};

/// Never reads past the bytes, whatever they claim.
ImageHeader readImageHeader(const QByteArray &bytes);

/// Where the part of a JPEG that follows the one at this place begins; -1 behind the last.
qint64 nextJpegPart(const QByteArray &jpeg, qint64 at);

/// PNG without the packed texts that may lie beside its pixels: nobody shows them, and a few bytes of them can unpack to gigabytes.
QByteArray withoutPackedTexts(const QByteArray &bytes);

/// The pixels of what a stranger calls a picture. Left to find out the format, the toolkit tries all its plug-ins, and that for PostScript
/// starts an interpreter. Null for other formats, and for more pixels.
QImage readKnownPicture(const QByteArray &bytes, qint64 mostPixels);

/// What a service sent, as large as it fits into the room. Drawings are read as those of presentations: the toolkit would show the files
/// that they name, and take gigabytes for a few letters. Null for what is no picture.
QImage readSentPicture(const QByteArray &bytes, const QSize &room);

}
