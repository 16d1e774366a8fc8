/*
 * Checks the chart layer through its public face: each test hands it markup, parts or cells,
 * changes something and reads back what the chart says then. Most charts lie in a shape of a
 * document that is made with new and given back with decRef. The markup that goes in is often
 * broken on purpose, so that the tree which edit writes back can be compared with it. Two tests
 * run under a budget of 0 and expect complete results all the same. Where edit gets a change of no
 * importance, the test is about what writing the tree back does by itself.
 */
#include "core/chart/chart_layer.h"

#include "core/base/budget.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_switches.h"
#include "core/chart/late_cells.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/theme.h"

#include <gtest/gtest.h>

#include <set>

using namespace chart;

TEST(ChartLayer, otherColoursLeaveTheFontsThatTheChartBrought)
{
    auto &document = *new drawing::TestDocument;
    auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
    Workbook book;
    chart->setMarkup(newChart(ColumnClustered, book)->toMarkup());
    zav::RawParts parts = chart->parts();
    // The added theme brings both colours and fonts, as the test must tell the two apart: the
    // colours are to go, the font "Own" is to stay.
    parts.append({ QStringLiteral("chart#rId1#rId9"), QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/themeOverride"),
        QStringLiteral("application/vnd.openxmlformats-officedocument.themeOverride+xml"),
        zbase::byteSource("<a:themeOverride xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:clrScheme name=\"x\"><a:accent1><a:srgbClr val=\"FF0000\"/></a:accent1></a:clrScheme>"
                          "<a:fontScheme name=\"x\"><a:majorFont><a:latin typeface=\"Own\"/></a:majorFont><a:minorFont><a:latin typeface=\"Own\"/></a:minorFont></a:fontScheme></a:themeOverride>") });
    chart->setParts(parts);
    ASSERT_TRUE(chart->theme() && chart->pageTheme());
    // Makes sure that the chart's own colours were in force before. Without this the equality
    // after setPalette would prove nothing.
    EXPECT_NE(chart->pageTheme()->colorScheme(), chart->theme()->colorScheme());
    // Choosing a set of colours brings the chart back to the page's colour scheme. The checks
    // below expect that the very same scheme object answers, while the minor font still comes from
    // the chart's own theme.
    ASSERT_EQ(S_OK, chart->setPalette(1));
    EXPECT_EQ(chart->pageTheme()->colorScheme(), chart->theme()->colorScheme());
    ASSERT_TRUE(chart->theme()->fontScheme());
    EXPECT_EQ("Own", chart->theme()->fontScheme()->minorFont().latinFont().typeface.toStdString());
    document.decRef();
}

TEST(ChartLayer, readsItsWholeWorkbookInTheMidstOfAChange)
{
    auto &document = *new drawing::TestDocument;
    const auto add = [&] { return adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer); };
    auto *written = add(), *read = add();
    Workbook book;
    written->setMarkup(newChart(ColumnClustered, book)->toMarkup());
    written->setWorkbook(book);
    read->setParts(written->parts());
    // The second chart gets nothing but the raw parts, so its workbook has to be read from bytes.
    // Asking for the markup first makes sure that the parts arrived before the budget is in place.
    ASSERT_FALSE(read->markup().isEmpty());
    // A budget of 0 is in use until the end of the test. Whatever cuts its work short under a
    // budget would do so here, but the workbook has to come back with its cells.
    Budget spent(0);
    const Budget::Use measured(&spent);
    const auto known = read->workbook();
    ASSERT_TRUE(known);
    EXPECT_EQ(book.cell(1, 1).number, known->cell(1, 1).number);
    // Equality alone would also hold if both cells were empty, so the number must differ from 0
    // too.
    EXPECT_NE(0, known->cell(1, 1).number);
    document.decRef();
}

// A few thousand of them took half a minute and a gigabyte when their slide was pasted.
TEST(ChartLayer, whatNoChartHasInSuchNumbersIsLeftOut)
{
    auto &document = *new drawing::TestDocument;
    auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
    // The two amounts pull in opposite directions: 5000 points of one series are plausible and
    // must survive, while 30000 repeated gap widths and axis numbers are not and must be dropped.
    constexpr int Many = 30000, Points = 5000;
    QByteArray values;
    for (int i = 0; i < Points; ++i)
        values += "<c:pt idx=\"" + QByteArray::number(i) + "\"><c:v>7</c:v></c:pt>";
    Workbook book;
    const QByteArray known = newChart(ColumnClustered, book)->toMarkup(), end = "</c:barChart>";
    QByteArray markup = known;
    markup.replace(end, "<c:ser><c:idx val=\"9\"/><c:val><c:numLit><c:ptCount val=\"" + QByteArray::number(Points) + "\"/>" + values + "</c:numLit></c:val></c:ser>"
            + QByteArray("<c:gapWidth/><c:axId val=\"1\"/>").repeated(Many) + end);
    // Guards the setup. If the closing tag had not been found, replace would have changed nothing,
    // and the test would pass without having tried anything.
    ASSERT_GT(markup.size(), known.size() + Many);
    chart->setMarkup(markup);
    // What the lambda removes doesn't matter. The comma expression gives S_OK, so edit takes the
    // tree over and the markup is written anew from it.
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return root.remove("c:clrMapOvr"), S_OK; }));
    EXPECT_EQ(Points, chart->markup().count("<c:v>7</c:v>"));
    EXPECT_GT(2000, chart->markup().count("<c:gapWidth"));
    document.decRef();
}

// Other programs take the names of the first series in the file, and don't know all words of newer ones. Changes found no series without a number.
TEST(ChartLayer, changedChartsSayTheSameEverywhere)
{
    auto &document = *new drawing::TestDocument;
    auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
    // number is the whole index element or an empty text, so that a series can lack it. The
    // label's field says 900, a value that no series has, and its type doesn't suit a bar chart.
    const auto series = [](const char *number, int order, const QByteArray &name) {
        return "<c:ser>" + QByteArray(number) + "<c:order val=\"" + QByteArray::number(order) + "\"/><c:tx><c:strRef><c:strCache><c:v>" + name
            + "</c:v></c:strCache></c:strRef></c:tx><c:dLbls><c:dLbl><c:idx val=\"0\"/><c:tx><c:rich><a:p><a:fld type=\"YVALUE\"><a:t>900</a:t></a:fld></a:p></c:rich></c:tx></c:dLbl></c:dLbls>"
              "<c:val><c:numLit><c:formatCode>0</c:formatCode></c:numLit></c:val></c:ser>";
    };
    // The series stand in the file against their order: "third" has order 2 and comes first,
    // "first" has order 0 and comes last. One has no index and one has -1, so just one brings a
    // usable number.
    chart->setMarkup("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><c:chart><c:plotArea>"
                     "<c:barChart>" + series("", 2, "third") + series("<c:idx val=\"-1\"/>", 1, "second") + series("<c:idx val=\"0\"/>", 0, "first") + "</c:barChart></c:plotArea></c:chart></c:chartSpace>");
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return applyElement(root, 211); }));
    const QByteArray markup = chart->markup();
    // The places in the text show that the series were sorted by their order and not left as they
    // stood.
    EXPECT_LT(markup.indexOf("first"), markup.indexOf("second"));
    EXPECT_LT(markup.indexOf("second"), markup.indexOf("third"));
    EXPECT_FALSE(markup.contains("YVALUE")) << markup.constData();
    EXPECT_TRUE(nameOf(chart->shown(), { Part::Series, 0 }).contains("first")) << "it stands outside of points";
    std::set<int> numbers;
    // A series that still lacked its index would put -1 into the set, and two with the same index
    // would make it smaller. The set 0, 1, 2 rules out both.
    for (const Node *each : seriesOf(chart->shown()))
        numbers.insert(int(each->number("c:idx", -1)));
    EXPECT_EQ((std::set<int> { 0, 1, 2 }), numbers);
    // They take the names of the group whose axes come first.
    chart->setMarkup("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"><c:chart><c:plotArea><c:barChart><c:ser><c:idx val=\"0\"/></c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>"
                     "<c:areaChart><c:ser><c:idx val=\"1\"/></c:ser><c:axId val=\"3\"/><c:axId val=\"4\"/></c:areaChart><c:catAx><c:axId val=\"3\"/></c:catAx><c:valAx><c:axId val=\"4\"/></c:valAx>"
                     "<c:catAx><c:axId val=\"1\"/></c:catAx><c:valAx><c:axId val=\"2\"/></c:valAx></c:plotArea></c:chart></c:chartSpace>");
    // In the plot area the axes 3 and 4 stood before 1 and 2, though the group that uses 1 and 2
    // comes first. After the change the axes must follow the groups.
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return applyElement(root, 211); }));
    EXPECT_LT(chart->markup().indexOf("<c:catAx><c:axId val=\"1\""), chart->markup().indexOf("<c:catAx><c:axId val=\"3\"")) << chart->markup().constData();
    // Labels that aren't seen here.
    const auto label = [](const char *number, const char *rest) { return QByteArray("<c:dLbl><c:idx val=\"") + number + "\"/>" + rest + "</c:dLbl>"; };
    const char *const stranger = "<c:tx><c:rich><a:p><a:r><a:t>900</a:t></a:r></a:p></c:rich></c:tx><c:showVal val=\"1\"/>";
    // Five labels go in: two for point 0, one whose number has a space before it, one that is
    // marked as deleted yet has words, and one directly on the group. Two may be left, and none of
    // the words "900".
    chart->setMarkup("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><c:chart><c:plotArea>"
                     "<c:barChart><c:ser><c:idx val=\"0\"/><c:dLbls>" + label("0", stranger) + label("0", "<c:showVal val=\"1\"/>") + label(" 1", stranger)
        + label("2", (QByteArray("<c:delete val=\"1\"/>") + stranger).constData()) + "</c:dLbls></c:ser><c:dLbls>" + label("0", stranger) + "</c:dLbls></c:barChart></c:plotArea></c:chart></c:chartSpace>");
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return applyElement(root, 211); }));
    EXPECT_FALSE(chart->markup().contains("900")) << chart->markup().constData();
    EXPECT_EQ(2, chart->markup().count("<c:dLbl>")) << chart->markup().constData();
    // They take the size of a bubble for its value, and keep the words of what they don't know.
    QByteArray labels;
    for (const QByteArray type : { "BUBBLESIZE", "VALUE", "XVALUE" })
        labels += "<a:fld type=\"" + type + "\"><a:t>900</a:t></a:fld>";
    // The label belongs to point 1, the second. Its three fields must therefore take 43, 42 and
    // 41, written as the format 0.0 says, and not the 7 that each list has first.
    labels = "<c:dLbl><c:idx val=\"1\"/><c:tx><c:rich><a:p>" + labels + "</a:p></c:rich></c:tx></c:dLbl>";
    const auto literal = [](const QByteArray &name, const QByteArray &second) {
        return '<' + name + "><c:numLit><c:formatCode>0.0</c:formatCode><c:ptCount val=\"2\"/><c:pt idx=\"0\"><c:v>7</c:v></c:pt><c:pt idx=\"1\"><c:v>" + second + "</c:v></c:pt></c:numLit></" + name + '>';
    };
    chart->setMarkup("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><c:chart><c:plotArea>"
                     "<c:bubbleChart><c:ser><c:idx val=\"0\"/><c:dLbls>" + labels + "</c:dLbls>" + literal("c:xVal", "41") + literal("c:yVal", "42") + literal("c:bubbleSize", "43")
        + "</c:ser></c:bubbleChart></c:plotArea></c:chart></c:chartSpace>");
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return applyElement(root, 211); }));
    EXPECT_TRUE(chart->markup().contains("<a:fld type=\"BUBBLESIZE\"><a:t>43.0</a:t></a:fld><a:fld type=\"YVALUE\"><a:t>42.0</a:t></a:fld><a:fld type=\"XVALUE\"><a:t>41.0</a:t></a:fld>")) << chart->markup().constData();
    document.decRef();
}

// Who chose a label for the second series got one on the first, or the program ended. With a number typed in, misplaced cells took the place of all bars.
TEST(ChartLayer, changesGoToWhatPeopleSee)
{
    auto &document = *new drawing::TestDocument;
    // Each case replaces one piece of good markup by a broken one: an index that is missing, taken
    // twice or far too large, a cell range at a wrong place, and lists of coordinates that a
    // column chart doesn't use.
    const struct {
        const char *from, *to;
    } cases[] = {
        { "<c:idx val=\"1\"/><c:order", "<c:order" }, // no number
        { "<c:idx val=\"1\"/><c:order", "<c:idx val=\"0\"/><c:order" }, // that of another one
        { "<c:idx val=\"1\"/><c:order", "<c:idx val=\"20000000\"/><c:order" },
        { "<c:gapWidth", "<c:numRef><c:f>Sheet1!$B$2:$B$5</c:f></c:numRef><c:gapWidth" },
        { "<c:val>", "<c:xVal><c:numRef><c:f>Sheet1!$Z$99</c:f></c:numRef></c:xVal><c:bubbleSize><c:numRef><c:f>Sheet1!$Z$99</c:f></c:numRef></c:bubbleSize><c:val>" },
    };
    for (const auto &c : cases) {
        auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
        Workbook book;
        chart->setMarkup(newChart(ColumnClustered, book)->toMarkup());
        chart->setWorkbook(book);
        QByteArray markup = chart->markup();
        ASSERT_TRUE(markup.contains(c.from)) << markup.constData();
        chart->setMarkup(markup.replace(c.from, c.to));
        // A copy, not a reference: edit makes another source, and the index of the second series
        // is needed while that happens.
        const Series second = chart->source()->groups[0].series[1];
        book.set(QStringLiteral("Sheet1"), 1, 2, 4500);
        // Both changes run within one edit. The new 4500 must reach the second series, and so must
        // the label, which is asked for by the index that the source gave to that series.
        ASSERT_EQ(S_OK, chart->edit([&](Node &root) { return refreshValues(root, book), applyElement(root, 201, { Part::Series, second.index, 0 }); })) << c.to;
        const std::vector<Series> &now = chart->source()->groups[0].series;
        ASSERT_EQ(3u, now.size()) << c.to;
        EXPECT_EQ(4500, now[1].values[0]) << c.to;
        EXPECT_TRUE(now[1].labelAt(0).value && !now[0].labelAt(0).value) << c.to;
        EXPECT_FALSE(chart->markup().contains("$Z$99")) << c.to;
    }
    document.decRef();
}

// Another program showed the title of the second in place of people's.
TEST(ChartLayer, changedChartsHaveOneAxisForEachNumber)
{
    auto &document = *new drawing::TestDocument;
    auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
    Workbook book;
    QByteArray markup = newChart(ColumnClustered, book)->toMarkup();
    const int begin = markup.indexOf("<c:catAx>"), end = markup.indexOf("<c:valAx>");
    ASSERT_LT(0, begin);
    ASSERT_LT(begin, end);
    const QByteArray axis = markup.mid(begin, end - begin);
    // Three copies join the axis: one with the same number, one with a zero put before it, which
    // is the same number in other letters, and one with a 7 before it, which is another. Of four
    // category axes two must be left.
    markup.insert(end, axis + QByteArray(axis).replace("<c:axId val=\"", "<c:axId val=\"0") + QByteArray(axis).replace("<c:axId val=\"", "<c:axId val=\"7"));
    chart->setMarkup(markup);
    ASSERT_EQ(S_OK, chart->edit([](Node &root) { return root.remove("c:clrMapOvr"), S_OK; }));
    EXPECT_EQ(2, chart->markup().count("<c:catAx>")) << chart->markup().constData();
    document.decRef();
}

TEST(ChartLayer, picturesInAHurryLeaveChangedChartsTheirPoints)
{
    Workbook book;
    const std::shared_ptr<const Node> chart = newChart(ColumnClustered, book);
    const auto cells = std::make_shared<const LateCells>(chart, book);
    // Read before the budget is in place, as the measure for the second reading. Under a budget of
    // 0 the same cells have to give the same bytes.
    const QByteArray whole = LateCells::chartOf(cells, {})->read();
    Budget spent(0);
    const Budget::Use measured(&spent);
    EXPECT_EQ(whole, LateCells::chartOf(cells, {})->read());
}
