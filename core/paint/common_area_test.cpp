/*
 * Checks each way in which commonArea() can get its result: cuts by upright and turned rectangles,
 * exact intersection, and the coarse cut for outlines that meet too often. Points that lie within
 * the bounds of an outline but outside of it tell an exact result from a coarse one. Where time
 * matters, only the rough extent is asked for.
 */
#include "core/paint/common_area.h"

#include <QTransform>
#include <gtest/gtest.h>

#include <ctime>

TEST(CommonArea, isThatOfBothWhateverIsLeftAfterACut)
{
    constexpr double Long = 10000, Thin = 0.1;
    QPainterPath loops, few, triangle, square;
    // Two loops that cling to the axes: their bounds hold the small rectangle, they themselves
    // don't. The cut at x = 50 leaves only the second, at most 0.1 high, and the one at y = 50
    // leaves nothing.
    loops.cubicTo(0, 0, 0, Long, Thin, 0);
    loops.cubicTo(Long, 0, Long, Thin, Thin, 0);
    few.addRect(50, 50, 10, 10);
    EXPECT_TRUE(zpt::commonArea(loops, few).isEmpty());
    EXPECT_TRUE(zpt::commonArea(few, loops).isEmpty());

    triangle.addPolygon(QVector<QPointF> { { 0, 0 }, { 100, 0 }, { 0, 100 }, { 0, 0 } });
    square.addRect(20, 30, 100, 100);
    for (const QPainterPath &both : { zpt::commonArea(triangle, square), zpt::commonArea(square, triangle) }) {
        EXPECT_EQ(QRectF(20, 30, 50, 50), both.boundingRect());
        // The second point is in the square, but 60 + 70 is more than 100 and so beyond the
        // slanted side.
        EXPECT_TRUE(both.contains(QPointF(30, 40)) && !both.contains(QPointF(60, 70)));
    }
    EXPECT_EQ(QRectF(50, 50, 10, 10), zpt::commonArea(few, square).boundingRect());
}

// A small shape with a picture that doesn't turn with it stopped the window for good.
TEST(CommonArea, scribblesAreCutInTime)
{
    QPainterPath scribble, turned, star;
    for (int i = 0; i < 3000; ++i)
        scribble.lineTo(i * 7919 % 1000, i * 6857 % 997);
    QTransform way;
    way.translate(500, 100);
    way.rotate(30);
    turned.addPolygon(way.map(QPolygonF(QRectF(0, 0, 300, 200))));
    star.addPolygon(QVector<QPointF> { { 500, 100 }, { 600, 600 }, { 100, 300 }, { 900, 300 }, { 400, 600 }, { 500, 100 } });
    const clock_t begin = clock();
    // The first limit is cut exactly by way of its turn. The star gets the coarse cut, so the
    // check allows whatever lies within its bounds.
    for (const QPainterPath &limit : { turned, star }) {
        const QRectF both = zpt::commonArea(scribble, limit).boundingRect();
        EXPECT_TRUE(limit.boundingRect().adjusted(-1, -1, 1, 1).contains(both) && both.width() > 100);
    }
    QPainterPath down, across;
    // 1600 long edges each way cross about 2.5 million times, far above the 50000 allowed for so
    // few lines.
    for (int i = 0; i < 800; ++i) {
        down.addRect(i * 10, 0, 5, 8000);
        across.addRect(0, i * 10, 8000, 5);
    }
    EXPECT_FALSE(zpt::commonArea(down, across).isEmpty());
    QPainterPath bars;
    // These share their upper and lower edges, so it is the level lines along each other that have
    // to be counted.
    for (int i = 0; i < 1000; ++i)
        bars.addRect(i, 200, 500 + i, 100);
    EXPECT_FALSE(zpt::commonArea(bars, star).isEmpty());
    EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 5);
    QPainterPath square;
    square.addRect(0, 0, 1000, 1000);
    EXPECT_EQ(turned.boundingRect(), zpt::commonArea(square, turned).boundingRect());
    // Within the bounds of the turned rectangle, but left of its slanted side.
    EXPECT_FALSE(zpt::commonArea(square, turned).contains(QPointF(480, 110)));
}

TEST(CommonArea, wordsAreCutExactly)
{
    QPainterPath words, star, tongue;
    constexpr int Side = 100, Letters = 70; // in a row
    for (int i = 0; i < Letters * Letters; ++i)
        words.addRect(i % Letters * Side, i / Letters * Side, Side / 2, Side / 2);
    star.addPolygon(QVector<QPointF> { { 3500, 0 }, { 5000, 7000 }, { 0, 2500 }, { 7000, 2500 }, { 2000, 7000 }, { 3500, 0 } });
    for (const QPainterPath &both : { zpt::commonArea(words, star), zpt::commonArea(star, words) }) {
        EXPECT_TRUE(both.contains(QPointF(3525, 1025)));
        EXPECT_FALSE(both.contains(QPointF(3575, 1075))) << "beside the letters";
        // The star's bounds begin at (0,0), so a coarse cut would have kept this letter.
        EXPECT_FALSE(both.contains(QPointF(25, 25))) << "beside the star";
    }
    // Five elements at the corners of a rectangle, but three belong to a curve. Whoever only
    // counts points takes it for one, and (5,95) would be inside.
    tongue.lineTo(200, 0);
    tongue.cubicTo(200, 100, 0, 100, 0, 0);
    QPainterPath square;
    square.addRect(0, 0, 200, 100);
    EXPECT_FALSE(zpt::commonArea(star.translated(-3000, -1000), tongue).contains(QPointF(5, 95)));
    EXPECT_FALSE(zpt::commonArea(tongue, square).contains(QPointF(5, 95)));
}

TEST(CommonArea, slantedHatchingsAreCutToRoundForms)
{
    constexpr int Stripes = 200, Side = 1000;
    QPainterPath hatching, disc;
    // The boxes of these parallel stripes overlap far more than 50000 times, though the stripes
    // never touch. If boxes alone counted, the cut would be coarse.
    for (int i = -Stripes; i < Stripes; ++i) {
        const double step = double(Side) / Stripes, x = i * step;
        hatching.addPolygon(QPolygonF({ { x, 0 }, { x + step / 2, 0 }, { x + step / 2 + Side, Side }, { x + Side, Side }, { x, 0 } }));
    }
    disc.addEllipse(QRectF(100, 100, 800, 800));
    // Inside the disc's bounds, but even the nearest corner (145,145) is about 502 from the
    // centre, with a radius of 400.
    EXPECT_FALSE(zpt::commonArea(hatching, disc).intersects(QRectF(105, 105, 40, 40)));
}
