/*
 * Maps simple outlines through TextWarp and checks where they land, by bounding boxes, corners or
 * sampled points. Warps that stretch a line need only the area and a band number. Those that
 * follow a guide are asked for guideLength first, because the width of the line box passed to map
 * stands for the whole length of the guide.
 */
#include "core/drawing/text_warp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace drawing;

TEST(TextWarp, linesLieBetweenTheirGuides)
{
    const QSizeF size(1000, 400);
    QPainterPath line;
    line.addRect(0, 0, 200, 50);
    const QRectF box = line.boundingRect();

    // Without a bend, the 200 by 50 box fills the whole area of 1000 by 400.
    EXPECT_EQ(QRectF(0, 0, 1000, 400), TextWarp(Geometry2D(TextPlain), size).map(line, box, 0).boundingRect());

    const QPainterPath triangle = TextWarp(Geometry2D(TextTriangle), size).map(line, box, 0);
    EXPECT_TRUE(triangle.contains(QPointF(500, 30)));
    EXPECT_FALSE(triangle.contains(QPointF(20, 30))); // low at the sides

    const TextWarp two(Geometry2D(TextDeflateInflate), size);
    ASSERT_EQ(2, two.bandCount());
    EXPECT_LT(two.map(line, box, 0).boundingRect().center().y(), two.map(line, box, 1).boundingRect().center().y());
}

// On posters, the top of a large F showed where its pieces met.
TEST(TextWarp, longStrokesLieWhereManyShortOnesDo)
{
    constexpr double Width = 40000;
    const QRectF line(0, 0, Width, 10000);
    QPainterPath stroke(QPointF(Width * 0.05, 0)), pieces(stroke);
    stroke.lineTo(Width * 0.15, 0);
    for (int i = 1; i <= 5000; ++i)
        pieces.lineTo(Width * (0.05 + i * 0.00002), 0);
    // The stroke runs from x = 2000 to 6000, and its 5000 pieces are 0.8 long. A point on the same
    // curve is thus about 0.4 at most from the end of some piece, so the limit of 0.5 leaves
    // little room for a stroke that cuts a corner.
    for (const PresetShapeType type : { TextWave1, TextInflate, TextCurveUp }) {
        const TextWarp warp(Geometry2D(type), line.size());
        const QPainterPath bent = warp.map(stroke, line, 0), expected = warp.map(pieces, line, 0);
        double furthest = 0;
        for (int i = 0; i <= 200; ++i) {
            const QPointF p = bent.pointAtPercent(i / 200.0);
            double nearest = Width;
            for (int k = 0; k < expected.elementCount(); ++k)
                nearest = std::min(nearest, std::hypot(expected.elementAt(k).x - p.x(), expected.elementAt(k).y - p.y()));
            furthest = std::max(furthest, nearest);
        }
        EXPECT_LT(furthest, 0.5) << type;
    }
}

TEST(TextWarp, lettersStandOnTheCircle)
{
    const TextWarp warp(Geometry2D(TextCircle), { 1000, 1000 });
    ASSERT_TRUE(warp.followsPath());
    EXPECT_NEAR(3141.6, warp.guideLength(0), 5);
    QPainterPath letter;
    letter.addRect(780, -100, 10, 100); // a quarter of the way, which begins at the left
    // The box ends at y = 0, so the letter's foot lies on the guide. A quarter of 3141.6 is 785,
    // the letter's middle, which brings it to the top of the circle at (500, 0) with its head
    // outside.
    const QRectF at = warp.map(letter, { 0, -100, warp.guideLength(0), 100 }, 0).boundingRect();
    EXPECT_NEAR(500, at.center().x(), 3);
    EXPECT_NEAR(0, at.bottom(), 1);
    EXPECT_NEAR(-100, at.top(), 1);
}

TEST(TextWarp, lettersKeepTheirFormWhereAFlatArchBegins)
{
    const TextWarp warp(Geometry2D(TextArchUp), { 1000, 150 });
    const QRectF line(0, -100, warp.guideLength(0), 100);
    QPainterPath letter;
    letter.addRect(0, -80, 60, 80);
    const QPolygonF corners = warp.map(letter, line, 0).toFillPolygon();
    const auto side = [&corners](int i) { return std::hypot(corners[i + 1].x() - corners[i].x(), corners[i + 1].y() - corners[i].y()); };
    // Four corners and the first again, which closes the polygon. Side 0 is the head, 1 the right
    // edge and 2 the foot; head and foot of equal length show that the letter doesn't fan out.
    ASSERT_EQ(5, corners.size());
    EXPECT_NEAR(60, side(0), 6);
    EXPECT_NEAR(80, side(1), 1);
    EXPECT_NEAR(side(0), side(2), 1);
}
