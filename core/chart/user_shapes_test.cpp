/*
 * Checks how shapes drawn on a chart are read, saved, resized and undone. The fixture has a chart
 * in a frame of 4000000 by 2000000; read() gives it the drawing below as if it came from a file,
 * and saved() returns the bytes that a file would get. Expected numbers follow from the shares in
 * the drawing and the size of the frame.
 */
#include "core/chart/user_shapes.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/shape_place.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"

#include <gtest/gtest.h>

using namespace chart;

namespace {

// Uses the prefix d: where saving writes cdr:, so the bytes show whether a drawing came back
// untouched or was written anew. It has one anchor of each kind, and only the first shape is
// linked to a cell.
constexpr char kDrawing[] = "<c:userShapes xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">"
                            "<d:relSizeAnchor xmlns:d=\"http://schemas.openxmlformats.org/drawingml/2006/chartDrawing\"><d:from><d:x>0.5</d:x><d:y>0.25</d:y></d:from>"
                            "<d:to><d:x>0.75</d:x><d:y>0.75</d:y></d:to><d:sp macro=\"\" textlink=\"Sheet1!$A$1\"><d:nvSpPr><d:cNvPr id=\"2\" name=\"Box\"/><d:cNvSpPr txBox=\"1\"/></d:nvSpPr>"
                            "<d:spPr><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></d:spPr><d:txBody><a:bodyPr/><a:p><a:r><a:t>Peak </a:t></a:r></a:p></d:txBody></d:sp></d:relSizeAnchor>"
                            "<d:absSizeAnchor xmlns:d=\"http://schemas.openxmlformats.org/drawingml/2006/chartDrawing\"><d:from><d:x>0.5</d:x><d:y>0.5</d:y></d:from>"
                            "<d:ext cx=\"100000\" cy=\"50000\"/><d:cxnSp><d:nvCxnSpPr><d:cNvPr id=\"3\" name=\"Line\"/><d:cNvCxnSpPr/></d:nvCxnSpPr>"
                            "<d:spPr><a:prstGeom prst=\"line\"><a:avLst/></a:prstGeom></d:spPr></d:cxnSp></d:absSizeAnchor></c:userShapes>";

struct ChartUserShapes : testing::Test {
    // The order of these members counts: the frame is made in the document, and the chart is
    // attached to the frame.
    drawing::TestDocument &document = *new drawing::TestDocument;
    drawing::AbstractShape *frame = document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 });
    KCTChartLayer *chart = adopt<KCTChartLayer>(frame, new KCTChartLayer);

    ChartUserShapes()
    {
        Workbook book;
        chart->setMarkup(newChart(ColumnClustered, book)->toMarkup());
    }
    ~ChartUserShapes() override { document.decRef(); }

    void read()
    {
        zav::RawParts parts = chart->parts();
        chart->edit([](Node &root) { return root.make("c:userShapes")->setAttribute("r:id", "rId9"), S_OK; });
        // Taken after the edit, so that setParts() below keeps the changed markup.
        parts = chart->parts();
        // Two '#' mark a part that the chart's markup refers to, and the last section is the id
        // set in that markup above.
        parts.append({ QStringLiteral("chart#rId1#rId9"), QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/chartUserShapes"),
            QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.chartshapes+xml"),
            zbase::byteSource(kDrawing, QStringLiteral("ppt/drawings/drawing1.xml")) });
        chart->setParts(parts);
        // The context needs a reader, but the drawing comes from the chart's parts, so an empty
        // element will do.
        xml::Reader none("<x/>");
        dml::ReadContext c { none };
        readUserShapes(c, chart);
    }
    QByteArray saved(const char *kind) const
    {
        xml::Writer out;
        const zav::RawParts parts = partsWithUserShapes({ out }, chart);
        for (const zav::RawParts::Part &part : parts.parts()) {
            // Names are compared at their end, so "/chart" doesn't match the drawing's
            // "/chartUserShapes". Without a match the result is empty.
            if (part.name.endsWith(QLatin1String(kind)) && part.owner.contains(QLatin1Char('#')))
                return part.bytes->read();
        }
        return {};
    }
    QRectF placeOf(int index) const { return drawing::placeOf(*chart->userShapeTree()->childAt(index)); }
};

}

TEST_F(ChartUserShapes, lieWhereTheFileSaysAndComeBackAsTheyWere)
{
    read();
    ASSERT_TRUE(chart->userShapeTree());
    ASSERT_EQ(2, chart->userShapeTree()->childCount());
    // From (0.5, 0.25) to (0.75, 0.75) of the frame: 2000000 and 500000 up to 3000000 and 1500000,
    // hence a size of 1000000 each way.
    EXPECT_EQ(QRectF(2000000, 500000, 1000000, 1000000), placeOf(0));
    EXPECT_EQ(QRectF(2000000, 1000000, 100000, 50000), placeOf(1));
    EXPECT_EQ(QByteArray(kDrawing), saved("/chartUserShapes"));

    // Moving one shape makes the digest differ, so the whole drawing is written. The near corner
    // is at 400000 / 4000000 = 0.1, the far one at 1400000 / 4000000 = 0.35 and 1200000 / 2000000
    // = 0.6.
    chart->userShapeTree()->childAt(0)->setOffset({ 400000, 200000 });
    const QByteArray moved = saved("/chartUserShapes");
    for (const char *kept : { "<cdr:x>0.10000</cdr:x><cdr:y>0.10000</cdr:y>", "<cdr:x>0.35000</cdr:x><cdr:y>0.60000</cdr:y>", "textlink=\"Sheet1!$A$1\"", "Peak ",
             "<cdr:absSizeAnchor", "cx=\"100000\" cy=\"50000\"", "<cdr:cxnSp" })
        EXPECT_TRUE(moved.contains(kept)) << kept << "\n" << moved.constData();
    for (const char *foreign : { "<p:", ":nvPr" })
        EXPECT_FALSE(moved.contains(foreign)) << foreign;

    // The text no longer equals the one in the shape's note, which ends the link to the cell.
    chart->userShapeTree()->childAt(0)->textFrame()->textstream()->InsertText(0, 0, u"own ", 4, nullptr, 0);
    EXPECT_FALSE(saved("/chartUserShapes").contains("Sheet1!")) << "the cell would take the place of what people typed";
}

TEST_F(ChartUserShapes, followTheSizeOfTheChart)
{
    read();
    // Twice as wide and half as high, so that a mix-up of the two factors would show.
    frame->setExtents({ 8000000, 1000000 });
    followFrame(document.tree);
    EXPECT_EQ(QRectF(4000000, 250000, 2000000, 500000), placeOf(0));
    EXPECT_EQ(QRectF(4000000, 500000, 100000, 50000), placeOf(1)) << "it has a size of its own";
}

TEST_F(ChartUserShapes, comeAndGoWithUndo)
{
    // A chart without drawn shapes gets no drawing part; its markup is kept to compare with after
    // the undo.
    EXPECT_TRUE(saved("/chartUserShapes").isEmpty());
    const QByteArray before = saved("/chart");
    {
        // The step ends with this block, which gives Undo below one whole step to take back.
        TestStep step(document);
        drawing::AbstractShape *shape = chart->ensureUserShapeTree()->createIndividualShape(drawing::ShapeEllipse);
        shape->setExtents({ 1000000, 500000 });
    }
    EXPECT_TRUE(saved("/chartUserShapes").contains("ellipse"));
    EXPECT_TRUE(saved("/chart").contains("c:userShapes"));
    const auto copy = ObjectRef<drawing::AbstractShape>::adopt(frame->cloneShape());
    // A copied frame has to bring along what was drawn on its chart.
    EXPECT_EQ(1, chartOf(copy.get())->userShapeTree()->childCount());
    document.tool->Undo(0, 1);
    // After the undo the markup must be the same to the byte, without a leftover reference to a
    // drawing.
    EXPECT_EQ(before, saved("/chart"));
    EXPECT_TRUE(saved("/chartUserShapes").isEmpty());
}
