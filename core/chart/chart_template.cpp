/*
 * Saves the look of a chart as a package of its own and puts such a look on another chart. Saving
 * works on a copy: figures and words give way to examples, pictures move along under their old
 * ids, and the package is built in memory before it reaches the disk. Reading takes the first
 * chart part that has series and strips hidden figures from it. Applying first gives the
 * template's pictures to the target's drawing, so that the ids are right when the model reaches
 * the edit.
 */
#include "core/chart/chart_template.h"

#include "core/base/files.h"
#include "core/chart/chart_edit.h"
#include "core/chart/extensions.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/markup/package.h"
#include "core/runtime/dirs.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>

namespace chart {

static const QString kRelations = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/"), kPart = QStringLiteral("chart/chart.xml");

QString templateFolder()
{
    const QString folder = zrt::dirs::templates() + QLatin1String("Charts");
    QDir().mkpath(folder);
    return folder;
}

QString templatePath(const QString &name)
{
    // A name with a slash is taken as a path, a bare one goes to the template folder. The ending
    // is added unless it is there in any case, so "Plain" becomes "Plain.crtx" and "A.CRTX" stays.
    const QString path = name.contains(QLatin1Char('/')) || name.isEmpty() ? name : templateFolder() + QLatin1Char('/') + name;
    return path.endsWith(QLatin1String(".crtx"), Qt::CaseInsensitive) ? path : path + QLatin1String(".crtx");
}

/// Calls visit for all elements that name a picture.
static void eachPicture(Node &root, const std::function<void(Node &)> &visit)
{
    eachNode(root, [&visit](Node &node) {
        if (!node.attribute("r:embed").isEmpty())
            visit(node);
    });
}

/// Hidden series, and labels that were written by hand, tell the figures of the chart that they came from.
static void leaveOutHiddenData(Node &root)
{
    eachNode(root, [](Node &node) {
        // A found extension lives inside c:extLst, so that element exists here.
        if (const Node *data = extensionOf(node, kDataExtension))
            node.find("c:extLst")->remove(data);
        removeFromExtension(node, kFormerExtension, "c:bubbleSize");
        node.remove("c15:dlblFieldTable");
        if (node.is("c:dLbl") || node.is("c:trendlineLbl"))
            node.remove("c:tx");
    });
}

/// Examples stand for all names, amounts and words: whoever gets the look learns nothing else.
static void leaveOutData(Node &root)
{
    Workbook unused;
    // Made from the same type of chart, so that the examples have the data elements this one
    // needs, such as c:xVal for scatter charts.
    const std::unique_ptr<Node> examples = newChart(typeOf(root), unused);
    const std::vector<Node *> likes = seriesOf(*examples);
    size_t number = 0;
    for (Node *series : seriesOf(root)) {
        // Examples repeat when the chart has more series than they do: with three of them, the
        // fifth series takes the second.
        const Node *like = likes[number++ % likes.size()];
        for (const char *name : { "c:tx", "c:cat", "c:val", "c:xVal", "c:yVal", "c:bubbleSize" }) {
            // Removed even where the example has nothing to put there, or the old figures would
            // stay.
            series->remove(name);
            if (const Node *data = like->find(name))
                series->put(data->clone());
        }
    }
    for (const char *name : { "c:externalData", "c:userShapes", "c:pivotSource", "c:printSettings" })
        root.remove(name);
    leaveOutHiddenData(root);
    eachNode(root, [](Node &node) {
        if (node.is("c:trendline"))
            node.remove("c:name");
        if (node.is("c:dispUnitsLbl"))
            node.remove("c:tx");
        // Titles with words of their own get a neutral one; automatic titles have no c:tx and stay
        // automatic.
        if (node.is("c:title") && node.find("c:tx"))
            setWords(node, QStringLiteral("Title"));
    });
}

HRESULT saveTemplate(const KCTChartLayer &chart, const QString &path)
{
    // A copy, since leaveOutData would otherwise empty the open chart.
    const std::unique_ptr<Node> root = chart.shown().clone();
    leaveOutData(*root);
    QBuffer package;
    package.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&package);
    opc::Relationships pictures;
    eachPicture(*root, [&](Node &blip) {
        const QString id = blip.attribute("r:embed");
        // Several elements may share one picture; it is stored once, at the first of them.
        const bool isKnown = pictures.find(id);
        for (const zav::RawParts::Part &part : chart.parts().parts()) {
            // The '#' before the id keeps it from matching the tail of a longer one.
            if (isKnown || !part.owner.endsWith(QLatin1Char('#') + id) || !part.contentType.startsWith(QLatin1String("image/")))
                continue;
            const QString name = QStringLiteral("chart/media/%1.%2").arg(id, QFileInfo(part.bytes->name()).suffix());
            writer.add(name, part.contentType, part.bytes->read());
            // Keeps the id, so the r:embed attributes in the markup needn't change.
            pictures.append({ id, kRelations + QLatin1String("image"), name, false });
            break;
        }
    });
    writer.add(kPart, QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.chart+xml"), root->toMarkup());
    writer.setRelationships(kPart, pictures);
    opc::Relationships ways;
    // Belongs to the package as a whole, hence the empty owner below: it leads readers to the
    // chart part.
    ways.append({ QStringLiteral("rId1"), kRelations + QLatin1String("officeDocument"), kPart, false });
    writer.setRelationships(QString(), ways);
    // Nothing is written to the path unless the package could be finished.
    return writer.finish() ? writeWholeFile(path, package.data()) : E_FAIL;
}

static std::unique_ptr<Node> chartIn(const opc::Package *package, QString *where)
{
    // A package that couldn't be opened has no parts to go through, so the result is null and
    // where stays untouched.
    for (const QString &part : package ? package->partNames() : QStringList()) {
        if (!package->contentType(part).endsWith(QLatin1String("chart+xml")))
            continue;
        std::unique_ptr<Node> root = Node::parse(package->read(part));
        if (root && root->is("c:chartSpace") && !seriesOf(*root).empty()) {
            // Done on reading too, as a template needn't come from saveTemplate.
            leaveOutHiddenData(*root);
            *where = part;
            return root;
        }
    }
    return nullptr;
}

std::unique_ptr<Node> readTemplate(const QString &path)
{
    QString where;
    // The package is gone on return. Pictures in the tree still carry the ids of that package,
    // which mean nothing elsewhere.
    return chartIn(opc::Package::open(path).get(), &where);
}

HRESULT applyTemplate(KCTChartLayer &chart, const QString &path)
{
    const auto package = opc::Package::open(path);
    QString where;
    const std::unique_ptr<Node> model = chartIn(package.get(), &where);
    const drawing::AbstractShape *frame = chart.frame();
    // Checked before anything is touched, so a failure here leaves the chart as it was.
    if (!model || !frame || !frame->shapeTree())
        return E_FAIL;
    package->leaveOutUnseen([](const zbase::ByteSourcePtr &) { return nullptr; });
    eachPicture(*model, [&](Node &blip) {
        drawing::BlipAtomPtr picture;
        const opc::Relationship *way = package->relationships(where).find(blip.attribute("r:embed"));
        const auto bytes = way && !way->external ? package->source(way->target) : nullptr;
        if (bytes)
            frame->shapeTree()->drawingDataMgr()->pictureStore()->create(BlipUnknown, bytes, picture.put());
        // Exchanges the template's id for one of this chart. A picture that is missing or external
        // gets an empty id, as the old one could name something else here.
        blip.setAttribute("r:embed", picture ? chart.relate(picture.get()) : QString());
    });
    return chart.edit([&](Node &root) { return applyTemplate(root, *model), S_OK; });
}

}
