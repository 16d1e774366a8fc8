/*
 * Checks painting by its result: small images or PDF files in memory are painted on, then single
 * pixels, the box of covered pixels or the bytes of the file are compared. Lengths on a page are
 * twips, 1440 to the inch, so an image at 96 dpi has 15 of them to a pixel, and the expected
 * numbers follow from that. Painting through a PageDevice happens in an inner block, which ends
 * its painter and then the device before the result is read. The tests of curves and of
 * EdgesInTime need no pixels and look at returned values or the hints of the painter.
 */
#include "core/base/budget.h"
#include "core/paint/hatch.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"

#include <QBuffer>
#include <QGlyphRun>
#include <QPainterPath>
#include <QPdfWriter>
#include <QRawFont>

#include <gtest/gtest.h>

#include <cmath>

using namespace zpt;

namespace {

/// The box of all pixels that are not transparent.
QRect painted(const QImage &image)
{
    // Stays null if nothing is covered. Uniting a null rectangle with another gives that other, so
    // the first pixel found starts the box. Counting from alpha 128 up leaves out the faint rims
    // of smoothed edges.
    QRect box;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (qAlpha(image.pixel(x, y)) > 127)
                box |= QRect(x, y, 1, 1);
    return box;
}

}

TEST(PainterExt, pageUnitsFollowTheDeviceAndZoomStaysInTheWorldTransform)
{
    // The square is 1440 twips or one inch wide, so its pixels are dpi times zoom: 96 * 0.5 = 48,
    // 120 * 2 = 240.
    const struct {
        int dpi;
        double zoom;
        int pixels;
    } cases[] = { { 96, 0.5, 48 }, { 96, 1, 96 }, { 192, 1, 192 }, { 120, 2, 240 } };
    for (const auto &c : cases) {
        ImagePainter painter(400, 400, 1, QImage::Format_ARGB32_Premultiplied, 0, c.dpi, c.dpi);
        painter.scale(c.zoom, c.zoom);
        painter.setupPageCoordinate(1, 0.05);
        // The world transform must hold the zoom alone. If the step from twips to pixels were
        // mixed into it, m11 would be 15 times smaller at 96 dpi.
        EXPECT_DOUBLE_EQ(c.zoom, painter.transform().m11());
        EXPECT_DOUBLE_EQ(c.zoom, painter.worldScale().width());
        painter->fillRect(QRectF(0, 0, 1440, 1440), Qt::red);
        EXPECT_EQ(QRect(0, 0, c.pixels, c.pixels), painted(painter.image())) << c.dpi << ' ' << c.zoom;
    }
}

TEST(PainterExt, resetLeadsToDevicePixelsAndRestoreBack)
{
    ImagePainter painter(100, 100);
    painter.setupPageCoordinate();
    const QTransform before = painter.combinedTransform();
    painter.save();
    painter.resetTransform();
    // After the reset these numbers are pixels; as twips the rectangle would cover just 2 by 3 of
    // them.
    painter->fillRect(10, 20, 30, 40, Qt::black);
    painter.restore();
    EXPECT_EQ(QRect(10, 20, 30, 40), painted(painter.image()));
    EXPECT_EQ(before, painter.combinedTransform());
}

TEST(PainterExt, clipsGradientsPensAndGlyphsLandInPlace)
{
    ImagePainter painter(200, 200);
    painter.setupPageCoordinate();
    painter.setClipRect(QRectF(300, 300, 1500, 1500)); // 20 to 120 pixels
    QLinearGradient gradient(0, 0, 1500, 0);
    gradient.setColorAt(0, Qt::black);
    gradient.setColorAt(1, Qt::white);
    painter->fillRect(QRectF(0, 0, 3000, 3000), gradient);
    EXPECT_EQ(QRect(20, 20, 100, 100), painted(painter.image()));
    // Pixel 50 lies at 750 twips, half way along the gradient of 1500, hence the middle grey.
    EXPECT_NEAR(127, qRed(painter.image().pixel(50, 50)), 4);

    ImagePainter text(200, 100);
    text.setupPageCoordinate();
    QFont font(QStringLiteral("Liberation Sans"));
    font.setPixelSize(600); // 40 pixels on the device
    const QRawFont raw = QRawFont::fromFont(font);
    QGlyphRun run;
    run.setRawFont(raw);
    run.setGlyphIndexes(raw.glyphIndexesForString(QStringLiteral("H")));
    run.setPositions({ QPointF(0, 0) });
    text->drawGlyphRun(QPointF(300, 900), run);
    const QRect letter = painted(text.image());
    // The base line is 900 / 15 = 60, and the last row above it is 59.
    EXPECT_EQ(59, letter.bottom()); // base line at 60
    EXPECT_NEAR(29, letter.height(), 2); // capitals are 0.73 of the size
}

TEST(PainterExt, thinLinesStayOnePixelWideAtEveryZoom)
{
    for (double zoom : { 0.1, 1.0, 3.0 }) {
        ImagePainter painter(100, 100);
        painter.scale(zoom, zoom);
        painter.setupPageCoordinate();
        painter.setRenderHint(QPainter::Antialiasing);
        QPainterPath line;
        // The zoom is divided out, so the line lies at 750 + 3 * zoom twips on the device. That is
        // row 50.02, 50.2 or 50.6 for the three zooms, and thus always within row 50, but not in
        // its middle.
        line.moveTo(0, 750 / zoom + 3);
        line.lineTo(1500 / zoom, 750 / zoom + 3);
        painter.strokePath(line, PainterFactory::hairLinePen(Qt::black), true);
        const QRect box = painted(painter.image());
        EXPECT_EQ(1, box.height()) << zoom;
        EXPECT_EQ(50, box.top()) << zoom;
        // Full black although smoothing is on: a line between two rows would give two grey ones
        // instead.
        EXPECT_EQ(0xFF000000u, painter.image().pixel(30, 50)) << zoom;
        // An absurd width covers all; no arithmetic may fail with it.
        painter.strokePath(line, QPen(Qt::red, 1e10), true);
        EXPECT_EQ(0xFFFF0000u, painter.image().pixel(90, 5)) << zoom;
    }
}

TEST(Hatch, tilesKeepTheirSizeAndPlaceOnTheDevice)
{
    const QImage tile = createPatternImage(HatchVert, Qt::black, Qt::white);
    for (double zoom : { 0.3, 1.0, 2.5 }) {
        ImagePainter painter(64, 16);
        painter.scale(zoom, zoom);
        // Moves the origin of the world, which a tile tied to world units would follow.
        painter.translate(333, 77);
        painter.setupPageCoordinate();
        // The box of the whole image is taken back into world units, so the fill covers all 64 by
        // 16 pixels at each zoom.
        painter->fillRect(
            painter.combinedTransform().inverted().mapRect(QRectF(0, 0, 64, 16)), patternBrush(painter, tile));
        for (int x = 0; x < 64; ++x)
            ASSERT_EQ(x % 8 == 0, qRed(painter.image().pixel(x, 5)) == 0) << zoom << " column " << x;
    }
}

TEST(Hatch, everyNumberOfAFillHasItsOwnPicture)
{
    QVector<QImage> seen;
    for (int style = 0; style < HatchStyleEnd; ++style) {
        const QImage tile = createPatternImage(style, Qt::black, Qt::white);
        // These two numbers have no picture. Null images equal each other, so they are let through
        // the check for repeated pictures below.
        EXPECT_EQ(style == 53 || style == 54, tile.isNull()) << style;
        // The cross and the large grid are the same picture by nature.
        EXPECT_TRUE(style == HatchLgGrid || !seen.contains(tile) || tile.isNull()) << style;
        seen.append(tile);
    }
    EXPECT_TRUE(createPatternImage(-1, Qt::black, Qt::white).isNull());
    EXPECT_TRUE(createPatternImage(56, Qt::black, Qt::white).isNull());
}

TEST(Beziers, runSmoothlyThroughTheirPoints)
{
    // Points 0, 3 and 6 are the given ones, the others are handles. At an inner point a handle is
    // a sixth of the way between its neighbours: (6, 6) / 6 = (1, 1), so (6, 0) gets (5, -1) and
    // (7, 1). At an end it is a sixth of the way to the next point: (1, 0) and (6, 5). So n points
    // give 3n - 2, here 7.
    const QVector<QPointF> expected { { 0, 0 }, { 1, 0 }, { 5, -1 }, { 6, 0 }, { 7, 1 }, { 6, 5 }, { 6, 6 } };
    EXPECT_EQ(expected, convert2Beziers({ { 0, 0 }, { 6, 0 }, { 6, 6 } }));
    EXPECT_EQ(1, convert2Beziers({ { 3, 4 } }).size());
    EXPECT_TRUE(convert2Beziers({}).isEmpty());
}

TEST(PageDevice, thinLinesStaySeenOnDarkPhotosInBlackAndWhite)
{
    QImage paper(100, 100, QImage::Format_RGB32), photo(100, 60, QImage::Format_RGB32);
    paper.fill(Qt::white);
    photo.fill(Qt::black);
    QPainter document(&paper);
    {
        zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
        QPainter painter(&page);
        // The photo begins at row 40, so the line crosses white paper first and then black.
        painter.drawImage(QPointF(0, 40), photo);
        QPainterPath line({ 50, 0 });
        line.lineTo(50, 90);
        painter.strokePath(line, QPen(Qt::white, 2));
    }
    // The white line turns black on the paper (row 20) and on the photo (row 70). There a white
    // rim on both sides, in columns 48 and 52, keeps it visible; column 40 is the photo itself.
    for (const auto &[x, y, grey] : { std::tuple(50, 20, 0), { 50, 70, 0 }, { 48, 70, 255 }, { 52, 70, 255 }, { 40, 70, 0 } })
        EXPECT_EQ(grey, qGray(paper.pixel(x, y))) << x << ' ' << y;
}

/// What a camera sees aslant, on the page of a document and painted at once.
TEST(PageDevice, shapesSeenAslantStayDrawings)
{
    // The third column makes the view a perspective one: points are divided by 0.002x + 0.001y +
    // 1. The corner (100, 80) is divided by 1.28 and lands near (106, 70), so the shapes fit on an
    // image of 150 by 120.
    QTransform camera(1, 0, 0.002, 0.2, 1, 0.001, 20, 10, 1);
    QImage texture(8, 8, QImage::Format_RGB32);
    texture.fill(Qt::green);
    QLinearGradient gradient(0, 0, 100, 0);
    gradient.setColorAt(0, Qt::red);
    gradient.setColorAt(1, Qt::blue);
    const struct {
        const char *name;
        std::function<void(QPainter *)> draw;
        // Whether the PDF may hold an image. What has one colour must stay a path or letters; only
        // the texture and the gradient become pictures.
        bool isPicture;
    } cases[] = {
        { "area", [](QPainter *p) { p->fillRect(QRectF(0, 0, 100, 80), Qt::red); }, false },
        { "line", [](QPainter *p) { p->setPen(QPen(Qt::blue, 12)); p->drawLine(10, 10, 90, 60); }, false },
        { "outline", [](QPainter *p) { p->setPen(QPen(Qt::blue, 8)); p->setBrush(Qt::yellow); p->drawEllipse(10, 10, 80, 60); }, false },
        { "letters", [](QPainter *p) { QFont font; font.setPixelSize(70); p->setFont(font); p->drawText(10, 70, "HI"); }, false },
        { "clipped", [](QPainter *p) { p->setClipRect(QRectF(20, 20, 40, 40)); p->fillRect(QRectF(0, 0, 100, 80), Qt::red); }, false },
        { "photo", [&](QPainter *p) { p->drawImage(QRectF(10, 10, 80, 60), texture); }, true },
        { "colours", [&](QPainter *p) { p->fillRect(QRectF(0, 0, 100, 80), gradient); }, true },
    };
    for (const auto &c : cases) {
        QImage direct(150, 120, QImage::Format_RGB32), paged = direct;
        direct.fill(Qt::white);
        paged.fill(Qt::white);
        // The same steps run on the image, on the page device over an image and on the one over a
        // PDF, so differences come from the device alone.
        const auto draw = [&](QPainter *p) {
            p->setRenderHint(QPainter::Antialiasing);
            p->setTransform(camera);
            c.draw(p);
        };
        QPainter onImage(&direct), document(&paged);
        document.setRenderHint(QPainter::Antialiasing);
        draw(&onImage);
        {
            zpt::PageDevice page(&document);
            QPainter painter(&page);
            draw(&painter);
        }
        int differ = 0, drawn = 0;
        for (int i = 0; i < 150 * 120; ++i) {
            const QColor a = direct.pixelColor(i % 150, i / 150), b = paged.pixelColor(i % 150, i / 150);
            // Counts the pixel once if its three channels together are more than 100 off; the sum
            // is compared before it is added.
            differ += std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) > 100;
            drawn += a != QColor(Qt::white);
        }
        EXPECT_LT(differ, 250) << c.name; // edges are smoothed otherwise
        // Two blank images would agree as well, so something must have been drawn.
        EXPECT_GT(drawn, 500) << c.name;

        QByteArray file;
        QBuffer buffer(&file);
        buffer.open(QIODevice::WriteOnly);
        QPdfWriter writer(&buffer);
        QPainter pdf(&writer);
        {
            zpt::PageDevice page(&pdf);
            QPainter painter(&page);
            draw(&painter);
        }
        // Only now is the file complete, and the bytes can be searched.
        pdf.end();
        EXPECT_EQ(c.isPicture, file.contains("/Subtype /Image")) << c.name;
    }
}

TEST(EdgesInTime, countsWhatCrossesItselfAndNoLongOutline)
{
    // Both outlines have the same number of points, so a plain count could not tell them apart.
    // What differs is that the scribble crosses itself again and again, while the wave runs
    // steadily to the right by a quarter of a pixel.
    constexpr int Points = 4000, Paths = 50;
    QImage image(1000, 1000, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const bool isScribble : { false, true }) {
        QPainterPath path;
        for (int i = 1; i < Points; ++i)
            path.lineTo(isScribble ? QPointF(i * 7919 % 997, i * 6857 % 997) : QPointF(i / 4.0, 20 * std::sin(i / 50.0)));
        Budget budget(1500000);
        const Budget::Use measured(&budget);
        bool isTooMuch = false;
        // Only the answer for the last of the 50 paths is kept: the wave must still be allowed
        // then.
        for (int i = 0; i < Paths; ++i)
            isTooMuch = EdgesInTime(&painter, path).isTooMuch();
        EXPECT_EQ(isScribble, isTooMuch);
    }
}

/// A large poster lost its background and parts of its charts.
TEST(EdgesInTime, filesOfAnySizeHaveNoAreaToFill)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter poster(&file);
    poster.setPageSize(QPageSize(QPageSize::A0));
    QPainter painter(&poster);
    QPainterPath whole;
    whole.addRect(0, 0, poster.width(), poster.height());
    // A tiny budget: the dots of an A0 page exceed it by far, so the test fails if the area of the
    // page is counted.
    Budget budget(1000);
    const Budget::Use use(&budget);
    EXPECT_FALSE(EdgesInTime(&painter, whole).isTooMuch());
}

/// Smooth, a hundred lines from edge to edge take half a second, and five hundred ten.
TEST(EdgesInTime, longLinesAreSmoothAsFarAsTheyAreFew)
{
    QImage image(1000, 1000, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const int lines : { 20, 300 }) {
        QPainterPath path;
        for (int i = 0; i < lines; ++i)
            path.lineTo(i * 1000.0 / lines, i % 2 * 1000);
        // Has a name because it must still exist when the hint is looked at. The lines run in a
        // zigzag between the upper and the lower edge; 20 may stay smooth, 300 may not.
        const EdgesInTime edges(&painter, path);
        EXPECT_EQ(lines == 20, painter.testRenderHint(QPainter::Antialiasing)) << lines;
    }
}
