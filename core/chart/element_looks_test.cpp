#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"

#include <gtest/gtest.h>

using namespace chart;

// Whoever made a red column half transparent got a green one, and a whole red series for its green one.
TEST(ChartLooks, areThoseOfOneColumnOrOfItsSeries)
{
    const QByteArray shadow = "<a:effectLst><a:outerShdw blurRad=\"40000\" dist=\"20000\"><a:srgbClr val=\"000000\"/></a:outerShdw></a:effectLst>";
    for (const QByteArray &effects : { QByteArray(), QByteArray("<a:effectLst/>"), shadow }) {
        Workbook book;
        KCTChartLayer chart;
        chart.setMarkup(newChart(ColumnClustered, book)->toMarkup());
        chart.edit([&](Node &root) {
            setFill(*seriesOf(root)[0], "<a:solidFill><a:srgbClr val=\"00FF00\"/></a:solidFill>");
            setEffects(*seriesOf(root)[0], effects);
            setFill(*elementOf(root, { Part::Series, 0, 0 }, true), "<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill>");
            return S_OK;
        });
        const auto colorOf = [&chart](int point) { return chart.fillOf({ Part::Series, 0, point }).color(); };
        EXPECT_EQ(drawing::Color::fromRgb(0xFF0000), colorOf(0)) << effects.constData();
        EXPECT_EQ(drawing::Color::fromRgb(0x00FF00), colorOf(1)) << effects.constData();
        EXPECT_EQ(drawing::Color::fromRgb(0x00FF00), colorOf(-1)) << effects.constData();
        EXPECT_EQ(effects == shadow, chart.effectsOf({ Part::Series, 0, 0 }).hasVisibleEffect());
    }
}
