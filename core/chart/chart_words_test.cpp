/*
 * Checks what chartInWords tells of new charts whose markup has been changed through edit. The
 * first test compares the words before and after a category is lost. The other two run tables of
 * cases with Numbers::Shown: each takes something off the chart, then looks for one text that must
 * be told and one that must not.
 */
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
        // Only the second series loses its last category. The first still has it, so the words
        // must stay the same.
        Node *names = seriesOf(root)[1]->find("c:cat/c:strRef/c:strCache");
        names->remove(names->all("c:pt").back());
        return S_OK;
    });
    chartInWords(chart, &now);
    EXPECT_EQ(before.toStdString(), now.toStdString());
}

TEST(ChartWords, filesForOthersTellNoNumbersThatNobodySees)
{
    // The same columns tell 3.2 while their value axis is there, and only categories once it is
    // deleted.
    constexpr struct {
        ChartType type;
        bool hasAxis;
        const char *told, *hidden;
    } cases[] = { { ColumnClustered, true, "3.2", "%" }, { ColumnClustered, false, "Category 1", "3.2" }, { ChartType(0xD1000), true, "%", "3.2" },
        { ChartType(0x80000), true, "%", "." } };
    for (const auto &c : cases) {
        Workbook book;
        KCTChartLayer chart;
        chart.setMarkup(newChart(c.type, book)->toMarkup());
        chart.edit([&](Node &root) {
            // Charts without a value axis pass through here unchanged.
            for (Node *axis : root.find("c:chart/c:plotArea")->all("c:valAx"))
                axis->set("c:delete", !c.hasAxis);
            return S_OK;
        });
        QString told;
        chartInWords(chart, &told, Numbers::Shown);
        EXPECT_TRUE(told.contains(c.told) && !told.contains(c.hidden)) << told.toStdString();
    }
}

TEST(ChartWords, filesForOthersNameWhatTheChartNames)
{
    // Letters can be combined: "lt" takes away both legend and title. Then nothing names the
    // points any more, and only shares are left. A hidden "-" is just a sign that the words
    // shouldn't contain.
    const struct {
        ChartType type;
        const char *without, *told, *hidden; ///< without: "l"egend, "t"itle, "a"xes
    } cases[] = {
        { ColumnClustered, "", "Series 1: Category 1", "-" },
        { ColumnClustered, "l", "Category 1", "Series" },
        { ColumnClustered, "a", "Series 1", "Category" },
        { ChartType(0x80000), "", "Shares: Category 1", "-" },
        { ChartType(0x80000), "t", "Category 1", "Shares" },
        { ChartType(0x80000), "lt", "46%; 27%", "Category" },
    };
    for (const auto &c : cases) {
        Workbook book;
        KCTChartLayer chart;
        chart.setMarkup(newChart(c.type, book)->toMarkup());
        chart.edit([&](Node &root) {
            const QByteArray without(c.without);
            Node *whole = root.find("c:chart");
            if (without.contains('l'))
                whole->remove(whole->find("c:legend"));
            if (without.contains('t')) {
                whole->remove(whole->find("c:title"));
                // Without this, an automatic title could take the place of the removed one.
                whole->set("c:autoTitleDeleted", true);
            }
            // Written in every case, so that the axis is also explicitly kept where "a" is
            // missing.
            for (Node *axis : whole->find("c:plotArea")->all("c:catAx"))
                axis->set("c:delete", without.contains('a'));
            return S_OK;
        });
        QString told;
        chartInWords(chart, &told, Numbers::Shown);
        EXPECT_TRUE(told.contains(c.told) && !told.contains(c.hidden)) << c.without << told.toStdString();
    }
}
