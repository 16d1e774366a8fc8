/*
 * Checks one Direction by itself, without a control or a painter: first the way that snap returns,
 * then the lines that collectLines gives for a box already in place. Most of it starts from the
 * same small row of shapes, to which some tests add one more.
 */
#include "vyn/view/guides/smart_guides.h"

#include <gtest/gtest.h>

using Direction = VynSmartGuides::Direction;

/// Three shapes in a row, the first two 100 apart.
static Direction row()
{
    // The second and third shape are 1000 apart, so their gap is not mistaken for the first. Ways
    // shorter than 20 catch, and places less than 2 apart count as equal.
    Direction direction;
    direction.shapes = { { 1000, 1000, 500, 500 }, { 1600, 1100, 400, 300 }, { 3000, 1000, 600, 500 } };
    direction.slide = { 10000, 8000 };
    direction.reach = 20;
    direction.pixel = 2;
    return direction;
}

TEST(SmartGuides, theNearestReasonToStopWins)
{
    struct Case {
        const char *name;
        QRectF box;
        VynSmartGuides::Moving moving;
        double way; ///< 0: nothing catches
    };
    // Boxes at a height of 3000 face none of the shapes, so they can only be aligned. Those at
    // 1200 lie beside the row, where distances count as well.
    const Case cases[] = {
        { "a side of another shape", { 1015, 3000, 345, 200 }, VynSmartGuides::Whole, -15 },
        { "the other side is nearer", { 1015, 3000, 480, 200 }, VynSmartGuides::Whole, 5 },
        { "the edge of the slide", { 9412, 3000, 600, 200 }, VynSmartGuides::Whole, -12 },
        { "middles, where no side is near", { 1210, 3000, 100, 200 }, VynSmartGuides::Whole, -10 },
        { "too far", { 1521, 3000, 42, 200 }, VynSmartGuides::Whole, 0 },
        { "as far from its neighbour as that one is from the next", { 2110, 1200, 333, 200 }, VynSmartGuides::Whole,
            -10 },
        { "half-way between two", { 2345, 1200, 333, 200 }, VynSmartGuides::Whole, -11.5 },
        { "only the side that is dragged", { 1015, 3000, 345, 200 }, VynSmartGuides::End, 0 },
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_DOUBLE_EQ(row().snap(c.box, c.moving).value_or(0), c.way);
    }
}

TEST(SmartGuides, linesShowWhatIsAlignedAndWhichGapsAreEqual)
{
    VynSmartGuides::Lines lines;
    // The gap of 600 to the third shape gets no line, as no other gap equals it.
    row().collectLines({ 2100, 1000, 300, 300 }, &lines);
    EXPECT_TRUE(lines.aligned.isEmpty());
    ASSERT_EQ(lines.gaps.size(), 2);
    EXPECT_EQ(lines.gaps[0], QLineF(1500, 1250, 1600, 1250));
    EXPECT_EQ(lines.gaps[1], QLineF(2000, 1200, 2100, 1200));

    lines = {};
    row().collectLines({ 1000, 3000, 300, 300 }, &lines);
    ASSERT_EQ(lines.aligned.size(), 1);
    // The overhang of 18 pixels is 36 twips here.
    EXPECT_EQ(lines.aligned[0], QLineF(1000, 1000 - 36, 1000, 3300 + 36));
}

TEST(SmartGuides, farNeighboursCountAsWellAsNearOnes)
{
    Direction direction = row();
    // Below the row, reaching as high as its second shape; its distance from the first one is 500.
    direction.shapes.push_back({ 2000, 1380, 200, 900 });
    // The added shape ends at 2200, and 500 further on is 2700, which is 8 back from 2708.
    EXPECT_DOUBLE_EQ(direction.snap({ 2708, 1300, 111, 900 }, VynSmartGuides::Whole).value_or(0), -8);
    VynSmartGuides::Lines lines;
    direction.collectLines({ 2700, 1300, 111, 900 }, &lines);
    ASSERT_EQ(lines.gaps.size(), 2);
    EXPECT_EQ(lines.gaps[0].length(), 500);
}

TEST(SmartGuides, upwardLinesAreNoNeighboursOfThemselves)
{
    Direction withLine = row();
    withLine.shapes.push_back({ 2500, 1000, 0, 500 });
    VynSmartGuides::Lines lines;
    withLine.collectLines({ 2100, 1000, 300, 300 }, &lines);
    // The line at 2500 is 100 from the box, so the row has four members and three gaps.
    EXPECT_EQ(lines.gaps.size(), 3);
    // Here the box is the line itself. Nothing is compared; the test is that the call comes to an
    // end.
    withLine.collectLines({ 2500, 1000, 0, 500 }, &lines);
}
