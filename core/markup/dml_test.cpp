/*
 * Checks that DrawingML markup read into drawing objects and written out again says the same, and
 * that oddities on the way in are put right. Round trips go through turned(), which wraps a
 * fragment in a root, hands a read and a write context to a lambda and returns the text for an
 * exact comparison. Both contexts share one store of raw parts and one font table, so what the
 * reader keeps there is within the writer's reach. Tests that need only one direction build a
 * reader or writer themselves. The last two work on kept markup together with its relationships:
 * one carries it from package to package, the other asks whether it points to a server.
 */
#include "core/markup/dml.h"

#include "core/base/com_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/theme.h"
#include "core/markup/seen_links.h"
#include "core/markup/shape_look.h"
#include "core/store/data_layer.h"
#include "core/store/raw_parts.h"
#include "core/text/font_table.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_styles.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QElapsedTimer>

using namespace drawing;
using dml::ReadContext;
using dml::WriteContext;

namespace {

// The text ends with the bracket that closes a start tag, so whatever is put before it must be a
// tag left open, such as "<r" or "<a:solidFill". Only the prefixes a and r are bound here; markup
// with another prefix has to declare it itself.
constexpr char kNames[] = " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\""
                          " xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">";

/// Reads markup, writes what was understood, and gives the markup back without its surroundings.
template <class Turn>
std::string turned(const QByteArray &markup, Turn turn, IKFontTable *fonts = nullptr)
{
    // The fragment needs a parent because its prefixes are declared there, and because the turn
    // expects a reader that already stands on the element, as Children::next() leaves it.
    xml::Reader reader(QByteArray("<r") + kNames + markup + "</r>");
    // These are EXPECT and not ASSERT since a fatal assertion needs a function that returns void.
    // After a failure the run goes on, so later messages may only be a consequence of the first.
    EXPECT_TRUE(reader.readRoot());
    xml::Children child(reader);
    EXPECT_TRUE(child.next());
    zav::RawParts raw;
    ReadContext in { reader };
    in.raw = &raw;
    in.fonts = fonts;
    xml::Writer writer;
    // The members are filled by position, so a new one in WriteContext shifts these. There is no
    // target package and no part name here, only the writer, the fonts and the raw parts that the
    // reader has filled.
    WriteContext out { writer, nullptr, {}, {}, fonts, nullptr, &raw };
    turn(in, out);
    // A second child would mean that the fragment held more than one element or that the turn
    // stopped too early. The reader must also be without error, as a broken document could end the
    // loop just as well.
    EXPECT_FALSE(child.next() || reader.failed()) << "the element was not read to its end";
    const QByteArray all = writer.finish();
    // Cuts off the XML declaration: two characters for "?>" and one more for the character that
    // follows it.
    return all.mid(all.indexOf("?>") + 3).toStdString();
}

}

// The comparison is by character, so each sample has to be spelled as the writer spells it,
// including the order of attributes and the short form of empty elements. Values that are merely
// equal in meaning would fail.
TEST(Dml, fillsComeBackAsTheyWere)
{
    for (const char *fill : {
             "<a:noFill/>",
             "<a:grpFill/>",
             "<a:solidFill><a:srgbClr val=\"0A64FF\"><a:alpha val=\"50000\"/></a:srgbClr></a:solidFill>",
             "<a:solidFill><a:schemeClr val=\"accent1\"><a:lumMod val=\"75000\"/><a:lumOff val=\"10000\"/><a:hueOff "
             "val=\"-600000\"/><a:gray/></a:schemeClr></a:solidFill>",
             "<a:solidFill><a:prstClr val=\"dkOliveGreen\"/></a:solidFill>",
             "<a:solidFill><a:sysClr val=\"windowText\" lastClr=\"000000\"/></a:solidFill>",
             "<a:solidFill><a:hslClr hue=\"7200000\" sat=\"50000\" lum=\"25000\"/></a:solidFill>",
             "<a:gradFill flip=\"x\" rotWithShape=\"1\"><a:gsLst><a:gs pos=\"0\"><a:schemeClr "
             "val=\"phClr\"/></a:gs><a:gs "
             "pos=\"35000\"><a:srgbClr val=\"FFFFFF\"/></a:gs></a:gsLst><a:lin ang=\"5400000\" "
             "scaled=\"0\"/></a:gradFill>",
             "<a:gradFill><a:gsLst><a:gs pos=\"0\"><a:srgbClr val=\"FFFFFF\"/></a:gs><a:gs "
             "pos=\"100000\"><a:srgbClr val=\"000000\"/></a:gs></a:gsLst><a:path "
             "path=\"circle\"><a:fillToRect l=\"50000\" t=\"-80000\" r=\"50000\" b=\"180000\"/></a:path></a:gradFill>",
             "<a:pattFill prst=\"wdUpDiag\"><a:fgClr><a:srgbClr val=\"010203\"/></a:fgClr><a:bgClr><a:srgbClr "
             "val=\"FFFFFF\"/></a:bgClr></a:pattFill>",
         }) {
        // One side is a std::string, so the characters are compared and not the pointers.
        EXPECT_EQ(
            fill, turned(fill, [](ReadContext &in, WriteContext &out) { dml::writeFill(out, dml::readFill(in)); }));
    }
}

TEST(Dml, picturesInShapesAreCutWhereOthersSeeIt)
{
    // Both samples show the same picture. Offsets of -50000 let it reach half a shape's width
    // beyond each side, so it is 0.5 + 1 + 0.5 = 2 shapes wide and 0.5 / 2 = 0.25 is cut off on
    // the left. The other way round, cutting 0.25 on both sides leaves 0.5, and 0.25 / 0.5 gives
    // the 50000 again.
    const char *const told = "<a:blipFill><a:blip/><a:stretch><a:fillRect l=\"-50000\" r=\"-50000\"/></a:stretch></a:blipFill>";
    for (const char *fill : { told, "<a:blipFill><a:blip/><a:srcRect l=\"25000\" r=\"25000\"/><a:stretch><a:fillRect/></a:stretch></a:blipFill>" }) {
        EXPECT_EQ(told, turned(fill, [](ReadContext &in, WriteContext &out) {
            const drawing::Fill read = dml::readFill(in);
            // Checked between reading and writing, so that both spellings are known to end in the
            // same cut and not just in the same text.
            EXPECT_DOUBLE_EQ(0.25, read.sourceRectangle().left);
            dml::writeFill(out, read);
        }));
    }
}

// Each sample is the inside of one shape's properties. What a sample leaves out must stay out: a
// value that was never given, written as its default, would make the texts differ. That is also
// why an empty effect list is a sample of its own.
TEST(Dml, looksComeBackAsTheyWere)
{
    for (const char *inside :
        {
            "<a:xfrm rot=\"5400000\" flipH=\"1\"><a:off x=\"-12\" y=\"34\"/><a:ext cx=\"56\" cy=\"78\"/></a:xfrm>",
            "<a:xfrm><a:off x=\"1\" y=\"2\"/><a:ext cx=\"3\" cy=\"4\"/><a:chOff x=\"5\" y=\"6\"/><a:chExt cx=\"7\" "
            "cy=\"8\"/></a:xfrm><a:noFill/>",
            "<a:prstGeom prst=\"roundRect\"><a:avLst><a:gd name=\"adj\" fmla=\"val 25000\"/></a:avLst></a:prstGeom>",
            "<a:custGeom><a:avLst/><a:gdLst><a:gd name=\"x1\" fmla=\"*/ w 1 2\"/></a:gdLst><a:ahLst><a:ahXY "
            "gdRefX=\"adj\" minX=\"0\" maxX=\"w\"><a:pos x=\"x1\" y=\"t\"/></a:ahXY></a:ahLst><a:cxnLst><a:cxn "
            "ang=\"cd4\"><a:pos x=\"x1\" y=\"b\"/></a:cxn></a:cxnLst><a:rect l=\"0\" t=\"0\" r=\"r\" "
            "b=\"b\"/><a:pathLst><a:path w=\"100\" h=\"50\" fill=\"darkenLess\" stroke=\"0\"><a:moveTo><a:pt x=\"0\" "
            "y=\"0\"/></a:moveTo><a:arcTo wR=\"10\" hR=\"x1\" stAng=\"cd2\" swAng=\"-5400000\"/><a:cubicBezTo><a:pt "
            "x=\"1\" "
            "y=\"2\"/><a:pt x=\"3\" y=\"4\"/><a:pt x=\"x1\" "
            "y=\"6\"/></a:cubicBezTo><a:close/></a:path></a:pathLst></a:custGeom>",
            "<a:ln w=\"38100\" cap=\"rnd\" cmpd=\"dbl\" algn=\"in\"><a:solidFill><a:schemeClr "
            "val=\"tx1\"/></a:solidFill><a:prstDash val=\"lgDashDot\"/><a:miter lim=\"800000\"/><a:headEnd "
            "type=\"arrow\" "
            "w=\"lg\" len=\"sm\"/><a:tailEnd type=\"none\"/></a:ln>",
            "<a:ln><a:custDash><a:ds d=\"300000\" sp=\"100000\"/></a:custDash><a:round/></a:ln>",
            "<a:ln><a:noFill/><a:extLst><a:ext uri=\"{1}\"><x:compatExt xmlns:x=\"http://schemas.microsoft.com/office/drawing/2010/main\"/></a:ext></a:extLst></a:ln>",
            "<a:effectLst/>",
            "<a:effectLst><a:glow rad=\"63500\"><a:srgbClr val=\"FF0000\"/></a:glow><a:outerShdw blurRad=\"50800\" "
            "dist=\"38100\" dir=\"2700000\" sx=\"90000\" kx=\"1200000\" algn=\"tl\" rotWithShape=\"0\"><a:prstClr "
            "val=\"black\"><a:alpha val=\"40000\"/></a:prstClr></a:outerShdw><a:softEdge rad=\"12700\"/></a:effectLst>",
            "<a:scene3d><a:camera prst=\"perspectiveFront\" fov=\"2700000\"><a:rot lat=\"1\" lon=\"2\" "
            "rev=\"3\"/></a:camera><a:lightRig rig=\"threePt\" dir=\"t\"/></a:scene3d><a:sp3d extrusionH=\"76200\" "
            "prstMaterial=\"metal\"><a:bevelT w=\"38100\" h=\"12700\" "
            "prst=\"relaxedInset\"/><a:extrusionClr><a:srgbClr "
            "val=\"00FF00\"/></a:extrusionClr></a:sp3d>",
            "<a:extLst><a:ext uri=\"{2}\"/></a:extLst>",
            // Switched off, both know what they looked like.
            "<a:noFill/><a:ln w=\"38100\"><a:noFill/></a:ln><a:extLst><a:ext uri=\"{909E8E84-426E-40DD-AFC4-6F175D3DCCD1}\">"
            "<a14:hiddenFill xmlns:a14=\"http://schemas.microsoft.com/office/drawing/2010/main\"><a:solidFill><a:srgbClr "
            "val=\"112233\"/></a:solidFill></a14:hiddenFill></a:ext><a:ext uri=\"{91240B29-F687-4F45-9708-019B960494DF}\">"
            "<a14:hiddenLine xmlns:a14=\"http://schemas.microsoft.com/office/drawing/2010/main\"><a:solidFill><a:schemeClr "
            "val=\"accent1\"/></a:solidFill></a14:hiddenLine></a:ext><a:ext uri=\"{3}\"/></a:extLst>",
        }) {
        const std::string look = std::string("<a:spPr>") + inside + "</a:spPr>";
        std::string seen = turned(QByteArray::fromStdString(look),
            [](ReadContext &in, WriteContext &out) { dml::writeShapeLook(out, "a:spPr", dml::readShapeLook(in)); });
        // What was kept brings its namespaces along.
        for (const char *extra : { " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"" }) {
            // Only the first declaration is taken out, so markup that repeats it would still fail.
            // Samples without kept markup may have none, and erasing at npos would throw.
            const size_t at = seen.find(extra);
            if (at != std::string::npos)
                seen.erase(at, strlen(extra));
        }
        EXPECT_EQ(look, seen);
    }
}

// Other programs wanted to repair presentations with such a turn.
TEST(Dml, turnsToTheOtherSideAreWrittenAsFullOnes)
{
    // A full turn is 360 * 60000 = 21600000, so -1500000, which is -25 degrees, becomes 21600000 -
    // 1500000 = 20100000, or 335 degrees.
    const std::string seen = turned("<a:spPr><a:scene3d><a:camera prst=\"perspectiveFront\"><a:rot lat=\"-1500000\" lon=\"0\" rev=\"0\"/></a:camera>"
                                    "<a:lightRig rig=\"threePt\" dir=\"t\"/></a:scene3d></a:spPr>",
        [](ReadContext &in, WriteContext &out) { dml::writeShapeLook(out, "a:spPr", dml::readShapeLook(in)); });
    EXPECT_NE(std::string::npos, seen.find("lat=\"20100000\"")) << seen;
}

// Files can't say less than none: such shapes would be seen until they are saved.
TEST(Dml, nothingIsSmallerThanNoSize)
{
    // The turn writes nothing and its text is ignored; turned() serves to set up the reader and to
    // check that the element was read to its end. Each direction is limited alone: -100000 by 5
    // becomes 0 by 5, and 5 by -5 becomes 5 by 0.
    turned("<a:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"-100000\" cy=\"5\"/><a:chOff x=\"0\" y=\"0\"/><a:chExt cx=\"5\" cy=\"-5\"/></a:xfrm></a:spPr>",
        [](ReadContext &in, WriteContext &) {
            const dml::ShapeLook look = dml::readShapeLook(in);
            EXPECT_EQ(QSizeF(0, 5), look.transform.extents());
            EXPECT_EQ(QSizeF(5, 0), look.childSpace->size());
        });
}

TEST(Dml, textFormatsComeBackAsTheyWere)
{
    // One table serves all samples and is given to reader and writer alike, so typefaces read
    // through it are written through the same one. The pointer takes over the reference that
    // create() hands out and must outlive the calls below.
    const auto fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());
    for (const char *level :
        {
            "<a:lvl1pPr marL=\"228600\" indent=\"-228600\" rtl=\"0\" algn=\"ctr\"><a:lnSpc><a:spcPct "
            "val=\"90000\"/></a:lnSpc><a:spcBef><a:spcPts val=\"1000\"/></a:spcBef><a:buClr><a:schemeClr "
            "val=\"accent1\"/></a:buClr><a:buSzPct val=\"80000\"/><a:buFont typeface=\"Arial\" "
            "panose=\"020B0604020202020204\" pitchFamily=\"34\" charset=\"0\"/><a:buChar char=\"•\"/><a:tabLst><a:tab "
            "pos=\"914400\" algn=\"dec\"/></a:tabLst><a:defRPr b=\"1\" i=\"0\" kern=\"1200\" spc=\"-50\" "
            "lang=\"de-AT\" "
            "sz=\"2400\" u=\"dashLong\" strike=\"sngStrike\" cap=\"small\" baseline=\"-25000\"><a:solidFill><a:srgbClr "
            "val=\"123456\"/></a:solidFill><a:highlight><a:srgbClr val=\"FFFF00\"/></a:highlight><a:latin "
            "typeface=\"+mn-lt\"/><a:ea typeface=\"Noto Sans CJK JP\"/></a:defRPr></a:lvl1pPr>",
            "<a:lvl2pPr defTabSz=\"457200\"><a:defRPr noProof=\"1\"/></a:lvl2pPr>",
            "<a:lvl2pPr><a:buFontTx/><a:buAutoNum type=\"romanUcPeriod\" startAt=\"3\"/></a:lvl2pPr>",
            "<a:lvl9pPr marL=\"0\"><a:buNone/></a:lvl9pPr>",
        }) {
        // Only one of the nine levels is given, so the writer must also leave out the levels and
        // values that nobody set.
        const std::string style = std::string("<a:lstStyle>") + level + "</a:lstStyle>";
        EXPECT_EQ(style, turned(QByteArray::fromStdString(style), [](ReadContext &in, WriteContext &out) {
            // A new sheet for each sample keeps the settings of one level from turning up in the
            // text of the next.
            const auto sheet = zav::KStyleSheet::create(nullptr);
            dml::readListStyle(in, sheet.get());
            dml::writeListStyle(out, "a:lstStyle", sheet.get());
        }, fonts.get()));
    }
    // The empty element comes first because it shows that a frame without settings of its own
    // writes none. The others mix attributes, the ways of fitting text, a text warp and an
    // extension that has to return unchanged.
    for (const char *body : {
             "<a:bodyPr/>",
             "<a:bodyPr rot=\"60000\" rtlCol=\"0\" anchorCtr=\"1\" vert=\"vert270\" wrap=\"none\" lIns=\"0\" "
             "bIns=\"45720\" "
             "numCol=\"2\" spcCol=\"360000\" anchor=\"ctr\"><a:normAutofit fontScale=\"92500\" "
             "lnSpcReduction=\"10000\"/></a:bodyPr>",
             "<a:bodyPr><a:prstTxWarp prst=\"textArchUp\"><a:avLst><a:gd name=\"adj\" fmla=\"val "
             "10800000\"/></a:avLst></a:prstTxWarp><a:spAutoFit/></a:bodyPr>",
             "<a:bodyPr numCol=\"2\"><a:noAutofit/><a:extLst><a:ext uri=\"{5E2C7A14-93BD-4F68-A1C0-2D7E46F8B935}\">"
             "<grows/></a:ext></a:extLst></a:bodyPr>",
         }) {
        EXPECT_EQ(body, turned(body, [](ReadContext &in, WriteContext &out) {
            TextFrameProperty frame;
            dml::readBodyProperties(in, frame);
            dml::writeBodyProperties(out, "a:bodyPr", frame);
        }));
    }
}

TEST(Dml, upsideDownLinesThatLibreOfficeWritesAreTurnedOnce)
{
    // The angles are in 60000ths of a degree. A rotation that equals the turn of the vert
    // attribute counts once: vert270 with 16200000 (270 degrees) and vert with 5400000 (90
    // degrees) leave 0. Vert with 10800000 keeps its 180 degrees, and 5400000 without vert keeps
    // its 90. The tags are left open because kNames closes them.
    const struct {
        const char *body;
        double turn;
    } cases[] = { { "<a:bodyPr vert=\"vert270\" rot=\"16200000\"", 0 }, { "<a:bodyPr vert=\"vert\" rot=\"5400000\"", 0 },
        { "<a:bodyPr vert=\"vert\" rot=\"10800000\"", 180 }, { "<a:bodyPr rot=\"5400000\"", 90 } };
    for (const auto &c : cases) {
        // Here the element is the root itself, so readRoot() already puts the reader where
        // readBodyProperties() needs it.
        xml::Reader reader(QByteArray(c.body) + kNames + "</a:bodyPr>");
        ASSERT_TRUE(reader.readRoot());
        ReadContext in { reader };
        TextFrameProperty frame;
        dml::readBodyProperties(in, frame);
        EXPECT_EQ(c.turn, frame.textFrameRotation().degree()) << c.body;
    }
}

TEST(Dml, textsKeepWhatMakesThemFitWhereShrinkingIsInherited)
{
    // Stands for a frame that gets its shrinking from elsewhere: autoFit() answers ShrinkText
    // although nothing was set on the frame itself. Only the scale below is its own.
    struct Shrinking : TextFrameProperty {
        TextAutoFit autoFit() const override { return TextAutoFit::ShrinkText; }
    } frame;
    frame.setFontScale(0.7);
    xml::Writer out;
    WriteContext c { out };
    dml::writeBodyProperties(c, "a:bodyPr", frame);
    // A scale of 0.7 is written as 0.7 * 100000 = 70000. The element must appear even though the
    // frame never set the way of fitting, or the scale would have no place to stand.
    EXPECT_TRUE(out.finish().contains("<a:normAutofit fontScale=\"70000\"/>"));
}

TEST(Dml, numbersOfBothEditionsMeanTheSame)
{
    // A share may be written as "25%" or as 25000 of 100000. Both have to give 0.25; a reader that
    // took the digits alone would see 25 of 100000, which is next to nothing.
    xml::Reader reader(QByteArray("<a:solidFill") + kNames
        + "<a:srgbClr val=\"336699\"><a:alpha val=\"25%\"/></a:srgbClr></a:solidFill>");
    ASSERT_TRUE(reader.readRoot());
    ReadContext c { reader };
    const Color color = dml::readFill(c).color();
    // The colour value is compared without its opacity, which is checked separately below.
    EXPECT_EQ(0x336699u, color.getRgb());
    EXPECT_DOUBLE_EQ(0.25, color.opacity());
}

TEST(Dml, whatNobodyKnowsKeepsItsParts)
{
    // An extension refers to a part with a part of its own, and to an address outside.
    QBuffer first;
    // Two packages in memory are used: the element is kept from the first and written into the
    // second, where names and ids are already in use.
    first.open(QIODevice::WriteOnly);
    opc::PackageWriter source(&first);
    // Each entry holds id, type, target and whether the target lies outside the package. The slide
    // points to a part and to an outside address; the second list belongs to that part and leads
    // on to a book, so that keeping has to follow more than one step.
    opc::Relationships slide, chart;
    slide.append({ "rId4", "http://x/unknown", "ppt/odd/thing1.xml", false });
    slide.append({ "rId5", "http://x/hyperlink", "http://example.org", true });
    chart.append({ "rId1", "http://x/package", "ppt/odd/book.xlsx", false });
    // The slide itself is never added as a part, since only its relationships are needed to look
    // up the ids.
    source.setRelationships("ppt/slides/slide1.xml", slide);
    source.add("ppt/odd/thing1.xml", "type/odd", "<odd/>");
    source.setRelationships("ppt/odd/thing1.xml", chart);
    source.add("ppt/odd/book.xlsx", "type/book", "bytes of a book");
    // The package must be finished before its bytes are read from the buffer.
    ASSERT_TRUE(source.finish());
    const auto package = opc::Package::fromBytes(first.data());

    xml::Reader reader(QByteArray("<a:ext") + kNames + "<x:media xmlns:x=\"http://schemas.microsoft.com/office/powerpoint/2010/main\" r:id=\"rId4\" r:link=\"rId5\"/></a:ext>");
    ASSERT_TRUE(reader.readRoot());
    zav::RawParts raw;
    // The ids in the markup mean something only within a part, so the context names the slide
    // whose relationships explain rId4 and rId5.
    ReadContext in { reader, package.get(), "ppt/slides/slide1.xml" };
    in.raw = &raw;
    dml::keepElement(in, "here");

    QBuffer second;
    second.open(QIODevice::WriteOnly);
    opc::PackageWriter target(&second);
    // Takes the name that the kept part had, with other content and another type, so the writer
    // has to find a new name instead of overwriting or reusing this one.
    target.add("ppt/odd/thing1.xml", "type/other", "<taken/>");
    xml::Writer writer;
    WriteContext out { writer, &target, "ppt/slides/slide9.xml" };
    // An id is in use as well, so the kept markup has to join a list that isn't empty.
    out.relationships.append({ "rId1", "http://x/slideLayout", "ppt/slideLayouts/slideLayout1.xml", false });
    out.raw = &raw;
    dml::writeKept(out, "here");
    const QByteArray markup = writer.finish();
    // This has to come after writeKept(), which adds to the list, and before finish(), or the new
    // entries would be missing from the package.
    target.setRelationships(out.part, out.relationships);
    ASSERT_TRUE(target.finish());
    const auto again = opc::Package::fromBytes(second.data());

    xml::Reader written(markup);
    ASSERT_TRUE(written.readRoot());
    xml::Children child(written);
    ASSERT_TRUE(child.next());
    // The ids may have changed on the way, so they are taken from the written markup and looked up
    // among the relationships of the new slide, never compared with rId4 or rId5.
    const auto &ways = again->relationships(out.part);
    const auto *thing = ways.find(written.relation(xml::nameCode("id"))),
               *link = ways.find(written.relation(xml::nameCode("link")));
    // Both pointers are used below, so a missing relationship has to end the test here.
    ASSERT_TRUE(thing && link);
    EXPECT_EQ("http://example.org", link->target);
    EXPECT_EQ("<odd/>", again->read(thing->target)) << "not the part that had its name already";
    EXPECT_EQ("type/odd", again->contentType(thing->target));
    ASSERT_TRUE(again->relationships(thing->target).first("package"));
    EXPECT_EQ("bytes of a book", again->read(again->relationships(thing->target).first("package")->target));
}

// Office programs go by the id alone: a stranger calls the link whatever he likes.
TEST(SeenLinks, objectsAskTheServersThatTheirMarkupNames)
{
    // Two ids in one object: rId1 stands on the object itself, rId2 on a click inside its picture.
    // Only the first makes the object ask a server.
    const QByteArray object = "<p:oleObj r:id=\"rId1\"><p:link/><p:pic><a:hlinkClick r:id=\"rId2\"/></p:pic></p:oleObj>";
    const auto linkTo = [](const QString &id, const char *type) {
        // A link is kept under the name of its markup, a # and its id, which is how the two are
        // brought together. Its bytes are the address, and the last value marks it as lying
        // outside.
        return zav::RawParts::Part { QStringLiteral("graphicData#") + id, QLatin1String(type), {}, zbase::byteSource("http://server.example/a.docx"), true };
    };
    for (const char *type : { "/oleObject", "/video", "/hyperlink" }) {
        for (const char *id : { "rId1", "rId2", "rId3" }) {
            zav::RawParts kept;
            kept.append({ "graphicData", "oleObj", {}, zbase::byteSource(object) });
            kept.append(linkTo(id, type));
            // All nine pairs are tried. The answer follows rId1 whatever the type says; rId2 is
            // only a click, and rId3 is not named in the markup at all. The std::string makes this
            // a comparison of characters.
            EXPECT_EQ(id == std::string("rId1"), dml::asksServer(kept, "graphicData")) << type << ' ' << id;
        }
    }
    // A small file may have as many as this.
    constexpr int Many = 20000;
    zav::RawParts kept;
    QByteArray clicks;
    // Comparing each link with each click would take 20000 * 20000 = 400 million steps, so the
    // lookup must not grow with the product of the two.
    for (int i = 0; i < Many; ++i) {
        clicks += "<a:hlinkClick r:id=\"rId" + QByteArray::number(i) + "\"/>";
        kept.append(linkTo(QStringLiteral("rId%1").arg(i), "/hyperlink"));
    }
    // Here the markup comes after its links, while above it came first, so asksServer() can't rely
    // on the order of the parts.
    kept.append({ "graphicData", "oleObj", {}, zbase::byteSource("<p:oleObj>" + clicks + "</p:oleObj>") });
    QElapsedTimer time;
    // Started only now, so that building the sample doesn't count.
    time.start();
    // None of the ids stands on the object itself, so no early yes can cut the search short.
    EXPECT_FALSE(dml::asksServer(kept, "graphicData"));
    EXPECT_LT(time.elapsed(), 5000);
}
