/*
 * Tells which picture formats can be written and writes pixels in the one asked for. A GIF is put
 * together here byte by byte: the picture is laid on white, reduced to at most 256 colours and
 * packed into codes, which CodeStream cuts into blocks. Other formats go straight to the shared
 * writer of pixels.
 */
#include "vyn/io/export/picture_file.h"

#include "core/paint/picture_formats.h"
#include "core/paint/vector_file.h"

#include <QHash>
#include <QImageWriter>
#include <QPainter>
#include <QtEndian>

namespace {

/// Packs numbers of growing length, the lowest bit first, into blocks of up to 255 bytes.
class CodeStream {
public:
    // Fewer than 8 bits are left over from the call before, so even a code of 12 bits finds room
    // in the 32. Whole bytes leave at once, the lowest first.
    void add(int code, int length)
    {
        m_bits |= uint32_t(code) << m_count;
        for (m_count += length; m_count >= 8; m_count -= 8, m_bits >>= 8)
            m_bytes.append(char(m_bits));
    }
    // Fills up the last byte with zero bits and ends with an empty block, which closes the data.
    // To be called once, after the last code.
    QByteArray blocks()
    {
        constexpr int Longest = 255;
        if (m_count > 0)
            m_bytes.append(char(m_bits));
        QByteArray result;
        for (int at = 0; at < m_bytes.size(); at += Longest) {
            const QByteArray block = m_bytes.mid(at, Longest);
            result.append(char(block.size())).append(block);
        }
        return result.append('\0');
    }

private:
    QByteArray m_bytes;
    uint32_t m_bits = 0;
    int m_count = 0;
};

/// The toolkit reads this format and doesn't write it.
QByteArray gifFile(const QImage &picture)
{
    constexpr int Clear = 256, End = 257, FirstFree = 258, MostCodes = 4096;
    const QImage indexed = picture.convertToFormat(QImage::Format_RGB888).convertToFormat(QImage::Format_Indexed8);
    QByteArray file("GIF89a");
    const auto word = [&file](int value) { file.append(char(value)).append(char(value >> 8)); };
    word(indexed.width());
    word(indexed.height());
    file.append('\xF7').append('\0').append('\0'); // 256 colours for all
    const QVector<QRgb> colors = indexed.colorTable();
    for (int i = 0; i < 256; ++i) {
        const QRgb color = i < colors.size() ? colors[i] : 0;
        file.append(char(qRed(color))).append(char(qGreen(color))).append(char(qBlue(color)));
    }
    file.append(',');
    word(0);
    word(0);
    word(indexed.width());
    word(indexed.height());
    // No colours of its own, then 8 bits for a pixel. Clear as 256 and a first length of 9 follow
    // from this 8.
    file.append('\0').append('\x08');

    CodeStream codes;
    QHash<int, int> known; ///< a known row of pixels and the next one: the code of both
    int length = 9, next = FirstFree, row = -1;
    codes.add(Clear, length);
    for (int y = 0; y < indexed.height(); ++y) {
        const uchar *line = indexed.constScanLine(y);
        for (int x = 0; x < indexed.width(); ++x) {
            // The code of the row so far and the next pixel in one number: row 258 and pixel 3
            // give 66051.
            const int key = row * 256 + line[x];
            const auto longer = row < 0 ? known.constEnd() : known.constFind(key);
            if (row < 0 || longer != known.constEnd()) {
                row = row < 0 ? line[x] : *longer;
                continue;
            }
            codes.add(row, length);
            row = line[x];
            // Codes have 12 bits at most. With 4095 given away, the table starts afresh, and the
            // pixel at hand already begins the next row.
            if (next == MostCodes) {
                codes.add(Clear, length);
                known.clear();
                length = 9;
                next = FirstFree;
                continue;
            }
            known.insert(key, next);
            // The reader learns each code one step later, so the length grows only once code 512
            // is given away, not 511.
            if (next++ == 1 << length)
                ++length;
        }
    }
    if (row >= 0)
        codes.add(row, length);
    codes.add(End, length);
    return file + codes.blocks() + ';';
}

}

bool canWritePicture(const QString &format)
{
    const QByteArray name = format.toLower().toLatin1();
    return name == "gif" || zpt::isVectorFormat(name) || QImageWriter::supportedImageFormats().contains(name);
}

bool writePicture(const QImage &picture, QIODevice *device, const QString &format)
{
    if (format.compare(QLatin1String("gif"), Qt::CaseInsensitive))
        return zpt::writePixels(picture, device, format.toLatin1());
    QImage opaque(picture.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    // The painter lives only for this statement, so it has finished before the pixels are read.
    QPainter(&opaque).drawImage(0, 0, picture);
    const QByteArray file = gifFile(opaque);
    return device->write(file) == file.size();
}
