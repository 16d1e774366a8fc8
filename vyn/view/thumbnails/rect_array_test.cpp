/*
 * Checks the numbers of KRectArray on one small grid with a closed section in the middle. The
 * first test goes from indexes to places and ranges, the second from points to hits. Margins are
 * 0, so places follow from the row pitch of 10 + 50 + 10 = 70 and the header pitch of 5 + 20 + 5 =
 * 30.
 */
#include "vyn/view/thumbnails/rect_array.h"

#include <gtest/gtest.h>

/// Two columns of items 100 by 50 with gaps of 10, under headers of 20 with gaps of 5. The middle section is closed.
static KRectArray grid()
{
    KRectArray array;
    array.item = { 10, 10, 100, 50 };
    array.below = 10;
    array.columns = 2;
    // Must equal the sum of the section sizes, 3 + 4 + 1, as items are numbered through all
    // sections.
    array.count = 8;
    array.sections = { { 3, true }, { 4, false }, { 1, true } };
    array.header = { 0, 5, 200, 20 };
    return array;
}

TEST(RectArray, closedSectionsKeepTheirNumbersButNoRoom)
{
    const KRectArray array = grid();
    EXPECT_EQ(array.itemRect(2), QRectF(10, 110, 100, 50)); // alone in the second row
    EXPECT_EQ(array.sectionHeaderRect(1), QRectF(0, 175, 200, 20));
    EXPECT_EQ(array.sectionHeaderRect(2), QRectF(0, 205, 200, 20)) << "right below the closed one";
    EXPECT_EQ(array.itemRect(7), QRectF(10, 240, 100, 50));
    // Two columns of 120, and 30 + 140 for the first section, 30 for the closed one, 30 + 70 for
    // the last.
    EXPECT_EQ(array.totalSize(), QSizeF(240, 300));
    EXPECT_FALSE(array.isItemVisible(4));
    EXPECT_EQ(array.visibleRange({ 0, 0, 240, 90 }).end(), 2);
    // Items 3 to 6 reach into this area by their rectangles, but they are hidden and can't begin a
    // range.
    EXPECT_EQ(array.visibleRange({ 0, 200, 240, 100 }).first, 7);

    int row = 0, column = 0;
    array.indexToRowColumn(7, &row, &column);
    EXPECT_EQ(row, 4); // 2 + 2 rows before
}

TEST(RectArray, pointsHitItemsHeadersAndTheGapsBetweenThem)
{
    using R = RectHitResult;
    struct Case {
        const char *name;
        QPointF point;
        int code, index, position;
        bool slide;
    };
    // The cell of item 0 ends at 100 and its rectangle at 90, so y = 95 is still its own, but
    // below it.
    const Case cases[] = {
        { "in the second slide", { 150, 60 }, KRectArray::Found, 1, R::Inside, true },
        { "between two rows, nearer to the upper one", { 60, 95 }, KRectArray::Found, 0, R::Below, true },
        { "right of a short row", { 230, 130 }, KRectArray::Found, 2, R::Right, true },
        { "left of everything", { -50, 60 }, KRectArray::Found, 0, R::Left, true },
        { "header", { 50, 185 }, KRectArray::Found, 1, R::Inside, false },
        { "above a header", { 50, 172 }, KRectArray::Found, 1, R::Above, false },
        { "below all", { 50, 400 }, KRectArray::BelowSections, -1, 0, true },
    };
    const KRectArray array = grid();
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        RectHitResult hit;
        EXPECT_EQ(array.hitTest(c.point, &hit), c.code);
        EXPECT_EQ(hit.index, c.index);
        EXPECT_EQ(hit.position, c.position);
        EXPECT_EQ(hit.isSlide, c.slide);
    }
}
