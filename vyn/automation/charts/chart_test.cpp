/*
 * Drives a chart through its script interfaces and then looks at the chart layer underneath to see
 * what came of it. Each test starts from a fresh presentation whose first slide holds one new
 * chart. The tests call the script objects for cells, lists and field buttons, and where they need
 * an unusual state, such as a chart without its workbook, they edit the layer's markup or parts
 * directly. Both ways meet in the same chart, because the layer is found from the very shape that
 * the script objects came from.
 */
#include "core/api/chart.h"
#include "core/base/files.h"
#include "core/base/variant.h"
#include "core/base/working_time_for_tests.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "vyn/api/interfaces/chart.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"

#include <QFile>

#include <gtest/gtest.h>

// A fatal failure in SetUp keeps the test body from running, so the tests use shape and chart
// without checking them again.
struct ChartObjects : testing::Test {
    void SetUp() override
    {
        KVPresentation *presentation = program.addPresentation();
        createShapes(presentation, presentation->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
        ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 0, 0, 300, 200, 0, shape.put()));
        ASSERT_EQ(S_OK, shape->get_Chart(chart.put()));
    }

    // Walks from the chart to its first worksheet anew on each call, so a test may ask again after
    // it has changed the chart's markup or parts.
    zbase::tv_stdptr<vynoldapi::ChartWorksheet> sheet()
    {
        zbase::tv_stdptr<vynoldapi::ChartData> data;
        zbase::tv_stdptr<vynoldapi::ChartWorkbook> book;
        zbase::tv_stdptr<vynoldapi::ChartWorksheet> first;
        zbase::queryInterface<vynoldapi::Chart>(chart.get())->get_ChartData(data.put());
        data->get_Workbook(book.put());
        book->Worksheets(KVariant(1), first.put());
        return first;
    }

    // Stands first because members are destroyed in reverse order: the script objects below let go
    // of the chart before the program ends.
    TestProgram program;
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<oldapi::ZavChart> chart;
};

// Without a pivot source the axis buttons refuse reading and writing alike, while the question
// about all buttons is still answered, with false.
TEST_F(ChartObjects, chartsOfPivotTablesTellTheirButtons)
{
    VARIANT_BOOL isShown = VARIANT_TRUE;
    EXPECT_EQ(E_ACCESSDENIED, chart->get_ShowAxisFieldButtons(&isShown));
    EXPECT_EQ(E_ACCESSDENIED, chart->put_ShowAxisFieldButtons(VARIANT_TRUE));
    EXPECT_EQ(S_OK, chart->get_ShowAllFieldButtons(&isShown));
    EXPECT_EQ(VARIANT_FALSE, isShown);
    // A named pivot source in the markup is all that changes here, and the calls refused above now
    // succeed.
    chart::chartOf(getCoreShapeOfApiShape(shape.get()))->edit([](chart::Node &root) {
        root.make("c:pivotSource/c:name")->setText(QStringLiteral("[a.xlsx]b!c"));
        return S_OK;
    });
    EXPECT_EQ(S_OK, chart->put_ShowAxisFieldButtons(VARIANT_TRUE));
    EXPECT_EQ(S_OK, chart->get_ShowAxisFieldButtons(&isShown));
    EXPECT_EQ(VARIANT_TRUE, isShown);
    // Showing the axis buttons leaves those of the legend hidden, so each kind is kept by itself.
    EXPECT_EQ(S_OK, chart->get_ShowLegendFieldButtons(&isShown));
    EXPECT_EQ(VARIANT_FALSE, isShown);
}

// A font that a document brings counts as installed only while a Use of that document's fonts is
// in force. The same question to the layer is therefore asked twice, once with the fonts and once
// without.
TEST_F(ChartObjects, chartsHaveTheFontsThatTheirPresentationBrought)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Figures of the House");
    zbase::tv_stdptr<IKFontTable> table;
    program.application->presentations()->presentationAt(0)->coreDocument()->getFontTable(table.put());
    static_cast<KFontTable *>(table.get())->bring(std::make_shared<TxEmbeddedFonts::OfDocument>(QVector<QByteArray> { wrapped(strangersDigits(), name, 0) }));
    // Bringing the font into the document's table doesn't yet make its family known.
    EXPECT_TRUE(TxFonts::installedFamily(name).isEmpty());
    chart::KCTChartLayer *layer = chart::chartOf(getCoreShapeOfApiShape(shape.get()));
    layer->edit([&name](chart::Node &root) {
        root.make("c:txPr/a:p/a:pPr/a:defRPr/a:latin")->setAttribute("typeface", name);
        return S_OK;
    });
    {
        // Lasts to the end of this block, which is why the checks that need the font stand inside
        // it.
        const TxEmbeddedFonts::Use brought(layer->broughtFonts());
        EXPECT_FALSE(TxFonts::installedFamily(name).isEmpty());
        layer->nameFonts();
        EXPECT_TRUE(layer->replaceFont(name, name));
    }
    const TxEmbeddedFonts::Use none(TxEmbeddedFonts::none()); // it comes from a presentation without that font
    layer->nameFonts();
    EXPECT_FALSE(layer->replaceFont(name, name)) << "figures would change";
}

// Guards against working out the whole sheet again after each write, where the time would grow
// with the square of the number of cells.
TEST_F(ChartObjects, cellsThatMacrosFillOneByOneAreWorkedOutOnce)
{
    const auto cells = sheet();
    const WorkingTime time;
    // Fills four columns row by row: i = 0 goes to row 2, column 1, and i = 5999 to row 1501,
    // column 4.
    for (int i = 0; i < 6000; ++i) {
        zbase::tv_stdptr<vynoldapi::ChartCells> cell;
        ASSERT_EQ(S_OK, cells->Cells(2 + i / 4, 1 + i % 4, cell.put()));
        ASSERT_EQ(S_OK, cell->put_Value(KVariant(1.5)));
    }
    EXPECT_GT(1500, time.milliseconds());
}

TEST_F(ChartObjects, formulasFollowThoseThatTheyAskFor)
{
    const auto cell = [this](const char *place) {
        zbase::tv_stdptr<vynoldapi::ChartCells> cells;
        sheet()->Range(zbase::tv_bstr(QString::fromLatin1(place)).get(), cells.put());
        return cells;
    };
    // C2 asks for D2 before D2 has its formula, so the later write to D2 must reach back to C2: 5
    // * 3 = 15, then 15 * 2 = 30.
    EXPECT_EQ(S_OK, cell("B2")->put_Value(KVariant(5)));
    EXPECT_EQ(S_OK, cell("C2")->put_Value(KVariant(QStringLiteral("=D2*2"))));
    EXPECT_EQ(S_OK, cell("D2")->put_Value(KVariant(QStringLiteral("=B2*3"))));
    KVariant value;
    ASSERT_EQ(S_OK, cell("C2")->get_Value(&value));
    EXPECT_EQ(30, value.dblVal);
    // The range C1:C4 holds C2, which asks for D2, which asks for B2 again. Such a ring has to be
    // found through ranges and over several steps.
    EXPECT_NE(S_OK, cell("B2")->put_Value(KVariant(QStringLiteral("=SUM(C1:C4)")))) << "which asks for itself over two others";
}

TEST_F(ChartObjects, chartsWhoseWorkbookIsGoneGiveTheirCellsOneAfterTheOther)
{
    chart::KCTChartLayer *layer = chart::chartOf(getCoreShapeOfApiShape(shape.get()));
    // The references are shifted before the workbook goes, yet the list below is expected to start
    // at A1 again.
    layer->edit([](chart::Node &root) {
        chart::shiftCells(root, QStringLiteral("Sheet1"), 0, 3, true);
        root.remove("c:externalData");
        return S_OK;
    });
    ASSERT_FALSE(layer->workbook());
    zbase::tv_stdptr<vynoldapi::ChartList> list;
    zbase::tv_stdptr<vynoldapi::ChartCells> all, fewer;
    ASSERT_EQ(S_OK, sheet()->ListObjects(KVariant(1), list.put()));
    ASSERT_EQ(S_OK, list->get_Range(all.put()));
    zbase::tv_bstr address;
    ASSERT_EQ(S_OK, all->get_Address(address.put()));
    EXPECT_EQ(QStringLiteral("Sheet1!$A$1:$D$5"), bstrToQString(address.get()));
    ASSERT_EQ(S_OK, sheet()->Range(zbase::tv_bstr(QStringLiteral("A1:D4")).get(), fewer.put()));
    ASSERT_EQ(S_OK, list->Resize(fewer.get()));
    // Of the four rows in A1:D4 the first holds the names, which leaves three values for each
    // series.
    const chart::Series first = chart::read(layer->markup()).groups[0].series[0];
    EXPECT_EQ(3u, first.values.size());
    EXPECT_EQ(3.2, first.values[0]);
    EXPECT_TRUE(layer->workbook());
}

TEST_F(ChartObjects, scriptsEndTheLinkToAWorkbookOnlyOnceThatIsGone)
{
    chart::KCTChartLayer *layer = chart::chartOf(getCoreShapeOfApiShape(shape.get()));
    // Opening the file for writing creates it. It stays empty, since only its being there matters
    // here.
    QFile file(program.file("week.xlsx"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    const QString link = linkToFile(file.fileName());
    zav::RawParts parts;
    // The part that held the workbook is swapped for one that holds the link, and the others are
    // taken over as they are.
    for (const zav::RawParts::Part &part : layer->parts().parts())
        parts.append(part.name.endsWith(QLatin1String("/package")) ? zav::RawParts::Part { part.owner, part.name, {}, zbase::byteSource(link.toUtf8()), true } : part);
    layer->setParts(parts);
    // Kept to show that refused writes leave no trace in the markup.
    const QByteArray before = layer->markup();
    zbase::tv_stdptr<vynoldapi::ChartCells> cell;
    zbase::tv_stdptr<vynoldapi::ChartList> list;
    ASSERT_EQ(S_OK, sheet()->Range(zbase::tv_bstr(QStringLiteral("B2")).get(), cell.put()));
    ASSERT_EQ(S_OK, sheet()->ListObjects(KVariant(1), list.put()));
    EXPECT_EQ(E_ACCESSDENIED, cell->put_Value(KVariant(77)));
    EXPECT_EQ(E_ACCESSDENIED, cell->ClearContents());
    EXPECT_EQ(E_ACCESSDENIED, list->Resize(cell.get()));
    EXPECT_EQ(link, layer->linkedFile());
    EXPECT_EQ(before, layer->markup());
    layer->setLinkedFile(QStringLiteral("https://example.org/week.xlsx"));
    EXPECT_EQ(E_ACCESSDENIED, cell->put_Value(KVariant(77))) << "nobody knows whether it is there";
    layer->setLinkedFile(link);
    // QFile closes a file before it removes it, so it needn't be closed first.
    ASSERT_TRUE(file.remove());
    // The same call that was refused above now succeeds, and the link goes with it. B2 is the
    // first value of the first series.
    EXPECT_EQ(S_OK, cell->put_Value(KVariant(77)));
    EXPECT_EQ(77, layer->source()->groups[0].series[0].values[0]);
    EXPECT_TRUE(layer->linkedFile().isEmpty());
}
