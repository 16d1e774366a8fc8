#include "vyn/ui/dialogs/print/print_panel.h"

#include <gtest/gtest.h>

TEST(PrintRange, readsWhatPeopleType)
{
    using Ranges = std::vector<std::pair<int, int>>;
    const struct {
        const char *text;
        Ranges ranges;
    } cases[] = {
        { "3", { { 3, 3 } } },
        { "1-3, 7", { { 1, 3 }, { 7, 7 } } },
        { " 5 - 2 ,", { { 5, 2 } } },
        { "", {} },
        { "one", {} },
        { "1-2-3", {} },
        { "4-", {} },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.ranges, parsePrintRange(QString::fromLatin1(c.text))) << c.text;
}
