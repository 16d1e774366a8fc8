#include "core/base/com_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/root_model.h"
#include "core/markup/dml.h"
#include "core/store/data_layer.h"
#include "core/store/raw_parts.h"
#include "core/text/font_table.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QDir>

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

class Root : public AbstractRootModel {
public:
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }
};

/// A drawing to read into.
struct Drawing {
    Drawing()
    {
        _zav_CreateDataLayer(store.put());
        tv_stdptr<IKDrawingService> service;
        CreateDrawingService2(service.put());
        service->createDataMgr(store.get(), pictures.put());
        tree = adopt(root.get(), new ShapeTree);
        tree->init(pictures.get(), false);
    }

    void read(const QByteArray &markup, const opc::Package *package = nullptr, const QString &part = {})
    {
        xml::Reader reader(markup);
        ASSERT_TRUE(reader.readRoot());
        dml::ReadContext c { reader, package, part, pictures.get(), fonts.get() };
        find(c);
        EXPECT_FALSE(reader.failed());
    }

    /// As the only content of a slide in a package of its own.
    QByteArray write(QByteArray *file = nullptr)
    {
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        opc::PackageWriter package(&buffer);
        xml::Writer writer;
        dml::WriteContext c { writer, &package, "ppt/slides/slide1.xml", {}, fonts.get() };
        writer.start("p:sld").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
            .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
            .attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
        writer.start("p:cSld");
        dml::writeShapes(c, "p:spTree", tree);
        const QByteArray markup = writer.finish();
        package.add(c.part, "application/vnd.openxmlformats-officedocument.presentationml.slide+xml", markup);
        package.setRelationships(c.part, c.relationships);
        EXPECT_TRUE(package.finish());
        if (file)
            *file = buffer.data();
        return markup;
    }

    ObjectRef<Root> root = ObjectRef<Root>::adopt(new Root);
    tv_stdptr<IKDataLayer> store;
    tv_stdptr<IKDrawingDataMgr> pictures;
    tv_stdptr<IKFontTable> fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());
    ShapeTree *tree;

private:
    void find(dml::ReadContext &c)
    {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "spTree"_x)
                dml::readShapes(c, tree);
            else if (c.xml.name() == "cSld"_x)
                find(c);
        }
    }
};

/// Kinds of shapes, their places and texts, in order: what must survive whatever form the file takes.
void outline(xml::Reader &reader, QString &out)
{
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "sp"_x:
        case "pic"_x:
        case "cxnSp"_x:
        case "grpSp"_x:
        case "graphicFrame"_x: out += QString::fromLatin1(reader.localName().data(), int(reader.localName().size())) + ' '; break;
        case "cNvPr"_x: out += reader.string("name"_x) + ' '; break;
        case "off"_x: out += reader.string("x"_x) + ',' + reader.string("y"_x) + ' '; break;
        case "prstGeom"_x: out += reader.string("prst"_x) + ' '; break;
        case "t"_x: out += reader.text(); continue;
        case "grpSpPr"_x:
            if (out.trimmed().isEmpty()) // the place of the whole drawing means nothing
                continue;
            break;
        case "extLst"_x: continue;
        }
        outline(reader, out);
    }
}

QString outlineOf(const QByteArray &markup)
{
    QString out;
    xml::Reader reader(markup);
    if (reader.readRoot())
        outline(reader, out);
    return out.simplified();
}

}

TEST(DmlShapes, connectorsFindShapesWhoseIdsChanged)
{
    const auto shape = [](const char *kind, int id, const char *more = "") {
        return QStringLiteral("<p:%1><p:nv%2><p:cNvPr id=\"%3\" name=\"%3\"/><p:cNv>%4</p:cNv><p:nvPr/></p:nv%2><p:spPr/></p:%1>")
            .arg(kind, kind == QLatin1String("sp") ? "SpPr" : "CxnSpPr").arg(id).arg(more).toUtf8();
    };
    const QByteArray slide = "<p:sld xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
        "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><p:cSld><p:spTree>"
        + shape("cxnSp", 4, "<a:stCxn id=\"7\" idx=\"2\"/><a:endCxn id=\"99\" idx=\"0\"/>") + shape("sp", 7)
        + "</p:spTree></p:cSld></p:sld>";
    Drawing drawing;
    drawing.read(slide);
    drawing.read(slide); // pasted once more: all ids are taken
    ASSERT_EQ(4, drawing.tree->childCount());
    for (const int first : { 0, 2 }) {
        AbstractShape *connector = drawing.tree->childAt(first), *target = drawing.tree->childAt(first + 1);
        ASSERT_TRUE(connector->isConnector() && connector->hasStartConnection());
        EXPECT_EQ(target->id(), connector->startConnection().shapeId);
        EXPECT_EQ(2, connector->startConnection().site);
        EXPECT_FALSE(connector->hasEndConnection()) << "nothing there to dock to";
    }
    EXPECT_NE(drawing.tree->childAt(1)->id(), drawing.tree->childAt(3)->id());
}

TEST(DmlShapes, samplesKeepTheirShapesThroughWriting)
{
    const QDir folder(qEnvironmentVariable("VYN_SAMPLES") + "/pptx");
    if (!folder.exists())
        GTEST_SKIP();
    for (const QString &name : folder.entryList({ "*.ppt?" }, QDir::Files)) {
        const auto package = opc::Package::open(folder.filePath(name));
        if (!package || name.startsWith("clusterfuzz"))
            continue;
        for (const QString &part : package->partNames()) {
            if (!part.startsWith("ppt/slides/slide"))
                continue;
            const QByteArray markup = package->read(part);
            Drawing first, second;
            first.read(markup, package.get(), part);
            QByteArray file;
            const QByteArray written = first.write(&file);
            EXPECT_EQ(outlineOf(markup).toStdString(), outlineOf(written).toStdString()) << name.toStdString() << " " << part.toStdString();
            // What was written once must mean the same the next time.
            const auto again = opc::Package::fromBytes(file);
            second.read(written, again.get(), "ppt/slides/slide1.xml");
            EXPECT_EQ(written.toStdString(), second.write().toStdString()) << name.toStdString() << " " << part.toStdString();
        }
    }
}
