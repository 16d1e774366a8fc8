/*
 * Builds small charts from the examples of newChart, changes them through the editing functions,
 * and compares what the markup, the cells or the drawn scene say afterwards. In most tests a
 * Workbook and the root Node travel together: cells are typed into the workbook, and
 * refreshValues, setSource or chooseSource carries them into the markup. What people would see is
 * checked by turning the root into markup and reading that again with read, and in some tests by
 * making a scene of it. Steps within a test usually build on one another, so their order counts.
 * Rows and columns count from 0 in calls but from 1 in formulas: cell (1, 1) is B2.
 */
#include "core/chart/chart_edit.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_switches.h"
#include "core/chart/chart_theme.h"
#include "core/chart/palette.h"
#include "core/chart/trendline.h"
#include "core/drawing/theme.h"

#include <QSet>

#include <limits>
#include <numeric>

#include <gtest/gtest.h>

using namespace chart;

// Goes through the markup rather than the nodes, so it sees what a reader of the saved chart would
// get. The pointers lead into source, which has to live until the values are copied. The examples
// of a column chart give 12 numbers: four of the first series, then four of the second and four of
// the third.
static std::vector<double> allValues(const Node &root)
{
    std::vector<double> values;
    const Source source = read(root.toMarkup());
    std::vector<const Series *> all;
    for (const Group &group : source.groups) {
        for (const Series &series : group.series)
            all.push_back(&series);
    }
    // Groups hold their series apart, so without sorting a chart with columns and a line would
    // list its values group by group. The order of the series makes results comparable before and
    // after a series moves to another group.
    std::sort(all.begin(), all.end(), [](const Series *a, const Series *b) { return a->order < b->order; });
    for (const Series *series : all)
        values.insert(values.end(), series->values.begin(), series->values.end());
    return values;
}

// Takes each offered kind through the whole way: examples, recognition by typeOf, markup, reading
// and drawing. A kind passes when the scene has at least one item of a series. High-low lines
// count too, because a stock chart may draw these in place of series.
TEST(ChartEdit, everyKindIsMadeKnownAgainAndShown)
{
    for (const ChartKind &kind : chartKinds()) {
        if (!kind.offered)
            continue;
        // A fresh workbook for each kind, since newChart writes its examples into it and the next
        // kind must not meet cells of the one before.
        Workbook book;
        const auto root = newChart(kind.type, book);
        // Combined kinds are told apart by their series alone.
        EXPECT_EQ(familyOf(kind.type) == Combination ? Combination : kind.type, typeOf(*root)) << kind.name;
        bool isShown = false;
        const Scene scene = makeScene(read(root->toMarkup()), { 8000, 6000 });
        for (const SceneItem &item : scene.items)
            isShown |= item.of.part == Part::Series || item.of.part == Part::HighLowLines;
        EXPECT_TRUE(isShown) << kind.name;
    }
}

TEST(ChartEdit, legendsOfStockChartsShowTheSignOfTheClose)
{
    Workbook book;
    const auto root = newChart(ChartType(0x50000), book);
    // Counts the drawn pieces of legend entries by series. The comparison adds 0 or 1, and asking
    // for a series without any creates a 0, so signs[0] may be read even when the first series has
    // no sign. Index 2 is the third series, the close.
    std::map<int, int> signs;
    for (const SceneItem &item : makeScene(read(root->toMarkup()), { 8000, 6000 }).items)
        signs[item.of.series] += item.of.part == Part::LegendEntry;
    EXPECT_GT(signs[2], signs[0]) << "highs and lows are the ends of lines";
}

TEST(ChartEdit, axesOfTimesHaveRoundStepsUntilSomebodyChoosesOne)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    // Types one text into all 12 value cells, lets the chart follow, and answers the step of the
    // value axis in seconds, or 0 when the axis has none of its own. Steps are stored as parts of
    // a day: 900 seconds are 900 / 86400, which is no exact binary fraction, hence the rounding.
    const auto stepAfter = [&, sheet = book.sheetNames().first()](const char *text) {
        // The copy has to be taken before the cells change, because followTimes compares the chart
        // before with the chart after. followFormats comes before it, so that the formats are
        // those of the new values.
        const auto before = root->clone();
        for (int row = 1; row <= 4; ++row) {
            for (int column = 1; column <= 3; ++column)
                book.type(sheet, row, column, QLatin1String(text));
        }
        refreshValues(*root, book);
        followFormats(*root);
        followTimes(*before, *root);
        const Node *axis = root->find("c:chart/c:plotArea/c:valAx");
        return axis->find("c:majorUnit") ? std::round(axis->number("c:majorUnit") * 86400) : 0;
    };
    // The three calls build on one chart. Times of about an hour give steps of 15 minutes, plain
    // numbers take the step away again, and times below two minutes give steps of 30 seconds.
    EXPECT_EQ(900, stepAfter("1:03:10"));
    EXPECT_EQ(0, stepAfter("7"));
    EXPECT_EQ(30, stepAfter("1:43.02"));
    // Somebody chooses a step here: 1/1440 of a day is one minute. It differs from the 30 seconds
    // that the chart found itself, so it must outlast the next times, although 2:03:59 would suit
    // a longer one.
    root->find("c:chart/c:plotArea/c:valAx")->set("c:majorUnit", 1 / 1440.0);
    EXPECT_EQ(60, stepAfter("2:03:59"));
    EXPECT_EQ("0.00", sharedFormat(QStringLiteral("0.00\" s\""), QStringLiteral("0.00\" m\""), {})) << "both on one axis";
}

// One chart goes through all kinds in turn, also those that are not offered, so a loss in any step
// shows in each later one. The values are compared with those of the start, not with those of the
// kind before.
TEST(ChartEdit, valuesAndNamesSurviveEveryChangeOfType)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const std::vector<double> values = allValues(*root);
    ASSERT_EQ(12u, values.size());
    setTitle(*root->make("c:chart"), QStringLiteral("Sales & more"));
    for (const ChartKind &kind : chartKinds()) {
        changeType(*root, kind.type);
        EXPECT_EQ(values, allValues(*root)) << kind.name;
        // Axes come in pairs that know each other, or not at all.
        for (const Node *group : groupsOf(*root)) {
            // At least two rather than exactly two, because charts with depth may have a third
            // axis for the series. Kinds without axes must not keep a pair of ids, and each id has
            // to lead to an axis that exists.
            const auto ids = group->all("c:axId");
            EXPECT_EQ(hasAxes(kind.element), ids.size() >= 2) << kind.name;
            // The ids are read by way of double, which holds whole numbers up to 2^53 exactly, so
            // large ids of 32 bits come through unharmed.
            for (const Node *id : ids)
                EXPECT_TRUE(findAxis(*root, int64_t(id->attribute("val").toDouble()))) << kind.name;
        }
    }
    EXPECT_EQ(QStringLiteral("Sales & more"), plainText(root->find("c:chart/c:title/c:tx/c:rich/a:p")->toFragment()));
}

// Follows one chart through typing, a wider range and an exchange of rows and columns. The first
// part needs only refreshValues, as the formulas stay. The second needs setSource, because a new
// column is in no formula yet.
TEST(ChartEdit, followsItsCells)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    bool inColumns = false;
    Range range = sourceRange(*root, &inColumns);
    EXPECT_EQ(QStringLiteral("Sheet1!$A$1:$D$5"), range.toFormula());
    EXPECT_TRUE(inColumns);

    // These fill the first series, B1 to B5: a name, a plain number, a share, an error and a word.
    // Neither the error nor the word may become 0, as that would draw a point that nobody typed,
    // so both read as NaN.
    book.type(sheet, 1, 1, QStringLiteral("77"));
    book.type(sheet, 2, 1, QStringLiteral("12.5%"));
    book.type(sheet, 0, 1, QStringLiteral("North"));
    book.type(sheet, 3, 1, QStringLiteral("#N/A"));
    book.type(sheet, 4, 1, QStringLiteral("none"));
    refreshValues(*root, book);
    Source source = read(root->toMarkup());
    EXPECT_EQ(77, source.groups[0].series[0].values[0]);
    EXPECT_TRUE(std::isnan(source.groups[0].series[0].values[2])) << "no point";
    EXPECT_TRUE(std::isnan(source.groups[0].series[0].values[3])) << "nobody read a 0";
    EXPECT_EQ(QStringLiteral("North"), source.groups[0].series[0].name);
    // Formats belong to single points: 77 keeps General, while 12.5% brings "0.0%" with it. The
    // format of one cell must not spread to the rest of the series.
    EXPECT_EQ(QStringLiteral("General"), source.groups[0].series[0].formatAt(0));
    EXPECT_EQ(QStringLiteral("0.0%"), source.groups[0].series[0].formatAt(1));

    // What is typed decides the format that the whole series shows. Thousands separators in two of
    // four cells are enough for "#,##0", while one decimal here and none there leaves General.
    const struct {
        const char *const typed[4], *format;
    } columns[] = { { { "0", "4,200", "350", "1,220" }, "#,##0" }, { { "83.5", "86.0", "84.2", "88" }, "General" } };
    for (const auto &column : columns) {
        // Typing can give cells a format, so the second column of texts would start with the
        // "#,##0" of the first one unless it were set back.
        book.setFormat({ sheet, 1, 2, 4, 2 }, QStringLiteral("General"));
        for (int i = 0; i < 4; ++i)
            book.type(sheet, i + 1, 2, QLatin1String(column.typed[i]));
        refreshValues(*root, book);
        EXPECT_EQ(QLatin1String(column.format), seriesOf(*root)[1]->find("c:val/c:numRef/c:numCache/c:formatCode")->text());
    }

    // With column E the table has four columns and four rows of values, so there are four series
    // both before and after the exchange. The count alone proves nothing then, which is why the
    // first category and the first value are checked: North, once a series, is now a category.
    ++range.right;
    book.type(sheet, 0, 4, QStringLiteral("New"));
    setSource(*root, book, range, true);
    EXPECT_EQ(4u, seriesOf(*root).size());
    ASSERT_TRUE(switchRowsAndColumns(*root, book));
    source = read(root->toMarkup());
    ASSERT_EQ(4u, source.groups[0].series.size());
    EXPECT_EQ(QStringLiteral("North"), source.groups[0].series[0].categories[0]);
    EXPECT_EQ(77, source.groups[0].series[0].values[0]);
    EXPECT_EQ(range, sourceRange(*root, &inColumns));
    EXPECT_FALSE(inColumns);
}

// Days are numbers in their cells, so the first column could pass for amounts and become a series
// of its own. Both directions are tried, with weeks going down the sheet and then across it.
TEST(ChartEdit, datesNameTheirAmounts)
{
    for (const bool inColumns : { true, false }) {
        Workbook book;
        const auto root = newChart(ColumnClustered, book);
        const QString sheet = book.sheetNames().first();
        // Takes week and region and swaps them for the second round, so the rest of the test can
        // fill the table without regard to its direction.
        const auto set = [&](int week, int region, const auto &value) { book.set(sheet, inColumns ? week : region, inColumns ? region : week, value); };
        set(0, 0, QStringLiteral("Week"));
        for (int region = 1; region < 3; ++region)
            set(0, region, QStringLiteral("Region"));
        for (int week = 1; week < 5; ++week) {
            set(week, 0, 46265.0 + 7 * week);
            for (int region = 1; region < 3; ++region)
                set(week, region, 3.5 * week);
        }
        // The date format is what tells these numbers from amounts. The range leaves out the first
        // cell, which holds a word. Were they taken for amounts, there would be three series
        // rather than two.
        book.setFormat(inColumns ? Range { sheet, 1, 0, 4, 0 } : Range { sheet, 0, 1, 0, 4 }, QStringLiteral("dd.mm.yyyy"));
        setSource(*root, book, inColumns ? Range { sheet, 0, 0, 4, 2 } : Range { sheet, 0, 0, 2, 4 }, inColumns);
        EXPECT_EQ(2u, seriesOf(*root).size()) << inColumns;
        EXPECT_EQ((std::vector<double> { 3.5, 7, 10.5, 14, 3.5, 7, 10.5, 14 }), allValues(*root));
    }
}

// Years above the columns are names, while a 2012 among the amounts stays an amount. The columns
// therefore read 310, 95 and 2012, 98. The kind of number alone doesn't decide; its place counts
// as well.
TEST(ChartEdit, yearsNameTheirAmounts)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    const char *const cells[3][3] = { { "Town", "2028", "2029" }, { "Aach", "310", "2012" }, { "Bern", "95", "98" } };
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            book.type(sheet, row, column, QLatin1String(cells[row][column]));
    }
    setSource(*root, book, { sheet, 0, 0, 2, 2 }, true);
    EXPECT_EQ((std::vector<double> { 310, 95, 2012, 98 }), allValues(*root));
    // Without a workbook, the sheet can only come from the formulas that setSource has just
    // written.
    EXPECT_EQ(sheet, withSheet({}, *root, nullptr).sheet);
}

// Settings of axes outlast a change of type only where they still make sense. A reversed order of
// categories goes when bars become lines but stays when columns do. The logarithm and the end at
// 1000 belong to amounts, so they go when the axis turns to shares.
TEST(ChartEdit, axesSuitTheNewKind)
{
    constexpr ChartType Bars = ChartType(0xB4000), Lines = ChartType(0x32001), Shares = ChartType(0xD1000);
    const struct {
        ChartType from, to;
        const char *order;
        bool hasLogarithm, hasEnd;
    } cases[] = { { Bars, Lines, "minMax", true, true }, { Bars, Bars, "maxMin", true, true }, { ColumnClustered, Lines, "maxMin", true, true },
        { ColumnClustered, Shares, "maxMin", false, false } };
    for (const auto &c : cases) {
        Workbook book;
        const auto root = newChart(c.from, book);
        axisOf(*root, CategoryAxis)->set("c:scaling/c:orientation", "maxMin");
        Node *values = axisOf(*root, ValueAxis);
        values->set("c:scaling/c:logBase", 10);
        values->set("c:scaling/c:max", 1000);
        changeType(*root, c.to);
        // Looked up again, because the axis found before changeType need not be the one that the
        // chart has afterwards.
        values = axisOf(*root, ValueAxis);
        EXPECT_EQ(c.order, axisOf(*root, CategoryAxis)->value("c:scaling/c:orientation").toStdString()) << c.from << " to " << c.to;
        EXPECT_EQ(c.hasLogarithm, bool(values->find("c:scaling/c:logBase"))) << c.to;
        EXPECT_EQ(c.hasEnd, bool(values->find("c:scaling/c:max"))) << c.to;
    }
}

// Custom error bars have a formula of their own, beside those of the series. It has to grow with
// the series, move with inserted columns, and leave the remembered lengths in place when its cells
// are deleted.
TEST(ChartEdit, errorBarsReachAsFarAsTheirCellsSay)
{
    Workbook book;
    const auto root = newChart(ScatterFamily, book);
    const QString sheet = book.sheetNames().first();
    // Only the formula is given, without values: the lengths come from the cells as soon as
    // setSource reads them.
    Node *plus = addErrorBars(*root, *seriesOf(*root).front(), false, "cust", 1)->make("c:plus");
    setNumbers(*plus, {}, QStringLiteral("Sheet1!$C$2:$C$5"));
    for (int row = 1; row < 7; ++row) {
        for (int column = 0; column < 3; ++column)
            book.set(sheet, row, column, row + column * 10);
    }
    // The series grows from four points to six, and C2:C5 must become C2:C7, though column C lies
    // outside the range given here. The cells hold row + 10 * column, so the last one, in row 6
    // and column 2, is 26.
    setSource(*root, book, { sheet, 0, 0, 6, 1 }, true);
    plus = seriesOf(*root).front()->find("c:errBars/c:plus");
    EXPECT_EQ(QStringLiteral("Sheet1!$C$2:$C$7"), plus->find("c:numRef/c:f")->text());
    ASSERT_EQ(6u, plus->find("c:numRef/c:numCache")->all("c:pt").size());
    EXPECT_EQ(QStringLiteral("26"), plus->find("c:numRef/c:numCache")->all("c:pt").back()->find("c:v")->text());
    shiftCells(*root, sheet, 1, 1, false);
    EXPECT_EQ(QStringLiteral("Sheet1!$D$2:$D$7"), plus->find("c:numRef/c:f")->text());
    // The column inserted before moved the lengths to D, which has index 3, so this takes away
    // just their cells. Only the formulas are shifted, not the workbook, and refreshValues must
    // still leave the six remembered lengths alone.
    shiftCells(*root, sheet, 3, -1, false);
    refreshValues(*root, book);
    EXPECT_EQ(6u, read(root->toMarkup()).groups[0].series[0].errorBars[0].plus.size()) << "their column is gone";
}

// Each case goes on from the result of the one before, so their order matters. Names, categories
// and values are all compared, as each has a formula of its own that has to move in step with the
// others.
TEST(ChartEdit, seriesKeepTheirCellsWhenRowsComeAndGo)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    removeSeries(*root, 1); // leaves a column out
    // Lists name, categories and values of each series without sheet and dollar signs. The chart
    // starts as B1 A2:A5 B2:B5 D1 A2:A5 D2:D5, as the series in column C was removed.
    const auto cells = [&root] {
        QStringList all;
        for (const Node *series : seriesOf(*root)) {
            for (const char *data : { "c:tx", "c:cat", "c:val" })
                all.append(cellsOf(*series, data).toFormula().section(QLatin1Char('!'), 1).remove(QLatin1Char('$')));
        }
        return all.join(QLatin1Char(' '));
    };
    // Rows put in directly behind the last one (index 5) or before the first value (index 1) join
    // the series; those above the names only push everything down. With a count below 0, rows go
    // from that index on: at 7 with -4 the range 3 to 9 loses its rows 8 and 9, and the others
    // named lie below it.
    const struct {
        const char *what;
        int at, count;
        const char *now;
    } cases[] = {
        { "behind the last", 5, 2, "B1 A2:A7 B2:B7 D1 A2:A7 D2:D7" },
        { "before the first", 1, 1, "B1 A2:A8 B2:B8 D1 A2:A8 D2:D8" },
        { "above all", 0, 1, "B2 A3:A9 B3:B9 D2 A3:A9 D3:D9" },
        { "far below", 20, 3, "B2 A3:A9 B3:B9 D2 A3:A9 D3:D9" },
        { "some at the end", 7, -4, "B2 A3:A7 B3:B7 D2 A3:A7 D3:D7" },
        { "the one above all", 0, -1, "B1 A2:A6 B2:B6 D1 A2:A6 D2:D6" },
        { "the first", 1, -1, "B1 A2:A5 B2:B5 D1 A2:A5 D2:D5" },
    };
    for (const auto &each : cases) {
        shiftCells(*root, book.sheetNames().first(), each.at, each.count, true);
        EXPECT_EQ(QLatin1String(each.now), cells()) << each.what;
    }
}

// A chart that leaves a column out must not be rebuilt from its whole range, or the missing series
// would come back. takesEachLine tells the two cases apart, and such charts are kept up by
// shiftCells and addLine.
TEST(ChartEdit, seriesInAnOrderOfTheirOwnKeepTheirColumns)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    const Range all = sourceRange(*root);
    EXPECT_TRUE(takesEachLine(*root, book, all, true, { 1, 1 }));
    removeSeries(*root, 1);
    EXPECT_FALSE(takesEachLine(*root, book, all, true, { 1, 1 }));
    // Writes the letter of the name's column directly before the range of the values, so "CC2:C5"
    // means a name in column C and values in C2:C5. A name that stayed behind while its values
    // moved would show at once.
    const auto values = [&root] {
        QStringList cells;
        for (const Node *series : seriesOf(*root))
            cells.append(cellsOf(*series, "c:tx").toFormula().section(QLatin1Char('$'), 1, 1) + cellsOf(*series, "c:val").toFormula().section(QLatin1Char('!'), 1).remove(QLatin1Char('$')));
        return cells.join(QLatin1Char(' '));
    };
    shiftCells(*root, sheet, 1, 1, false);
    EXPECT_EQ(QStringLiteral("CC2:C5 EE2:E5"), values());
    // Takes columns D and E. The second series lost both its name and its values in E, so it goes
    // altogether and leaves no series without cells.
    shiftCells(*root, sheet, 3, -2, false);
    EXPECT_EQ(QStringLiteral("CC2:C5"), values());
    addLine(*root, book, 3, true);
    EXPECT_EQ(QStringLiteral("CC2:C5 DD2:D5"), values());
    EXPECT_EQ(QStringLiteral("Sheet1!$A$2:$A$5"), cellsOf(*seriesOf(*root)[1], "c:cat").toFormula());
}

// Names and grid went with the columns.
TEST(ChartEdit, linesOnSecondAxesKeepNamesAndGridWithoutTheColumns)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    // The third series becomes a line on second axes, while two columns stay on the first ones.
    // The names of the categories and the end of 5000 belong to the first pair, which will vanish
    // together with the columns.
    changeSeriesType(*root, 2, chartTypeFromApi(4), true);
    const QByteArray names = axisOf(*root, CategoryAxis)->find("c:tickLblPos")->toFragment();
    axisOf(*root, ValueAxis)->set("c:scaling/c:max", 5000);
    // Series are removed by their own index, which doesn't change when others go: after 0, the
    // second column is still 1. The second axes have to stay until the last column is gone.
    removeSeries(*root, 0);
    ASSERT_TRUE(axisOf(*root, CategoryAxis, true));
    removeSeries(*root, 1);
    EXPECT_FALSE(axisOf(*root, CategoryAxis, true) || axisOf(*root, ValueAxis, true));
    // What were the second axes are the first ones now, and must look and stand like such: visible
    // names, a grid, amounts on the left, and a crossing at zero. The end of 5000 doesn't come
    // along, as it was chosen for the amounts of the columns.
    const Node *along = axisOf(*root, CategoryAxis), *values = axisOf(*root, ValueAxis);
    ASSERT_TRUE(along && values);
    EXPECT_FALSE(along->flag("c:delete"));
    EXPECT_EQ(names, along->find("c:tickLblPos")->toFragment());
    EXPECT_TRUE(values->find("c:majorGridlines"));
    EXPECT_EQ("l", values->value("c:axPos"));
    EXPECT_EQ("autoZero", values->value("c:crosses"));
    EXPECT_FALSE(values->find("c:scaling/c:max")) << "that of the columns";
    EXPECT_EQ(values->value("c:axId"), along->value("c:crossAx"));
}

TEST(ChartEdit, yearsAreCategoriesAndSoAreTheirMonths)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    const char *const lines[][3] = { { "Year", "Month", "Visitors" }, { "2021", "May", "70" }, { "2022", "June", "75" }, { "2023", "July", "62" } };
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column)
            book.type(sheet, row, column, QLatin1String(lines[row][column]));
    }
    // The counts are given: one row of names and two columns of categories. Years are numbers, and
    // the caller says here that they are no amounts. Both columns become levels of the categories,
    // and one series is left, Visitors.
    setSource(*root, book, { sheet, 0, 0, 3, 2 }, true, { 1, 2 });
    ASSERT_EQ(1u, seriesOf(*root).size());
    EXPECT_EQ(QStringLiteral("Sheet1!$A$2:$B$4"), cellsOf(*seriesOf(*root)[0], "c:cat").toFormula());
    EXPECT_EQ(2u, seriesOf(*root)[0]->find("c:cat/c:multiLvlStrRef/c:multiLvlStrCache")->all("c:lvl").size());
    const QByteArray before = seriesOf(*root)[0]->find("c:cat")->toFragment();
    // Switched, the two levels join to a single name such as "2022 June". Switching back must
    // split them again into the very same markup, so no level gets lost in between.
    EXPECT_TRUE(switchRowsAndColumns(*root, book));
    EXPECT_EQ(QStringLiteral("2022 June"), read(root->toMarkup()).groups[0].series[1].name);
    EXPECT_TRUE(switchRowsAndColumns(*root, book));
    ASSERT_EQ(1u, seriesOf(*root).size());
    EXPECT_EQ(before, seriesOf(*root)[0]->find("c:cat")->toFragment()) << "back as it was";
    // The range begins where the old one did, so the two columns of categories are kept without
    // being counted again; only the row of 2023 goes.
    chooseSource(*root, book, { sheet, 0, 0, 2, 2 });
    ASSERT_EQ(1u, seriesOf(*root).size());
    EXPECT_EQ(QStringLiteral("Sheet1!$A$2:$B$3"), cellsOf(*seriesOf(*root)[0], "c:cat").toFormula()) << "one row less";
    // Without the months, the amounts lie directly beside the years. No counts are given this
    // time, so the years must be known as categories by the look of the cells.
    book.shift(sheet, 1, -1, false);
    setSource(*root, book, { sheet, 0, 0, 3, 1 }, true);
    ASSERT_EQ(1u, seriesOf(*root).size());
    EXPECT_EQ(QStringLiteral("Sheet1!$A$2:$A$4"), cellsOf(*seriesOf(*root)[0], "c:cat").toFormula());
}

// Hidden rows and columns change roles when the table is switched. With category 3 and series 1
// hidden, the four rows become series of which three are shown, and category 1 is hidden. The
// second switch brings back two of three series and hides category 3 again.
TEST(ChartEdit, whatIsHiddenStaysSoWithRowsAndColumnsSwitched)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    ASSERT_TRUE(setHiddenCategories(*root, book, { 3 }));
    ASSERT_TRUE(setSeriesFiltered(*root, 1, true));
    for (const auto &[shown, hidden] : { std::pair(size_t(3), 1), std::pair(size_t(2), 3) }) {
        ASSERT_TRUE(switchRowsAndColumns(*root, book));
        EXPECT_EQ(shown, seriesOf(*root).size());
        EXPECT_EQ(std::set<int>({ hidden }), hiddenCategories(*root));
    }
}

// The filter counted them: 1, 2, 3.
TEST(ChartEdit, categoriesKeepTheirNamesWithoutTheirFile)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    EXPECT_EQ(categoryNames(*root, &book), categoryNames(*root, nullptr));
    // A hidden category keeps its place in the list of names. With the second one hidden, the
    // third name must still be found at index 2, even when the chart alone has to supply it.
    ASSERT_TRUE(setHiddenCategories(*root, book, { 1 }));
    EXPECT_EQ(categoryNames(*root, &book)[2], categoryNames(*root, nullptr)[2]);
}

// Tables that people paste have names on both sides, on one side or in two columns. Each case
// gives the table and the names, categories and values that must come of it.
TEST(ChartEdit, aTableTakesThePlaceOfTheExamples)
{
    // A first row that already holds an amount is no row of names, as with "Anna\t7". One row of
    // three amounts becomes one series, not three of a single point. With two columns of labels,
    // the inner one gives the categories. For bubbles, the first amounts are places, so they come
    // back as categories.
    const struct {
        const char *table;
        const char *names, *categories;
        std::vector<double> values;
        ChartType type = ColumnClustered;
    } cases[] = {
        { "Who\tScore\nAnna\t7\nBen\t9", "Score", "Anna Ben", { 7, 9 } },
        { "Anna\t7\nBen\t9\nCara\t8", "", "Anna Ben Cara", { 7, 9, 8 } },
        { "Where\t2025\t2026\nNorth\t1\t2\nSouth\t3\t4", "2025 2026", "North South", { 1, 3, 2, 4 } },
        { "\tRate\n2025\t12%\n2026\t8%", "Rate", "2025 2026", { 0.12, 0.08 } },
        { "\tJan\tFeb\tMar\nRain\t49\t36\t47", "Rain", "Jan Feb Mar", { 49, 36, 47 } },
        { "Year\tQuarter\tMotor\n2025\tQ1\t7\n\tQ2\t9", "Motor", "Q1 Q2", { 7, 9 } },
        { "Where\tIncome\tRent\tPeople\nNorth\t31\t9\t12\nSouth\t35\t10\t15", "Rent", "31 35", { 9, 10 }, BubbleFamily },
    };
    for (const auto &c : cases) {
        Workbook book;
        const auto root = newChart(c.type, book);
        const QString sheet = book.sheetNames().first();
        EXPECT_TRUE(holdsExamples(*root, book));
        // A copy is changed, so the examples in the first workbook stay whole. A single other
        // value, in B2, is enough for the chart to hold more than examples.
        Workbook typed = book;
        typed.set(sheet, 1, 1, 99);
        EXPECT_FALSE(holdsExamples(*root, typed));
        book.clear(sheet);
        const QStringList lines = QString::fromLatin1(c.table).split(QLatin1Char('\n'));
        for (int row = 0; row < lines.size(); ++row) {
            // A line that starts with a tab gives an empty first text, so the corner of the table
            // stays empty and the other cells keep their columns.
            const QStringList cells = lines[row].split(QLatin1Char('\t'));
            for (int column = 0; column < cells.size(); ++column)
                book.type(sheet, row, column, cells[column]);
        }
        const Range table { sheet, 0, 0, book.rowCount() - 1, book.columnCount() - 1 };
        replaceExamples(*root, book, table);
        QStringList names;
        const Source source = read(root->toMarkup());
        for (const Series &series : source.groups[0].series)
            names.append(series.name);
        EXPECT_EQ(QLatin1String(c.names), names.join(QLatin1Char(' ')));
        EXPECT_EQ(QLatin1String(c.categories), source.groups[0].series[0].categories.join(QLatin1Char(' ')));
        EXPECT_EQ(c.values, allValues(*root)) << c.table;
    }
}

// In a combined chart the line has to stay the last series however many columns the table has.
// Series that are added or dropped must therefore be columns, and the line keeps its second axis.
TEST(ChartEdit, theLineOfACombinedChartStaysTheLastColumnOfATable)
{
    for (const int count : { 2, 3, 5 }) {
        Workbook book;
        const auto root = newChart(ChartType(0x140001), book);
        const QString sheet = book.sheetNames().first();
        book.clear(sheet);
        // Fills four rows of count + 1 cells in one loop: the quotient is the row, the remainder
        // the column. The first row and the first column get words, the rest their own number. For
        // two series, i = 4 is row 1, column 1, and types "4".
        for (int i = 0; i < 4 * (count + 1); ++i)
            book.type(sheet, i / (count + 1), i % (count + 1), (i <= count || i % (count + 1) == 0 ? QStringLiteral("Name %1") : QStringLiteral("%1")).arg(i));
        replaceExamples(*root, book, { sheet, 0, 0, 3, count });
        const std::vector<Node *> all = seriesOf(*root);
        ASSERT_EQ(size_t(count), all.size());
        for (int i = 0; i < count; ++i) {
            EXPECT_EQ(i == count - 1, groupOf(*root, all[size_t(i)])->is("c:lineChart")) << i << " of " << count;
            EXPECT_EQ(i + 1, cellsOf(*all[size_t(i)], "c:val").left);
        }
        EXPECT_TRUE(axisOf(*root, ValueAxis, true));
    }
}

// A second value axis that changeSeriesType creates takes over the letters of the first one. The
// size is set before the change, since the axis doesn't exist yet and has to copy it when it is
// made.
TEST(ChartEdit, secondAxisHasTheLettersOfTheFirst)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    axisOf(*root, ValueAxis)->make("c:txPr/a:p/a:pPr/a:defRPr")->setAttribute("sz", "1600");
    changeSeriesType(*root, 2, chartTypeFromApi(4), true);
    const Node *second = axisOf(*root, ValueAxis, true), *letters = second ? second->find("c:txPr/a:p/a:pPr/a:defRPr") : nullptr;
    ASSERT_TRUE(letters);
    EXPECT_EQ("1600", letters->attribute("sz"));
}

// Looks and kinds are tied to positions, so they have to move before new data arrive. The test
// puts in, removes and exchanges series, then does the same with points, and finally turns the
// result into a pie.
TEST(ChartEdit, looksGoWithTheRowsAndColumnsThatTheyBelongTo)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book); // three series of four values
    changeSeriesType(*root, 2, chartTypeFromApi(4), false);
    const auto kinds = [&root] {
        QByteArrayList names;
        for (const Node *series : seriesOf(*root))
            names.append(groupOf(*root, series)->name());
        return names.join(' ');
    };
    EXPECT_EQ("c:barChart c:barChart c:lineChart", kinds());
    // Puts one in before index 1. The new series takes the kind of the columns around it, and the
    // line moves from third to fourth place.
    shiftSeries(*root, 1, 1);
    EXPECT_EQ("c:barChart c:barChart c:barChart c:lineChart", kinds());
    EXPECT_EQ(1, groupsOf(*root)[0]->all("c:ser")[1]->number("c:order")) << "also in the file";
    // Takes out the first two of four, which leaves one column and the line. The exchange that
    // follows swaps their places, and the one after it restores them, so the first series is a
    // column again for the points below.
    shiftSeries(*root, 0, -2);
    EXPECT_EQ("c:barChart c:lineChart", kinds());
    exchangeSeries(*root, 0, 1);
    EXPECT_EQ("c:lineChart c:barChart", kinds());
    exchangeSeries(*root, 1, 0);

    Node *series = seriesOf(*root)[0];
    for (const int point : { 1, 3 })
        series->add("c:dPt")->set("c:idx", point);
    const auto points = [series] {
        std::vector<int> all;
        for (const Node *point : series->all("c:dPt"))
            all.push_back(int(point->number("c:idx")));
        return all;
    };
    // Marks at 1 and 3: two points put in before index 2 leave the 1 where it is and make a 5 of
    // the 3.
    shiftPoints(*root, 2, 2);
    EXPECT_EQ(std::vector<int>({ 1, 5 }), points());
    exchangePoints(*root, 1, 0);
    EXPECT_EQ(std::vector<int>({ 0, 5 }), points());
    exchangePoints(*root, 1, 0);
    // The marks are at 1 and 5 again. Taking out the first two points removes the mark at 1 and
    // moves the other from 5 to 3, so that only this one is left to be coloured.
    shiftPoints(*root, 0, -2);
    EXPECT_EQ(std::vector<int>({ 3 }), points());

    const QByteArray red = "<a:solidFill><a:srgbClr val=\"C00000\"/></a:solidFill>";
    setFill(*series->all("c:dPt").front(), red);
    // A pie needs a look for each of its four slices, so three are added. They must not cover the
    // colour that somebody gave to the point at index 3.
    changeType(*root, PieFamily);
    const Series slices = read(root->toMarkup()).groups[0].series[0];
    EXPECT_EQ(4u, slices.points.size());
    EXPECT_TRUE(slices.points.at(3).look.fill.contains("C00000")) << "a bar that somebody coloured";
    EXPECT_FALSE(slices.points.at(0).look.fill.contains("C00000"));
}

// New slices take the next colours where the old ones differ, and the common look where only one
// is given. Either way their outlines match those of the others.
TEST(ChartEdit, newSlicesLookLikeTheirNeighbours)
{
    for (const bool hasOneLook : { false, true }) {
        Workbook book;
        const auto root = newChart(PieFamily, book); // four slices
        Node *series = seriesOf(*root)[0];
        for (const Node *point : series->all("c:dPt")) {
            if (hasOneLook && point->number("c:idx") > 0)
                series->remove(point);
        }
        const std::unique_ptr<Node> before = root->clone();
        const QString sheet = book.sheetNames().first();
        // Puts a row into the middle and a value below the end, so four slices become six. Row 2
        // of the sheet is point 1 of the series, because row 0 holds the name; that is why
        // shiftPoints gets 1 for the same place. The looks must have moved before setSource brings
        // the new count.
        book.shift(sheet, 2, 1, true);
        book.set(sheet, 6, 1, 12);
        shiftPoints(*root, 1, 1);
        setSource(*root, book, { sheet, 0, 0, 6, 1 }, true, { 1, 1 });
        colorNewPoints(*before, *root);
        QSet<QByteArray> fills, lines;
        for (const Node *point : series->all("c:dPt")) {
            fills.insert(point->find("c:spPr/a:solidFill")->toFragment());
            lines.insert(point->find("c:spPr/a:ln")->toFragment());
        }
        EXPECT_EQ(hasOneLook ? 1 : 6, fills.size());
        EXPECT_EQ(1, lines.size());
    }
    // The theme's colours may be written as plain ones.
    Workbook book;
    const auto written = newChart(PieFamily, book);
    drawing::ThemeColorScheme colors;
    constexpr const char *accents[] = { "C00000", "00A000", "0000C0", "C0C000", "C000C0", "00C0C0" };
    for (int i = 0; i < 6; ++i)
        colors.setColor(drawing::Color::SchemeColor(drawing::Color::Accent1 + i), drawing::Color::fromRgb(QByteArray(accents[i]).toUInt(nullptr, 16)));
    // The four slices get the plain colours that the theme has for its first four accents. Nothing
    // in the markup names an accent any more, so only a comparison with the theme can tell that
    // the next colour is the fifth.
    for (Node *point : seriesOf(*written)[0]->all("c:dPt"))
        setFill(*point, QByteArray("<a:solidFill><a:srgbClr val=\"") + accents[int(point->number("c:idx"))] + "\"/></a:solidFill>");
    const std::unique_ptr<Node> four = written->clone();
    book.set(book.sheetNames().first(), 5, 1, 12);
    setSource(*written, book, { book.sheetNames().first(), 0, 0, 5, 1 }, true, { 1, 1 });
    colorNewPoints(*four, *written, { &colors, nullptr });
    EXPECT_TRUE(seriesOf(*written)[0]->all("c:dPt").back()->find("c:spPr/a:solidFill")->toFragment().contains("accent5"));

    // A further year beside the first one.
    Workbook years;
    const auto pie = newChart(PieFamily, years);
    const std::unique_ptr<Node> before = pie->clone();
    for (int row = 1; row < 5; ++row)
        years.set(years.sheetNames().first(), row, 2, row);
    // The pie gets a second series that the copy taken before doesn't have, so colorNewPoints
    // finds nothing to compare it with and has to cope with that.
    setSource(*pie, years, { years.sheetNames().first(), 0, 0, 4, 2 }, true, { 1, 1 });
    colorNewPoints(*before, *pie);
    EXPECT_EQ(2u, seriesOf(*pie).size());
}

// Columns without a fill often serve to lift others, and a new palette must not make them visible.
// So the absence of colour counts as a choice that applyPalette respects.
TEST(ChartEdit, otherColoursLeaveInvisibleColumnsAlone)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    setFill(*seriesOf(*root)[0], "<a:noFill/>");
    applyPalette(*root, 7);
    EXPECT_TRUE(seriesOf(*root)[0]->find("c:spPr/a:noFill"));
    EXPECT_FALSE(seriesOf(*root)[0]->find("c:spPr/a:solidFill"));
}

TEST(ChartEdit, labelsGoToTheSelectedPointAlone)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    // Draws each point as "x" when it has a label and as "-" when not, one word for each series. A
    // label of the point itself counts before those of the series, even when it says that nothing
    // is shown.
    const auto labelled = [&root] {
        const Source source = read(root->toMarkup());
        QString which;
        for (const Series &series : source.groups[0].series) {
            for (int i = 0; i < int(series.values.size()); ++i) {
                const auto own = series.pointLabels.find(i);
                which += QLatin1Char((own == series.pointLabels.end() ? series.labels : own->second).any() ? 'x' : '-');
            }
            which += QLatin1Char(' ');
        }
        return which.trimmed();
    };
    // The cases add up. With a point selected, only its label comes or goes; with a whole series
    // selected, all its labels do. That gives "x-xx" when one label is taken out of a series that
    // has all, and "xxxx" when it comes back. Without a selection, the last case clears the chart.
    const struct {
        int element;
        PartRef selected;
        const char *now;
    } cases[] = {
        { 201, { Part::Series, 1, 2 }, "---- --x- ----" }, { 211, { Part::Series, 0, 0 }, "x--- --x- ----" }, { 200, { Part::Labels, 1, 2 }, "x--- ---- ----" },
        { 205, { Part::Series, 2 }, "x--- ---- xxxx" }, { 200, { Part::Series, 2, 1 }, "x--- ---- x-xx" }, { 201, { Part::Series, 2, 1 }, "x--- ---- xxxx" },
        { 200, {}, "---- ---- ----" },
    };
    for (const auto &each : cases) {
        EXPECT_EQ(S_OK, applyElement(*root, each.element, each.selected));
        EXPECT_EQ(QLatin1String(each.now), labelled());
    }
}

// With one trend line selected, only that of its series changes kind, so the first stays "exp".
// Without a selection both existing ones become linear, but the third series, which has none, must
// not get any.
TEST(ChartEdit, otherSeriesKeepTheirTrendlines)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    addTrendline(*root, 0, "exp");
    addTrendline(*root, 1, "exp");
    const std::pair<PartRef, QString> cases[] = { { { Part::Trendline, 1, 0 }, "exp linear" }, { {}, "linear linear" } };
    for (const auto &[selected, kinds] : cases) {
        EXPECT_EQ(S_OK, applyElement(*root, 601, selected));
        QStringList now;
        for (const Node *series : seriesOf(*root)) {
            for (const Node *line : series->all("c:trendline"))
                now.append(line->value("c:trendlineType"));
        }
        EXPECT_EQ(kinds, now.join(' '));
    }
}

// A legend entry is known only by its number, in which the trend lines follow the series. Whenever
// series come or go, the number has to change so that it still means the same line.
TEST(ChartEdit, entriesOfTheLegendStayWithWhatTheyName)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    addTrendline(*root, 0, "linear");
    root->find("c:chart/c:legend")->add("c:legendEntry")->set("c:idx", 3); // the trend line's
    // Makes the change, lets the legend follow with the help of a copy from before, and answers
    // the number of the entry, or -1 when the entry went with what it named.
    const auto numberAfter = [&root](const std::function<void()> &change) {
        const std::unique_ptr<Node> before = root->clone();
        change();
        followLegend(*before, *root);
        const Node *entry = root->find("c:chart/c:legend/c:legendEntry");
        return entry ? int(entry->number("c:idx")) : -1;
    };
    // With three series the trend line is number 3, and with a fourth it is 4. Then two series go
    // and it becomes 2. In the end the trend line is removed, and its entry must go too.
    EXPECT_EQ(4, numberAfter([&] { addSeries(*root); }));
    EXPECT_EQ(2, numberAfter([&] { removeSeries(*root, 1), removeSeries(*root, 2); }));
    EXPECT_EQ(-1, numberAfter([&] { addTrendline(*root, 0, ""); }));

    // The entries of a pie stand for slices, so shiftPoints moves them itself, without
    // followLegend: two slices put in before index 1 make a 4 of the 2.
    const auto pie = newChart(PieFamily, book);
    pie->find("c:chart/c:legend")->add("c:legendEntry")->set("c:idx", 2);
    shiftPoints(*pie, 1, 2);
    EXPECT_EQ(4, pie->find("c:chart/c:legend/c:legendEntry")->number("c:idx"));
}

TEST(ChartEdit, aNewRingHasTheLinesOfTheOthers)
{
    const struct {
        ChartType type;
        size_t lines;
    } cases[] = { { ChartType(0xA0008), 4 }, { ColumnClustered, 0 } };
    for (const auto &c : cases) {
        Workbook book;
        const auto root = newChart(c.type, book);
        // The last series is the likely model for a new one, so it gets something that must not be
        // copied: a look of one point, pulled out of the ring. The new ring still needs the
        // outlines of the usual four points, while a new column series needs none.
        Node *look = seriesOf(*root).back()->add("c:dPt"); // taken out of the chart, or one column of another colour
        look->set("c:idx", 7);
        look->set("c:explosion", 20);
        size_t lines = 0;
        for (const Node *point : addSeries(*root)->all("c:dPt")) {
            lines += point->find("c:spPr/a:ln/a:solidFill") != nullptr;
            EXPECT_EQ(nullptr, point->find("c:explosion"));
        }
        EXPECT_EQ(c.lines, lines);
    }
}

// Hides categories step by step and brings them back. Values, names, looks of points and lengths
// of error bars must all leave out the same places, and in the end the markup has to be the same,
// byte for byte.
TEST(ChartEdit, hiddenCategoriesComeBackWithTheirLooks)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    Node *look = seriesOf(*root)[0]->add("c:dPt");
    look->set("c:idx", 2);
    setFill(*look, "<a:solidFill><a:srgbClr val=\"123456\"/></a:solidFill>");
    setNumbers(*addErrorBars(*root, *seriesOf(*root)[0], false, "cust", 1)->make("c:plus"), {}, QStringLiteral("Sheet1!$D$2:$D$5"));
    refreshValues(*root, book);
    const QByteArray whole = root->toMarkup();
    const auto shown = [&root] { return read(root->toMarkup()).groups[0].series[0]; };
    const QStringList names = shown().categories;

    // Hides the second of four. The look of the third point moves from 2 to 1, and the error bars
    // lose the length from row 3 of column D.
    ASSERT_TRUE(setHiddenCategories(*root, book, { 1 }));
    EXPECT_EQ(names.mid(0, 1) + names.mid(2), shown().categories);
    EXPECT_EQ(1, shown().points.begin()->first) << "the look moves with its point";
    EXPECT_EQ(std::vector<double>({ 4.4, 5.2, 3.1 }), shown().errorBars[0].plus);
    // The coloured point is hidden now, so its look is not shown, but it has to be kept somewhere
    // for later. The full list of names and the hidden numbers stay known; the latter are read
    // from newly parsed markup, which shows that the file holds them.
    ASSERT_TRUE(setHiddenCategories(*root, book, { 1, 2 }));
    EXPECT_TRUE(shown().points.empty());
    EXPECT_EQ(names, categoryNames(*root, &book));
    EXPECT_EQ(std::set<int>({ 1, 2 }), hiddenCategories(*Node::parse(root->toMarkup())));

    // Changes the last value, which is the second one shown, while two categories are hidden.
    // refreshValues must skip the hidden rows, giving 3.2 and 99.
    book.set(QString(), 4, 1, 99);
    refreshValues(*root, book);
    EXPECT_EQ(3.2, shown().values[0]);
    EXPECT_EQ(99, shown().values[1]);
    // A chart with nothing left to show is refused. The old value is then put back, as otherwise
    // the final comparison with the whole markup couldn't hold.
    EXPECT_FALSE(setHiddenCategories(*root, book, { 0, 1, 2, 3 }));
    book.set(QString(), 4, 1, 4.8);
    ASSERT_TRUE(setHiddenCategories(*root, book, {}));
    EXPECT_EQ(whole, root->toMarkup());
}

TEST(ChartEdit, yearsOfSeriesAreRenamedInTheirCellsTooAndThoseOfAxesStay)
{
    Workbook book;
    const auto root = newChart(ChartType(51), book);
    const QString sheet = book.sheetNames().first();
    // Years stand on both sides: 2005 to 2007 name the series and 1995 to 1997 the categories, all
    // as numbers. They would pass for amounts, so setSource is told one row and one column of
    // labels.
    for (int i = 1; i < 4; ++i) {
        book.set(sheet, 0, i, 2004. + i);
        book.set(sheet, i, 0, 1994. + i);
    }
    setSource(*root, book, { sheet, 0, 0, 3, 3 }, true, LabelCounts { 1, 1 });
    // Only the series name counts, so the answer is 1: it changes in its cell and in the chart,
    // while the 1995 on the axis stays. A year among other years on an axis is a place in time,
    // and the next call may not make words of it either.
    EXPECT_EQ(1, renameData(*root, &book, [](QString name) { return name.replace("2005", "2025").replace("1995", "2015"); }));
    EXPECT_EQ(0, renameData(*root, &book, [](QString name) { return name.replace("1996", "last year"); })) << "among numbers";
    const struct {
        const char *category, *after;
    } cases[] = { { "Jan 2025", "Jan 2025" }, { "2025-01", "2025-01" }, { "Phase 1", "Phase 2" }, { "Hansen 2025", "Okonkwo 2025" } };
    for (const auto &c : cases) {
        // Each case works on copies of workbook and chart, so that a renaming doesn't reach the
        // next one. Categories that read as dates stay, although the function would give them
        // another year; ordinary words that contain a number are replaced.
        Workbook other = book;
        const auto chart = root->clone();
        other.set(sheet, 1, 0, QLatin1String(c.category));
        refreshValues(*chart, other);
        renameData(*chart, &other, [](QString name) { return name == "Hansen 2025" ? "Okonkwo 2025" : name.replace("2025", "2026").replace("Phase 1", "Phase 2"); });
        EXPECT_EQ(c.after, read(chart->toMarkup()).groups[0].series[0].categories[0].toStdString());
        EXPECT_EQ(c.after, other.cell(1, 0).text.toStdString());
    }
    // This cell lies outside the data of the chart, yet its words are replaced as well. The answer
    // is 1 again, as the series has been called 2025 since the first call and no longer contains
    // 2005.
    book.set(sheet, 8, 5, QStringLiteral("as in 2005"));
    EXPECT_EQ(1, renameData(*root, &book, [](QString name) { return name.replace("2005", "2025"); })) << "beside the chart's cells";
    EXPECT_EQ("as in 2025", book.cell(8, 5).text.toStdString());
    refreshValues(*root, book);
    const Source shown = read(root->toMarkup());
    EXPECT_EQ("2025", shown.groups[0].series[0].name.toStdString());
    EXPECT_EQ("1995", shown.groups[0].series[0].categories[0].toStdString());
}

TEST(ChartEdit, seriesOfOneCellKeepTheirNamesWhenOthersAreRenamed)
{
    Workbook book;
    const auto root = newChart(ChartType(51), book);
    // All three formulas now lead to the same cell, but each series still remembers a name of its
    // own. The renaming must go by the remembered names: only the second series changes, and the
    // first keeps its name.
    for (Node *series : seriesOf(*root))
        series->make("c:tx/c:strRef/c:f")->setText(QStringLiteral("Sheet1!$B$1"));
    EXPECT_EQ(1, renameData(*root, nullptr, [](QString name) { return name.replace("Series 2", "Ships"); }));
    const std::vector<Series> series = read(root->toMarkup()).groups[0].series;
    EXPECT_EQ("Series 1", series[0].name.toStdString());
    EXPECT_EQ("Ships", series[1].name.toStdString());
}

// Whoever replaced a word in a presentation with such a chart waited for ever.
TEST(ChartEdit, wordsAreReplacedInChartsThatNameAWholeSheet)
{
    Workbook book;
    const auto root = newChart(ChartType(51), book);
    // The formula covers 16384 columns of 1048576 rows, about 17 billion cells. Whatever looks for
    // words has to keep to the cells that are filled, or it won't come to an end.
    for (Node *series : seriesOf(*root))
        series->make("c:cat/c:strRef/c:f")->setText(QStringLiteral("Sheet1!$A$1:$XFD$1048576"));
    renameData(*root, &book, [](QString name) { return name.replace("Series 2", "Ships"); });
    EXPECT_EQ("Ships", book.cell(0, 2).text.toStdString());
}

// Two ways lead to a stock chart with too few series: one is removed, or one changes its kind.
// Both leave two in the group, which then becomes lines, and no series may get lost by that.
TEST(ChartEdit, stockChartsWithTooFewSeriesBecomeLines)
{
    Workbook book;
    const auto root = newChart(ChartType(0x50000), book);
    EXPECT_TRUE(removeElement(*root, { Part::Series, 1 }));
    EXPECT_EQ(LineFamily, familyOf(typeOf(*root)));
    EXPECT_EQ(2u, seriesOf(*root).size());

    // One that turns into columns leaves too few, as well.
    const auto mixed = newChart(ChartType(0x50000), book);
    // Changing the kind of a series leaves the stock group with two. The rule is applied by
    // keepToRules afterwards, so the group may only be checked after that call.
    changeSeriesType(*mixed, 0, ColumnClustered, false);
    keepToRules(*mixed);
    for (const Node *group : groupsOf(*mixed))
        EXPECT_FALSE(group->is("c:stockChart"));
    EXPECT_EQ(3u, seriesOf(*mixed).size());
}

TEST(ChartEdit, cellsComeFromTheChartWhenItHasNone)
{
    Workbook lost;
    const auto root = newChart(ColumnClustered, lost);
    const std::vector<double> values = allValues(*root);
    // Takes the way to any cells from the chart: values without a formula are values of its own,
    // and the names go entirely. makeWorkbook must then lay out the same table, A1 to D5, from
    // what the chart remembers.
    for (Node *series : seriesOf(*root)) {
        const Source source = read(root->toMarkup());
        setNumbers(*series->make("c:val"), source.groups[0].series[size_t(series->number("c:order"))].values);
        series->remove("c:tx");
    }
    const Workbook book = makeWorkbook(*root);
    EXPECT_EQ(values, allValues(*root));
    EXPECT_EQ(QStringLiteral("Sheet1!$A$1:$D$5"), sourceRange(*root).toFormula());
    EXPECT_EQ(3.2, book.cell(1, 1).number);

    // Numbers keep their format, also in the file, and one nameless series gives the chart no title.
    Workbook made, again;
    const auto one = newChart(PieFamily, made);
    Node *series = seriesOf(*one).front();
    series->remove("c:tx");
    setNumbers(*series->make("c:val"), { 83.57, 84.9 }, {}, "#,##0");
    made = makeWorkbook(*one);
    EXPECT_FALSE(seriesOf(*one).front()->find("c:tx"));
    ASSERT_TRUE(again.read(made.write()));
    EXPECT_EQ("84", again.shownText(again.cell(1, 1)));

    // The points of each series lie where they lay.
    const auto points = newChart(ScatterFamily, made);
    addSeries(*points);
    const std::vector<double> places[] = { { 1, 2, 3 }, { 10, 20.5, 30 } };
    for (size_t i = 0; i < 2; ++i) {
        setNumbers(*seriesOf(*points)[i]->make("c:xVal"), places[i]);
        setNumbers(*seriesOf(*points)[i]->make("c:yVal"), { 5, 6, 7 });
    }
    makeWorkbook(*points);
    const Source scattered = read(points->toMarkup());
    EXPECT_EQ((QStringList { "1", "2", "3" }), scattered.groups[0].series[0].categories);
    EXPECT_EQ((QStringList { "10", "20.5", "30" }), scattered.groups[0].series[1].categories);
}

// With the first number that people typed, years vanished below the quarters, and error bars became as long as the next series.
TEST(ChartEdit, groupsOfCategoriesAndErrorBarsComeToTheNewCells)
{
    Workbook examples;
    const auto root = newChart(ColumnClustered, examples);
    // Words for labels go to column I, far from the data. The last is "007", which has to stay a
    // text: as a number it would come back as 7.
    for (int row = 1; row <= 4; ++row)
        examples.set(QStringLiteral("Sheet1"), row, 8, row == 4 ? QStringLiteral("007") : QStringLiteral("Point %1").arg(row));
    labelWithCells(*root, 1, examples, { QStringLiteral("Sheet1"), 1, 8, 4, 8 });
    // Two levels of categories without cells: quarters inside and years outside, where a year
    // stands only at the first of its quarters. The formula is a mere word that leads to no range,
    // so the new cells can come only from the remembered texts.
    const QByteArray levels = "<c:multiLvlStrRef xmlns:c=\"urn:c\"><c:f>categories</c:f><c:multiLvlStrCache><c:ptCount val=\"4\"/><c:lvl><c:pt idx=\"0\"><c:v>Q1</c:v></c:pt><c:pt idx=\"1\"><c:v>Q2</c:v></c:pt>"
                              "<c:pt idx=\"2\"><c:v>Q1</c:v></c:pt><c:pt idx=\"3\"><c:v>Q2</c:v></c:pt></c:lvl><c:lvl><c:pt idx=\"0\"><c:v>2025</c:v></c:pt><c:pt idx=\"2\"><c:v>2026</c:v></c:pt></c:lvl></c:multiLvlStrCache></c:multiLvlStrRef>";
    for (Node *series : seriesOf(*root)) {
        series->make("c:cat")->clear();
        series->make("c:cat")->put(Node::parse(levels));
    }
    Node *bars = seriesOf(*root)[0]->make("c:errBars");
    bars->set("c:errValType", "cust");
    setNumbers(*bars->make("c:plus"), { 0.5, 0.25, 0.5, 1 }, QStringLiteral("Sheet1!$C$2:$C$5"));
    const Series before = read(root->toMarkup()).groups[0].series[0];
    const std::vector<double> values = allValues(*root);
    // One series loses its name while the others keep theirs. In the new cells it gets a usual
    // one, so that the column has a heading.
    seriesOf(*root)[0]->make("c:tx")->clear();
    Workbook book = makeWorkbook(*root);
    EXPECT_EQ("Series 1", read(root->toMarkup()).groups[0].series[0].name.toStdString());
    // A number typed anywhere makes the chart read all its cells again. That is the moment when
    // anything that makeWorkbook left out, or pointed at the wrong column, would be lost.
    book.set(book.sheetNames()[0], 40, 40, 7);
    refreshValues(*root, book);
    const Series after = read(root->toMarkup()).groups[0].series[0];
    EXPECT_EQ(values, allValues(*root));
    EXPECT_EQ(before.categories, after.categories);
    EXPECT_EQ(before.outerLevels, after.outerLevels);
    // Two levels take columns A and B and the three series C to E, so the lengths of the error
    // bars come to F and the words of the labels to G. The old C2:C5 would now be the first
    // series. The range of the chart itself ends at E.
    const Node *reach = seriesOf(*root)[0]->find("c:errBars/c:plus/c:numRef");
    EXPECT_EQ("Sheet1!$F$2:$F$5", reach->find("c:f")->text().toStdString());
    EXPECT_EQ("0.25", reach->find("c:numCache")->all("c:pt")[1]->find("c:v")->text().toStdString());
    const QByteArray labels = seriesOf(*root)[1]->toMarkup();
    EXPECT_TRUE(labels.contains("Sheet1!$G$2:$G$5") && labels.contains("<c:v>007</c:v>")) << labels.toStdString();
    EXPECT_EQ("Sheet1!$A$1:$E$5", sourceRange(*root).toFormula().toStdString());
}

// Makes eight points from a known curve and asks for its value at 11, beyond them: a curve that
// merely passes near the points would miss there. The tolerance is relative, so for the straight
// line, with -19 at 11, the absolute value is needed.
TEST(ChartTrendline, findsTheCurveThatMadeThePoints)
{
    const struct {
        const char *type;
        double (*curve)(double);
    } cases[] = {
        { "linear", [](double x) { return 3 - 2 * x; } },
        { "poly", [](double x) { return 1 + x * x / 2; } },
        { "exp", [](double x) { return 2 * std::exp(0.3 * x); } },
        { "log", [](double x) { return 5 + 2 * std::log(x); } },
        { "power", [](double x) { return 3 * std::pow(x, 1.5); } },
    };
    for (const auto &c : cases) {
        std::vector<double> x, y;
        // Starts at 1, as neither the logarithmic nor the power curve can be fitted at 0, where
        // the logarithm has no value.
        for (int i = 1; i <= 8; ++i)
            x.push_back(i), y.push_back(c.curve(i));
        Trendline line;
        line.type = c.type;
        const Curve curve(line, x, y);
        ASSERT_TRUE(curve.isValid()) << c.type;
        EXPECT_NEAR(c.curve(11), curve.at(11), 1e-6 * std::abs(c.curve(11))) << c.type;
        EXPECT_NEAR(1, curve.rSquared(), 1e-9) << c.type;
    }
}

TEST(ChartTrendline, writesRoundNumbersPlainly)
{
    Trendline line;
    line.type = "linear";
    // The points rise by 1.5 for each step, and going back from 3.5 at 1 gives 2 at 0. Neither
    // number may show trailing zeros or leftovers of the calculation.
    EXPECT_EQ(QStringLiteral("y = 1.5x + 2"), Curve(line, { 1, 2, 3 }, { 3.5, 5, 6.5 }).equation());
}

TEST(ChartEdit, whatShowsByItselfCanBeRemoved)
{
    Workbook book;
    const auto root = newChart(ChartType(PieFamily), book);
    Node *series = seriesOf(*root).front();
    series->set("c:dLbls/c:showLeaderLines", true);
    series->add("c:trendline")->set("c:dispEq", true);
    // Both parts appear because of a switch in something larger, not as elements that somebody
    // added. Removing one must make findPart lose it, but the trend line itself stays when only
    // its label goes.
    for (const PartRef &part : { PartRef { Part::LeaderLines, 0 }, PartRef { Part::TrendlineLabel, 0, 0 } }) {
        EXPECT_TRUE(findPart(*root, part, false));
        EXPECT_TRUE(removeElement(*root, part));
        EXPECT_FALSE(findPart(*root, part, false));
    }
    EXPECT_EQ(1u, series->all("c:trendline").size());
}

TEST(ChartEdit, oldChartsSayWhatTheyLeaveOut)
{
    const auto root = Node::parse("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"><c:chart><c:plotArea><c:lineChart><c:ser>"
                                  "<c:dLbls><c:dLbl><c:idx val=\"0\"/><c:delete val=\"1\"/></c:dLbl><c:showVal val=\"1\"/></c:dLbls></c:ser></c:lineChart>"
                                  "<c:catAx><c:crossAx val=\"2\"/></c:catAx></c:plotArea></c:chart></c:chartSpace>");
    // Elements must be added at the places that the format prescribes: smooth at the end of the
    // series, delete before the tick marks, these before crossAx. What was said already, such as
    // the shown value, stays, and a deleted label gets no further switches.
    sayWhatIsOff(*root);
    const QByteArray markup = root->toMarkup();
    for (const char *part : { "<c:idx val=\"0\"/><c:delete val=\"1\"/></c:dLbl>", "<c:showVal val=\"1\"/>", "<c:showSerName val=\"0\"/>", "<c:smooth val=\"0\"/></c:ser>", "<c:catAx><c:delete val=\"0\"/>",
             "<c:majorTickMark val=\"out\"/><c:minorTickMark val=\"none\"/><c:crossAx val=\"2\"/>" })
        EXPECT_TRUE(markup.contains(part)) << part << " in " << markup.constData();
}

// A title beside an upright axis is turned by -90 degrees, written as -5400000 because angles
// count in 60000ths of a degree. When columns become bars the axes change places, so the turn
// moves from the amounts to the categories.
TEST(ChartEdit, titlesOfAxesTurnWithThem)
{
    Workbook book;
    const std::unique_ptr<Node> root = newChart(ColumnClustered, book);
    for (const AxisKind kind : { CategoryAxis, ValueAxis })
        setTitle(*axisOf(*root, kind), QStringLiteral("Words"));
    const auto turned = [&] {
        sayWhatIsOff(*root);
        QStringList rotations;
        for (const AxisKind kind : { CategoryAxis, ValueAxis })
            rotations << axisOf(*root, kind)->find("c:title/c:tx/c:rich/a:bodyPr")->attribute("rot");
        return rotations.join(QLatin1Char(' '));
    };
    EXPECT_EQ(QStringLiteral(" -5400000"), turned());
    changeType(*root, ChartType(0xB4000));
    EXPECT_EQ(QStringLiteral("-5400000 "), turned());
}

TEST(ChartEdit, placesChosenByHandLastAsLongAsTheySuitTheAxes)
{
    const ChartType pie = ChartType(PieFamily), line = ChartType(0x32001), bars = ChartType(0xB4000);
    // Two places are set by hand, one for the plot and one for a label. Both stay when columns
    // become lines, where the axes lie as before. They go when axes appear, vanish or change
    // places, as the old places would no longer fit.
    for (const auto &[from, to, stay] : { std::tuple(pie, ColumnClustered, false), std::tuple(ColumnClustered, pie, false), std::tuple(ColumnClustered, bars, false), std::tuple(ColumnClustered, line, true) }) {
        Workbook book;
        const auto root = newChart(from, book);
        Node *label = seriesOf(*root).front()->make("c:dLbls")->add("c:dLbl");
        for (Node *placed : { root->find("c:chart/c:plotArea"), label })
            placed->set("c:layout/c:manualLayout/c:x", 0.1);
        changeType(*root, to);
        EXPECT_EQ(stay ? 2 : 0, root->toMarkup().count("<c:manualLayout>")) << from << " to " << to;
    }
}

// Goes to another type and back, and checks what people chose. The colour of a point survives in
// all cases. A pattern fill survives only among kinds that fill areas, and the gap only between
// columns and bars.
TEST(ChartEdit, whatPeopleFormattedComesBackWithTheType)
{
    const QByteArray red = "<a:solidFill><a:srgbClr val=\"C00000\"/></a:solidFill>", dots = "<a:pattFill prst=\"pct20\"/>";
    const struct { ChartType other; bool keepsPattern, keepsGap; } cases[] = {
        { ChartType(0xB4000), true, true }, // bars
        { ChartType(0xD1000), true, false }, // shares
        { PieFamily, true, false },
        { ChartType(0x32001), false, false }, // lines
        { ChartType(0x70004), false, false }, // marks
    };
    for (const auto &c : cases) {
        Workbook book;
        const auto root = newChart(ColumnClustered, book);
        Node *group = groupsOf(*root).front(), *series = seriesOf(*root)[0];
        group->set("c:gapWidth", 33);
        group->set("c:dLbls/c:showVal", true);
        setFill(*seriesOf(*root)[1], dots);
        Node *point = series->add("c:dPt");
        point->set("c:idx", 2);
        setFill(*point, red);
        changeType(*root, c.other);
        // In between, the colour need only be somewhere in the look of the point, since lines and
        // marks use it otherwise. After the way back it has to be the fill again.
        EXPECT_TRUE(seriesOf(*root)[0]->find("c:dPt")->toFragment().contains("C00000")) << c.other;
        changeType(*root, ColumnClustered);
        const std::vector<Node *> now = seriesOf(*root), points = now[0]->all("c:dPt");
        ASSERT_EQ(1u, points.size()) << c.other;
        EXPECT_EQ(2, points[0]->number("c:idx"));
        EXPECT_TRUE(points[0]->find("c:spPr/a:solidFill") && points[0]->toFragment().contains("C00000")) << c.other;
        EXPECT_EQ(c.keepsPattern, bool(now[1]->find("c:spPr/a:pattFill"))) << c.other;
        EXPECT_EQ(c.keepsGap, groupsOf(*root).front()->number("c:gapWidth") == 33) << c.other;
        EXPECT_TRUE(now[2]->flag("c:dLbls/c:showVal")) << c.other;
    }
}

// Of 950 values at most 100 are wanted, so each tenth stays: 95 values from 0 to 940. The look at
// 500 moves to 50. The one at 501 belongs to a point that is left out and must not land on its
// neighbour.
TEST(ChartEdit, smallPicturesOfLongSeriesHaveTheSameShape)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    Node *series = seriesOf(*root)[0];
    std::vector<double> values(950);
    std::iota(values.begin(), values.end(), 0);
    setNumbers(*series->find("c:val"), values);
    for (const int marked : { 500, 501 })
        series->add("c:dPt")->set("c:idx", marked);
    thinOut(*root, 100);
    const Series thin = read(root->toMarkup()).groups[0].series[0];
    ASSERT_EQ(95u, thin.values.size());
    EXPECT_EQ(940, thin.values.back());
    EXPECT_EQ(1u, thin.points.size());
    EXPECT_EQ(1u, thin.points.count(50));
    // Claims the largest possible count of points and adds 3000 paragraphs to the title. Effort
    // and result must depend neither on the claimed number nor on the length of a text, though the
    // first words stay.
    series->find("c:val")->make("c:numRef")->make("c:numCache")->set("c:ptCount", std::numeric_limits<int>::max());
    Node *title = root->make("c:chart/c:title/c:tx/c:rich");
    for (int i = 0; i < 3000; ++i)
        title->add("a:p")->make("a:r/a:t")->setText("word");
    thinOut(*root, 100); // ends, whatever a file claims
    EXPECT_LT(title->all("a:p").size(), 500u);
    EXPECT_EQ("word", title->find("a:p/a:r/a:t")->text());
}

// Files may give a series a number below 0. A remainder of such a number is below 0 as well in
// C++, so choosing a colour by it needs care to stay within the palette.
TEST(ChartEdit, seriesOfStrangersMayHaveAnyNumber)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    seriesOf(*root)[0]->set("c:idx", -7);
    applyPalette(*root, 1);
    EXPECT_TRUE(seriesOf(*root)[0]->find("c:spPr/a:solidFill/a:schemeClr"));
}

// The first slice holds 46, which is also 46.0% of the whole. Columns know no shares, so the label
// turns to the amount and drops the format for shares, which would show 4600.0%. A ring knows them
// and keeps both name and share.
TEST(ChartEdit, sharesBecomeAmountsWhereThereAreNoSlices)
{
    for (const auto &[to, words] : { std::pair(ColumnClustered, "46"), std::pair(ChartType(0xA0008), "Category 1\n46.0%") }) {
        Workbook book;
        const auto root = newChart(ChartType(PieFamily), book);
        Node *labels = seriesOf(*root).front()->make("c:dLbls");
        labels->make("c:numFmt")->setAttribute("formatCode", "0.0%");
        labels->set("c:showCatName", true);
        labels->set("c:showPercent", true);
        changeType(*root, to);
        QStringList shown;
        const Scene scene = makeScene(read(root->toMarkup()), { 8000, 6000 });
        for (const SceneText &text : scene.texts) {
            if (text.of.part == Part::Labels && text.of.point == 0)
                shown << text.runs.front().text;
        }
        EXPECT_EQ(words, shown.join(QLatin1Char('|')).toStdString()) << to;
    }
}

// Other programs wanted to repair presentations with such a chart.
TEST(ChartSurface, hasNoLabelsAndPointsOfItsOwn)
{
    // There are two ways to a surface with labels and looks of points: columns that had them
    // become one, or somebody adds them to one. In the first case changeType has to remove them,
    // in the second keepToRules.
    for (const bool isFormerColumn : { true, false }) {
        Workbook book;
        const auto surface = ChartType(0x1200001);
        const auto root = newChart(isFormerColumn ? ColumnClustered : surface, book);
        Node *series = seriesOf(*root).front();
        series->set("c:dLbls/c:showVal", true);
        series->add("c:dPt")->set("c:idx", 1);
        if (isFormerColumn)
            changeType(*root, surface);
        else
            keepToRules(*root);
        EXPECT_FALSE(seriesOf(*root).front()->find("c:dLbls")) << isFormerColumn;
        EXPECT_FALSE(seriesOf(*root).front()->find("c:dPt")) << isFormerColumn;
    }
}

TEST(ChartSurface, theLegendNamesTheStepsOfTheAxis)
{
    // The legend of a surface lists steps such as "2-4", and the upper end of the last one is
    // compared with the marks on the axes. Seen from above there is no axis with amounts, so that
    // number must not be found there.
    for (const auto &[type, isFromAbove] : { std::pair(ChartType(0x1200001), false), std::pair(ChartType(0x110001), true) }) {
        Workbook book;
        const Scene scene = makeScene(read(newChart(type, book)->toMarkup()), { 8000, 6000 });
        QStringList steps, marks;
        for (const SceneText &text : scene.texts) {
            if (text.of.part == Part::Legend)
                steps.append(text.runs.front().text);
            else if (text.of.part == Part::Axis)
                marks.append(text.runs.front().text);
        }
        ASSERT_FALSE(steps.isEmpty());
        const QStringList ends = steps.last().split(QLatin1Char('-'));
        EXPECT_EQ(!isFromAbove, marks.contains(ends.last())) << "from above, the axis names the series";
    }
}

TEST(ChartColors, canBeSeenAndToldApart)
{
    using Colors = std::array<QRgb, 12>; // in the order of the theme
    const struct { Colors theme; const char *used; } cases[] = {
        // Of an old presentation: the third accent is the background, the fifth hardly more, the sixth nearly the second, and a darker
        // first one like the links.
        { { 0x000000, 0xFFFFFF, 0x000000, 0x808080, 0xBBE0E3, 0x333399, 0xFFFFFF, 0x000000, 0xDAEDEF, 0x2D2D8A, 0x009999, 0x99CC00 },
            "accent1 accent2 accent4 hlink folHlink accent2" },
        { { 0x000000, 0xFFFFFF, 0x44546A, 0xE7E6E6, 0x4472C4, 0xED7D31, 0xA5A5A5, 0xFFFF00, 0x5B9BD5, 0x70AD47, 0x0563C1, 0x954F72 },
            "accent1 accent2 accent3 accent4 accent5 accent6" },
        { {}, "accent1 accent2 accent3 accent4 accent5 accent6" }, // with nothing to choose from
    };
    for (const auto &[theme, used] : cases) {
        auto styles = std::make_unique<drawing::ThemeBaseStyles>();
        auto *scheme = new drawing::ThemeColorScheme;
        for (size_t i = 0; i < theme.size(); ++i)
            scheme->setColor(drawing::Color::SchemeColor(i), drawing::Color::fromRgb(theme[i]));
        styles->setColorScheme(scheme);
        ChartTheme page(std::move(styles), drawing::SchemeColorMapping());
        // Neither newChart nor paletteColor is handed the theme, so this object has to exist
        // before they are called and stay until the last colour is compared.
        const SeenColors colors(&page);
        Workbook book;
        const auto root = newChart(ColumnClustered, book);
        while (seriesOf(*root).size() < 6)
            addSeries(*root);
        QStringList names;
        for (const Node *series : seriesOf(*root))
            names.append(series->find("c:spPr/a:solidFill/a:schemeClr")->attribute("val"));
        EXPECT_EQ(used, names.join(QLatin1Char(' ')).toStdString());

        std::vector<QColor> slices;
        // Compares each of 12 slices with all before it, 66 pairs in all. The condition skips the
        // theme without colours: its accents are all alike, so nothing could be told apart.
        for (int i = 0; i < 12 && theme[4] != theme[5]; ++i) {
            slices.push_back(page.colorInterpreter().toRgb(readLook("<a:solidFill>" + paletteColor(1, i, 12) + "</a:solidFill>").fill.color()));
            for (int k = 0; k < i; ++k)
                EXPECT_FALSE(areAlike(slices[size_t(i)], slices[size_t(k)])) << i << " and " << k << " of " << used;
        }
    }
}

TEST(ChartEdit, whatOneKindHasNoPlaceForComesBackWithAnother)
{
    Workbook book;
    const auto columns = newChart(ColumnClustered, book);
    // Makes settings that a pie has no place for: a hidden value axis and a title of the other
    // axis. They must come back when bars follow, suited to the new direction, with the categories
    // on the left.
    setAxisShown(*columns, ValueAxis, false, false);
    setTitle(*axisOf(*columns, CategoryAxis), QStringLiteral("Town"));
    changeType(*columns, PieFamily);
    EXPECT_FALSE(axisOf(*columns, ValueAxis));
    changeType(*columns, ChartType(0xB4000)); // bars
    ASSERT_TRUE(axisOf(*columns, ValueAxis));
    EXPECT_TRUE(axisOf(*columns, ValueAxis)->flag("c:delete"));
    EXPECT_TRUE(axisOf(*columns, CategoryAxis)->find("c:title"));
    EXPECT_EQ("l", axisOf(*columns, CategoryAxis)->value("c:axPos").toStdString());
    EXPECT_EQ(2u, columns->find("c:chart/c:plotArea/c:barChart")->all("c:axId").size());

    Workbook places;
    const auto bubbles = newChart(BubbleFamily, places);
    // Columns show no sizes, so the element has to go, but its content must come back unchanged.
    // The last check makes sure that nothing kept aside for that time remains in the series.
    const QByteArray sizes = seriesOf(*bubbles)[0]->find("c:bubbleSize")->toFragment();
    changeType(*bubbles, ColumnClustered);
    EXPECT_FALSE(seriesOf(*bubbles)[0]->find("c:bubbleSize"));
    changeType(*bubbles, BubbleFamily);
    EXPECT_EQ(sizes, seriesOf(*bubbles)[0]->find("c:bubbleSize")->toFragment());
    EXPECT_FALSE(seriesOf(*bubbles)[0]->find("c:extLst"));
}

TEST(ChartEdit, cellsThatLieApartAreChosenAsIfNothingStoodBetween)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    for (int row = 0; row < 5; ++row)
        book.set(sheet, row, 4, QStringLiteral("remark %1").arg(row));
    for (int row = 1; row < 5; ++row)
        book.set(sheet, row, 5, 10 * row);
    book.set(sheet, 0, 5, QStringLiteral("Far"));
    // Row 3 and the columns B, D and E are left out. What remains gives two series whose formulas
    // list blocks in brackets: F2:F3 and F5. The last value is 40, from row 4, and not the 30 of
    // the row between.
    chooseSource(*root, book, { sheet, { 0, 1, 2, 4 }, { 0, 2, 5 } });
    const std::vector<Node *> all = seriesOf(*root);
    ASSERT_EQ(2u, all.size());
    EXPECT_EQ("Far", all[1]->find("c:tx/c:strRef/c:strCache/c:pt/c:v")->text().toStdString());
    EXPECT_EQ("(Sheet1!$F$2:$F$3,Sheet1!$F$5)", all[1]->find("c:val/c:numRef/c:f")->text().toStdString());
    EXPECT_EQ("40", all[1]->find("c:val/c:numRef/c:numCache")->all("c:pt").back()->find("c:v")->text().toStdString());
    EXPECT_EQ("(Sheet1!$A$2:$A$3,Sheet1!$A$5)", all[1]->find("c:cat/c:strRef/c:f")->text().toStdString());
    // Lines that lie side by side again give one plain range, without brackets.
    chooseSource(*root, book, { sheet, { 0, 1, 2, 3, 4 }, { 0, 1 } });
    EXPECT_EQ("Sheet1!$B$2:$B$5", seriesOf(*root)[0]->find("c:val/c:numRef/c:f")->text().toStdString());
}

TEST(ChartEdit, onlyNamesInLabelsMayBeBroken)
{
    Workbook book;
    const auto root = newChart(PieFamily, book);
    // Switches on the labels of all series, lets the given function edit them, and answers how
    // their words may be broken. The chart is the same in both calls, so the second one also shows
    // that a ban on breaking is lifted once names of categories come in.
    const auto change = [&root](const std::function<void(Node &labels)> &edit) {
        const auto before = root->clone();
        setLabels(*root, -1, "");
        edit(*seriesOf(*root)[0]->find("c:dLbls"));
        followLabelWords(*before, *root);
        return seriesOf(*root)[0]->find("c:dLbls/c:txPr/a:bodyPr")->attribute("wrap").toStdString();
    };
    EXPECT_EQ("none", change([](Node &) {}));
    EXPECT_EQ("", change([](Node &labels) { labels.set("c:showCatName", true); }));
}

// The total came back into the chart, and single cells took in their neighbours.
TEST(ChartEdit, cellsThatLieApartKeepApartWhenLinesComeAndGo)
{
    const auto cells = [](const Node &root) {
        QStringList all;
        for (const Node *series : seriesOf(root)) {
            for (const char *data : { "c:cat", "c:val" })
                all.append(Range::toFormula(blocksOf(*series, data)).remove(QStringLiteral("Sheet1!")).remove(QLatin1Char('$')));
        }
        return all.join(QLatin1Char(' ')).toStdString();
    };
    // Row 3 is left out like a total, and column 2 likewise. In the table, what is put in within
    // or directly behind a block joins it (A2:A3 becomes A2:A4), but a row directly before a
    // single cell behind the gap doesn't. When the left out row itself is deleted, the blocks meet
    // and become one.
    const std::set<int> rows { 0, 1, 2, 4 }, everyOther { 0, 1, 3 };
    const struct {
        std::set<int> rows, columns;
        int at, count;
        bool areRows;
        const char *now;
        int marked; ///< the last point was; -1: it went
    } cases[] = {
        { rows, { 0, 1 }, 2, 1, true, "(A2:A4,A6) (B2:B4,B6)", 3 },
        { rows, { 0, 1 }, 3, 1, true, "(A2:A4,A6) (B2:B4,B6)", 3 },
        { rows, { 0, 1 }, 4, 1, true, "(A2:A3,A6) (B2:B3,B6)", 2 },
        { rows, { 0, 1 }, 1, -1, true, "(A2,A4) (B2,B4)", 1 },
        { rows, { 0, 1 }, 3, -1, true, "A2:A4 B2:B4", 2 },
        { rows, { 0, 1 }, 4, -1, true, "A2:A3 B2:B3", -1 },
        { { 0, 2 }, everyOther, 2, 1, true, "(B1,D1) (B4,D4)", 1 },
        { { 0, 2 }, everyOther, 3, 1, false, "(B1,E1) (B3,E3)", 1 },
    };
    for (const auto &c : cases) {
        Workbook book;
        const auto root = newChart(ColumnClustered, book);
        const QString sheet = book.sheetNames().first();
        // With fewer rows than columns, the series are to lie in rows. The examples lie in
        // columns, so the chart is switched first, and chooseSource goes on from there.
        if (c.rows.size() < c.columns.size())
            switchRowsAndColumns(*root, book);
        chooseSource(*root, book, { sheet, c.rows, c.columns });
        // Marks the last point, whose number shows whether looks follow their cells. With three
        // points it is 2; a row that joins makes it 3, and when its own row is deleted the mark
        // goes.
        elementOf(*root, { Part::Series, 0, pointCount(*seriesOf(*root)[0]) - 1 }, true);
        // keepLooks needs both states of chart and workbook, so these copies come before any
        // change. Then the cells move, the formulas follow, the values are read, and last the
        // looks are matched.
        const auto before = root->clone();
        Workbook now = book;
        now.shift(sheet, c.at, c.count, c.areRows);
        shiftCells(*root, sheet, c.at, c.count, c.areRows);
        refreshValues(*root, now);
        keepLooks(*before, book, *root, now, sheet, c.at, c.count, c.areRows);
        EXPECT_EQ(c.now, cells(*root)) << c.at << ' ' << c.count;
        const std::vector<Node *> marked = seriesOf(*root)[0]->all("c:dPt");
        EXPECT_EQ(c.marked, marked.empty() ? -1 : int(marked[0]->number("c:idx"))) << c.at << ' ' << c.count;
    }
}

// Hidden categories are counted among those of the chart, not by rows of the sheet. With the rows
// 1, 2 and 4 chosen, hiding 1 leaves the values of rows 1 and 4, and the look of the last point
// moves from 2 to 1.
TEST(ChartEdit, categoriesAreHiddenInChartsThatLeaveCellsOut)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    chooseSource(*root, book, { sheet, { 0, 1, 2, 4 }, { 0, 1 } });
    elementOf(*root, { Part::Series, 0, 2 }, true);
    const QByteArray before = root->toMarkup();
    const QStringList names = categoryNames(*root, &book);
    EXPECT_EQ(QStringList({ book.cell(1, 0).text, book.cell(2, 0).text, book.cell(4, 0).text }), names);
    ASSERT_TRUE(setHiddenCategories(*root, book, { 1 }));
    EXPECT_EQ(std::vector<double>({ book.cell(1, 1).number, book.cell(4, 1).number }), allValues(*root));
    EXPECT_EQ(1, seriesOf(*root)[0]->find("c:dPt")->number("c:idx"));
    EXPECT_EQ(std::set<int>({ 1 }), hiddenCategories(*root));
    EXPECT_EQ(names, categoryNames(*root, &book));
    // One more column is chosen and taken back while a category is hidden. It must stay hidden in
    // both cases, and after it is shown again the markup has to equal that of the start.
    chooseSource(*root, book, { sheet, { 0, 1, 2, 4 }, { 0, 1, 2 } });
    EXPECT_EQ(std::set<int>({ 1 }), hiddenCategories(*root)) << "one more series";
    chooseSource(*root, book, { sheet, { 0, 1, 2, 4 }, { 0, 1 } });
    ASSERT_TRUE(setHiddenCategories(*root, book, {}));
    EXPECT_EQ(before, root->toMarkup());
}

TEST(ChartEdit, rowsAndColumnsAreSwitchedWithoutTheTotalBetweenThem)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    // Three rows and two columns of amounts, with a gap in each direction. Switched, the six
    // values must come as 0, 3, 1, 4, 2, 5 of the old list: the first row, then the second, then
    // the third.
    chooseSource(*root, book, { book.sheetNames().first(), { 0, 1, 2, 4 }, { 0, 1, 3 } });
    const std::vector<double> values = allValues(*root);
    ASSERT_TRUE(switchRowsAndColumns(*root, book));
    ASSERT_EQ(3u, seriesOf(*root).size());
    EXPECT_EQ((std::vector<double> { values[0], values[3], values[1], values[4], values[2], values[5] }), allValues(*root));
    ASSERT_TRUE(switchRowsAndColumns(*root, book));
    EXPECT_EQ(values, allValues(*root));
    chooseSource(*root, book, { book.sheetNames().first(), { 0, 1, 2, 4 }, { 0, 1, 2, 3 } });
    // Hides the middle one of three series. After the switch it is the hidden category 1, and the
    // switch back gives two shown series again rather than three.
    setSeriesFiltered(*root, 1, true);
    ASSERT_TRUE(switchRowsAndColumns(*root, book));
    EXPECT_EQ(std::set<int>({ 1 }), hiddenCategories(*root)) << "still out of sight";
    ASSERT_TRUE(switchRowsAndColumns(*root, book));
    EXPECT_EQ(2u, seriesOf(*root).size());
    setSeriesFiltered(*root, 1, false);
    // A series with cells of its own makes no table of them.
    setNumbers(*seriesOf(*root)[1]->find("c:val"), { 1, 2, 3 }, QStringLiteral("(Sheet1!$D$2,Sheet1!$D$4:$D$5)"));
    // The middle series now takes the rows 2, 4 and 5 while its neighbours take 2, 3 and 5. No
    // table has such lines, so switching is refused.
    EXPECT_FALSE(switchRowsAndColumns(*root, book));
}

// Other programs had to repair the file.
TEST(ChartEdit, titlesFromDataTakeOneLookFromATemplate)
{
    Workbook book, other;
    const auto root = newChart(ColumnClustered, book), model = newChart(ColumnClustered, other);
    // This title takes its words from the data and therefore has its look in c:txPr. The other
    // chart has words of its own with a look beside them. Taking both looks over would put a
    // second set into an element that may hold only one of each part.
    setTitle(*root->make("c:chart"), QString(""));
    setTitle(*model->make("c:chart"), QStringLiteral("Sales"));
    for (const char *part : { "a:bodyPr", "a:lstStyle", "a:p/a:pPr/a:defRPr" })
        model->find("c:chart/c:title")->make("c:txPr")->make(part); // today's files have it beside the words
    applyTemplate(*root, *model);
    const Node *look = root->find("c:chart/c:title/c:txPr");
    ASSERT_TRUE(look);
    for (const char *part : { "a:bodyPr", "a:lstStyle", "a:p" })
        EXPECT_EQ(1u, look->all(part).size()) << part;
    EXPECT_EQ(1u, look->find("a:p")->all("a:pPr").size());
}

// "900" stood above each bar in another program, whatever numbers people had typed.
TEST(ChartEdit, labelsRepeatTheFormatOfTheirNumbers)
{
    Workbook book;
    const auto root = newChart(ChartType::ColumnClustered, book);
    Node *series = groupsOf(*root).front()->all("c:ser").front();
    // Labels linked to their numbers, written as "1" or "true", take the format of the values, and
    // "0%" where they show shares. Those that aren't linked keep the format that they have, even a
    // fixed text.
    const struct {
        const char *isLinked, *share, *format;
    } cases[] = { { "1", "0", "#,##0" }, { "true", "0", "#,##0" }, { "1", "1", "0%" }, { "0", "0", "\"900\"" } };
    for (const auto &c : cases) {
        series->make("c:val/c:numRef/c:numCache/c:formatCode")->setText(QStringLiteral("#,##0"));
        // Removes the labels of the case before, so that its switches don't mix with the new ones.
        // Value and share then exclude each other: the value is shown just when share is "0".
        series->remove("c:dLbls");
        Node *format = series->make("c:dLbls/c:numFmt");
        format->setAttribute("formatCode", "\"900\"");
        format->setAttribute("sourceLinked", c.isLinked);
        series->set("c:dLbls/c:showVal", c.share[0] == '0');
        series->set("c:dLbls/c:showPercent", c.share);
        followFormats(*root);
        EXPECT_EQ(QString::fromLatin1(c.format), series->find("c:dLbls/c:numFmt")->attribute("formatCode")) << c.isLinked << c.share;
    }
}
