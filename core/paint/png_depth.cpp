/*
 * Turns a PNG of 16 bits a colour into one of 8 without ever unpacking the whole picture.
 * pngOf8Bits goes through the pieces of the file, copies those before the pixels with their depth
 * adjusted, and feeds the packed pixels to Rows. Rows unpacks a row, undoes its filter, keeps the
 * upper byte of each number and packs it again, holding little more than two rows besides the
 * packed result. All pixels then go out as one piece, followed by the end piece.
 */
#include "core/paint/png_depth.h"

#include <QtEndian>

#include <zlib.h>

#include <cstdlib>
#include <vector>

namespace zpt {

namespace {

constexpr int Signature = 8, Frame = 12; // length, name and checksum around the contents of a piece

quint32 number(const QByteArray &bytes, qint64 at)
{
    return qFromBigEndian<quint32>(bytes.constData() + at);
}

// named holds the four letters of the name and then the contents. The length counts the contents
// alone, while the checksum covers the name too.
void appendPiece(QByteArray &png, const QByteArray &named)
{
    char bytes[4];
    qToBigEndian(quint32(named.size() - 4), bytes);
    png.append(bytes, 4).append(named);
    qToBigEndian(quint32(crc32(0, reinterpret_cast<const Bytef *>(named.constData()), uInt(named.size()))), bytes);
    png.append(bytes, 4);
}

/// Rows hold what differs from their neighbours: above, to the left, and above that.
bool addNeighbours(std::vector<uchar> &row, const std::vector<uchar> &above, size_t pixel)
{
    enum Neighbour { None, Left, Above, Mean, Nearest };
    for (size_t i = 1; i < row.size(); ++i) {
        // Byte 0 is the kind of filter, so the first pixel takes up bytes 1 to pixel and has
        // nothing to its left. Bytes to the left are already restored here, which is why the row
        // must be worked through from the start.
        const int a = i > pixel ? row[i - pixel] : 0, b = above[i], c = i > pixel ? above[i - pixel] : 0;
        switch (row[0]) {
        case None: return true;
        case Left: row[i] = uchar(row[i] + a); break;
        case Above: row[i] = uchar(row[i] + b); break;
        case Mean: row[i] = uchar(row[i] + (a + b) / 2); break;
        case Nearest: {
            // These are the distances of a + b - c from a, b and c. With a = 10, b = 20 and c = 12
            // they are 8, 2 and 6, so b is added; on a tie, a goes before b and b before c.
            const int toA = std::abs(b - c), toB = std::abs(a - c), toC = std::abs(a + b - 2 * c);
            row[i] = uchar(row[i] + (toA <= toB && toA <= toC ? a : toB <= toC ? b : c));
            break;
        }
        default: return false;
        }
    }
    return true;
}

/// Takes the pieces of the packed pixels one after the other, and packs what is left of them.
class Rows {
public:
    Rows(quint32 width, quint32 height, int channels)
        : m_row(1 + size_t(width) * size_t(channels) * 2)
        , m_above(m_row.size())
        , m_pixel(size_t(channels) * 2)
        , m_left(height)
    {
        m_isGood = inflateInit(&m_in) == Z_OK && deflateInit(&m_out, Z_BEST_SPEED) == Z_OK;
    }
    ~Rows()
    {
        inflateEnd(&m_in);
        deflateEnd(&m_out);
    }
    Rows(const Rows &) = delete;
    Rows &operator=(const Rows &) = delete;

    void take(const char *bytes, quint32 size)
    {
        m_in.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(bytes));
        m_in.avail_in = size;
        while (m_isGood && m_left) {
            m_in.next_out = m_row.data() + m_filled;
            m_in.avail_out = uInt(m_row.size() - m_filled);
            const int state = inflate(&m_in, Z_NO_FLUSH);
            // A row may be spread over several pieces. With 100 pixels of three colours it has 601
            // bytes; if a piece yields 400 of them, the next one goes on at byte 400.
            m_filled = m_row.size() - m_in.avail_out;
            if (m_filled < m_row.size()) {
                // Z_BUF_ERROR only says that the input is used up. If the stream ends in the
                // middle of a row, the picture is damaged.
                m_isGood = state == Z_OK || state == Z_BUF_ERROR;
                return;
            }
            m_filled = 0;
            m_isGood = addNeighbours(m_row, m_above, m_pixel);
            pack();
            // The restored row becomes the one above for the next; the old one is overwritten.
            m_row.swap(m_above);
        }
    }

    /// Empty unless all rows came.
    QByteArray packed() const { return m_isGood && !m_left ? m_packed : QByteArray(); }

private:
    void pack()
    {
        // Differences to the left pack best.
        const size_t pixel = m_pixel / 2;
        std::vector<uchar> row(1 + m_row.size() / 2);
        row[0] = 1;
        // The upper bytes stand at 1, 3, 5 and so on. With three channels, byte 4 becomes m_row[7]
        // - m_row[1], the first colour of the second pixel less that of the first.
        for (size_t i = 1; i < row.size(); ++i)
            row[i] = uchar(m_row[2 * i - 1] - (i > pixel ? m_row[2 * (i - pixel) - 1] : 0));
        // Counted down before packing, so that the last row finds 0 and closes the stream.
        --m_left;
        m_out.next_in = row.data();
        m_out.avail_in = uInt(row.size());
        char bytes[1 << 16];
        do {
            m_out.next_out = reinterpret_cast<Bytef *>(bytes);
            m_out.avail_out = sizeof bytes;
            deflate(&m_out, m_left ? Z_NO_FLUSH : Z_FINISH);
            // A full buffer may mean that more is waiting, so deflate is asked again until it
            // leaves room.
            m_packed.append(bytes, int(sizeof bytes - m_out.avail_out));
        } while (!m_out.avail_out);
    }

    std::vector<uchar> m_row, m_above; ///< the first byte tells what the others differ from
    const size_t m_pixel;
    size_t m_filled = 0;
    quint32 m_left;
    bool m_isGood;
    z_stream m_in {}, m_out {};
    QByteArray m_packed = "IDAT";
};

}

QByteArray pngOf8Bits(const QByteArray &png)
{
    constexpr int Depth = Signature + 16, Colors = Depth + 1, Interlaced = Depth + 4, Header = 13;
    constexpr quint32 Longest = 1 << 20;
    // Indexed by the colour type of the header. 0 marks the types that don't exist and the
    // palette, which has no 16 bits.
    static constexpr int channels[] = { 1, 0, 3, 0, 2, 0, 4 };
    // The size is checked before the header bytes are read. Interlaced pictures are refused, as
    // their rows come in passes of different widths.
    if (!png.startsWith("\x89PNG\r\n\x1A\n") || png.size() < Signature + Frame + Header || png[Depth] != 16 || png[Interlaced])
        return {};
    const quint32 width = number(png, Signature + 8), height = number(png, Signature + 12);
    const uchar kind = uchar(png[Colors]);
    if (kind >= std::size(channels) || !channels[kind] || !width || width > Longest || !height)
        return {};
    Rows rows(width, height, channels[kind]);
    QByteArray result = png.left(Signature);
    bool hasPixels = false;
    for (qint64 at = Signature; at + Frame <= png.size();) {
        const quint32 length = number(png, at);
        if (at + Frame + length > png.size())
            break;
        QByteArray named = png.mid(int(at + 4), 4);
        if (named == "IDAT") {
            rows.take(png.constData() + at + 8, length);
            hasPixels = true;
        } else if (!hasPixels && named != "sBIT" && named != "bKGD") {
            named = png.mid(int(at + 4), int(length + 4));
            if (named.startsWith("IHDR"))
                named[4 + 8] = 8;
            for (int i = 4; named.startsWith("tRNS") && i + 1 < named.size(); i += 2) { // the clear colour
                // Two bytes a colour remain, but the value must fit into 8 bits: 0x1234 becomes
                // 0x0012, just as the pixels keep their upper byte.
                named[i + 1] = named[i];
                named[i] = 0;
            }
            appendPiece(result, named);
        }
        at += Frame + length;
    }
    const QByteArray pixels = rows.packed();
    if (pixels.isEmpty())
        return {};
    appendPiece(result, pixels);
    appendPiece(result, "IEND");
    return result;
}

}
