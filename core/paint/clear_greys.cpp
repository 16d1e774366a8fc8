/*
 * Makes a picture from a TIFF whose pixels are a grey and an opacity of 16 bits each. It searches
 * the file's first directory, refuses other layouts, changes entries in a copy so that the same
 * bytes pass for four channels, has the copy decoded and joins the channels in place. The given
 * bytes stay untouched, so questions asked after the change still get the file's own answers.
 */
#include "core/paint/clear_greys.h"

#include "core/paint/byte_reader.h"
#include "core/paint/picture_formats.h"

#include <QBuffer>

#include <algorithm>

namespace zpt {

/// The decoder reads four numbers of 8 bits for each pixel in place of two with 16, and we put them together again.
QImage readClearGreys(const QByteArray &tiff)
{
    enum Tag { BitsOfSample = 258, ColorKind = 262, Turn = 274, Samples = 277, Planes = 284, Predictor = 317, Opacity = 338, SampleKind = 339 };
    enum { WhiteIsLow = 0, Colored = 2, Differences = 2, Multiplied = 1, Entry = 12, Short = 3 };
    const bool isBig = tiff.startsWith("MM");
    QByteArray colored = tiff;
    const ByteReader r(tiff, isBig);
    const auto write = [&colored, isBig](qint64 at, auto number) {
        if (isBig)
            qToBigEndian(number, colored.data() + at);
        else
            qToLittleEndian(number, colored.data() + at);
    };
    // The number of entries stands in the two bytes before `first`. `end` never lies behind the
    // file's last byte, which keeps the writes below inside the copy.
    const qint64 first = r.u32(4) + 2ll, end = std::min<qint64>(first + Entry * r.u16(first - 2), r.size());
    // Two short values fit into an entry, and the first one answers for both: 16 for "16, 16".
    // More would stand elsewhere in the file and give -1, which no check accepts.
    const auto valueOf = [&](int tag, int usual) {
        for (qint64 at = first; at + Entry <= end; at += Entry) {
            if (r.u16(at) == tag)
                return r.u32(at + 4) <= 2 ? int(r.u16(at + 8)) : -1;
        }
        return usual;
    };
    const bool isDifferent = valueOf(Predictor, 1) == Differences;
    if (valueOf(BitsOfSample, 1) != 16 || valueOf(Samples, 1) != 2 || valueOf(Planes, 1) != 1 || valueOf(SampleKind, 1) != 1 || valueOf(Turn, 1) != 1)
        return {};
    for (qint64 at = first; at + Entry <= end; at += Entry) {
        // Opacity is called multiplied whatever the file says, or the decoder would multiply
        // halves of numbers with each other.
        const std::pair<int, quint16> values[] = { { BitsOfSample, 8 }, { ColorKind, Colored }, { Samples, 4 }, { Opacity, Multiplied }, { SampleKind, 1 } };
        for (const auto &[tag, value] : values) {
            if (r.u16(at) != tag)
                continue;
            write(at + 2, quint16(Short));
            write(at + 4, quint32(1));
            write(at + 8, value);
        }
    }
    QBuffer buffer(&colored);
    FormatReader reader(&buffer, "tiff");
    reader.setAutoTransform(false);
    QImage image = reader.readWhole();
    if (image.format() != QImage::Format_ARGB32_Premultiplied)
        return {};
    const bool isInverted = valueOf(ColorKind, 1) == WhiteIsLow;
    for (int y = 0; y < image.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        int low[2] = {}, carried[2] = {};
        for (int x = 0; x < image.width(); ++x) {
            const int bytes[] = { qRed(line[x]), qGreen(line[x]), qBlue(line[x]), qAlpha(line[x]) };
            int high[2];
            for (int i = 0; i < 2; ++i) {
                // Of differences, each half was summed up by itself.
                const int lower = bytes[2 * i + isBig];
                // A lower half that shrinks has overflowed, and the upper one lacks that 1. From
                // 0x00F0 to 0x0110 the difference is 0x0020: the lower sum goes from 0xF0 to 0x10,
                // the upper stays 0 and becomes 1 here.
                carried[i] += isDifferent && lower < low[i];
                low[i] = lower;
                high[i] = (bytes[2 * i + !isBig] + carried[i]) & 0xFF;
            }
            const int grey = isInverted ? 255 - high[0] : high[0];
            line[x] = qRgba(grey, grey, grey, high[1]);
        }
    }
    // Back to what the file says of its opacity; the numbers stay as they are.
    if (valueOf(Opacity, 0) != Multiplied)
        image.reinterpretAsFormat(QImage::Format_ARGB32);
    return image;
}

}
