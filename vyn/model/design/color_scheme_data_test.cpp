/*
 * Checks by one scheme how eight colours become twelve, and where the derived accents are cut or
 * change their formula.
 */
#include "vyn/model/design/color_scheme_data.h"

#include <gtest/gtest.h>

TEST(ColorSchemeData, oldSchemesGetFurtherAccents)
{
    const uint32_t eight[] = { 0xFFFFFF, 0x000000, 0x808080, 0x111111, 0x1E1D00, 0x336699, 0x0000FF, 0x800080 };
    const std::array<uint32_t, 12> theme = themeColorsOf(eight);
    EXPECT_EQ(0x000000u, theme[0]);
    EXPECT_EQ(0xFFFFFFu, theme[1]);
    EXPECT_EQ(0x1E1D00u, theme[4]);
    EXPECT_EQ(0xFFFFFFu, theme[6] & 0xFFFFFF);
    EXPECT_EQ(0x000000u, theme[7] & 0xFFFFFF);
    // 0x1E is 30 and goes through the curve, 0x1D takes the fixed 170; both end as 0xAA.
    EXPECT_EQ(0xAAAAAAu, theme[8] & 0xFFFFFF);
    EXPECT_EQ(0x2D5B89u, theme[9] & 0xFFFFFF);
    EXPECT_EQ(0x800080u, theme[11]);
}
