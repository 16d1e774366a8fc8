#include "core/paint/common_area.h"

#include <gtest/gtest.h>

TEST(CommonArea, isThatOfBothWhateverIsLeftAfterACut)
{
    constexpr double Long = 10000, Thin = 0.1;
    QPainterPath loops, few, triangle, square;
    loops.cubicTo(0, 0, 0, Long, Thin, 0);
    loops.cubicTo(Long, 0, Long, Thin, Thin, 0);
    few.addRect(50, 50, 10, 10);
    EXPECT_TRUE(zpt::commonArea(loops, few).isEmpty());
    EXPECT_TRUE(zpt::commonArea(few, loops).isEmpty());

    triangle.addPolygon(QVector<QPointF> { { 0, 0 }, { 100, 0 }, { 0, 100 }, { 0, 0 } });
    square.addRect(20, 30, 100, 100);
    for (const QPainterPath &both : { zpt::commonArea(triangle, square), zpt::commonArea(square, triangle) }) {
        EXPECT_EQ(QRectF(20, 30, 50, 50), both.boundingRect());
        EXPECT_TRUE(both.contains(QPointF(30, 40)) && !both.contains(QPointF(60, 70)));
    }
    EXPECT_EQ(QRectF(50, 50, 10, 10), zpt::commonArea(few, square).boundingRect());
}
