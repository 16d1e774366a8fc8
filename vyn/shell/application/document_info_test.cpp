#include "vyn/shell/application/document_info.h"

#include <gtest/gtest.h>

TEST(DocumentInfo, comesOftenAtFirstAndOnlyWithNews)
{
    DocumentInfoRate rate(1000);
    qint64 now = 1000;
    EXPECT_FALSE(rate.isDue(now + 4));
    EXPECT_FALSE(rate.isDue(now - 100)) << "the clock was set back";
    for (int i = 0; i < 12; ++i)
        EXPECT_TRUE(rate.isDue(now += 5)) << i;
    EXPECT_FALSE(rate.isDue(now + 59));
    EXPECT_TRUE(rate.isDue(now + 60));

    QVector<int> counts(12, 0);
    EXPECT_FALSE(rate.isNews(counts));
    counts[0] = 10;
    EXPECT_FALSE(rate.isNews(counts)) << "roughly the same";
    counts[11] = 1;
    EXPECT_TRUE(rate.isNews(counts));
    EXPECT_FALSE(rate.isNews(counts));
}
