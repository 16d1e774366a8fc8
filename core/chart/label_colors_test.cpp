/*
 * Checks that what partsWithLabelColors works out for other programs gets into the saved chart,
 * and that it is gone again once the parts are read back. A test edits a chart, keeps its markup,
 * saves through that function and looks into the saved chart with elementOf. Then a second layer
 * takes the saved parts with setParts, is told noteAsRead, and must show the markup from before
 * the save. The cases cover text colours, a ground behind wide words, moved labels and number
 * formats.
 */
#include "core/chart/label_colors.h"

#include "core/chart/chart_edit.h"

#include <gtest/gtest.h>

using namespace chart;

// Gives the content of the first part whose name ends in "/chart", or an empty array when there is
// none.
static QByteArray chartIn(const zav::RawParts &parts)
{
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.name.endsWith(QLatin1String("/chart")))
            return part.bytes->read();
    }
    return {};
}

TEST(ChartLabelColors, standInFilesAndAreFoundAnewWhenTheyComeBack)
{
    Workbook book;
    KCTChartLayer chart;
    chart.setMarkup(newChart(ChartType(0xD3000), book)->toMarkup());
    // Makes an edit that paints the first series in the given colour but its point 1 in F0F0F0, so
    // one series holds both a dark and a pale ground. The inner lambda keeps just the pointer,
    // which works because the callers pass literals.
    const auto colorSeries = [](const char *first) {
        return [first](Node &root) {
            setLabels(root, -1, "ctr");
            setFill(*seriesOf(root)[0], "<a:solidFill><a:srgbClr val=\"" + QByteArray(first) + "\"/></a:solidFill>");
            setFill(*elementOf(root, { Part::Series, 0, 1 }, true), "<a:solidFill><a:srgbClr val=\"F0F0F0\"/></a:solidFill>");
            return S_OK;
        };
    };
    chart.edit(colorSeries("202060"));
    const QByteArray before = chart.markup();
    const zav::RawParts saved = partsWithLabelColors(chart.parts(), &chart);
    const auto file = Node::parse(chartIn(saved));
    // A point may have a label of its own or share the one of its series, so the second is asked
    // when the first is missing. Empty means that the label names no text colour.
    const auto colorOf = [&file](int point) {
        const Node *label = elementOf(*file, { Part::Labels, 0, point }), *words = label ? label : elementOf(*file, { Part::Labels, 0 });
        const Node *format = words->find("c:txPr/a:p/a:pPr/a:defRPr/a:solidFill");
        return format ? format->toFragment() : QByteArray();
    };
    EXPECT_TRUE(colorOf(0).contains("FFFFFF")) << chartIn(saved).constData();
    // A missing colour would also pass as "not white", so emptiness is ruled out first.
    EXPECT_FALSE(colorOf(1).isEmpty() || colorOf(1).contains("FFFFFF")) << "a single pale bar among dark ones";

    KCTChartLayer opened;
    opened.setParts(saved);
    opened.noteAsRead();
    // Equal markup means that the colours added for the file did not become part of the chart.
    EXPECT_EQ(before, opened.markup());
    // Now both grounds are pale. White kept from the first save would show up in the second one
    // here.
    opened.edit(colorSeries("E0E0E0"));
    EXPECT_FALSE(chartIn(partsWithLabelColors(opened.parts(), &opened)).contains("FFFFFF")) << "nothing dark is left in this series";
}

TEST(ChartLabelColors, wordsWiderThanTheirColumnGetAGround)
{
    Workbook book;
    KCTChartLayer chart;
    chart.setMarkup(newChart(ChartType(0xD3000), book)->toMarkup());
    const auto color = [](const char *fill) {
        return [fill](Node &root) {
            setLabels(root, -1, "ctr");
            // Series and category names next to the value make the words wide enough to stick out
            // of the column.
            elementOf(root, { Part::Labels, 0 })->set("c:showSerName", true);
            elementOf(root, { Part::Labels, 0 })->set("c:showCatName", true);
            setFill(*seriesOf(root)[0], "<a:solidFill><a:srgbClr val=\"" + QByteArray(fill) + "\"/></a:solidFill>");
            return S_OK;
        };
    };
    chart.edit(color("202060"));
    const QByteArray before = chart.markup();
    const zav::RawParts saved = partsWithLabelColors(chart.parts(), &chart);
    const auto file = Node::parse(chartIn(saved));
    const Node *label = elementOf(*file, { Part::Labels, 0, 0 });
    ASSERT_TRUE(label);
    EXPECT_TRUE(label->find("c:spPr/a:solidFill")) << "white ends would vanish beside the column";
    // With a ground behind them the words must not be white, though the column itself is as dark
    // as in the test above.
    EXPECT_FALSE(label->find("c:txPr")->toFragment().contains("FFFFFF"));

    KCTChartLayer opened;
    opened.setParts(saved);
    opened.noteAsRead();
    EXPECT_EQ(before, opened.markup());
}

TEST(ChartLabelColors, labelsBesideTheirBarsStandThereInOtherPrograms)
{
    Workbook book;
    KCTChartLayer chart;
    chart.setMarkup(newChart(ChartType(0xD1000), book)->toMarkup());
    chart.edit([](Node &root) {
        setLabels(root, -1, "inEnd");
        // The third series starts with 0.1 against 4 for its other points, so its first bar is too
        // short to hold a label at its inner end.
        setNumbers(*seriesOf(root)[2]->find("c:val"), { 0.1, 4, 4, 4 });
        return S_OK;
    });
    const QByteArray before = chart.markup();
    const zav::RawParts saved = partsWithLabelColors(chart.parts(), &chart);
    const auto file = Node::parse(chartIn(saved));
    const Node *label = elementOf(*file, { Part::Labels, 2, 0 });
    ASSERT_TRUE(label && label->find("c:layout/c:manualLayout")) << "it would hide the one below";
    // The label may move to either side, hence the absolute value. A missing c:x reads as 0 and
    // fails too.
    EXPECT_GT(std::abs(label->find("c:layout/c:manualLayout")->number("c:x")), 0.02);

    KCTChartLayer opened;
    opened.setParts(saved);
    opened.noteAsRead();
    EXPECT_EQ(before, opened.markup());
}

TEST(ChartLabelColors, valuesKeepTheirOwnFormatsInOtherPrograms)
{
    Workbook book;
    KCTChartLayer chart;
    const auto root = newChart(ColumnClustered, book);
    const char *const typed[] = { "9.1%", "0.45%", "12.5%", "0:45" };
    for (int i = 0; i < 4; ++i)
        book.type(book.sheetNames().first(), i + 1, 1, QLatin1String(typed[i]));
    // Typing changes the workbook alone; this brings the new values into the chart's markup before
    // it is handed to the layer.
    refreshValues(*root, book);
    setLabels(*root, -1, "outEnd");
    chart.setMarkup(root->toMarkup());
    chart.edit([](Node &) { return S_OK; });
    const QByteArray before = chart.markup();
    const zav::RawParts saved = partsWithLabelColors(chart.parts(), &chart);
    const auto file = Node::parse(chartIn(saved));
    const auto formatOf = [&file](int point) {
        const Node *label = elementOf(*file, { Part::Labels, 0, point }), *format = label ? label->find("c:numFmt") : nullptr;
        return format ? format->attribute("formatCode") : QString();
    };
    // 9.1% needs no format of its own, while 0.45% needs two decimals and 0:45 is a time. A label
    // without c:numFmt gives a null string, which equals QString().
    EXPECT_EQ(QString(), formatOf(0));
    EXPECT_EQ(QStringLiteral("0.00%"), formatOf(1));
    EXPECT_EQ(QStringLiteral("[h]:mm"), formatOf(3));

    KCTChartLayer opened;
    opened.setParts(saved);
    opened.noteAsRead();
    EXPECT_EQ(before, opened.markup());
}
