/*
 * Saves the look of a chart, reads it back or applies it, and checks that formats and pictures
 * survive while words and picture notes don't. The first test writes one marker word over the
 * chart's texts, so that a search through the saved package finds whatever is left of them. The
 * second sends a photo with an embedded note from one chart to another through a saved file.
 */
#include "core/chart/chart_template.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_filter.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/picture_store.h"
#include "core/markup/package.h"

#include <gtest/gtest.h>

#include <QImage>
#include <QTemporaryDir>

using namespace chart;

/// All that isn't markup: names, amounts, cells and words.
static void tellOnlySecrets(Node &node)
{
    // Format codes belong to the look and may stay in the file, so they don't get the marker that
    // the search must not find.
    if (!node.text().isEmpty() && !node.is("c:formatCode"))
        node.setText(QStringLiteral("Secret"));
    for (const auto &child : node.children())
        tellOnlySecrets(*child);
}

TEST(ChartTemplate, keepsTheLookAndNothingThatTheChartTells)
{
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    setTitle(*root->make("c:chart"), QStringLiteral("Salaries"));
    setTitle(*axisOf(*root, ValueAxis, false), QStringLiteral("Euros"));
    addTrendline(*root, 0, "linear")->make("c:name")->setText(QStringLiteral("Ann's"));
    setWords(*seriesOf(*root)[1]->make("c:dLbls")->add("c:dLbl"), QStringLiteral("46"));
    setFill(*seriesOf(*root)[1], "<a:solidFill><a:srgbClr val=\"123456\"/></a:solidFill>");
    ASSERT_TRUE(setSeriesFiltered(*root, 2, true));
    tellOnlySecrets(*root);
    KCTChartLayer chart;
    chart.setMarkup(root->toMarkup());
    // Without the marker in the chart, its absence from the file would prove nothing.
    ASSERT_TRUE(chart.shown().toMarkup().contains("Secret"));

    const QTemporaryDir folder;
    const QString path = folder.filePath("look.crtx");
    ASSERT_EQ(S_OK, saveTemplate(chart, path));
    const auto package = opc::Package::open(path);
    ASSERT_TRUE(package);
    for (const QString &part : package->namesWithLists())
        EXPECT_FALSE(package->read(part).contains("Secret")) << package->read(part).constData();
    const std::unique_ptr<Node> look = readTemplate(path);
    ASSERT_TRUE(look);
    // Series 2 was filtered out above, so those at 0 and 1 come back.
    ASSERT_EQ(2u, seriesOf(*look).size());
    EXPECT_TRUE(seriesOf(*look)[1]->toFragment().contains("123456"));
    EXPECT_TRUE(axisOf(*look, ValueAxis, false)->find("c:title/c:tx")) << "which tells its look";
}

TEST(ChartTemplate, bringsPhotosWithoutTheirPlaces)
{
    auto &document = *new drawing::TestDocument;
    const auto newLayer = [&document] {
        auto *chart = adopt<KCTChartLayer>(document.add(drawing::ShapeRect, { 0, 0, 4000000, 2000000 }), new KCTChartLayer);
        Workbook book;
        chart->setMarkup(newChart(ColumnClustered, book)->toMarkup());
        return chart;
    };
    KCTChartLayer *own = newLayer(), *ofForm = newLayer();
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    const QByteArray note("http://ns.adobe.com/xap/1.0/\0<x drone:GpsLatitude='at home'/>", 63);
    // The note goes behind the two bytes that begin a JPEG. Its length takes two bytes, high one
    // first, and counts itself: 63 and 2 make 65.
    const QByteArray photo = drawing::packedPicture(BlipJpeg, image).insert(2, QByteArray::fromHex("FFE1") + char(0) + char(note.size() + 2) + note);
    const QString id = own->relate(drawing::createBlipAtom(BlipJpeg, zbase::byteSource(photo, QStringLiteral("photo.jpeg"))).get());
    own->edit([&id](Node &root) { return setFill(*seriesOf(root)[0], "<a:blipFill><a:blip r:embed=\"" + id.toUtf8() + "\"/></a:blipFill>"), S_OK; });
    const QTemporaryDir folder;
    ASSERT_EQ(S_OK, saveTemplate(*own, folder.filePath("look.crtx")));
    ASSERT_EQ(S_OK, applyTemplate(*ofForm, folder.filePath("look.crtx")));
    const auto photosOf = [](const KCTChartLayer *chart) {
        QByteArray photos;
        for (const zav::RawParts::Part &part : chart->parts().parts())
            photos += part.contentType.startsWith("image/") ? part.bytes->read() : QByteArray();
        return photos;
    };
    // Saving must leave the chart's own photo as it was.
    EXPECT_TRUE(photosOf(own).contains("at home"));
    // Having no photo at all would also mean having no note, so emptiness counts as a failure.
    EXPECT_FALSE(photosOf(ofForm).isEmpty() || photosOf(ofForm).contains("at home"));
    document.decRef();
}
