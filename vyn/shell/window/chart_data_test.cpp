/*
 * Drives the window of a chart's cells as people do, with keys, the clipboard and undo, and then
 * reads what the chart says. The fixture inserts a chart, opens its cells and keeps their table in
 * a guarded pointer, so a test has to call showNewChart or showCells before it chooses, reads or
 * pastes cells. What the chart shows comes from its layer, as source or markup, and is compared
 * with the table's model. Rows and columns of the model count from 0, so cell (1, 1) is B2 of the
 * sheet.
 */
#include "core/app/command/commands.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/taskpane/format_fields.h"
#include "core/base/link_address.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/markup/package.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/gate/gate.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/formatting/chart_groups.h"

#include <QAction>
#include <QBuffer>
#include <QClipboard>
#include <QDateTime>
#include <QFile>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QTableView>
#include <QTreeWidget>
#include <qtestsupport_core.h>

#include <set>

namespace {

/// The cells that a chart is made of, in their window.
struct ChartDataTest : FrontTest {
    /// Those of the selected chart.
    bool showCells()
    {
        // The table is looked up in the main window after the command has opened it. Being a
        // guarded pointer, cells turns null if the table is destroyed, which is why it is tested
        // again after settle().
        cells = charts::editData() ? window->findChild<QTableView *>() : nullptr;
        settle();
        if (cells)
            choose(1, 1);
        return cells;
    }
    // The order matters: the cells are those of the selected chart, so a chart has to be inserted
    // before they are opened.
    bool showNewChart() { return charts::insert({ chart::ColumnClustered, {} }) == S_OK && showCells(); }
    /// Whatever keys a test before held.
    void choose(int row, int column) { cells->selectionModel()->setCurrentIndex(cells->model()->index(row, column), QItemSelectionModel::ClearAndSelect); }
    // Reads what an editor would start with, which can differ from what is displayed. Tests of
    // number formats ask the model for its display text instead.
    QString at(int row, int column) const { return cells->model()->index(row, column).data(Qt::EditRole).toString(); }
    void pressWithControl(Qt::Key key)
    {
        // Goes straight to the table, whatever has the focus, unlike keys that are sent with
        // type().
        QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier);
        QCoreApplication::sendEvent(cells, &event);
        settle();
    }
    void paste(const char *table)
    {
        QApplication::clipboard()->setText(QString::fromUtf8(table));
        // The table lands with its first cell in A1, as a whole new table would. Tests that paste
        // elsewhere fill the clipboard and choose the cell themselves.
        choose(0, 0);
        pressWithControl(Qt::Key_V);
    }

    QPointer<QTableView> cells;
};

}

// They moved the whole chart.
TEST_F(ChartDataTest, arrowsLeadFromAnElementToTheNext)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayerControl *control = charts::active();
    const auto placeOfChart = [control] { return control->chart()->frame()->offset(); };
    // Kept to tell apart the two things an arrow can do: go on to another element, or move the
    // frame.
    const QPointF place = placeOfChart();
    const chart::PartRef series { chart::Part::Series, 0 };
    control->selectElement(series);
    const auto pressed = [&](Qt::Key arrow) {
        type(int(arrow));
        settle();
        return control->selectedElement();
    };
    // The selection begins with the series as a whole, so the first Right enters it at point 0 and
    // the second goes on to point 1.
    EXPECT_EQ(0, pressed(Qt::Key_Right).point);
    EXPECT_EQ(1, pressed(Qt::Key_Right).point);
    // Down leaves the series and Up comes back to the whole of it, not to the point that was
    // selected before.
    EXPECT_TRUE(pressed(Qt::Key_Down) != series);
    EXPECT_TRUE(pressed(Qt::Key_Up) == series);
    EXPECT_EQ(place, placeOfChart());
    // An empty reference selects nothing inside the chart, so the same key now moves the frame.
    control->selectElement({});
    pressed(Qt::Key_Right);
    EXPECT_NE(place, placeOfChart()) << "without one they still do";
}

// The first figure after a click on a series was the old one again, or both together.
TEST_F(ChartDataTest, whatIsTypedStaysWhileCellsGetOtherColours)
{
    ASSERT_TRUE(showNewChart());
    // Opens an editor in cell (1, 1) and leaves it open, with the figure half typed.
    type("6");
    QAbstractItemModel *model = cells->model();
    // Announces the whole sheet as changed, as new colours do. An editor that took its value from
    // the model again would lose the 6, and one that selected its text again would have it
    // replaced by the 4. Either way the cell wouldn't end with 64.
    Q_EMIT model->dataChanged(model->index(0, 0), model->index(model->rowCount() - 1, model->columnCount() - 1));
    type("4");
    type(Qt::Key_Tab);
    EXPECT_EQ("64", at(1, 1));
}

// Words went nowhere; a formula vanished, and left a file that others couldn't read.
TEST_F(ChartDataTest, newTitlesAreTypedOverAndTakeFormulasAsWords)
{
    const auto run = [](ULONG command) { return runCommand(CommandCall::here(command)); };
    press(window->currentView(), { 5, 5 });
    // Puts an equation on the slide so that there is one to copy. The chart comes after it, or
    // selecting everything would take the chart too.
    ASSERT_EQ(S_OK, equations::insert(QStringLiteral("E_n=1/n^2")));
    run(CmdSelectAll);
    run(CmdCopy);
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    const chart::KCTChartLayer *layer = charts::active()->chart();
    window->commands()->findCommand("ChartAxisTitleValue")->trigger();
    settle();
    run(CmdSelectAll); // the words of what is selected in the chart
    type("Energy: ");
    // While the words of a title are being typed, no equation can be inserted, so pasting one has
    // to fall back to its plain text.
    EXPECT_FALSE(equations::canInsert());
    run(CmdPaste);
    type(Qt::Key_Escape);
    // The title is read from the markup that is shown, by its path below the value axis. Its text
    // joins what was typed, "Energy: ", with the words of the formula.
    const chart::Node *title = chart::axisOf(layer->shown(), chart::ValueAxis)->find("c:title/c:tx/c:rich");
    ASSERT_TRUE(title);
    EXPECT_EQ("Energy: E_n=1/n^2", chart::plainText(title->find("a:p")->toFragment()));
    // That is the markup of equations, which must not get into a chart's title.
    EXPECT_FALSE(layer->markup().contains("oMath"));
}

// The commands named after categories act on the axis that lies below, whichever kind it is. With
// columns that is the category axis, with the second type the value axis.
TEST_F(ChartDataTest, horizontalIsWhatLiesAlsoBelowBars)
{
    const std::pair<chart::ChartType, chart::AxisKind> cases[] = { { chart::ColumnClustered, chart::CategoryAxis }, { chart::chartTypeFromApi(57), chart::ValueAxis } };
    for (const auto &[type, below] : cases) {
        ASSERT_EQ(S_OK, charts::insert({ type, {} }));
        window->commands()->findCommand("ChartAxisTitleCategory")->trigger();
        window->commands()->findCommand("ChartAxisCategory")->trigger();
        const chart::Node &root = charts::active()->chart()->shown();
        for (const chart::AxisKind kind : { chart::CategoryAxis, chart::ValueAxis }) {
            // Exactly one of the two axes has to get the title and be switched off. Checking both
            // also catches a command that changed the other one, or both.
            EXPECT_EQ(kind == below, bool(chart::axisOf(root, kind)->find("c:title"))) << type;
            EXPECT_EQ(kind == below, chart::axisOf(root, kind)->flag("c:delete")) << type;
        }
    }
}

// Stands for a selected chart before the fields of the format pane, which find what they change
// through host(). It doesn't own the frame.
struct ChartItem final : FormatItem {
    drawing::AbstractShape *host() override { return chart; }
    drawing::AbstractShape *chart = nullptr;
};

// "2026-01-01" stayed in the box, but was stored nowhere.
TEST_F(ChartDataTest, axesOfDatesBeginWithADateThatIsTyped)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    KCTChartLayer *layer = charts::active()->chart();
    // The axis has to be one of dates first, so that words such as "Jan 2025" can be taken for a
    // day.
    charts::changeData(layer, "Dates", [](Node &root, const Workbook &) { setDateAxis(root, *axisOf(root, CategoryAxis), true); });
    // Looks the axis up anew at each call, so no node is kept while the fields change the markup.
    const auto axis = [layer] { return axisOf(layer->shown(), CategoryAxis); };
    // An axis is selected by its id in the last place. The series and point before it are -1, for
    // none.
    charts::active()->selectElement({ Part::Axis, -1, -1, int64_t(axis()->number("c:axId")) });
    ChartItem item;
    item.chart = layer->frame();
    const std::unique_ptr<KxFormatGroupContent> options(createChartGroup(nullptr, guidFromName("FormatContent::ChartAxis")));
    const KFormatField &minimum = static_cast<KFormatFieldsContent *>(options.get())->fields()[0];
    // The steps build on each other. "no day" is no date, so the 46023 of the step before stays.
    // Days are counted as sheets count them: 46023 is 1 January 2026, 46054 is 31 days later, and
    // "Jan 2025" is the first of that month, 45658.
    const struct {
        const char *typed;
        int stored;
    } cases[] = { { "2026-01-01", 46023 }, { "no day", 46023 }, { "46054", 46054 }, { "Jan 2025", 45658 }, { "", 0 } };
    for (const auto &c : cases) {
        minimum.set(item, QString::fromLatin1(c.typed));
        EXPECT_EQ(c.stored, axis()->number("c:scaling/c:min")) << c.typed;
        // Whatever the field shows must be understood when it comes back unchanged, or leaving the
        // box would move the axis.
        minimum.set(item, minimum.get(item)); // shown as it is read
        EXPECT_EQ(c.stored, axis()->number("c:scaling/c:min")) << c.typed;
    }
}

// A limit is typed and shown in the number format of its axis, but stored as a plain number. Times
// are fractions of a day: 6:15 is 6.25 / 24, and 6:15:30 is 21600 + 900 + 30 = 22530 seconds of
// 86400.
TEST_F(ChartDataTest, fieldsOfAnAxisSpeakAsItsNumbersDo)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    KCTChartLayer *layer = charts::active()->chart();
    const auto axis = [layer] { return axisOf(layer->shown(), ValueAxis); };
    charts::active()->selectElement({ Part::Axis, -1, -1, int64_t(axis()->number("c:axId")) });
    ChartItem item;
    item.chart = layer->frame();
    const std::unique_ptr<KxFormatGroupContent> options(createChartGroup(nullptr, guidFromName("FormatContent::ChartAxis")));
    const std::vector<KFormatField> &fields = static_cast<KFormatFieldsContent *>(options.get())->fields();
    // Taken by their places among the fields: the second is the maximum, the last the number
    // format. A field added at the end or before the maximum would need a change here.
    const KFormatField &maximum = fields[1], &format = fields.back();
    const struct {
        const char *pattern, *typed, *shown;
        double stored;
    } cases[] = { { "[h]:mm", "6:15", "6:15", 6.25 / 24 }, { "h:mm:ss", "6:15:30", "6:15:30", 22530 / 86400.0 }, { "[m]:ss", "5:30", "5:30", 330 / 86400.0 },
        { "0.0", "0.25", "0.25", 0.25 }, { "yyyy-mm-dd", "2026-01-01", "1/1/2026", 46023 } };
    for (const auto &c : cases) {
        // The format is set before the maximum, since it decides how the maximum is shown: 5:30 is
        // minutes and seconds under [m]:ss, so 330 seconds.
        format.set(item, QString::fromLatin1(c.pattern));
        maximum.set(item, QString::fromLatin1(c.typed));
        // The tolerance of 1e-9 days is less than a tenth of a millisecond, far below the second
        // that these formats show.
        EXPECT_NEAR(c.stored, axis()->number("c:scaling/c:max"), 1e-9) << c.pattern;
        EXPECT_EQ(c.shown, maximum.get(item).toString().toStdString()) << c.pattern;
    }
}

// A series of the first type can't have a trendline, one of columns can, and both can have labels.
// Asking for labels too shows that the command is off because of the kind of chart and not because
// nothing is selected.
TEST_F(ChartDataTest, menusOfSeriesOfferWhatTheirKindCanHave)
{
    const std::pair<chart::ChartType, bool> cases[] = { { chart::chartTypeFromApi(5), false }, { chart::ColumnClustered, true } };
    for (const auto &[type, takesTrend] : cases) {
        ASSERT_EQ(S_OK, charts::insert({ type, {} }));
        charts::active()->selectElement({ chart::Part::Series, 0 });
        EXPECT_EQ(takesTrend, stateOf(CommandCall::here(CmdAddTrendline)).enabled) << type;
        EXPECT_TRUE(stateOf(CommandCall::here(CmdAddDataLabel)).enabled) << type;
    }
}

// They went on changing a chart that nobody saw.
TEST_F(ChartDataTest, chartDataAreThoseOfTheChartThatIsChosen)
{
    // Each of the two documents gets its own chart. The second one's tab is in front at the end,
    // so the cells opened next are of its chart.
    const auto begin = [this](int tab) {
        pressTab(tab);
        return charts::insert({ chart::ColumnClustered, {} });
    };
    ASSERT_EQ(S_OK, begin(0));
    ASSERT_EQ(S_OK, begin(1));
    ASSERT_TRUE(showCells());
    const auto cell = [&](int row, int column) { return cells->model()->index(row, column); };
    // Marks the second chart's cells, so that one can see when the table has gone over to the
    // other chart.
    ASSERT_TRUE(cells->model()->setData(cell(1, 0), "Here"));
    pressTab(0);
    QElapsedTimer time;
    // The table changes its chart some time after the tab does. The loop ends when the mark is
    // gone, when the table itself is gone, or after 5 seconds.
    for (time.start(); cells && cell(1, 0).data() == "Here" && time.elapsed() < 5000;)
        settle();
    ASSERT_TRUE(cells);
    // Counted after the change of tabs, so that a difference can come from the one figure written
    // below. It has to reach the first document and leave the second as it is.
    const int changes = first->changeCount(), behind = second->changeCount();
    EXPECT_TRUE(cells->model()->setData(cell(1, 1), "7"));
    EXPECT_NE(changes, first->changeCount());
    EXPECT_EQ(behind, second->changeCount());
}

// A figure that was changed in the chart alone went away with a look at the cells.
TEST_F(ChartDataTest, lookingAtChartDataChangesNothing)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    charts::changeData(layer, "Other figure", [](chart::Node &root, const chart::Workbook &) {
        // Changes the figure that the chart keeps for itself, not the cell it came from. From here
        // on chart and workbook disagree.
        chart::seriesOf(root)[0]->find("c:val/c:numRef/c:numCache/c:pt/c:v")->setText(QStringLiteral("584"));
    });
    const auto shown = [&] { return layer->source()->groups[0].series[0].values[0]; };
    const QByteArray before = layer->markup();
    ASSERT_EQ(584, shown());
    ASSERT_TRUE(showCells());
    // Opening the cells must not read them into the chart, or the 584 would be lost without anyone
    // having changed anything.
    EXPECT_EQ(before, layer->markup());
    // A change of another cell makes the chart read its cells again, so its first value becomes
    // that of cell (1, 1).
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(2, 1), "7"));
    EXPECT_EQ(cells->model()->index(1, 1).data().toDouble(), shown()) << "as the cells say from then on";
}

// Recording must not disturb the way through the cells. Each Tab stores a figure and goes one
// column to the right, so three of them fill (1, 1) to (1, 3), and the last is written down as
// cell D2.
TEST_F(ChartDataTest, tabGoesOnWhileAMacroIsRecorded)
{
    ASSERT_TRUE(showNewChart());
    ASSERT_EQ(S_OK, KMacroStore::instance().engine()->startRecording());
    cells->setFocus();
    for (const char *figure : { "120", "80", "40" }) {
        type(QString::fromLatin1(figure));
        type(Qt::Key_Tab);
    }
    const QString text = KMacroStore::instance().engine()->stopRecording(QStringLiteral("Figures"));
    EXPECT_EQ(QStringList({ "120", "80", "40" }), QStringList({ at(1, 1), at(1, 2), at(1, 3) }));
    EXPECT_TRUE(text.contains(QLatin1String("Range(\"D2\").Value = 40"))) << qPrintable(text);
}

// The end of an old table passed for part of the new one.
TEST_F(ChartDataTest, shorterTablesTakeThePlaceOfLongerOnes)
{
    ASSERT_TRUE(showNewChart());
    // Cells that belong to the chart have a coloured background, the others a white one.
    const auto isShown = [&](int row) { return cells->model()->index(row, 1).data(Qt::BackgroundRole).value<QColor>() != QColor(Qt::white); };
    // The rows include the heading: five lines of figures make 6. A table without a heading, or a
    // heading alone, doesn't count as a new table, so the last two steps leave the 5 rows of the
    // one before.
    const struct {
        const char *pasted;
        int rows; ///< of the chart
    } steps[] = { { "km\tHeight\n0\t1200\n1\t1300\n2\t1500\n3\t1900\n4\t1800", 6 }, { "km\tHeight\n0\t800\n1\t900", 3 },
        { "km\tHeight\n0\t1200\n1\t1300\n2\t1500\n3\t1900", 5 }, { "0\t7\n1\t8", 5 }, { "km\tWay", 5 } };
    for (const auto &step : steps) {
        paste(step.pasted);
        // Looks at the last row of the chart and at the one below it, so a range that is too short
        // or too long by one is found.
        EXPECT_TRUE(isShown(step.rows - 1)) << step.pasted;
        EXPECT_FALSE(isShown(step.rows)) << step.pasted;
    }
}

// Last month's figures stayed in the chart below a table that begins with a heading, and kept new lines out of it.
TEST_F(ChartDataTest, shorterTablesLeaveNothingOfTheOldOne)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    // Writes the chart as one line: the names of its series, then each category with the figure of
    // the first series. A missing figure adds nothing, so "Inland" stands alone while North with 1
    // becomes "North1".
    const auto shown = [] {
        QStringList names;
        const std::vector<Series> all = charts::active()->chart()->source()->groups[0].series;
        for (const Series &series : all)
            names.append(series.name);
        for (size_t i = 0; i < all[0].values.size(); ++i)
            names.append(all[0].categories.value(int(i)) + (std::isnan(all[0].values[i]) ? QString() : QString::number(all[0].values[i])));
        return names.join('|').toStdString();
    };
    const char *old = "Region\tPlan\tIst\tRest\nNorth\t1\t2\t3\nWest\t3\t4\t3\nEast\t5\t6\t3\nSouth\t7\t8\t3";
    paste(old);
    // The heading line has no figures, once because its cells are missing and once because they
    // hold dashes. Both have to give the same chart.
    for (const char *first : { "Inland", "Inland\t-\t-" }) {
        paste((QByteArray("Region\tPlan\tIst\n") + first + "\nNorth\t1\t2").constData());
        EXPECT_EQ("Plan|Ist|Inland|North1", shown()) << first;
        // The new table fills rows 0 to 2 and columns 0 to 2. A name directly below it and one
        // directly beside it must extend the chart, which needs those cells to be free of the old
        // table.
        ASSERT_TRUE(cells->model()->setData(cells->model()->index(3, 0), "Centre"));
        ASSERT_TRUE(cells->model()->setData(cells->model()->index(0, 3), "Share"));
        EXPECT_EQ("Plan|Ist|Share|Inland|North1|Centre", shown()) << first;
        // Three steps: the two cells and the paste. The old table has to come back whole, with the
        // column and rows that the new one had no place for.
        second->undo().Undo(0, 3);
        wait(250);
        EXPECT_EQ("Plan|Ist|Rest|North1|West3|East5|South7", shown()) << "taken back";
        EXPECT_EQ("8", at(4, 2));
    }
    // Builds the old table without its last column and with a row for Centre. It begins like the
    // table that is there, so it adds to it, and the column Rest stays although nothing was pasted
    // there.
    paste((QByteArray(old).replace("\tRest", "").replace("\t3\n", "\n").chopped(2) + "\nCentre\t9\t9").constData());
    EXPECT_EQ("Plan|Ist|Rest|North1|West3|East5|South7|Centre9", shown()) << "one more row for some of its columns";
    EXPECT_EQ("3", at(4, 3));
    second->undo().Undo(0, 1);
    wait(250);
    // Takes three rows of all four columns. Cutting them empties part of the chart for a moment,
    // and pasting has to restore its names and order, not start a new chart.
    cells->selectionModel()->select({ cells->model()->index(0, 0), cells->model()->index(2, 3) }, QItemSelectionModel::ClearAndSelect);
    pressWithControl(Qt::Key_X);
    pressWithControl(Qt::Key_V);
    EXPECT_EQ("Plan|Ist|Rest|North1|West3|East5|South7", shown()) << "cut out and put back";
}

// The chart went on with cells beside the new table, which were cleared: it was empty, and figures that it never showed were gone.
TEST_F(ChartDataTest, aNarrowerTableIsShownWhereTheChartLeavesColumnsOut)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    KCTChartLayer *layer = charts::active()->chart();
    paste("Month\tNorth\tSouth\tSum\nJan\t1\t2\t3\nFeb\t3\t4\t7");
    // Rows 0 to 2 and columns 0 and 3 are chosen, so the chart shows Sum and leaves out North and
    // South, which lie between.
    charts::changeData(layer, "Source", [](Node &root, const Workbook &book) { chooseSource(root, book, { book.sheetNames()[0], { 0, 1, 2 }, { 0, 3 } }); });
    paste("Month\tSum\nMar\t30");
    const std::vector<Series> shown = layer->source()->groups[0].series;
    // The table of two columns takes the place of what the chart shows: one series, Sum, with 30
    // as its single figure.
    ASSERT_EQ(1u, shown.size());
    EXPECT_EQ("Sum", shown[0].name.toStdString());
    EXPECT_EQ(std::vector<double>({ 30 }), shown[0].values);
    // South's figure for February, which the chart left out, is still in its cell.
    EXPECT_EQ("4", at(2, 2));
}

// Last year's bars stayed beside the new ones where the chart's series had no name.
TEST_F(ChartDataTest, aTableWithHeadingsReplacesFiguresWithoutAny)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    KCTChartLayer *layer = charts::active()->chart();
    paste("a\t1\nb\t2\nc\t3\nd\t4");
    // Rows 0 to 3 and columns 0 to 1, with no heading row and one column of names. The series
    // therefore has no name by which the new table could be matched.
    charts::changeData(layer, "Names", [](Node &root, const Workbook &book) { setSource(root, book, { 0, 0, 0, 3, 1 }, true, { 0, 1 }); });
    paste("Laid\tShare\n1950\t7\n1960\t8");
    const std::vector<Series> shown = layer->source()->groups[0].series;
    // One series is left, so the old figures aren't kept beside it. Its name comes from the
    // heading and the years are categories, not figures.
    ASSERT_EQ(1u, shown.size());
    EXPECT_EQ("Share", shown[0].name.toStdString());
    EXPECT_EQ("1950|1960", shown[0].categories.join('|').toStdString());
}

// A year under a merged title became a bar, and June was hidden in place of the total.
TEST_F(ChartDataTest, pastedTablesKeepTheirHeadingsAndWhatIsFiltered)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    KCTChartLayer *layer = charts::active()->chart();
    // Each table is pasted over the one before, and what a step hides afterwards must stay hidden
    // in the next. Total is the third category when it is hidden and the fourth in the table that
    // follows, which then shows Jan, Feb and Mar. Net is hidden as the second series and comes
    // back as the third, which leaves Gross and Tax.
    const struct {
        const char *pasted, *series, *categories, *hiddenThen = "";
    } steps[] = {
        { "Claims\t\t\n\t\t\nLine\t2024\t2025\nMotor\t1\t2\nFire\t3\t4", "2024|2025", "Motor|Fire" },
        { "\t2024\t\t2025\t\tSum\nQuarter\tMotor\tFire\tMotor\tFire\t\nQ1\t1\t2\t3\t4\t10\nQ2\t1\t2\t3\t4\t10", "2024 Motor|2024 Fire|2025 Motor|2025 Fire|Sum", "Q1|Q2" },
        { "Name\tMeter\tkWh\nMill\t00123\t7\nSchool\t12040\t9", "kWh", "00123|12040" },
        { "Year\tPaid\tRate\n\tCHF\t%\n2024\t1\t2\n2025\t3\t4", "Paid CHF|Rate %", "2024|2025" },
        { "Month\tGross\tNet\nJan\t1\t2\nFeb\t3\t4\nTotal\t4\t6", "Gross|Net", "Jan|Feb|Total", "Total" },
        { "Month\tGross\tNet\nJan\t1\t2\nFeb\t3\t4\nMar\t3\t4\nTotal\t7\t10", "Gross|Net", "Jan|Feb|Mar" },
        { "Month\tGross\tNet\nJan\t1\t2\nTotal\t1\t2", "Gross|Net", "Jan", "Net" },
        { "Month\tGross\tTax\tNet\nJan\t\u2013\t2\t3\nFeb\t1\t2\t3", "Gross|Tax", "Jan|Feb" },
        { "Year\tQuarter\tMotor\n2025\tQ1\t7\n\tQ2\t9", "Motor", "Q1|Q2", "2025 Q2" },
        { "Year\tQuarter\tMotor\n2024\tQ1\t5\n\tQ2\t6\n2025\tQ1\t7\n\tQ2\t9", "Motor", "Q1|Q2|Q1" },
    };
    for (const auto &step : steps) {
        paste(step.pasted);
        QStringList names;
        for (const Series &series : layer->source()->groups[0].series)
            names.append(series.name);
        EXPECT_EQ(step.series, names.join('|').toStdString()) << step.pasted;
        EXPECT_EQ(step.categories, layer->source()->groups[0].series[0].categories.join('|').toStdString()) << step.pasted;
        // A name is looked for among the series first and then among the categories. Those of two
        // levels are found by both parts, as in "2025 Q2".
        charts::changeData(layer, "Filter", [&](Node &root, const Workbook &book) {
            if (const int series = names.indexOf(step.hiddenThen); series >= 0)
                setSeriesFiltered(root, series, true);
            else if (const int category = categoryNames(root, &book).indexOf(step.hiddenThen); category >= 0)
                setHiddenCategories(root, book, { category });
        });
    }
}

// Counts became 102400%, and the empty end of a row many series.
TEST_F(ChartDataTest, pastedFiguresSayWhatTheySaidBefore)
{
    ASSERT_TRUE(showNewChart());
    // The order counts, since the cells keep the format of the table before. 0.25 is shown as
    // 25.0% because 0.5% came just before it, while 1,024 has to get rid of the percent format. In
    // the last table three empty cells end each row and must not become series.
    const struct {
        const char *pasted, *first, *second;
    } steps[] = { { "\tYes\tNo\nMen\t45%\t55%", "45%", "55%" }, { "\tYes\tNo\nMen\t0.5%\t99.5%", "0.5%", "99.5%" },
        { "\tYes\tNo\nMen\t0.25\t0.75", "25.0%", "75.0%" }, { ",Yes,No\nMen,\"1,024\",312", "1,024", "312" },
        { "\tYes\tNo\t\t\t\nMen\t3%\t97%\t\t\t", "3%", "97%" } };
    const auto cell = [&](int column) { return cells->model()->index(1, column); };
    for (const auto &step : steps) {
        paste(step.pasted);
        EXPECT_EQ(QLatin1String(step.first), cell(1).data().toString()) << step.pasted;
        EXPECT_EQ(QLatin1String(step.second), cell(2).data().toString()) << step.pasted;
        EXPECT_EQ(2u, chart::seriesOf(charts::active()->chart()->shown()).size()) << step.pasted;
    }
    // In a cell of shares a bare 12 means 12%, both when it is shown and when it is edited again.
    // An amount in euros replaces that format.
    ASSERT_TRUE(cells->model()->setData(cell(1), "12"));
    EXPECT_EQ(QStringLiteral("12%"), cell(1).data().toString()) << "typed over a share";
    EXPECT_EQ(QStringLiteral("12%"), cell(1).data(Qt::EditRole).toString());
    ASSERT_TRUE(cells->model()->setData(cell(1), QStringLiteral("€52,310.45")));
    EXPECT_EQ(QStringLiteral("€52,310.45"), cell(1).data().toString()) << "euros are none";
}

// The line of a combined chart became that of another name.
// Next quarter the total was a bar, and a brand was lost.
TEST_F(ChartDataTest, whatAChartLeavesOutStaysOutWithNewFigures)
{
    using namespace chart;
    // Writes each series as its name and then its categories with their figures, so a row that
    // wrongly got into the chart shows up in the text.
    const auto shown = [] {
        QStringList all;
        for (const Series &series : charts::active()->chart()->source()->groups[0].series) {
            all.append(series.name + QLatin1Char(':'));
            for (size_t i = 0; i < series.values.size(); ++i)
                all.append(series.categories.value(int(i)) + QString::number(series.values[i]));
        }
        return all.join(QLatin1Char(' ')).toStdString();
    };
    const struct {
        const char *pasted;
        int row, column;
        const char *then;
        int marked; ///< where the last brand, a red one, is then
    } cases[] = {
        { "5\t6\n7\t8\n12\t14\n9\t9", 1, 1, "Q1: Ada5 Bea7 Cleo9 Q2: Ada6 Bea8 Cleo9", 2 },
        { "Brand\tQ1\tQ2\nAda\t5\t6\nBea\t7\t8\nTotal\t12\t14\nCleo\t9\t9", 0, 0, "Q1: Ada5 Bea7 Cleo9 Q2: Ada6 Bea8 Cleo9", 2 },
        { "Brand\tQ1\tQ2\nCleo\t5\t6\nAda\t7\t8\nTotal\t12\t14\nBea\t9\t9", 0, 0, "Q1: Cleo5 Ada7 Bea9 Q2: Cleo6 Ada8 Bea9", 0 },
        { "Brand\tQ3\tQ4\nAda\t5\t6\nBea\t7\t8\nTotal\t12\t14\nCleo\t9\t9", 0, 0, "Q3: Ada5 Bea7 Cleo9 Q4: Ada6 Bea8 Cleo9", 2 },
        { "7", 1, 1, "Q1: Ada7 Bea3 Cleo7 Q2: Ada2 Bea4 Cleo8", 2 },
        { "Dora\t1\t1", 5, 0, "Q1: Ada1 Bea3 Cleo7 Dora1 Q2: Ada2 Bea4 Cleo8 Dora1", 2 },
        { "Q3\n5\n6\n11\n7", 0, 3, "Q1: Ada1 Bea3 Cleo7 Q2: Ada2 Bea4 Cleo8 Q3: Ada5 Bea6 Cleo7", 2 },
        { "99", 3, 1, "Q1: Ada1 Bea3 Cleo7 Q2: Ada2 Bea4 Cleo8", 2 },
    };
    for (const auto &c : cases) {
        ASSERT_TRUE(showNewChart());
        paste("Brand\tQ1\tQ2\nAda\t1\t2\nBea\t3\t4\nTotal\t4\t6\nCleo\t7\t8");
        KCTChartLayer *layer = charts::active()->chart();
        cells->clearSelection();
        // Row 3, that of Total, is left out. The rows are selected one after another because they
        // don't lie together.
        for (const int row : { 0, 1, 2, 4 })
            cells->selectionModel()->select({ cells->model()->index(row, 0), cells->model()->index(row, 2) }, QItemSelectionModel::Select);
        // The command is found by the words on it, among the actions of the window that the cells
        // are in.
        for (QAction *action : cells->window()->findChildren<QAction *>()) {
            if (action->text() == QLatin1String("Use Selected Cells"))
                action->trigger();
        }
        // Asking for a point with true makes its element if there is none, which is enough to mark
        // it. Point 2 is Cleo.
        charts::changeData(layer, "Colour", [](Node &root, const Workbook &) { elementOf(root, { Part::Series, 0, 2 }, true); });
        EXPECT_EQ(QColor(Qt::white), cells->model()->index(3, 1).data(Qt::BackgroundRole).value<QColor>());
        const std::string before = shown();
        QApplication::clipboard()->setText(QString::fromUtf8(c.pasted));
        choose(c.row, c.column);
        pressWithControl(Qt::Key_V);
        EXPECT_EQ(c.then, shown()) << c.pasted;
        const std::vector<Node *> marked = seriesOf(layer->shown())[0]->all("c:dPt");
        ASSERT_EQ(1u, marked.size()) << c.pasted;
        EXPECT_EQ(c.marked, marked[0]->number("c:idx")) << c.pasted;
        // One step must take back the whole paste, the cells together with what the chart made of
        // them.
        second->undo().Undo(0, 1);
        EXPECT_EQ(before, shown()) << c.pasted;
    }
}

// A series and its points are known by their names when a table is sorted, extended or shortened.
// The tables follow one another on the same chart, so each has to keep what the one before left.
TEST_F(ChartDataTest, looksFollowNamesThatAreSortedOrMoved)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    KCTChartLayer *layer = charts::active()->chart();
    const auto indexOf = [&](const char *name) {
        for (const Node *series : seriesOf(layer->shown())) {
            // With the signs around it the name has to be the whole text of an element, so a
            // longer name that contains it doesn't match. Without a match the result is -1.
            if (series->find("c:tx")->toFragment().contains(QByteArray(">") + name + "<"))
                return int(series->number("c:idx"));
        }
        return -1;
    };
    paste("\tBirths\tDeaths\nNorth\t1\t2\nWest\t3\t4\nEast\t5\t6");
    // Marks West, which is point 1 in this table. The next one is sorted otherwise and has West in
    // its third row, point 2.
    charts::changeData(layer, "Colour", [](Node &root, const Workbook &) { elementOf(root, { Part::Series, 0, 1 }, true); });
    paste("\tDeaths\tBirths\nEast\t6\t5\nNorth\t2\t1\nWest\t4\t3");
    EXPECT_EQ(0, indexOf("Births"));
    EXPECT_EQ(1, indexOf("Deaths"));
    EXPECT_TRUE(elementOf(layer->shown(), { Part::Series, 0, 2 })) << "that of West";

    // Makes one series a line and marks a point of the other, so that the tables below can show
    // whether the kind of a series goes along with its name too.
    charts::changeData(layer, "Line", [](Node &root, const Workbook &) {
        changeSeriesType(root, 0, chartTypeFromApi(4), false);
        elementOf(root, { Part::Series, 1, 2 }, true);
    });
    const auto lines = [&] {
        QStringList names;
        for (const Group &group : layer->source()->groups) {
            // Groups of other kinds give an empty list, so the names of lines are what remains.
            for (const Series &series : group.kind == Group::Lines ? group.series : std::vector<Series>())
                names.append(series.name);
        }
        return names.join('|').toStdString();
    };
    const std::string line = lines();
    // Moves comes in between the two known columns, and two towns come before West, which is point
    // 4 now. The line must not pass to the new column just because that is second.
    paste("\tDeaths\tMoves\tBirths\nEast\t6\t1\t5\nNorth\t2\t1\t1\nSouth\t2\t1\t1\nCentre\t2\t1\t1\nWest\t4\t1\t3");
    EXPECT_EQ(line, lines());
    EXPECT_TRUE(elementOf(layer->shown(), { Part::Series, 1, 4 })) << "further below";
    paste("\tDeaths\tBirths\nEast\t6\t5\nWest\t4\t3");
    EXPECT_EQ(line, lines());
    EXPECT_TRUE(elementOf(layer->shown(), { Part::Series, 1, 1 })) << "further above";
    paste("\tBirths\tMoves\nEast\t6\t5\nWest\t4\t3");
    EXPECT_EQ("Moves", lines()) << "as many go on one by one";
    paste("\tDeaths\tMoves\nEast\t6\t5\nWest\t4\t3");
    paste("\tDeaths\tBirths\nEast\t6\t5\nNorth\t2\t1\nWest\t4\t3");

    // Moves a column by cutting it and pasting it behind the other. Between the two keys the chart
    // is without it, and it still has to get its old index 1 back.
    cells->selectColumn(1);
    pressWithControl(Qt::Key_X);
    cells->selectColumn(3);
    pressWithControl(Qt::Key_V);
    EXPECT_EQ(1, indexOf("Deaths"));
}

// A row that goes away and comes back gets its colours again, but not the words of its label,
// which must leave the file with the row.
TEST_F(ChartDataTest, pointsThatComeBackHaveTheirLooks)
{
    using namespace chart;
    const char *const all = "\tShare\nNorth\t1\nWest\t3\nEast\t5\nSouth\t7";
    // Both mean the fourth point, South, once as the point itself and once as its label.
    const PartRef last { Part::Series, 0, 3 }, label { Part::Labels, 0, 3 };
    for (const int type : { 5, 51, 4, 1 }) { // pies, columns, lines, areas
        ASSERT_EQ(S_OK, charts::insert({ chartTypeFromApi(type), {} }));
        ASSERT_TRUE(showCells());
        paste(all);
        charts::changeData(charts::active()->chart(), "Colour", [&](Node &root, const Workbook &) {
            setFill(*elementOf(root, last, true), "<a:solidFill><a:srgbClr val=\"C00000\"/></a:solidFill>");
            setLabel(root, 0, 3, "");
            setFill(*elementOf(root, label, true), "<a:solidFill><a:srgbClr val=\"00B050\"/></a:solidFill>");
            setWords(*elementOf(root, label), QStringLiteral("secret"));
        });
        // A missing element gives empty text, so the checks below fail with the type of the chart
        // instead of ending the program.
        const auto look = [](const PartRef &part) {
            const Node *element = elementOf(*charts::shown(), part);
            return element ? element->toFragment() : QByteArray();
        };
        // Drops East and South. The words written into South's label must not stay behind in the
        // markup, where nobody would see them.
        paste("\tShare\nNorth\t1\nWest\t3");
        EXPECT_FALSE(charts::active()->chart()->markup().contains("secret")) << type;
        paste(all);
        // With 0 the chart is looked at as it was pasted. 1 goes back over the last paste and 2
        // over both, so the looks must also come back by redoing.
        for (const int steps : { 0, 1, 2 }) {
            second->undo().Undo(0, steps);
            second->undo().Redo(0, steps);
            EXPECT_TRUE(look(last).contains("C00000")) << type << ' ' << steps;
            EXPECT_TRUE(look(label).contains("00B050")) << type << ' ' << steps;
        }
    }
}

// Its other series went on without the new row, and so did the names.
TEST_F(ChartDataTest, newRowsAreForAllSeriesThoughOneLeavesSomeOut)
{
    using namespace chart;
    ASSERT_TRUE(showNewChart());
    paste("Brand\tQ1\tQ2\nAda\t1\t2\nBea\t3\t4\nCleo\t5\t6\nDora\t7\t8");
    const KCTChartLayer *layer = charts::active()->chart();
    charts::changeData(charts::active()->chart(), "Source", [](Node &root, const Workbook &book) {
        // The second series takes C2, C3 and C5 and leaves out C4, the 6 of Cleo, while the first
        // still takes all four rows.
        setNumbers(*seriesOf(root)[1]->find("c:val"), {}, QStringLiteral("(Sheet1!$C$2:$C$3,Sheet1!$C$5)"));
        refreshValues(root, book);
    });
    wait(250);
    const auto add = [this](const char *row, int at) {
        QApplication::clipboard()->setText(QString::fromUtf8(row));
        choose(at, 0);
        pressWithControl(Qt::Key_V);
    };
    add("Emil\t9\t10", 5);
    // The second row goes below one that was itself just added, so the chart has to have taken in
    // the first.
    add("Fee\t11\t12", 6);
    const std::vector<Series> shown = layer->source()->groups[0].series;
    // The first series has all six rows, the second has five, still without Cleo's 6 but with the
    // 10 and 12 that are new.
    EXPECT_EQ(std::vector<double>({ 1, 3, 5, 7, 9, 11 }), shown[0].values);
    EXPECT_EQ(std::vector<double>({ 2, 4, 8, 10, 12 }), shown[1].values);
    EXPECT_EQ("Fee", shown[0].categories.last().toStdString());
}

// A new row takes the format of its columns: separators between thousands for one, per cent for
// the other. So 45 becomes 45% where the cells above are shares.
TEST_F(ChartDataTest, newRowsShowTheirNumbersLikeTheOthers)
{
    ASSERT_TRUE(showNewChart());
    paste("\tCatch\tShare\nMay\t12,876\t25%\nJune\t9,451\t75%");
    const auto shown = [this](int row, int column) { return cells->model()->index(row, column).data().toString(); };
    const auto write = [this](int row, int column, const char *text) { cells->model()->setData(cells->model()->index(row, column), QLatin1String(text), Qt::EditRole); };
    write(3, 0, "July");
    write(3, 1, "5,600.5");
    write(3, 2, "45");
    EXPECT_EQ("5,600.5 45%", shown(3, 1) + ' ' + shown(3, 2));
    // The column shows whole numbers so far. The format it hands on must not round what is pasted:
    // 1234.5 gets its separator and keeps the half, and 0.4 doesn't become 0.
    QApplication::clipboard()->setText("August\t1234.5\nSeptember\t0.4");
    choose(4, 0);
    pressWithControl(Qt::Key_V);
    EXPECT_EQ("1,234.5 0.4", shown(4, 1) + ' ' + shown(5, 1)) << "but nothing of them is lost";
}

// Names stand in two columns here, and an empty cell in the first one means the same as the row
// above. A row that begins with such a cell still has to join the chart below it.
TEST_F(ChartDataTest, namesOfTwoLevelsGoOnBehindATotal)
{
    using namespace chart;
    for (const char *table : { "Year\tQuarter\tMotor\n2025\tQ1\t5\n\tQ2\t6\nTotal\t\t11\n2026\tQ1\t7", "Town\tHouse\tMotor\nWell\tA\t5\n\tB\t6\nTotal\t\t11\nMill\tA\t7",
             "Year\tMonth\tMotor\n2025\t1\t5\n\t2\t6\nTotal\t\t11\n2026\t1\t7", "Year\tQuarter\tMotor\n2025\tQ1\t5\nTotal\t\t11\n2026\tQ1\t7\n\tQ2\t7" }) {
        ASSERT_TRUE(showNewChart());
        paste(table);
        const int total = QByteArray(table).indexOf("Total") > 45 ? 3 : 2;
        charts::changeData(charts::active()->chart(), "Source", [total](Node &root, const Workbook &book) {
            // Rows 0 to 4 and columns 0 to 2, with one row of headings and two columns of names.
            // After that the rows are chosen as a set, since they needn't lie together.
            setSource(root, book, { book.sheetNames()[0], 0, 0, 4, 2 }, true, { 1, 2 });
            std::set<int> rows { 0, 1, 2, 3, 4 };
            rows.erase(total);
            chooseSource(root, book, { book.sheetNames()[0], rows, { 0, 1, 2 } });
        });
        wait(250);
        // The first cell is empty, so the line starts no new group and has its own name in the
        // second column.
        QApplication::clipboard()->setText(QStringLiteral("\tQ3\t8"));
        choose(5, 0);
        pressWithControl(Qt::Key_V);
        const Series shown = charts::active()->chart()->source()->groups[0].series[0];
        // Five rows without one leave the heading and three lines of figures. The pasted line
        // makes four, and its 8 is the last.
        ASSERT_EQ(4u, shown.values.size()) << table;
        EXPECT_EQ(8, shown.values[3]) << table;
        EXPECT_EQ("Q3", shown.categories.value(3).toStdString()) << table;
    }
}

// October's red went to November with the next month's table.
TEST_F(ChartDataTest, markedMonthsStayMarkedInTheNextTable)
{
    using namespace chart;
    // A mark goes with its name when months move on: Oct is 3 in the first table and 2 in the
    // next. A mark on the last row stays on the last row, so that of Nov goes to Dec. If a marked
    // month at the beginning drops out, its mark goes too. Where a table just grows at its end,
    // Sep keeps the mark at 2.
    const struct {
        const char *old, *now;
        int marked, then; ///< -1: none
    } cases[] = { { "Jul Aug Sep Oct Nov", "Aug Sep Oct Nov Dec", 3, 2 }, { "Jul Aug Sep Oct Nov", "Aug Sep Oct Nov Dec", 4, 4 }, { "Jul Aug Sep Oct Nov", "Aug Sep Oct Nov Dec", 0, -1 },
        { "Jul Aug Sep Sum", "Aug Sep Oct Sum", 3, 3 }, { "Jul Aug Sep Sum", "Aug Sep Oct Sum", 1, 0 }, { "Jul Aug Sep", "Aug Oct Nov", 1, 1 },
        { "Q2 Price FX Q3", "Q3 Price FX Grants Q4", 3, 4 }, { "Q2 Price FX Q3", "Q3 Price FX Grants Tax Q4", 3, 5 }, { "Q2 Price FX Q3", "Q3 Price FX Grants Q4", 0, 0 },
        { "Q2 Price FX Q3", "Q3 Price Q4", 3, 2 }, { "Jul Aug Sep", "Jul Aug Sep Oct", 2, 2 } };
    for (const auto &c : cases) {
        ASSERT_TRUE(showNewChart());
        // Each space ends a row, so "Jul Aug" becomes a line for Jul with 1 and 2 and one for Aug
        // with the same. The figures are equal on purpose: only names and places can tell the rows
        // apart.
        const auto table = [](const char *months) { return "\tTotal\tPlan\n" + QByteArray(months).replace(" ", "\t1\t2\n") + "\t1\t2"; };
        paste(table(c.old).constData());
        KCTChartLayer *layer = charts::active()->chart();
        charts::changeData(layer, "Colour", [&](Node &root, const Workbook &) { elementOf(root, { Part::Series, 0, c.marked }, true); });
        paste(table(c.now).constData());
        const std::vector<Node *> marked = seriesOf(layer->shown())[0]->all("c:dPt");
        EXPECT_EQ(c.then, marked.empty() ? -1 : int(marked[0]->number("c:idx"))) << c.now << c.marked;
    }
}

// A colour went to the row above, where another category was filtered out.
TEST_F(ChartDataTest, rowsTakeTheirColoursAlongBelowFilteredOnes)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    KCTChartLayer *layer = charts::active()->chart();
    charts::changeData(layer, "Filter", [](Node &root, const Workbook &book) {
        setFill(*elementOf(root, { Part::Series, 0, 2 }, true), "<a:solidFill><a:srgbClr val=\"C00000\"/></a:solidFill>");
        setHiddenCategories(root, book, { 1 });
    });
    // The coloured category is number 2, but number 1 above it is hidden and not counted, so the
    // point has index 1 in the markup.
    ASSERT_TRUE(elementOf(layer->shown(), { Part::Series, 0, 1 }));
    ASSERT_TRUE(showCells());
    // Category n is in row n + 1. Inserting at row 3 moves the coloured category from 2 to 3, and
    // without the hidden one that is point 2. Deleting row 1 moves both up, to 2 and 0, so the
    // point is 1. Inserting there again undoes that, and deleting row 2 removes the hidden
    // category itself, which leaves point 2 and nothing hidden.
    const struct {
        const char *what;
        int row, point; ///< with the colour then
        std::set<int> hidden;
    } steps[] = { { "Insert Row", 3, 2, { 1 } }, { "Delete Rows", 1, 1, { 0 } }, { "Insert Row", 1, 2, { 1 } }, { "Delete Rows", 2, 2, {} } };
    for (const auto &step : steps) {
        cells->selectionModel()->setCurrentIndex(cells->model()->index(step.row, 0), QItemSelectionModel::ClearAndSelect);
        for (QAction *action : cells->window()->findChildren<QAction *>()) {
            if (action->text() == QLatin1String(step.what))
                action->trigger();
        }
        const std::vector<Node *> colored = seriesOf(layer->shown())[0]->all("c:dPt");
        ASSERT_EQ(1u, colored.size()) << step.what << step.row;
        EXPECT_EQ(step.point, colored[0]->number("c:idx")) << step.what << step.row;
        EXPECT_EQ(step.hidden, hiddenCategories(layer->shown())) << step.what << step.row;
    }
    charts::changeData(layer, "Filter", [](Node &root, const Workbook &book) { setHiddenCategories(root, book, { 3 }); });
    // Row 4 holds the hidden category 3 and ends the table. A name in row 5 has to extend the
    // chart past it without showing it again.
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(5, 0), "Below the filtered one"));
    EXPECT_EQ(std::set<int>({ 3 }), hiddenCategories(layer->shown()));
    EXPECT_EQ(QStringLiteral("Below the filtered one"), layer->source()->groups[0].series[0].categories.last());
}

// Digits can come from an input method in place of keys. The first digit has to open the editor
// without ending the composition, and what is composed later has to be added to it: 777 and 5 give
// 7775.
TEST_F(ChartDataTest, composedNumbersArriveWhole)
{
    ASSERT_TRUE(showNewChart());
    // Composed text goes to the widget that has the focus, so the table must have it before the
    // first digit.
    ASSERT_EQ(cells, QApplication::focusWidget());
    for (const char *digit : { "7", "7", "7" })
        method.add(digit);
    method.accept();
    method.add("5"); // the editor goes on
    method.accept();
    type(Qt::Key_Return);
    EXPECT_EQ("7775", at(1, 1));
}

// It went into the cell below, which people saw last.
TEST_F(ChartDataTest, theResultOfAFormulaStaysInItsCell)
{
    ASSERT_TRUE(showNewChart());
    const QString value = at(1, 1), below = at(2, 1), beside = at(1, 2);
    for (const int way : { Qt::Key_Return, Qt::Key_Tab }) {
        choose(1, 1);
        // The bracket is left open, as people do. The range B3:B5 doesn't contain B2, where the
        // formula is typed, so it doesn't refer to itself.
        type("=SUM(B3:B5");
        type(way);
        settle();
        // The key that ends the formula stores nothing yet, so the model still has the old value.
        // What is typed next replaces the result in the same cell, and its neighbours stay as they
        // were.
        EXPECT_EQ(value, at(1, 1)) << way;
        type("99");
        type(Qt::Key_Return);
        EXPECT_EQ("99", at(1, 1)) << way;
        EXPECT_EQ(below, at(2, 1)) << way;
        EXPECT_EQ(beside, at(1, 2)) << way;
        // One step is enough to go back, which gives the second key the same cells to begin with.
        second->undo().Undo(0, 1);
        wait(250);
    }
}

// Rows hidden in the workbook aren't in the chart. Pasting into one shows it again, in the table
// as in the chart, and marks on other rows must count it from then on.
TEST_F(ChartDataTest, numbersPastedIntoHiddenRowsAreSeen)
{
    ASSERT_TRUE(showNewChart());
    charts::changeData(charts::withCells(), "Filter", [](chart::Node &root, chart::Workbook &book) {
        const auto old = opc::Package::fromBytes(book.write());
        QByteArray file;
        QBuffer buffer(&file);
        buffer.open(QIODevice::WriteOnly);
        opc::PackageWriter writer(&buffer);
        // The workbook is written as a package and copied part by part, with row 2 hidden on the
        // way. Types and relationships have to be copied as well, or the parts wouldn't be found
        // when it is read again.
        for (const QString &part : old->partNames()) {
            writer.add(part, old->contentType(part), old->read(part).replace("<row r=\"2\">", "<row r=\"2\" hidden=\"1\">"));
            writer.setRelationships(part, old->relationships(part));
        }
        writer.setRelationships(QString(), old->relationships(QString()));
        ASSERT_TRUE(writer.finish() && book.read(file));
        // The cells were exchanged below the chart, so its own figures have to be read from them
        // anew.
        refreshValues(root, book);
    });
    // Row 1 of the model is hidden, so the marked point 1 is the one in row 3. When row 1 is shown
    // again, the same row becomes point 2.
    charts::changeData(charts::withCells(), "Colour", [](chart::Node &root, const chart::Workbook &) { chart::elementOf(root, { chart::Part::Series, 0, 1 }, true); });
    wait(250);
    ASSERT_TRUE(cells->isRowHidden(1));
    choose(1, 4);
    QApplication::clipboard()->setText(QStringLiteral("7"));
    type(Qt::Key_V, Qt::ControlModifier);
    settle();
    EXPECT_FALSE(cells->isRowHidden(1));
    EXPECT_EQ(2, chart::seriesOf(*charts::shown())[0]->find("c:dPt")->number("c:idx")) << "still that of the same row";
    second->undo().Undo(0, 1);
    wait(250);
    choose(0, 0);
    QApplication::clipboard()->setText(QStringLiteral("Month\tDues\nMay\t5\nJune\t6\n"));
    type(Qt::Key_V, Qt::ControlModifier);
    settle();
    EXPECT_FALSE(cells->isRowHidden(1));
    EXPECT_EQ("5", at(1, 1));
    EXPECT_EQ(std::vector<double>({ 5, 6 }), chart::read(charts::shown()->toMarkup()).groups[0].series[0].values);
}

// F6 leads from the cells to the buttons and back. The first button is pressed with Space and
// makes the selection the chart's source: a heading and two rows give one series with two figures.
TEST_F(ChartDataTest, keysReachWhatIsDoneWithCells)
{
    ASSERT_TRUE(showNewChart());
    choose(0, 0);
    cells->selectionModel()->select({ cells->model()->index(0, 0), cells->model()->index(2, 1) }, QItemSelectionModel::ClearAndSelect);
    type(Qt::Key_F6);
    QWidget *button = QApplication::focusWidget();
    // Taken while the button has the focus, to compare with its looks after the keys have gone
    // back to the cells.
    const QImage chosen = button->grab().toImage();
    type(Qt::Key_Space);
    settle();
    const chart::Source shown = chart::read(charts::shown()->toMarkup());
    EXPECT_EQ(1u, shown.groups[0].series.size());
    EXPECT_EQ(2u, shown.groups[0].series[0].values.size());
    type(Qt::Key_F6);
    EXPECT_EQ(cells, QApplication::focusWidget());
    EXPECT_TRUE(chosen != button->grab().toImage()) << "one sees where the keys are";
}

// The figure is typed but not ended with a key when the tab changes. It has to be stored in the
// chart it was typed for, and be there when that tab comes back.
TEST_F(ChartDataTest, halfTypedValuesAreForTheirChart)
{
    ASSERT_TRUE(showNewChart());
    type("123");
    pressTab(0);
    pressTab(1);
    wait(250);
    EXPECT_EQ("123", at(1, 1));
}

// Tables got fifteen digits of each mean, and columns beside the chart's own showed three.
TEST_F(ChartDataTest, figuresAreSeenWholeAndComeToSlidesAsSeen)
{
    ASSERT_TRUE(showNewChart());
    constexpr int Beside = 6; // the chart's own columns
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(1, Beside), "=10/3"));
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(1, Beside + 1), "=5/2"));
    // The base class lets anyone ask for this width, while the table view has it protected. The
    // call through the base pointer still reaches the table view's own version.
    const QAbstractItemView *sheet = cells;
    EXPECT_GE(cells->columnWidth(Beside), sheet->sizeHintForColumn(Beside));
    cells->selectionModel()->select({ cells->model()->index(1, Beside), cells->model()->index(1, Beside + 1) }, QItemSelectionModel::ClearAndSelect);
    pressWithControl(Qt::Key_C);
    // Text for other sheets has fifteen digits and not the rounded figure on the screen.
    EXPECT_EQ("3.33333333333333\t2.5", QApplication::clipboard()->text()) << "what other sheets calculate with";
    press(window->currentView(), { 5, 5 });
    prepareTestAnswers({ AnswerYes });
    ASSERT_EQ(S_OK, runCommand(CommandCall::here(CmdPaste)));
    const VynShapeTree *shapes = selection::page()->getShapeTree();
    // A pasted object is added at the end, so the last child of the slide is the new table.
    const auto *table = dynamic_cast<objtable::TableGraphic *>(shapes->childAt(shapes->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(table);
    // On the slide the mean reads as the cell displayed it, unlike the longer text on the
    // clipboard.
    EXPECT_EQ(cells->model()->index(1, Beside).data().toString() + "\t2.5", plainTextOf(table, table->wholeRange()));
}

// One figure in the last cell stretches the used range over the whole sheet. Copying everything
// has to go by the cells that are filled, since a text for each row and column would take more
// memory than there is.
TEST_F(ChartDataTest, oneCellInTheLastCornerMakesNoBillionsOfCells)
{
    ASSERT_TRUE(showNewChart());
    charts::changeData(charts::active()->chart(), "Edit Chart Data", [](chart::Node &, chart::Workbook &book) {
        book.set(QString(), chart::Workbook::MostRows - 1, chart::Workbook::MostColumns - 1, 1);
    });
    settle();
    cells->selectAll();
    pressWithControl(Qt::Key_C);
    EXPECT_TRUE(QApplication::clipboard()->text().contains(at(1, 1)));
}

// Each series keeps its own copy of the names in the chart's markup. 100 names of 32000 letters
// for 40 series would be 128 million letters, with 32 letters it is 128000.
TEST_F(ChartDataTest, hugeNamesThatManySeriesShareDontMakeTheChartHuge)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    const QByteArray before = layer->markup();
    for (const int letters : { 32000, 32 }) {
        charts::changeData(layer, "Edit Chart Data", [letters](chart::Node &root, chart::Workbook &book) {
            constexpr int Names = 100, Series = 40;
            for (int row = 1; row <= Names; ++row)
                book.set(QString(), row, 0, QString(letters, QLatin1Char('x')));
            setSource(root, book, { book.sheetNames()[0], 0, 0, Names, Series }, true, { 1, 1 });
        });
        // The long names must be refused, with the markup left as it was. The short ones have to
        // pass, or the limit would stop ordinary charts as well.
        EXPECT_EQ(letters > 32, layer->markup() == before);
    }
}

// The filter is opened twice, first with the workbook inside the chart and then with a link in its
// place. With the link it may offer series alone, because hiding a category would write to a
// workbook that isn't the chart's own.
TEST_F(ChartDataTest, filtersLeaveLinkedWorkbooksLinked)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    settle();
    for (const bool isLinked : { false, true }) {
        chart::KCTChartLayer *layer = charts::active()->chart();
        if (isLinked) {
            KTransToolGuard step(&second->undo(), u"Link");
            zav::RawParts parts;
            // The part with the workbook is exchanged for a reference to a file, without contents.
            // The other parts are passed on as they are.
            for (const zav::RawParts::Part &part : layer->parts().parts())
                parts.append(part.name.endsWith(QLatin1String("/package")) ? zav::RawParts::Part { part.owner, part.name, {}, zbase::byteSource("numbers.xlsx"), true } : part);
            layer->setParts(parts);
            step.done = 1;
        }
        openCommandPopup(window->commands()->findCommand("ChartFilter"), window, [] {});
        auto *list = QApplication::activePopupWidget() ? QApplication::activePopupWidget()->findChild<QTreeWidget *>() : nullptr;
        ASSERT_TRUE(list);
        EXPECT_EQ(isLinked ? 1 : 2, list->topLevelItemCount()) << "its categories are hidden in the workbook";
        closePopups();
    }
}

// Strangers' charts show no other cells of a workbook that people linked, but people's own have others when its sheet is renamed, or they want fewer series.
TEST_F(ChartDataTest, linkedChartsFollowTheirWorkbookWhateverBecomesOfTheirCells)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    settle();
    chart::KCTChartLayer *layer = charts::active()->chart();
    chart::Workbook book = *layer->workbook();
    const QString path = program->file("numbers.xlsx");
    const auto write = [&](double number) {
        book.set(QString(), 1, 1, number);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(book.write());
        file.close();
        // The time is set by hand, a second later for each number: 1000011 for 11, 1000012 for 12.
        // Files written within the same moment could otherwise have equal times and look
        // unchanged.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(QDateTime::fromSecsSinceEpoch(1000000 + int(number)), QFileDevice::FileModificationTime));
    };
    const auto shown = [layer] { return layer->source()->groups[0].series[0].values[0]; };
    write(11);
    {
        KTransToolGuard step(&second->undo(), u"Link");
        zav::RawParts parts;
        for (const zav::RawParts::Part &part : layer->parts().parts())
            parts.append(part.name.endsWith(QLatin1String("/package")) ? zav::RawParts::Part { part.owner, part.name, {}, zbase::byteSource(linkToFile(path).toUtf8()), true } : part);
        layer->setParts(parts);
        links::setUpdatesByItself(layer->frame(), true);
        // The chart now names a sheet that the workbook doesn't have, as if the sheet had been
        // renamed since. The figures have to arrive all the same.
        layer->setMarkup(QByteArray(layer->markup()).replace("Sheet1!", "January!"));
        step.done = 1;
    }
    // The first update is asked for outright, to show that the link works before the chart is left
    // to follow it by itself.
    ASSERT_EQ(S_OK, KVynOleLinks(second).UpdateLink(Asker::people(), layer->frame(), ObjectPicture::AtOnce));
    ASSERT_EQ(11, shown());
    for (const int number : { 12, 13 }) {
        write(number);
        // Stands for people coming back from another program, which is when linked files are
        // looked at again. The figure arrives later, hence the wait of up to 5 seconds.
        Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
        EXPECT_TRUE(QTest::qWaitFor([&] { return shown() == number; }, 5000)) << number;
        KTransToolGuard step(&second->undo(), u"Delete");
        layer->edit([](chart::Node &root) {
            // Done after the first number, so the second one has to reach a chart with fewer
            // series than its link began with.
            chart::removeSeries(root, 1);
            return S_OK;
        });
        step.done = 1;
    }
}

// Its list was made anew while the toolkit still worked with the row that was pressed.
TEST_F(ChartDataTest, ticksHideSeriesAndBringThemBack)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    settle();
    openCommandPopup(window->commands()->findCommand("ChartFilter"), window, [] {});
    auto *list = QApplication::activePopupWidget() ? QApplication::activePopupWidget()->findChild<QTreeWidget *>() : nullptr;
    ASSERT_TRUE(list);
    // The first child of the first group, which is the first series. The place is taken once,
    // because the list may be filled anew after the first press and must then have the row where
    // it was.
    const QRect row = list->visualRect(list->model()->index(0, 0, list->model()->index(0, 0)));
    // The first press takes the tick away and the second sets it again. 10 pixels from the left
    // edge of the row is where its box lies.
    for (const bool isShown : { false, true }) {
        press(list->viewport(), { row.left() + 10, row.center().y() });
        EXPECT_EQ(isShown, chart::isSeriesShown(charts::active()->chart()->shown(), 0));
    }
    closePopups();
}

// The next move of the pointer ended the program.
TEST_F(FrontTest, aChartMayGoAfterPeopleDrewInIt)
{
    const VynShapeTree *shapes = second->coreDocument()->slides()->item(0)->getShapeTree();
    // Counted before the chart is there, so the undoing below knows when it is gone.
    const int before = shapes->childCount();
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    settle();
    QWidget *view = window->currentView();
    CommandValue rectangle { int(drawing::ShapeRect) };
    runCommand(CommandCall::here(CmdDynamicShape, &rectangle));
    drawing::ShapeTreeControl *slide = static_cast<IKVynView *>(front()->GetPaneByKind(SlideView))->GetShownShapeTreeControl();
    const drawing::ShapeVisual *chart = slide->visualOf(charts::active()->chart()->frame());
    const QPoint corner = chart->calcTransFromCurrent2Device().mapRect(chart->rect()).center().toPoint();
    press(view, corner);
    // The chart is the one new child of the slide, so the rectangle went into the chart.
    ASSERT_EQ(before + 1, shapes->childCount()) << "it lies in the chart";
    const auto seenWithPointerAt = [&](const QPoint &place) {
        // Moves the pointer without a button pressed, then paints a piece of 50 by 50 pixels at
        // the chart's middle, the same one each time, so that two pictures can be compared.
        QMouseEvent move(QEvent::MouseMove, place, view->mapToGlobal(place), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(view, &move);
        return view->grab({ corner, QSize(50, 50) }).toImage();
    };
    CommandValue connector { int(drawing::ShapeStraightConnector1) };
    runCommand(CommandCall::here(CmdDynamicShape, &connector));
    // Taken with the pointer far from the chart and the connector already chosen, so a difference
    // comes from the pointer and not from the tool.
    const QImage away = seenWithPointerAt({ 1, 1 });
    EXPECT_NE(away, seenWithPointerAt(corner + QPoint(20, 20))) << "where it can begin";
    // Goes back until the chart is gone, however many steps that takes. Should an undo fail, the
    // test ends here instead of going round for ever.
    while (shapes->childCount() > before)
        ASSERT_EQ(S_OK, runCommand(CommandCall::here(CmdUndo)));
    // Paints while the connector is still the tool and the shape that the pointer was on has gone.
    view->grab();
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} })); // nobody can bring back the other one
    runCommand(CommandCall::here(CmdDynamicShape, &rectangle));
    // Moves the pointer once more with a drawing tool, now that the first chart can't be redone.
    // The test passes if nothing reaches for that chart.
    seenWithPointerAt(view->rect().center());
}
