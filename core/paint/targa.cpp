/*
 * Decodes a Targa image, packed or not, with a palette, colors or greys, into a QImage. The header
 * is checked first, then pixels are read one by one through a helper that turns each kind into a
 * color. Unknown kinds, empty sizes and too many pixels give a null image, while a file that
 * breaks off keeps black for the rest.
 */
#include "core/paint/targa.h"

namespace zpt {

namespace {

enum Kind { Palette = 1, Colors, Grey };

struct File {
    const QByteArray &bytes;

    // Past the end everything reads as 0, so callers needn't check the length before each access.
    int byte(qint64 at) const { return at < bytes.size() ? uchar(bytes[int(at)]) : 0; }
    int number(qint64 at) const { return byte(at) | byte(at + 1) << 8; }
    QRgb color(qint64 at, int bits) const
    {
        if (bits >= 24)
            return qRgba(byte(at + 2), byte(at + 1), byte(at), bits == 32 ? byte(at + 3) : 255);
        const int all = number(at);
        // Stretches five bits to eight: 31 becomes 255, and 16 becomes 131.
        const auto part = [all](int shift) { return (all >> shift & 31) * 255 / 31; };
        return qRgb(part(10), part(5), part(0));
    }
};

bool isColor(int bits)
{
    return bits == 15 || bits == 16 || bits == 24 || bits == 32;
}

}

QImage readTarga(const QByteArray &bytes)
{
    constexpr qint64 MostPixels = 128 << 20;
    constexpr int Header = 18, Packed = 8, FromRight = 16, FromTop = 32, Repeated = 128;
    const File file { bytes };
    const int kind = file.byte(2) & ~Packed, bits = file.byte(16), order = file.byte(17), width = file.number(12), height = file.number(14);
    const int firstColor = file.number(3), colorCount = file.byte(1) ? file.number(5) : 0, colorBits = file.byte(7);
    const bool isKnown = kind == Colors ? isColor(bits) : kind == Grey ? bits == 8 : kind == Palette && (bits == 8 || bits == 16) && isColor(colorBits);
    if (!isKnown || !width || !height || qint64(width) * height > MostPixels)
        return {};
    const qint64 palette = Header + file.byte(0); // a remark may stand before it
    const int colorStep = (colorBits + 7) / 8, step = (bits + 7) / 8;
    const auto pixel = [&](qint64 at) {
        if (kind == Colors)
            return file.color(at, bits);
        const int value = step == 1 ? file.byte(at) : file.number(at);
        if (kind == Grey)
            return qRgb(value, value, value);
        const int index = value - firstColor;
        // An index outside of the palette gives black instead of a color from other bytes.
        return index >= 0 && index < colorCount ? file.color(palette + index * colorStep, colorBits) : qRgb(0, 0, 0);
    };

    QImage image(width, height, QImage::Format_ARGB32);
    if (image.isNull())
        return {};
    image.fill(Qt::black);
    qint64 at = palette + colorCount * colorStep;
    int left = 0; // of the present packet
    bool repeats = false;
    QRgb all = 0;
    for (int y = 0; y < height && at < bytes.size(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(order & FromTop ? y : height - 1 - y));
        for (int x = 0; x < width && at < bytes.size(); ++x) {
            // A packet byte of 130 means that one pixel is repeated 130 - 128 + 1 = 3 times. The
            // count lives outside the loops, so a packet may run on into the next line.
            if (file.byte(2) & Packed && !left) {
                const int packet = file.byte(at++);
                repeats = packet & Repeated;
                left = (packet & ~Repeated) + 1;
            }
            line[order & FromRight ? width - 1 - x : x] = pixel(at);
            all |= pixel(at);
            left = qMax(0, left - 1);
            // In a repeating packet the position waits until its last pixel is drawn; otherwise
            // each pixel has its own bytes.
            if (!repeats || !left)
                at += step;
        }
    }
    // Many programs leave the room for clearness empty.
    return qAlpha(all) ? image : std::move(image).convertToFormat(QImage::Format_RGB32);
}

}
