/*
 * Checks which look a single column or slice shows when it and its series say different things.
 * Each test makes a new chart, changes a series and single points, and asks the layer what is
 * seen.
 */
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"

#include <gtest/gtest.h>

using namespace chart;

// Whoever made a red column half transparent got a green one, and a whole red series for its green one.
TEST(ChartLooks, areThoseOfOneColumnOrOfItsSeries)
{
    const QByteArray shadow = "<a:effectLst><a:outerShdw blurRad=\"40000\" dist=\"20000\"><a:srgbClr val=\"000000\"/></a:outerShdw></a:effectLst>";
    // Three cases: no word on effects, an empty list, and a real shadow. Only the last may count
    // as visible at the end.
    for (const QByteArray &effects : { QByteArray(), QByteArray("<a:effectLst/>"), shadow }) {
        Workbook book;
        KCTChartLayer chart;
        chart.setMarkup(newChart(ColumnClustered, book)->toMarkup());
        chart.edit([&](Node &root) {
            // The series gets its look first, so the element made for point 0 meets a series that
            // already has a fill and effects.
            setFill(*seriesOf(root)[0], "<a:solidFill><a:srgbClr val=\"00FF00\"/></a:solidFill>");
            setEffects(*seriesOf(root)[0], effects);
            setFill(*elementOf(root, { Part::Series, 0, 0 }, true), "<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill>");
            return S_OK;
        });
        // Point -1 names the series as a whole, which must stay green next to its red column.
        const auto colorOf = [&chart](int point) { return chart.fillOf({ Part::Series, 0, point }).color(); };
        EXPECT_EQ(drawing::Color::fromRgb(0xFF0000), colorOf(0)) << effects.constData();
        EXPECT_EQ(drawing::Color::fromRgb(0x00FF00), colorOf(1)) << effects.constData();
        EXPECT_EQ(drawing::Color::fromRgb(0x00FF00), colorOf(-1)) << effects.constData();
        EXPECT_EQ(effects == shadow, chart.effectsOf({ Part::Series, 0, 0 }).hasVisibleEffect());
    }
}

// All slices of a pie became blue.
TEST(ChartLooks, colorsOfSinglePointsStayWhenAllBecomeTransparent)
{
    using drawing::Color;
    for (const ChartType type : { PieFamily, ColumnClustered }) {
        Workbook book;
        KCTChartLayer chart;
        chart.setMarkup(newChart(type, book)->toMarkup());
        chart.setFill({ Part::Series, 0, 1 }, drawing::Fill(Color::fromRgb(0xFF0000)));
        chart.setFill({ Part::Series, 0, 2 }, drawing::Fill(drawing::Fill::No));
        // Nobody set point 3, so its colour is read from the chart, and before the series changes.
        const Color last = chart.fillOf({ Part::Series, 0, 3 }).color();
        Color all = chart.fillOf({ Part::Series, 0 }).color();
        all.setOpacity(0.5);
        chart.setFill({ Part::Series, 0 }, drawing::Fill(all));
        const auto paler = [](Color color) {
            color.setOpacity(0.5);
            return color;
        };
        EXPECT_EQ(all, chart.fillOf({ Part::Series, 0, 0 }).color());
        // Red stays red and takes over just the opacity of 0.5, while a point without a fill stays
        // without.
        EXPECT_EQ(paler(Color::fromRgb(0xFF0000)), chart.fillOf({ Part::Series, 0, 1 }).color());
        EXPECT_EQ(drawing::FillNone, chart.fillOf({ Part::Series, 0, 2 }).type());
        EXPECT_EQ(paler(last), chart.fillOf({ Part::Series, 0, 3 }).color());
    }
}
