/*
 * Tests that read drawing markup into a shape tree, then check the tree, its painted image or the
 * markup written from it. Markup given as bytes goes through xml::Reader and dml::readShapes into
 * the tree of a Drawing, and Drawing::write() sends that tree back out as the one slide of a
 * package in memory. Several tests feed the written bytes into a second Drawing and expect the
 * same bytes again. Others measure time, memory or the hasGaps flag for input that is far too
 * large, or call functions such as keepRelationship and readMath directly. Small packages built on
 * the spot supply relationships and pictures.
 */
#include "core/base/budget.h"
#include "core/base/com_object.h"
#include "core/base/compound_file.h"
#include "core/base/little_endian.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/ink.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shown_document_for_tests.h"
#include "core/markup/dml.h"
#include "core/markup/math_markup.h"
#include "core/markup/sample_decks_for_tests.h"
#include "core/markup/shape_markup.h"
#include "core/markup/slide_ways.h"
#include "core/store/data_layer.h"
#include "core/store/raw_parts.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QDir>
#include <QPainter>

#include <cmath>

#include <sys/resource.h>

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

/// A drawing to read into.
struct Drawing {
    // Each step needs the one before it: the data manager is made from the store, and the tree is
    // initialised with that manager. The service is needed only to make the manager and is
    // released when the constructor ends.
    Drawing()
    {
        _zav_CreateDataLayer(store.put());
        tv_stdptr<IKDrawingService> service;
        CreateDrawingService2(service.put());
        service->createDataMgr(store.get(), pictures.put());
        tree = adopt(root.get(), new ShapeTree);
        tree->init(pictures.get(), false);
    }

    // The body of a destructor runs before any member is released, so the pane, its context, the
    // fonts and the pictures all still exist while the data kept for this view is destroyed.
    ~Drawing() { root->destroyDataOfView(root->pane->getContext()); }

    QImage paint() { return root->paint(tree); }

    // Adds to the tree and doesn't clear it, so a second call behaves like pasting the same shapes
    // again. The root of the markup may be p:sld or p:cSld, because find() looks for p:spTree
    // among the children of either. ASSERT_TRUE leaves only this method, not the test that called
    // it.
    void read(const QByteArray &markup, const opc::Package *package = nullptr, const QString &part = {})
    {
        xml::Reader reader(markup);
        ASSERT_TRUE(reader.readRoot());
        dml::ReadContext c { reader, package, part, pictures.get(), fonts.get() };
        find(c);
        // Asked only after the walk, since a fault far down in the markup shows up only when the
        // reader gets there. Shapes read before the fault stay in the tree.
        isWhole = !reader.failed();
    }

    /// As the only content of a slide in a package of its own.
    QByteArray write(QByteArray *file = nullptr)
    {
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        opc::PackageWriter package(&buffer);
        xml::Writer writer;
        // The part name is fixed, so whoever reads the package again has to ask for
        // ppt/slides/slide1.xml, whatever the slide was called where it came from.
        dml::WriteContext c { writer, &package, "ppt/slides/slide1.xml", {}, fonts.get() };
        writer.start("p:sld").attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
            .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
            .attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
        writer.start("p:cSld");
        dml::writeShapes(c, "p:spTree", tree);
        // p:sld and p:cSld are still open at this point. Relationships gather in the context while
        // the shapes are written, so they can be handed to the package only after writeShapes().
        const QByteArray markup = writer.finish();
        package.add(c.part, "application/vnd.openxmlformats-officedocument.presentationml.slide+xml", markup);
        package.setRelationships(c.part, c.relationships);
        // EXPECT and not ASSERT, because the ASSERT macros return without a value and so can't be
        // used in a method that returns one.
        EXPECT_TRUE(package.finish());
        if (file)
            *file = buffer.data();
        return markup;
    }

    // Declared first and therefore released last, after the fonts, pictures and store that its
    // tree works with.
    ObjectRef<ShownDocument> root = ObjectRef<ShownDocument>::adopt(new ShownDocument);
    tv_stdptr<IKDataLayer> store;
    tv_stdptr<IKDrawingDataMgr> pictures;
    tv_stdptr<IKFontTable> fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());
    // Belongs to root, which adopted it in the constructor. Nothing here deletes it, and it is
    // gone once root is.
    ShapeTree *tree;
    // True once a read reached its end without the reader failing. It stays false if not even the
    // root could be read.
    bool isWhole = false;

private:
    // Goes down through p:cSld only and passes over other children, such as timings or
    // transitions. The context carries the reader, so the recursion continues at the element where
    // the loop stands.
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
    // Within the switch, break leads on to the recursion below and so into the element, while
    // continue goes to the next sibling and leaves the content of this one out.
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "sp"_x:
        case "pic"_x:
        case "cxnSp"_x:
        case "grpSp"_x:
        // The local name drops the prefix, so the same kind of shape gives the same word whichever
        // prefix a file has chosen.
        case "graphicFrame"_x: out += QString::fromLatin1(reader.localName().data(), int(reader.localName().size())) + ' '; break;
        case "cNvPr"_x: out += reader.string("name"_x) + ' '; break;
        case "off"_x: out += reader.string("x"_x) + ',' + reader.string("y"_x) + ' '; break;
        case "prstGeom"_x: out += reader.string("prst"_x) + ' '; break;
        // No blank follows the text, so a word split over two runs, "ab" and "c", gives the same
        // outline as a single run "abc". text() has taken the content already, so there is nothing
        // left to go into.
        case "t"_x: out += reader.text(); continue;
        case "grpSpPr"_x:
            // Trimmed, because the tree's own cNvPr comes before its grpSpPr and adds a blank even
            // when its name is empty. Once a shape has been written out, the text is no longer
            // blank and the places of inner groups count.
            if (out.trimmed().isEmpty()) // the place of the whole drawing means nothing
                continue;
            break;
        // Extensions are left out of the comparison with all they hold.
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
    // Runs of blanks shrink to one, so missing names don't matter. Markup whose root can't be read
    // gives an empty outline.
    return out.simplified();
}

}

// A chart part is kept together with the pictures it links to. The three links take the three ways
// possible: rId5 is a link alone and its bytes can be had, rId6 stands beside an embedded picture,
// and the bytes of rId7 can't be had.
TEST(DmlShapes, chartsOfOtherFilesBringTheirLinkedPictures)
{
    QByteArray seen;
    QBuffer picture(&seen), file;
    QImage(2, 2, QImage::Format_RGB32).save(&picture, "png");
    const QString image = QStringLiteral("http://x/image"), slide = QStringLiteral("ppt/slides/slide1.xml"), chart = QStringLiteral("ppt/charts/chart1.xml");
    opc::Relationships ways, pictures;
    ways.append({ "rId1", "http://x/chart", chart, false });
    for (const char *id : { "rId5", "rId6", "rId7" })
        pictures.append({ id, image, QLatin1String(id) + QLatin1String("!.png"), true });
    file.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&file);
    writer.setRelationships(slide, ways);
    writer.add(chart, "type/chart", "<c><a:blip r:link=\"rId5\"/><a:blip r:embed=\"rId8\" r:link=\"rId6\"/><a:blip r:link=\"rId7\"/></c>");
    writer.setRelationships(chart, pictures);
    ASSERT_TRUE(writer.finish());

    Drawing drawing;
    // Stands in for whoever knows where links of the incoming document lead: each gets a new
    // address, and all but rId7 get the bytes of the picture too.
    linkFolderOf(drawing.pictures->pictureStore()).setIncoming([&](const QString &link) {
        return IncomingLink { "elsewhere/" + link, link == QLatin1String("rId7!.png") ? nullptr : zbase::byteSource(seen) };
    });
    const auto package = opc::Package::fromBytes(file.data());
    xml::Reader reader("<x/>");
    zav::RawParts raw;
    dml::keepRelationship({ reader, package.get(), slide, drawing.pictures.get() }, "rId1", "here", raw);
    // Parts are found by owner, which is built as a path: "here", then # and the id of the chart,
    // then # and the id of the picture within the chart. A missing part gives an empty array,
    // while a part without a content type still gives a leading blank, so the two can be told
    // apart.
    const auto bytes = [&](const char *owner) {
        const auto part = std::find_if(raw.parts().begin(), raw.parts().end(), [&](const auto &each) { return each.owner == QLatin1String(owner); });
        return part == raw.parts().end() ? QByteArray() : part->contentType.toUtf8() + ' ' + part->bytes->read();
    };
    // Only rId5 turns from r:link into r:embed, since its bytes are now kept. The other two remain
    // links, and their parts have no content type and hold the new address as bytes, with the
    // exclamation mark encoded as %21.
    EXPECT_EQ("type/chart <c><a:blip r:embed=\"rId5\"/><a:blip r:embed=\"rId8\" r:link=\"rId6\"/><a:blip r:link=\"rId7\"/></c>", bytes("here#rId1"));
    EXPECT_EQ("image/png " + seen, bytes("here#rId1#rId5"));
    EXPECT_EQ(" elsewhere/rId6%21.png", bytes("here#rId1#rId6")) << "it has a picture already";
    EXPECT_EQ(" elsewhere/rId7%21.png", bytes("here#rId1#rId7")) << "nobody saw that one";
}

// The chart has 1048576 bytes, so 300 copies of its own for each use would take 314572800. Many
// slides that each show it once must all keep it, while one slide that shows it 300 times is cut
// short.
TEST(DmlShapes, manySlidesMayShowOneLargeChart)
{
    constexpr int Slides = 300, Size = 1 << 20;
    const auto slide = [](int number) { return QStringLiteral("ppt/slides/slide%1.xml").arg(number); };
    const QString chart = QStringLiteral("ppt/charts/chart1.xml");
    opc::Relationships ways;
    ways.append({ "rId1", "http://x/chart", chart, false });
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&file);
    writer.add(chart, "application/chart+xml", QByteArray(Size, ' '));
    for (int i = 0; i < Slides; ++i)
        writer.setRelationships(slide(i), ways);
    ASSERT_TRUE(writer.finish());
    const auto package = opc::Package::fromBytes(file.data());
    xml::Reader reader("<x/>");
    dml::ReadCache cache;
    Budget presentation(5000000);
    // Holds for both rounds below, so they draw on the same budget.
    const Budget::Use measured(&presentation);
    // The cache is shared by both rounds, so the round that expects no gaps has to come first: the
    // second one is meant to set hasGaps.
    for (const bool isSpread : { true, false }) {
        zav::RawParts raw;
        // With isSpread the slide changes with i and each asks for the chart once. Without it
        // slide 0 asks 300 times, each time for a new owner, so only the slide tells the two
        // rounds apart.
        for (int i = 0; i < Slides; ++i)
            dml::keepRelationship({ reader, package.get(), slide(isSpread ? i : 0), nullptr, nullptr, nullptr, &cache }, "rId1", QString::number(i), raw);
        EXPECT_EQ(isSpread, raw.parts().size() == Slides);
        EXPECT_EQ(isSpread, !cache.hasGaps);
    }
}

// True if the shape and everything below it have finite places.
static bool liesSomewhere(const AbstractShape &shape)
{
    const QRectF place = seenPlace(shape);
    const auto *group = shape.isGroupShape() ? static_cast<const GroupShape *>(&shape) : nullptr;
    // One test covers four numbers: a sum with an infinity or NaN in it is never finite, and
    // infinities of opposite sign add up to NaN.
    bool isSomewhere = std::isfinite(place.x() + place.y() + place.width() + place.height());
    // Shapes that are no groups leave the pointer null, which ends the loop before childCount() is
    // asked.
    for (int i = 0; group && i < group->childCount(); ++i)
        isSomewhere = isSomewhere && liesSomewhere(*group->childAt(i));
    return isSomewhere;
}

// Each case is read, checked, painted and written within a time limit, and all of them together
// within a memory limit. The shapes may come out wherever the reader puts them, as long as their
// places are finite.
TEST(DmlShapes, hostileShapesNeitherHurtNorHang)
{
    const QByteArray group = "<p:grpSp><p:nvGrpSpPr><p:cNvPr id='9' name='g'/></p:nvGrpSpPr><p:grpSpPr/>";
    const QByteArray end = "</p:spPr></p:sp>", shape = "<p:sp><p:spPr>",
        place = "<a:xfrm><a:off x='0' y='0'/><a:ext cx='2000000' cy='2000000'/></a:xfrm>",
        line = "<a:ln w='1'><a:solidFill><a:srgbClr val='000000'/></a:solidFill><a:prstDash val='dot'/></a:ln>";
    // The numbers are chosen to overflow. A guide that starts at 2 and is squared again and again
    // reaches 2 to the 1024th after ten steps, more than a double holds, and 50000 steps follow.
    // Fifty groups that each enlarge 2147483647 times come to about 10 to the 466th. A group of
    // 900 units over a child extent of 1e-308 gives a scale of 9e310.
    const struct {
        const char *what;
        QByteArray markup;
        // Children directly below the tree. The 300000 nested groups therefore count as 1, and the
        // markup that breaks off counts as 2, because the shape that had only just begun is kept.
        int shapes;
    } cases[] = {
        { "nested without end", group.repeated(300000) + QByteArray("</p:grpSp>").repeated(300000), 1 },
        { "numbers out of all bounds",
            shape
                + "<a:xfrm rot='99999999999'><a:off x='-9223372036854775808' y='nan'/>"
                  "<a:ext cx='9223372036854775807' cy='1e308'/></a:xfrm><a:prstGeom prst='cloud'/>"
                + line + end,
            1 },
        { "formulas that grow",
            shape + place + "<a:custGeom><a:gdLst><a:gd name='x' fmla='val 2'/>"
                + QByteArray("<a:gd name='x' fmla='*/ x x 1'/>").repeated(50000)
                + "</a:gdLst><a:pathLst><a:path w='0' h='1'>"
                  "<a:moveTo><a:pt x='x' y='y'/></a:moveTo><a:arcTo wR='x' hR='inf' stAng='x' "
                  "swAng='x'/></a:path></a:pathLst>"
                  "</a:custGeom>"
                + line + end,
            1 },
        { "dots around a continent",
            shape
                + "<a:xfrm><a:off x='-900000000000' y='0'/><a:ext cx='1800000000000' cy='1000'/>"
                  "</a:xfrm><a:prstGeom prst='rect'/>"
                + line
                + "<a:effectLst><a:glow rad='99999999999'><a:srgbClr val='0'/></a:glow>"
                  "<a:outerShdw blurRad='999999999999'><a:srgbClr val='0'/></a:outerShdw></a:effectLst>"
                + end,
            1 },
        { "a picture of 100000 x 100000",
            "<p:pic><p:blipFill><a:blip r:embed='rId1'/><a:stretch/></p:blipFill><p:spPr>" + place
                + "<a:prstGeom prst='rect'/></p:spPr></p:pic>",
            1 },
        { "groups that each see the next one larger",
            QByteArray("<p:grpSp><p:grpSpPr><a:xfrm><a:ext cx='2147483647' cy='2147483647'/><a:chExt cx='1' cy='1'/></a:xfrm></p:grpSpPr>")
                    .repeated(50)
                + shape + place + end + QByteArray("</p:grpSp>").repeated(50),
            1 },
        { "a group whose shapes have no room",
            "<p:grpSp><p:grpSpPr><a:xfrm><a:ext cx='900' cy='900'/><a:chExt cx='1e-308' cy='1e-308'/></a:xfrm></p:grpSpPr>" + shape
                + place + end + "</p:grpSp>",
            1 },
        { "the end is missing", shape + place + "<a:prstGeom prst='rect'/>" + line + end + shape + "<a:xf", 2 },
    };
    // A few pixels, and a header that promises many.
    const QByteArray picture = QByteArray::fromHex(
        "89504e470d0a1a0a0000000d49484452000186a0000186a0080200000027309c9f000000114944415478da63601805a3"
        "60140c77000003e80001ce494c580000000049454e44ae426082");
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("media/a.png", "image/png", picture);
    opc::Relationships relationships;
    relationships.append(
        { "rId1", "http://schemas.openxmlformats.org/officeDocument/2006/relationships/image", "media/a.png" });
    writer.setRelationships("slide.xml", relationships);
    ASSERT_TRUE(writer.finish());
    const auto package = opc::Package::fromBytes(buffer.data());
    // ru_maxrss is the peak of the whole process and never falls, so the difference below is what
    // all cases together added to the highest use before them.
    rusage before, after;
    getrusage(RUSAGE_SELF, &before);
    for (const auto &[what, markup, shapes] : cases) {
        // Started before the drawing is made, so the limit covers setting up, reading, painting
        // and writing.
        const WorkingTime clock;
        Drawing drawing;
        drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
            "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' "
            "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships'><p:cSld><p:spTree>"
            + markup + "</p:spTree></p:cSld></p:sld>", package.get(), "slide.xml");
        EXPECT_EQ(shapes, drawing.tree->childCount()) << what;
        EXPECT_TRUE(liesSomewhere(*drawing.tree->childAt(0))) << what;
        const QImage image = drawing.paint();
        // A pixel of 0 is fully transparent, meaning nothing was painted there. Only two cases
        // reach this spot: the markup that breaks off, the only one with two shapes, and the
        // endlessly wide rectangle, the only one with a glow.
        EXPECT_EQ(shapes == 2 || markup.contains("glow"), image.pixel(100, 0) != 0) << what;
        // The markup isn't looked at. Writing has to come to an end and the package has to be
        // finished properly, which write() checks itself.
        drawing.write();
        EXPECT_LT(clock.milliseconds(), 5000) << what;
    }
    getrusage(RUSAGE_SELF, &after);
    // On Linux the figure is in kilobytes, so 300 << 10 is 307200 of them, or 300 MiB. The picture
    // of 100000 x 100000 alone would need 40000000000 bytes at four bytes a pixel, so it can't
    // have been unpacked in full.
    EXPECT_LT(after.ru_maxrss - before.ru_maxrss, 300 << 10) << "kilobytes";
}

// An embedded object names its picture only by the id of a shape in the VML part. The way to the
// pixels leads from the slide to old.vml, from there to the shape with that id, and on through the
// relationships of old.vml to a.png.
TEST(DmlShapes, objectsFindTheirPicturesInTheOldDrawing)
{
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    QBuffer picture, buffer;
    picture.open(QIODevice::WriteOnly);
    red.save(&picture, "png");
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("a.png", "image/png", picture.data());
    writer.add("old.vml", "application/vnd.openxmlformats-officedocument.vmlDrawing",
        "<xml xmlns:v='urn:schemas-microsoft-com:vml' xmlns:o='urn:schemas-microsoft-com:office:office'>"
        "<v:shape id='_x0000_s1'><v:imagedata o:relid='rId1'/></v:shape>"
        "<v:shape id='Named' o:spid='_x0000_s2'><v:imagedata o:relid='rId1'/></v:shape></xml>");
    const QString type = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";
    // Both lists use rId1 for different targets, so an id looked up among the relationships of the
    // wrong part would lead to the wrong place.
    opc::Relationships ofSlide, ofDrawing;
    ofSlide.append({ "rId1", type + "vmlDrawing", "old.vml" });
    ofDrawing.append({ "rId1", type + "image", "a.png" });
    writer.setRelationships("slide.xml", ofSlide);
    writer.setRelationships("old.vml", ofDrawing);
    ASSERT_TRUE(writer.finish());
    const auto package = opc::Package::fromBytes(buffer.data());
    // The first id is the id attribute of a shape. The second stands in o:spid, beside an id that
    // is a name. The third belongs to no shape, and then no red may appear.
    for (const QByteArray id : { "_x0000_s1", "_x0000_s2", "_x0000_s3" }) {
        Drawing drawing;
        drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
            "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main'><p:cSld><p:spTree><p:graphicFrame>"
            "<p:xfrm><a:off x='0' y='0'/><a:ext cx='914400' cy='914400'/></p:xfrm><a:graphic>"
            "<a:graphicData uri='http://schemas.openxmlformats.org/presentationml/2006/ole'><p:oleObj spid='" + id
            + "'><p:embed/></p:oleObj></a:graphicData></a:graphic></p:graphicFrame></p:spTree></p:cSld></p:sld>",
            package.get(), "slide.xml");
        EXPECT_EQ(id != "_x0000_s3", drawing.paint().pixelColor(30, 30) == QColor(Qt::red)) << id.data();
    }
}

// Here no picture part exists. The object's own compound file holds one in two streams, the image
// itself and a description of its size and cropping.
TEST(DmlShapes, objectsAreSeenAsTheirProgramStoredThem)
{
    QImage halves(20, 10, QImage::Format_RGB32);
    halves.fill(Qt::red);
    // The painter is a temporary and is gone at the end of this statement, so it has finished with
    // the image before the image is saved.
    QPainter(&halves).fillRect(10, 0, 10, 10, Qt::blue);
    QBuffer picture;
    // The buffer wasn't opened before: saving an image opens a closed device for writing by
    // itself.
    halves.save(&picture, "PNG");
    QByteArray place(20, '\0');
    // 1000 cut off on the left from a width of 2000 removes ten of the twenty columns of pixels,
    // which are the red ones.
    for (const int number : { 2000, 1000, 0, 0, 0, 0, 1000, 1000, 1000, 0, 0, 0 }) // size, scale, and the left half cut off
        appendLittle(place, number);
    StorageEntry root;
    root.isStorage = true;
    // In "\3META" and "\3PIC" the escape is the single character with the code 3, since neither M
    // nor P is an octal digit. The image follows after eight bytes of zeros.
    for (const auto &[name, bytes] : { std::pair("\3META", QByteArray(8, '\0') + picture.data()), std::pair("\3PIC", place) }) {
        const auto stream = std::make_shared<StorageEntry>();
        stream->name = QLatin1String(name);
        stream->data = shareBlock(gblFromBytes(bytes));
        root.insert(stream);
    }
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("object.bin", "application/vnd.openxmlformats-officedocument.oleObject", writeCompoundFile(root));
    opc::Relationships ofSlide;
    ofSlide.append({ "rId1", "http://schemas.openxmlformats.org/officeDocument/2006/relationships/oleObject", "object.bin" });
    writer.setRelationships("slide.xml", ofSlide);
    ASSERT_TRUE(writer.finish());
    // The package given to read() below is a temporary held only for that statement. What painting
    // needs must have reached the drawing by then.
    Drawing drawing;
    drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
        "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships' "
        "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main'><p:cSld><p:spTree><p:graphicFrame>"
        "<p:xfrm><a:off x='0' y='0'/><a:ext cx='914400' cy='914400'/></p:xfrm><a:graphic>"
        "<a:graphicData uri='http://schemas.openxmlformats.org/presentationml/2006/ole'><p:oleObj r:id='rId1'><p:embed/></p:oleObj>"
        "</a:graphicData></a:graphic></p:graphicFrame></p:spTree></p:cSld></p:sld>",
        opc::Package::fromBytes(buffer.data()).get(), "slide.xml");
    // This pixel lies in the left half of the frame. Without the cropping it would be red. With
    // it, the blue half fills the whole frame.
    EXPECT_EQ(QColor(Qt::blue), drawing.paint().pixelColor(20, 30));
}

// A diagram of the old kind is a group of VML shapes that the frame names by id. Its coordinates
// run from 100 to 200 across and from 100 to 150 down, so the two squares of 50 are its left and
// right halves and are stretched to twice their height in the square frame.
TEST(DmlShapes, oldDiagramsAreSeen)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("old.vml", "application/vnd.openxmlformats-officedocument.vmlDrawing",
        "<xml xmlns:v='urn:schemas-microsoft-com:vml'><v:group id='_x0000_s1' coordorigin='100,100' coordsize='100,50'>"
        "<v:rect style='left:100;top:100;width:50;height:50' fillcolor='red [4]' stroked='f'/>"
        "<v:rect style='left:150;top:100;width:50;height:50;rotation:90' fillcolor='#0000ff' stroked='f'/></v:group></xml>");
    opc::Relationships ofSlide;
    ofSlide.append({ "rId1", "http://schemas.openxmlformats.org/officeDocument/2006/relationships/vmlDrawing", "old.vml" });
    writer.setRelationships("slide.xml", ofSlide);
    ASSERT_TRUE(writer.finish());
    Drawing drawing;
    drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
        "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main'><p:cSld><p:spTree><p:graphicFrame>"
        "<p:xfrm><a:off x='0' y='0'/><a:ext cx='914400' cy='914400'/></p:xfrm><a:graphic>"
        "<a:graphicData uri='http://schemas.openxmlformats.org/drawingml/2006/compatibility'>"
        "<c:legacyDrawing xmlns:c='http://schemas.openxmlformats.org/drawingml/2006/compatibility' spid='_x0000_s1'/>"
        "</a:graphicData></a:graphic></p:graphicFrame></p:spTree></p:cSld></p:sld>",
        opc::Package::fromBytes(buffer.data()).get(), "slide.xml");
    const QImage seen = drawing.paint();
    EXPECT_EQ(QColor(Qt::red), seen.pixelColor(20, 20));
    // The square is turned within the group, before stretching, and so still fills the right half.
    // At 96 pixels to the inch, a rectangle stretched to 48 x 96 and turned afterwards would cover
    // only the rows from 24 to 72 and miss row 80.
    EXPECT_EQ(QColor(Qt::blue), seen.pixelColor(70, 80));
    // A copy leaves the page with that drawing.
    xml::Writer copy;
    // This context has no package and so no part to refer to. The diagram has to be written out as
    // shapes, and its two rectangles become two p:sp.
    dml::WriteContext c { copy };
    c.loose = drawing.tree->childAt(0);
    dml::writeShape(c, drawing.tree->childAt(0));
    EXPECT_EQ(2, copy.finish().count("<p:sp>"));
}

// Prices that people typed into two such groups changed places when they saved.
TEST(DmlShapes, groupsAreSeenWhereTheyAreSaved)
{
    const QByteArray shape = "<p:sp><p:spPr><a:xfrm><a:off x='0' y='914400'/><a:ext cx='914400' cy='914400'/></a:xfrm><a:prstGeom prst='rect'/></p:spPr></p:sp>";
    Drawing drawing;
    drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main'>"
                 "<p:cSld><p:spTree><p:grpSp><p:grpSpPr><a:xfrm><a:off x='0' y='0'/><a:ext cx='1' cy='0.6'/><a:chOff x='0' y='0'/><a:chExt cx='1' cy='1.4'/></a:xfrm></p:grpSpPr>"
            + shape + "</p:grpSp></p:spTree></p:cSld></p:sld>");
    // Taken as fractions, the group would scale by 0.6 / 1.4 and the shape would start near
    // 391886. Rounded to whole units, both 0.6 and 1.4 are 1, so the scale is 1 and the shape
    // stays at 914400.
    EXPECT_EQ(QRectF(0, 914400, 914400, 914400), seenPlace(*static_cast<GroupShape *>(drawing.tree->childAt(0))->childAt(0)));
}

// Reading it never ended.
TEST(DmlShapes, diagramsThatHoldThemselvesAreSeen)
{
    const QByteArray names = " xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
        "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' xmlns:dgm='http://schemas.openxmlformats.org/drawingml/2006/diagram' "
        "xmlns:dsp='http://schemas.microsoft.com/office/drawing/2008/diagram' "
        "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships'>",
        place = "<a:off x='0' y='0'/><a:ext cx='914400' cy='914400'/>",
        frame = "<p:graphicFrame><p:xfrm>" + place + "</p:xfrm><a:graphic><a:graphicData uri='http://schemas.openxmlformats.org/drawingml/2006/diagram'>"
            "<dgm:relIds r:dm='rId1'/></a:graphicData></a:graphic></p:graphicFrame>";
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    writer.add("data.xml", "application/vnd.openxmlformats-officedocument.drawingml.diagramData+xml",
        "<dgm:dataModel" + names + "<dgm:extLst><a:ext><dsp:dataModelExt relId='rId2'/></a:ext></dgm:extLst></dgm:dataModel>");
    writer.add("drawing.xml", "application/vnd.ms-office.drawingml.diagramDrawing+xml",
        "<dsp:drawing" + names + "<dsp:spTree><dsp:sp><dsp:spPr><a:xfrm>" + place + "</a:xfrm><a:prstGeom prst='rect'/>"
            "<a:solidFill><a:srgbClr val='FF0000'/></a:solidFill></dsp:spPr></dsp:sp>" + frame + "</dsp:spTree></dsp:drawing>");
    // One list serves both parts and closes the circle: the frame leads by rId1 to data.xml, which
    // names rId2, which is drawing.xml, which holds the same frame again. data.xml has no
    // relationships of its own, so rId2 has to be looked up where the frame stands.
    opc::Relationships ways;
    ways.append({ "rId1", "http://schemas.openxmlformats.org/officeDocument/2006/relationships/diagramData", "data.xml" });
    ways.append({ "rId2", "http://schemas.microsoft.com/office/2007/relationships/diagramDrawing", "drawing.xml" });
    writer.setRelationships("slide.xml", ways);
    writer.setRelationships("drawing.xml", ways);
    ASSERT_TRUE(writer.finish());
    Drawing drawing;
    drawing.read("<p:sld" + names + "<p:cSld><p:spTree>" + frame + "</p:spTree></p:cSld></p:sld>",
        opc::Package::fromBytes(buffer.data()).get(), "slide.xml");
    // The rectangle comes before the inner frame, so it must be seen even though the reader has to
    // stop following the frame at some point.
    EXPECT_EQ(QColor(Qt::red), drawing.paint().pixelColor(20, 20));
}

// A small file may hold hours of drawing.
TEST(DmlShapes, longInkIsComparedInTime)
{
    Drawing drawing;
    drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'><p:cSld><p:spTree><p:sp/></p:spTree></p:cSld></p:sld>");
    AbstractShape *shape = drawing.tree->childAt(0);
    ASSERT_TRUE(shape);
    // A single trace of a million points, all in the same place.
    QVector<ink::Trace> traces { ink::Trace(1000000, { { 1, 1 } }) };
    shape->mutableInk().setTraces(traces, { 1000, 1000 });
    // Started after the traces are set, so only rememberStandIn() is measured.
    const WorkingTime time;
    dml::rememberStandIn(shape);
    EXPECT_LT(time.milliseconds(), 2000);
    const QString before = dml::shapeDigest(shape);
    // Only the very last of the million points moves, by one unit. A digest that saved time by
    // looking at the beginning or at samples would miss it.
    traces[0].last().pos.setX(2);
    shape->mutableInk().setTraces(traces, { 1000, 1000 });
    EXPECT_NE(before, dml::shapeDigest(shape));
}

// Written markup is searched for the very text that was read. The pieces below therefore have to
// be spelled as the writer spells them, down to the order of elements and an empty argument as
// <m:e/>.
TEST(DmlShapes, equationsComeBackAsTheyWere)
{
    // One of each kind, with what only files know: sizes of arguments, alignments, alphabets, the formats of signs.
    const auto run = [](const char *text, const char *own = "") {
        // The math properties come before those of the letters, and both before the text.
        return std::string("<m:r>") + own + "<a:rPr i=\"1\" sz=\"2000\"/><m:t>" + text + "</m:t></m:r>";
    };
    const std::string control = "<m:ctrlPr><a:rPr i=\"1\" sz=\"2000\"/></m:ctrlPr>", a = run("a"), b = run("b+1"), c = run("c");
    // Builds one function: its own properties, then the control properties at the end of the same
    // element, then the arguments.
    const auto function = [&](const char *name, const std::string &properties, const std::string &arguments) {
        return std::string("<m:") + name + "><m:" + name + "Pr>" + properties + control + "</m:" + name + "Pr>" + arguments
            + "</m:" + name + ">";
    };
    const auto in = [](const char *name, const std::string &inside) {
        return "<m:" + std::string(name) + ">" + inside + "</m:" + name + ">";
    };
    const std::string functions[] = {
        function("acc", "<m:chr m:val=\"⃗\"/>", in("e", a)),
        function("bar", "<m:pos m:val=\"top\"/>", in("e", b)),
        function("box", "<m:opEmu m:val=\"1\"/>", in("e", a)),
        function("borderBox", "<m:hideTop m:val=\"1\"/><m:strikeH m:val=\"1\"/>", in("e", a)),
        function("d", "<m:begChr m:val=\"[\"/><m:sepChr m:val=\";\"/><m:endChr m:val=\"\"/>", in("e", a) + in("e", b) + in("e", c)),
        function("eqArr", "", in("e", a) + in("e", run("x&amp;=y"))),
        function("f", "<m:type m:val=\"skw\"/>", in("num", a) + in("den", function("f", "", in("num", b) + in("den", c)))),
        function("func", "", in("fName", run("sin", "<m:rPr><m:sty m:val=\"p\"/></m:rPr>")) + in("e", a)),
        function("groupChr", "<m:chr m:val=\"⏞\"/><m:pos m:val=\"top\"/>", in("e", b)),
        function("limLow", "", in("e", a) + in("lim", "<m:argPr><m:argSz m:val=\"1\"/></m:argPr>" + b)),
        function("limUpp", "", in("e", a) + in("lim", b)),
        function("m", "<m:mcs><m:mc><m:mcPr><m:count m:val=\"2\"/><m:mcJc m:val=\"left\"/></m:mcPr></m:mc></m:mcs>",
            in("mr", in("e", a) + in("e", b)) + in("mr", in("e", c) + "<m:e/>")),
        function("nary", "<m:chr m:val=\"∑\"/><m:limLoc m:val=\"undOvr\"/>", in("sub", a) + in("sup", b) + in("e", c)),
        function("phant", "<m:show m:val=\"0\"/>", in("e", a)),
        function("rad", "<m:degHide m:val=\"1\"/>", "<m:deg/>" + in("e", b)),
        function("sPre", "", in("sub", a) + in("sup", b) + in("e", c)),
        function("sSub", "", in("e", a) + in("sub", b)),
        function("sSubSup", "", in("e", a) + in("sub", b) + in("sup", c)),
        function("sSup", "", in("e", a) + in("sup", b)),
        function("sSup", "", in("e", a) + in("sup", run("iπ"))),
        run("R", "<m:rPr><m:scr m:val=\"double-struck\"/><m:sty m:val=\"p\"/></m:rPr>"),
        run("if", "<m:rPr><m:nor m:val=\"1\"/></m:rPr>"),
    };
    // The equation stands alone in its paragraph, in a text box without a fill. The changes
    // further down break one of these conditions at a time.
    const auto slideWith = [](const std::string &equation) -> QByteArray {
        return "<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
               "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' "
               "xmlns:a14='http://schemas.microsoft.com/office/drawing/2010/main' "
               "xmlns:m='http://schemas.openxmlformats.org/officeDocument/2006/math'><p:cSld><p:spTree>"
               "<p:sp><p:nvSpPr><p:cNvPr id='2' name='x'/><p:cNvSpPr txBox='1'/><p:nvPr/></p:nvSpPr><p:spPr/>"
               "<p:txBody><a:bodyPr/><a:p><a14:m><m:oMathPara><m:oMathParaPr><m:jc m:val=\"left\"/></m:oMathParaPr>"
            + QByteArray::fromStdString(equation) + "</m:oMathPara></a14:m></a:p></p:txBody></p:sp></p:spTree></p:cSld></p:sld>";
    };
    for (const std::string &one : functions) {
        const std::string equation = "<m:oMath>" + run("y=") + one + "</m:oMath>";
        const QByteArray slide = slideWith(equation);
        Drawing drawing;
        drawing.read(slide);
        const std::string written = drawing.write().toStdString();
        // The whole equation must be found in one piece, with the "y=" in front, so nothing may be
        // slipped in between the run and the function.
        EXPECT_NE(std::string::npos, written.find(equation)) << equation << "\n" << written;
        EXPECT_NE(std::string::npos, written.find("<m:jc m:val=\"left\"/>"));
        // The equation is offered to programs that know a14, with something else beside it for
        // those that don't.
        EXPECT_NE(std::string::npos, written.find("mc:Fallback"));
        EXPECT_NE(std::string::npos, written.find("Requires=\"a14\""));

        // Programs that know equations only alone take the plain text of these.
        const QByteArray beside[][2] = { { "<a:p>", "<a:p><a:r><a:t>Solve </a:t></a:r>" },
            { "<p:spPr/>", "<p:spPr><a:solidFill><a:srgbClr val='FFFF00'/></a:solidFill></p:spPr>" } };
        // The first change puts a run of plain words in front of the equation, the second fills
        // the shape. In either case no alternative for a14 may be written any more.
        for (const auto &change : beside) {
            Drawing other;
            // Works on a copy, because replace() changes the array it is called on and the next
            // change starts from the same slide.
            other.read(QByteArray(slide).replace(change[0], change[1]));
            const std::string plain = other.write().toStdString();
            EXPECT_EQ(std::string::npos, plain.find("Requires=\"a14\"")) << plain;
            // The closing bracket matters: <m:sSubSup> doesn't match. In plain text a superscript
            // is a run raised by 30 percent, and an exponent of two characters has to stay
            // together in one raised run.
            if (one.find("<m:sSup>") != std::string::npos) {
                EXPECT_NE(std::string::npos, plain.find("baseline=\"30000\""));
                EXPECT_EQ(one.find("iπ") != std::string::npos, plain.find("<a:t>iπ</a:t>") != std::string::npos) << "all of it is raised";
            }
        }
    }

    Drawing empty;
    empty.read(slideWith("<m:oMath><a:fld id=\"{1}\" type=\"mathplaceholder\"><a:t>Type here.</a:t></a:fld></m:oMath>"));
    const QByteArray written = empty.write();
    // Both are counted, not just searched for: a second hit would mean that the prompt was written
    // into the alternative as well.
    EXPECT_EQ(1, written.count("mathplaceholder"));
    EXPECT_EQ(1, written.count("Type here.")) << "programs without equations have nobody who could";
}

/// They show no groups with effects, letters of several colours black, and outlines and effects of bent letters only where
/// their shape has them.
TEST(DmlShapes, programsThatKnowLessGetDecorationsTheyCanShow)
{
    const QByteArray glow = "<a:effectLst><a:glow rad=\"63500\"><a:srgbClr val=\"FFC000\"/></a:glow></a:effectLst>",
                     line = "<a:ln w=\"12700\"><a:solidFill><a:srgbClr val=\"112233\"/></a:solidFill></a:ln>",
                     gradient = "<a:gradFill><a:gsLst><a:gs pos=\"0\"><a:srgbClr val=\"FF0000\"/></a:gs><a:gs pos=\"100000\"><a:srgbClr val=\"0000FF\"/>"
                                "</a:gs></a:gsLst><a:lin ang=\"5400000\" scaled=\"0\"/></a:gradFill>";
    const auto shape = [](const QByteArray &text) {
        return "<p:sp><p:nvSpPr><p:cNvPr id=\"3\" name=\"x\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
               "<a:ext cx=\"900000\" cy=\"900000\"/></a:xfrm><a:prstGeom prst=\"star5\"/></p:spPr>" + text + "</p:sp>";
    };
    // For each case, plain lists what must stand after the start of the fallback, and unseen what
    // may stand only before it. The glow of the group moves to the shape within it. The line and
    // glow of the letters move to their shape, and their gradient from red to blue becomes plain
    // blue, the colour of its last stop.
    const struct { QByteArray markup; std::vector<QByteArray> plain; QByteArray unseen; } cases[] = {
        { "<p:grpSp><p:nvGrpSpPr><p:cNvPr id=\"2\" name=\"g\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>" + glow + "</p:grpSpPr>"
                + shape("") + "</p:grpSp>",
            { glow + "</p:spPr>" }, glow + "</p:grpSpPr>" },
        { shape("<p:txBody><a:bodyPr><a:prstTxWarp prst=\"textArchUp\"/></a:bodyPr><a:p><a:r><a:rPr>" + line + gradient + glow
              + "</a:rPr><a:t>Fair</a:t></a:r></a:p></p:txBody>"),
            { line + glow + "</p:spPr>", "<a:solidFill><a:srgbClr val=\"0000FF\"/></a:solidFill>" }, "gradFill" },
    };
    for (const auto &c : cases) {
        Drawing drawing, again;
        drawing.read("<p:sld xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main' "
                     "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main'><p:cSld><p:spTree>" + c.markup + "</p:spTree></p:cSld></p:sld>");
        const QByteArray written = drawing.write();
        // Splits the markup in two: up to here what newer programs take, from here on what the
        // others take. indexOf() gives -1 when there is no fallback, and the comparisons below
        // would then mean nothing.
        const int at = written.indexOf("<mc:Fallback>");
        ASSERT_GT(at, 0) << written.toStdString();
        for (const QByteArray &one : c.plain)
            EXPECT_TRUE(written.mid(at).contains(one)) << one.toStdString() << "\n" << written.toStdString();
        EXPECT_TRUE(written.left(at).contains(c.unseen)) << written.toStdString();
        EXPECT_FALSE(written.mid(at).contains(c.unseen)) << written.toStdString();
        again.read(written);
        // Reading has to take one of the alternatives and not both, or the shapes would double
        // with each round.
        EXPECT_EQ(written, again.write());
    }
}

// Nothing of the text was left, not even its end, and what stood before it in memory was read.
TEST(DmlShapes, textsThatTakeTooMuchKeepTheirEnd)
{
    Drawing drawing;
    // This character lies outside the first 65536, so QString needs two units for each: 40000
    // units in memory and 80000 bytes of UTF-8 in the file.
    const QByteArray run = "<a:r><a:t>" + QStringLiteral("\U0001F468").repeated(20000).toUtf8() + "</a:t></a:r>";
    drawing.read("<p:cSld xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'>"
                 "<p:spTree><p:nvGrpSpPr/><p:grpSpPr/><p:sp><p:nvSpPr><p:cNvPr id='2' name='a'/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p>"
        + run + "<a:fld type='slidenum'><a:t>1</a:t></a:fld></a:p></p:txBody></p:sp></p:spTree></p:cSld>");
    ASSERT_EQ(1, drawing.tree->childCount());
    const TxData &text = static_cast<KTextStreamBase *>(drawing.tree->childAt(0)->textFrame()->ensureTextStream())->data();
    // What remains is an empty paragraph: the mark that ends it, one span for that mark, and no
    // field, although the slide number came after the long run and was short itself.
    EXPECT_EQ(QString(QChar(TxParagraphMark)), text.text);
    EXPECT_EQ(1, text.spans.size());
    EXPECT_TRUE(text.fields.isEmpty());
}

// Others turn upright texts with their group, so that 66 was 99.
TEST(DmlShapes, uprightTextsInTurnedGroupsStandSoEverywhere)
{
    // Angles are in 60000ths of a degree. Turns of 90 and 100 degrees add up to 190, and the text
    // is turned back by 11400000. A flipped outer group reverses the two quarter turns inside it,
    // so the text turns by plus 180. Two half turns cancel out, and there, as with a turn of 30
    // degrees, upright="1" stays.
    const struct {
        const char *outer, *group, *shape, *body;
    } cases[] = {
        { "", "rot='10800000'", "", " rot=\"-10800000\"" },
        { "rot='5400000'", "rot='6000000'", "", " rot=\"-11400000\"" },
        { "flipH='1'", "rot='5400000'", "rot='5400000'", " rot=\"10800000\"" },
        { "rot='10800000'", "rot='10800000'", "", " upright=\"1\"" },
        { "", "rot='1800000'", "", " upright=\"1\"" },
    };
    // Leaves a:xfrm open: a group still adds the space of its children before closing it, a shape
    // closes it at once.
    const auto place = [](const char *turn) { return QByteArray("<a:xfrm ") + turn + "><a:off x='0' y='0'/><a:ext cx='914400' cy='914400'/>"; };
    const auto group = [&place](const char *turn, const QByteArray &inside) {
        return "<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>" + place(turn) + "<a:chOff x='0' y='0'/><a:chExt cx='914400' cy='914400'/></a:xfrm></p:grpSpPr>" + inside + "</p:grpSp>";
    };
    for (const auto &c : cases) {
        Drawing drawing;
        drawing.read("<p:cSld xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'><p:spTree>"
            + group(c.outer, group(c.group, "<p:sp><p:nvSpPr><p:cNvPr id='2' name='a'/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>" + place(c.shape)
                    + "</a:xfrm></p:spPr><p:txBody><a:bodyPr upright='1'/><a:p><a:r><a:t>66</a:t></a:r></a:p></p:txBody></p:sp>"))
            + "</p:spTree></p:cSld>");
        const QByteArray written = drawing.write();
        // The closing bracket is part of what is searched for, so the turn and the upright
        // attribute can't stand side by side.
        EXPECT_TRUE(written.contains(QByteArray("<a:bodyPr") + c.body + "/>")) << c.body << written.constData();
    }
}

// "EUR 4500", with a 500 that said it were the author, was "EUR 4Ann" for others.
TEST(DmlShapes, wordsAreTheSameForProgramsThatKnowMoreFields)
{
    // Slide numbers and dates stay fields. The others become ordinary runs with the words last
    // shown. For the two file types the text read is a path, and only "500", the part after the
    // last slash, may be left of it.
    for (const char *type : { "author", "file", "file1", "slidecount", "slidenum", "datetime4" }) {
        Drawing drawing;
        drawing.read("<p:cSld xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'>"
                     "<p:spTree><p:nvGrpSpPr/><p:grpSpPr/><p:sp><p:nvSpPr><p:cNvPr id='2' name='a'/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p><a:fld id='{1}' type='"
            + QByteArray(type) + "'><a:t>" + (QByteArray(type).startsWith("file") ? "/home/anna/" : "") + "500</a:t></a:fld></a:p></p:txBody></p:sp></p:spTree></p:cSld>");
        const QByteArray written = drawing.write();
        const bool isOurs = QByteArray(type).startsWith("slide") || QByteArray(type).startsWith("datetime");
        EXPECT_EQ(isOurs, written.contains("<a:fld")) << written.constData();
        // The words are checked only where the field is gone.
        EXPECT_TRUE(isOurs || written.contains("<a:t>500</a:t>")) << written.constData();
    }
}

// People's answers on such a slide couldn't be read again once the form was saved.
TEST(DmlShapes, namesInOutlinesAreNoMarkup)
{
    Drawing drawing;
    // The name of the guide holds a quote, a closing bracket, an opening one and the character
    // with the code 1, which XML 1.0 doesn't allow even as a reference. A point uses the same
    // name, so it can reach the output in two places.
    drawing.read("<p:cSld xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' xmlns:p='http://schemas.openxmlformats.org/presentationml/2006/main'>"
                 "<p:spTree><p:nvGrpSpPr/><p:grpSpPr/><p:sp><p:nvSpPr><p:cNvPr id='2' name='a'/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:custGeom><a:gdLst><a:gd name='g\"/>&lt;&#1;' fmla='val 2'/></a:gdLst>"
                 "<a:pathLst><a:path w='9' h='9'><a:moveTo><a:pt x='0' y='0'/></a:moveTo><a:lnTo><a:pt x='g\"/>&lt;&#1;' y='9'/></a:lnTo></a:path></a:pathLst></a:custGeom></p:spPr></p:sp></p:spTree></p:cSld>");
    EXPECT_TRUE(xml::isReadable(drawing.write())) << drawing.write().constData();
}

/// A few kilobytes must not become millions of cells or functions.
TEST(DmlShapes, absurdEquationsAreCut)
{
    const auto repeated = [](const char *text, int count) { return QByteArray(text).repeated(count); };
    // In the first case one row has 5000 cells and 5000 empty rows follow. Filled up to a full
    // matrix that makes 5001 x 5000, or 25005000 cells, from little markup. The second, with 200
    // cells, must come through uncut.
    const struct { QByteArray inside; bool isCut; } cases[] = {
        { "<m:m><m:mr>" + repeated("<m:e/>", 5000) + "</m:mr>" + repeated("<m:mr/>", 5000) + "</m:m>", true },
        { "<m:m>" + repeated("<m:mr><m:e/><m:e/></m:mr>", 100) + "</m:m>", false },
        { repeated("<m:f/>", 50000), true },
    };
    for (const auto &c : cases) {
        const QByteArray markup = "<m:p xmlns:m='http://schemas.openxmlformats.org/officeDocument/2006/math'><m:oMath>" + c.inside + "</m:oMath></m:p>";
        xml::Reader reader(markup);
        ASSERT_TRUE(reader.readRoot());
        // A new cache for each case, so that a gap in one doesn't show in the next.
        dml::ReadCache cache;
        dml::ReadContext context { reader };
        context.cache = &cache;
        int pieces = 0;
        // The first function supplies the properties of the letters, here just the defaults. The
        // second is called for each piece of text that the equation turns into, and only counts
        // them.
        dml::readMath(context, [](dml::ReadContext &) { return zav::KPropertyBagRef(getDefaultTextPropTable()); },
            [&pieces](const QString &, const zav::KPropertyBagRef &) { ++pieces; });
        EXPECT_LT(pieces, 100000);
        EXPECT_EQ(c.isCut, cache.hasGaps) << c.inside.left(50).constData();
    }
}

TEST(DmlShapes, connectorsFindShapesWhoseIdsChanged)
{
    // The first arg() fills %1 and %2 together, and the two that follow take %3 and %4, as each
    // call replaces the lowest number left.
    const auto shape = [](const char *kind, int id, const char *more = "") {
        return QStringLiteral(
            "<p:%1><p:nv%2><p:cNvPr id=\"%3\" name=\"%3\"/><p:cNv>%4</p:cNv><p:nvPr/></p:nv%2><p:spPr/></p:%1>")
            .arg(kind, kind == QLatin1String("sp") ? "SpPr" : "CxnSpPr")
            .arg(id)
            .arg(more)
            .toUtf8();
    };
    // The connector comes before the shape it docks to, so its connection can be settled only once
    // the shapes after it have been read. No shape has the id 99.
    const QByteArray slide = "<p:sld xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
        "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><p:cSld><p:spTree>"
        + shape("cxnSp", 4, "<a:stCxn id=\"7\" idx=\"2\"/><a:endCxn id=\"99\" idx=\"0\"/>") + shape("sp", 7)
        + "</p:spTree></p:cSld></p:sld>";
    Drawing drawing;
    drawing.read(slide);
    drawing.read(slide); // pasted once more: all ids are taken
    ASSERT_EQ(4, drawing.tree->childCount());
    // The children are connector, shape, connector, shape. The second connector has to point to
    // the second shape, although the markup gave both pairs the same ids.
    for (const int first : { 0, 2 }) {
        AbstractShape *connector = drawing.tree->childAt(first), *target = drawing.tree->childAt(first + 1);
        ASSERT_TRUE(connector->isConnector() && connector->hasStartConnection());
        EXPECT_EQ(target->id(), connector->startConnection().shapeId);
        EXPECT_EQ(2, connector->startConnection().site);
        EXPECT_FALSE(connector->hasEndConnection()) << "nothing there to dock to";
    }
    // If both shapes had kept the id 7, the checks above would pass without showing which of them
    // a connector means.
    EXPECT_NE(drawing.tree->childAt(1)->id(), drawing.tree->childAt(3)->id());
}

// The line starts at the underside of the upper box and ends at the top of the lower one. It is
// 1000000 long around the point 450000, 1400000, so upright it runs from 900000 to 1900000,
// exactly from box to box. At 90 degrees it starts above. At 270 it would start below and is
// turned, unless its end is docked to nothing.
TEST(DmlShapes, dockedLinesDontRunBackwards)
{
    const struct {
        const char *end;
        int rotation, expected;
        const char *form = "bentConnector3";
    } cases[] = { { "<a:endCxn id=\"3\" idx=\"0\"/>", 90, 90 }, { "<a:endCxn id=\"3\" idx=\"0\"/>", 270, 90 }, { "", 270, 270 },
        { "<a:endCxn id=\"3\" idx=\"0\"/>", 90, 90, "bentConnector2" } }; // one bend can't lead from an underside to a top
    // %1 is the id and %2 the upper edge. Boxes 2 and 3 start at 0 and 1900000 and are 900000
    // high, which leaves a gap of 1000000 between them.
    const QString box = QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"%1\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"%2\"/>"
        "<a:ext cx=\"900000\" cy=\"900000\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr></p:sp>");
    for (const auto &c : cases) {
        Drawing drawing;
        drawing.read(("<p:sld xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">"
            "<p:cSld><p:spTree>" + box.arg(2).arg(0) + box.arg(3).arg(1900000)
            + "<p:cxnSp><p:nvCxnSpPr><p:cNvPr id=\"4\" name=\"\"/><p:cNvCxnSpPr><a:stCxn id=\"2\" idx=\"2\"/>" + c.end + "</p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr>"
            "<p:spPr><a:xfrm rot=\"" + QString::number(c.rotation * Angle::PerDegree) + "\"><a:off x=\"-50000\" y=\"1400000\"/><a:ext cx=\"1000000\" cy=\"0\"/></a:xfrm>"
            "<a:prstGeom prst=\"" + c.form + "\"/></p:spPr></p:cxnSp></p:spTree></p:cSld></p:sld>").toUtf8());
        // Reading alone isn't what is tested here: this call compares the line with the shapes it
        // is docked to and settles its form and rotation.
        turnToItsShapes(*drawing.tree->childAt(2));
        EXPECT_EQ(ShapeBentConnector3, drawing.tree->childAt(2)->geometryType()) << c.form;
        EXPECT_EQ(c.expected, drawing.tree->childAt(2)->rotation().degree()) << c.rotation << c.end;
    }
}

// The index in a file may count the sites differently, so the point where the line ends decides
// between them, and the index counts only when no site is near.
TEST(DmlShapes, linesDockWhereTheyEnd)
{
    const QString preset = "<a:prstGeom prst=\"%1\"><a:avLst/></a:prstGeom>";
    const QString triangle = "<a:custGeom><a:pathLst><a:path w=\"10\" h=\"10\"><a:moveTo><a:pt x=\"0\" y=\"0\"/></a:moveTo><a:lnTo><a:pt x=\"10\" y=\"0\"/></a:lnTo>"
                             "<a:lnTo><a:pt x=\"0\" y=\"10\"/></a:lnTo><a:close/></a:path></a:pathLst></a:custGeom>";
    constexpr int Side = 900000, Half = Side / 2;
    // The line runs from 0, 0 to x, y. On the rectangle site 3 is the middle of the right side and
    // site 1 that of the left, so an end at 900000, 450000 means 3 even when the file says 1.
    // Being 50000 off is still near enough, being 900000 off isn't. The triangle has no sites of
    // its own, and the point on its upper edge becomes site 0.
    const struct {
        QString form;
        int told, x, y, site;
    } cases[] = {
        { preset.arg("rect"), 3, Side, Half, 3 },
        { preset.arg("rect"), 1, Side, Half, 3 }, // numbered by another program
        { preset.arg("rect"), 1, Side - 50000, Half, 3 },
        { preset.arg("rect"), 1, Side * 2, Half, 1 }, // the shape went without it
        { preset.arg("ellipse"), 2, Half, Side, 4 },
        { triangle, 7, Half, 0, 0 }, // it gets one there
    };
    const QString slide = "<p:sld xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">"
        "<p:cSld><p:spTree><p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
        "<a:ext cx=\"900000\" cy=\"900000\"/></a:xfrm>%1</p:spPr></p:sp><p:cxnSp><p:nvCxnSpPr><p:cNvPr id=\"3\" name=\"\"/><p:cNvCxnSpPr><a:endCxn id=\"2\" idx=\"%2\"/>"
        "</p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"%3\" cy=\"%4\"/></a:xfrm><a:prstGeom prst=\"line\"><a:avLst/></a:prstGeom>"
        "</p:spPr></p:cxnSp></p:spTree></p:cSld></p:sld>";
    for (const auto &c : cases) {
        Drawing drawing;
        drawing.read(slide.arg(c.form).arg(c.told).arg(c.x).arg(c.y).toUtf8());
        ASSERT_EQ(2, drawing.tree->childCount());
        EXPECT_EQ(c.site, drawing.tree->childAt(1)->endConnection().site) << c.form.toStdString() << c.told;
    }
}

// Two promises are checked for each slide: the outline of what is written equals the outline of
// what was read, and writing a second time gives the same bytes as the first.
TEST(DmlShapes, samplesKeepTheirShapesThroughWriting)
{
    for (const QString &path : sampleDecks()) {
        const auto package = opc::Package::open(path);
        if (!package || path.contains("clusterfuzz"))
            continue;
        for (const QString &part : package->partNames()) {
            // The prefix includes the folder, so layouts and masters, which lie in folders of
            // their own, are passed over.
            if (!part.startsWith("ppt/slides/slide"))
                continue;
            const QByteArray markup = package->read(part);
            Drawing first, second;
            first.read(markup, package.get(), part);
            EXPECT_TRUE(first.isWhole);
            QByteArray file;
            const QByteArray written = first.write(&file);
            // Only outlines are compared here, since markup from other programs may be spelled in
            // ways the writer doesn't use.
            EXPECT_EQ(outlineOf(markup).toStdString(), outlineOf(written).toStdString())
                << path.toStdString() << " " << part.toStdString();
            // What was written once must mean the same the next time.
            const auto again = opc::Package::fromBytes(file);
            // Read with the package just written and not with the sample, so the ids of pictures
            // and other parts have to lead somewhere in the new file.
            second.read(written, again.get(), "ppt/slides/slide1.xml");
            EXPECT_EQ(written.toStdString(), second.write().toStdString())
                << path.toStdString() << " " << part.toStdString();
        }
    }
}
