/*
 * Builds small metafiles byte by byte, plays them into images through playMetafile() and looks at
 * single pixels. Writer makes the records of the two Windows formats, while Macintosh pictures are
 * spelled out in hex. Most checks use played(), whose image starts out clear, so that a pixel of 0
 * means that nothing was drawn there. The later tests feed huge claims and damaged bytes; for
 * these it matters that playing ends, and ends soon, more than what it draws.
 */
#include "core/paint/metafile.h"

#include "core/base/working_time_for_tests.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QImage>
#include <QPainter>
#include <QPdfWriter>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QtEndian>

#include <gtest/gtest.h>

#include <random>

namespace {

/// Writes records of the enhanced format, or of the classic one.
class Writer {
public:
    // Both kinds start with their header, so that records can follow at once. The enhanced header
    // takes 88 bytes, the classic one 18, and the classic one says nothing of a size. No closing
    // record is written.
    explicit Writer(bool enhanced)
        : m_enhanced(enhanced)
    {
        if (enhanced) {
            // 100 by 50 pixels on a device with 10 for each millimetre.
            record(1, { 0, 0, 99, 49, 0, 0, 1000, 500, 0x464D4520, 0x10000, 0, 0, 1, 0, 0, 0, 1000, 1000, 100, 100 });
        } else {
            words({ 1, 9, 0x300, 0, 0, 0, 0, 0, 0 });
        }
    }
    // Sizes are worked out here: in bytes with a head of 8 for the enhanced format, in words with
    // a head of 3 for the classic one, where more must therefore have an even length. Values are
    // qint64 so that negative numbers and large unsigned ones fit into one list; -500 is written
    // as its two's complement. The result allows calls to be chained.
    Writer &record(uint32_t type, std::initializer_list<qint64> values, const QByteArray &more = {})
    {
        if (m_enhanced) {
            number(type, 4);
            number(uint32_t(8 + values.size() * 4 + size_t(more.size())), 4);
        } else {
            number(uint32_t(3 + values.size() + size_t(more.size()) / 2), 4);
            number(type, 2);
        }
        for (const qint64 value : values)
            number(uint32_t(value), m_enhanced ? 4 : 2);
        bytes += more;
        return *this;
    }
    QByteArray bytes;

private:
    // Low byte first, as both formats want it.
    void number(uint32_t value, int size)
    {
        for (int i = 0; i < size; ++i)
            bytes.append(char(value >> 8 * i));
    }
    void words(std::initializer_list<qint64> values)
    {
        for (const qint64 value : values)
            number(uint32_t(value), 2);
    }
    const bool m_enhanced;
};

// The same order of bytes for data that follows the values of a record.
QByteArray little(std::initializer_list<uint32_t> values)
{
    QByteArray bytes;
    for (const uint32_t value : values) {
        for (int i = 0; i < 4; ++i)
            bytes.append(char(value >> 8 * i));
    }
    return bytes;
}

// The enhanced header describes 100 by 50 units, so one unit becomes two pixels here. Expected
// places in the tests are twice the numbers in their records.
QImage played(const QByteArray &bytes, bool *painted = nullptr)
{
    QImage image(200, 100, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    const bool done = zpt::playMetafile(&painter, bytes, QRectF(0, 0, 200, 100));
    if (painted)
        *painted = done;
    return image;
}

// The high bit marks a stock object of Windows, which needs no record to create it.
constexpr uint32_t Null = 0x80000005, NullPen = 0x80000008;

}

// The window runs from 500 at the top to 0 at the bottom and is mapped to 100 by 50. The first
// rectangle thus covers 0 to 50 by 0 to 25 units, or 100 by 50 pixels. The second is drawn after
// the saved state returns; with the empty brush still selected, pixel (190, 90) would stay clear.
TEST(Metafiles, placeWhatTheyDrawThroughWindowAndWorld)
{
    Writer file(true);
    file.record(37, { NullPen })
        .record(39, { 1, 0, 0x0000FF, 0 }) // a red brush
        .record(37, { 1 })
        .record(17, { 8 })
        .record(9, { 1000, -500 }) // a window whose axis runs upwards
        .record(10, { 0, 500 })
        .record(11, { 100, 50 })
        .record(43, { 0, 500, 500, 250 }) // its upper left quarter
        .record(33, {})
        .record(37, { Null })
        .record(34, { -1 })
        .record(43, { 900, 100, 1000, 0 }); // the brush is back
    const QImage image = played(file.bytes);
    EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(20, 10));
    EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(95, 45));
    EXPECT_EQ(0u, image.pixel(110, 20));
    EXPECT_EQ(0u, image.pixel(20, 60));
    EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(190, 90));
}

// The path is a triangle with its corners at (0, 0), (200, 0) and (0, 100) in pixels. The black
// rectangle would fill the whole image, so a clear pixel at (180, 90) proves the clip.
TEST(Metafiles, pathsClipAndFill)
{
    Writer file(true);
    file.record(59, {})
        .record(27, { 0, 0 })
        .record(54, { 100, 0 })
        .record(54, { 0, 50 })
        .record(61, {})
        .record(60, {})
        .record(67, { 5 })
        .record(37, { NullPen })
        .record(37, { 0x80000004 })
        .record(43, { 0, 0, 100, 50 });
    const QImage image = played(file.bytes);
    EXPECT_EQ(qRgba(0, 0, 0, 255), image.pixel(20, 20));
    EXPECT_EQ(0u, image.pixel(180, 90));
}

TEST(Metafiles, masksMakeHoles)
{
    // Two pixels: the left one shows the picture, the right one what lies below.
    const QByteArray header = little({ 40, 2, 1, 1 | 24 << 16, 0, 0, 0, 0, 0, 0 });
    // Three bytes to a pixel in the order blue, green, red, and two of zero to fill the row up to
    // eight.
    const QByteArray mask = header + QByteArray("\0\0\0\xFF\xFF\xFF\0\0", 8);
    const QByteArray picture = header + QByteArray("\0\xFF\0\0\0\0\0\0", 8);
    // Eight bytes of record head and 25 values of four make 108, where the bitmap header begins;
    // its 40 bytes put the pixels at 148.
    const auto blit = [](Writer &file, uint32_t operation, const QByteArray &bits) {
        file.record(77,
            { 0, 0, 0, 0, 0, 0, 100, 50, operation, 0, 0, 0x3F800000, 0, 0, 0x3F800000, 0, 0, 0, 0, 108, 40, 148, 8, 2,
                1 },
            bits);
    };
    Writer file(true);
    // The first operation is AND and the second OR: white in the mask keeps what is below, black
    // clears it for the picture. On a clear image the right half must stay clear, so the mask may
    // not leave white or black there.
    blit(file, 0x008800C6, mask);
    blit(file, 0x00EE0086, picture);
    const QImage image = played(file.bytes);
    EXPECT_EQ(qRgba(0, 255, 0, 255), image.pixel(20, 50));
    EXPECT_EQ(0, qAlpha(image.pixel(180, 50)));

    // One that no picture follows darkens its own place, wherever the file goes on to draw.
    Writer alone(true);
    blit(alone, 0x008800C6, mask);
    // The mask must keep the transform it came with. Under this one it would shrink to about 12 by
    // 6 pixels and miss (20, 50).
    alone.record(35, { 0x3D800000, 0, 0, 0x3D800000, 0, 0 }); // a sixteenth
    alone.record(43, { 1500, 700, 1590, 790 });
    EXPECT_EQ(qRgba(0, 0, 0, 255), played(alone.bytes).pixel(20, 50));
}

TEST(Metafiles, blendedPicturesAreClearWhereTheySaySo)
{
    // Two pixels: a clear one and a red one. Some writers list the masks of the colours.
    for (const uint32_t masks : { 0u, 3u }) {
        // With the value 3, three masks of four bytes follow the header, so it grows from 40 to 52
        // bytes and the pixels move with it.
        QByteArray info = little({ 40, 2, 1, 1 | 32 << 16, masks, 0, 0, 0, 0, 0 });
        if (masks)
            info += little({ 0xFF0000, 0xFF00, 0xFF });
        Writer file(true);
        // The highest byte of 0x01FF0000 says that the pixels have their own alpha, the next one
        // leaves the whole at full strength.
        file.record(114, { 0, 0, 0, 0, 0, 0, 100, 50, 0x01FF0000, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 108, info.size(), 108 + info.size(), 8, 2, 1 },
            info + little({ 0, 0xFFFF0000 }));
        const QImage image = played(file.bytes);
        EXPECT_EQ(0u, image.pixel(20, 50)) << masks;
        EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(180, 50)) << masks;
    }
}

TEST(Metafiles, packedPicturesMayNotFillTheMemory)
{
    // Both sides make a tiny file, but 9000 by 9000 is 81 million pixels once unpacked. The small
    // picture must be drawn, the large one left out.
    for (const int side : { 100, 9000 }) {
        QImage packed(side, side, QImage::Format_Mono);
        packed.fill(0);
        QByteArray png;
        QBuffer buffer(&png);
        ASSERT_TRUE(packed.save(&buffer, "PNG"));
        // Fills up to a multiple of four, as records need: a length of 5 gets three bytes, one of
        // 8 gets none.
        png.append(QByteArray(3 - (png.size() + 3) % 4, '\0'));
        Writer file(true);
        // The bitmap header claims a single pixel; the true side stands in the PNG itself and in
        // the source size of the record.
        file.record(81, { 0, 0, 0, 0, 0, 0, 0, 0, side, side, 80, 40, 120, png.size(), 0, 0x00CC0020, 100, 50 },
            little({ 40, 1, 1, 1, 5, uint32_t(png.size()), 0, 0, 0, 0 }) + png);
        EXPECT_EQ(played(file.bytes).pixel(100, 50), side == 100 ? qRgb(0, 0, 0) : 0u) << side;
    }
}

TEST(Metafiles, pictureStripsMayLieAslant)
{
    // 40000 is more than a signed number of 16 bits can hold, and the pixels take 36 million
    // bytes.
    constexpr int Wide = 40000, High = 300;
    // The bits of the floats 0.98, 0.2 and -0.2, a turn of about eleven degrees.
    constexpr uint32_t Cosine = 0x3F7AE148, Sine = 0x3E4CCCCD, MinusSine = 0xBE4CCCCD;
    const QByteArray bits(Wide * 3 * High, '\0');
    Writer file(true);
    file.record(35, { Cosine, Sine, MinusSine, Cosine, 0, 0 })
        .record(81, { 0, 0, 0, 0, 0, 0, 0, 0, Wide, High, 80, 40, 120, bits.size(), 0, 0x00CC0020, 75, 37 }, little({ 40, Wide, High, 24 << 16 | 1, 0, 0, 0, 0, 0, 0 }) + bits);
    QImage image(800, 400, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    EXPECT_TRUE(zpt::playMetafile(&painter, file.bytes, QRectF(image.rect())));
    // Eight pixels to a unit: this one is (37.5, 25), which turned back is about (42, 17) and so
    // well inside the 75 by 37 of the picture.
    EXPECT_EQ(qRgb(0, 0, 0), image.pixel(300, 200));
}

// The height comes before the width in the window as well. Read in the right order, the rectangle
// goes from 500 to 1000 across and from 0 to 250 down, the upper right quarter of the image; the
// other two pixels lie in quarters that must stay clear.
TEST(Metafiles, theClassicFormatReadsItsArgumentsBackwards)
{
    Writer file(false);
    file.record(0x020B, { 0, 0 })
        .record(0x020C, { 500, 1000 })
        .record(0x02FA, { 5, 0, 0, 0, 0 }) // no pen, object 0
        .record(0x02FC, { 0, 0x00FF, 0, 0 }) // red, object 1
        .record(0x012D, { 0 })
        .record(0x012D, { 1 })
        .record(0x041B, { 250, 1000, 0, 500 }); // bottom, right, top, left
    const QImage image = played(file.bytes);
    EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(150, 20));
    EXPECT_EQ(0u, image.pixel(50, 20));
    EXPECT_EQ(0u, image.pixel(150, 80));
}

// The rectangle of the test before, but without a window. It has to fill the image almost to its
// corners, not just one quarter.
TEST(Metafiles, thoseWithoutASizeAreAsLargeAsWhatTheyDraw)
{
    Writer file(false);
    file.record(0x02FA, { 5, 0, 0, 0, 0 }).record(0x02FC, { 0, 0x00FF, 0, 0 }).record(0x012D, { 0 }).record(0x012D, { 1 });
    file.record(0x041B, { 250, 1000, 0, 500 });
    const QImage image = played(file.bytes);
    for (const QPoint &corner : { QPoint(5, 5), QPoint(194, 94) })
        EXPECT_EQ(qRgba(255, 0, 0, 255), image.pixel(corner));
}

TEST(Metafiles, letterStandWhereThePictureSays)
{
    // "ii" in a wide spacing: the second letter lies in the right half.
    Writer file(true);
    // The text stands at 76, after 8 bytes of head and 17 values, and its two letters take four
    // bytes, so the distances begin at 80. The first letter is at 5 units and the second 60
    // further on, at 65, which is pixel 130.
    file.record(18, { 1 }).record(24, { 0 }).record(
        84, { 0, 0, 0, 0, 1, 0, 0, 5, 5, 2, 76, 0, 0, 0, 0, 0, 80 }, little({ 'i' | 'i' << 16, 60, 10 }));
    const QImage image = played(file.bytes);
    // Counts pixels that are clearly covered, so faint edges of letters do not matter.
    const auto inked = [&](int from, int to) {
        int count = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = from; x < to; ++x)
                count += qAlpha(image.pixel(x, y)) > 100;
        }
        return count;
    };
    EXPECT_GT(inked(0, 60), 5);
    EXPECT_EQ(0, inked(60, 120));
    EXPECT_GT(inked(120, 200), 5);
}

TEST(Metafiles, lettersAreStretchedWithTheirPicture)
{
    // "H" on a picture of 40 by 20 units.
    Writer file(false);
    file.record(0x0A32, { 2, 10, 1, 0 }, QByteArray("H\0", 2));
    // The header of 22 bytes that may stand before a classic file: its mark, then right, bottom
    // and units to the inch at 10, 12 and 14. The other fields stay zero.
    QByteArray frame(22, '\0');
    qToLittleEndian<quint32>(0x9AC6CDD7, frame.data());
    for (const auto &[place, value] : { std::pair(10, 40), std::pair(12, 20), std::pair(14, 72) })
        qToLittleEndian<quint16>(quint16(value), frame.data() + place);
    const auto inked = [&](const QSize &size) {
        QImage image(400, 400, QImage::Format_ARGB32_Premultiplied);
        image.fill(0);
        QPainter painter(&image);
        zpt::playMetafile(&painter, frame + file.bytes, QRectF(QPointF(), size));
        painter.end();
        // Grows by one pixel at a time into the box around all dark ones; joining with an empty
        // QRect changes nothing.
        QRect ink;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                ink |= qAlpha(image.pixel(x, y)) > 128 && qGray(image.pixel(x, y)) < 100 ? QRect(x, y, 1, 1) : QRect();
        }
        return ink.size();
    };
    // 200 by 100 has the proportions of the picture. Each of the others doubles one side, and the
    // letter may grow in that direction alone; the few pixels of tolerance are for rounding and
    // hinting.
    const QSize natural = inked({ 200, 100 }), high = inked({ 200, 200 }), wide = inked({ 400, 100 });
    ASSERT_GT(natural.width(), 10);
    EXPECT_NEAR(high.width(), natural.width(), 2);
    EXPECT_NEAR(high.height(), 2 * natural.height(), 3);
    EXPECT_NEAR(wide.width(), 2 * natural.width(), 3);
    EXPECT_NEAR(wide.height(), natural.height(), 2);
}

// Outlines in place of letters came out hollow, and nobody found the words of an old chart.
TEST(Metafiles, theirLettersAreInkAndWordsOnPaper)
{
    Writer file(false);
    file.record(0x020B, { 0, 0 }).record(0x020C, { 20, 40 }).record(0x0A32, { 2, 10, 1, 0 }, QByteArray("H\0", 2));
    QImage paper(1000, 500, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QTemporaryDir folder;
    QPdfWriter writer(folder.filePath(QStringLiteral("page.pdf")));
    // The same page once as pixels, to count the ink, and once as a PDF, to look for the text. The
    // objects in the loop go in reverse order, so the outer painter ends last and the PDF is
    // complete before it is read.
    for (QPaintDevice *target : { static_cast<QPaintDevice *>(&paper), static_cast<QPaintDevice *>(&writer) }) {
        QPainter document(target);
        zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
        QPainter painter(&page);
        zpt::playMetafile(&painter, file.bytes, QRectF(0, 0, 1000, 500));
    }
    int inked = 0;
    for (int y = 0; y < paper.height(); ++y) {
        for (int x = 0; x < paper.width(); ++x)
            inked += qGray(paper.pixel(x, y)) < 128;
    }
    // One unit is 25 pixels here, so a filled letter has far more dark pixels than a thin outline
    // of it.
    EXPECT_GT(inked, 5000);
    // Without the tool only the search for the word is left out; the ink has been checked by now.
    if (QStandardPaths::findExecutable(QStringLiteral("pdftotext")).isEmpty())
        GTEST_SKIP();
    QProcess reader;
    reader.start(QStringLiteral("pdftotext"), { folder.filePath(QStringLiteral("page.pdf")), QStringLiteral("-") });
    reader.waitForFinished();
    EXPECT_EQ("H", reader.readAll().trimmed());
}

/// Two versions of the old Macintosh format: a red rectangle, and blue pixels from packed rows.
TEST(Metafiles, macintoshPicturesAreDrawn)
{
    // Two bytes of size, then top, left, bottom and right.
    const QByteArray frame = QByteArray::fromHex("0000" "0000" "0000" "0032" "0064"); // 100 by 50
    const QByteArray rectangle = QByteArray::fromHex("1a" "ffff" "0000" "0000" "31" "0000" "0000" "0032" "0032");
    QByteArray first = frame + QByteArray::fromHex("1101") + rectangle + QByteArray::fromHex("ff");
    // Commands have two bytes here, so the ink is 001a instead of 1a. The 512 empty bytes stand
    // for the header of a file on disk.
    QByteArray later = QByteArray(512, '\0') + frame + QByteArray::fromHex("0011" "02ff" "001a" "ffff" "0000" "0000" "0031" "0000" "0000" "0032" "0032");
    // 32 bits, rows of 4 pixels: reds, greens, blues.
    later += QByteArray::fromHex("009a" "000000ff" "8010" "0000" "0000" "0001" "0004" "0000" "0004" "00000000" "00480000" "00480000" "0010"
                                 "0020" "0003" "0008" "00000000" "00000000" "00000000" "0000" "0000" "0001" "0004" "0000" "0032" "0032" "0064"
                                 "0000" "06" "fd00" "fd00" "fdff" "00" "00ff");
    // Eight units to a point, and a green part that nobody may see.
    const QByteArray inUnits = frame + QByteArray::fromHex("0011" "02ff" "0c00" "fffe0000" "02400000" "02400000" "0000" "0000" "0190" "0320" "00000000"
        "0001" "000a" "0000" "0000" "0000" "0000" "001a" "0000" "ffff" "0000" "0031" "0000" "0000" "0190" "0320"
        "0001" "000a" "0000" "0000" "0190" "0320" "001a" "ffff" "0000" "0000" "0031" "0000" "0000" "0190" "0190" "00ff");
    for (const QByteArray &file : { first, later, inUnits }) {
        QImage image(100, 50, QImage::Format_ARGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        ASSERT_TRUE(zpt::playMetafile(&painter, file, image.rect()));
        painter.end();
        EXPECT_EQ(image.pixelColor(25, 25), QColor(Qt::red));
        // Only the second file has pixels in its right half. In the third, the green rectangle
        // covers everything but comes under an empty clip, so white must remain.
        EXPECT_EQ(image.pixelColor(75, 25), file == later ? QColor(Qt::blue) : QColor(Qt::white));
        for (int i = 0; i < 400; ++i) {
            QByteArray damaged = file;
            // Changes one byte at a time, from the last one backwards. The first 12 bytes of the
            // short files stay whole, and the first 522 of the long one, so that the frame is
            // still good and the commands are reached. There is nothing to compare: playing must
            // only come back.
            damaged[damaged.size() - 1 - i % (damaged.size() > 512 ? damaged.size() - 522 : damaged.size() - 12)] = char(i * 37);
            QImage canvas(20, 20, QImage::Format_ARGB32);
            QPainter other(&canvas);
            zpt::playMetafile(&other, damaged, canvas.rect());
        }
    }
}

TEST(Metafiles, aMacintoshPenHangsBelowItsPoint)
{
    // Small text of old programs is made of lines without a length.
    const QByteArray dot = QByteArray::fromHex("0000" "0000" "0000" "0032" "0064" "1101" "07" "0014" "000a" "22" "000a" "0005" "00" "00" "ff");
    // The pen is 10 wide and 20 high and its point is (5, 10), so it covers 5 to 15 across and 10
    // to 30 down. Centred on its point it would end at 10 and 20, and (13, 28) would be white.
    QImage image(100, 50, QImage::Format_ARGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    ASSERT_TRUE(zpt::playMetafile(&painter, dot, image.rect()));
    painter.end();
    EXPECT_EQ(QColor(Qt::black), image.pixelColor(6, 11));
    EXPECT_EQ(QColor(Qt::black), image.pixelColor(13, 28));
    EXPECT_EQ(QColor(Qt::white), image.pixelColor(3, 15));
    EXPECT_EQ(QColor(Qt::white), image.pixelColor(17, 15));
    EXPECT_EQ(QColor(Qt::white), image.pixelColor(10, 32));
}

TEST(Metafiles, endlessOnesEnd)
{
    Writer file(true);
    file.record(95, { 1, 52, 0, 52, 0, 0x10007, 0x7FFFFFFF, 0, 255, 0, 0, 0 }).record(37, { 1 }); // a huge pen
    // Ellipses between the smallest and the largest numbers of 32 bits, 200000 of them with the
    // widest pen.
    for (int i = 0; i < 200000; ++i)
        file.record(42, { 0x80000000, 0x80000000, 0x7FFFFFFF, 0x7FFFFFFF });
    QElapsedTimer time;
    time.start();
    played(file.bytes);
    EXPECT_LT(time.elapsed(), 10000);
}

/// Each once ended the program, or took gigabytes or minutes.
TEST(Metafiles, claimsBeyondTheirBytesCostLittle)
{
    const QByteArray frame = QByteArray::fromHex("0000" "0000" "0000" "0064" "0064" "1101"), units(14, '\0');
    // From -32768 to 32767 across and 1000 down: 65535000 pixels, just below the limit for all
    // blocks of a picture, so that this limit does not hide the others.
    const QByteArray wide = QByteArray::fromHex("0000" "8000" "03e8" "7fff"), places = QByteArray::fromHex("0000" "0000" "0064" "0064").repeated(2);
    // A table of colours for a depth of 65535 bits.
    const QByteArray deep = frame + QByteArray::fromHex("90" "8010") + wide + QByteArray(4, '\0') + units + QByteArray::fromHex("ffff" "0001") + units
        + QByteArray(16, '\0') + places + QByteArray(100, '\0');
    // 30000 parts to a pixel; taken at their word, one row would need almost two gigabytes.
    const QByteArray manyParts = frame + QByteArray::fromHex("9a" "00000000" "8100") + wide + QByteArray::fromHex("0000" "0004") + units
        + QByteArray::fromHex("0020" "7530") + units + places + QByteArray(3000, '\0');
    // The first row has 8000 edges, which make 4000 rectangles, and 11999 empty rows repeat them:
    // about 48 million from less than 65000 bytes.
    QByteArray manyEdges = frame + QByteArray::fromHex("81" "fde8" "0000" "0000" "0064" "0064" "0000");
    const auto number = [](int value) { return QByteArray(1, char(value >> 8)) + char(value); };
    for (int x = 0; x < 8000; ++x)
        manyEdges += number(x);
    for (int y = 1; y < 12000; ++y)
        manyEdges += QByteArray::fromHex("7fff") + number(y);
    // Asks for 30000 by 30000 pixels out of a bitmap of 4 by 4.
    const Writer farSource = Writer(true).record(81, { 0, 0, 0, 0, 0, 0, 0, 0, 30000, 30000, 80, 40, 120, 48, 0, 0x00CC0020, 100, 50 },
        little({ 40, 4, 4, 1 | 24 << 16, 0, 48, 0, 0, 0, 0 }) + QByteArray(48, 'x'));
    constexpr uint32_t Count = 10000;
    // A region of 10000 squares, 3 wide with gaps of 1. None touch, so they cannot be joined, and
    // the second record intersects all of them with the same number again.
    QByteArray squares = little({ 32, 1, Count, Count * 16, 0, 0, 1000, 1000 });
    for (uint32_t i = 0; i < Count; ++i)
        squares += little({ i % 100 * 4, i / 100 * 4, i % 100 * 4 + 3, i / 100 * 4 + 3 });
    const Writer manySquares = Writer(true).record(75, { squares.size(), 5 }, squares).record(75, { squares.size(), 1 }, squares);
    // Polygons through 2000 random points cross themselves countless times, and each is combined
    // with the clip in another way. The fixed seed keeps the file the same in each run.
    Writer crossing(true);
    std::mt19937 random(1);
    for (const int mode : { 5, 1, 4, 2, 3 }) {
        QByteArray points;
        for (int i = 0; i < 2 * 2000; ++i)
            points += little({ uint32_t(random() % 100) });
        crossing.record(59, {}).record(3, { 0, 0, 100, 100, 2000 }, points).record(60, {}).record(67, { mode });
    }
    for (const QByteArray &file : { deep, manyParts, manyEdges, farSource.bytes, manySquares.bytes, crossing.bytes }) {
        // Measured for each file on its own, so a failure names the one that is slow by its size.
        const WorkingTime time;
        played(file);
        EXPECT_LT(time.milliseconds(), 4000) << file.size();
    }
}

TEST(Metafiles, damageNeverReachesTheProgram)
{
    // A mixture of paths, pens, fills, clips, text and transforms, so that damage can reach many
    // kinds of record.
    Writer file(true);
    file.record(59, {})
        .record(8, { 0, 0, 0, 0, 2, 6, 3, 3, 0, 0, 9, 9, 5, 0, 0, 9, 4, 4, 0, 1 })
        .record(60, {})
        .record(64, { 0, 0, 0, 0 })
        .record(95, { 1, 0, 0, 0, 0, 0x10007, 3, 0, 0, 0, 2, 5, 5 })
        .record(37, { 1 })
        .record(2, { 0, 0, 0, 0, 4, 0, 0, 10, 10, 20, 0, 30, 30 })
        .record(75, { 48, 5, 32, 1, 1, 16, 0, 0, 9, 9, 0, 0, 50, 50 })
        .record(84, { 0, 0, 0, 0, 1, 0, 0, 5, 5, 2, 76, 0, 0, 0, 0, 0, 80 }, little({ 'i' | 'i' << 16, 60, 10 }))
        .record(35, { 0x3F800000, 0, 0, 0x3F800000, 0, 0 })
        .record(45, { 0, 0, 50, 50, 0, 0, 20, 20 });
    // The fixed seed makes a crash come back at the same round.
    std::mt19937 random(7);
    for (int i = 0; i < 3000; ++i) {
        QByteArray damaged = file.bytes;
        // The first 108 bytes stay whole, the header of 88 among them; a damaged header could end
        // the playing before any record is read. The cut below may still fall anywhere, even at
        // zero.
        for (int n = 0; n < 4; ++n)
            damaged[int(random() % uint32_t(damaged.size() - 108)) + 108] = char(random());
        if (i % 3 == 0)
            damaged.truncate(int(random() % uint32_t(damaged.size())));
        played(damaged);
    }
    // Starts as true, so that only an answer from the player can make it false.
    bool painted = true;
    played("nothing of the kind", &painted);
    EXPECT_FALSE(painted);
}
