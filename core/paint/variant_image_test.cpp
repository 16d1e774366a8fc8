/*
 * Checks that pictures keep their bytes, tell size and resolution from them, show the right pixels
 * and refuse what is damaged or too costly. The usual path is that twoHalves() or a literal gives
 * a picture, encoded() makes a file of it in memory, fromRawData() reads that, and single pixels
 * are compared after toImage() or after render() onto an ImagePainter. Other tests call the
 * helpers for drawings, smaller PNGs and the removal of hidden data directly. Tests that wait for
 * the callback of a PictureHurry end the hurry first and then run the event loop in waitUntil(),
 * as the callback comes on the window thread. Two tests change state of the whole process, the
 * current folder and the filling of fresh memory, and set it back at their end.
 */
#include "core/base/byte_source.h"
#include "core/paint/image_header.h"
#include "core/paint/painter_ext.h"
#include "core/paint/pdf_images.h"
#include "core/paint/picture_formats.h"
#include "core/paint/png_depth.h"
#include "core/paint/svg_content.h"
#include "core/paint/unseen_parts.h"
#include "core/paint/variant_image.h"

#include <QBuffer>
#include <QColorSpace>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QImageWriter>
#include <QTemporaryDir>
#include <QThread>
#include <QtEndian>

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include <ctime>
#include <malloc.h>

using namespace zpt;

namespace {

/// Left half red, right half blue.
QImage twoHalves(int width, int height, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(width, height, format);
    image.fill(Qt::red);
    // The rectangle starts in the middle and is as wide as the whole picture; what sticks out on
    // the right is clipped. The painter is a temporary, so it has let go of the image before that
    // is returned.
    QPainter(&image).fillRect(width / 2, 0, width, height, Qt::blue);
    return image;
}

QByteArray encoded(const QImage &image, const char *format)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    // The result of save() is not looked at: a format that can't be written leaves the bytes
    // empty. The quality of 95 keeps JPEG colours close to what was painted, but not equal, so
    // tests of JPEGs need a tolerance.
    image.save(&buffer, format, 95);
    return bytes;
}

/// A PNG header that claims any size; the rest is missing.
QByteArray pngThatClaims(quint32 width, quint32 height, QImage::Format format = QImage::Format_RGB32)
{
    // A PNG starts with a signature of 8 bytes, then the length and name of the header chunk, 4
    // bytes each. So the width stands at 16 and the height at 20, both big-endian. The pixel data
    // behind the header stay those of the picture of 4 by 4.
    QByteArray bytes = encoded(twoHalves(4, 4, format), "PNG");
    qToBigEndian(width, bytes.data() + 16);
    qToBigEndian(height, bytes.data() + 20);
    // A wrong checksum would hide what we test.
    quint32 crc = 0xFFFFFFFF;
    // The checksum covers the name of the chunk and its 13 bytes of content, which are bytes 12 to
    // 28, and is stored right behind them at 29. This is the usual CRC-32: it starts with all bits
    // set and is inverted at the end.
    for (int i = 12; i < 29; ++i) {
        crc ^= quint8(bytes[i]);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
    }
    qToBigEndian(~crc, bytes.data() + 29);
    return bytes;
}

QByteArray jpegThatClaims(const QByteArray &size)
{
    // Behind the marker FFC0 come two bytes of length and one for the bits per sample, so the size
    // begins 5 bytes after the start of the marker: two bytes of height, then two of width. Four
    // bytes of FF thus claim 65535 by 65535.
    const QByteArray bytes = encoded(twoHalves(16, 16), "JPEG");
    return QByteArray(bytes).replace(bytes.indexOf("\xFF\xC0") + 5, size.size(), size);
}

}

TEST(VariantImage, tellsSizeAndResolutionOfEachFormat)
{
    QImage image = twoHalves(300, 150);
    image.setDotsPerMeterX(11811); // 300 dpi
    image.setDotsPerMeterY(5906); // 150 dpi
    // Both sides are one inch long although their pixels differ: 300 at 300 dpi and 150 at 150
    // dpi. That makes 1440 twips and 914400 EMU. An implementation that used one resolution for
    // both directions would fail here. The tolerances are there because formats round the
    // resolution in their own ways.
    for (const char *format : { "PNG", "JPEG", "BMP", "TIFF" }) {
        const VariantImage picture = VariantImage::fromRawData(encoded(image, format));
        EXPECT_EQ(300, picture.orgWidth()) << format;
        EXPECT_NEAR(1440, picture.widthIn(LengthUnit::Twip), 2) << format;
        EXPECT_NEAR(914400, picture.heightIn(LengthUnit::Emu), 600) << format;
        EXPECT_FALSE(picture.hasAlphaChannel()) << format;
    }
    EXPECT_TRUE(VariantImage::fromRawData(encoded(twoHalves(9, 9, QImage::Format_ARGB32), "PNG")).hasAlphaChannel());
}

TEST(VariantImage, clearColorsOfATableAreClear)
{
    for (const QImage::Format format : { QImage::Format_Indexed8, QImage::Format_Mono }) {
        QImage image(9, 9, format);
        image.setColorTable({ qRgb(255, 0, 0), qRgb(0, 0, 255) });
        // The whole picture uses entry 1 of the table. First that entry is opaque blue, then the
        // same pixels are written again with a clear entry, so the answer can only come from the
        // colour table and not from the pixel format.
        image.fill(1);
        EXPECT_FALSE(VariantImage::fromRawData(encoded(image, "PNG")).hasAlphaChannel()) << format;
        image.setColor(1, qRgba(0, 0, 0, 0));
        const VariantImage figure = VariantImage::fromRawData(encoded(image, "PNG"));
        EXPECT_TRUE(figure.hasAlphaChannel()) << format;
        EXPECT_EQ(0, figure.toImage().pixelColor(4, 4).alpha()) << format;
    }
}

TEST(VariantImage, clearPartsOfGreyScansAreClear)
{
    // With 8 bits, with 16, and with what these differ from their neighbours.
    const char *scans[] = {
        "SUkqAAwAAABQ/wAACgAAAQMAAQAAAAIAAAABAQMAAQAAAAEAAAACAQMAAgAAAAgACAADAQMAAQAAAAEAAAAGAQMAAQAAAAEAAAARAQQAAQAAAAgAAAAVAQMAAQAAAA"
        "IAAAAWAQMAAQAAAAEAAAAXAQQAAQAAAAQAAABSAQMAAQAAAAIAAAAAAAAA",
        "SUkqABAAAADwUP//EHAAAAoAAAEDAAEAAAACAAAAAQEDAAEAAAABAAAAAgEDAAIAAAAQABAAAwEDAAEAAAABAAAABgEDAAEAAAABAAAAEQEDAAEAAAAIAAAAFQEDAA"
        "EAAAACAAAAFgEDAAEAAAABAAAAFwEDAAEAAAAIAAAAUgEDAAEAAAACAAAAAAAAAA==",
        "TU0AKgAAABh4nAv48P+/vAIDIwAU6gN/AAsBAAADAAAAAQACAAABAQADAAAAAQABAAABAgADAAAAAgAQABABAwADAAAAAQAIAAABBgADAAAAAQABAAABEQADAAAAAQ"
        "AIAAABFQADAAAAAQACAAABFgADAAAAAQABAAABFwADAAAAAQAQAAABPQADAAAAAQACAAABUgADAAAAAQACAAAAAAAA",
    };
    // The header and the pixels have to agree: the scan says that it has transparency, its first
    // pixel is an opaque grey of 80 and the second is clear. Comparing QColors includes the alpha,
    // so a grey that is half clear would fail as well.
    for (const char *bytes : scans) {
        const VariantImage scan = VariantImage::fromRawData(QByteArray::fromBase64(bytes));
        EXPECT_TRUE(scan.hasAlphaChannel());
        EXPECT_EQ(QColor(80, 80, 80), scan.toImage().pixelColor(0, 0));
        EXPECT_EQ(0, scan.toImage().pixelColor(1, 0).alpha());
    }
}

TEST(VariantImage, printingInksLookAsOnPaper)
{
    const char *cyan[] = {
        "/9j/7gAOQWRvYmUAZAAAAAAA/9sAQwAbEhQXFBEbFxYXHhwbIChCKyglJShROj0wQmBVZWRfVV1baniZgWpxkHNbXYW1hpCeo6utq2eAvMm6pseZqKuk/8AAFAgA"
        "CAAIBEMRAE0RAFkRAEsRAP/EABQAAQAAAAAAAAAAAAAAAAAAAAb/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/9oADgRDAE0AWQBLAAA/ADJMTEz/2Q==",
        "SUkqADAAAACAP8AQOCQWDQeEQSBQmGQ2FQ6IQmFxGKQOJxWIxeMQ6NRuGR2PQiAgEQAAAQMAAQAAAAgAAAABAQMAAQAAAAgAAAACAQMABAAAAAIBAAADAQMAAQAAAAUA"
        "AAAGAQMAAQAAAAUAAAAKAQMAAQAAAAEAAAARAQQAAQAAAAgAAAASAQMAAQAAAAEAAAAVAQMAAQAAAAQAAAAWAQMAAQAAAAgAAAAXAQQAAQAAACgAAAAcAQMAAQAAAAEA"
        "AAApAQMAAgAAAAAAAQA9AQMAAQAAAAIAAAA+AQUAAgAAADoBAAA/AQUABgAAAAoBAABMAQMAAQAAAAEAAAAAAAAACAAIAAgACACF61EAAACAAMP1qAAAAAACzcxMAAAA"
        "AAHNzEwAAACAAM3MTAAAAAACj8L1AAAAABA3GqAAAAAAAiuHCgAAACAA",
    };
    // Full cyan ink looks like about (0, 174, 239) on paper. Simply subtracting the ink from white
    // would give (0, 255, 255), which is 81 too much in green and far outside the tolerance of 12.
    for (const char *inks : cyan) {
        const QColor color = VariantImage::fromRawData(QByteArray::fromBase64(inks)).toImage().pixelColor(4, 4);
        EXPECT_LT(color.red(), 40);
        EXPECT_NEAR(174, color.green(), 12);
        EXPECT_NEAR(239, color.blue(), 12);
    }
}

TEST(VariantImage, photosOfCamerasHaveTheirColorsEverywhere)
{
    const QColor red(179, 33, 52);
    QImage image(40, 40, QImage::Format_RGB32);
    image.fill(red);
    image.setColorSpace(QColorSpace::SRgb);
    image.convertToColorSpace(QColorSpace::AdobeRgb);
    // Makes sure that the test can fail at all: in the wider colour space the same red has a
    // smaller number, below 160 instead of 179. Whoever ignores the profile of the file would show
    // that number and miss the 179 by far more than the 2 allowed below.
    ASSERT_LT(image.pixelColor(9, 9).red(), 160);
    for (const char *format : { "PNG", "JPEG" }) {
        const VariantImage photo = VariantImage::fromRawData(encoded(image, format));
        // The full size and the reduced one may be decoded in different ways, so the colours are
        // checked in both.
        for (const QSize size : { QSize(40, 40), QSize(10, 10) })
            EXPECT_NEAR(red.red(), photo.toImage(size).pixelColor(5, 5).red(), 2) << format << size.width();
        // The saved pixels are compared as they are, without a look at any profile. So the
        // conversion to the colours of a screen must have happened in the numbers themselves
        // before they were written.
        QBuffer other;
        other.open(QIODevice::WriteOnly);
        ASSERT_TRUE(photo.save(&other, "bmp"));
        EXPECT_NEAR(red.red(), QImage::fromData(other.data()).pixelColor(5, 5).red(), 2) << format;
    }
    EXPECT_TRUE(plainPhoto(encoded(image, "JPEG")).jpeg.isEmpty()) << "documents would take them for a screen's";
    image.setColorSpace(QColorSpace::SRgb);
    QByteArray file = encoded(image, "JPEG");
    // Has to come before the next check, because insert() changes `file` itself.
    EXPECT_FALSE(plainPhoto(file).jpeg.isEmpty());
    // Puts a segment right behind the two bytes that start a JPEG. Its length of 16 counts its own
    // two bytes, 12 for the name with its zero and 2 for the numbering; with the marker that makes
    // 18. Profiles belong into segments of the kind FFE2, but this one is FFE3, so readers may
    // disagree about it, and plainPhoto() has to turn the file down.
    EXPECT_TRUE(plainPhoto(file.insert(2, QByteArray("\xFF\xE3\0\x10" "ICC_PROFILE\0\1\1", 18))).jpeg.isEmpty()) << "other readers look for it elsewhere";
}

TEST(VariantImage, cropShowsThePartAndNegativeCropLeavesAMargin)
{
    const VariantImage picture = VariantImage::fromRawData(encoded(twoHalves(200, 100), "PNG"));
    // Paints 200 by 100 pixels into 100 by 50 and looks at one pixel near the left edge and one
    // near the right. The painter starts out clear, so 0 means that nothing was painted there.
    const auto colorsAt = [&](const RelativeRect &crop) {
        ImagePainter painter(100, 50);
        EXPECT_EQ(S_OK, picture.render(&painter, QRectF(0, 0, 100, 50), crop));
        return QVector<QRgb> { painter.image().pixel(10, 25), painter.image().pixel(90, 25) };
    };
    const QRgb red = 0xFFFF0000, blue = 0xFF0000FF;
    EXPECT_EQ((QVector<QRgb> { red, blue }), colorsAt({}));
    EXPECT_EQ((QVector<QRgb> { blue, blue }), colorsAt({ 0.5, 0, 0, 0 }));
    // A crop of -1 on the left adds a margin as wide as the picture itself. The target of 100 then
    // holds an empty half from 0 to 50, red from 50 to 75 and blue from 75 to 100, so pixel 10
    // stays clear and pixel 90 is blue.
    EXPECT_EQ((QVector<QRgb> { 0, blue }), colorsAt({ -1, 0, 0, 0 }));
}

TEST(VariantImage, smallTargetsDecodeSmallVersions)
{
    const VariantImage picture = VariantImage::fromRawData(encoded(twoHalves(4000, 2000), "JPEG"));
    const QImage small = picture.toImage({ 100, 50 });
    // The version may be larger than wanted, but never smaller, and must stay far below the 4000
    // pixels of the original. The full size is asked for afterwards: the small version that is
    // cached by then must not be handed out for it.
    EXPECT_GE(small.width(), 100);
    EXPECT_LT(small.width(), 300);
    EXPECT_EQ(4000, picture.toImage().width());
    // A plan of 84 centimetres, scanned in black and white.
    QImage plan(10000, 7100, QImage::Format_Mono);
    plan.fill(1);
    plan.setPixel(0, 0, 0);
    // 71 million pixels shrink to 117 by 83, about one in 85 each way, which still covers the
    // wanted 100 by 71. The pixel that is checked must be pure white, so neither the single black
    // dot in the corner nor the reduction may tint the rest.
    const QImage seen = VariantImage::fromRawData(encoded(plan, "TIFF")).toImage({ 100, 71 });
    EXPECT_EQ(QSize(117, 83), seen.size());
    EXPECT_EQ(0xFFFFFFFF, seen.pixel(80, 50));
}

/// Busy machines take more than half a minute for a large picture.
static void waitUntil(const std::function<bool()> &isDone)
{
    // Returns as well when the three minutes are over, without saying so; the caller has to check
    // the outcome itself. Events must be processed here, since callbacks for the window thread
    // would otherwise never arrive. The condition is asked again in each round and may do work of
    // its own, as the test with many photos does.
    constexpr int Patience = 180000;
    for (const QDeadlineTimer time(Patience); !isDone() && !time.hasExpired();) {
        QThread::msleep(10);
        QCoreApplication::processEvents();
    }
}

TEST(VariantImage, nobodyWaitsForALargeSheet)
{
    const VariantImage sheet = VariantImage::fromRawData(encoded(twoHalves(6000, 5700), "BMP"));
    const auto isReady = std::make_shared<bool>(false); // whoever decodes may be later than this test
    const auto seen = [&] {
        // The hurry ends as soon as the picture was asked for, so each call of this function is
        // like one painting. The result is taken before the hurry is destroyed.
        const PictureHurry hurry(PictureHurry::Decode, [isReady] { *isReady = true; });
        return sheet.toImage({ 100, 95 });
    };
    // The mode Decode usually decodes unknown pictures at once, but 34 million pixels take too
    // long for that. The first painting gets a null image, and the decoding goes on in the
    // background.
    EXPECT_TRUE(seen().isNull());
    waitUntil([&] { return *isReady; });
    // The second painting finds the finished version. If the wait ran out instead, the image would
    // still be null and the comparison fails.
    EXPECT_EQ(0xFFFF0000, seen().pixel(10, 50));
}

TEST(VariantImage, inAHurryTheSmallVersionDoesUntilTheRightOneIsThere)
{
    const VariantImage photo = VariantImage::fromRawData(encoded(twoHalves(640, 480), "JPEG")), other = VariantImage::fromRawData(encoded(twoHalves(600, 480), "JPEG"));
    // Shared and captured by value, like the flags of the other tests, so that a late callback
    // never writes into a variable that is gone.
    const auto ready = std::make_shared<int>(0);
    {
        const PictureHurry hurry(PictureHurry::Decode, [ready] { ++*ready; });
        // The widths of 100 and 112 serve as marks below: they tell which version came back when
        // more was asked for.
        EXPECT_EQ(photo.toImage({ 100, 75 }).width(), 100) << "nothing is there yet, so people have to wait";
        EXPECT_EQ(other.toImage({ 100, 75 }).width(), 112);
        EXPECT_TRUE(hurry.isComplete());
        // Now the full sizes are wanted, but only the small versions are at hand. They are given
        // out in their place, and the hurry remembers that something is still to come, so it is no
        // longer complete.
        EXPECT_EQ(photo.toImage({ 640, 480 }).width(), 100);
        EXPECT_EQ(other.toImage({ 600, 480 }).width(), 112);
        photo.toImage({ 640, 480 }); // by now the right one may be there
        EXPECT_FALSE(hurry.isComplete());
    }
    // Waiting makes sense only after the block above: the hurry itself holds on to `m_waiting`,
    // and `ready` is called when the last holder lets go.
    waitUntil([&] { return *ready; });
    EXPECT_EQ(*ready, 1) << "once for both";
    // With LeaveOut nothing would be decoded at once, so full widths prove that both photos were
    // decoded in the background and are found in memory now.
    const PictureHurry hurry(PictureHurry::LeaveOut, [] {});
    EXPECT_EQ(photo.toImage({ 640, 480 }).width(), 640);
    EXPECT_EQ(other.toImage({ 600, 480 }).width(), 600);
}

// The editing window kept the first pictures of a film, and nobody saw the others.
TEST(VariantImage, picturesOfFilmsGoWhenTheNextOneIsThere)
{
    // Static because QImage takes a plain function pointer for the cleanup, and a lambda with
    // captures can't become one.
    static int gone = 0;
    const auto shown = std::make_shared<ShownPictures>();
    for (int i = 0; i < 3; ++i) {
        // Room for 64 by 48 pixels of 4 bytes. It is declared before the picture and the hurry, so
        // it is freed after them. Anyone who still held the pixels then would point into freed
        // memory.
        const auto memory = std::make_shared<std::vector<uchar>>(64 * 48 * 4);
        const VariantImage frame = VariantImage::fromImage(QImage(memory->data(), 64, 48, QImage::Format_RGB32, [](void *) { ++gone; }));
        const PictureHurry hurry(PictureHurry::LeaveOut, [] {}, shown);
        EXPECT_EQ(64, frame.toImage({ 64, 48 }).width());
        // While frame i is shown, exactly the i frames before it must have been released. After
        // the loop the count is 3 although `shown` still lives, so it must not hold on to a
        // picture whose owner is gone.
        EXPECT_EQ(i, gone);
    }
    EXPECT_EQ(3, gone);
}

TEST(VariantImage, pagesOfManyPhotosAreCompleteAtLast)
{
    std::vector<VariantImage> photos;
    // The widths differ by one pixel each, so no two files have the same bytes, and pictures with
    // the same bytes count as equal. Each takes about 90 MB when decoded with 4 bytes per pixel,
    // 360 MB together.
    for (int i = 0; i < 4; ++i) // together they don't fit into the common store
        photos.push_back(VariantImage::fromRawData(encoded(twoHalves(5000 + i, 4500), "JPEG")));
    const auto shown = std::make_shared<ShownPictures>();
    // Only the address matters here: it tells one page from another and is never followed.
    shown->setPage(&photos);
    int paintings = 0;
    bool isComplete = false;
    // Starts as true so that the first painting happens at once; each later one waits for the
    // callback of the one before.
    const auto isReady = std::make_shared<bool>(true);
    waitUntil([&] {
        // Takes the signal and clears it before painting. Cleared afterwards, a signal that came
        // in between would be lost and the wait would last to its end.
        if (!std::exchange(*isReady, false))
            return false;
        ++paintings;
        const PictureHurry hurry(PictureHurry::LeaveOut, [isReady] { *isReady = true; }, shown);
        for (const VariantImage &photo : photos)
            photo.toImage({ 5000, 4500 });
        isComplete = hurry.isComplete();
        return isComplete;
    });
    EXPECT_TRUE(isComplete);
    // The first painting finds nothing and orders all four photos, the second one has them all.
    // More paintings would mean that photos decoded early were dropped while the others came in,
    // which is what ShownPictures prevents.
    EXPECT_EQ(paintings, 2);
}

TEST(VariantImage, badInputIsRefusedPolitely)
{
    using State = VariantImage::State;
    const QByteArray good = encoded(twoHalves(64, 64), "PNG");
    // The deep colours take 8 bytes per pixel: 20000 by 20000 would need 3.2 GB, and 7200 by 10800
    // about 620 MB. The first 20 bytes of a PNG end right behind the width, so there the header
    // lacks its height.
    const struct {
        const char *name;
        QByteArray bytes;
        State state;
    } cases[] = {
        { "nothing", {}, State::Empty },
        { "text", "Hello", State::Unknown },
        { "billions of pixels", pngThatClaims(100000, 100000), State::TooLarge },
        { "gigabytes of deep colours", pngThatClaims(20000, 20000, QImage::Format_RGBA64), State::TooLarge },
        { "a scanned poster in a few bytes", pngThatClaims(7200, 10800, QImage::Format_RGBA64), State::TooLarge },
        { "no pixels", pngThatClaims(0, 0), State::Damaged },
        { "a photo beyond all sizes", jpegThatClaims("\xFF\xFF\xFF\xFF"), State::Damaged },
        { "header only", good.left(20), State::Damaged },
        { "broken drawing", "<svg><g>", State::Damaged },
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData(c.bytes);
        // The state is asked first, before any pixels are wanted, so these cases must be
        // recognised without decoding. Whatever the state, the bytes come back unchanged, and
        // painting reports S_FALSE instead of an error.
        EXPECT_EQ(c.state, picture.state()) << c.name;
        EXPECT_TRUE(picture.toImage().isNull()) << c.name;
        EXPECT_EQ(c.bytes, picture.rawData()) << c.name;
        ImagePainter painter(20, 20);
        EXPECT_EQ(S_FALSE, picture.render(&painter, QRectF(2, 2, 10, 10))) << c.name;
    }
    // The same claim of 7200 by 10800 is believed when a megabyte follows the header. What is too
    // large thus depends on the size of the file as well as on the number of pixels.
    EXPECT_EQ(State::Good, VariantImage::fromRawData(pngThatClaims(7200, 10800, QImage::Format_RGBA64) + QByteArray(1 << 20, 0)).state()) << "as many bytes as a scanned poster";
    // The header is fine, so the damage shows only when the pixels are wanted.
    const VariantImage cut = VariantImage::fromRawData(good.left(good.indexOf("IDAT") + 4));
    EXPECT_EQ(State::Good, cut.state());
    EXPECT_TRUE(cut.toImage().isNull());
    EXPECT_EQ(State::Damaged, cut.state());
    // Of a larger one that lost its end, people see the rest.
    QImage noise(200, 200, QImage::Format_RGB32);
    for (int i = 0; i < 200 * 200; ++i)
        noise.setPixel(i % 200, i / 200, 0xFF000000u | uint(i) * 2654435761u);
    const QByteArray whole = encoded(noise, "PNG");
    // PNG stores its rows from the top, so the sixth row is still there when the second half of
    // the file is missing. The size stays that of the whole picture.
    const QImage half = VariantImage::fromRawData(whole.left(whole.size() / 2)).toImage();
    ASSERT_EQ(noise.size(), half.size());
    EXPECT_EQ(noise.pixel(5, 5), half.pixel(5, 5));
    // Right pixels count more than a wrong checksum.
    QByteArray miscounted = good;
    // The length of a chunk stands in the 4 bytes before its name, and its checksum follows the
    // name and the content. So the checksum starts at name + 4 + length, and flipping one bit
    // there leaves the pixels untouched.
    const int name = miscounted.indexOf("IDAT"), length = int(qFromBigEndian<quint32>(miscounted.constData() + name - 4));
    miscounted[name + 4 + length] = char(miscounted[name + 4 + length] ^ 1);
    EXPECT_EQ(QSize(64, 64), VariantImage::fromRawData(miscounted).toImage().size());
}

TEST(VariantImage, drawingsShowNoFilesOfThisComputer)
{
    QTemporaryDir folder;
    const QString secret = folder.filePath("secret.png");
    // The folder named "#" has to exist, because the address "#/../secret.png" leads through it to
    // the file. Someone who only looks at the first character would take that address for a part
    // of the drawing.
    ASSERT_TRUE(twoHalves(10, 10).save(secret) && QDir(folder.path()).mkdir("#"));
    const QString usual = QDir::currentPath();
    // Makes relative addresses lead to the file. This holds for the whole process, so it is undone
    // at the end.
    QDir::setCurrent(folder.path());
    QImage nothing(10, 10, QImage::Format_ARGB32);
    nothing.fill(Qt::transparent);
    const QByteArray path = secret.toUtf8(), pixels = encoded(twoHalves(10, 10), "PNG").toBase64(), clear = encoded(nothing, "PNG").toBase64();
    const auto drawing = [](const QByteArray &address) {
        return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='10' height='10'>"
               "<image width='10' height='10' xlink:href='" + address + "'/></svg>";
    };
    // The first case shows that embedded pixels do appear, so the others can't pass merely because
    // nothing is ever painted. In the last case the picture in front is fully clear: anything
    // visible must come from the drawing hidden behind it, which leads to the file.
    const struct {
        const char *name;
        QByteArray text;
        bool isSeen;
    } cases[] = {
        { "own pixels", drawing("data:image/png;base64," + pixels), true },
        { "a file", drawing(path), false },
        { "a file behind blanks", drawing(" \n" + path), false },
        { "a file whose name looks like a part", drawing("#/../secret.png"), false },
        { "a file behind an entity", "<!DOCTYPE svg [<!ENTITY f '" + path + "'>]>" + drawing("&f;"), false },
        { "a drawing with a file", drawing("data:image/svg+xml;base64," + drawing(path).toBase64()), false },
        { "the same behind pixels", drawing("data:image/png;base64," + clear + "base64," + drawing(path).toBase64()), false },
    };
    for (const auto &c : cases) {
        ImagePainter painter(10, 10);
        VariantImage::fromRawData(c.text).render(&painter, QRectF(0, 0, 10, 10));
        // The point lies in the left, red half of the picture, so it is opaque as soon as the file
        // or the embedded pixels were painted.
        EXPECT_EQ(c.isSeen, qAlpha(painter.image().pixel(2, 5)) != 0) << c.name;
    }
    QDir::setCurrent(usual);
}

// Browsers open saved drawings, and do what those say.
TEST(Svg, drawingsForOthersOnlyDraw)
{
    const QByteArray gif = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
    // Each pair holds what goes in and what must be left of it. Elements are judged by their
    // namespace and not by their prefix: `s:script` goes like a plain script. The output uses
    // prefixes of its own: `x:` turns into `xlink:`, and foreign namespaces are numbered n1, n2
    // and so on, each declared where it is used.
    const std::pair<QByteArray, QByteArray> cases[] = {
        { "<a href='https://example.org'><rect fill='url(\"#g\")' data-n='1'/></a>", "<a href=\"https://example.org\"><rect fill=\"url(&quot;#g&quot;)\" data-n=\"1\"/></a>" },
        { "<style>rect{fill:url( #g )}</style><image x:href=' " + gif + "'/>", "<style>rect{fill:url( #g )}</style><image xlink:href=\"" + gif + "\"/>" },
        { "<text xml:space='preserve' xml:base='http://run/'> a<!-- --> &lt; b</text>", "<text xml:space=\"preserve\"> a &lt; b</text>" },
        { "<rect onclick='run()' x='1' ping='//run/'/>", "<rect x=\"1\"/>" },
        { "<s:script xmlns:s='http://www.w3.org/2000/svg'>run()</s:script><g/>", "<g/>" },
        { "<a x:href=' javascript:run()'><set attributeName='x:href' to='javascript:run()'/></a>", "<a/>" },
        { "<image x:href='http://run/a.png'/>", "<image/>" },
        { "<switch><foreignObject><iframe xmlns='http://www.w3.org/1999/xhtml'/></foreignObject><g/></switch>", "<switch><g/></switch>" },
        { "<h:img xmlns:h='http://www.w3.org/1999/xhtml' srcset='http://run/a.png 1x'/><g/>", "<g/>" },
        { "<d xmlns='http://www.inkscape.org/a' c='\\'><b xmlns='http://www.w3.org/2000/svg' xmlns:k='http://www.inkscape.org/a'/></d><g x:k='' l:k='1' xmlns:l='http://www.inkscape.org/a'/>",
            "<n1:d xmlns:n1=\"http://www.inkscape.org/a\" c=\"\\\"/><g xmlns:n2=\"http://www.inkscape.org/a\" n2:k=\"1\"/>" },
    };
    // Wraps the content in a drawing that binds `x` to the namespace of links, so that the tests
    // can see prefixes being replaced.
    const auto made = [](const QByteArray &inside, const QByteArray &encoding = "UTF-8") {
        return passiveSvg("<?xml version='1.0' encoding='" + encoding + "'?><svg xmlns='http://www.w3.org/2000/svg' xmlns:x='http://www.w3.org/1999/xlink'>" + inside + "</svg>");
    };
    // Output always starts like this, whatever encoding and prefixes the input had.
    const QByteArray begin = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\">";
    for (const auto &[inside, passive] : cases)
        EXPECT_EQ((begin + passive + "</svg>").toStdString(), made(inside).toStdString());
    // A style that loads something makes the whole drawing unusable, and the result is empty
    // instead of cleaned. The address may be hidden: in CSS `\72` is the letter r, so `u\72l(`
    // reads as `url(`. Comments, elements and CDATA sections in the middle of a word have to be
    // seen through as well.
    for (const char *look : { "<style>@import 'http://run/';</style>", "<rect style='fill:u\\72l(http://run/)'/>", "<style>@im<!-- -->port 'http://run/';</style>",
             "<style>@im<g/>port 'http://run/';</style>", "<style>rect { fill: u<![CDATA[rl(]]>http://run/) }</style>", "<rect fill=\"url( 'http://run/#g')\"/>",
             "<rect style='mask:url(data:image/svg+xml,run#m)'/>" })
        EXPECT_EQ("", made(look)) << look;
    // We know this encoding, and see a comment. Browsers don't, and would see the script.
    EXPECT_EQ((begin + "<desc/></svg>").toStdString(), made("<desc>+ADwAIQAtAC0-</desc><script>run()</script><desc>+AC0ALQA+-</desc>", "UTF-7").toStdString());
}

TEST(VariantImage, drawingsHaveTheSizeThatTheyState)
{
    const struct {
        const char *width;
        double pixels;
    } cases[] = { { "96", 96 }, { "96px", 96 }, { "254mm", 960 }, { "25.4cm", 960 }, { "10in", 960 }, { "720pt", 960 }, { "60pc", 960 }, { "120mm", 453.543 } };
    // All lengths are turned into pixels at 96 to the inch: 254 mm are 10 inches and 960 pixels,
    // as are 720 points or 60 picas. The viewBox of 2 by 1 must not influence this.
    for (const auto &c : cases) {
        const QByteArray svg = QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='") + c.width + "' height='48' viewBox='0 0 2 1'><path d='M0 0h2v1z'/></svg>";
        EXPECT_EQ(qRound(c.pixels), VariantImage::fromRawData(svg).orgWidth()) << c.width;
        // The size in inches must not come from the rounded pixels. 120 mm are 453.543 pixels or
        // 4.72441 inches; the rounded 454 would give 4.72917, far outside the tolerance.
        EXPECT_NEAR(c.pixels / 96, VariantImage::fromRawData(svg).widthIn(LengthUnit::Inch), 1e-5) << c.width;
    }
}

// The window kept its first picture, and the audience saw another one.
TEST(VariantImage, drawingsLieStill)
{
    // Both animating elements go, also the one behind a prefix that was never declared, while
    // their group stays. The namespace for links is added to the root even though the drawing has
    // no links.
    EXPECT_EQ("<svg xmlns:xlink=\"http://www.w3.org/1999/xlink\"><g/></svg>", selfContainedSvg("<svg><g><animateTransform begin='600s'/><s:set to='x'/></g></svg>").toStdString());
}

TEST(VariantImage, drawingsStaySharpAndKeepTheirBytes)
{
    const QByteArray text = "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='10'>"
                            "<rect x='5' width='5' height='10' fill='#00f'/></svg>";
    const VariantImage picture = VariantImage::fromRawData(text);
    EXPECT_EQ(VariantImage::Kind::Svg, picture.kind());
    ImagePainter painter(400, 400);
    picture.render(&painter, QRectF(0, 0, 400, 400));
    // Enlarged 40 times, the edge at x = 5 falls on pixel 200. Just beside it there must be
    // nothing on the left and full blue on the right. Enlarging a decoded picture of 10 by 10
    // smoothly would leave a blurred edge here.
    EXPECT_EQ(0u, painter.image().pixel(198, 200));
    EXPECT_EQ(0xFF0000FFu, painter.image().pixel(201, 200));

    QByteArray saved;
    QBuffer buffer(&saved);
    buffer.open(QIODevice::WriteOnly);
    // Without a format, save() writes the original bytes, so the text must come back to the letter
    // and not as newly written markup.
    EXPECT_TRUE(picture.save(&buffer));
    EXPECT_EQ(text, saved);
}

TEST(VariantImage, drawingsHoldPictureStripsAslant)
{
    // A strip of 40000 pixels is wider than a signed number of 16 bits can count, and it is
    // squeezed into 600 and turned by 10 degrees at the same time.
    QImage strip(40000, 100, QImage::Format_RGB32);
    strip.fill(Qt::red);
    const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='800' height='800'>"
        "<image transform='rotate(10)' width='600' height='100' preserveAspectRatio='none' xlink:href='data:image/png;base64," + encoded(strip, "PNG").toBase64() + "'/></svg>");
    ImagePainter painter(800, 800);
    picture.render(&painter, QRectF(0, 0, 800, 800));
    // Turned back by 10 degrees, this point lies at about (313, 46), well inside the strip of 600
    // by 100.
    EXPECT_EQ(0xFFFF0000u, painter.image().pixel(300, 100));
}

TEST(VariantImage, drawingsKeepToTheirClips)
{
    const QByteArray circle = "<clipPath id='c'><circle cx='5' cy='5' r='5'/></clipPath>", square = "<rect width='10' height='10' fill='url(#g)'/>";
    const QByteArray green = "<linearGradient id='g'><stop stop-color='#0f0'/></linearGradient>";
    // `inCorner` and `inMiddle` say whether something is painted there. The case with a clip
    // inside another has neither: the inner one leaves only the 2 units on the left, and the
    // circle cuts off their corner.
    const struct {
        const char *name;
        QByteArray content;
        bool inCorner, inMiddle;
    } cases[] = {
        { "a shape", "<defs>" + circle + green + "</defs><rect clip-path='url(#c)' width='10' height='10' fill='url(#g)'/>", false, true },
        { "a group", circle + green + "<g clip-path='url(#c)'>" + square + "</g>", false, true },
        { "a style", "<style>.a,.b{clip-path:url(#c)}</style>" + circle + green + "<g class='b'>" + square + "</g>", false, true },
        { "a moved clip", "<clipPath id='m'><circle r='5'/></clipPath>" + green + "<g transform='translate(5 5)'><g clip-path='url(#m)'><rect x='-5' y='-5' width='10' height='10' fill='url(#g)'/></g></g>", false, true },
        { "a clip inside", circle + green + "<clipPath id='h'><rect width='2' height='10'/></clipPath><g clip-path='url(#c)'><g clip-path='url(#h)'>" + square + "</g></g>", false, false },
        { "what comes behind it", circle + green + "<g clip-path='url(#c)'>" + square + "</g>" + square, true, true },
        { "a clip in shares of the area", green + "<clipPath id='o' clipPathUnits='objectBoundingBox'><circle cx='.5' cy='.5' r='.5'/></clipPath><rect clip-path='url(#o)' width='10' height='10' fill='url(#g)'/>", false, true },
        { "a mask", green + "<mask id='k'><circle cx='5' cy='5' r='5' fill='white'/></mask><g mask='url(#k)'>" + square + "</g>", false, true },
        { "a clip that is missing", green + "<g clip-path='url(#none)'>" + square + "</g>", true, true },
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='10' height='10'>" + c.content + "</svg>");
        ImagePainter painter(40, 40);
        // The drawing of 10 by 10 is painted at twice its size with a margin of 10. Pixel 11 is
        // then about 0.75 in the drawing, outside the circle of radius 5 around the middle, and
        // pixel 21 is about 5.75. Pixel 9 lies outside the target and must stay clear.
        picture.render(&painter, QRectF(10, 10, 20, 20));
        EXPECT_EQ(c.inCorner, qAlpha(painter.image().pixel(11, 11)) != 0) << c.name;
        EXPECT_EQ(c.inMiddle, qAlpha(painter.image().pixel(21, 21)) != 0) << c.name;
        EXPECT_EQ(0, qAlpha(painter.image().pixel(9, 20))) << c.name;
        // Counts pixels that are neither clear nor opaque, as 0 and 255 both leave no rest. Row 13
        // crosses the circle at about x = 1.2 in the drawing, inside the range counted, so a
        // clipped shape must have a smooth edge there. An unclipped square has none.
        int soft = 0;
        for (int x = 10; x < 20; ++x)
            soft += qAlpha(painter.image().pixel(x, 13)) % 255 != 0;
        EXPECT_EQ(!c.inCorner, soft > 0) << c.name;
    }
}

TEST(VariantImage, masksLetThroughWhatIsBrightInThem)
{
    const QByteArray fade = "<linearGradient id='f'><stop stop-color='#fff'/><stop offset='1' stop-color='#000'/></linearGradient>";
    const QByteArray all = "<rect width='40' height='40' ";
    // A mask counts by brightness times opacity. Pure green is worth 0.7152 of white, so 182 of
    // 255. With `mask-type:alpha` the colour doesn't matter, so the dark #444 lets everything
    // through, and the empty right half nothing.
    const struct {
        QByteArray mask;
        int left, right; ///< how opaque the drawing is there
    } cases[] = {
        { "<mask id='m'>" + all + "fill='url(#f)'/></mask>", 224, 32 },
        { "<mask id='m' fill='white'>" + all + "/><rect width='20' height='40' fill='black'/></mask>", 0, 255 },
        { "<mask id='m'>" + all + "fill='white' fill-opacity='.5'/></mask>", 128, 128 },
        { "<mask id='m'>" + all + "fill='#0f0'/></mask>", 182, 182 },
        { "<mask id='m' style='mask-type:alpha'><rect width='20' height='40' fill='#444'/></mask>", 255, 0 },
        { "<mask id='m' maskContentUnits='objectBoundingBox'><rect width='.5' height='1' fill='#fff'/><rect x='.5' width='.5' height='1' fill='#808080'/></mask>", 255, 128 },
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'><defs>" + fade + c.mask
            + "</defs><g mask='url(#m)'>" + all + "fill='#00f'/></g></svg>");
        ImagePainter seen(40, 40);
        picture.render(&seen, QRectF(0, 0, 40, 40));
        // The two points lie at 5.5 and 34.5 of 40, near the ends of the fade but not on them. So
        // the drawing is neither fully opaque nor fully clear there, and the tolerance of 6 allows
        // for steps in the gradient.
        EXPECT_NEAR(c.left, qAlpha(seen.image().pixel(5, 20)), 6) << c.mask.constData();
        EXPECT_NEAR(c.right, qAlpha(seen.image().pixel(34, 20)), 6) << c.mask.constData();
    }
}

TEST(VariantImage, fewerBitsShowTheSamePicture)
{
    for (const QImage::Format format : { QImage::Format_RGBX64, QImage::Format_RGBA64, QImage::Format_Grayscale16 }) {
        QImage image(301, 200, QImage::Format_RGBA64);
        for (int y = 0; y < image.height(); ++y) {
            // The red rises evenly up to 65100, the green jumps in stripes of nine rows, and the
            // blue runs over 16 bits again and again because the conversion cuts off the rest. The
            // alpha falls slowly from 65535.
            for (int x = 0; x < image.width(); ++x) // smooth, in stripes and at random, for every way to pack a row
                image.setPixelColor(x, y, QColor::fromRgba64(quint16(x * 217), quint16(y % 9 * 7000), quint16(x * y * 7919), quint16(65535 - y * 99)));
        }
        // The comparison below uses the picture after this conversion. It may drop the alpha or
        // the colours, and that loss isn't one of pngOf8Bits().
        image = image.convertToFormat(format);
        const QByteArray png = encoded(image, "png"), smaller = pngOf8Bits(png);
        ASSERT_FALSE(smaller.isEmpty()) << format;
        const QImage shown = QImage::fromData(smaller).convertToFormat(QImage::Format_ARGB32);
        ASSERT_EQ(image.size(), shown.size());
        int most = 0;
        for (int i = 0; i < image.width() * image.height(); ++i) {
            const QPoint at(i % image.width(), i / image.width());
            const QColor a = image.pixelColor(at), b = shown.pixelColor(at);
            // QColor gives the upper 8 of its 16 bits, so rounding instead of cutting off may
            // differ by 1. More than that would be visible damage.
            most = std::max({ most, std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue()), std::abs(a.alpha() - b.alpha()) });
        }
        EXPECT_GE(1, most) << format;
        // An empty result means that there is nothing better than the original: the file is
        // incomplete, or there is nothing to gain.
        EXPECT_TRUE(pngOf8Bits(png.left(png.size() / 2)).isEmpty());
        EXPECT_TRUE(pngOf8Bits(smaller).isEmpty()) << "it has 8 already";
    }
}

TEST(VariantImage, stylesRuleOverTheAttributesBesideThem)
{
    const QByteArray square = "<rect width='40' height='40' ";
    // Each content must end up green in the middle; red, blue, black or a faded colour shows which
    // rule was wrongly preferred. The order of names within `class` doesn't count, the rules do:
    // an id beats a class, and a class beats an element, even when the weaker rule comes later.
    // `rect.a` beats `.a`, while `.b .a` and `:hover` don't apply here at all.
    const QByteArray cases[] = {
        square + "fill='red' style='fill:#0f0'/>",
        "<style>.a{fill:#0f0}</style>" + square + "fill='red' class='a'/>",
        square + "fill='#0f0' opacity='.1' style='opacity:1'/>",
        "<linearGradient id='g'><stop stop-color='red' style='stop-color:#0f0;stop-opacity:1'/></linearGradient>" + square + "fill='url(#g)'/>",
        "<g fill='red' style='fill:#0f0'>" + square + "/></g>",
        // What a class gives stays beside what else is said of the fill or line.
        "<style>.a{fill:#0f0}</style>" + square + "fill-rule='evenodd' class='a'/>",
        "<style>.a{fill:#0f0}</style>" + square + "class='a' style='fill-opacity:1'/>",
        "<style>.a{stroke:#0f0;stroke-width:60}</style><path d='M0 20h40' stroke-linejoin='round' class='a'/>",
        // Maps say the usual look first, and then that of each country.
        "<style>@charset 'utf-8'; /* Land */ .land{fill:red;fill-rule:evenodd} /* France */ .fr{fill:#0f0 !important}</style>" + square + "class='fr land'/>",
        "<style>#fr{fill:#0f0} .land{fill:red} path,rect{fill:blue}</style>" + square + "id='fr' class='land'/>",
        "<style>rect.a{fill:#0f0} .a{fill:red} .b .a{fill:blue} rect:hover{fill:red}</style>" + square + "class='a'/>",
    };
    for (const QByteArray &content : cases) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'>" + content + "</svg>");
        EXPECT_EQ(QColor(Qt::green), picture.toImage().pixelColor(20, 20)) << content.constData();
    }
}

// Charts bring the scripts that browsers run, or all style sheets of the page they stood on.
TEST(VariantImage, drawingsOfSitesBringWhatTheyDontNeed)
{
    const QByteArray square = "<g class='bar'><title>Sales</title><rect width='40' height='40'/></g>";
    const QByteArray cases[] = {
        "<script>function find(a, b) { var c = a + b + 'x' + a + 'y' + b; if (c + a + b + 'x' + a + b + c + a + b + c) { return a; } }</script>",
        "<style type='text/css'>.menu:checked ~ .item, .menu + .item, .field ~ label { color: red }</style>",
    };
    for (const QByteArray &more : cases) {
        // The green comes from the first style sheet. If the script or the foreign selectors
        // spoiled the reading of styles, the squares would be black. With 3000 bars, whatever is
        // done for each element counts 3000 times.
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'><style>.bar rect{fill:#0f0}</style>" + more + square.repeated(3000) + "</svg>");
        EXPECT_EQ(QColor(Qt::green), picture.toImage().pixelColor(20, 20)) << more.constData();
    }
}

TEST(VariantImage, plansShowTheirHatchingAndFurniture)
{
    // The pattern `right` has tiles 8 wide whose right half is green. `below` takes its content
    // from it and turns it by 90 degrees, so there the lower half of each tile is green. `half`
    // counts in shares of the area that it fills.
    const QByteArray definitions
        = "<style>.w rect{fill:url(#right)}</style><defs>"
          "<pattern id='right' width='8' height='8' patternUnits='userSpaceOnUse'><rect x='4' width='4' height='8' fill='#0f0'/></pattern>"
          "<pattern id='below' href='#right' patternTransform='rotate(90)'/>"
          "<pattern id='half' width='1' height='1' patternContentUnits='objectBoundingBox'><rect width='.5' height='1' fill='#0f0'/></pattern>"
          "<symbol id='bed' viewBox='0 0 2 4'><rect width='2' height='2' fill='#0f0'/></symbol>"
          "<g id='wall'><rect width='8' height='8' fill='url(#right)'/></g></defs>";
    // Points are in units of the drawing. For example (14, 2) lies at 6 within its tile and is
    // green, while (10, 2) lies at 2 and is empty. The bed of 2 by 4 in a place of 16 by 8 is
    // drawn at twice its size, 4 wide and centred, so it covers x from 6 to 10. In the last case
    // the inner drawing must cut off what lies left of x = 8.
    const struct {
        QByteArray content;
        QPoint green, empty;
    } cases[] = {
        { "<rect width='16' height='16' fill='url(#right)'/>", { 14, 2 }, { 10, 2 } },
        { "<g class='w'><rect width='16' height='16'/></g><rect x='16' width='8' height='8' fill='none'/>", { 14, 2 }, { 22, 2 } },
        { "<g fill='url(#right)' transform='translate(2 0)'><circle cx='8' cy='8' r='8'/></g>", { 8, 8 }, { 4, 8 } },
        { "<path d='M0 0h16v16h-16z' style='fill:url(#below)'/>", { 2, 6 }, { 2, 2 } },
        { "<rect x='4' y='4' width='16' height='8' fill='url(#half)'/>", { 10, 10 }, { 14, 10 } },
        { "<linearGradient id='s'><stop stop-color='#0f0'/></linearGradient><linearGradient id='t' href='#s' gradientTransform='rotate(90)'/>"
          "<rect width='8' height='8' fill='url(#t)'/>", { 4, 4 }, { 12, 4 } },
        { "<linearGradient id='s'><stop stop-color='#0f0'/></linearGradient><linearGradient id='t' href='#s'/><rect width='8' height='8' fill='url(#t)'/>", { 4, 4 }, { 12, 4 } },
        { "<use href='#bed' x='4' y='8' width='4' height='8'/>", { 6, 10 }, { 2, 2 } },
        { "<use href='#bed' width='16' height='8' transform='translate(0 8)'/>", { 8, 10 }, { 3, 10 } }, // in the middle
        { "<use href='#bed' width='8' height='8' preserveAspectRatio='none'/><use href='#wall' x='8'/>", { 14, 2 }, { 10, 2 } },
        { "<svg x='8' y='8' width='8' height='8' viewBox='0 0 4 4'><rect x='-4' width='6' height='4' fill='#0f0'/></svg>", { 10, 10 }, { 6, 10 } },
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='24' height='24'>" + definitions + c.content + "</svg>");
        ImagePainter painter(96, 96);
        picture.render(&painter, QRectF(0, 0, 96, 96));
        // The drawing of 24 units is painted on 96 pixels, hence the factor of 4.
        EXPECT_EQ(0xFF00FF00u, painter.image().pixel(c.green * 4)) << c.content.toStdString();
        EXPECT_EQ(0u, painter.image().pixel(c.empty * 4)) << c.content.toStdString();
    }
}

TEST(VariantImage, drawingsThatGrowWithoutEndAreCutShort)
{
    QByteArray content = "<g id='a0'><rect width='10' height='10'/></g>";
    // Each group shows the one before it twice, so the last one alone stands for 2 to the power of
    // 39 squares, from a few kilobytes of text.
    for (int i = 1; i < 40; ++i) {
        const QByteArray use = "<use href='#a" + QByteArray::number(i - 1) + "'/>";
        content += "<g id='a" + QByteArray::number(i) + "'>" + use + use + "</g>";
    }
    // A long part counts so often that a number of 32 bits would begin anew.
    const QByteArray longPart = "<rect id='a' width='10' height='10' class='" + QByteArray(1 << 20, 'x') + "'/>" + QByteArray("<use href='#a'/>").repeated(5000);
    for (const QByteArray &drawn : { content, longPart }) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='10' height='10'>" + drawn + "</svg>");
        // clock() measures the processor time of this process, not the time on the wall, so a busy
        // machine doesn't make the test fail. Cutting short must not mean showing nothing: the
        // square has to be there.
        const clock_t begin = clock();
        EXPECT_EQ(0xFF000000u, picture.toImage({ 10, 10 }).pixel(5, 5));
        EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 5);
    }
}

TEST(VariantImage, linesThatCrossEachOtherWithoutEndAreSeenInTime)
{
    for (const auto &[points, look] : { std::pair { 20000, "stroke-width='3'" }, std::pair { 600000, "fill='none' stroke-width='5'" } }) {
        QByteArray way;
        for (int i = 0; i < points; ++i)
            way += ' ' + QByteArray::number(i * 7919LL % 100) + ' ' + QByteArray::number(i * 6857LL % 100);
        const VariantImage picture = VariantImage::fromRawData(
            QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='100' height='100'><polyline stroke='black' ") + look + " points='" + way + "'/></svg>");
        const clock_t begin = clock();
        EXPECT_EQ(0xFF000000u, picture.toImage({ 1000, 1000 }).pixel(500, 500)) << look;
        EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 5) << look;
    }
}

TEST(VariantImage, partsOfTextsStandWhereTheyBelong)
{
    // Told by the area that holds all ink.
    const struct {
        const char *text;
        QRectF ink;
    } cases[] = {
        { "<text y='40'><tspan x='10' y='40'>HH</tspan><tspan x='10' y='80'>HH</tspan></text>", { 12, 25, 26, 55 } },
        { "<text x='10' y='40'>H<tspan dy='40'>H</tspan></text>", { 12, 25, 26, 55 } },
        { "<text x='50' y='40' text-anchor='middle'>H<tspan dy='2em'>H</tspan></text>", { 37, 25, 26, 55 } },
        { "<text x='10' y='40'><tspan style='font-size:50%'>H</tspan></text>", { 11, 32.5, 5.5, 7.5 } },
        { "<style>text{font:40px DejaVu Sans}</style><text x='50' y='40' text-anchor='middle'>H</text>", { 39, 11, 22, 29 } },
        { "<text x='10' y='40' font-size='30pt'>H</text>", { 14, 11, 22, 29 } },
        { "<path id='l' d='M40 10v80' fill='none'/><text><textPath href='#l'>HH</textPath></text>", { 40, 12, 15, 26 } }, // downwards
        { "<style>text{fill:none}.s{baseline-shift:-100%;fill:#000}</style><text x='10' y='40'>H<tspan class='s'>H</tspan></text>", { 27, 45, 11, 15 } },
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData(
            QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='100' height='100' font-family='DejaVu Sans' font-size='20'>") + c.text + "</svg>");
        ImagePainter painter(400, 400);
        picture.render(&painter, QRectF(0, 0, 400, 400));
        QRect ink;
        for (int y = 0; y < 400; ++y) {
            for (int x = 0; x < 400; ++x) {
                // Pixels that are covered by less than half don't count, which keeps soft edges
                // from widening the area.
                if (qAlpha(painter.image().pixel(x, y)) > 128)
                    ink |= QRect(x, y, 1, 1);
            }
        }
        // The drawing is painted at four times its size, so dividing by 4 leads back to its units,
        // exact to a quarter.
        EXPECT_NEAR(c.ink.x(), ink.x() / 4.0, 1) << c.text;
        EXPECT_NEAR(c.ink.y(), ink.y() / 4.0, 1) << c.text;
        EXPECT_NEAR(c.ink.width(), ink.width() / 4.0, 1) << c.text;
        EXPECT_NEAR(c.ink.height(), ink.height() / 4.0, 1) << c.text;
    }
}

TEST(VariantImage, manyOutlinedNamesAreSeenInWhateverUnitsTheirMapCounts)
{
    QByteArray names;
    for (int i = 0; i < 200; ++i)
        names += "<text x='0' y='10000'>Amsterdam</text>";
    const VariantImage picture = VariantImage::fromRawData(
        "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 20000 20000' font-size='1000' stroke='#000' stroke-width='900'>" + names + "<text x='0' y='20000'>HHHH</text></svg>");
    // The point lies at about (1500, 19500) in the drawing, on the last text. It is drawn after
    // 200 names with thick outlines, so it is missing if those used up what one drawing may cost.
    // The large units must not make the outlines count for more: a name is only 5 pixels high
    // here.
    EXPECT_EQ(0xFF000000u, picture.toImage({ 100, 100 }).pixel(7, 97));
}

TEST(VariantImage, drawingsShowTheHeadsOfTheirArrows)
{
    // A head of 4 by 4 before its line's end, which leads to the right or down.
    const QByteArray head = "<defs><marker id='m' orient='auto' refX='4' refY='2' markerUnits='userSpaceOnUse'><path d='M0 0L4 2L0 4z' fill='#0f0'/></marker></defs>";
    // The tip of the head is its reference point and sits on the end of the line. A line to x = 18
    // has its head from 14 to 18, so 15 is inside. The curve has no line and no fill, yet its head
    // must be seen. In the last case the line runs to the left, so the head at its start extends
    // to the right, from 18 to 22.
    const struct {
        const char *line;
        QPoint inside;
    } cases[] = {
        { "<line x1='0' y1='10' x2='18' y2='10' stroke='#000' marker-end='url(#m)'/>", { 15, 10 } },
        { "<g style='marker-end:url(#m)'><path d='M10,0v18' stroke='#000'/></g>", { 10, 15 } },
        { "<style>.a{marker-end:url(#m)}</style><path class='a' transform='translate(0 2)' d='M0 2a18 18 0 0118 18' stroke='none' fill='none'/>", { 18, 19 } },
        { "<polyline points='18,10 0,10' marker-start='url(#m)'/>", { 20, 10 } }, // looks the way the line goes
    };
    for (const auto &c : cases) {
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='24' height='24'>" + head + c.line + "</svg>");
        ImagePainter painter(96, 96);
        picture.render(&painter, QRectF(0, 0, 96, 96));
        // The step of one pixel to the right and down avoids the border between two units.
        const QRgb pixel = painter.image().pixel(c.inside * 4 + QPoint(1, 1));
        EXPECT_EQ(0xFF00FF00u, pixel) << c.line;
    }
}

TEST(ImageHeader, noOtherPlugInsAreAskedForAStrangersPicture)
{
    const QByteArray marked = "/* XPM */\nstatic char *x[] = {\n\"1 1 1 1\",\n\"a c #FF0000\",\n\"a\"\n};\n";
    QImage red = QImage::fromData(marked);
    // Shows that the toolkit would open this file by itself. Only then does the refusal below
    // prove that readKnownPicture() keeps to its own formats; the same pixel as a PNG is accepted.
    ASSERT_FALSE(red.isNull()) << "the toolkit finds one by its contents";
    EXPECT_TRUE(zpt::readKnownPicture(marked, 100).isNull());
    QBuffer known;
    ASSERT_TRUE(red.save(&known, "PNG"));
    EXPECT_EQ(QSize(1, 1), zpt::readKnownPicture(known.data(), 100).size());
}

TEST(ImageHeader, whatServicesSendFitsIntoItsRoom)
{
    // The sides keep their ratio: 23000 by 11500 fits into 40 by 40 as 40 by 20. The size that a
    // drawing states must not lead to an image of that size on the way.
    EXPECT_EQ(QSize(40, 20), readSentPicture(R"(<svg xmlns="http://www.w3.org/2000/svg" width="23000" height="11500"/>)", { 40, 40 }).size());
    EXPECT_EQ(QSize(20, 40), readSentPicture(encoded(twoHalves(100, 200), "PNG"), { 40, 40 }).size());
    EXPECT_TRUE(readSentPicture("Hello", { 40, 40 }).isNull());
}

TEST(VariantImage, photosInThousandsOfPassesAreRefused)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer file;
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && image.save(&file, "jpeg"));
    // `pass` begins with the marker FFDA, which starts a scan, and `end` is the marker that closes
    // a JPEG.
    const QByteArray pass = QByteArray::fromHex("FFDA000801010000003F0000"), end = QByteArray::fromHex("FFD9");
    // A segment of 4 bytes behind the start that contains an end marker. Whoever searches for FFD9
    // alone would stop there and miss the scans that follow, so segments have to be skipped by
    // their length.
    const QByteArray whole = QByteArray(file.data()).insert(2, QByteArray::fromHex("FFE10004FFD9")); // a small version has an end of its own
    // The true end is taken off, the scans are added and the end is put back. 20 passes are still
    // accepted, 2000 are not.
    for (const auto &[passes, isGood] : { std::pair(20, true), std::pair(2000, false) })
        EXPECT_EQ(isGood, zpt::VariantImage::fromRawData(whole.left(whole.size() - 2) + pass.repeated(passes) + end).isRaster()) << passes;
}

TEST(VariantImage, smallFilesThatTakeGigabytesOrMinutesAreRefused)
{
    // Builds a JPEG that has hardly more than its header. `kind` is the second byte of the frame
    // marker: C0 is a baseline picture, C2 a progressive one. `side` is used for the height and
    // the width.
    const auto photo = [](const char *kind, const char *side) {
        return QByteArray::fromHex(QByteArray("FFD8FF") + kind + "001108" + side + side + "03012200021100031100" + "FFDA000C03010002110311003F00" + "FFD9");
    };
    const struct {
        const char *kind, *side;
        bool isGood;
    } photos[] = { { "C0", "4E20", true }, { "C2", "0800", true }, { "C2", "4E20", false } };
    // 4E20 is 20000. A baseline picture can be decoded row by row, so this size is allowed. A
    // progressive one has to keep the coefficients of the whole picture until its last pass, so
    // only the small one of 2048 is allowed.
    for (const auto &[kind, side, isGood] : photos)
        EXPECT_EQ(isGood, readImageHeader(photo(kind, side)).kind == ImageHeader::Kind::Raster) << kind << side;
    for (const int count : { 100, 30000 }) {
        QByteArray attributes;
        for (int i = 0; i < count; ++i)
            attributes += " a" + QByteArray::number(i) + "='1'";
        // With 100 attributes the drawing must be shown, with 30000 it must not. The two sides are
        // to differ because one says "is allowed" and the other "is null".
        EXPECT_NE(count == 100, VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><g" + attributes + "/></svg>").isNull());
    }
    // Takes the baseline photo that was accepted above and changes only the head of its scan, so
    // that it holds one colour instead of three. The others would have to come in later scans, and
    // the whole picture would have to be kept in memory again.
    const QByteArray inTurn = photo("C0", "4E20").replace(QByteArray::fromHex("FFDA000C03010002110311003F00"), QByteArray::fromHex("FFDA0008010100003F00")); // a colour after the other
    EXPECT_EQ(ImageHeader::Kind::Unknown, readImageHeader(inTurn).kind);
    // The directory at offset 8 names offset 8 as the next one, so following it never ends. Its
    // only entry also claims more than four billion values. An empty result says that the file
    // couldn't be cleaned.
    const QByteArray endless = QByteArray::fromHex("49492A0008000000" "0100" "4A016300FFFFFFFF00000000" "08000000"); // pages of an unknown kind
    EXPECT_TRUE(withoutUnseenParts(endless).isEmpty());
}

// A stranger's picture showed words of the presentation that was open beside it.
TEST(VariantImage, whatCutOffPicturesLackIsBlank)
{
    constexpr int Left = 0x5A;
    QVector<QRgb> greys;
    // Entry i is the grey i, so a byte of fresh memory looks the same in a picture with a palette
    // as in one with direct colours.
    for (int i = 0; i < 256; ++i)
        greys.append(qRgb(i, i, i));
    QImage palette(200, 200, QImage::Format_Indexed8), colours(200, 200, QImage::Format_RGB32);
    palette.setColorTable(greys);
    palette.fill(255);
    colours.fill(Qt::white);
    ::mallopt(M_PERTURB, 0xFF ^ Left); // fresh memory holds that
    for (const QByteArray &format : QImageWriter::supportedImageFormats()) {
        for (const QImage &white : { palette, colours, colours.convertToFormat(QImage::Format_Mono), colours.convertToFormat(QImage::Format_ARGB32) }) {
            QBuffer file;
            file.open(QIODevice::WriteOnly);
            if (!QImageWriter(&file, format).write(white))
                continue;
            // Cuts the file to 1/2, 3/4 and 8/9 of its length, so that the damage falls into
            // different parts of it. A picture that can't be read at all has no rows and passes,
            // as it shows nothing.
            for (const int share : { 2, 4, 9 }) {
                QByteArray part = file.data().left(file.data().size() * (share - 1) / share);
                QBuffer buffer(&part);
                const QImage read = FormatReader(&buffer, format).readWhole().convertToFormat(QImage::Format_RGB32);
                for (int y = 0; y < read.height(); y += 7)
                    ASSERT_NE(qRgb(Left, Left, Left), read.pixel(3, y)) << format.constData() << ' ' << white.format() << ' ' << share;
            }
        }
    }
    ::mallopt(M_PERTURB, 0);
}

// A drawing is read once: what was missing then stayed away for good.
TEST(VariantImage, drawingsHaveTheirPhotosHoweverMuchHaste)
{
    QImage photo(64, 64, QImage::Format_RGB32);
    photo.fill(Qt::red);
    // Applies to everything that this thread paints as long as it lives. If it also applied while
    // the drawing is read, the photo inside would count as unknown and be left out.
    const PictureHurry haste(PictureHurry::LeaveOut, [] { });
    const QByteArray svg = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='64' height='64'><image width='64' height='64' xlink:href='data:image/png;base64,"
        + encoded(photo, "PNG").toBase64() + "'/></svg>";
    EXPECT_EQ(0xFFFF0000u, VariantImage::fromRawData(svg).toImage({ 64, 64 }).pixel(32, 32));
}

TEST(VariantImage, croppedPhotosDontKeepWhatWasCutOff)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    QByteArray photo = encoded(image, "JPEG");
    // Two entries of a Photoshop segment: a mark, a number, an empty name, the length and the
    // content. The first holds text about the picture and has to stay. The second holds a small
    // preview, which would still show what was cut off. The explicit sizes are needed because the
    // literals contain zeros.
    const QByteArray author("8BIM\4\4\0\0\0\0\0\4Anna", 16), small("8BIM\4\x0C\0\0\0\0\0\6beyond", 18);
    // The Exif directory has a single entry, the camera maker's own notes. Its 6 bytes stand at
    // offset 26, right behind the header of 8 bytes and the directory of 18.
    const QByteArray camera = QByteArray::fromHex("45786966000049492A0008000000" "0100" "7C92070006000000" "1A000000" "00000000") + "beyond", extension("http://ns.adobe.com/xmp/extension/\0beyond", 41);
    const std::pair<char, QByteArray> notes[] = { { '\xED', QByteArray("Photoshop 3.0\0", 14) + author + small }, { '\xE1', extension }, { '\xE1', camera }, { '\xEB', "JP beyond" } };
    for (const auto &[kind, note] : notes)
        photo.insert(2, '\xFF' + QByteArray(1, kind) + char(0) + char(note.size() + 2) + note);
    const QByteArray seen = withoutUnseenParts(photo);
    EXPECT_TRUE(photo.contains("beyond"));
    EXPECT_FALSE(seen.contains("beyond"));
    EXPECT_TRUE(seen.contains("Anna"));
    EXPECT_EQ(image.size(), QImage::fromData(seen).size());

    // The true length would be 43. No segment can have 0, since the two bytes of the length count
    // too, and 9 ends in the middle of the text. Cleaning such a file must not change what is
    // shown, so the result is compared with what the toolkit makes of the damaged one.
    for (const int length : { 0, 9 }) { // which isn't true
        const QByteArray damaged = QByteArray(seen).insert(2, "\xFF\xE1" + QByteArray(1, 0) + char(length) + extension);
        EXPECT_EQ(QImage::fromData(damaged), VariantImage::fromRawData(withoutUnseenParts(damaged)).toImage()) << length;
    }
}

TEST(VariantImage, photosDoNotTellWhereTheyWereTaken)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer file;
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && image.save(&file, "jpeg"));
    // Entries of an Exif directory. `turned` is the orientation with the value 3. `place` points
    // to the directory of the position at offset 0x26, which is 38: 8 for the header, 2 for the
    // count, 24 for two entries and 4 for the end. `width` points on to offset 0x38, which is 56,
    // where its three fractions of 8 bytes stand, here 24 bytes of readable text.
    const QByteArray turned = "120103000100000003000000", place = "25880400010000002600" "0000", width = "0200" "0500" "03000000" "38000000"; // turned upside down
    const QByteArray notes = QByteArray::fromHex("49492A0008000000" "0200" + turned + place + "00000000" "0100" + width + "00000000") + "52\xC2\xB0" "31'12\" N, at home!!!";
    QByteArray photo = file.data();
    // In this copy the position points to 0xFF38, far behind the end. The text is still in the
    // file, so it must be removed even though no valid entry leads to it.
    const QByteArray damaged = QByteArray(notes).replace(QByteArray::fromHex(width), QByteArray::fromHex("0200" "0500" "03000000" "38FF0000"));
    for (const QByteArray &part : { "Exif" + QByteArray(2, 0) + damaged, "Exif" + QByteArray(2, 0) + notes, QByteArray("http://ns.adobe.com/xap/1.0/\0<x drone:GpsLatitude='at home'/>", 63) })
        photo.insert(2, QByteArray::fromHex("FFE1") + char(0) + char(part.size() + 2) + part);
    const QByteArray seen = withoutUnseenParts(photo);
    EXPECT_TRUE(photo.contains("at home"));
    EXPECT_FALSE(seen.contains("at home"));
    // Both Exif segments keep their orientation, the damaged one too. Without it the photo would
    // be shown upside down.
    EXPECT_EQ(2, seen.count(QByteArray::fromHex(turned)));
    EXPECT_EQ(image.size(), QImage::fromData(seen).size());

    QByteArray drawing = encoded(image, "PNG");
    // 8 bytes of signature and 25 of the header chunk: length, name, 13 bytes of content and
    // checksum. Other chunks may only come after it.
    constexpr int BehindHeader = 33;
    for (const QByteArray &part : { "eXIfExif" + QByteArray(2, 0) + notes, QByteArray("tEXtexif:GPSLatitude\0at home", 28), QByteArray("iTXtXML:com.adobe.xmp\0\0\0\0\0<x exif:GPSLatitude='at home'/>", 57) }) {
        QByteArray checksum(4, 0);
        qToBigEndian(zbase::checksumOf(part), checksum.data());
        // `part` begins with the name of the chunk, which belongs to the checksum but not to the
        // length, hence the 4 that are taken off.
        drawing.insert(BehindHeader, QByteArray(3, 0) + char(part.size() - 4) + part + checksum);
    }
    const QByteArray seenOfDrawing = withoutUnseenParts(drawing);
    EXPECT_EQ(3, drawing.count("at home"));
    EXPECT_FALSE(seenOfDrawing.contains("at home"));
    EXPECT_TRUE(seenOfDrawing.contains(QByteArray::fromHex(turned)));
    EXPECT_EQ(image, QImage::fromData(seenOfDrawing).convertToFormat(image.format()));

    // Puts an escaped line break and a blank into the middle of the encoded photo, as drawings
    // often have them.
    const auto drawingOf = [](const QByteArray &inner) { return "<svg xmlns='http://www.w3.org/2000/svg'><image href='data:image/jpeg;base64," + inner.toBase64().insert(8, "&#10; ") + "'/></svg>"; };
    // A photo that had to be cleaned is encoded anew, without the line break. One that has nothing
    // to hide keeps its text exactly, line break included, as the next check demands.
    EXPECT_EQ(drawingOf(seen).replace("&#10; ", ""), withoutUnseenParts(drawingOf(photo)));
    EXPECT_EQ(drawingOf(seen), withoutUnseenParts(drawingOf(seen)));
    const QByteArray metafile = QByteArray::fromHex("D7CDC69A000000000000100010006000000000005B57") + photo + "next piece", seenMetafile = withoutUnseenParts(metafile);
    EXPECT_FALSE(seenMetafile.contains("at home"));
    // In a metafile nothing may move, since its records are found by their sizes. So the hidden
    // data must be overwritten in place, and what follows stays at the same offset.
    EXPECT_EQ(metafile.indexOf("next piece"), seenMetafile.indexOf("next piece"));
    EXPECT_EQ(QImage::fromData(photo), QImage::fromData(seenMetafile.mid(metafile.indexOf(photo))));

    // The `>` inside the id must not be taken for the end of the tag. Addresses of files, also
    // relative ones, go together with the other attributes that tell of folders or further pages,
    // while `#a` leads into the drawing itself and stays.
    const QByteArray svg = "<svg xmlns='http://www.w3.org/2000/svg' id='a>b'%1><use href='#a'/><title>\xC3\xA9</title></svg>", folder = " inkscape:export-filename=\"/home/anna/divorce/logo.png\" xlink:href='file:///home/anna/divorce/photo.jpg' href=\"../divorce/photo.jpg\" content=\"&lt;mxfile&gt;other pages\"";
    EXPECT_EQ(QByteArray(svg).replace("%1", ""), withoutUnseenParts(QByteArray(svg).replace("%1", folder)));
    // Text that only looks like a link must be left alone, whether it is escaped, follows a tag or
    // stands in CDATA. The apostrophe in the comment must not count as the start of a quoted
    // value, or everything behind it would be misread.
    const QByteArray lesson = QByteArray(svg).replace("%1", "").replace("</svg>", "<!-- Ann's --><text>&lt;a href=\"index.html\"&gt;, not <tspan>a href='b'</tspan> -><![CDATA[<a href='c'>]]></text></svg>");
    EXPECT_EQ(lesson, withoutUnseenParts(lesson)) << "people read that";
}

TEST(VariantImage, smallPicturesDoNotTellWherePeopleHaveTheLargeOnes)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    const auto png = [](const QByteArray &note) {
        QByteArray checksum(4, 0);
        qToBigEndian(zbase::checksumOf(note), checksum.data());
        // A chunk is its length, name, content and checksum. As in the test above, the note starts
        // with the name, which the length leaves out.
        return QByteArray(3, 0) + char(note.size() - 4) + note + checksum;
    };
    const QByteArray list = "<stRef:filePath>/home/anna/divorce/a.psd</stRef:filePath>", jpeg = QByteArray("http://ns.adobe.com/xap/1.0/\0", 29) + list;
    const QByteArray gif("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35);
    // `place` is where the note goes in: 33 is behind the header of a PNG, 2 behind the start of a
    // JPEG, 19 behind the colour table of the GIF (6 + 7 + 6 bytes), and 50 inside the metadata
    // element of the drawing.
    const struct {
        QByteArray plain;
        int place;
        QByteArray note;
    } cases[] = {
        { encoded(image, "PNG"), 33, png(QByteArray("tEXtThumb::URI\0file:///home/anna/divorce/a.png", 46)) },
        { encoded(image, "PNG"), 33, png(QByteArray("tEXtFile\0/home/anna/divorce/a.blend", 35)) },
        { encoded(image, "JPEG"), 2, QByteArray::fromHex("FFE1") + char(0) + char(jpeg.size() + 2) + jpeg },
        { encoded(image, "JPEG"), 2, QByteArray::fromHex("FFFE") + char(0) + char(29) + "C:\\Users\\anna\\divorce\\a.psd" },
        { gif, 19, "!\xFF\x0BXMP DataXMP" + QByteArray(1, char(list.size())) + list + QByteArray(1, 0) },
        { "<svg xmlns='http://www.w3.org/2000/svg'><metadata></metadata></svg>", 50, list },
    };
    for (const auto &one : cases)
        EXPECT_EQ(one.plain, withoutUnseenParts(QByteArray(one.plain).insert(one.place, one.note))) << one.note.constData();
}

// A few kilobytes of them unpack to gigabytes.
TEST(VariantImage, textsPackedBesideAPictureAreNotUnpacked)
{
    for (const int length : { 10, 1000 }) { // short ones aren't packed, but would go on into PDFs
        QImage image = twoHalves(16, 16);
        image.setText(QStringLiteral("Comment"), QString(length, QLatin1Char('a')));
        const QByteArray png = encoded(image, "PNG");
        // Makes sure that the file really carries the text; otherwise its absence below would
        // prove nothing.
        ASSERT_FALSE(QImage::fromData(png).textKeys().isEmpty());
        const QImage shown = VariantImage::fromRawData(png).toImage();
        // Comparing images looks at the pixels and not at the texts, so the texts need the check
        // of their own that follows.
        EXPECT_EQ(shown, image);
        EXPECT_TRUE(shown.textKeys().isEmpty());
    }
}
