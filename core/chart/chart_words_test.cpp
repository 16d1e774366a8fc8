#include "core/chart/chart_words.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"

#include <gtest/gtest.h>

using namespace chart;

TEST(ChartWords, pointsWithoutANameHaveThatOfTheFirstSeries)
{
    Workbook book;
    KCTChartLayer chart;
    chart.setMarkup(newChart(ChartType(0xD3000), book)->toMarkup());
    QString before, now;
    chartInWords(chart, &before);
    chart.edit([](Node &root) {
        Node *names = seriesOf(root)[1]->find("c:cat/c:strRef/c:strCache");
        names->remove(names->all("c:pt").back());
        return S_OK;
    });
    chartInWords(chart, &now);
    EXPECT_EQ(before.toStdString(), now.toStdString());
}
