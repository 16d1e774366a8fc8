/*
 * Paints on the vector devices, then checks the bytes of the file or the pixels that come back
 * when VariantImage reads and renders it. For the round trip, paintSample() draws the same shapes
 * on a plain QImage, which serves as the yardstick. The first test feeds handwritten SVG to the
 * reader alone.
 */
#include "core/paint/vector_file.h"

#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"

#include <QPainterPath>

#include <gtest/gtest.h>

#include <malloc.h>

using namespace zpt;

/// Something of everything: curves, lines, clipped, half clear and shaded shapes, a turned picture.
static void paintSample(QPainter *p, bool clips)
{
    p->setRenderHint(QPainter::Antialiasing);
    p->setPen(Qt::NoPen);
    p->setBrush(QColor(200, 30, 30));
    p->drawEllipse(20, 20, 120, 80);
    QPainterPath ring;
    ring.addRect(160, 20, 100, 100);
    ring.addRect(190, 50, 40, 40);
    p->fillPath(ring, QColor(0, 90, 200));
    p->setPen(QPen(Qt::darkGreen, 12, Qt::SolidLine, Qt::RoundCap));
    p->drawLine(30, 140, 250, 180);
    p->setPen(Qt::NoPen);
    QLinearGradient shade(300, 0, 400, 0);
    shade.setColorAt(0, Qt::yellow);
    shade.setColorAt(1, Qt::black);
    p->fillRect(QRect(300, 20, 100, 60), shade);
    p->setOpacity(0.5);
    p->fillRect(QRect(280, 60, 60, 80), Qt::magenta);
    p->fillRect(QRect(160, 215, 130, 75), Qt::black);
    p->fillRect(QRect(170, 225, 110, 55), Qt::white);
    p->setOpacity(1);
    p->save();
    // Both ways show the same blue square of 50 by 50, cut out of a larger one or filled directly,
    // so one expected picture serves readers with and without clips.
    if (clips)
        p->setClipRect(QRect(300, 160, 50, 50));
    p->fillRect(clips ? QRect(250, 150, 200, 200) : QRect(300, 160, 50, 50), Qt::blue);
    p->restore();
    QImage tile(20, 20, QImage::Format_RGB32);
    tile.fill(Qt::cyan);
    p->translate(80, 200);
    p->rotate(30);
    p->drawImage(QRect(0, 0, 60, 40), tile);
}

TEST(VectorFile, clipsAndTheLikeAreNotPaintedThemselves)
{
    for (const char *element : { "clipPath", "mask", "pattern", "marker" }) {
        const QByteArray name(element);
        // The inner rectangle names no fill, so it would cover the green one in black, the
        // default, if it were painted where it stands.
        const VariantImage picture = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='20' height='20'><rect width='20' height='20' "
                                                               "fill='#00ff00'/><" + name + " id='a'><rect width='20' height='20'/></" + name + "><g/></svg>");
        EXPECT_EQ(QColor(Qt::green), picture.toImage().pixelColor(10, 10)) << element;
    }
}

TEST(VectorFile, keepsClipsInPlaceWhateverLiesInThem)
{
    const QByteArray file = vectorFile("svg", { 200, 100 }, [](QPaintDevice *device) {
        QPainter p(device);
        p.setClipRect(QRect(10, 20, 80, 40));
        QConicalGradient turn(50, 40, 0);
        turn.setColorAt(1, Qt::red);
        // The clip was set before this and stays at 10, 20 with 80 by 40 dots. Doubled, the
        // gradient's rectangle fills exactly that, and the next one runs from 20, 20 to 40, 40
        // inside it. Both share one clip definition.
        p.scale(2, 2);
        p.fillRect(QRect(5, 10, 40, 20), turn); // becomes pixels
        p.setPen(QPen(QBrush(Qt::NoBrush), 1)); // as letters in drawings have it
        p.setBrush(Qt::black);
        p.drawRect(QRect(10, 10, 10, 10));
    });
    EXPECT_EQ(1, file.count("<clipPath")) << file.constData();
    EXPECT_EQ(1, file.count("<image"));
    EXPECT_EQ(0, file.count("stroke="));
}

TEST(VectorFile, flatPicturesTakeAFractionOfTheirPixels)
{
    QImage flat(301, 40, QImage::Format_RGB32); // wider than the longest run, and no whole words
    flat.fill(Qt::red);
    QPainter(&flat).fillRect(7, 5, 50, 9, Qt::blue);
    const QByteArray file = vectorFile("wmf", flat.size(), [&](QPaintDevice *device) { QPainter(device).drawImage(0, 0, flat); });
    EXPECT_LT(file.size(), 1000);
    ImagePainter seen(flat.width(), flat.height());
    ASSERT_EQ(S_OK, VariantImage::fromRawData(file).render(&seen, QRectF(QPointF(), flat.size())));
    // Blue spans 7 to 56 across and 5 to 13 down, so the third and fourth points are blue, and the
    // last, three rows below, is red again.
    for (const QPoint &place : { QPoint(1, 1), QPoint(298, 38), QPoint(10, 7), QPoint(54, 12), QPoint(54, 16) })
        EXPECT_EQ(flat.pixel(place), seen.image().convertToFormat(QImage::Format_RGB32).pixel(place)) << place.x() << ' ' << place.y();
}

// Its lines are longer than what they show.
TEST(VectorFile, holdsNothingElseThatWasInMemory)
{
    // With three bytes a pixel, a bitmap row of three holds 9 bytes and is padded to 12. Leftovers
    // could hide in the other three.
    QImage noise(3, 300, QImage::Format_RGB32); // more colours than a palette has
    for (int i = 0; i < 900; ++i)
        noise.setPixel(i % 3, i / 3, qRgb(i, i / 4, i * 7));
    QByteArray files[2];
    for (int i = 0; i < 2; ++i) {
        // glibc fills fresh blocks with a pattern made from this value. It differs between the
        // runs, so bytes that nobody wrote would differ in the files.
        mallopt(M_PERTURB, 0x55 + i);
        files[i] = vectorFile("wmf", noise.size(), [&](QPaintDevice *device) { QPainter(device).drawImage(0, 0, noise); });
    }
    // The setting holds for the whole process, so later tests need it switched off.
    mallopt(M_PERTURB, 0);
    EXPECT_EQ(files[0], files[1]);
}

TEST(VectorFile, programsThatBlendWronglyFindHalfClearPicturesInComments)
{
    const auto painted = [](const QColor &color) {
        return vectorFile("emf", { 90, 60 }, [&](QPaintDevice *device) { QPainter(device).fillRect(QRect(10, 20, 30, 30), color); });
    };
    EXPECT_FALSE(painted(Qt::red).contains("EMF+")) << "plain ones need none";
    const QByteArray file = painted(QColor(255, 0, 0, 102));
    constexpr int Head = 108, Name = 12;
    EXPECT_EQ(Head + Name, file.indexOf("EMF+")) << "the first record says that comments count";
    const QImage picture = QImage::fromData(file.mid(file.indexOf("\x89PNG")));
    ASSERT_FALSE(picture.isNull());
    // Inside the shape only if the picture is cut to its 30 by 30 dots: on the whole page, 15, 15
    // lies above it and is clear. Red must be 255 still, not multiplied by alpha.
    EXPECT_EQ(QColor(255, 0, 0, 102), picture.pixelColor(15, 15));
}

TEST(VectorFile, comesBackAsItWasPainted)
{
    const QSize size(450, 300);
    QImage expected(size, QImage::Format_RGB32);
    expected.fill(Qt::white);
    QPainter painter(&expected);
    paintSample(&painter, true);
    painter.end();
    // White on white changes no pixel, so the expected picture also fits the case that draws this
    // 260 times first.
    QImage below(size, QImage::Format_RGB32);
    below.fill(Qt::white);
    constexpr int TooMany = 260; // then all that follows becomes one picture
    const struct {
        const char *format;
        int pictures;
    } cases[] = { { "svg", 0 }, { "emf", 0 }, { "wmf", 0 }, { "emf", TooMany } };
    for (const auto &[format, pictures] : cases) {
        const bool svg = !qstrcmp(format, "svg");
        const QByteArray file = vectorFile(format, size, [&, count = pictures](QPaintDevice *device) {
            QPainter p(device);
            for (int i = 0; i < count; ++i)
                p.drawImage(0, 0, below);
            paintSample(&p, !svg); // what shows SVG files here knows no clips
        });
        const VariantImage picture = VariantImage::fromRawData(file);
        ASSERT_EQ(VariantImage::State::Good, picture.state()) << format;
        EXPECT_NEAR(450 / 192.0, picture.widthIn(LengthUnit::Inch), 0.02) << format;
        ImagePainter seen(size.width(), size.height());
        seen->fillRect(QRect(QPoint(), size), Qt::white);
        ASSERT_EQ(S_OK, picture.render(&seen, QRectF(QPointF(), size))) << format;
        double difference = 0;
        for (int y = 0; y < size.height(); ++y) {
            for (int x = 0; x < size.width(); ++x) {
                const QRgb a = expected.pixel(x, y), b = seen.image().pixel(x, y);
                difference += std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b));
            }
        }
        // The mean per channel, out of 255. It leaves room for edges that are smoothed
        // differently, but a missing blue square alone would make 2500 * 510 / 405000, about 3.1,
        // and fail.
        EXPECT_LT(difference / (3.0 * size.width() * size.height()), 1.5) << format;
    }
    EXPECT_TRUE(vectorFile("png", size, [](QPaintDevice *) { }).isEmpty());
}
