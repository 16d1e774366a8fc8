/*
 * Compares the grid with a plain check of each place: whatever touches a query, shared edges
 * included, must be in its sorted answer, while further numbers may be there too.
 */
#include "core/base/place_grid.h"

#include <gtest/gtest.h>

#include <random>

TEST(PlaceGrid, findsAllThatTouch)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> at(-5, 5);
    std::exponential_distribution<double> size(2); // some are wider than many cells
    const auto anyPlace = [&] { return QRectF(at(random), at(random), size(random), size(random)); };
    PlaceGrid grid(0.25);
    std::vector<QRectF> all;
    for (int i = 0; i < 300; ++i) {
        // Each tenth place is a point without width or height, which has to be found as well.
        all.push_back(i % 10 ? anyPlace() : QRectF(anyPlace().topLeft(), QSizeF(0, 0)));
        grid.add(all.back());
    }
    for (int i = 0; i < 200; ++i) {
        const QRectF place = anyPlace();
        const std::vector<int> near = grid.near(place);
        EXPECT_TRUE(std::is_sorted(near.begin(), near.end()));
        for (size_t number = 0; number < all.size(); ++number) {
            const QRectF &other = all[number];
            const bool touches = other.left() <= place.right() && place.left() <= other.right() && other.top() <= place.bottom() && place.top() <= other.bottom();
            EXPECT_TRUE(!touches || std::binary_search(near.begin(), near.end(), int(number))) << number;
        }
    }
    // Answers with all numbers would pass the loop above, so here fewer than 150 of 300 may come.
    EXPECT_LT(grid.near({ 0, 0, 0, 0 }).size(), all.size() / 2);
}
