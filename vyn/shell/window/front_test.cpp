// What is in front: people, scripts, commands and keys must mean the same document and the same pane.
#include "core/app/command/spin_command.h"
#include "core/app/command/tab_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/popup/quick_help.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/base/strings.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/show/show_mask.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/ruler/ruler.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/comment_markers.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMdiSubWindow>
#include <QMenu>
#include <QTableView>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <map>
#include <random>

TEST_F(FrontTest, notesOfTheFirstSlideTakeWordsAtOnce)
{
    ASSERT_TRUE(notes());
    press(notes(), { 40, 8 });
    letter();
    ASSERT_EQ("x\r", notesOf(second));
    const QString path = program->file("notes.pptx");
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {}));
    KVPresentation *opened = program->open(path);
    ASSERT_TRUE(opened);
    settle();
    press(notes(), { notes()->width() / 2, notes()->height() - 4 });
    letter();
    EXPECT_EQ("xx\r", notesOf(opened));
}

// People click on "Apply to All" or Save without leaving the field first.
TEST_F(FrontTest, valuesThatAreStillTypedCountForTheNextCommand)
{
    type(Qt::Key_M, Qt::ControlModifier);
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Transitions"));
    KxApplication::ForceIdle();
    settle();
    QWidget *duration = widgetOf("SlideTransDuration"), *toAll = widgetOf("SlideTransApplyToAll");
    ASSERT_TRUE(duration && toAll);
    press(duration, { 8, duration->height() / 2 });
    type(Qt::Key_A, Qt::ControlModifier);
    type(Qt::Key_3, {}, QStringLiteral("3"));
    press(toAll);
    int slides = 0;
    second->coreDocument()->slides()->getCount(&slides);
    ASSERT_EQ(2, slides);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(3000, slideTransition(second->coreDocument()->slides()->item(i)).length()) << i;
    EXPECT_EQ(QApplication::focusWidget(), window->currentView()) << "letters go to the slide again";

    // The deck beside it got what was typed when people turned to that one.
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    press(duration, { 8, duration->height() / 2 });
    type(Qt::Key_A, Qt::ControlModifier);
    type(Qt::Key_5, {}, QStringLiteral("5"));
    pressTab(0);
    ASSERT_NE(front()->GetPresentation(), second);
    EXPECT_EQ(5000, slideTransition(second->coreDocument()->slides()->item(1)).length()) << "the slide that was shown";
    EXPECT_NE(5000, slideTransition(open().front()->coreDocument()->slides()->item(0)).length());

    // The field went on showing that to the next slide with the time that this one had before.
    const auto typeTime = [&](int key) {
        press(duration, { 8, duration->height() / 2 });
        type(Qt::Key_A, Qt::ControlModifier);
        type(key, {}, QChar(key));
    };
    typeTime(Qt::Key_5);
    type(Qt::Key_Return);
    KxApplication::ForceIdle();
    typeTime(Qt::Key_7);
    press(panes(window->getMdiArea()->tabBarEx()->subWindowAt(1)).front());
    KxApplication::ForceIdle();
    settle();
    ASSERT_EQ(front()->GetPresentation(), second);
    EXPECT_EQ(7000, slideTransition(open().front()->coreDocument()->slides()->item(0)).length());
    EXPECT_EQ(5, static_cast<KDoubleSpinBoxBase *>(duration)->value());
}

// They went on changing a chart that nobody saw.
TEST_F(FrontTest, chartDataAreThoseOfTheChartThatIsChosen)
{
    const auto begin = [this](int tab) {
        pressTab(tab);
        return charts::insert({ chart::ColumnClustered, {} });
    };
    ASSERT_EQ(S_OK, begin(0));
    ASSERT_EQ(S_OK, begin(1));
    ASSERT_TRUE(charts::editData());
    const QPointer<QTableView> cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    const auto cell = [&](int row, int column) { return cells->model()->index(row, column); };
    ASSERT_TRUE(cells->model()->setData(cell(1, 0), "Here"));
    pressTab(0);
    QElapsedTimer time;
    for (time.start(); cells && cell(1, 0).data() == "Here" && time.elapsed() < 5000;)
        settle();
    ASSERT_TRUE(cells);
    const int changes = first->changeCount(), behind = second->changeCount();
    EXPECT_TRUE(cells->model()->setData(cell(1, 1), "7"));
    EXPECT_NE(changes, first->changeCount());
    EXPECT_EQ(behind, second->changeCount());
}

// A figure that was changed in the chart alone went away with a look at the cells.
TEST_F(FrontTest, lookingAtChartDataChangesNothing)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    chart::KCTChartLayer *layer = charts::active()->chart();
    charts::changeData(layer, "Other figure", [](chart::Node &root, const chart::Workbook &) {
        chart::seriesOf(root)[0]->find("c:val/c:numRef/c:numCache/c:pt/c:v")->setText(QStringLiteral("584"));
    });
    const auto shown = [&] { return layer->source()->groups[0].series[0].values[0]; };
    const QByteArray before = layer->markup();
    ASSERT_EQ(584, shown());
    ASSERT_TRUE(charts::editData());
    settle();
    EXPECT_EQ(before, layer->markup());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(2, 1), "7"));
    EXPECT_EQ(cells->model()->index(1, 1).data().toDouble(), shown()) << "as the cells say from then on";
}

// The end of an old table passed for part of the new one.
TEST_F(FrontTest, shorterTablesTakeThePlaceOfLongerOnes)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    ASSERT_TRUE(charts::editData());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    settle();
    const auto isShown = [&](int row) { return cells->model()->index(row, 1).data(Qt::BackgroundRole).value<QColor>() != QColor(Qt::white); };
    const struct {
        const char *pasted;
        int rows; ///< of the chart
    } steps[] = { { "km\tHeight\n0\t1200\n1\t1300\n2\t1500\n3\t1900\n4\t1800", 6 }, { "km\tHeight\n0\t800\n1\t900", 3 },
        { "km\tHeight\n0\t1200\n1\t1300\n2\t1500\n3\t1900", 5 }, { "0\t7\n1\t8", 5 }, { "km\tWay", 5 } };
    for (const auto &step : steps) {
        QApplication::clipboard()->setText(QLatin1String(step.pasted));
        cells->selectionModel()->setCurrentIndex(cells->model()->index(0, 0), QItemSelectionModel::ClearAndSelect);
        QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QCoreApplication::sendEvent(cells, &paste);
        settle();
        EXPECT_TRUE(isShown(step.rows - 1)) << step.pasted;
        EXPECT_FALSE(isShown(step.rows)) << step.pasted;
    }
}

// A year under a merged title became a bar, and June was hidden in place of the total.
TEST_F(FrontTest, pastedTablesKeepTheirHeadingsAndWhatIsFiltered)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    ASSERT_TRUE(charts::editData());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    settle();
    KCTChartLayer *layer = charts::active()->chart();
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
        QApplication::clipboard()->setText(QString::fromUtf8(step.pasted));
        cells->selectionModel()->setCurrentIndex(cells->model()->index(0, 0), QItemSelectionModel::ClearAndSelect);
        QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QCoreApplication::sendEvent(cells, &paste);
        settle();
        QStringList names;
        for (const Series &series : layer->source()->groups[0].series)
            names.append(series.name);
        EXPECT_EQ(step.series, names.join('|').toStdString()) << step.pasted;
        EXPECT_EQ(step.categories, layer->source()->groups[0].series[0].categories.join('|').toStdString()) << step.pasted;
        charts::changeData(layer, "Filter", [&](Node &root, const Workbook &book) {
            if (const int series = names.indexOf(step.hiddenThen); series >= 0)
                setSeriesFiltered(root, series, true);
            else if (const int category = categoryNames(root, &book).indexOf(step.hiddenThen); category >= 0)
                setHiddenCategories(root, book, { category });
        });
    }
}

// Counts became 102400%, and the empty end of a row many series.
TEST_F(FrontTest, pastedFiguresSayWhatTheySaidBefore)
{
    ASSERT_EQ(S_OK, charts::insert({ chart::ColumnClustered, {} }));
    ASSERT_TRUE(charts::editData());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    settle();
    const struct {
        const char *pasted, *first, *second;
    } steps[] = { { "\tYes\tNo\nMen\t45%\t55%", "45%", "55%" }, { "\tYes\tNo\nMen\t0.5%\t99.5%", "0.5%", "99.5%" },
        { "\tYes\tNo\nMen\t0.25\t0.75", "25.0%", "75.0%" }, { ",Yes,No\nMen,\"1,024\",312", "1,024", "312" },
        { "\tYes\tNo\t\t\t\nMen\t3%\t97%\t\t\t", "3%", "97%" } };
    const auto cell = [&](int column) { return cells->model()->index(1, column); };
    for (const auto &step : steps) {
        QApplication::clipboard()->setText(QLatin1String(step.pasted));
        cells->selectionModel()->setCurrentIndex(cells->model()->index(0, 0), QItemSelectionModel::ClearAndSelect);
        QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QCoreApplication::sendEvent(cells, &paste);
        settle();
        EXPECT_EQ(QLatin1String(step.first), cell(1).data().toString()) << step.pasted;
        EXPECT_EQ(QLatin1String(step.second), cell(2).data().toString()) << step.pasted;
        EXPECT_EQ(2u, chart::seriesOf(charts::active()->chart()->shown()).size()) << step.pasted;
    }
    ASSERT_TRUE(cells->model()->setData(cell(1), "12"));
    EXPECT_EQ(QStringLiteral("12%"), cell(1).data().toString()) << "typed over a share";
    EXPECT_EQ(QStringLiteral("12%"), cell(1).data(Qt::EditRole).toString());
}

// The line of a combined chart became that of another name.
TEST_F(FrontTest, looksFollowNamesThatAreSortedOrMoved)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    ASSERT_TRUE(charts::editData());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
    settle();
    const auto press = [&](Qt::Key key) {
        QKeyEvent event(QEvent::KeyPress, key, Qt::ControlModifier);
        QCoreApplication::sendEvent(cells, &event);
        settle();
    };
    const auto paste = [&](const char *table) {
        QApplication::clipboard()->setText(QLatin1String(table));
        cells->selectionModel()->setCurrentIndex(cells->model()->index(0, 0), QItemSelectionModel::ClearAndSelect);
        press(Qt::Key_V);
    };
    KCTChartLayer *layer = charts::active()->chart();
    const auto indexOf = [&](const char *name) {
        for (const Node *series : seriesOf(layer->shown())) {
            if (series->find("c:tx")->toFragment().contains(QByteArray(">") + name + "<"))
                return int(series->number("c:idx"));
        }
        return -1;
    };
    paste("\tBirths\tDeaths\nNorth\t1\t2\nWest\t3\t4\nEast\t5\t6");
    charts::changeData(layer, "Colour", [](Node &root, const Workbook &) { elementOf(root, { Part::Series, 0, 1 }, true); });
    paste("\tDeaths\tBirths\nEast\t6\t5\nNorth\t2\t1\nWest\t4\t3");
    EXPECT_EQ(0, indexOf("Births"));
    EXPECT_EQ(1, indexOf("Deaths"));
    EXPECT_TRUE(elementOf(layer->shown(), { Part::Series, 0, 2 })) << "that of West";

    charts::changeData(layer, "Line", [](Node &root, const Workbook &) {
        changeSeriesType(root, 0, chartTypeFromApi(4), false);
        elementOf(root, { Part::Series, 1, 2 }, true);
    });
    const auto lines = [&] {
        QStringList names;
        for (const Group &group : layer->source()->groups) {
            for (const Series &series : group.kind == Group::Lines ? group.series : std::vector<Series>())
                names.append(series.name);
        }
        return names.join('|').toStdString();
    };
    const std::string line = lines();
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

    cells->selectColumn(1);
    press(Qt::Key_X);
    cells->selectColumn(3);
    press(Qt::Key_V);
    EXPECT_EQ(1, indexOf("Deaths"));
}

// A colour went to the row above, where another category was filtered out.
TEST_F(FrontTest, rowsTakeTheirColoursAlongBelowFilteredOnes)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    KCTChartLayer *layer = charts::active()->chart();
    charts::changeData(layer, "Filter", [](Node &root, const Workbook &book) {
        setFill(*elementOf(root, { Part::Series, 0, 2 }, true), "<a:solidFill><a:srgbClr val=\"C00000\"/></a:solidFill>");
        setHiddenCategories(root, book, { 1 });
    });
    ASSERT_TRUE(elementOf(layer->shown(), { Part::Series, 0, 1 }));
    ASSERT_TRUE(charts::editData());
    auto *cells = window->findChild<QTableView *>();
    ASSERT_TRUE(cells);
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
    ASSERT_TRUE(cells->model()->setData(cells->model()->index(5, 0), "Below the filtered one"));
    EXPECT_EQ(std::set<int>({ 3 }), hiddenCategories(layer->shown()));
    EXPECT_EQ(QStringLiteral("Below the filtered one"), layer->source()->groups[0].series[0].categories.last());
}

// Delete took a slide of the deck that was clicked before.
TEST_F(FrontTest, eachPressIntoAWindowBesideBringsIt)
{
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    const QList<QMdiSubWindow *> frames = window->getMdiArea()->subWindowList();
    ASSERT_EQ(2, frames.size());
    for (int i = 0; i < 12; ++i) {
        const QMdiSubWindow *frame = frames[i % 2];
        const std::vector<KxVynView *> all = panes(frame);
        press(all[size_t(i / 2) % all.size()]);
        EXPECT_EQ(qobject_cast<KxSubWindow *>(frame->widget())->coreWindow(), static_cast<IKVynWindow *>(front())) << i;
        EXPECT_EQ(frame, window->getMdiArea()->currentSubWindow()) << i;
    }
}

// They were lost after a look at another document.
TEST_F(FrontTest, lettersGoOnWhereTheyWereTypedBefore)
{
    const std::function<void()> ways[] = {
        [this] { pressTab(0), pressTab(1); },
        [this] { type(Qt::Key_N, Qt::ControlModifier), type(Qt::Key_W, Qt::ControlModifier); },
        [this] { press(window->headerBar()->fileButton()), type(Qt::Key_Escape); },
        [this] { zMessageBox(nullptr, QStringLiteral("?"), {}, BoxOk); },
        [this] { type(Qt::Key_F5), second->ExitSlideShow(); },
    };
    const auto title = [this] {
        drawing::AbstractShape *shape = second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
        return shape->textFrame()->ensureTextStream()->text();
    };
    for (const bool inNotes : { false, true }) {
        if (inNotes)
            press(notes(), { 40, 8 });
        QString typed = QStringLiteral("x");
        letter();
        const auto words = [&] { return inNotes ? notesOf(second) : title(); };
        ASSERT_EQ(typed + '\r', words());
        for (const auto &leaveAndReturn : ways) {
            leaveAndReturn();
            settle();
            letter();
            EXPECT_EQ(typed += 'x', words().chopped(1)) << &leaveAndReturn - ways << inNotes;
        }
    }
    type(Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_TRUE(notesOf(second).contains('\t')) << "it would go to the other document";
}

// They were lost, since the caret had stayed with the slide before.
TEST_F(FrontTest, notesOfANewSlideTakeWordsAtOnce)
{
    press(notes(), { 40, 8 });
    type(Qt::Key_M, Qt::ControlModifier);
    letter();
    ISlide *added = second->coreDocument()->slides()->item(1);
    ASSERT_TRUE(added);
    INotesPage *page = added->getNotesPage();
    zbase::tv_stdptr<IKShape> shape;
    ASSERT_TRUE(page && SUCCEEDED(page->getNotesTextShape(shape.put())));
    EXPECT_EQ(QStringLiteral("x\r"), shape->coreShape()->textFrame()->ensureTextStream()->text());
}

// With a caret, keys opened the menu of the whole shape.
TEST_F(FrontTest, theMenuKeyOpensWhatTheRightButtonDoes)
{
    QStringList entries;
    QPoint place;
    const auto entriesAfter = [&](const std::function<void()> &asking) {
        entries.clear();
        asking();
        if (auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget())) {
            place = menu->pos();
            for (const QAction *action : menu->actions())
                entries.append(action->objectName());
            menu->close();
        }
        return entries;
    };
    const auto compare = [&](QWidget *pane, const QPoint &letter) {
        const QStringList expected = entriesAfter([&] { press(pane, letter, Qt::RightButton); });
        ASSERT_FALSE(expected.isEmpty());
        const QPoint pressed = place;
        EXPECT_EQ(expected, entriesAfter([&] { type(Qt::Key_Menu); }));
        EXPECT_EQ(expected, entriesAfter([&] { type(Qt::Key_F10, Qt::ShiftModifier); }));
        EXPECT_LT((place - pressed).manhattanLength(), 60) << "beside the caret";
    };
    const auto caret = [](KxVynView *view) {
        int32_t left = 0, top = 0;
        view->coreView()->GetCoreCaret()->get_Left(&left);
        view->coreView()->GetCoreCaret()->get_Top(&top);
        return QPoint(left, top + 4);
    };
    auto *editing = qobject_cast<KxVynView *>(window->currentView());
    ASSERT_TRUE(editing);
    press(editing);
    ASSERT_EQ(S_OK, tables::insert(2, 2));
    settle();
    letter();
    compare(editing, caret(editing)); // a cell
    type(Qt::Key_Escape), type(Qt::Key_Escape), type(Qt::Key_Tab);
    letter();
    compare(editing, caret(editing)); // a title
    press(notes(), { 40, 8 });
    letter();
    compare(notes(), caret(notes()));
    QLineEdit field; // any other widget
    field.show();
    field.activateWindow();
    field.setFocus();
    settle();
    const auto askThere = [&] {
        type(Qt::Key_F10, Qt::ShiftModifier);
        QElapsedTimer since;
        for (since.start(); !QApplication::activePopupWidget() && since.elapsed() < 5000;)
            settle();
    };
    EXPECT_FALSE(entriesAfter(askThere).isEmpty());
}

// The card of a comment had closed, and the letters were lost.
TEST_F(FrontTest, commentsGoOnAfterALookAtAnotherDocument)
{
    KCommentHandler *shown = dynamic_cast<VynAbstractDocumentControl *>(front()->GetPaneByKind(SlideView)->GetDocumentControl())->comments();
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, shown->add({ 25, 25 }, comment.put()));
    shown->edit(comment.get());
    settle();
    letter();
    pressTab(0);
    ASSERT_EQ(first, front()->GetPresentation());
    EXPECT_FALSE(QApplication::activePopupWidget());
    pressTab(1);
    QElapsedTimer time;
    for (time.start(); !QApplication::activePopupWidget() && time.elapsed() < 5000;)
        settle();
    letter();
    ASSERT_TRUE(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
    EXPECT_EQ("xx", toQString(comment->GetText()));
}

// Its buttons have letters, too: "Slide Show" filled the title with a colour.
TEST_F(FrontTest, lettersOfTheRibbonCountBesideAnOpenPane)
{
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneFormat);
    letter();
    KxApplication::ForceIdle();
    settle();
    ASSERT_FALSE(window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()));
    const int changes = second->changeCount();
    type(Qt::Key_P, Qt::AltModifier); // no tab's letter
    EXPECT_FALSE(window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()));
    type(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(changes, second->changeCount());
    EXPECT_EQ("CT_SlideShow", window->headerBar()->tabCommand(window->headerBar()->subTabBar()->currentIndex())->commandName());
}

// What people open by keys they use by keys. Who works with the mouse goes on with the shape.
TEST_F(FrontTest, aPaneOpenedByKeysGetsThem)
{
    const auto hasKeys = [this] { return window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()); };
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneFormat);
    EXPECT_FALSE(hasKeys());
    type(Qt::Key_Tab);
    window->taskpaneContainer()->activateItem(PaneFormat);
    EXPECT_TRUE(hasKeys());
}

// On the slide the next press of Space would replace the text of what is selected there.
TEST_F(FrontTest, aButtonThatIsSwitchedOffLeavesTheKeysInTheRibbon)
{
    type(Qt::Key_X, {}, QStringLiteral("x"));
    QAbstractButton *button = nullptr;
    for (auto *one : window->headerBar()->findChildren<QAbstractButton *>())
        button = one->isVisible() && one->isEnabled() && (one->focusPolicy() & Qt::TabFocus) ? one : button;
    ASSERT_TRUE(button);
    button->setFocus(Qt::TabFocusReason);
    button->setEnabled(false);
    EXPECT_TRUE(window->headerBar()->isAncestorOf(QApplication::focusWidget()));
    button->setEnabled(true);
}

TEST_F(FrontTest, keysReachPanesInDocksOfTheirOwn)
{
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    window->currentView()->setFocus();
    window->moveFocus(1);
    EXPECT_TRUE(window->taskpaneContainer()->getItem(PaneObjectSelect)->command()->hasOwnDock());
    EXPECT_TRUE(qobject_cast<QListWidget *>(QApplication::focusWidget()));
}

// Side by side, three of them left a strip of the slide.
TEST_F(FrontTest, panesWithoutRoomShareAColumn)
{
    window->resize(1200, 800);
    KxTaskPaneContainer *panes = window->taskpaneContainer();
    for (const int pane : { PaneObjectSelect, PaneReuseSlides, PaneTableStyles }) {
        panes->activateItem(pane);
        settle();
        EXPECT_TRUE(panes->isActivated(pane)) << pane;
    }
    EXPECT_FALSE(panes->isActivated(PaneReuseSlides));
    EXPECT_GT(window->currentView()->width(), 400);
    panes->activateItem(PaneReuseSlides);
    settle();
    EXPECT_TRUE(panes->isActivated(PaneReuseSlides));
    EXPECT_FALSE(panes->isActivated(PaneTableStyles));
}

// The notes page was listed beside notes, nothing beside a gap between slides; beside a thumbnail a choice selected nothing.
TEST_F(FrontTest, theSelectionPaneMeansTheSlideThatIsSeen)
{
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    const drawing::AbstractShape *title =
        dynamic_cast<KVPresentation *>(front()->GetPresentation())->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    for (const int kind : { ThumbnailsView, NotesView }) {
        front()->GetPaneByKind(kind)->ActivatePane();
        KxApplication::ForceIdle();
        settle();
        QListWidget *list = nullptr;
        for (auto *one : window->findChildren<QListWidget *>())
            list = one->property("qtspyName") == "TpSelectShape_list" ? one : list;
        ASSERT_TRUE(list) << kind;
        list->setFocus();
        const QList<QListWidgetItem *> rows = list->findItems(title->getName(), Qt::MatchExactly);
        ASSERT_EQ(1, rows.size()) << kind;
        list->clearSelection();
        rows.first()->setSelected(true);
        EXPECT_EQ(title, selection::singleShape()) << kind;
        EXPECT_EQ(list, QApplication::focusWidget()) << kind;
    }
}

// Text goes on being edited while people use the ribbon. In another pane, or another window, the caret isn't seen.
TEST_F(FrontTest, onlyAnotherPaneHidesTheCaret)
{
    type(Qt::Key_X, {}, QStringLiteral("x"));
    IKView *slide = front()->GetPaneByKind(SlideView);
    const auto isSeen = [slide] { return isCaretSeen(slide); };
    ASSERT_TRUE(isSeen());
    KxApplication::ForceIdle();
    settle();
    QComboBox *font = nullptr;
    for (QComboBox *box : window->headerBar()->findChildren<QComboBox *>())
        font = font || !box->isVisible() || !box->isEnabled() ? font : box;
    ASSERT_TRUE(font);
    press(font, { 8, font->height() / 2 });
    type(Qt::Key_Escape);
    EXPECT_TRUE(isSeen());
    pressTab(0);
    EXPECT_FALSE(isSeen());
    pressTab(1);
    EXPECT_TRUE(isSeen());
    front()->GetPaneByKind(NotesView)->ActivatePane();
    EXPECT_FALSE(isSeen());
}

// It stayed there, and the letters typed at it were lost.
TEST_F(FrontTest, notesOfAWindowBesideLeaveNoCaretInThisOne)
{
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    settle();
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    IKView *slide = front()->GetPaneByKind(SlideView);
    const QMdiSubWindow *here = window->getMdiArea()->currentSubWindow();
    for (const QMdiSubWindow *frame : window->getMdiArea()->subWindowList()) {
        if (frame != here && qobject_cast<KxSubWindow *>(frame->widget())->coreWindow()->GetPresentation() == second)
            press(notesIn(frame));
    }
    ASSERT_NE(here, window->getMdiArea()->currentSubWindow());
    EXPECT_FALSE(isCaretSeen(slide));
    EXPECT_TRUE(isCaretSeen(front()->GetPaneByKind(NotesView)));
    KVDocumentWindow *const now = front();
    IKView *behind = static_cast<KVDocumentWindow *>(slide->GetWindow())->GetPaneByKind(NotesView);
    behind->ActivatePane();
    EXPECT_EQ(now, front());
    EXPECT_FALSE(isCaretSeen(behind)) << "people don't work there yet";
}

// They went on showing what had been there, or the document that had moved away.
TEST_F(FrontTest, whatLiesBesideAWindowTellsOfItsOwnDocument)
{
    makeWidgetsForMainWindows();
    const QPointer<KxVynMainWindow> here = window;
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    ASSERT_NE(here, window);
    ASSERT_EQ(second, front()->GetPresentation());
    drawing::AbstractShape *title = first->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    title->setNameValue(QStringLiteral("Heading"));
    KxApplication::ForceIdle();
    settle();
    QStringList listed;
    for (const QListWidget *list : here->findChildren<QListWidget *>()) {
        for (int i = 0; i < list->count(); ++i)
            listed.append(list->item(i)->text());
    }
    EXPECT_TRUE(listed.contains("Heading")) << listed.join(", ").toStdString();
    EXPECT_EQ(second, front()->GetPresentation()) << "a look changes nothing";
}

// Words for the document in front went into the comment of the one behind.
TEST_F(FrontTest, theCardOfACommentClosesWhenAProgramBringsAnotherDocument)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    view->comments()->edit(comment.get());
    type(QStringLiteral("word"));
    static_cast<KVDocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    settle();
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(QStringLiteral("word"), toQString(comment->GetText()));
    EXPECT_EQ("", faults());
}

// They belonged to the main window where the document had been opened, and went with it. A look at a slide ended the program.
TEST_F(FrontTest, buttonsBesideTheSlidesComeAlong)
{
    makeWidgetsForMainWindows();
    const QPointer<KxVynMainWindow> former = window;
    const auto lookAtSlide = [this] {
        KxVynView *slides = nullptr;
        for (KxVynView *each : panes())
            slides = each->paneKind() == ThumbnailsView ? each : slides;
        ASSERT_TRUE(slides);
        QMouseEvent move(QEvent::MouseMove, { slides->width() / 2., 40 }, Qt::NoButton, Qt::NoButton, {});
        QCoreApplication::sendEvent(slides, &move);
        EXPECT_FALSE(slides->findChildren<KQuickHelpShadowButton *>().isEmpty());
    };
    lookAtSlide();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    first->Close(VARIANT_FALSE);
    settle();
    ASSERT_FALSE(former);
    lookAtSlide();
    int count = 0;
    for (const KToolButton *button : window->currentDocumentWindow()->findChildren<KToolButton *>()) {
        if (button->isVisible() && !button->command())
            ADD_FAILURE() << "dead: " << button->text().toStdString();
        count += button->isVisible() && button->command();
    }
    EXPECT_GT(count, 1);
}

// Keys went round between frame and pane until the program ended.
TEST_F(FrontTest, programsActivateDocumentsInMinimisedWindows)
{
    makeWidgetsForMainWindows();
    const QPointer<KxVynMainWindow> here = window;
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    settle();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    KVAppWindows *windows = program->application->appWindows();
    ASSERT_EQ(3u, windows->GetCount());
    for (KMainWindow *main : mainWindows())
        main->showMinimized();
    QCoreApplication::processEvents();
    for (const uint32_t i : { 0u, 1u, 2u })
        windows->itemAt(i)->Activate();
    here->showNormal();
    QCoreApplication::processEvents();
    windows->itemAt(0)->Activate();
    settle();
    EXPECT_EQ(first, front()->GetPresentation());
    EXPECT_EQ("", faults());
}

// "Save" and "Close" meant the new one, under the print page of the old.
TEST_F(FrontTest, theFileMenuGoesWithItsDocument)
{
    press(window->headerBar()->fileButton());
    const auto *menu = window->findChild<KxFileMenuWidget *>();
    ASSERT_TRUE(menu && menu->isVisible());
    static_cast<KVDocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    settle();
    EXPECT_FALSE(menu->isVisible());
    press(window->headerBar()->fileButton());
    settle();
    EXPECT_TRUE(menu->isVisible());
    type(Qt::Key_Escape);
}

// Their window came over the slides, and stayed.
TEST_F(FrontTest, whatProgramsOpenStaysBehindATalk)
{
    type(Qt::Key_F5);
    ASSERT_FALSE(window->isActiveWindow());
    zbase::tv_stdptr<vynoldapi::_Presentation> made;
    ASSERT_EQ(S_OK, program->application->presentations()->Add(oldapi::ZavTriState(-1), made.put()));
    settle();
    EXPECT_FALSE(window->isActiveWindow());
    made->Close(VARIANT_FALSE);
    settle();
    EXPECT_FALSE(window->isActiveWindow());
}

// The menu was freed twice, and what had opened it went on without its window.
TEST_F(FrontTest, windowsMayGoWhileTheirMenusAreOpen)
{
    makeWidgetsForMainWindows();
    const auto ask = [](QWidget *widget) {
        QContextMenuEvent wish(QContextMenuEvent::Mouse, { 5, 5 }, widget->mapToGlobal({ 5, 5 }));
        QCoreApplication::sendEvent(widget, &wish);
    };
    const struct {
        const char *name;
        std::function<void()> open;
    } menus[] = {
        { "slide", [&] { press(window->currentView(), window->currentView()->rect().center(), Qt::RightButton); } },
        { "notes", [&] { press(notes(), notes()->rect().center(), Qt::RightButton); } },
        { "tab of the document", [&] { ask(window->getMdiArea()->tabBarEx()); } },
        { "ribbon", [&] { ask(window->headerBar()); wait(100); } },
        { "ruler",
            [&] {
                QMouseEvent press(QEvent::MouseButtonPress, { 5, 5 }, Qt::LeftButton, Qt::LeftButton, {});
                QCoreApplication::sendEvent(window->findChild<KVynRulerHeader *>(), &press);
            } },
        { "zoom", [&] { Q_EMIT window->findChild<KZoomSlider *>()->zoomButtonClicked(); } },
        { "File", [&] { window->headerBar()->fileButton()->setAllowClassicMenu(true), press(window->headerBar()->fileButton()); } },
    };
    for (const auto &menu : menus) {
        SCOPED_TRACE(menu.name);
        program->addPresentation();
        ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
        settle();
        const QPointer<KxVynMainWindow> gone = window;
        ASSERT_EQ(2, mainWindows().size());
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, &look, [&] {
            if (qobject_cast<QMenu *>(QApplication::activePopupWidget()))
                delete gone;
        });
        look.start(20);
        menu.open();
        for (const QDeadlineTimer patience(20000); gone && !patience.hasExpired();)
            wait(20);
        EXPECT_FALSE(gone);
        settle();
    }
}

// The program ended with them.
TEST_F(FrontTest, oneMainWindowStaysWhenAllAreEmptiedAtOnce)
{
    makeWidgetsForMainWindows();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    ASSERT_EQ(2, mainWindows().size());
    for (KVPresentation *presentation : open())
        presentation->Close(VARIANT_FALSE);
    settle();
    ASSERT_EQ(1, mainWindows().size());
    EXPECT_TRUE(mainWindows().first()->isVisible());
}

// A pane that came up covered the slide that people worked on.
TEST_F(FrontTest, windowsSideBySideShareTheRoomThatIsLeft)
{
    KMdiArea *area = window->getMdiArea();
    area->vertTileSubWindows(true);
    const QSize before = area->viewport()->size();
    window->resize(window->width() - 200, window->height());
    settle();
    ASSERT_LT(area->viewport()->width(), before.width());
    QRect all;
    for (const QMdiSubWindow *each : area->subWindowList())
        all |= each->geometry();
    EXPECT_EQ(area->viewport()->rect(), all);
}

// Each action leaves all in agreement. VYN_RANDOM_SECONDS makes it last, VYN_RANDOM_SEED repeats a run.
TEST_F(FrontTest, randomUseKeepsAllInAgreement)
{
    makeWidgetsForMainWindows();
    const QString stored = program->file("stored.pptx");
    ASSERT_EQ(S_OK, first->SaveCopyAs(zbase::tv_bstr(stored).get(), KVariant(), {}));
    const auto beginAnew = [this] { // so that a seed does the same again
        for (KVPresentation *presentation : open()) {
            presentation->ExitSlideShow();
            settle();
            presentation->Close(VARIANT_FALSE);
        }
        settle();
        type(Qt::Key_Escape);
        for (int i = 0; i < 3; ++i)
            program->addPresentation();
        open().front()->NewWindow(nullptr);
        settle();
    };
    // An add-in that watches all that happens, and whose macros work in the deck in front.
    setMacroSecurityLevel(RunAllMacros);
    QFile sound(program->file("beep.wav"));
    ASSERT_TRUE(sound.open(QFile::WriteOnly) && sound.write(QByteArray::fromHex("524946462c00000057415645666d74201000000001000100401f0000401f00000100080064617461080000008080808080808080")) && sound.flush());
    const QStringList macros {
        "s.Shapes.AddTextbox(1, 100, 100, 200, 50).TextFrame.TextRange.Text = 'typed by a macro'",
        "s.Shapes(1).TextFrame.TextRange.InsertAfter(' more')",
        "s.Shapes(1).Select()",
        "s.Shapes(1).TextFrame.TextRange.Select()",
        "s.Shapes(1).Delete()",
        "s.Duplicate()",
        "s.Delete()",
        "ActiveWindow.Selection.Unselect()",
        "Presentations(1).Slides(1).Shapes.AddShape(1, 0, 0, 50, 50)",
        QStringLiteral("s.Shapes.AddMediaObject('%1', false, true, 0, 0, 50, 50)").arg(sound.fileName()),
    };
    QFile script(program->file("Chance.js"));
    ASSERT_TRUE(script.open(QFile::WriteOnly));
    script.write("let heard = 0;\nfunction Auto_Open() { listen(() => { ++heard }) }\n");
    for (int i = 0; i < macros.size(); ++i)
        script.write(QStringLiteral("function Macro%1() { try { const s = ActivePresentation.Slides(1); %2 } catch (e) { } }\n").arg(i).arg(macros[i]).toUtf8());
    script.close();
    zbase::tv_stdptr<vynoldapi::AddIns> addIns;
    zbase::tv_stdptr<vynoldapi::AddIn> addIn;
    forScripts(program->application)->get_AddIns(addIns.put());
    ASSERT_EQ(S_OK, addIns->Add(zbase::tv_bstr(script.fileName()).get(), addIn.put()));
    ASSERT_EQ(S_OK, addIn->put_Loaded(1));
    std::mt19937 random;
    const auto pick = [&random](int count) { return count > 0 ? int(random() % unsigned(count)) : 0; };
    const QMdiSubWindow *chosen = nullptr; // comes to the front
    const auto useMenu = [&](int entry) { // 0: none of them
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        if (!menu || menu->isEmpty() || !entry)
            return void(menu && menu->close());
        menu->setActiveAction(menu->actions().at(entry % menu->actions().size()));
        type(Qt::Key_Return);
        if (qobject_cast<QMenu *>(QApplication::activePopupWidget())) // a menu of its own
            closePopups();
    };
    int held = 0; // milliseconds that the button stays down
    const auto pressAnyOf = [&](const QWidget *area, Qt::MouseButton button = Qt::LeftButton) {
        const auto all = panes(area);
        if (all.empty())
            return;
        KxVynView *view = all[size_t(pick(int(all.size())))];
        const QPoint at(1 + pick(view->width() - 2), 1 + pick(view->height() - 2));
        activate(view);
        const QWidget *top = window->childAt(view->mapTo(window, at)); // other windows may lie over it
        for (const QMdiSubWindow *frame : window->getMdiArea()->subWindowList())
            chosen = frame->isAncestorOf(top) ? frame : chosen;
        if (chosen) // the File menu lies over all of them, and makes new presentations
            press(view, at, button, std::exchange(held, 0));
    };
    // The File menu lies over the ribbon.
    const auto canBePressed = [&](QWidget *field) {
        const QWidget *top = field && field->isVisible() && field->isEnabled() ? field->window()->childAt(field->mapTo(field->window(), field->rect().center())) : nullptr;
        return top && (top == field || field->isAncestorOf(top));
    };
    const auto pressAnyPane = [&] { pressAnyOf(window->currentDocumentWindow()); };
    bool isAsked = false; // the presentation that a question is about comes with it
    const KDialogScript useDialog = [&](QDialog *dialog) {
        isAsked = true;
        type(Qt::Key_Tab);
        letter();
        dialog->reject();
    };
    const struct {
        const char *name;
        bool brings; ///< another window may come to the front
        std::function<void()> act;
    } actions[] = {
        { "press a tab", true,
            [&] {
                activate(window);
                const int tab = pick(window->getMdiArea()->tabBarEx()->count());
                if (window->childAt(window->getMdiArea()->tabBarEx()->mapTo(window, placeOfTab(tab))) == window->getMdiArea()->tabBarEx())
                    chosen = window->getMdiArea()->tabBarEx()->subWindowAt(tab);
                pressTab(tab);
            } },
        { "press a pane", false, pressAnyPane },
        { "press a pane again", false, pressAnyPane },
        { "File, Escape", false, [&] { press(window->headerBar()->fileButton()), type(Qt::Key_Escape); } },
        { "File, Properties", false, [&] { pressFileMenu(QStringLiteral("Properties")); } },
        { "File, Close", true, [&] { pressFileMenu(QStringLiteral("CloseFile")); } },
        { "Ctrl+N", true, [&] { type(Qt::Key_N, Qt::ControlModifier); } },
        { "Ctrl+W", true, [&] { type(Qt::Key_W, Qt::ControlModifier); } },
        { "a message", false, [&] { zMessageBox(nullptr, QStringLiteral("?"), {}, BoxOk); } },
        { "side by side", false, [&] { window->getMdiArea()->vertTileSubWindows(true); } },
        { "cascade", false, [&] { window->getMdiArea()->cascadeSubWindows(true); } },
        { "press a pane of any window", true, [&] { pressAnyOf(window->getMdiArea()); } },
        { "menu of a pane", false,
            [&] {
                const int entry = pick(20);
                pressAnyOf(window->currentDocumentWindow(), Qt::RightButton);
                useMenu(entry);
            } },
        { "a main window of its own", true,
            [&] {
                if (front() && mainWindows().size() < 3)
                    program->application->moveToNewWindow(front());
            } },
        { "another main window", true, [&] { mainWindows().at(pick(mainWindows().size()))->activateWindow(); } },
        { "open a file", true, [&] { program->open(stored); } },
        { "Tab", false, [&] { type(Qt::Key_Tab); } },
        { "F6", false, [&] { type(Qt::Key_F6); } },
        { "Shift+F6", false, [&] { type(Qt::Key_F6, Qt::ShiftModifier); } },
        { "Escape", true, [&] { type(Qt::Key_Escape); } }, // ends a show
        { "Ctrl+M", false, [&] { type(Qt::Key_M, Qt::ControlModifier); } },
        { "Ctrl+Z", false, [&] { type(Qt::Key_Z, Qt::ControlModifier); } },
        { "begin a show", true, [&] { type(Qt::Key_F5); } },
        { "end the shows", true,
            [&] {
                for (KVPresentation *presentation : open())
                    presentation->ExitSlideShow();
            } },
        { "new window", true,
            [&] {
                if (front())
                    dynamic_cast<KVPresentation *>(front()->GetPresentation())->NewWindow(nullptr);
            } },
        { "a script activates", true,
            [&] {
                KVAppWindows *windows = program->application->appWindows();
                if (windows->GetCount())
                    windows->itemAt(uint32_t(pick(int(windows->GetCount()))))->Activate();
            } },
        { "a script closes one behind", false,
            [&] {
                KVAppWindows *windows = program->application->appWindows();
                vynoldapi::DocumentWindow *closed = windows->itemAt(uint32_t(pick(int(windows->GetCount()))));
                if (!closed || closed == front() || windows->GetCount() < 4)
                    return;
                dynamic_cast<KVPresentation *>(closed->GetPresentation())->setSaved(true); // no questions
                closed->Close();
            } },
        { "another view", false,
            [&] {
                constexpr int types[] = { ViewType::Normal, ViewType::Normal, ViewType::SlideSorter, ViewType::NotesPage, ViewType::SlideMaster };
                if (front())
                    front()->put_ViewType(types[pick(int(std::size(types)))]);
            } },
        { "hold the button", false, [&] { held = 80, pressAnyPane(); } },
        { "drag", true, // other windows may lie over it
            [&] {
                const auto all = panes();
                if (all.empty())
                    return;
                KxVynView *view = all[size_t(pick(int(all.size())))];
                const auto any = [&] { return QPoint(1 + pick(view->width() - 2), 1 + pick(view->height() - 2)); };
                drag(view, { any(), any(), any() }, 20);
            } },
        { "look elsewhere", false, // whoever writes goes on where the caret is
            [&] {
                constexpr float zooms[] = { 30, 100, 250, 400 };
                IKViewportService *viewport = front() ? front()->GetActiveView()->GetViewportService() : nullptr;
                if (!viewport)
                    return;
                viewport->SetZoom(zooms[pick(int(std::size(zooms)))]);
                viewport->ScrollToRect(QRect(pick(20000), pick(15000), 100, 100));
            } },
        { "a macro", false,
            [&] { forScripts(program->application)->Run(zbase::tv_bstr(QStringLiteral("Macro%1").arg(pick(macros.size()))).get(), nullptr, nullptr); } },
        { "a field of the ribbon", false,
            [&] {
                const auto boxes = window->headerBar()->findChildren<QComboBox *>();
                QWidget *box = boxes.isEmpty() ? nullptr : boxes.at(pick(boxes.size()));
                if (canBePressed(box)) {
                    press(box, { 8, box->height() / 2 });
                    type(pick(2) ? Qt::Key_Escape : Qt::Key_Return);
                }
            } },
    };
    // People go on without ending these.
    const struct {
        const char *name;
        std::function<void()> act;
    } begun[] = {
        { "type into a field and",
            [&] {
                const auto fields = window->findChildren<QLineEdit *>();
                QLineEdit *field = fields.isEmpty() ? nullptr : fields.at(pick(fields.size()));
                if (!canBePressed(field))
                    return;
                press(field);
                type(Qt::Key_A, Qt::ControlModifier);
                type(QString::number(1 + pick(30)));
            } },
        { "type into the cells of a chart and",
            [&] {
                if (charts::insert({ chart::ColumnClustered, {} }) == S_OK && charts::editData())
                    settle(), type(QString::number(1 + pick(30)));
            } },
        { "write the words of a diagram and",
            [&] {
                if (diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")) == S_OK && front()->runCommand(CmdSmartArtShowTextWin) == S_OK)
                    settle(), type(QStringLiteral("word"));
            } },
        { "write a comment and",
            [&] {
                auto *view = qobject_cast<KxVynView *>(window->currentView());
                zbase::tv_stdptr<IComment> comment;
                if (!view || !view->comments() || view->comments()->add({ 25, 25 }, comment.put()) != S_OK)
                    return;
                activate(view);
                view->comments()->edit(comment.get());
                type(QStringLiteral("word"));
            } },
        { "compose and", [&] { method.add(QStringLiteral("\u306b")); } },
    };
    // Some pop-ups wait for an answer in a loop of their own.
    QTimer popups;
    QObject::connect(&popups, &QTimer::timeout, [] {
        if (QWidget *popup = QThread::currentThread()->loopLevel() ? QApplication::activePopupWidget() : nullptr)
            popup->close();
    });
    popups.start(50);
    const int seconds = qEnvironmentVariable("VYN_RANDOM_SECONDS", "4").toInt();
    unsigned seed = qEnvironmentVariable("VYN_RANDOM_SEED", "1").toUInt();
    constexpr int InARow = 60;
    QElapsedTimer clock;
    clock.start();
    for (; clock.elapsed() < 1000 * seconds; ++seed) {
        random.seed(seed);
        beginAnew();
        if (seconds > 60)
            qInfo("seed %u", seed); // a crash tells nothing else
        QStringList done;
        for (int i = 0; i < InARow; ++i) {
            if (pick(6) == 0 && !program->application->slideShowWindows()->GetCount()) {
                const auto &half = begun[pick(int(std::size(begun)))];
                done.append(QLatin1String(half.name));
                half.act();
            }
            const auto &action = actions[pick(int(std::size(actions)))];
            if (open().size() > 6)
                open().back()->Close(VARIANT_FALSE), settle();
            KVDocumentWindow *const before = front();
            // Escape and other keys may end a show, which brings what was shown.
            const bool brings = action.brings || program->application->slideShowWindows()->GetCount();
            done.append(QLatin1String(action.name));
            const std::string seenBefore = seen();
            const QVariant answer = QVariant::fromValue(useDialog);
            prepareTestAnswers(action.brings ? QVariantList { int(AnswerNo), int(AnswerNo) } : QVariantList { answer, answer, answer });
            const bool isOverlaid = QApplication::activePopupWidget(); // the press only closes it
            chosen = nullptr;
            isAsked = false;
            action.act();
            settle();
            prepareTestAnswers({});
            std::string wrong = brings || chosen || isAsked || front() == before ? "" : "another came forward; ";
            wrong += chosen && !isOverlaid && chosen != window->getMdiArea()->currentSubWindow() ? "what was pressed stays behind; " : "";
            wrong += faults();
            ASSERT_EQ("", wrong) << "seed " << seed << ", after " << done.mid(done.size() - 12).join(", ").toStdString() << seenBefore << "\nand then" << seen();
        }
    }
}
